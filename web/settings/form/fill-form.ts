// Sets every control from a record. Where the record is silent, a control shows what the production would use.
import { isLegacyOutroVariant, outroChoice } from "../../../contracts/film/outro-choice.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { element } from "../../common/elements.ts"
import { t } from "../../text/i18n.ts"
import { offers } from "../offers.ts"
import { inferredTtsEngine, updateTtsControls } from "../voice-controls.ts"
import { part, type SettingsForm, selectValue, setting, ttsSetting } from "./form-parts.ts"

/**
 * The lowest layer of the values in fillForm: a key that the settings hold replaces the one here.
 */
const UNSET = { platform: "generic", visualStyle: "motion", typographyPreset: "science", review: "off" }

/**
 * Later spreads win: settings lie over UNSET, and the theme's keys over both, so that colours are
 * found by their plain names. Format exists only in the form: a width of 1920 and a height of 1080
 * become "1920x1080", which formFields splits again.
 */
export function fillForm(form: SettingsForm, settings: VideoSettings): void {
  const { width, height, theme, outroMusic = true } = settings
  const values: Fields = { ...UNSET, ...settings, ...theme, outroMusic, format: `${width}x${height}` }
  // The options must be there before the loop sets musicFile. Otherwise selectValue would take an
  // offered track for an unknown one, and the later replacement of the options would drop the
  // selection.
  fillMusicOptions(setting<HTMLSelectElement>(form, "musicFile"))
  for (const control of form.querySelectorAll<HTMLInputElement>("[data-setting]")) {
    const key = control.dataset.setting as string
    // These two need more than their own value, so fillSpeech and fillOutro set them.
    if (key !== "voice" && key !== "outroStyle") show(control, values[key])
  }
  fillOutro(form, settings)
  fillSpeech(form, settings)
}

/**
 * A checkbox is ticked by true alone, not by 1 or "true". Elsewhere null and undefined empty the
 * control, while 0 is kept and shown as "0".
 */
function show(control: HTMLInputElement | HTMLSelectElement, value: unknown): void {
  if (control instanceof HTMLSelectElement) selectValue(control, String(value ?? ""))
  else if (control.type === "checkbox") control.checked = value === true
  else control.value = String(value ?? "")
}

function fillMusicOptions(select: HTMLSelectElement): void {
  // Gives a list of one group or of none, so that spreading it below leaves out a heading without
  // tracks.
  const group = (label: string, options: HTMLOptionElement[]) => {
    const made = Object.assign(element("optgroup"), { label })
    made.append(...options)
    return options.length ? [made] : []
  }
  const own = offers.music.map(name => new Option(name, name))
  // The prefix keeps a built-in id apart from an uploaded file of the same name.
  // updateMusicPreview compares with the same prefix.
  const builtIn = offers.musicLibrary.map(({ id, title }) => new Option(String(title ?? id), `library:${id}`))
  select.replaceChildren(
    new Option(t("app.settingsMusicAutomatic"), ""),
    new Option(t("app.settingsMusicNone"), "library:none"),
    ...group(t("app.settingsMusicOwn"), own),
    ...group(t("app.settingsMusicBuiltIn"), builtIn),
  )
}

function fillOutro(form: SettingsForm, settings: VideoSettings): void {
  const style = setting<HTMLSelectElement>(form, "outroStyle")
  // The legacy option exists only while such an outro is stored. formFields doesn't write "legacy"
  // as a style; outroFields passes it on as keepLegacy instead.
  if (isLegacyOutroVariant(settings.brandOutro)) selectValue(style, "legacy", t("app.settingsOutroLegacy"))
  else selectValue(style, settings.outroStyle ?? "rotate")
  const { name, tagline, logo, showAttribution = true } = settings.brandOutroCustom ?? {}
  show(part(form, "outro-choice"), outroChoice(settings))
  show(part(form, "custom-brand-name"), name)
  show(part(form, "custom-brand-tagline"), tagline)
  show(part(form, "custom-brand-attribution"), showAttribution)
  // A script may only empty a file input, never name a file in it. The logo itself is carried by
  // customBrandLogo, which is also cleared here when the settings have none.
  show(part(form, "custom-brand-logo"), "")
  part(form, "custom-brand-logo-note").textContent = logo ? t("app.settingsBrandLogoKept") : ""
  form.customBrandLogo = logo
}

function fillSpeech(form: SettingsForm, settings: VideoSettings): void {
  const { fallback = true, openaiSpeech: service, customCommand: custom } = settings.tts ?? {}
  // The keys are the controls' data-tts-setting names. The command is shown as JSON because its
  // words may contain spaces: ["say", "good day"] comes back from commandOf as the same two words.
  const values = {
    engine: inferredTtsEngine(settings),
    fallback,
    "openaiSpeech.baseUrl": service?.baseUrl,
    "openaiSpeech.model": service?.model,
    "openaiSpeech.voice": service?.voice,
    "openaiSpeech.format": service?.format ?? "wav",
    "openaiSpeech.keyEnv": service?.keyEnv,
    "customCommand.voice": settings.voice,
    "customCommand.command": custom && JSON.stringify(custom.command),
    "customCommand.input": custom?.input ?? "stdin",
    "customCommand.timeoutMs": custom?.timeoutMs ?? 120_000,
  }
  for (const [key, value] of Object.entries(values)) show(ttsSetting(form, key), value)
  part(form, "tts-automatic").hidden = Boolean(settings.tts?.engine || settings.tts?.provider)
  // What an earlier fill remembered by engine would otherwise outlive the settings it came from.
  // It is cleared before updateTtsControls gets the stored voice, and after the loop has set the
  // engine.
  form.ttsVoices = {}
  delete form.dataset.ttsCurrentEngine
  setting(form, "voice").replaceChildren()
  updateTtsControls(form, settings.voice)
}
