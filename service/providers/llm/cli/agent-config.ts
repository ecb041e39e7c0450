// Which agent tools already know the application's server. Only the names of its entries leave this module: the files
// hold other people's tokens.

import { readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"
import { codeOf } from "../../../../contracts/failure.ts"
import { isRecord } from "../../../../contracts/values.ts"

/** The second name stands in configurations of earlier versions. */
export const SERVER_NAMES = ["sorvane", "quenlomir"]

type Host = "codex" | "claude" | "gemini"
type ConfigFile = { host: Host; path: string; names: (text: string) => string[] }

interface DetectionOptions {
  workspaceDir?: string
  homeDir?: string
  codexHome?: string
  read?: (path: string) => Promise<string>
}

export async function detectAgentConfigKeys({
  workspaceDir,
  homeDir = homedir(),
  codexHome = process.env.CODEX_HOME || join(homeDir, ".codex"),
  read = path => readFile(path, "utf8"),
}: DetectionOptions = {}) {
  const files: ConfigFile[] = [
    { host: "codex", path: join(codexHome, "config.toml"), names: tomlKeys },
    { host: "claude", path: join(homeDir, ".claude.json"), names: text => claudeHomeKeys(text, workspaceDir) },
    { host: "gemini", path: join(homeDir, ".gemini", "settings.json"), names: jsonKeys },
  ]
  if (workspaceDir) {
    files.push(
      { host: "codex", path: join(workspaceDir, ".codex", "config.toml"), names: tomlKeys },
      { host: "claude", path: join(workspaceDir, ".mcp.json"), names: jsonKeys },
      { host: "gemini", path: join(workspaceDir, ".gemini", "settings.json"), names: jsonKeys },
    )
  }
  const found = await Promise.all(files.map(file => inspect(file, read)))
  const ofHost = (host: Host) => {
    const answers = found.filter((_, index) => files[index].host === host)
    const names = new Set(answers.flatMap(answer => answer.names))
    return {
      serverNames: SERVER_NAMES.filter(name => names.has(name)),
      unreadable: answers.some(answer => answer.unreadable),
    }
  }
  return { hosts: { codex: ofHost("codex"), claude: ofHost("claude"), gemini: ofHost("gemini") } }
}

/** Codex without the application's own tools: a draft or a run that it has started must not start another. */
export async function codexAlone(): Promise<string[]> {
  // It refuses to switch off a server that it doesn't know.
  const { serverNames } = (await detectAgentConfigKeys()).hosts.codex
  return serverNames.flatMap(name => ["-c", `mcp_servers.${name}.enabled=false`])
}

async function inspect({ path, names }: ConfigFile, read: (path: string) => Promise<string>) {
  try {
    return { names: names(await read(path)), unreadable: false }
  } catch (error) {
    return { names: [], unreadable: codeOf(error) !== "ENOENT" }
  }
}

const jsonKeys = (text: string) => serverKeys(JSON.parse(text))

function claudeHomeKeys(text: string, workspaceDir?: string): string[] {
  const config = JSON.parse(text)
  const projects = config?.projects
  const own =
    workspaceDir && isRecord(projects) && Object.hasOwn(projects, workspaceDir) ? projects[workspaceDir] : null
  return [...serverKeys(config), ...serverKeys(own)]
}

function serverKeys(config: unknown): string[] {
  const servers = isRecord(config) && config.mcpServers
  if (!isRecord(servers)) return []
  return SERVER_NAMES.filter(name => Object.hasOwn(servers, name) && isRecord(servers[name]))
}

const TABLE = /^\s*\[\s*(?:mcp_servers|"mcp_servers"|'mcp_servers')\s*\.\s*(?:"(\w+)"|'(\w+)'|(\w+))\s*\]\s*$/

/** Comments and strings. Those of one line are found as well, because a "#" in them begins no comment. */
const COMMENT_OR_STRING = /#[^\n]*|""".*?(?:(?<!\\)"""|$)|'{3}.*?(?:'{3}|$)|"(?:\\[^\n]|[^"\\\n])*"?|'[^'\n]*'?/gs

/** Table headers outside comments and strings; nothing else of the language matters here. */
export function tomlKeys(text: string): string[] {
  const visible = text.replace(COMMENT_OR_STRING, found => (/^(?:#|"""|''')/.test(found) ? lineBreaks(found) : found))
  return visible.split(/\r?\n/).flatMap(line => {
    const [, ...names] = TABLE.exec(line) ?? []
    return SERVER_NAMES.filter(name => names.includes(name))
  })
}

const lineBreaks = (text: string) => text.replace(/[^\n]+/g, "")
