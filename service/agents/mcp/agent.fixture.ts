// For tests: an agent with the official client, and a code folder as it would write one.
import assert from "node:assert/strict"
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js"
import { InMemoryTransport } from "@modelcontextprotocol/sdk/inMemory.js"
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js"
import { appDir, workspaceDir } from "../../base/disk/paths.ts"
import type { McpContext } from "./mcp-tool.ts"
import { createMcpServer } from "./mcp-tools.ts"

/** The client gives up after a minute, and on a busy machine a call that waits for a film takes longer. */
export const PATIENT = { timeout: 300_000 }

/**
 * Derived from connectAgent, so the stdio and the in-process agent keep the same shape.
 */
export type Agent = Awaited<ReturnType<typeof connectAgent>>

export async function connectAgent(transport: Transport) {
  const client = new Client({ name: "test-agent", version: "1" })
  /** Among them every line that is no protocol. */
  const faults: Error[] = []
  // Set before connecting, so that faults during the handshake are collected as well.
  client.onerror = error => void faults.push(error)
  await client.connect(transport)

  // Checks the outcome in both directions: an unexpected success fails a test just as an
  // unexpected refusal does. The assertion's message carries the tool, its arguments and the
  // answer.
  async function answer(name: string, args: object, fails: boolean): Promise<any> {
    // isError may be left out of a successful result, hence the default.
    const { content, isError = false } = await client.callTool({ name, arguments: { ...args } }, undefined, PATIENT)
    // Only the first piece of content is read; it must be JSON text.
    const [{ text }] = content as { text: string }[]
    assert.equal(isError, fails, `${name} ${JSON.stringify(args)}: ${text}`)
    return JSON.parse(text)
  }
  return {
    client,
    faults,
    call: (name: string, args: object = {}) => answer(name, args, false),
    refused: (name: string, args: object = {}) => answer(name, args, true),
    close: () => client.close(),
  }
}

/** The built server as a child process. */
export function stdioTransport(nodeOptions: string[] = []): StdioClientTransport {
  // Runs what stands in dist, so a change in the sources shows only after a build. The Node
  // options must come before the script, or they would be passed to the script as arguments.
  const args = [...nodeOptions, join(appDir(), "dist", "service", "agents", "mcp-server.js")]
  const env = process.env as Record<string, string>
  // The whole environment is handed on explicitly, because the transport by itself passes just a
  // small selection of variables.
  return new StdioClientTransport({ command: process.execPath, args, env, stderr: "ignore" })
}

/**
 * Speaks the same protocol without a child process or a build. The server takes its end first,
 * since the client's connect waits for an answer to its handshake.
 */
export async function inProcessAgent(options: Partial<McpContext> = {}): Promise<Agent> {
  const [ours, theirs] = InMemoryTransport.createLinkedPair()
  await createMcpServer(options).connect(theirs)
  return connectAgent(ours)
}

/**
 * The colour fills the whole picture, so one pixel is enough to recognise a scene, and the printed
 * frame number makes frames differ.
 */
export const sceneCode = (colour: string) =>
  `export default ({ frame }) => <div style={{ position: "absolute", inset: 0, background: "${colour}" }}>{frame}</div>\n`

/**
 * The module's name serves as the scene's id and title too, so tests can find a scene by its file
 * name. Two modules at the default length make a film of 0.8 seconds.
 */
export function boardOf(modules: string[], seconds = 0.4) {
  const scenes = modules.map(module => ({
    id: module,
    title: module,
    narration: "",
    duration: { mode: "fixed", seconds },
    component: { id: "scene.code", params: { module } },
  }))
  return { contractVersion: 3, title: "潮汐", scenes }
}

/**
 * With the outro off, the film is exactly as long as its scenes, which tests of the duration count
 * on.
 */
export const SMALL = { width: 1280, height: 720, concurrency: 1, brandOutro: "off", musicFile: "library:none" }

/** Two short scenes, "tide" and "moon"; answers the folder's absolute path. */
export async function writeCodeFolder(name: string, files: Record<string, unknown> = {}): Promise<string> {
  const folder = join(workspaceDir(), name)
  await mkdir(folder, { recursive: true })
  // The caller's files come last, so one of the same name replaces the default, such as another
  // storyboard.json, and others are added.
  const all = {
    "storyboard.json": boardOf(["tide", "moon"]),
    "settings.json": SMALL,
    "tide.tsx": sceneCode("#123456"),
    "moon.tsx": sceneCode("#654321"),
    ...files,
  }
  for (const [file, content] of Object.entries(all)) {
    // Strings are written as they are; other values become JSON, so tests can pass a storyboard as
    // an object.
    await writeFile(join(folder, file), typeof content === "string" ? content : JSON.stringify(content))
  }
  return folder
}
