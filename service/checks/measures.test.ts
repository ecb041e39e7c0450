/*
 * Pins the answers of the film checks on small made-up films, often on both sides of the point
 * where a finding begins. The film helper turns a few scene fields into a project, which goes to
 * one report function or through runPerceptualChecks to all dimensions at once. Other tests hand
 * plain values, source strings or pictures straight to the function under test. Limits such as the
 * caption gap come from the installed floors table, so a change there can move the expected
 * results. The tests share only constants and pure helpers and can run in any order.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { VideoProject } from "../../contracts/film/project.ts"
import { assetLicenseReport, classifyLicense } from "./asset-license.ts"
import { captionBeatReport } from "./caption-beats.ts"
import { cutsReport } from "./cuts.ts"
import { sceneCodeQualityLine } from "./delivery/quality-text.ts"
import { compareFrames, sceneCodeSampleFrames, shuffledOrder } from "./determinism.ts"
import { checkOutputRoot, evidencePath } from "./output-root.ts"
import { perceptualMarkdown, runPerceptualChecks } from "./perceptual.ts"
import type { SceneCodeSection } from "./scene-code-check.ts"
import { markSceneCodeUnmeasured, rasterRenderAdvice } from "./scene-code-check.ts"
import { scoreSlideshow, textOnlySource } from "./slideshow.ts"
import { captionSampleBand, captionSampleFrames, captionsDisabledByDesign } from "./visible-captions.ts"
import { voiceCoverageReport } from "./voice-coverage.ts"

/**
 * Spread into a scene, this makes isSceneCode pick it out. The tests of unmeasured dimensions,
 * lyrics and repeat renders depend on that.
 */
const CODE = { component: { id: "scene.code", params: { module: "tide" } } }
/**
 * Frames count from the start of the scene, not of the film, and the end frame is exclusive: a
 * caption from 7 to 8 is seen on frame 7 alone.
 */
const caption = (startFrame: number, endFrame: number, text = "潮水") => ({ text, startFrame, endFrame })
/**
 * A scene lasts 300 frames, ten seconds at 30 fps, unless its own fields say otherwise, because
 * they are spread last. Ids follow the position, so DOM samples and sentences can refer to "s0".
 * The double cast lets a test leave out fields or give invalid ones.
 */
const film = (scenes: object[], fields: object = {}) =>
  ({
    fps: 30,
    width: 1920,
    height: 1080,
    scenes: scenes.map((scene, i) => ({ id: `s${i}`, durationInFrames: 300, captions: [], ...scene })),
    ...fields,
  }) as unknown as VideoProject
/**
 * Puts the status and its codes into one string, such as "fail TEXT_DWELL_TOO_SHORT", in the order
 * of the floors table.
 */
const statuses = ({ dimensions }: ReturnType<typeof runPerceptualChecks>) =>
  dimensions.map(({ status, codes }) => [status, ...codes].join(" "))

test("evidence goes to the data folder, else to the workspace, else to the temporary folder", () => {
  // Undefined in the first case lets the real write test run: it climbs from a folder that does
  // not exist to the nearest one that does. In the third case both folders lie in an application
  // pack, so even a positive write test cannot win them the evidence.
  const cases = [
    [{ PXN_DATA: "/tmp/not/there/yet" }, undefined, "/tmp/not/there/yet/delivery", "PXN_DATA"],
    [{ PXN_DATA: "/data", PXN_WORKSPACE: "/w" }, () => false, "/w/.cache/delivery", "PXN_WORKSPACE/.cache"],
    [
      { PXN_DATA: "/a/app.pack/d", PXN_WORKSPACE: "/a/app.pack" },
      () => true,
      "/t/quenlomir-checks/delivery",
      "TMPDIR/quenlomir-checks",
    ],
  ] as const
  for (const [env, isWritable, root, label] of cases) {
    const output = checkOutputRoot("delivery", { env, isWritable, tmp: "/t" })
    // The path in a report starts with the label in place of the real base folder, so
    // "/w/.cache/delivery/check-1" reads "PXN_WORKSPACE/.cache/delivery/check-1".
    assert.deepEqual([output.root, evidencePath(output, `${root}/check-1`)], [root, `${label}/delivery/check-1`])
  }
})

