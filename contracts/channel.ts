// The system comes in two editions; one immutable table says what each may do.
import * as z from "zod"
import { failure } from "./failure.ts"

export const channelSchema = z.enum(["direct", "mas"])
export type Channel = z.infer<typeof channelSchema>

export type BooleanCapabilityKey =
  | "agentCli"
  | "apiKeyLlm"
  | "apiKeyLlmUi"
  | "optionalExecutables"
  | "modelDownloads"
  | "customCommandTts"
  | "systemTts"
  | "pdfImport"
  | "autoUpdate"
  | "crashUpload"
  | "cli"
  | "livePlayerServer"

export type ChannelCapabilities = Readonly<
  Record<BooleanCapabilityKey, boolean> & {
    /** Which edition's texts the help pages and dictionaries use. */
    helpEdition: Channel
    /** "bookmark": folders outside the workspace are reached through security-scoped bookmarks. */
    externalFiles: "any" | "bookmark"
    /** How the workbench treats a missing capability: its controls are hidden, or stay and answer with an alternative. */
    presentation: Readonly<Partial<Record<BooleanCapabilityKey, "hide" | "alternative">>>
    mcp: "bundled-stdio" | "local-bridge"
    taskProcess: "run-as-node" | "utility-process"
  }
>
export type CapabilityKey = keyof ChannelCapabilities

const direct: ChannelCapabilities = {
  agentCli: true,
  apiKeyLlm: true,
  apiKeyLlmUi: true,
  optionalExecutables: true,
  modelDownloads: true,
  customCommandTts: true,
  systemTts: true,
  pdfImport: true,
  autoUpdate: true,
  crashUpload: true,
  helpEdition: "direct",
  externalFiles: "any",
  presentation: Object.freeze({}),
  mcp: "bundled-stdio",
  cli: true,
  livePlayerServer: true,
  taskProcess: "run-as-node",
}

const mas: ChannelCapabilities = {
  agentCli: false,
  apiKeyLlm: true,
  apiKeyLlmUi: false,
  optionalExecutables: false,
  modelDownloads: true,
  customCommandTts: false,
  systemTts: true,
  pdfImport: false,
  autoUpdate: false,
  crashUpload: false,
  helpEdition: "mas",
  externalFiles: "bookmark",
  presentation: Object.freeze({
    agentCli: "hide",
    apiKeyLlmUi: "hide",
    optionalExecutables: "hide",
    customCommandTts: "hide",
    pdfImport: "alternative",
    autoUpdate: "alternative",
    crashUpload: "hide",
    cli: "alternative",
  }),
  mcp: "local-bridge",
  cli: false,
  livePlayerServer: true,
  taskProcess: "utility-process",
}

export const CHANNEL_CAPABILITIES: Readonly<Record<Channel, ChannelCapabilities>> = Object.freeze({
  direct: Object.freeze(direct),
  mas: Object.freeze(mas),
})

export const capabilityKeys = Object.freeze(Object.keys(direct)) as readonly CapabilityKey[]

/** What the workbench hides when a capability is missing and presented as "hide". */
export type ChannelUiRule = Readonly<{ capability: BooleanCapabilityKey; selector: string; closest?: string }>
export const CHANNEL_UI_RULES: readonly ChannelUiRule[] = Object.freeze(
  [
    { capability: "agentCli", selector: '#agentCliPanel, [data-setting="review"]', closest: ".setting-stack" },
    { capability: "apiKeyLlmUi", selector: "#llmSettingsPanel" },
    { capability: "crashUpload", selector: "[data-crash-upload]" },
    { capability: "cli", selector: "[data-install-cli]" },
    { capability: "customCommandTts", selector: "[data-custom-command-tts]" },
    { capability: "optionalExecutables", selector: "[data-install-executable]" },
  ].map(rule => Object.freeze(rule as ChannelUiRule)),
)

export function parseChannel(value: unknown): Channel {
  const { data } = channelSchema.safeParse(value)
  if (data) return data
  throw failure("CHANNEL_INVALID")
}

const SUFFIX = /@(?:direct|mas)$/

/** Texts that differ by edition carry it as a suffix of their key ("title@mas"): leaves those of one edition, without it. */
export function editionCopy<Value = unknown>(value: unknown, edition: Channel): Value {
  if (!channelSchema.safeParse(edition).success) throw new TypeError("Invalid edition")
  return project(value, edition) as Value
}

function project(value: unknown, edition: Channel): unknown {
  if (Array.isArray(value)) return value.map(item => project(item, edition))
  if (typeof value !== "object" || value === null) return value
  const given = new Map<string, unknown>(Object.entries(value))
  const names = new Set([...given.keys()].map(key => key.replace(SUFFIX, "")))
  const kept = [...names].filter(name => given.has(name) || given.has(`${name}@${edition}`))
  return Object.fromEntries(
    kept.map(name => [name, project(given.get(`${name}@${edition}`) ?? given.get(name), edition)]),
  )
}
