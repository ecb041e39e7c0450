// Which agent tools already know the application's server. Only the names of its entries leave this module: the files
// hold other people's tokens.
import { readFile } from "node:fs/promises"
import { homedir } from "node:os"
import { join } from "node:path"

/** The second name stands in configurations of earlier versions. */
const SERVER_NAMES = ["sorvane", "quenlomir"]

type Host = "codex" | "claude" | "gemini"
type ConfigFile = { host: Host; path: string; names: (text: string) => string[] }

export interface DetectionOptions {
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

async function inspect({ path, names }: ConfigFile, read: (path: string) => Promise<string>) {
  try {
    return { names: names(await read(path)), unreadable: false }
  } catch (error) {
    return { names: [], unreadable: (error as NodeJS.ErrnoException).code !== "ENOENT" }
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

function serverKeys(config: any): string[] {
  const servers = config?.mcpServers
  if (!isRecord(servers)) return []
  return SERVER_NAMES.filter(name => Object.hasOwn(servers, name) && isRecord(servers[name]))
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value)
}

const TABLE = /^\s*\[\s*(?:mcp_servers|"mcp_servers"|'mcp_servers')\s*\.\s*(?:"(\w+)"|'(\w+)'|(\w+))\s*\]\s*$/

/** Table headers outside comments and strings; nothing else of the language matters here. */
export function tomlKeys(text: string): string[] {
  const names: string[] = []
  let open = "" // the triple quote of a string that goes on over lines
  for (const line of text.split(/\r?\n/)) {
    let visible = ""
    let quote = ""
    for (let at = 0; at < line.length; at++) {
      const character = line[at]
      const triple = line.slice(at, at + 3)
      if (open) {
        if (triple === open && !(open === '"""' && line[at - 1] === "\\")) {
          open = ""
          at += 2
        }
      } else if (quote) {
        visible += character
        if (character === "\\" && quote === '"') visible += line[++at] ?? ""
        else if (character === quote) quote = ""
      } else if (character === "#") break
      else if (triple === '"""' || triple === "'''") {
        open = triple
        at += 2
      } else {
        visible += character
        if (character === '"' || character === "'") quote = character
      }
    }
    const [, ...found] = TABLE.exec(visible) ?? []
    const name = found.find(Boolean)
    if (name && SERVER_NAMES.includes(name)) names.push(name)
  }
  return names
}
