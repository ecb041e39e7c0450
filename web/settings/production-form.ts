// The production settings: one form, drawn for the next video and for the open work.
import { isSameValue } from "../../contracts/board/merge-edits.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { byId, whileDisabled } from "../common/elements.ts"
import { api, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { openedWork, type WorkSession } from "../session/session.ts"
import { currentLocale, t } from "../text/i18n.ts"
import { applyChannelVisibility } from "../views.ts"
import { fillForm } from "./form/fill-form.ts"
import { updateMusicPreview, updateOutputs, updateStyleControls, updateVoicePreview } from "./form/form-outputs.ts"
import { formIn, isWorkForm, part, type SettingsForm, setting, ttsSetting } from "./form/form-parts.ts"
import { formFields, readSettings } from "./form/read-form.ts"
import { offers } from "./offers.ts"
import { bindBrandLogo, bindPronunciation, updateOutroControls } from "./outro-controls.ts"
import { updateTtsControls, updateTtsEngineNote } from "./voice-controls.ts"

export { readSettings, updateMusicPreview, updateOutputs, updateStyleControls, updateVoicePreview }

const baseOf = (form: SettingsForm) => (isWorkForm(form) ? openedWork()?.activeSettings : offers.createBase)

function controlValues(form: SettingsForm): string {
  const controls = form.querySelectorAll<HTMLInputElement>(
    'input:not([type="file"]), select, textarea:not([data-pronunciation-text])',
  )
  const values = [...controls].map(({ type, checked, value }) => (type === "checkbox" ? checked : value))
  return JSON.stringify([values, form.customBrandLogo, form.dataset.ttsExplicit])
}

/** A form that stands is filled again in its place: the keyboard, open folds and a half-written dictionary stay. */
export function populateSettings(
  container: HTMLElement,
  settings: VideoSettings | null,
  { replace = false } = {},
): void {
  const standing = formIn(container)
  if (!settings || (standing && !replace)) return
  const form = standing ?? createForm(container)
  delete form.dataset.ttsExplicit
  delete form.dataset.reviewExplicit
  const recommended = isWorkForm(form) ? openedWork()?.job.musicRecommendation : undefined
  form.musicRecommendation = recommended as SettingsForm["musicRecommendation"]
  fillForm(form, settings)
  updateForm(form)
  if (!isWorkForm(form)) return
  form.collected = form.noticed = controlValues(form)
  form.said = formFields(form, settings)
}

export const showWorkSettings = ({ activeSettings }: WorkSession) =>
  populateSettings(byId("projectSettings"), activeSettings, { replace: true })

/** Only what was changed is written: the rest would add fields that the work leaves unsaid, and be taken for an edit. */
export function collectDraft({ draft, activeSettings }: WorkSession): void {
  const { value: title } = byId<HTMLInputElement>("workTitleInput")
  if (draft && (draft.title ?? "") !== title) draft.title = title
  const form = formIn(byId("projectSettings"))
  if (!form || controlValues(form) === form.collected) return
  const fields = formFields(form, activeSettings)
  const changed = Object.entries(fields).filter(([key, value]) => !isSameValue(value, form.said?.[key]))
  Object.assign(activeSettings, Object.fromEntries(changed))
  form.said = fields
  form.collected = controlValues(form)
}

function createForm(container: HTMLElement): SettingsForm {
  container.replaceChildren(byId<HTMLTemplateElement>("settingsTemplate").content.cloneNode(true))
  const form = formIn(container) as SettingsForm
  const onEvent = ({ target }: Event) => onEdit(form, target as HTMLElement)
  form.addEventListener("input", onEvent)
  form.addEventListener("change", onEvent)
  for (const preset of form.querySelectorAll<HTMLElement>("[data-seconds]")) {
    preset.addEventListener("click", () => {
      const field = Object.assign(setting(form, "targetSeconds"), { value: preset.dataset.seconds })
      field.dispatchEvent(new Event("input", { bubbles: true }))
    })
  }
  part(form, "import-music").addEventListener("click", () => chooseMusic(container))
  const keep = part<HTMLButtonElement>(form, "save-default")
  keep.addEventListener("click", () => whileDisabled(keep, () => saveAsDefault(form)).catch(showFailure))
  const language = currentLocale().startsWith("zh") ? "zh" : "en"
  part<HTMLAnchorElement>(form, "voice-help").href = `/help/index.html?guide=product#voice-choice-${language}`
  bindBrandLogo(form, () => noteEdit(form))
  bindPronunciation(form)
  applyChannelVisibility()
  return form
}

const showFailure = (error: Error) => toast(error.message)

function onEdit(form: SettingsForm, control: HTMLElement): void {
  if (control.dataset.ttsSetting) {
    form.dataset.ttsExplicit = "true"
    part(form, "tts-automatic").hidden = true
  }
  if (control.dataset.setting === "review") form.dataset.reviewExplicit = "true"
  if (control === ttsSetting(form, "engine")) updateTtsControls(form)
  updateForm(form)
  noteEdit(form)
}

/** A field reports its change once more when it is left, which may be after the save. */
function noteEdit(form: SettingsForm): void {
  if (!isWorkForm(form) || controlValues(form) === form.noticed) return
  form.noticed = controlValues(form)
  openedWork()?.markEdited()
}

function updateForm(form: SettingsForm): void {
  updateStyleControls(form)
  updateOutputs(form)
  updateTtsEngineNote(form)
  updateVoicePreview(form)
  updateMusicPreview(form)
  updateOutroControls(form)
}

/** Points at a number outside its bounds, which the service would refuse without naming the field. */
export function reportNumbers(form: HTMLElement): boolean {
  const fields = [...form.querySelectorAll<HTMLInputElement>('[type="number"]')]
  return fields.every(field => !field.checkVisibility() || field.validity.stepMismatch || field.reportValidity())
}

/** A recorded film brings the command that it was recorded with. Only here could that become one which is run. */
function chosenSpeech(form: SettingsForm, { tts }: VideoSettings): VideoSettings["tts"] {
  if (!tts?.customCommand || !isWorkForm(form) || !openedWork()?.job.narrationSeed) return tts
  const { customCommand: _, ...others } = tts
  if (others.engine !== "custom-command") return others
  return form.dataset.ttsExplicit === "true" ? tts : offers.createBase?.tts
}

/** Nothing of the base is sent: a work's pictures, pauses and range colours would spoil every later one. */
async function saveAsDefault(form: SettingsForm): Promise<void> {
  if (!reportNumbers(form)) return
  const base = baseOf(form) ?? {}
  const tts = chosenSpeech(form, readSettings(form, base))
  const fields = formFields(form, base)
  const saved = await jsonPost<VideoSettings>("/api/settings", {
    ...fields,
    aspectPreset: fields.aspectPreset ?? null,
    tts: tts ?? null,
    // Without it the template's defaults would lie over these at the next start.
    templateId: offers.createBase?.templateId,
  })
  if (page.state) page.state.settings = saved
  if (isWorkForm(form) && offers.createBase) {
    offers.createBase = { ...offers.createBase, ...fields, tts }
    populateSettings(byId("createSettings"), offers.createBase, { replace: true })
  }
  toast(t("app.settingsDefaultSaved"))
}

function chooseMusic(container: HTMLElement): void {
  const chooser = byId<HTMLInputElement>("musicInput")
  chooser.onchange = async () => {
    const file = chooser.files?.[0]
    if (file) await importMusic(container, file).catch(showFailure)
    chooser.value = ""
  }
  chooser.click()
}

async function importMusic(container: HTMLElement, file: File): Promise<void> {
  const form = formIn(container) as SettingsForm
  const work = isWorkForm(form) ? openedWork() : undefined
  const body = new FormData()
  body.append("file", file)
  const { name } = await api("/api/music", { method: "POST", body })
  offers.music = await api("/api/music")
  const base = baseOf(form)
  // The music is in the list now, but another work doesn't get it.
  if (!base || work?.signal.aborted) return
  // Into the base, since a redrawn form no longer knows which of its blocks were set by hand.
  if (work) collectDraft(work)
  else Object.assign(base, readSettings(form, base))
  base.musicFile = name
  populateSettings(container, base, { replace: true })
  work?.markEdited()
  toast(t("app.settingsMusicAdded"))
}
