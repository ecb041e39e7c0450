// The text of an SVG picture, read once from left to right.
import { refusal } from "../../contracts/failure.ts"
import type { Size } from "./asset-rules.ts"

/**
 * An attribute without a value has an empty `value` and `isQuoted` false.
 */
export type Attribute = { name: string; value: string; isQuoted: boolean }
/**
 * `isEmpty` is true for `<g/>`. No close token follows such a tag, so a reader must not count it
 * as open.
 */
export type OpeningTag = { type: "open"; name: string; attributes: Attribute[]; isEmpty: boolean }
type Token = OpeningTag | { type: "close"; name: string } | { type: "text"; text: string }

/**
 * These patterns are sticky: they match at `lastIndex` or not at all. They are shared by all
 * generators, which works because `take` sets `lastIndex` before every use.
 */
const IGNORED = /<!--.*?-->|<\?.*?\?>/sy
const CDATA = /<!\[CDATA\[(.*?)\]\]>/isy
const TEXT = /[^<]+/y
const CLOSING = /<\/([\w:.-]+)\s*>/y
const OPENING = /<([\w:.-]+)/y
/**
 * White space must come before each name. The unquoted value stops short of a closing slash, so
 * `x=1/>` gives 1 and leaves `/>` for TAG_END.
 */
const ATTRIBUTE = /\s+([^\s=/<>"']+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'<>]+?)(?=\s|\/?>)))?/y
const TAG_END = /\s*(\/?)>/y

const NAMED: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'" }

/**
 * `String.fromCodePoint` throws above 0x10ffff, so the range is checked first.
 */
export const characterOf = (code: number): string =>
  code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : "\ufffd"

/**
 * One pass only: `&amp;lt;` becomes `&lt;` and is not decoded again. Unknown entities stay as
 * written.
 */
function decode(text: string): string {
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|(amp|lt|gt|quot|apos));/gi, (_, hexadecimal, decimal, name) =>
    name ? NAMED[name.toLowerCase()] : characterOf(hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal)),
  )
}

/** Texts and values come decoded; comments and processing instructions do not come at all. */
export function* svgTokens(text: string): Generator<Token> {
  let at = 0
  // A failed match leaves `at` where it was, so the next pattern can be tried at the same place.
  function take(pattern: RegExp): RegExpExecArray | null {
    pattern.lastIndex = at
    const found = pattern.exec(text)
    if (found) at = pattern.lastIndex
    return found
  }
  function need(pattern: RegExp): string {
    const found = take(pattern)
    if (!found) throw refusal("SVG_SYNTAX_INVALID")
    return found[1]
  }
  function next(): Token {
    // The order matters. Whatever is not text starts with `<`, and what neither CDATA nor a
    // closing tag claims must be an opening tag. So `< 2` ends in a refusal.
    const characters = take(TEXT)
    if (characters) return { type: "text", text: decode(characters[0]) }
    const section = take(CDATA)
    if (section) return { type: "text", text: section[1] }
    if (text[at + 1] === "/") return { type: "close", name: need(CLOSING) }
    const name = need(OPENING)
    const attributes: Attribute[] = []
    for (let found = take(ATTRIBUTE); found; found = take(ATTRIBUTE)) {
      const quoted = found[2] ?? found[3]
      attributes.push({ name: found[1], value: decode(quoted ?? found[4] ?? ""), isQuoted: quoted !== undefined })
    }
    return { type: "open", name, attributes, isEmpty: need(TAG_END) === "/" }
  }
  // `next` either moves `at` forward or throws, so the loop ends. An unclosed comment is not
  // ignored but reaches `next`, which refuses it.
  while (at < text.length) if (!take(IGNORED)) yield next()
}

/** In whole pixels: as the root says, else as its view box says, else 512. */
export function svgSize({ attributes }: OpeningTag): Size {
  const attribute = (wanted: string) =>
    attributes.find(({ name, isQuoted }) => isQuoted && name.toLowerCase() === wanted)?.value.trim() ?? ""
  const box = attribute("viewbox")
    .split(/[\s,]+/)
    .map(Number)
  const side = (name: string, place: number) => {
    // An unusable length such as `100%` becomes NaN, which is not above 0, so the view box is
    // asked next.
    const choices = [Number(/^([\d.]+)(?:px)?$/.exec(attribute(name))?.[1]), box.length === 4 ? box[place] : 0]
    return Math.max(1, Math.round(choices.find(length => length > 0) ?? 512))
  }
  return { width: side("width", 2), height: side("height", 3) }
}
