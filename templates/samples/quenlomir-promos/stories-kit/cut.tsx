// What differs between the Chinese and the English cut. Each cut's module brings its own `CUT`.
import { clamp } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import type { Pal } from "./tools.tsx"

/** A sentence of the fable: one row of text, or several. */
export type Rows = string | readonly string[]
export type Chapter = { no: string; title: string }
export type Copy = {
  chapters: readonly Chapter[]
  story: readonly Rows[]
  notes: Readonly<Record<string, readonly string[]>>
  styles: readonly string[]
  paragraph: readonly Rows[]
  brand: Readonly<Record<string, string>>
}

/** A story line on a page: when its first word starts, and how much later each next one. */
export type StoryLine = { rows: Rows; start: number; rate: number; alpha: number }
/** Where a margin note stands, when it comes, and the sizes of its lines. */
export type NotePlace = { x: number; y: number; from: number; sizes: readonly number[] }

/** What a chapter is drawn from; `T` is the second of the film. */
export type ChapterProps = { T: number; pal: Pal; copy: Copy; frame: number; sans: string }

export type Cut = {
  /** The film's length in seconds. */
  end: number
  /** How many seconds later than in the shorter cut the player leaves at the end. */
  late: number
  /** Seconds from one word, or character, of the story to the next. */
  rate: number
  story: (line: StoryLine, T: number, pal: Pal) => ReactNode
  /** The story's face, for titles and the column of chapter 2. */
  face: CSSProperties
  /** Declares the face, if the module carries it. */
  faces?: () => ReactNode
  title: CSSProperties
  column: { line: CSSProperties; gap: number; scenes: RegExp; width: number; from: number }
  notes: { ch1: NotePlace; ch3: NotePlace; ch4: NotePlace }
  ending: Ending
}

export type Ending = {
  player: { x: number; y: number; w: number }
  caption: CSSProperties
  /** Of the note beside the player. */
  aside: (lines: readonly string[]) => readonly string[]
  /** Where the paragraph's three blocks begin, and the middle of each. */
  x: number
  middles: readonly number[]
  widths: (copy: Copy) => readonly number[]
  block: (copy: Copy, at: number, pal: Pal) => ReactNode
  nameWidth: (name: string) => number
  name: (copy: Copy, left: number, middle: number, sans: string, pal: Pal) => ReactNode
  tagline: CSSProperties & { shift: number; half: (text: string) => number }
  credit: (copy: Copy) => string
  creditSize: number
}

/** A size at which a text of about `ems` of that size keeps within its room. */
export const fitted = (size: number, ems: number, room: number) => size * clamp(room / Math.max(1, ems * size), 0.2, 1)

export const rowsOf = (rows: Rows | undefined): readonly string[] => (typeof rows === "string" ? [rows] : (rows ?? []))

/** Letters that come one after another: each fades in, clears, and rises to its place. */
export function Piece({ q, rise, children }: { q: number; rise: number; children: string }) {
  const arriving =
    q < 1 ? { filter: `blur(${((1 - q) * 9).toFixed(1)}px)`, transform: `translateY(${rise.toFixed(1)}px)` } : {}
  return <span style={{ display: "inline-block", whiteSpace: "pre", opacity: q, ...arriving }}>{children}</span>
}
