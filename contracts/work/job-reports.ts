// What a production puts on record about its film.
import type { Fields } from "../values.ts"

export type SafeAreaHint = {
  sceneId: string
  module: string | null
  code: "PLATFORM_SAFE_AREA_HINT"
  severity: "hint"
  message: string
  hint: string
  /** Missing in reports of earlier versions. */
  hintEn?: string
}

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
  status: "pending" | "running" | "passed" | "failed" | "unavailable"
  compilationToken: string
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

export type NarrationReport = {
  /** After any fallback. */
  enginesUsed: string[]
  /** "auto" where it changes with the sentence's language. */
  voice: string
  /** Some sentence was left to the system voice. */
  fallback: boolean
  cache: { hits: number; misses: number }
  /** The lengths are those of the speech alone. */
  sentences: {
    sceneId: string
    text: string
    engine: string
    voice: string
    language: string
    durationSeconds: number
    /** The system's voice stands in for the chosen one, which has failed. */
    isFallback?: true
  }[]
  wordTiming: { status: "aligned" | "partial" | "unavailable" | "off"; reason?: string }
  /** Where a recorded narration comes from. */
  sourceNote?: string
  /** The saved engine cannot be used in this edition. */
  warning?: { code: string; from: string; to: string; message: string }
}

/** As it is stored, also by older versions. */
export type SpeechReport = Partial<Omit<NarrationReport, "cache">> & { cache?: Partial<NarrationReport["cache"]> }

/** The shares of the film and of its scenes that the voice fills. */
export type VoiceCoverage = {
  threshold: number
  overall: number
  scenes: { sceneId: string; voiceSeconds: number; sceneSeconds: number; coverage: number }[]
  suggestion?: {
    code: string
    principle: string
    blocking: false
    message: string
    hint: string
    scenes: { sceneId: string; coverage: number; holdSeconds: number; trimCharacters: number }[]
  }
}

export type LicenseFlag = {
  /** Null for the song and the music bed. */
  sceneId: string | null
  slot: string
  assetId: string | null
  kind: string
  credit: string | null
  sourceUrl: string | null
  license: string
  status: "missing" | "unclear" | "restricted"
  label: string
}

export type LicenseAdvisory = { checked: number; flagged: number; items: LicenseFlag[]; advice: string | null }

export type ReportWarning = { code?: string; message: string }

/** Of an export (`report.json`) or of a compile (`compile-report.json`). */
export interface FilmReport {
  hyperframes?: unknown
  generatedAt: string
  timings: Partial<Record<string, number>>
  width?: number
  height?: number
  sourceQuotesMatched?: number
  actualSeconds?: number
  frames?: { scene: string; frame: number; file: string }[]
  segmentCache?: Fields
  /** "share.png" once the card exists. */
  shareCard?: string | null
  /** What the film was made from. */
  sourceVersion?: string | null
  compilationToken?: string | null
  tts?: SpeechReport | null
  voiceCoverage?: VoiceCoverage | null
  /** Null when the licences could not be looked up. */
  assetLicenses?: LicenseAdvisory | null
  warnings: ReportWarning[]
  paramWarnings?: ReportWarning[]
  summary?: CompilationSummary | null
  sceneCode?: { scenes?: unknown[]; warnings?: ReportWarning[]; runtime: Verification | Fields | null }
  /** The scenes from outside projects. */
  external?: Fields
  descriptionProduction?: Fields
  descriptionSource?: { note: string }
  /** Which wishes of a description were met, as its author tells it. */
  requestChecklist?: unknown[]
  review?: Fields
  /** The delivery check of the film that its review kept. */
  delivery?: Fields
  /** What a review needs to render the same film again. */
  reviewRenderSettings?: Fields
  /** Whose music it holds, and what was done to it. */
  music?: Fields
  brandOutro?: Fields | null
  soundtrack?: { assetId: string }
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
