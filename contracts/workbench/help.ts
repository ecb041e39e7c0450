// The manuals that come with the application.

export const HELP_FILES = [
  "README.md",
  "quick-start.md",
  "quick-start.en.md",
  "agent-guide.md",
  "agent-guide.en.md",
  "product-manual.md",
  "product-manual.en.md",
  "index.html",
  "help.js",
  "package.json",
] as const

export const MANUAL_REVISION = "2026-10-24"

/** Tells a reader which installation the manuals describe. */
export function helpPackageMetadata(
  { version }: { version: string },
  { channel }: { channel: string },
  { agentCli, mcp }: { agentCli: boolean; mcp: string },
) {
  return { version, channel, agentCli, mcp, manualRevision: MANUAL_REVISION }
}
