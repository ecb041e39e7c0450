// The sound of a work as the player needs it.
import { realpath, stat } from "node:fs/promises"
import { join } from "node:path"
import { sha256OfFile } from "../base/disk/digest.ts"
import { isSameStamp, stampText } from "../base/disk/file-stamp.ts"
import { isFile } from "../base/disk/is-file.ts"
import { isPathInside } from "../base/disk/mcp-paths.ts"

type Sounding = { timelineAudioSrc?: unknown }

/** A song work: its one sound is the whole song. */
export function isSoundtrackProject({ timelineAudioSrc }: Sounding, jobId: string): boolean {
  return timelineAudioSrc === `jobs/${jobId}/soundtrack.wav`
}

/** What plays in place of the mix while narration is off, as a path in the public folder. */
export async function musicOnlyTrack(project: Sounding, jobId: string, publicRoot: string): Promise<string | null> {
  if (isSoundtrackProject(project, jobId)) return project.timelineAudioSrc as string
  if (project.timelineAudioSrc !== `jobs/${jobId}/timeline-with-music.wav`) return null
  const music = `jobs/${jobId}/background-music.wav`
  return (await isFile(join(publicRoot, music))) ? music : null
}

const KEPT_DIGESTS = 512
/** Within this time a file system may give two writes the same stamp. */
const STAMP_GRAIN_MS = 20
const digests = new Map<string, string>()

/** A page asks for its session several times after each compile, and a film's mixes are 23 MB a minute. */
async function digestOf(file: string): Promise<string> {
  const stamp = await stat(file)
  const key = `${file}:${stampText(stamp)}`
  const known = digests.get(key)
  if (known) return known
  const isSettled = Date.now() - stamp.ctimeMs > STAMP_GRAIN_MS
  const digest = await sha256OfFile(file)
  if (isSettled && isSameStamp(stamp, await stat(file))) digests.set(key, digest)
  if (digests.size > KEPT_DIGESTS) digests.delete(digests.keys().next().value!)
  return digest
}

/**
 * A mix is overwritten at its fixed path, so its address has to tell its content. What can't be read keeps its plain
 * address, and the player reports it.
 */
export function audioFingerprints(publicRoot: string, allows: (path: string) => boolean) {
  const known = new Map<string, Promise<string>>()

  async function fingerprint(src: string): Promise<string> {
    const segments = src.split("/")
    const file = join(publicRoot, ...segments)
    const isPlain = !/[?#\\\0]/.test(src) && !segments.some(segment => ["", ".", ".."].includes(segment))
    if (!isPlain || !allows(src) || !isPathInside(publicRoot, file)) return src
    const real = await realpath(file)
    if (!isPathInside(await realpath(publicRoot), real) || !(await isFile(real))) return src
    return `${src}?zr_audio=${await digestOf(real)}`
  }

  return (src: string): Promise<string> => {
    const address = known.get(src) ?? fingerprint(src).catch(() => src)
    known.set(src, address)
    return address
  }
}
