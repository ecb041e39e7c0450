import { join } from "node:path"
import { importHtmlPreview } from "./html-import.ts"
import { htmlRefreshError, isOutOfReach } from "./html-refresh.ts"
import {
  foldersOf,
  type HtmlPreview,
  type HtmlPreviewOptions,
  originOf,
  readPreviewRecord,
  sourceIn,
} from "./works/preview-record.ts"
import { inspectHtmlSource } from "./works/source-stamp.ts"

/** A new work that owns its files. It names the first project as its origin, also when it is the copy of a copy. */
export async function copyHtmlPreview(id: string, options: HtmlPreviewOptions = {}) {
  const record = await readPreviewRecord(id, options)
  const source = await readableSource(record, foldersOf(id, options).html).catch(error => {
    throw htmlRefreshError(error)
  })
  const { title, overrides, page } = record
  const { importWarningCode } = options
  const input = { source, page, title, ...overrides, ...originOf(record), importWarningCode }
  return importHtmlPreview({ ...input, mode: "copied" }, options)
}

/** A project that was moved or deleted is still there in the work's last byte copy. */
async function readableSource(record: HtmlPreview, folder: string): Promise<string> {
  try {
    await inspectHtmlSource(record.source, record.page)
    return record.source
  } catch (error) {
    if (!isOutOfReach(error) || !record.rawSnapshot) throw error
    const raw = sourceIn(join(folder, record.rawSnapshot), record)
    await inspectHtmlSource(raw, record.page)
    return raw
  }
}
