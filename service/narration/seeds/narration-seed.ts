// Narration that was recorded beforehand. A seed is checked in full against its storyboard before it is used, so that
// one which is partial or stale can never make an engine speak.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { engineOfVoice, requestedEngine } from "../../../contracts/workbench/speech-engines.ts"
import { readJson } from "../../base/common.ts"
import { sha256, sha256OfFile } from "../../base/disk/digest.ts"
import { appDir, configFile } from "../../base/disk/paths.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { type VoiceCatalog, voiceCatalog } from "../../providers/speech/sentence-voice.ts"
import { splitNarration } from "../../scenes/board/split.ts"
import type { AlignedUnit } from "../alignment.ts"
import { createSentenceRouter, ttsSentenceCacheKey } from "../sentence-router.ts"

export const NARRATION_SEED_VERSION = 1
/**
 * An id becomes a folder name, and the anchors keep separators and dots out of that path. Both
 * S001 and S001-en fit.
 */
export const SEED_ID = /^S\d{3,}(?:-[a-z]{2})?$/
export const CUSTOM_COMMAND_SEED_MODEL = "custom-command"
export const PREGENERATED_NARRATION_NOTE = "样片配音为预先生成（Qwen3-TTS），本机无需安装"
export const PREGENERATED_CLOUD_NARRATION_NOTE = "样片配音为预先生成（云端配音），播放不联网、本机无需安装"
const PREGENERATED_LOCAL_NARRATION_NOTE = "样片配音在制作者的电脑上预先生成，播放不联网、本机无需安装"
export const DAMAGED_SEED = "随包旁白文件校验失败"

type Settings = Partial<VideoSettings>
export type NarratedBoard = { scenes: readonly { id: string; narration?: string }[] }
type PlannedSentence = ReturnType<typeof narrationSentencePlan>[number]

/**
 * The planned fields must equal what the storyboard yields today, while the fields added here
 * describe the recorded file. One manifest entry holds both, and sentenceProblem compares only the
 * planned ones.
 */
export type SeedSentence = PlannedSentence & {
  file: string
  sha256: string
  durationSeconds: number
  /** Before it was encoded, which adds up to 40 ms. */
  pcmDurationSeconds?: number
  words?: AlignedUnit[]
}

export interface SeedManifest {
  version: number
  no: string
  codec: string
  model: string
  settings?: Pick<Settings, "voice" | "speechRate" | "tts">
  sentences: SeedSentence[]
  alignment?: { model: string; version: number }
  provenance?: Fields
}

export type NarrationSeed = { directory: string; manifest: SeedManifest; settings: VideoSettings }
export type SeedOptions = { root?: string; catalog?: VoiceCatalog; defaults?: VideoSettings }

export const narrationSeedRoot = () => join(appDir(), "templates", "samples", "narration")

/**
 * A command's recordings carry a fixed model name, so a new model in the catalogue does not make
 * them stale. Recordings of the other engine are tied to the catalogue's model.
 */
export const seedModel = (engine: string | undefined, catalog: VoiceCatalog) =>
  engine === "custom-command" ? CUSTOM_COMMAND_SEED_MODEL : catalog.model

/**
 * The order matters: a local command also has the engine "custom-command" and would be called a
 * cloud voice if its origin were not looked at first. A command without a recorded origin counts
 * as cloud.
 */
export function seedSourceNote({ settings, provenance }: Pick<SeedManifest, "settings" | "provenance">): string {
  if (provenance?.voiceOrigin === "local-command") return PREGENERATED_LOCAL_NARRATION_NOTE
  const isCloud = settings?.tts?.engine === "custom-command" && provenance?.voiceOrigin !== "qwen3-tts"
  return isCloud ? PREGENERATED_CLOUD_NARRATION_NOTE : PREGENERATED_NARRATION_NOTE
}

