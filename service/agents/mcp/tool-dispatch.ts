// One call of a tool: looked up, checked, run in its turn, and answered in a form that an agent can act on.
import { mkdirSync } from "node:fs"
import type { CallToolRequest, Tool } from "@modelcontextprotocol/sdk/types.js"
import type * as z from "zod"
import { failure } from "../../../contracts/failure.ts"
import { toJsonSchema } from "../../../contracts/json-schema.ts"
import type { Fields } from "../../../contracts/values.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { jobService } from "../../tasks/job-service.ts"
import { normalizeSettingsPatch } from "../../workspace/settings/mcp-settings.ts"
import { authoringTools } from "../tools/authoring-tools.ts"
import { importTools } from "../tools/import-tools.ts"
import { inspectTools } from "../tools/inspect-tools.ts"
import { makeVideoTools } from "../tools/make-video.ts"
import { settingCalled } from "../tools/unknown-settings.ts"
import { baseSettings } from "../tools/work-intake.ts"
import { errorResult, guideDocsForError } from "./actionable-errors.ts"
import { type Advice, adviceFor } from "./failure-advice.ts"
import { result, type ToolResult } from "./mcp-result.ts"
import type { McpContext, McpTool, McpTools } from "./mcp-tool.ts"
import { withOpenAction } from "./open-action.ts"
import { REMOVED_TOOLS } from "./removed-tools.ts"
import { createWaitProgress, type Notify } from "./wait-progress.ts"

/**
 * Takes a tool call from its name to its answer. `call` looks the name up, checks the arguments
 * against the tool's schema, runs the tool and wraps what it returns; whatever is thrown on the
 * way becomes an error result, so the agent gets an answer it can read. Read-only tools run at
 * once, while the others pass through one promise chain per dispatch and so run one after another.
 * Wrong arguments are answered without running anything, with advice drawn from the schema's own
 * descriptions.
 */
export type ToolDispatch = ReturnType<typeof createToolDispatch>
type Call = CallToolRequest["params"]

/**
 * Imported at the first use; later calls get the same module from the cache.
 */
const outside = () => import("../../opening/remotion-service.ts")

/**
 * The context used where the caller gives nothing else. All but the job service are imported when
 * called, so creating a dispatch does not load them here.
 */
const INSTALLED: McpContext = {
  service: jobService,
  renderShot: async request => (await import("../../render/stills/preview-frames.ts")).renderJobFrame(request),
  externalRemotion: {
    inspectExternalRemotion: async external => (await outside()).inspectExternalRemotion(external),
    importExternalRemotion: async external => (await outside()).importExternalRemotion(external),
  },
  forkTemplate: async request => (await import("../../samples/forks/scene-templates.ts")).forkSceneTemplate(request),
}

/** `make_video` completes its settings itself: those of a code folder lie between them and the base. */
const TAKE_PARTIAL_SETTINGS = ["import_storyboard", "estimate_duration"]

export function createToolDispatch(options: Partial<McpContext>) {
  // An undefined option would overwrite the installed one when spread. The HTTP host, for
  // instance, passes `{ service }` even when it was given no service.
  const given = Object.entries(options).filter(([, value]) => value !== undefined)
  const context: McpContext = { ...INSTALLED, ...Object.fromEntries(given) }
  const tools: McpTools = {
    ...makeVideoTools(context),
    ...inspectTools(context),
    ...authoringTools(context),
    ...importTools(context),
  }
  const withProgress = createWaitProgress(context.service)
  let chain: Promise<unknown> = Promise.resolve()

  function inTurn(action: () => Promise<unknown>): Promise<unknown> {
    // Starts when the previous call has settled. The caller receives `done` with its error, while
    // the chain keeps a copy that cannot reject: if A fails, A's caller hears of it and B still
    // runs.
    const done = chain.then(action)
    chain = done.catch(() => {})
    return done
  }

  async function run({ name, _meta }: Call, args: Fields, notify: Notify): Promise<unknown> {
    // An agent may be the first who ever works here.
    mkdirSync(workspaceDir(), { recursive: true })
    // For a changing tool this happens within its turn, so the base settings are read after
    // earlier changing calls have finished.
    const complete = TAKE_PARTIAL_SETTINGS.includes(name) ? await withCompleteSettings(args) : args
    const handle = () => tools[name].run(complete)
    const token = _meta?.progressToken
    // Compared with undefined because 0 is a valid progress token.
    if (name !== "wait_job" || token === undefined) return handle()
    return withProgress({ jobId: args.jobId as string, token, notify }, handle)
  }

  async function call(request: Call, notify: Notify): Promise<ToolResult> {
    const { name, arguments: args = {} } = request
    try {
      // Own keys only: a name such as "constructor" would otherwise be found on the prototype and
      // taken for a tool.
      if (!Object.hasOwn(tools, name)) throw unknownTool(name)
      // Comes before the schema, so that a blank licence is answered with LICENSE_REQUIRED
      // whatever the schema would say.
      if (name === "import_asset") checkLicense(args)
      const parsed = tools[name].schema.safeParse(args)
      if (!parsed.success) return invalidArguments(parsed.error, tools[name])
      const action = () => run(request, parsed.data as Fields, notify)
      // The await has to stay inside the `try`; a bare returned promise would carry its rejection
      // past `errorResult`.
      return result(withOpenAction(await (tools[name].readOnly ? action() : inTurn(action))))
    } catch (error) {
      return errorResult(error)
    }
  }

  return { call, list: () => Object.entries(tools).map(([name, tool]) => published(name, tool)) }
}

