// An agent tool that the application has started on a work's notes, as routes and events tell of it.
import type { FocusPlace } from "./job-event-types.ts"

/** In the order in which they are tried. */
export const AGENT_RUN_PROVIDERS = ["codex-cli", "claude-cli", "gemini-cli"] as const
export type RunProvider = (typeof AGENT_RUN_PROVIDERS)[number]

/** The tool that writes the user's storyboards comes first. */
export const agentCandidates = (drafting?: string): RunProvider[] =>
  AGENT_RUN_PROVIDERS.toSorted((a, b) => Number(b === drafting) - Number(a === drafting))

/** A sign-in that cannot be seen counts. */
export const isUsableAgent = (tool?: { installed?: boolean; loggedIn?: boolean | null }) =>
  tool?.installed === true && tool.loggedIn !== false

export const AGENT_NAMES: Readonly<Record<string, string>> = Object.freeze({
  "codex-cli": "Codex",
  "claude-cli": "Claude Code",
  "gemini-cli": "Gemini",
} satisfies Record<RunProvider, string>)

/** The tool and its sign-in command are named when the user has to connect it. */
export type RunFailure = {
  code: string
  message: string
  provider?: string
  loginCommand?: string
  /** What the tool itself gave as the reason, in its own language. */
  reason?: string
}

export type NoteResult = { id: string; status: "done" | "wontfix"; agentReply?: string }

export interface AgentRun {
  id: string
  jobId: string
  title: string
  provider: RunProvider
  status: "running" | "done" | "failed" | "cancelled" | "undone"
  /** `fixing` is the agent's second attempt. */
  phase: "preparing" | "agent" | "fixing" | "applying" | "compiling" | "restoring" | "finished"
  noteIds: string[]
  /** Numbered from 1: those of the notes, later those that use the module being edited. */
  scenes: number[]
  startedAt: string
  updatedAt: string
  attempts: number
  /** What the agent is doing right now. */
  activity?: string
  changedFiles?: string[]
  /** Changed in the agent's copy, but nothing that a run takes over. */
  ignoredFiles?: string[]
  focus?: FocusPlace
  results?: NoteResult[]
  unanswered?: string[]
  finishedAt?: string
  canUndo?: boolean
  error?: RunFailure
}
