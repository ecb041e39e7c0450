// Reviews inside real productions: only the agent tool is stood in for.
import assert from "node:assert/strict"
import { existsSync } from "node:fs"
import { dirname, join } from "node:path"
import { after, test } from "node:test"
import { probe, writeJson } from "../../base/common.ts"
import { sha256OfFile } from "../../base/disk/digest.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { standInTools, until } from "../../providers/llm/authors.fixture.ts"
import { readPng } from "../../render/stills/png.ts"
import { jobPath, patchJob, readStoredJob } from "../../workspace/jobs/job-store.ts"
import { produce } from "../pipeline.ts"
import { createWork, openTestWorkspace } from "../work.fixture.ts"
import { reviewCompiledDescription } from "./film-review-run.ts"
import { modulesOf, recordOf, reviewer } from "./review.fixture.ts"

after(openTestWorkspace())
const tools = standInTools(dataDir())
const quiet = { fromStoryboard: true, onProgress() {} }

test("a described picture is judged while it plays, and the better one passes its check again", async () => {
  const { id, settings } = await createWork({ review: "auto" })
  // Set by hand so that the end of the test can see the review clear it.
  await patchJob(id, { descriptionDeliveryPending: true })
  await produce(id, { ...quiet, compileOnly: true }, { scheduleVerification: readStoredJob })
  // The self-check aims at 7 in two rounds. 6.5 falls short and leads to a repair, the repaired
  // picture gets 4, and the first one is put back.
  tools.reply(...reviewer([6.5, 4]))
  const passes: unknown[] = []
  // Reads the record from disk at each message, because reviewProgress is cleared when the review
  // ends.
  const onProgress = () => passes.push(recordOf(jobPath(id), "job.json").reviewProgress)
  const job = await reviewCompiledDescription(id, { settings, onProgress })

  assert.deepEqual([job.status, job.stage, job.stageKey], ["compiled", "可以播放，自检 6.5 分", "selfChecked"])
  assert.deepEqual([passes.at(-1), job.reviewProgress], [{ current: 2, total: 2 }, null])
  // Only the two original modules remain, so the losing repair has left no file in the work.
  assert.deepEqual([job.descriptionDeliveryPending, modulesOf(jobPath(id))], [false, ["moon.tsx", "tide.tsx"]])
  const { rounds } = recordOf(jobPath(id), "report.json").review
  // The second round lost, yet the frames of its sheet are still there to read. The expected pixel
  // is 11, 37, 69 in red, green and blue.
  const seen = await readPng(join(jobPath(id), dirname(rounds[1].contactSheet), "frames/scene-02-mid.png"))
  assert.deepEqual([seen.width, ...seen.data.subarray(0, 3)], [640, 0x0b, 0x25, 0x45])
  // Putting the picture back schedules the check without waiting for its result, so the test polls
  // the record.
  await until(async () => (await readStoredJob(id)).verification?.status === "passed")
})

test("an export ends with the film that its review found best, at the size that was delivered", async () => {
  const { id, settings } = await createWork({ review: "auto" })
  const board = recordOf(jobPath(id), "storyboard.json")
  board.scenes[0].narration = ""
  await writeJson(join(jobPath(id), "storyboard.json"), board)
  // The second score is the higher one, so this time the repaired film has to stay.
  tools.reply(...reviewer([5, 9]))
  // Gives a repaired film the size of the delivered one. The width of 640 is probed in the final
  // file below.
  const reviewCandidate = { ...settings, width: 640, height: 360, fps: 10 } as unknown as typeof settings
  const job = await produce(id, { ...quiet, reviewCandidate })

  const { review, delivery } = recordOf(jobPath(id), "report.json")
  assert.ok(delivery.pass, delivery.qualityAndLimits)
  assert.deepEqual([job.status, review.score, review.selectedRound], ["done", 9, 2])
  const film = join(jobPath(id), "preview.mp4")
  assert.deepEqual([await sha256OfFile(film), (await probe(film)).streams[0].width], [review.videoSha256, 640])
  // Different digests show that the second round really produced a new film and did not judge the
  // first one twice.
  assert.notEqual(review.rounds[0].videoSha256, review.videoSha256)
  assert.deepEqual(job.report?.review, review)
  assert.ok(existsSync(join(jobPath(id), review.contactSheet)))
})
