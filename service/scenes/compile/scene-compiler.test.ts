/*
 * Compiles small scene sources and checks both what the compiler reports and how the bundle
 * behaves when it runs. Sources go through compiled or refused, which insist on success or failure
 * and return the result or its diagnostics; load then imports the code in this process, with
 * globalThis.__quenlomir playing the page that supplies libraries and the clock. Installed
 * packages are imitated by folders from folderWith. Environment, globals and folders are shared by
 * the tests in this process, so a hook clears them after each one.
 */
import assert from "node:assert/strict"
import { spawnSync } from "node:child_process"
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, test } from "node:test"
import { pathToFileURL } from "node:url"
import { build, type PluginBuild } from "esbuild"
import { seeded } from "../../../packages/scene/index.ts"
import {
  type CompileOptions,
  compileSceneCode,
  sceneCodeCompileBudgetMs,
  sceneCodePlugin,
  wasmGuard,
} from "./scene-compiler.ts"

const folders: string[] = []

afterEach(() => {
  delete process.env.PXN_SCENE_COMPILE_BUDGET_MS
  delete (globalThis as any).__quenlomir
  // splice empties the list while handing over its folders, so the next run of the hook doesn't
  // meet them again.
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true })
})

/**
 * Names may contain slashes; the folders between are made as needed. A plain list of paths is
 * enough for a whole node_modules tree.
 */
function folderWith(files: Record<string, string | Uint8Array>): string {
  const folder = mkdtempSync(join(tmpdir(), "scene-compiler-"))
  folders.push(folder)
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), content)
  }
  return folder
}

async function compiled(source: string, options?: CompileOptions) {
  const result = await compileSceneCode(source, options)
  // Narrows the result to the successful form for the callers, and prints the diagnostics when
  // there are any.
  assert.ok(result.ok, JSON.stringify(result))
  return result
}

async function refused(source: string, options?: CompileOptions) {
  const result = await compileSceneCode(source, options)
  assert.ok(!result.ok)
  return result.diagnostics
}

/** Evaluates a bundle as the page would for a scene. */
function load(code: string, scene = "s1"): Promise<any> {
  // Each call writes to a new folder, so the module has a new URL and is evaluated again instead
  // of coming from Node's import cache. The .mjs ending makes Node read it as an ES module, and
  // the query tells it which scene it runs for.
  const file = join(folderWith({ "scene.mjs": code }), "scene.mjs")
  return import(`${pathToFileURL(file).href}?scene=${scene}`)
}

test("makes a module that takes its libraries from the page", async () => {
  const scene = await compiled(
    `import p5 from "p5"
     import { useState } from "react"
     import { clamp, type SceneInput } from "@quenlomir/scene"
     export default (props: SceneInput) => <b title="你好">{clamp(props.frame)}{useState(p5)}</b>`,
    { sourceMap: true },
  )
  assert.deepEqual(scene.imports, ["p5", "react", "react/jsx-runtime"])
  assert.deepEqual(scene.libraries, ["p5"])
  assert.deepEqual([scene.packages, scene.wasm], [[], false])
  // The size is in UTF-8 bytes, not in characters: 你好 counts as 6, while its string length is 2.
  assert.equal(scene.bytes, Buffer.byteLength(scene.code))
  assert.match(scene.code, /你好/)
  assert.ok(JSON.parse(scene.sourceMap!).sources.includes("scene.tsx"))

  // No page object exists yet, so the library is missed while the module is evaluated, before any
  // component is called.
  await assert.rejects(load(scene.code), { message: "CODE_LIBRARY_UNAVAILABLE: 宿主未加载 p5" })
  // The __esModule mark makes a default import read the default member instead of the whole
  // object. Freezing makes a write to a library throw.
  const library = (members: object) => Object.freeze({ __esModule: true, ...members })
  ;(globalThis as any).__quenlomir = {
    libs: {
      react: library({ useState: (value: unknown) => [value] }),
      "react/jsx-runtime": library({ jsxs: (...element: unknown[]) => element }),
      p5: library({ default: "sketch" }),
    },
  }
  const { default: Scene } = await load(scene.code)
  // clamp(9) gives 1, and the useState stub wraps its argument, so "sketch" comes back as
  // ["sketch"]. Two children make JSX call jsxs, which returns its arguments as they came.
  assert.deepEqual(Scene({ frame: 9 }), ["b", { title: "你好", children: [1, ["sketch"]] }])
})

