// Agents do not work on a work from inside the application yet: there are no runs, and none can be started.
import { missingFeature } from "../../base/messages/missing-feature.ts"

const runs = { list: (): object[] => [] }

export const agentRuns = () => runs

export const agentRunRoute = missingFeature("应用内 Agent")

/** Refuses while an agent changes the work. */
export function assertNoAgentRun(_jobId: string): void {}
