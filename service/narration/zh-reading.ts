// Rewrites a Chinese sentence into the words that an engine is to read. Captions keep the text as it was written.
import { sha256 } from "../base/disk/digest.ts"
import { isInOtherScript } from "../providers/speech/other-scripts.ts"
import { readDigits } from "./zh-digits.ts"
import { digitByDigit, readZhNumber } from "./zh-numbers.ts"

export type Dictionary = Record<string, string>

export interface ZhReading {
  text: string
  /** Of the entries that matched in this very text. */
  dictionaryHash: string
  /** Whether it is read as Chinese. */
  active: boolean
  /** The rules' revision that changed how it is read; 1 for a text that has always been read like this. */
  revision: 1 | 2 | 3
}

const UNITS: Record<string, string> = { km: "公里", kg: "千克", ms: "毫秒", fps: "帧每秒", px: "像素", p: "匹" }
const UNIT = Object.keys(UNITS).join("|")
const BRANDS = /OpenAI|ChatGPT|iPhone|iPad|YouTube|NVIDIA|Wi-Fi/g
const CLASSIFIER =
  /^\s*(?:[个只份条本张位名块件匹辆棵颗双对座间家杯碗瓶支根把种句段步遍天岁周倍米斤元角]|厘米|毫米|千米|公里|千克|公斤|小时|分钟|秒钟|层(?!级))/
const DECIMAL = String.raw`[-−+]?\d+(?:\.\d+)?`
const NUMBER = String.raw`[-−+]?(?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+)?`
const RANGE = String.raw`\s*[~～–—-]\s*`

/** A word that stands for itself keeps its characters from being taken for part of another. */
// biome-ignore format: a table
const POLYPHONES: Record<string, string> = {
  重新: "崇新", 重复: "崇复", 重量: "仲量", 重要: "仲要", 银行: "银航", 行业: "航业", 行走: "型走", 行驶: "型驶",
  长大: "掌大", 长辈: "掌辈", 长度: "常度", 长短: "常短", 头发: "头髮", 理发: "理髮", 出发: "出发", 发现: "发现",
  朝代: "潮代", 朝廷: "潮廷", 朝霞: "招霞", 朝夕: "招夕", 得去: "得去", 得做: "得做", 跑得快: "跑的快", 走得慢: "走的慢",
  慢慢地: "慢慢的", 轻轻地: "轻轻的", 目的: "目的", 的确: "的确", 头数: "头树",
}
/** Neighbours that show the word to straddle a longer one. */
const GUARDS: Record<string, { before: RegExp; after: RegExp }> = {
  长大: { before: /[波身体全周延时线边臂腿擅特专漫冗细修狭悠绵很太更较最过超拉变加]$/, after: /^[于约]/ },
  头数: { before: /[从再重]$/, after: /^[一起到了着过遍]/ },
}

const WIDE_COMMA = "，"
const BETWEEN_NUMBERS = /(?<=\d)，(?=\d)/

const all = (source: string) => new RegExp(source, "g")

/** Nothing more: a full compatibility form would turn squared and circled signs into digits. */
export const foldWidth = (text: string) =>
  text.replace(/[\uff01-\uff5e]/g, wide => String.fromCharCode(wide.charCodeAt(0) - 0xfee0)).replaceAll("\u3000", " ")

function isChinese(text: string): boolean {
  if (/\p{sc=Han}/u.test(text) || !/[a-z]/i.test(text) || /^[A-Z\s/.-]+$/.test(text)) return true
  return new RegExp(String.raw`^[\d\s.+%~～:/-]+(?:${UNIT})\s*$`, "i").test(text)
}

