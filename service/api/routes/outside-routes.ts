// Projects that stay where their users keep them, and briefs of videos to come.

import { access, constants } from "node:fs/promises"
import { basename, isAbsolute, join } from "node:path"
import { type ErrorKey, refusal } from "../../../contracts/failure.ts"
import { isFilled, isRecord } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { workKind } from "../../../contracts/work/work-kind.ts"
import { readJson } from "../../base/common.ts"
import { type RouteResult, refused } from "../../base/messages/route-results.ts"
import { isBusy } from "../../base/processes/processing-lock.ts"
import { isLoopbackOrigin, type LivePlayerServer } from "../../live/live-player.ts"
import { livePlayerServer } from "../../live/live-player-server.ts"
import { readingSource } from "../../opening/preview-source.ts"
import { selectExternalRemotionDirectory } from "../../opening/remotion-directory.ts"
import { importExternalRemotion, inspectExternalRemotion } from "../../opening/remotion-service.ts"
import { createVideoFileJob } from "../../opening/video-file-job.ts"
import { copyHtmlPreview } from "../../outside/html/html-copy.ts"
import { type HtmlImportInput, importHtmlPreview } from "../../outside/html/html-import.ts"
import { refreshHtmlPreview, updateHtmlPreview } from "../../outside/html/html-refresh.ts"
import { readHtmlPreview, validateHtmlPreviewId } from "../../outside/html/html-snapshots.ts"
import { snapshotProjectDirectory } from "../../outside/remotion/remotion-copy.ts"
import { externalRefreshWarning, externalSourceView } from "../../outside/source-state.ts"
import { createBrief } from "../../production/works/briefs.ts"
import { getJob, jobPath, patchJob } from "../../workspace/jobs/job-store.ts"
import type { Upload } from "./route-input.ts"
import { batchInputError, htmlPreviewOptions } from "./work-routes.ts"

/** What a request or an answer holds, before it is checked. */
type AnyFields = Record<string, any>

/**
 * A relative path would be resolved against the service's own working directory, and Node's file
 * calls throw on a NUL character. Both are turned down here, before a path gets to the disk.
 */
const isFullPath = (value: unknown): value is string => isFilled(value) && isAbsolute(value) && !value.includes("\0")

/**
 * A picker may answer with a bare path, with a record that also carries a mode and a warning, or
 * with nothing. pickDirectory takes null, undefined and an empty string alike as canceled.
 */
type ChosenDirectory = string | { dir: string; mode?: string; warningCode?: string } | null | undefined

/**
 * Each step can be replaced by the caller. One that is left out or undefined falls back to the
 * default in importWorkbenchExternal.
 */
export interface ExternalImportSteps {
  /** The front door's own folder picker. */
  chooseDirectory?: () => Promise<ChosenDirectory> | ChosenDirectory
  inspect?: (request: AnyFields) => Promise<AnyFields>
  importProject?: (request: AnyFields) => Promise<AnyFields>
}

/**
 * Serves two requests of the page: with inspectOnly it only looks at a project and answers 200,
 * otherwise it imports it and answers 201. Failures that the user can mend by choosing again come
 * back as an answer through externalRefusal, and all others are thrown.
 */
