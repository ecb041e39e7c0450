/*
 * Chooses the command-line agent for a run. The provider in the user's settings decides the
 * candidates, which are inspected in turn until one is usable. If none is, the error speaks of the
 * first candidate alone, with its install command and what to do next.
 */
import { errorSaying } from "../../../contracts/failure.ts"
import { agentCandidates, isUsableAgent, type RunProvider } from "../../../contracts/work/agent-run.ts"
import type { VideoSettings } from "../../../contracts/workbench/settings.ts"
import { agentCommands } from "../../providers/llm/cli/cli-inspect.ts"
import { resolveLlmSettings } from "../../workspace/settings/llm-settings.ts"
import type { RunCollaborators } from "./run-collaborators.ts"
import { runFailure } from "./run-failures.ts"

type Settings = Pick<VideoSettings, "llm">

/** The tool that writes the user's storyboards, else the first that can be used. */
export async function pickAgent(
  settings: Settings,
  inspect: RunCollaborators["inspectAgentCli"],
): Promise<{ provider: RunProvider; model?: string }> {
  const candidates = agentCandidates(configuredProvider(settings))
  const installed = new Set<RunProvider>()
  for (const provider of candidates) {
    // An inspection that fails counts as neither usable nor installed, and the search goes on.
    const found = await inspect(provider).catch(() => undefined)
    if (isUsableAgent(found)) return { provider, model: provider === "codex-cli" ? undefined : settings.llm?.model }
    if (found?.installed) installed.add(provider)
  }
  // With the first candidate missing and the second installed but logged out, the answer is
  // CLI_NOT_INSTALLED for the first.
  const [provider] = candidates
  const { message, ...reason } = runFailure(
    installed.has(provider) ? "CLI_NOT_LOGGED_IN" : "CLI_NOT_INSTALLED",
    provider,
  )
  throw errorSaying(message, {
    ...reason,
    status: 412,
    installCommand: agentCommands[provider].installCommand,
    nextActions: [{ action: "connect-agent" }, { action: "copy-for-agent" }],
  })
}

function configuredProvider(settings: Settings): string {
  try {
    // Settings that can't be resolved don't stop the choice: it then starts from codex-cli.
    return resolveLlmSettings(settings).provider
  } catch {
    return "codex-cli"
  }
}
