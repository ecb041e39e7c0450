// The texts that a user pastes into an agent's configuration to connect it. Nothing here writes such a file.

/** Below the folder of the built application. */
export const MCP_SERVER_ENTRY = "service/agents/mcp-server.js"

const SERVER_NAME = "sorvane"
const BRIDGE = { command: "npx", args: ["-y", "@sorvane/mcp"] }
const HOSTS = {
  codex: { label: "Codex", file: "config.toml", format: "toml" },
  claude: { label: "Claude Code", file: ".mcp.json", format: "json" },
  gemini: { label: "Gemini", file: ".gemini/settings.json", format: "json" },
}

export interface ServerConfig {
  command: string
  args: string[]
  cwd?: string
  env: Record<string, string>
  trust?: boolean
}

export interface AgentSetupOptions {
  appDir: string
  workspaceDir?: string
  /** Without it the server finds the data folder itself. */
  dataDir?: string
  command?: string
  /** Before the server's entry. */
  preArgs?: string[]
  env?: Record<string, string>
  cwd?: string
}

export type BridgeEndpoint = { url: string; token: string; connectedAt?: string | null }

export const maskToken = (token: string) => `••••••••${token.slice(-4)}`

/** In the manner of the folder, whichever system reads this. */
export function joinBelow(folder: string, name: string): string {
  const separator = folder.includes("\\") && !folder.includes("/") ? "\\" : "/"
  return folder.replace(/[\\/]+$/, "") + separator + name.replaceAll("/", separator)
}

function requireTexts(values: Record<string, unknown>): void {
  for (const [name, value] of Object.entries(values)) {
    if (typeof value !== "string" || !value.trim()) throw new TypeError(`${name} must be a non-empty string`)
  }
}

/** Escapes are taken one by one: the "\\u" of a Windows folder named "u0abc" is none. */
const toml = (value: string) =>
  JSON.stringify(value).replace(/\\(?:u([0-9a-f]{4})|.)/g, (all, hex) => (hex ? `\\u${hex.toUpperCase()}` : all))
const shell = (value: string) => `'${value.replaceAll("'", "'\\''")}'`
const json = (server: ServerConfig, others: object = {}) =>
  JSON.stringify({ mcpServers: { [SERVER_NAME]: server }, ...others }, null, 2)

const TOML_TABLE = `[mcp_servers.${SERVER_NAME}]`
const tomlLaunch = ({ command, args }: typeof BRIDGE) => [
  TOML_TABLE,
  `command = ${toml(command)}`,
  `args = [${args.map(toml).join(", ")}]`,
]

export function createAgentSetup(t: (key: string, params?: Record<string, string | number>) => string) {
  const projectInstructionSnippet = () => t("status.agentProjectInstruction")
  const instruction = () => ({
    label: "AGENTS.md / CLAUDE.md",
    format: "markdown",
    content: projectInstructionSnippet(),
  })
  const tomlLimits = () => [
    "startup_timeout_sec = 30",
    "tool_timeout_sec = 600",
    t("status.agentToolsApprovalComment"),
    // Runs that cannot ask for approval would refuse the tools.
    `default_tools_approval_mode = ${toml("approve")}`,
    "",
  ]

  /** The agent starts the server itself. */
  function createAgentSetupFragments(options: AgentSetupOptions) {
    const { appDir, workspaceDir = appDir, dataDir, command = "node", preArgs = [], cwd = appDir } = options ?? {}
    requireTexts({ appDir, workspaceDir, ...(dataDir !== undefined && { dataDir }), command, cwd })
    const env = { PXN_WORKSPACE: workspaceDir, ...(dataDir && { PXN_DATA: dataDir }), ...options.env }
    const server = { command, args: [...preArgs, joinBelow(appDir, MCP_SERVER_ENTRY)], cwd, env }
    // The works lie outside the project that an agent works in, where it may not write.
    const context = { includeDirectories: [workspaceDir] }
    const codex = [
      ...tomlLaunch(server),
      `cwd = ${toml(cwd)}`,
      t("status.agentFolderComment", { folder: toml(workspaceDir) }),
      t("status.agentRequiredComment"),
      // A run that is given its task at once would otherwise begin before the tools are there.
      "required = true",
      ...tomlLimits(),
      `[mcp_servers.${SERVER_NAME}.env]`,
      ...Object.entries(env).map(([name, value]) => `${name} = ${toml(value)}`),
    ]
    return {
      serverName: SERVER_NAME,
      hosts: {
        codex: { ...HOSTS.codex, content: `${codex.join("\n")}\n` },
        claude: { ...HOSTS.claude, content: `${json(server)}\n` },
        gemini: { ...HOSTS.gemini, content: `${json({ ...server, trust: true }, { context })}\n` },
      },
      instruction: instruction(),
      notice: t("status.agentSetupNotice", { folder: workspaceDir }),
    }
  }

  /** The agent reaches the running application. The direct way is a comment, or one paste would add two servers. */
  function createBridgeSetup({ url, token, connectedAt = null }: BridgeEndpoint) {
    requireTexts({ url, token })
    const [viaBridge, direct] = [t("status.bridgeStdioComment"), t("status.bridgeDirectComment")]
    const codex = (secret: string) => [
      viaBridge,
      ...tomlLaunch(BRIDGE),
      `env = { SORVANE_MCP_TOKEN = ${toml(secret)} }`,
      ...tomlLimits(),
      direct,
      `# ${TOML_TABLE}`,
      `# url = ${toml(url)}`,
      `# http_headers = { Authorization = ${toml(`Bearer ${secret}`)} }`,
    ]
    const add = "claude mcp add --scope user"
    const claude = (secret: string) => [
      viaBridge,
      `${add} ${SERVER_NAME} -e ${shell(`SORVANE_MCP_TOKEN=${secret}`)} -- ${BRIDGE.command} ${BRIDGE.args.join(" ")}`,
      "",
      direct,
      `# ${add} --transport http ${SERVER_NAME} ${shell(url)} --header ${shell(`Authorization: Bearer ${secret}`)}`,
    ]
    const gemini = (secret: string) => [json({ ...BRIDGE, env: { SORVANE_MCP_TOKEN: secret }, trust: true })]
    // Written a second time, not searched: a token that had to be quoted would not be found.
    const texts = (lines: (secret: string) => string[]) => ({
      content: `${lines(token).join("\n")}\n`,
      display: `${lines(maskToken(token))
        .join("\n")
        .replaceAll(url, () => url.split(token).join(maskToken(token)))}\n`,
    })
    return {
      serverName: SERVER_NAME,
      endpoint: { url, token, connectedAt },
      hosts: {
        codex: { ...HOSTS.codex, ...texts(codex) },
        claude: { ...HOSTS.claude, file: "claude mcp add", format: "shell", ...texts(claude) },
        gemini: { ...HOSTS.gemini, ...texts(gemini) },
      },
      instruction: instruction(),
      notice: t("status.bridgeSetupNotice"),
    }
  }

  return { createAgentSetupFragments, createBridgeSetup, projectInstructionSnippet }
}
