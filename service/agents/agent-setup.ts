// How an agent starts this installation's MCP server, as texts to paste into its configuration.
import { existsSync } from "node:fs"
import { join } from "node:path"
import {
  type AgentSetupOptions,
  createAgentSetup,
  joinBelow,
  MCP_SERVER_ENTRY,
} from "../../contracts/workbench/agent-setup.ts"
import { messageOf } from "../base/common.ts"
import { appDir, resolveDataDir, resolveWorkspaceDir } from "../base/disk/paths.ts"
import { sourceStatusText } from "../base/messages/source-status.ts"

export { detectAgentConfigKeys } from "../providers/llm/cli/agent-config.ts"

/**
 * Built once at load with this side's status texts, so importers of these three functions need not
 * pass them.
 */
export const { createAgentSetupFragments, createBridgeSetup, projectInstructionSnippet } =
  createAgentSetup(sourceStatusText)

/**
 * isPackaged decides whether execPath is used at all.
 */
interface Installation {
  isPackaged: boolean
  execPath: string
  appDir: string
  workspaceDir: string
  dataDir: string
}

/**
 * Answers setup options and starts nothing. Unpackaged, the three folders are enough; packaged,
 * the application's own executable becomes the command, and --import loads the worker runtime
 * ahead of the server.
 */
export function agentServerLaunch({ isPackaged, execPath, appDir, workspaceDir, dataDir }: Installation) {
  const folders: AgentSetupOptions = { appDir, workspaceDir, dataDir }
  if (!isPackaged) return folders
  return {
    ...folders,
    command: execPath,
    preArgs: ["--import", joinBelow(builtRoot(appDir), "desktop/processes/worker-runtime.js")],
    env: { SORVANE_PLAIN_RUNTIME: "1" },
    // No process can start in a folder of the archive.
    cwd: workspaceDir,
  }
}

/** With the application's own folders, so that the server that an agent starts shares its records. */
export function generateAgentSetup(options: Partial<AgentSetupOptions> = {}) {
  // Settled first, because both defaults below are worked out from it: /app becomes /app/dist once
  // that folder holds the server's entry.
  const root = builtRoot(options.appDir ?? appDir())
  // A default also replaces an explicit undefined, so setupText can hand over options that were
  // not given.
  const { workspaceDir = resolveWorkspaceDir({ root }), dataDir = resolveDataDir({ root }) } = options
  return createAgentSetupFragments({ ...options, appDir: root, workspaceDir, dataDir })
}

/** A source tree keeps its programs in dist/. */
function builtRoot(folder: string): string {
  // An empty name is returned as it is; join would otherwise look for dist in the current
  // directory.
  return folder && existsSync(join(folder, "dist", MCP_SERVER_ENTRY)) ? join(folder, "dist") : folder
}

function setupText(args: string[]): string {
  function option(name: string): string | undefined {
    if (!args.includes(name)) return undefined
    // With a repeated option the first one counts.
    const value = args[args.indexOf(name) + 1]
    // The next option is not taken for a value: "--target --command node" throws for --target.
    if (value === undefined || value.startsWith("--")) throw new Error(`${name} requires a value`)
    return value
  }
  const target = option("--target") ?? "all"
  const setup = generateAgentSetup({
    appDir: option("--app-dir"),
    workspaceDir: option("--workspace-dir"),
    dataDir: option("--data-dir"),
    command: option("--command"),
  })
  if (target === "all") return `${JSON.stringify(setup, null, 2)}\n`
  if (target === "instructions") return setup.instruction.content
  // Own keys only, so an inherited name such as toString is refused as unknown.
  if (!Object.hasOwn(setup.hosts, target)) throw new Error(`Unknown target: ${target}`)
  return setup.hosts[target as keyof typeof setup.hosts].content
}

/**
 * Answers the exit status and leaves exiting to the caller. The text is complete before it is
 * written, so a failure puts nothing on stdout.
 */
export function main(args: string[]): number {
  try {
    process.stdout.write(setupText(args))
    return 0
  } catch (error) {
    console.error(messageOf(error))
    return 1
  }
}
