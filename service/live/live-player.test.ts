/*
 * Runs the live player server against a temporary folder and asks it over real HTTP, then tests
 * the bundle build, the translator and the framework rewrite directly. One server, started while
 * the module loads, is shared by the tests, so their sessions add up in it and files written by
 * one test remain for the next. Most tests register a film, take the session token from the answer
 * and request paths below it. Scripts that the server returns are run in a bare context, so that
 * the assertions see the values a page would get.
 */
import assert from "node:assert/strict"
import { existsSync, mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync, utimesSync, writeFileSync } from "node:fs"
import { request } from "node:http"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, test } from "node:test"
import { setTimeout as delay } from "node:timers/promises"
import { runInNewContext } from "node:vm"
import type { VideoProject } from "../../contracts/film/project.ts"
import { sha256 } from "../base/disk/digest.ts"
import { buildLivePlayer, livePlayerCsp, prebuildLivePlayer, startLivePlayerServer } from "./live-player.ts"
import { remotionPreviewSource } from "./live-player-remotion.ts"
import { createPlayerTranslator } from "./player-translator.ts"

const folder = mkdtempSync(join(tmpdir(), "sorvane-live-"))
function write(path: string, text: string) {
  mkdirSync(dirname(join(folder, path)), { recursive: true })
  writeFileSync(join(folder, path), text)
}

const MIX = "jobs/tide/timeline-with-music.wav"
write(`public/${MIX}`, "first mix")
write("public/jobs/tide/background-music.wav", "music")
write("public/jobs/other/secret.png", "secret")
write("public/jobs/other/lent.png", "lent")
// Each file holds its own name as its content.
for (const name of ["entry.js", "entry.js.map", "assets/font.woff2"]) write(`bundle/${name}`, name)

/**
 * Stands in for a built bundle, so the server tests need no build.
 */
const player = () => ({ dir: join(folder, "bundle"), styles: ["entry.css"] })
const server = await startLivePlayerServer({ publicRoot: join(folder, "public"), player })
// The server closes first, so that it no longer serves from the folder when that is removed.
after(async () => {
  await server.close()
  rmSync(folder, { recursive: true, force: true })
})

const parentOrigin = "http://127.0.0.1:4317"
/**
 * The scene names a picture of another job. That reference is what makes `lent.png` reachable,
 * while `secret.png` beside it stays a 404.
 */
const film = (fields: object = {}) =>
  ({
    timelineAudioSrc: MIX,
    scenes: [{ id: "a", picture: "jobs/other/lent.png" }],
    ...fields,
  }) as unknown as VideoProject
/**
 * Without a `session` field this opens a new session; with one it asks to continue that session.
 */
const register = (fields: object = {}) => server.register({ jobId: "tide", project: film(), parentOrigin, ...fields })

/** The path goes out as it is written, which `fetch` would not do. */
function ask(path: string, options: object = {}) {
  return new Promise<{ status?: number; headers: Record<string, unknown>; body: string }>((resolve, reject) => {
    const asking = request(server.origin, { path, ...options }, async answer => {
      resolve({ status: answer.statusCode, headers: answer.headers, body: (await answer.toArray()).join("") })
    })
    asking.on("error", reject).end()
  })
}

/**
 * Runs a served script with an empty `window` and returns what the script has put on it.
 */
async function globalsOf(path: string) {
  const window: Record<string, any> = {}
  runInNewContext((await ask(path)).body, { window })
  return window
}

test("a session changes in place and tells whether picture, sound or nothing has changed", async () => {
  const { session, url } = await register()
  assert.match(url, /^http:\/\/127\.0\.0\.1:\d+\/[\w-]{24}\/$/)
  const again = async (fields: object = {}) => {
    const { revision, hot, unchanged, audioOnly } = await register({ session, ...fields })
    return [revision, hot, unchanged, audioOnly]
  }
  // The answers read as revision, hot, unchanged, audioOnly. New bytes in the mix raise the
  // revision to 2 with `audioOnly`, which the next, unchanged registration still reports. A new
  // title raises it to 3 and clears `audioOnly`.
  assert.deepEqual(await again(), [1, true, true, false])
  write(`public/${MIX}`, "second mix")
  assert.deepEqual(await again(), [2, true, false, true])
  assert.deepEqual(await again(), [2, true, true, true])
  // A line separator and a closing script tag must survive being written into a script, as the
  // check of `boot.title` shows.
  assert.deepEqual(await again({ title: "潮汐\u2028</script>" }), [3, true, false, false])

  const { __zrLive: boot } = await globalsOf(`/${session}/project.js?rev=3`)
  assert.deepEqual(
    [boot.revision, boot.title, boot.project.timelineAudioSrc, boot.audio.musicOnly],
    [
      3,
      "潮汐\u2028</script>",
      `${MIX}?zr_audio=${sha256("second mix")}`,
      `jobs/tide/background-music.wav?zr_audio=${sha256("music")}`,
    ],
  )
  // Another job, parent origin or `wasm` value does not continue the session: the answer starts
  // over at revision 1 and is not hot.
  for (const other of [{ jobId: "other" }, { parentOrigin: "http://localhost:4317" }, { wasm: true }]) {
    assert.deepEqual(await again(other), [1, false, false, false])
  }
})

