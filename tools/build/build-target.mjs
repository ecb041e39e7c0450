// Builds into a folder that programs are running from. Chunks are named by their content and arrive before the entries
// that import them, every file arrives whole, and the chunks of earlier builds stay for those who still load them.
import { randomUUID } from "node:crypto"
import { mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs"
import { dirname, join, relative, resolve } from "node:path"

/** A program that was started before a build may load a chunk this much later. */
const KEPT_MS = 7 * 24 * 3600 * 1000

/**
 * One call of the bundler with these options, unless nothing has changed since the last. Answers whether it built.
 * `more.inputs` are files that the result depends on without being imported; `more.files(built)` gives further
 * outputs, as contents by their path below `outdir`.
 */
export async function buildTarget(name, options, more = {}) {
  const root = options.absWorkingDir
  const stampFile = resolve(root, options.outdir, `.built-${name}.json`)
  const recipe = JSON.stringify([options, more.inputs, version(join(root, "package-lock.json"))])
  const last = readStamp(stampFile)
  if (last.recipe === recipe && last.files.every(([file, seen]) => version(resolve(root, file)) === seen)) return false

  const startedAt = Date.now()
  const { metafile, outputFiles } = await (await import("esbuild")).build({ ...options, metafile: true, write: false })
  const outputs = outputFiles.map(({ path, contents }) => [relative(root, path), contents])
  for (const [file, contents] of Object.entries((await more.files?.(outputs.map(([file]) => file))) ?? {})) {
    outputs.push([relative(root, resolve(root, options.outdir, file)), Buffer.from(contents)])
  }
  const isChunk = file => /(^|[\\/])chunks[\\/]/.test(file)
  outputs.sort(([a], [b]) => isChunk(b) - isChunk(a))
  const written = outputs.map(([file, contents]) => [file, put(resolve(root, file), contents)])

  const inputs = [...Object.keys(metafile.inputs), ...(more.inputs ?? [])]
  const read = inputs.map(file => [file, version(resolve(root, file))])
  // A source that was saved meanwhile may or may not be in the result.
  const isSure = inputs.every(file => !(statOf(resolve(root, file))?.ctimeMs >= startedAt))
  const chunks = outputs.map(([file]) => file).filter(isChunk)
  const stamp = { recipe: isSure ? recipe : "", files: [...read, ...written], chunks }
  put(stampFile, Buffer.from(JSON.stringify({ ...stamp, retired: retire(root, last, chunks) })))
  return true
}

const statOf = path => statSync(path, { throwIfNoEntry: false })

function version(path) {
  const stat = statOf(path)
  return stat ? `${stat.ino} ${stat.size} ${stat.mtimeMs}` : ""
}

function readStamp(file) {
  try {
    return JSON.parse(readFileSync(file, "utf8"))
  } catch {
    // Without a stamp that can be read, everything is built.
    return { chunks: [], retired: {} }
  }
}

/** Answers the version of this very content, which another build may replace at once. */
function put(path, contents) {
  const before = version(path)
  if (before && readFileSync(path).equals(contents)) return before
  mkdirSync(dirname(path), { recursive: true })
  const partial = `${path}.${randomUUID()}.tmp`
  writeFileSync(partial, contents)
  const written = version(partial)
  renameSync(partial, path)
  return written
}

/** Since when each chunk has been out of use. Those that nobody can still want are deleted. */
function retire(root, last, chunks) {
  const retired = { ...Object.fromEntries(last.chunks.map(file => [file, Date.now()])), ...last.retired }
  for (const file of chunks) delete retired[file]
  for (const [file, since] of Object.entries(retired)) {
    if (Date.now() - since < KEPT_MS) continue
    rmSync(resolve(root, file), { force: true })
    delete retired[file]
  }
  return retired
}
