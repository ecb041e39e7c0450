// The speech engine and its voices in a settings form.
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import {
  isLocalEngine,
  isSpeechEngine,
  type SpeechEngineId,
  speechEngines,
} from "../../contracts/workbench/speech-engines.ts"
import { showText } from "../common/elements.ts"
import { api } from "../common/page-api.ts"
import { catalogVoiceLabel, catalogVoiceLanguage } from "../text/catalog-text.ts"
import { formatBytes, joinSentences, t } from "../text/i18n.ts"
import { updateVoicePreview } from "./form/form-outputs.ts"
import { part, type SettingsForm, selectValue, setting, ttsSetting } from "./form/form-parts.ts"
import { offers, type Readiness, type TtsEngine, type Voice } from "./offers.ts"

const ENGINE_NOTES: Record<SpeechEngineId, string> = {
  "mlx-qwen": "app.settingsQwenVoiceNote",
  "sherpa-kokoro": "app.settingsKokoroVoiceNote",
  "openai-speech": "app.settingsOwnVoiceServiceNote",
  "custom-command": "app.settingsOwnVoiceProgramNote",
  system: "app.settingsSystemVoiceNote",
}
/**
 * `URL.hostname` keeps the brackets around an IPv6 address, hence the third form.
 */
const LOOPBACK = ["localhost", "127.0.0.1", "[::1]"]

const isCloneName = (name = "") => name.startsWith("clone-")
const groupOf = (engine: string) => offers.ttsEngines.find(({ id }) => id === engine)

/**
 * Makes one group for each known engine, even if it has no voices. Voices without an engine count
 * as the system's. Cloned voices are left out, and engines that aren't local get an empty list.
 */
export function groupTtsVoices(catalog: readonly Voice[]): TtsEngine[] {
  const presets = catalog.filter(({ kind, name }) => kind !== "clone" && !isCloneName(name))
  return (Object.keys(ENGINE_NOTES) as SpeechEngineId[]).map(id => {
    const isService = speechEngines[id].speaker === "service"
    return {
      id,
      location: t(isService ? "app.settingsLocalOrCloud" : "common.local"),
      requiresKey: isService && "optional",
      voices: presets
        .filter(({ engine = "system" }) => engine === id && isLocalEngine(id))
        .map(voice => ({ ...voice, engine: id })),
    }
  })
}

/** The speech engine that these settings will use. */
export function inferredTtsEngine({ tts, voice }: Partial<VideoSettings>): string {
  // An explicit engine wins, then a provider that is itself a local engine, then the engine that
  // offers the saved voice. A voice that names no engine, or isn't offered, ends as "system".
  if (tts?.engine) return tts.engine
  if (isLocalEngine(tts?.provider)) return tts.provider
  return offers.voices.find(({ name, engine }) => name === voice && engine !== "system")?.engine ?? "system"
}

/** The fallback changes nothing here: it covers a failed synthesis, never an engine that isn't installed. */
export function ttsTierNote(engine: string, _fallback: boolean, readiness: ReadonlyMap<string, Readiness>): string {
  if (!isSpeechEngine(engine)) return ""
  const own = t(ENGINE_NOTES[engine])
  const { status, sizeBytes } = readiness.get(speechEngines[engine].capabilityId) ?? {}
  // Readiness may not have been loaded yet; the note then says nothing about installing.
  if (!status) return own
  if (status === "installed") return joinSentences(own, t("app.settingsVoiceReady"))
  const isUnsupported = status === "unsupported"
  const missing = t(isUnsupported ? "app.settingsVoiceUnsupported" : "app.settingsVoiceMissing")
  const size = sizeBytes ? t("app.settingsVoiceDownloadSize", { size: formatBytes(sizeBytes, 1) }) : ""
  // An engine that can't run here gets no hint to download it. For the others the size is left out
  // when it is unknown or zero.
  const download = !isUnsupported && t("app.settingsVoiceDownloadHint", { size })
  return joinSentences(own, t("app.settingsVoiceInstallRequired", { missing }), download)
}

