/*
 * Exercises previewScene against a workspace opened for the tests, mostly by reading the corner
 * pixel of the picture it leaves on disk. The scenes paint a flat colour made from their inputs,
 * so one pixel shows which frame, props, times or saved source was used. The modules and works
 * written by one test stay in the shared workspace for the later ones.
 */
import assert from "node:assert/strict"
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { after, test } from "node:test"
import { encode } from "fast-png"
import { workspaceDir } from "../../base/disk/paths.ts"
import { produce } from "../../production/pipeline.ts"
import { createWork, openTestWorkspace, writeScene } from "../../production/work.fixture.ts"
import { readPng } from "../../render/stills/png.ts"
import { getJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import { blankFrameWarning, type PreviewInput, previewScene } from "./preview-scene.ts"

// The workspace opens at once, while the file loads; only the function it returns waits for the
// end. The folder below must therefore be made after this line.
after(openTestWorkspace())
mkdirSync(join(workspaceDir(), "code"), { recursive: true })

const writeModule = (name: string, code: string) => writeFileSync(join(workspaceDir(), "code", `${name}.tsx`), code)
const cornerOf = async (file?: string) => [...(await readPng(file!)).data.subarray(0, 3)]

test("requests that mix the modes, or name what isn't there, are refused", async () => {
  // The first four fail on the mix of fields, before a work is looked up, so "a" need not exist;
  // only the fifth gets as far as the lookup. The last one fails because 90 synthetic frames run
  // from 0 to 89.
  const cases: [PreviewInput, code: string][] = [
    [{}, "PREVIEW_INPUT"],
    [{ jobId: "a", text: "b", atSeconds: 0 }, "PREVIEW_INPUT"],
    [{ jobId: "a", atSeconds: 0, frame: 0 }, "PREVIEW_INPUT"],
    [{ jobId: "a", width: 320 }, "PREVIEW_INPUT"],
    [{ jobId: "a" }, "JOB_NOT_FOUND"],
    [{ module: "../../package" }, "CODE_MODULE_INVALID"],
    [{ module: "nothing" }, "CODE_MODULE_MISSING"],
    [{ module: "nothing", codeDir: "code" }, "FILE_NOT_FOUND"],
    [{ module: "ink-wash", codeDir: "/etc" }, "PATH_OUTSIDE_WORKSPACE"],
    [{ module: "ink-wash", frame: 90 }, "PREVIEW_FRAME"],
  ]
  for (const [input, code] of cases) await assert.rejects(previewScene(input), { code }, JSON.stringify(input))
})

test("a module is drawn with the given frame, props and sentences, and leaves only its picture", async () => {
  writeModule(
    "probe",
    `export default ({ frame, params, sentences: [, second] }) => <div style={{ position: "absolute", inset: 0,
      background: \`rgb(\${frame}, \${params.green}, \${second.id === "preview-2" ? second.start * 100 : 0})\` }} />`,
  )
  const sentences = ["一", { text: "二", start: 2, end: 3 }]
  const input = { module: "probe", codeDir: "code", frame: 89, props: { green: 7 }, sentences, width: 320, height: 180 }
  const { ok, timing, framePath, warnings } = await previewScene(input)
  // Red is frame 89, green the prop 7, and blue the second sentence's start of 2 times 100. Blue
  // would be 0 if that sentence had not received the id preview-2.
  assert.deepEqual([ok, timing, await cornerOf(framePath)], [true, "synthetic", [89, 7, 200]])
  assert.match(JSON.stringify(warnings), /PREVIEW_BLANK_FRAME/)
  // The finished picture has moved to another folder, so the staging folder must be empty again.
  assert.deepEqual(readdirSync(join(workspaceDir(), ".preview-scene")), [])

  writeModule("unclosed", "export default () => <b>")
  const failed = await previewScene({ module: "unclosed", codeDir: "code" })
  assert.deepEqual([failed.ok, failed.framePath], [false, undefined])
})

test("a work's scene is drawn as it is saved now, with its compiled timing while that still fits", async () => {
  const { id: jobId } = await createWork()
  await produce(jobId, { fromStoryboard: true, compileOnly: true }, { scheduleVerification: getJob })
  // Written after the compile, so the expected pixel 1, 2, 3 can only come from the source as
  // saved now, while the timing still comes from the compiled project.
  await writeScene(jobId, "moon", "#010203")
  const edited = await previewScene({ jobId, module: "moon", frame: 11 })
  assert.deepEqual([edited.timing, await cornerOf(edited.framePath)], ["saved-project", [1, 2, 3]])
  // With no frame given the default of 30 applies, which lies past the 24 frames of the compiled
  // scene.
  await assert.rejects(previewScene({ jobId }), { message: "frame 必须小于 24" })

  const board = join(jobPath(jobId), "storyboard.json")
  // The changed wording no longer matches the compiled scene, so the length falls back to 90
  // synthetic frames and frame 90 is just out of range.
  writeFileSync(board, readFileSync(board, "utf8").replace("两次。", "两回。"))
  await assert.rejects(previewScene({ jobId, frame: 90 }), { message: "frame 必须小于 90" })
  await patchJob(jobId, { status: "running" })
  await assert.rejects(previewScene({ jobId, atSeconds: 0 }), { code: "JOB_BUSY" })
})

test("a frame is blank when more than 99 of 100 pixels are alike", async () => {
  // Of 1000 pixels, the last 250 are 108 and still count as like the grey of 100; the first
  // `count` are 109 and don't. Ten of those leave 990 alike, exactly 99 in 100 and so no warning,
  // while nine leave 991.
  const onGrey = (count: number) => {
    const data = new Uint8Array(1000 * 4)
      .fill(100)
      .fill(108, 3000)
      .fill(109, 0, count * 4)
    return blankFrameWarning(encode({ width: 100, height: 10, data, channels: 4 }))
  }
  assert.equal(await onGrey(10), undefined)
  assert.equal((await onGrey(9))?.uniformRatio, 0.991)
})
