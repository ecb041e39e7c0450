/*
 * Checks how child processes are started: the utility process that stands in for a child, the
 * rewriting of paths and arguments in a packaged application, and the PATH taken from the login
 * shell. Small scripts written into a scratch folder play the worker and the shells, so the tests
 * use real processes and do not depend on the user's own shell.
 */
import assert from "node:assert/strict"
import { once } from "node:events"
import { writeFileSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { forkUtility } from "../shell/system/utility.ts"
import { packagedStart } from "./process-start.ts"
import { extendPathFromLoginShell, readLoginShellPath } from "./shell-path.ts"
import { createUtilityLauncher } from "./utility-process.ts"

const root = scratchWorkspace()
function script(name: string, text: string): string {
  writeFileSync(join(root, name), text, { mode: 0o755 })
  return join(root, name)
}

test("a utility process looks like a child, also when it is killed before it has started", async () => {
  const entry = script(
    "echo.mjs",
    `const port = process.parentPort
    port.on("message", ({ data }) => port.postMessage([data, process.argv.slice(2), "ESBUILD_BINARY_PATH" in process.env]))`,
  )
  const launcher = createUtilityLauncher({ forkUtility, packaged: true })
  const launch = () =>
    launcher({ entry, args: ["--task-worker"], env: process.env, kind: "task", stderr: false }) as any

  const early = launch()
  // Nothing runs yet, so there is no pid, but the kill is accepted and an exit still follows.
  // After that a second kill answers false, and a message fails through its callback instead of
  // throwing.
  assert.deepEqual([early.pid, early.kill("SIGKILL")], [undefined, true])
  await once(early, "exit")
  assert.equal(early.kill(), false)
  assert.match(String(await new Promise(resolve => early.send({}, resolve))), /Task worker channel closed/)

  const child = launch()
  child.send(Buffer.from("bytes"))
  // The outer brackets are the event's arguments. Inside are the bytes, still a Buffer, the
  // worker's arguments, and whether ESBUILD_BINARY_PATH is in its environment.
  assert.deepEqual(await once(child, "message"), [[Buffer.from("bytes"), ["--task-worker"], true]])
  child.kill()
  await once(child, "exit")
})

test("a packaged application starts nothing inside its archive, and its tasks with their runtime", () => {
  const tool = packagedStart({ command: "/opt/app.pack/bin/tool", args: [], cwd: "/opt/app.pack" }, "/opt/app.pack")
  assert.deepEqual(tool, { command: "/opt/app.pack.unpacked/bin/tool", args: [], cwd: "/opt/app.pack.unpacked" })
  // Applied twice on purpose: the runtime must be put in front only once, also when a start has
  // been through here already.
  const task = packagedStart(packagedStart({ command: process.execPath, args: ["worker.js", "--task-worker"] }))
  assert.match(task.args.join(" "), /^--import \S+worker-runtime\.js worker\.js --task-worker$/)
})

test("the login shell's PATH is taken from among its chatter, also when it comes late", async () => {
  // Plays a login shell that prints a greeting and a farewell around the answer. It evaluates its
  // fourth argument, with a PATH of its own set just before.
  const shell = script("shell", '#!/bin/sh\necho Welcome\nPATH=/own/bin:/bin\neval "$4"\necho Goodbye')
  const answer = readLoginShellPath({ shell, timeoutMs: 60_000 })
  const env = { PATH: "/bin:/usr/bin" }
  let release = () => {}
  // Holds the finished answer back until release is called, so that the wait of 0 ms is sure to
  // run out first.
  const late = new Promise<void>(resolve => (release = resolve)).then(() => answer)
  await extendPathFromLoginShell({
    enabled: true,
    env,
    keepFirst: ["/app"],
    fallback: ["/usual"],
    waitMs: 0,
    read: () => late,
  })
  // Before the answer comes, the entries to keep first, the present PATH and the fallback are
  // joined in this order.
  assert.equal(env.PATH, "/app:/bin:/usr/bin:/usual")
  release()
  await late
  // Lets the continuation that waits for the same answer run before PATH is read again.
  await new Promise(setImmediate)
  // The shell's entries now follow "/app", and "/bin", which both lists hold, appears once.
  assert.equal(env.PATH, "/app:/own/bin:/bin:/usr/bin:/usual")

  // A shell that does not answer within 100 ms and one that does not exist both give null, not a
  // rejection.
  for (const shell of [script("hangs", "#!/bin/sh\nsleep 600"), join(root, "absent")]) {
    assert.equal(await readLoginShellPath({ shell, timeoutMs: 100 }), null)
  }
})
