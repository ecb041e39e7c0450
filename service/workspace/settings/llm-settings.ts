import { readFileSync } from "node:fs"
import { refusal } from "../../../contracts/failure.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { configFile } from "../../base/disk/paths.ts"

interface LlmPreset {
  id: string
  name: string
  /** The complete address of the service's chat completions; the user's own service has none here. */
  baseUrl?: string
  model?: string
  structuredOutput: "json_schema" | "json_object"
  keyEnv: string
  docsUrl?: string
  runsOn: "cloud"
  unverified?: boolean
}

export const llmPresets: LlmPreset[] = JSON.parse(readFileSync(configFile("llm-presets.json"), "utf8"))

/** Who writes storyboards. Public configuration only: the key itself is read at the moment of the request. */
export function resolveLlmSettings({ llm = {} }: Pick<VideoSettings, "llm">) {
  const preset = llmPresets.find(({ id }) => id === llm.preset)
  if (llm.preset && !preset) throw refusal("LLM_PRESET_UNKNOWN")
  return {
    provider: llm.provider || (preset ? "openai-compatible" : "codex-cli"),
    baseUrl: llm.baseUrl ?? preset?.baseUrl,
    model: llm.model ?? preset?.model,
    structuredOutput: llm.structuredOutput ?? preset?.structuredOutput ?? "json_schema",
    keyEnv: preset?.keyEnv || "PXN_LLM_API_KEY",
  }
}
