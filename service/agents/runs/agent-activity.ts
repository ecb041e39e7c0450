// What an agent is doing, read from the lines that its tool prints while it works.
import { relative, resolve, sep } from "node:path"
import { parseLine } from "./agent-answer.ts"

const MAX_TEXT = 120
const PAUSE_MS = 400
/** Longer lines carry files and pictures, and a tool gone wild may never end one. */
const MAX_LINE = 2_000_000

/** `file` is the one that is being changed, below the copy. */
export type Activity = { text: string; file?: string }

export function activityOf(line: string, root: string): Activity | undefined {
  const { message, item } = parseLine(line) ?? {}
  const parts: any[] = Array.isArray(message?.content) ? message.content : []
  const below = (path: unknown) =>
    typeof path === "string" && path ? relative(root, resolve(root, path)).replaceAll(sep, "/") : undefined

  const tool = parts.find(part => part?.type === "tool_use")
  if (tool) {
    const file = below(tool.input?.file_path ?? tool.input?.path)
    return activity(file ? `${tool.name} ${file}` : tool.name, tool.name === "Read" ? undefined : file)
  }
  if (item?.type === "file_change") {
    const file = below(item.changes?.[0]?.path)
    return activity(file ? `Edit ${file}` : "Edit", file)
  }
  if (item?.type === "command_execution") return activity(item.command)
  const isSaid = item?.type === "agent_message" || item?.type === "reasoning"
  const text = isSaid ? item.text : parts.find(part => part?.type === "text")?.text
  return typeof text === "string" ? activity(text.replace(/\s+/g, " ").trim()) : undefined
}

const activity = (text: unknown, file?: string) =>
  typeof text === "string" && text ? { text: text.slice(0, MAX_TEXT), ...(file && { file }) } : undefined

/** Takes the tool's standard output in pieces, and shows no more than a person can read. */
export function followActivity(root: string, show: (activity: Activity) => void, now: () => Date) {
  let unfinished = ""
  let shownAt = -Infinity
  return (text: string) => {
    const lines = text.split("\n")
    lines[0] = unfinished + lines[0]
    unfinished = lines.pop()!
    if (unfinished.length > MAX_LINE) unfinished = ""
    for (const line of lines) {
      const found = +now() - shownAt >= PAUSE_MS && line.includes("{") && activityOf(line, root)
      if (!found) continue
      shownAt = +now()
      show(found)
    }
  }
}
