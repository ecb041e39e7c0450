// Every check on a small film that has exactly its fault.
import assert from "node:assert/strict"
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { after, test } from "node:test"
import { mediaMaker } from "../assets/media.fixture.ts"
import { importUserAsset } from "../assets/media-service.ts"
import { readJson, run } from "../base/common.ts"
import { dataDir } from "../base/disk/paths.ts"
import { produce } from "../production/pipeline.ts"
import type { RunSettings } from "../production/run-settings.ts"
import { openTestWorkspace } from "../production/work.fixture.ts"
import { createImportedStoryboardJob } from "../production/works/storyboard-import.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { checkDelivery, type DeliveryCheckReport, deliveryDiagnostics } from "./delivery.ts"
import { checkSceneCode } from "./scene-code-check.ts"

// The workspace opens at once, while the file loads; what the call returns runs after the last
// test.
after(openTestWorkspace())

/**
 * The picture depends on the frame number alone, so a repeated frame looks the same. The circle
 * wraps around: frame 15 puts it at 105 % 100 = 5.
 */
const MOVING = `export default ({ frame }) => <svg width="100%" height="100%" viewBox="0 0 100 100">
  <circle cx={(frame * 7) % 100} cy={35} r={18} fill="#fc6" /></svg>`
const CARD = `export default () => <h1 style={{ color: "white", margin: 60 }}>潮汐</h1>`
/**
 * Draws nothing itself, but its style reaches out of the scene and makes the caption band
 * transparent.
 */
const WITHOUT_BAND = `export default () => <style>{"[data-band-captions] { opacity: 0 }"}</style>`
/**
 * The set lives outside the component and grows with each new frame, so the height depends on what
 * was drawn before. Frame 0 drawn first is 40 pixels high; drawn again after frames 1 to 4 it is
 * 40 * 5 = 200.
 */
const REMEMBERING = `const drawn = new Set()
export default ({ frame }) => <div style={{ height: 40 * drawn.add(frame).size, background: "white" }} />`

const codeScene = (module: string, fields: object) => ({
  title: "潮",
  component: { id: "scene.code", params: { module } },
  ...fields,
})
const silent = (seconds: number) => ({ narration: "", duration: { mode: "fixed", seconds } })
/**
 * Drops repeated codes but keeps their first order, so the expected lists below are sensitive to
 * order.
 */
const hardCodes = (report: DeliveryCheckReport) => [
  ...new Set(deliveryDiagnostics(report).hardFailures.map(({ code }) => code)),
]

/**
 * Makes a film from storyboard to export in a job of its own. The scene modules go into the job's
 * folder, so they can be written only once the job exists, and they must be there before `produce`
 * runs.
 */
async function makeFilm(scenes: object[], modules: Record<string, string>, given: object = {}) {
  const settings = {
    width: 1280,
    height: 720,
    concurrency: 1,
    brandOutro: "off",
    musicFile: "library:none",
    outroMusic: false,
    ...given,
  }
  // Scenes are named by position, `s0`, `s1` and so on, which the later tests rely on.
  const storyboard = { contractVersion: 3, title: "潮", scenes: scenes.map((scene, i) => ({ id: `s${i}`, ...scene })) }
  const job = await createImportedStoryboardJob({ storyboard, settings })
  const folder = jobPath(job.id)
  await mkdir(join(folder, "scenes"), { recursive: true })
  for (const [name, source] of Object.entries(modules)) await writeFile(join(folder, "scenes", `${name}.tsx`), source)
  // The export uses a small frame and 10 fps to keep the work low. At that rate a silent scene of
  // 0.1 seconds is a single frame.
  const reviewCandidate = { ...job.settings, width: 640, height: 360, fps: 10 } as unknown as RunSettings
  const { report } = await produce(job.id, { fromStoryboard: true, reviewCandidate })
  return { folder, production: report! }
}

test("a good film passes without a warning; what is changed or broken afterwards is found", async () => {
  const { folder, production } = await makeFilm(
    ["潮水来了。", "潮水退了。"].map(narration => codeScene("tide", { narration, hold: 1.5 })),
    {
      tide: MOVING,
    },
  )
  // The untouched film is checked first, since the steps below damage the same folder.
  const report = await checkDelivery(folder)
  assert.deepEqual(deliveryDiagnostics(report), { hardFailures: [], styleWarnings: [] })
  const { pass, complete, visibleCaptions, sceneCode, slideshow, duration } = report
  // What has no evidence is never shown as passed.
  assert.deepEqual([pass, complete, visibleCaptions.status, sceneCode?.status], [true, false, "pass", "pass"])
  assert.deepEqual([slideshow?.status, slideshow?.score, typeof duration.deltaSeconds], ["measured", 25, "number"])
  assert.deepEqual([production.voiceCoverage?.suggestion, production.assetLicenses?.flagged], [undefined, 0])

  // The report gives its evidence folder with a placeholder for the data directory, which has to
  // be filled in before the folder can be read.
  const evidence = report.evidence.replace("PXN_DATA", dataDir())
  assert.equal((await readdir(evidence)).length, 4 + 12 + 2)
  const lines = (await readFile(join(evidence, "quality-and-limits.txt"), "utf8")).split("\n")
  // The empty last element comes from the newline that ends the file.
  assert.deepEqual(lines.slice(10), ["幻灯片化风险：25/100；measured（仅提醒）。", ""])

  // Three things break after the export: the scene's source gains a forbidden call, the report no
  // longer parses and the video is gone. The expected codes show that one failure does not keep
  // the other checks from reporting.
  await writeFile(join(folder, "scenes", "tide.tsx"), `${MOVING}\nfetch("/")`)
  await writeFile(join(folder, "report.json"), "{")
  await rm(join(folder, "preview.mp4"))
  // Through the command, on a machine whose browser does not start.
  const env = { ...process.env, QUENLOMIR_RENDER_SPIKE: "1", QUENLOMIR_SPIKE_MODE: "export-compare" }
  // The command is expected to fail, so its rejection is turned into a value. The error carries
  // the standard output, from which the complete report is still parsed.
  const refused = await run(process.execPath, ["dist/tools/run.js", "check:delivery", folder], { env }).catch(
    error => error,
  )
  assert.match(refused.message, /执行失败 \(1\)/)
  const broken: DeliveryCheckReport = JSON.parse(refused.stdout)
  assert.deepEqual(hardCodes(broken), [
    "DELIVERY_VIDEO_UNAVAILABLE",
    "CAPTION_RENDER_FAILED",
    "CODE_FORBIDDEN_API",
    "CODE_SOURCE_MISMATCH",
    "CODE_REPEAT_RENDER_FAILED",
    "DELIVERY_METADATA_INVALID",
  ])
  // A check that could not run says "unavailable", which is distinct from a failed or skipped one.
  const states = [broken.visibleCaptions, broken.sceneCode, broken.slideshow].map(section => section?.status)
  assert.deepEqual(states, ["unavailable", "unavailable", "unavailable"])
})

