// What was made by one version of a media tool is not taken for the work of another.
import { mkdir, readFile, stat } from "node:fs/promises"
import { delimiter, dirname, isAbsolute, join } from "node:path"
import { mediaCommand, run } from "../base/common.ts"
import { sha256 } from "../base/disk/digest.ts"
import { dataDir } from "../base/disk/paths.ts"
import { replaceFile } from "../base/disk/replace-file.ts"

const queries = new Map<string, Promise<string>>()

export async function audioToolVersions(names = ["ffmpeg", "ffprobe"]): Promise<Record<string, string>> {
  return Object.fromEntries(await Promise.all(names.map(async name => [name, await versionOf(name)])))
}

async function versionOf(name: string): Promise<string> {
  const revision = await revisionOf(mediaCommand(name))
  const known = queries.get(revision)
  if (known) return known
  const query = revision === mediaCommand(name) ? ask(name) : askOnce(name, revision)
  queries.set(revision, query)
  query.catch(() => queries.delete(revision))
  return query
}

const ask = async (name: string) => (await run(name, ["-version"])).stdout.trim()

/** Every compile is a process of its own, and starting the tools takes it longer than fetching its sound from the cache. */
async function askOnce(name: string, revision: string): Promise<string> {
  const file = join(dataDir(), "tool-versions", `${sha256(revision)}.txt`)
  const kept = await readFile(file, "utf8").catch(() => "")
  if (kept) return kept
  const version = await ask(name)
  await mkdir(dirname(file), { recursive: true })
    .then(() => replaceFile(file, version))
    .catch(() => {}) // the next process asks again
  return version
}

async function revisionOf(executable: string): Promise<string> {
  const folders = (process.env.PATH ?? "").split(delimiter)
  for (const path of isAbsolute(executable) ? [executable] : folders.map(folder => join(folder, executable))) {
    const found = await stat(path).catch(() => null)
    if (found?.isFile()) return [path, found.size, found.mtimeMs, found.ctimeMs].join(":")
  }
  return executable
}
