// Which agent tools this machine has, and whether they are signed in. The tools keep their credentials: none is read.
import { access, readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { NODE_DOWNLOAD_URL } from "../../../../contracts/app-constants.ts"
import { codeOf, sourceSentence } from "../../../../contracts/failure.ts"
import { assertCan } from "../../../base/channel.ts"
import { commandAvailable as isOnPath } from "../../../base/processes/find-command.ts"
import { type RunResult, run } from "../../../base/processes/run-program.ts"
import { toolAddresses } from "./cli-addresses.ts"

/**
 * Holds for sign-in queries only. The version query has a longer limit, and both run at once, so a
 * slow version check does not use up this time.
 */
const PROBE_TIMEOUT_MS = 5000
/** Gemini CLI loads for as long as this takes on a busy machine. */
const VERSION_TIMEOUT_MS = 20_000

const tool = (command: string, loginArgs: string[], loginCommand: string, installCommand: string) => ({
  command,
  loginArgs,
  loginCommand,
  installCommand,
})

/**
 * The keys are the tool names that callers pass in. `loginCommand` is text for the user, while
 * `command` and `loginArgs` are what `startCliLogin` runs: for Claude the text says `claude`, but
 * `claude auth login` is started.
 */
export const agentCommands = {
  "codex-cli": tool("codex", ["login"], "codex login", "npm install -g @openai/codex"),
  "claude-cli": tool(
    "claude",
    ["auth", "login"],
    "claude",
    `curl -fsSL ${toolAddresses.claudeInstallScript.url} | bash`,
  ),
  "gemini-cli": tool("gemini", [], "gemini", "npm install -g @google/gemini-cli"),
  "qwen-cli": tool("qwen", [], "qwen", "npm install -g @qwen-code/qwen-code"),
  "kimi-cli": tool("kimi", [], "kimi /login", "npm install -g @moonshot-ai/kimi-code"),
}

/**
 * `Object.freeze` is shallow, so the argument list has to be frozen separately from the object
 * that holds it.
 */
const installer = (command: string, args: string[], requiresNode: boolean) =>
  Object.freeze({ command, args: Object.freeze(args), requiresNode })

/** The only installers that are ever started. Claude Code's pipe is carried out in two steps: see `startCliInstall`. */
export const agentInstallers = Object.freeze({
  "codex-cli": installer("npm", ["install", "-g", "@openai/codex"], true),
  "claude-cli": installer("/bin/bash", ["-o", "pipefail", "-c", agentCommands["claude-cli"].installCommand], false),
  "gemini-cli": installer("npm", ["install", "-g", "@google/gemini-cli"], true),
})

export type AgentCli = keyof typeof agentCommands
/** The tools that can be installed, signed in to and put to work. The others are planned. */
type SupportedCli = keyof typeof agentInstallers

/**
 * Looks at own keys only, because inherited names such as `toString` would pass an `in` test and
 * then be used to look up an installer.
 */
export const isSupportedCli = (name: unknown): name is SupportedCli =>
  typeof name === "string" && Object.hasOwn(agentInstallers, name)

export const commandAvailable = async (name: string): Promise<boolean> => isOnPath(name)

/**
 * Any failure counts as absent, including a path that this user may not reach.
 */
export const fileExists = (file: string): Promise<boolean> =>
  access(file).then(
    () => true,
    () => false,
  )

export type CommandLookup = (name: string) => boolean | Promise<boolean>

/**
 * Tools that need Node are ready only when both `node` and `npm` are found; for Claude nothing is
 * looked up and the answer is always ready. The hint is filled in only when something is lacking.
 */
export async function cliInstallReadiness(provider: SupportedCli, hasCommand: CommandLookup = commandAvailable) {
  const { requiresNode } = agentInstallers[provider]
  const ready = !requiresNode || (await Promise.all([hasCommand("node"), hasCommand("npm")])).every(Boolean)
  return {
    installRequiresNode: requiresNode,
    installReady: ready,
    installHint: ready ? "" : sourceSentence("NODE_REQUIRED", { url: NODE_DOWNLOAD_URL }),
  }
}

interface Login {
  /** Null: unknown. */
  loggedIn: boolean | null
  /**
   * A sentence for the user that says what `loggedIn` was concluded from.
   */
  loginEvidence: string
}

/**
 * The readiness fields are present only for a supported tool that is not installed yet.
 */
export interface AgentCliStatus extends Login, Partial<Awaited<ReturnType<typeof cliInstallReadiness>>> {
  name: AgentCli
  /**
   * "planned" also covers a supported tool that is merely not installed; "unavailable" means that
   * the edition refuses agent tools.
   */
  status: "ready" | "planned" | "unavailable"
  installed: boolean
  version: string | null
  loginCommand?: string
  installCommand?: string
  /**
   * An unknown login counts as available; only a definite false, or a status other than "ready",
   * rules the tool out.
   */
  available: boolean
  /** This and the rest: why the edition has no agent tools. */
  code?: string
  capability?: string
  reason?: string
  hint?: string
  nextActions?: unknown[]
}

export interface CliProbes {
  hasCommand?: CommandLookup
  runImpl?: typeof run
  /**
   * Replaces the check for credential files only. Settings files are still read from the disk,
   * below `home` or the folder named in the environment.
   */
  existsImpl?: (file: string) => boolean | Promise<boolean>
  home?: string
  /** Without it the answer comes at once. */
  withVersion?: boolean
}

/**
 * The edition is checked before anything is looked up or started. Installed Gemini with a
 * credential file gives "ready", `loggedIn` null and `available` true; Codex that is not installed
 * gives "planned", `loggedIn` false and the readiness fields.
 */
export async function inspectAgentCli(name: AgentCli, probes: CliProbes = {}): Promise<AgentCliStatus> {
  const refused = editionRefusal(name)
  if (refused) return refused
  const { hasCommand = commandAvailable, runImpl = run, withVersion = true } = probes
  const { command, loginCommand, installCommand } = agentCommands[name]
  const ask = (...args: string[]) => runImpl(command, args, { timeout: PROBE_TIMEOUT_MS })

  const installed = await hasCommand(command)
  // The two questions do not depend on each other and run side by side. A failed version query
  // becomes null, so it cannot spoil the login answer.
  const [version, login] = await Promise.all([
    installed && withVersion
      ? runImpl(command, ["--version"], { timeout: VERSION_TIMEOUT_MS }).then(firstLine, () => null)
      : null,
    installed ? inspectLogin(name, ask, probes) : { loggedIn: false, loginEvidence: "CLI 未安装" },
  ])
  // An installed tool without an installer entry stays planned: Qwen on the PATH gives `installed`
  // true, yet `available` false.
  const planned = !installed || !isSupportedCli(name)
  return {
    name,
    status: planned ? "planned" : "ready",
    installed,
    version,
    ...login,
    ...(!installed && isSupportedCli(name) && (await cliInstallReadiness(name, hasCommand))),
    loginCommand,
    installCommand,
    available: !planned && login.loggedIn !== false,
  }
}

/**
 * Empty output gives an empty text, not null, because splitting always yields at least one piece.
 */
const firstLine = ({ stdout }: RunResult) => stdout.trim().split(/\r?\n/)[0].slice(0, 120)

function editionRefusal(name: AgentCli): AgentCliStatus | undefined {
  try {
    assertCan("agentCli")
  } catch (error) {
    // Only the edition's own refusal becomes a status. Any other error goes on to the caller, or
    // it would be shown as a missing feature.
    if (codeOf(error) !== "CHANNEL_UNSUPPORTED") throw error
    const { code, capability, reason, hint, nextActions } = error as Required<AgentCliStatus>
    const unknown = { installed: false, version: null, loggedIn: null, loginEvidence: reason, available: false }
    return { name, status: "unavailable", ...unknown, code, capability, reason, hint, nextActions }
  }
}

const STATUS_QUERIES = { "codex-cli": ["login", "status"], "claude-cli": ["auth", "status", "--json"] }
/**
 * Paths are relative to the home folder. Order matters: the first file found ends the search, and
 * the first in the list is named when none exists.
 */
const CREDENTIAL_FILES = {
  // The second holds a key that was typed into the tool, the third one that the user has written down for it.
  "gemini-cli": [".gemini/oauth_creds.json", ".gemini/gemini-credentials.json", ".gemini/.env"],
  "qwen-cli": [".qwen/oauth_creds.json"],
  "kimi-cli": [".kimi-code/config.toml"],
}
/**
 * It is enough that one of these is set to a non-empty text; what it says is not looked at.
 */
const GEMINI_KEYS = ["GEMINI_API_KEY", "GOOGLE_GENAI_USE_VERTEXAI", "GOOGLE_GENAI_USE_GCA"]
const SIGNED_OUT = /not logged in/i

/**
 * Codex and Claude are asked for their status. For the others only traces on the disk or in the
 * environment are sought, and since a trace does not prove a valid session, they never get true,
 * only null or false.
 */
async function inspectLogin(
  name: AgentCli,
  ask: (...args: string[]) => Promise<RunResult>,
  { existsImpl = fileExists, home = homedir() }: CliProbes,
): Promise<Login> {
  if (name === "codex-cli" || name === "claude-cli") {
    const query = STATUS_QUERIES[name]
    // A rejected query is not yet an unknown one: its output may still say that the user is signed
    // out, so `failedAnswer` reads it.
    const answer = await ask(...query).then(name === "codex-cli" ? codexAnswer : claudeAnswer, failedAnswer)
    const evidence = `${agentCommands[name].command} ${query.join(" ")}（本机状态，未验证云端会话有效性）`
    // Signed out means little when Codex works with a key or another service. Null instead of
    // false keeps the tool available.
    if (answer === false && name === "codex-cli" && (await codexNeedsNoAccount(home))) {
      return { loggedIn: null, loginEvidence: "Codex 使用单独配置的密钥或模型服务；有效性未知" }
    }
    return { loggedIn: answer, loginEvidence: answer === null ? `${evidence}；状态查询失败，登录状态未知` : evidence }
  }
  const isGemini = name === "gemini-cli"
  const folder = (isGemini && process.env.GEMINI_CLI_HOME) || home
  for (const file of CREDENTIAL_FILES[name]) {
    if (!(await existsImpl(join(folder, file)))) continue
    return { loggedIn: null, loginEvidence: `${file}存在；仅检测文件存在，登录有效性未知` }
  }
  if (isGemini && (GEMINI_KEYS.some(key => process.env[key]) || (await hasChosenKey(folder)))) {
    return { loggedIn: null, loginEvidence: "已设置 Gemini 的登录方式或密钥；有效性未知" }
  }
  return { loggedIn: false, loginEvidence: `${CREDENTIAL_FILES[name][0]}不存在；未检测到账号登录` }
}

const textOf = (...path: string[]) => readFile(join(...path), "utf8").catch(() => "")

/** Its status tells of its own account only. */
async function codexNeedsNoAccount(home: string): Promise<boolean> {
  const folder = process.env.CODEX_HOME || join(home, ".codex")
  // Matches a setting at the start of a line whose value is anything but exactly `openai`:
  // `model_provider = "openai-proxy"` counts, `model_provider = "openai"` and a commented line do
  // not.
  const hasOwnService = /^model_provider\s*=\s*["'](?!openai["'])/m
  return Boolean(process.env.CODEX_API_KEY) || hasOwnService.test(await textOf(folder, "config.toml"))
}

/** Where the system keeps the key, this setting is all that can be seen of it. An account leaves a file of its own. */
const hasChosenKey = async (folder: string) =>
  /"selectedType"\s*:\s*"(?!oauth)/.test(await textOf(folder, ".gemini", "settings.json"))

function codexAnswer({ stdout, stderr }: RunResult): boolean | null {
  const text = `${stdout} ${stderr}`
  // Has to come first, since "Not logged in" also matches the pattern for a signed-in user below.
  if (SIGNED_OUT.test(text)) return false
  return /logged in|api key configured/i.test(text) || null
}

/**
 * Text that is not JSON leaves the login unknown. Valid JSON without `loggedIn: true`, even a bare
 * `null`, means signed out.
 */
function claudeAnswer({ stdout }: RunResult): boolean | null {
  const answer = parsed(stdout)
  return answer === undefined ? null : answer?.loggedIn === true
}

/**
 * Never answers true. A failed query that printed `{"loggedIn": false}` gives false; one without
 * output gives null.
 */
function failedAnswer(error?: Partial<RunResult>): false | null {
  const { stdout = "", stderr = "" } = error ?? {}
  return parsed(stdout)?.loggedIn === false || SIGNED_OUT.test(`${stdout} ${stderr}`) ? false : null
}

/**
 * `JSON.parse` never returns undefined, so undefined marks unreadable text and cannot be confused
 * with a parsed `null`.
 */
function parsed(text: string): { loggedIn?: unknown } | null | undefined {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
