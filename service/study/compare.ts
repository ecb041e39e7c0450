// A reference film beside one of our own projects, number by number.
import { cli, commandLine, type Measurements, readMeasurements, saveText, tableRow } from "./lib.ts"

const BEAT_ROWS = {
  beatCount: "字幕拍数",
  medianSeconds: "字幕中位时长（秒）",
  p90Seconds: "字幕 P90（秒）",
  maxSeconds: "字幕最长（秒）",
}
const BASIS =
  "口径：参考片是字幕带像素变化区间，包含片头、片尾与空白段；项目是已有字幕的显示时长。二者使用相同统计公式，但像素运动不等于语义换句。参考片不做 OCR，字数待人工仅计数。"

/**
 * Text or a missing value becomes the "to be measured" mark, which keeps words in the JSON files
 * out of the table.
 */
const shown = (value: unknown) => (Number.isFinite(value) ? String(value) : "待测")
const row = (label: string, reference: unknown, own?: unknown) => tableRow(label, shown(reference), shown(own))

/**
 * An entry without a finite threshold gives no rows, as its numbers couldn't be labelled. No
 * project value is passed, so the last column shows the mark for missing numbers.
 */
function cutRows({ threshold, count, burstCount, medianIntervalSeconds }: Record<string, unknown>): string[] {
  if (!Number.isFinite(threshold)) return []
  return [
    row(`切镜数（阈值 ${threshold}）`, count),
    row(`合并切镜事件（间隔 <0.4 秒；阈值 ${threshold}）`, burstCount),
    row(`相邻切镜间隔中位（秒；阈值 ${threshold}）`, medianIntervalSeconds),
  ]
}

export function compareMeasurements({ cuts, captions, beats }: Measurements = {}): string {
  const thresholds = cuts?.thresholds ?? []
  // A null entry has to be stopped here, because cutRows takes its argument apart and would fail
  // on null with a plain TypeError.
  if (!Array.isArray(thresholds) || thresholds.includes(null)) throw new Error("INVALID_STUDY_JSON")
  // One field name serves both columns, since the caption band and the project get their beat
  // numbers from the same statistics function.
  return [
    tableRow("指标", "参考片", "本项目"),
    tableRow("---", "---", "---"),
    ...Object.entries(BEAT_ROWS).map(([field, label]) => row(label, captions?.[field], beats?.[field])),
    row("字幕字数中位（含标点）", undefined, beats?.medianCharacters),
    ...thresholds.flatMap(cutRows),
    "",
    BASIS,
    `项目未计入的无时间条目：${shown(beats?.skippedUntimed)}；纯 sentences 无实际时间时不能推算时长。\n`,
  ].join("\n")
}

/**
 * Works from the saved files alone: cuts.json and captions.json must exist, beats.json may be
 * missing. Nothing is written if reading fails.
 */
export async function compareStudy(folder: string): Promise<string> {
  const text = compareMeasurements(await readMeasurements(folder))
  await saveText(folder, "comparison.md", text)
  return text
}

export const main = (args: string[]) => cli(() => compareStudy(commandLine(args, "compare <study-dir>").subject))