test("packs what the scene's folder has installed, and only that", async () => {
  // The browser entry of waves maps server.js to false, which leaves it empty, so its import of fs
  // does no harm. files.js imports fs without such an entry and serves as a refused case further
  // down.
  const packageDir = folderWith({
    "package.json": '{"dependencies": {"waves": "1", "p5.ink": "1", "far": "1", "gone": "1"}}',
    "node_modules/waves/package.json": '{"main": "index.js", "type": "module", "browser": {"./server.js": false}}',
    "node_modules/waves/index.js":
      'import "./server.js"; import React from "react"; import { deep } from "@deep/one"; import bytes from "./a.wasm"\n' +
      "export const waves = [React, deep, WebAssembly.validate(bytes), WebAssembly.instantiateStreaming]",
    "node_modules/waves/a.wasm": Uint8Array.from([0, 97, 115, 109, 1, 0, 0, 0]),
    "node_modules/waves/server.js": 'import "fs"\n//# sourceMappingURL=server.js.map',
    "node_modules/waves/files.js": 'import "fs"',
    "node_modules/waves/query.js": 'import "./a.wasm?url"',
    "node_modules/@deep/one/index.js": "exports.deep = typeof window",
    "node_modules/p5.ink/package.json": '{"main": "index.js", "type": "module"}',
    "node_modules/p5.ink/index.js": "p5.prototype.ink = () => 'ink'\nexport {}",
    "elsewhere/index.js": "export default 1",
  })
  // The link stands in node_modules, but its target lies outside, so far must be refused although
  // the manifest names it.
  symlinkSync(join(packageDir, "elsewhere"), join(packageDir, "node_modules/far"))

  const scene = await compiled('import { waves } from "waves"; import "p5.ink"; export default () => waves', {
    packageDir,
  })
  assert.deepEqual(scene.packages, ["@deep/one", "p5.ink", "waves"])
  // p5 is listed although nothing imports it: p5.ink uses it as a global, and that use has to
  // become an import from the page.
  assert.deepEqual([scene.imports, scene.libraries, scene.wasm], [["p5", "react"], ["p5"], true])
  assert.ok(scene.inputs.some(path => path.endsWith("node_modules/waves/a.wasm")))
  // Paths of the machine must not reach the bundle, neither in full nor as steps upward.
  assert.ok(!scene.code.includes(packageDir) && !scene.code.includes(".."))
  class P5 {}
  ;(globalThis as any).__quenlomir = {
    libs: { react: { __esModule: true, default: "React" }, p5: { __esModule: true, default: P5 } },
  }
  // The four values are React from the page, typeof window as a string, the validated WASM bytes,
  // and instantiateStreaming, which the guard sets to undefined so that libraries fall back to the
  // bytes they carry.
  assert.deepEqual((await load(scene.code)).default(), ["React", "undefined", true, undefined])
  // The import of p5.ink has no names and matters for its effect alone: it must run, and on the
  // page's own class.
  assert.equal((P5.prototype as any).ink(), "ink")

  const cases = [
    ["waves/files.js", /CODE_IMPORT_FORBIDDEN 导入了 Node.js 内置模块 fs；/],
    ["waves/query.js", /CODE_WASM_FORBIDDEN .\/a.wasm\?url（WASM/],
    ["far", /CODE_IMPORT_FORBIDDEN far 必须安装在幕代码目录的 node_modules 里/],
    ["gone", /CODE_IMPORT_FORBIDDEN gone 没有安装/],
  ] as const
  for (const [specifier, expected] of cases) {
    // The leading line break puts the import on the second line. A numeric line shows that a
    // refusal is tied to a place in the scene.
    const [{ code, message, line }] = await refused(`\nimport "${specifier}"; export default 1`, { packageDir })
    assert.match(`${code} ${message}`, expected)
    assert.equal(typeof line, "number")
  }
})

test("packs no file from outside the installed packages, however it is reached", async () => {
  // Two files hold the marker text: one outside the code folder, and one inside it but not in
  // node_modules. Each module of kit reaches for one of them by another route, except words.js,
  // which stays within its package.
  const root = folderWith({
    "private/key.json": '"SECRET"',
    "code/package.json": '{"dependencies":{"kit":"1"}}',
    "code/notes.json": '"SECRET"',
    "code/node_modules/kit/package.json": '{"browser":{"./mapped.js":"../../notes.json"}}',
    "code/node_modules/kit/pattern.js": 'export default name => import("../../../private/" + name + ".json")',
    "code/node_modules/kit/text.js": 'export { default } from "../../notes.json" with { type: "text" }',
    "code/node_modules/kit/remapped.js": 'export { default } from "./mapped.js"',
    "code/node_modules/kit/linked.js": 'export { default } from "./links/key.json"',
    "code/node_modules/kit/links.js": 'export default name => require("./links/" + name + ".json")',
    "code/node_modules/kit/words.js": 'export default name => require("./words/" + name + ".json")',
    "code/node_modules/kit/words/en.json": '"tide"',
  })
  const packageDir = join(root, "code")
  mkdirSync(join(packageDir, "node_modules/kit/links"))
  // The path lies inside the package and only its target is outside, so a check of the path as
  // written would let it through.
  symlinkSync(join(root, "private/key.json"), join(packageDir, "node_modules/kit/links/key.json"))
  const from = (file: string) => `import value from "kit/${file}.js"\nexport default () => value`
  // The first two cases are patterns in the scene itself, the second of them in a scene without a
  // package folder. The rest import a module of kit that does the reaching.
  const cases: [string, CompileOptions][] = [
    ['export default name => require("../private/" + name + ".json")', { packageDir }],
    ['export default name => require("./config/" + name + ".json")', {}],
    ...["pattern", "text", "remapped", "linked", "links"].map(file => [from(file), { packageDir }] as [string, object]),
  ]
  for (const [source, options] of cases) {
    const codes = (await refused(source, options)).map(({ code }) => code)
    // The whole list is compared, so each case must give one finding and no other beside it.
    assert.deepEqual(codes, ["CODE_IMPORT_FORBIDDEN"], source)
  }
  // The counterpart: a pattern that stays within its package is still packed, so patterns as such
  // aren't refused.
  assert.match((await compiled(from("words"), { packageDir })).code, /tide/)
})