test("of two registrations at once the later one stays, also when the earlier takes longer", async () => {
  const { session } = await register()
  // 20 MB take longer to digest than no sound at all, so the first registration is likely to
  // finish after the second.
  write("public/jobs/tide/long.wav", "x".repeat(20_000_000))
  const slow = register({ session, project: film({ timelineAudioSrc: "jobs/tide/long.wav" }) })
  await Promise.all([slow, register({ session, project: film({ timelineAudioSrc: undefined }), title: "later" })])
  assert.equal((await globalsOf(`/${session}/project.js`)).__zrLive.title, "later")
})

test("a sound that is missing or lies elsewhere keeps its plain address", async () => {
  // The link lies in the job's folder but leads out of the public one. The other two paths are a
  // missing file and one with a dot-dot segment.
  symlinkSync(join(folder, "bundle/entry.js"), join(folder, "public/jobs/tide/link.wav"))
  for (const src of ["jobs/tide/gone.wav", "jobs/tide/link.wav", "jobs/tide/../other/secret.png"]) {
    const { session } = await register({ project: film({ timelineAudioSrc: src }) })
    assert.equal((await globalsOf(`/${session}/project.js`)).__zrLive.project.timelineAudioSrc, src)
  }
})

test("a token gets its page, the bundle and its own work's files, and nothing else", async () => {
  const { session } = await register()
  // Paths are appended directly to the token, so `x/` makes a different, unknown token. Unlisted
  // or missing files give 404, while dot-dot segments, encoded or not, an encoded backslash, a NUL
  // and broken UTF-8 give 400.
  const cases: [path: string, status: number, options?: object][] = [
    ["", 200],
    ["/app/entry.js", 200],
    ["/assets/font.woff2", 200],
    ["/public/jobs/other/lent.png", 200],
    [`/public/${MIX}?zr_audio=1`, 206, { headers: { range: "bytes=0-3" } }],
    [`/public/${MIX}`, 416, { headers: { range: "bytes=900-" } }],
    ["/", 405, { method: "POST" }],
    ["x/", 404],
    ["/app/entry.js.map", 404],
    ["/public/jobs/other/secret.png", 404],
    ["/public/jobs/tide/gone.png", 404],
    ["/public/jobs/tide/../other/secret.png", 400],
    ["/public/jobs/tide/%2e%2e%2fother/secret.png", 400],
    ["/public/jobs/tide/..%5cother/secret.png", 400],
    ["/app/%00", 400],
    ["/app/%E0%A4", 400],
  ]
  for (const [path, status, options] of cases) {
    const answer = await ask(`/${session}${path}`, options)
    assert.equal(answer.status, status, path)
    // 416 is left out because its body is not compared here.
    if (status >= 400 && status !== 416) assert.equal(answer.body, "not found")
  }
  const { headers, body } = await ask(`/${session}/`, { method: "HEAD" })
  assert.deepEqual([headers["content-security-policy"], body], [livePlayerCsp(parentOrigin), ""])
  assert.match(livePlayerCsp(parentOrigin), /connect-src 'none'.*; frame-ancestors http:\/\/127\.0\.0\.1:4317$/)
})

test("only a workbench of this machine registers, and the session used longest ago makes room", async () => {
  // Besides a foreign host, these are a host that merely begins like the local one, an origin that
  // would add a directive to the policy, and the text "null".
  for (const origin of [
    "https://evil.example",
    "http://127.0.0.1.evil.example",
    `${parentOrigin}; script-src *`,
    "null",
  ]) {
    await assert.rejects(register({ parentOrigin: origin }), { message: "工作台源无效", status: 400 })
  }
  const [kept, dropped] = [await register(), await register()]
  // Registering again makes `kept` younger than `dropped`. With the seven that follow, eight
  // sessions are then younger than `dropped` and seven younger than `kept`, so the test holds for
  // a limit of exactly eight.
  await register({ session: kept.session })
  for (let more = 0; more < 7; more++) await register()
  assert.deepEqual([(await ask(`/${kept.session}/`)).status, (await ask(`/${dropped.session}/`)).status], [200, 404])
})

