// Every route of the workbench with what answers it, the same for both front doors.

import { join } from "node:path"
import type { ErrorKey } from "../../../contracts/failure.ts"
import { agentRunRoute, assertNoAgentRun } from "../../agents/runs/agent-runs.ts"
import { reviewBatch } from "../../agents/runs/review-batch.ts"
import { deleteLibraryAsset } from "../../assets/library/asset-delete.ts"
import {
  adoptLibraryAsset,
  createAssetFolder,
  listLibrary,
  updateLibraryAsset,
} from "../../assets/library/asset-library.ts"
import { useLibraryAsset } from "../../assets/library/asset-use.ts"
import { getBrand, saveBrand } from "../../assets/library/brand-kit.ts"
import { findIcons, importIcon, importUserMusic, listUserMusic } from "../../assets/media-service.ts"
import { listAssets, pinAsset } from "../../assets/scene-assets.ts"
import { readJson } from "../../base/common.ts"
import { appDir } from "../../base/disk/paths.ts"
import { type RouteResult, refused } from "../../base/messages/route-results.ts"
import { stageText } from "../../base/messages/ui-text-codes.ts"
import { CAPABILITY_ROUTES, capabilitiesRoute } from "../../models/capability-installer.ts"
import { getPronunciationText, savePronunciationText } from "../../narration/pronunciation.ts"
import { addReviewNote, updateReviewNote } from "../../notes/review-notes.ts"
import { readReviewResponse } from "../../notes/review-response.ts"
import { confirmInPage } from "../../opening/linked-path.ts"
import { openPreviewPath } from "../../opening/preview-open.ts"
import { briefsState, deleteBrief } from "../../production/works/briefs.ts"
import { createTextJob, readEditableStoryboard } from "../../production/works/create-job.ts"
import { editBasis } from "../../production/works/edit-merge.ts"
import { saveStoryboard } from "../../production/works/storyboard-save.ts"
import { installedLoginBrowsers, openLoginBrowser } from "../../providers/llm/cli/login-browser.ts"
import { inspectLlmProviders } from "../../providers/llm/index.ts"
import { jobTimeline } from "../../render/timeline/timeline-index.ts"
import { copySampleProject } from "../../samples/copy-sample.ts"
import { forkSceneTemplate, listSceneTemplates } from "../../samples/forks/scene-templates.ts"
import { sampleLibrary } from "../../samples/sample-catalog.ts"
import { prepareSampleLive, sampleReel } from "../../samples/sample-live.ts"
import { uiPromptLocale } from "../../scenes/catalog/catalog.ts"
import { recipeLanguage } from "../../scenes/catalog/recipe.ts"
import { browserLanguages, sampleLocaleState } from "../../scenes/catalog/sample-locale.ts"
import { jobService } from "../../tasks/job-service.ts"
import { getJob, requestStoryboardStop } from "../../workspace/jobs/job-store.ts"
import { llmPresets } from "../../workspace/settings/llm-settings.ts"
import { getSettings, updateSettings } from "../../workspace/settings/settings-store.ts"
import { listTemplates } from "../../workspace/settings/topic-templates.ts"
import { listJobVersions, restoreJobVersion } from "../../workspace/versions/versions.ts"
import { agentConnectionRoutes } from "./agent-connection.ts"
import { createDescriptionIntake } from "./description-intake.ts"
import { liveExportRoute, locateJobMoment, openLivePlayer } from "./live-routes.ts"
import {
  copyWorkbenchExternal,
  createWorkbenchBrief,
  importWorkbenchExternal,
  importWorkbenchHtml,
  openWorkbenchHtml,
} from "./outside-routes.ts"
import { presentationRoute } from "./presentation-route.ts"
import { queueInTurn, stopWaiting } from "./queue-in-turn.ts"
import type { RouteHandler, RouteHandlers, RouteInput } from "./route-input.ts"
import {
  creationOptions,
  named,
  queueNew,
  registerDescriptionRoutes,
  serverHandlers,
  workbenchState,
} from "./server-handlers.ts"
import { parseWorkbenchBatchSettings, readWorkbenchJob, revealWorkbenchExport, workbenchRerun } from "./work-routes.ts"

/**
 * Called without jobService in front of it, so enqueue must not rely on this. What gets it goes
 * straight to the queue, without the waiting that queueInTurn adds for works held by another
 * session.
 */
const { enqueue } = jobService

