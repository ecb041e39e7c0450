// A utility process: node in the application's own process group, with a message port.
import { fork } from "node:child_process"
import { EventEmitter } from "node:events"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { appDir } from "../../../service/base/disk/paths.ts"
import type { Shell, UtilityProcess } from "../types.ts"

export const forkUtility: Shell["forkUtility"] = (entry, args, { env, stderr }) => {
  const port = pathToFileURL(join(appDir(), "dist", "desktop", "shell", "system", "parent-port.js"))
  const child = fork(entry, args, {
    env,
    execArgv: ["--import", port.href],
    serialization: "advanced",
    stdio: ["ignore", "ignore", stderr ? "pipe" : "ignore", "ipc"],
  })
  const utility: UtilityProcess = Object.assign(new EventEmitter(), {
    stderr: child.stderr,
    // A message to a process that is ending is lost; its exit follows.
    postMessage: (message: unknown) => void child.send(message as object, () => {}),
    kill: () => child.kill(),
  })
  child.once("spawn", () => {
    utility.pid = child.pid
    utility.emit("spawn")
  })
  child.on("message", message => utility.emit("message", message))
  child.on("error", ({ message }) => utility.emit("error", message, entry))
  child.once("exit", code => utility.emit("exit", code ?? 1))
  return utility
}
