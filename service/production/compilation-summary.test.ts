/*
 * Runs `compilationSummary` on small made-up projects and compares the parts of its answer. The
 * first test builds a work folder and a public folder in a temporary directory, so that a scene's
 * own source and its compiled text can disagree and the hints show which of them was judged. It
 * also covers the length in seconds. The second test needs no files: it passes a project without
 * scenes and varies only the settings and the speech report.
 */
import assert from "node:assert/strict"
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { test } from "node:test"
import type { VideoProject } from "../../contracts/film/project.ts"
import { compilationSummary } from "./compilation-summary.ts"

/**
 * Without `src` the scene has no `code` at all, as if it had not been compiled. Every scene lasts
 * 45 frames, on which the sums below rest.
 */
const scene = (id: string, module?: string, src?: string) => ({
  ...{ id, durationInFrames: 45, component: { id: "scene.code", params: { module } } },
  ...(src && { code: { src } }),
})

test("the summary judges scenes by their own source, else by what they were compiled to", async t => {
  const folder = await mkdtemp(join(tmpdir(), "compilation-summary-"))
  t.after(() => rm(folder, { recursive: true, force: true }))
  // The two folders are siblings, so `outside.js` in their parent lies beyond the public root.
  const [jobDir, publicRoot] = [join(folder, "work"), join(folder, "public")]
  await mkdir(join(jobDir, "scenes"), { recursive: true })
  await mkdir(publicRoot)
  // Reads `layout`, while the compiled text of this scene does not: no hint may appear.
  await writeFile(join(jobDir, "scenes", "own.tsx"), "({ layout }) => layout.content")
  await writeFile(join(jobDir, "scenes", "boxed.tsx"), "const { t, box } = useScene(input)")
  // Calls `useScene` but takes no `box` from it; `boxSizing` must not be mistaken for it.
  await writeFile(join(jobDir, "scenes", "edge.tsx"), 'const { t } = useScene(input); const boxSizing = "border-box"')
  // Neither `theme` nor `layout` is a whole word here, so this text passes for neither.
  await writeFile(join(publicRoot, "plain.js"), "themed; layouts")
  await writeFile(join(publicRoot, "full.js"), "props.theme, props.layout")
  await writeFile(join(folder, "outside.js"), "theme layout")
  // `gone` has no source file and `Odd_Name` is no acceptable file name, so both are judged by
  // their compiled text. The last scene has a source but no `code`, and is left out of the hints.
  const scenes = [
    scene("own", "own", "plain.js"),
    scene("boxed", "boxed", "plain.js"),
    scene("edge", "edge", "plain.js"),
    scene("compiled", "gone", "full.js"),
    scene("plain", "Odd_Name", "plain.js"),
    scene("outside", undefined, "../outside.js"),
    scene("uncompiled", "own"),
  ]
  const project = { fps: 30, scenes, brandOutro: { durationInFrames: 10 } } as unknown as VideoProject
  const summary = await compilationSummary(project, { publicRoot, jobDir, settings: { narration: true } })
  assert.deepEqual(
    summary.platformSafeArea.hints.map(({ sceneId, module }) => [sceneId, module]),
    [
      ["edge", "edge"],
      ["plain", "Odd_Name"],
      ["outside", null],
    ],
  )
  // Six of the seven scenes have code, and `full.js` is the one file inside the public root with
  // `theme` as a word.
  assert.deepEqual(summary.themeableScenes, { themeable: 1, total: 6 })
  // Seven scenes of 45 frames and an outro of 10 make 325 frames, at 30 a second 10.833.
  assert.equal(summary.totalSeconds, 10.833)
  assert.deepEqual([summary.runtimeErrors, summary.runtimeChecked], [[], false])
  // A timeline's total takes the place of that sum: 200 / 30 gives 6.667.
  const timeline = { totalDurationInFrames: 200 } as VideoProject["timeline"]
  assert.equal((await compilationSummary({ ...project, timeline }, { publicRoot })).totalSeconds, 6.667)
  // Without a frame rate the length is unknown, not infinite.
  assert.equal((await compilationSummary({ ...project, fps: 0 }, { publicRoot })).totalSeconds, null)
})

test("what the summary says of the voice", async () => {
  const voiceOf = async (options: Parameters<typeof compilationSummary>[1]) =>
    (await compilationSummary({ scenes: [] } as unknown as VideoProject, options)).voice
  const silent = { enabled: false, engines: null, fallbackAllowed: true, fallback: null, newSentences: 0 }
  assert.deepEqual(await voiceOf({}), silent)
  const settings = { narration: true, tts: { fallback: false } }
  const spoken = { ...silent, enabled: true, fallbackAllowed: false }
  // With narration on and no report, the number of new sentences is unknown, hence null and not 0.
  assert.deepEqual(await voiceOf({ settings }), { ...spoken, newSentences: null })
  // The report says nothing of a fallback, which then reads as false; its two cache misses are the
  // two new sentences.
  const tts = { enginesUsed: ["system"], sourceNote: "样片配音", cache: { misses: 2 } }
  const report = { engines: ["system"], fallback: false, sourceNote: "样片配音", newSentences: 2 }
  assert.deepEqual(await voiceOf({ settings, tts }), { ...spoken, ...report })
})
