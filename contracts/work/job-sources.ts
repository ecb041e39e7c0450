// Where a work that was opened in place comes from, as its record keeps it.
import type { HyperframesInspection } from "./html-report.ts"

export type SourceMode = "in-place" | "copied"

/** A project outside the workspace. */
export interface ExternalSource {
  /** Changes with the files that are watched. */
  watchHash?: string
  /** Of sources that could not be built: they are not tried again. */
  failedWatchHash?: string | null
  /** The repository around the project, when it imports from there. */
  readRoot?: string
  /** Of a single page: the files below `dir` that it depends on. */
  watchFiles?: string[]
  /** Of a single page, in what is shown of the work: files beside it that it asked for and didn't get. */
  missedFiles?: string[]
  kind: "remotion" | "html"
  dir: string
  mode?: SourceMode
  source?: string
  entry?: string
  composition?: string
  /** Of a copy: the folder that it was taken from. */
  originDir?: string
}

export interface SourceHtml {
  path: string
  root: string
  entry: string
  /** False when a single page was opened. */
  sourceIsDirectory?: boolean
  hyperframes?: HyperframesInspection
  /** Of the files that the picture was made from. */
  hash?: string
  revision?: number
  mode?: SourceMode
  width: number
  height: number
  fps: number
  durationSeconds: number
}

/** What tells that a file was touched. */
export interface FileStamp {
  size: number
  mtimeMs: number
  ctimeMs: number
  ino: number
}

/** A video file as it was found. */
export interface VideoFacts {
  path: string
  /** SHA-256 of its bytes: the name of the media that are made from it. */
  hash: string
  fileStat?: FileStamp
  durationSeconds: number
  /** As it is shown: after any quarter turn. */
  width: number
  height: number
  fps: number
  hasAudio: boolean
  videoCodec?: string
  videoProfile?: string
  pixelFormat?: string
  audioCodec?: string
  originalName: string
}

export interface SourceVideo extends VideoFacts {
  /** Names the clip in the storyboard, through every refresh. */
  assetId: string
  /** It came through the browser and lies in the uploads folder. */
  uploaded: boolean
}

export interface ExternalInspection {
  entry?: { rootSource?: string; file?: string } | null
}

/** The source changed, and the work still shows its picture from before. */
export interface RefreshWarning {
  code: string
  message: string
  details?: unknown[]
  /** The sentence that tells a reader what to do, where there is one. */
  errorKey?: string
  params?: object
}