test("a comment that names a source map reads no file of the machine", async () => {
  const root = folderWith({ id_rsa: "SECRET KEY", "code/package.json": '{"dependencies":{"kit":"1"}}' })
  const packageDir = join(root, "code")
  mkdirSync(join(packageDir, "node_modules/kit"), { recursive: true })
  // Here the name in the comment is harmless, index.js.map beside the code, and the link behind it
  // leads out.
  symlinkSync(join(root, "id_rsa"), join(packageDir, "node_modules/kit/index.js.map"))
  const comments = [`//# sourceMappingURL=${root}/id_rsa`, `/*# sourceMappingURL=file://${root}/id%5Frsa */`]
  // Four comments, each placed once in the scene and once in the library, make eight compiles. The
  // forms differ: an absolute path, a file URL with an escaped character, the older //@ with a
  // relative path, and the linked neighbour.
  for (const comment of [...comments, "//@ sourceMappingURL=../id_rsa", "//# sourceMappingURL=index.js.map"]) {
    writeFileSync(join(packageDir, "node_modules/kit/index.js"), `export default 1\n${comment}`)
    for (const source of [`export default () => 1\n${comment}`, 'import kit from "kit"\nexport default () => kit']) {
      // sourceMap has to be on, because esbuild follows such comments only when it makes a map.
      await compiled(source, { packageDir, sourceMap: true })
    }
  }
})

test("the inner imports of a package are not each resolved a second time", async () => {
  const names = Array.from({ length: 50 }, (_, index) => `icon${index}`)
  const icon = (name: string) => `import draw from "../draw.js"\nimport "pen"\nexport default draw("${name}")`
  const packageDir = folderWith({
    "package.json": '{"dependencies":{"icons":"1"}}',
    "node_modules/pen/index.js": "",
    "node_modules/icons/package.json": '{"sideEffects":false}',
    "node_modules/icons/draw.js": "export default name => name",
    "node_modules/icons/index.js": names
      .map(name => `export { default as ${name} } from "./all/${name}.js"`)
      .join("\n"),
    ...Object.fromEntries(names.map(name => [`node_modules/icons/all/${name}.js`, icon(name)])),
  })
  const plugin = sceneCodePlugin({ packageDir, packages: new Set(["icons"]), used: new Set(), guardFile: wasmGuard() })
  const asked: string[] = []
  // Wraps the plugin's setup and hands it a bundler whose resolve notes the path before passing it
  // on. Only resolutions that the plugin itself asks for are counted, not those esbuild does
  // alone.
  const setup = (bundler: PluginBuild) =>
    plugin.setup({
      ...bundler,
      resolve(path, options) {
        asked.push(path)
        return bundler.resolve(path, options)
      },
    })
  const stdin = { contents: 'export { icon7 } from "icons"', resolveDir: packageDir }
  const { outputFiles } = await build({ stdin, bundle: true, write: false, plugins: [{ ...plugin, setup }] })
  // sideEffects false lets esbuild drop the icons that aren't exported, so one of the fifty
  // remains.
  assert.deepEqual(outputFiles[0].text.match(/"icon\d+"/g), ['"icon7"'])
  // Each icon file imports pen, yet it is asked for once, and the relative paths ./all/ and
  // ../draw.js don't appear. Asking for each of them would make large icon libraries slow.
  assert.deepEqual(asked, ["icons", "pen"])
})

