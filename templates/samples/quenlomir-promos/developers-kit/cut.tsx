// What the two languages of the film do not share.
import type { Pal } from "./clock.tsx"

export type Chapter = { no: string; title: string }

/** What a storyboard may say otherwise. `heads` are a chapter's headlines. */
export type Copy = {
  chapters: Chapter[]
  open: { lines: string[]; brand: string }
  ch1: { sub: string; heads: string[]; libs: string[] }
  ch2: { sub: string; heads: string[]; note: string; agents: string }
  ch3: { sub: string; heads: string[]; detNote: string; conclusionSub: string; files: string[] }
  ch4: { sub: string; heads: string[]; templates: string[]; samples: string; forkName: string; forkId: string }
  outro: { name: string; tagline: string; cta?: string }
}

/** Sizes and places that the other script needs changed, and the words inside the drawings. */
export type Cut = {
  brand: string
  badgeLeft: number
  titleSize: number
  /** Seconds for each typed character of the opening. */
  typeStep: number
  /** When the names of the libraries appear. */
  libsAt: number
  climax: { size: number; pitch: number; pad: number }
  verdictSize: number
  conclusionSize: number
  words: Record<
    | "preview"
    | "points"
    | "oneNote"
    | "backAt"
    | "firstRun"
    | "secondRun"
    | "overlay"
    | "verdict"
    | "source"
    | "sourceParts"
    | "video"
    | "sliver"
    | "scale"
    | "yourVideo"
    | "editable",
    string
  >
}

/** What every part of the film is drawn from. */
export type PartArgs = {
  g: number
  W: number
  H: number
  pal: Pal
  font: string
  props: Readonly<Record<string, unknown>>
}

export const textOr = (value: unknown, own = "") => String(value ?? own)
export const listOr = (value: unknown, own: readonly string[]) => (Array.isArray(value) ? value.map(String) : own)
