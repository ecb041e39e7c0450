// The exact content of every published narration seed, and the comparison of the seeds on this machine with it.
import { randomUUID } from "node:crypto"
import { lstat, readdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { sha256 } from "../../base/disk/digest.ts"
import { throughPending } from "../../base/disk/pending.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { SEED_ID, type SeedManifest } from "../../narration/seeds/narration-seed.ts"

export type LockedAudio = { file: string; sha256: string; bytes: number }
/**
 * bytes counts the manifest as well as the audio, and durationSeconds adds up the sentences, not
 * the files.
 */
export type LockedSeed = {
  no: string
  manifestSha256: string
  files: LockedAudio[]
  bytes: number
  durationSeconds: number
}
type SeedLockMetadata = { generatorVersion: string; modelRevision: string | null; generatedAt: string }
export type SeedLock = { version: 1; samples: LockedSeed[] } & SeedLockMetadata

export const SEED_LOCK = "seeds.lock.json"
const MANIFEST = "manifest.json"

/**
 * Turns a pattern into a check that is false for whatever is not a string. A pattern with the g
 * flag would remember its position between calls, so none may be passed in.
 */
const matches = (pattern: RegExp) => (value: unknown) => typeof value === "string" && pattern.test(value)
const isSeedId = matches(SEED_ID)
const isDigest = matches(/^[0-9a-f]{64}$/)
/**
 * Allows no slash or dot beyond the ending, so a name from a manifest or lock can't lead out of
 * the seed's folder.
 */
const isAudioName = matches(/^[0-9a-f]{24}\.m4a$/)
const isSize = (bytes: number) => Number.isSafeInteger(bytes) && bytes > 0
const isLength = (seconds: number) => Number.isFinite(seconds) && seconds > 0
const isFilled = (list: unknown) => Array.isArray(list) && list.length > 0
/**
 * True when no earlier element has the same value under this key; asked of each element in turn,
 * it shows that a list has no duplicates.
 */
const isFirst = <T>(list: T[], at: number, key: keyof T) => list.findIndex(one => one[key] === list[at][key]) === at
const sortedBy = <T>(list: T[], key: keyof T) => list.toSorted((a, b) => (a[key] < b[key] ? -1 : 1))
/**
 * Order does not matter, but repetition does: [a, b] equals [b, a], while [a, a] differs from [a].
 */
const areSame = (a: string[], b: string[]) => JSON.stringify(a.toSorted()) === JSON.stringify(b.toSorted())

/** In this one language, as the makers' other programs: no page shows them. */
export const seedFault = (words: string) => new Error(words)

/**
 * What a strict listing tolerates next to the seeds, including leftovers of an interrupted run.
 */
const mayLieBeside = (name: string) =>
  name === "README.md" || name === SEED_LOCK || name.startsWith(".narrate-") || name.endsWith("-previous")

/**
 * A missing folder counts as having no seeds. Strict, the default, refuses unknown names;
 * updateSeedLock turns that off, so that stray files do not stop it from recording.
 */
export async function localSeedNumbers(root: string, { strict = true } = {}): Promise<string[]> {
  const entries = (await unlessMissing(readdir(root, { withFileTypes: true }))) ?? []
  if (strict && entries.some(({ name }) => !isSeedId(name) && !mayLieBeside(name))) {
    throw seedFault("种子目录有额外文件或目录")
  }
  const seeds = entries.filter(({ name }) => isSeedId(name))
  // The entry itself is judged, so a link with a seed's name is refused even if it leads to a
  // folder.
  const odd = seeds.find(entry => !entry.isDirectory())
  if (odd) throw seedFault(`种子目录无效：${odd.name}`)
  return seeds.map(({ name }) => name).sort()
}

/**
 * Null means only that there is no lock file. One that exists but breaks a rule throws, so callers
 * may use the entries without checking them again.
 */
export async function readSeedLock(root: string): Promise<SeedLock | null> {
  const text = await unlessMissing(readFile(join(root, SEED_LOCK), "utf8"))
  if (text === undefined) return null
  // A file that holds just null becomes an empty record, which then fails on its version with the
  // proper message.
  const lock: SeedLock = JSON.parse(text) ?? {}
  const { version, generatorVersion, modelRevision, generatedAt, samples } = lock
  const isNamed = matches(/./s)(generatorVersion) && (modelRevision === null || typeof modelRevision === "string")
  const isDated = typeof generatedAt === "string" && !Number.isNaN(Date.parse(generatedAt))
  if (version !== 1 || !isNamed || !isDated || !Array.isArray(samples)) throw seedFault("旁白种子锁文件格式无效")
  for (const [at, seed] of samples.entries()) {
    // A number may occur only once, as the gate looks entries up by it and updateSeedLock keeps
    // them in a map.
    const isKnown = isSeedId(seed?.no) && isFirst(samples, at, "no") && isDigest(seed.manifestSha256)
    if (!isKnown || !isSize(seed.bytes) || !isLength(seed.durationSeconds) || !isFilled(seed.files)) {
      throw seedFault("旁白种子锁条目无效")
    }
    const isAudio = (audio: LockedAudio, at: number) =>
      isAudioName(audio?.file) && isFirst(seed.files, at, "file") && isDigest(audio.sha256) && isSize(audio.bytes)
    if (!seed.files.every(isAudio)) throw seedFault("旁白种子锁音频条目无效")
  }
  return lock
}

/**
 * Measures one seed from the disk and refuses an incomplete or inconsistent one. Writing the lock
 * and verifying it both go through here, so the two sides are measured by the same rules.
 */
export async function snapshotSeed(no: string, root: string): Promise<LockedSeed> {
  if (!isSeedId(no)) throw seedFault("无效样片编号")
  const fault = (problem: string) => seedFault(`${no} ${problem}`)
  const folder = join(root, no)
  // Asks about the entry itself, so a link in place of the seed's folder is refused.
  if (!(await lstat(folder)).isDirectory()) throw fault("种子目录无效")
  const entries = await readdir(folder, { withFileTypes: true })
  if (!entries.every(entry => entry.isFile())) throw fault("种子只能包含普通文件")
  // Kept as raw bytes, because the digest is taken of the file as it is: a mere change of spacing
  // counts as a difference.
  const manifestBytes = await readFile(join(folder, MANIFEST))
  const manifest: SeedManifest | null = JSON.parse(manifestBytes.toString())
  if (manifest?.no !== no || !isFilled(manifest.sentences)) throw fault("旁白清单无效")

  const digests = new Map<string, string>()
  let seconds = 0
  for (const sentence of manifest.sentences) {
    const { file, sha256: digest, pcmDurationSeconds, durationSeconds } = sentence ?? {}
    // The length measured on the raw sound is preferred; the other is used only where that is
    // absent.
    const length = pcmDurationSeconds ?? durationSeconds
    const isRecording = isAudioName(file) && isDigest(digest) && isLength(length)
    // Sentences may share a file if they agree on its digest. Two of 1.5 seconds with one file
    // give 3 seconds in total and a single file entry.
    if (!isRecording || (digests.get(file) ?? digest) !== digest) throw fault("旁白清单音频无效")
    digests.set(file, digest)
    seconds += length
  }
  const names = entries.map(({ name }) => name)
  // The folder must hold exactly the manifest and the files it names: one missing is as wrong as
  // one too many.
  if (!areSame(names, [MANIFEST, ...digests.keys()])) throw fault("种子文件集合不完整或有额外文件")

  const files: LockedAudio[] = []
  for (const file of [...digests.keys()].sort()) {
    const content = await readFile(join(folder, file))
    // So far the digest was only the manifest's claim; here it is compared with the content.
    if (sha256(content) !== digests.get(file)) throw fault("旁白文件哈希校验失败")
    files.push({ file, sha256: digests.get(file)!, bytes: content.length })
  }
  // The sum starts at the manifest's size: 400 bytes with recordings of 1000 and 2000 give 3400.
  const bytes = files.reduce((sum, audio) => sum + audio.bytes, manifestBytes.length)
  // Rounding removes the noise of adding fractions: 0.1 and 0.2 give 0.3, not 0.30000000000000004.
  // verifyLockedSeed can therefore compare lengths for equality.
  return { no, manifestSha256: sha256(manifestBytes), files, bytes, durationSeconds: Number(seconds.toFixed(6)) }
}

/**
 * Measures the seed afresh and compares it with its entry, the manifest first, so that a changed
 * manifest gets its own message.
 */
export async function verifyLockedSeed(root: string, locked: LockedSeed): Promise<void> {
  const found = await snapshotSeed(locked.no, root)
  if (found.manifestSha256 !== locked.manifestSha256) throw seedFault(`${locked.no} manifest 哈希与锁文件不一致`)
  // Each file becomes one line of text, so a single comparison covers name, digest and size
  // whatever the order.
  const audioOf = ({ files }: LockedSeed) => files.map(({ file, sha256, bytes }) => `${file} ${sha256} ${bytes}`)
  const isAsLarge = found.bytes === locked.bytes && found.durationSeconds === locked.durationSeconds
  if (!isAsLarge || !areSame(audioOf(found), audioOf(locked))) {
    throw seedFault(`${locked.no} 音频哈希、文件集合、体积或时长与锁文件不一致`)
  }
}

/**
 * The set of seeds is compared before their content, so a missing or extra one is named as such.
 * The first seed that differs ends the check.
 */
export async function verifySeedLock(root: string, { samples }: SeedLock): Promise<void> {
  const locked = samples.map(({ no }) => no)
  if (!areSame(await localSeedNumbers(root), locked)) {
    throw seedFault("本地种子与锁文件的样片集合不一致（部分缺失或有额外样片）")
  }
  for (const seed of samples) await verifyLockedSeed(root, seed)
}

/** A seed that is not on this machine keeps its entry: it may only not have been fetched. */
export async function updateSeedLock(root: string, metadata: SeedLockMetadata, generated?: readonly string[]) {
  const current = await readSeedLock(root)
  const seeds = new Map(current?.samples.map(seed => [seed.no, seed]))
  // Given a list of new seeds, only those are measured and the other entries stay. Without an
  // existing lock the list is not enough, so all seeds on this machine are taken.
  const fresh = current && generated ? generated : await localSeedNumbers(root, { strict: false })
  // Nothing has been written yet, so a seed that fails here leaves the former lock as it was.
  for (const no of fresh) seeds.set(no, await snapshotSeed(no, root))
  const lock: SeedLock = { version: 1, ...metadata, samples: sortedBy([...seeds.values()], "no") }
  // The name starts with .narrate-, which a strict listing tolerates, so a leftover does not block
  // the next run.
  const pending = join(root, `.narrate-lock-${randomUUID()}.pending`)
  await throughPending(join(root, SEED_LOCK), pending, file => writeFile(file, `${JSON.stringify(lock, null, 2)}\n`))
  return lock
}