export async function importWorkbenchExternal(
  request: unknown,
  {
    chooseDirectory = selectExternalRemotionDirectory,
    inspect = inspectExternalRemotion,
    importProject = importExternalRemotion,
  }: ExternalImportSteps = {},
): Promise<RouteResult> {
  if (!isRecord(request)) throw batchInputError("EXTERNAL_REQUEST_INVALID")
  let asked: AnyFields = request
  // The picker opens only for an inspection. An import without a directory goes on to the check
  // and fails there with EXTERNAL_DIRECTORY_REQUIRED.
  if (asked.dir === undefined && asked.inspectOnly === true) {
    const chosen = await pickDirectory(chooseDirectory)
    if ("answer" in chosen) return { status: 200, body: chosen.answer }
    // What the picker chose wins over the request, but a mode that the request sent stays when the
    // picker gave none.
    asked = { ...asked, ...chosen }
  }
  // Checked after the picking, so that a chosen path has to meet the same rules as one that was
  // sent.
  checkExternalRequest(asked)
  const { dir, inspectOnly } = asked
  const options = ["entry", "mode", "importWarningCode", "composition", "props", "settings"]
  // Only the listed keys go on, and only those that were given, so the import can tell an option
  // that is absent from one that is set. Anything else in the request is dropped.
  const passed = Object.fromEntries(options.filter(key => asked[key] !== undefined).map(key => [key, asked[key]]))
  try {
    if (!inspectOnly) return { status: 201, body: await readingSource(dir, importProject({ dir, ...passed })) }
    // The directory is put last, so the page gets back the very path that was inspected and can
    // send it with the import, also when a picker chose it.
    return { status: 200, body: { ...(await readingSource(dir, inspect({ dir, ...passed }))), dir } }
  } catch (error) {
    const answer = externalRefusal(error as AnyFields)
    if (answer) return answer
    throw error
  }
}

/**
 * Gives either an answer that ends the request, or fields to merge into it. The caller tells the
 * two apart by the key named answer, so the fields must never have one.
 */
async function pickDirectory(choose: NonNullable<ExternalImportSteps["chooseDirectory"]>) {
  try {
    const chosen = await choose()
    if (!chosen) return { answer: { canceled: true } }
    if (typeof chosen === "string") return { dir: chosen }
    const { dir, mode, warningCode } = chosen
    // Empty values leave no key at all. A mode of undefined would otherwise overwrite the one in
    // the request when the two are merged.
    return { dir, ...(mode && { mode }), ...(warningCode && { importWarningCode: warningCode }) }
  } catch (error) {
    const { code, message } = error as AnyFields
    // A picker that is not there is something the page can work around, so it becomes a normal
    // answer with status 200. Every other failure goes on to the caller.
    if (code !== "EXTERNAL_DIRECTORY_PICKER_UNAVAILABLE") throw error
    return { answer: { pickerUnavailable: true, message } }
  }
}

function checkExternalRequest({ dir, inspectOnly, entry, composition, props, settings, mode }: AnyFields): void {
  const isGiven = (value: unknown) => value !== undefined
  // All conditions are worked out first, then the first that does not hold is thrown. The order
  // thus decides which error a request with several mistakes gets, and the directory comes first.
  const rules: [boolean, ErrorKey][] = [
    [isFullPath(dir), "EXTERNAL_DIRECTORY_REQUIRED"],
    [!isGiven(inspectOnly) || typeof inspectOnly === "boolean", "EXTERNAL_INSPECT_INVALID"],
    [!isGiven(entry) || isFilled(entry), "EXTERNAL_ENTRY_REQUIRED"],
    [!isGiven(composition) || isFilled(composition), "EXTERNAL_COMPOSITION_REQUIRED"],
    [[props, settings].every(value => !isGiven(value) || isRecord(value)), "EXTERNAL_PARAMETERS_INVALID"],
    [!isGiven(mode) || mode === "in-place" || mode === "copied", "EXTERNAL_MODE_UNKNOWN"],
  ]
  for (const [holds, key] of rules) if (!holds) throw batchInputError(key)
}

/** What the page needs to let the user choose again; nothing for failures that are no matter of the project. */
function externalRefusal(error: AnyFields): RouteResult | undefined {
  const { code, message, status = 422, errors, diagnostics, warnings } = error
  // An error with a fitting code and no status counts as 422 and is answered. The same code with
  // status 503 gives undefined, and the caller throws the error on.
  if (!/^(EXTERNAL_|SCENE_CODE_)/.test(String(code)) || status >= 500) return undefined
  // Copied only where the error has them, so the page can go by whether a key is there.
  const details = ["errorKey", "params", "hint", "inspection", "compositions", "entries", "entry"].filter(
    key => error[key] !== undefined,
  )
  return {
    status,
    body: {
      ok: false,
      code,
      message,
      ...Object.fromEntries(details.map(key => [key, error[key]])),
      errors: errors ?? diagnostics ?? [],
      warnings: warnings ?? [],
    },
  }
}

