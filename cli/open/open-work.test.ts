/*
 * Runs the real `open` command in child processes and plays the other parties from here. The
 * system's opener is replaced by a script that keeps the link, and each test then answers that
 * link: one by writing receipts as the application would, the other by loading the address in a
 * page. Both use one work, compiled before they start. An answer has to be given while the command
 * still waits, so a test takes the link first and awaits the command afterwards.
 */
import assert from "node:assert/strict"
import { execFile } from "node:child_process"
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { delimiter, join } from "node:path"
import { after, test } from "node:test"
import { startMcpHost } from "../../service/agents/mcp/mcp-host.ts"
import { appDir, dataDir } from "../../service/base/disk/paths.ts"
import { cleanupWorkbenchEndpoint, writeWorkbenchEndpoint } from "../../service/base/workbench-endpoint.ts"
import { produce } from "../../service/production/pipeline.ts"
import { createWork, openTestWorkspace, writeScene } from "../../service/production/work.fixture.ts"
import { getJob } from "../../service/workspace/jobs/job-store.ts"
import { noteOpenPresentation, recordOpenReceived } from "../../service/workspace/jobs/open-receipts.ts"
import { openTestPage } from "../../tools/test-page.ts"
import { readUntil } from "./outcome.ts"

// The workspace opens right here, before dataDir() is asked for below; only the function that this
// call returns waits for the end of the tests.
after(openTestWorkspace())

// The system's opener only writes down what it was given.
const programs = join(dataDir(), "bin")
const handed = join(programs, "handed")
mkdirSync(programs, { recursive: true })
// One name for Linux and one for macOS. The files must be executable to be found through PATH, and
// `printf %s` adds no newline, so the link can be compared as it stands.
for (const name of ["xdg-open", "open"]) {
  writeFileSync(join(programs, name), `#!/bin/sh\nprintf %s "$1" > "${handed}"\n`, { mode: 0o755 })
}

/**
 * A file that is not there yet reads as empty, which keeps the wait going. Removing it afterwards
 * makes the next call wait for a new link instead of returning this one again.
 */
async function nextHandedLink(): Promise<string> {
  const link = await readUntil(() => readFile(handed, "utf8").catch(() => ""), Boolean, 120_000)
  rmSync(handed)
  return link
}

/**
 * A failing exit resolves as well, because the tests read the errors out of the printed JSON. The
 * folder with the replaced openers comes first in PATH, so it wins over the system's own.
 */
function open(args: string[]): Promise<{ code: number; answer: any }> {
  const env = { ...process.env, DISPLAY: ":0", PATH: programs + delimiter + process.env.PATH }
  const command = [join(appDir(), "cli", "sorvane.mjs"), "open", ...args, "--json"]
  return new Promise(resolve =>
    execFile(process.execPath, command, { env }, (error, output) =>
      resolve({ code: Number(error?.code ?? 0), answer: JSON.parse(output) }),
    ),
  )
}

const { id } = await createWork({ musicFile: "library:none" })
await produce(id, { fromStoryboard: true, compileOnly: true })

test("with the application running, the answer is what its receipt says", async t => {
  // Asked before the endpoint is written: that record alone would make the command believe in an
  // application.
  assert.equal((await open([id, "--app"])).answer.errors[0].code, "APP_NOT_FOUND")
  const host = await startMcpHost()
  writeWorkbenchEndpoint({ kind: "desktop" })
  t.after(() => cleanupWorkbenchEndpoint() && host.close())

  const opening = open([id, "--at", "0.5"])
  assert.equal(await nextHandedLink(), `sorvane://open?job=${id}&live=1&t=0.5`)
  // Recorded after the link has come, since a receipt counts only if it is no older than the
  // handover and names the same second, here 0.5.
  const receipt = recordOpenReceived({ jobId: id, seconds: 0.5 })
  receipt.opened({ jobId: id })
  noteOpenPresentation(receipt.id, { level: "positioned", current: true, actualSeconds: 0.5 })
  const { code, answer } = await opening
  assert.deepEqual([code, answer.channel, answer.level, answer.current], [0, "app", "positioned", true])

  const unaimed = open([id])
  assert.equal(await nextHandedLink(), `sorvane://open?job=${id}&live=1`)
  // With no second asked for, `presented` is enough to end the wait; with one it would take
  // `positioned`.
  noteOpenPresentation(recordOpenReceived({ jobId: id }).id, { level: "presented", current: true })
  assert.deepEqual([(await unaimed).answer.level, (await unaimed).answer.seconds], ["presented", null])

  const refused = open([id, "--at", "0.5"])
  await nextHandedLink()
  // A failed receipt ends the wait at once, and its code becomes the code of the command's error.
  recordOpenReceived({ jobId: id, seconds: 0.5 }).failed({ code: "PREVIEW_ACCESS_DENIED" })
  assert.deepEqual((await refused).answer.errors[0].code, "PREVIEW_ACCESS_DENIED")
})

test("without any workbench one is started; its page is taken to the second, and later to an edit", async t => {
  const { page, close } = await openTestPage()
  t.after(close)
  const opening = open([id, "--at", "0.5"])
  const address = await nextHandedLink()
  // The workbench outlives the command that started it, so the test has to end it, by the process
  // number in its record.
  t.after(() => process.kill(JSON.parse(readFileSync(join(dataDir(), "workbench.json"), "utf8")).pid))
  await page.goto(address)
  // Seconds are compared as frames at 30 a second: 0.5 gives 15 and 1 gives 30, so a tiny
  // difference in the player's time doesn't matter.
  const reached = ({ answer }: Awaited<typeof opening>) => [
    answer.level,
    answer.current,
    Math.round(answer.actualSeconds * 30),
  ]
  assert.deepEqual(reached(await opening), ["positioned", true, 15])

  const before = (await getJob(id)).compilationToken
  await writeScene(id, "moon", "#ff0000")
  // No new address is loaded here: the page from before has to show the edit. The changed token
  // below proves that opening compiled the work again.
  assert.deepEqual(reached(await open([id, "--at", "1"])), ["positioned", true, 30])
  assert.notEqual((await getJob(id)).compilationToken, before)
  // Only a second that was asked for moves the film.
  assert.deepEqual(reached(await open([id])), ["positioned", true, 30])
})
