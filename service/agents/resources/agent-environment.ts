// What this installation can do, as an agent is told. Agents install nothing themselves.
import type { Channel } from "../../../contracts/channel.ts"
import type { VideoSettings } from "../../../contracts/settings.ts"
import { can, capabilitiesFor, currentChannel, unavailableCapabilities } from "../../base/channel.ts"

export const INSTALL_CONSENT_RULE =
  '安装会下载或改动本机：先说明来源、步骤与体积，得到同意后请用户在工作台"本机可选能力"面板按能力编号确认安装。缺项不阻断出片。'

/** No speech engine and no optional capability can be looked for yet: the view says so instead of listing none. */
export async function environmentForAgents({
  channel = currentChannel(),
}: {
  channel?: Channel
  settings?: VideoSettings
} = {}) {
  const missing = { code: "FEATURE_MISSING", message: "当前版本不支持这项功能" }
  return {
    channel,
    channelCapabilities: capabilitiesFor(channel),
    unavailableCapabilities: unavailableCapabilities(channel),
    rule: can("cli", channel)
      ? INSTALL_CONSENT_RULE
      : "下载先报体积、来源、步骤，得到同意后在工作台确认；缺项按 voiceTiers。",
    voiceTiers: "当前版本还不能配音：保持 settings.narration 为 false，用画面文字讲清内容。",
    voiceOptions: missing,
    capabilities: missing,
  }
}
