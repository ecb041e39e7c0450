// The rounds of both reviews with the real questions and repairs. Nothing is drawn here.
import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import files, { mkdir, symlink, writeFile } from "node:fs/promises"
import { syncBuiltinESMExports } from "node:module"
import { join } from "node:path"
import { after, test } from "node:test"
import { writeJson } from "../../base/common.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { standInTools } from "../../providers/llm/authors.fixture.ts"
import { jobPath, patchJob, readStoredJob } from "../../workspace/jobs/job-store.ts"
import { produce } from "../pipeline.ts"
import { createWork, openTestWorkspace, writeScene } from "../work.fixture.ts"
import { STOPPED } from "./compiled-review.ts"
import type { ContactSheetManifest } from "./contact-sheet.ts"
import { repairWeakestScene, reviewFilm, validateFilmReview } from "./critique.ts"
import { type FilmReviewOperations, type FilmReviewOptions, runFilmReview } from "./film-review.ts"
import { authoredFingerprint } from "./fingerprints.ts"
import { modulesOf, recordOf, reviewer, textOf, verdict } from "./review.fixture.ts"

after(openTestWorkspace())
const tools = standInTools(dataDir())
const SOURCES = ["mp4", "compiled"] as const

/**
 * Opens a compiled work whose film is a short text, so that a review runs its real rounds while
 * sheet and delivery check are stood in for. Tests replace single steps through the arguments of
 * review.
 */
async function openWork(source: (typeof SOURCES)[number] = "mp4") {
  const { id, settings } = await createWork({ review: "auto" })
  const jobDir = jobPath(id)
  let films = 0
  // Compiles for real but writes "film 1", "film 2" and so on as the video, so the text of
  // preview.mp4 tells which render is in place. The guard is passed on, because a review relies on
  // it to notice what the user saves meanwhile.
  const render: FilmReviewOptions["render"] = async hooks => {
    const options = { fromStoryboard: true, compileOnly: true, reviewSourceGuard: hooks?.guard, onProgress() {} }
    await produce(id, options, { scheduleVerification: readStoredJob })
    await writeFile(join(jobDir, "preview.mp4"), `film ${++films}`)
  }
  // The work starts with film 1, so the first repair of a review makes film 2.
  await render()
  await writeFile(join(jobDir, "sheet.png"), Buffer.from("89504e470d0a1a0a", "hex"))
  const sheet = { contactSheet: "sheet.png", samples: [] } as unknown as ContactSheetManifest
  // Only the review of an mp4 has a delivery check to stand in for.
  const check = source === "mp4" ? async () => ({ pass: true, complete: true }) : undefined
  // Whatever a test passes is spread last and wins over these defaults.
  const review = (options: Partial<FilmReviewOptions> = {}, operations: FilmReviewOperations = {}) =>
    runFilmReview(jobDir, { settings, render, source, ...options }, { sheet: async () => sheet, check, ...operations })
  return { id, jobDir, settings, sheet, render, review }
}

/**
 * Gives one line for each repair, such as "selected rendered". A repair without an error would end
 * in a space, hence the trim.
 */
const outcomes = ({ repairs = [] }: Awaited<ReturnType<typeof runFilmReview>>) =>
  repairs.map(({ status, outcome, error }) => [status, outcome, error].join(" ").trim())