interface HtmlPlayerOptions {
  durationSeconds?: number
  /** The page measured the duration itself. */
  durationInferred?: boolean
  width?: number
  height?: number
  /**
   * The route table sets this to undefined whatever the page sent, and livePlayerServer then takes
   * its place.
   */
  server?: () => Promise<Registrar> | Registrar
}

type Registrar = Pick<LivePlayerServer, "registerHtml">

/**
 * Brings the stored preview up to date, applies a new size or duration if one was given, and
 * registers the result with the player. The order matters: the player must get the HTML as it is
 * after both steps.
 */
export async function openWorkbenchHtml(
  id: string,
  origin: unknown,
  options: HtmlPlayerOptions = {},
): Promise<RouteResult> {
  // Comes before any reading, since this origin is later handed to the player as the parent of the
  // page.
  if (!isLoopbackOrigin(origin)) return refused("HTML_LOCAL_ONLY")
  validateHtmlPreviewId(id)
  // The default of the parameter covers only undefined, so null is caught here.
  const { durationSeconds, durationInferred, width, height, server = livePlayerServer } = options ?? {}
  // A preview without a job is allowed: ignoreMissing turns JOB_NOT_FOUND into undefined, and the
  // options are made from that.
  const preview = htmlPreviewOptions(await getJob(id).catch(ignoreMissing))
  let refreshWarning: object | undefined
  try {
    await refreshHtmlPreview(id, preview)
  } catch (error) {
    // A source that cannot be refreshed does not keep the preview from opening. The stored state
    // is shown, and the warning goes along in the answer.
    refreshWarning = externalRefreshWarning(error)
  }
  // An inferred flag alone is no change, as it only tells where a duration came from. With
  // durationSeconds 12 and the flag the preview is updated, with the flag alone it is just read.
  const isChanged = [durationSeconds, width, height].some(value => value !== undefined)
  const html = isChanged
    ? await updateHtmlPreview(id, { durationSeconds, durationInferred, width, height }, preview)
    : await readHtmlPreview(id, preview)
  const player = await server()
  const opened = await player.registerHtml({ jobId: id, html, parentOrigin: origin })
  return {
    status: 200,
    body: {
      ...opened,
      kind: "external-html",
      jobId: id,
      sourceHtml: html.sourceHtml,
      revision: html.revision ?? 1,
      title: html.title,
      width: html.width,
      height: html.height,
      fps: html.fps,
      durationSeconds: html.durationSeconds,
      durationSource: html.durationSource,
      report: html.report,
      ...(refreshWarning && { refreshWarning }),
    },
  }
}

function ignoreMissing(error: AnyFields): undefined {
  if (error.code !== "JOB_NOT_FOUND") throw error
}

/**
 * Makes a new work from an outside project. HTML previews have a copy of their own kind and leave
 * at once; Remotion projects are imported again in copied mode, with the entry and props that the
 * storyboard holds now.
 */
export async function copyWorkbenchExternal(id: string): Promise<RouteResult> {
  const job = await getJob(id)
  if (workKind(job) === "external-html") {
    return { status: 201, body: await copyHtmlPreview(id, htmlPreviewOptions(job)) }
  }
  const source = externalSourceView(job)
  if (source?.kind !== "remotion") return refused("EXTERNAL_PROJECT_MISSING")
  if (isBusy() || job.status === "running" || job.status === "queued")
    return refused("EXTERNAL_UPDATE_BUSY", { status: 409 })

  const board = await readJson(join(jobPath(id), "storyboard.json"))
  // A storyboard without scenes gives an empty record here, so the entry falls back to that of the
  // source and the props to none.
  const params = board.scenes?.[0]?.component?.params ?? {}
  const copy = await importFromSource(job, source, {
    composition: source.composition,
    entry: params.entry ?? source.entry,
    props: params.props ?? {},
    settings: job.settings,
    mode: "copied",
  })
  // A copy of a copy still points to the first place. If A was opened from /p, its copy B stores
  // /p as originDir, and a copy of B takes that over instead of B's own source directory.
  const originDir = job.externalSource?.originDir ?? source.sourceDir
  const saved = await patchJob(copy.id, { externalSource: { ...copy.externalSource, originDir } })
  return { status: 201, body: saved }
}

