/*
 * Tells what a work shows at a given second: the scene, the sentence, the files behind them and,
 * if asked, a drawn frame. The second is validated before the work is looked up. Without a frame,
 * `placeOnly` tries to answer from the timeline; where it returns null, or a frame is wanted,
 * `previewJobAt` answers instead. Either result goes to `describe` for the text and into the body.
 */
import { join } from "node:path"
import { refusal } from "../contracts/failure.ts"
import { currentProject } from "../service/opening/current-project.ts"
import { previewJobAt, previewOpenJobAt } from "../service/render/stills/preview-frames.ts"
import { locateJob } from "../service/render/timeline/locate.ts"
import { getJob, jobPath } from "../service/workspace/jobs/job-store.ts"
import { warningLines } from "./findings.ts"
import { say, shownSeconds, speaksChinese } from "./language.ts"
import { PATIENCE_MS } from "./open/outcome.ts"
import { wrongUsage } from "./usage.ts"
import { namedWork } from "./workspace-file.ts"

export async function locateSecond(name: string, second: string, captureFrame: boolean) {
  // `Number("")` and `Number("  ")` are 0, so a blank operand would pass for the start of the
  // film; it is made NaN and refused below. `Infinity` fails the same test.
  const atSeconds = second.trim() ? Number(second) : Number.NaN
  if (!Number.isFinite(atSeconds))
    throw wrongUsage(`秒数须为数字，不能是 ${second}。`, `“${second}” is not a number of seconds.`)
  const moment = { jobId: await namedWork(name), atSeconds }
  // An own work says when its code has changed since; a project's picture would pass for that of its sources.
  const { warning } = captureFrame ? await currentProject(moment.jobId, PATIENCE_MS) : {}
  // Null means that the place is still to be found, and the `??` below then falls through to
  // `previewJobAt`.
  const place = captureFrame ? null : await placeOnly(moment)
  const found = place ?? (await previewJobAt({ ...moment, captureFrame }))
  const body = warning ? { ...found, warnings: [warning] } : found
  // Only code and message are passed on to be worded; the body keeps the whole warning.
  const notes = warning ? warningLines([{ code: warning.code, message: warning.message }]) : []
  return { body, text: [describe(found), ...notes].join("\n") }
}

/** A work's own second is found without drawing it. Null for works that were opened in place. */
async function placeOnly({ jobId, atSeconds }: { jobId: string; atSeconds: number }) {
  const dir = jobPath(jobId)
  // Only whether there is a result matters here; it isn't used, since the caller asks
  // `previewJobAt` for the answer.
  if (await previewOpenJobAt(await getJob(jobId), { jobId, atSeconds, dir })) return null
  const { located } = await locateJob(jobId, atSeconds)
  const { outOfRange, editable = {} } = located
  // A second outside the film is refused rather than moved to the nearest one, and the error
  // carries the largest that is allowed.
  if (outOfRange) {
    const params = { max: outOfRange.max }
    throw refusal("PREVIEW_SECOND_OUTSIDE", { code: "PREVIEW_TIME", path: "atSeconds", params })
  }
  // The located files are relative to the work's folder. They are joined to it here and replace
  // the relative ones in the result, because `editable` comes after the spread.
  const files = Object.entries(editable).map(([part, file]) => [part, join(dir, file)])
  return { ok: true, jobId, ...located, editable: Object.fromEntries(files) }
}

/** What is printed of a located second, of whichever kind of work. */
type Place = {
  seconds: number
  scene?: { index: number; id: string; title?: string } | null
  sentence?: { text: string } | null
  inOutro?: unknown
  editable?: Record<string, string>
  sourceFile?: string | null
  framePath?: string | null
  changedSinceRender?: boolean
  note?: string
  diagnostics?: { message: string }[]
}

/**
 * Lines that don't apply are falsy and are filtered out at the end. The index counts from 0, so
 * index 0 prints as "Scene 1". A source file is named only if there are no editable files.
 */
function describe({ seconds, scene, sentence, inOutro, editable = {}, ...rest }: Place): string {
  const { framePath, note, diagnostics = [] } = rest
  const names: Record<string, string> = { storyboard: say("分镜：", "Storyboard: "), code: say("代码：", "Code: ") }
  const lines = [
    shownSeconds(seconds) + say(" 秒", " s"),
    scene && say(`第 ${scene.index + 1} 幕：`, `Scene ${scene.index + 1}: `) + (scene.title || scene.id),
    inOutro && say("片尾", "Outro"),
    sentence && say("旁白：", "Narration: ") + sentence.text,
    ...Object.entries(editable).map(([part, file]) => `${names[part] ?? `${part}: `}${file}`),
    !Object.keys(editable).length && rest.sourceFile && say("文件：", "File: ") + rest.sourceFile,
    framePath && say("画面：", "Frame: ") + framePath,
    rest.changedSinceRender && !speaksChinese()
      ? "This scene's code has changed since it was compiled; the frame is of the earlier version."
      : note,
    ...diagnostics.map(finding => say("错误：", "Error: ") + finding.message),
  ]
  return lines.filter(Boolean).join("\n")
}
