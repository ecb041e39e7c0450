// The command line of an agent tool that works on notes: the same for a run inside the application and for a hand-over
// into the user's own project.
import { readFile } from "node:fs/promises"
import { relative, sep } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { codexAlone, SERVER_NAMES } from "../../providers/llm/cli/agent-config.ts"
import { GEMINI_ALONE, trustingEnv } from "../../providers/llm/cli/gemini-folder.ts"

/** The works whose notes were sent to a tool that is still running. Like the next set, only of this process. */
export const batchActive = new Set<string>()
/** The works with a run inside the application. */
export const legacyActive = new Set<string>()

export interface AgentRequest {
  /** The folder that the tool works in. */
  workspace: string
  prompt: string
  /** PNG files. */
  images?: string[]
  schemaFile?: string
  outputFile?: string
  model?: string
  /** With it the tool answers in this form, touches nothing but files, and has none of the application's own tools. */
  outputSchema?: unknown
  extraDirs?: string[]
}

interface AgentInvocation {
  command: string
  /** The whole standard input. */
  input: string
  args: string[]
  env?: NodeJS.ProcessEnv
}

/** The folder of a stranger's project may hold settings that start commands: no tool is to obey them. */
export async function agentInvocation(provider: string, request: AgentRequest): Promise<AgentInvocation> {
  if (provider === "codex-cli") return codex(request)
  if (provider === "claude-cli") return claude(request)
  if (provider === "gemini-cli") return gemini(request)
  throw refusal("AGENT_TOOL_UNSUPPORTED", { code: "AGENT_UNSUPPORTED", params: { provider } })
}

const option = (name: string, value?: string) => (value ? [name, value] : [])
const eachOption = (name: string, values: string[] = []) => values.flatMap(value => [name, value])
/** The name comes with a work's settings: a tool would take "--yolo" for an option of its own. */
const modelOption = (model?: string) => (model?.startsWith("-") ? [] : option("--model", model))

/** Codex obeys only folders that the user has trusted. */
async function codex(request: AgentRequest): Promise<AgentInvocation> {
  const { workspace, prompt, images = [], schemaFile, outputFile, outputSchema, extraDirs } = request
  const args = [
    ...["exec", "--ephemeral", "--skip-git-repo-check", "--sandbox", "workspace-write", "-C", workspace],
    ...["--json", "--color", "never", "-c", 'web_search="disabled"'],
    ...(outputSchema ? await codexAlone() : []),
    ...(images.length ? ["--image", ...images] : []),
    ...option("--output-schema", schemaFile),
    ...option("-o", outputFile),
    ...eachOption("--add-dir", extraDirs),
    "-",
  ]
  return { command: "codex", input: prompt, args }
}

async function claude({ prompt, images = [], model, outputSchema, extraDirs }: AgentRequest): Promise<AgentInvocation> {
  const picture = async (file: string) => ({
    type: "image",
    source: { type: "base64", media_type: "image/png", data: await readFile(file, "base64") },
  })
  const content = [{ type: "text", text: prompt }, ...(await Promise.all(images.map(picture)))]
  const args = [
    ...["-p", "--input-format", "stream-json", "--output-format", "stream-json", "--verbose"],
    ...(outputSchema ? ["--json-schema", JSON.stringify(outputSchema)] : []),
    ...["--permission-mode", "acceptEdits"],
    ...["--tools", outputSchema ? "Read,Edit,Write,Glob,Grep" : "Read,Edit,Write,Glob,Grep,Bash"],
    ...["--max-turns", "60"],
    ...eachOption("--add-dir", extraDirs),
    ...["--no-session-persistence", "--disable-slash-commands", "--setting-sources", "user"],
    // Without a person, a tool that is not allowed beforehand is refused.
    ...(outputSchema ? ["--strict-mcp-config"] : ["--allowedTools", SERVER_NAMES.map(name => `mcp__${name}`).join()]),
    ...modelOption(model),
  ]
  return { command: "claude", input: `${JSON.stringify({ type: "user", message: { role: "user", content } })}\n`, args }
}

/** `workspace` has to be a folder of ours. */
function gemini({ workspace, prompt, images = [], model, outputSchema, extraDirs }: AgentRequest): AgentInvocation {
  const task = outputSchema
    ? "按标准输入中的要求处理批注，只改 storyboard.json 与 scenes/*.tsx，最后只输出 JSON。"
    : "按标准输入中的批注修改原工程，保留未知字段并写 reply，改完打开预览。"
  const pictures = images.map(file => relative(workspace, file).replaceAll(sep, "/"))
  const args = [
    ...["-p", task],
    ...eachOption("--include-directories", extraDirs),
    ...["--output-format", "json", "--approval-mode", "auto_edit"],
    ...(outputSchema ? GEMINI_ALONE : ["--extensions", "none"]),
    ...modelOption(model),
  ]
  // It is given no pictures: it has to open them.
  const input = pictures.length ? `${prompt}\n截图（用 read_file 查看）：${pictures.join(" ")}` : prompt
  return { command: "gemini", input, args, env: trustingEnv() }
}
