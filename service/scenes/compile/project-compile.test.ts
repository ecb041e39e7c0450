/*
 * Runs compileSceneCodeProject on small films in a temporary job folder and looks at the records,
 * the errors and the files it leaves in the public folder. Each test gets its folders from work,
 * which writes the given files below scenes/ and returns a compile function; film turns the bare
 * scenes passed to it into a project. Repeated calls of compile share the same folders, and the
 * test of recompiling depends on that: what one call wrote is what the next one finds.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { type TestContext, test } from "node:test"
import { compileSceneCodeProject } from "./project-compile.ts"

const MODULE = 'import { clamp } from "@quenlomir/scene"\nexport default ({ frame }) => <b>{clamp(frame)}</b>'

async function work(t: TestContext, files: Record<string, string>) {
  const root = await mkdtemp(join(tmpdir(), "project-compile-"))
  // Registered before anything is written, so the folder also goes when a later step or the test
  // itself fails.
  t.after(() => rm(root, { recursive: true }))
  const jobDir = join(root, "jobs", "j1")
  const publicDir = join(root, "public")
  const write = async (name: string, text: string) => {
    await mkdir(dirname(join(jobDir, "scenes", name)), { recursive: true })
    await writeFile(join(jobDir, "scenes", name), text)
  }
  for (const [name, text] of Object.entries(files)) await write(name, text)
  const compile = async (...scenes: object[]) => {
    const project = film(scenes)
    // A new project is built for each call, so no record from an earlier call is left on its
    // scenes. The scenes in the result are the compiled entries; the film's own scenes are under
    // project.
    return { project, ...(await compileSceneCodeProject(project, { jobId: "j1", jobDir, publicDir })) }
  }
  return { publicDir, write, compile }
}

function film(scenes: object[]): any {
  const theme = { background: "#000000", accent: "#111111", text: "#222222", muted: "#333333" }
  // Ids follow the position: s0, s1 and so on. The scene is spread last, so a test can replace any
  // of these defaults.
  const timed = scenes.map((scene, i) => ({ id: `s${i}`, title: "标题", durationInFrames: 60, captions: [], ...scene }))
  return { title: "影片", width: 1920, height: 1080, fps: 30, presenter: false, theme, scenes: timed }
}

const code = (module: unknown, props = {}) => ({ component: { id: "scene.code", params: { module, props } } })

test("scenes share a module's bundle and keep their own records", async t => {
  const { publicDir, compile } = await work(t, { "tide.tsx": MODULE })
  const clip = { component: { id: "media.userClip", params: {} } }
  const { project, scenes } = await compile(code("tide", { a: 1 }), clip, code("tide", { a: 2 }))
  const [first, , last] = project.scenes.map((scene: any) => scene.code)
  assert.deepEqual([first.params, last.params], [{ a: 1 }, { a: 2 }])
  // The bundle is shared, but the seed belongs to the scene, so two scenes of one module don't
  // draw the same chance.
  assert.notEqual(first.seed, last.seed)
  assert.equal(first.src, last.src)
  // The file name carries the first 12 hex digits of the digest, so changed code gets a new
  // address.
  assert.equal(first.src, `jobs/j1/code-dist/tide-${first.sha256.slice(0, 12)}.js`)
  assert.match(await readFile(join(publicDir, first.src), "utf8"), /export/)
  assert.ok(JSON.parse(await readFile(join(publicDir, `${first.src}.map`), "utf8")).sources.includes("scenes/tide.tsx"))
  // The clip between them has no code and leaves no entry, so s2 follows s0.
  assert.deepEqual(
    scenes.map(({ sceneId, module, packages }) => [sceneId, module, packages]),
    [
      ["s0", "tide", []],
      ["s2", "tide", []],
    ],
  )
})

test("built-in components are drawn by the application's templates", async t => {
  // The work has a module of the template's name on purpose: the template must still win, and its
  // bundle is told apart by the template- prefix.
  const { compile } = await work(t, { "three-points.tsx": "export default () => null" })
  const card = { component: { id: "classic.card", params: {} }, bullets: ["潮"] }
  const { project, scenes } = await compile(card, card)
  assert.deepEqual(
    scenes.map(({ template, module }) => [template, module]),
    Array(2).fill([true, "three-points"]),
  )
  assert.deepEqual(project.scenes[0].code.params, { heading: "标题", points: ["潮"] })
  assert.match(project.scenes[1].code.src, /\/template-three-points-[0-9a-f]{12}\.js$/)
})

test("the faults of all modules come at once, by scene", async t => {
  const { publicDir, compile } = await work(t, { "good.tsx": MODULE, "bad.tsx": "export default () => Date.now()" })
  await assert.rejects(compile(code("bad"), code("Tide"), code("gone"), code("bad"), code("good")), (error: any) => {
    // Findings keep the order of the scenes, and bad is told twice because each scene that names
    // it needs its own. "Tide" fails the name pattern before any file is looked for, so its
    // finding has no module.
    const places = error.errors.map((found: any) => [found.sceneId, found.code, found.module])
    assert.deepEqual(places, [
      ["s0", "CODE_FORBIDDEN_API", "bad"],
      ["s1", "CODE_MODULE_INVALID", undefined],
      ["s2", "CODE_MODULE_MISSING", "gone"],
      ["s3", "CODE_FORBIDDEN_API", "bad"],
    ])
    // The same list is in the message as JSON behind the code, for receivers that get the message
    // alone.
    assert.deepEqual(JSON.parse(error.message.slice("SCENE_CODE_INVALID: ".length)).errors, error.errors)
    return true
  })
  // Faults elsewhere don't discard the bundle of the module that did compile.
  const written = await readdir(join(publicDir, "jobs/j1/code-dist"))
  assert.ok(written.some(name => /^good-.*\.js$/.test(name)))
})

test("only what changed is compiled again", async t => {
  const manifest = (version: string) => JSON.stringify({ name: "x", version, dependencies: { wave: "1" } })
  const { publicDir, write, compile } = await work(t, {
    "package.json": manifest("1"),
    "node_modules/wave/package.json": '{ "name": "wave", "main": "index.js" }',
    "node_modules/wave/index.js": "export const wave = 1",
    "node_modules/wave/unread.js": "",
    "one.tsx": `${MODULE}\n// 1`,
    "two.tsx": 'import { wave } from "wave"\nexport default () => wave',
  })
  const bundles = async () => {
    const { scenes } = await compile(code("one"), code("two"))
    // An inode that stays the same shows that the file was not replaced by a new one. Big integers
    // keep inode numbers above 2^53 exact.
    const stats = await Promise.all(scenes.map(({ src }) => stat(join(publicDir, src), { bigint: true })))
    return { scenes, inodes: stats.map(({ ino }) => ino) }
  }
  const first = await bundles()
  await write("node_modules/wave/unread.js", "changed")
  // unread.js is installed but imported by nothing, so neither the records nor the files may
  // change.
  assert.deepEqual(await bundles(), first)

  await write("node_modules/wave/index.js", "export const wave = 2")
  const second = await bundles()
  // one.tsx doesn't import wave, so its bundle stays in place while that of two.tsx gets another
  // digest.
  assert.equal(second.inodes[0], first.inodes[0])
  assert.notEqual(second.scenes[1].sha256, first.scenes[1].sha256)

  // The sources are as before, so this passes only if the written bundle itself is checked before
  // it is reused. The undamaged one must stay untouched.
  await writeFile(join(publicDir, first.scenes[0].src), "damaged")
  const third = await bundles()
  assert.equal(third.inodes[1], second.inodes[1])
  assert.match(await readFile(join(publicDir, third.scenes[0].src), "utf8"), /export/)
})
