// The curated topic films: where their inputs and builds lie, and what makes a build current.
import { existsSync, realpathSync } from "node:fs"
import { readdir } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { sha256 } from "../../../service/base/disk/digest.ts"
import { isPathInside } from "../../../service/base/disk/mcp-paths.ts"
import { appDir, dataDir } from "../../../service/base/disk/paths.ts"

export type Settings = Partial<VideoSettings>
export type Profile = keyof typeof buildProfiles

/**
 * What a build records about itself. The review compares `inputSha256` with the present inputs,
 * and the checklist takes its figures from here.
 */
export type BuildManifest = {
  id: string
  profile: Profile
  settings: Settings
  inputSha256: string
  jobId: string
  generatedAt: string
  elapsedSeconds: number
  calibrationSeconds: number
  /**
   * Seconds by phase name. A phase may be missing, so readers need a default.
   */
  timings: Partial<Record<string, number>>
  targetSeconds: number
  durationSeconds: number
  width: number
  height: number
  engine: string[]
  voice: string
  components: string[]
  transitions: object[]
  outro: unknown
  sourceQuotesMatched: number
  durationWithinBand: boolean
  productionUsage: Record<string, string | number>
}

/**
 * The keys are the profile names, and `Profile` is derived from them. A profile added here is at
 * once part of that type.
 */
export const buildProfiles = {
  default: { width: 1920, height: 1080, fps: 30, engine: "mlx-qwen" },
  fast: { width: 1280, height: 720, fps: 24, engine: "system" },
} as const

/**
 * Matches names such as "tide-zh-30". Slashes and dots do not match, so an ID stays a single
 * folder name when it is joined to a path.
 */
const SAMPLE_ID = /^[a-z]+-(?:zh|en)-(?:30|60)$/

export const libraryDir = () => join(appDir(), "samples")
export const outputDir = () => join(dataDir(), "samples")

export function validateId(id: string): string {
  if (!SAMPLE_ID.test(id)) throw new Error("Invalid sample ID")
  return id
}

/**
 * Passes over files, linked folders and folders with other names in silence. Sorting makes the
 * order independent of the file system.
 */
export async function sampleIds(library = libraryDir()): Promise<string[]> {
  const entries = await readdir(library, { withFileTypes: true })
  return entries.flatMap(entry => (entry.isDirectory() && SAMPLE_ID.test(entry.name) ? [entry.name] : [])).sort()
}

/**
 * The list keeps the three inputs apart, so text moved from one to another changes the hash. So
 * does the order of keys within an object, as JSON.stringify keeps it.
 */
export const inputHash = (source: string, storyboard: unknown, settings: unknown) =>
  sha256(JSON.stringify([source, storyboard, settings]))

/**
 * Compares strictly, so a field left out fails as a wrong one does. The speech engine must match
 * with its fallback explicitly false.
 */
export function isDefaultSampleSettings(settings: Settings): boolean {
  const { width, height, fps, engine } = buildProfiles.default
  const wanted = { width, height, fps, narration: true, brandOutro: "made-with", musicFile: "", musicVolume: 0 }
  const isVoiced = settings.tts?.engine === engine && settings.tts.fallback === false
  return isVoiced && Object.entries(wanted).every(([key, value]) => settings[key as keyof Settings] === value)
}

/** A tenth of the target to either side, the edge included. */
export const isWithinBand = (seconds: number, target: number) => Math.abs(seconds - target) <= target / 10 + 1e-9

/** Answers the absolute path. */
export function assertCachePath(folder: string, container = dataDir()): string {
  const path = resolve(folder)
  if (!isPathInside(resolve(container), path)) {
    throw new Error("Sample output must be inside the selected data/workspace directory")
  }
  // The output folder may not exist yet, and realpathSync throws on a missing path. The climb
  // therefore stops at the nearest ancestor that exists, at the latest the root.
  let existing = path
  while (!existsSync(existing)) existing = dirname(existing)
  // A link at any level of the existing part makes the real path differ, including one above the
  // container itself.
  if (realpathSync(existing) !== existing) throw new Error("Sample output must not traverse symlinks")
  return path
}
