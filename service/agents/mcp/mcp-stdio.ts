// A server on the standard streams of this process, for an agent that has started it.
import { Writable } from "node:stream"
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js"
import type { McpContext } from "./mcp-tool.ts"
import { createMcpServer } from "./mcp-tools.ts"

let protocolOutput: Writable | undefined

/** From now on whatever anybody prints goes to the error output; only the stream answered reaches the agent. */
export function reserveStdout(): Writable {
  if (protocolOutput) return protocolOutput
  const { stdout, stderr } = process
  const write = stdout.write.bind(stdout)
  stdout.write = stderr.write.bind(stderr) as typeof stdout.write
  // An agent that has gone reads nothing any more, which is no reason to break off its film.
  for (const stream of [stdout, stderr]) stream.on("error", () => {})
  protocolOutput = new Writable({ write: (chunk, _, done) => void write(chunk, () => done()) })
  return protocolOutput
}

/** Resolves when the agent has closed its end. Calls and tasks that are under way then still run to their end. */
export async function serveStdio(options: Partial<McpContext> = {}): Promise<void> {
  const output = reserveStdout()
  const ended = new Promise(resolve => process.stdin.once("end", resolve).once("close", resolve))
  const server = createMcpServer({ endsWithAgent: true, ...options })
  server.onerror = error => console.error("MCP 消息未能处理：", error.message)
  await server.connect(new StdioServerTransport(process.stdin, output))
  await ended
}
