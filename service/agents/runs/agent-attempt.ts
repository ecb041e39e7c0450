// The agent tool is asked once, and its answer read.
import { readFile, rm } from "node:fs/promises"
import { join } from "node:path"
import { errorSaying, failure } from "../../../contracts/failure.ts"
import type { AgentRun } from "../../../contracts/work/agent-run.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { cliError, isLoginError } from "../../providers/llm/cli/cli-error.ts"
import { agentCommands } from "../../providers/llm/cli/cli-inspect.ts"
import { type Activity, followActivity } from "./agent-activity.ts"
import { AGENT_OUTPUT_SCHEMA, type AgentResult, agentOutput, parseAgentResult } from "./agent-answer.ts"
import { agentInvocation } from "./agent-invocation.ts"
import type { RunCollaborators } from "./run-collaborators.ts"
import { assertNotCancelled, isFailureCode, runError } from "./run-failures.ts"
import { ANSWER_FILE, SCHEMA_FILE, type WorkCopy } from "./work-copy.ts"

/**
 * `signal` carries the cancellation of the run; the time limit is added separately in `runTool`.
 */
interface Attempt {
  copy: WorkCopy
  prompt: string
  model?: string
  signal: AbortSignal
  onActivity: (activity: Activity) => void
}

/**
 * Clears what an earlier attempt left in the copy, runs the tool, and turns its output into
 * answers for the notes of the run. An old answer file must not survive, since it could be read as
 * the answer of this attempt.
 */
export async function invoke(run: AgentRun, attempt: Attempt, tools: RunCollaborators): Promise<AgentResult> {
  const { root } = attempt.copy
  const outputFile = join(root, ANSWER_FILE)
  // Settings that the first attempt has left would be obeyed by the second, and can start commands.
  for (const name of [ANSWER_FILE, ".gemini", ".env"]) await rm(join(root, name), { recursive: true, force: true })
  const stdout = await runTool(run, attempt, outputFile, tools)
  // A missing or unreadable file becomes an empty string, which makes `agentOutput` turn to the
  // standard output.
  const answerFile = (await isFile(outputFile)) ? await readFile(outputFile, "utf8").catch(() => "") : ""

  const { answer, error, detail = "" } = agentOutput(run.provider, stdout, answerFile)
  if (error) {
    // A failure whose text speaks of a login gets its own code. Without any detail the code itself
    // serves as the text.
    throw runError(isLoginError(detail) ? "CLI_NOT_LOGGED_IN" : error, detail || error)
  }
  try {
    return parseAgentResult(answer, run.noteIds)
  } catch {
    // Whatever was wrong with the form of the answer, the caller sees this one code.
    throw failure("AGENT_OUTPUT_INVALID")
  }
}

async function runTool({ provider }: AgentRun, attempt: Attempt, outputFile: string, tools: RunCollaborators) {
  const { copy, prompt, model, signal, onActivity } = attempt
  const { command, args, input, env } = await agentInvocation(provider, {
    workspace: copy.root,
    prompt,
    images: copy.images,
    schemaFile: join(copy.root, SCHEMA_FILE),
    outputFile,
    outputSchema: AGENT_OUTPUT_SCHEMA,
    model,
  })
  const follow = followActivity(copy.root, onActivity, tools.now)
  // The limit has its own controller so that the `catch` can tell a timeout from a cancellation,
  // which the combined signal would not show. The command gets `timeout: 0` because the time is
  // kept here.
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), tools.agentTimeoutMs)
  try {
    const { stdout } = await tools.run(command, args, {
      cwd: copy.root,
      input,
      env,
      timeout: 0,
      group: true,
      signal: AbortSignal.any([signal, limit.signal]),
      // Error output is kept away from `follow`, whose buffer for unfinished lines would otherwise
      // mix the two streams.
      onOutput: (text, stream) => stream === "stdout" && follow(text),
    })
    return stdout
  } catch (error) {
    // Cancellation is tested first, so a run that was cancelled and also ran out of time counts as
    // cancelled.
    assertNotCancelled(signal)
    if (limit.signal.aborted) throw runError("AGENT_TIMEOUT")
    const mapped = cliError(provider, agentCommands[provider].loginCommand, error)
    const { reason, message } = mapped
    // Codes that runs do not know are replaced by AGENT_FAILED, while the reason is kept.
    throw errorSaying(reason ?? message, { code: isFailureCode(mapped.code) ? mapped.code : "AGENT_FAILED", reason })
  } finally {
    // Runs after success as well, or the timer would stay pending until the limit is reached.
    clearTimeout(timer)
  }
}
