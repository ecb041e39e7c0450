// What the brief workspace is handed by the page.
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { ToolStatus } from "../../agents/connect/accounts.ts"
import type { ApiOptions } from "../../common/bridge-fetch.ts"
import type { Brief } from "../../common/workbench-state.ts"
import type { VideoIntent } from "../brief-prompt.ts"

/**
 * Just the fields that decide whether a brief still waits and which mark its card shows.
 */
export type BriefWork = Pick<JobRecord, "id" | "status" | "descriptionRequest">
export type Description = { brief?: Brief; text?: string; inferred?: VideoIntent }

/**
 * Every field may be missing, and readers choose the meaning: without briefs the list asks the API
 * for them, and without settings the privacy note assumes a review.
 */
export interface BriefState {
  settings?: { llm?: { provider?: string }; review?: string; reviewConfigured?: unknown }
  canDraft?: boolean
  capabilities?: { agentCli?: boolean; apiKeyLlmUi?: boolean }
  briefs?: Brief[]
  jobs?: BriefWork[]
}

export interface ProviderReport {
  providers?: (ToolStatus & { label?: string })[]
  current?: string
  /**
   * Missing means no restriction, while an empty list rules out every account.
   */
  supportedDrafting?: string[]
}

export interface NewVideoConfig {
  api(url: string, options?: ApiOptions): Promise<any>
  copy(text: string): unknown
  toast(message: string): void
  getState(): BriefState | null | undefined
  localGenerate(description: Description): unknown
  getProviders?(): ProviderReport | null | undefined
  /**
   * Resolves to the id of the connected account, or to nothing when the user backs out. The
   * account choice passes force after a first call has found an account that isn't usable yet.
   */
  connectAi?(options?: { force?: boolean }): Promise<string | undefined>
  /**
   * The answer, if there is one, replaces the id that was asked for.
   */
  saveProvider?(provider: string): Promise<string | undefined>
  noAI?(request: { text: string; aspectRatio: string }): unknown
  isDesktop?: boolean
  connectionStatus?(): boolean | Promise<boolean>
  doc?: Document
}

/** The workspace's controls by their ids. */
export const controlsOf =
  (doc: Document = document) =>
  <Found extends HTMLElement = HTMLButtonElement>(id: string) =>
    doc.getElementById(id) as Found
