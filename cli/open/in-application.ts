// Hands a work to the desktop application. That the system took the link proves nothing: the application's receipt does.
import { join } from "node:path"
import { failure } from "../../contracts/failure.ts"
import { discoverMcpHosts, MCP_DISCOVERY_FILE } from "../../service/agents/mcp/mcp-discovery.ts"
import { dataDir } from "../../service/base/disk/paths.ts"
import { locateApp } from "../../service/base/locate-app.ts"
import { handToSystem } from "../../service/base/processes/hand-to-system.ts"
import { readWorkbenchEndpoint } from "../../service/base/workbench-endpoint.ts"
import { linkQuery } from "../../service/opening/play-link.ts"
import type { OpenReceipt } from "../../service/workspace/jobs/open-receipts.ts"
import { isSettled, type OpenRequest, type Outcome, PATIENCE_MS, provenBy, readUntil } from "./outcome.ts"

const ANSWER_MS = 1500

/** Null when there is no application, or the link could not be handed over. */
export async function openInApplication(request: OpenRequest): Promise<Outcome | null> {
  const [bundle, running] = await Promise.all([locateApp(), readWorkbenchEndpoint()])
  if (!bundle && !(running && "kind" in running)) return null
  const url = `sorvane://open${linkQuery(request.jobId, request.seconds, { path: request.path })}`
  const since = Date.now()
  if (!(await handToSystem(url, bundle))) return null

  const isOurs = ({ jobId, path, seconds, receivedAt }: OpenReceipt) =>
    (request.path ? path === request.path : jobId === request.jobId) &&
    seconds === (request.seconds ?? null) &&
    Date.parse(receivedAt) >= since
  const receipt = await readUntil(
    async () => (await receipts()).findLast(isOurs),
    found => found?.status === "failed" || isSettled(found?.presentation, request.seconds),
    PATIENCE_MS,
  )
  // The sentence of its code says more to a reader, where there is one.
  if (receipt?.status === "failed") throw failure("APP_OPEN_FAILED", { code: receipt.code, errorKey: receipt.code })
  const reached = receipt && (receipt.presentation ?? { level: "received" as const, state: receipt.state })
  return { channel: "app", url, ...provenBy(reached) }
}

/** Of every application that answers: one that is still starting has none yet, and a record may outlive its own. */
async function receipts(): Promise<OpenReceipt[]> {
  const ask = async ({ url, token }: { url: string; token: string }) => {
    const headers = { Authorization: `Bearer ${token}` }
    const answer = await fetch(new URL("/sorvane/opens", url), { headers, signal: AbortSignal.timeout(ANSWER_MS) })
    return ((await answer.json()) as { receipts?: OpenReceipt[] }).receipts ?? []
  }
  // An application that shares our data folder need not be an installed one.
  const sharing = { env: { SORVANE_MCP_DISCOVERY: join(dataDir(), MCP_DISCOVERY_FILE) } }
  const hosts = (await Promise.all([discoverMcpHosts(), discoverMcpHosts(sharing)])).flat()
  return (await Promise.all(hosts.map(host => ask(host).catch(() => [])))).flat()
}
