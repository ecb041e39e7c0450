import type { VideoSettings } from "../../../contracts/workbench/settings.ts"

export type SpeechSettings = Partial<Pick<VideoSettings, "voice" | "speechRate" | "tts">>

export type TtsItem = { text: string; output: string; voice?: string; language?: string }

export type SelectionWarning = { code: "TTS_ENGINE_UNAVAILABLE"; from: string; to: string; message: string }

/** What names a recording without speaking it. */
export type TtsIdentity = {
  name: string
  /** Part of every sentence's cache key: it changes with all that changes the sound, and with nothing else. */
  key: unknown[]
  /** The engine speaks at its own pace, and the caller brings it to the speech rate. */
  applyRate?: boolean
  /** What else tells how this one text is spoken. Empty for most. */
  pronunciationKey?(text: string): string[]
}

export type TtsProvider = TtsIdentity & {
  /** Resolves when the file is complete. */
  synthesizeOne(item: TtsItem): Promise<unknown>
  /** The manifest is the path of a JSON list of items. */
  synthesizeBatch(manifest: string, options?: { onProgress?: (line: string) => void }): Promise<unknown>
  selectionWarning?: SelectionWarning
}

/** `settings` are those that the engine is built from: a changed copy where the edition forbids the chosen engine. */
export type TtsSelection = { engine: string; settings: SpeechSettings; warning?: SelectionWarning }

export type SpeechMachine = {
  platform: string
  arch: string
  memoryGB: number
  installed: { "mlx-qwen"?: boolean; "sherpa-kokoro"?: boolean }
}
