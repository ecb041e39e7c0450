/*
 * Runs the page build on a small made-up `web/` folder in a temporary directory and reads back
 * what lands in `dist/web`. The steps build on each other: each adds files to the same root, so
 * their order matters.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { test } from "node:test"
import { pathToFileURL } from "node:url"
import { appDir } from "../../service/base/disk/paths.ts"

test("the pages are built flat, again only for a change or a new file, and share no state by copy", async context => {
  const { buildPages } = await import(pathToFileURL(join(appDir(), "tools/build/build-pages.mjs")).href)
  const root = mkdtempSync(join(tmpdir(), "pages-"))
  context.after(() => rmSync(root, { recursive: true }))
  const write = (path: string, content: string) => {
    mkdirSync(dirname(join(root, "web", path)), { recursive: true })
    writeFileSync(join(root, "web", path), content)
  }
  const built = (name: string) => readFileSync(join(root, "dist/web", name), "utf8")
  write("frame/workbench.html", "<!-- sheets --><!-- include work -->")
  write("work/work.html", "<main></main>")
  write("page.ts", "export const page = {}")
  write("text/i18n.ts", "export const t = String")
  write("app.ts", 'import { page } from "./page.ts"\nimport { t } from "./text/i18n.ts"\nt(page)')
  write("styles/style/2.css", "b { order: 2 }")
  await buildPages(root)
  // The import survives in the output because `i18n` is a served script; `page.ts` is bundled into
  // `app.js` instead.
  assert.match(built("app.js"), /from "\.\/i18n\.js"/)
  assert.equal(built("index.html"), '<link rel="stylesheet" href="/style.css"><main></main>')
  // Sources written in the millisecond in which a build began are read once more.
  await buildPages(root)
  // False means that nothing was built.
  assert.equal(await buildPages(root), false)

  // The new sheet part lengthens the list of inputs, which changes the recipe and so forces a
  // build. It is written after `2.css` yet must come first, as parts are joined by name.
  write("styles/style/1.css", "a { order: 1 }")
  await buildPages(root)
  assert.match(built("style.css"), /order: 1.*order: 2/s)
  write("work/versions.ts", 'export { page } from "../page.ts"')
  // The re-export pulls `page.ts` into a second script, which the plugin reports as a build error.
  await assert.rejects(buildPages(root), /versions\.js .* may not import web\/page\.ts/)
})