test("a caption beat is long or dense only beyond its floor, and neither fails a film", () => {
  // At 30 fps these last 1, 3.5, 4 and 10 seconds. The median is the mean of the middle two, 3.75.
  // The beat of 3.5 seconds is not yet long, and only the fifteen characters of the last one are
  // dense.
  const captions = [caption(0, 30), caption(0, 105), caption(0, 120), caption(0, 300, "潮".repeat(15))]
  const { overall } = captionBeatReport(film([{ captions }]))
  const indexes = [overall.longDurationBeats, overall.denseTextBeats].map(beats => beats.map(beat => beat.beatIndex))
  assert.deepEqual([overall.medianSeconds, indexes], [3.75, [[2, 3], [3]]])

  const beats = runPerceptualChecks(film([{ captions }])).dimensions[1]
  assert.equal(beats.status, "pass")
  // Beat 2 is long but light, so its reason AUDIO_BOUND stands in for its code. Beat 3 is long and
  // dense and shows up under both codes. The status is still a pass, since classification leaves
  // none of the four an error.
  assert.deepEqual(
    beats.diagnostics.map(({ code, reason }) => reason ?? code),
    ["AUDIO_BOUND", "CAPTION_BEAT_TOO_LONG", "CAPTION_BEAT_TOO_DENSE", "CAPTION_MEDIAN_TOO_LONG"],
  )
  const off = { styleFloors: { captionBeats: { enabled: false } } }
  assert.deepEqual(runPerceptualChecks(film([{ captions }]), off).dimensions[1].codes, [])
})

test("every section has its own allowance of hard cuts, and a transition that cannot be drawn is one", () => {
  // The number 0 and the text "0" are two sections, and a blank label is none. Boundaries 0, 1, 3
  // and 7 therefore lie inside a section. Section 0 owns three of them, even though it is
  // interrupted, and may keep the first, so 1 and 7 are surplus.
  const labels = [0, 0, 0, "0", "0", " ", " ", 0, 0]
  const report = cutsReport(film(labels.map(segment => ({ segment }))))
  const surplus = report.diagnostics.map(({ boundaryIndex, measured }) => `${boundaryIndex} of ${measured}`)
  assert.deepEqual([report.pass, report.measurements.hardCutsInSegment, surplus], [true, 4, ["1 of 3", "7 of 3"]])

  // Fits the only boundary of two scenes of 300 frames: the window ends at 300 and is as long as
  // the stated duration. Each case below changes one thing about it.
  const fade = { outIndex: 0, kind: "crossfade", durationInFrames: 10, start: 290, end: 300 }
  // Each row holds the transitions, the expected reasons and the number of hard cuts. A fade after
  // the last scene is accepted. A rejected transition leaves its boundary a hard cut, and of two
  // for the same boundary neither counts.
  const cases: [unknown[], string[], number][] = [
    [[fade, { ...fade, outIndex: 1 }], [], 0],
    [[{ ...fade, end: 295 }], ["EXECUTABLE_WINDOW_INVALID"], 1],
    [[{ ...fade, kind: "cut" }], ["CUT_WINDOW_INVALID"], 1],
    [[fade, fade], ["DUPLICATE_BOUNDARY"], 1],
    [[null, { outIndex: 0.5 }], ["TRANSITION_NOT_OBJECT", "OUT_INDEX_INVALID"], 1],
  ]
  for (const [transitions, reasons, cuts] of cases) {
    const { pass, diagnostics, measurements } = cutsReport(film([{}, {}], { timeline: { transitions } }))
    const found = diagnostics.map(({ reason }) => reason)
    assert.deepEqual([pass, found, measurements.hardCutCount], [!reasons.length, reasons, cuts])
  }
})

test("a dimension without evidence is a skip, and one that fails leaves the others measured", () => {
  const box = { left: 400, top: 300, right: 900, bottom: 500 }
  // Shows one text on frame 10 and on a last frame. A last frame of 45 meets the dwell floor and
  // 44 misses it.
  const seen = (last: number, rect = box) => ({
    domSamples: [10, last].map(frame => ({ sceneId: "s0", frame, elements: [{ id: "h", text: "潮", rect }] })),
  })
  // The expected strings are for dwell, caption beats and occlusion. A caption without length
  // breaks only the caption dimension. In the third row scene s1 has no samples, which is enough
  // to turn dwell and occlusion into skips although s0 was measured.
  const cases: [VideoProject, string[]][] = [
    [film([{}]), ["skip", "skip", "skip"]],
    [film([{ captions: [caption(5, 5)] }], seen(45)), ["pass", "fail PERCEPTUAL_DATA_INVALID", "pass"]],
    [film([{}, {}], seen(45)), ["skip", "skip", "skip"]],
    [
      film([{}], seen(44, { ...box, bottom: 960 })),
      ["fail TEXT_DWELL_TOO_SHORT", "skip", "fail LAYOUT_IN_CAPTION_BAND"],
    ],
  ]
  for (const [project, expected] of cases) {
    assert.deepEqual(statuses(runPerceptualChecks(project)), [...expected, "skip", "skip"])
  }
  // Before marking, dwell fails and occlusion passes. Marking keeps the failure but turns the pass
  // into a skip, which with the three earlier skips makes four.
  const coded = film([CODE], seen(44))
  const marked = markSceneCodeUnmeasured(runPerceptualChecks(coded), coded)
  assert.deepEqual(marked.summary, { pass: 0, fail: 1, skip: 4 })
  assert.throws(() => runPerceptualChecks(film([{ durationInFrames: 1.5 }])), { code: "PERCEPTUAL_PROJECT_INVALID" })
  // No placeholder of a rule may survive into the table, nor a floor that was looked up and not
  // found.
  assert.doesNotMatch(perceptualMarkdown(), /undefined|[{}]|formMinSeconds/)
})

