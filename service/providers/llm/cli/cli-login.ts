// Runs an agent tool's own sign-in. The tool alone holds the credentials: only its prompts and links are passed on.
import { codeOf, refusal } from "../../../../contracts/failure.ts"
import { assertCan } from "../../../base/channel.ts"
import { aiCacheDir } from "../../../base/disk/paths.ts"
import { toolAddresses } from "./cli-addresses.ts"
import { type Ending, type FlowResult, openFlow } from "./cli-flow.ts"
import { agentCommands, isSupportedCli } from "./cli-inspect.ts"
import { createLineRelay, SECRET_NAME, withoutControls } from "./cli-relay.ts"

/**
 * How long an unfinished line must stay unchanged before it is searched for a link; a link may
 * arrive in several chunks.
 */
const LINK_PAUSE_MS = 150
/** Enter, up and down. */
const CONTROL_KEYS: unknown[] = ["\r", "\x1b[A", "\x1b[B"]

export function loginDefinition(provider: unknown) {
  assertCan("agentCli")
  if (!isSupportedCli(provider)) throw refusal("LOGIN_TOOL_UNKNOWN")
  return { provider, ...agentCommands[provider] }
}

export interface LoginOptions {
  signal?: AbortSignal
  onOutput?: (text: string) => void
  onAuthLink?: (url: string) => void
  timeoutMs?: number
  platform?: NodeJS.Platform
  cwd?: string
}

/**
 * Refusals are thrown before anything starts; afterwards `done` carries the result. `finish` and
 * `input` work for Gemini only, and only while it runs.
 */
export async function startCliLogin(name: unknown, options: LoginOptions = {}) {
  const { signal, onOutput = () => {}, timeoutMs = 300_000, platform = process.platform, cwd = aiCacheDir() } = options
  const { provider, command, loginArgs, loginCommand } = loginDefinition(name)
  const isDialogue = provider === "gemini-cli"
  const [program, ...args] = isDialogue ? geminiInTerminal(platform) : [command, ...loginArgs]
  // Made once, outside the relay factory, so that relays share one memory of links and the same
  // link is not announced twice.
  const announce = linkAnnouncer(toolAddresses.signInHosts[provider], options.onAuthLink)
  const flow = await openFlow({
    cwd,
    platform,
    signal,
    timeoutMs,
    cancelled: "登录已取消",
    timedOut: "登录超时，已停止；可重新发起",
    relay: () => loginRelay(onOutput, announce, isDialogue),
  })
  let isFinishedByUser = false

  function resultOf({ code, startError }: Ending): FlowResult {
    flow.close()
    if (startError) {
      return { ok: false, message: codeOf(startError) === "ENOENT" ? `${command} 未安装` : "无法启动登录命令" }
    }
    const stopReason = flow.stopReason()
    // A stop counts as success only if the user ended the dialogue; a timeout or cancellation
    // leaves the flag false.
    if (stopReason) return { ok: isFinishedByUser, message: stopReason }
    if (code === 0) return { ok: true, message: "CLI 登录流程已结束，请刷新检测" }
    return { ok: false, message: `登录流程未完成，请在终端运行 ${loginCommand}` }
  }

  return {
    done: flow.run(program, args, "pipe").then(resultOf),
    /** Gemini CLI does not end after its sign-in: the user says when it is over. */
    finish(): void {
      if (!isDialogue || !flow.isRunning()) throw refusal("LOGIN_NOT_WAITING")
      // Set before the stop, because `resultOf` reads it once the program has ended.
      isFinishedByUser = true
      flow.stop("登录流程已结束，请查看检测结果")
    },
    input(key: unknown): void {
      // Only the three listed keys get through, so no free text can be typed into the terminal.
      if (!isDialogue || !flow.isRunning() || !CONTROL_KEYS.includes(key)) throw refusal("LOGIN_INPUT_INVALID")
      flow.type(key as string)
    },
  }
}

