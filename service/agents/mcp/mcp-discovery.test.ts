/*
 * Checks the search for hosts with environment, platform, home folder and file reads passed in, so
 * that neither real records nor a running host is needed.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { discoverMcpHosts, mcpHostDiscoveryFiles } from "./mcp-discovery.ts"

test("a token in the environment takes only a loopback address", async () => {
  const urls = async (SORVANE_MCP_URL: string) =>
    (await discoverMcpHosts({ env: { SORVANE_MCP_TOKEN: "t", SORVANE_MCP_URL } })).map(({ url }) => url)
  assert.deepEqual(await urls("http://127.0.0.1:9/mcp"), ["http://127.0.0.1:9/mcp"])
  const usual = await urls("http://localhost:9/mcp")
  // The name localhost fails the pattern, so the given address is dropped and the ten usual ports
  // are offered.
  assert.deepEqual([usual.length, usual[0]], [10, "http://127.0.0.1:47317/mcp"])
})

test("records come newest first, without those that are foreign or late", async () => {
  const machine = { env: {}, platform: "darwin" as const, home: "/h" }
  const files = mcpHostDiscoveryFiles(machine)
  assert.match(files[0], /^\/h\/Library\/Containers\/com\.quenlomir\.desktop\/Data\/.*\/Sorvane\/mcp-host\.json$/)
  const record = (token: string, startedAt: string, url = "http://127.0.0.1:1/mcp") =>
    Promise.resolve(JSON.stringify({ url, token, startedAt }))
  // This read never settles: the search gets past it only because its own timer ends the wait.
  const never = new Promise<string>(() => {})
  // Each text belongs to the candidate file at the same index. The foreign record has the latest
  // date and would otherwise come first.
  const texts = [record("old", "2025"), never, record("new", "2026"), record("foreign", "2027", "http://a.b:1/mcp")]
  const found = await discoverMcpHosts({ ...machine, readFile: file => texts[files.indexOf(file)] })
  assert.deepEqual(
    found.map(({ token }) => token),
    ["new", "old"],
  )
  assert.deepEqual(mcpHostDiscoveryFiles({ env: {}, platform: "win32", home: "C:\\h" }), [
    "C:\\h\\AppData\\Roaming\\Sorvane\\mcp-host.json",
    "C:\\h\\AppData\\Roaming\\Quenlomir\\mcp-host.json",
  ])
})
