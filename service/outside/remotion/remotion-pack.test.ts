/*
 * Builds small projects on disk, inspects, packs or copies them, and compares what comes back. The
 * first tests cover the verdict: which files count, and what a folder or a project that can't be
 * built is told. The next two hold the boundary of what may be read, by trying many ways out of a
 * project. The rest look into the packed module for what must or mustn't be in it, and the last
 * one packs a project, copies it, deletes the original and packs the copy.
 */
import assert from "node:assert/strict"
import { existsSync, readFileSync, rmSync, statSync } from "node:fs"
import { join } from "node:path"
import { test } from "node:test"
import { sentenceOf } from "../../../contracts/failure.ts"
import {
  below,
  type Files,
  link,
  newFolder,
  newProject,
  rootOf,
  STARTER,
  square,
  writeFiles,
} from "./project.fixture.ts"
import { copyExternalRemotionSource, snapshotProjectDirectory } from "./remotion-copy.ts"
import { inspectExternalRemotionProject } from "./remotion-inspect.ts"
import { compileExternalRemotionProject, type PackOptions } from "./remotion-pack.ts"

/**
 * The long budget keeps a slow machine from failing tests that aren't about time. Options are
 * spread after it, so `budgetMs: undefined` takes it away again and leaves the packer to its own
 * default. Diagnostics go into the assertion's message, which would otherwise only say that `ok`
 * was false.
 */
async function packed(folder: string, options?: PackOptions) {
  const result = await compileExternalRemotionProject(folder, { budgetMs: 120_000, ...options })
  assert.ok(result.ok, JSON.stringify(result.diagnostics))
  return result
}

const title = (head: string) => ({ "src/Title.tsx": `${head}\nexport const Title = () => null` })
const codes = (findings: { code: string }[]) => findings.map(({ code }) => code)

test("an inspection judges only what the chosen entry reaches", async () => {
  // Two files register a root, and only src/other.ts leads to the broken one. The manifest starts
  // with a byte order mark, which plain JSON.parse would refuse.
  const folder = newProject({
    "package.json": '\uFEFF{"dependencies": {"remotion": "^4.0.0"}, "devDependencies": {"@remotion/cli": "4.0.1"}}',
    "src/other.ts": `import * as R from "remotion"\nimport "./broken"\nR.registerRoot(() => null)`,
    "src/broken.ts": "const = 1",
    "src/generic.ts": "export const same = <T>(value: T) => <T>value",
    ...title(`import { Sequence, type SequenceProps } from "remotion"\nimport "./generic"\nfetch("x"); Math.random()`),
  })
  // With no entry chosen, every registering file is a starting point, so src/broken.ts is reached
  // through src/other.ts and its mistake is reported next to the ambiguous entry.
  const open = await inspectExternalRemotionProject(folder)
  assert.deepEqual(codes(open.diagnostics), ["CODE_COMPILE_ERROR", "EXTERNAL_ENTRY_INVALID"])
  assert.equal(open.diagnostics[1].hint, "请选择入口：src/index.ts、src/other.ts；CLI 使用 --entry <文件>。")

  // The same folder with an entry: src/other.ts is no longer reached, and neither is the broken
  // file. The remaining warnings belong to the manifest and to src/Title.tsx, in the order in
  // which the inspection found them.
  const chosen = await inspectExternalRemotionProject(folder, { entry: "src/index.ts" })
  assert.deepEqual(chosen.diagnostics, [])
  assert.equal(chosen.entry?.rootSource, "src/Root.tsx")
  assert.deepEqual(codes(chosen.warnings), [
    "EXTERNAL_VERSION_MISMATCH",
    "EXTERNAL_NETWORK_REQUIRED",
    "CODE_FORBIDDEN_API",
  ])
  // A type is gone once the code runs, so it must not be looked for among the framework's exports.
  assert.ok(!chosen.namedImports.some(({ name }) => name === "SequenceProps"))
})

