/*
 * Runs the scan of scene modules on short sources and compares whole results, so that a surplus
 * finding fails a test as surely as a lacking one. Most tests are tables whose rows hold an input
 * and what must come of it. The sources are text for scanSceneCode and are not run; importVerdict
 * is also asked directly. The last test alone touches the disk, in a temporary folder that it
 * removes.
 */
import assert from "node:assert/strict"
import { mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import { declaredPackages, importVerdict, scanSceneCode } from "./scene-code.ts"

/**
 * The line break ends a case that has no semicolon of its own, and the default export keeps
 * CODE_DEFAULT_EXPORT_MISSING out of the expected lists.
 */
const SCENE = "\nexport default () => null"
/** What a scene is refused for, in order. */
const apis = (code: string) => scanSceneCode(code + SCENE).map(({ api, code }) => api ?? code)

test("refuses clocks, chance, network and storage wherever they are bindings", () => {
  // A row is a source and then the names it must be refused for; a row with nothing after the
  // source must pass. A computed access keeps just the object's name: `window['fetch']()` gives
  // "window", while `window.fetch()` gives "window.fetch".
  const cases: [string, ...string[]][] = [
    ["Date.now(); new Date(1); Date?.parse(''); x instanceof Date", "Date.now", "new Date", "Date.parse", "Date"],
    ["const { now } = Date; const Date = 1; f({ fetch })", "Date", "Date", "fetch"],
    ["window.fetch(); window['fetch'](); (globalThis).x; typeof self", "window.fetch", "window", "globalThis", "self"],
    ["class A extends Date {}; function f(performance) {}", "Date", "performance"],
    ["const { Date: d, a: { fetch } } = x; ({ [Date]: 1 })", "fetch", "Date"],
    ["D\\u0061te.now(); <Date.Provider/>", "Date.now", "Date.Provider"],
    ["import Date, { fetch as a, b as fetch } from 'react'", "Date"],
    ["eval('1'); new Worker('x'); localStorage.a = 1", "eval", "new Worker", "localStorage.a"],
    // Names that lead to no binding
    ["x.Date; x = { Date: 1, performance() {}, get fetch() { return 1 } }; enum E { Date }"],
    ["class A { Date = 1; performance() {} }; <a fetch={1}/>; fetch: for (;;) break fetch; export { x as Date }"],
    ["let a: Date; type B = typeof Date; interface C { at: Date }; f<Date>(x as Date); class D implements Date {}"],
    // Math and WebAssembly by their members
    ["Math.max(1); Math['PI']; Math.random(); Math['random']()", "Math.random", "Math.random"],
    [
      "Math[key]; const { random } = Math; const m = Math; f(Math); (Math).max(1)",
      ..."Math ".repeat(5).trim().split(" "),
    ],
    ["WebAssembly.instantiate(bytes); new WebAssembly.Module(bytes)"],
    ["WebAssembly.instantiateStreaming(fetch('x'))", "WebAssembly.instantiateStreaming", "fetch"],
    ["const { compileStreaming } = WebAssembly", "WebAssembly"],
    ["import('react'); import.meta.url", "import()", "import.meta"],
  ]
  for (const [code, ...expected] of cases) assert.deepEqual(apis(code), expected, code)
})

test("says what to change and where", () => {
  const source = 'import a from "react"\n\n// why\nimport b from "./b"\nconst t = 1, now =\n  Date.now()'
  assert.deepEqual(scanSceneCode(source), [
    {
      code: "CODE_IMPORT_FORBIDDEN",
      message: "第 4 行导入了相对路径 ./b",
      hint: "辅助函数写在同一文件里。",
      line: 4,
      api: "import ./b",
    },
    {
      code: "CODE_FORBIDDEN_API",
      message: "第 6 行使用了 Date.now（系统时间）",
      hint: "幕代码只能用 frame/fps/sentences/progress 计算画面；需要伪随机请用 seeded(props.seed)，需要时间请用 props.frame。",
      line: 6,
      api: "Date.now",
    },
    {
      code: "CODE_DEFAULT_EXPORT_MISSING",
      message: "幕代码缺少默认导出组件",
      hint: "用 `export default function Scene(props: SceneInput) { ... }` 导出本幕组件。",
      line: null,
    },
  ])

  // A tree with a hole proves nothing else.
  const [broken, ...others] = scanSceneCode("Date.now()\r\nconst 字 = '😀', b = ;", "scenes/a.tsx")
  // `\r\n` counts as one line break, and columns count UTF-16 units from 1: the emoji takes two,
  // which puts the stray semicolon at 21 and not at 20. `Date.now()` on the first line goes
  // unreported.
  assert.deepEqual(
    [broken.code, broken.line, broken.column, broken.file],
    ["CODE_COMPILE_ERROR", 2, 21, "scenes/a.tsx"],
  )
  assert.deepEqual(others, [])
})

test("judges imports in the order of the rules", () => {
  const declared = new Set(["d3-shape", "three", "@x/y", "fs"])
  // Columns: the specifier, its refusal without a manifest, its refusal with the declared
  // packages. Plain `three` passes either way, but the path `three/addons/x.js` needs `three`
  // declared. `fs/promises` stays refused although `fs` is declared. A drive letter looks like a
  // URL scheme, hence the wording for `C:\a.js`.
  const cases: [string, string | null, string | null][] = [
    ["three", null, null],
    ["three/addons/x.js", "导入了 three/addons/x.js", null],
    ["@remotion/three", null, null],
    ["@x/y/z", "导入了 @x/y/z", null],
    ["fs/promises", "导入了 Node.js 内置模块 fs/promises", "导入了 Node.js 内置模块 fs/promises"],
    ["node:anything", "导入了 Node.js 内置模块 node:anything", "导入了 Node.js 内置模块 node:anything"],
    ["HTTPS://x.dev/a.js", "导入了远程或内联地址 HTTPS://x.dev/a.js", "导入了远程或内联地址 HTTPS://x.dev/a.js"],
    ["C:\\a.js", "导入了远程或内联地址 C:\\a.js", "导入了远程或内联地址 C:\\a.js"],
    ["/a.js", "导入了相对路径 /a.js", "导入了相对路径 /a.js"],
    ["d3-shape", "导入了 d3-shape", null],
  ]
  for (const [specifier, bare, withPackages] of cases) {
    assert.equal(importVerdict(specifier)?.message ?? null, bare, specifier)
    assert.equal(importVerdict(specifier, declared)?.message ?? null, withPackages, specifier)
  }
  // A planned library gets a hint of its own; `lodash` gets the general one, with the allowed
  // imports and the size worked out from the byte limit.
  assert.match(importVerdict("d3-shape")!.hint, /计划/)
  assert.match(importVerdict("lodash")!.hint, /react、react\/jsx-runtime、.*@quenlomir\/scene.*8 MB/)
})

test("sees imports and default exports in every form", () => {
  // SCENE is not appended here, since the default export is itself under test.
  const codes = (source: string) => scanSceneCode(source).map(finding => finding.api ?? finding.code)
  assert.deepEqual(codes('export { default } from "./x"'), ["import ./x"])
  assert.deepEqual(
    codes('import "./style.css"; import type { A } from "p5.brush"; export * from "lodash"; export default 1'),
    ["import ./style.css", "import p5.brush", "import lodash"],
  )
  for (const form of ["const a = 1; export { a as default }", "export default class {}", "export default a"]) {
    assert.deepEqual(codes(form), [], form)
  }
  assert.deepEqual(codes('export { default as a } from "react"'), ["CODE_DEFAULT_EXPORT_MISSING"])
})

test("outlives sources that would end the parser", () => {
  // Deep nesting twice, then 1,600,000 statements. The last source has 8,000,000 characters, about
  // as many as the accepted one below, so length alone does not decide.
  const hostile = [`x = ${"(".repeat(50_000)}`, `x = ${"!".repeat(300_000)}1`, "Date;".repeat(1_600_000)]
  for (const source of hostile) {
    assert.deepEqual(
      scanSceneCode(source).map(({ code, line }) => [code, line]),
      [["CODE_COMPILE_ERROR", null]],
    )
  }
  // One long text is no reason to refuse.
  assert.deepEqual(scanSceneCode(`const map = "${"a".repeat(8_000_000)}"${SCENE}`), [])
})

test("reads declared packages from a manifest, however it looks", t => {
  const folder = mkdtempSync(join(tmpdir(), "scene-code-"))
  t.after(() => rmSync(folder, { recursive: true }))
  assert.deepEqual(declaredPackages(folder), new Set())
  const write = (text: string) => writeFileSync(join(folder, "package.json"), text)
  write('{"dependencies": {"a": "1"}, "devDependencies": {"@b/c": "1"}}')
  assert.deepEqual(declaredPackages(folder), new Set(["a", "@b/c"]))
  // An array must not pass for a record, or its index "0" would become a package name.
  write('{"dependencies": ["a"]}')
  assert.deepEqual(declaredPackages(folder), new Set())
  write("{")
  assert.deepEqual(declaredPackages(folder), new Set())
})
