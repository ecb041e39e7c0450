// On macOS the user chooses the browser in which they are signed in to their account.
import { stat } from "node:fs/promises"
import { refusal } from "../../../../contracts/failure.ts"
import { assertCan } from "../../../base/channel.ts"
import { run } from "../../../base/processes/run-program.ts"
import { toolAddresses } from "./cli-addresses.ts"
import { loginHttpsUrl } from "./cli-login.ts"

/**
 * `name` is shown to the user and also forms the application's folder name, so it must match that
 * exactly.
 */
const BROWSERS = [
  { id: "safari", name: "Safari" },
  { id: "chrome", name: "Google Chrome" },
  { id: "arc", name: "Arc" },
  { id: "edge", name: "Microsoft Edge" },
  { id: "firefox", name: "Firefox" },
]

const folderOf = (name: string) => `/Applications/${name}.app`

interface Machine {
  platform?: NodeJS.Platform
  isFolder?: (path: string) => Promise<boolean>
  runImpl?: typeof run
}

/**
 * A path that cannot be examined counts as not installed.
 */
const isFolderHere = async (path: string) => (await stat(path).catch(() => null))?.isDirectory() ?? false

export async function installedLoginBrowsers({ platform = process.platform, isFolder = isFolderHere }: Machine = {}) {
  assertCan("agentCli")
  if (platform !== "darwin") return { browsers: [] }
  const installed = await Promise.all(BROWSERS.map(({ name }) => isFolder(folderOf(name))))
  // Answers come back in the order of `BROWSERS`, so the index joins each one to its entry.
  return { browsers: BROWSERS.filter((_, index) => installed[index]) }
}

export async function openLoginBrowser(request?: { browser?: unknown; url?: unknown }, machine: Machine = {}) {
  assertCan("agentCli")
  const url = loginHttpsUrl(request?.url)
  const { hostname } = new URL(url)
  // The added dots keep the match on label borders: for `example.com`, both `example.com` and
  // `login.example.com` pass, `notexample.com` does not.
  const isOfficial = toolAddresses.openableDomains.some(domain => `.${hostname}`.endsWith(`.${domain}`))
  if (!isOfficial) throw refusal("LOGIN_PAGE_UNOFFICIAL", { code: "INVALID_REQUEST" })
  // Chosen from the installed browsers only. On other platforms that list is empty, so every
  // request ends in the refusal below.
  const chosen = (await installedLoginBrowsers(machine)).browsers.find(({ id }) => id === request?.browser)
  if (!chosen) throw refusal("LOGIN_BROWSER_UNKNOWN", { code: "INVALID_REQUEST" })
  const openIt = machine.runImpl ?? run
  // The link begins with `https:`, so `open` cannot mistake it for an option. A failure becomes a
  // refusal that keeps its cause.
  await openIt("/usr/bin/open", ["-a", folderOf(chosen.name), url], { timeout: 10_000 }).catch(cause => {
    throw refusal("LOGIN_BROWSER_FAILED", { status: 500, cause })
  })
  return { ok: true }
}