test("only outside projects may load from the network, and only from public addresses", async () => {
  const external = { kind: "remotion" }
  const outside = await register({ project: film({ external, scenes: [{ id: "a", external }] }) })
  const own = await register()
  // The frame's URL tells which session is asking, so the same address can be allowed for one and
  // refused for the other.
  const allows = (frameUrl: string, url: string, resourceType = "image") =>
    server.allowsNetworkRequest({ url, frameUrl, resourceType })
  assert.equal(allows(outside.url, "https://example.com/a.png"), true)
  assert.equal(allows(own.url, "https://example.com/a.png"), false)
  assert.equal(allows(outside.url, "https://192.168.1.1/a.png"), false)
  assert.equal(allows(outside.url, "https://example.com/", "subFrame"), false)
  assert.equal((await ask(`/${outside.session}/`)).headers["access-control-allow-origin"], "null")
  assert.equal((await ask(`/${own.session}/`)).headers["access-control-allow-origin"], undefined)
})

test("the page speaks the workbench's language, or English where there is none", async () => {
  const { session } = await register()
  // No query at all gives Chinese, whereas an empty or unknown locale falls back to English.
  const cases = {
    "": "播放视频",
    "?locale=": "Play video",
    "?locale=../zh-CN": "Play video",
    "?locale=zh-CN": "播放视频",
  }
  for (const [query, text] of Object.entries(cases)) {
    assert.equal((await globalsOf(`/${session}/boot.js${query}`)).__zrPlayerI18n.t("play"), text, query)
  }
  // The empty text in the first dictionary does not count, so the second supplies the plural
  // forms. 1200 is grouped as `1,200`, a placeholder without a value stays as written, and
  // `constructor` comes back as its key instead of an inherited property.
  const dictionaries = [{ notes: "" }, { notes: { one: "{count} note", other: "{count} notes by {who}" } }]
  const { t } = createPlayerTranslator({ locale: "en", dictionaries })
  assert.deepEqual(
    [t("notes", { count: 1 }), t("notes", { count: 1200 }), t("constructor")],
    ["1 note", "1,200 notes by {who}", "constructor"],
  )
})

test("a process keeps its own bundle young, removes abandoned ones, and builds again when it is gone", async () => {
  const options = { root: join(folder, "app"), output: join(folder, "built"), prebuilt: join(folder, "shipped") }
  // Renewal every 20 ms lets the test see it without a long wait.
  const obtain = () => buildLivePlayer({ ...options, renewMs: 20 })
  const age = (dir: string) => utimesSync(dir, 1000, 1000)
  write("app/package.json", "{}")
  write("built/abandoned/entry.js", "")
  write("built/running/entry.js", "")
  age(join(folder, "built/abandoned"))
  // There is no player entry yet, so the build fails. The later call must succeed, which shows
  // that the failure is not kept.
  await assert.rejects(obtain())

  write("app/player/entry.tsx", 'import "./page.css"')
  write("app/player/page.css", "body { margin: 0 }")
  const [first, second] = await Promise.all([obtain(), obtain()])
  assert.deepEqual([second, first.styles], [first, ["entry.css"]])
  // `abandoned` was aged and goes; `running` was written just now and stays.
  assert.deepEqual(
    ["abandoned", "running"].map(name => existsSync(join(options.output, name))),
    [false, true],
  )
  // `utimesSync` takes seconds, so this sets 1,000,000 ms. The loop ends once a renewal has given
  // the folder a current time.
  age(first.dir)
  while (statSync(first.dir).mtimeMs < 2_000_000) await delay(10)

  rmSync(first.dir, { recursive: true })
  const rebuilt = await obtain()
  assert.ok(existsSync(join(rebuilt.dir, "entry.js")))

  // With its own build gone again, the process now takes the shipped bundle instead of building.
  await prebuildLivePlayer({ root: options.root, output: options.prebuilt })
  rmSync(rebuilt.dir, { recursive: true })
  assert.deepEqual(await obtain(), { dir: options.prebuilt, styles: ["entry.css"] })
})

test("only the framework's entries build addresses on the document instead of the origin", () => {
  // The second call has a quoted string as its first argument, which the pattern does not match,
  // so it stays as written. The Windows path shows that backslashes are recognised too.
  const source = 'new URL(src, window.origin); new URL("a", window.origin)'
  const entry = "C:\\app\\node_modules\\remotion\\dist\\esm\\no-react.mjs"
  assert.equal(remotionPreviewSource(entry, source), 'new URL(src, window.location.href); new URL("a", window.origin)')
  assert.equal(remotionPreviewSource("/work/scenes/index.mjs", source), source)
})
