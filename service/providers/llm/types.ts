import type { JsonSchema } from "../../../contracts/json-schema.ts"

export interface StoryboardRequest {
  /** The whole prompt. */
  instruction: string
  schema: JsonSchema
  /** Holds `storyboard.schema.json`, and gets `storyboard.ai.json` and `ai.log`. */
  jobDir: string
  /** Absolute paths of pictures; only agent tools look at them. */
  images?: string[]
  /** What the storyboard's quotes are compared with. */
  source?: string
  targetSeconds?: number
  /** With one, the provider sets no time limit of its own. */
  signal?: AbortSignal
  /** One call, and the answer only has to be JSON: the caller checks it. */
  singleAttempt?: boolean
  onProgress?: (message: string) => void
}

export interface StoryboardResult {
  board: unknown
  log: string
  /** One record for each attempt, as the tool reported it. */
  usage?: unknown[]
}

export interface LlmProvider {
  name: string
  generateStoryboard(request: StoryboardRequest): Promise<StoryboardResult>
}

export const SCHEMA_FILE = "storyboard.schema.json"
export const ANSWER_FILE = "storyboard.ai.json"
export const LOG_FILE = "ai.log"
