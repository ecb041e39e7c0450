// The state of a project's files, by which a change is noticed and a copy proved to be of one moment.
import { createHash } from "node:crypto"
import { createReadStream } from "node:fs"
import { stat } from "node:fs/promises"
import { failure } from "../../../../contracts/failure.ts"
import { unlessMissing } from "../../../base/disk/unless-missing.ts"
import { type HtmlFile, type HtmlProject, htmlProjectFiles } from "../reading/inventory.ts"

export type HtmlSource = HtmlProject & {
  hash: string
  signature: string
  /** When it was looked at. */
  at: number
}

/** Some file systems keep times to two seconds: only a stamp that is older proves that nothing was written since. */
const SETTLED_MS = 3000

/** By source. A viewer asks every second, and a project may hold hours of video. */
const hashed = new Map<string, { signature: string; hash: string }>()

const stillWriting = () => failure("HTML_SOURCE_WRITING", { status: 409 })

/** `page` is the one that was chosen in a folder. */
export async function inspectHtmlSource(source: string, page?: string): Promise<HtmlSource> {
  const project = await htmlProjectFiles(source, page)
  const { entry, files } = project
  if (!files.find(({ relative }) => relative === entry)?.bytes) throw stillWriting()

  const at = Date.now()
  const { signature, changedAt } = await stampsOf(files)
  const known = hashed.get(source)
  if (known?.signature === signature) return { ...project, ...known, at }
  const hash = await unlessMissing(hashOf(files))
  if (!hash || (await stampsOf(files)).signature !== signature) throw stillWriting()
  if (at - changedAt > SETTLED_MS) hashed.set(source, { signature, hash })
  return { ...project, hash, signature, at }
}

export async function requireUnchanged(source: string, before: HtmlSource): Promise<void> {
  const { hash, signature } = await inspectHtmlSource(source, before.entry)
  if (hash !== before.hash || signature !== before.signature) throw stillWriting()
}

/** The files that still are what they were when an earlier copy was made. */
export function unchangedSince(earlier: { signature: string; at: number }, now: HtmlSource): Set<string> {
  const stamps = new Map<string, string>(JSON.parse(earlier.signature))
  const isSettled = (stamp: string) => earlier.at - Number(stamp.split(":")[2]) > SETTLED_MS
  const listed: [string, string][] = JSON.parse(now.signature)
  return new Set(listed.filter(([name, stamp]) => stamps.get(name) === stamp && isSettled(stamp)).map(([name]) => name))
}

async function stampsOf(files: HtmlFile[]): Promise<{ signature: string; changedAt: number }> {
  const stamps: [string, string][] = []
  let changedAt = 0
  for (const { relative, path } of files) {
    const status = await unlessMissing(stat(path))
    // It was listed a moment ago: an editor is saving by rename.
    if (!status) throw stillWriting()
    stamps.push([relative, [status.size, status.mtimeMs, status.ctimeMs, status.ino].join(":")])
    changedAt = Math.max(changedAt, status.ctimeMs)
  }
  return { signature: JSON.stringify(stamps), changedAt }
}

async function hashOf(files: HtmlFile[]): Promise<string> {
  const hash = createHash("sha256")
  for (const { relative, path } of files) {
    hash.update(`${relative}\0`)
    for await (const chunk of createReadStream(path)) hash.update(chunk)
    hash.update("\0")
  }
  return hash.digest("hex")
}
