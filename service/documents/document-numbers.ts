// The quantities in a document's sentences, so that a film can show them and not only say them.
import { alignedCells, DOCUMENT_LIMITS, isPipeRow, numberOf, plainUnit } from "./document-lines.ts"

export interface DocumentNumber {
  value: number
  unit: string
  /** As it is written, with its unit. */
  raw: string
  /** The beginning of its sentence. */
  context: string
  /** Numbers of one sentence share it. */
  group: number
}

export const UNITS = `个百分点 百分点 % ％ ‰ 万亿 亿元 万元 千元 亿 万 千 美元 元 毫秒 ms 秒 分钟 小时 天 周 个月 年 倍
人次 人 名 次 台 件 家 座 个 项 款 杯 毫升 mL ml 升 L 千克 kg 克 g 吨 公里 千米 km 厘米 cm 毫米 mm 米 m ℃ °C 度
TB GB MB KB Gbps Mbps kWh 千瓦 kW 瓦 W 赫兹 Hz 节点 核 帧 fps 条 页 字 步 级`.split(/\s/)

const NUMBER = String.raw`[+\-\u2212]?(?:\d{1,3}(?:,\d{3})+|\d+)(?:\.\d+)?`
const LONGEST_FIRST = UNITS.toSorted((a, b) => b.length - a.length).join("|")
const QUANTITY = new RegExp(String.raw`(?<![\d.A-Za-z])(${NUMBER})\s?(${LONGEST_FIRST})(?![A-Za-z])`, "g")
const YEAR = /^(?:19|20)\d\d$/
const WRAPPED_LENGTH = 20

export function extractNumbers(text: string, limit = DOCUMENT_LIMITS.numbers): DocumentNumber[] {
  const numbers: DocumentNumber[] = []
  for (const sentence of sentencesOf(text)) {
    const group = (numbers.at(-1)?.group ?? -1) + 1
    for (const [raw, digits, unit] of sentence.matchAll(QUANTITY)) {
      if (numbers.length >= limit) return numbers
      if (unit === "年" && YEAR.test(digits)) continue
      numbers.push({ value: numberOf(digits), unit: plainUnit(unit), raw, context: sentence.slice(0, 80), group })
    }
  }
  return numbers
}

/** Without the tables, which have readers of their own. */
function sentencesOf(text: string): string[] {
  const lines: string[] = []
  for (const line of text.split("\n")) {
    if (isPipeRow(line) || alignedCells(line).length >= 3) continue
    const last = lines.at(-1)?.trim() ?? ""
    const isWrapped = line.trim() && last.length > WRAPPED_LENGTH && !"。！？!?；;：:".includes(last.slice(-1))
    if (isWrapped) lines[lines.length - 1] = last + line.trim()
    else lines.push(line)
  }
  return lines.flatMap(line => line.split(/(?<=[。！？!?；;])/)).map(sentence => sentence.trim())
}
