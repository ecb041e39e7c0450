/*
 * Runs the reading and preparing of HTML projects against real folders on disk: which files belong
 * to a project, what the report warns of, how clips and clues give times and sizes, and what the
 * served copy contains. Tests build their own sources with `folderOf` and share no folders with
 * one another. Most go through `htmlProjectFiles` first and hand its inventory on, while those for
 * the report and the served copy start from a source path. Expected lists are compared in order,
 * so a change in the order of files, warnings or clips fails here too.
 */
import assert from "node:assert/strict"
import { createHash } from "node:crypto"
import { chmodSync, existsSync, readFileSync, symlinkSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { sha256 } from "../../base/disk/digest.ts"
import { BUSY_PAGE, COMPOSITION, folderOf, installedFile } from "./html.fixture.ts"
import { inferHtmlMetadata } from "./html-metadata.ts"
import { prepareHtmlProject } from "./html-prepare.ts"
import { htmlEntryWatchFiles, htmlProjectFiles, inspectHtmlProject } from "./html-project.ts"
import { bundledHtmlLibrary, jsReferences } from "./html-references.ts"
import { hyperframesNumber, inspectHyperframes } from "./hyperframes.ts"

/**
 * For tests in which the names matter and the contents don't.
 */
const emptyFiles = (...names: string[]) => folderOf(Object.fromEntries(names.map(name => [name, "x"])))

test("the inventory leaves out tools' folders and notes, picks the entry, and follows no link outside", async () => {
  const skipped = ["node_modules/a.js", "sub/build/a.js", ".git/a", "video-review.json", "video-review/1.png"]
  // The expected list below puts Index.HTM after dist/a.js, so the order ignores case. It also
  // shows that dist/a.js stays while a build folder is left out even below the top.
  const folder = emptyFiles("a.html", "Index.HTM", "dist/a.js", ...skipped)
  // A link that leads nowhere is neither listed nor an error.
  symlinkSync("/no/such/clip.mp4", join(folder, "gone.mp4"))
  const { entry, files } = await htmlProjectFiles(folder)
  assert.deepEqual([entry, files.map(file => file.relative)], ["Index.HTM", ["a.html", "dist/a.js", "Index.HTM"]])
  // A page at the top goes before an index.html further down.
  assert.equal((await htmlProjectFiles(emptyFiles("sub/index.html", "b.html"))).entry, "b.html")
  await assert.rejects(htmlProjectFiles(join(emptyFiles("a.txt", "a.html"), "a.txt")), /No HTML entry file/)

  // An empty `chosen` opens the folder itself; "sub/link" opens the link as the source. From sub,
  // the target ".." is the project root, hence the cycle.
  const outside = emptyFiles("secret.html")
  for (const [target, chosen, message] of [
    [outside, "", /escapes the project root: sub\/link$/],
    [join(outside, "secret.html"), "", /escapes the project root: sub\/link$/],
    [join(outside, "secret.html"), "sub/link", /source symlink escapes/],
    ["..", "", /symlink cycle: sub\/link$/],
  ] as const) {
    const folder = emptyFiles("index.html", "sub/a.js")
    symlinkSync(target, join(folder, "sub/link"))
    await assert.rejects(htmlProjectFiles(join(folder, chosen)), message)
  }
})

test("a single page is watched with what it reaches, files that don't exist yet included", async () => {
  // Covers a query, a percent-escaped name, a template literal in fetch and an address from the
  // root. The url inside a CSS comment, the plain string "b", the address that climbs out of the
  // folder and the unreferenced other.html must not be listed.
  const folder = folderOf({
    "a.html": '<link href="css/a.css?v=2"><img srcset="%E5%9B%BE.png 2x"><script>fetch(`data/x.json`); f("b")</script>',
    "css/a.css": '/* url(no.png) */ @import "/css/b.css"; p { background: url(../../up.png) }',
    "data/x.json": "{}",
    "other.html": "x",
  })
  const watched = await htmlEntryWatchFiles(await htmlProjectFiles(join(folder, "a.html")))
  assert.deepEqual(watched, ["a.html", "css/a.css", "css/b.css", "data/x.json", "图.png"])
})

test("no spelling of a name gets a single page a file that pages aren't made of, or a hidden one", async () => {
  // The file behind many of these really exists in the folder, so a spelling that slipped through
  // would show up in the inventory. The last group goes through links, through out, and through
  // paths that begin at or climb above the root.
  const spellings = [
    ...["taxes.pdf", "taxes.pdf?a.js", "taxes.pdf#a.js", "taxes.pdf%23a.js", "taxes.pdf%00.js", "taxes.pdf/a.js"],
    ...["a.js/../taxes.pdf", "/./taxes.pdf", "TAXES.PDF", "taxes.pdf.", "taxes.pdf ", "taxes.pdf::$DATA", "bank.html"],
    ...[
      ".keys.json",
      "%2ekeys.json",
      "sub/../.keys.json",
      "sub%2f..%2f.keys.json",
      ".\\\\.keys.json",
      "sub/../../x.json",
    ],
    ...["link.json", "linked/keys.json", "out/a.json", "x.json/..//.keys.json", "/.ssh/id.json", "..//x.json"],
  ]
  // Each spelling is tried as a source, in a srcset, in a data attribute and in a style, and again
  // as a string in a script.
  const tags = spellings.map(
    name => `<img src="${name}" srcset="${name} 2x" data-a="${name}" style="mask: url('${name}')">`,
  )
  // The reference to a.js is the one that must work. As a.js holds the same text, all the
  // spellings are tried from a script file as well.
  const page = `${tags.join("")}<script>${JSON.stringify(spellings)}</script><script src="a.js"></script>`
  const names = ["taxes.pdf", ".keys.json", ".ssh/id.json", ".ssh/keys.json", "out/a.json", "sub/a.txt"]
  const folder = folderOf({
    "a.html": page,
    "a.js": page,
    "bank.html": "x",
    ...Object.fromEntries(names.map(name => [name, "x"])),
  })
  // Both links stay within the folder and have harmless names, but lead to a hidden file and a
  // hidden folder.
  symlinkSync(".keys.json", join(folder, "link.json"))
  symlinkSync(".ssh", join(folder, "linked"))
  const { files } = await htmlProjectFiles(join(folder, "a.html"))
  assert.deepEqual(
    files.map(({ relative }) => relative),
    ["a.html", "a.js"],
  )
})

test("the report names what needs the network and what the isolated page refuses", async () => {
  const report = await inspectHtmlProject(
    folderOf({
      "index.html": `<link href="https://fonts.googleapis.com/css2?family=Inter" rel="stylesheet">
        <script src="//unpkg.com/three/build/three.min.js"></script><script type="text/babel">eval("")</script>
        <script type="module">const = fetch(</script><script type="importmap">{</script>
        <a href="mailto:a@b.c" onclick="fetch('a')"><img src="a.GIF?1"></a>`,
    }),
  )
  // The codes are compared in the order of the report, without their common prefix.
  assert.deepEqual(
    report.warnings.map(({ code }) => code.slice("HTML_".length)).join(" "),
    "EXTERNAL_RESOURCE CDN_MAPPED LIBRARY_VERSION LIBRARY_BUILD API_ADVISORY IMPORT_MAP_INVALID EXTERNAL_RESOURCE INLINE_EVENT ANIMATED_IMAGE",
  )
  assert.deepEqual(
    report.externalResources.map(({ library, networkRequired }) => [library, networkRequired]),
    [
      ["Google Fonts", true],
      ["three", false],
      [undefined, false],
    ],
  )
  // The index counts from zero over all scripts, those with a src included: three is 0, the babel
  // one 1, the module 2. The module is listed although its code doesn't parse.
  assert.deepEqual(report.inlineScripts, [{ file: "index.html", index: 2, type: "module" }])

  const katex = "https://cdnjs.cloudflare.com/ajax/libs/KaTeX/0.16.9/katex.min.css"
  assert.equal(bundledHtmlLibrary(katex)?.localPath, ".zr-html/libraries/katex/dist/katex.min.css")
  // A query, a port or a file that isn't shipped is enough for an address not to be mapped.
  for (const url of [`${katex}?a`, katex.replace(".com", ".com:8443"), "https://unpkg.com/three/package.json"]) {
    assert.equal(bundledHtmlLibrary(url), null, url)
  }
  // The emoji takes two UTF-16 units, so the slices come out right only if the offsets are string
  // indexes. The last two calls are left out: one has a base other than import.meta.url, the other
  // no literal name.
  const code = '"🎬"; import a from "./a.js"; new URL("b.png", import.meta.url); new URL("c.png", base); import(name)'
  assert.deepEqual(
    jsReferences(code).map(({ start, end }) => code.slice(start, end)),
    ["./a.js", "b.png"],
  )
})

test("clips get their times from arithmetic over each other, through children, and never from code", async () => {
  // The lookup answers 1 for whatever name it is asked, so each null comes from the expression
  // itself. 1-2 is turned down for being negative, 1/0 for not being finite.
  for (const value of ["f()", '"1"', "1/0", "1-2", "1); (2", "a.b.end", "2**2", ""]) {
    assert.equal(
      hyperframesNumber(value, () => 1),
      null,
      value,
    )
  }
  // Each clip ends with a line break, which gives it a line number of its own in the results
  // below.
  const clip = (id: string, start: string, rest = "") =>
    `<p id="${id}" class="a clip" data-start="${start}" data-duration="2" ${rest}></p>\n`
  const host = (id: string, src: string) => clip(id, "4", `data-composition-src="${src}"`)
  const folder = folderOf({
    "index.html": `<main data-composition-id="m">\n${clip("next", "intro.end + 0.5")}${clip("intro", "1")}${clip("a", "b")}${clip("b", "a")}${host("h", "sub/c.html")}${host("gone", "no.html")}${host("up", "../c.html")}`,
    "sub/c.html": `<template>${clip("inner", "1")}${host("loop", "../index.html")}</template>`,
  })
  const found = await inspectHyperframes(await htmlProjectFiles(folder))
  // The clip next refers forward to intro: 1 + 2 + 0.5 = 3.5. a and b wait for each other and get
  // null. Times in a child are added to its host's start, so inner is at 4 + 1 = 5 and loop at 4 +
  // 4 = 8. A child's clips follow directly after their host.
  assert.deepEqual(
    found?.clips.map(({ id, start, line }) => `${id}@${start}:${line}`).join(" "),
    "next@3.5:2 intro@1:3 a@null:4 b@null:5 h@4:6 inner@5:1 loop@8:2 gone@4:7 up@4:8",
  )
  assert.deepEqual(
    found?.compositions.map(({ status }) => status),
    ["available", "cycle", "missing", "unresolved"],
  )
  // The last clip to end is loop, at 8 + 2 = 10.
  assert.deepEqual([found?.durationSeconds, found?.durationSource], [10, "clips"])
})

test("length and size come from the author's clues, in their order", async () => {
  const quickstart = readFileSync(installedFile("@hyperframes/core/docs/quickstart-template.html"), "utf8")
  const stage = '<div style="width:1920px; height:1080px"></div>'
  // In the CSS cases 3 runs of 2s after 1s give 7 and the infinite animation adds nothing; 2 runs
  // of 2s after 500ms give 4.5, later than the other's 2. The width 10000 and the duration 90000
  // are out of range and drop out. In the case with 800 x360 the body gives the width and the
  // canvas fills in the height, while max-height and the keyframe step count for nothing.
  const cases: [string, string][] = [
    ['<meta name="duration" content="12"><body data-duration-seconds="8" data-width="10000">', "8 metadata"],
    [
      '<script type="application/json">{"durationSeconds":5,"height":9}</script><meta name=duration content=90000>',
      "5 x9 metadata",
    ],
    ['<meta name="duration" content="20"><p data-composition-id="a" class="clip" data-duration="9">', "9 metadata"],
    ["<style>@media screen { p { animation: a 2s cubic-bezier(0, 0, 1, 1) 1s 3, b 9s infinite } }</style>", "7 css"],
    [
      "<style>p { animation-duration: 1s, 2s; animation-iteration-count: 2; animation-delay: 0s, 500ms }</style>",
      "4.5 css",
    ],
    [`${stage}<script>a</script>`, "1920 x1080 fallback"],
    [`${stage}<p>more</p>`, "fallback"],
    [
      '<style>body { max-height: 5px; width: 800px } 50% { width: 1px }</style><canvas width="640" height="360">',
      "800 x360 fallback",
    ],
    [
      "<style>#a { width: 30px; height: 20px } b::after { width: 90px; height: 90px }</style><b id=a></b>",
      "30 x20 fallback",
    ],
    [quickstart, "15 1920 x1080 metadata"],
  ]
  for (const [markup, expected] of cases) {
    const found = await inferHtmlMetadata(await htmlProjectFiles(folderOf({ "index.html": markup })))
    const { durationSeconds, width, height, durationSource } = found
    // Missing values are left out, and the x marks a height, so "x9" without a number before it
    // would mean that no width was found.
    assert.equal(
      [durationSeconds, width, height && `x${height}`, durationSource].filter(Boolean).join(" "),
      expected,
      markup.slice(0, 200),
    )
  }
})

test("the served copy has the clock first, no inline script and no address that leaves its session", async () => {
  const source = folderOf({
    ...BUSY_PAGE,
    "pages/p.html": `<img src="/img/a.png?v=2#x" srcset="/a.png 1x, b.png 2x" style="mask: url( /url.svg )">
      <script src="https://unpkg.com/three@0.1/build/three.module.js" integrity="x" crossorigin></script>
      <script defer>a()</script><script type="module" async>import "/js/colour.js"</script><script type="application/json">1</script>`,
  })
  // A copy of a read-only file is read-only too, so this fails if the preparation writes over the
  // copy instead of replacing it.
  chmodSync(join(source, "pages/p.html"), 0o444)
  const { root, files, scripts } = await prepareHtmlProject({ source, output: join(folderOf(), "new") })
  const read = (name: string) => readFileSync(join(root, name), "utf8")
  const inline = `__zr-html-inline-${sha256("pages/p.html").slice(0, 12)}-`
  // The classic script loses its defer, while the module keeps its async. The mapped library loses
  // integrity and crossorigin, and the JSON block stays inline because it is data, not code.
  assert.equal(
    read("pages/p.html").replace(/\n\s*/g, ""),
    `<html><head><script src="../.zr-html/clock.js" data-zr-html-clock=""></script></head><body><img src="../img/a.png?v=2#x" srcset="../a.png 1x,b.png 2x" style="mask: url( ../url.svg )" crossorigin="anonymous"><script src="../.zr-html/libraries/three/build/three.module.js"></script><script src="./${inline}0.js"></script><script type="module" async="" src="./${inline}1.js"></script><script type="application/json">1</script></body></html>`,
  )
  assert.equal(read(`pages/${inline}1.js`), 'import "../js/colour.js"')
  assert.match(read("index.html"), /^<!DOCTYPE html>/)
  // Two come from pages/p.html, the third from the pages of the fixture.
  assert.equal(scripts.length, 3)
  // pages/p.html asks for three.module.js alone; the file that this one needs must come with it.
  assert.ok(files.includes(".zr-html/libraries/three/build/three.core.js"))

  // A child is mounted into the page with the clock, so it keeps its inline script and gets no
  // clock. Its composition address is written from the entry's folder, not from its own: hence
  // ./compositions/ in the match below.
  const nested = '<template><p data-composition-src="深 处.html#a"></p><script>a()</script></template>'
  const composition = folderOf({ ...COMPOSITION, "compositions/card.html": nested, "compositions/深 处.html": "x" })
  const prepared = await prepareHtmlProject({ source: composition, output: folderOf() })
  const child = readFileSync(join(prepared.root, "compositions/card.html"), "utf8")
  assert.match(
    child,
    /<head><template><p data-composition-src="\.\/compositions\/%E6%B7%B1%20%E5%A4%84\.html#a"><\/p><script>a/,
  )

  // The output path lies outside the source by name and inside it once the link is followed. The
  // refusal must come before the folder is made, which the last assertion checks.
  const link = join(folderOf(), "link")
  symlinkSync(source, link)
  await assert.rejects(prepareHtmlProject({ source, output: join(link, "served") }), {
    errorKey: "HTML_FOLDER_HOLDS_WORKS",
  })
  assert.ok(!existsSync(join(source, "served")))
})

test("a page's import map works from where the page is served, with the addons of the shipped three", async () => {
  const map = {
    imports: {
      three: "https://unpkg.com/three@0.160.0/build/three.module.js",
      "three/addons/": "//cdn.jsdelivr.net/npm/three@0.160.0/examples/jsm/",
      "app/": "/src/",
      "/old.js": "./new.js",
      gone: null,
    },
    scopes: { "/src/": { d3: "https://esm.sh/d3" } },
    integrity: { "./new.js": "sha384-a" },
  }
  const source = folderOf({
    "pages/a.html": `<script type="ImportMap">${JSON.stringify(map)}</script><script type="module">import "app/main.js"</script>`,
    "src/main.js": 'import "three/addons/loaders/GLTFLoader.js"; import "./part.js"',
    "src/part.js": "",
  })
  const { root, files, importMaps, report } = await prepareHtmlProject({ source, output: folderOf() })
  const [, text] =
    /<script type="ImportMap">(.*?)<\/script>/.exec(readFileSync(join(root, "pages/a.html"), "utf8")) ?? []
  const libraries = "../.zr-html/libraries/three"
  // The page lies in pages, so /src/ becomes ../src/, in keys of scopes as well. The null entry
  // stays, the integrity section goes, and d3 keeps its address and is the one that still needs
  // the network.
  assert.deepEqual(JSON.parse(text), {
    imports: {
      three: `${libraries}/build/three.module.js`,
      "three/addons/": `${libraries}/examples/jsm/`,
      "app/": "../src/",
      "../old.js": "./new.js",
      gone: null,
    },
    scopes: { "../src/": { d3: "https://esm.sh/d3" } },
  })
  // The digest is that of the rewritten text, as the page serves it; the source's text would give
  // another.
  assert.deepEqual(importMaps, [`sha256-${createHash("sha256").update(text).digest("base64")}`])
  const addons = files.filter(name => name.includes("/jsm/")).map(name => name.split("/jsm/")[1])
  // No source names BufferGeometryUtils.js; it comes along because the loader needs it. The bound
  // below shows that the rest of the addons folder does not.
  assert.ok(addons.includes("loaders/GLTFLoader.js") && addons.includes("utils/BufferGeometryUtils.js"))
  assert.ok(addons.length < 10)
  assert.deepEqual(
    report.externalResources.filter(({ networkRequired }) => networkRequired).map(({ url }) => url),
    ["https://esm.sh/d3"],
  )

  const alone = folderOf({
    "a.html": readFileSync(join(source, "pages/a.html")),
    "src/main.js": 'import "app/part.js"',
    "src/part.js": "",
  })
  const { files: reached } = await htmlProjectFiles(join(alone, "a.html"))
  assert.deepEqual(reached.map(({ relative }) => relative).sort(), ["a.html", "src/main.js", "src/part.js"])
})

test("pages, styles and scripts are read in the charset that they or their page are written in", async () => {
  // latin1 writes each character as one byte, so the \x escapes are exactly the bytes in the file.
  const bytes = (text: string) => Buffer.from(text, "latin1")
  const population = "\xC8\xCB\xBF\xDA"
  // In turn: a declared charset, two byte order marks that go before a contradicting meta, a
  // declaration that doesn't count because it is in a comment, and a label that is unknown. In the
  // commented case \x93 and \x94 must come out as curly quotes.
  const pages: [Buffer, string][] = [
    [bytes(`<meta http-equiv="Content-Type" content="text/html; charset=gb2312"><p>${population}`), "人口"],
    [Buffer.from('\uFEFF<meta charset="utf-16"><p>人口', "utf16le"), "人口"],
    [Buffer.from('\uFEFF<meta charset="gbk"><p>人口'), "人口"],
    [bytes("<!-- <meta charset=gbk> --><p>\x93Caf\xE9\x94"), "“Café”"],
    [Buffer.from('<meta charset="no-such"><p>人口'), "人口"],
  ]
  for (const [page, expected] of pages) {
    const { root } = await prepareHtmlProject({ source: folderOf({ "index.html": page }), output: folderOf() })
    assert.match(readFileSync(join(root, "index.html"), "utf8"), new RegExp(`<p>${expected}</p>`))
  }
  // The page is in gb2312. a.js declares nothing and follows the page, b.js is UTF-8 and must not
  // be garbled by that, and c.css names its own charset.
  const files = {
    "a.js": bytes(`"${population}"`),
    "b.js": '"人口"',
    "c.css": bytes(`@charset "gbk"; /*${population}*/`),
  }
  const { root } = await prepareHtmlProject({
    source: folderOf({ "index.html": pages[0][0], ...files }),
    output: folderOf(),
  })
  for (const name of Object.keys(files)) assert.match(readFileSync(join(root, name), "utf8"), /人口/, name)
})