/** For operations that answer a value: failures are thrown. */
const answer =
  (operation: (input: RouteInput) => unknown, status = 200): RouteHandler =>
  async input => ({ status, body: await operation(input) })

/**
 * Refuses whatever was sent, without looking at it. The entry keeps the route in the table, so a
 * page gets a reason with status 503.
 */
const onlyInDesktop =
  (key: ErrorKey): RouteHandler =>
  () =>
    refused(key, { status: 503 })

/**
 * Builds the handlers for render and retry, which differ only in the action that workbenchRerun
 * gets. The answer is 202 even if the work is not queued yet, because queueInTurn returns while it
 * still waits for another session.
 */
const rerun =
  (action: "render" | "retry"): RouteHandler =>
  async ({ params: { id }, body }) => {
    // Comes first, so that nothing is planned or queued for a work on which an agent is running.
    await assertNoAgentRun(id)
    const job = await getJob(id)
    // A plan holds either a finished refusal, which is passed on as it is, or the options for the
    // queue.
    const plan = workbenchRerun(job, action, body)
    if (plan.error) return plan.error
    // Who has edited the work's files from outside is not known; what the page has just saved is the user's.
    const author = job.stage === stageText("storyboardSaved") && ({ versionSource: "me" } as const)
    // Spreading false adds nothing, so the version source is set only when the stage is that of a
    // saved storyboard. It comes after the plan's options and wins over a source named there.
    await queueInTurn(id, { ...plan.options, ...author, ...(plan.description && { description: true }) })
    return { status: 202, body: { ok: true, jobId: id } }
  }

/** Which player serves the page is not the page's to say. */
const playerOptions = (body: object) => ({ ...body, server: undefined })

/**
 * liveExportRoute decides whether the work has to be rendered for the export. This function only
 * checks for an agent before it and queues after it.
 */
async function exportLive({ params: { id }, body }: RouteInput): Promise<RouteResult> {
  await assertNoAgentRun(id)
  // The wish to queue is split off, so that only the rest leaves as the answer.
  const { enqueue: isWanted, ...result } = await liveExportRoute(id, body)
  // Queued from the storyboard that the work already has, and in turn, as another session may hold
  // the work.
  if (isWanted) await queueInTurn(id, { fromStoryboard: true })
  return result
}

/** The page goes on from what is stored now, which others may have changed too. */
async function saveEdits({ params: { id }, body }: RouteInput) {
  // Has to be finished before the storyboard is read again below, or the page would get the state
  // from before its own edits. The storyboard read then replaces any that the saved job carries.
  const job = await saveStoryboard(id, body.storyboard, body.settings, editBasis(body.base))
  return { ...job, storyboard: await readEditableStoryboard(id) }
}

/**
 * Refused while an agent runs on the work, since a restore would change files under it.
 */
async function restoreVersion({ params: { id, versionId } }: RouteInput) {
  await assertNoAgentRun(id)
  // The restore gets queueInTurn as its way to the queue, so a work held elsewhere waits as after
  // a render request. isQueued looks into the set when it is called, not when the restore begins.
  return restoreJobVersion(id, versionId, { enqueue: queueInTurn, isQueued: work => jobService.queued.has(work) })
}

async function createFromText({ body }: RouteInput) {
  // The settings are parsed before createTextJob is called, so text that cannot be parsed leaves
  // no work behind. The status 202 comes from queueNew, which is why this handler stands in the
  // table without answer.
  return queueNew(await createTextJob(body.source, parseWorkbenchBatchSettings(body.settings)), creationOptions(body))
}

async function importMusic({ file }: RouteInput): Promise<RouteResult> {
  // Gives undefined when the form had no file, which is refused below, and throws when the name
  // cannot be used.
  const music = named(file)
  if (!music) return refused("AUDIO_REQUIRED")
  // The name is passed on its own, because the path is that of the upload and need not resemble
  // what the user called the file.
  return { status: 200, body: await importUserMusic(music.path, { originalName: music.originalname, move: true }) }
}

/**
 * Two languages are at work here and may differ: the recipes follow the one in the query, the
 * locale follows the settings together with the languages of the browser.
 */
async function listSamples({ query }: RouteInput) {
  const recipeLocale = recipeLanguage(query.language)
  const settings = (await getSettings()) as Record<string, unknown>
  return sampleLibrary({ locale: uiPromptLocale(settings, browserLanguages(query.languages)), recipeLocale })
}

/**
 * Takes the locale from sampleLocaleState, as workbenchState does, so the reel and the page's
 * state are worked out from settings and browser languages in the same way.
 */
