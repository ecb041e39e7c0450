// What the card scenes share: the stage, how cards arrive along the narration, and texts that fit their room.
import { assets, ease, Media, type SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

export const textOf = (value: unknown) => String(value ?? "")
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const recordOf = (value: unknown) => (typeof value === "object" && value ? value : {}) as Record<string, unknown>

/** The picture behind everything, if the film has one. */
export function backdropOf(input: SceneInput) {
  const { background, scene } = assets(input)
  return background ?? scene
}

type StageProps = { input: SceneInput; background?: string; children: ReactNode }

/** The whole frame. A backdrop is veiled, so that texts stay readable over any picture. */
export function Stage({ input, background = input.theme.background, children }: StageProps) {
  const { frame, durationInFrames, theme } = input
  const backdrop = backdropOf(input)
  const [from, middle, to] = ["", "9e", "88"].map(alpha => theme.background + alpha)
  const cover: CSSProperties = { position: "absolute", inset: 0 }
  const opacity = 1 - ease((frame - (durationInFrames - 10)) / 10)
  return (
    <div style={{ ...cover, overflow: "hidden", background, color: theme.text, opacity }}>
      {backdrop && (
        <div style={cover}>
          <Media asset={backdrop} frame={frame} fit={backdrop.fit ?? "cover"} />
          <div style={{ ...cover, background: `linear-gradient(100deg, ${from} 0%, ${middle} 48%, ${to} 100%)` }} />
        </div>
      )}
      {children}
    </div>
  )
}

/** How far item i of so many has come in. They share out the narration, or else the first three quarters. */
export function shareOf(input: SceneInput, i: number, items: number): number {
  const { frame, fps, durationInFrames, sentences, progress } = input
  const total = Math.max(1, items)
  const count = sentences.length
  if (!count) return ease((frame - ((i + 0.15) * 0.75 * durationInFrames) / total) / Math.max(1, fps) / 0.45)
  const index = Math.min(count - 1, Math.floor((i * count) / total))
  const { id, start, end } = sentences[index]
  const first = Math.ceil((index * total) / count)
  const together = Math.ceil(((index + 1) * total) / count) - first
  const offset = together > 1 ? ((i - first) * Math.max(0, end - start - 0.6)) / together : 0
  return ease(progress(id, offset))
}

export const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
export function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊]$/.test(segment))) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

export const breakable = (text: string) => wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** A little more than bold type takes. */
export const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.74 : 0.57), 0)

/** The size, or the largest one below it at which the text fits into so many lines with its words whole. */
export function fittingSize(text: string, largest: number, width: number, lines = 1): number {
  const words = wordsOf(text).map(emsOf)
  const linesAt = (size: number) => {
    let [count, used] = [1, 0]
    for (const word of words) {
      if (used && (used + word) * size > width) [count, used] = [count + 1, 0]
      used += word
    }
    return Math.max(...words) * size > width ? Number.POSITIVE_INFINITY : count
  }
  let size = largest
  while (size > largest * 0.3 && linesAt(size) > lines) size *= 0.97
  return size
}
