// The record of a work (job.json), as services, pages and agents read it. Whoever first writes a field declares it here.
import type { Sentence } from "../failure.ts"
import type { Fields } from "../values.ts"
import type { VideoSettings } from "../workbench/settings.ts"
import type { CompilationSummary, FilmReport, ReportWarning, Verification } from "./job-reports.ts"
import type { ExternalInspection, ExternalSource, RefreshWarning, SourceHtml, SourceVideo } from "./job-sources.ts"

export type JobStatus =
  "queued" | "running" | "storyboard" | "compiled" | "done" | "error" | "cancelled" | "interrupted"

export type TaskKind = "make" | "compile" | "export" | "storyboard"

export interface JobRecord {
  schemaVersion?: number
  id: string
  title: string
  originalName: string
  inputFile: string
  settings: VideoSettings
  createdAt: string
  updatedAt: string
  origin?: "user" | "sample-prep"
  hidden?: boolean
  /** Only in a listing: the record could not be read. */
  corrupted?: boolean

  // Its task
  status: JobStatus
  stage: string
  stageKey: string | null
  stageParams?: Record<string, string | number> | null
  progress: number
  progressEstimate?: ProgressEstimate | null
  /** The pass of the self-review that is running. */
  reviewProgress?: { current: number; total: number } | null
  /** As it stood when an agent submitted the task. */
  estimate?: { phases: Record<string, { seconds: number; confidence: number }>; estimatedSeconds: number }
  processingOwner?: { pid: number; birth: string }
  lastTaskKind?: TaskKind
  cancelRequested?: boolean
  partialArtifacts?: boolean
  storyboardWait?: StoryboardWait | null
  storyboardStopRequested?: string

  // What went wrong
  error?: string | null
  errorDetail?: ErrorDetail | null
  lastExportError?: ({ message: string; at: string } & Sentence) | null
  interruption?: { code: string }
  /** Like `nextActions` never stored: they belong to the view of an interrupted work. */
  retryable?: boolean
  nextActions?: NextAction[]

  // What it was made from
  hasStoryboard?: boolean
  templateSnapshot?: unknown
  sourceMetadata?: Fields
  sourceVerification?: "provided-source-text" | "provided-quotes-only"
  codeDir?: string
  sourceSnapshot?: SourceSnapshot
  importWarnings?: ReportWarning[]
  importNotes?: unknown[]
  settingsNotices?: string[]
  musicRecommendation?: unknown
  outroStyleAssigned?: string | null
  descriptionRequest?: DescriptionRequest
  descriptionRepair?: { attempts: number; canRepair: boolean; errors: unknown[] }
  descriptionPlayback?: { seconds: number; observedAt: string; source: string }
  /** How far its statements have a source, and what of its document could not be used. */
  descriptionSource?: { note: string; warnings?: string[] }
  descriptionProduction?: Fields
  descriptionDeliveryPending?: boolean

  // Narration that was recorded beforehand
  /** Stays for good: only this keeps a `tts.customCommand` that came with the recording from being run. */
  narrationSeed?: Fields
  /** A copy of a sample. */
  fromSample?: unknown
  /** The picture plays already while its narration is still being made. */
  audioPending?: boolean
  audioReadyAt?: string | null
  sampleNarrationNotice?: unknown
  /** Of the sample that a hidden work plays, and the language version that a work was made from. */
  sample?: string
  sampleLanguage?: string
  narrationUpdatePending?: boolean
  narrationNextActions?: NextAction[]

  // Its source outside the workspace
  kind?: string
  sourceKind?: string
  external?: unknown
  externalSource?: ExternalSource
  externalInspection?: ExternalInspection
  externalCompositions?: unknown[]
  sourceHtml?: SourceHtml
  sourceVideo?: SourceVideo
  htmlPreviewDirectory?: string
  revision?: number
  /** Why the work plays from a copy although it was to be opened in place. */
  importWarningCode?: string | null
  refreshWarning?: RefreshWarning | null

  // Its picture and its film
  duration?: number
  compiledAt?: string
  compilationToken?: string | null
  workRevision?: string
  contentVersion?: string | null
  pictureVersion?: string | null
  versionWarning?: unknown
  beforeRef?: AgentComparison | null
  summary?: CompilationSummary | null
  compilationReport?: FilmReport | null
  verification?: Verification | null
  runtimeErrors?: unknown[] | null
  report?: FilmReport | null
  hasVideo?: boolean
  /** By these a work whose report names no version, an older one or a video file's, tells whether its film is out of date. */
  videoStale?: boolean
  exportedAt?: string
  contentUpdatedAt?: string
  storyboardUpdatedAt?: string
  settingsUpdatedAt?: string
  codeUpdatedAt?: string
}

export interface ProgressEstimate {
  stage: string
  percent: number
  etaSeconds: number
  confidence: number
  updatedAt: string
}

/** One attempt at drafting; times in milliseconds since the epoch. */
interface StoryboardWait {
  attemptId: string
  startedAt: number
  warningAt: number
  deadlineAt: number
}

export interface ErrorDetail extends Sentence {
  code?: string
  /** As of a route's answer: 400 and 422 say that trying again changes nothing. */
  status?: number
  message?: string
  userMessage?: string
  component?: string
  engine?: string
  capabilityId?: string
}

interface NextAction {
  label?: string
  tool?: string
  arguments?: Fields
  hint?: string
  available?: boolean
  reason?: string
}

export interface SourceSnapshot {
  version: 1
  /** Content hash of every input by its name. */
  files: Record<string, string>
}

export interface DescriptionRequest {
  description: string
  genre?: string
  hasDocument: boolean
  documentInputFile: string
  submittedAt: number
  receivedAt: number
  brief?: unknown
}

/** The picture before an agent's change. */
export interface AgentComparison {
  ref: string
  source: "agent"
  /** The compile that made the new picture. */
  changeId: string
  at: string
}
