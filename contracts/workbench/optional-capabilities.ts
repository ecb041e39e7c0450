// What the service says of the local components that make a film better and are never needed to make one.
import type { Sentence } from "../failure.ts"

export type CapabilityStatus = "installed" | "missing" | "unsupported" | "channel-unsupported" | "needs-prerequisite"

export interface CapabilityFacts {
  id: string
  name: string
  benefit: string
  /** What the system does without it. */
  fallback: string
  channelAlternative?: string
  downloadCapability?: "optionalExecutables" | "modelDownloads"
  requires?: string[]
  sizeBytes?: number
  license: string
  source: string
  note?: string
}

export interface StepAction {
  command?: string[]
  /** What the user must do by hand. */
  manual?: string
  modelArchive?: string
  downloadBytes?: number
}

export interface NextStep extends StepAction {
  title: string
  needsConsent: true
  cwd?: string
  /** The prerequisite that this step stands for. */
  capability?: string
}

export interface CapabilityEntry extends CapabilityFacts {
  supported: boolean
  channelSupported: boolean
  status: CapabilityStatus
  removable: boolean
  nextSteps: NextStep[]
  channelReason?: string
}

export interface InstallState extends Sentence {
  id: string
  phase: "running" | "done" | "error" | "cancelled"
  message?: string
  error?: string
  code?: string
}
