// HTML works. None can be opened yet, so there is no snapshot to read.
import { join } from "node:path"
import { dataDir } from "../../base/disk/paths.ts"
import { failure } from "../../base/messages/failure.ts"

export const htmlImportsDir = () => join(dataDir(), "external-html")

export interface HtmlPreviewOptions {
  directory?: string
  jobsDirectory?: string
}

export function validateHtmlPreviewId(id: unknown): asserts id is string {
  if (typeof id === "string" && /^html-[0-9a-f]{24}$/.test(id)) return
  throw failure("HTML 作品编号无效", { status: 400 })
}

export async function readHtmlPreview(id: string, _options: HtmlPreviewOptions = {}): Promise<any> {
  validateHtmlPreviewId(id)
  throw failure("找不到 HTML 动画工程副本", { status: 404 })
}
