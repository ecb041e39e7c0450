// Draws a film into its work's video file.
import { join } from "node:path"
import { failure } from "../../contracts/failure.ts"
import { filmLength } from "../../contracts/film/film-length.ts"
import type { BrandOutroRender } from "../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { SourceVideo } from "../../contracts/work/job-sources.ts"
import { appDir, publicDir } from "../base/disk/paths.ts"
import { stageText } from "../base/messages/ui-text-codes.ts"
import { muxSoundtrackVideo } from "../music/soundtrack.ts"
import { assertSourceVideoUnchanged } from "../outside/video-file.ts"
import { type RenderMedia, type RenderOutro, renderWholeFilm } from "../render/export/export-media.ts"
import { exportBodyProps, renderIsolatedBrand } from "../render/export/export-outro.ts"
import { stageVerifiedExport } from "../render/export/export-staging.ts"
import { countPackets } from "../render/export/film-pieces.ts"
import { renderMedia, type renderStill, renderStills, selectComposition } from "../render/renderer/electron-renderer.ts"
import { previewBundle } from "../render/renderer/preview-bundle.ts"
import { resolveRenderPaths } from "../render/renderer/render-paths.ts"
import { closeSpareBrowser } from "../render/renderer/spare-browser.ts"
import {
  blockTimedOutScene,
  openRenderSession,
  type SceneEvidence,
  summarizeSceneRuntime,
  usesWebGl,
} from "../render/sandbox/scene-runner.ts"
import { prepareSegmentRender } from "../render/segments/segment-render.ts"
import type { SupervisedSession } from "../render/segments/segment-run.ts"
import type { CardAhead, generateShareCard } from "../render/stills/share-card.ts"
import type { RunProgress } from "./run-progress.ts"
import { getSceneThumbnailFrames, type SceneStill } from "./timing.ts"

export type RendererCollaborators = {
  /** Answers the folder of a render page. */
  resolveRenderBundle?: () => Promise<string>
  openRenderSession?: typeof openRenderSession
  selectComposition?: typeof selectComposition
  renderMedia?: typeof renderMedia
  renderStill?: typeof renderStill
  generateShareCard?: typeof generateShareCard
}

type FilmToRender = {
  jobId: string
  jobDir: string
  project: VideoProject
  board?: { soundtrack?: unknown }
  sourceVideo?: SourceVideo
  settings: { concurrency: number }
  brandOutroRender: BrandOutroRender
  progress: RunProgress
}

type FilmSession = SupervisedSession & {
  /** Nothing is drawn any more, or only much later: the browser closes while the task goes on. */
  end(): void
}

type FilmRenderer = Awaited<ReturnType<typeof openFilmRenderer>>