test("the best round stays, with the repairs that led to it", async () => {
  const { jobDir, review } = await openWork()
  // None of the scores reaches the default target of 8, so all three default rounds run. Round 2
  // wins with 7, which keeps the first repair and drops the second.
  tools.reply(...reviewer([5, 7, 6]))
  const summary = await review()
  assert.deepEqual([summary.status, summary.score, summary.selectedRound], ["reviewed", 7, 2])
  assert.deepEqual(outcomes(summary), ["selected rendered", "discarded rendered"])
  // The remaining issues are those of the selected round, not those of the last one.
  assert.deepEqual(summary.remainingIssues, ["第 2 幕没有月亮", "只值 7 分"])
  assert.deepEqual(summary.rounds?.[0].usage, { tokens: 12345, scope: "CLI tokens used" })
  const { module } = summary.repairs![0]
  // The module of the selected repair joins the two originals, and the storyboard points to it.
  // That of the discarded repair is gone.
  assert.deepEqual(modulesOf(jobDir), ["moon.tsx", `${module}.tsx`, "tide.tsx"])
  assert.equal(recordOf(jobDir, "storyboard.json").scenes[1].component.params.module, module)
  // Film 3 was rendered last, so finding film 2 shows that the video was put back too.
  assert.equal(textOf(jobDir, "preview.mp4"), "film 2")
})

for (const source of SOURCES) {
  test(`${source}: a repair that is no better, does not compile or cannot be produced leaves no trace`, async () => {
    const { id, jobDir, review, render } = await openWork(source)
    // Takes in the versions and the compile report besides the files, so a restore that only
    // brought back the pictures would be noticed.
    const state = async () => {
      const { status, pictureVersion, workRevision, compilationReport } = await readStoredJob(id)
      const files = ["project.json", "storyboard.json", "timeline.json"].map(file => textOf(jobDir, file))
      return [status, pictureVersion, workRevision, compilationReport, modulesOf(jobDir), files]
    }
    const before = await state()
    // Fails as late as possible: the new files are written and the work is marked as failed before
    // it rejects, so both have to be undone.
    const failing = () => render().then(() => patchJob(id, { status: "error" }).then(() => Promise.reject(new Error())))
    // Broken code gets its own error in the mp4 review, while the compiled review reports the
    // general one.
    const invalid = source === "mp4" ? "REVIEW_REPAIR_CODE_INVALID" : "REVIEW_UNAVAILABLE"
    // The cases are a tie, code that does not parse, and a render that rejects. In the tie, 6
    // against 6 keeps the first round: a repair must be better, not equal.
    for (const [replies, options, outcome] of [
      [reviewer([6, 6]), {}, "discarded rendered"],
      [reviewer([6], "export default () => <b>{Date.now(</b>"), {}, `discarded failed ${invalid}`],
      [reviewer([6]), { render: failing }, "discarded failed REVIEW_UNAVAILABLE"],
    ] as const) {
      tools.reply(...replies)
      const summary = await review({ maxRounds: 2, ...options })
      assert.deepEqual([summary.selectedRound, ...outcomes(summary)], [1, outcome])
      assert.deepEqual(await state(), before)
    }
  })

  // Looks at the work after each rename, removal and copy, as if the process had died there. At
  // each such moment the records must parse and the files they need must exist.
  test(`${source}: a kill after any change of a file would leave a whole work`, async t => {
    const { jobDir, review } = await openWork(source)
    const seen = new Set<string>()
    // Throws when a record is missing or half written, or when the module that the storyboard
    // names has no file. Otherwise it gives the first part of the module's name: "moon" for the
    // original, "review" for a repaired one.
    const look = () => {
      for (const file of ["job.json", "project.json", "timeline.json"]) recordOf(jobDir, file)
      const { module } = recordOf(jobDir, "storyboard.json").scenes[1].component.params
      for (const file of ["preview.mp4", "scenes/tide.tsx", `scenes/${module}.tsx`]) textOf(jobDir, file)
      return module.split("-")[0]
    }
    for (const name of ["rename", "rm", "copyFile"] as const) {
      const change: (...given: any[]) => Promise<void> = files[name]
      t.mock.method(files, name, async (...given: unknown[]) => {
        await change(...given)
        // Starting from a resolved promise turns a throw of look into a rejection, whose text then
        // lands in the set instead of breaking the file operation under test.
        seen.add(await Promise.resolve().then(look).catch(String))
      })
    }
    // Modules that import these functions by name see the mocks only after this call. It is needed
    // again after the restore, or they would keep the mocks.
    syncBuiltinESMExports()
    t.after(() => {
      t.mock.restoreAll()
      syncBuiltinESMExports()
    })
    tools.reply(...reviewer([6, 5]))
    await review({ maxRounds: 2 })
    // A set keeps the order of first insertion and ignores repeats, so the way back to "moon" adds
    // nothing. Any broken state would show up as a further entry.
    assert.deepEqual([...seen], ["moon", "review"])
  })

  test(`${source}: what the user saves at any step of a review stays`, async () => {
    for (const step of ["review", "repair", "render"] as const) {
      const { id, jobDir, settings, review, render } = await openWork(source)
      let saved = ""
      // Changes what a user can edit during a review: storyboard, scene code, source text, notes
      // and settings. The fingerprint is taken right afterwards, as the state that has to survive.
      const save = async () => {
        await writeJson(join(jobDir, "storyboard.json"), { ...recordOf(jobDir, "storyboard.json"), title: "我的" })
        await writeScene(id, "mine", "#abcdef")
        await writeFile(join(jobDir, "source.txt"), `${textOf(jobDir, "source.txt")}补一句。`)
        await writeJson(join(jobDir, "review.json"), { notes: [{ note: "新批注" }] })
        await patchJob(id, { settings: { ...settings, musicVolume: 0.01 } })
        saved = await authoredFingerprint(jobDir)
      }
      // Wraps a step so that the user's save comes just before it, after the review has already
      // begun.
      const saving =
        (at: string, operation: (...given: any[]) => Promise<any>) =>
        async (...given: unknown[]) => {
          if (at === step) await save()
          return operation(...given)
        }
      tools.reply(...reviewer([6, 5]))
      const operations = { review: saving("review", reviewFilm), repair: saving("repair", repairWeakestScene) }
      const summary = await review({ render: saving("render", render) }, operations)
      // An equal fingerprint means that the review neither overwrote the user's work nor left its
      // own repair in it.
      assert.equal(await authoredFingerprint(jobDir), saved, step)
      assert.match(textOf(jobDir, "source.txt") + textOf(jobDir, "review.json"), /补一句.*新批注/s)
      // The source text and the notes keep their additions, while the video is the first one
      // again, even where a second had been rendered.
      assert.deepEqual([(await readStoredJob(id)).status, textOf(jobDir, "preview.mp4")], ["compiled", "film 1"])
      // The mp4 review names the change as its first remaining issue. The compiled one ends
      // without a score, since the picture it judged is no longer the user's.
      if (source === "mp4") assert.equal(summary.remainingIssues?.[0], "REVIEW_USER_MODIFIED")
      else assert.deepEqual([summary.score, summary.remainingIssues], [null, ["未评审", STOPPED]])
    }
  })
}

