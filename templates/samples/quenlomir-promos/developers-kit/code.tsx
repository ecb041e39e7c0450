// Code as the film sets it: coloured by its tokens, and typed behind a cursor.
import { clamp } from "@quenlomir/scene"
import type { CSSProperties } from "react"
import { css, mix, type Pal, place, type RGB } from "./clock.tsx"

/** Each system has one of these, and a character of all of them is 0.602 em wide. */
export const MONO = 'Menlo, "DejaVu Sans Mono", "Lucida Console", "Noto Sans CJK SC", "Microsoft YaHei", monospace'
/**
 * Without a g flag, test starts afresh at each call and keeps no position from one character to
 * the next.
 */
const WIDE = /[\u1100-\u115f\u2e80-\ua4cf\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe4f\uff00-\uff60\uffe0-\uffe6]/

/** What a character takes of its size. */
export const cw = (char: string) => (WIDE.test(char) ? 1 : 0.602)
/**
 * Spreads by code point, so a surrogate pair counts once. "a太" is 0.602 + 1 = 1.602 em; times the
 * font size, that is its width in pixels.
 */
export const emWidth = (text: string) => [...text].reduce((sum, char) => sum + cw(char), 0)

const KEYWORDS = "const|let|return|export|default|function|import|from|for|of|if|new|type"
/**
 * The first alternative that fits wins, so their order matters: a keyword is tried before a name,
 * which would take the same letters, and a sign comes last because it takes whatever single
 * character is left, such as a quote that is not closed. `r={1}` splits into name, sign, sign,
 * number, sign. No character of a line is skipped, and the colours per character depend on that.
 */
const TOKEN = new RegExp(
  [
    String.raw`(?<comment>\/\/.*)`,
    '(?<string>"[^"]*"|“[^”]*”|`[^`]*`)',
    String.raw`(?<tag><\/?[A-Za-z][\w.]*|\/>)`,
    `(?<keyword>\\b(?:${KEYWORDS})\\b)`,
    String.raw`(?<number>\b\d[\w.]*)`,
    String.raw`(?<name>[\p{L}\w$]+|\s+)`,
    "(?<sign>.)",
  ].join("|"),
  "gu",
)

/**
 * The groups hold every name of the pattern, with undefined for the alternatives not taken, so the
 * one defined group is the kind.
 */
export const tokenize = (line: string) =>
  [...line.matchAll(TOKEN)].map(({ 0: text, groups = {} }) => ({
    text,
    kind: Object.keys(groups).find(kind => groups[kind] !== undefined)!,
  }))

function tokenTone(kind: string, pal: Pal): RGB {
  if (kind === "comment") return pal.muted
  if (kind === "string" || kind === "number") return pal.accent
  if (kind === "keyword") return mix(pal.accent, pal.muted, 0.55)
  if (kind === "sign") return mix(pal.text, pal.muted, 0.7)
  return kind === "tag" ? mix(pal.text, pal.accent, 0.45) : pal.text
}

const tokColor = (kind: string, pal: Pal) => css(tokenTone(kind, pal))

/** One colour for each character. */
export const wallColors = (line: string, pal: Pal): RGB[] =>
  tokenize(line).flatMap(({ text, kind }) => [...text].map(() => tokenTone(kind, pal)))

export const mono = (size: number): CSSProperties => ({ fontFamily: MONO, fontSize: size, whiteSpace: "pre" })

type CodeLineProps = {
  text: string
  x: number
  y: number
  size: number
  pal: Pal
  /** The share of the line that stands there. */
  reveal?: number
  gutter?: string | number
  gutterColor?: string
  /** The part of the text that is marked. */
  mark?: string
  markAmount?: number
  opacity?: number
}

export function CodeLine({
  text,
  x,
  y,
  size,
  pal,
  reveal = 1,
  mark,
  markAmount = 0,
  opacity = 1,
  ...rest
}: CodeLineProps) {
  const type = { ...mono(size), lineHeight: 1, opacity }
  // At size 20 the number's box starts 46 px left of the code and is 32 px wide, which leaves a
  // gap of 14 px.
  const gutter = { ...place(x - 2.3 * size, y), ...type, color: rest.gutterColor ?? css(pal.dim) }
  if (reveal <= 0) return <div style={{ ...gutter, opacity: opacity / 2 }}>{rest.gutter}</div>

  // Only the first occurrence is marked; a mark that the text lacks gives -1 and draws no box.
  const at = mark ? text.indexOf(mark) : -1
  const ring = `0 0 0 ${1.5 * markAmount}px ${css(pal.accent, 0.7 * markAmount)}`
  const box = { height: 1.44 * size, borderRadius: 5, background: css(pal.accent, 0.22 * markAmount), boxShadow: ring }
  // While typing, the whole line is laid out and clipped from the right, so its tokens keep their
  // places and colours. The cursor follows the same share: ten Latin characters at size 20 and
  // half revealed put it at 60.2 + 3 px.
  const isTyping = reveal < 1
  return (
    <>
      <div style={{ ...gutter, width: 1.6 * size, textAlign: "right" }}>{rest.gutter}</div>
      {mark && at >= 0 && markAmount > 0 && (
        <div
          style={{
            ...place(x + emWidth(text.slice(0, at)) * size - 4, y - 0.22 * size),
            ...box,
            width: emWidth(mark) * size + 8,
            opacity,
          }}
        />
      )}
      <div
        style={{
          ...place(x, y),
          ...type,
          clipPath: isTyping ? `inset(-20% ${100 * (1 - clamp(reveal))}% -20% 0)` : undefined,
        }}
      >
        {tokenize(text).map(({ text: token, kind }, i) => (
          <span key={i} style={{ color: tokColor(kind, pal) }}>
            {token}
          </span>
        ))}
      </div>
      {isTyping && (
        <div
          style={{
            ...place(x + emWidth(text) * size * reveal + 3, y - 0.12 * size),
            width: 0.55 * size,
            height: 1.24 * size,
            background: css(pal.accent),
            opacity,
          }}
        />
      )}
    </>
  )
}
