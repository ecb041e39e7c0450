/*
 * Derives the settings of one run from those of the work, by the kind of run. The first matching
 * flag decides, so a storyboard run ignores the other two, and only a run without flags is scaled
 * to its delivery size.
 */
import { resolveOutro } from "../../contracts/film/outro-choice.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { normalizeVoiceSettings } from "../workspace/settings/voice-settings.ts"

export type RunSettings = VideoSettings & { brandOutroMadeWith?: boolean }

type Run = { storyboardOnly?: boolean; compileOnly?: boolean; reviewCandidate?: RunSettings }

/** A work's settings as one run of its production takes them. */
export function runSettings(
  settings: VideoSettings,
  { storyboardOnly, compileOnly, reviewCandidate }: Run,
): RunSettings {
  if (storyboardOnly) return settings
  if (compileOnly) return withOutro(settings, "playback")
  // A candidate replaces the work's settings altogether and keeps its own size.
  if (reviewCandidate) return normalizeVoiceSettings(reviewCandidate)
  return atDeliverySize(withOutro(settings, "export"))
}

const withOutro = (settings: VideoSettings, purpose: string) =>
  resolveOutro(settings, { purpose }).settings as object as RunSettings

const SHORTER_SIDE = { "1080p": 1080, "2160p": 2160 }

function atDeliverySize(settings: RunSettings): RunSettings {
  const { exportResolution, width, height } = settings
  if (!exportResolution) return settings
  // Scaling by the shorter side works for both orientations: 720 × 1280 at 1080p has factor 1.5
  // and becomes 1080 × 1920.
  const factor = SHORTER_SIDE[exportResolution] / Math.min(width, height)
  return { ...settings, width: Math.round(width * factor), height: Math.round(height * factor) } as RunSettings
}
