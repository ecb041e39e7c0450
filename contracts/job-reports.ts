// What a production puts on record about its film.
import type { Fields } from "./values.ts"

/**
 * code and severity are fixed literals, so a hint can't be raised to an error within this type.
 */
export type SafeAreaHint = {
  sceneId: string
  module: string | null
  code: "PLATFORM_SAFE_AREA_HINT"
  severity: "hint"
  message: string
  hint: string
}

/**
 * Fields typed with null must still be written, while sourceNote may be missing. Code that reads
 * voice.fallback has three cases to tell apart: true, false and null.
 */
export type CompilationSummary = {
  runtimeErrors: unknown[]
  runtimeChecked: boolean
  themeableScenes: { themeable: number; total: number }
  platformSafeArea: { check: "heuristic"; hints: SafeAreaHint[] }
  voice: {
    enabled: boolean
    engines: string[] | null
    fallbackAllowed: boolean
    fallback: boolean | null
    sourceNote?: string
    newSentences: number | null
  }
  totalSeconds: number | null
}

/** The check that runs every scene once after a compile. */
export interface Verification {
  /**
   * "failed" and "unavailable" are separate outcomes, so testing for "passed" alone doesn't tell
   * which one occurred.
   */
  status: "pending" | "running" | "passed" | "failed" | "unavailable"
  compilationToken: string
  /**
   * The worker below repeats both tokens, which lets its record be matched to this run.
   */
  runToken: string
  runtimeErrors: unknown[]
  checkedScenes: unknown[]
  runtimeChecked: boolean
  checkedAt: string | null
  requestedAt: string
  startedAt?: string
  durationSeconds?: number
  worker?: VerificationWorker
  /** The check itself could not be made. */
  error?: { code: string; message: string }
}

export type ReportWarning = { code?: string; message: string }

/** Of an export (`report.json`) or of a compile (`compile-report.json`). */
export interface FilmReport {
  generatedAt: string
  /**
   * Partial makes a lookup by name possibly undefined, so check it before calculating.
   */
  timings: Partial<Record<string, number>>
  width?: number
  height?: number
  sourceQuotesMatched?: number
  actualSeconds?: number
  frames?: { scene: string; frame: number; file: string }[]
  segmentCache?: Fields
  warnings: ReportWarning[]
  summary?: CompilationSummary | null
  /**
   * runtime may be a full Verification, loose fields or null; narrow it before reading its status.
   */
  sceneCode?: { scenes?: unknown[]; warnings?: ReportWarning[]; runtime: Verification | Fields | null }
  descriptionProduction?: Fields
  first_video_seconds?: number
}

export interface VerificationWorker {
  pid: number
  birth: string
  group: false
  kind: "verification"
  compilationToken: string
  runToken: string
}
