// The form as a settings record. Whether the record keeps the contract is the service's to say.
import { type OutroChoice, outroChoicePatch } from "../../../contracts/film/outro-choice.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { engineSetting, isSpeechEngine } from "../../../contracts/workbench/speech-engines.ts"
import { t } from "../../text/i18n.ts"
import { formIn, part, type SettingsForm, setting, ttsSetting } from "./form-parts.ts"

/**
 * A size that isn't listed gives an undefined preset. The key is still written, so in readSettings
 * it displaces the preset of the base, which would no longer fit the new size.
 */
const PRESETS = new Map([
  ["1920x1080", "16:9"],
  ["1080x1920", "9:16"],
  ["1080x1080", "1:1"],
])
/**
 * Controls answer with strings; these keys are stored as numbers.
 */
const NUMBERS = ["targetSeconds", "speechRate", "musicVolume"]

/** `form` may be the form's container. Throws with a message in the reader's language. */
export function readSettings(form: HTMLElement, base: Partial<VideoSettings> | null): VideoSettings {
  // The form's fields lie over the base, so settings that have no control here pass through
  // unchanged.
  return { ...base, ...formFields(formIn(form) ?? form, base ?? {}) } as VideoSettings
}

/** Only what the form itself writes. */
export function formFields(form: SettingsForm, base: Partial<VideoSettings>): Fields {
  // A copy, because the loop writes colours into it and the base must stay as it was for the
  // comparison in collectDraft.
  const theme: Fields = { ...base.theme }
  // Once true in the base it stays true; otherwise it takes an edit of the review control.
  const reviewConfigured = base.reviewConfigured === true || form.dataset.reviewExplicit === "true"
  const fields: Fields = { theme, reviewConfigured }
  // An empty maxDurationSeconds becomes null, since Number would turn it into 0.
  for (const { dataset, value, type, checked } of form.querySelectorAll<HTMLInputElement>("[data-setting]")) {
    const key = dataset.setting as string
    if (key === "format") {
      // "1080x1920" gives width 1080, height 1920 and the preset "9:16".
      const [width, height] = value.split("x").map(Number)
      Object.assign(fields, { width, height, aspectPreset: PRESETS.get(value) })
    } else if (key === "accent" || key === "background") {
      // A colour field answers in lower case, which is no change.
      if (String(theme[key]).toLowerCase() !== value) theme[key] = value
    } else if (key === "maxDurationSeconds") fields[key] = value.trim() ? Number(value) : null
    else if (type === "checkbox") fields[key] = checked
    else if (key !== "outroStyle" || value !== "legacy") fields[key] = NUMBERS.includes(key) ? Number(value) : value
  }
  // Speech comes last because its voice may have to replace the one read from the voice select.
  // Until a speech control is touched no tts key is written, so an engine that was merely inferred
  // isn't stored as a choice.
  return { ...fields, ...outroFields(form, base), ...(form.dataset.ttsExplicit === "true" && speechFields(form, base)) }
}

function outroFields(form: SettingsForm, base: Partial<VideoSettings>): Fields {
  const choice = part(form, "outro-choice")?.value as OutroChoice | undefined
  if (!choice) return {}
  const name = part(form, "custom-brand-name").value.trim()
  // Thrown only when the own brand is chosen. With another choice an empty name just means that
  // there is no custom brand to hand on.
  if (!name && choice === "mine") throw new Error(t("app.settingsBrandNameRequired"))
  const tagline = part(form, "custom-brand-tagline").value.trim()
  const showAttribution = part(form, "custom-brand-attribution").checked
  const logo = form.customBrandLogo
  // An empty tagline or a missing logo is left out, not stored as an empty value.
  const custom = name ? { name, showAttribution, ...(tagline && { tagline }), ...(logo && { logo }) } : null
  return outroChoicePatch(choice, base, { custom, keepLegacy: setting(form, "outroStyle").value === "legacy" })
}

function speechFields(form: SettingsForm, base: Partial<VideoSettings>): Fields {
  const text = (key: string) => ttsSetting(form, key).value.trim()
  // The old provider and engine are dropped, so that they can't remain beside the newly chosen
  // engine, or when isSpeechEngine rejects the choice. The clone keeps nested blocks from being
  // shared with the base.
  const { provider: _, engine: __, ...kept } = structuredClone(base.tts ?? {})
  const engine = text("engine")
  // The blocks of other engines stay in kept, so switching the engine doesn't lose their settings.
  const tts = {
    ...kept,
    fallback: ttsSetting(form, "fallback").checked,
    ...(isSpeechEngine(engine) && engineSetting(engine)),
  }
  if (engine === "openai-speech") {
    const [baseUrl, model, voice, format, keyEnv] = ["baseUrl", "model", "voice", "format", "keyEnv"].map(key =>
      text(`openaiSpeech.${key}`),
    )
    // This is the name of a variable, not the key: "SPEECH_KEY" passes, "2ND_KEY" doesn't. An
    // empty one passes too and is left out.
    if (keyEnv && !/^[A-Za-z_]\w*$/.test(keyEnv)) throw new Error(t("app.settingsKeyEnvironmentInvalid"))
    return { tts: { ...tts, openaiSpeech: { baseUrl, model, voice, format, ...(keyEnv && { keyEnv }) } } }
  }
  if (engine !== "custom-command") return { tts }
  const customCommand = {
    command: commandOf(text("customCommand.command")),
    input: text("customCommand.input"),
    timeoutMs: Number(text("customCommand.timeoutMs")),
  }
  // This voice comes from the command's own field and wins over the voice select, as formFields
  // spreads it last.
  return { voice: text("customCommand.voice"), tts: { ...tts, customCommand } }
}

/**
 * Two messages for two mistakes: say hello isn't JSON at all, while ["sleep", 5] is JSON but holds
 * a number.
 */
function commandOf(text: string): string[] {
  let command: unknown
  try {
    command = JSON.parse(text)
  } catch {
    throw new Error(t("app.settingsCustomCommandJsonRequired"))
  }
  if (Array.isArray(command) && command.every(word => typeof word === "string")) return command
  throw new Error(t("app.settingsCustomCommandStringsRequired"))
}