export function fillTtsVoiceOptions(form: SettingsForm, engine: string, selected = ""): void {
  const select = setting<HTMLSelectElement>(form, "voice")
  const labelOf = (voice: Voice) => [catalogVoiceLabel(voice), catalogVoiceLanguage(voice)].filter(Boolean).join(" · ")
  select.replaceChildren(...(groupOf(engine)?.voices ?? []).map(voice => new Option(labelOf(voice), voice.name)))
  // The saved voice may be absent from the catalogue, so it comes with a label of its own. Cloned
  // voices are not brought back, as the groups don't offer them either.
  if (selected && !isCloneName(selected))
    selectValue(select, selected, t("app.settingsVoiceSaved", { voice: selected }))
}

export function updateTtsEngineNote(form: SettingsForm): void {
  const engine = ttsSetting(form, "engine").value
  const group = groupOf(engine)
  let location = group?.location
  let key = t(group?.requiresKey === false ? "app.settingsNoKeyRequired" : "app.settingsKeyDependsOnService")
  if (engine === "openai-speech") {
    // For a speech service the typed fields decide. An address on this machine is local and any
    // other host is cloud, while an address that can't be parsed keeps the group's general
    // wording. A key variable, if named, is shown by its name.
    const [address, name] = ["baseUrl", "keyEnv"].map(field => ttsSetting(form, `openaiSpeech.${field}`).value.trim())
    if (URL.canParse(address)) {
      location = t(LOOPBACK.includes(new URL(address).hostname) ? "common.local" : "app.settingsCloud")
    }
    key = name ? t("app.settingsKeyEnvironment", { name }) : t("app.settingsNoKeyRequired")
  }
  part(form, "tts-engine-note").textContent = [location, key].filter(Boolean).join(" · ")
  showText(part(form, "tts-tier-note"), ttsTierNote(engine, ttsSetting(form, "fallback").checked, offers.ttsReadiness))
}

/**
 * Brings the voice list, notes and fields in line with the chosen engine, and remembers a voice
 * for each engine in `form.ttsVoices`. `initialVoice` counts only while that engine has no
 * remembered voice.
 */
export function updateTtsControls(form: SettingsForm, initialVoice?: string): void {
  const engine = ttsSetting(form, "engine").value
  const select = setting(form, "voice")
  const hasPresets = isLocalEngine(engine)
  const shown = form.dataset.ttsCurrentEngine
  const memory = (form.ttsVoices ??= {})
  // The engine select has already changed, but the voice select still holds the previous engine's
  // voice, so it is stored under the engine last shown. It must happen before the options are
  // replaced. Going from system with voice A to another engine stores A under "system", and coming
  // back selects it again.
  if (shown && select.value) memory[shown] = select.value
  // An engine without presets keeps the voice that stood there, so that its name isn't lost while
  // the row is hidden.
  fillTtsVoiceOptions(form, engine, memory[engine] || initialVoice || (hasPresets ? "" : select.value))
  if (select.value) memory[engine] = select.value
  // The next call takes this as the previous engine.
  form.dataset.ttsCurrentEngine = engine
  updateTtsEngineNote(form)

  const location = groupOf(engine)?.location
  part(form, "voice-row").hidden = !hasPresets
  part(form, "voice-note").textContent = location
    ? t("app.settingsLocationPresetVoices", { location })
    : t("app.settingsPresetVoices")
  for (const fields of form.querySelectorAll<HTMLElement>("[data-tts-fields]")) {
    // Each block of extra fields shows only for the engine that it names.
    fields.hidden = fields.dataset.ttsFields !== engine
  }
  updateVoicePreview(form)
}

export function setTtsReadiness(items: readonly Readiness[]): void {
  offers.ttsReadiness = new Map(items.map(item => [item.id, item]))
  // Forms already on the page were drawn with the old readiness, so their notes are written again.
  for (const form of document.querySelectorAll<SettingsForm>(".settings-form")) updateTtsEngineNote(form)
}

/** Without an answer an engine's note only lacks its last sentence; the capabilities panel names the failure. */
export async function loadTtsReadiness(): Promise<void> {
  const report = await api<{ items: Readiness[] }>("/api/capabilities").catch(() => undefined)
  if (report) setTtsReadiness(report.items)
}
