// Tells what a production finds on this machine. Nobody may be kept from working by it: films are played and exported
// without most of these tools.
import type { BooleanCapabilityKey } from "../../contracts/channel.ts"
import { can } from "../base/channel.ts"
import { readJson, run } from "../base/common.ts"
import { configFile } from "../base/disk/paths.ts"
import { inspectOptionalCapabilities } from "../models/optional-capabilities.ts"
import { mlxVoiceReady } from "../models/voice-environment.ts"
import { inspectExtractProviders } from "../providers/extract/index.ts"
import { inspectLlmProviders } from "../providers/llm/index.ts"
import { inspectTtsProviders } from "../providers/speech/index.ts"
import { getSettings } from "../workspace/settings/settings-store.ts"

/**
 * Loosely typed, so that a test can pass a probe of its own without the full signature.
 */
type Inspect = (...given: any[]) => Promise<any>
type EnvironmentProbes = {
  runImpl?: typeof run
  llmInspect?: Inspect
  ttsInspect?: Inspect
  extractInspect?: Inspect
  optionalInspect?: Inspect
}

/**
 * The limit for each lookup. They run at the same time, so several slow ones do not add up.
 */
const LOOKUP_MS = 5000

/** By the capabilities of the edition that need them, whatever the system is. */
const COMMANDS: [name: string, ...needs: BooleanCapabilityKey[]][] = [
  ["node"],
  ["ffmpeg"],
  ["ffprobe"],
  ["pdftotext", "pdfImport", "optionalExecutables"],
  ["codex", "agentCli"],
  ["say", "systemTts"],
]

/**
 * The probes can be replaced one by one; those left out are the real ones. A missing command ends
 * up as `ok: false`, but an error from a provider or optional probe is not caught here.
 */
export async function doctor(probes: EnvironmentProbes = {}) {
  const { runImpl = run, llmInspect = inspectLlmProviders, ttsInspect = inspectTtsProviders } = probes
  const { extractInspect = inspectExtractProviders, optionalInspect = inspectOptionalCapabilities } = probes
  // All needs of a command must be met: `pdftotext` is listed only with both of its capabilities.
  // Commands without needs are listed everywhere, as `every` holds for an empty list.
  const names = COMMANDS.filter(([, ...needs]) => needs.every(need => can(need))).map(([name]) => name)
  // Each rejection becomes `false`, whatever its cause, so one failed lookup cannot reject the
  // rest. The answers keep the order of `COMMANDS`.
  const checks = await Promise.all(
    names.map(async name => ({
      name,
      ok: await runImpl("/usr/bin/which", [name], { timeout: LOOKUP_MS }).then(
        () => true,
        () => false,
      ),
    })),
  )
  const hasExecutables = can("optionalExecutables")
  // A missing or unreadable file gives null, which rules out the neural voice below and is also
  // what the speech probe receives.
  const voices = await readJson(configFile("voices.json")).catch(() => null)
  // The voice environment is asked last, and only if the edition and the voice list allow it.
  const neuralAvailable = hasExecutables && voices !== null && (await mlxVoiceReady())

  const settings = await getSettings()
  // The three run together once the settings are there. Their answers do not enter into `ready`,
  // which counts the listed commands alone.
  const [llm, tts, extract] = await Promise.all([llmInspect(settings), ttsInspect(settings, voices), extractInspect()])
  return {
    providers: { llm, tts, extract },
    checks,
    optional: await optionalInspect(),
    ready: checks.every(({ ok }) => ok),
    neuralAvailable,
    cloudStage: "文档改写或选择云端配音服务时需要联网；配音服务凭据不会写入作品",
    localStage: hasExecutables
      ? "本机配音可选 Qwen、已下载的 Kokoro、系统语音或自定义命令；Kokoro 下载需联网，合成在本机运行；画面与视频编码在本机运行"
      : "本机配音可选已下载的 Kokoro 或系统语音；Kokoro 下载需联网，合成在本机运行；画面与视频编码在本机运行",
  }
}
