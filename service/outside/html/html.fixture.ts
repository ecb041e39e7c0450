// Projects as people write them.
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after } from "node:test"
import type { Page } from "playwright-core"
import { sha256 } from "../../base/disk/digest.ts"
import { appDir } from "../../base/disk/paths.ts"

/**
 * The path is resolved first because the system's temporary directory may itself be a link, as on
 * macOS. Code such as htmlProjectFiles answers with real paths, and comparing those with an
 * unresolved folder would fail although both name the same place.
 */
const scratch = realpathSync(mkdtempSync(join(tmpdir(), "html-")))
// Registered at the top level of the module, so the folders outlive single tests and go together
// once the tests are done. `force` keeps an already missing directory from being an error.
after(() => rmSync(scratch, { recursive: true, force: true, maxRetries: 3 }))

/**
 * Keys are paths below the new folder and may contain slashes. Each call gets a folder of its own,
 * so tests can change files without disturbing one another; without an argument the folder is
 * empty.
 */
export function folderOf(files: Record<string, string | Buffer> = {}): string {
  // The prefix holds a space and characters outside ASCII, and mkdtemp adds random ones after it.
  // Every path built on this folder therefore exercises quoting and URL encoding.
  const folder = mkdtempSync(join(scratch, "片头 "))
  for (const [name, text] of Object.entries(files)) {
    // For "css/site.css" this makes "css"; for "index.html" it names the folder itself, which
    // `recursive` accepts instead of throwing.
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  return folder
}

/**
 * Two results taken before and after an operation differ when a file was added, removed or changed
 * in content. Empty directories leave no trace in them, and an empty folder gives an empty record.
 */
export function digestsOf(folder: string): Record<string, string> {
  const names = readdirSync(folder, { recursive: true, encoding: "utf8" })
  // The recursive listing names directories too, and reading one as a file would throw.
  const files = names.filter(name => statSync(join(folder, name)).isFile())
  return Object.fromEntries(files.map(name => [name, sha256(readFileSync(join(folder, name)))]))
}

export const installedFile = (name: string) => join(appDir(), "node_modules", name)
export const RUNTIME_FILE = installedFile("@hyperframes/core/dist/hyperframe.runtime.iife.js")

/** The public addresses of gsap and of the HyperFrames runtime answer from the installed packages. */
export async function answerPublicScripts(page: Page, runtime = RUNTIME_FILE): Promise<void> {
  // Only requests made after this call are answered, so it has to be awaited before the page
  // navigates. Addresses on other hosts are not touched.
  await page.route("https://cdn.jsdelivr.net/**", route => {
    // The version in the address plays no part: any address containing "gsap" gets the installed
    // copy, and everything else on this host gets `runtime`.
    const path = route.request().url().includes("gsap") ? installedFile("gsap/dist/gsap.min.js") : runtime
    // The clock requests its runtime with `crossOrigin` set to anonymous. Without this header the
    // browser would refuse the script, whatever its digest.
    return route.fulfill({ path, contentType: "text/javascript", headers: { "Access-Control-Allow-Origin": "*" } })
  })
}

/**
 * A classic script without `defer` or `async`: it has run before the inline scripts in the body,
 * which use `gsap` at once.
 */
const GSAP = '<script src="https://cdn.jsdelivr.net/npm/gsap@3.12.5/dist/gsap.min.js"></script>'

/** Every way of moving something at once, some of them counting frames or drawing lots. */
export const BUSY_PAGE = {
  "index.html": `\uFEFF<!doctype html>
<html lang="zh"><head><meta charset="utf-8"><meta name="duration" content="4">
<link rel="stylesheet" href="/css/site.css">${GSAP}</head>
<body>
  <h1 id="title">澄幕 Opening</h1><p id="typed"></p><div id="css"></div><div id="tween"></div><div id="fade"></div>
  <svg width="320" height="20"><circle r="6" cy="10" fill="gold"><animate attributeName="cx" from="0" to="320" dur="4s"/></circle></svg>
  <canvas width="320" height="50"></canvas>
  <script>
    const wait = ms => new Promise(done => setTimeout(done, ms))
    const step = async ms => { await wait(ms); return wait(1) }
    window.addEventListener("load", async () => {
      for (const letter of "Light at your own pace") { await step(90); typed.textContent += letter }
    })
    setTimeout(() => fade.classList.add("on"), 700)
    setInterval(() => title.style.color = "hsl(" + Math.floor(Math.random() * 360) + " 80% 70%)", 250)
    title.animate([{ letterSpacing: "0px" }, { letterSpacing: "6px" }], { duration: 3000, fill: "both" })
    gsap.timeline().to("#tween", { x: 280, duration: 2, ease: "power2.inOut" }).to("#tween", { rotation: 90, duration: 1.5 })
  </script>
  <script type="module" src="js/sparks.js"></script>
</body></html>`,
  "css/site.css": `body { margin: 0; width: 320px; height: 180px; overflow: hidden; background: #214; color: #fff; font: 12px sans-serif }
h1, p { margin: 0; height: 22px; font-size: 16px } div { width: 16px; height: 16px; background: tomato }
#css { animation: slide 1.3s ease-in-out infinite alternate } @keyframes slide { to { margin-left: 300px } }
#fade { transition: width 2s linear } #fade.on { width: 300px }`,
  "js/sparks.js": `import { colour } from "/js/colour.js"
const pen = document.querySelector("canvas").getContext("2d")
let frames = 0
requestAnimationFrame(function draw() {
  document.body.dataset.frames = ++frames
  pen.fillStyle = colour(Date.now())
  pen.fillRect(frames, Math.random() * 48, 2, 2)
  requestAnimationFrame(draw)
})`,
  "js/colour.js": 'export const colour = time => "hsl(" + (Math.floor(time) % 360) + " 90% 60%)"',
}

/**
 * The inline script adds to `window.__timelines` without creating it, so the page that mounts the
 * child must have done so, as the index page of COMPOSITION does. The id serves as composition id,
 * timeline key and class prefix, and these have to agree. With the linear ease the box stands at x
 * = 100 after one second of the child's own time.
 */
const childOf = (id: string, colour: string, inner = "") => `<template id="${id}-template">
  <div data-composition-id="${id}" data-width="320" data-height="180">
    <div class="${id}-box" style="width:40px;height:40px;background:${colour}">${id}</div>${inner}
    <script>
      window.__timelines["${id}"] = gsap.timeline({ paused: true }).to(".${id}-box", { x: 200, duration: 2, ease: "none" })
    </script>
  </div>
</template>`

/** A title for one second, then a child in a subfolder for three. */
export const COMPOSITION = {
  "hyperframes.json": "{}",
  "index.html": `<!doctype html>
<html><head>${GSAP}<style>html, body { margin: 0; width: 320px; height: 180px; background: #123; color: #fff }</style></head>
<body>
  <div id="root" data-composition-id="main" data-start="0" data-duration="4" data-width="320" data-height="180">
    <h1 id="intro" class="clip" data-start="0" data-duration="1" data-track-index="0">Lumen</h1>
    <div id="product" data-composition-id="card" data-composition-src="compositions/card.html" data-start="1" data-duration="3" data-track-index="1"></div>
  </div>
  <script>
    window.__timelines = window.__timelines || {}
    window.__timelines.main = gsap.timeline({ paused: true }).from("#intro", { opacity: 0, duration: 0.5 })
  </script>
</body></html>`,
  "compositions/card.html": childOf("card", "tomato"),
}
