// What reading an HTML project tells about it, without running any of it.
import type { HyperframesClip } from "../film/timeline-index.ts"

/** A public address that is answered from the copy of a library that the application ships. */
export type HtmlLibraryMapping = {
  library: "three" | "p5" | "katex"
  requestedVersion: string | null
  version: string
  /** The file inside the package. */
  distribution: string
  packageRoot: string
  /** Where a snapshot serves it. */
  localPath: string
  versionChanged: boolean
  /** The address asks for a build of three that defines a global. */
  browserGlobal: boolean
}

export type HtmlWarning = { code: string; severity: "warning"; file: string; message: string; [extra: string]: unknown }

type HtmlExternalResource = {
  file: string
  tag: string
  attribute: string
  url: string
  library?: string
  mapping: HtmlLibraryMapping | null
  recommendation: string
  networkRequired: boolean
}

export type HyperframesComposition = {
  file: string
  src: string
  resolved: string | null
  status: "available" | "missing" | "cycle" | "unresolved"
}

export type HyperframesInspection = {
  compositionId: string | null
  clips: HyperframesClip[]
  compositions: HyperframesComposition[]
  durationSeconds: number | null
  durationSource: "root" | "clips"
}

export type HtmlInspectionReport = {
  kind: "html"
  sourceRoot: string
  entry: string
  files: string[]
  externalResources: HtmlExternalResource[]
  inlineScripts: { file: string; index: number; type: string }[]
  inlineEvents: { file: string; tag: string; attribute: string }[]
  suspiciousApis: { file: string; api: string; recommendation: string }[]
  animatedImages: { file: string; url: string }[]
  libraries: string[]
  warnings: HtmlWarning[]
  totalBytes: number
  hyperframes?: HyperframesInspection
}

/** "manual" is the user's word, "runtime" that of the running page. */
export type HtmlDurationSource = "manual" | "metadata" | "css" | "fallback" | "runtime"

/** What `POST /api/external/html/:id/live` answers. */
export type HtmlSessionAnswer = {
  url: string
  revision?: number
  title: string
  entry?: string
  width: number
  height: number
  fps: number
  durationSeconds: number
  durationSource: HtmlDurationSource
  report?: Partial<HtmlInspectionReport>
}