test("captions are sampled at two moments; a film has none by design only when it says so", () => {
  // With several captions the middle of the first and of the last is taken, with one its first and
  // last frame. Blank captions and those beyond the scene are ignored. The one from 290 is cut at
  // the scene's end, so its middle is 294, and 300 frames of the scene before make 594.
  const cases: [object[], number[]][] = [
    [
      [{ captions: [caption(0, 11), caption(20, 30, " ")] }, { captions: [caption(290, 400), caption(400, 500)] }],
      [5, 594],
    ],
    [[{ captions: [caption(9.5, 20)] }], [10, 19]],
    [[{ captions: [caption(7, 8)] }], [7]],
  ]
  for (const [scenes, frames] of cases) {
    assert.deepEqual(
      captionSampleFrames(film(scenes)).map(({ frame }) => frame),
      frames,
    )
  }
  const lyrics = { ...CODE, narration: "啦", code: { params: { lyricsMode: true } } }
  // In turn: a narration that is present but blank, a lyrics mode, a scene that says nothing about
  // narration, and an empty narration contradicted by a sentence. Only the first two count as a
  // decision to have no captions.
  const scenes = [{ narration: " " }, lyrics, {}, { narration: "", sentences: [{ text: "潮" }] }]
  assert.deepEqual(
    scenes.map(scene => captionsDisabledByDesign(film([scene]))),
    [true, true, false, false],
  )
})

test("captions are looked for in the preset band, except where they stand below it", () => {
  const bottomAt = (width: number, height: number) => captionSampleBand(film([], { width, height })).bottom
  // At 2160 lines the preset edge would be 2008.8, but the captions reach down to 2090, so the
  // larger value must win.
  assert.deepEqual([bottomAt(1920, 1080), bottomAt(3840, 2160)], [1080 * 0.93, 2160 - 70])
})

test("repeat renders: the frames, their second order and the tolerance", () => {
  // The scenes start at frames 0, 2 and 10. The middle one has no code and is not sampled. The
  // long one is sampled at its own frames 25, 55 and 85, and the short one has only two frames to
  // give.
  const scenes = [{ ...CODE, durationInFrames: 2 }, { durationInFrames: 8 }, { ...CODE, durationInFrames: 100 }]
  assert.deepEqual(
    sceneCodeSampleFrames(film(scenes)).map(({ frame }) => frame),
    [0, 1, 35, 65, 95],
  )
  // Two frames must come back swapped for each seed tried, or the second round would repeat the
  // order of the first.
  for (let seed = 0; seed < 8; seed++) assert.deepEqual(shuffledOrder([1, 2], seed), [2, 1])

  // Raises all four channels of the first pixels by the given level, in a picture of 400 pixels at
  // four bytes each.
  const picture = (level: number, pixels: number) => ({
    width: 20,
    height: 20,
    data: new Uint8Array(1600).fill(level, 0, pixels * 4),
  })
  // A difference of 2 is tolerated even on every pixel. A difference of 3 is tolerated on one
  // pixel in 400 but not on two, and another size is never consistent.
  const others = [picture(2, 400), picture(3, 1), picture(3, 2), { ...picture(0, 0), width: 10 }]
  assert.deepEqual(
    others.map(other => compareFrames(picture(0, 0), other).consistent),
    [true, true, false, false],
  )
})

