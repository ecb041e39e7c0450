// What Claude Code and Gemini CLI are given. The prompt is always their input, never an argument.
import { copyFile, readFile } from "node:fs/promises"
import { join } from "node:path"
import { compactSchema } from "../json-repair.ts"
import type { StoryboardRequest } from "../types.ts"
import type { LocalImage } from "./local-images.ts"

export type AgentCall = { args: string[]; input: string; cwd: string }

/** A name that begins like an option would be read as one, and could lift the tool's approval mode. */
const modelArgs = (model?: string) => (model && !model.startsWith("-") ? ["--model", model] : [])

export async function claudeCall(request: StoryboardRequest, images: LocalImage[], model?: string): Promise<AgentCall> {
  const { instruction, schema, jobDir } = request
  const args = [
    ...["-p", "--output-format", "json", "--json-schema", JSON.stringify(schema)],
    ...["--permission-mode", "plan", "--max-turns", "1", "--no-session-persistence"],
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

/** It finds pictures by their names in its working folder, where they are copied under names that are safe. */
export async function geminiCall(
  { instruction, schema }: StoryboardRequest,
  { images, cwd }: { images: LocalImage[]; cwd: string },
  model?: string,
): Promise<AgentCall> {
  const names = images.map(({ extension }, index) => `image-${index + 1}${extension}`)
  for (const [index, { file }] of images.entries()) await copyFile(file, join(cwd, names[index]))
  const args = [
    ...["-p", "根据标准输入中的文档和要求生成分镜 JSON。不要调用工具。", "--output-format", "json"],
    ...["--approval-mode", "default", "--allowed-tools", "", "--extensions", "none", ...modelArgs(model)],
  ]
  const lines = [
    instruction,
    "只输出完整 JSON，不要 Markdown。必须符合 JSON Schema：",
    JSON.stringify(compactSchema(schema)),
    ...(names.length ? [`参考图片：${names.map(name => `@${name}`).join(" ")}`] : []),
  ]
  return { args, input: lines.join("\n"), cwd }
}
