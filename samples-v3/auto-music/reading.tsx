// What the reading scenes share: pages of sentences that appear as they are spoken.
import type { SceneInput } from "@quenlomir/scene"

export const filled = (value: unknown, otherwise: string) => (typeof value === "string" && value ? value : otherwise)
export const longestOf = (texts: readonly string[]) => Math.max(0, ...texts.map(text => [...text].length))

/** The page turns only when a sentence starts; `spoken` are those of its sentences that have. */
export function pageOf({ frame, fps, sentences }: SceneInput, size: number) {
  const active = sentences.findLastIndex(({ start }) => start <= frame / Math.max(1, fps))
  const page = Math.floor(Math.max(0, active) / size)
  const whole = sentences.slice(page * size, (page + 1) * size)
  return {
    active,
    whole,
    spoken: whole.slice(0, Math.max(0, active + 1 - page * size)),
    counter: sentences.length > size ? `${page + 1} / ${Math.ceil(sentences.length / size)}` : "",
  }
}

/** Lines break after a clause, else between words, also in Chinese; punctuation and particles stay with the word before. */
export function breakable(text: string) {
  return text.split(/(?<=[，；：,;:])/).map((clause, i) => {
    const words: string[] = []
    for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(clause.trim())) {
      if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊呀]$/.test(segment)))
        words[words.length - 1] += segment
      else words.push(segment)
    }
    return [
      clause.startsWith(" ") && " ",
      <span key={i} style={{ display: "inline-block" }}>
        {words.flatMap((word, k) => (k ? [<wbr key={k} />, word] : [word]))}
      </span>,
    ]
  })
}

export const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
