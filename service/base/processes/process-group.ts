import type { ChildProcess } from "node:child_process"

/** Signals a child that was started `detached`, with all that it has started. Windows has no such groups. */
export function signalGroup(child: ChildProcess, signal: NodeJS.Signals): void {
  try {
    if (process.platform === "win32" || child.pid === undefined) child.kill(signal)
    else process.kill(-child.pid, signal)
  } catch {
    // Nobody is left in the group.
  }
}

const leaders = new Set<ChildProcess>()

function killAll(): void {
  for (const child of leaders) signalGroup(child, "SIGKILL")
}

/** Nothing of the child's group outlives the child, nor this process: the terminal's Ctrl+C no longer reaches it. */
export function endGroupWithChild(child: ChildProcess): void {
  if (child.pid === undefined) return
  if (!leaders.size) process.on("exit", killAll)
  leaders.add(child)
  child.once("exit", () => {
    signalGroup(child, "SIGKILL")
    leaders.delete(child)
    if (!leaders.size) process.off("exit", killAll)
  })
}
