import { readFileSync } from "node:fs"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { FilmReport } from "../../contracts/work/job-reports.ts"
import { configFile } from "../base/disk/paths.ts"
import { inspectSpeechService } from "../providers/speech/openai-speech.ts"
import type { SpeechSettings } from "../providers/speech/types.ts"
import { externalVersionJob } from "../workspace/versions/versions.ts"

/** How to choose among the voices, for those who write storyboards. */
export const VOICE_GUIDANCE: string = JSON.parse(readFileSync(configFile("authoring-copy.json"), "utf8")).voiceGuidance

/** Says nothing of the address, the model or the key. */
export const speechServiceStatus = (settings: SpeechSettings, env?: NodeJS.ProcessEnv) =>
  inspectSpeechService(settings, env).isReady ? "configured-untried" : "not-configured"

export const SYSTEM_VOICE_WARNING = {
  code: "SYSTEM_VOICE_PREVIEW_ONLY",
  message:
    "这支用的是系统语音，仅适合试听；要交付请换配音。System voice is for draft listening only; replace it before delivery.",
}

/** What has really spoken counts before what was chosen: recordings and fallbacks can differ from the choice. */
export function systemVoiceWarning(job: JobRecord, report: Pick<FilmReport, "tts"> | null, selected: string) {
  if (job.settings?.narration === false || externalVersionJob(job)) return null
  const used = report?.tts?.enginesUsed
  const isSystem = Array.isArray(used) ? used.includes("system") : !job.narrationSeed && selected === "system"
  return isSystem ? SYSTEM_VOICE_WARNING : null
}
