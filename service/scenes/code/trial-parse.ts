// Parses a source in a process of its own first, with less memory and some of the stack already in use.
import { spawn, spawnSync } from "node:child_process"
import { sha256 } from "../../base/disk/digest.ts"

/** Of the processor, not of the clock: a busy machine says nothing about a source. */
const WORK_LIMIT_MS = 10_000

const survivors = new Set<string>()
const keyOf = (source: string, lang: string) => `${lang}:${sha256(source)}`

export function survivesParsing(source: string, lang: string, workLimitMs = WORK_LIMIT_MS): boolean {
  const key = keyOf(source, lang)
  if (survivors.has(key)) return true
  const { pid, status } = spawnSync(process.execPath, trialArguments(lang, workLimitMs), {
    input: JSON.stringify([source]),
    stdio: ["pipe", "ignore", "ignore"],
  })
  // Where no process can be started, a good source must not pay for it.
  if (pid && status !== 0) return false
  remember([key])
  return true
}

/** Starting the process costs more than the trial. If they do not all survive it, each has its own when it is parsed. */
export async function tryTogether(sources: readonly string[], lang: string): Promise<void> {
  const untried = sources.filter(source => !survivors.has(keyOf(source, lang)))
  if (!untried.length) return
  const status = await new Promise(resolve => {
    const child = spawn(process.execPath, trialArguments(lang, WORK_LIMIT_MS), { stdio: ["pipe", "ignore", "ignore"] })
    child.on("error", resolve).on("close", resolve)
    // A process that has ended before it read everything says so by its status.
    child.stdin?.on("error", () => {}).end(JSON.stringify(untried))
  })
  if (status === 0) remember(untried.map(source => keyOf(source, lang)))
}

function remember(keys: string[]): void {
  if (survivors.size > 500) survivors.clear()
  for (const key of keys) survivors.add(key)
}

function trialArguments(lang: string, workLimitMs: number): string[] {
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
    const options = { lang: "${lang}", sourceType: "module" }
    const below = (depth, source) =>
      depth ? below(depth - 1, source) : parseSync("scene.${lang}", source, options).program
    for (const source of JSON.parse(readFileSync(0, "utf8"))) below(5000, source)`
  return ["--max-old-space-size=512", "--input-type=module", "--eval", trial]
}
