// What the settings have to offer, and what the next video begins with. Read at the start.

import type { Fields } from "../../contracts/values.ts"
import type { CapabilityEntry } from "../../contracts/workbench/optional-capabilities.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import type { AccountPicker, ConnectReport } from "../agents/connect-ai.ts"
import type { LlmPreset } from "./llm-preset.ts"

export type Voice = {
  id?: string
  name: string
  label?: string
  engine?: string
  language?: string
  locale?: string
  kind?: string
  preview?: string
}
export type TtsEngine = { id: string; location: string; requiresKey: false | "optional"; voices: Voice[] }
export type Readiness = Pick<CapabilityEntry, "id" | "status" | "sizeBytes">

export interface ProductionTemplate {
  id: string
  version: number
  name: string
  description: string
  audience: string
  strategy: { structure: string[] }
  defaults: Partial<VideoSettings>
}

export const offers = {
  voices: [] as Voice[],
  ttsEngines: [] as TtsEngine[],
  ttsReadiness: new Map<string, Readiness>(),
  music: [] as string[],
  musicLibrary: [] as Fields[],
  templates: [] as ProductionTemplate[],
  /** What the home view's form is read over: the preferences with the template's defaults. */
  createBase: null as VideoSettings | null,
  llmPresets: [] as LlmPreset[],
  llmProviderReport: null as ConnectReport | null,
  accountPicker: undefined as AccountPicker | undefined,
}
