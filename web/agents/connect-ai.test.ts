/*
 * Drives the mounted account picker in a test page while a scripted service plays the tools, their
 * reports and the output stream. Each test opens its own page and clicks the tiles as a user
 * would. It then changes `tools` and writes stream lines with code run in the page, and reads back
 * `sent`, `chosen` and the tiles. `stream` belongs to the latest flow, so `emit` and `end` must
 * come after the press that starts one.
 */
import assert from "node:assert/strict"
import { type TestContext, test } from "node:test"
import { openTestPage } from "../../tools/test-page.ts"

/** The service is played in the page: `emit` writes into the open stream, `hold` keeps the next report waiting. */
const script = `
import { mountConnectAi } from "/connect-ai.js"
const w = Object.assign(window, { sent: [], chosen: [], tools: {
  "codex-cli": { installed: true, loggedIn: false },
  "claude-cli": { installed: false, installCommand: "get <claude>" },
  "gemini-cli": { installed: true, loggedIn: false, available: false },
} })
const report = () => ({ providers: Object.entries(tools).map(([name, tool]) => ({ name, ...tool })) })
w.emit = line => stream.enqueue(new TextEncoder().encode(JSON.stringify(line) + "\\r\\n"))
w.end = ok => { emit({ type: "done", ok }); stream.close() }
w.picker = mountConnectAi(document.querySelector("main"), {
  async loadReport() {
    const read = report()
    if (w.hold) await new Promise(release => Object.assign(w, { release, hold: false }))
    return read
  },
  async apiFetch(url, { body, signal }) {
    sent.push(url + " " + (body ?? ""))
    if (!signal) return Response.json({ ...report(), browsers: [{ id: "a", name: "A" }, { id: "b", name: "B" }] })
    signal.onabort = () => stream.error(new DOMException("", "AbortError"))
    return new Response(new ReadableStream({ start: controller => void (w.stream = controller) }))
  },
  onSelect(provider) {
    if (w.refusal) throw new Error(refusal)
    chosen.push(provider)
  },
})`

/**
 * A problem that the page reports fails the test even when its own checks passed, since the list
 * is compared once the page has closed.
 */
async function open(context: TestContext) {
  const { page, problems, close } = await openTestPage({ script, html: "<main></main>" })
  context.after(async () => {
    await close()
    assert.deepEqual(problems, [])
  })
  const tile = (name: string) => page.locator(`[data-provider="${name}-cli"]`)
  // The name must end there or go on with " · ", so "Install" does not press "Download and
  // install".
  const press = (tool: string, name: string) =>
    tile(tool)
      .getByRole("button", { name: new RegExp(`^${name}( · |$)`) })
      .click()
  return { page, tile, press, run: (code: string) => page.evaluate(code) }
}

test("installation and sign-in follow each other, judged by a report that is newer than their end", async context => {
  const { page, tile, press, run } = await open(context)
  await press("claude", "Install")
  assert.deepEqual(await run("sent"), [])
  await press("claude", "Download and install")
  // 16000 x and the three characters of "<b>" make 16003; the last 16000 are kept, which leaves
  // 15997 x. The tag must also arrive as text, not as markup.
  await run(`emit({ type: "output", text: "x".repeat(16000) + "<b>" })`)
  await page.waitForFunction(`/^x{15997}<b>$/.test(document.querySelector("[data-connect-output]").textContent)`)
  // The held read has copied the old tool state before it changes, and it is let go 50 ms after
  // the stream ends. Only a second read can see the new state, so a flow that relied on the read
  // in flight would fail here.
  const endDuringRead = (state: string) =>
    run(`hold = true; picker.refresh(); tools["claude-cli"] = ${state}; end(true); setTimeout(release, 50)`)
  await endDuringRead("{ installed: true, loggedIn: false }")
  await tile("claude").getByText("Signing in").waitFor()

  // The second link is not https and must not replace the first, which the open request below
  // still carries.
  await run(`emit({ type: "auth-link", url: "https://a.example/in" }); emit({ type: "auth-link", url: "http://b" })`)
  await tile("claude").getByLabel("Browser").selectOption("b")
  await press("claude", "Open sign-in page")
  assert.ok(await run(`sent.includes('/api/llm/login/open {"browser":"b","url":"https://a.example/in"}')`))
  await endDuringRead("{ installed: true, loggedIn: true }")
  await tile("claude").locator("input:checked:enabled").waitFor()
  assert.deepEqual([await run("chosen"), await page.getByRole("alert").count()], [["claude-cli"], 0])
})

test("a failure stands on its tile, a cancelled flow says nothing, and a refused choice is undone", async context => {
  const { page, tile, press, run } = await open(context)
  await press("codex", "Sign in")
  // The stream reports success but the tool is still signed out, so the sign-in counts as failed.
  await run("end(true)")
  await tile("codex").getByText("The sign-in didn’t finish").waitFor()
  await press("claude", "Install")
  await press("claude", "Download and install")
  await run("end(false)")
  await tile("claude").getByText("get <claude>").waitFor()
  await press("codex", "Sign in")
  await press("codex", "Cancel sign-in")
  await tile("codex").locator("button:focus", { hasText: "Sign in" }).waitFor()
  assert.equal(await page.getByRole("alert").count(), 0)

  await run(`tools["codex-cli"].loggedIn = true; window.refusal = "The disk is full"; picker.refresh()`)
  await tile("codex").getByText("ChatGPT", { exact: true }).click()
  await page.getByText("The disk is full").waitFor()
  assert.equal(await run("picker.getSelection()"), "")
})

test("Gemini's sign-in is finished once its credentials are there, and it is never chosen", async context => {
  const { tile, press, run } = await open(context)
  await press("gemini", "Sign in")
  // Nothing asks for a refresh here: the poll of the running sign-in has to find the change.
  await run(`Object.assign(tools["gemini-cli"], { loggedIn: null, available: true })`)
  await tile("gemini").getByText("Signed out").waitFor()
  assert.ok(await run(`sent.includes('/api/llm/login/input {"provider":"gemini-cli","action":"finish"}')`))
  assert.deepEqual(await run("[chosen, picker.getSelection()]"), [[], ""])
})
