// A copied film names the voice of its recording by the makers' command, which nobody else has.

import { type Fields, isRecord } from "../../../contracts/values.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { requestedEngine } from "../../../contracts/workbench/speech-engines.ts"
import { commandAvailable } from "../../base/processes/find-command.ts"
import { seededNarrationRevoiceSettings } from "./seeded-edits.ts"

type Warning = { code: string; path: string; message: string; hint: string; params: Record<string, string> }
type InstalledVoice = { settings: Fields; warnings: Warning[] }

/** One installed voice for the whole film, where the command that is to speak is not on this computer. */
export async function installedVoice(
  storyboard: unknown,
  settings: Fields,
  { revoice = seededNarrationRevoiceSettings } = {},
): Promise<InstalledVoice> {
  const { narration, tts } = settings as Partial<VideoSettings>
  const program = tts?.customCommand?.command?.[0]
  if (narration !== true || requestedEngine({ tts }) !== "custom-command" || !program || commandAvailable(program)) {
    return { settings: {}, warnings: [] }
  }
  const scenes = isRecord(storyboard) && Array.isArray(storyboard.scenes) ? storyboard.scenes.filter(isRecord) : []
  const voice = await revoice({ scenes }, settings as VideoSettings)
  if (!voice) {
    const silent = {
      code: "NARRATION_WITHOUT_VOICE",
      path: "settings.tts",
      message: `本机没有配音命令 ${program}，也没有可用的本机语音，成片没有旁白`,
      hint: "在“可选能力”里安装配音后，把 settings.narration 设为 true 再更新。",
      params: { program },
    }
    return { settings: { narration: false }, warnings: [silent] }
  }
  const revoiced = {
    code: "NARRATION_REVOICED",
    path: "settings.tts",
    message: `本机没有配音命令 ${program}，整片改用本机已装的语音`,
    hint: "样片副本只在旁白文字、音色与语速都不变时用自带的录音；要换别的声音，请改 settings 的 voice 与 tts。",
    params: { program },
  }
  return { settings: voice, warnings: [revoiced] }
}
