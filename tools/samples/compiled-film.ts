// One language of a film as the library plays it, whether or not it is in the library yet, and its frames.
import { join } from "node:path"
import type { JobRecord } from "../../contracts/job.ts"
import type { VideoProject } from "../../contracts/project.ts"
import type { TimelineIndex } from "../../contracts/timeline-index.ts"
import { selectComposition, withStillPage } from "../../engine/render/index.ts"
import { readJson } from "../../service/base/common.ts"
import { appDir, publicDir } from "../../service/base/disk/paths.ts"
import { exclusive } from "../../service/base/processes/processing-lock.ts"
import { produce } from "../../service/production/pipeline.ts"
import { previewBundle } from "../../service/render/renderer/preview-bundle.ts"
import { resolveRenderPaths } from "../../service/render/renderer/render-paths.ts"
import { openRenderSession, usesWebGl } from "../../service/render/sandbox/scene-runner.ts"
import { loadTimelineIndex } from "../../service/render/timeline/timeline-index.ts"
import { type Adjustment, createSampleJob } from "../../service/samples/sample-job.ts"
import type { SampleEntry } from "../../service/scenes/catalog/catalog.ts"
import { getJob, jobPath } from "../../service/workspace/jobs/job-store.ts"

export type CompiledFilm = { job: JobRecord; project: VideoProject; index: TimelineIndex }

export async function compileFilm(entry: SampleEntry, language: string, adjust?: Adjustment): Promise<CompiledFilm> {
  const { no, title } = entry
  const item = { kind: "sample", source: "sample", no, id: no, title, entry } as const
  const { id } = await createSampleJob(item, adjust, {}, undefined, { rotateOutro: false, language })
  const compile = { fromStoryboard: true, compileOnly: true, onProgress() {} }
  // Whoever asks for this draws it next: that is the check.
  const job = await exclusive(() => produce(id, compile, { scheduleVerification: getJob }))
  const project = await readJson<VideoProject>(join(jobPath(id), "project.json"))
  return { job, project, index: await loadTimelineIndex(jobPath(id), project) }
}

/** All frames come from one page, as PNG files of that width. An error of a scene fails the whole. */
export async function withFilmFrames<T>(
  { job, project, index }: CompiledFilm,
  width: number,
  task: (draw: (frame: number) => Promise<Buffer>) => Promise<T>,
): Promise<T> {
  const [serveDir, renderPaths, publicRoot] = [await previewBundle(), resolveRenderPaths(appDir()), publicDir()]
  const chromiumOptions = project.brandOutro || usesWebGl(project, publicRoot) ? { gl: "angle" } : {}
  const request = { serveDir, renderPaths, publicRoot, jobId: job.id, project, chromiumOptions }
  const session = await openRenderSession({ isolated: true, ...request })
  const inputProps = { project, brandOutroRender: index.outro?.render ?? {} }
  const [drawn] = await Promise.allSettled([
    session.run(async ({ onBrowserLog, cancelSignal }) => {
      const { serveUrl, extra } = session
      const call = { ...renderPaths, ...extra, serveUrl, inputProps, chromiumOptions, onBrowserLog, cancelSignal }
      const composition = await selectComposition({ ...call, id: "DocumentVideo" })
      return withStillPage({ ...call, composition, scale: width / project.width }, task)
    }),
  ])
  const errors = (await session.close())?.errors ?? []
  if (errors.length) throw new Error([...new Set(errors.map(({ message }) => message))].join("\n"))
  if (drawn.status === "rejected") throw drawn.reason
  return drawn.value
}
