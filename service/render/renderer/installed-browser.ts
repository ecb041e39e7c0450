// The installed Chromium as a process with a DevTools pipe, for the desktop shell, which makes windows of it.
import { spawn } from "node:child_process"
import type { Readable, Writable } from "node:stream"
import { chooseBrowser, findFullBrowser } from "../../../engine/render/browser/browser-executable.ts"
import { browserFlags, hasSharedMemory } from "../../../engine/render/browser/browser-flags.ts"
import { pipeTransport } from "../../../engine/render/browser/pipe-transport.ts"

export type BrowserCommand = { executable: string; flags: string[] }

/** With the flags that this machine needs. */
export function windowBrowser(): BrowserCommand {
  const executable = findFullBrowser()
  if (!executable) throw new Error("No Chromium found. Install chromium.")
  const flags = [process.getuid?.() === 0 && "--no-sandbox", !hasSharedMemory() && "--disable-dev-shm-usage"]
  return { executable, flags: flags.filter(flag => flag !== false) }
}

/** Draws exactly as the engine's own browser does. */
export function drawingBrowser(profile: string, size: { width: number; height: number }): BrowserCommand {
  const executable = chooseBrowser(undefined)
  return { executable, flags: browserFlags(executable, { chromiumOptions: { gl: "angle" } }, size, profile) }
}

/** It leads a process group of its own, and ends by itself when its pipe closes. */
export function spawnPipedBrowser({ executable, flags }: BrowserCommand, env = process.env) {
  const child = spawn(executable, flags, { detached: true, env, stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"] })
  return { child, transport: pipeTransport(child.stdio[3] as Writable, child.stdio[4] as Readable) }
}