/**
 * Nothing there, a part of the path that is no folder, or no permission: the cases in which the
 * work's own copy stands in.
 */
const UNREACHABLE = ["ENOENT", "ENOTDIR", "EACCES", "EPERM"]

/** A project that was moved or deleted is still there in the copy that its work keeps. */
async function importFromSource(job: JobRecord, source: AnyFields, request: AnyFields): Promise<AnyFields> {
  // A function and not a value, so that the snapshot is made only when one of the two uses below
  // needs it.
  const cached = () =>
    snapshotProjectDirectory(join(jobPath(job.id), "external", job.externalSource?.source ?? "source"))
  if (source.mode === "copied") return importExternalRemotion({ dir: await cached(), ...request })
  const isReachable = await access(source.sourceDir, constants.R_OK).then(
    () => true,
    error => {
      // Any other failure, such as a read error of the disk, is thrown, so that it does not
      // silently lead to an older copy.
      if (UNREACHABLE.includes(error.code)) return false
      throw error
    },
  )
  return importExternalRemotion({ dir: isReachable ? source.sourceDir : await cached(), ...request })
}

type HtmlImport = { source?: unknown; mode?: unknown; warningCode?: unknown; pick?: unknown; page?: unknown }

/** Opens an HTML file or folder; choosing one is the matter of a front door with a picker. */
export async function importWorkbenchHtml(body: unknown): Promise<RouteResult> {
  // A body that is no record counts as an empty one and ends in HTML_PATH_REQUIRED.
  const { source, pick, mode, warningCode, page } = (isRecord(body) ? body : {}) as HtmlImport
  // A request to pick is refused only when no source came with it. Next to a source it has no
  // effect.
  if (source === undefined && pick !== undefined)
    return refused("EXTERNAL_DIRECTORY_PICKER_UNAVAILABLE", { status: 503 })
  if (!isFullPath(source)) throw refusal("HTML_PATH_REQUIRED")
  // A page or warning that is no text is left out without an error, while the mode goes on
  // whatever its type.
  const given = {
    ...(mode !== undefined && { mode }),
    ...(typeof page === "string" && { page }),
    ...(typeof warningCode === "string" && { importWarningCode: warningCode }),
  }
  // The import checks the mode itself.
  return { status: 200, body: await readingSource(source, importHtmlPreview({ source, ...given } as HtmlImportInput)) }
}

interface VideoFile {
  filePath: string
  originalName: string
  /** The file was made for this work, which takes it over. */
  uploaded?: boolean
}

export async function openVideoFile(file: VideoFile): Promise<RouteResult> {
  const { filePath, ...options } = file
  const job = await createVideoFileJob(filePath, options)
  return { status: 201, body: { jobId: job.id, job } }
}

/**
 * The document may come as an upload or as a path on this computer, and the upload wins if both
 * are there. The path is checked even then.
 */
export async function createWorkbenchBrief(body: unknown, file?: Upload): Promise<RouteResult> {
  if (!isRecord(body)) throw refusal("BRIEF_REQUEST_INVALID")
  const { title, text, destination, sourcePath }: AnyFields = body
  // Form fields arrive as text and a JSON body as values, so both shapes are taken here.
  const options = parsed(body.options)
  const reference = parsed(body.reference)
  if (sourcePath !== undefined && !isFullPath(sourcePath)) throw refusal("BRIEF_SOURCE_PATH_INVALID")
  const document = file
    ? { path: file.path, originalName: file.originalname }
    : sourcePath && { path: sourcePath, originalName: basename(sourcePath) }
  // Neither upload nor path leaves undefined, which is handed on as null.
  const brief = await createBrief({ title, text, destination, file: document || null, options, reference })
  return { status: 201, body: { brief } }
}

function parsed(value: unknown): any {
  // Values that are no text pass unchanged, undefined among them. An empty text is no valid JSON
  // and is refused.
  if (typeof value !== "string") return value
  try {
    return JSON.parse(value)
  } catch {
    throw refusal("BRIEF_OPTIONS_JSON_INVALID")
  }
}