test("a folder that is no project says what it lacks", async () => {
  const empty = newProject({ "src/index.ts": "export {}", "src/Root.tsx": "export {}" })
  // Each case holds the folder, the code of its single diagnostic, and the key of the sentence
  // shown for it. The first three can't be opened at all and share a code, so only the key tells a
  // missing folder from a missing manifest. The last one opens but registers no root.
  const cases = [
    [join(empty, "nowhere"), "EXTERNAL_PROJECT_INVALID", "EXTERNAL_DIRECTORY_INVALID"],
    [join(empty, "src/index.ts"), "EXTERNAL_PROJECT_INVALID", "EXTERNAL_DIRECTORY_INVALID"],
    [join(empty, "src"), "EXTERNAL_PROJECT_INVALID", "EXTERNAL_MANIFEST_MISSING"],
    [empty, "EXTERNAL_ENTRY_INVALID", "EXTERNAL_ENTRY_NONE"],
  ]
  for (const [folder, code, errorKey] of cases) {
    const { diagnostics } = await inspectExternalRemotionProject(folder)
    assert.deepEqual([codes(diagnostics), sentenceOf(diagnostics[0]).errorKey], [[code], errorKey], folder)
  }
})

test("a project that cannot be built says why, with file and line", async () => {
  // Each case holds the files that differ from the starter project, the expected code, and the
  // place as file and line.
  const cases: [Files, string, string][] = [
    [title("\nconst = 1"), "CODE_COMPILE_ERROR", "src/Title.tsx:2"],
    [{ "src/index.ts": `${STARTER["src/index.ts"]}\nconst = 1` }, "CODE_COMPILE_ERROR", "src/index.ts:4"],
    [title(`import "./gone"`), "CODE_IMPORT_FORBIDDEN", "src/Title.tsx:1"],
    [title(`import "fs"`), "CODE_IMPORT_FORBIDDEN", "src/Title.tsx:1"],
    [title(`import "@remotion/paths"`), "EXTERNAL_DEPENDENCY_MISSING", "src/Title.tsx:1"],
    [title(`import { Novelty } from "remotion"; Novelty()`), "EXTERNAL_REMOTION_EXPORT_MISSING", "src/Title.tsx:1"],
    [
      { ...title(`import "./a.css"`), "src/a.css": "\na { background: url(http://a.b/c.png) }" },
      "CODE_IMPORT_FORBIDDEN",
      "src/a.css:2",
    ],
  ]
  for (const [files, code, place] of cases) {
    const { diagnostics } = await compileExternalRemotionProject(newProject(files))
    // Compares the whole list, so one mistake must give one finding: a file that fails to parse,
    // for instance, must not be reported a second time by a later step.
    assert.deepEqual(
      diagnostics.map(found => [found.code, `${found.file}:${found.line}`]),
      [[code, place]],
    )
  }
})

