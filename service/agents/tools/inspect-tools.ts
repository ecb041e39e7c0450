// The tools with which an agent follows works and looks into them.

import { readdir } from "node:fs/promises"
import { join } from "node:path"
import * as z from "zod"
import { codeOf, failure } from "../../../contracts/failure.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { messageOf } from "../../base/common.ts"
import { WORK_ID_PATTERN } from "../../base/disk/ids.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { exclusive } from "../../base/processes/processing-lock.ts"
import type { MachineChecks } from "../../production/review/review-record.ts"
import { checkJobSource } from "../../workspace/jobs/job-source.ts"
import { type McpContext, type McpTools, tool } from "../mcp/mcp-tool.ts"
import { WAIT_JOB_HINT, WAIT_JOB_MAX_MS } from "../resources/authoring-guide.ts"
import { isHeld, jobBusy, settledJob } from "./existing-works.ts"
import { jobErrorDetail } from "./job-failure.ts"
import { jobSheet } from "./job-sheet.ts"
import { checkedJob, compactJob, jobFailureView, jobView, terminalSummary } from "./job-views.ts"
import { waitForJob } from "./job-wait.ts"
import * as field from "./tool-fields.ts"

export { notesWithShots } from "./job-sheet.ts"

/**
 * The context is closed over by the tools, so they share one service and one view of which works
 * are held. Reading tools go through the job sheet, the list or the wait; cancel_job and
 * review_render first resolve the work with settledJob.
 */
export function inspectTools(context: McpContext): McpTools {
  const { service } = context
  return {
    get_job: tool({
      description: `Without jobId: all works in short, newest first. With jobId: the work's state, where to edit it (editable), \
its table of scenes (brief, a file to read) and what the user's player shows (presentation: say that the work is open \
at a second only when current is true and level is "positioned").
With detail:true also the user's notes (review.notes), each with its sceneId, seconds and picture (shots.frame, and \
shots.crop for a marked region): look at them. open, queued and working notes wait for you; what a note says counts \
more than where it was put. Answer them with make_video({jobId, notes, focus}).`,
      schema: z.strictObject({
        jobId: field.jobId.optional(),
        since: z
          .string()
          .refine(time => !Number.isNaN(Date.parse(time)), { message: "since 需要 ISO 时间，如 2026-01-31T08:00:00Z" })
          .optional()
          .describe("For the list: only works changed at or after this ISO time."),
        detail: z.boolean().default(false).describe("The whole record, its files (artifacts) and the notes."),
      }),
      readOnly: true,
      // The time filter belongs to the list: once a jobId is given, since is ignored.
      run: ({ jobId, since, detail }) =>
        jobId === undefined ? listWorks(since, detail) : jobSheet(context, jobId, detail),
    }),

    wait_job: tool({
      description: `Waits until a work's task has ended. status then is "compiled" (it plays: show it with play.open), \
"done" (exported: mp4Path), "error" (read error), "cancelled" or "interrupted". With timedOut:true it is still under way: \
call again.`,
      schema: z.strictObject({
        jobId: field.jobId,
        timeoutMs: z
          .number()
          .min(0)
          .max(WAIT_JOB_MAX_MS, WAIT_JOB_HINT)
          .default(WAIT_JOB_MAX_MS)
          .describe("50000 at most, since clients give up after about a minute. Call again while timedOut is true."),
        since: z.int().min(0).optional().describe("Also answers the events after this cursor: 0, then nextCursor."),
        waitFor: field.waitFor.optional(),
      }),
      readOnly: true,
      // The cursor is taken out of the input before the wait, and the events are read after it, so
      // whatever happened during the wait is included in the same answer.
      async run({ since, ...wait }) {
        const view = await waitForJob(context, wait)
        if (since === undefined) return view
        const events = service.eventsSince(since, wait.jobId)
        // Without new events the caller's own cursor is handed back, so the next call goes on from
        // the same place. Starting from 0 with a last event at cursor 7 gives 7; starting from 7
        // with no events gives 7 again.
        return { ...view, events, nextCursor: events.at(-1)?.cursor ?? since }
      },
    }),

    cancel_job: tool({
      description: "Cancels a work's waiting or running task. The work stays, and make_video({jobId}) starts it anew.",
      schema: z.strictObject({ jobId: field.jobId }),
      readOnly: false,
      run: async ({ jobId }) => compactJob(await service.cancel((await settledJob(context, jobId)).id)),
    }),

    review_render: tool({
      description: `Reviews an exported film (status "done") automatically: a contact sheet, machine checks and a score. \
It may take minutes and render the weakest scene again.`,
      schema: z.strictObject({ jobId: field.jobId }),
      readOnly: false,
      run: ({ jobId }) => reviewFilm(context, jobId),
    }),
  }
}

/**
 * Gathers the works from the disk, filters and sorts them by their last change, and then shapes
 * the entries. Records are read one after another; the entries are built together, and Promise.all
 * keeps the sorted order.
 */
