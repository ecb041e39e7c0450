// Watching a work in the live player, finding a moment in it, and exporting it with the look chosen there.

import { join } from "node:path"
import { failure, sentenceOf } from "../../../contracts/failure.ts"
import { filmLength } from "../../../contracts/film/film-length.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { thousandths } from "../../../contracts/thousandths.ts"
import type { Fields } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import type { LiveSegment } from "../../../contracts/workbench/live-protocol.ts"
import { readJson } from "../../base/common.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { type RouteResult, refused } from "../../base/messages/route-results.ts"
import { previewTrace } from "../../base/processes/preview-trace.ts"
import { isBusy } from "../../base/processes/processing-lock.ts"
import { type LiveChoice, liveExportPatch, livePalettes } from "../../live/live-export.ts"
import {
  isLoopbackOrigin,
  isSoundtrackProject,
  type LivePlayerServer,
  themeableScenes,
} from "../../live/live-player.ts"
import { livePlayerServer } from "../../live/live-player-server.ts"
import { readReview } from "../../notes/review-notes.ts"
import { previewSourcePath } from "../../opening/play-link.ts"
import { readEditableStoryboard } from "../../production/works/create-job.ts"
import { saveStoryboard } from "../../production/works/storyboard-save.ts"
import { withJobOutroStyle } from "../../render/export/outro-style.ts"
import { isExternalRemotionProject } from "../../render/sandbox/network-policy.ts"
import { locateJob } from "../../render/timeline/locate.ts"
import { buildTimelineIndex } from "../../render/timeline/timeline-index.ts"
import { deliveryRevision, recordDeliveryOpened } from "../../workspace/jobs/job-delivery.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { noteSessionRevision } from "../../workspace/jobs/presentation.ts"
import { readProjectVersion } from "../../workspace/versions/project-versions.ts"
import { openWorkbenchHtml } from "./outside-routes.ts"

export { livePlayerServer }

interface LivePlayerOptions {
  /** A small window of the sample library: no controls, and no delivery to the user. */
  preview?: boolean
  /** The page's present session, which is changed in place when it can be. */
  session?: string
  /** An earlier picture, for a comparison. */
  version?: string
  /**
   * Called after the checks have passed, so a refused request starts no player.
   */
  server?: () => Promise<Registrar> | Registrar
}

type Registrar = Pick<LivePlayerServer, "register" | "registerHtml">

export async function openLivePlayer(
  id: string,
  origin: unknown,
  options: LivePlayerOptions = {},
): Promise<RouteResult> {
  const { preview = false, session, version, server = livePlayerServer } = options ?? {}
  const job = await getJob(id)
  // Such a work has no project to load here. It leaves before the loopback check, and its origin
  // is handed on.
  if (workKind(job) === "external-html") return openWorkbenchHtml(id, origin, { server })
  if (!isLoopbackOrigin(origin)) return refused("LIVE_LOCAL_ONLY")

  let project: VideoProject | null
  try {
    project = version ? await readProjectVersion(id, version) : await readJson(join(jobPath(id), "project.json"))
  } catch (error) {
    // A failed read of an asked version is answered with that error's own status, or 400. For the
    // present picture, an unreadable project is treated like one without scenes and ends in the
    // 409 below.
    const { message, code, status = 400 } = error as { message: string; code?: string; status?: number }
    if (version) return { status, body: { error: message, code, ...sentenceOf(error) } }
    project = null
  }
  if (!project?.scenes?.length) return refused("PROJECT_DATA_MISSING", { status: 409 })

  // An unreadable storyboard or review does not keep the player from opening: they become null and
  // an empty list.
  const [outro, storyboard, notes] = await Promise.all([
    outroRender(job),
    readEditableStoryboard(id).catch(() => null),
    notesOf(id),
  ])
  const player = await server()
  const opened = await player.register({
    jobId: id,
    sourcePath: previewSourcePath(job) ?? jobPath(id),
    notes,
    project,
    brandOutroRender: outro,
    parentOrigin: origin,
    title: job.title,
    preview,
    session,
    paramSpecsByModule: storyboard?.paramSpecs ?? {},
  })
  previewTrace("live:session", { jobId: id, unchanged: opened.unchanged })
  // An earlier version is not what would be delivered, so its session is noted with a null
  // revision.
  const revision = version ? null : deliveryRevision(job)
  noteSessionRevision(opened.session, opened.revision, revision)
  // Looking at an old version or at a small preview does not count as the user having opened the
  // delivery.
  if (!version && !preview) {
    const compilationToken = job.compilationToken ?? job.verification?.compilationToken
    recordDeliveryOpened(id, { revision, compilationToken })
  }
  // The comparisons with true make each flag a real boolean, also where the player leaves it out.
  return {
    status: 200,
    body: {
      url: opened.url,
      origin: opened.origin,
      session: opened.session,
      revision: opened.revision,
      hot: opened.hot === true,
      unchanged: opened.unchanged === true,
      audioOnly: opened.audioOnly === true,
      version: version || null,
      title: job.title,
      ...(await describeProject(job, project)),
    },
  }
}

