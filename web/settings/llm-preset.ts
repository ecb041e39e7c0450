import { catalogText } from "../text/catalog-text.ts"

/** A chat service that can write storyboards, as the installation lists it. */
export interface LlmPreset {
  id: string
  name: string
  baseUrl?: string
  model?: string
  structuredOutput?: string
  /** The name of the variable that holds the key. */
  keyEnv?: string
  docsUrl?: string
  runsOn?: string
  unverified?: boolean
  liveVerified?: boolean
  notes?: string
}

export const presetName = ({ id, name }: LlmPreset) => catalogText("preset", id, "name", name)
