// What a described film's quotes are compared with, and how a failed draft is told to the user.

import type { StoryboardDiagnostic } from "../../../contracts/board/storyboard-validation.ts"
import { type ErrorKey, failure, sourceSentence } from "../../../contracts/failure.ts"
import type { TextValues } from "../../../contracts/fill-text.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import { hasLineWith } from "../../providers/llm/cli/cli-error.ts"
import { invalidJsonErrors } from "../../providers/llm/json-repair.ts"
import type { DescriptionInput } from "./description-input.ts"

/**
 * In document mode generatedSentences is empty. The literal type false means that typed code
 * cannot mark generated claims as verified.
 */
export interface Provenance {
  mode: "document" | "description-and-generated-claims"
  generatedClaimsVerified: false
  generatedSentences: string[]
  note: string
}

type ValidationSource = { sourceText: string; warnings: StoryboardDiagnostic[]; provenance: Provenance }

const DOCUMENT_NOTE = "引用仅匹配所附文档；引用存在不代表事实已经核实。"
const CLAIMS_NOTE = "无附加文档：引用只证明命中用户描述或本次 agent 旁白的完整陈述句；生成内容未经独立事实核实。"
/**
 * Stands between the description and the draft's own statements in the source text, so that the
 * two remain distinguishable there.
 */
const CLAIMS_MARK =
  "【Agent 生成的陈述句，未经独立事实核实。这些句子仅保留本次草稿的引用依据，不代表外部文档、独立证据或已经实现的事实。】"

/**
 * Removes all whitespace and case, so the quote "潮汐tides" is found in "讲讲潮汐 Tides".
 */
const normalize = (text: string) => text.replace(/\s/g, "").toLowerCase()
/** A quote may leave out the closing punctuation, but no word. */
const sentenceKey = (text: string) => normalize(text).replace(/[。.!！]+$/, "")

/** Without a document there is no evidence: the record says that the draft's statements are only its own claims. */
export function buildDescriptionValidationSource(input: DescriptionInput, candidate: unknown): ValidationSource {
  const { description, sourceText } = input
  // With a document no quote is compared here and no warning is given; the document itself becomes
  // the source text. An empty sourceText takes the other path.
  if (sourceText) return { sourceText, warnings: [], provenance: provenance("document", [], DOCUMENT_NOTE) }

  const scenes = scenesOf(candidate)
  // Statements are pooled over all scenes, so a scene may quote another scene's narration. The Set
  // drops exact repeats.
  const statements = [...new Set(scenes.flatMap(({ narration }) => statementsOf(narration)))]
  const keys = new Set(statements.map(sentenceKey))
  // The test for an empty quote is needed because includes("") is true for every string. With the
  // narration "月亮在拉。", the quote "月亮在拉" passes by its key, but "月亮" fails unless the description
  // contains it.
  const isAccepted = (quote: string) =>
    normalize(quote) !== "" && (normalize(description).includes(normalize(quote)) || keys.has(sentenceKey(quote)))
  // A scene whose sourceQuote is not a string gets no warning here.
  const missed = scenes.filter(({ sourceQuote }) => typeof sourceQuote === "string" && !isAccepted(sourceQuote))
  return {
    sourceText: `${description.trim()}\n\n${CLAIMS_MARK}\n${statements.join("\n")}`,
    warnings: missed.map(({ id }) => quoteWarning(typeof id === "string" ? id : null)),
    provenance: provenance("description-and-generated-claims", statements, CLAIMS_NOTE),
  }
}

function provenance(mode: Provenance["mode"], generatedSentences: string[], note: string): Provenance {
  return { mode, generatedClaimsVerified: false, generatedSentences, note }
}

/** Of a draft that has not been checked yet. */
export const scenesOf = (board: unknown): Fields[] =>
  isRecord(board) && Array.isArray(board.scenes) ? board.scenes.filter(isRecord) : []

/** A question claims nothing. */
function statementsOf(narration: unknown): string[] {
  if (typeof narration !== "string") return []
  // The lookbehinds leave the closing mark on its sentence, which the question filter below relies
  // on. A Latin full stop splits only before whitespace and a capital: "It pulls. and pulls. The
  // sea follows!" gives two pieces, and "3.5" stays whole.
  const pieces = narration.split(/(?<=[。！？!?])\s*|(?<=\.)\s+(?=[A-Z])|[\r\n]+/)
  return pieces.map(piece => piece.trim()).filter(piece => piece && !/[？?]$/.test(piece))
}

