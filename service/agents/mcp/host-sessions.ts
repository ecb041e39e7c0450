// The protocol over HTTP: every agent has a session, and every session a server of its own. The library is loaded
// with the first agent: it would take a third of the time in which the application starts.
import { randomUUID } from "node:crypto"
import type { IncomingMessage, ServerResponse } from "node:http"
import type { Server } from "@modelcontextprotocol/sdk/server/index.js"
import type { StreamableHTTPServerTransport as Transport } from "@modelcontextprotocol/sdk/server/streamableHttp.js"
import { answerJson } from "./host-answer.ts"

export const MAX_SESSIONS = 32
export const MAX_BODY_BYTES = 64 * 1024 * 1024

export type ServerFactory = () => Pick<Server, "connect" | "close"> | Promise<Pick<Server, "connect" | "close">>

export function createSessions(createServer: ServerFactory) {
  /** In the order of their last use. */
  const sessions = new Map<string, Transport>()

  async function end(id: string): Promise<void> {
    const transport = sessions.get(id)
    sessions.delete(id)
    await transport?.close().catch(() => {})
  }

  async function begin(): Promise<Transport> {
    const { StreamableHTTPServerTransport } = await import("@modelcontextprotocol/sdk/server/streamableHttp.js")
    const server = await createServer()
    const transport: Transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: randomUUID,
      // Room is made here, where nothing can come between: sessions that start together must not pass the limit.
      onsessioninitialized(id) {
        if (sessions.size >= MAX_SESSIONS) void end(sessions.keys().next().value!)
        sessions.set(id, transport)
      },
    })
    let isClosed = false
    transport.onclose = () => {
      if (isClosed) return // a server closes its transport in turn
      isClosed = true
      if (transport.sessionId) sessions.delete(transport.sessionId)
      server.close().catch(() => {})
    }
    await server.connect(transport)
    return transport
  }

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const refuse = (status: number, code: number, message: string) =>
      answerJson(response, status, { jsonrpc: "2.0", id: null, error: { code, message } })
    const { body, refusedWith } = request.method === "POST" ? await readBody(request) : ({} as Body)
    if (refusedWith) return refuse(refusedWith, -32700, "Parse error")

    const id = request.headers["mcp-session-id"]
    if (typeof id !== "string" || !id) {
      const { isInitializeRequest } = await import("@modelcontextprotocol/sdk/types.js")
      if (!isInitializeRequest(body)) return refuse(400, -32000, "Bad Request: missing session")
      return (await begin()).handleRequest(request, response, body)
    }
    const transport = sessions.get(id)
    if (!transport) return refuse(404, -32001, "Session not found")
    sessions.delete(id)
    sessions.set(id, transport)
    return transport.handleRequest(request, response, body)
  }

  return { handle, count: () => sessions.size, endAll: () => Promise.all([...sessions.keys()].map(end)) }
}

type Body = { body?: unknown; refusedWith?: 400 | 413 }

async function readBody(request: IncomingMessage): Promise<Body> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request.iterator({ destroyOnReturn: false })) {
    size += chunk.length
    if (size > MAX_BODY_BYTES) return { refusedWith: 413 }
    chunks.push(chunk)
  }
  try {
    return { body: JSON.parse(Buffer.concat(chunks).toString("utf8")) }
  } catch {
    return { refusedWith: 400 }
  }
}
