// The workbench that a browser is sent to.
import { spawn } from "node:child_process"
import { closeSync, mkdirSync, openSync } from "node:fs"
import { join } from "node:path"
import { failure } from "../../contracts/failure.ts"
import { appDir, dataDir } from "../../service/base/disk/paths.ts"
import { readWorkbenchEndpoint } from "../../service/base/workbench-endpoint.ts"

export const originOf = (port: number) => `http://127.0.0.1:${port}`

/** The number of a process that died may be another's by now: only a workbench that answers is running. */
export async function runningWorkbench(): Promise<string | null> {
  const endpoint = await readWorkbenchEndpoint()
  if (!endpoint || !("port" in endpoint)) return null
  const origin = originOf(endpoint.port)
  return fetch(origin, { method: "HEAD", signal: AbortSignal.timeout(10_000) }).then(
    () => origin,
    () => null,
  )
}

/** In a process that outlives the command, so that an agent gets its answer while the user goes on watching. */
export function startBackgroundWorkbench(): Promise<string> {
  mkdirSync(dataDir(), { recursive: true })
  const logFile = join(dataDir(), "workbench.log")
  const log = openSync(logFile, "w")
  const program = join(appDir(), "dist", "cli", "background-workbench.js")
  const child = spawn(process.execPath, [program], { detached: true, stdio: ["ignore", log, log, "ipc"] })
  closeSync(log)
  return new Promise((resolve, reject) => {
    child.once("error", reject)
    child.once("exit", () => reject(failure("WORKBENCH_START_FAILED", { params: { file: logFile } })))
    child.once("message", port => {
      child.disconnect()
      child.unref()
      resolve(originOf(Number(port)))
    })
  })
}
