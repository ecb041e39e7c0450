// Where a work that was opened in place comes from, as its record keeps it.

export type SourceMode = "in-place" | "copied"

/** A project outside the workspace. */
export interface ExternalSource {
  /** Changes with the files that are watched. */
  watchHash?: string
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
  hyperframes?: unknown
  mode?: SourceMode
  width: number
  height: number
  fps: number
  durationSeconds: number
}

export interface SourceVideo {
  path: string
  hash: string
  width?: number
  height?: number
  fps: number
  durationSeconds: number
}

export interface ExternalInspection {
  entry?: { rootSource?: string; file?: string } | null
}

/** The source changed, and the work still shows its picture from before. */
export interface RefreshWarning {
  code: string
  message: string
  details?: unknown[]
}
