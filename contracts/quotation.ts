// Somebody else's words, as they may stand in the page, in a note and in a prompt: one short line that shows all it holds.

const BREAKS = /[\s\p{Cc}\p{Zl}\p{Zp}]+/gu
/** Characters that turn the direction of a line, or hide a text in it. The two joiners belong to scripts and emoji. */
const UNSEEN = /(?![\u200c\u200d])\p{Cf}|[\u{e0100}-\u{e01ef}\u115f\u1160\u3164\uffa0\p{Cs}]/gu
const QUOTES = /["“”„‟«»‹›「」『』〝〞〟＂❝❞❠″`]/g

const LINE_LENGTH = 200

/** `most` counts code points. */
export function plainLine(value: unknown, most = LINE_LENGTH): string {
  // What is cut away anyway need not be searched: the text may be as long as its sender likes.
  const given = String(value ?? "").slice(0, most * 8)
  const text = [...given.replace(UNSEEN, "").replace(BREAKS, " ").trim()]
  return text.length > most ? `${text.slice(0, most - 1).join("")}…` : text.join("")
}

/** A line that no quotation mark of a text around it can end early. */
export const quotable = (value: unknown, most?: number) => plainLine(value, most).replace(QUOTES, "'")

export const quoted = (value: unknown, most?: number) => `“${quotable(value, most)}”`

const UNSEEN_IN_PATH = new RegExp(`${UNSEEN.source}|(?! )[\\s\\p{Cc}]| {2,}`, "gu")

/** A path that its reader is to judge: whole, with a number for each character that could disguise it. */
export const plainPath = (path: string) =>
  path.replace(UNSEEN_IN_PATH, unseen => Array.from(unseen, one => `\\u{${one.codePointAt(0)?.toString(16)}}`).join(""))
