// Draws a film into its work's video file.
import type { BrandOutroRender } from "../../contracts/outro-render.ts"
import type { VideoProject } from "../../contracts/project.ts"
import { stageText } from "../api/ui-text-codes.ts"
import { renderMedia, renderStill, selectComposition } from "../render/electron-renderer.ts"
import { type RenderMedia, type RenderOutro, renderWholeFilm } from "../render/export-media.ts"
import { renderIsolatedBrand } from "../render/export-outro.ts"
import { stageVerifiedExport } from "../render/export-staging.ts"
import { countPackets } from "../render/film-pieces.ts"
import { previewBundle } from "../render/preview-bundle.ts"
import { resolveRenderPaths } from "../render/render-paths.ts"
import { prepareSegmentRender } from "../render/segment-render.ts"
import type { generateShareCard } from "../render/share-card.ts"
import {
  blockTimedOutScene,
  openRenderSession,
  type SceneEvidence,
  summarizeSceneRuntime,
  usesWebGl,
} from "../scenes/scene-runner.ts"
import { appDir, publicDir } from "../workspace/paths.ts"
import type { RunProgress } from "./run-progress.ts"

export type RendererCollaborators = {
  /** Answers the folder of a render page. */
  resolveRenderBundle?: () => Promise<string>
  openRenderSession?: typeof openRenderSession
  selectComposition?: typeof selectComposition
  renderMedia?: typeof renderMedia
  renderStill?: typeof renderStill
  generateShareCard?: typeof generateShareCard
}

export type FilmToRender = {
  jobId: string
  jobDir: string
  project: VideoProject
  settings: { concurrency: number }
  brandOutroRender: BrandOutroRender
  progress: RunProgress
}

export type FilmRenderer = Awaited<ReturnType<typeof openFilmRenderer>>

/** What every session of an export has in common. Media reach the page from the public folder, never as copies. */
export async function openFilmRenderer(film: FilmToRender, collaborators: RendererCollaborators) {
  const { jobId, project, brandOutroRender, settings } = film
  const { concurrency } = settings
  const steps = { openRenderSession, selectComposition, renderMedia, renderStill, ...collaborators }
  const serveDir = await (collaborators.resolveRenderBundle ?? previewBundle)()
  const renderPaths = resolveRenderPaths(appDir())
  const publicRoot = publicDir()
  const chromiumOptions = usesWebGl(project, publicRoot) ? { gl: "angle" } : {}
  const place = { jobId, serveDir, renderPaths, publicRoot, chromiumOptions }
  const evidence: (SceneEvidence | null)[] = []

  const openSession = async () => {
    const session = await steps.openRenderSession({ ...place, project, isolated: true })
    // Scenes that are blocked meanwhile are drawn as such: the project is always the present one.
    const inputProps = { project, brandOutroRender }
    const shared = {
      ...{ ...renderPaths, ...session.extra, serveUrl: session.serveUrl },
      ...{ inputProps, chromiumOptions, logLevel: "error" as const },
    }
    return { session, shared }
  }

  return {
    ...steps,
    chromiumOptions,
    evidence,
    /** The session lasts as long as its task. */
    async withSession<T>(task: (opened: Awaited<ReturnType<typeof openSession>>) => Promise<T>): Promise<T> {
      const opened = await openSession()
      try {
        return await task(opened)
      } finally {
        evidence.push(await opened.session.close())
      }
    },
    openSegmentSession: async () => (await openSession()).session,
    /** Where no scene of the film can be reached. */
    renderOutro: (options =>
      renderIsolatedBrand(
        {
          ...place,
          renderPaths: { ...renderPaths },
          id: "BrandOutro",
          options,
          concurrency,
          onClose: closed => evidence.push(closed),
        },
        steps,
      )) satisfies RenderOutro,
  }
}

/** Replaces the work's film when the new one is complete, and answers how it was made. */
export async function renderFilm(renderer: FilmRenderer, film: FilmToRender) {
  const { jobDir, project, progress } = film
  return stageVerifiedExport({
    jobDir,
    prepare: async output => {
      const { segments, frames } = await drawFilm(renderer, film, output)
      const { video } = await countPackets(output)
      if (video !== frames) throw new Error(`导出的视频有 ${video ?? 0} 帧，应有 ${frames} 帧`)
      const renderFrames = segments.enabled ? segments.framesToRender : frames
      await progress.finish("render", { renderFrames })
      return { segmentCache: segments.report(), runtime: summarizeSceneRuntime(project, renderer.evidence) }
    },
  })
}

async function drawFilm(renderer: FilmRenderer, film: FilmToRender, output: string) {
  let prepared: PreparedFilm | undefined
  try {
    await pastStalledScenes(film.project, () =>
      renderer.withSession(async opened => {
        prepared ??= await prepareFilm(renderer, film, opened)
        await drawInto(output, { renderer, film, opened, prepared })
      }),
    )
    return { segments: prepared!.segments, frames: prepared!.composition.durationInFrames }
  } finally {
    await prepared?.segments.settle(renderer.evidence)
  }
}

/** A scene whose code does not come back is a card from then on, and all is drawn again. */
export async function pastStalledScenes(project: VideoProject, draw: () => Promise<void>): Promise<void> {
  for (;;) {
    try {
      return await draw()
    } catch (error) {
      if (!blockTimedOutScene(project, error)) throw error
    }
  }
}

export type OpenedSession = Parameters<Parameters<FilmRenderer["withSession"]>[0]>[0]
type PreparedFilm = Awaited<ReturnType<typeof prepareFilm>>

async function prepareFilm(renderer: FilmRenderer, film: FilmToRender, { session, shared }: OpenedSession) {
  const { jobId, project, brandOutroRender, progress } = film
  const { selectComposition, renderMedia, renderOutro, chromiumOptions, openSegmentSession } = renderer
  const composition = await session.run(({ onBrowserLog, cancelSignal }) =>
    selectComposition({ ...shared, id: "DocumentVideo", onBrowserLog, cancelSignal }),
  )
  const drawn = { project, composition, jobId, brandOutroRender, chromiumOptions }
  const segments = await prepareSegmentRender({ ...drawn, renderMedia, renderOutro, openSegmentSession })
  await progress.finish("renderPreparation")
  return { composition, segments }
}

type Drawing = { renderer: FilmRenderer; film: FilmToRender; opened: OpenedSession; prepared: PreparedFilm }

async function drawInto(output: string, { renderer, film, opened, prepared }: Drawing): Promise<void> {
  const { session, shared } = opened
  const { segments, composition } = prepared
  const { brandOutroRender, settings, progress } = film
  const { concurrency } = settings
  const stage = stageText("rendering")
  await progress.report("render", stage)
  const follow = progress.follow("render", stage)
  try {
    const isDone = await segments.render({
      ...{ session, output, onProgress: follow.tell },
      shared: { ...shared, concurrency },
    })
    if (isDone) return
    // Only what draws scenes is under the session's watch, not what follows it.
    const renderMedia: RenderMedia = options =>
      session.run(hooks =>
        renderer.renderMedia({
          ...options,
          ...hooks,
          onProgress(drawn) {
            hooks.onProgress?.(drawn)
            follow.tell(drawn.renderedFrames / composition.durationInFrames)
          },
        }),
      )
    await renderWholeFilm({
      ...{ renderMedia, renderOutro: renderer.renderOutro, brandOutroRender, output, audio: segments.audio() },
      options: { ...shared, composition, concurrency },
    })
  } finally {
    await follow.settled()
  }
}
