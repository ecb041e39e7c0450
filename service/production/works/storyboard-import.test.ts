/*
 * Imports storyboards into a temporary workspace, and also tries the separate checks of paths,
 * settings, parameters and warnings directly. Small builders make boards whose scenes differ just
 * in id and component, and creation is given simple replacements for its outside steps, so a test
 * varies only what it is about. Works made by one test stay on disk for the next, which is why
 * refusals are judged by a count before and after.
 */
import assert from "node:assert/strict"
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { after, test } from "node:test"
import { jobsDir, uploadsDir } from "../../base/disk/paths.ts"
import {
  refreshedImportWarnings,
  validateStoryboard,
  validateStoryboardDetailed,
} from "../../scenes/board/storyboard-check.ts"
import {
  checkSettingsPaths,
  createImportedStoryboardJob,
  prepareBoardWithSettings,
  storyboardImportError,
} from "./storyboard-import.ts"

const root = mkdtempSync(join(tmpdir(), "storyboard-import-"))
// The imports have already been evaluated when this runs, so both folders take effect only where
// the environment is read on call, not on load.
process.env.PXN_WORKSPACE = join(root, "workspace")
process.env.PXN_DATA = join(root, "data")
mkdirSync(join(root, "workspace", "public", "assets"), { recursive: true })
after(() => rmSync(root, { recursive: true }))

const quote = "潮汐由月球和太阳的引力共同造成，一天通常涨落两次。"
const scene = (id: string, component: object) => ({
  id,
  title: "潮汐从哪里来",
  narration: "潮汐来自月球的引力。",
  sourceQuote: quote,
  component,
})
/**
 * Scene ids count from s0. The slash in the title is there for the file name, where it has to
 * become an underscore.
 */
const board = (...components: object[]) => ({
  contractVersion: 3,
  title: "潮汐/涨落",
  scenes: components.map((component, i) => scene(`s${i}`, component)),
})
const cards = board({ id: "classic.card", params: { role: "intro" } }, { id: "classic.card", params: {} })
/**
 * Extraction hands back the text as it is and the other steps do next to nothing, so the stored
 * source can be compared word for word.
 */
const outside = {
  extractDocument: (file: string) => readFile(file, "utf8"),
  snapshotDocumentImages: async () => {},
  resolveBoardAssets: async () => {},
  assignOutroStyle: async () => "still",
}

test("a storyboard becomes a work in its own style, with what its quotes rest on", async () => {
  const codeWarnings = [{ code: "CODE_MODULE_SHADOWS_TEMPLATE", message: "A module has the name of a template" }]
  const settings = { visualStyle: "motion" }
  const job: any = await createImportedStoryboardJob({ storyboard: cards, settings, codeWarnings }, outside)
  // The settings asked for "motion", but the board is made of classic cards, and its own style
  // wins.
  assert.equal(job.settings.visualStyle, "classic")
  assert.equal(job.originalName, "潮汐_涨落.txt")
  assert.deepEqual([job.sourceVerification, job.importWarnings], ["provided-quotes-only", codeWarnings])
  assert.equal("importNotes" in job, false)
  const source = readFileSync(join(jobsDir(), job.id, "source.txt"), "utf8")
  // The notice comes first, then one quote for each of the two scenes, repeated although they are
  // equal.
  assert.match(source, /^外部提交分镜的引用摘录：.*核实。\n\n潮汐由.*两次。\n\n潮汐由.*两次。$/)

  const known: any = await createImportedStoryboardJob({ storyboard: cards, sourceText: quote.repeat(2) }, outside)
  assert.equal(known.sourceVerification, "provided-source-text")
  // Neither import may leave its intermediate document among the uploads.
  assert.deepEqual(readdirSync(uploadsDir()), [])
})

test("a refused import says where and leaves nothing", async () => {
  const works = () => readdirSync(jobsDir()).length
  const before = works()
  for (const [input, code] of [
    [{ storyboard: cards, sourceText: 5 }, "SOURCE_TEXT_INVALID"],
    [{ storyboard: cards, settings: [] }, "SETTINGS_INVALID"],
    [{ storyboard: cards, settings: { musicFile: "gone.mp3" } }, "FILE_NOT_FOUND"],
    [{ storyboard: board({ id: "classic.card" }) }, "SCHEMA_INVALID"],
    [{ storyboard: { scenes: [{ id: "a", capability: { id: "physics.orbit" } }] } }, "L1_REMOVED"],
  ] as const) {
    // An import that wrongly succeeds yields null, and reading its status then fails the test.
    const error = await createImportedStoryboardJob(input as any, outside).then(
      () => null,
      thrown => thrown,
    )
    assert.equal(error.status, 400)
    const body = storyboardImportError(error)
    assert.equal(body.errors[0].code, code)
    // An empty list of next actions passes, being truthy; an empty hint does not.
    assert.ok(body.errors.every(({ hint, nextActions }) => hint && nextActions))
  }
  assert.equal(works(), before)
  // An error whose list is empty still counts as one finding, built from its message and the
  // defaults. No `docs` key may appear when there is nothing to put there.
  assert.deepEqual(storyboardImportError(Object.assign(new Error("坏了"), { errors: [] })), {
    ok: false,
    errors: [
      {
        sceneId: null,
        path: "",
        code: "OPERATION_FAILED",
        message: "坏了",
        hint: "核对输入与当前任务状态后重试",
        nextActions: [],
      },
    ],
    warnings: [],
  })
})

