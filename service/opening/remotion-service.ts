// Tells which compositions an outside project has, and makes a work of one of them.
import { realpath, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { basename, isAbsolute, join } from "node:path"
import { setTimeout as delay } from "node:timers/promises"
import { codeOf, errorSaying, failure, refusal, sentenceOf } from "../../contracts/failure.ts"
import { type Fields, isRecord } from "../../contracts/values.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { ExternalSource, SourceMode } from "../../contracts/work/job-sources.ts"
import { messageOf } from "../base/common.ts"
import { inTemporaryFolder } from "../base/disk/pending.ts"
import { exclusive, processingOwnerAlive, refuseWhenBusy } from "../base/processes/processing-lock.ts"
import type { CompositionRecord } from "../outside/remotion/page/metadata-page.ts"
import type { ProjectReaders } from "../outside/remotion/remotion-scenes.ts"
import { externalRefreshWarning } from "../outside/source-state.ts"
import type { ProductionOptions, produce } from "../production/pipeline.ts"
import { createJob } from "../production/works/create-job.ts"
import { failJob, jobPath, patchJob } from "../workspace/jobs/job-store.ts"

type RemotionRequest = {
  dir?: string
  /** The file that registers the compositions, when there are several. */
  entry?: string
  /**
   * May be left out when the project has just one.
   */
  composition?: string
  /** Among several, when none is named. */
  defaultComposition?: "first"
  props?: Fields
  /**
   * Laid over `AS_IT_IS`, so whatever is asked for here wins.
   */
  settings?: Fields
  /**
   * In place when absent.
   */
  mode?: SourceMode
  importWarningCode?: string
}

// The bundler, the renderer and the production are loaded with the first project: most processes never meet one.
const produceWork: typeof produce = async (...given) => (await import("../production/pipeline.ts")).produce(...given)
/**
 * The defaults that `services` can replace one by one.
 */
const STORE = { createJob, patchJob, failJob, jobPath, exclusive, produce: produceWork }

/**
 * One object carries the project readers, the store's functions and the progress callback;
 * `compileWork` takes all three from it.
 */
type RemotionServices = ProjectReaders & Partial<typeof STORE> & Pick<ProductionOptions, "onProgress">

/** The composition is the whole film: nothing is spoken over it, laid under it or joined to it unless that is asked for. */
const AS_IT_IS = { narration: false, musicFile: "library:none", brandOutro: "off" } as const

const LOOK_AGAIN_MS = 100

/**
 * Checks the request's values at run time, whatever their declared types, and hands back the
 * folder. It does not look at the disk, so a well-formed path may still lead nowhere.
 */
function checkedFolder({ dir, entry, props, mode, defaultComposition }: RemotionRequest = {}): string {
  if (typeof dir !== "string" || !isAbsolute(dir)) {
    throw refusal("EXTERNAL_DIRECTORY_PATH", { code: "EXTERNAL_DIRECTORY_INVALID" })
  }
  // A blank entry is refused, while one left out leaves the search to the compile step.
  if (entry !== undefined && (typeof entry !== "string" || !entry.trim())) {
    throw failure("EXTERNAL_ENTRY_INVALID", { status: 400 })
  }
  if (props !== undefined && !isRecord(props)) throw refusal("EXTERNAL_PROPS_INVALID")
  if (mode !== undefined && mode !== "in-place" && mode !== "copied") {
    throw failure("EXTERNAL_MODE_INVALID", { status: 400 })
  }
  if (defaultComposition !== undefined && defaultComposition !== "first") {
    throw failure("EXTERNAL_IMPORT_INVALID", { status: 400 })
  }
  return dir
}

/** Writes nothing and takes no lock. */
export async function inspectExternalRemotion(request: RemotionRequest, services: RemotionServices = {}) {
  // A project that does not compile is an answer here, not an error: `ok` is false and the
  // diagnostics say why.
  return (await readProject(checkedFolder(request), request, services)).found
}

type Project = Awaited<ReturnType<typeof readProject>>

/**
 * Compiles first and reads the compositions from the result. When compiling fails, the list stays
 * empty and the compiler's own report and diagnostics take the place of the reader's.
 */
async function readProject(dir: string, { entry, composition, props = {} }: RemotionRequest, readers: ProjectReaders) {
  const compile =
    readers.compile ?? (await import("../outside/remotion/remotion-pack.ts")).compileExternalRemotionProject
  const metadata =
    readers.metadata ?? (await import("../outside/remotion/remotion-metadata.ts")).readExternalRemotionMetadata
  const packed = await compile(dir, { entry, inputProps: props })
  const propsByComposition = composition ? { [composition]: props } : {}
  const read = packed.ok ? await metadata(packed, { inputProps: props, propsByComposition, chosen: composition }) : null
  const inspection = read?.report ?? packed.report
  const compositions = read?.compositions ?? []
  const diagnostics: { code: string; message: string; compositionId?: unknown }[] = (read ?? packed).diagnostics
  const found = {
    entries: inspection?.entries ?? [],
    entry: inspection?.entry?.file ?? null,
    ok: compositions.length > 0,
    inspection,
    compositions,
    diagnostics,
    warnings: inspection?.warnings ?? [],
  }
  return { dir, found, inputs: packed.ok ? packed.inputs : [] }
}

/** The work as its first compile leaves it. */
export async function importExternalRemotion(
  request: RemotionRequest,
  services: RemotionServices = {},
): Promise<JobRecord> {
  // Links are resolved first, so the work records the real folder. A folder that does not exist
  // throws here.
  const dir = await realpath(checkedFolder(request))
  // Refuses before the slow compile. The lock is not held yet, so production can still become busy
  // before `exclusive` below; the catch at the end turns that into the same refusal.
  await refuseWhenBusy().catch(refuseImport)
  const project = await readProject(dir, request, services)
  // Chosen before anything is stored, so a refused project leaves no work behind.
  const { id } = chosenComposition(project, request)
  // A project at the root of a disk has an empty base name and gets the fixed title.
  const title = basename(project.dir).slice(0, 60) || "Remotion 工程"
  const store = { ...STORE, ...services }
  return inTemporaryFolder(join(tmpdir(), "quenlomir-remotion-import-"), async folder => {
    const file = join(folder, "source.txt")
    await writeFile(file, `Remotion 工程：${title}\nComposition：${id}\n原工程：${project.dir}`)
    const board = storyboardOf(title, id, project.found.entry, request.props)
    // Creating and compiling share one lock, so no other production can come between them.
    return store.exclusive(async () => {
      const job = await store.createJob(file, { ...AS_IT_IS, ...request.settings }, `${title}.txt`, board)
      // The chosen id replaces the request's composition, which may have been absent.
      return compileWork(job.id, project, { ...request, composition: id }, store).catch(async error => {
        // No task watches this production: without this the work would be running for ever.
        await store.failJob(job.id, externalRefreshWarning(error).message, error).catch(() => {})
        // The first error reaches the caller even when marking the work as failed goes wrong too.
        throw error
      })
    })
  }).catch(refuseImport)
}

/**
 * Other errors pass through as they are. A busy production keeps its sentence but gets the code
 * that `importInTurn` waits on.
 */
function refuseImport(error: unknown): never {
  if (codeOf(error) !== "PRODUCTION_BUSY") throw error
  throw errorSaying(messageOf(error), { ...sentenceOf(error), code: "EXTERNAL_IMPORT_BUSY", status: 409, cause: error })
}

/** For a user who has opened a project and waits for it. */
export async function importInTurn(request: RemotionRequest, services?: RemotionServices): Promise<JobRecord> {
  for (;;) {
    try {
      // The `await` matters: without it a rejection would leave the `try` uncaught and nothing
      // would be retried.
      return await importExternalRemotion(request, services)
    } catch (error) {
      if (codeOf(error) !== "EXTERNAL_IMPORT_BUSY") throw error
    }
    // Waits at least once, even when the lock is already free, so repeated refusals cannot spin.
    // Another process may still get in first; then the outer loop goes round again.
    do await delay(LOOK_AGAIN_MS)
    while (await processingOwnerAlive())
  }
}

/**
 * Returns a composition that can be opened or throws the most useful reason: first a missing
 * entry, then an open choice, then a broken composition. The error's details carry the diagnostics
 * and compositions along.
 */
function chosenComposition(
  { found }: Project,
  { composition, defaultComposition }: RemotionRequest,
): CompositionRecord {
  const { ok, entries, entry, inspection, compositions, diagnostics } = found
  const details = { status: 400, errors: diagnostics, inspection, compositions }
  const noEntry = ok ? undefined : diagnostics.find(({ code }) => code === "EXTERNAL_ENTRY_INVALID")
  if (noEntry) {
    // A file that can't be read registers nothing either.
    const isUnread = !entries.length && diagnostics.length > 1
    const sentence = isUnread ? { errorKey: "EXTERNAL_REMOTION_INVALID" } : sentenceOf(noEntry)
    throw errorSaying(noEntry.message, { ...details, code: noEntry.code, ...sentence, entries, entry })
  }

  // With "a" and "b" and no name given, nothing is chosen unless the request asks for the first.
  const takesFirst = compositions.length === 1 || defaultComposition === "first"
  const chosen = composition ? compositions.find(({ id }) => id === composition) : takesFirst && compositions[0]
  // A diagnostic without a `compositionId` concerns the whole project and blocks every choice. One
  // that names another composition does not: "a" opens although "Broken" failed.
  if (chosen && diagnostics.every(({ compositionId }) => compositionId && compositionId !== chosen.id)) return chosen
  // A name that the project does not have is no fault of the project.
  const hasFailed = Boolean(composition) && diagnostics.some(({ compositionId }) => compositionId === composition)
  const code = "EXTERNAL_IMPORT_INVALID"
  // Asking the user to choose makes sense when several are left and the named one did not fail.
  const isOpen = !chosen && !hasFailed && compositions.length > 1
  if (isOpen) throw failure("EXTERNAL_COMPOSITION_CHOICE", { ...details, code })
  // A page has room for one sentence.
  throw failure("EXTERNAL_COMPOSITION_BROKEN", { ...details, code, ...sentenceOf(diagnostics[0]) })
}

/**
 * Builds a storyboard with a single silent scene that shows the composition. `entry` is left out
 * when none is known.
 */
function storyboardOf(title: string, composition: string, entry: string | null, props: Fields = {}) {
  const params = { source: "source", composition, ...(entry && { entry }), props }
  const component = { id: "external.remotion", params }
  const scene = { id: "external-remotion", title: composition.slice(0, 32), narration: "", component }
  return { contractVersion: 3, title, scenes: [scene] }
}

async function compileWork(
  id: string,
  { dir, found, inputs }: Project,
  { composition, mode = "in-place", importWarningCode }: RemotionRequest,
  store: typeof STORE & RemotionServices,
): Promise<JobRecord> {
  // The files are copied before the work is recorded as copied and compiled.
  if (mode === "copied") {
    const { copyExternalRemotionSource } = await import("../outside/remotion/remotion-copy.ts")
    await copyExternalRemotionSource(dir, join(store.jobPath(id), "external", "source"), inputs)
  }
  const { entry, inspection, compositions, warnings } = found
  // Recorded just when it differs from `dir`; readers of the record fall back to `dir`.
  const readRoot = inspection?.readRoot ?? dir
  const externalSource: ExternalSource = {
    kind: "remotion",
    dir,
    ...(readRoot !== dir && { readRoot }),
    source: "source",
    composition,
    ...(entry && { entry }),
    mode,
  }
  // Has to come before `produce`, which is given the work's id and not these details.
  await store.patchJob(id, {
    externalSource,
    externalInspection: inspection,
    externalCompositions: compositions,
    importWarnings: warnings,
    ...(importWarningCode && { importWarningCode }),
  })
  // Both readers are undefined unless the caller replaced them. Passing them on makes the
  // production use the same replacements as the first reading.
  const { compile: packExternal, metadata: readExternalCompositions, onProgress } = store
  const options = { fromStoryboard: true, compileOnly: true, onProgress }
  return store.produce(id, options, { packExternal, readExternalCompositions })
}
