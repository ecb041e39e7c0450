// The running application offers agents its tools on a loopback port, so that their tasks run in its own queue.

import { randomUUID } from "node:crypto"
import { once } from "node:events"
import { createServer as createHttpServer, type IncomingMessage, type Server, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { codeOf } from "../../../contracts/failure.ts"
import { appVersion } from "../../base/app-version.ts"
import { currentChannel } from "../../base/channel.ts"
import { messageOf } from "../../base/common.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { listOpenReceipts } from "../../workspace/jobs/open-receipts.ts"
import { OPEN_PROTOCOL } from "../../workspace/jobs/presentation.ts"
import { answerJson, noSuchEndpoint, wrongMethod } from "./host-answer.ts"
import { checkCaller, createTokenGuard, newToken, TOKEN_PATTERN } from "./host-guard.ts"
import { createSessions, type ServerFactory } from "./host-sessions.ts"
import {
  hostUrl,
  MCP_DISCOVERY_FILE,
  MCP_HOST_PORTS,
  MCP_HOST_PROTOCOL as protocol,
  readDiscovery,
  writeDiscovery,
} from "./mcp-discovery.ts"
import { MCP_ARTIFACT_FIELDS, MCP_UPLOAD_DIR, serveWorkspaceFiles } from "./mcp-files.ts"
import type { McpContext } from "./mcp-tool.ts"

interface McpHostOptions {
  service?: McpContext["service"]
  /** Of the discovery record. */
  directory?: string
  ports?: readonly number[]
  createServer?: ServerFactory
  version?: string
}

export type McpHost = Awaited<ReturnType<typeof startMcpHost>>

/**
 * Statuses for failures that bring no numeric `status` of their own; a code that is not listed
 * here becomes 500.
 */
const STATUS_OF_CODE = new Map([
  ["FILE_NOT_FOUND", 404],
  ["PATH_OUTSIDE_WORKSPACE", 403],
])

export async function startMcpHost(options: McpHostOptions = {}) {
  const { service, directory = dataDir(), ports, version = appVersion() } = options
  const previous = await readDiscovery(directory)
  const kept = previous?.token
  // A well-formed token from the last record is kept, so an agent set up with it can still connect
  // after a restart. It is a `let` because `resetToken` puts a new guard in its place.
  let guard = createTokenGuard(typeof kept === "string" && TOKEN_PATTERN.test(kept) ? kept : newToken())
  const instance = randomUUID()
  const ownServer = async () => (await import("./mcp-tools.ts")).createMcpServer({ service })
  const sessions = createSessions(options.createServer ?? ownServer)

  async function route(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Reads `port`, which is declared further down, so no request may be routed before `listen`
    // has returned.
    checkCaller(request, port)
    const url = new URL(request.url ?? "/", "http://127.0.0.1")
    const answerGet = (body: unknown) => {
      if (request.method !== "GET") throw wrongMethod()
      answerJson(response, 200, body)
    }
    // Answered before the guard, so a caller without a token can learn which application, protocol
    // and instance it has found.
    if (url.pathname === "/sorvane/hello") return answerGet(hello(version, instance))
    guard.check(request)
    if (url.pathname === "/mcp") return sessions.handle(request, response)
    if (url.pathname === "/sorvane/opens") {
      return answerGet({ openProtocol: OPEN_PROTOCOL, receipts: listOpenReceipts() })
    }
    if (url.pathname.startsWith("/sorvane/files")) return serveWorkspaceFiles(request, response, url)
    throw noSuchEndpoint()
  }

  // Zero switches off Node's time limit for receiving a whole request, which would otherwise cut
  // off a long upload.
  const listener = createHttpServer({ requestTimeout: 0 }, async (request, response) => {
    await route(request, response).catch(error => answerFailure(response, error))
    // A sender hears of a refusal only when the rest of its body has been taken.
    request.resume()
  })
  // The last port goes first if it is still in the list. With a list of 5001, 5002, 5003 and 5002
  // used last, the order is 5002, 5001, 5003 and then 0, where the system picks a free port.
  const usual = MCP_HOST_PORTS.filter(port => port === previous?.port)
  const port = await listen(listener, [...(ports ?? [...usual, ...MCP_HOST_PORTS]), 0])
  const url = hostUrl(port)

  function publish(): Promise<void> {
    const start = { pid: process.pid, version, instance, startedAt: new Date().toISOString() }
    return writeDiscovery(directory, { app: "sorvane", protocol, url, port, token: guard.token, ...start })
  }
  const connection = () => ({ url, port, token: guard.token, protocol, connectedAt: guard.connectedAt() })

  async function close(): Promise<void> {
    // `listener.close` calls back only when no connection is left, so open ones are cut after it
    // has stopped new ones from coming in. Awaiting it before `closeAllConnections` could hang on
    // an open stream.
    await sessions.endAll()
    const closed = new Promise(resolve => listener.close(resolve))
    listener.closeAllConnections()
    await closed
  }

  try {
    await publish()
  } catch (error) {
    // Gives the port back before the caller hears of the failed write.
    await close()
    throw error
  }
  return {
    port,
    url,
    info: () => ({ ...connection(), discoveryFile: join(directory, MCP_DISCOVERY_FILE) }),
    async resetToken() {
      // The guard changes first, so the old token is refused while the sessions are still ending
      // and cannot open another.
      guard = createTokenGuard(newToken())
      await sessions.endAll()
      await publish()
      return connection()
    },
    sessionCount: sessions.count,
    close,
  }
}

function hello(version: string, instance: string) {
  return {
    app: "sorvane",
    protocol,
    minBridgeProtocol: 1,
    openProtocol: OPEN_PROTOCOL,
    version,
    instance,
    channel: currentChannel(),
    sharedFs: false,
    uploadDir: MCP_UPLOAD_DIR,
    artifacts: MCP_ARTIFACT_FIELDS,
  }
}

/**
 * Takes the first free port. The set drops repeats, and only an occupied port moves on to the
 * next; another error, or a failure on port 0, goes to the caller.
 */
async function listen(listener: Server, ports: number[]): Promise<number> {
  for (const port of new Set(ports)) {
    try {
      // `once` rejects when the server emits "error" first, which turns a failed bind into an
      // exception that can be caught here.
      await once(listener.listen(port, "127.0.0.1"), "listening")
      break
    } catch (error) {
      if (port === 0 || codeOf(error) !== "EADDRINUSE") throw error
    }
  }
  return (listener.address() as AddressInfo).port
}

function answerFailure(response: ServerResponse, error: unknown): void {
  // Once the headers are out the status cannot change, so the connection is broken off and the
  // client does not take half an answer for a whole one.
  if (response.headersSent) return void response.destroy()
  const code = codeOf(error) ?? "HOST_ERROR"
  const own = (error as { status?: unknown } | null)?.status
  // The error's own number wins, then the table, then 500: FILE_NOT_FOUND without a status gives
  // 404. For a 500 the details go to the log and the caller gets a general sentence.
  const status = typeof own === "number" ? own : (STATUS_OF_CODE.get(code) ?? 500)
  if (status === 500) console.error("本机 MCP 服务出错：", error)
  answerJson(response, status, { error: { code, message: status === 500 ? "本机 MCP 服务出错" : messageOf(error) } })
}
