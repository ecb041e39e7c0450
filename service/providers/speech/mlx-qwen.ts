// The Qwen voice of Apple silicon, spoken by a script in the local voice environment.
import { rm } from "node:fs/promises"
import { failure } from "../../../contracts/failure.ts"
import { assertCan } from "../../base/channel.ts"
import { messageOf, run as runProgram, writeJson as writeJsonFile } from "../../base/common.ts"
import { engineUnavailable } from "../../base/messages/environment-errors.ts"
import { ttsProcessEnv, ttsPython, ttsScript } from "../../models/voice-environment.ts"
import type { VoiceCatalog } from "./sentence-voice.ts"
import type { SpeechSettings, TtsIdentity, TtsItem, TtsProvider } from "./types.ts"

/**
 * Forty minutes for one run of the script, whether the manifest holds a whole film or the one
 * sentence that synthesizeOne puts in it.
 */
const BATCH_LIMIT_MS = 2_400_000

/**
 * The whole catalogue entry goes into the key, so a change to any of its fields gives another
 * identity, even when the id stays the same.
 */
export function mlxQwenCacheIdentity({ voice }: SpeechSettings, catalog: VoiceCatalog | null): TtsIdentity {
  const entry = catalog?.voices.find(({ id }) => id === voice)
  if (!catalog || !entry) throw failure("QWEN_VOICE_UNKNOWN", { params: { voice: String(voice) } })
  return { name: "mlx-qwen", key: [catalog.engine, catalog.model, entry] }
}

export function createMlxQwenProvider(
  settings: SpeechSettings,
  catalog: VoiceCatalog | null,
  { run = runProgram, writeJson = writeJsonFile, remove = rm } = {},
): TtsProvider {
  assertCan("optionalExecutables")

  const synthesizeBatch: TtsProvider["synthesizeBatch"] = async (manifest, { onProgress } = {}) => {
    assertCan("optionalExecutables")
    try {
      const { stdout } = await run(ttsPython(), [ttsScript("local_tts.py"), "--manifest", manifest], {
        timeout: BATCH_LIMIT_MS,
        env: ttsProcessEnv(),
        // Progress is passed on from stdout alone, as trimmed text; what the script writes to
        // stderr is not reported.
        onOutput: (text, stream) => stream === "stdout" && onProgress?.(text.trim()),
      })
      return documentIn(stdout)
    } catch (error) {
      // The script's marker in the error text tells a missing model from other failures, which are
      // thrown on as they came.
      throw messageOf(error).includes("TTS_MODEL_MISSING") ? engineUnavailable("mlx-qwen", error) : error
    }
  }

  async function synthesizeOne({ text, output, voice = settings.voice, language }: TtsItem): Promise<void> {
    assertCan("optionalExecutables")
    // The process id keeps two processes that speak to the same output from overwriting each
    // other's manifest.
    const manifest = `${output}.${process.pid}.manifest.json`
    try {
      await writeJson(manifest, [{ text, voice, ...(language && { language }), output }])
      await synthesizeBatch(manifest)
    } finally {
      // With force, a manifest that was never written is no error here, so the first failure is
      // the one that reaches the caller.
      await remove(manifest, { force: true })
    }
  }

  // The identity is worked out at creation, so an unknown voice or a null catalogue throws before
  // anything is spoken.
  return { ...mlxQwenCacheIdentity(settings, catalog), synthesizeOne, synthesizeBatch }
}

function documentIn(stdout: string): unknown {
  try {
    return JSON.parse(stdout)
  } catch {
    return undefined // lines of progress
  }
}
