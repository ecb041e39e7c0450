import { type ChildProcess, spawn } from "node:child_process"

/** Signals a child that was started `detached`, with all that it has started. Windows has no such groups. */
export function signalGroup(child: ChildProcess, signal: NodeJS.Signals): void {
  try {
    if (process.platform === "win32" || child.pid === undefined) child.kill(signal)
    else process.kill(-child.pid, signal)
  } catch {
    // Nobody is left in the group.
  }
}

/**
 * The terminal's Ctrl+C does not reach a group of its own, and a process that is killed can end nobody. So a shell waits
 * at a pipe that closes only with this process, however that ends, and then ends the group.
 */
export function endGroupWithThisProcess(child: ChildProcess): void {
  if (child.pid === undefined || process.platform === "win32") return
  const script = `read nothing; kill -s KILL -- -${child.pid}`
  const watcher = spawn("/bin/sh", ["-c", script], { detached: true, stdio: ["pipe", "ignore", "ignore"] })
  watcher.on("error", error => console.warn("进程组的看守未能启动：", error.message))
  // From then on the group's number may become another's.
  child.once("exit", () => watcher.kill("SIGKILL"))
}

/** Nothing of the child's group outlives the child, nor this process. */
export function endGroupWithChild(child: ChildProcess): void {
  endGroupWithThisProcess(child)
  child.once("exit", () => signalGroup(child, "SIGKILL"))
}
