/*
 * Reports the error that ended a command, as one JSON object on standard output or as sentences
 * through `tell`. Both forms start from the same findings, and a disk error that is recognised
 * brings its own advice to either. In text, a reader of English gets the catalogue's sentence for
 * something that the machine lacks, and an unfinished work is named last.
 */
import { listOf } from "../contracts/values.ts"
import { createEnvironmentErrors } from "../contracts/work/environment-errors.ts"
import { statusTextIn } from "../service/base/messages/source-status.ts"
import { storyboardImportError } from "../service/production/works/storyboard-import.ts"
import statusTexts from "../web/locales/en/status.json"
import { distinctFindings, type Finding, findingText } from "./findings.ts"
import { say, speaksChinese } from "./language.ts"
import { tell } from "./service-log.ts"

/** What the system, the browser and ffmpeg say of a disk, and what its owner can do. */
const DISK_HINTS: [RegExp, hint: string, english: string][] = [
  [
    /ENOSPC|no space (?:left|available)|磁盘已满/i,
    "磁盘满了。腾出空间后再试一次；已有的影片没有动过。",
    "The disk is full. Make room and try again; the film that you have is untouched.",
  ],
  [
    /EROFS|EACCES.*\b(?:open|mkdir|rename)\b/,
    "这个位置不能写入。检查它的权限，或用 PXN_WORKSPACE（工作区）和 PXN_DATA（数据）另选文件夹。",
    "This place can't be written to. Check its permissions, or choose other folders with PXN_WORKSPACE and PXN_DATA.",
  ],
]

/** What this machine lacks has its sentence, with the name of the part, in the pages' catalogue. */
const { environmentFailure } = createEnvironmentErrors(statusTextIn(statusTexts))

export function reportFailure(error: unknown, asJson: boolean): void {
  // Anything can be thrown, even null or undefined, so the error is replaced by an empty object
  // before a field is read.
  const { jobId } = (error ?? {}) as { jobId?: string }
  const body = { ...storyboardImportError(error), ...(jobId && { jobId }) }
  const findings = body.errors as Finding[]
  // The first pattern that fits wins. `EACCES: permission denied, open 'x'` gets the advice on
  // permissions; `spawn x EACCES` gets none, as no file operation follows the code.
  const diskHint = ({ message }: Finding) => DISK_HINTS.find(([words]) => words.test(message))
  if (asJson) {
    const errors = findings.map(entry => ({ ...entry, hint: diskHint(entry)?.[1] ?? entry.hint }))
    console.log(JSON.stringify({ ...body, errors }, null, 2))
    return
  }
  // Without the stock hint, which says nothing that the message doesn't.
  const { errors, hint, englishHint, errorKey, params } = (error ?? {}) as Partial<Finding> & { errors?: unknown }
  const isListed = listOf(errors).length > 0
  // An error with a list leaves each finding its own hint. For a single error these fields replace
  // the finding's even when they are undefined, which is how the stock hint drops out.
  const own = isListed ? {} : { hint, englishHint, errorKey }
  const missing = isListed || speaksChinese() ? null : environmentFailure(error)
  for (const entry of distinctFindings(findings)) {
    const disk = diskHint(entry)
    const advice = disk && { hint: disk[1], englishHint: disk[2] }
    // Later spreads win, so the order is the rule: the error's params only fill a gap, and the
    // disk's advice beats every other hint. Without a disk error `advice` is undefined and adds
    // nothing.
    const advised = { params, ...entry, ...own, ...advice }
    // Disk advice goes before the catalogue's sentence, which would otherwise hide it.
    tell(missing && !disk ? `${missing.userMessage} (${missing.code})` : findingText(advised))
  }
  if (jobId) tell(say(`没有做完的作品留着，编号 ${jobId}。`, `The unfinished work is kept as ${jobId}.`))
}
