// Runs test files side by side, as many as the processors can take: some draw on several, most wait for something.
import { spawn } from "node:child_process"
import { availableParallelism, cpus } from "node:os"

const LOOK_MS = 400
const SPARE_SHARE = 0.2
const FILE_LIMIT_MS = 600_000
const SLOWEST_SHOWN = 10

/** `files` are `{name, path, env?}`, in the order in which they start. Answers whether all have passed. */
export async function runTestFiles(files, { cwd, nodeArgs }) {
  const cores = availableParallelism()
  const [waiting, results] = [[...files], []]
  let running = 0
  const idleShare = idleMeter()
  await new Promise(resolve => {
    const watch = setInterval(() => idleShare() > SPARE_SHARE && running < cores && startNext(), LOOK_MS)
    function startNext() {
      if (!waiting.length) return
      running++
      runFile(waiting.shift(), cwd, nodeArgs).then(result => {
        results.push(result)
        running--
        fill()
      })
    }
    function fill() {
      while (waiting.length && running < Math.ceil(cores / 2)) startNext()
      if (running) return
      clearInterval(watch)
      resolve()
    }
    fill()
  })
  return report(results)
}

/** How much of the processors' time has gone unused since the last call. */
function idleMeter() {
  const read = () =>
    cpus().reduce(
      ([idle, all], { times }) => [idle + times.idle, all + Object.values(times).reduce((a, b) => a + b)],
      [0, 0],
    )
  let before = read()
  return () => {
    const [[idleThen, allThen], [idle, all]] = [before, read()]
    before = [idle, all]
    return (idle - idleThen) / (all - allThen)
  }
}

/** Its output is printed in one piece when it has ended. */
function runFile({ name, path, env }, cwd, nodeArgs) {
  const start = performance.now()
  const output = [Buffer.from(`# ${name}\n`)]
  const args = [...nodeArgs, "--test", `--test-timeout=${FILE_LIMIT_MS}`, path]
  const child = spawn(process.execPath, args, {
    cwd,
    env: { ...process.env, ...env },
    stdio: ["ignore", "pipe", "pipe"],
  })
  for (const stream of [child.stdout, child.stderr]) stream.on("data", chunk => output.push(chunk))
  child.on("error", error => output.push(Buffer.from(`${error.stack}\n`)))
  return new Promise(resolve =>
    child.on("close", code => {
      process.stdout.write(Buffer.concat(output))
      resolve({ name, passed: code === 0, seconds: (performance.now() - start) / 1000 })
    }),
  )
}

function report(results) {
  const failed = results.filter(({ passed }) => !passed)
  if (results.length > SLOWEST_SHOWN) {
    const slowest = results.toSorted((a, b) => b.seconds - a.seconds).slice(0, SLOWEST_SHOWN)
    for (const { name, seconds } of slowest) console.log(`# slow: ${Math.round(seconds)} s ${name}`)
  }
  for (const { name } of failed) console.log(`# FAILED: ${name}`)
  console.log(`# ${results.length - failed.length} of ${results.length} test processes passed`)
  return !failed.length
}
