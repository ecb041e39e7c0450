/*
 * Drives the bridge as a window would, through dispatch, and holds its answers against those of a
 * real HTTP server. Uploads, system services and sign-ins, where the two part ways, are tried with
 * fakes that record their calls. The tests share one scratch workspace and the process-wide job
 * service, so work that is left running is cancelled after the last test.
 */
import assert from "node:assert/strict"
import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { after, test } from "node:test"
import { routes } from "../../contracts/workbench/routes.ts"
import {
  cancelAll,
  DOCUMENT,
  openServer,
  scratchWorkspace,
  uploads,
  writeWork,
} from "../../service/api/http/server.fixture.ts"
import { jobPath } from "../../service/workspace/jobs/job-store.ts"
import { llmPresets } from "../../service/workspace/settings/llm-settings.ts"
import { createJobBridge } from "./job-bridge.ts"
import { allowedPresetDocumentationUrl } from "./preset-documentation.ts"

after(cancelAll)
const root = scratchWorkspace()
const MIB = 1024 * 1024
/**
 * A number asks for that many zero bytes, which makes a file of an exact size without spelling out
 * its content.
 */
const file = (name: unknown, content: string | number = DOCUMENT) => ({
  name,
  bytes: typeof content === "number" ? new Uint8Array(content) : Buffer.from(content),
})

test("every route answers as over HTTP, but for those that a window adapts", async t => {
  const server = await openServer()
  t.after(server.close)
  const bridge = createJobBridge()
  writeWork("tide", { "storyboard.json": { title: "tide", scenes: [] } })
  // Routes that match are left out of the comparison, because their answers depend on uploads,
  // system services or a running session. A new route is compared by default.
  const adapted =
    /reveal$|\/pick$|videos\/open|presets\/docs|llm\/\w+\/input|^POST \/api\/(jobs|music|assets(\/library|\/video)?)$/
  for (const { route } of routes.filter(({ route }) => !adapted.test(route))) {
    const isReading = route.startsWith("GET ")
    // Reading routes with an id are tried on a work that exists and on one that doesn't. Writing
    // routes get just the absent id, so they can't alter "tide" between two comparisons.
    for (const id of isReading && route.includes(":id") ? ["tide", "absent"] : ["absent"]) {
      const params = { id, no: "S999", noteId: "n1", versionId: "v1" }
      // Numbers stand where texts would be usual, so that the answer to a value of the wrong type
      // is compared too.
      const body = isReading ? undefined : { provider: "none", dir: 1, name: 1, text: 1 }
      const overHttp = await server.ask(
        route.replace(/:(\w+)/g, (_, name) => params[name as "id"]),
        body,
      )
      // The round trip drops undefined fields and turns dates into texts, as HTTP does. Without it
      // the strict comparison would fail on differences that no page can see.
      const inWindow = JSON.parse(JSON.stringify(await bridge.dispatch(route, { params, body })))
      assert.deepEqual(inWindow, overHttp, route)
    }
  }
})

test("uploads are checked, reach their route as files, and leave none behind", async () => {
  const { dispatch } = createJobBridge()
  // Sizes sit at the edge: 80 MiB and one byte is too large, while exactly 80 MiB passes that
  // check and the .exe is refused for its format. A file given by path instead of bytes is
  // refused, so a page can't have a local file read by naming it.
  const refused: [route: string, body: unknown, status: number, code: string, message?: RegExp][] = [
    ["jobs", [], 400, "INVALID_REQUEST"],
    ["jobs", {}, 400, "DOCUMENT_REQUIRED"],
    ["music", {}, 400, "AUDIO_REQUIRED"],
    ["jobs", { file: { name: "a.md", path: "/etc/passwd" } }, 400, "INVALID_REQUEST"],
    ["jobs", { file: file("a.md"), settings: 3 }, 400, "INVALID_REQUEST", /settings/],
    ["jobs", { file: file("a.md", 80 * MIB + 1) }, 413, "LIMIT_FILE_SIZE"],
    ["jobs", { file: file("a.exe", 80 * MIB) }, 400, "INVALID_REQUEST", /格式/],
    ["assets/video", { file: file("a.mp4", 500 * MIB + 1) }, 400, "INVALID_REQUEST", /500 MB/],
    ["jobs/batch", { files: [file("a.md")] }, 400, "INPUT_INVALID"],
  ]
  // The long name has 253 + 3 = 256 characters. The others hold a parent folder, a slash, a colon
  // and a value that isn't text.
  for (const name of ["..", "a/b.md", "c:b.md", `${"a".repeat(253)}.md`, 7]) {
    refused.push(["jobs", { file: file(name) }, 400, "FILENAME_INVALID"])
  }
  for (const [route, given, status, code, message = /./] of refused) {
    const answer = await dispatch(`POST /api/${route}`, { body: given })
    assert.deepEqual([answer.status, answer.body.code], [status, code], `${route} ${answer.body.message}`)
    assert.match(answer.body.message, message)
  }
  const { status, body } = await dispatch("POST /api/jobs/batch", { body: { files: [file("水.md"), file("b.txt")] } })
  // The accepted jobs are stopped before anything is checked, so that they don't go on working
  // during the assertions.
  await cancelAll()
  assert.deepEqual([status, body.jobs.map((job: any) => job.originalName)], [202, ["水.md", "b.txt"]])
  // Reading the stored input back proves that the content arrived, and the empty upload folder
  // that the temporary copy is gone.
  assert.equal(readFileSync(join(jobPath(body.jobs[0].id), "..", body.jobs[0].inputFile), "utf8"), DOCUMENT)
  assert.deepEqual(uploads(), [])
})

