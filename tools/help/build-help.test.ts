/*
 * Checks the help build from its smallest step to the finished page. Short strings go through the
 * choice of editions and the Markdown conversion, where the exact output is compared. The last
 * test builds from a copy of the manuals in a temporary folder, compares the results with the
 * files in the application folder, and then opens the built page in a browser.
 */
import assert from "node:assert/strict"
import { cp, mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { pathToFileURL } from "node:url"
import { appDir } from "../../service/base/disk/paths.ts"
import { openBrowser } from "../test-page.ts"
import { buildHelpDocuments, editionContent, helpMarkdown, publishedAgentGuide } from "./build-help.ts"

const block = (edition: string, text: string) => `<!-- edition:${edition} -->${text}<!--/edition-->`

test("an edition gets its own blocks, and unbalanced markers stop the build", () => {
  // The mas block inside the direct one shows only if both are visible, which no edition allows.
  // So direct keeps a, d and z, mas keeps a, m and z, and site sees the direct block besides its
  // own.
  const source = `a${block("direct", `d${block("mas", "never")}`)}${block("mas", "m")}${block("site", "s")}z`
  assert.deepEqual(
    ["direct", "mas", "site"].map(edition => editionContent(source, edition)),
    ["adz", "amz", "adsz"],
  )
  assert.throws(() => editionContent("", "beta"), /Unknown help edition: beta/)
  assert.throws(() => editionContent("<!-- /edition -->", "mas"), /Unexpected closing/)
  assert.throws(() => editionContent("<!-- edition:mas -->", "mas"), /Unclosed/)
  // Each marker has a line to itself, as in the manuals. The expected text has no empty lines
  // where they stood, so the list stays in one piece.
  const list = `- a\n${block("site", "\n- [b](https://sorvane.example/en/privacy/)\n")}\n- c`
  assert.equal(publishedAgentGuide(list), "- a\n- [b](privacy.md)\n- c")
})

test("a manual becomes HTML in which nothing of it can run", () => {
  // Text that looks like HTML and a link that is not https stay visible as text. Five signs are
  // more than a heading may have, so that line becomes a paragraph.
  const cases = [
    [
      "<b> [x](javascript:1) [y](https://a.b/)",
      '<p>&lt;b&gt; [x](javascript:1) <a href="https://a.b/" rel="noreferrer">y</a></p>',
    ],
    ["- **a**\n1. `b`", "<ul><li><strong>a</strong></li></ul><ol><li><code>b</code></li></ol>"],
    ["| a |\n| :- |\n| b |", '<div class="table-scroll"><table><tr><td>a</td></tr><tr><td>b</td></tr></table></div>'],
    ["## Choosing a voice\n##### five", '<h3 id="voice">Choosing a voice</h3><p>##### five</p>'],
    ["- a\n```ts\n# <x>\n```", "<ul><li>a</li></ul><pre><code># &lt;x&gt;</code></pre>"],
  ]
  // Pieces are joined by line breaks, which are taken out here so that the expected HTML fits on
  // one line.
  for (const [markdown, html] of cases) assert.equal(helpMarkdown(markdown, "voice").replaceAll("\n", ""), html)
})

test("the shipped page is that of today's manuals, and opens the one that its address asks for", async t => {
  const root = await mkdtemp(join(tmpdir(), "help-"))
  const { browser, page } = await openBrowser({ locale: "fr-FR" })
  t.after(() => Promise.all([browser.close(), rm(root, { recursive: true })]))
  await cp(join(appDir(), "help"), join(root, "help"), { recursive: true })
  await buildHelpDocuments(root)
  for (const file of ["help/index.html", "help/help.js", "help/package.json", "docs/上线/官网文案/agents.en.md"]) {
    const [built, shipped] = await Promise.all([root, appDir()].map(folder => readFile(join(folder, file), "utf8")))
    // A plain comparison keeps the message to one line, where assert.equal would print the
    // difference between two whole files.
    assert.ok(built === shipped, `${file} is out of date: node tools/run.mjs build-help`)
  }

  // The end of the address against the section that must be open. Each has a different query,
  // because a change of the anchor alone would not load the page again. The third anchor is a
  // heading inside product-en, and the fourth names nothing on the page.
  const cases = {
    "": "quick-en",
    "?guide=product&locale=zh-Hant": "product-zh",
    "?a#voice-choice-en": "product-en",
    "?b#what": "quick-zh",
  }
  for (const [rest, id] of Object.entries(cases)) {
    await page.goto(pathToFileURL(join(root, "help/index.html")).href + rest)
    assert.equal(await page.locator("details[open]").getAttribute("id"), id, rest)
  }
  assert.ok(await page.locator("#return-link").isHidden())
})
