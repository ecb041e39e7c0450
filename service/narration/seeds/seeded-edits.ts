// A film keeps one voice: narration that was edited is not filled up by another engine beside its recording.
import { join } from "node:path"
import type { Storyboard } from "../../../contracts/board/storyboard.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import {
  engineSetting,
  REVOICING_ENGINES,
  requestedEngine,
  speechEngines,
} from "../../../contracts/workbench/speech-engines.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { voiceCacheDir } from "../../base/disk/paths.ts"
import { inspectTtsProviders } from "../../providers/speech/inspection.ts"
import { detectSentenceLanguage, voiceCatalog } from "../../providers/speech/sentence-voice.ts"
import { renderBoard } from "../../scenes/board/registry.ts"
import { SEED_ENGINES, seedEngineRunnable } from "../sentence-router.ts"
import { narrationSentencePlan } from "./narration-seed.ts"

/**
 * Only the engine that these settings lead to counts; another one being available does not help,
 * as it would bring in a second voice.
 */
async function canSpeak(settings: VideoSettings): Promise<boolean> {
  const { current, providers } = await inspectTtsProviders(settings, voiceCatalog)
  return providers.some(({ name, available }) => name === current && available)
}

/** Null when every sentence can be heard in the recording's voice. */
export async function seededNarrationEditNotice(
  job: Pick<JobRecord, "narrationSeed">,
  storyboard: Storyboard,
  settings: VideoSettings,
  { available = canSpeak }: { available?: (settings: VideoSettings) => Promise<boolean> | boolean } = {},
): Promise<string | null> {
  const engine = requestedEngine(settings) ?? ""
  // Films without a seed, without narration, with a soundtrack or with an engine that makes no
  // seeds have no recorded voice to protect, so they get no notice.
  if (!job.narrationSeed || !settings.narration || storyboard.soundtrack || !SEED_ENGINES.includes(engine)) return null
  // Planned from the board as it is rendered, so that the keys are those under which the import
  // has stored its sentences. An edited sentence gets a new key and therefore shows up as missing.
  const plan = narrationSentencePlan(renderBoard(storyboard, settings).board, settings)
  const cached = await Promise.all(plan.map(({ cacheKey }) => isFile(join(voiceCacheDir(), `${cacheKey}.wav`))))
  const missing = cached.filter(isThere => !isThere).length
  // The engine is inspected last, and only if a sentence is missing and the engine can be run at
  // all.
  if (!missing || (seedEngineRunnable(engine) && (await available(settings)))) return null
  return (
    `修改已保存；${missing} 句新旁白需要可用的配音引擎。为保留整片统一音色，继续播放上次画面与已有配音；` +
    "可保留原配音继续播放，恢复原旁白文字后更新；也可“改用本机配音整片重配”，整片使用统一音色，或关闭“生成旁白”后更新画面。"
  )
}

/** One installed engine and one voice for the whole film. */
export async function seededNarrationRevoiceSettings(
  { scenes }: { scenes: readonly { narration?: string }[] },
  settings: VideoSettings,
  { inspect = inspectTtsProviders } = {},
) {
  const { providers } = await inspect(settings, voiceCatalog)
  // The order of REVOICING_ENGINES decides when several are installed.
  const engine = REVOICING_ENGINES.find(engine => providers.some(one => one.name === engine && one.available))
  if (!engine) return null
  // All narration is judged as one text, so a film in two languages still gets a single voice,
  // that of its main language.
  const language = detectSentenceLanguage(scenes.map(({ narration = "" }) => narration).join(" ")).primaryLanguage
  const listed = voiceCatalog.voices.find(voice => voice.engine === engine && voice.language === language)?.id
  // The catalogue's first voice for this engine and language goes before the engine's own default.
  // With neither, the answer is null, which installedVoice turns into a film without narration.
  const voice = listed ?? speechEngines[engine].defaultVoice?.[language]
  if (!voice) return null
  // The fallback is off so that a failing sentence cannot bring in a second engine.
  return { narration: true, voice, tts: { ...engineSetting(engine), fallback: false } }
}
