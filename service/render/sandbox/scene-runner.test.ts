/*
 * Draws small films through supervised sessions with a real renderer and checks what comes back:
 * the video, the error of a stopped run and the evidence that close returns. Most tests open a
 * session, draw in it and close it before they read the evidence. The bundle and the temporary
 * folder are made once and shared, and every film gets its own subfolder. The last test needs no
 * browser, as it checks the time limit and the search for WebGL directly.
 */
import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, before, test } from "node:test"
import { probe } from "../../base/common.ts"
import { enterDataFolder } from "../../base/disk/scratch.fixture.ts"
import { createFilm, type FilmFixture } from "../../scenes/compile/film.fixture.ts"
import { renderMedia, selectComposition } from "../renderer/electron-renderer.ts"
import { previewBundle } from "../renderer/preview-bundle.ts"
import {
  blockTimedOutScene,
  openRenderSession,
  openSceneRunner,
  type RenderSession,
  type SceneEvidence,
  sceneRenderTimeoutMs,
  summarizeSceneRuntime,
  usesWebGl,
} from "./scene-runner.ts"

const CALM = "export default ({ frame }) => <h1>{frame}</h1>"
/**
 * Never yields, so nothing inside the page can end it; the browser has to be stopped from outside.
 */
const LOOP = "for (;;) {}"

let folder: string
let serveDir: string

before(async () => {
  folder = await mkdtemp(join(tmpdir(), "scene-runner-"))
  enterDataFolder(join(folder, "data"))
  serveDir = await previewBundle()
})
after(() => rm(folder, { recursive: true, force: true }))

/**
 * Asking for isolation takes the supervised way whichever renderer is in use.
 */
function open({ project, jobId, publicDir }: FilmFixture) {
  return openRenderSession({ isolated: true, serveDir, publicRoot: publicDir, jobId, project, renderPaths: {} })
}

/**
 * Both renderer calls run inside session.run, so the supervisor also covers the choice of the
 * composition. Every call gets the session's address, browser and port, without which it would not
 * draw in the supervised browser.
 */
async function draw(session: RenderSession, { project }: FilmFixture, outputLocation: string) {
  await session.run(async hooks => {
    const { onBrowserLog, cancelSignal } = hooks
    const call = { serveUrl: session.serveUrl, inputProps: { project }, ...session.extra, logLevel: "error" } as const
    const composition = await selectComposition({ ...call, id: "DocumentVideo", onBrowserLog, cancelSignal })
    await renderMedia({ ...call, composition, codec: "h264", muted: true, outputLocation, ...hooks })
  })
}

test("a scene that hangs ends only its own session, and the film is drawn with a card in its place", async () => {
  // The scene tide draws nothing until its frame 8 and then hangs, so the error has to name that
  // scene and that frame.
  const stuck = await createFilm(join(folder, "stuck"), {
    calm: CALM,
    tide: `export default ({ frame }) => { if (frame === 8) ${LOOP}\n return null }`,
  })
  const calm = await createFilm(join(folder, "calm"), { calm: CALM }, 40)
  // Both sessions are open before anything hangs, so stopping one could harm the other if they
  // shared a browser.
  const neighbour = await open(calm)
  const session = await open(stuck)
  const film = join(folder, "stuck.mp4")
  const failure = await draw(session, stuck, film).catch(error => error)
  assert.equal(
    failure.message,
    "CODE_SCENE_TIMEOUT: 幕 tide（scenes/tide.tsx）第 8 帧超过 2000 ms 没有进度（死循环或帧内长时间不报 pulse），监督器已中止渲染进程",
  )
  // A stopped session stays stopped: a further run fails with the same error.
  await assert.rejects(draw(session, stuck, film), failure)
  const evidence = (await session.close())!
  const { trigger, sceneId, membersRemaining, profileRemoved, settledMs } = evidence.termination!
  assert.deepEqual([trigger, sceneId, membersRemaining, profileRemoved], ["scene-stall", "tide", 0, true])
  assert.notEqual(settledMs, null)
  // The counts of the end are in termination, so closed stays empty.
  assert.equal(evidence.closed, null)

  // Drawn only after the other browser was killed, which shows that this one is still usable.
  await draw(neighbour, calm, join(folder, "calm.mp4"))
  const undisturbed = (await neighbour.close())!
  assert.deepEqual(undisturbed.closed, { membersRemaining: 0, profileRemoved: true })

  assert.equal(blockTimedOutScene(stuck.project, failure), true)
  // The scene is blocked by now, so there is nothing left to replace.
  assert.equal(blockTimedOutScene(stuck.project, failure), false)
  const again = await open(stuck)
  await draw(again, stuck, film)
  const summary = summarizeSceneRuntime(stuck.project, [evidence, (await again.close())!])
  // Two scenes of 12 frames give 24, so the card fills the whole time of the scene it replaces.
  assert.equal((await probe(film)).streams[0].nb_frames, "24")
  // The second render went through, but a film with a card in it still counts as blocking.
  assert.equal(summary.blocking, true)
  assert.deepEqual(summary.blocked[0], {
    sceneId: "tide",
    module: "tide",
    code: "CODE_SCENE_TIMEOUT",
    message: failure.message.replace("CODE_SCENE_TIMEOUT: ", ""),
  })
})

