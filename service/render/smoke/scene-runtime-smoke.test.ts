/*
 * Runs whole smoke checks on small films made in a temporary folder and looks at the findings, the
 * cache and the files that remain. The first test checks one film twice, the second time with a
 * browser factory that fails when called, so the stored results must suffice. Two more make the
 * check itself break or be cancelled, and expect no stored entry. The last one tests the source
 * map lookup by itself. The tests share one parent folder but have a film folder each.
 */
import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { mkdtemp, readdir, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { enterDataFolder } from "../../base/disk/scratch.fixture.ts"
import { createFilm, type FilmFixture } from "../../scenes/compile/film.fixture.ts"
import { sceneCodeOriginalPosition, smokeSceneCodeProject } from "./scene-runtime-smoke.ts"

let folder: string

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "scene-smoke-"))
  enterDataFolder(join(folder, "data"))
})
after(() => rm(folder, { recursive: true, force: true }))

/**
 * The fixture supplies the job's folders as options; a test can add options or replace single
 * tools.
 */
const smoke = (film: FilmFixture, options = {}, tools = {}) =>
  smokeSceneCodeProject(film.project, { ...film, ...options }, tools)

test("every scene is drawn once, and what fails names its line", async () => {
  const film = await createFilm(join(folder, "film"), {
    calm: "export default ({ frame }) => <h1>{frame}</h1>",
    broken: `const chance = Math.max(0, 1)

export default ({ frame }) => {
  if (frame === 5) throw new Error("第五帧" + chance)
  return null
}`,
    stuck: "for (;;) {}\nexport default () => null",
    afterwards: `import { useEffect } from "react"
export default () => { useEffect(() => void setTimeout(() => { for (;;) {} })); return null }`,
    blocked: "export default () => null",
    last: "export default () => <p>完</p>",
  })
  // A scene blocked at compile time is not drawn. Its stored refusal becomes the finding, and the
  // scene after it is still checked.
  film.project.scenes[4].code!.blocked = { code: "CODE_SCENE_TIMEOUT", message: "上次超时" }
  const result = await smoke(film)
  const { checkedScenes, runtimeErrors } = result
  // Five of the six scenes open a session, since the blocked one never reaches the stage; it is
  // also what makes runtimeChecked false.
  assert.deepEqual([result.ok, result.runtimeChecked, result.sessions.length], [false, false, 5])
  // Frame 5 is the middle of a scene of 11 or 12 frames, and the broken scene throws at just that
  // frame.
  assert.deepEqual(
    checkedScenes.map(({ sceneId, frame, ok, executed }) => [sceneId, frame, ok, executed]),
    [
      ["calm", 5, true, true],
      ["broken", 5, false, true],
      ["stuck", 5, false, true],
      ["afterwards", 5, false, true],
      ["blocked", 5, false, false],
      ["last", 5, true, true],
    ],
  )
  assert.deepEqual(
    runtimeErrors.map(({ runtimeCode, file, line, column }) => [runtimeCode, file, line, column]),
    [
      ["CODE_SCENE_RENDER_ERROR", "scenes/broken.tsx", 4, 26],
      ["CODE_SCENE_TIMEOUT", null, null, null],
      ["CODE_SCENE_TIMEOUT", null, null, null],
      ["CODE_SCENE_TIMEOUT", null, null, null],
    ],
  )
  // The loop stands at the top of the module, so the scene hangs while loading and never gets as
  // far as drawing.
  assert.match(runtimeErrors[1].message, /模块加载超过 2000 ms 没有进度.*监督器已中止检查页$/)

  const createSmokeBrowser = () => assert.fail("stored results need no browser")
  const again = await smoke(film, {}, { createSmokeBrowser })
  assert.deepEqual(again.runtimeErrors, runtimeErrors)
  // The work folder with its pictures is gone, while the cache outlives the check.
  assert.deepEqual((await readdir(film.jobDir)).sort(), [".scene-runtime-cache", "scenes"])
})

test("a check that could not be made is no finding and is not remembered", async () => {
  const film = await createFilm(join(folder, "unavailable"), { calm: "export default () => null" })
  const previewBundle = async () => {
    throw new Error("磁盘已满")
  }
  // The caught value is the original error with details added, so it keeps its message and gains a
  // code and a scope.
  const failure = await smoke(film, {}, { previewBundle }).catch(error => error)
  const { message, code, scope, runtimeErrors } = failure
  const expected = { message: "磁盘已满", code: "SCENE_RUNTIME_SMOKE_UNAVAILABLE", scope: "infrastructure" }
  assert.deepEqual({ message, code, scope }, expected)
  assert.deepEqual(runtimeErrors, [])
  assert.equal(existsSync(join(film.jobDir, ".scene-runtime-cache")), false)
})

test("a cancelled check leaves nothing behind", async () => {
  const film = await createFilm(join(folder, "cancelled"), { stuck: "for (;;) {}\nexport default () => null" })
  const reason = new Error("又编译了")
  const cancelling = new AbortController()
  // The abort comes before the 2000 ms after which the supervisor would end the loop itself, so
  // cancelling is what stops this check.
  setTimeout(() => cancelling.abort(reason), 1200)
  // Pictures are asked for on purpose: a cancelled check must remove its folder even then.
  await assert.rejects(smoke(film, { signal: cancelling.signal, keepFrames: true }), reason)
  assert.deepEqual(await readdir(film.jobDir), ["scenes"])
})

test("places are found in source maps, and damaged maps give none", async () => {
  const map = (mappings: string) => ({ version: 3, sources: ["a.tsx", "b.tsx"], mappings })
  const sound = map("AAAA,IACE;EAEA,GCCD")
  assert.deepEqual(sceneCodeOriginalPosition(sound, 1, 5), { file: "a.tsx", line: 2, column: 3 })
  assert.deepEqual(sceneCodeOriginalPosition(sound, 2, 9), { file: "b.tsx", line: 5, column: 2 })
  assert.equal(sceneCodeOriginalPosition(sound, 2, 2), null)
  assert.equal(sceneCodeOriginalPosition(sound, 3, 1), null)
  // Each damaged string must give null and not throw, since the lookup runs while another error is
  // being reported. The string doubles as the assertion's message and tells which one failed.
  for (const damaged of ["AA", "AAA", "A?AA", "AAAg", "gggggggA"]) {
    assert.equal(sceneCodeOriginalPosition(map(damaged), 1, 1), null, damaged)
  }
})