async function listReel({ query }: RouteInput) {
  const languages = browserLanguages(query.languages)
  const { locale } = await sampleLocaleState((await getSettings()) as Record<string, unknown>, { languages })
  return { samples: await sampleReel({ locale }) }
}

/**
 * Reads the index anew on each request, so a changed file shows without a restart.
 */
async function musicLibrary() {
  const file = join(appDir(), "public", "music", "library", "index.json")
  return readJson(file).catch(cause => {
    // A missing index gets status 404 on the same error object, which keeps its code and stack.
    // Other failures, such as broken JSON, are thrown on without a status from here.
    throw cause.code === "ENOENT" ? Object.assign(cause, { status: 404 }) : cause
  })
}

/**
 * One function answers all capability routes and tells them apart by the whole key, method
 * included.
 */
const capabilities =
  (route: string): RouteHandler =>
  ({ body }) =>
    capabilitiesRoute(route, body)
/**
 * Works like capabilities, but also passes the work's id from the path.
 */
const agentRun =
  (route: string): RouteHandler =>
  ({ params, body }) =>
    agentRunRoute(route, params.id, body)

/**
 * Calls the given function once for each name while the table is built. Each handler thereby gets
 * exactly the key it is stored under, so the two cannot drift apart.
 */
function byName(names: readonly string[], handler: (name: string) => RouteHandler): RouteHandlers {
  return Object.fromEntries(names.map(name => [name, handler(name)]))
}

/**
 * Keys are the method, a space and the path with its parameters. Those wrapped in answer return a
 * plain value with a fixed status and throw on failure; the others choose their status themselves.
 * The two spreads come first, so a key repeated below them would silently replace theirs.
 */
