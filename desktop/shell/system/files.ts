// What the user's desktop does with files and addresses.
import { accessSync, constants } from "node:fs"
import { access } from "node:fs/promises"
import { dirname } from "node:path"
import { failure } from "../../../contracts/failure.ts"
import { handToSystem } from "../../../service/base/processes/hand-to-system.ts"
import { run } from "../../../service/base/processes/run-program.ts"

async function open(target: string): Promise<void> {
  if (!(await handToSystem(target))) throw failure("OPEN_FAILED", { status: 503 })
}

export async function openPath(path: string): Promise<void> {
  // A missing path fails here with its own error code, before the system is asked to open
  // anything.
  await access(path)
  await open(path)
}

export async function openExternal(url: string): Promise<void> {
  // The parser lower-cases the protocol, so "HTTPS:" passes too. What is opened is the parsed
  // `href`, the same address that was checked.
  const { protocol, href } = new URL(url)
  if (protocol !== "https:") throw new Error("Only HTTPS addresses are opened")
  await open(href)
}

export async function reveal(path: string): Promise<void> {
  // macOS can show the file selected in its folder. Elsewhere just the folder opens, so the file
  // itself need not exist.
  if (process.platform === "darwin") await run("open", ["-R", path])
  else await openPath(dirname(path))
}

export async function trash(path: string): Promise<void> {
  // Loaded at the first use, not with the shell.
  await (await import("../../../service/assets/library/asset-delete.ts")).systemTrash(path)
}

/** No sandbox stands around this shell: a grant only names its folder, and holds while that can be read. */
export const bookmarkOf = (folder: string) => Buffer.from(folder).toString("base64")

/**
 * Null means that the folder is gone or unreadable. The returned function has nothing to release.
 */
export function startAccessing(bookmark: string): (() => void) | null {
  try {
    accessSync(Buffer.from(bookmark, "base64").toString(), constants.R_OK)
    return () => {}
  } catch {
    return null
  }
}