test("packed libraries find the scene's own time and chance", async () => {
  const packageDir = folderWith({
    "package.json": '{"dependencies": {"dice": "1"}}',
    "node_modules/dice/index.js":
      "export const born = [Math.random(), Date.now()]; export const roll = () => Math.random()",
  })
  const { code } = await compiled('import * as dice from "dice"; export default () => dice', { packageDir })
  const page = globalThis as any
  // The first number of the generator for a key, which is what Math.random must give when a draw
  // starts from that key.
  const first = (key: string) => seeded(key)()
  // Another scene's frame is on the clock while this one's module arrives.
  page.__quenlomir = { clock: { key: "s1:40", frame: 40, fps: 30 } }
  const dice = (await load(code, "s2")).default()
  // What runs while the module loads is seeded with "module-init" and gets a fixed time. Taking
  // the clock's s1:40 instead would make the values depend on which frame happened to be drawn.
  assert.deepEqual(dice.born, [first("module-init"), Date.UTC(2026, 0, 1)])
  page.__quenlomir.clock = { key: "s2:3", frame: 3, fps: 30 }
  // Once the clock stands on this scene, a call draws from the key of its frame, and the draw made
  // during loading doesn't shift it.
  assert.equal(dice.roll(), first("s2:3"))
})

test("checks without bundling when there are no packages", async () => {
  const source = 'import { clamp } from "@quenlomir/scene"; export default () => <b>{clamp(1)}</b>'
  const { code, imports, inputs, wasm } = await compiled(source, { validateOnly: true })
  // The import stays as written and no inputs are listed, which shows that nothing was bundled.
  assert.match(code, /from "@quenlomir\/scene"/)
  assert.deepEqual([imports, inputs, wasm], [[], [], false])
  // The second a stands at offset 11 of its line, told as column 12.
  const [finding] = await refused("let a; let a; export default a", { validateOnly: true })
  assert.deepEqual(
    [finding.code, finding.line, finding.column, finding.file],
    ["CODE_COMPILE_ERROR", 1, 12, "scene.tsx"],
  )
})

test("holds a bundle to 8 MB", async () => {
  const scene = (length: number) => `export default "${"a".repeat(length)}"`
  // The size of an empty scene is what the bundle adds around the text. Each further letter is one
  // byte, so the lengths below hit the limit exactly and then pass it by one.
  const frame = (await compiled(scene(0))).bytes
  assert.equal((await compiled(scene(8 * 1048576 - frame))).bytes, 8 * 1048576)
  const [finding] = await refused(scene(8 * 1048576 - frame + 1))
  assert.equal(finding.code, "CODE_BUNDLE_TOO_LARGE")
  assert.match(finding.message, /^编译产物 8\.00 MB，超过 8 MB 上限；最大的部分：幕源码 8\.00 MB$/)
  // The exact counts tell what the message can't: both of its sizes round to 8.00 MB.
  assert.deepEqual([finding.bytes, finding.limitBytes], [8388609, 8388608])
})

test("gives up when the time is over", async () => {
  // The values fit 120000 ms divided by the number of cores, held between 15000 and 45000: 6 cores
  // give 20000, 4 give 30000, 64 would give 1875 and are raised to 15000.
  assert.deepEqual([64, 8, 6, 4, 1, 0].map(sceneCodeCompileBudgetMs), [15000, 15000, 20000, 30000, 45000, 45000])
  // Zero, negative and unreadable values fall back to the budget for 8 cores, while a fraction of
  // a millisecond is accepted.
  for (const [value, budget] of [
    ["0", 15000],
    ["-5", 15000],
    ["soon", 15000],
    ["0.5", 0.5],
  ] as const) {
    process.env.PXN_SCENE_COMPILE_BUDGET_MS = value
    assert.equal(sceneCodeCompileBudgetMs(8), budget)
  }
  // The loop leaves 0.5 in the environment, and this compile relies on it. The one after it passes
  // its own budget, which must win over that value. Node runs a timer beyond 2147483647 ms after 1
  // ms, so 1e12 also shows that a huge budget doesn't end at once.
  const [finding] = await refused("export default 1")
  assert.deepEqual([finding.code, finding.budgetMs], ["CODE_COMPILE_TOO_HEAVY", 0.5])
  // What was given up leaves the compiler usable.
  await compiled("export default 1", { budgetMs: 1e12 })
})

test("starts its bundler anew when that has ended", async () => {
  // Has to come first, so that a bundler process is running when pgrep looks for one.
  await compiled("export default 1")
  // Restricted to children of this process, so that other esbuild processes on the machine are
  // left alone.
  const { stdout } = spawnSync("pgrep", ["-P", `${process.pid}`, "esbuild"], { encoding: "utf8" })
  for (const pid of stdout.trim().split("\n")) process.kill(Number(pid), "SIGKILL")
  // Bundling and checking are separate paths, and both must work after the process has been
  // killed.
  await compiled("export default 2")
  await compiled("export default 3", { validateOnly: true })
})
