// Claude Code and Gemini CLI as authors: both answer with one JSON envelope on their standard output.
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { StoryboardDiagnostic } from "../../../../contracts/board/storyboard-validation.ts"
import { errorSaying } from "../../../../contracts/failure.ts"
import type { JsonSchema } from "../../../../contracts/json-schema.ts"
import { isRecord } from "../../../../contracts/values.ts"
import type { VideoSettings } from "../../../../contracts/workbench/settings.ts"
import { run as runProgram } from "../../../base/processes/run-program.ts"
import {
  extractJson,
  invalidJsonErrors,
  jsonRepairAttempts,
  parsedJson,
  repairInstruction,
  storyboardErrors,
} from "../json-repair.ts"
import { storyboardTimeLimitMs } from "../storyboard-wait.ts"
import { ANSWER_FILE, type LlmProvider, LOG_FILE, type StoryboardRequest, type StoryboardResult } from "../types.ts"
import { type AgentCall, claudeCall, geminiCall } from "./agent-call.ts"
import { cliError, isLoginError, tellsOfLogin, toolError } from "./cli-error.ts"
import { inOwnFolder } from "./gemini-folder.ts"
import { localImages } from "./local-images.ts"

export { cliError, isLoginError, localImages }

type Command = "claude" | "gemini"
type Tool = { command: Command; name: string; settings: Partial<VideoSettings>; run: typeof runProgram }
export type AgentCliParts = { run?: typeof runProgram }

export function createAgentCliProvider(
  command: Command,
  settings: Partial<VideoSettings> = {},
  { run = runProgram }: AgentCliParts = {},
): LlmProvider {
  const tool: Tool = { command, name: `${command}-cli`, settings, run }
  const model = settings.llm?.model

  async function generateStoryboard(request: StoryboardRequest) {
    const images = await localImages(request.images)
    if (command === "claude") return ask(tool, await claudeCall(request, images, model), request)
    // Gemini's images and policy file lie in the folder that inOwnFolder hands over. The callback
    // returns the whole of ask, so that every attempt runs while the folder is in use.
    return inOwnFolder(async cwd => ask(tool, await geminiCall(request, { images, cwd }, model), request))
  }

  return { name: tool.name, generateStoryboard }
}

export default createAgentCliProvider

/**
 * Runs the tool until an answer passes the check or the attempts are used up. A failure of the
 * tool itself ends the loop at once; only an unreadable or invalid answer leads to another try.
 * For claude, or with singleAttempt, the first bad answer is final.
 */
async function ask(tool: Tool, call: AgentCall, request: StoryboardRequest): Promise<StoryboardResult> {
  const { command, name } = tool
  const { jobDir, signal, singleAttempt, onProgress } = request
  const startedAt = Date.now()
  // One deadline for all attempts together: a repair gets only the time that earlier attempts
  // left.
  const deadline = startedAt + storyboardTimeLimitMs(request.targetSeconds)
  const errorsOf = await answerCheck(tool, request)
  // Claude Code holds its model to the schema itself.
  const lastAttempt = command === "gemini" && !singleAttempt ? jsonRepairAttempts : 1
  const usage: unknown[] = []
  let { input } = call

  for (let attempt = 1; ; attempt++) {
    // This stands outside the catch below, so a cancelled request rejects with the signal's own
    // reason and not as a CLI error.
    signal?.throwIfAborted()
    const writeLog = (outcome: object) => {
      const line = { provider: name, elapsedMs: Date.now() - startedAt, attempts: attempt, ...outcome }
      // Each write replaces the file, so its outcome is that of the latest attempt, while usage
      // still holds the entries of earlier ones.
      return writeFile(join(jobDir, LOG_FILE), `${JSON.stringify(line)}\n`)
    }
    const { board, isUnreadable, used } = await runOnce(tool, { ...call, input }, deadline, signal).catch(
      async cause => {
        const error = cliError(name, command, cause)
        await writeLog({ code: error.code, usage })
        throw error
      },
    )
    if (used) usage.push(used)
    const errors = isUnreadable ? invalidJsonErrors() : await errorsOf(board)
    // Without errors the spread value is 0, which adds no code.
    await writeLog({ usage, ...(errors.length && { code: "CLI_SCHEMA_INVALID" }) })
    // JSON.stringify(undefined) gives undefined, so a missing board stands as {} in the repair
    // prompt.
    const output = JSON.stringify(board) ?? "{}"
    if (!errors.length) {
      await writeFile(join(jobDir, ANSWER_FILE), `${output}\n`)
      return { board, log: `${name} 编稿完成；尝试 ${attempt} 次`, ...(usage.length && { usage }) }
    }
    if (attempt === lastAttempt) {
      const details = { errors, candidate: board ?? null }
      throw toolError("CLI_SCHEMA_INVALID", { name, attempts: attempt }, details)
    }
    onProgress?.(`${name} 分镜校验未通过，正在修正（重试 ${attempt}/2）`)
    // The input keeps growing: a third attempt would carry both rejected answers and their errors
    // after the first prompt.
    input += `\n上次输出：\n${output}\n${repairInstruction(errors)}`
  }
}

