// A whole study of one reference film. One step follows the other: only one video is decoded at a time.
import { readProjectBeats } from "./beats.ts"
import { measureCaptions } from "./captions.ts"
import { compareStudy } from "./compare.ts"
import { measureCuts } from "./cuts.ts"
import { cli, commandLine, round, saveJson, studyDirectory } from "./lib.ts"
import { writeReport } from "./report.ts"
import { makeSheet } from "./sheet.ts"

type StudyOptions = { name?: string; project?: string; thresholds?: string | number[] } & Partial<
  Record<"band" | "fps" | "diff" | "every" | "cols", unknown>
>

const OPTIONS = ["band", "name", "project", "thresholds", "fps", "diff", "every", "cols"]
const NEXT_STEPS =
  "30 分钟流程下一步：本机看 sheet（5 分钟）→ 填论证/关系/延续三条线（7 分钟）→ 勾选九种排布与三层文字（4 分钟）→ 对照原语填缺口（5 分钟）→ 写任务卡并做隐私检查（4 分钟）。预留测量 5 分钟；超时如实记录。"

const secondsSince = (start: number) => round((performance.now() - start) / 1000)

/**
 * The clock starts before the step is called, so work that it does before its first await is
 * counted too. A failing step passes its error on and gives no time.
 */
async function timed<Result>(step: () => Promise<Result>): Promise<[Result, number]> {
  const start = performance.now()
  return [await step(), secondsSince(start)]
}

/**
 * Each step saves its result before the next begins, so a failure later on leaves the earlier
 * files in the folder. The folder is prepared first, and a bad name is refused before the film is
 * decoded.
 */
export async function study(video: string, options: StudyOptions = {}) {
  const { name, project, thresholds, band, fps, diff, every, cols } = options
  const directory = await studyDirectory(name)
  const [startedAt, start] = [new Date().toISOString(), performance.now()]
  const [cuts, cutsSeconds] = await timed(() => measureCuts(video, thresholds))
  await saveJson(directory, "cuts.json", cuts)
  const [captions, captionsSeconds] = await timed(() => measureCaptions(video, band, fps, diff))
  await saveJson(directory, "captions.json", captions)
  // The sheet step gets the prepared directory and saves its own sheet.json there, which is why no
  // save follows.
  const [sheet, sheetSeconds] = await timed(() => makeSheet(video, { every, cols, directory }))
  // Without a project a null is written, so beats from an earlier study under the same name don't
  // end up in this comparison.
  await saveJson(directory, "beats.json", project ? await readProjectBeats(project) : null)
  // Both documents are made from the saved JSON files, not from the values held here. This must
  // therefore stay behind the three saves above.
  const [, reportSeconds] = await timed(() => compareStudy(directory).then(() => writeReport(directory)))
  // The total also covers reading the project and saving files, which have no entry of their own,
  // so it can exceed the sum of the steps. Writing timings.json comes after it and isn't counted.
  const totalSeconds = secondsSince(start)
  const timings = { startedAt, cutsSeconds, captionsSeconds, sheetSeconds, reportSeconds, totalSeconds }
  await saveJson(directory, "timings.json", timings)
  return { cuts, captions, sheet, timings }
}

export const main = (args: string[]) =>
  cli(async () => {
    const usage = "study <video> --band x:y:w:h --name neutral-id [--project project.json]"
    const { subject, options } = commandLine(args, usage, OPTIONS)
    const { captions, timings } = await study(subject, options)
    // The data directory and the chosen name are printed as placeholders, so the message shows
    // neither.
    return `测量与六节报告已写入 <数据目录>/study/<所选名>/；耗时 ${timings.totalSeconds} 秒。
字幕变化 ${captions.beatCount} 拍，中位 ${captions.medianSeconds} 秒。
${NEXT_STEPS}\n`
  })
