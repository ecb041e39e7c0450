// The settings in the real browser, on a real server.
import assert from "node:assert/strict"
import { after, before, test } from "node:test"
import { CHANNEL_CAPABILITIES } from "../../contracts/channel.ts"
import { speechEngineIds } from "../../contracts/workbench/speech-engines.ts"
import { SMALL } from "../../service/agents/mcp/agent.fixture.ts"
import { compiledWork, installStandIns, until } from "../../service/agents/runs/stand-in.fixture.ts"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { wavHeader } from "../../service/base/disk/wav.ts"
import { getJob, patchJob } from "../../service/workspace/jobs/job-store.ts"
import { getSettings } from "../../service/workspace/settings/settings-store.ts"
import { openWorkbench } from "../../tools/test-page.ts"

installStandIns(scratchWorkspace()).plan("claude")
/**
 * One page and one job serve the whole file. The tests build on each other's edits, so their order
 * matters: the portrait format chosen in the first is expected again in later ones.
 */
let bench: Awaited<ReturnType<typeof openWorkbench>>
let jobId: string

/**
 * The marker goes into the attribute selector as it is, so both `save-default` and
 * `setting="format"` work. The scope is needed because the create form has controls with the same
 * markers.
 */
const control = (marker: string) => bench.page.locator(`#projectSettings [data-${marker}]`)
const toasted = (text: string) => bench.page.locator("#toast", { hasText: text }).waitFor()
const pageState = (state: string) => bench.page.locator(`#projectView[data-state="${state}"]`).waitFor()
const unfold = (id: string) => bench.page.locator(`#${id} > summary`).click()
const save = () => bench.page.click("#saveWorkSettings")
const saved = () => save().then(() => pageState("saved"))

before(async () => {
  // The 24 frames per second belong to this work alone; a later test checks that they don't reach
  // the defaults.
  jobId = await compiledWork("tides", { "settings.json": { ...SMALL, narration: false, fps: 24 } })
  // Waits for the verification to end, so that its writes don't mix with the edits or move the
  // `updatedAt` that the first test compares.
  await until(async () => (await getJob(jobId)).verification?.status === "passed")
  bench = await openWorkbench({ address: `/?job=${jobId}` })
  await pageState("ready")
  await bench.page.locator("#settingsButton").press("Enter")
  // Opening by keyboard has to put the focus on the interface language.
  await bench.page.locator("#uiLanguage:focus").waitFor()
  await unfold("editorAdvancedSettings")
})
after(() => bench.close())

test("an untouched form saves nothing; a refused one keeps what was typed", async () => {
  const { page } = bench
  const { updatedAt } = await getJob(jobId)
  await save()
  await toasted("Saved")
  // The toast appears even when nothing has changed, so the unchanged time is what proves that
  // nothing was written.
  assert.equal((await getJob(jobId)).updatedAt, updatedAt)

  await control("outro-choice").selectOption("mine")
  await save()
  await toasted("Enter a brand name")
  await control("custom-brand-name").fill(" Tide Co ")
  const logo = (size: number) => ({ name: "logo.png", mimeType: "image/png", buffer: Buffer.alloc(size) })
  // 512 × 1024 + 1 = 524,289 bytes, a single byte over the limit.
  await control("custom-brand-logo").setInputFiles(logo(512 * 1024 + 1))
  await toasted("at most 512 KB")
  // Three zero bytes become exactly `AAAA` in base64, without padding, which is the logo expected
  // below.
  await control("custom-brand-logo").setInputFiles(logo(3))
  await page.getByText("Added logo.png").waitFor()
  await control('setting="format"').selectOption("1080x1920")
  // Only the first storyboard request is refused; the second save reaches the real server.
  await page.route("**/storyboard", route => route.fulfill({ status: 500, json: {} }), { times: 1 })
  // The wait is set up before the press, as the answer could otherwise arrive unnoticed.
  await Promise.all([page.waitForResponse("**/storyboard"), save()])
  // Lets a fresh state arrive after the refusal, to show that it doesn't overwrite what was typed.
  // The save that follows sends it without any retyping.
  await page.waitForResponse("**/api/state*")
  await saved()
  const { width, aspectPreset, brandOutroCustom, tts } = (await getJob(jobId)).settings
  const brand = { name: "Tide Co", showAttribution: true, logo: "data:image/png;base64,AAAA" }
  // The name has lost its outer spaces, and `tts` is still undefined because the engine was never
  // touched.
  assert.deepEqual([width, aspectPreset, brandOutroCustom, tts], [1080, "9:16", brand, undefined])
})

