// The chapters in English. All that the two languages share stands in ../overview-kit.

export const CHAPTERS = ["Write", "Play live", "Tweak", "Your agent", "Take it"]

/** At most six words each: a card stands for one bar. */
export const SUBTITLES = [
  "Start with a single line",
  "Every frame is drawn right now",
  "Change it while it plays",
  "Just say what should change",
  "Export an MP4 when it’s right",
]

export const CARD = { sublineLeft: 708, sublineAt: 0.18, haloWidth: 480 }

export const NAME_STYLE = {
  position: "absolute",
  left: 700,
  top: 424,
  fontSize: 158,
  fontWeight: 800,
  lineHeight: 1.2,
  letterSpacing: "-0.02em",
} as const

/** The words of a text and the runs of white space between them; `word` counts the words, and is -1 for a run. */
export function piecesOf(text: string) {
  let word = 0
  return [...text.matchAll(/\s+|\S+/g)].map(({ 0: piece, index }) => ({
    piece,
    index,
    word: piece.trim() ? word++ : -1,
  }))
}