const quoteWarning = (sceneId: string | null): StoryboardDiagnostic => ({
  sceneId,
  path: "sourceQuote",
  code: "DESCRIPTION_QUOTE_NOT_FOUND",
  message: `场景 ${sceneId ?? ""} 的引用必须来自你的描述或本次旁白中的完整陈述句`,
  hint: "从描述复制连续原文，或复制本次 narration 中一条完整陈述句；不要截取、拼接或使用问题句。",
})

export type DescriptionFailure = Error & {
  code: string
  errorKey?: string
  params?: TextValues
  canRepair?: boolean
  errors?: unknown[]
  candidate?: unknown
}

const TIMED_OUT = /timeout|timed out|超时|等待结束|deadline/i
const SIGNED_OUT = /not logged|not signed|login required|unauthenticated|请.*登录/i
/**
 * Each entry is a set of words looked for together. They must be lower case, because the text they
 * are compared with is lowered first.
 */
const SCHEMA_REFUSALS = [
  ["invalid_json_schema"],
  ["invalid schema for", "response_format"],
  ["invalid schema for", "response format"],
  ["schema", "required", "missing"],
  ["schema", "required", "must include"],
]

/** Fixed words and the tool's own reason: what else it printed may hold private paths. */
export function descriptionProviderError(error: unknown, signal?: AbortSignal): DescriptionFailure {
  // Anything may have been thrown, null included, so the fields are read from an empty object when
  // there is no error.
  const { name, code, message = "", reason, stderr, errors, candidate = null } = (error ?? {}) as Fields
  const said = String(message)
  // Line breaks keep the code, the message and stderr on separate lines for the line-wise search.
  const text = [code, said, stderr].join("\n").toLowerCase()
  if (SCHEMA_REFUSALS.some(words => hasLineWith(text, words))) {
    return failure("DESCRIPTION_SCHEMA_UNSUPPORTED", { canRepair: false })
  }
  // Must come before the check for an abort: a time limit may also abort the signal, and only its
  // reason tells the two apart. "分镜编稿等待结束" is a timeout, "你已结束" a cancellation.
  if (name === "TimeoutError" || TIMED_OUT.test(said) || /timeout|等待结束/i.test(signal?.reason?.message ?? "")) {
    return failure("DESCRIPTION_PROVIDER_TIMEOUT")
  }
  if (signal?.aborted) return failure("DESCRIPTION_PROVIDER_CANCELLED")
  // An answer that is not JSON carries the same code as a failed validation, under its own message
  // key, and has no candidate to hand on.
  if (error instanceof SyntaxError) {
    const code = "DESCRIPTION_VALIDATION_FAILED"
    return failure("DESCRIPTION_RESPONSE_INVALID", { code, errors: invalidJsonErrors(), candidate: null })
  }
  // Reached only when the signal is not aborted, so a cancelled run is told as cancelled even if
  // its error lists problems.
  if (Array.isArray(errors) && errors.length) {
    return failure("DESCRIPTION_VALIDATION_FAILED", { errors, candidate })
  }
  if (code === "CLI_NOT_LOGGED_IN" || SIGNED_OUT.test(said)) return unavailable("CLI_NOT_LOGGED_IN")
  if (code === "ENOENT" || code === "CLI_NOT_INSTALLED") return unavailable("CLI_NOT_INSTALLED")
  if (!reason) return failure("DESCRIPTION_PROVIDER_FAILED")
  // The code is the same as without a reason, so a caller comparing codes sees one kind of
  // failure; only the wording differs. The raw message is not passed on.
  return failure("DESCRIPTION_PROVIDER_REASON", {
    code: "DESCRIPTION_PROVIDER_FAILED",
    params: { reason: String(reason) },
  })
}

/**
 * For a tool that is not installed or not signed in: canRepair is false, and the one error repeats
 * the failure's code with its sentence.
 */
const unavailable = (code: ErrorKey) =>
  failure(code, { canRepair: false, errors: [{ code, message: sourceSentence(code) }] })
