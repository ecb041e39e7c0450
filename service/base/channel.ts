// Which edition this process belongs to, and what it may do.
import { readFileSync } from "node:fs"
import path from "node:path"
import {
  type BooleanCapabilityKey,
  CHANNEL_CAPABILITIES,
  type Channel,
  type ChannelCapabilities,
  capabilityKeys,
  editionCopy,
  parseChannel,
} from "../../contracts/channel.ts"
import { codeOf, errorSaying, refusal } from "../../contracts/failure.ts"
import { appDir, configFile, isPackagedApp } from "./disk/paths.ts"

type CapabilityCopy = { reason: string; hint: string }

/**
 * Read while the module loads, so a missing or broken file already fails the import.
 */
const copy: unknown = JSON.parse(readFileSync(configFile("channel-copy.json"), "utf8"))
const GENERAL_COPY: CapabilityCopy = { reason: "使用已有功能继续制作。", hint: "使用样片、模板或粘贴文字。" }

/**
 * The file decides wherever it can be read. The environment is asked only in a checkout without
 * one, and then there is no build version.
 */
export function readChannelConfig(options: { appPath: string; isPackaged: boolean; env?: NodeJS.ProcessEnv }): {
  channel: Channel
  buildVersion?: string
} {
  const { appPath, isPackaged, env = process.env } = options
  let config: { channel?: unknown; buildVersion?: unknown } | null
  try {
    config = JSON.parse(readFileSync(path.join(appPath, "desktop", "channel.json"), "utf8"))
  } catch (error) {
    // An installed package never asks the environment: a process started beside it cannot change its edition.
    if (isPackaged || codeOf(error) !== "ENOENT") throw error
    // `??` steps in for an unset variable only; an empty one goes to parseChannel as it is.
    return { channel: parseChannel(env.QUENLOMIR_CHANNEL ?? "direct") }
  }
  // A file that holds just `null` parses without error, hence the `?.` here and below.
  const channel = parseChannel(config?.channel)
  const buildVersion = config?.buildVersion
  if (buildVersion === undefined) return { channel }
  if (typeof buildVersion !== "string" || !/^\d+(\.\d+){0,2}$/.test(buildVersion)) {
    throw refusal("BUILD_VERSION_INVALID")
  }
  return { channel, buildVersion }
}

export function readRuntimeChannel(
  options: { root?: string; packaged?: boolean; env?: NodeJS.ProcessEnv } = {},
): Channel {
  // An `env` left undefined is passed on as such, and readChannelConfig then takes process.env.
  const { root = appDir(), packaged = isPackagedApp(root), env } = options
  return readChannelConfig({ appPath: root, isPackaged: packaged, env }).channel
}

/**
 * Shared by every call that names no edition. It is set only after a successful read, so a read
 * that throws is tried again at the next call.
 */
let running: Channel | undefined

/** The edition of this process: read once, and kept for its life. */
export function currentChannel(): Channel {
  running ??= readRuntimeChannel()
  return running
}

/**
 * An edition passed by the caller is parsed as well, so the table is never indexed with an unknown
 * name.
 */
export const capabilitiesFor = (edition: Channel = currentChannel()): ChannelCapabilities =>
  CHANNEL_CAPABILITIES[parseChannel(edition)]

export function can(key: BooleanCapabilityKey, edition?: Channel): boolean {
  const value: unknown = capabilitiesFor(edition)[key]
  // Some capabilities hold words, such as `mcp` with "bundled-stdio". Any such word would count as
  // true in a condition, so asking for one here is refused.
  if (typeof value !== "boolean") throw refusal("EDITION_CAPABILITY_INVALID", { params: { key } })
  return value
}

/**
 * Returns silently when the capability is there. Otherwise the hint goes out twice: in the message
 * for people, and as the next action for a program.
 */
export function assertCan(key: BooleanCapabilityKey, edition?: Channel): void {
  if (can(key, edition)) return
  const entry = channelCopy(key, edition)
  throw errorSaying(`${entry.reason} ${entry.hint}`, {
    code: "CHANNEL_UNSUPPORTED",
    status: 400,
    capability: key,
    ...entry,
    nextActions: [{ action: "use-alternative", message: entry.hint }],
    docs: "sorvane://environment",
  })
}

export function channelCopy(key: string, edition: Channel = currentChannel()): CapabilityCopy {
  const entries = editionCopy<Record<string, CapabilityCopy>>(copy, edition)
  // `hasOwn` keeps inherited names such as `constructor` from passing for entries. The general
  // wording is handed out as a copy, so a caller that changes it does not alter the shared one.
  return Object.hasOwn(entries, key) ? entries[key] : { ...GENERAL_COPY }
}

export function unavailableCapabilities(
  edition: Channel = currentChannel(),
): ({ key: BooleanCapabilityKey } & CapabilityCopy)[] {
  const capabilities = capabilitiesFor(edition)
  // The strict comparison passes over capabilities that hold words, which is what makes the cast
  // hold.
  const missing = capabilityKeys.filter(key => capabilities[key] === false) as BooleanCapabilityKey[]
  return missing.map(key => ({ key, ...channelCopy(key, edition) }))
}

export const requiresExternalBookmarks = (edition?: Channel): boolean =>
  capabilitiesFor(edition).externalFiles === "bookmark"

/** How an agent connects to the running edition. The handbooks are resources of that very connection. */
export function channelGuide(): string {
  // Only the edition of this process is asked. The parts of the longer text are joined with
  // nothing between them, so each brings its own punctuation or closing space.
  if (capabilitiesFor().mcp === "bundled-stdio") return "在 agent 设置中添加澄幕的 MCP 连接。"
  return [
    "复制指令给你的 Agent，通过本机连接继续修改；交付配音优先样片原声种子、已授权语音服务、Kokoro；都没有就用字幕与配乐。",
    "系统语音仅草稿试听，不用于交付。",
    "本机桥需要 Node.js 20 或更高版本，用 npx 启动 @sorvane/mcp；连接配置（含令牌）在 App 的设置里复制。",
    "Agent 手册：sorvane://manual/agent/zh English: sorvane://manual/agent/en ",
    "你经本机连接操控 App：用 @sorvane/mcp 连接时，codeDir、filePath 直接写你项目里的本地路径（会上传进 App）；fork_template、get_job、preview_scene、wait_job 返回的文件会下载到 sorvane-out/ 并换成本地路径，在本地改完再 make_video({codeDir}) 提交。",
    "HTTP 直连读不到你的本地文件：用 fork_template 起步、storyboard 内联提交。",
  ].join("")
}