test("nothing outside the readable root gets into a module, whichever way leads there", async () => {
  // Written into the folder above the project. These files really exist there, so a refusal can't
  // be due to a file that isn't found.
  const outside = { "secret.js": "console.log('SECRET')", "base.json": {}, "secret.svg": "SECRET", "kit/index.js": "" }
  const kit = (code: string) => ({ ...title(`import "kit"`), "node_modules/kit/index.js": code })
  // Each way is a project with one path that leads out: by a specifier, a link, the compiler's
  // configuration, a package, a style sheet or the public folder. Whoever adds another way of
  // resolving files should add it here.
  const ways: Record<string, Files> = {
    relative: title(`import "../../secret.js"`),
    link: { ...title(`import "./near.js"`), "src/near.js": link("../../secret.js") },
    alias: { ...title(`import "@/secret"`), "tsconfig.json": { compilerOptions: { paths: { "@/*": ["../*"] } } } },
    baseUrl: { ...title(`import "secret"`), "tsconfig.json": { compilerOptions: { baseUrl: ".." } } },
    extended: { "tsconfig.json": { extends: "../base.json" } },
    linkedConfig: { "tsconfig.json": link("../base.json") },
    pattern: title(`import("../../" + location.hash + ".js")`),
    linkedPackage: { ...title(`import "kit"`), "node_modules/kit": link("../../kit") },
    fromPackage: kit(`require("../../../secret.js")`),
    linkInPackage: { ...kit(`require("./near.js")`), "node_modules/kit/near.js": link("../../../secret.js") },
    browserField: {
      ...kit(`require("other")`),
      "node_modules/kit/package.json": { browser: { other: "../../../secret.js" } },
    },
    sheet: { ...title(`import "./a.css"`), "src/a.css": "a { background: url(../../secret.svg) }" },
    importedSheet: {
      ...title(`import "./a.css"`),
      "src/a.css": `@import "b.css";`,
      "src/b.css": link("../../secret.js"),
    },
    tailwindSheet: { ...title(`import "./a.css"`), "src/a.css": `@import "tailwindcss"; @import "../../secret.js";` },
    publicFile: { "public/a.svg": link("../../secret.svg") },
    publicFolder: { public: link("../kit") },
  }
  for (const [way, files] of Object.entries(ways)) {
    const folder = newProject(files)
    writeFiles(join(folder, ".."), outside)
    const { ok, diagnostics } = await compileExternalRemotionProject(folder)
    assert.ok(!ok, way)
    // A failure alone would prove little, as a mistyped path fails too. The message must say that
    // the path leaves the readable range.
    assert.match(diagnostics[0].message, /越出/, way)
  }

  // A comment that names a source map is no import. With source maps on, such a comment in the
  // project's code, a package or a style sheet must neither be followed out of the project nor
  // make the packing fail.
  const comment = "/*# sourceMappingURL=/etc/hostname */"
  const packageFile = { "node_modules/kit/index.js": `module.exports = "kit"\n${comment}` }
  const sheet = { "src/a.css": `a { color: red } ${comment}` }
  const folder = newProject({
    ...title(`import kit from "kit"\nimport "./a.css"\nconsole.log(kit)\n${comment}`),
    ...packageFile,
    ...sheet,
  })
  assert.match((await packed(folder, { sourceMap: true })).code, /"kit"/)
})

test("a project in a repository reads none of its hidden files, and nothing of a home folder that is one", async t => {
  const home = process.env.HOME
  t.after(() => {
    process.env.HOME = home
  })
  // These lie in the folder above the project, which the test makes a repository: one plain file,
  // two in a hidden folder, and a picture in a folder that isn't hidden.
  const above = { "keys.json": ["SECRET"], ".ssh/id_rsa": "SECRET", ".ssh/id.json": ["SECRET"], "art/a.svg": "SECRET" }
  const keys = (path: string): Files => title(`import keys from "${path}"\nconsole.log(keys)`)
  const alias = { "tsconfig.json": { compilerOptions: { paths: { "@/*": ["../.ssh/*"] } } } }
  const ways: [way: string, files: Files, isForRepositories?: boolean][] = [
    ["a file beside", keys("../../keys.json"), true],
    ["a hidden file", keys("../../.ssh/id.json")],
    ["an alias", { ...keys("@/id.json"), ...alias }],
    ["a link", { ...keys("./id.json"), "src/id.json": link("../../.ssh/id.json") }],
    ["a package", { ...keys("kit/id.json"), "node_modules/kit": link("../../.ssh") }],
    ["a style sheet", { ...title(`import "./a.css"`), "src/a.css": "a { background: url(../../.ssh/id_rsa) }" }],
    ["the public folder", { public: link("../.ssh") }],
    ["a public folder that isn't hidden", { public: link("../art") }],
  ]
  // Every way is tried twice, first with the repository somewhere else than the home folder and
  // then with the repository being the home folder.
  for (const isHome of [false, true]) {
    for (const [way, files, isForRepositories] of ways) {
      const folder = newProject(files)
      const top = writeFiles(join(folder, ".."), { ".git/HEAD": "", ...above })
      process.env.HOME = isHome ? top : home
      const { ok, diagnostics } = await compileExternalRemotionProject(folder)
      // Of the sixteen runs only one may succeed: the plain file beside the project, in a
      // repository that isn't a home folder. The public folder may not lead out of the project
      // even to a folder that isn't hidden.
      assert.equal(ok, !isHome && isForRepositories === true, `${way}: ${JSON.stringify(diagnostics)}`)
    }
  }
})

