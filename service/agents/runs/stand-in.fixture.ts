// For tests: programs named like the three agent tools, first on PATH, that do what a test has planned for them.
import assert from "node:assert/strict"
import { spawn } from "node:child_process"
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { delimiter, join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { AGENT_TOOLS, type AgentTool } from "../../../contracts/notes/review-note.ts"
import { type LaunchedProcess, setTaskLauncher } from "../../tasks/task-launch.ts"
import { inProcessAgent, SMALL, writeCodeFolder } from "../mcp/agent.fixture.ts"

/**
 * What one start of a tool is to do. The plan travels as JSON to another process, so it can hold
 * data only, no functions.
 */
export interface PlannedCall {
  /** Written into its working folder. */
  files?: Record<string, string>
  /** It goes on only after `release`, and has started a child that ignores a request to stop. */
  waits?: boolean
  /** Without it, every note is done. */
  answer?: unknown
  /** Printed as an error; then it exits with 1. */
  fails?: string
}

/**
 * What a tool saw when it started: `files` is listed before it writes its planned ones. `pids`
 * holds its own id and, if it waits, that of its stubborn child, so that a test can check that
 * both are gone.
 */
export type RecordedCall = { tool: string; args: string[]; input: string; files: string[]; pids: number[] }

/** A run asks up to six such questions before it starts: a shell answers them at a fraction of node's cost. */
const command = (folder: string, tool: string) => `#!/bin/sh
if [ "$1" = --version ] || [ "$2" = status ]; then
  read signedIn < '${folder}/signed-in'
  case ${tool}:$signedIn in
    claude:claude) echo '{"loggedIn":true}' ;;
    claude:*) echo '{"loggedIn":false}' ;;
    *:${tool}) echo "Logged in" ;;
    *) echo "Not logged in" ;;
  esac
else exec '${process.execPath}' '${folder}/tool.cjs' ${tool} "$@"
fi
`

/**
 * The source of the script behind all the tools. Its number is the count of calls recorded so far,
 * which picks its entry in the plan; a call beyond the plan fails. It writes its files and its
 * record before it waits, so a test can look at a run in the middle. The record is renamed into
 * place, so it never appears half written. Backslashes and backticks are escaped once for this
 * template.
 */
const program = (folder: string) => `
const fs = require("fs"), path = require("path")
const folder = ${JSON.stringify(folder)}, [tool, ...args] = process.argv.slice(2)
const say = value => fs.writeSync(1, JSON.stringify(value) + "\\n")
const plan = JSON.parse(fs.readFileSync(folder + "/plan.json"))
const input = fs.readFileSync(0, "utf8"), number = fs.readdirSync(folder + "/calls").length
const { files = {}, waits, fails, ...step } = plan.calls[number] ?? { fails: "no call was planned" }
// A batch starts it in the work's own folder, where locks and temporary files come and go.
const entriesOf = dir => { try { return fs.readdirSync(dir, { withFileTypes: true }) } catch { return [] } }
const filesOf = dir => entriesOf(dir).flatMap(one => one.isDirectory() ? filesOf(path.join(dir, one.name)) : path.join(dir, one.name))
const seen = filesOf(".").sort()
const child = waits && require("child_process").spawn("sh", ["-c", "trap '' TERM; sleep 600"], { stdio: "inherit" })
for (const [name, text] of Object.entries(files)) {
  fs.writeFileSync(name, text)
  const file = path.resolve(name)
  if (tool === "codex") say({ item: { type: "file_change", changes: [{ path: file }] } })
  if (tool === "claude") say({ message: { content: [{ type: "tool_use", name: "Edit", input: { file_path: file } }] } })
}
const pids = child ? [process.pid, child.pid] : [process.pid]
fs.writeFileSync(folder + "/call.json", JSON.stringify({ tool, args, input, files: seen, pids }))
fs.renameSync(folder + "/call.json", folder + "/calls/" + number)
setInterval(() => {
  if (waits && !fs.existsSync(folder + "/go")) return
  if (fails) { console.error(fails); process.exit(1) }
  const notes = [...input.matchAll(/- (n\\d+)｜/g)].map(([, id]) => ({ id, status: "done", agentReply: "Changed it." }))
  const answer = step.answer ?? { notes }
  if (tool === "codex") fs.writeFileSync(args.includes("-o") ? args[args.indexOf("-o") + 1] : "/dev/null", JSON.stringify(answer))
  if (tool === "claude") say({ type: "result", structured_output: answer })
  if (tool === "gemini") say({ response: "Here you are:\\n\`\`\`json\\n" + JSON.stringify(answer) + "\\n\`\`\`" })
  process.exit(0)
}, 20)
`

/**
 * Asks again every 25 ms until the state is truthy: 0, "" and false all mean not yet. An error
 * thrown by `state` ends the wait at once.
 */
export async function until<T>(state: () => T | Promise<T>): Promise<NonNullable<T>> {
  for (const deadline = Date.now() + 90_000; ; await pause(25)) {
    const found = await state()
    if (found) return found
    // Checked only after a failed look, so the state is asked at least once. The message shows the
    // source text of `state`.
    assert.ok(Date.now() < deadline, `never came to ${state}`)
  }
}

export function installStandIns(root: string) {
  const folder = join(root, "tools")
  const calls = join(folder, "calls")
  mkdirSync(join(folder, ".gemini"), { recursive: true })
  writeFileSync(join(folder, "tool.cjs"), program(folder))
  for (const tool of AGENT_TOOLS) writeFileSync(join(folder, tool), command(folder, tool), { mode: 0o755 })
  process.env.PATH = folder + delimiter + process.env.PATH
  process.env.GEMINI_CLI_HOME = folder

  /** Only `tool` is signed in. */
  function plan(tool: AgentTool | null, ...planned: PlannedCall[]): void {
    const credentials = join(folder, ".gemini", "oauth_creds.json")
    // Removing the calls starts their numbers at 0 again, and removing "go" makes waiting calls
    // wait until the next `release`.
    for (const path of [calls, join(folder, "go"), credentials]) rmSync(path, { recursive: true, force: true })
    mkdirSync(calls)
    if (tool === "gemini") writeFileSync(credentials, "")
    // For null this writes "null", which matches no tool, so each one answers that nobody is
    // signed in.
    writeFileSync(join(folder, "signed-in"), `${tool}\n`)
    writeFileSync(join(folder, "plan.json"), JSON.stringify({ calls: planned }))
  }

  // Resolves once the call with this number, counted from 0 since the last `plan`, has recorded
  // itself. It may still be running then.
  async function call(number = 0): Promise<RecordedCall> {
    await until(() => existsSync(join(calls, `${number}`)))
    return JSON.parse(readFileSync(join(calls, `${number}`), "utf8"))
  }

  // The tools need a plan and a calls folder to exist, and so does `count`, even before a test
  // plans anything.
  plan(null)
  // `count` includes calls that are still running. One `release` lets through every waiting call
  // until the next `plan`.
  return { plan, call, count: () => readdirSync(calls).length, release: () => writeFileSync(join(folder, "go"), "") }
}

/** The check after a compile starts a browser and costs more than the compile. No run waits for it or reads its result. */
export function skipPictureChecks(): void {
  // Replaces the launcher for the whole process. Other kinds of task still start as real
  // processes.
  setTaskLauncher(({ kind, entry, args, env }) => {
    if (kind === "verification") throw new Error("this test checks no picture")
    const child = spawn(process.execPath, [entry, ...args], {
      env,
      detached: true,
      stdio: ["ignore", "ignore", "pipe", "ipc"],
    })
    // `detached` gives the child a process group of its own on POSIX systems, and `ownGroup`
    // passes this on to whoever has to stop it.
    return Object.assign(child, { ownGroup: true }) as LaunchedProcess
  })
}

/** A compiled work with the scenes "tide" and "moon". */
export async function compiledWork(name: string, files: Record<string, unknown> = {}): Promise<string> {
  const agent = await inProcessAgent()
  // A "settings.json" in `files` replaces the small settings as a whole; the two are not merged.
  const codeDir = await writeCodeFolder(name, { "settings.json": { ...SMALL, narration: false }, ...files })
  const { jobId } = await agent.call("make_video", { codeDir, compileOnly: true })
  // Any other status, a failed compile's too, keeps this waiting until the deadline of `until`.
  // The agent answers the question, so it is closed only afterwards.
  await until(async () => (await agent.call("get_job", { jobId })).status === "compiled")
  await agent.close()
  return jobId
}
