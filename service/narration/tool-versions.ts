// What was made by one version of a media tool is not taken for the work of another.
import { stat } from "node:fs/promises"
import { delimiter, isAbsolute, join } from "node:path"
import { mediaCommand, run } from "../base/common.ts"

const queries = new Map<string, Promise<string>>()

export async function audioToolVersions(names = ["ffmpeg", "ffprobe"]): Promise<Record<string, string>> {
  return Object.fromEntries(await Promise.all(names.map(async name => [name, await versionOf(name)])))
}

async function versionOf(name: string): Promise<string> {
  const revision = await revisionOf(mediaCommand(name))
  const known = queries.get(revision)
  if (known) return known
  const query = run(name, ["-version"]).then(({ stdout }) => stdout.trim())
  queries.set(revision, query)
  query.catch(() => queries.delete(revision))
  return query
}

async function revisionOf(executable: string): Promise<string> {
  const folders = (process.env.PATH ?? "").split(delimiter)
  for (const path of isAbsolute(executable) ? [executable] : folders.map(folder => join(folder, executable))) {
    const found = await stat(path).catch(() => null)
    if (found?.isFile()) return [path, found.size, found.mtimeMs, found.ctimeMs].join(":")
  }
  return executable
}
