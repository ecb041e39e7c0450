// Languages that are written with neither Chinese nor Latin letters.

type Reader = { letters: RegExp; language: string; sign?: RegExp }
const reader = (script: string, language: string, sign?: RegExp): Reader => {
  return { letters: new RegExp(String.raw`\p{sc=${script}}`, "u"), language, sign }
}

/** The first that fits: a language with letters of its own stands before the one that most readers of a script speak. */
const READERS: Reader[] = [
  reader("Cyrillic", "uk", /[іїєґ]/i),
  reader("Cyrillic", "ru"),
  reader("Arabic", "ur", /[ٹڈڑںے]/),
  reader("Arabic", "fa", /[پچژگ]/),
  reader("Arabic", "ar"),
  reader("Hiragana", "ja"),
  reader("Katakana", "ja"),
  reader("Hangul", "ko"),
  reader("Hebrew", "he"),
  // A single letter is a formula's.
  reader("Greek", "el", /\p{sc=Greek}{2}/u),
  reader("Devanagari", "hi"),
  reader("Bengali", "bn"),
  reader("Gurmukhi", "pa"),
  reader("Gujarati", "gu"),
  reader("Tamil", "ta"),
  reader("Telugu", "te"),
  reader("Kannada", "kn"),
  reader("Malayalam", "ml"),
  reader("Sinhala", "si"),
  reader("Thai", "th"),
  reader("Myanmar", "my"),
  reader("Georgian", "ka"),
  reader("Armenian", "hy"),
  reader("Ethiopic", "am"),
]

/** None for Chinese and Latin letters, and for those that a text of any language may hold. */
export const languageOfLetter = (letter: string, text: string): string | undefined =>
  READERS.find(({ letters, sign }) => letters.test(letter) && (!sign || sign.test(text)))?.language

const QUOTED = /[“「『《].*?[”」』》]/gu

/** A Chinese sentence may quote another language. */
function ownWords(text: string): string {
  const own = text.replace(QUOTED, "")
  return /\p{L}/u.test(own) ? own : text
}

/** Its Chinese characters are then Japanese ones. Chinese names borrow the one sign の. */
export const isJapanese = (text: string): boolean =>
  /[\p{sc=Hiragana}\p{sc=Katakana}]/u.test(ownWords(text).replaceAll("の", ""))

export function isInOtherScript(text: string): boolean {
  const letters = ownWords(text).match(/\p{L}/gu) ?? []
  const others = letters.filter(letter => languageOfLetter(letter, text)).length
  return isJapanese(text) || others > letters.filter(letter => /\p{sc=Han}/u.test(letter)).length
}