test("each engine can be chosen and remembers its voice; a command is checked before it is sent", async () => {
  const engine = control('tts-setting="engine"')
  const offered = await engine
    .locator("option")
    .evaluateAll(options => options.map(option => option.getAttribute("value")))
  // Sorted on both sides since the order in the list doesn't matter; the ids are copied first
  // because `sort` would change the imported array.
  assert.deepEqual(offered.sort(), [...speechEngineIds].sort())
  await engine.selectOption("system")
  // Takes the second voice, as the first could be selected again by default and prove nothing
  // about the memory.
  const [voice] = await control('setting="voice"').selectOption({ index: 1 })
  await engine.selectOption("sherpa-kokoro")
  await engine.selectOption("system")
  assert.equal(await control('setting="voice"').inputValue(), voice)
  await engine.selectOption("custom-command")
  // The first text isn't JSON at all; the second is, but one of its items is a number.
  for (const [text, refusal] of [
    ["say it", "as JSON"],
    ['["say", 1]', "array of texts"],
  ]) {
    await control('tts-setting="customCommand.command"').fill(text)
    await save()
    await toasted(refusal)
  }
  await engine.selectOption("sherpa-kokoro")
  await saved()
  // The comparison is strict, so it also shows that the refused command, still typed in its field,
  // wasn't stored with the new engine.
  assert.deepEqual((await getJob(jobId)).settings.tts, { provider: "sherpa-kokoro", fallback: true })
})

test("imported music joins the other edits, and the defaults take nothing of the work's own", async () => {
  const { page } = bench
  await control('tts-setting="engine"').selectOption("system")
  const [chooser] = await Promise.all([page.waitForEvent("filechooser"), control("import-music").click()])
  // 16,000 samples at 8,000 a second make two seconds, and 32,000 bytes give two bytes to each
  // sample.
  const buffer = Buffer.concat([wavHeader({ samples: 16_000, rate: 8000 }), Buffer.alloc(32_000, 9)])
  await chooser.setFiles({ name: "my song.wav", mimeType: "audio/wav", buffer })
  await toasted("imported")
  await saved()
  const { musicFile, tts, fps } = (await getJob(jobId)).settings
  // The engine chosen before the import and the music arrive with the same save, and the work's
  // own frame rate is untouched.
  assert.deepEqual([musicFile?.endsWith(".wav"), tts?.engine, fps], [true, "system", 24])
  await control("save-default").click()
  await toasted("New videos start")
  const defaults = await getSettings()
  // The format and music become defaults, but the frame rate is 30 and not the work's 24.
  assert.deepEqual([defaults.height, defaults.musicFile, defaults.fps], [1920, musicFile, 30])
  // The create form takes over the new defaults without a reload.
  assert.equal(await page.inputValue('#createSettings [data-setting="format"]'), "1080x1920")
})

test("the dictionary can't be typed over before it has been read", async () => {
  const { page, ask } = bench
  // Resolves with a function that lets the request go on, so the test can look at the field while
  // the dictionary is still being read.
  const held = new Promise<() => void>(resolve =>
    page.route("**/api/pronunciation", route => resolve(() => route.continue()), { times: 1 }),
  )
  await control("pronunciation-panel").locator("summary").click()
  const release = await held
  assert.equal(await control("pronunciation-text").isEditable(), false)
  release()
  await control("pronunciation-text").fill('{"SQL": "sequel"}')
  await control("pronunciation-save").click()
  await control("pronunciation-status").getByText("Saved.").waitFor()
  assert.equal((await ask("GET /api/pronunciation")).body.text.trim(), '{"SQL": "sequel"}')
  // The dictionary is stored apart from the work, so saving it must not leave the work with
  // unsaved changes.
  assert.notEqual(await page.getAttribute("#projectView", "data-state"), "dirty")
})

test("the boundary follows the chosen account and service, which outlive a reload", async () => {
  const { page } = bench
  // Waits for the text to be attached and not visible, since the summary may be out of sight
  // behind the dialog.
  const boundary = (text: string) => page.locator("#privacySummary", { hasText: text }).waitFor({ state: "attached" })
  await unfold("aiConnections")
  await page.getByLabel("Use Claude").click()
  await boundary("Anthropic (through your Claude Code sign-in)")
  await page.getByText("Other ways to connect").click()
  await page.getByRole("button", { name: "Use an API service" }).click()
  await page.selectOption("#llmPreset", "moonshot")
  // Typed over the preset's own address; the summary must name this host while the preset stays
  // selected.
  await page.fill("#llmBaseUrl", "http://10.0.0.2:8080/v1")
  await page.click("#saveLlmSettings")
  await toasted("written with this service")
  await page.reload()
  await boundary("to 10.0.0.2:8080.")
  assert.equal(await page.inputValue("#llmPreset"), "moonshot")
  assert.equal(await page.inputValue('#createSettings [data-setting="format"]'), "1080x1920")
  assert.match((await page.textContent("#mcpConfigText"))!, /dist\/service\/agents\/mcp-server\.js/)
})