/** Only preset voices of Qwen and declared commands are ever recorded. */
export function narrationSeedSettings(sample: Settings, defaults: VideoSettings, catalog: VoiceCatalog): VideoSettings {
  // The speech rate is set again after the spreads because a sample that holds speechRate as
  // undefined would otherwise wipe out the default.
  const settings = { ...defaults, ...sample, narration: true, speechRate: sample.speechRate ?? defaults.speechRate }
  if (sample.tts?.engine === "custom-command" && sample.tts.customCommand) {
    return { ...settings, tts: { ...sample.tts, fallback: false } }
  }
  const isPreset = (voice?: string) =>
    catalog.voices.some(entry => entry.id === voice && engineOfVoice(entry) === "mlx-qwen")
  // The default voice is what an unsuitable sample falls back to, so it must itself be a preset.
  // This is refused even where the sample's own voice would do.
  if (!isPreset(defaults.voice)) throw refusal("NARRATION_SEED_VOICE_INVALID")
  // A preset voice is kept unless the sample asks for the system engine; in that case, and for a
  // voice that is no preset, the default speaks.
  const voice = isPreset(sample.voice) && requestedEngine(sample) !== "system" ? settings.voice : defaults.voice
  return { ...settings, voice, tts: { engine: "mlx-qwen", fallback: false } }
}

/** The settings of a work that plays the recording. */
export function seededVoice({ voice, speechRate, tts }: VideoSettings) {
  // The command goes along unchanged because the sentence keys depend on the settings it was
  // recorded with. Any other engine is reduced to the preset one.
  const own = tts?.engine === "custom-command" ? tts : { engine: "mlx-qwen" as const }
  return { narration: true, voice, speechRate, tts: own, voiceMuted: false }
}

/** Every sentence under the very key that a production will look for. No engine is touched. */
export function narrationSentencePlan({ scenes }: NarratedBoard, settings: VideoSettings, catalog = voiceCatalog) {
  const route = createSentenceRouter(settings, catalog, undefined, { seedIdentity: true })
  const { speechRate } = settings
  // The index starts again at 0 in each scene, so sceneId and sentenceIndex together give the
  // place of a sentence.
  return scenes.flatMap(({ id: sceneId, narration = "" }) =>
    splitNarration(narration).map((text, sentenceIndex) => {
      const { engine, language, voice, provider } = route(text)
      // Place is no part of the key: the same text in two scenes, with the same voice, language
      // and rate, gets one key and so one recording.
      const cacheKey = ttsSentenceCacheKey(provider, speechRate, text, language, voice)
      return {
        sceneId,
        sentenceIndex,
        text,
        engine,
        model: seedModel(engine, catalog),
        language,
        voice,
        speechRate,
        cacheKey,
      }
    }),
  )
}

/** Null when there is none; one that does not fit fails. */
export async function readNarrationSeed(
  id: string,
  board: NarratedBoard,
  sampleSettings: Settings,
  { root = narrationSeedRoot(), catalog = voiceCatalog, defaults }: SeedOptions = {},
): Promise<NarrationSeed | null> {
  // The id is tested before it is joined to a path. A film without narration has no use for a
  // seed, so both cases answer null and do not fail.
  if (!SEED_ID.test(id) || sampleSettings?.narration !== true) return null
  const directory = join(root, id)
  const manifest = await unlessMissing(readJson<SeedManifest>(join(directory, "manifest.json")))
  // Only a missing manifest counts as no seed. A manifest that holds the JSON value null goes on
  // and fails in headerProblem.
  if (manifest === undefined) return null
  const settings = narrationSeedSettings(
    sampleSettings,
    defaults ?? (await readJson(configFile("settings.json"))),
    catalog,
  )
  // The header has to pass first, since it proves that sentences is an array, and sentenceProblem
  // reads its length without asking.
  const problem = headerProblem(id, manifest, settings, catalog) ?? sentenceProblem(board, manifest, settings, catalog)
  if (problem) throw new Error(`${id} ${problem}`)
  // Repeated sentences share a file, which is hashed once. Each entry's own digest is still
  // compared, so two entries that disagree about one file fail.
  const digests = new Map<string, string>()
  for (const { file, sha256 } of manifest.sentences) {
    if (!digests.has(file)) digests.set(file, await sha256OfFile(join(directory, file)))
    if (digests.get(file) !== sha256) throw new Error(`${id} ${DAMAGED_SEED}`)
  }
  return { directory, manifest, settings }
}

