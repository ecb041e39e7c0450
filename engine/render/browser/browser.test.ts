/*
 * Runs real browsers to check that neither closing one nor the end of the process that opened it
 * leaves processes behind, that a failed start names its cause, and that a page can be driven
 * through a bare message transport. Processes are counted by group, with the browser's pid as the
 * group's number. An installed browser and the `ps` command are needed.
 */
import assert from "node:assert/strict"
import { execFile } from "node:child_process"
import { existsSync } from "node:fs"
import { mkdtemp, readdir, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { test } from "node:test"
import { promisify } from "node:util"
import { build } from "esbuild"
import type { RenderTransport } from "../types.ts"
import { openBrowser } from "./browser.ts"
import { ensureBrowser } from "./ensure-browser.ts"
import { connectBrowser } from "./transport-browser.ts"

/** A process that has ended but was not collected yet no longer counts. */
async function groupMembers(group: number): Promise<string[]> {
  const { stdout } = await promisify(execFile)("ps", ["-axo", "pgid=,stat=,args="])
  // The state follows the group's number, and Z marks a process that has ended: "812 Ss" counts
  // for group 812, "812 Zs" does not.
  return stdout.split("\n").filter(line => new RegExp(`^ *${group} +[^Z]`).test(line))
}

test("a closed browser leaves neither processes nor its folder", async () => {
  const browser = await openBrowser()
  const page = await browser.newPage()
  await page.setContent("<p>hello</p>")
  assert.equal(await page.evaluate((tag: string) => document.querySelector(tag)!.textContent, "p"), "hello")
  // Shows that the count sees the helper processes too; otherwise the empty list after closing
  // would prove little.
  assert.ok((await groupMembers(browser.pid!)).length > 1)
  // Two calls at once must both settle.
  await Promise.all([browser.close(), browser.close()])
  assert.deepEqual(await groupMembers(browser.pid!), [])
  assert.equal(existsSync(browser.userDataDir!), false)
  assert.ok(page.isClosed())
  await assert.rejects(page.evaluate("1"), /Target closed|Session closed/)
})

test("a browser never outlives the process that opened it", async () => {
  const folder = await mkdtemp(join(tmpdir(), "sorvane-leave-"))
  try {
    // The import is resolved from the working directory, so the test must run in the folder that
    // holds `engine`.
    const source = `
      import { openBrowser } from ${JSON.stringify(resolve("engine/render/browser/browser.ts"))}
      const { pid, userDataDir, newPage } = await openBrowser()
      await newPage()
      console.log(JSON.stringify({ pid, userDataDir }))
      if (process.argv[2] === "killed") process.kill(process.pid, "SIGKILL")
      throw Error("the program fails")`
    await writeFile(join(folder, "leave.ts"), source)
    const outfile = join(folder, "leave.mjs")
    await build({ entryPoints: [join(folder, "leave.ts")], outfile, bundle: true, format: "esm", platform: "node" })
    for (const end of ["failed", "killed"]) {
      // `tmpdir()` follows TMPDIR on POSIX systems, so what the program leaves there goes away
      // with the test's own folder.
      const env = { ...process.env, TMPDIR: folder }
      // Both ends make `execFile` reject, but its error carries the output too, so the pid can be
      // read from either.
      const { stdout } = await promisify(execFile)(process.execPath, [outfile, end], { env }).catch(error => error)
      const { pid, userDataDir } = JSON.parse(stdout)
      // Waits up to 60 times 50 ms, about three seconds, as the browser may end a little after its
      // parent. After SIGKILL no exit handler of the parent runs.
      for (let i = 0; i < 60 && (await groupMembers(pid)).length; i++) await new Promise(done => setTimeout(done, 50))
      assert.deepEqual(await groupMembers(pid), [], end)
      // A killed process has no chance to delete the profile, so only the other end is checked for
      // it.
      if (end === "failed") assert.equal(existsSync(userDataDir), false)
    }
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
})

test("a browser that does not start says why", async () => {
  const folder = await mkdtemp(join(tmpdir(), "sorvane-start-"))
  const { TMPDIR } = process.env
  process.env.TMPDIR = folder
  try {
    // Here the spawn itself fails; the next program does start but exits at once. The two reach
    // the message through different events of the child process.
    await assert.rejects(openBrowser("chrome", { browserExecutable: "/no/such/browser" }), /did not start: .*ENOENT/)
    await assert.rejects(openBrowser("chrome", { browserExecutable: "/bin/false" }), /did not start: .*code 1/)
    assert.match((await ensureBrowser()).version, /^\d+\./)
    assert.deepEqual(await readdir(folder), [])
  } finally {
    // Assigning undefined would store the text "undefined" in the environment.
    if (TMPDIR === undefined) delete process.env.TMPDIR
    else process.env.TMPDIR = TMPDIR
    await rm(folder, { recursive: true, force: true })
  }
})

/** What a host of offscreen windows answers for the browser as a whole. */
const HOST_COMMANDS =
  /^Target\.(setDiscoverTargets|getTargets|createTarget|attachToTarget|getTargetInfo|closeTarget|detachFromTarget)$/
const EVENTS = ["Target.detachedFromTarget", "Page.loadEventFired"]

test("a browser behind a transport gets only commands that a host knows, and one screenshot of a page at a time", async () => {
  const real = await openBrowser()
  let shots = 0
  let most = 0
  const transport: RenderTransport = {
    async send(text) {
      const { id, method, params, sessionId } = JSON.parse(text)
      const emit = (message: object) => transport.onmessage?.(JSON.stringify(message))
      const shot = method === "Page.captureScreenshot"
      // Raised before the command is sent on and lowered after its answer, so `most` holds the
      // largest number of screenshots under way together.
      if (shot) most = Math.max(most, ++shots)
      try {
        if (!sessionId && !HOST_COMMANDS.test(method)) throw Error(`Unsupported browser command: ${method}`)
        const result = await (sessionId ? real.session(sessionId) : real).send(method, params)
        // The listeners are in place before the answer is passed on, so the client knows of no
        // session whose events are not yet forwarded.
        if (method === "Target.attachToTarget") {
          const { sessionId } = result
          for (const event of EVENTS)
            real.session(sessionId).on(event, params => emit({ method: event, params, sessionId }))
        }
        emit({ id, sessionId, result })
      } catch (error) {
        // The failure goes back under the same id, so that the waiting call is rejected and
        // doesn't hang.
        emit({ id, sessionId, error: { code: -32000, message: (error as Error).message } })
      }
      if (shot) shots--
    },
    close: () => transport.onclose?.(),
  }
  // This one comes from the browser as a whole and belongs to no session, so it is forwarded apart
  // from the others.
  real.cdp.on("Target.detachedFromTarget", params =>
    transport.onmessage?.(JSON.stringify({ method: "Target.detachedFromTarget", params })),
  )
  try {
    const browser = connectBrowser(transport, { width: 320, height: 180 })
    const page = await browser.newPage()
    await page.setContent("<p>hello</p>")
    const take = () => page.cdp.send("Page.captureScreenshot", { format: "png" })
    const [first, second] = await Promise.all([take(), take()])
    // A PNG has its width at byte 16: 8 bytes of signature, 4 of length and 4 of chunk name come
    // before it.
    assert.equal(Buffer.from(first.data, "base64").readUInt32BE(16), 320)
    assert.equal(first.data, second.data)
    // Both shots were asked for together, so a count of one means that the second waited.
    assert.equal(most, 1)
    await page.close()
    assert.ok(page.isClosed())
    await browser.close()
    await assert.rejects(browser.newPage(), /Session closed/)
  } finally {
    // Closing the connected browser ends only the transport; the process behind it needs its own
    // close.
    await real.close()
  }
})