test("a compiled picture is put back only when it has changed, and is then checked anew", async () => {
  const { id, jobDir, review } = await openWork("compiled")
  // A folder that is no scene module stands among the scenes. Putting a picture back must not
  // remove it, which is checked after the restore below.
  await mkdir(join(jobDir, "scenes/node_modules"))
  await writeFile(join(jobDir, "scenes/node_modules/own.js"), "")
  const { compilationToken } = await readStoredJob(id)
  let restores = 0
  const onRestore = () => restores++
  // 8 meets the default target in the first round, so nothing is repaired or restored and the
  // compilation token stays the same.
  tools.reply(...reviewer([8]))
  await review({}, { onRestore })
  assert.deepEqual([restores, (await readStoredJob(id)).compilationToken], [0, compilationToken])

  // The second round is worse, so the first picture comes back. That counts as one restore, with a
  // new token and a pending check, as the old result belongs to the old token.
  tools.reply(...reviewer([5, 4]))
  const { summary } = await review({ maxRounds: 2 }, { onRestore })
  const job = await readStoredJob(id)
  assert.deepEqual([restores, summary, job.verification?.status], [1, "只值 5 分", "pending"])
  assert.notEqual(job.compilationToken, compilationToken)
  assert.ok(existsSync(join(jobDir, "scenes/node_modules/own.js")))

  // Here putting the picture back fails. The repaired one stays in place and still counts as
  // compiled, but the review claims no score, because 5 was given to a picture that is not there.
  tools.reply(...reviewer([5, 4]))
  const { score, status } = await review({ maxRounds: 2 }, { restoreCopy: () => Promise.reject(new Error("full")) })
  assert.deepEqual([score, status, (await readStoredJob(id)).status], [null, "unreviewed", "compiled"])
  assert.match(recordOf(jobDir, "project.json").scenes[1].code.module, /^review-/)
})

