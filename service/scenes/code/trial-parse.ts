// Parses a source in a process of its own first, with less memory and some of the stack already in use.
import { spawnSync } from "node:child_process"
import { sha256 } from "../../base/disk/digest.ts"

/** Of the processor, not of the clock: a busy machine says nothing about a source. */
const WORK_LIMIT_MS = 10_000

const survivors = new Set<string>()

export function survivesParsing(source: string, lang: string, workLimitMs = WORK_LIMIT_MS): boolean {
  const key = `${lang}:${sha256(source)}`
  if (survivors.has(key)) return true
  // On a thread of its own, for the parser lets nothing else run.
  const timekeeper = `setInterval(() => {
    const { user, system } = process.cpuUsage()
    if ((user + system) / 1000 > ${workLimitMs}) process.kill(process.pid, "SIGKILL")
  }, 20)`
  const trial = `
    import { readFileSync } from "node:fs"
    import { Worker } from "node:worker_threads"
    import { parseSync } from ${JSON.stringify(import.meta.resolve("oxc-parser"))}
    new Worker(${JSON.stringify(timekeeper)}, { eval: true, execArgv: [] }).unref()
    const source = readFileSync(0, "utf8")
    const options = { lang: "${lang}", sourceType: "module" }
    const below = depth => depth ? below(depth - 1) : parseSync("scene.${lang}", source, options).program
    below(5000)`
  const { pid, status } = spawnSync(
    process.execPath,
    ["--max-old-space-size=512", "--input-type=module", "--eval", trial],
    { input: source, stdio: ["pipe", "ignore", "ignore"] },
  )
  // Where no process can be started, a good source must not pay for it.
  if (pid && status !== 0) return false
  if (survivors.size > 500) survivors.clear()
  survivors.add(key)
  return true
}
