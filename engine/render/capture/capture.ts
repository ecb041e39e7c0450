import type { OpenFilmPage } from "../drawing/film-page.ts"
import type { RenderBrowser, RenderPage } from "../types.ts"

export type Size = { width: number; height: number }

/** What pictures look like to the encoder. */
export type PictureForm = {
  /** ffmpeg's arguments for its input. */
  input: string[]
  /** Whether they are yuv420p with the film's own colours already. */
  converted: boolean
}

export type Shown = {
  /** The picture that `renderStill` would take. */
  jpeg: Buffer
  /** Fails when the last picture was another. */
  compared: Promise<void>
}

/** A way to take the pictures of one film page. */
export type Capture = PictureForm & {
  /**
   * The picture that stands on the page; nothing when it is the last one again, unless it is the first of a film. The
   * page may go on at once.
   */
  take(isFirst: boolean): Promise<(() => Promise<Buffer>) | undefined>
  /** Takes what the browser itself shows. The page may go on as soon as it is there. */
  verify?(): Promise<Shown>
  close(): Promise<void>
}

/** How a page comes to a capture: something before it loads, the rest when the film is there. */
export type PageWay = {
  browser: RenderBrowser
  prepare(page: RenderPage): Promise<void>
  connect(opened: OpenFilmPage): Promise<Capture>
}

/** All pages of a render take their pictures the same way. */
export type Way = {
  /** Under this name the pages stay open for the session's next film; without one they go with the way. */
  keptAs?: string
  forPage(): Promise<PageWay>
  close(): Promise<void>
}

/** The fast way cannot draw this film here; the sure one can. */
type Unfit = Error & { unfit: true }

export function unfit(why: string): Unfit {
  return Object.assign(new Error(why), { unfit: true as const })
}

export function isUnfit(error: unknown): error is Unfit {
  return error instanceof Error && "unfit" in error
}
