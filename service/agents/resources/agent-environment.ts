// What this installation can do, as an agent is told. Agents install nothing themselves, so they see no command or path.
import type { Channel } from "../../../contracts/channel.ts"
import type { CapabilityEntry } from "../../../contracts/workbench/optional-capabilities.ts"
import {
  editionHasEngine,
  type SpeechEngineId,
  speechEngineIds,
  speechEngines,
} from "../../../contracts/workbench/speech-engines.ts"
import { can, capabilitiesFor, currentChannel, unavailableCapabilities } from "../../base/channel.ts"
import { inspectOptionalCapabilities } from "../../models/optional-capabilities.ts"
import { speechServiceStatus, VOICE_GUIDANCE } from "../../narration/voice-guidance.ts"
import type { SpeechSettings } from "../../providers/speech/types.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"

/**
 * Gathers what this installation can do into one answer for agents: the channel's capabilities,
 * the voices and the optional parts with their state. `environmentForAgents` inspects the optional
 * capabilities once and uses the entries twice, for the voice states and for the list that
 * `capabilityView` shapes. Steps for installing are described but point to a confirmation in the
 * workbench, which is what this rule tells the agent as well.
 */
export const INSTALL_CONSENT_RULE =
  '安装会下载或改动本机：先说明来源、步骤与体积，得到同意后请用户在工作台"本机可选能力"面板按能力编号确认安装。缺项不阻断出片。'

/**
 * Takes the place of an entry's own reason when the channel does not support it; an id not listed
 * here keeps its own.
 */
const CHANNEL_REASONS: Record<string, string> = {
  "mlx-voice": "使用已有配音；见 voiceTiers。",
  "word-aligner": "按字数比例估算时间轴。",
  "pdf-text": "复制 PDF 文字粘贴，或导入 Word/Markdown/TXT。",
}

/**
 * Pairs of exact wording and what an agent reads instead: "安装 mlx-audio 0.5.3" becomes "安装配音依赖".
 * The left side must match the step title literally, or the title goes through unchanged.
 */
const PLAIN_TITLES = [
  ["建立 Python 3.12 环境", "建立配音环境"],
  ["安装 mlx-audio 0.5.3", "安装配音依赖"],
  ["下载配音模型 Qwen3-TTS CustomVoice", "下载 Qwen 模型"],
]

type Options = { channel?: Channel; inspect?: typeof inspectOptionalCapabilities; settings?: SpeechSettings }

/**
 * Stored settings are read only when none are passed in, since a default is evaluated only for
 * undefined.
 */
export async function environmentForAgents(options: Options = {}) {
  const { channel = currentChannel(), inspect = inspectOptionalCapabilities, settings = await getSettings() } = options
  const entries = await inspect({ channel })
  const statusOf = (engine: SpeechEngineId) => {
    // The channel is asked first, so an engine it does not carry is never called merely missing.
    // One that it carries but the inspection does not list counts as "missing".
    if (!editionHasEngine(engine, capability => can(capability, channel))) return "channel-unsupported"
    return entries.find(({ id }) => id === speechEngines[engine].capabilityId)?.status ?? "missing"
  }
  return {
    channel,
    channelCapabilities: capabilitiesFor(channel),
    unavailableCapabilities: unavailableCapabilities(channel),
    rule: can("cli", channel)
      ? INSTALL_CONSENT_RULE
      : "下载先报体积、来源、步骤，得到同意后在工作台确认；缺项按 voiceTiers。",
    voiceTiers: VOICE_GUIDANCE,
    voiceOptions: {
      "mlx-qwen": statusOf("mlx-qwen"),
      "sherpa-kokoro": statusOf("sherpa-kokoro"),
      "openai-speech": speechServiceStatus(settings),
    },
    capabilities: entries.map(capabilityView),
  }
}

function capabilityView(entry: CapabilityEntry) {
  const { id, name, status, benefit, sizeBytes } = entry
  if (!entry.channelSupported) {
    // Name, benefit and size are left out along with the steps, as nothing here can be installed
    // on this channel.
    return { id, status, channelReason: CHANNEL_REASONS[id] ?? entry.channelReason, nextSteps: [] }
  }
  // A step may belong to another capability, which is then the one to confirm; without one of its
  // own it takes the id of this entry.
  const nextSteps = entry.nextSteps.map(({ title, downloadBytes, capability = id }) => ({
    title: PLAIN_TITLES.reduce((text, [exact, plain]) => text.replace(exact, plain), title),
    downloadBytes,
    capability,
    needsConsent: true,
    action: "confirm-in-workbench",
  }))
  // A capability behind a speech engine refers to `voiceTiers`, which stands in the same answer,
  // instead of its own fallback.
  const isVoice = speechEngineIds.some(engine => speechEngines[engine].capabilityId === id)
  const fallback = isVoice ? "见 voiceTiers。" : entry.fallback
  return { id, name, status, benefit, fallback, sizeBytes, nextSteps }
}
