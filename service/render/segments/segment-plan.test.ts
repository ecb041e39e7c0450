/*
 * Checks how a film is cut into segments, what a scene's code is found to reach for, and which
 * changes give a segment another key. The tests that write files share one temporary folder, which
 * is removed at the end. The key tests compute keys, change something and compare, so a key that
 * stays equal matters as much as one that changes: the first saves drawing, the second keeps old
 * pictures out of a new film.
 */
import assert from "node:assert/strict"
import { cp, mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { after, before, test } from "node:test"
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { createFilm } from "../../scenes/compile/film.fixture.ts"
import { compiledFilm, crossfade, OUTRO } from "../timeline/film-index.fixture.ts"
import { rendererIdentity } from "./renderer-identity.ts"
import { canonical, externalSceneKey, hashFile, planSegments, sceneScans, segmentKeys } from "./segment-plan.ts"

let folder: string
before(async () => {
  folder = await mkdtemp(join(tmpdir(), "segment-plan-"))
})
after(() => rm(folder, { recursive: true, force: true }))

/**
 * A segment becomes its scene numbers, a plus sign if the outro is in it, and its two frames. An
 * outro that stands alone has no scene numbers to join and shows as a bare "+".
 */
const spansOf = (project: VideoProject) => {
  const { segments, reason } = planSegments(project)
  return [segments.map(({ scenes, outro, start, end }) => [scenes.join() + (outro ? "+" : ""), start, end]), reason]
}

test("a film is cut where no frame shows two scenes", () => {
  // The crossfade leaves b, so b and c make one piece of 180 frames. The outro follows a hard cut
  // and has frames 270 to 330 to itself.
  const film = compiledFilm([{ id: "a" }, { id: "b", ...crossfade(0.5, "anchor") }, { id: "c" }], OUTRO)
  const expected = [
    ["0", 0, 90],
    ["1,2", 90, 270],
    ["+", 270, 330],
  ]
  assert.deepEqual(spansOf(film), [expected, null])

  // A transition of zero length must not join its neighbours, although it is listed as one.
  const cuts = compiledFilm([{ id: "a", transitionOut: { kind: "cut", duration: 0 } }, { id: "b" }])
  assert.equal(planSegments(cuts).segments.length, 2)

  // Without a timeline the total is added up from the content and the outro: 270 + 60.
  const { timeline, ...plain } = film
  assert.deepEqual(planSegments(plain).total, 330)
  const torn = structuredClone(film)
  // The second segment now begins at 91 while the first still ends at 90, and the reason names the
  // frame where the gap opens.
  for (const row of torn.timeline!.segments.slice(1)) Object.assign(row, { visibleStart: row.visibleStart + 1 })
  assert.equal(planSegments(torn).reason, "时间轴在第 90 帧处不连续，无法按段拼接")
  // The rows are those of the untouched film again, so nothing gapes and just the sum is wrong.
  torn.timeline = { ...timeline!, totalDurationInFrames: 331 }
  assert.equal(planSegments(torn).reason, "分段覆盖 330 帧，与全片 331 帧不符")
})

test("equal values have one text, and what is no file has no digest", async () => {
  // The order of properties does not count. A property that is undefined is left out, but in a
  // list it becomes null, since dropping it would move the items after it.
  assert.equal(canonical({ b: 1, a: [undefined, 2], c: undefined }), canonical({ a: [null, 2], b: 1 }))
  // Z comes before a, and é after both: sorting goes by character code, so the text does not
  // depend on the machine's language.
  assert.equal(canonical({ é: 1, Z: [{}], a: () => 1 }), '{"Z":[{}],"a":null,"é":1}')
  assert.deepEqual([await hashFile(folder), await hashFile(join(folder, "none"))], ["missing", "missing"])
})

/**
 * The names become the scenes' ids, in this order, and the expected rows below follow it. Hooks
 * are reached in several ways, such as a renamed import or a whole namespace, because a search for
 * one spelling would miss the others.
 */
const SOURCES = {
  plain: "export default ({ frame }) => <div>{frame}</div>",
  clock: 'import { useCurrentFrame } from "remotion"\nexport default () => <div>{useCurrentFrame()}</div>',
  files: 'import { Img, staticFile as f } from "remotion"\nexport default () => <Img src={f("a.png")} />',
  sound: 'import { Audio } from "remotion"\nexport default ({ props }) => <Audio src={props.music} />',
  input: 'import * as film from "remotion"\nexport default () => <div>{film.getInputProps().project.title}</div>',
  three: 'import { ThreeCanvas } from "@remotion/three"\nexport default () => <ThreeCanvas width={9} height={9} />',
  ticking: 'import { useFrame } from "@react-three/fiber"\nexport default () => useFrame(state => state.clock)',
  keyframes: "export default () => <style>{`@keyframes rise { to { top: 0 } }`}</style>",
  svg: 'export default () => <svg><set attributeName="x" to="1" begin="1s" /></svg>',
  scripted: "export default () => <b ref={node => void node?.animate({ top: [0, 1] }, 900)} />",
  runtime: 'import * as all from "@quenlomir/scene"\nexport default () => Object.keys(all).length',
}

test("a compiled scene shows what it reaches for", async () => {
  const { project, publicDir } = await createFilm(folder, SOURCES)
  // A copy of the first scene whose code is blocked. It has no row in the expected list, so a
  // blocked scene yields no scan.
  project.scenes.push({
    ...project.scenes[0],
    code: { ...project.scenes[0].code!, blocked: { code: "CODE_SCENE_MISSING", message: "" } },
  })
  const found = [...(await sceneScans(project, publicDir)).values()].map(({ sceneId, external: _, ...flags }) => {
    return [sceneId, ...Object.entries(flags).flatMap(([name, isSet]) => (isSet ? name : []))].join(" ")
  })
  assert.deepEqual(found, [
    "plain",
    "clock absolute",
    "files unkeyable",
    "sound absolute audible",
    "input whole",
    "three",
    "ticking absolute",
    "keyframes absolute animated",
    "svg absolute animated",
    "scripted absolute animated",
    "runtime",
  ])
})

test("an animation that the page runs is drawn again when an earlier scene grows, also without transitions", async () => {
  const { plain, keyframes } = SOURCES
  const { project, jobId, publicDir } = await createFilm(join(folder, "grown"), { plain, keyframes, last: plain })
  // The plan is made anew at each call, because the project is changed in place between the calls.
  const keys = () =>
    segmentKeys(project, planSegments(project), { jobId, publicRoot: publicDir, render: {}, identity: "browser" })
  const before = await keys()
  // The first segment is longer. The second is as long as before but starts 5 frames later, which
  // counts as its animation runs by the page's clock. The third moves just as far and keeps its
  // key, since its places are counted from its own start.
  project.scenes[0].durationInFrames += 5
  assert.deepEqual(
    (await keys()).map((key, index) => key === before[index]),
    [false, false, true],
  )
})

test("a font that is installed makes another renderer", { skip: process.platform !== "linux" }, async () => {
  // Fonts are looked up below the temporary folder, so that the test can install one without
  // touching the user's own.
  const env = { ...process.env, HOME: folder, XDG_DATA_HOME: join(folder, "share") }
  const before = await rendererIdentity(env)
  // The identity must be stable while nothing changes, or the difference found below would prove
  // nothing.
  assert.equal(await rendererIdentity(env), before)
  await cp("node_modules/katex/dist/fonts/KaTeX_Main-Regular.ttf", join(folder, "share", "fonts", "main.ttf"))
  assert.notEqual(await rendererIdentity(env), before)
})

test("a segment has the same key wherever the same pictures are shown", async () => {
  const root = join(folder, "copies")
  const write = async (file: string, text: string) => {
    await mkdir(dirname(join(root, file)), { recursive: true })
    await writeFile(join(root, file), text)
  }
  // Gives the keys from the tide scene on. Each leading scene is a segment of its own, so slicing
  // off as many keys as there are leading scenes leaves two: tide with land, joined by the
  // crossfade, and end.
  const film = async (jobId: string, lead: string[], module = "export default 1") => {
    const [picture, src] = [`jobs/${jobId}/sea.png`, `jobs/${jobId}/code-dist/tide.js`]
    await write(picture, "sea")
    await write(src, module)
    const code = { component: { id: "scene.code" }, code: { module: "tide", src, params: { picture } } }
    const scenes = [...lead.map(id => ({ id })), { id: "tide", ...code, ...crossfade(0.5) }, { id: "land" }]
    const project = compiledFilm([...scenes, { id: "end", audioSrc: `jobs/${jobId}/end.mp3` }])
    const plan = planSegments(project)
    const options = { jobId, publicRoot: root, render: {}, identity: "browser" }
    return (await segmentKeys(project, plan, options)).slice(lead.length)
  }
  const keys = await film("one", [])
  assert.equal(new Set(keys).size, 2)
  // Another job id stands in the paths and two more scenes come first, but the files hold the same
  // bytes.
  assert.deepEqual(await film("two", ["sky", "sun"]), keys)

  const timed = 'var r = lib("remotion"); r.useCurrentFrame()'
  const [early, late] = [await film("one", [], timed), await film("one", ["sky"], timed)]
  assert.notEqual(early[0], late[0], "code that sees the film's own time")
  assert.equal(early[1], late[1])

  await film("one", [])
  const project = compiledFilm([{ id: "a", props: { picture: "jobs/one/sea.png" } }])
  const keyNow = () =>
    segmentKeys(project, planSegments(project), { jobId: "one", publicRoot: root, render: {}, identity: "browser" })
  const before = await keyNow()
  // The path and the length in bytes stay the same, so the key has to come from the content.
  await write("jobs/one/sea.png", "sew")
  assert.notDeepEqual(await keyNow(), before)
})

test("an outside project's scene depends on every file of its public folder", async () => {
  const src = "jobs/one/code-dist/external-boat-0123456789ab.js"
  const code = { module: "external-boat", src, params: { compositionId: "Boat", resolvedProps: { speed: 2 } } }
  const external = { kind: "remotion", composition: "Boat" }
  const component = { id: "external.remotion", params: { source: "boat" } }
  const scene = { id: "boat", component, code, external } as unknown as TimedScene
  const keyOf = (changes: object = {}) => externalSceneKey({ ...scene, ...changes }, folder, "staticFile()")

  // A public folder that does not exist counts as an empty one and is no reason to refuse a key.
  assert.deepEqual((await keyOf())?.files, {})
  const place = join(folder, "jobs", "one", "external", "boat", "public")
  await mkdir(join(place, "data"), { recursive: true })
  await writeFile(join(place, "data", "LICENSE"), "")
  const key = await keyOf()
  assert.deepEqual(Object.keys(key?.files ?? {}), ["data/LICENSE"])
  assert.deepEqual([key?.publicPrefix, key?.props], ["jobs/one/external/boat/public", { speed: 2 }])

  const params = { ...code.params, publicPrefix: "jobs/two/external/boat/public" }
  // Each of these contradicts the rest of the scene: another composition than its parameters name,
  // a public folder of another job, or no code at all. No key is given then.
  const strange = [
    { external: { ...external, composition: "Ship" } },
    { code: { ...code, params } },
    { code: undefined },
  ]
  for (const changes of strange) assert.equal(await keyOf(changes), null)
  // This comes last because a link in the folder leaves the scene without a key from here on.
  await symlink("/etc/hostname", join(place, "host"))
  assert.equal(await keyOf(), null)
})
