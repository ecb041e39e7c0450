/*
 * Runs the page's request functions and event subscription through the real bridge, and checks
 * what crosses to a played main process. `desktop` puts that bridge on the global `api`, where
 * `desktopBridge` looks for it, and records what is asked. After each test the bridge and the
 * first-run gate are removed, so none leaks into the next. The last test installs no bridge and
 * therefore goes through `fetch`.
 */
import assert from "node:assert/strict"
import { afterEach, test } from "node:test"
import { routes } from "../../contracts/workbench/routes.ts"
import { createBridge } from "../../desktop/pages/bridge.ts"
import { t } from "../text/i18n.ts"
import { subscribeJobEvents } from "./job-events.ts"
import { api, apiFetch, configureFirstRunGate, jsonPost } from "./page-api.ts"

/** The real bridge, with the main process played by `answer`. */
function desktop(answer: (channel: string, input: any) => any = () => ({ status: 200, body: {} })) {
  const asked: [channel: string, input: any][] = []
  const listeners = new Set<(value: unknown) => void>()
  const bridge = createBridge({
    async ask(channel, input) {
      asked.push([channel, input])
      return answer(channel, input)
    },
    listen(_, listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  })
  Object.assign(globalThis, { api: bridge })
  const emit = (event: unknown) => {
    for (const listener of listeners) listener(event)
  }
  return { bridge, asked, emit, listeners }
}

afterEach(() => {
  Reflect.deleteProperty(globalThis, "api")
  configureFirstRunGate(undefined)
})

test("every route arrives on its own channel, its parameters decoded once", async () => {
  const { asked } = desktop()
  for (const { route, channel } of routes) {
    const [method, pattern] = route.split(" ")
    // `a%2520b` is `a%20b` after one decoding and `a b` after two, so a second decoding would
    // show. Of the repeated `engine` the last value counts.
    await (await apiFetch(`${pattern.replace(/:\w+/g, "a%2520b")}?engine=1&engine=2`, { method })).text()
    const params = Object.fromEntries([...pattern.matchAll(/:(\w+)/g)].map(([, name]) => [name, "a%20b"]))
    const [sentOn, input] = asked.at(-1)!
    assert.deepEqual([sentOn, input.params, input.query], [channel, params, { engine: "2" }], route)
  }
})

test("the bridge takes a bare id, and passes on nothing outside its table", async () => {
  const { bridge, asked } = desktop()
  // These three calls must fail before anything is asked: the list at the end holds only the two
  // calls after them.
  await assert.rejects(bridge.settings({ url: "https://example.com/api/settings" }), /Invalid API origin/)
  await assert.rejects(bridge.getJob({ url: "/api/state" }), /Unknown desktop API route/)
  await assert.rejects(apiFetch("/api/state", { signal: AbortSignal.abort() }), { name: "AbortError" })
  await bridge.render("a b")
  await bridge.listJobs()
  assert.deepEqual(
    asked.map(([channel, { params }]) => [channel, params]),
    [
      ["jobs:render", { id: "a b" }],
      ["jobs:list", {}],
    ],
  )
})

test("whoever has left gets no answer through the bridge either", async () => {
  const left = new AbortController()
  // The signal aborts while the main process is answering, so a good answer exists but comes too
  // late.
  desktop(() => {
    left.abort()
    return { status: 200, body: {} }
  })
  await assert.rejects(api("/api/jobs/a/timeline", { signal: left.signal }), { name: "AbortError" })
})

test("after the first-run setup a form is sent once more, with what was chosen there", async () => {
  // Every request is refused, so the second refusal reaches the caller, and two recorded bodies
  // prove that there is no third attempt.
  const { asked } = desktop(() => ({ status: 409, body: { code: "FIRST_RUN_REQUIRED", hint: "h" } }))
  // The saved settings are laid over those in the form: `voice` turns from old to new, while `fps`
  // stays 24.
  configureFirstRunGate({ complete: async () => true, savedSettings: () => ({ voice: "new" }) })
  const body = new FormData()
  body.append("settings", '{"voice":"old","fps":24}')
  body.append("files", new Blob(["a"]), "a.txt")
  await assert.rejects(api("/api/jobs/batch", { method: "post", body }), {
    code: "FIRST_RUN_REQUIRED",
    status: 409,
    hint: "h",
  })
  const files = [{ name: "a.txt", bytes: new Uint8Array([97]) }]
  assert.deepEqual(
    asked.map(([, input]) => input.body),
    [
      { settings: '{"voice":"old","fps":24}', files },
      { settings: '{"voice":"new","fps":24}', files },
    ],
  )
})

test("a sign-in streams its own events; a refusal ends it, an abort cancels it once", async () => {
  let refuse = (_: unknown) => {}
  // The answer stays open until `refuse` is called, which leaves time for events to arrive during
  // the sign-in.
  const { asked, emit, listeners } = desktop(() => new Promise(resolve => (refuse = resolve)))
  const signIn = { method: "POST", body: { provider: "codex-cli" }, requestId: "r" }
  const response = await apiFetch("/api/llm/login", signIn)
  // Only the event with this sign-in's id may appear in its stream; the one for `other` is
  // dropped.
  for (const requestId of ["other", "r"]) emit({ type: "login", event: "output", requestId })
  refuse({ status: 409, body: { error: "busy" } })
  const lines = (await response.text())
    .trim()
    .split("\n")
    .map(line => JSON.parse(line))
  assert.deepEqual(lines, [
    { type: "output", event: "output", requestId: "r" },
    { type: "done", ok: false, message: "busy" },
  ])

  // Nobody answers this second request, so only the abort can end its stream.
  const leaving = new AbortController()
  const left = await apiFetch("/api/llm/login", { ...signIn, signal: leaving.signal })
  leaving.abort()
  await assert.rejects(left.text(), { name: "AbortError" })
  // The first two requests are the sign-ins themselves; exactly one cancel may follow.
  assert.deepEqual(
    asked.slice(2).map(([channel, { body }]) => [channel, body.action]),
    [["llm:login-input", "cancel"]],
  )
  assert.equal(listeners.size, 0)
})

test("only job events with a sound id are delivered", () => {
  const { emit } = desktop()
  const delivered: unknown[] = []
  subscribeJobEvents(event => delivered.push(event))
  const sound = { type: "focus", jobId: "w-1" }
  // Only the last passes: null is no record, `progress` is not a listed type, and `../x` breaks
  // the id pattern.
  for (const event of [null, { ...sound, type: "progress" }, { ...sound, jobId: "../x" }, sound]) emit(event)
  assert.deepEqual(delivered, [sound])
})

test("a server that is gone is said in words", async () => {
  // This is a real `fetch` to a port where nothing is expected to listen; the failed connection
  // must come out as a code and a translated message.
  await assert.rejects(jsonPost("http://127.0.0.1:9/api/settings"), {
    code: "SERVICE_UNAVAILABLE",
    message: t("app.serviceUnavailable"),
  })
})
