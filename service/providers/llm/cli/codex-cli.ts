// Codex reads the schema from a file and writes its answer into one. The caller checks it.
import { mkdir as makeFolder, readFile, rm, writeFile as writeToDisk } from "node:fs/promises"
import { join } from "node:path"
import { codeOf, sourceSentence } from "../../../../contracts/failure.ts"
import type { VideoSettings } from "../../../../contracts/workbench/settings.ts"
import { readJson as readFromDisk } from "../../../base/common.ts"
import { aiCacheDir as sharedCacheDir } from "../../../base/disk/paths.ts"
import { run as runProgram } from "../../../base/processes/run-program.ts"
import { extractJson } from "../json-repair.ts"
import { storyboardTimeLimitMs } from "../storyboard-wait.ts"
import { strictSchema } from "../strict-schema.ts"
import { ANSWER_FILE, type LlmProvider, LOG_FILE, SCHEMA_FILE, type StoryboardRequest } from "../types.ts"
import { codexAlone } from "./agent-config.ts"
import { exitError } from "./cli-error.ts"
import { localImages } from "./local-images.ts"

type Settings = Pick<VideoSettings, "llm">
type Choice = { model?: string; effort?: string }
type Options = {
  settings?: Settings
  run?: typeof runProgram
  readJson?: (file: string) => Promise<unknown>
  writeFile?: (file: string, text: string) => Promise<void>
  mkdir?: (folder: string, options: { recursive: true }) => Promise<unknown>
  aiCacheDir?: () => string
}

const MODEL = /^[a-z0-9][a-z0-9.-]{0,63}$/
const EFFORTS = ["low", "medium", "high", "xhigh", "max", "ultra"]

/** What is not plainly a model or a level is not sent: Codex then takes the user's own. */
export function codexChoice({ llm }: Settings = {}): Choice {
  const { model, effort } = llm ?? {}
  return {
    ...(typeof model === "string" && MODEL.test(model) && { model }),
    ...(effort && EFFORTS.includes(effort) && { effort }),
  }
}

export function buildCodexCliArgs(jobDir: string, cacheDir = sharedCacheDir(), { model, effort }: Choice = {}) {
  return [
    ...["exec", "--ephemeral", "--skip-git-repo-check", "--sandbox", "read-only", "-C", cacheDir],
    ...["--output-schema", join(jobDir, SCHEMA_FILE), "-o", join(jobDir, ANSWER_FILE)],
    ...["--color", "never", "-c", 'web_search="disabled"'],
    ...(model ? ["--model", model] : []),
    ...(effort ? ["-c", `model_reasoning_effort="${effort}"`] : []),
    "-",
  ]
}

export function createCodexCliProvider(options: Options = {}): LlmProvider {
  const { settings, run = runProgram, readJson = readFromDisk, writeFile = writeToDisk } = options
  const { mkdir = makeFolder, aiCacheDir = sharedCacheDir } = options

  async function generateStoryboard(request: StoryboardRequest) {
    const { instruction, schema, jobDir, targetSeconds, signal, singleAttempt } = request
    const pictures = (await localImages(request.images)).map(({ file }) => file)
    const cacheDir = aiCacheDir()
    await mkdir(cacheDir, { recursive: true })
    const args = buildCodexCliArgs(jobDir, cacheDir, codexChoice(settings))
    // A single attempt has its schema in the prompt: the tool's strict mode refuses optional fields.
    const shown = pictures.length ? ["--image", ...pictures] : []
    args.splice(args.indexOf("--output-schema"), singleAttempt ? 2 : 0, ...shown)
    args.splice(-1, 0, ...(await codexAlone()))
    if (!singleAttempt) await writeFile(join(jobDir, SCHEMA_FILE), JSON.stringify(strictSchema(schema)))

    const answerFile = join(jobDir, ANSWER_FILE)
    const logFile = join(jobDir, LOG_FILE)
    // A run that writes nothing must not be credited with the answer of the one before.
    await rm(answerFile, { force: true })
    const timeout = signal ? 0 : storyboardTimeLimitMs(targetSeconds)
    const running = run("codex", args, { input: instruction, timeout, signal, group: true })
    const { stderr: log } = await running.catch(async error => {
      await writeFile(logFile, error?.stderr ?? "")
      throw exitError("codex-cli", "codex login", error)
    })
    await writeFile(logFile, log)
    return { board: await readJson(answerFile).catch(cause => answerIn(answerFile, cause)), log }
  }

  return { name: "codex-cli", generateStoryboard }
}

export default createCodexCliProvider

/** Without a schema the model may have put words around its answer. */
async function answerIn(file: string, cause: unknown): Promise<unknown> {
  const text = cause instanceof SyntaxError ? await readFile(file, "utf8") : ""
  const answer = extractJson(text)
  if (answer !== undefined) return answer
  if (!(cause instanceof SyntaxError) && codeOf(cause) !== "ENOENT") throw cause
  // A missing file would otherwise be taken for a missing tool.
  throw Object.assign(new SyntaxError(sourceSentence("CLI_SCHEMA_INVALID")), { errorKey: "CLI_SCHEMA_INVALID" })
}
