// The small helpers that nearly every service module uses.
import { renameSync } from "node:fs"
import { mkdir, readFile, rm, writeFile } from "node:fs/promises"
import path from "node:path"
import { refusal } from "../../contracts/failure.ts"
import { sha256 } from "./disk/digest.ts"
import { appDir, publicDir } from "./disk/paths.ts"

export { mediaCommand, probe, run } from "./processes/run-program.ts"

export const ROOT = appDir()

/** Of a file that people write: some editors begin it with a byte order mark. */
export const parseJson = (text: string) => JSON.parse(text.replace(/^\uFEFF/, ""))

/** Reads without checking: each caller checks at its own border. */
export async function readJson<T = any>(file: string): Promise<T> {
  return parseJson(await readFile(file, "utf8"))
}

/** A record as `writeJson` stores it. */
export const jsonText = (value: unknown): string => `${JSON.stringify(value, null, 2)}\n`

let writes = 0

/** Readers, and a machine that lost its power, find the old record or the new one, never a part. */
export async function writeJson(file: string, value: unknown, lastCheck?: () => Promise<void>): Promise<void> {
  const text = jsonText(value)
  const temporary = `${file}.${process.pid}.${++writes}.tmp`
  await mkdir(path.dirname(file), { recursive: true })
  try {
    await writeFile(temporary, text, { flush: true })
    await lastCheck?.()
    // At once: left to itself it could still happen when this process has ended and its lock is another's.
    renameSync(temporary, file)
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {})
    throw error
  }
}

/** Not everything that is thrown is an error. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** Equal for values that differ only in the order of their keys. */
export function contentFingerprint(value: unknown): string {
  const json = JSON.stringify(value)
  if (json === undefined) throw refusal("REQUEST_NOT_JSON")
  return sha256(JSON.stringify(JSON.parse(json), (_, member) => sortKeys(member)))
}

function sortKeys(value: unknown): unknown {
  if (typeof value !== "object" || value === null || Array.isArray(value)) return value
  const byCodeUnit = ([a]: [string, unknown], [b]: [string, unknown]) => (a < b ? -1 : 1)
  return Object.fromEntries(Object.entries(value).sort(byCodeUnit))
}

/** Uploads deliver the bytes of a UTF-8 file name as if each were a character. */
export function decodeUploadName(value: string): string {
  if (/[^\0-\xff]/.test(value)) return value
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(Buffer.from(value, "latin1"))
  } catch {
    return value
  }
}

/** A plain file name inside a folder of the public tree. */
export function localAsset(name: string, folder = "music"): string {
  if (typeof name !== "string" || !name || name !== path.basename(name) || name.startsWith(".")) {
    throw refusal("MUSIC_FILE_INVALID")
  }
  return path.join(publicDir(), folder, name)
}
