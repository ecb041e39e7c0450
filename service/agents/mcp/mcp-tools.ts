// The server that agents talk to, whichever transport brings them. It answers `initialize` before the tools are loaded.
import { mkdir } from "node:fs/promises"
import { Server } from "@modelcontextprotocol/sdk/server/index.js"
import {
  CallToolRequestSchema,
  ListResourcesRequestSchema,
  ListResourceTemplatesRequestSchema,
  ListToolsRequestSchema,
  ReadResourceRequestSchema,
} from "@modelcontextprotocol/sdk/types.js"
import { appVersion } from "../../base/app-version.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import type { McpContext } from "./mcp-tool.ts"
import type { ToolDispatch } from "./tool-dispatch.ts"

export { withOpenAction } from "./open-action.ts"
export { REMOVED_TOOLS } from "./removed-tools.ts"

/**
 * Builds an MCP server whose handlers list and call tools and list and read resources. The modules
 * behind them are imported when a request first needs them, so a client gets its `initialize`
 * answer, with these instructions, without waiting for them. Tool requests go through one dispatch
 * per server, which also keeps the order of calls that change something. The instructions are a
 * function, so the workspace path is looked up when a server is created.
 */
const instructions = () => `Sorvane (澄幕) makes films out of React scene code, on the user's own computer.
Its workspace is ${workspaceDir()}; every relative path in arguments and results lies below it. If your file tools may \
not write there, ask the user to start you with --add-dir and that folder (Gemini CLI: --include-directories).
A new film: get_scene_runtime (how to write a scene) or list_templates and fork_template → write storyboard.json and one \
<module>.tsx for each scene into a folder of the workspace → make_video({codeDir, waitMs: 30000, waitFor: "verified"}) \
→ look at it with preview_scene({jobId, atSeconds}) → show it with play.open.
The user's notes: get_job({jobId, detail: true}) → edit the files that \`editable\` names → make_video({jobId, notes, focus}).
An MP4, only when the user asks for one: make_video({jobId, export: true}) → wait_job until "done" → mp4Path.
A failure carries hint (in English: hintEn), nextActions and docs. The rest stands in the resource sorvane://guide (in English: \
sorvane://manual/agent/en).`

/**
 * The server comes back unconnected; the caller joins it to a transport. Options left out are
 * filled in by the dispatch.
 */
export function createMcpServer(options: Partial<McpContext> = {}): Server {
  const server = new Server(
    { name: "sorvane", version: appVersion() },
    { capabilities: { tools: {}, resources: {} }, instructions: instructions() },
  )
  let loaded: Promise<ToolDispatch> | undefined
  // Calls that wait for the one promise go on in the order of their arrival.
  const dispatch = () => {
    // The promise is stored, not its outcome, so requests that arrive during the import share it.
    // Two dispatches would mean two queues, and calls that change state could then overlap.
    loaded ??= import("./tool-dispatch.ts").then(({ createToolDispatch }) => createToolDispatch(options))
    return loaded
  }
  const resources = async () => {
    // A client may read resources before any tool has run, so the folder is made here too; with
    // `recursive` an existing one is no error.
    await mkdir(workspaceDir(), { recursive: true })
    return import("../resources/mcp-resources.ts")
  }

  server.setRequestHandler(ListToolsRequestSchema, async () => ({ tools: (await dispatch()).list() }))
  // `sendNotification` belongs to this one request and is handed on so that a waiting call can
  // report progress to the client that made it.
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { sendNotification }) =>
    (await dispatch()).call(params, sendNotification),
  )
  server.setRequestHandler(ListResourcesRequestSchema, async () => ({ resources: (await resources()).listResources() }))
  // Clients ask this of every server that has resources, and some take a refusal for a broken server.
  server.setRequestHandler(ListResourceTemplatesRequestSchema, () => ({ resourceTemplates: [] }))
  server.setRequestHandler(ReadResourceRequestSchema, async ({ params }) =>
    (await resources()).readResource(params.uri),
  )
  return server
}
