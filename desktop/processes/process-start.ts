// The one place where the start of child processes is changed, for every module of this process.
import { ChildProcess } from "node:child_process"
import { basename, join } from "node:path"
import { pathToFileURL } from "node:url"
import { isInside } from "../../service/base/disk/is-inside.ts"
import { appDir, unpackedPath } from "../../service/base/disk/paths.ts"

export type ProcessStart = { command: string; args: string[]; cwd?: string }
type NodeStart = { file: string; args: string[]; cwd?: string }

export const builtProgram = (name: string) => join(appDir(), "dist", "desktop", "processes", `${name}.js`)

/** `change` may fail, and so refuse the start. The latest wrapper is asked first. */
export function wrapProcessStart(change: (start: ProcessStart) => ProcessStart): void {
  // `spawn`, `fork` and `execFile` all end here, also for modules that took hold of them long ago.
  const prototype = ChildProcess.prototype as unknown as { spawn(options: NodeStart): unknown }
  const start = prototype.spawn
  prototype.spawn = function (options) {
    const [name, ...given] = options.args
    const { command, args, cwd } = change({ command: options.file, args: given, cwd: options.cwd })
    return start.call(this, { ...options, file: command, args: [name === options.file ? command : name, ...args], cwd })
  }
}

export const isWorkerStart = ({ command, args }: ProcessStart) =>
  command === process.execPath &&
  args.some(argument => argument === "--task-worker" || basename(argument) === "job-verification-worker.js")

export function withWorkerRuntime(start: ProcessStart): ProcessStart {
  const runtime = pathToFileURL(builtProgram("worker-runtime")).href
  if (!isWorkerStart(start) || start.args.includes(runtime)) return start
  return { ...start, args: ["--import", runtime, ...start.args] }
}

/** No program runs from inside the application's archive, and none can work there. */
export function packagedStart(given: ProcessStart, root = appDir()): ProcessStart {
  const { command, args, cwd } = withWorkerRuntime(given)
  return { command: isInside(root, command) ? unpackedPath(command) : command, args, cwd: cwd && unpackedPath(cwd) }
}
