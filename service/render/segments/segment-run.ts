// One render of an export: a stretch of the film's body, its outro, or only its sound.
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { outroUnavailable, type RenderMedia, type RenderOutro } from "../export/export-media.ts"
import { exportBodyProps, exportOutroOptions } from "../export/export-outro.ts"
import type { RunHooks } from "../sandbox/scene-supervisor.ts"
import type { SessionEvidence } from "./segment-cache.ts"

type MediaOptions = Parameters<RenderMedia>[0]
type Progress = Parameters<NonNullable<MediaOptions["onProgress"]>>[0]

type Place = Pick<MediaOptions, "serveUrl" | "browser" | "port">

export type SupervisedSession = {
  /** Whatever the task is given belongs into its renderer calls; that may be the session's page and browser as well. */
  run<Result>(task: (call: Partial<RunHooks & Place>) => Result | Promise<Result>): Promise<Result>
}

/** A new session that holds the film's scenes and draws one stretch. */
export type SegmentSession = SupervisedSession & {
  serveUrl: string
  extra: object
  close(): Promise<SessionEvidence | null | undefined>
}

/** What the caller's session adds to every render: its page, browser and port, and how many pages draw. */
type SharedOptions = Pick<MediaOptions, "serveUrl"> & Partial<MediaOptions>

export type FilmRender = {
  project: VideoProject
  composition: MediaOptions["composition"]
  brandOutroRender: BrandOutroRender
  /** The encoding. */
  video: Partial<MediaOptions>
  chromiumOptions?: MediaOptions["chromiumOptions"]
  renderMedia: RenderMedia
  renderOutro?: RenderOutro
  session: SupervisedSession
  shared: SharedOptions
  /** Pictures that are wanted besides the film. */
  stills?: MediaOptions["stills"]
  /** Called when a render is cancelled, which is no failure of its own. */
  onCancel(): void
}

type Output = Pick<MediaOptions, "outputLocation" | "onProgress">

type Stretch = Output & {
  /** Film frames, the end exclusive. */
  start: number
  end: number
  /** The files into which it goes, each from a frame of its own on. */
  parts: NonNullable<MediaOptions["parts"]>
  /** Where the sound goes that is heard meanwhile. */
  wav?: string
}

export async function drawBody(film: FilmRender, stretch: Stretch, own?: SegmentSession): Promise<void> {
  const { start, end, wav, ...output } = stretch
  const { project, brandOutroRender, video, chromiumOptions, shared, stills } = film
  await draw(film, own ?? film.session, {
    ...shared,
    ...(own && { ...own.extra, serveUrl: own.serveUrl, concurrency: 1 }),
    ...video,
    ...(chromiumOptions && { chromiumOptions }),
    ...withProps(film, exportBodyProps({ project, brandOutroRender })),
    ...output,
    ...(stills && { stills }),
    codec: "h264",
    frameRange: [start, end - 1],
    ...(wav ? { muted: false, separateAudioTo: wav } : { muted: true }),
  })
}

/** Only listens. */
export async function drawSound(film: FilmRender, inputProps: Record<string, unknown>, frames: number, wav: string) {
  const { shared, chromiumOptions } = film
  await draw(film, film.session, {
    ...shared,
    ...(chromiumOptions && { chromiumOptions }),
    ...withProps(film, inputProps),
    codec: "wav",
    frameRange: [0, frames - 1],
    outputLocation: wav,
  })
}

const withProps = ({ composition }: FilmRender, inputProps: Record<string, unknown>) => ({
  inputProps,
  composition: { ...composition, props: inputProps },
})

async function draw(film: FilmRender, session: SupervisedSession, options: MediaOptions): Promise<void> {
  await session.run(async ({ onProgress, cancelSignal, ...call }) => {
    await film.renderMedia({
      ...options,
      ...call,
      onProgress(progress: Progress) {
        onProgress?.(progress)
        options.onProgress?.(progress)
      },
      cancelSignal(cancel) {
        const onCancel = () => {
          film.onCancel()
          cancel()
        }
        options.cancelSignal?.(onCancel)
        cancelSignal?.(onCancel)
      },
    })
  })
}

export async function drawOutro(film: FilmRender, output: Output) {
  const { project, composition, brandOutroRender, video, chromiumOptions, renderOutro } = film
  if (!renderOutro) throw outroUnavailable("OUTRO_RENDERER_MISSING")
  const part = { composition, video: { ...video, chromiumOptions }, brandOutroRender, ...output }
  await renderOutro(exportOutroOptions(project, part))
}
