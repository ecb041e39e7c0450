// Documents that are put into the inbox folder become works.

import { mkdir, rm, stat, writeFile } from "node:fs/promises"
import { basename, dirname, extname, join, relative } from "node:path"
import { type FSWatcher, watch } from "chokidar"
import { codeOf } from "../../../contracts/failure.ts"
import { messageOf } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { dataDir } from "../../base/disk/paths.ts"
import { supportedExtensions } from "../../documents/document-text.ts"
import { createJob } from "../../production/works/create-job.ts"
import { jobService } from "../../tasks/job-service.ts"
import { orFail } from "../routes/work-routes.ts"

const FAILURE_REPORT = ".error.txt"
const SETTLED_MS = 2000
const POLL_MS = 300
const CLAIM_MS = 60_000

export function watchInbox(folder: string): FSWatcher {
  const watcher = watch(folder, {
    ignoreInitial: true,
    depth: 0,
    awaitWriteFinish: { stabilityThreshold: SETTLED_MS, pollInterval: POLL_MS },
  })
  watcher.on("add", async file => {
    if (isDocument(relative(folder, file)) && (await claim(file))) await takeIn(file)
  })
  watcher.on("error", error => console.error("收件箱监听失败：", error))
  return watcher
}

/** Word lays a file "~$report.docx" beside each document that is open. */
function isDocument(name: string): boolean {
  if (/^(?:\.|~\$)/.test(name) || name.endsWith(FAILURE_REPORT) || name !== basename(name)) return false
  return supportedExtensions.includes(extname(name).toLowerCase())
}

/** Every server of this workspace sees the document; the first to name it takes it in. */
async function claim(file: string): Promise<boolean> {
  try {
    // The change time tells a document that was taken out and put back from one that is seen twice.
    const { ino, size, mtimeMs, ctimeMs } = await stat(file)
    const name = join(dataDir(), "inbox", sha256(`${file}:${ino}:${size}:${mtimeMs}:${ctimeMs}`))
    await mkdir(dirname(name), { recursive: true })
    await writeFile(name, "", { flag: "wx" })
    setTimeout(() => rm(name, { force: true }), CLAIM_MS).unref()
    return true
  } catch (error) {
    const code = codeOf(error)
    if (code !== "EEXIST" && code !== "ENOENT") console.error("收件箱登记失败：", error)
    return false
  }
}

async function takeIn(file: string): Promise<void> {
  try {
    const job = await createJob(file)
    await orFail(job.id, () => jobService.enqueue(job.id))
  } catch (error) {
    const message = messageOf(error)
    console.error(`文档导入失败：${message}`)
    await writeFile(`${file}${FAILURE_REPORT}`, message).catch(() => {})
  }
}
