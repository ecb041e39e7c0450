// Where each stage of a production runs and what it sends to whom. Content leaves at writing and at speech only.
import { isSpeechEngine, requestedEngine, speechEngines } from "../workbench/speech-engines.ts"

export interface BoundarySettings {
  /** With its provider and address resolved. */
  llm?: { provider?: string; baseUrl?: string }
  /** Nothing is written in this run. */
  fromStoryboard?: boolean
  narration?: boolean
  tts?: { engine?: string; provider?: string; openaiSpeech?: { baseUrl?: string } }
}

export interface StageRule {
  stage: "authoring" | "speech" | "rendering" | "assets"
  /** Which label it gets. */
  kind: "import" | "agent" | "compatible" | "off" | "service" | "custom" | "local"
  runsOn: "local" | "cloud"
  recipient?: string
  /** "storyboard" means the narration's sentences. */
  dataSent: "extractedText" | "storyboard" | "none"
  needsLogin?: boolean
  /** The agent tool's name. */
  tool?: string
}

/** The services that the tools use unless their own configuration says otherwise. */
const AGENT_TOOLS = new Map([
  ["codex-cli", { recipient: "OpenAI", tool: "Codex" }],
  ["claude-cli", { recipient: "Anthropic", tool: "Claude Code" }],
  ["gemini-cli", { recipient: "Google", tool: "Gemini" }],
])
/** One that this machine has is chosen. */
const AUTOMATIC = "automatic-local"
const LOOPBACK = ["localhost", "127.0.0.1", "[::1]"]

class BoundaryError extends Error {
  constructor(readonly code: "authoring" | "speech" | "address") {
    super(code)
  }
}

const local = (stage: StageRule["stage"], kind: StageRule["kind"] = "local"): StageRule => ({
  stage,
  kind,
  runsOn: "local",
  dataSent: "none",
})

/** Fails with a `code` that says what is wrong: "authoring", "speech" or "address". */
export function boundaryStages(settings: BoundarySettings): StageRule[] {
  return [authoring(settings), speech(settings), local("rendering"), local("assets")]
}

function authoring({ llm, fromStoryboard }: BoundarySettings): StageRule {
  if (fromStoryboard === true) return local("authoring", "import")
  const sent = { stage: "authoring", runsOn: "cloud", dataSent: "extractedText" } as const
  const agent = AGENT_TOOLS.get(llm?.provider ?? "codex-cli")
  if (agent) return { ...sent, kind: "agent", ...agent, needsLogin: true }
  if (llm?.provider !== "openai-compatible") throw new BoundaryError("authoring")
  return { ...sent, kind: "compatible", recipient: addressOf(llm.baseUrl).host, needsLogin: false }
}

function speech({ narration, tts }: BoundarySettings): StageRule {
  if (narration === false) return local("speech", "off")
  const engine = requestedEngine({ tts }) ?? AUTOMATIC
  if (engine === AUTOMATIC) return local("speech")
  if (!isSpeechEngine(engine)) throw new BoundaryError("speech")
  const { speaker } = speechEngines[engine]
  if (speaker !== "service") return local("speech", speaker === "command" ? "custom" : "local")
  const { host, hostname } = addressOf(tts?.openaiSpeech?.baseUrl)
  const runsOn = LOOPBACK.includes(hostname) ? "local" : "cloud"
  return { stage: "speech", kind: "service", runsOn, recipient: host, dataSent: "storyboard" }
}

function addressOf(text = ""): URL {
  if (URL.canParse(text) && /^https?:$/.test(new URL(text).protocol)) return new URL(text)
  throw new BoundaryError("address")
}
