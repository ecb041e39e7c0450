// The parts of a form that follow its controls.
import { openedWork } from "../../session/session.ts"
import { formatNumber, t } from "../../text/i18n.ts"
import { offers } from "../offers.ts"
import { encodePath, isWorkForm, part, type SettingsForm, setting, showPreview } from "./form-parts.ts"

/**
 * The limit itself still counts as short: 240 seconds get the usual note, 241 the long one.
 */
const LONG_SECONDS = 240

/** Scenes that draw themselves take no style from the settings. */
export function updateStyleControls(form: SettingsForm): void {
  // The form for the next video has no scenes, and neither has a work without a draft. Both end up
  // with an empty list and keep their style row.
  const scenes = (isWorkForm(form) && openedWork()?.draft?.scenes) || []
  const modern = scenes.filter(
    scene => ["scene.code", "external.remotion"].includes(scene.component?.id ?? "") || scene.clip,
  )
  // Without the length check an empty list would count as all modern, as 0 equals 0. Three such
  // scenes of three hide the style rows; two of three leave them and show the note.
  const allModern = scenes.length > 0 && modern.length === scenes.length
  part(form, "style-row").hidden = allModern
  part(form, "typography-row").hidden = allModern || setting(form, "visualStyle").value !== "typography"
  part(form, "code-style-note").hidden = allModern || !modern.length
}

export function updateOutputs(form: SettingsForm): void {
  const seconds = Number(setting(form, "targetSeconds").value)
  const volume = Number(setting(form, "musicVolume").value)
  const note = seconds > LONG_SECONDS ? "app.settingsLongDurationNote" : "app.settingsDurationNote"
  part(form, "duration-note").textContent = t(note)
  for (const preset of form.querySelectorAll<HTMLElement>("[data-seconds]")) {
    // Compared as numbers, so a typed "90.0" still marks the preset "90".
    preset.ariaPressed = String(Number(preset.dataset.seconds) === seconds)
  }
  part(form, 'output="speechRate"').textContent = setting(form, "speechRate").value
  // Rounding hides binary fractions: 0.29 times 100 is 28.999999999999996 and is shown as 29%.
  part(form, 'output="musicVolume"').textContent = `${formatNumber(Math.round(volume * 100))}%`
  // A media element takes a volume from 0 to 1 and throws for a number outside.
  part<HTMLAudioElement>(form, "music-preview").volume = volume
}

export function updateVoicePreview(form: SettingsForm): void {
  // An unknown voice, or one without a preview, ends as an empty source, which hides the player. A
  // leading slash is taken off before one is added, so both spellings give the same address.
  const { preview } = offers.voices.find(({ name }) => name === setting(form, "voice").value) ?? {}
  showPreview(part(form, "voice-preview"), preview ? `/${encodePath(preview.replace(/^\//, ""))}` : "")
}

export function updateMusicPreview(form: SettingsForm): void {
  const { value } = setting(form, "musicFile")
  const recommended = form.musicRecommendation?.libraryId
  // Silence stays silent, a chosen track wins, and the automatic choice plays the recommendation
  // if the work has one.
  const choice = value === "library:none" ? "" : value || (recommended ? `library:${recommended}` : "")
  const track = offers.musicLibrary.find(({ id }) => `library:${id}` === choice)
  // A library file may lie in folders, so its slashes stay. An uploaded name is a single segment
  // and is encoded whole.
  const source = track ? `library/${encodePath(String(track.file))}` : encodeURIComponent(choice)
  showPreview(part(form, "music-preview"), source && `/music/${source}`)
  part(form, "music-credit").textContent = String(track?.attribution ?? "")
}
