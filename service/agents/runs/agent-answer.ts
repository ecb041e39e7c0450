// What an agent must answer, and how that is found in what each tool prints.

import { refusal } from "../../../contracts/failure.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import type { NoteResult, RunProvider } from "../../../contracts/work/agent-run.ts"
import type { FocusPlace } from "../../../contracts/work/job-event-types.ts"
import { MAX_REPLY } from "../../notes/note-model.ts"
import { extractJson } from "../../providers/llm/json-repair.ts"

/** Codex takes only objects whose fields are all required, so what is optional stands as a choice of objects. */
const object = (properties: Fields) => ({
  type: "object",
  properties,
  required: Object.keys(properties),
  additionalProperties: false,
})
const atSeconds = { type: "number", minimum: 0, description: "改后时间轴上的全片秒" }
const sceneId = { type: "string" }
/**
 * A place may have a time, a scene or both, but an empty object fits none of the three.
 */
const focus = { anyOf: [object({ atSeconds, sceneId }), object({ atSeconds }), object({ sceneId })] }
const reply = {
  id: { type: "string" },
  status: { type: "string", enum: ["done", "wontfix"] },
  agentReply: { type: "string", description: "一句话：改了什么，或为什么没改" },
}

/**
 * Each note is allowed in two forms, with `focus` and without, because a required field could not
 * simply be left out.
 */
export const AGENT_OUTPUT_SCHEMA = object({
  notes: { type: "array", items: { anyOf: [object({ ...reply, focus }), object(reply)] } },
})

/**
 * Noise between the JSON lines becomes undefined, but a line reading `null` parses to null.
 * Callers therefore have to use `?.` on the result.
 */
export function parseLine(line: string): any {
  try {
    return JSON.parse(line)
  } catch {
    return undefined
  }
}

/**
 * `error` is set when the tool failed or gave no result. An `answer` is still unchecked and may be
 * undefined; `parseAgentResult` decides on it.
 */
type AgentOutput = { answer?: unknown; error?: "AGENT_OUTPUT_INVALID" | "AGENT_FAILED"; detail?: string }

/** `answerFile` is the text of the file that Codex is told to write. */
export function agentOutput(provider: RunProvider, stdout: string, answerFile?: string): AgentOutput {
  if (provider === "gemini-cli") {
    // The whole output is read as one envelope. Without a `response` the output itself is
    // searched, so a bare `{"notes":[]}` is also an answer.
    const envelope = extractJson(stdout)
    if (envelope?.error) return { error: "AGENT_FAILED", detail: JSON.stringify(envelope.error) }
    return { answer: extractJson(envelope?.response ?? stdout) }
  }
  const lines = stdout.split("\n").map(parseLine)
  if (provider === "codex-cli") {
    const message = lines.findLast(line => line?.item?.type === "agent_message")
    // The file comes first; when it is blank or absent, the last agent message is used, since
    // earlier ones may be mere progress.
    return { answer: extractJson(answerFile?.trim() || message?.item.text) }
  }
  const last = lines.findLast(line => line?.type === "result" || line?.structured_output)
  if (!last) return { error: "AGENT_OUTPUT_INVALID" }
  // A structured answer outweighs the error flag: it is used even if the tool reports an error
  // beside it.
  if (last.is_error === true && !last.structured_output) {
    const detail = last.result || last.error || ""
    return { error: "AGENT_FAILED", detail: typeof detail === "string" ? detail : JSON.stringify(detail) }
  }
  return { answer: last.structured_output ?? extractJson(last.result) }
}

type NoteAnswer = NoteResult & { focus?: FocusPlace }
export type AgentResult = { answers: NoteAnswer[]; unanswered: string[] }

/**
 * Refuses an answer without a list of notes, but merely skips single items that are unusable.
 * Notes that got no valid item are returned as `unanswered`, in the order of `noteIds`.
 */
export function parseAgentResult(answer: unknown, noteIds: string[]): AgentResult {
  const items = isRecord(answer) && answer.notes
  if (!Array.isArray(items)) throw refusal("AGENT_NOTES_MISSING", { code: "AGENT_OUTPUT_INVALID", status: 422 })
  const waiting = new Set(noteIds)
  const answers: NoteAnswer[] = []
  for (const item of items) {
    const { id, status } = item ?? {}
    // `delete` both checks that the note belongs to the run and strikes it off, so a duplicate
    // fails here. The status is tested first, or an invalid item would use up its note.
    if ((status !== "done" && status !== "wontfix") || !waiting.delete(id)) continue
    const agentReply = cut(item.agentReply, MAX_REPLY) || (status === "wontfix" ? "Agent 没有说明原因" : "")
    const focus = focusOf(item.focus)
    answers.push({ id, status, ...(agentReply && { agentReply }), ...(focus && { focus }) })
  }
  return { answers, unanswered: [...waiting] }
}

/**
 * Spreading the string splits it by code points, so the cut leaves no half of a surrogate pair.
 */
const cut = (text: unknown, length: number) =>
  typeof text === "string" ? [...text.trim()].slice(0, length).join("") : ""

/**
 * A time of 0 is valid, while negative, infinite or non-numeric ones are dropped. When neither
 * part is usable there is no focus at all, rather than an empty object.
 */
function focusOf(given?: Fields | null): FocusPlace | undefined {
  const sceneId = typeof given?.sceneId === "string" ? given.sceneId.trim().slice(0, 100) : ""
  const atSeconds = given?.atSeconds
  const hasTime = typeof atSeconds === "number" && Number.isFinite(atSeconds) && atSeconds >= 0
  return hasTime || sceneId ? { ...(hasTime && { atSeconds }), ...(sceneId && { sceneId }) } : undefined
}
