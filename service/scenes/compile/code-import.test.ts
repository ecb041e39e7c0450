/*
 * Checks the import of scene modules against real folders in the temporary directory. Each test
 * writes modules and small packages, builds a storyboard that names them, and looks at the result
 * or at the refusals. Where copying matters, the result is written to a second folder, which is
 * then read or imported again.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { type TestContext, test } from "node:test"
import { appDir } from "../../base/disk/paths.ts"
import { importSceneCodeFiles } from "./code-import.ts"

const MODULE = "export default () => <b>潮</b>"
const WITH_PACKAGE = 'import { wave } from "wave"\nexport default () => wave'
const PACKAGE = {
  "package.json": '{ "dependencies": { "wave": "1" } }',
  "node_modules/wave/package.json": '{ "main": "lib/index.js" }',
  "node_modules/wave/lib/index.js": "export const wave = 1",
  "node_modules/wave/lib/unread.js": "",
}

/**
 * Keys may contain folders, which are made as needed. The whole folder is removed when the test
 * ends.
 */
async function folderWith(t: TestContext, files: Record<string, string>) {
  const folder = await mkdtemp(join(tmpdir(), "code-import-"))
  t.after(() => rm(folder, { recursive: true }))
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true })
    await writeFile(join(folder, name), text)
  }
  return folder
}

/**
 * Scene ids follow the position, so `board("two", "one")` gives s0 the module "two" and s1 the
 * module "one".
 */
const board = (...modules: unknown[]) => ({
  scenes: modules.map((module, i) => ({ id: `s${i}`, component: { id: "scene.code", params: { module } } })),
})

/**
 * Expects the import to be refused and reduces each finding to scene, code and module. The failure
 * for an import that passes is thrown in the first handler, so the second cannot mistake it for a
 * refusal.
 */
const refusals = async (run: Promise<unknown>) => {
  const error: any = await run.then(
    () => assert.fail("passed"),
    thrown => thrown,
  )
  assert.equal(error.code, "SCENE_CODE_INVALID", error.stack)
  return error.errors.map((found: any) => [found.sceneId, found.code, found.module])
}

test("a work receives its modules and, of their packages, only what they read", async t => {
  const folder = await folderWith(t, { ...PACKAGE, "one.tsx": WITH_PACKAGE, "two.tsx": MODULE })
  const found = await importSceneCodeFiles(board("two", "one", "two"), folder)
  assert.deepEqual([found.modules, found.packages, found.warnings], [["two", "one"], ["wave"], []])

  const target = await folderWith(t, {})
  await found.copyTo(target)
  const scenes = join(target, "scenes")
  assert.equal(await readFile(join(scenes, "one.tsx"), "utf8"), WITH_PACKAGE)
  assert.deepEqual(await readdir(join(scenes, "node_modules/wave/lib")), ["index.js"])
  assert.ok((await readdir(join(scenes, "node_modules/wave"))).includes("package.json"))

  // Names the modules in another order than the first import: the fingerprint must not depend on
  // it.
  const again = async () => (await importSceneCodeFiles(board("one", "two"), folder)).fingerprint
  assert.equal(await again(), found.fingerprint)
  await writeFile(join(folder, "node_modules/wave/lib/unread.js"), "changed")
  assert.equal(await again(), found.fingerprint)
  // Only a comment is added, yet the file is one that the bundle reads, so its digest counts.
  await writeFile(join(folder, "node_modules/wave/lib/index.js"), "export const wave = 1 // changed")
  assert.notEqual(await again(), found.fingerprint)
})

test("packages that are links into a store arrive as such", async t => {
  const store = "node_modules/.store"
  const folder = await folderWith(t, {
    "package.json": PACKAGE["package.json"],
    "one.tsx": WITH_PACKAGE,
    [`${store}/wave@1/node_modules/wave/index.js`]: 'exports.wave = require("@sea/salt")',
    [`${store}/salt@1/node_modules/@sea/salt/index.js`]: "module.exports = 1",
    [`${store}/wave@1/node_modules/@sea/unread/index.js`]: "",
  })
  await symlink(".store/wave@1/node_modules/wave", join(folder, "node_modules/wave"))
  const salt = "../../../salt@1/node_modules/@sea/salt"
  await symlink(salt, join(folder, store, "wave@1/node_modules/@sea/salt"))

  const found = await importSceneCodeFiles(board("one"), folder)
  assert.deepEqual(found.packages, ["@sea/salt", "wave"])
  const target = await folderWith(t, {})
  await found.copyTo(target)
  // A second copy meets the links of the first and has to replace them instead of failing.
  await found.copyTo(target)
  const copied = await importSceneCodeFiles(board("one"), join(target, "scenes"))
  assert.equal(copied.fingerprint, found.fingerprint)
})

test("every scene is told what is wrong with its module", async t => {
  const folder = await folderWith(t, { "bad.tsx": "export default () => Date.now()" })
  // Findings follow the first appearance of each module, not the scenes: both users of "bad", s1
  // and s3, come before s2.
  assert.deepEqual(await refusals(importSceneCodeFiles(board("Big", "bad", "gone", "bad"), folder)), [
    ["s0", "CODE_MODULE_INVALID", "Big"],
    ["s1", "CODE_FORBIDDEN_API", "bad"],
    ["s3", "CODE_FORBIDDEN_API", "bad"],
    ["s2", "CODE_MODULE_MISSING", "gone"],
  ])
  // With neither folder nor lookup, a code scene is refused, while a storyboard without scenes
  // passes before that is checked.
  await assert.rejects(importSceneCodeFiles(board("one")), { code: "CODE_MODULE_MISSING" })
  assert.deepEqual((await importSceneCodeFiles({ scenes: [] })).modules, [])
})

test("modules that are not in the folder come from where the lookup finds them", async t => {
  const work = await folderWith(t, { ...PACKAGE, "one.tsx": WITH_PACKAGE })
  const other = await folderWith(t, { ...PACKAGE, "two.tsx": WITH_PACKAGE })
  const templates = join(appDir(), "templates", "scenes")
  const fallback = (module: string) => ({ one: work, two: other, "three-points": templates })[module] ?? null
  // "one" settles the package folder for the work; "two" brings another and is the one refused.
  assert.deepEqual(await refusals(importSceneCodeFiles(board("one", "two"), null, { fallback })), [
    ["s1", "CODE_PACKAGE_CONFLICT", "two"],
  ])
  const installed = await importSceneCodeFiles(board("three-points"), null, { fallback })
  assert.deepEqual(installed.warnings, [])

  // The folder goes before the lookup, so its "three-points" hides the template and earns the
  // warning, while "one" still comes from the lookup.
  const folder = await folderWith(t, { "three-points.tsx": MODULE })
  const { warnings } = await importSceneCodeFiles(board("three-points", "one"), folder, { fallback })
  assert.deepEqual(
    warnings.map(({ code, module }) => [code, module]),
    [["CODE_MODULE_SHADOWS_TEMPLATE", "three-points"]],
  )
})
