/*
 * Checks the setup texts that users paste into their coding agents by using them as an agent or a
 * shell would: starting the server they describe, parsing their JSON and TOML, and running a
 * command in sh. Generated text is read back rather than compared whole, so its wording can change
 * as long as it still works. The last test goes the other way and looks for existing entries in
 * configuration files it writes to the scratch folder that the tests share.
 */
import assert from "node:assert/strict"
import { execFileSync } from "node:child_process"
import { mkdirSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { test } from "node:test"
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js"
import { scratchWorkspace } from "../api/http/server.fixture.ts"
import { appDir, dataDir } from "../base/disk/paths.ts"
import { agentServerLaunch, createBridgeSetup, detectAgentConfigKeys, generateAgentSetup } from "./agent-setup.ts"
import { connectAgent } from "./mcp/agent.fixture.ts"

const home = scratchWorkspace()

test("the text that is pasted into an agent starts the server, also that of a packed application", async () => {
  const folders = { appDir: appDir(), workspaceDir: home, dataDir: dataDir() }
  // Without options the generator falls back on its own defaults; the second round passes a
  // packaged launch that runs on the current Node executable.
  for (const options of [{}, agentServerLaunch({ isPackaged: true, execPath: process.execPath, ...folders })]) {
    const { sorvane } = JSON.parse(generateAgentSetup(options).hosts.claude.content).mcpServers
    assert.equal(sorvane.env.PXN_DATA, process.env.PXN_DATA)
    const agent = await connectAgent(new StdioClientTransport(sorvane))
    // Closes the agent even when the call fails, so that no server process is left behind.
    await agent.call("get_job", {}).finally(agent.close)
  }
})

test("each agent is told how it may edit the works, and Gemini CLI is let use the tools", () => {
  const { hosts, notice } = generateAgentSetup({ workspaceDir: home })
  const { context, mcpServers } = JSON.parse(hosts.gemini.content)
  assert.deepEqual([context.includeDirectories, mcpServers.sorvane.trust], [[home], true])
  for (const text of [hosts.codex.content, notice]) assert.ok(text.includes(`--add-dir "${home}"`), text)
})

test("a packed application on Windows starts itself, and its folders survive the quoting", () => {
  // The paths hold what careless quoting would spoil: a backslash before u00ab, which would read
  // as a character escape, a double quote and a control character.
  const folders = { appDir: "C:\\u00ab\\app.pack\\", workspaceDir: 'D:\\"\x1b', dataDir: "D:\\data" }
  const { content } = generateAgentSetup(agentServerLaunch({ isPackaged: true, execPath: "S.exe", ...folders })).hosts
    .codex
  // The TOML array is written with escapes that JSON shares, so JSON.parse can read it.
  const args = JSON.parse(/^args = (.*)$/m.exec(content)![1])
  assert.deepEqual(
    args.slice(1),
    ["desktop\\processes\\worker-runtime.js", "service\\agents\\mcp-server.js"].map(name => folders.appDir + name),
  )
  assert.ok(content.includes('cwd = "D:\\\\\\"\\u001B"\n') && content.endsWith('SORVANE_PLAIN_RUNTIME = "1"\n'))
})

test("the bridge's token reaches the command whole, and is never shown", () => {
  // Both kinds of quotes and a $HOME that the shell would expand if it were not quoted.
  const token = `se'cr"et-$HOME-1234`
  const { hosts } = createBridgeSetup({ url: "http://127.0.0.1:1/mcp", token })
  // A shell function stands in for the claude command and prints its seventh argument, so the
  // pasted line runs without the real program.
  const given = execFileSync("sh", ["-c", `claude() { printf %s "$7"; }\n${hosts.claude.content}`], {
    encoding: "utf8",
  })
  assert.equal(given, `SORVANE_MCP_TOKEN=${token}`)
  // Only the last four characters may appear in the text for display.
  for (const { display } of Object.values(hosts))
    assert.ok(display.includes("••••••••1234") && !display.includes("HOME"))
  // The pattern names the token, so an error about the odd url would not pass.
  assert.throws(() => createBridgeSetup({ url: "x", token: " " }), /^TypeError: token must be/)
})

test("entries are found by name, not in comments or strings, and a broken file hides no other", async () => {
  const workspaceDir = join(home, "w")
  // Each file has a trap: sorvane stands only in a comment and a multi-line string in the TOML,
  // whose real header has spaces and mixed quotes; in the Claude file it is an array, not an
  // entry. Gemini's broken home file must be reported while the workspace's one is still read.
  for (const [path, text] of Object.entries({
    ".codex/config.toml": `# [mcp_servers.sorvane]\na = """\n[mcp_servers.sorvane]\n"""\n[ "mcp_servers" . 'quenlomir' ]`,
    ".claude.json": JSON.stringify({
      mcpServers: { sorvane: [] },
      projects: { [workspaceDir]: { mcpServers: { quenlomir: {} } } },
    }),
    ".gemini/settings.json": "{",
    "w/.gemini/settings.json": '{"mcpServers":{"sorvane":{}}}',
  })) {
    mkdirSync(dirname(join(home, path)), { recursive: true })
    writeFileSync(join(home, path), text)
  }
  assert.deepEqual(
    (await detectAgentConfigKeys({ workspaceDir, homeDir: home, codexHome: join(home, ".codex") })).hosts,
    {
      codex: { serverNames: ["quenlomir"], unreadable: false },
      claude: { serverNames: ["quenlomir"], unreadable: false },
      gemini: { serverNames: ["sorvane"], unreadable: true },
    },
  )
})
