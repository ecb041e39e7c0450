// The numbers of a study as the report prints them. Nothing of its files gets through but finite numbers.

import { type Fields, fieldsOf, isFiniteNumber, listOf } from "../../contracts/values.ts"
import type { Measurements } from "./lib.ts"

type Row = [label: string, value: string]

const NONE = "—"
const MOST_THRESHOLDS = 8
const MOST_BINS = 40

/**
 * The list is shortened before callers filter it, so an unusable entry still takes up one of the
 * places.
 */
const firstOf = (list: unknown, most: number) => listOf(list).slice(0, most).map(fieldsOf)

/**
 * Converting back to a number drops trailing zeros: 2 prints as "2", not "2.00". Thresholds ask
 * for four places, as 0.035 would otherwise lose its last digit.
 */
const decimal = (value: unknown, places = 2) => (isFiniteNumber(value) ? String(Number(value.toFixed(places))) : NONE)
const seconds = (value: unknown) => (isFiniteNumber(value) ? `${decimal(value)} 秒` : NONE)
/**
 * A negative number can't be a count and becomes a dash, like text or a missing value.
 */
const count = (value: unknown) => (isFiniteNumber(value) && value >= 0 ? String(Math.round(value)) : NONE)

/**
 * The band is shown whole or not at all: one bad value turns all four into a dash.
 */
function bandText(band: Fields): string {
  const values = [band.x, band.y, band.width, band.height]
  return values.every(isFiniteNumber) ? values.map(value => decimal(value, 0)).join(" : ") : NONE
}

/**
 * Bins of 1 to 1.5 seconds with two beats and 4 to 4.5 with one print as "1–1.5 秒：2；4–4.5 秒：1".
 * Incomplete bins are left out, and if none remain the empty text gives way to a dash.
 */
function distribution(histogram: unknown): string {
  const bins = firstOf(histogram, MOST_BINS).filter(bin =>
    [bin.fromSeconds, bin.toSeconds, bin.count].every(isFiniteNumber),
  )
  return (
    bins.map(bin => `${decimal(bin.fromSeconds)}–${decimal(bin.toSeconds)} 秒：${count(bin.count)}`).join("；") || NONE
  )
}

const beatsText = (beats: Fields) =>
  `${count(beats.beatCount)} 拍；中位 ${seconds(beats.medianSeconds)}；P90 ${seconds(beats.p90Seconds)}；最长 ${seconds(beats.maxSeconds)}`

/**
 * The burst part appears only when the record holds a burst count, and the window inside it only
 * when that is known too. A record with nothing but a threshold still gives a row, with dashes.
 */
function cutRow(cut: Fields): Row {
  const window = isFiniteNumber(cut.burstDebounceSeconds) ? ` ${decimal(cut.burstDebounceSeconds)} 秒内` : ""
  const bursts = isFiniteNumber(cut.burstCount) ? `；合并${window}连续命中后 ${count(cut.burstCount)} 簇` : ""
  const value = `原始命中 ${count(cut.count)} 处${bursts}；原始检测点间隔中位 ${seconds(cut.medianIntervalSeconds)}`
  return [`切镜检测（阈值 ${decimal(cut.threshold, 4)}）`, value]
}

const projectRows = (beats: Fields): Row[] => [
  ["本项目节拍", beatsText(beats)],
  ["本项目节拍文字量", `中位 ${decimal(beats.medianCharacters)} 字；跳过 ${count(beats.skippedUntimed)} 条未定时项`],
  ["本项目拍长分布", distribution(beats.histogram)],
]

export function measurementRows({ cuts, captions, beats }: Measurements): Row[] {
  // A threshold labels its row, so entries without a finite one are dropped. If none are left, a
  // single row with a dash shows that the cuts weren't measured.
  const measured = firstOf(cuts?.thresholds, MOST_THRESHOLDS).filter(cut => isFiniteNumber(cut.threshold))
  const cutRows: Row[] = measured.length ? measured.map(cutRow) : [["切镜检测", NONE]]
  const { band, fps, diff, debounceSeconds, histogram } = captions ?? {}
  // The length comes from the first record that holds a finite one, with cuts before captions. The
  // project's rows are left out for both null and undefined; an empty record would still get them,
  // filled with dashes.
  return [
    ["总时长", seconds([cuts, captions, beats].map(record => record?.durationSeconds).find(isFiniteNumber))],
    ...cutRows,
    ["字幕观察带（x : y : width : height）", bandText(fieldsOf(band))],
    ["字幕观察参数", `${decimal(fps)} 帧/秒；差分阈值 ${decimal(diff, 4)}；去抖 ${seconds(debounceSeconds)}`],
    ["字幕带变化拍", beatsText(fieldsOf(captions))],
    ["字幕带拍长分布", distribution(histogram)],
    ...(beats == null ? [] : projectRows(beats)),
  ]
}
