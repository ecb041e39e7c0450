/*
 * Follows a parameter declaration from the source text of a module to the places that use it. The
 * first tests read `meta` as data and measure specs and values; the next turns a storyboard's
 * props into warnings; these work in memory. The index test writes a template to a temporary
 * folder and syncs it several times, each step building on the one before. The last test compares
 * the installed index with the installed templates and writes nothing.
 */
import assert from "node:assert/strict"
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import type { ParamSpec } from "../../../contracts/code/scene-code.ts"
import { paramIssue, readSceneMeta, sceneParamWarnings, specProblems, syncTemplateIndex } from "./template-meta.ts"

/**
 * Given fields override the sound defaults; the cast lets a test pass a faulty declaration.
 */
const spec = (fields: object) => ({ label: "标题", type: "text", ...fields }) as ParamSpec

test("meta is read as data, and only as data", () => {
  assert.deepEqual(
    readSceneMeta('export const title = "x"; export const meta = ({ a: -5, "b-c": [`t`, null, true] } as const)'),
    { a: -5, "b-c": ["t", null, true] },
  )
  // The export statement must itself declare `meta`; a separate `export { meta }` counts as none.
  assert.equal(readSceneMeta("const meta = { a: 1 }\nexport { meta }"), null)
  // While the rest is being written, the controls stay.
  assert.deepEqual(readSceneMeta("export const meta = {\r\n  a: 1,\r\n}\r\nconst half ="), { a: 1 })
  // The first four rows fail on the property itself, the others on a value. `[+5]` fails because
  // minus is the one sign that is read, and `[, 1]` because a hole has no node.
  for (const [value, message] of [
    ["{ params }", "meta 只能写字面量"],
    ["{ ...rest }", "meta 只能写字面量"],
    ["{ 1: 2 }", "meta 只能写字面量"],
    ["{ a() {} }", "meta 只能写字面量"],
    ["{ params: shared }", "meta 只能写字面量，不能引用变量或调用函数"],
    ["[+5]", "meta 只能写字面量，不能引用变量或调用函数"],
    ["[, 1]", "meta 只能写字面量，不能引用变量或调用函数"],
    ["[/x/, 1n]", "meta 只能写字面量，不能引用变量或调用函数"],
    [`\`\${x}\``, "meta 只能写字面量，不能引用变量或调用函数"],
  ]) {
    assert.throws(() => readSceneMeta(`export const meta = ${value}`), { message }, value)
  }
})

test("a value is measured against its declaration", () => {
  const fields = [
    { key: "label", label: "名称" },
    { key: "value", label: "数值", type: "number" },
  ]
  // Length counts characters and not UTF-16 units: the first value has 8 of one and 9 of the
  // other, and passes. A missing lower bound shows as 0 when `max` is set, yet -5 is accepted, as
  // an undeclared bound is not enforced. In a list the first faulty item is named, counted from 1.
  for (const [declaration, value, issue] of [
    [{ maxLength: 8 }, "𠮷一二三四五六七", undefined],
    [{ maxLength: 8 }, "一二三四五六七八九十", "10 字，超过建议的 8 字"],
    [{ type: "number", max: 10 }, 11, "超出 0～10"],
    [{ type: "number", max: 10 }, -5, undefined],
    [{ type: "number", min: 2 }, 1, "超出 2～不限"],
    [{ type: "number" }, "3", "应为数字"],
    [{ type: "color" }, "#abcd", "应为 #RRGGBB 颜色"],
    [{ type: "color" }, "#ABC", undefined],
    [{ type: "list", max: 3 }, ["a", "b", "c", "d"], "4 项，模板按 0～3 项排版"],
    [{ type: "list", item: "number" }, [1, Number.NaN], "第 2 项应为数字"],
    [{ type: "list", item: fields }, [{ label: "A", value: "12" }], "第 1 项应为数字"],
    [{ type: "list", item: fields }, [{ label: 5, other: {} }, null], "第 2 项应为对象"],
    [{ type: "list", maxLength: 1 }, ["长长"], "第 1 项2 字，超过建议的 1 字"],
  ] as const) {
    assert.equal(paramIssue(spec(declaration), value)?.[1], issue, JSON.stringify([declaration, value]))
  }
})

