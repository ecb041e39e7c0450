// A template's picture is the one that an agent would see: drawn by the same tool, without a socket or a second process.
import { copyFile } from "node:fs/promises"
import { posix } from "node:path"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { InMemoryTransport } from "@modelcontextprotocol/sdk/inMemory.js"
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js"
import { failure } from "../contracts/failure.ts"
import { createMcpServer } from "../service/agents/mcp/mcp-tools.ts"
import { workspacePath } from "../service/base/disk/mcp-paths.ts"

/** The middle of the preview's scene. */
const FRAME = 45

/** Answers the picture's path from the workspace. */
export async function previewTemplate({ module, codeDir }: { module: string; codeDir: string }): Promise<string> {
  const server = createMcpServer()
  const client = new Client({ name: "quenlomir-cli", version: "1" })
  try {
    const [clientSide, serverSide] = InMemoryTransport.createLinkedPair()
    await server.connect(serverSide)
    await client.connect(clientSide)
    const call = { name: "preview_scene", arguments: { module, codeDir, frame: FRAME } }
    const { content, isError } = (await client.callTool(call)) as CallToolResult
    const body = JSON.parse(content.find(item => item.type === "text")?.text ?? "{}")
    if (isError || body.ok !== true) {
      throw failure("TEMPLATE_PREVIEW_FAILED", { errors: body.errors ?? body.diagnostics })
    }
    const picture = posix.join(codeDir, "preview.png")
    await copyFile(body.framePath, await workspacePath(picture, { mustExist: false }))
    return picture
  } finally {
    await client.close()
    await server.close()
  }
}