test("selected assets may not lead out of the workspace", async () => {
  writeFileSync(join(root, "secret.png"), "")
  symlinkSync(join(root, "secret.png"), join(root, "workspace", "public", "assets", "a1.png"))
  const select = (assetId: string) => checkSettingsPaths({ sceneAssets: { s0: { assetId } } })
  // The link lies inside the assets folder but leads to a file beside the workspace, so the
  // refusal has to come from where it ends.
  await assert.rejects(select("a1"), { code: "PATH_OUTSIDE_WORKSPACE" })
  // "a" is only the beginning of "a1.png", not its id, so the bad link must not be looked at.
  await select("a")
})

test("an older board brings its own settings and notes", () => {
  const diagram = { layout: "hub", nodes: [1, 2].map(i => ({ id: `n${i}`, label: "甲", revealAt: i })), edges: [] }
  // The undefined component overrides the one from the builder, which leaves the diagram as the
  // scene's only picture.
  const scenes = ["a", "b"].map(id => ({ ...scene(id, {}), component: undefined, diagram, type: "keypoints" }))
  const { board: migrated, settings, notes } = prepareBoardWithSettings({ title: "潮汐", scenes }, "", {})
  assert.equal(migrated.scenes[0].component.id, "motion.diagram")
  // Only what the board implies is returned, not the full settings. The style follows from the
  // migrated component, as none was set.
  assert.deepEqual([settings, notes.length], [{ visualStyle: "motion" }, 2])
})

test("the floors of the settings and the parameters of scene code are checked with the board", () => {
  const styleFloors = { dwell: { textMinSeconds: 0 }, cuts: { maxHardCuts: 1.5 } }
  const { ok, errors } = validateStoryboardDetailed(cards, "", { styleFloors })
  assert.equal(ok, false)
  // Both faults are reported in one pass: a floor that may not be changed at all, and one that may
  // but not to 1.5.
  assert.deepEqual(
    errors.map(({ code, path }) => [code, path]),
    [
      ["FLOOR_NOT_OVERRIDABLE", "settings.styleFloors.dwell"],
      ["STYLE_FLOOR_INVALID", "settings.styleFloors.cuts.maxHardCuts"],
    ],
  )
  // Two scenes share one module, and each must get its own warning about the text "大" where a
  // number is declared.
  const coded = board(...["m", "m"].map(module => ({ id: "scene.code", params: { module, props: { size: "大" } } })))
  const paramSpecs = { m: { size: { label: "大小", type: "number" } } }
  const { warnings } = validateStoryboardDetailed(coded, "", {}, { paramSpecs })
  assert.deepEqual(
    warnings.map(({ sceneId, code }) => [sceneId, code]),
    [
      ["s0", "PARAM_TYPE"],
      ["s1", "PARAM_TYPE"],
    ],
  )
  assert.throws(() => validateStoryboard(null), /^Error: 分镜格式不正确：data /)
})

test("the props of a work's own module are judged by what it declares, not by a template of its name", async () => {
  const props = { moon: [1, 2], sun: 1 }
  const verse = { id: "scene.code", params: { module: "typography-stage", props } }
  const storyboard = board({ id: "classic.card", params: { role: "intro" } }, verse)
  // Whatever module is asked for, the source declares `moon` alone. So `sun` is the one unknown
  // prop, and a complaint about `moon` would mean that other declarations were used.
  const sourceOf = () => 'export const meta = { params: { moon: "Its place" } }'
  const { importWarnings }: any = await createImportedStoryboardJob({ storyboard, sourceOf }, outside)
  const unknown = importWarnings.filter(({ code }: any) => code === "PARAM_UNKNOWN")
  assert.deepEqual(
    unknown.map(({ path }: any) => path),
    ["component.params.props.sun"],
  )
})

test("warnings about imported sources outlive a new check, once", () => {
  const source = { code: "CODE_X", sceneId: "a", path: "", module: "m", message: "" }
  const current = { ...source, hint: "again" }
  const fresh = { code: "TITLE_SOFT_LIMIT", sceneId: "a" }
  // The earlier source warning is kept without the new hint, and its repetition is dropped. The
  // old title warning goes, since the new check speaks for the board as it is now.
  assert.deepEqual(refreshedImportWarnings([source, { ...fresh, sceneId: "old" }], [current, fresh]), [source, fresh])
})
