/*
 * Builds real bundles into a temporary folder and checks them from outside. One test opens the
 * page in a browser through a small strict server, another compares the output of two copies of
 * the sources byte by byte, and the last makes builds fail and looks at what is left on disk. The
 * tests share the folder, each using names of its own inside it, and it is removed at the end.
 */
import assert from "node:assert/strict"
import { cp, mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { createServer } from "node:http"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { openBrowser } from "../render/browser/browser.ts"
import { openFilmPage } from "../render/drawing/film-page.ts"
import { listen } from "../render/local-server.ts"
import type { BrowserLog } from "../render/types.ts"
import { bundle } from "./index.ts"

/**
 * script-src 'self' without 'unsafe-inline' makes the browser refuse any inline script, so one
 * that serveStrictly() failed to move out would not run.
 */
const POLICY =
  "default-src 'none'; script-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob:; font-src 'self'"
const PAGE = "engine/bundle/example/page.tsx"
let folder: string

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "sorvane-bundle-"))
})

after(() => rm(folder, { recursive: true, force: true }))

test("the page works below a path, without inline scripts and under a strict policy", async () => {
  const publicDir = join(folder, "media")
  // The Chinese folder name shows that public files are still found when their address has to be
  // percent-encoded.
  await mkdir(join(publicDir, "场景"), { recursive: true })
  await writeFile(join(publicDir, "场景/one.js"), "export const number = 1")
  const { outDir } = await bundle({ root: ".", entry: PAGE, publicDir, outDir: join(folder, "page") })
  const site = await serveStrictly(outDir)
  const browser = await openBrowser()
  const logs: BrowserLog[] = []
  try {
    const viewport = { width: 64, height: 36 }
    const { page, film } = await openFilmPage({
      browser,
      serveUrl: site.url,
      viewport,
      onBrowserLog: log => logs.push(log),
    })
    await film.open(await film.select("board"))
    await film.draw(1)
    // Written unescaped into an inline script, this text would end the script early; it has to
    // reach the page whole.
    assert.equal(await page.evaluate("document.querySelector('.sheet').textContent"), "你好 </script>")
    // naturalWidth is 0 for a picture that did not load, so 8 shows that its address was right
    // below the path.
    assert.equal(await page.evaluate("document.querySelector('img').naturalWidth"), 8)
    assert.equal(await page.evaluate("loadPiece()"), "rgb(1, 2, 3)", "a piece's style sheet holds when the piece runs")
    assert.equal(await page.evaluate("loadPublic('场景/one.js').then(module => module.number)"), 1)
    // Whatever openFilmPage() reports from the browser ends up in this list, and a single entry
    // fails the test.
    assert.deepEqual(logs, [])
  } finally {
    await browser.close()
    await site.close()
  }
})

test("the same sources give the same bytes wherever they lie", async () => {
  const copy = join(folder, "copy")
  for (const room of ["engine/timeline", "engine/three", "engine/bundle/example", "package.json"]) {
    await cp(room, join(copy, room), { recursive: true })
  }
  // The packages are linked and not copied, so both builds use the same ones.
  await symlink(join(process.cwd(), "node_modules"), join(copy, "node_modules"))
  const here = await bundle({ root: ".", entry: PAGE, outDir: join(folder, "here") })
  const there = await bundle({ root: copy, entry: PAGE, outDir: join(folder, "there") })
  assert.ok(here.files.includes("engine/bundle/example/piece.css"))
  // Packages are left out of the comparison of file lists, because the copy reaches them through a
  // link; the output itself is compared in full below.
  const own = (files: string[]) => files.filter(file => !file.includes("node_modules/"))
  assert.deepEqual(own(there.files), own(here.files))
  assert.deepEqual(await contents(there.outDir), await contents(here.outDir))
})

test("a failed build leaves nothing, and no folder is replaced that is not a bundle", async () => {
  const outDir = join(folder, "broken")
  await writeFile(join(folder, "broken.ts"), 'import "./missing.ts"')
  await assert.rejects(bundle({ root: ".", entry: join(folder, "broken.ts"), outDir }), /missing\.ts/)
  // ENOENT means that the output folder does not exist at all, not merely that it is empty.
  await assert.rejects(readdir(outDir), { code: "ENOENT" })

  const films = join(folder, "films")
  await mkdir(films)
  // The file stands for somebody's own data: the build has to refuse the folder and leave the file
  // where it is.
  await writeFile(join(films, "holiday.mp4"), "")
  await assert.rejects(bundle({ root: ".", entry: PAGE, outDir: films }), /something else than a bundle/)
  assert.deepEqual(await readdir(films), ["holiday.mp4"])
})

/**
 * Reads one level only: a folder inside the output would make readFile() reject, so the bundle is
 * expected to be flat.
 */
async function contents(outDir: string): Promise<Record<string, string>> {
  const names = (await readdir(outDir)).sort()
  return Object.fromEntries(
    await Promise.all(names.map(async name => [name, await readFile(join(outDir, name), "utf8")])),
  )
}

/** Like the servers that isolate the page: below a secret path, and with the inline scripts in files of their own. */
async function serveStrictly(outDir: string) {
  const scripts: string[] = []
  const index = (await readFile(join(outDir, "index.html"), "utf8")).replace(/<script>(.*?)<\/script>/g, (_, text) => {
    // push() answers the new length, so one less is the index of the script just stored: the first
    // becomes inline-0.js and is found again as scripts[0].
    return `<script src="./inline-${scripts.push(text) - 1}.js"></script>`
  })
  const server = createServer(async (request, response) => {
    // "/token/" becomes "" and gets the index; "/token/inline-0.js" becomes "inline-0.js" and gets
    // the first stored script.
    const path = decodeURIComponent(request.url!).replace(/^\/token\//, "")
    const inline = /^inline-(\d+)\.js$/.exec(path)
    const type = { js: "text/javascript", css: "text/css", svg: "image/svg+xml" }[path.split(".").pop()!] ?? "text/html"
    const file = () => readFile(join(outDir, path)).catch(() => null)
    const script = inline && scripts[Number(inline[1])]
    // For a path that is no inline script, `script` is null and the file is read instead. If that
    // fails too, body is null and the answer is 404.
    const body = path === "" ? index : (script ?? (await file()))
    response.writeHead(body === null ? 404 : 200, { "content-type": type, "content-security-policy": POLICY }).end(body)
  })
  const { port, close } = await listen(server)
  return { url: `http://127.0.0.1:${port}/token/`, close }
}