test("a hidden caption fails the delivery; a voice without a pause only gets advice", async () => {
  // One long sentence without inner punctuation, so the voice gets no place to pause.
  const narration = "海边的人按潮水安排一天退潮时赶海涨潮时出船几百年都是这样过来的。"
  const { folder, production } = await makeFilm([codeScene("tide", { narration }), codeScene("tide", silent(0.1))], {
    tide: WITHOUT_BAND,
  })
  const report = await checkDelivery(folder)
  assert.deepEqual([report.pass, hardCodes(report)], [false, ["CAPTION_NOT_VISIBLE"]])
  // The advice on the voice stands in the production report and is absent from the hard failures
  // above.
  assert.equal(production.voiceCoverage?.suggestion?.code, "VOICE_COVERAGE_HIGH")
})

test("a scene that remembers earlier frames fails the delivery, and one that hangs is named", async () => {
  // Half a second at 10 fps gives the first scene several frames, enough for its memory to change
  // a repeated one.
  const { folder } = await makeFilm([codeScene("tide", silent(0.5)), codeScene("tide", silent(0.1))], {
    tide: REMEMBERING,
  })
  const report = await checkDelivery(folder)
  assert.deepEqual([report.pass, hardCodes(report)], [false, ["CODE_NONDETERMINISTIC"]])

  // Counts how often the renderer is closed. The expected 1 shows that it is released once even
  // though every still was rejected.
  let closed = 0
  const stop = Object.assign(new Error("stopped"), { code: "CODE_SCENE_TIMEOUT", sceneId: "s0", module: "tide" })
  const hanging = () => ({ still: () => Promise.reject(stop), close: async () => closed++ })
  // The film shows a card where its export stopped a scene, however well that scene draws now.
  const blocked = [{ sceneId: "s1", code: "CODE_SCENE_TIMEOUT", message: "stopped" }]
  // Replaces the whole export report, so the blocked scene `s1` is all that the check can learn
  // from it.
  await writeFile(join(folder, "report.json"), JSON.stringify({ sceneCode: { runtime: { blocked } } }))
  // Calls the check directly to pass in the hanging renderer. The two findings have different
  // sources: `s1` comes from the export report, `s0` from the rejected still.
  const section = await checkSceneCode(folder, await readJson(join(folder, "project.json")), folder, () => "", hanging)
  const found = section?.diagnostics.map(({ code, sceneId }) => `${sceneId} ${code}`)
  assert.deepEqual(
    [section?.status, found, closed],
    ["unavailable", ["s1 CODE_SCENE_TIMEOUT", "s0 CODE_SCENE_TIMEOUT"], 1],
  )
})

test("a slideshow, a picture without a licence and narration turned off block nothing", async () => {
  await mkdir(dataDir(), { recursive: true })
  const { id: assetId } = await importUserAsset(await mediaMaker(dataDir()).picture("sea.png"))
  // Both scenes show the same motionless card, which drives the slideshow score to 100. Only the
  // first uses the imported picture, so only `s0` can be named for its licence.
  const scenes = [
    codeScene("card", { ...silent(2.5), assets: [{ slot: "sea", assetId }] }),
    codeScene("card", { ...silent(2.5), narration: "潮水来了。" }),
  ]
  // Narration is off for the whole film though the second scene has a text, so the caption check
  // reports "skip" and not "pass".
  const { folder, production } = await makeFilm(scenes, { card: CARD }, { narration: false })
  const { pass, slideshow, visibleCaptions } = await checkDelivery(folder)
  // The highest score seen here still ends as a warning and leaves `pass` true.
  assert.deepEqual([pass, slideshow?.status, slideshow?.score, visibleCaptions.status], [true, "warning", 100, "skip"])
  assert.deepEqual(
    production.assetLicenses?.items.map(item => [item.sceneId, item.assetId]),
    [["s0", assetId]],
  )
})