test("style sheets and media come along; a sheet that isn't there is left out with a warning", async () => {
  // The sheet `mood-board` exists nowhere, while `kit/kit.css` does. The picture has its ending in
  // capitals and the font's address carries a query, two spellings that are easily lost on the
  // way.
  const folder = newProject({
    ...title(`import "./index.css"\nimport logo from "./LOGO.SVG"\nconsole.log(logo)`),
    "src/LOGO.SVG": square("red"),
    "src/index.css": `@import "mood-board";\n@import "kit/kit.css";\n@font-face { font-family: a; src: url(a.woff2?v=1) }`,
    "src/a.woff2": "font",
    "node_modules/kit/kit.css": ".of-the-kit { color: red }",
  })
  const { code, emittedAssets, report, sha256 } = await packed(folder)
  // Emitted names begin with capitals and digits that depend on the content, so the expression
  // leaves only the ending: ABC123.SVG would give ".SVG". Capitals sort before small letters,
  // which puts it ahead of ".woff2".
  assert.deepEqual(emittedAssets.map(({ name }) => /^[A-Z0-9]+(\..+)/.exec(name)?.[1]).sort(), [".SVG", ".woff2"])
  assert.match(code, /\.of-the-kit.*\.woff2\?v=1/)
  // Neither the internal marker nor the import that was left out may remain in the module.
  assert.doesNotMatch(code, /__quenlomir_external_import__|@import \\"mood/)
  assert.match(report.warnings[0].message, /mood-board/)
  // Packing the same files again must give the same hash.
  assert.equal((await packed(folder)).sha256, sha256)
})

test("a project's own sources run as while somebody works on them, its packages as in production", async () => {
  const { code } = await packed(
    newProject({
      ...title(`import kit from "kit"\nconsole.log(kit, process.env.NODE_ENV)`),
      "node_modules/kit/index.js": `export default ["kit", process.env.NODE_ENV]`,
    }),
  )
  // In the package the variable is replaced by a literal while packing, but the project's code
  // still reads it when it runs. That is why the two checks look for different shapes.
  assert.match(code, /\["kit", "production"\]/)
  assert.match(code, /NODE_ENV: "development".*console\.log\(\w+, process\w*\.env\.NODE_ENV\)/s)
})

test("a package of 2,000 files packs within the budget", async () => {
  // Each icon calls `make` at the top of its module, which a bundler must normally keep.
  // `sideEffects: false` allows it to drop the icons that nobody imports, and `crypto: false`
  // stands for a Node module that the package does without in a browser.
  const icons = Array.from({ length: 2000 }, (_, i) => `Icon${i}`)
  const folder = newProject({
    ...title(`import { Icon7 } from "icons"\nconsole.log(Icon7)`),
    ...below("node_modules/icons", {
      "package.json": { sideEffects: false, browser: { crypto: false } },
      "index.js": icons.map(name => `export { default as ${name} } from "./${name}.js"`).join("\n"),
      "make.js": `import "crypto"\nimport { forwardRef } from "react"\nexport default name => forwardRef(() => name)`,
      ...Object.fromEntries(
        icons.map(name => [`${name}.js`, `import make from "./make.js"\nexport default make("${name}!")`]),
      ),
    }),
  })
  // Takes the long budget of the helper away, since the time is what is being tested here.
  const { code } = await packed(folder, { budgetMs: undefined })
  // The exclamation mark is only in the texts given to `make`, so the match counts icons whose
  // code was kept and not mere export names.
  assert.deepEqual(code.match(/Icon\d+!/g), ["Icon7!"])
})

test("the project's own copy of the framework is packed only for a name that the engine lacks", async () => {
  const own = below("node_modules/remotion", {
    "package.json": { version: "4.0.528" },
    "dist/esm/index.mjs": `window.remotion_imported = "OWN COPY"\nconst Novelty = 1, Internals = {}\nexport { Novelty, Internals }`,
  })
  // Here the name that the engine lacks is used only in a file that the entry doesn't reach, which
  // is no reason to pack the copy.
  assert.doesNotMatch(
    (await packed(newProject({ ...own, "src/unused.ts": `export { Novelty } from "remotion"` }))).code,
    /OWN COPY/,
  )
  const { code } = await packed(
    newProject({ ...own, ...title(`import { Novelty } from "remotion"\nconsole.log(Novelty)`) }),
  )
  // The copy assigns its version to `window.remotion_imported`; in the packed module that
  // assignment appears on a `.version` member instead. Finding it shows both that the copy was
  // packed and that the assignment was redirected.
  assert.match(code, /\.version = "OWN COPY"/)
})

test("the copy of a project inside an application packs to the same module when the original is gone", async () => {
  const store = "node_modules/.pnpm/kit@1/node_modules/kit"
  // The project reaches out of its folder in three ways: an alias set in the repository's
  // tsconfig.json, a linked workspace package, and a package behind a link into a store. It also
  // imports from `dist`, a folder of made files, and holds a review file that is no part of the
  // film.
  const repository = newFolder({
    ".git/HEAD": "",
    "tsconfig.json": `{ // as editors write it\n "compilerOptions": { "paths": { "@/*": ["./lib/*"], }, }, }`,
    "lib/brand.ts": `export const brand = "Tide"`,
    "lib/unused.ts": "",
    [`${store}/index.js`]: "export default 1",
    "packages/ui/package.json": { name: "@film/ui", main: "src/ui.ts" },
    "packages/ui/src/ui.ts": `export const ui = "Kelp"`,
    "node_modules/@film/ui": link("../../packages/ui"),
    ...below("apps/video", {
      ...STARTER,
      "src/Root.tsx": rootOf(
        "{brand}{kit}{ui}",
        `import { brand } from "@/brand"\nimport kit from "kit"\nimport { ui } from "@film/ui"\nimport "../dist/made.js"`,
      ),
      "dist/made.js": "console.log(1)",
      "node_modules/kit": link(`../../../${store}`),
      "public/a.svg": square("red"),
      "video-review.json": {},
    }),
  })
  const project = join(repository, "apps/video")
  const original = await packed(project)
  const snapshot = join(newFolder(), "source")
  // `inputs` tells the copy which files the packing used, so what lies outside the project's
  // folder comes along only if it was needed.
  const { projectDir } = await copyExternalRemotionSource(project, snapshot, original.inputs)
  // A copy inside the repository that it is taken from is refused.
  await assert.rejects(copyExternalRemotionSource(project, join(repository, "copy")), { code: "EXTERNAL_COPY_NESTED" })
  // Added only now, after the good copy was made: a link from `src` back to the project's own
  // folder, which a copy that follows links would walk through without end.
  writeFiles(project, { "src/circle": link("..") })
  await assert.rejects(copyExternalRemotionSource(project, snapshot), { code: "CODE_IMPORT_FORBIDDEN" })
  // With the original gone, a link or path in the copy that still pointed back to it would make
  // the packing below fail.
  rmSync(repository, { recursive: true })

  assert.equal(await snapshotProjectDirectory(snapshot), projectDir)
  assert.deepEqual(JSON.parse(readFileSync(join(snapshot, "package.json"), "utf8")).workspaces, ["apps/video"])
  // The library file that nobody imports and the review file must both have stayed behind.
  assert.ok(!["lib/unused.ts", "apps/video/video-review.json"].some(name => existsSync(join(snapshot, name))))
  // The copy keeps the time of a public file, which is part of what a packing reports about it.
  // The tolerance of a millisecond allows for rounding by the file system.
  assert.ok(Math.abs(statSync(join(projectDir, "public/a.svg")).mtimeMs - original.staticFiles[0].lastModified) < 1)
  assert.equal((await packed(projectDir)).sourceSha256, original.sourceSha256)
  // The snapshot's own file says where the project lies within it. A value that leads above the
  // snapshot must be refused, not followed.
  writeFiles(snapshot, { ".quenlomir-project.json": { project: ".." } })
  await assert.rejects(snapshotProjectDirectory(snapshot), { message: "工程快照路径越界" })
})
