// The blocks of a settings form that need more than a plain control: outro, brand logo, pronunciation dictionary.
import { whileDisabled } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { t } from "../text/i18n.ts"
import { part, type SettingsForm } from "./form/form-parts.ts"

const LOGO_TYPES = ["image/png", "image/jpeg", "image/webp"]
/**
 * Measured on the file, and 524,288 bytes exactly still pass. As base64 that becomes about 699,000
 * characters in the settings.
 */
const LOGO_BYTES = 512 * 1024
const DICTIONARY = "/api/pronunciation"

/** There is one dictionary: a form that still showed the old text would save it over the new. */
const dictionaryViews = new Set<(saved: string) => void>()

/**
 * "off" hides all three blocks and "mine" hides the style alone. A form without the outro choice
 * is left as it is.
 */
export function updateOutroControls(form: SettingsForm): void {
  const choice = part(form, "outro-choice")?.value
  if (choice === undefined) return
  part(form, "outro-style-row").hidden = choice !== "sorvane"
  part(form, "outro-music-row").hidden = choice === "off"
  part(form, "custom-brand").hidden = choice !== "mine"
}

export async function encodeBrandLogo(file: File): Promise<string> {
  if (!LOGO_TYPES.includes(file.type)) throw new Error(t("app.settingsBrandLogoFormats"))
  if (file.size > LOGO_BYTES) throw new Error(t("app.settingsBrandLogoSize"))
  // btoa takes characters up to code 255, so each byte becomes one character. Converting them one
  // by one also avoids a call with half a million arguments, which an engine may refuse.
  const bytes = Array.from(new Uint8Array(await file.arrayBuffer()), byte => String.fromCharCode(byte))
  return `data:${file.type};base64,${btoa(bytes.join(""))}`
}

/**
 * The encoded logo is kept on the form, not in a control. formFields reads it from there, and so
 * does the comparison that notices edits.
 */
export function bindBrandLogo(form: SettingsForm, onEdit: () => void): void {
  const chooser = part(form, "custom-brand-logo")
  part(form, "choose-logo").addEventListener("click", () => chooser.click())
  chooser.addEventListener("change", async () => {
    const file = chooser.files?.[0]
    // A cancelled choice leaves the present logo in place.
    if (!file) return
    try {
      form.customBrandLogo = await encodeBrandLogo(file)
      part(form, "custom-brand-logo-note").textContent = t("app.settingsBrandLogoAdded", { name: file.name })
      // Must follow the assignment: the change event reaches the form before the file is encoded,
      // when nothing differs yet, so the edit has to be reported again here.
      onEdit()
    } catch (error) {
      // Emptied so that choosing the same file again counts as a change. The logo held before the
      // failure stays.
      chooser.value = ""
      toast((error as Error).message)
    }
  })
}

/**
 * The dictionary is read when its panel is first opened and saved by its own button, apart from
 * the settings record.
 */
export function bindPronunciation(form: SettingsForm): void {
  const panel = part<HTMLDetailsElement>(form, "pronunciation-panel")
  const area = part<HTMLTextAreaElement>(form, "pronunciation-text")
  const button = part<HTMLButtonElement>(form, "pronunciation-save")
  const say = (key: string, error?: unknown) => {
    part(form, "pronunciation-status").textContent = t(key, { error: (error as Error | undefined)?.message })
  }
  let isLoaded = false
  let isEdited = false

  // The area stays read-only until then: words typed into the empty one would be saved in place of the dictionary.
  async function load(): Promise<void> {
    say("app.settingsPronunciationLoading")
    try {
      const { text } = await api(DICTIONARY)
      if (!isEdited) area.value = text
      isLoaded = true
      // Reached only after a successful read. After a failure the area stays locked and isLoaded
      // false, so opening the panel again makes another attempt.
      area.readOnly = button.disabled = false
      say(isEdited ? "app.settingsPronunciationEditsKept" : "app.settingsPronunciationEditHint")
    } catch (error) {
      say("app.settingsReadFailed", error)
    }
  }

  async function save(): Promise<void> {
    // Remembers what is being sent. Words typed while the request runs make the area differ from
    // it, so the form still counts as edited afterwards.
    const text = area.value
    say("app.settingsPronunciationSaving")
    try {
      await api(DICTIONARY, { method: "PUT", body: { text } })
      isEdited = area.value !== text
      say(isEdited ? "app.settingsPronunciationNewEdits" : "app.settingsPronunciationSaved")
      // Runs through this form's own view as well, which skips itself if there are newer edits.
      for (const show of dictionaryViews) show(text)
    } catch (error) {
      say("app.settingsSaveFailed", error)
    }
  }

  // A view that hasn't loaded yet will read the saved text when it opens, and one with unsaved
  // words keeps them.
  dictionaryViews.add(saved => {
    if (isLoaded && !isEdited && area.value !== saved) area.value = saved
  })
  // The event also comes when the panel closes, hence the check for open.
  panel.addEventListener("toggle", () => panel.open && !isLoaded && !isEdited && load())
  area.addEventListener("input", () => {
    isEdited = true
  })
  button.addEventListener("click", () => whileDisabled(button, save))
}
