// Files come from the window's page as {name, bytes}. Routes get them as they get those of a form: on the disk.
import { randomUUID } from "node:crypto"
import { mkdir, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { type Fields, isRecord } from "../../contracts/values.ts"
import type { RouteInput, Upload } from "../../service/api/routes/route-input.ts"
import { isPlainFileName, validateWorkbenchBatchFiles } from "../../service/api/routes/work-routes.ts"
import { decodeUploadName } from "../../service/base/common.ts"
import { uploadsDir } from "../../service/base/disk/paths.ts"
import { noteUnfinished } from "../../service/base/processes/unfinished.ts"
import { desktopInputError } from "./input-error.ts"

/**
 * A checked file that is still in memory. It gets its path on the disk in `withUploads`.
 */
type Sent = { originalname: string; bytes: Uint8Array }
type Form = Pick<RouteInput, "body" | "file" | "files">

interface UploadRule {
  /** The key of the error for a missing file. Without one the file is optional. */
  missing?: string
  /** The optional fields of the form, which are texts. */
  fields?: string[]
  megabytes?: number
  isBatch?: boolean
}

const USUAL_MEGABYTES = 80
const ASSET = { missing: "assetRequired", fields: ["metadata", "folder", "fps"] }
/**
 * A route that is not listed takes no files, and its input goes through unchanged. An empty rule
 * means one optional file and no check of the fields.
 */
const RULES: Record<string, UploadRule> = {
  "POST /api/assets/library": ASSET,
  "POST /api/assets": ASSET,
  "POST /api/assets/video": { ...ASSET, megabytes: 500 },
  "POST /api/music": { missing: "audioRequired" },
  "POST /api/jobs": { missing: "fileRequired", fields: ["settings"] },
  "POST /api/jobs/batch": { isBatch: true },
  "POST /api/describe": {},
  "POST /api/briefs": {},
}

function uploadOf(file: unknown, { missing = "fileRequired", megabytes = USUAL_MEGABYTES }: UploadRule): Sent {
  if (!isRecord(file)) throw desktopInputError(missing)
  const { name, bytes } = file
  if (!(bytes instanceof Uint8Array)) throw desktopInputError("fileContentInvalid")
  // The limit itself is still allowed: with 80 megabytes, 83,886,080 bytes pass and one more is
  // refused.
  if (bytes.length > megabytes * 1024 * 1024) {
    const error = desktopInputError("fileLimit", { megabytes })
    // Only the usual limit gets the code and status 413. A larger one, such as 500 for video,
    // throws the plain input error.
    throw megabytes === USUAL_MEGABYTES ? Object.assign(error, { code: "LIMIT_FILE_SIZE", status: 413 }) : error
  }
  const originalname = typeof name === "string" && decodeUploadName(name)
  if (!isPlainFileName(originalname)) throw desktopInputError("fileNameInvalid")
  return { originalname, bytes }
}

function sentFiles({ file, files }: Fields, rule: UploadRule): Sent[] {
  if (rule.isBatch)
    return validateWorkbenchBatchFiles((Array.isArray(files) ? files : []).map(one => uploadOf(one, rule)))
  // A required file goes to `uploadOf` even when absent, which throws the rule's own error. An
  // optional one is skipped when null or undefined.
  return rule.missing || file != null ? [uploadOf(file, rule)] : []
}

/** The files are gone when `use` has ended, however it ends. */
export async function withUploads<Result>(route: string, given: Fields, use: (form: Form) => Promise<Result>) {
  const rule = RULES[route]
  if (!rule) return use({ body: given })
  // Files and fields are all checked before anything is written, so refused input leaves nothing
  // on the disk.
  const sent = sentFiles(given, rule)
  // The files are taken out of the body, so the route sees them only as paths.
  const { file: _file, files: _files, ...body } = given
  const field = rule.fields?.find(name => body[name] !== undefined && typeof body[name] !== "string")
  if (field) throw desktopInputError("fieldInvalid", { field })

  const files: Upload[] = []
  const releases: (() => void)[] = []
  try {
    await mkdir(uploadsDir(), { recursive: true })
    for (const { originalname, bytes } of sent) {
      const path = join(uploadsDir(), `ipc-${randomUUID()}.upload`)
      // Listed before it is written, so that a file left half-written by a failure is also
      // removed. Removal with `force` accepts one that was not created.
      files.push({ path, originalname })
      releases.push(noteUnfinished(path))
      await writeFile(path, bytes, { flag: "wx" })
    }
    // The `await` matters: without it the files would be deleted while `use` is still reading
    // them.
    return await use({ body, file: files[0], files })
  } finally {
    await Promise.all(files.map(({ path }) => rm(path, { force: true })))
    // Released after the removal, so each path stays noted as unfinished for as long as its file
    // may exist.
    for (const release of releases) release()
  }
}
