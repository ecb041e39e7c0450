// `sorvane mcp`: the server for an agent, and a workbench for its play links to lead to.
import type { AddressInfo } from "node:net"
import { reserveStdout, serveStdio } from "../service/agents/mcp/mcp-stdio.ts"
import { messageOf } from "../service/base/common.ts"
import { readWorkbenchEndpoint } from "../service/base/workbench-endpoint.ts"
import { originOf, runningWorkbench } from "./open/browser-workbench.ts"

const LOOK_EVERY_MS = 3000

export async function serveMcp(): Promise<undefined> {
  reserveStdout()
  const session = new AbortController()
  await keepWorkbench(session.signal)
  await serveStdio().finally(() => session.abort())
}

/** The user's own workbench is used while it runs: a second one would take its record, and share its inbox. */
async function keepWorkbench(ended: AbortSignal): Promise<void> {
  const endpoint = await readWorkbenchEndpoint()
  const isDesktop = endpoint !== null && "kind" in endpoint
  const running = isDesktop ? null : await runningWorkbench()
  if (ended.aborted) return
  // Links into the desktop application are deep links, as from any other server.
  process.env.SORVANE_CLI = isDesktop ? "" : "1"
  process.env.SORVANE_CLI_ORIGIN = isDesktop ? "" : (running ?? (await ownWorkbench(ended)))
  if (isDesktop || running) setTimeout(keepWorkbench, LOOK_EVERY_MS, ended).unref()
}

/** Without one the agent can still compile and export, and its play links say what is missing. */
async function ownWorkbench(ended: AbortSignal): Promise<string> {
  try {
    const { startServer } = await import("../service/api/http/server.ts")
    const { httpServer, watcher } = await startServer({ port: 0 })
    const origin = originOf((httpServer.address() as AddressInfo).port)
    const close = () => {
      httpServer.close()
      void watcher.close()
    }
    if (ended.aborted) close()
    else ended.addEventListener("abort", close)
    return origin
  } catch (error) {
    console.error(`浏览器工作台没能启动：${messageOf(error)}`)
    return ""
  }
}
