// Files that come with a form. They go to the disk as they arrive and leave it when the request is answered.
import { randomUUID } from "node:crypto"
import { createWriteStream, rmSync } from "node:fs"
import { mkdir, rm } from "node:fs/promises"
import { extname, join } from "node:path"
import { pipeline } from "node:stream/promises"
import type { FastifyRequest } from "fastify"
import { failure, refusal } from "../../../contracts/failure.ts"
import { isRecord } from "../../../contracts/values.ts"
import { uploadsDir } from "../../base/disk/paths.ts"
import { noteUnfinished } from "../../base/processes/unfinished.ts"
import type { Upload } from "../routes/route-input.ts"

const MAX_FILE_BYTES = 80 * 1024 * 1024
const MAX_FIELD_BYTES = 20 * 1024 * 1024
const MAX_BATCH = 20

interface Form {
  body: Record<string, any>
  file?: Upload
  files: Upload[]
}

/**
 * Reads the whole form, also behind a file that is refused: a browser that is still sending would otherwise see a broken
 * connection in place of the answer. `stored` gets every file that may lie on the disk, whatever becomes of the form.
 */
export async function readForm(request: FastifyRequest, isBatch: boolean, stored: string[]): Promise<Form> {
  const body: Record<string, any> = Object.create(null)
  const files: Upload[] = []
  let refused: Error | undefined
  const parts = request.parts({
    preservePath: true,
    throwFileSizeLimit: false,
    limits: { fileSize: MAX_FILE_BYTES, fieldSize: MAX_FIELD_BYTES },
  } as never)
  try {
    for await (const part of parts) {
      if (part.type === "field") {
        body[part.fieldname] = part.value
        continue
      }
      // A browser sends a field without a chosen file as a file without a name.
      const isExpected = part.filename && part.fieldname === (isBatch ? "files" : "file")
      if (isExpected && files.length === (isBatch ? MAX_BATCH : 1)) {
        refused ??= refusal(isBatch ? "BATCH_FILE_COUNT" : "UPLOAD_SINGLE_FILE", { code: "LIMIT_FILE_COUNT" })
      }
      if (refused || !isExpected) {
        part.file.resume()
        continue
      }
      const path = await newFile(part.filename, stored)
      await pipeline(part.file, createWriteStream(path, { flags: "wx" }))
      files.push({ path, originalname: part.filename })
      if (part.file.truncated) refused = failure("LIMIT_FILE_SIZE", { status: 413 })
    }
  } catch (error) {
    // As after a full disk: what is left of this form would stand before the next request on the connection.
    request.raw.unpipe().resume()
    throw isMalformed(error) ? failure("INVALID_REQUEST", { status: 400 }) : error
  }
  if (refused) throw refused
  return { body: { ...body }, file: files[0], files }
}

/** The parser's own errors have no code, unlike those of files and connections. */
const isMalformed = (error: unknown) => isRecord(error) && error.name === "Error" && error.code === undefined

async function newFile(name: string, stored: string[]): Promise<string> {
  await mkdir(uploadsDir(), { recursive: true })
  const [extension = ""] = /^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase()) ?? []
  const path = join(uploadsDir(), `http-${randomUUID()}${extension}`)
  stored.push(path)
  inUse.set(path, noteUnfinished(path))
  return path
}

/** What requests under way have on the disk, each with its release. */
const inUse = new Map<string, () => void>()

/** At the end of a request. A kept file belongs to a work from now on. */
export async function releaseUploads(files: readonly string[], isKept: boolean): Promise<void> {
  if (!isKept) await Promise.all(files.map(file => rm(file, { force: true }).catch(() => {})))
  for (const file of files) {
    inUse.get(file)?.()
    inUse.delete(file)
  }
}

/** For the end of the process, when no request comes to its own end any more. */
export function removeUploadsInUse(): void {
  for (const [file, release] of inUse) {
    rmSync(file, { force: true })
    release()
  }
}
