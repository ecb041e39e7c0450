// For the loop's test and its bench: an agent on `sorvane mcp`, and a user's browser on the workbench that it serves.
import assert from "node:assert/strict"
import { join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js"
import { type Agent, connectAgent } from "../../service/agents/mcp/agent.fixture.ts"
import { appDir } from "../../service/base/disk/paths.ts"

export const PATIENCE_MS = 90_000

/** On the workspace of this process. */
export function commandAgent(): Promise<Agent> {
  const args = [join(appDir(), "cli", "sorvane.mjs"), "mcp"]
  const env = process.env as Record<string, string>
  return connectAgent(new StdioClientTransport({ command: process.execPath, args, env, stderr: "ignore" }))
}

/** The work as `get_job` gives it, once it has come to that state. */
export async function workWhen(agent: Agent, jobId: string, state: (job: any) => unknown, patience = PATIENCE_MS) {
  for (const deadline = Date.now() + patience; ; await pause(100)) {
    const job = await agent.call("get_job", { jobId })
    if (state(job)) return job
    assert.ok(job.status !== "error" && job.verification?.status !== "failed", JSON.stringify(job))
    assert.ok(
      Date.now() < deadline,
      `never came to ${state}: ${JSON.stringify([job.status, job.verification, job.presentation])}`,
    )
  }
}

export const positionedFor =
  (requestId: string) =>
  ({ presentation }: any) =>
    presentation.requestId === requestId && presentation.level === "positioned" && presentation.current