test("scenes that fail are reported and the film goes on", async () => {
  // Each scene fails in its own way: while drawing, while loading, by a refused address, by
  // leaving the page, by holding a frame, by a missing picture and by removing the page's
  // elements.
  const film = await createFilm(join(folder, "failing"), {
    late: "export default ({ frame }) => { if (frame === 7) throw new Error('第七帧'); return null }",
    load: "throw new Error('加载')\nexport default () => null",
    reaching: "export default () => <img src='https://example.com/a.png' alt='' />",
    leaving:
      "export default ({ frame }) => { if (frame === 3) document.location.href = 'https://example.com'; return null }",
    waiting: `import { delayRender } from "remotion"
      export default ({ frame }) => { if (frame === 4) delayRender("潮水", { timeoutInMilliseconds: 50 }); return null }`,
    picture: "import { Img } from 'remotion'\nexport default ({ frame }) => frame === 5 && <Img src='/none.png' />",
    wrecking: "export default ({ frame }) => { if (frame === 6) document.body.replaceChildren(); return null }",
  })
  const session = await open(film)
  let evidence: SceneEvidence | null = null
  try {
    await draw(session, film, join(folder, "failing.mp4"))
  } finally {
    // Closing in finally ends the browser even if drawing throws, and the evidence is read only
    // after that.
    evidence = await session.close()
  }
  const { errors, termination } = evidence!
  const found = errors.map(({ sceneId, code, message }) => `${sceneId} ${code} ${message}`)
  // Repeated reports fall together and the order is fixed by sorting, so the check does not depend
  // on when each error came in.
  assert.deepEqual([...new Set(found)].sort(), [
    "late CODE_SCENE_RENDER_ERROR 第七帧",
    "leaving CODE_SCENE_PERMISSION_DENIED navigate-to 拒绝 https://example.com/",
    "load CODE_SCENE_LOAD_ERROR 加载",
    "picture CODE_SCENE_RENDER_ERROR The picture /none.png cannot be loaded",
    "reaching CODE_SCENE_PERMISSION_DENIED img-src 拒绝 https://example.com/a.png",
    'waiting CODE_SCENE_RENDER_ERROR The frame was held by "潮水" for more than 50 ms: continueRender() was not called',
    "wrecking CODE_SCENE_RENDER_ERROR 画面代码移走了影片所在的页面元素",
  ])
  assert.equal(termination, null)
  // Seven scenes of 12 frames each: no failure shortened the film.
  assert.equal((await probe(join(folder, "failing.mp4"))).streams[0].nb_frames, "84")
})

test("a run that draws nothing new ends by the limits of the whole", async () => {
  const film = await createFilm(join(folder, "limits"), { calm: CALM })
  // The stall limit lies below the whole-run limit, so the two runs below can tell which of them
  // struck.
  const limits = { hostStallMs: 300, timeoutMs: 600, settleMs: 100 }
  const runner = () =>
    openSceneRunner({ ...film, bundleDir: serveDir, publicRoot: film.publicDir, jobId: film.jobId, ...limits })
  const waiting = await runner()
  // Never settles, so only a limit can end the runs that wait for it.
  const forever = new Promise<never>(() => {})
  // This task never reports a start, so the 300 ms stall limit does not end it and the 600 ms
  // limit does. The message shows that as one second.
  await assert.rejects(
    waiting.run(() => forever),
    { code: "SCENE_RENDER_TIMEOUT", message: /^SCENE_RENDER_TIMEOUT: 渲染超过整任务上限 1 秒，监督器已中止渲染进程$/ },
  )
  // The path is noted before closing, to check afterwards that the profile folder is gone.
  const profile = waiting.browser.userDataDir!
  await waiting.close()
  assert.equal(existsSync(profile), false)

  const stalled = await runner()
  // Reports one of two frames and then nothing more, so the run ends as stalled before the
  // whole-run limit. No scene was being drawn, hence no suspect.
  const run = stalled.run(({ onStart, onProgress }) => {
    onStart({ frameCount: 2 })
    onProgress({ renderedFrames: 1 })
    return forever
  })
  await assert.rejects(run, { code: "SCENE_RENDER_STALLED", suspect: null })
  await stalled.close()
})

test("long and large films get more time, and WebGL is found where a scene uses it", async () => {
  const limits = { timeoutMs: 1_200_000, perFrameMs: 1000 }
  const minutes = (frames: number, width: number, height: number) =>
    sceneRenderTimeoutMs(frames, { width, height }, limits) / 60_000
  // 3000 frames at 1000 ms are 50 minutes. Four times the pixels of 1920 x 1080 make that 200, a
  // smaller picture does not shorten it, and without frames the base limit of 20 minutes stays.
  assert.deepEqual(
    [minutes(3000, 1920, 1080), minutes(3000, 3840, 2160), minutes(3000, 1280, 720), minutes(0, 3840, 2160)],
    [50, 200, 50, 20],
  )
  const { project, publicDir } = await createFilm(join(folder, "webgl"), {
    calm: CALM,
    own: "export default () => <canvas ref={canvas => void canvas?.getContext('webgl2')} />",
  })
  assert.equal(usesWebGl(project, publicDir), true)
  // Only the first scene is left here, and it uses no canvas.
  assert.equal(usesWebGl({ scenes: project.scenes.slice(0, 1) }, publicDir), false)
})