/**
 * The length is in frames and is divided by the frame rate: 300 frames at 30 fps give 10 seconds.
 * A soundtrack project is reported without narration whatever its settings say. For others, a
 * missing setting counts as narrated.
 */
async function describeProject(job: JobRecord, project: VideoProject): Promise<Fields> {
  const { width, height, fps, theme } = project
  const soundtrack = isSoundtrackProject(project, job.id)
  return {
    // The player cannot look inside such scenes.
    opaque: isExternalRemotionProject(project),
    width,
    height,
    fps,
    durationSeconds: thousandths(filmLength(project) / fps),
    narration: !soundtrack && job.settings?.narration !== false,
    soundtrack,
    palettes: livePalettes(theme),
    theming: await themeableScenes(project, publicDir()),
    segments: liveSegments(project),
  }
}

/**
 * A timeline that is missing or unreadable counts as one without an outro.
 */
async function outroRender(job: JobRecord) {
  const index = await readJson(join(jobPath(job.id), "timeline.json")).catch(() => null)
  return index?.outro ? withJobOutroStyle(index.outro.render, job) : undefined
}

async function notesOf(id: string) {
  const { notes } = await readReview(id).catch(() => ({ notes: [] }))
  return notes.map(({ id, t, note }) => ({ id, t, note }))
}

/**
 * A scene without a title shows its id. The outro comes last and carries its own flag, so it can
 * be told from a scene.
 */
export function liveSegments(project: VideoProject): LiveSegment[] {
  const { scenes, outro } = buildTimelineIndex(project)
  const segments: LiveSegment[] = scenes.map(({ id, title, start, end }) => ({ title: title || id, start, end }))
  return outro ? [...segments, { title: "片尾", start: outro.start, end: outro.end, outro: true }] : segments
}

export async function locateJobMoment(id: string, seconds: unknown): Promise<RouteResult> {
  await getJob(id)
  // Number("") and Number("  ") are 0, so without the trim an empty question would be answered
  // with the first moment of the film.
  const isNumber = typeof seconds === "string" && seconds.trim() !== "" && Number.isFinite(Number(seconds))
  if (!isNumber) return refused("MOMENT_REQUIRED")
  // A missing project gets status 404 here. Other errors pass through unchanged.
  const { located, index } = await locateJob(id, Number(seconds)).catch(error => {
    if (error.code !== "PROJECT_MISSING") throw error
    throw failure("PROJECT_MISSING", { status: 404 })
  })
  // The refusal carries the film's length, so the message can name the last possible moment.
  if (located.outOfRange) return refused("MOMENT_OUTSIDE", { params: { max: index.totalSeconds } })
  return { status: 200, body: { jobId: id, ...located } }
}

export async function liveExportRoute(id: string, choice: LiveChoice = {}): Promise<RouteResult> {
  const job = await getJob(id)
  if (isBusy()) return refused("JOB_EDIT_BUSY", { status: 409 })
  // Only a missing file turns into the 409 below. A storyboard that is there but cannot be read or
  // parsed still throws.
  const storyboard = await readJson(join(jobPath(id), "storyboard.json")).catch(error => {
    if (error.code !== "ENOENT") throw error
  })
  if (!storyboard) return refused("PROJECT_DATA_MISSING", { status: 409 })
  const { board, settingsPatch } = liveExportPatch(storyboard, job.settings, choice ?? {})
  // The storyboard and settings as they were read go along with the changed ones, so the save
  // knows what the patch was based on.
  await saveStoryboard(id, board, settingsPatch, { storyboard, settings: job.settings })
  // The export is not started here: `enqueue` asks the caller to queue it. `applied` lists the
  // names of the settings that the choice touched.
  return { status: 202, body: { ok: true, applied: Object.keys(settingsPatch) }, enqueue: true }
}