export function normalizeZh(written: string, dictionary: Dictionary = {}): ZhReading {
  if (!isChinese(written)) return { text: written, dictionaryHash: sha256("[]"), active: false, revision: 1 }
  const { protect, restore } = createShelter([written, ...Object.values(dictionary)])
  const matched = new Set<string>()
  const words = Object.keys(dictionary).sort((a, b) => b.length - a.length || a.localeCompare(b))
  const anyWord = all(words.map(word => word.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")).join("|") || "(?!)")

  // Folding makes these marks look like parts of an address, so they are noted where they stand.
  // Folding a sentence's comma between two numbers would make them one: "100，200".
  const folded = written.split(BETWEEN_NUMBERS).map(foldWidth).join(WIDE_COMMA)
  const isAddress = new Array<boolean>(folded.length).fill(false)
  for (const { 0: address, index } of folded.matchAll(/https?:\/\//g)) {
    const length = written.slice(index + address.length).search(/[\s，。！？]|$/)
    isAddress.fill(true, index, index + address.length + length)
  }
  const plain = (from: number, to: number) => {
    let text = ""
    for (let start = from, end = from; start < to; start = end) {
      while (end < to && isAddress[end] === isAddress[start]) end++
      text += isAddress[start] ? protect(folded.slice(start, end)) : folded.slice(start, end).replace(BRANDS, protect)
    }
    return text
  }
  let text = ""
  let done = 0
  for (const { 0: word, index } of folded.matchAll(anyWord)) {
    matched.add(word)
    text += plain(done, index) + protect(dictionary[word])
    done = index + word.length
  }
  text += plain(done, folded.length)

  const read = (marked: string) => {
    const reading = { revised: false }
    const amounts = readAmounts(readTimes(marked), reading)
      .replace(/\b[A-Z]{2,}\b/g, letters => [...letters].join(" "))
      .replace(/\b[A-Za-z]+-\d+\b/g, name => protect(digitByDigit(name.replace("-", " "))))
    const spoken = hintPolyphones(readSigns(readNumbers(amounts, reading)), reading)
    return { text: restore(spoken), revised: reading.revised }
  }
  // A sentence that was recorded by the earlier rules keeps its recording unless it is read otherwise now.
  const earlier = read(text.replaceAll(WIDE_COMMA, ","))
  const apart = text.replaceAll(WIDE_COMMA, protect(","))
  const now = isInOtherScript(written) ? restore(apart) : read(readDigits(apart)).text
  const revision = now !== earlier.text ? 3 : earlier.revised ? 2 : 1
  const pairs = [...matched].sort().map(word => [word, dictionary[word]])
  return { text: now, dictionaryHash: sha256(JSON.stringify(pairs)), active: true, revision }
}

/** Pieces that no later rule may touch are replaced by tokens that no text can be taken for. */
function createShelter(texts: string[]) {
  let marker = "\ue000"
  while (texts.some(text => text.includes(marker))) marker += "\ue000"
  const pieces: string[] = []
  // The closing sign keeps the marker of a token apart from the user's own characters beside it.
  return {
    protect: (piece: string) => `\ue002${marker}${"\ue001".repeat(pieces.push(piece))}${marker}\ue002`,
    restore: (text: string) =>
      text.replace(all(`\ue002${marker}(\ue001+)${marker}\ue002`), (_, n) => pieces[n.length - 1]),
  }
}

function readTimes(text: string): string {
  return text
    .replace(/((?:电话|手机|编号|订单号|邮编|序号)\s*:?\s*\+?)(\d(?:[\d -]*\d)?)/g, (_, label, digits) => {
      return label + digitByDigit(digits).replaceAll("-", "，")
    })
    .replace(/(?<!\d)(\d{4})[-/](\d{1,2})[-/](\d{1,2})(?!\d)/g, (_, year, month, day) => {
      return `${digitByDigit(year)}年${readZhNumber(month)}月${readZhNumber(day)}日`
    })
    .replace(/(?<![\d.])(\d{4})\s*年/g, (_, year) => `${digitByDigit(year)}年`)
    .replace(/(?<!\d)(\d{1,2}):(\d{2})(?::(\d{2}))?(?!\d)/g, (_, hour, minutes: string, seconds?: string) => {
      const full = seconds ? "零分" : "整"
      const past = minutes === "00" ? full : `${minutes[0] === "0" ? "零" : ""}${readZhNumber(minutes)}分`
      return `${readZhNumber(hour)}点${past}${seconds ? `${readZhNumber(seconds)}秒` : ""}`
    })
}

function readAmounts(text: string, reading: { revised: boolean }): string {
  return text
    .replace(all(`(${DECIMAL})%?${RANGE}(${DECIMAL})%`), "$1%到$2%")
    .replace(all(String.raw`(${NUMBER})\s*%`), (_, number: string) => {
      return `${/^[-−]/.test(number) ? "负" : ""}百分之${readZhNumber(number.replace(/^[-−]/, ""))}`
    })
    .replace(all(String.raw`(\d)${RANGE}(?=[-−+]?\d)`), "$1到")
    .replace(/(?<![A-Za-z\d.])(\d{3,4})[pP]\b/g, (_, lines) => `${digitByDigit(lines)}P`)
    .replace(all(String.raw`(${NUMBER})\s*(${UNIT})\b`), (_, number: string, unit: string) => {
      const isPair = number === "2" && (unit === "km" || unit === "kg")
      reading.revised ||= isPair
      return (isPair ? "两" : readZhNumber(number)) + UNITS[unit]
    })
}

function readNumbers(text: string, reading: { revised: boolean }): string {
  return text.replace(all(NUMBER), (number, at: number) => {
    const isPair = number === "2" && !/[第\d.]/.test(text[at - 1] ?? "") && CLASSIFIER.test(text.slice(at + 1))
    reading.revised ||= isPair
    return isPair ? "两" : readZhNumber(number)
  })
}

function readSigns(text: string): string {
  return text
    .replace(/(公里|千克)\/s\b/g, "每秒$1")
    .replace(/公里\/h\b/g, "公里每小时")
    .replaceAll("/", "斜杠")
    .replace(/(?<=\w)-(?=\w)/g, " ")
}

function hintPolyphones(text: string, reading: { revised: boolean }): string {
  return text.replace(all(Object.keys(POLYPHONES).join("|")), (word, at: number) => {
    const guard = GUARDS[word]
    if (guard?.before.test(text.slice(0, at)) || guard?.after.test(text.slice(at + word.length))) return word
    reading.revised ||= word === "头数"
    return POLYPHONES[word]
  })
}