test("a film that could not be judged never reads as reviewed", async () => {
  const { jobDir, settings, review } = await openWork()
  // A threshold of 11 is out of range, yet nothing is thrown: a review that is switched off
  // returns before its options are checked.
  assert.equal((await review({ settings: { review: "off" }, threshold: 11 })).status, "off")
  await assert.rejects(review({ maxRounds: 2.5 }), { message: "REVIEW_OPTIONS_INVALID" })
  // Neither call got as far as creating a folder for its rounds.
  assert.ok(!existsSync(join(jobDir, "review")))

  const issues = async (...given: Parameters<typeof review>) => (await review(...given)).remainingIssues?.join()
  // A film that fails the delivery check is reported as not reviewed, with the failed check as the
  // reason.
  assert.match((await issues({}, { check: async () => ({ pass: false }) }))!, /^未评审,硬检查未通过/)
  const chat = { ...settings, llm: { provider: "openai-compatible" as const } }
  assert.equal(await issues({ settings: chat }), "未评审,REVIEW_LOCAL_CLI_REQUIRED")
  tools.reply({ exit: 1 })
  assert.equal(await issues(), "未评审,REVIEW_UNAVAILABLE")
  // Comes last because the link stays in the work and would affect the calls after it.
  await symlink(jobDir, join(jobDir, "scenes/link"))
  assert.equal((await review({ source: "compiled" })).errorCode, "REVIEW_SOURCE_LINK")
})

test("the reviewer gets the sheet, the target and the user's open notes, and is held to the film's scenes", async () => {
  const { jobDir, settings, sheet } = await openWork()
  // Only the open note may reach the reviewer. Its missing fields are undefined and vanish in the
  // JSON, which leaves exactly sceneId and note in the expected text.
  const notes = [
    { status: "done", note: "已改" },
    { status: "open", sceneId: "moon", note: "月亮太小" },
  ]
  await writeJson(join(jobDir, "review.json"), { notes })
  tools.reply(...reviewer([7]))
  await reviewFilm(jobDir, { settings, sheet, outputDir: join(jobDir, "asked"), threshold: 7, maxRounds: 2 })
  const [{ input, args }] = tools.calls()
  assert.ok(args.includes(join(jobDir, "sheet.png")))
  // The question is joined from several lines, so the pattern needs the s flag to match across
  // them.
  assert.match(
    input,
    /7 分为交付目标.*最多 2 轮评审（含初评）；低于 7 分.*"humanNotes":\[\{"sceneId":"moon","note":"月亮太小"\}\]/s,
  )

  // Each case breaks one rule for an otherwise valid answer: a scene that the film lacks, a
  // repetition that names one scene twice, and six dimensions that all have the same id.
  for (const fields of [
    { weakestSceneId: "sun" },
    { repeatedCompositions: [{ sceneIds: ["moon", "moon"], reason: "重复" }] },
    { dimensions: Array(6).fill({ id: "sync", score: null, reason: "无" }) },
  ]) {
    assert.throws(() => validateFilmReview(verdict(5, fields), ["moon"]), /REVIEW_SCENE_OR_DIMENSION_INVALID/)
  }
})
