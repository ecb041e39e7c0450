// One question with a picture to the user's own agent tool, answered in one attempt.
import { join } from "node:path"
import type * as z from "zod"
import { toJsonSchema } from "../../../contracts/json-schema.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { writeJson } from "../../base/common.ts"
import { getLlmProvider } from "../../providers/llm/index.ts"
import { type LlmProvider, SCHEMA_FILE } from "../../providers/llm/types.ts"
import { resolveLlmSettings } from "../../workspace/settings/llm-settings.ts"
import { refusal } from "./refusal.ts"

export type AnswerFacts = { seconds: number; usage: unknown; provider: string }

/** A chat service is never shown pictures. */
const SEEING_TOOLS = ["codex-cli", "claude-cli", "gemini-cli"]
/** The tool gets the time that it would have for drafting a film of this length. */
const FILM_SECONDS = 120

export function localProvider(settings: Partial<VideoSettings> = {}): LlmProvider {
  // Refuses before a provider is made, so an unsuitable choice costs no request.
  if (!SEEING_TOOLS.includes(resolveLlmSettings(settings).provider)) throw refusal("REVIEW_LOCAL_CLI_REQUIRED")
  return getLlmProvider(settings)
}

/**
 * The value is handed back as the tool gave it, not checked against the schema. A caller has to
 * parse it, as repairWeakestScene does.
 */
export async function ask(
  provider: LlmProvider,
  answerSchema: z.ZodType,
  folder: string,
  question: string,
  images: string[],
): Promise<AnswerFacts & { value: unknown }> {
  const startedAt = performance.now()
  const schema = toJsonSchema(answerSchema)
  await writeJson(join(folder, SCHEMA_FILE), schema)
  // The tool meets the schema in three places: as a file in the folder, as a field of the request
  // and in the text itself.
  const instruction = `${question}\n只输出符合此 JSON Schema 的对象：\n${JSON.stringify(schema)}`
  // The folder of the review stands in for the work's folder here, so the provider is not pointed
  // at the work.
  const request = { schema, jobDir: folder, instruction, images, targetSeconds: FILM_SECONDS, singleAttempt: true }
  const answer = await provider.generateStoryboard(request)
  const seconds = thousandths((performance.now() - startedAt) / 1000)
  return { value: answer.board, seconds, usage: reviewUsage(answer), provider: provider.name }
}

/**
 * Usage that the provider reports comes first; otherwise the log is searched. A log with "tokens
 * used" and "12,345" on the next line gives 12345 once the comma is gone. Without either the
 * answer is null, not zero.
 */
export function reviewUsage({ usage, log }: { usage?: unknown; log?: string } = {}): unknown {
  if (usage) return usage
  const [, tokens] = log?.match(/tokens used[ \t]*\r?\n\s*(\d[\d,]*)/i) ?? []
  return tokens ? { tokens: Number(tokens.replaceAll(",", "")), scope: "CLI tokens used" } : null
}
