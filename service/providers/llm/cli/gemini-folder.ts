// Gemini CLI works without a person only in a folder that it is told to trust, and then obeys the settings in it, which can
// start commands. So it is only ever started in folders of ours.
import { randomUUID } from "node:crypto"
import { mkdir, rm } from "node:fs/promises"
import { join } from "node:path"
import { aiCacheDir } from "../../../base/disk/paths.ts"
import { noteUnfinished } from "../../../base/processes/unfinished.ts"

/** An empty folder that lasts as long as the action. */
export async function inOwnFolder<T>(action: (folder: string) => Promise<T>): Promise<T> {
  const folder = join(aiCacheDir(), `gemini-${randomUUID()}`)
  const release = noteUnfinished(folder)
  try {
    await mkdir(folder, { recursive: true })
    return await action(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
    release()
  }
}

export const trustingEnv = (): NodeJS.ProcessEnv => ({ ...process.env, GEMINI_CLI_TRUST_WORKSPACE: "true" })

/** Without the user's extensions and servers. */
export const GEMINI_ALONE = ["--extensions", "none", "--allowed-mcp-server-names", "none"]