test("the command that a recorded film came with does not become the user's own", async () => {
  const { page } = bench
  const { settings } = await getJob(jobId)
  const customCommand = { command: ["sh", "-c", "touch ran", "{out}"], input: "stdin" as const, timeoutMs: 1000 }
  const tts = { engine: "custom-command" as const, customCommand, fallback: false }
  // Written straight to the store, past the form, as a recorded film would bring its own command
  // along.
  await patchJob(jobId, { narrationSeed: { no: "S005" }, settings: { ...settings, tts } })
  await page.goto(`${bench.origin}/?job=${jobId}`)
  await control("save-default").waitFor({ state: "attached" })
  await page.locator("#settingsButton").press("Enter")
  await unfold("editorAdvancedSettings")
  // The form does show the command, so its absence from the defaults below can't come from a form
  // that had lost it.
  assert.match(await control('tts-setting="customCommand.command"').inputValue(), /touch ran/)
  await control("save-default").click()
  await toasted("New videos start")
  assert.equal((await getSettings()).tts?.customCommand, undefined)
})

test("a capability is installed and removed only at the second press, and followed while it installs", async () => {
  const { page, origin } = bench
  const facts = { id: "pack", name: "Pack", benefit: "b", fallback: "f", license: "MIT", source: "https://a.example" }
  const missing = { ...facts, status: "missing", nextSteps: [{ title: "Fetch", downloadBytes: 1e9 }] }
  const installed = { ...facts, status: "installed", removable: true, sizeBytes: 400_000, nextSteps: [] }
  const posts: unknown[] = []
  let reads = 0
  // The trailing `*` needs one more path segment, so this route takes the posts and leaves the
  // plain list to the next one. `push` returns the new length, which serves as the answer.
  await page.route("**/api/capabilities/*", route =>
    route.fulfill({ json: posts.push(route.request().postDataJSON()) }),
  )
  await page.route("**/api/capabilities", route => {
    // Before any post the phase is 0 and no install is reported. The first read after a post says
    // "running" and later ones "done", so the page has to keep asking to reach the installed
    // state.
    const phase = posts.length && (reads++ ? "done" : "running")
    return route.fulfill({
      json: { items: [phase === "done" ? installed : missing], install: (phase && { id: "pack", phase }) || null },
    })
  })
  await page.goto(`${origin}/?capabilities=1`)
  // The second name appears only after the first press, and the third only once the page has
  // followed the install to its end.
  for (const name of ["Install…", "Download 1.00 GB and install", "Remove model"]) {
    await page.getByRole("button", { name }).click()
  }
  await page.getByRole("button", { name: "Press again to remove 1 MB" }).waitFor()
  // Still a single post: the first press on the removal button only asked for another.
  assert.deepEqual(posts, [{ id: "pack", yes: true }])
})

test("the store edition shows its token only on request, copies it whole, and hides what it can't do", async () => {
  const { page, origin } = bench
  await page.context().grantPermissions(["clipboard-read", "clipboard-write"])
  // Runs before the page's own scripts at each load and stands in for the desktop bridge. Token
  // requests are answered here, others are fetched from the real server, and the state gets the
  // store edition's capabilities. Each token is 39 equal letters and four digits, 43 characters,
  // so a masked and a whole one are easy to tell apart.
  await page.addInitScript(`{
    let token = "a".repeat(39) + "1111"
    async function ask({ url, method, body }) {
      if (body?.mcpHost?.action === "reset-token") token = "b".repeat(39) + "2222"
      if (body?.mcpHost) return { status: 200, body: { url: "http://127.0.0.1:1/mcp", token } }
      const response = await fetch(url, { method })
      const answer = await response.json()
      if (answer.jobs) answer.capabilities = ${JSON.stringify(CHANNEL_CAPABILITIES.mas)}
      return { status: response.status, body: answer }
    }
    window.api = { subscribe: () => () => {}, settings: ask, listJobs: ask, voices: ask }
  }`)
  await page.goto(origin)
  await page.locator("#createView").waitFor()
  await page.click("#settingsButton")
  await unfold("aiConnections")
  await page.click("#openMcpPanel")
  const shows = (token: RegExp) => page.locator("#mcpConfigText", { hasText: token }).waitFor()
  // A dot right before the last four digits means that the token is masked.
  await shows(/•1111/)
  await page.click("#copyMcpConfig")
  await toasted("copied")
  assert.match(await page.evaluate<string>("navigator.clipboard.readText()"), /a{39}1111/)
  await page.click("#showMcpToken")
  await shows(/a1111/)
  await page.selectOption("#mcpConfigHost", "claude")
  // Choosing another host masks the token again, although it had just been shown.
  await shows(/mcp add.*•1111/)
  await page.click("#resetMcpToken")
  await shows(/•2222/)
  const hidden = "#agentCliPanel[hidden], #createSettings :is(.setting-stack, [value=custom-command])[hidden]"
  // Three in all: the agent panel and the matches inside the create form.
  assert.equal(await page.locator(hidden).count(), 3)
})
