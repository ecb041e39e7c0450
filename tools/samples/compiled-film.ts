// One language of a film as the library plays it, whether or not it is in the library yet, and its frames.
import { join } from "node:path"
import { filmLength } from "../../contracts/film/film-length.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { withStillPage } from "../../engine/render/index.ts"
import { readJson } from "../../service/base/common.ts"
import { appDir, publicDir } from "../../service/base/disk/paths.ts"
import { exclusive } from "../../service/base/processes/processing-lock.ts"
import { type ProductionCollaborators, produce } from "../../service/production/pipeline.ts"
import { previewBundle } from "../../service/render/renderer/preview-bundle.ts"
import { resolveRenderPaths } from "../../service/render/renderer/render-paths.ts"
import { openSmokeSession, usesWebGl } from "../../service/render/sandbox/scene-runner.ts"
import { createSmokeBrowser, type SmokeBrowser } from "../../service/render/smoke/scene-smoke-browser.ts"
import { loadTimelineIndex } from "../../service/render/timeline/timeline-index.ts"
import { type Adjustment, createSampleJob } from "../../service/samples/sample-job.ts"
import type { SampleEntry } from "../../service/scenes/catalog/catalog.ts"
import { getJob, jobPath } from "../../service/workspace/jobs/job-store.ts"

export type CompiledFilm = { job: JobRecord; project: VideoProject; index: TimelineIndex }

const nothing = async () => {}

/** Whoever asks for a film here draws it next, which is its check, and does not listen to it. */
const PICTURE_ONLY: ProductionCollaborators = {
  scheduleVerification: getJob,
  writeSceneNarrations: nothing,
  startSound: () => ({ ended: nothing(), discard: nothing, finishAudio: async () => null }),
}

/** Timed by its narration, but without a sound. */
export async function compileFilm(entry: SampleEntry, language: string, adjust?: Adjustment): Promise<CompiledFilm> {
  const { no, title } = entry
  const item = { kind: "sample", source: "sample", no, id: no, title, entry } as const
  const { id } = await createSampleJob(item, adjust, {}, undefined, { rotateOutro: false, language })
  const compile = { fromStoryboard: true, compileOnly: true, onProgress() {} }
  const job = await exclusive(() => produce(id, compile, PICTURE_ONLY))
  const project = await readJson<VideoProject>(join(jobPath(id), "project.json"))
  for (const scene of project.scenes) scene.audioSrc = ""
  return { job, project, index: await loadTimelineIndex(jobPath(id), project) }
}

type Draw = (frame: number) => Promise<Buffer>

/** Draws one film after the other without starting a browser for each. */
export function openFilmStage() {
  const renderPaths = resolveRenderPaths(appDir())
  /** One with WebGL and one without, as the product draws them. */
  const browsers = new Map<boolean, SmokeBrowser>()
  let bundle: Promise<string> | undefined

  function lease(needsGl: boolean) {
    const chromiumOptions = needsGl ? { gl: "angle" } : {}
    const browser = browsers.get(needsGl) ?? createSmokeBrowser({ ...renderPaths, chromiumOptions, logLevel: "error" })
    browsers.set(needsGl, browser)
    return browser.lease()
  }

  /** All frames come from one page, as PNG files of that width. An error of a scene fails the whole. */
  async function withFrames<T>({ job, project, index }: CompiledFilm, width: number, task: (draw: Draw) => Promise<T>) {
    bundle ??= previewBundle()
    const [serveDir, publicRoot] = [await bundle, publicDir()]
    const smokeLease = await lease(Boolean(project.brandOutro) || usesWebGl(project, publicRoot))
    const session = await openSmokeSession({ serveDir, renderPaths, publicRoot, jobId: job.id, project, smokeLease })
    const inputProps = { project, brandOutroRender: index.outro?.render ?? {} }
    const format = { width: project.width, height: project.height, fps: project.fps }
    const composition = { id: "DocumentVideo", ...format, durationInFrames: filmLength(project) }
    const call = {
      ...renderPaths,
      ...session.extra,
      serveUrl: session.serveUrl,
      inputProps,
      composition: { ...composition, props: inputProps, defaultProps: {} },
      scale: width / project.width,
    }
    const [drawn] = await Promise.allSettled([
      session.run(({ onBrowserLog, cancelSignal }) => withStillPage({ ...call, onBrowserLog, cancelSignal }, task)),
    ])
    const errors = (await session.close())?.errors ?? []
    if (errors.length) throw new Error([...new Set(errors.map(({ message }) => message))].join("\n"))
    if (drawn.status === "rejected") throw drawn.reason
    return drawn.value
  }

  return { withFrames, close: () => Promise.all([...browsers.values()].map(browser => browser.close())) }
}

export function withFilmFrames<T>(film: CompiledFilm, width: number, task: (draw: Draw) => Promise<T>): Promise<T> {
  const stage = openFilmStage()
  return stage.withFrames(film, width, task).finally(stage.close)
}