export const routeHandlers: RouteHandlers = {
  ...serverHandlers,
  ...agentConnectionRoutes(),

  "GET /api/state": answer(({ query }) => workbenchState({ languages: browserLanguages(query.languages) })),
  "GET /api/doctor": answer(async () => (await import("../../production/environment-check.ts")).doctor()),
  "POST /api/settings": answer(({ body }) => updateSettings(body)),
  "GET /api/pronunciation": answer(async () => ({ text: await getPronunciationText() })),
  "PUT /api/pronunciation": answer(async ({ body }) => ({ text: await savePronunciationText(body.text) })),
  ...byName(CAPABILITY_ROUTES, capabilities),

  "GET /api/briefs": answer(() => briefsState()),
  "POST /api/briefs": ({ body, file }) => createWorkbenchBrief(body, named(file)),
  "POST /api/briefs/pick": onlyInDesktop("BRIEF_PICKER_UNAVAILABLE"),
  "DELETE /api/briefs/:id": answer(({ params }) => deleteBrief(params.id)),

  "POST /api/jobs/text": createFromText,
  "GET /api/jobs/:id": answer(({ params }) => readWorkbenchJob(params.id)),
  "POST /api/jobs/:id/storyboard": answer(saveEdits),
  "POST /api/jobs/:id/storyboard/stop": answer(({ params, body }) => requestStoryboardStop(params.id, body.attemptId)),
  "POST /api/jobs/:id/render": rerun("render"),
  "POST /api/jobs/:id/retry": rerun("retry"),
  "POST /api/jobs/:id/cancel": answer(async ({ params }) => {
    // Read first, so that an unknown id fails here and is not taken for a work that has nothing to
    // cancel.
    const job = await getJob(params.id)
    // A work that only waits its turn is not in the job service yet. Taking it out of the waiting
    // map is enough: the loop in queue-in-turn finds no options at its next look and ends. Only
    // when nothing was waiting does the job service cancel.
    return stopWaiting(job.id) ? job : jobService.cancel(job.id)
  }),
  "POST /api/jobs/:id/reveal": ({ params }) => revealWorkbenchExport(params.id),
  "GET /api/jobs/:id/versions": answer(({ params }) => listJobVersions(params.id)),
  "POST /api/jobs/:id/versions/:versionId/restore": answer(restoreVersion),
  "GET /api/jobs/:id/timeline": answer(async ({ params }) => jobTimeline((await getJob(params.id)).id)),
  "GET /api/jobs/:id/locate": ({ params, query }) => locateJobMoment(params.id, query.seconds),
  "GET /api/jobs/:id/presentation": ({ params, query }) => presentationRoute(params.id, query),
  "POST /api/jobs/:id/live": ({ params, body, origin }) => openLivePlayer(params.id, origin, playerOptions(body)),
  "POST /api/jobs/:id/live/export": exportLive,

  "GET /api/jobs/:id/review": answer(async ({ params }) => readReviewResponse((await getJob(params.id)).id)),
  "POST /api/jobs/:id/review": answer(({ params, body }) => addReviewNote(params.id, body)),
  "POST /api/jobs/:id/review/:noteId": answer(async ({ params, body }) =>
    updateReviewNote((await getJob(params.id)).id, params.noteId, body),
  ),
  "POST /api/jobs/:id/review-batch": answer(({ params, body }) =>
    reviewBatch(params.id, body, { internalIds: true, background: true }),
  ),
  ...byName(
    ["POST /api/jobs/:id/agent-run", "POST /api/jobs/:id/agent-run/cancel", "POST /api/jobs/:id/agent-run/undo"],
    agentRun,
  ),

  "POST /api/preview/open": answer(({ body, query }) => openPreviewPath(body, { confirm: confirmInPage(query) })),
  "POST /api/import/external": ({ body }) => importWorkbenchExternal(body),
  "POST /api/jobs/:id/copy-external": ({ params }) => copyWorkbenchExternal(params.id),
  "POST /api/external/html": ({ body }) => importWorkbenchHtml(body),
  "POST /api/external/html/:id/live": ({ params, body, origin }) =>
    openWorkbenchHtml(params.id, origin, playerOptions(body)),

  "GET /api/assets": answer(() => listAssets()),
  "GET /api/assets/library": answer(() => listLibrary()),
  "POST /api/assets/folders": answer(({ body }) => createAssetFolder(body.name)),
  "GET /api/assets/brand": answer(() => getBrand()),
  "POST /api/assets/brand": answer(({ body }) => saveBrand(body)),
  "POST /api/assets/icon": answer(async ({ body }) => {
    // The name goes on as its own argument, and all other fields of the body count as options of
    // the icon.
    const { name, ...options } = body
    // The icon is fetched first and then taken into the library, so a failed import leaves no
    // entry there. The route answers 201.
    return adoptLibraryAsset(await importIcon(name, options))
  }, 201),
  "POST /api/assets/:id/update": answer(({ params, body }) => updateLibraryAsset(params.id, body)),
  "POST /api/assets/:id/delete": answer(({ params, body }) =>
    deleteLibraryAsset(params.id, { confirmed: body.confirmed === true }),
  ),
  "POST /api/assets/:id/use": answer(({ params, body }) => useLibraryAsset(params.id, body.jobId)),
  "POST /api/assets/:id/pin": answer(({ params }) => pinAsset(params.id)),
  "GET /api/icons": answer(({ query }) => findIcons(query.q ?? query.query ?? "", Number(query.limit || 20))),

  "GET /api/music": answer(() => listUserMusic()),
  "POST /api/music": importMusic,
  "GET /music/library/index.json": answer(musicLibrary),

  "GET /api/templates": answer(() => listTemplates()),
  "GET /api/scene-templates": answer(() => listSceneTemplates()),
  "POST /api/scene-templates/fork": answer(({ body }) => forkSceneTemplate(body)),
  "GET /api/samples": answer(listSamples),
  "GET /api/samples/reel": answer(listReel),
  "POST /api/samples/:no/live": answer(({ params, body }) =>
    prepareSampleLive(params.no, { language: body.language, service: jobService, enqueue }),
  ),
  "POST /api/samples/:no/copy": answer(({ params, body }) => copySampleProject(params.no, body, { enqueue })),

  "GET /api/llm-presets": answer(() => llmPresets),
  "POST /api/llm-presets/docs": onlyInDesktop("LLM_PRESET_DOCS_UNAVAILABLE"),
  "GET /api/llm/providers": answer(async () => inspectLlmProviders(await getSettings())),
  "GET /api/llm/browsers": answer(() => installedLoginBrowsers()),
  "POST /api/llm/login/open": answer(({ body }) => openLoginBrowser(body)),
}

// Runs when the module is loaded and writes into the finished table, so it must stand below it.
// The description routes come in this way because they share one intake with its own access to the
// queue.
registerDescriptionRoutes(
  routeHandlers,
  createDescriptionIntake({
    // A function, so that the intake sees the queue as it is when it asks and not as it was at
    // loading.
    pending: () => jobService.queued.size > 0,
    // The mark comes last, so no option from the intake can take it away.
    enqueue: (id, options) => enqueue(id, { ...options, description: true }),
  }),
)
