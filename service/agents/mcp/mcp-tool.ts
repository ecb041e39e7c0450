import type * as z from "zod"
import type { Fields } from "../../../contracts/values.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { JobFrameRequest } from "../../render/stills/preview-frames.ts"
import type { ForkRequest, SampleFork, TemplateFork } from "../../samples/forks/scene-templates.ts"
import type { createJobService } from "../../tasks/job-service.ts"

/** What the tools of one server work with. */
export interface McpContext {
  service: ReturnType<typeof createJobService>
  /** Draws the picture that goes with a note. */
  renderShot: (request: JobFrameRequest) => Promise<unknown>
  externalRemotion: {
    inspectExternalRemotion: (external: Fields) => Promise<unknown>
    importExternalRemotion: (external: Fields) => Promise<JobRecord>
  }
  forkTemplate: (request: ForkRequest) => Promise<TemplateFork | SampleFork>
  /** The agent has started this process, and may end it as soon as it has its answer. */
  endsWithAgent?: boolean
}

export interface McpTool<Schema extends z.ZodType = z.ZodType> {
  /** All that an agent knows of the tool, together with the descriptions in its schema. */
  description: string
  schema: Schema
  /** Changes no stored state, and so waits for no other call. */
  readOnly: boolean
  run(args: z.output<Schema>): unknown
}

export type McpTools = Record<string, McpTool>

/** Gives `run` the type of what its schema lets through. */
export const tool = <Schema extends z.ZodType>(definition: McpTool<Schema>): McpTool => definition
