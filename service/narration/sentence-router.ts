// Who speaks a sentence, and under which name its speech is kept.
import { refusal } from "../../contracts/failure.ts"
import { editionHasEngine, requestedEngine, type SpeechEngineId } from "../../contracts/workbench/speech-engines.ts"
import { can } from "../base/channel.ts"
import { contentFingerprint } from "../base/common.ts"
import { mlxVoiceReady } from "../models/voice-environment.ts"
import { customCommandCacheIdentity } from "../providers/speech/custom-command.ts"
import { mlxQwenCacheIdentity } from "../providers/speech/mlx-qwen.ts"
import { getTtsProvider, resolveTtsSelection, speakingWith } from "../providers/speech/selection.ts"
import {
  detectSentenceLanguage,
  pickVoiceForSentence,
  type SentenceLanguage,
  type VoiceCatalog,
  type VoiceRoute,
} from "../providers/speech/sentence-voice.ts"
import type { SpeechSettings, TtsIdentity, TtsProvider } from "../providers/speech/types.ts"
import { withZhPronunciation } from "./pronunciation.ts"

/** Those whose recordings can come with a work. */
export const SEED_ENGINES: readonly string[] = ["mlx-qwen", "custom-command"] satisfies SpeechEngineId[]

/** The command of a recording is somebody else's: it names the recording and is never run. */
export const seedEngineRunnable = (engine: string | undefined): boolean =>
  engine === "mlx-qwen" && editionHasEngine(engine, can) && mlxVoiceReady()

/**
 * What the router hands on for a sentence: an identity that goes into the cache key, and a way to
 * speak one sentence. Speaking in batches is optional, and `seedOnly` marks a provider that merely
 * names recordings.
 */
type RoutedProvider = TtsIdentity &
  Pick<TtsProvider, "synthesizeOne"> &
  Partial<Pick<TtsProvider, "synthesizeBatch">> & { seedOnly?: true }

export type SentenceRoute = SentenceLanguage & VoiceRoute & { provider: RoutedProvider }
export type ProviderFactory = (settings: SpeechSettings, catalog: VoiceCatalog | null) => RoutedProvider
export type SentenceRouter = ReturnType<typeof createSentenceRouter>

/** Recordings are stored under these keys: another construction needs new recordings. */
export function ttsSentenceCacheKey(
  provider: Pick<RoutedProvider, "key" | "pronunciationKey">,
  speechRate: number | string,
  text: string,
  language: string,
  voice: string,
): string {
  // The reading is part of the key, so a changed pronunciation of the same text asks for new
  // speech. A provider without `pronunciationKey` adds an empty list.
  const reading = provider.pronunciationKey?.(text) ?? []
  return contentFingerprint([provider.key, speechRate, text, language, voice, reading]).slice(0, 24)
}

/** With `seedIdentity`, sentences of a recorded engine are only named, never spoken. */
export function createSentenceRouter(
  given: SpeechSettings,
  catalog: VoiceCatalog | null,
  factory: ProviderFactory = getTtsProvider,
  { seedIdentity = false } = {},
) {
  const selection = resolveTtsSelection(given, catalog)
  const requested = requestedEngine(given) ?? ""
  // Both are needed: the caller asks for identities only, and the requested engine is one whose
  // recordings can come with a work.
  const isDataOnly = seedIdentity && SEED_ENGINES.includes(requested)
  // Recordings keep the engine and settings as given, because a resolved selection could differ
  // from them and lead to other keys.
  const { engine, settings } = isDataOnly ? { engine: requested, settings: given } : selection
  // One provider for each pair of engine and voice, shared by all sentences that are routed to it.
  const providers = new Map<string, RoutedProvider>()

  // A factory that throws still yields a provider, so sentences can be routed and looked up in the
  // cache; the error comes out of `synthesizeOne`.
  function build({ engine, voice }: VoiceRoute): RoutedProvider {
    const routed = speakingWith(settings, engine, voice)
    try {
      return withZhPronunciation(isDataOnly ? recording(engine, routed, catalog) : factory(routed, catalog))
    } catch (error) {
      // It fails only when it has to speak.
      return { name: engine, key: [engine, voice], synthesizeOne: () => Promise.reject(error) }
    }
  }

  function route(sentence: string, fallback = false): SentenceRoute {
    const language = detectSentenceLanguage(sentence)
    // The fallback drops the chosen voice, which belongs to another engine, and lets one be picked
    // for the system engine by the language of the sentence.
    const asked = fallback ? { engine: "system", settings: { ...settings, voice: "" } } : { engine, settings }
    const picked = pickVoiceForSentence({ ...language, ...asked, voices: catalog?.voices })
    // As JSON the two parts stay apart: "a" with "bc" cannot meet "ab" with "c".
    const pair = JSON.stringify([picked.engine, picked.voice])
    if (!providers.has(pair)) providers.set(pair, build(picked))
    return { ...language, ...picked, provider: providers.get(pair)! }
  }

  // The function carries both values because voicing needs them too: the engine sets how many
  // sentences are spoken at once, and `isDataOnly` forbids the fallback.
  return Object.assign(route, { selection, isDataOnly })
}

/**
 * Takes the identity of the real engine, so that the keys lead to the files it once made, while
 * speaking is refused.
 */
function recording(engine: string, settings: SpeechSettings, catalog: VoiceCatalog | null): RoutedProvider {
  return {
    ...(engine === "custom-command" ? customCommandCacheIdentity(settings) : mlxQwenCacheIdentity(settings, catalog)),
    seedOnly: true,
    synthesizeOne: () => Promise.reject(refusal("NARRATION_RECORDING_MISSING")),
  }
}
