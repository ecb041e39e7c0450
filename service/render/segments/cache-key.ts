// Content keys: equal content gives an equal key, in whichever work and wherever in a film it stands.
import { stat } from "node:fs/promises"
import { join } from "node:path"
import { sha256, sha256OfFile } from "../../base/disk/digest.ts"

const MAX_REMEMBERED = 4096
const PUBLIC_PATH = /^(assets|brand|fonts|jobs|library|music)\/[^?#]+\.[A-Za-z0-9]+$/

/** Digests of this process by path and state of the file, so that a large video is not read for every export. */
const digests = new Map<string, Promise<string>>()

/** The one JSON text for a value, whatever the order of its keys. */
export function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${Array.from(value, canonical).join()}]`
  if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null"
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1))
  return `{${members.map(([key, member]) => `${JSON.stringify(key)}:${canonical(member)}`).join()}}`
}

/** The files of the public tree that a value names anywhere. */
export function publicPaths(value: unknown, found: Set<string> = new Set()): Set<string> {
  if (typeof value === "string") {
    if (PUBLIC_PATH.test(value) && !value.split("/").includes("..")) found.add(value)
  } else if (typeof value === "object" && value !== null) {
    for (const member of Object.values(value)) publicPaths(member, found)
  }
  return found
}

/** "missing" for whatever is no regular file. */
export async function hashFile(file: string): Promise<string> {
  const status = await stat(file, { bigint: true }).catch(() => null)
  if (!status?.isFile()) return "missing"
  const { ino, size, mtimeNs, ctimeNs } = status
  const key = [file, ino, size, mtimeNs, ctimeNs].join("\0")
  const known = digests.get(key)
  if (known) return known

  if (digests.size > MAX_REMEMBERED) digests.clear()
  const digest = sha256OfFile(file)
  digests.set(key, digest)
  digest.catch(() => digests.delete(key))
  return digest
}

/** The key of a description together with the content of every public file that it names. */
export async function keyOf(payload: object, publicRoot: string, jobId?: string): Promise<string> {
  const paths = [...publicPaths(payload)].sort()
  const entries = paths.map(async path => [path, await hashFile(join(publicRoot, ...path.split("/")))])
  const text = canonical({ ...payload, files: Object.fromEntries(await Promise.all(entries)) })
  // The files' content counts, not whose they are: a copy of a work finds what the original has drawn.
  return sha256(jobId ? text.replaceAll(`jobs/${jobId}/`, "jobs/@/") : text)
}
