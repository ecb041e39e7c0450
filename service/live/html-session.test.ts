/*
 * Runs imported HTML pages in a real Chromium and checks what the live player server hands them
 * and how their time is driven. A small HTTP server plays the workbench: its page embeds a session
 * in a sandboxed iframe and collects the state messages that come back. A source folder is
 * imported, registered as a session and opened in such a frame; the tests then send commands and
 * wait for the states that answer them. Both servers, the browser, the request log and the gate
 * for the held answer are shared by the tests, and are set up before the first one.
 */
import assert from "node:assert/strict"
import { createHash } from "node:crypto"
import { once } from "node:events"
import { readFileSync, rmSync, symlinkSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { join } from "node:path"
import { after, test } from "node:test"
import { chromium, type Route } from "playwright-core"
import type { ZrHtmlState } from "../../contracts/workbench/live-protocol.ts"
import { readJson } from "../base/common.ts"
import { configFile } from "../base/disk/paths.ts"
import { answerPublicScripts, BUSY_PAGE, COMPOSITION, folderOf, RUNTIME_FILE } from "../outside/html/html.fixture.ts"
import { importHtmlPreview } from "../outside/html/html-import.ts"
import { startLivePlayerServer } from "./live-player.ts"
import { missedNeighbours } from "./missed-files.ts"

/**
 * Exists only in the browser: the workbench page's script creates it, and the callbacks handed to
 * `page` read it there.
 */
declare const states: ZrHtmlState[]

/**
 * Every address the workbench was asked for during the whole run, so that a test can show which
 * requests never got here.
 */
const asked: string[] = []
const workbench = createServer((request, response) => {
  asked.push(request.url ?? "")
  response.writeHead(200, { "Content-Type": "text/html", "Access-Control-Allow-Origin": "*" })
  response.end(
    '<script>states = []; addEventListener("message", ({ data }) => data.type === "zr-html-state" && states.push(data))</script>',
  )
})
// Port 0 lets the system choose one, so the address can be read only once the server listens.
await once(workbench.listen(0, "127.0.0.1"), "listening")
const parentOrigin = `http://127.0.0.1:${(workbench.address() as AddressInfo).port}`
const server = await startLivePlayerServer({ publicRoot: folderOf() })
const browser = await chromium.launch({ executablePath: process.env.CHROMIUM ?? "/usr/bin/chromium" })
// Connections that are kept alive would hold the closed workbench server open, so they are cut as
// well.
after(async () => {
  await browser.close()
  await server.close()
  workbench.close().closeAllConnections()
})

/**
 * A gate that opens once: after `release()`, any later request for "/held" is answered at once.
 */
let release = () => {}
const released = new Promise<void>(done => {
  release = done
})

/**
 * Stands in for a public script host. "/never" is left without an answer, so the request stays
 * pending; "/held" waits for the gate; every other path is a script that sets `fromCdn`.
 */
async function answerCdn(route: Route): Promise<void> {
  const { pathname } = new URL(route.request().url())
  if (pathname === "/never") return
  if (pathname === "/held") await released
  const body = pathname === "/held" ? "held" : 'fromCdn = "yes"'
  await route.fulfill({ body, contentType: "text/javascript", headers: { "Access-Control-Allow-Origin": "*" } })
}

/**
 * Each call imports into a new folder unless it is given one; a test that imports the same source
 * twice passes its own.
 */
async function sessionOf(source: string, directory = folderOf()) {
  const html = await importHtmlPreview({ source, fps: 30 }, { directory })
  return { html, ...(await server.registerHtml({ jobId: html.id, html, parentOrigin })) }
}

const play = async (files: Record<string, string>, runtime?: string) =>
  playUrl((await sessionOf(folderOf(files))).url, runtime)

/**
 * The order matters: the routes are in place before the frame can ask for anything, and the
 * workbench page with its listener is open before the frame can send its first state.
 */
async function playUrl(url: string, runtime?: string) {
  const page = await browser.newPage({ viewport: { width: 400, height: 240 } })
  await answerPublicScripts(page, runtime)
  await page.route("https://cdn.example/**", answerCdn)
  await page.goto(parentOrigin)
  // Without allow-same-origin the frame has an opaque origin, so the workbench can reach it only
  // by messages. The fragment is there to be looked for after a jump back.
  const frameMarkup = `<iframe sandbox="allow-scripts" width="320" height="180" src="${url}#route"></iframe>`
  await page.evaluate(markup => document.body.insertAdjacentHTML("beforeend", markup), frameMarkup)
  await page.waitForFunction(() => states.length)

  // Empties the list in the same step that posts the command, so that a wait which follows is not
  // met by a state from before it.
  const send = (command: string, seconds?: number) =>
    page.evaluate(
      control => {
        states.length = 0
        window[0].postMessage(control, "*")
      },
      { type: "zr-html-control", command, seconds },
    )
  // At rest means neither seeking nor playing, at the wanted second but for rounding. Any state
  // since the last command may fulfil it.
  const restsAt = (seconds: number) =>
    page.waitForFunction(
      at => states.some(state => !state.seeking && !state.playing && Math.abs(state.seconds - at) < 1e-6),
      seconds,
    )
  return {
    page,
    send,
    restsAt,
    // Frame 0 is the workbench's own page.
    frame: () => page.frames()[1],
    state: () => page.evaluate(() => states.at(-1) as ZrHtmlState),
    // The screenshot as base64, so that two pictures are equal only when their files are, byte for
    // byte.
    picture: async () => (await page.locator("iframe").screenshot()).toString("base64"),
    async seek(seconds: number) {
      await send("seek", seconds)
      await restsAt(seconds)
    },
  }
}

test("a session serves its snapshot's files and the clock, and the same refusal for everything else", async () => {
  const { html, url, origin, session } = await sessionOf(
    folderOf({ "页 面.html": "x", "a.css": "p {}", ".env": "secret" }),
  )
  const status = async (path: string) => (await fetch(`${origin}/${session}/${path}`)).status
  // Once the session is registered, a file of the snapshot is replaced by a link to the source's
  // .env. The expected 404 shows that the link is not followed.
  rmSync(join(html.root, "a.css"))
  symlinkSync(join(html.source, ".env"), join(html.root, "a.css"))
  // The slash is encoded because `fetch` would resolve a plain "../" itself and never send it. The
  // statuses below stand in the order of these paths.
  const paths = ["", ".zr-html/clock.js", "a.css", ".env", "..%2Fpreview.json", "preview.json"]
  assert.deepEqual(await Promise.all(paths.map(status)), [200, 200, 404, 404, 400, 404])
  assert.doesNotMatch((await fetch(url)).headers.get("content-security-policy") ?? "", /nonce|unsafe-eval/)
  await assert.rejects(server.registerHtml({ jobId: "a", html, parentOrigin: "https://example.com" }), /工作台源无效/)
})

test("CSS, frame callbacks, timers and gsap show the same picture at a second however one got there", async () => {
  const { page, send, seek, restsAt, picture, frame, state } = await play(BUSY_PAGE)
  await seek(2)
  const middle = await picture()
  assert.equal(await frame().locator("#typed").textContent(), "Light at your own pac")
  // At 30 frames a second, second 2 is frame 60; with frame 0 that makes 61.
  assert.equal(await frame().locator("body").getAttribute("data-frames"), "61")
  await seek(4)
  const end = await picture()
  assert.notEqual(end, middle)

  // The same second is now reached in several ways, and each must give the very same picture: back
  // from the end, in small steps, and by seeks that overtake one another.
  await seek(2)
  assert.ok((await picture()) === middle, "from behind")
  assert.equal(await frame().evaluate(() => location.hash), "#route")
  for (const seconds of [0.5, 0.7, 1.9, 2]) await seek(seconds)
  assert.ok((await picture()) === middle, "in steps")
  // None of the first two is waited for; only the last one has to come to rest.
  await send("seek", 1)
  await send("seek", 3)
  await send("seek", 2)
  await restsAt(2)
  assert.ok((await picture()) === middle, "overtaking itself")

  // Both commands leave in one step, so playing is asked for before the seek can have been
  // answered. The page then plays to its end at 4 and must look as it did when sought there.
  await page.evaluate(() => {
    states.length = 0
    for (const command of ["seek", "play"]) window[0].postMessage({ type: "zr-html-control", command, seconds: 0 }, "*")
  })
  await restsAt(4)
  assert.ok((await picture()) === end, "by playing")
  assert.deepEqual((await state()).diagnostics, [])
  await page.close()
})

test("the clock orders timers and frames, owns time and chance, and tells what it cannot take over", async () => {
  // Covers the order of timers in one script. A delay of 0 counts as 1, so "a" comes at 1, just
  // before "b", which was set later; "c" follows 5 after "a", at 6. The cancelled frame must log
  // nothing. The timer at 90 asks for a frame, and the next one at 30 a second falls on 100, which
  // the logged date shows.
  const script = `log = []
    const note = name => log.push(name + "@" + Math.round(performance.now()))
    setTimeout(() => { note("a"); setTimeout(note, 5, "c") }, 0); setTimeout(note, 1, "b"); setTimeout("x"); setTimeout("y")
    cancelAnimationFrame(requestAnimationFrame(note))
    setTimeout(() => requestAnimationFrame(() => { log.push(new Date().toISOString()); throw Error("broken") }), 90)
    log.push(Math.random())`
  const { page, seek, frame, state } = await play({ "index.html": `<input><script>${script}</script>` })
  await seek(1)
  // Works out the first number that Math.random must give. From a fixed start, the value is XORed
  // with itself shifted left by 13, right by 17 and left by 5; a negative entry means right.
  // Below, `>>> 0` makes it unsigned, so the division by 2 ** 32 gives a number from 0 to just
  // under 1.
  let chance = 0x7175656e
  for (const shift of [13, -17, 5]) chance ^= shift > 0 ? chance << shift : chance >>> -shift
  assert.deepEqual(await frame().evaluate("log"), [
    (chance >>> 0) / 2 ** 32,
    "a@1",
    "b@1",
    "c@6",
    "2026-01-01T00:00:00.100Z",
  ])
  // Two timers with a string as their code give one entry, not two. The other comes from the error
  // thrown in the frame callback.
  assert.deepEqual(
    (await state()).diagnostics.map(({ code }) => code),
    ["STRING_TIMER", "AUTHOR_CALLBACK"],
  )

  // A command the page posts to itself must not move its time, and a key pressed in a field must
  // not be passed on. The space key on the body comes last, so once it is reported, the earlier
  // two have had their turn.
  await frame().evaluate(() => postMessage({ type: "zr-html-control", command: "seek", seconds: 2 }, "*"))
  await frame().locator("input").press("ArrowLeft")
  await frame().evaluate(() => document.body.dispatchEvent(new KeyboardEvent("keydown", { key: " ", bubbles: true })))
  await page.waitForFunction(() => states.at(-1)?.key === " ")
  // One count covers both: a passed-on arrow key or any state beyond second 1 would raise it.
  assert.deepEqual(await page.evaluate(() => states.filter(({ key, seconds }) => key || seconds > 1).length), 1)
  await page.close()
})

test("a page gets its modules, data and pictures before its time goes on, and shows them again after a jump back", async () => {
  const { page, seek, send, restsAt, frame, state, picture } = await play({
    "index.html": `<!doctype html><style>body { margin: 0 } p { transition: margin .35s } p.on { margin-left: 90px }</style>
      <script type="importmap">{ "imports": { "lib/": "/vendor/" } }</script><script src="//cdn.example/late.js"></script>
      <p>a</p><img src="own.svg" width="20"><canvas width="300" height="60"></canvas>
      <script type="module">
        import { colour } from "lib/colour.js"
        const pen = document.querySelector("canvas").getContext("2d")
        const pictureOf = address => new Promise((done, fail) => {
          const image = new Image()
          Object.assign(image, { onload: () => done(image), onerror: fail, src: address })
        })
        const { own } = await (await fetch("data.json")).json()
        const images = [document.images[0], await pictureOf(own)]
        const request = new XMLHttpRequest()
        request.open("GET", "//cdn.example/held")
        request.onload = () => {
          window.log = [fromCdn, request.responseText, performance.now()]
          requestAnimationFrame(function draw(now) {
            pen.fillStyle = colour
            pen.fillRect(now / 10, 30, 4, 20)
            for (const [at, image] of images.entries()) pen.drawImage(image, at * 40 + now / 20, 0, 20, 20)
            pen.getImageData(0, 0, 1, 1)
            document.querySelector("p").classList.toggle("on", now > 500)
            requestAnimationFrame(draw)
          })
        }
        request.send()
      </script>`,
    "vendor/colour.js": 'export const colour = "teal"',
    "data.json": '{ "own": "own.svg" }',
    "own.svg": '<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20"><circle r="20" fill="red"/></svg>',
  })
  // A state has to arrive while "/held" is still blocked, and only then does the gate open. So the
  // frame is seen to report during loading, not just after it.
  await send("seek", 1)
  await page.waitForFunction(() => states.length)
  release()
  await restsAt(1)
  // The script from outside has run, the held answer has arrived, and the page's clock still stood
  // at 0 when it did: waiting costs the page no time.
  assert.deepEqual(await frame().evaluate("log"), ["yes", "held", 0])
  const first = await picture()
  await seek(2)
  assert.notEqual(await picture(), first)
  // The canvas, the pictures and the moved paragraph all have to be drawn again as they were at
  // second 1.
  await seek(1)
  assert.ok((await picture()) === first)
  const { diagnostics, inferredDuration } = await state()
  assert.deepEqual([diagnostics, inferredDuration], [[], undefined])
  await page.close()
})

test("what never arrives holds a page up for a while, and not for good", async () => {
  // One request hangs from the start, and the interval adds more at 300, 600 and 900 milliseconds.
  const { page, seek, state } = await play({
    "index.html": `<script>fetch("https://cdn.example/never?a"); setInterval(() => fetch("https://cdn.example/never?b"), 300)</script>`,
  })
  await seek(1)
  // All of them share one entry, because the address is reported without its query. That `seek`
  // returned at all shows that the wait has an end.
  assert.deepEqual((await state()).diagnostics, [{ code: "LOAD_SLOW", detail: "https://cdn.example/never" }])
  await page.close()
})

test("a composition with a child draws with the real runtime, which is loaded only under its digest", async () => {
  const { integrity } = await readJson(configFile("hyperframes.json"))
  // The configured digest must fit the runtime file used here; otherwise the browser would refuse
  // the real one too.
  assert.equal(integrity, `sha384-${createHash("sha384").update(readFileSync(RUNTIME_FILE)).digest("base64")}`)

  const { page, seek, send, restsAt, frame, state, picture } = await play(COMPOSITION)
  // What is seen of the parent's intro and the child's card, and how far the card has moved. The
  // last is passed as a string because `gsap` exists only inside the frame.
  const look = async () => [
    await frame().locator("#intro").isVisible(),
    await frame().locator(".card-box").isVisible(),
    await frame().evaluate('Math.round(gsap.getProperty(".card-box", "x"))'),
  ]
  assert.deepEqual((await state()).diagnostics, [])
  await seek(2)
  assert.deepEqual(await look(), [false, true, 100])
  const middle = await picture()
  await seek(0.5)
  assert.deepEqual(await look(), [true, false, 0])
  // Plays on from 0.5 to the end, so that second 2 is next reached from behind after real playing.
  await send("play")
  await restsAt(4)
  await seek(2)
  assert.ok((await picture()) === middle)
  await page.close()

  // Another script is served in the runtime's place. Its digest does not match, so it must not
  // run, and the page has to report that.
  const forged = await play(COMPOSITION, join(folderOf({ "a.js": "window.forged = true" }), "a.js"))
  assert.ok((await forged.state()).diagnostics.some(({ code }) => code === "HYPERFRAMES_RUNTIME"))
  assert.equal(await forged.frame().evaluate("window.forged"), undefined)
  await forged.page.close()
})

test("a page gets nothing over plain HTTP outside its session", async () => {
  // This address belongs to the workbench server, which logs every request, so any way out that
  // worked would show in `asked`.
  const out = `${parentOrigin}/out`
  const { page, frame } = await play({
    "data.json": "7",
    "index.html": `<link rel="stylesheet" href="${out}"><link rel="prefetch" href="${out}"><img src="${out}">
      <iframe src="${out}"></iframe><script src="${out}"></script><a href="${out}" ping="${out}">a</a><form action="${out}"></form>
      <script>
        const ways = [() => fetch("${out}"), () => import("${out}"), () => navigator.sendBeacon("${out}"), () => open("${out}"),
          () => new WebSocket("${out.replace("http", "ws")}"), () => document.links[0].click(), () => document.forms[0].submit()]
        tried = Promise.allSettled(ways.map(async way => way())).then(() => fetch("data.json")).then(answer => answer.json())
      </script>`,
  })
  // Refused attempts are swallowed by allSettled, and `async` turns those that throw at once into
  // rejections too. The 7 from the session's own file proves that the script got through them all.
  assert.equal(await frame().evaluate("tried"), 7)
  // Waited for before the frame is sent away, so that the event cannot be missed.
  const left = page.waitForEvent("framenavigated")
  await frame().evaluate(address => void location.assign(address), out)
  await left
  assert.deepEqual(
    asked.filter(path => path.startsWith("/out")),
    [],
  )
  await page.close()
})

test("a downloaded page reads nothing of its folder but what it is made of, until the user opens that", async () => {
  // These exist beside the page and are named in it or asked for by its script, but as a single
  // file it may not have them.
  const neighbours = ["taxes.pdf", "notes.txt", "bank.html", "letters/a.json", ".env", ".ssh/id.json"]
  const folder = folderOf({
    "data.json": "{}",
    ...Object.fromEntries(neighbours.map(name => [name, "SECRET"])),
    "anim.html": `<base href="letters/"><a href="/taxes.pdf">a</a><img src="/.env" srcset="/notes.txt 1x, /taxes.pdf 2x">
      <iframe src="/bank.html"></iframe><object data="/notes.txt"></object><script src="/.ssh/id.json"></script>
      <link rel="stylesheet" href="/key.css"><link rel="preload" as="fetch" href="/%2eenv"><a href="/link.json">a</a>
      <style>@import "/taxes.pdf"; a { background: url(/.env) url("/up/../notes.txt") }</style>
      <script type="application/json">["taxes.pdf", ".env", "./bank.html"]</script>
      <script>
        const session = location.pathname.split("/")[1], fixed = ["taxes.pdf", "notes.txt", "bank.html", ".env", ".ssh/id.json"]
        const names = [...fixed, "key.css", "link.json", "letters/" + "a.json", "data.json", "%2e%65nv", "TAXES.PDF", "x/..%2f.env", "source-1/.env"]
        tried = Promise.all(names.map(async name => (await fetch("/" + session + "/" + name)).ok && name))
          .then(answers => answers.filter(Boolean))
      </script>`,
  })
  // Links with harmless names: one leads to an ordinary neighbour, the other to a hidden file.
  symlinkSync("taxes.pdf", join(folder, "key.css"))
  symlinkSync(".env", join(folder, "link.json"))
  const directory = folderOf()
  // The source is the page's file here and its folder further down; that is the whole difference
  // between the two imports.
  const alone = await sessionOf(join(folder, "anim.html"), directory)
  const { page, frame } = await playUrl(alone.url)
  assert.deepEqual(await frame().evaluate("tried"), ["data.json"])
  const missed = await missedNeighbours(alone.html.id, alone.html.externalSource)
  // Hidden files are not listed as missed, and neither is link.json, which leads to one. Sorted,
  // since the order is not what is tested.
  assert.deepEqual(missed.sort(), ["bank.html", "key.css", "letters/a.json", "notes.txt", "taxes.pdf"])
  await page.close()

  // The same directory is used again, and the import must keep its id although it now takes in the
  // whole folder.
  const whole = await importHtmlPreview({ source: folder, page: "anim.html" }, { directory })
  assert.equal(whole.id, alone.html.id)
  const { url } = await server.registerHtml({ jobId: whole.id, html: whole, parentOrigin })
  const widened = await playUrl(url)
  // Opening the folder gives the ordinary neighbours and the link to one of them. Still withheld
  // are the hidden files, the link to .env, its encoded spellings and a name in other letter case.
  assert.deepEqual(await widened.frame().evaluate("tried"), [
    "taxes.pdf",
    "notes.txt",
    "bank.html",
    "key.css",
    "letters/a.json",
    "data.json",
  ])
  await widened.page.close()
})