/** Fails when the tool did; an answer that is no JSON can still be repaired. */
async function runOnce(
  { command, run }: Tool,
  { args, input, cwd, env }: AgentCall,
  deadline: number,
  signal?: AbortSignal,
) {
  // With a signal, stopping is left to it and 0 is passed. Without one, an attempt that begins 40
  // s into a limit of 100 s gets 60 s. Time that has run out must fail on the next line, or a
  // remainder of 0 would look like the signal's case.
  const timeout = signal ? 0 : deadline - Date.now()
  if (!signal && timeout <= 0) throw new Error("no time is left for writing")
  const { stdout } = await run(command, args, { input, cwd, env, timeout, signal, group: true })
  const refused = () => errorSaying(`${command} gave no answer`, { stdout })

  const parsed = parsedJson(stdout)
  const envelope = isRecord(parsed) ? parsed : {}
  const { is_error: isError, error, errors, result, structured_output: structured, response, stats } = envelope
  if (isError === true || error) {
    // A run that was stopped at its turn limit can still carry a finished answer.
    if (!structured || isLoginError(JSON.stringify(error ?? errors ?? result ?? envelope))) throw refused()
  }
  // Claude's board arrives as a parsed value; Gemini's has to be extracted from the response text.
  const board = command === "claude" ? structured : extractJson(response)
  // A claude envelope without structured output still counts as readable; its undefined board is
  // left to answerCheck.
  const isUnreadable = !isRecord(parsed) || (command === "gemini" && board === undefined)
  if (isUnreadable && tellsOfLogin({ stdout })) throw refused()
  return { board, isUnreadable, used: envelope.usage ?? (isRecord(stats) ? stats.models : undefined) }
}

const SCHEMA_INVALID: StoryboardDiagnostic = {
  sceneId: null,
  path: "",
  code: "SCHEMA_INVALID",
  message: "分镜字段不符合 JSON Schema",
  hint: "检查 required、anyOf 和 const",
}

/**
 * The schema is compiled once, before the first run, so one that the validator refuses fails the
 * request without starting the tool.
 */
async function answerCheck({ settings }: Tool, { schema, source, singleAttempt }: StoryboardRequest) {
  const fitsSchema = await schemaValidator(schema)
  return async (board: unknown): Promise<StoryboardDiagnostic[]> => {
    // A single attempt is checked for presence only, not against the schema or the source: {}
    // would pass.
    if (singleAttempt) return board === undefined || board === null ? invalidJsonErrors() : []
    return fitsSchema(board) ? storyboardErrors(board, source, settings) : [{ ...SCHEMA_INVALID }]
  }
}

/** A validator of the other dialect refuses the schema itself. */
async function schemaValidator(schema: JsonSchema) {
  // A schema without $schema yields the string "undefined" here and gets the default Ajv class.
  const isRecent = String(schema.$schema).includes("2020-12")
  const Validator = isRecent ? (await import("ajv/dist/2020.js")).Ajv2020 : (await import("ajv")).Ajv
  return new Validator({ strict: false, allErrors: true }).compile(schema)
}
