// With PXN_OFFLINE=1 nothing leaves the machine: not from this process, its pages, its browsers or its children.
import { once } from "node:events"
import { mkdirSync, writeFileSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { basename } from "node:path"
import { dataDir, unpackedPath } from "../../service/base/disk/paths.ts"
import { PAGE_HOST } from "../shell/addresses.ts"
import type { Shell, Window } from "../shell/types.ts"
import { attemptsFile, blocked, isLocalUrl, recordAttempt } from "./offline-attempts.ts"
import { guardNetwork } from "./offline-network.ts"
import { guardPython } from "./offline-python.ts"
import { isWorkerStart, type ProcessStart, withWorkerRuntime, wrapProcessStart } from "./process-start.ts"

/**
 * Holds the application to loopback on several levels at once. Browsers are pointed at a local
 * proxy that refuses and records whatever reaches it, windows are watched for navigation and
 * blocked content, and this process has its network calls and child starts wrapped. The proxy's
 * port travels in PXN_OFFLINE_PROXY, which is read again whenever a browser is started. A child
 * start is then changed, let through as it is, or refused by an exception.
 */
const BYPASS = "localhost;127.0.0.1;[::1]"
const BROWSER = /^(chrome-headless-shell|chromium-headless-shell|headless_shell|chromium|chromium-browser|chrome)$/
const MEDIA_PROGRAMS = ["ffmpeg", "ffprobe", "remotion", "say", "espeak-ng", "flite", "kakasi", "esbuild"]
/** They look at this machine, or stand in for the shell's own dialogs and file manager. */
const SYSTEM_PROGRAMS = ["ps", "which", "fc-list", "zenity", "gio", "xdg-mime", "xdg-open"]
const NETWORK_ADDRESS = /^(https?|ftp|tcp|udp|srt):\/\//i

export const isOffline = () => process.env.PXN_OFFLINE === "1"

export async function installOfflineGuard(app: Pick<Shell, "on" | "addBrowserSwitch">): Promise<void> {
  mkdirSync(dataDir(), { recursive: true })
  // Each installation begins with an empty log, and the folder has to exist before this write.
  writeFileSync(attemptsFile(), "")
  const port = await startRefusingProxy()
  process.env.PXN_OFFLINE_PROXY = String(port)
  app.addBrowserSwitch("proxy-server", `http://127.0.0.1:${port}`)
  app.addBrowserSwitch("proxy-bypass-list", BYPASS)
  app.addBrowserSwitch("disable-quic")
  app.on("window-created", ({ window }) => guardPage(window))
  if (process.env.PXN_OFFLINE_PYTHON) guardPython(process.env.PXN_OFFLINE_PYTHON)
  guardThisProcess()
  console.log(JSON.stringify({ event: "offline-guard-ready", policy: "loopback-only" }))
}

/** Task processes call it too. */
export function guardThisProcess(): void {
  guardNetwork()
  // An exception from admitted leaves the wrapper before the child exists. The working directory
  // is moved out of the archive, and stays undefined if none was given.
  wrapProcessStart(start => ({ ...admitted(start), cwd: start.cwd && unpackedPath(start.cwd) }))
}

async function startRefusingProxy(): Promise<number> {
  const proxy = createServer((request, response) => {
    recordAttempt("chromium-proxy", request.url || "unknown")
    response.writeHead(403).end("Offline")
  })
  proxy.on("connect", (request, socket) => {
    recordAttempt("chromium-proxy", `https://${request.url}`)
    // A browser may hang up first; without a listener, that socket error would end the process.
    socket.on("error", () => {}).end("HTTP/1.1 403 Forbidden\r\n\r\n")
  })
  // Port 0 lets the system pick a free one, known only after "listening". Unreferenced, the proxy
  // does not keep the process alive.
  await once(proxy.listen(0, "127.0.0.1").unref(), "listening")
  return (proxy.address() as AddressInfo).port
}

function guardPage(window: Window): void {
  window.on("navigate", ({ to, refuse }) => {
    if (isLocalUrl(to)) return
    refuse()
    recordAttempt("navigation", to)
  })
  window.on("console", ({ text }) => {
    // A request stopped by the page's policy shows here only as console text, so the address is
    // cut out of the message.
    if (!text.includes("Content Security Policy") || !/https?:\/\//.test(text)) return
    recordAttempt("csp", /https?:\/\/[^\s'"]+/.exec(text)?.[0] ?? "external")
  })
}

function admitted(start: ProcessStart): ProcessStart {
  const { command, args } = start
  const name = basename(command).replace(/\.exe$/, "")
  if (BROWSER.test(name)) {
    // The browser of the windows has its switches already, and needs its own rule for the host of the pages.
    if (args.some(argument => argument.includes(PAGE_HOST))) return start
    // Without a known port the switches still name a proxy, on port 1, so the browser is not left
    // to connect directly.
    return { ...start, args: offlineBrowserArgs(args, Number(process.env.PXN_OFFLINE_PROXY ?? 1)) }
  }
  const address = args.find(argument => NETWORK_ADDRESS.test(argument) && !isLocalUrl(argument))
  if (address) throw blocked("child-url", address)
  // Workers run on Node's own executable, which is on neither list, so they have to be recognised
  // before the last check.
  if (isWorkerStart(start)) return withWorkerRuntime(start)
  if ([...MEDIA_PROGRAMS, ...SYSTEM_PROGRAMS].includes(name) || command === process.env.PXN_OFFLINE_PYTHON) return start
  throw new Error("PXN_OFFLINE disallows this external command")
}

/**
 * Drops the caller's switches for proxy and host rules before adding its own, so that no two
 * contradict each other.
 */
export function offlineBrowserArgs(args: string[], port: number): string[] {
  return [
    ...args.filter(name => !/^--(no-proxy-server|proxy-server|proxy-bypass-list|host-resolver-rules)(=|$)/.test(name)),
    `--proxy-server=http://127.0.0.1:${port}`,
    `--proxy-bypass-list=${BYPASS}`,
    "--disable-quic",
    "--force-webrtc-ip-handling-policy=disable_non_proxied_udp",
    "--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1, EXCLUDE [::1]",
  ]
}
