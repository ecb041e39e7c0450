// What a film says and shows between its chapters, in its own language.
import { chineseNumber } from "./chinese-number.ts"

/** The words of one language. `further` are the titles of a chapter's other sections. */
export type ChapterWords = {
  /** Of a chapter that is only a run of paragraphs. */
  part(index: number): string
  kicker(index: number, count: number): string
  spoken(index: number, title: string, further: string[]): string
  subtitle(further: string[]): string
}

const chinese: ChapterWords = {
  part: index => `第${chineseNumber(index)}部分`,
  kicker: (index, count) => `第 ${index} / ${count} 章`,
  spoken: (index, title, further) =>
    `第${chineseNumber(index)}章，${title}。${further.length ? `这一章还会讲到${further.join("、")}。` : ""}`,
  subtitle: further => `还将讲到：${further.join("、")}`,
}

const english: ChapterWords = {
  part: index => `Part ${index}`,
  kicker: (index, count) => `Chapter ${index} of ${count}`,
  spoken: (index, title, further) =>
    `Chapter ${index}: ${ended(title)}${further.length ? ` It also covers ${ended(listed(further))}` : ""}`,
  subtitle: further => `Also: ${further.join(", ")}`,
}

/** Without a word of its own, for every other language. */
const plain: ChapterWords = {
  part: index => String(index),
  kicker: (index, count) => `${index} / ${count}`,
  spoken: (_, title) => ended(title),
  subtitle: further => further.join(" · "),
}

const ended = (text: string) => (/[.!?…。！？]$/.test(text) ? text : `${text}.`)
const listed = (titles: string[]) => titles.join(", ").replace(/, ([^,]*)$/, titles.length > 1 ? " and $1" : ", $1")

const ENGLISH = /^(?:the|and|of|to|is|are|that|with|for|was|it)$/i

export function chapterWords(text: string): ChapterWords {
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0
  const [han, latin] = [count(/\p{Script=Han}/gu), count(/\p{Script=Latin}/gu)]
  if (count(/[\p{Script=Hiragana}\p{Script=Katakana}]/gu) > han / 4) return plain
  // A Han character says about as much as three letters.
  if (han * 3 >= latin) return han || !/\p{L}/u.test(text) ? chinese : plain
  const words = text.match(/\p{L}+/gu) ?? []
  return words.filter(word => ENGLISH.test(word)).length > words.length / 20 ? english : plain
}

/** Twice as long as in Chinese, and never within a word, when it is written in letters. */
export function shortened(text: string, length: number, longest = Infinity): string {
  const isLettered = !/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text)
  const limit = Math.min(longest, isLettered ? length * 2 : length)
  if (text.length <= limit) return text
  const cut = text.slice(0, limit)
  return isLettered && /\S/.test(text[limit]) ? cut.replace(/(?<=\S)[\s,;:–—-]+\S*$/, "") : cut.trimEnd()
}