/** Without a width it breaks its lines after every letter, and without trust it asks for that first: the folder is ours. */
const GEMINI_DIALOGUE = "stty cols 120 rows 40; GEMINI_CLI_TRUST_WORKSPACE=true exec gemini --screen-reader"

/** Its consent dialogue needs a terminal. The transcript is thrown away. */
function geminiInTerminal(platform: NodeJS.Platform): string[] {
  // The two systems order the arguments differently: macOS takes the transcript file before the
  // command, Linux takes the command after `-c` and the file last.
  if (platform === "darwin") return ["/usr/bin/script", "-q", "/dev/null", "/bin/sh", "-c", GEMINI_DIALOGUE]
  if (platform === "linux") return ["script", "-q", "-c", GEMINI_DIALOGUE, "/dev/null"]
  throw refusal("LOGIN_IN_TERMINAL")
}

function loginRelay(onText: (text: string) => void, announce: (text: string) => void, showsPrompts: boolean) {
  let pause: NodeJS.Timeout | undefined
  const { write, end } = createLineRelay({
    onText,
    tooLong: "CLI 输出过长，已省略。\n",
    onRaw: announce,
    onTail(tail) {
      // Tools print their link without a line end, and then wait for the browser.
      clearTimeout(pause)
      // Each chunk restarts the wait, so only the latest state of the line is searched.
      pause = setTimeout(announce, LINK_PAUSE_MS, tail)
      // True sends the unfinished line on at once. "Continue? " qualifies, as blanks at the end
      // are ignored; "API key:" is held back until its line is whole.
      return showsPrompts && /[?:>]$/.test(tail.trimEnd()) && !/token|api.?key|authorization|Bearer/i.test(tail)
    },
  })
  return {
    write,
    end() {
      // `end` passes the remaining line to `announce` itself, so the pending search is no longer
      // needed.
      clearTimeout(pause)
      end()
    },
  }
}

function linkAnnouncer(hosts: string[], onAuthLink?: (url: string) => void) {
  const announced = new Set<string>()
  return (text: string) => {
    for (const link of signInLinks(text, hosts)) {
      if (!announced.has(link)) onAuthLink?.(link)
      announced.add(link)
    }
  }
}

/**
 * Anchored to match a whole parameter name: `access_token` matches, `id_token_hint` does not.
 */
const SECRET_KEY = new RegExp(`^(?:${SECRET_NAME.source})$`, "i")

function signInLinks(text: string, hosts: string[]): string[] {
  const found = withoutControls(text).match(/https:\/\/[^\s<>"'\x1b]+/g) ?? []
  return found.flatMap(link => {
    // Punctuation from the surrounding sentence is cut off: a link printed as `/login).` becomes
    // `/login`.
    const url = httpsUrl(link.replace(/[),.;\]]+$/, ""))
    // The host must equal a listed one, subdomains not included, and the path must look like a
    // sign-in. Links with a fragment are dropped.
    if (!url || !hosts.includes(url.hostname) || !/auth|login|codex/i.test(url.pathname) || url.hash) return []
    return [...url.searchParams.keys()].some(key => SECRET_KEY.test(key)) ? [] : [url.href]
  })
}

function httpsUrl(value: unknown): URL | undefined {
  // Blanks and control characters are tested before parsing, because the URL parser silently
  // removes tabs and line breaks.
  if (typeof value !== "string" || value.length > 16_384 || /[\s\x00-\x1f\x7f]/.test(value)) return
  const url = URL.canParse(value) ? new URL(value) : undefined
  return url?.protocol === "https:" && url.hostname && !url.username && !url.password ? url : undefined
}

/**
 * Returns the parser's normalized spelling, not the text that was given.
 */
export function loginHttpsUrl(value: unknown): string {
  const url = httpsUrl(value)
  if (!url) throw refusal("LOGIN_LINK_INVALID", { code: "INVALID_REQUEST" })
  return url.href
}
