import assert from "node:assert/strict"
import { test } from "node:test"
import { compileProjectTransitions } from "../../../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import {
  assertExportOutroHardCut,
  exportBodyProps,
  exportOutroIsolation,
  exportOutroOptions,
  forceExportOutroHardCut,
  renderIsolatedBrand,
} from "./export-outro.ts"

/**
 * Three scenes of 60 frames give 180 frames of content, followed by 147 of outro. Fields in the
 * argument replace these, even with undefined, which is how a film loses its outro.
 */
const film = (more: object = {}) =>
  ({
    title: "潮汐",
    fps: 30,
    width: 320,
    height: 180,
    scenes: ["a", "b", "c"].map(id => ({ id, durationInFrames: 60, captions: [] })),
    brandOutro: { variant: "made-with", version: 1, durationInFrames: 147 },
    ...more,
  }) as unknown as VideoProject
/**
 * Half a second at 30 fps is 15 frames, which "trim" takes off the film's length.
 */
const fade = { kind: "crossfade", duration: 0.5, overlap: "trim" }
const composition = { width: 320, height: 180, fps: 30 }
const part = { composition, outputLocation: "outro.mp4" }

test("only the transition into the outro goes", () => {
  // A transition into the outro can be declared by the outro's id or by the last scene's index,
  // here 2. Even a cut of zero length counts.
  const into = { ...fade, between: ["c", "__brandOutro__"] }
  const cut = { kind: "cut", duration: 0, overlap: "trim", after: 2 }
  for (const last of [into, cut]) {
    const project = compileProjectTransitions(film({ transitions: [{ ...fade, between: ["a", "b"] }, last] }))
    assert.throws(() => assertExportOutroHardCut(project), {
      code: "OUTRO_ISOLATION_REQUIRED",
      message: "品牌片尾必须单独硬切导出；请在混音前调用 forceExportOutroHardCut",
    })
    const { timeline, ...forced } = forceExportOutroHardCut(project)
    assertExportOutroHardCut({ timeline, ...forced })
    // The fade between a and b stays, so the outro starts at 180 - 15 = 165.
    assert.deepEqual([timeline?.policy, timeline?.transitions.length, timeline?.brandOutro?.start], ["trim", 1, 165])
  }

  const undeclared = compileProjectTransitions(
    film({
      transitions: [
        { ...fade, after: 0 },
        { ...fade, after: 2 },
      ],
    }),
  )
  // With the declarations gone, they have to be rebuilt from the compiled timeline, and the first
  // fade must survive that.
  delete undeclared.transitions
  assert.equal(forceExportOutroHardCut(undeclared).timeline?.totalDurationInFrames, 165 + 147)

  const only = forceExportOutroHardCut(compileProjectTransitions(film({ transitions: [into] })))
  assertExportOutroHardCut(only)
  assert.equal(only.timeline, undefined, "scenes without transitions follow each other")

  const plain = film()
  // Strict equality asks for the same object: a film with nothing to remove is not copied.
  assert.equal(forceExportOutroHardCut(plain), plain)
})

test("the outro's part knows nothing of the film but its size, rate and encoding", async () => {
  const project = film()
  // The undefined fields, the log hook and both projects must all be dropped. The strict
  // comparison below would also notice a key left with the value undefined.
  const brandOutroRender = { locale: undefined, style: "lamp", project } as object
  const video = { crf: 18, x264Preset: undefined, onBrowserLog() {}, inputProps: { project } }
  const options = exportOutroOptions(project, { ...part, video, brandOutroRender })
  const inputProps = { variant: "made-with", version: 1, brandOutroRender: { style: "lamp" } }
  assert.deepEqual(options, {
    crf: 18,
    codec: "h264",
    muted: true,
    inputProps,
    frameRange: [0, 146],
    outputLocation: "outro.mp4",
    composition: { id: "BrandOutro", ...composition, durationInFrames: 147, props: inputProps },
  })
  const failing = (brandOutro?: object) => () => exportOutroOptions(film({ brandOutro }), part)
  assert.throws(failing(), { message: "作品没有品牌片尾" })
  assert.throws(failing({ durationInFrames: 2.5 }), { message: "品牌片尾帧数必须为正安全整数" })

  const body = exportBodyProps({ project: compileProjectTransitions(film({ transitions: [{ ...fade, after: 0 }] })) })
  // The outro has to vanish from both places, the project and its timeline.
  assert.deepEqual([body.project.brandOutro, body.project.timeline?.brandOutro], [undefined, null])
  const none = { required: false, mode: "none", composition: null, userModules: false }
  assert.deepEqual(exportOutroIsolation(film({ brandOutro: undefined })), none)

  const closed: unknown[] = []
  const session = { serveUrl: "http://x/", extra: {}, run: (task: any) => task({}), close: async () => "evidence" }
  const brand = { options, serveDir: "page", publicRoot: "public", jobId: "film", renderPaths: {} }
  // The drawing fails inside the session, yet the session must be closed, its evidence handed over
  // and the first error passed on.
  const render = renderIsolatedBrand(
    { ...brand, id: "BrandOutro", onClose: evidence => closed.push(evidence) },
    {
      openRenderSession: async () => session,
      selectComposition: async () => ({}),
      renderMedia: () => Promise.reject(Error("Page crashed!")),
    },
  )
  await assert.rejects(render, /Page crashed!/)
  assert.deepEqual(closed, ["evidence"])
})
