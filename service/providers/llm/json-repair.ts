// What all share who show a model its mistakes and ask again.

import type { StoryboardDiagnostic } from "../../../contracts/board/storyboard-validation.ts"
import { stripNulls } from "../../../contracts/json-schema.ts"
import { isRecord } from "../../../contracts/values.ts"

/** The first answer and two repairs. */
export const jsonRepairAttempts = 3

const PROSE = new Set(["$schema", "$comment", "description", "title", "examples"])
/** Their members are names of the author's choice, "title" among them. */
const TABLES = new Set(["properties", "$defs", "definitions"])

/** A schema as it goes into a prompt: without the words that are meant for people. */
export function compactSchema(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(compactSchema)
  if (!isRecord(schema)) return schema
  const kept = Object.entries(schema).filter(([name]) => !PROSE.has(name))
  return Object.fromEntries(
    kept.map(([name, value]) => [
      name,
      TABLES.has(name) && isRecord(value) ? compactEach(value) : compactSchema(value),
    ]),
  )
}

const compactEach = (table: object) =>
  Object.fromEntries(Object.entries(table).map(([name, value]) => [name, compactSchema(value)]))

/** A model writes no version, and null for what it leaves out. */
export const draftedBoard = (answer: unknown): unknown =>
  isRecord(answer) ? { contractVersion: 3, ...stripNulls(answer) } : answer

/** Warnings are never worth another round. */
export async function storyboardErrors(answer: unknown, source = "", settings = {}): Promise<StoryboardDiagnostic[]> {
  const { validateStoryboardDetailed } = await import("../../scenes/board/storyboard-check.ts")
  return validateStoryboardDetailed(draftedBoard(answer), source, settings).errors
}

export const repairInstruction = (errors: readonly unknown[]) =>
  `分镜校验未通过。按这些结构化错误修正，返回完整 JSON：\n${JSON.stringify({ ok: false, errors })}`

export const invalidJsonErrors = (): StoryboardDiagnostic[] => [
  {
    sceneId: null,
    path: "",
    code: "JSON_INVALID",
    message: "响应或分镜内容不是有效 JSON",
    hint: "只返回完整 JSON 对象，检查引号、逗号和括号",
  },
]

/** Undefined for anything that is not the text of a JSON value. */
export function parsedJson(text: unknown): unknown {
  try {
    return typeof text === "string" ? JSON.parse(text) : undefined
  } catch {
    return undefined
  }
}

/** The JSON in what a model has said: it may think aloud before it, fence it, or put a sentence around it. */
export function extractJson(given: unknown): any {
  if (typeof given === "object" && given !== null) return given
  const text = String(given ?? "").trim()
  const answer = text.slice(text.lastIndexOf("</think>") + 1)
  const fenced = /```(?:json)?(.*?)```/s.exec(answer)?.[1]
  const braced = answer.slice(answer.indexOf("{"), answer.lastIndexOf("}") + 1)
  return [text, fenced, braced].map(parsedJson).find(value => value !== undefined)
}
