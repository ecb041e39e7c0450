// The quantities in a document's sentences, so that a film can show them and not only say them.
import { alignedCells, DOCUMENT_LIMITS, isPipeRow, numberOf, plainUnit } from "./document-lines.ts"
import { CURRENCY, ENGLISH_UNIT, englishUnit, MONEY_SCALE, moneyUnit } from "./english-units.ts"

export interface DocumentNumber {
  value: number
  unit: string
  /** As it is written, with its unit. */
  raw: string
  /** The beginning of its sentence: letters take more room than Chinese characters. */
  context: string
  /** Numbers of one sentence share it. */
  group: number
}

const UNITS = `个百分点 百分点 % ％ ‰ 万亿 亿元 万元 千元 亿 万 千 美元 元 毫秒 ms 秒 分钟 小时 天 周 个月 年 倍
人次 人 名 次 台 件 家 座 个 项 款 杯 毫升 mL ml 升 L 千克 kg 克 g 吨 公里 千米 km 厘米 cm 毫米 mm 米 m ℃ °C 度
TB GB MB KB Gbps Mbps kWh 千瓦 kW 瓦 W 赫兹 Hz 节点 核 帧 fps 条 页 字 步 级`.split(/\s/)

/** Thousands are also set apart by a blank. */
const NUMBER = String.raw`[+\-\u2212]?(?:\d{1,3}(?:,\d{3})+|\d{1,3}(?:[ \u00a0\u2009\u202f]\d{3}){1,4}(?!\d)|\d+)(?:\.\d+)?`
/** "m" alone would be false of "65 m²" and "80 km/h". */
const POWER_OR_RATE = `(?<=[A-Za-z])(?:[²³]|/[A-Za-z]+[²³]?)?`
const LONGEST_FIRST = UNITS.toSorted((a, b) => b.length - a.length).join("|")
const MONEY = String.raw`(?<![A-Za-z])(?<sign>[+\-\u2212]?)(?<currency>${CURRENCY})(?<sum>${NUMBER})(?:[ -]?(?<scale>${MONEY_SCALE})(?![A-Za-z]))?`
const COUNT = String.raw`(?<![\d.A-Za-z])(?<count>${NUMBER})(?:[\s-]?(?<noun>${ENGLISH_UNIT})|\s?(?<unit>(?:${LONGEST_FIRST})(?:${POWER_OR_RATE})?))(?![A-Za-z])`
// "$5亿" is a count in the Chinese way.
const QUANTITY = new RegExp(String.raw`${MONEY}(?!\d|[.,]\d|\s?[万亿千])|${COUNT}`, "g")
const YEAR = /^(?:19|20)\d\d$/
const WRAPPED_LENGTH = 20

type Quantity = Pick<DocumentNumber, "value" | "unit" | "raw">

function quantitiesIn(text: string): Quantity[] {
  return [...text.matchAll(QUANTITY)].flatMap(({ 0: raw, groups = {} }) => {
    const { sign, currency, sum, scale, count, noun, unit } = groups
    if (currency) return [{ raw, value: numberOf(sign + sum), unit: moneyUnit(currency, scale) }]
    if ((unit === "年" || noun) && YEAR.test(count)) return []
    return [{ raw, value: numberOf(count), unit: noun ? englishUnit(noun) : plainUnit(unit) }]
  })
}

/** Of a text that is nothing else. */
export const quantityOf = (text: string): Quantity | undefined => quantitiesIn(text).find(({ raw }) => raw === text)

export function extractNumbers(text: string, limit = DOCUMENT_LIMITS.numbers): DocumentNumber[] {
  const numbers: DocumentNumber[] = []
  for (const sentence of sentencesOf(text)) {
    const group = (numbers.at(-1)?.group ?? -1) + 1
    const context = sentence.slice(0, /\p{Script=Han}/u.test(sentence) ? 80 : 200)
    numbers.push(...quantitiesIn(sentence).map(quantity => ({ ...quantity, context, group })))
    if (numbers.length >= limit) break
  }
  return numbers.slice(0, limit)
}

/** Without the tables, which have readers of their own. */
function sentencesOf(text: string): string[] {
  const lines: string[] = []
  for (const line of text.split("\n")) {
    if (isPipeRow(line) || alignedCells(line).length >= 3) continue
    const last = lines.at(-1)?.trim() ?? ""
    const next = line.trim()
    const isWrapped = next && last.length > WRAPPED_LENGTH && !"。！？!?；;：:.".includes(last.slice(-1))
    const isHeading = HEADING.test(last) || HEADING.test(next)
    if (isWrapped && !isHeading) lines[lines.length - 1] = last + (WORD_END.test(last) ? " " : "") + next
    else lines.push(line)
  }
  return lines.flatMap(line => line.replace(HEADING, "").split(SENTENCE_END)).map(sentence => sentence.trim())
}

const HEADING = /^#{1,6}\s/
/** Chinese goes on without a space. */
const WORD_END = /[\p{Script=Latin}\d,.%)’”"'-]$/u
/** A full stop also ends "Dr." and stands in "3.4". */
const SENTENCE_END = /(?<=[。！？!?；;])|(?<=[\p{Ll}\d%)]{2}\.["”’)]?)\s+(?=["“(]?\p{Lu})/u