test("a declaration names its own faults, and its default only when it is sound otherwise", () => {
  const options = [{ value: "a", label: "甲" }]
  // A row is a declaration and all its problems, in order. The unfitting `default: 5` goes
  // unmentioned because the unknown field is a fault already.
  for (const [declaration, problems] of [
    ["说明", []],
    [" ", ["说明为空"]],
    [null, ["应为字符串或 ParamSpec"]],
    [spec({ type: "select", options, default: "b" }), ["默认值不在可选值里"]],
    [spec({ default: 5, placeholder: "" }), ["未知字段 placeholder"]],
    [{ type: "texts" }, ["缺少 label", "type 应为 text/longtext/color/number/select/boolean/list"]],
    [spec({ type: "select", options: [] }), ["select 需要 options [{value, label}]"]],
    [
      spec({ type: "list", item: [{ key: "a", label: "b", locales: { EN: {} } }] }),
      ["locales 应为语言代码到非空 label/help 译文的映射"],
    ],
    [spec({ type: "list", item: [{ key: "a", type: "color" }] }), ["item 应为 'number' 或字段数组"]],
  ] as const) {
    assert.deepEqual(
      specProblems("k", declaration),
      problems.map(problem => `k：${problem}`),
    )
  }
})

test("props that a module does not declare that way become warnings", () => {
  // `left` is a plain text where an object is declared, `beats` is supplied by the host and
  // passes, `extra` is undeclared, and `count` is a string.
  const props = { left: "x", beats: [1], extra: "长".repeat(80), count: "3" }
  // The null scene still takes a number, so the message speaks of scene 2.
  const board = {
    scenes: [null, { id: "s2", component: { id: "scene.code", params: { module: "compare", props } } }],
  }
  const compare = {
    "left.title": spec({}),
    "left.label": spec({}),
    layout: "说明",
    count: spec({ label: "数量", type: "number" }),
  }
  const warnings = sceneParamWarnings(board, { compare })
  assert.deepEqual(
    warnings.map(({ sceneId, path, code }) => [sceneId, path, code]),
    [
      ["s2", "component.params.props.extra", "PARAM_UNKNOWN"],
      ["s2", "component.params.props.left", "PARAM_TYPE"],
      ["s2", "component.params.props.count", "PARAM_TYPE"],
    ],
  )
  assert.equal(warnings[1].hint, "写成 {title, label}")
  assert.equal(warnings[2].message, '第 2 幕（s2）模板 compare：参数「数量」（count）应为数字（实测 "3"）')
  // The value as JSON has 82 characters; the cut leaves 57, the quote and 56 others, before the
  // ellipsis.
  assert.match(warnings[0].message, /（实测 "长{56}…）$/)
  assert.match(warnings[0].hint, /^已声明参数：left、layout、count；若需要在工作台编辑/)
})

test("the index follows the templates, and a bad declaration leaves it as it was", async t => {
  const folder = await mkdtemp(join(tmpdir(), "template-index-"))
  t.after(() => rm(folder, { recursive: true }))
  const index = join(folder, "index.json")
  const entry = { id: "one", params: {}, preview: "one.png", title: "一" }
  await writeFile(index, JSON.stringify({ version: 1, templates: [entry] }))
  const declare = (params: string) =>
    writeFile(join(folder, "one.tsx"), `export const meta = { params: ${params} }\nexport default () => null`)

  await declare('{ title: { label: "标题", type: "text" } }')
  // `check` writes nothing, so the next call still finds the same change.
  assert.deepEqual(await syncTemplateIndex({ folder, check: true }), { changed: true, templates: 1 })
  assert.deepEqual(await syncTemplateIndex({ folder }), { changed: true, templates: 1 })
  const written = await readFile(index, "utf8")
  assert.deepEqual(Object.keys(JSON.parse(written).templates[0]), ["id", "title", "preview", "params"])
  // A further run must find its own output unchanged, or each run would rewrite the file.
  assert.equal((await syncTemplateIndex({ folder })).changed, false)

  await declare('{ title: { type: "text" } }')
  await assert.rejects(syncTemplateIndex({ folder }), { message: "模板参数声明有误：\none.title：缺少 label" })
  assert.equal(await readFile(index, "utf8"), written)
})

test("the installed index says what the installed templates declare", async () => {
  assert.equal((await syncTemplateIndex({ check: true })).changed, false, "run: node tools/run.mjs template-meta")
})