test("pickers, the file manager and the browser are the system's", async () => {
  // The file manager and the browser write to one list, so a single comparison at the end checks
  // both the calls and their order.
  const used: string[] = []
  const document = join(root, "水.md")
  writeFileSync(document, DOCUMENT)
  writeWork("done", { "preview.mp4": "film" })
  const { dispatch } = createJobBridge({
    showItemInFolder: path => used.push(path),
    openExternal: url => used.push(url),
    selectVideoFile: async () => null,
    selectHtmlProject: async () => null,
    selectBriefDocument: async () => document,
  })
  const post = async (path: string, body = {}) =>
    (await dispatch(`POST /api/${path}`, { params: { id: "done" }, body })).body
  assert.deepEqual(
    [await post("videos/open"), await post("external/html", { pick: "file" })],
    Array(2).fill({ canceled: true }),
  )
  // No folder picker is given to this bridge, so chooseDirectory fails with its own code, and an
  // inspection reports that as a field.
  assert.equal((await post("import/external", { inspectOnly: true })).pickerUnavailable, true)
  assert.match(JSON.stringify((await post("briefs/pick")).brief), /水\.md/)

  const { id, docsUrl } = llmPresets.find(preset => preset.docsUrl)!
  await post("jobs/:id/reveal")
  // The second id is an address instead of a preset. It must add nothing to `used`, which is why
  // two entries are expected after three calls.
  for (const presetId of [id, "https://example.com"]) await post("llm-presets/docs", { presetId })
  assert.deepEqual(used, [join(jobPath("done"), "preview.mp4"), new URL(docsUrl!).href])
  assert.equal(allowedPresetDocumentationUrl(docsUrl!.replace("https:", "http:")), undefined)
})

test("a sign-in speaks through events, takes only its own controls, and keeps a second one out", async () => {
  const events: any[] = []
  const typed: unknown[] = []
  const bridge = createJobBridge({
    emit: event => events.push(event),
    agentTools: {
      // The fake sends its link before it returns and then stays open. Its promise never resolves
      // and rejects with "left" on abort, so the sign-in ends just when the test cancels it.
      async startCliLogin(_, { signal, onAuthLink }) {
        onAuthLink?.("https://example.com/sign-in")
        const done = new Promise<never>((_, reject) =>
          signal?.addEventListener("abort", () => reject(new Error("left"))),
        )
        return { done, input: text => typed.push(text) }
      },
    },
  })
  const post = (path: string, requestId: string, fields = {}) =>
    bridge.dispatch(`POST /api/llm/${path}`, { requestId, body: { provider: "codex-cli", ...fields } })
  // A blank request id is refused before a session starts, so it doesn't occupy the place that the
  // next sign-in needs.
  assert.equal((await post("login", " ")).status, 400)
  const signIn = post("login", "one")
  // Two events, output and auth-link, show that the fake has been called. The link is sent before
  // startCliLogin returns, so one more turn lets the waiting code receive the returned handle.
  while (events.length < 2) await new Promise(setImmediate)
  await new Promise(setImmediate)

  // Three ways to interfere with the running sign-in: a second session, input under another
  // request id, and the right id on the route of an installation. Each is a conflict, and the
  // sign-in must survive them all.
  const refused = [
    post("install", "two", { confirmed: true }),
    post("login/input", "two"),
    post("install/input", "one", { action: "cancel" }),
  ]
  assert.deepEqual(
    (await Promise.all(refused)).map(({ status }) => status),
    [409, 409, 409],
  )
  await post("login/input", "one", { text: "1234" })
  await post("login/input", "one", { action: "cancel" })
  // Cancelling answers the login request itself: status 200 with ok false and the message of the
  // abort. The cancel isn't typed into the tool, so `typed` holds just "1234".
  const { status, body } = await signIn
  assert.deepEqual([status, body.ok, body.message, typed], [200, false, "left", ["1234"]])
  const told = events.map(({ type, requestId, event }) => `${type} ${requestId} ${event}`)
  assert.deepEqual(told, ["login one output", "login one auth-link", "login one done"])
})
