import { readFileSync } from "node:fs"
import { configFile } from "../../base/disk/paths.ts"

/** The voice that works use until somebody chooses one. */
export const DEFAULT_PRESET_VOICE: string = JSON.parse(readFileSync(configFile("settings.json"), "utf8")).voice

export const REMOVED_VOICE_NOTICE = "声音克隆已在 1.0 移除，已改用默认音色"

/** Cloned voices no longer exist: settings that name one get the default voice, all others come back as they are. */
export function normalizeVoiceSettings<Settings>(settings: Settings): Settings {
  const voice = (settings as { voice?: unknown } | null | undefined)?.voice
  if (typeof voice !== "string" || !voice.startsWith("clone-")) return settings
  console.warn(REMOVED_VOICE_NOTICE)
  return { ...settings, voice: DEFAULT_PRESET_VOICE }
}