test("what a scene's source tells of its picture", () => {
  const advice = (source: string) => rasterRenderAdvice(source).map(item => [item.jpegAssets, item.styleLocations])
  // The extension counts in capitals and before a query. A filter of "none" is neutral despite its
  // spaces and capital, so the transform stands alone and no locations are given.
  assert.deepEqual(advice('<img src="A.JPG?v=1" style={{ transform: t, filter: ` None ` }} />'), [[["A.JPG?v=1"], []]])
  const locations = [
    { property: "transform", line: 1 },
    { property: "mixBlendMode", line: 2 },
  ]
  assert.deepEqual(advice('x = { transform: t,\n "mixBlendMode": "screen" }'), [[[], locations]])
  // Names taken out of an object by destructuring set no style, and a transform of "none" switches
  // nothing on.
  assert.deepEqual(advice('const { transform: a, filter: b } = x; y = { transform: "none" }'), [])

  const sources = [
    "<div>{a}</div>",
    "<Card><svg />潮</Card>",
    "<Card>潮</Card>",
    "<p style={{ borderRadius: 4 }} />",
    "<p> </p>",
  ]
  // Null means that the source alone does not settle the question, which is different from a clear
  // no.
  assert.deepEqual(sources.map(textOnlySource), [true, false, null, null, null])
})

test("a slideshow's score is a range while an observation is missing", () => {
  const seen = { repeatedLayout: 1, textOnly: 1, allHardCuts: true }
  assert.equal(scoreSlideshow({ ...seen, stillness: 0.5 }).score, 73)
  // The missing stillness is tried at both ends: 45 for none and 100 for full. Halfway lies 72.5,
  // which gives the 73 above.
  const { score, scoreRange } = scoreSlideshow({ ...seen, stillness: null })
  assert.deepEqual([score, scoreRange], [null, [45, 100]])
})

test("a voice that leaves no pause gets advice, one that fills four fifths does not", () => {
  const project = film([{ narration: "潮".repeat(36) }, { narration: "" }])
  const spoken = (durationSeconds: number) => ({ sentences: [{ sceneId: "s0", durationSeconds }] as never })
  const { overall, suggestion } = voiceCoverageReport(project, spoken(9))!
  // Nine seconds of voice in a scene of ten cover 0.9, and 0.45 of the whole film. To come down to
  // four fifths the scene needs 11.25 seconds, so the hold of 1.25 is given as 1.3.
  const remedy = { sceneId: "s0", coverage: 0.9, holdSeconds: 1.3, trimCharacters: 20 }
  assert.deepEqual([overall, suggestion?.scenes], [0.45, [remedy]])
  assert.equal(voiceCoverageReport(project, spoken(8))?.suggestion, undefined)
  // Without any spoken sentence there is no report at all, rather than a coverage of zero.
  assert.equal(voiceCoverageReport(project, { sentences: [] }), null)
})

test("licence texts are sorted by their markers; only one that was never entered is looked up", async () => {
  // "Acme Inc" shows that the letters NC count only as a marker of their own. Where a text carries
  // two markers, the restricted one beats the unclear one.
  const texts = ["MIT", "Acme Inc", "CC-BY-NC-4.0", "Non commercial", "NC, unverified", "待确认", " ", undefined]
  assert.equal(texts.map(classifyLicense).join(" "), "ok ok restricted restricted restricted unclear missing missing")
  // The hero's licence was entered as blank, so it stays missing although the library knows "free"
  // as CC0. The clip "free" has no metadata, is looked up and comes out clean of flags. "gone" is
  // not in the library, and music is reported without an asset id.
  const used = {
    assets: [{ sceneId: "a", slot: "hero", assetId: "free", metadata: { license: "" } }],
    clips: ["free", "gone"].map(assetId => ({ sceneId: "b", assetId, metadata: null })),
    music: { license: "unverified-user-import", title: "雨.mp3" },
  }
  const { checked, items } = await assetLicenseReport(used, () => [{ id: "free", metadata: { license: "CC0" } }])
  const flags = items.map(({ slot, assetId, status }) => `${slot} ${assetId} ${status}`)
  assert.deepEqual([checked, flags], [4, ["hero free missing", "clip gone missing", "music null unclear"]])
})

test("advice that several modules share is given once", () => {
  const advice = (file: string, hint: string) => ({ file, hint })
  // The count stays at three warnings, while files with the same hint are joined at the place
  // where that hint first appears.
  const warnings = [advice("a.tsx", "改用 PNG。"), advice("b.tsx", "移出运镜。"), advice("c.tsx", "改用 PNG。")]
  const line = sceneCodeQualityLine({ status: "pass", warnings } as SceneCodeSection)
  assert.match(line, /渲染排查提醒 3 条：a\.tsx、c\.tsx：改用 PNG。；b\.tsx：移出运镜。。/)
})
