/*
 * Drives the link endpoint through a made-up application with real events, and the preview
 * presenter through a clock set by hand. Whether the endpoint is announced is read from a file in
 * one scratch directory. The tests share it, so each that announces itself also ends with the
 * announcement withdrawn.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { scratchWorkspace } from "../../service/api/http/server.fixture.ts"
import { createEvents } from "../shell/events.ts"
import type { ShellEvents } from "../shell/types.ts"
import { installDesktopPlayEndpoint } from "./deep-links.ts"
import { createPreviewPresenter } from "./preview-presenter.ts"

const directory = scratchWorkspace()
const isAnnounced = () => existsSync(join(directory, "workbench.json"))

/**
 * The handler is a function, so a test can change the system's answer after the installation. The
 * three openers are one and the same, and opened records whatever arguments arrive.
 */
function install(argv: string[], options: object = {}, handler = () => "") {
  const { on, emit } = createEvents<ShellEvents>()
  const yes = async () => true
  const app = { on, packaged: true, registerScheme: yes, isSchemeHandler: yes, applicationFor: async () => handler() }
  const endpoint = installDesktopPlayEndpoint({ app, directory, argv, platform: "linux", ...options })
  const opened: unknown[][] = []
  const open = (...values: unknown[]) => opened.push(values)
  return { ...endpoint, emit, opened, ready: () => endpoint.ready(open, open, open) }
}

test("a link is opened only when it is exactly of one of the three forms", async () => {
  const { emit, opened, ready, dispose } = install([])
  // Links are passed on at once only after this; before it they would be held back.
  await ready()
  // A case without expected values must be refused. In the others 1.23456 is rounded to 1.235 and
  // the unknown "more" is ignored. A time above 86400 or the note ".." becomes null, yet the link
  // still opens.
  const cases: [string, unknown[]?][] = [
    ["sorvane://open?job=a&live=1&t=1.23456&note=n1&more=1", ["a", false, 1.235, "n1"]],
    ["quenlomir://open/?job=a&capabilities=1&t=86400.5&note=..", ["a", true, null, null]],
    ["sorvane://open?path=%2Ffilms%2F%E6%B0%B4.mp4&t=86400", [{ path: "/films/水.mp4", seconds: 86400, note: null }]],
    ["sorvane://open?sample=S007&language=zh", [{ sample: "S007", language: "zh" }]],
    ...`job=a job=..&live=1 job=a&live=1&path=/a path=/a&t=1e3 path=/a&path=/b path=/a#b path=a path=//host/share
      sample=S7 sample=S007&language=fr sample=S007&t=1`
      .split(/\s+/)
      .map((query): [string] => [`sorvane://open?${query}`]),
    ...["sorvane://me@open", "sorvane://open/more", "https://open", "open"].map((start): [string] => [
      `${start}?job=a&live=1`,
    ]),
  ]
  for (const [url, expected] of cases) {
    // The opener is called within emit, so its arguments can be taken right after. A link that was
    // accepted is refused to the system, hence the opposite values.
    const isLeftToSystem = emit("open-url", { url })
    assert.deepEqual([opened.pop(), isLeftToSystem], [expected, !expected], url)
  }
  dispose()
})

test("of the links before the application is ready only the latest is opened", async () => {
  const { emit, opened, ready } = install(["--headless", "sorvane://open?job=first&live=1"])
  // The valid link replaces the one from the command line. The malformed one after it must not
  // clear what is pending.
  emit("second-instance", { args: ["sorvane://open?job=second&live=1", "sorvane://open?job=bad"] })
  assert.deepEqual([opened, isAnnounced()], [[], false])
  await ready()
  assert.deepEqual([opened, isAnnounced()], [[["second", false, null, null]], true])
  emit("will-quit")
  assert.equal(isAnnounced(), false)
})

test("on macOS only the copy that the system's links reach is announced", async () => {
  const [own, other] = ["Own.app", "Other.app"].map(name => join(directory, name))
  // The folders must exist, because their real paths are compared.
  for (const bundle of [own, other]) mkdirSync(bundle)
  let handler = own
  const mac = { platform: "darwin", executable: join(own, "Contents/MacOS/Sorvane") }
  const { emit, ready, dispose } = install([], mac, () => handler)
  await ready()
  assert.equal(isAnnounced(), true)
  handler = other
  // This starts a check without waiting for it. The ready below joins it, so the new answer is in
  // when that resolves.
  emit("activate")
  await ready()
  assert.equal(isAnnounced(), false)
  dispose()
})

test("a page that has loaded gets each work's latest request once, unless it is stale", () => {
  const sent: object[] = []
  let [time, shown] = [0, 0]
  const presenter = createPreviewPresenter({
    getWindow: () => undefined,
    showWindow: () => shown++,
    send: event => sent.push(event),
    now: () => time,
  })
  // The first request is 30,001 ms old at the replay and is dropped as stale.
  const focus = (jobId: string, more = {}) => ({ type: "focus", openPreview: true, jobId, ...more })
  presenter.receive(focus("stale"))
  time = 30_001
  const events = [
    focus("a"),
    focus("b"),
    focus("a", { atSeconds: 2 }),
    focus("c", { sourceRefresh: true }),
    focus(".."),
  ]
  for (const event of events) presenter.receive(event)
  presenter.replay()
  presenter.replay()
  // The later request for a replaces the earlier but is sent before b. The window was shown four
  // times: for stale, a, b and a again. The source refresh and the invalid id count for nothing,
  // and the second replay finds nothing left.
  assert.deepEqual([sent, shown, presenter.pending], [[events[2], events[1]], 4, 0])
})
