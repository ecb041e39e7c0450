// Installs an agent tool with its maker's installer. Nothing of the command comes from the caller but the tool's name.
import { writeFile } from "node:fs/promises"
import { homedir } from "node:os"
import { delimiter, join } from "node:path"
import { NODE_DOWNLOAD_URL } from "../../../../contracts/app-constants.ts"
import { failure, refusal } from "../../../../contracts/failure.ts"
import { assertCan } from "../../../base/channel.ts"
import { sha256OfFile } from "../../../base/disk/digest.ts"
import { aiCacheDir } from "../../../base/disk/paths.ts"
import { inTemporaryFolder } from "../../../base/disk/pending.ts"
import { toolAddresses } from "./cli-addresses.ts"
import { type Ending, type Flow, type FlowResult, openFlow } from "./cli-flow.ts"
import { agentInstallers, type CommandLookup, cliInstallReadiness, isSupportedCli } from "./cli-inspect.ts"
import { createLineRelay } from "./cli-relay.ts"

/**
 * Consent must be the value true itself: "true" or 1 is refused. Command and arguments come from
 * the frozen table, so the caller can only choose among its entries.
 */
export function installDefinition(provider: unknown, confirmed: unknown) {
  assertCan("agentCli")
  if (confirmed !== true) throw failure("INSTALL_CONFIRMATION_REQUIRED", { status: 400 })
  if (!isSupportedCli(provider)) throw refusal("INSTALL_TOOL_UNKNOWN", { code: "INVALID_REQUEST" })
  return { provider, ...agentInstallers[provider] }
}

export interface InstallOptions {
  confirmed?: unknown
  signal?: AbortSignal
  onOutput?: (text: string) => void
  timeoutMs?: number
  hasCommand?: CommandLookup
  platform?: NodeJS.Platform
  cwd?: string
}

/** A refusal is thrown; once the installer has been started, `done` tells how it ended and never rejects. */
export async function startCliInstall(name: unknown, options: InstallOptions = {}) {
  const { signal, onOutput = () => {}, timeoutMs = 600_000, platform = process.platform, cwd = aiCacheDir() } = options
  const { provider, command, args } = installDefinition(name, options.confirmed)
  const { installReady } = await cliInstallReadiness(provider, options.hasCommand)
  if (!installReady) throw failure("NODE_REQUIRED", { status: 400, params: { url: NODE_DOWNLOAD_URL } })
  // Stands before `openFlow`, so nothing has been started when the platform is refused.
  if (platform === "win32") throw failure("INSTALL_PLATFORM_UNSUPPORTED", { status: 400 })
  const flow = await openFlow({
    cwd,
    platform,
    signal,
    timeoutMs,
    cancelled: "安装已取消",
    timedOut: "安装超时，请检查网络后重试",
    relay: () => createLineRelay({ onText: onOutput, tooLong: "安装输出过长，已省略。\n" }),
  })
  const isScript = provider === "claude-cli"
  // For Claude the `command` and `args` from the table are not used; the script is downloaded and
  // run in separate steps instead.
  const ended = isScript ? runInstallScript(flow, cwd, onOutput) : flow.run(command, args)
  const done = ended.then(ending => {
    flow.close()
    const result = resultOf(ending, flow.stopReason())
    // Only after a success, and only for the script: npm puts its programs elsewhere.
    if (result.ok && isScript) addToPath(join(homedir(), ".local", "bin"))
    return result
  })
  return { done }
}

/** Piped into the shell, a download that breaks off would run as half a script. */
function runInstallScript(flow: Flow, cwd: string, onOutput: (text: string) => void): Promise<Ending> {
  const { url, sha256 } = toolAddresses.claudeInstallScript
  return inTemporaryFolder<Ending>(join(cwd, "install-"), async folder => {
    const script = join(folder, "install.sh")
    // `wx` fails if the file already exists, and the mode is set before any content arrives. curl
    // then writes into this file and leaves its mode as it is.
    await writeFile(script, "", { mode: 0o600, flag: "wx" })
    // With `-f` an HTTP error ends in a non-zero code instead of a saved error page, and the
    // protocol options hold redirects to HTTPS too.
    const fetched = await flow.run("curl", ["-fsSL", "--proto", "=https", "--proto-redir", "=https", "-o", script, url])
    if (fetched.code !== 0) return fetched
    // Compared only where a digest is registered; it is lowered first because hex digits may be
    // written in either case.
    if (sha256 && (await sha256OfFile(script)) !== sha256.toLowerCase()) {
      onOutput("安装脚本与登记的 SHA-256 不一致，没有运行。\n")
      // Without a code or a start error, `resultOf` reports an unfinished installation; the actual
      // cause has gone out through `onOutput`.
      return { code: null }
    }
    return flow.run(agentInstallers["claude-cli"].command, [script])
  }).catch(startError => ({ code: null, startError }))
}

/**
 * The order decides. An installer that was cancelled but still ended with code 0 is reported as
 * cancelled, because the stop reason is looked at before the code.
 */
function resultOf({ code, startError }: Ending, stopReason?: string): FlowResult {
  if (startError) return { ok: false, message: "无法启动官方安装程序，请检查本机环境后重试" }
  if (stopReason) return { ok: false, message: stopReason }
  if (code === 0) return { ok: true, message: "官方安装程序已结束，请检测安装结果" }
  return { ok: false, message: "安装未完成，请检查网络或按官方命令在终端重试" }
}

/** The installer may have made the folder after this process learned its PATH. */
function addToPath(folder: string): void {
  const { PATH } = process.env
  // Whole entries are compared, so `/a/bin2` does not pass for `/a/bin`. The folder goes last,
  // which lets existing entries win, and an empty PATH gets no leading delimiter, since an empty
  // entry would mean the current folder.
  if (!PATH?.split(delimiter).includes(folder)) process.env.PATH = PATH ? PATH + delimiter + folder : folder
}