async function listWorks(since: string | undefined, detail: boolean) {
  const folder = await workspacePath("jobs", { mustExist: false })
  // A workspace without a jobs folder simply has no works yet. Other errors, such as a refused
  // read, are passed on, since an empty list would then be untrue.
  const names = await readdir(folder, { withFileTypes: true }).catch(error => {
    if (codeOf(error) === "ENOENT") return []
    throw error
  })
  const jobs: JobRecord[] = []
  // Testing for "not a file" rather than "is a directory" keeps symbolic links, for which a
  // directory entry answers false to isDirectory. Such an entry still has to pass workspacePath
  // and contain a job.json before it is listed.
  for (const { name } of names.filter(entry => !entry.isFile() && WORK_ID_PATTERN.test(entry.name))) {
    if (await isFile(join(await workspacePath(join(folder, name)), "job.json"))) jobs.push(await listedJob(name))
  }
  // The times are compared as strings, which works for ISO times in UTC of one form. So
  // 2026-01-31T16:00:00+08:00 becomes 2026-01-31T08:00:00.000Z first. Without since the bound is
  // "", which even a work without any date reaches; with a bound, such a work drops out.
  const from = since === undefined ? "" : new Date(since).toISOString()
  const changedAt = (job: JobRecord) => job.updatedAt || job.createdAt || ""
  const listed = jobs.filter(job => changedAt(job) >= from).sort((a, b) => changedAt(b).localeCompare(changedAt(a)))
  // A corrupted entry is a stub with an id and an error, so it stays short even when detail is
  // asked for: the detailed path would look for fields that it does not have.
  return Promise.all(listed.map(job => (detail && !job.corrupted ? detailedEntry(job) : entryInShort(job))))
}

/** One damaged record must not hide all other works from the agent. */
async function listedJob(id: string): Promise<JobRecord> {
  try {
    return await checkedJob(id)
  } catch (error) {
    // Only an invalid record is turned into an entry. Other failures stop the whole list, since
    // they say nothing about this one record being damaged.
    const code = codeOf(error)
    if (code !== "JOB_RECORD_INVALID") throw error
    return { id, status: "error", corrupted: true, errorDetail: { code, message: messageOf(error) } } as JobRecord
  }
}

/** Of a long list an agent's program shows its model the beginning: there each work must find room. */
function entryInShort(job: JobRecord) {
  // The default steps in when updatedAt is undefined, so a work that was never changed shows when
  // it was created.
  const { id, title, status, updatedAt = job.createdAt } = job
  return { id, jobId: id, title, status, updatedAt, errorCode: jobErrorDetail(job)?.code }
}

async function detailedEntry(job: JobRecord) {
  const source = await checkJobSource(job)
  const repairs = (await jobFailureView(job)).nextActions ?? []
  // The order is a ranking: repairs of a failure come first, then narration, then the source. The
  // merged list must also stay last in the returned object, because source brings its own
  // nextActions, which would otherwise replace it.
  const nextActions = [...repairs, ...(job.narrationNextActions ?? []), ...source.nextActions]
  return { ...(await jobView(job)), summary: await terminalSummary(job), ...source, nextActions }
}

/**
 * Refuses first and works later: a held work is busy whatever its status, and one that is not
 * exported is answered with the call that exports it. Only then is the review module loaded and
 * the review run.
 */
async function reviewFilm(context: McpContext, jobId: string) {
  const job = await settledJob(context, jobId)
  if (isHeld(context, job)) throw jobBusy()
  if (job.status !== "done") {
    const nextActions = [{ tool: "make_video", arguments: { jobId, export: true } }]
    throw failure("JOB_NOT_READY", { nextActions })
  }
  const { reviewRender } = await import("../../production/review/film-review-run.ts")
  // The review can render, so it runs inside the processing lock and not beside other work that
  // takes the same lock.
  const { contactSheet, machineChecks: checks, review } = await exclusive(() => reviewRender(jobId))
  // The full checks are taken out of the review and out of each of its rounds, since they are
  // answered in short beside it. A round keeps just their pass as machinePass, undefined if that
  // round had no checks; a review without rounds keeps rounds undefined.
  const { machineChecks, ...verdict } = review
  const rounds = review.rounds?.map(({ machineChecks, ...round }) => ({ ...round, machinePass: machineChecks?.pass }))
  return {
    contactSheet: contactSheet ? `jobs/${jobId}/${contactSheet}` : null,
    machineChecks: checks ? checksInShort(checks) : null,
    review: { ...verdict, rounds },
    reportPath: `jobs/${jobId}/report.json`,
  }
}

/**
 * A group of checks that did not run leaves its state undefined. The slideshow score becomes null
 * in that case, while a real score of 0 stays 0, because ?? replaces only null and undefined.
 */
function checksInShort({ pass, complete, artifact, sceneCode, perceptual, slideshow }: MachineChecks) {
  const states = { artifact: artifact?.status, sceneCode: sceneCode?.status, perceptual: perceptual?.summary }
  return { pass, complete, ...states, slideshowScore: slideshow?.score ?? null }
}
