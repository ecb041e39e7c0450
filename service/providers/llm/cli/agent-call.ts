// What Claude Code and Gemini CLI are given. The prompt is always their input, never an argument.
import { copyFile, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { compactSchema } from "../json-repair.ts"
import type { StoryboardRequest } from "../types.ts"
import { GEMINI_ALONE, trustingEnv } from "./gemini-folder.ts"
import type { LocalImage } from "./local-images.ts"

export type AgentCall = { args: string[]; input: string; cwd: string; env?: NodeJS.ProcessEnv }

/** A name that begins like an option would be read as one, and could lift the tool's approval mode. */
const modelArgs = (model?: string) => (model && !model.startsWith("-") ? ["--model", model] : [])

export async function claudeCall(request: StoryboardRequest, images: LocalImage[], model?: string): Promise<AgentCall> {
  const { instruction, schema, jobDir } = request
  const args = [
    ...["-p", "--output-format", "json", "--json-schema", JSON.stringify(schema)],
    // It holds its model to the schema, and a correction is a turn of its own.
    ...["--permission-mode", "plan", "--max-turns", "4", "--no-session-persistence", "--setting-sources", "user"],
    ...["--tools", "", "--strict-mcp-config", "--disable-slash-commands", ...modelArgs(model)],
  ]
  if (!images.length) return { args, input: instruction, cwd: jobDir }
  const content = [{ type: "text", text: instruction }, ...(await Promise.all(images.map(imageBlock)))]
  const input = `${JSON.stringify({ type: "user", message: { role: "user", content } })}\n`
  return { args: [...args, "--input-format", "stream-json"], input, cwd: jobDir }
}

async function imageBlock({ file, mimeType }: LocalImage) {
  return { type: "image", source: { type: "base64", media_type: mimeType, data: await readFile(file, "base64") } }
}

/** Without a person it drops references to pictures: it has to open them itself, and may use no other tool. */
export async function geminiCall(
  { instruction, schema }: StoryboardRequest,
  { images, cwd }: { images: LocalImage[]; cwd: string },
  model?: string,
): Promise<AgentCall> {
  const names = images.map(({ extension }, index) => `image-${index + 1}${extension}`)
  for (const [index, { file }] of images.entries()) await copyFile(file, join(cwd, names[index]))
  const policy = join(cwd, "tools.toml")
  await writeFile(
    policy,
    [rule("*", "deny", 900), ...(names.length ? [rule("read_file", "allow", 950)] : [])].join("\n"),
  )
  const tools = names.length ? "先用 read_file 查看所列图片，不要调用其他工具。" : "不要调用工具。"
  const args = [
    ...["-p", `根据标准输入中的文档和要求生成分镜 JSON。${tools}`, "--output-format", "json"],
    ...["--approval-mode", "default", "--policy", policy, ...GEMINI_ALONE, ...modelArgs(model)],
  ]
  const lines = [
    instruction,
    "只输出完整 JSON，不要 Markdown。必须符合 JSON Schema：",
    JSON.stringify(compactSchema(schema)),
    ...(names.length ? [`参考图片（当前文件夹中，用 read_file 查看）：${names.join(" ")}`] : []),
  ]
  return { args, input: lines.join("\n"), cwd, env: trustingEnv() }
}

const rule = (tool: string, decision: string, priority: number) =>
  `[[rule]]\ntoolName = "${tool}"\ndecision = "${decision}"\npriority = ${priority}\n`