/** What every session of an export has in common. Media reach the page from the public folder, never as copies. */
export async function openFilmRenderer(film: FilmToRender, collaborators: RendererCollaborators) {
  const { jobId, project, brandOutroRender, settings } = film
  const { concurrency } = settings
  const steps = { openRenderSession, selectComposition, renderMedia, ...collaborators }
  const serveDir = await (collaborators.resolveRenderBundle ?? previewBundle)()
  const renderPaths = resolveRenderPaths(appDir())
  const publicRoot = publicDir()
  const chromiumOptions = usesWebGl(project, publicRoot) ? { gl: "angle" } : {}
  const place = { jobId, serveDir, renderPaths, publicRoot, chromiumOptions }
  const evidence: (SceneEvidence | null)[] = []
  // Scenes that are blocked meanwhile are drawn as such: the project is always the present one.
  // One that was started ahead and does not fit, as for WebGL, would only take memory.
  const openSession = () =>
    steps.openRenderSession({ ...place, project, isolated: true }).finally(() => void closeSpareBrowser())

  return {
    ...steps,
    renderStills: collaborators.renderStill ? oneByOne(collaborators.renderStill) : renderStills,
    evidence,
    /** For every call that draws. */
    shared: {
      ...renderPaths,
      serveUrl: serveDir,
      inputProps: { project, brandOutroRender },
      chromiumOptions,
      logLevel: "error" as const,
    },
    /** The session opens when something must be drawn, and closes at the latest with its task. */
    async withSession<T>(task: (session: FilmSession) => Promise<T>): Promise<T> {
      let opening: ReturnType<typeof openSession> | undefined
      const closings: Promise<void>[] = []
      const run: SupervisedSession["run"] = async draw => {
        opening ??= openSession()
        const { run, serveUrl, extra } = await opening
        return run(hooks => draw({ ...hooks, ...extra, serveUrl }))
      }
      const close = async (ending: typeof opening) => {
        const opened = await ending?.catch(() => null)
        if (opened) evidence.push(await opened.close())
      }
      const end = () => {
        closings.push(close(opening))
        closings.at(-1)!.catch(() => "told at the end of the task")
        opening = undefined
      }
      try {
        return await task({ run, end })
      } finally {
        end()
        await Promise.all(closings)
      }
    },
    openSegmentSession: openSession,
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

function oneByOne(draw: typeof renderStill): typeof renderStills {
  return async (options, frames) => {
    const pictures: Buffer[] = []
    for (const frame of frames) pictures.push((await draw({ ...options, frame })).buffer)
    return pictures
  }
}

/** Replaces the work's film when the new one and its stills are there, and answers these and how the film was made. */
export async function renderFilm(renderer: FilmRenderer, film: FilmToRender, card?: CardAhead) {
  const { jobId, jobDir, project, brandOutroRender, progress } = film
  const { evidence, shared, renderMedia, renderOutro, openSegmentSession } = renderer
  const { inputProps: props, chromiumOptions } = shared
  const { width, height, fps } = project
  const composition = { id: "DocumentVideo", width, height, fps, durationInFrames: filmLength(project), props }
  const song = film.board?.soundtrack ? join(publicDir(), project.timelineAudioSrc!) : null
  const drawn = { project, composition, jobId, brandOutroRender, chromiumOptions }
  const segments = await prepareSegmentRender({
    ...drawn,
    soundtrack: Boolean(song),
    renderMedia,
    renderOutro,
    openSegmentSession,
  })
  // A cover that is stored has usually had its card.
  const [cover] = getSceneThumbnailFrames(project)
  if (card && !(await (await segments.stills())?.find(cover.frame))) card.begin()
  await progress.finish("renderPreparation")

  const drawAll = async (output: string) => {
    let isDrawn = false
    let stills: DrawnStill[] = []
    await pastStalledScenes(project, () =>
      renderer.withSession(async session => {
        const drawing = { renderer, film, session, segments, composition, card }
        const early = earlyStills(drawing)
        if (!isDrawn) await drawFilm(output, drawing, early).finally(early.ended)
        isDrawn = true
        await progress.report("verification", stageText("verifying"))
        stills = await early.stills()
      }),
    )
    return stills
  }
  return stageVerifiedExport({
    jobDir,
    prepare: async output => {
      const stills = await drawAll(output).finally(() => segments.settle(evidence))
      if (song) await muxSoundtrackVideo(output, song, composition.durationInFrames / fps)
      if (film.sourceVideo) await assertSourceVideoUnchanged(film.sourceVideo)
      return { stills, segmentCache: segments.report(), runtime: summarizeSceneRuntime(project, evidence) }
    },
  })
}

/** A scene whose code does not come back is a card from then on, and what it stopped is drawn again. */
async function pastStalledScenes(project: VideoProject, draw: () => Promise<void>): Promise<void> {
  for (;;) {
    try {
      return await draw()
    } catch (error) {
      if (!blockTimedOutScene(project, error)) throw error
    }
  }
}

type Drawing = {
  renderer: FilmRenderer
  film: FilmToRender
  session: FilmSession
  segments: Awaited<ReturnType<typeof prepareSegmentRender>>
  composition: Parameters<typeof renderMedia>[0]["composition"]
  card?: CardAhead
}

/** Most stills are taken on the way, when the film comes to their frames. The others follow while it is being joined. */
function earlyStills(drawing: Drawing) {
  const places = getSceneThumbnailFrames(drawing.film.project)
  const taken = new Map<number, Uint8Array>()
  let begun: Promise<DrawnStill[]> | undefined
  const stills = () => {
    begun ??= drawStills(drawing, taken)
    return begun
  }
  return {
    wanted: {
      frames: places.map(({ frame }) => frame),
      onStill(frame: number, picture: Uint8Array) {
        taken.set(frame, picture)
        if (frame === places[0].frame) drawing.card?.setCover(picture)
      },
    },
    stills,
    ended: () => Promise.allSettled([begun]),
    begin: () => void stills().then(drawing.session.end, () => "told to whoever asks for the stills"),
  }
}

async function drawFilm(output: string, drawing: Drawing, early: ReturnType<typeof earlyStills>): Promise<void> {
  const { renderer, film, session, segments, composition } = drawing
  const { brandOutroRender, settings, progress } = film
  const { durationInFrames } = composition
  const shared = { ...renderer.shared, concurrency: settings.concurrency }
  const stage = stageText("rendering")
  await progress.report("render", stage)
  const follow = progress.follow("render", stage)
  try {
    const { wanted: stills, begin: onDrawn } = early
    if (!(await segments.render({ session, shared, stills, output, onProgress: follow.tell, onDrawn }))) {
      // After a join that failed, the stills may still be under way, and close the session when they are done.
      await early.ended()
      // Only what draws scenes is under the session's watch, not what follows it.
      const renderMedia: RenderMedia = options =>
        session.run(call =>
          renderer.renderMedia({
            ...options,
            ...call,
            onProgress(drawn) {
              call.onProgress?.(drawn)
              follow.tell(drawn.renderedFrames / durationInFrames)
            },
          }),
        )
      await renderWholeFilm({
        renderMedia,
        renderOutro: renderer.renderOutro,
        brandOutroRender,
        options: { ...shared, composition, stills },
        output,
        audio: segments.audio(),
      })
      const { video = 0 } = await countPackets(output)
      if (video !== durationInFrames) {
        throw failure("EXPORT_FRAMES_WRONG", { params: { found: video, expected: durationInFrames } })
      }
    }
  } finally {
    await follow.settled()
  }
  await progress.finish("render", { renderFrames: segments.enabled ? segments.framesToRender : durationInFrames })
}

export type DrawnStill = SceneStill & { picture: Uint8Array }

/** Those that an earlier export has drawn are taken from there. */
async function drawStills(drawing: Drawing, taken: ReadonlyMap<number, Uint8Array>): Promise<DrawnStill[]> {
  const { renderer, film, session, segments, composition, card } = drawing
  const { project } = film
  const places = getSceneThumbnailFrames(project)
  const stored = await segments.stills()
  const pictures = new Map<number, Uint8Array>()
  for (const { frame } of places) {
    const drawn = taken.get(frame)
    if (drawn) await stored?.keep(frame, drawn)
    const picture = drawn ?? (await stored?.find(frame))
    if (picture) pictures.set(frame, picture)
  }

  const missing = places.map(({ frame }) => frame).filter(frame => !pictures.has(frame))
  if (missing.length) {
    // As the film's body is drawn, or a scene that looks at its input would show something else.
    const inputProps = exportBodyProps(renderer.shared.inputProps)
    const film = { ...renderer.shared, inputProps, composition: { ...composition, props: inputProps } }
    const drawn = await session.run(call => renderer.renderStills({ ...film, ...call, imageFormat: "jpeg" }, missing))
    for (const [index, picture] of drawn.entries()) {
      pictures.set(missing[index], picture)
      await stored?.keep(missing[index], picture)
    }
  }
  const stills = places.map(place => ({ ...place, picture: pictures.get(place.frame)! }))
  card?.setCover(stills[0].picture)
  return stills
}