function published(name: string, { description, schema, readOnly }: McpTool): Tool {
  // MCP wants an object schema at the top, so the type is set even where the conversion yields
  // none.
  const { $schema, ...inputSchema } = toJsonSchema(schema)
  return { name, description, inputSchema: { ...inputSchema, type: "object" }, annotations: { readOnlyHint: readOnly } }
}

function unknownTool(name: string): Error {
  if (!Object.hasOwn(REMOVED_TOOLS, name)) return failure("TOOL_NOT_FOUND")
  const { tools, hint } = REMOVED_TOOLS[name]
  const nextActions = tools.map(tool => ({ tool }))
  return failure("TOOL_REMOVED", { code: "TOOL_NOT_FOUND", params: { name, hint }, nextActions })
}

function checkLicense({ license }: Fields): void {
  // A licence left out passes here and is left to the schema and the tool; null, a number, "" or "
  // " is refused.
  if (license === undefined || (typeof license === "string" && license.trim())) return
  throw failure("LICENSE_REQUIRED", { path: "license", status: 400 })
}

function invalidArguments({ issues }: z.ZodError, { schema }: McpTool): ToolResult {
  const code = "INVALID_ARGUMENT"
  const { properties = {} } = toJsonSchema(schema) as { properties?: Record<string, { description?: string }> }
  const adviceOn = (issue: z.core.$ZodIssue, path: string): Advice => {
    if (issue.code === "unrecognized_keys" && !path) return foreignArguments(issue.keys, Object.keys(properties))
    // Only the first part of the path is looked up, so a problem at `scenes.0.text` is explained
    // with the description of `scenes`. An issue without a path, or a field without a description,
    // gets the general advice.
    const about = properties[String(issue.path[0])]?.description
    if (!about) return adviceFor(code, issue.message)
    return { hint: `修正 ${path}。它的说明：${about}`, hintEn: `Correct ${path}: ${about}` }
  }
  const errors = issues.map(issue => {
    const path = issue.path.join(".")
    const advice = { ...adviceOn(issue, path), nextActions: [], docs: guideDocsForError(code, path) }
    return { sceneId: null, path, code, message: issue.message, ...advice }
  })
  return result({ ok: false, errors, warnings: [] }, true)
}

/** Settings are often given as arguments of their own. */
function foreignArguments(keys: string[], known: string[]): Advice {
  // Settings are suggested only where the tool has a `settings` argument. Keys that match no
  // setting drop out, and if none is left the answer lists the known arguments instead.
  const settings = known.includes("settings") ? keys.flatMap(key => settingCalled(key) ?? []) : []
  if (settings.length) {
    const example = `settings: {${settings.map(name => `${name}: …`).join(", ")}}`
    return { hint: `这是设置，写成 ${example}。`, hintEn: `This is a setting: pass ${example}.` }
  }
  const names = known.join(", ") || "{}"
  return {
    hint: `去掉 ${keys.join("、")}；可用的参数：${names}。`,
    hintEn: `Leave out ${keys.join(", ")}. Arguments: ${names}.`,
  }
}

async function withCompleteSettings(args: Fields): Promise<Fields> {
  // Without settings there is nothing to complete. Otherwise the patch is normalized against the
  // base for this job, or against the one `baseSettings` gives without a job.
  if (!args.settings) return args
  const base = await baseSettings(args.jobId as string | undefined)
  return { ...args, settings: normalizeSettingsPatch(base, args.settings) }
}