/**
 * Answers a problem text, or undefined when the header fits. The wanted settings are those from
 * narrationSeedSettings, so a changed voice, rate or engine turns the seed down before any
 * sentence is looked at.
 */
function headerProblem(id: string, manifest: SeedManifest | null, wanted: VideoSettings, catalog: VoiceCatalog) {
  const { version, no, codec, model, settings, sentences } = manifest ?? {}
  const engine = wanted.tts?.engine
  const isOwn =
    version === NARRATION_SEED_VERSION && no === id && codec === "aac" && model === seedModel(engine, catalog)
  const isVoice = settings?.voice === wanted.voice && settings.speechRate === wanted.speechRate
  // The recording must have been made without a fallback engine, or some of its sentences could be
  // in another voice.
  const isEngine = settings?.tts?.engine === engine && settings?.tts?.fallback === false
  return isOwn && isVoice && isEngine && Array.isArray(sentences) ? undefined : "旁白种子版本或音色不匹配"
}

function sentenceProblem(
  board: NarratedBoard,
  { sentences }: SeedManifest,
  settings: VideoSettings,
  catalog: VoiceCatalog,
) {
  const plan = narrationSentencePlan(board, settings, catalog)
  // Equal counts are what allow the loop below to pair sentences by index. A board without any
  // sentence is also refused, since there is nothing for a recording to match.
  if (!plan.length || plan.length !== sentences.length) return "旁白种子分句已过期"
  const engine = settings.tts?.engine
  for (const [i, planned] of plan.entries()) {
    // Older seeds of a command name the catalogue's model, which is no part of their keys.
    const isOlder = engine === "custom-command" && sentences[i]?.model === catalog.model
    // Only the model is replaced, and only in this copy, so every other planned field must still
    // match exactly.
    const record = { ...sentences[i], ...(isOlder && { model: planned.model }) }
    // Compares the planned fields in their order and names the first that differs. Strict equality
    // is enough as long as these are plain strings and numbers; an object among them would never
    // match.
    const field = (Object.keys(planned) as (keyof PlannedSentence)[]).find(field => planned[field] !== record[field])
    if (field) return `旁白种子 ${field} 不匹配`
    // By now the recorded engine equals the planned one, so this also refuses a sentence that the
    // router would give to an engine other than the one in the settings.
    if (record.engine !== engine || !isRecording(record)) return "旁白种子句音频格式无效"
  }
}

/**
 * A manifest without pcmDurationSeconds is checked with durationSeconds in its place, so one valid
 * length is enough.
 */
function isRecording({ file, cacheKey, sha256, durationSeconds, pcmDurationSeconds = durationSeconds }: SeedSentence) {
  const isTimed = [durationSeconds, pcmDurationSeconds].every(seconds => Number.isFinite(seconds) && seconds > 0)
  // The file must be named after its key, and the key must be 24 hex digits. This keeps a manifest
  // from pointing outside the seed's folder, and keeps the cache file names made from the key
  // plain.
  return isTimed && file === `${cacheKey}.m4a` && /^[0-9a-f]{24}$/.test(cacheKey) && /^[0-9a-f]{64}$/.test(sha256)
}

/** Empty when there is no such seed. */
export async function narrationSeedDigest(id: string, root = narrationSeedRoot()): Promise<string> {
  // An id of the wrong form never reaches the disk and gets the same empty answer as a missing
  // manifest.
  const bytes = SEED_ID.test(id) && (await unlessMissing(readFile(join(root, id, "manifest.json"))))
  return bytes ? sha256(bytes) : ""
}
