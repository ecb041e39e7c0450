// The addresses of the agent tools' makers. They change without us, so they are data.
import { readFileSync } from "node:fs"
import { configFile } from "../../../base/disk/paths.ts"

interface AgentToolAddresses {
  /** With a digest, no other script is run. */
  claudeInstallScript: { url: string; sha256?: string | null }
  /** Exact names: links to these are taken for a tool's sign-in page. */
  signInHosts: Record<string, string[]>
  /** These and their subdomains may be opened in a browser. */
  openableDomains: string[]
}

export const toolAddresses: AgentToolAddresses = JSON.parse(readFileSync(configFile("agent-tools.json"), "utf8"))
