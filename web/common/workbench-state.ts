// The service's state as the pages take it.

import type { ChannelCapabilities, ChannelUiRule } from "../../contracts/channel.ts"
import type { AgentRun as RunView } from "../../contracts/work/agent-run.ts"
import type { JobRecord, TaskKind } from "../../contracts/work/job.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"

/** A record of an earlier version may lack fields. */
export type AgentRun = Pick<RunView, "id" | "jobId" | "status"> & Partial<RunView>

/** By host: the servers that its own configuration file names. */
export type AgentConfig = { hosts?: Record<string, { serverNames?: string[] }> }

export type BriefReference = { id: string; title: string }

/** What the page reads of a saved brief. */
export interface Brief {
  id: string
  title?: string
  createdAt?: string
  status?: string
  destination?: string
  source?: { name?: string; path?: string; text?: string }
  text?: string
  options?: object
  reference?: BriefReference | null
  jobId?: string
}

export interface WorkbenchState {
  jobs: JobRecord[]
  briefs: Brief[]
  canDraft: boolean
  /** A video is being made: no work can be saved. */
  busy: boolean
  queued: string[]
  tasks: { id: string; kind: TaskKind; running: boolean }[]
  agentRuns: AgentRun[]
  settings: VideoSettings
  capabilities: ChannelCapabilities & { revealExport?: string }
  channelUiRules: ChannelUiRule[]
  share?: { website?: string }
  appRoot: string
  root: string
  dataRoot?: string
  agentConfig?: AgentConfig
  lifecycle?: { crashReportEnabled?: boolean }
}
