// Pitches, chords and phrases as musicians write them. A pitch is a MIDI key: C4, middle C, is 60.

const STEPS: Record<string, number> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 }
const ACCIDENTALS: Record<string, number> = { "": 0, "#": 1, b: -1 }
const QUALITIES: Record<string, number[]> = {
  "": [0, 4, 7],
  m: [0, 3, 7],
  "5": [0, 7],
  "6": [0, 4, 7, 9],
  m6: [0, 3, 7, 9],
  "7": [0, 4, 7, 10],
  m7: [0, 3, 7, 10],
  maj7: [0, 4, 7, 11],
  add9: [0, 2, 4, 7],
  madd9: [0, 2, 3, 7],
  sus2: [0, 2, 7],
  sus4: [0, 5, 7],
  dim: [0, 3, 6],
  aug: [0, 4, 8],
}

export const words = (text: string) => text.split(/[\s|]+/).filter(Boolean)

/** "C4", "F#3", "Bb5". */
export function pitch(name: string): number {
  const [, letter, accidental, octave] = name.match(/^([A-G])([#b]?)(\d)$/) ?? []
  if (!letter) throw new Error(`"${name}" is no pitch`)
  return 12 * (Number(octave) + 1) + STEPS[letter] + ACCIDENTALS[accidental]
}

/** "C", "F#m7", "G/B": its tones, rising, and its bass, each in the octave that begins at `lowest`. */
export function chord(name: string, lowest: string): { tones: number[]; bass: number } {
  const [, root, quality, bass = root] = name.match(/^([A-G][#b]?)([^/]*)(?:\/([A-G][#b]?))?$/) ?? []
  if (!root || !Object.hasOwn(QUALITIES, quality)) throw new Error(`"${name}" is no chord`)
  const floor = pitch(lowest)
  const place = (key: number) => floor + ((((key - floor) % 12) + 12) % 12)
  const tones = QUALITIES[quality].map(interval => place(pitch(`${root}0`) + interval))
  return { tones: tones.sort((a, b) => a - b), bass: place(pitch(`${bass}0`)) }
}

export interface Written {
  /** Beats from the beginning of what was written. */
  offset: number
  beats: number
  name: string
}

/**
 * "E5:1 D5:.5 C5 | -:1 G4+C5:2": names, each with its beats ("1/3" too). A length holds until the next is given,
 * "-" rests, and bar lines are for the reader.
 */
export function sequence(text: string, firstLength: number): { items: Written[]; beats: number } {
  const items: Written[] = []
  let offset = 0
  let beats = firstLength
  for (const word of words(text)) {
    const [name, length] = word.split(":")
    if (length !== undefined) {
      const [above, below = 1] = length.split("/").map(Number)
      beats = above / below
    }
    if (!(beats > 0 && Number.isFinite(beats))) throw new Error(`"${word}" has no length`)
    if (name !== "-") items.push({ offset, beats, name })
    offset += beats
  }
  return { items, beats: offset }
}

const FORCES: Record<string, number> = { X: 1.2, x: 1, o: 0.65 }

/** "X..o x_..": one sign a step. X is an accent, x a stroke, o a soft one, _ holds the last, and . rests. */
export function strokes(pattern: string): { hits: { step: number; steps: number; force: number }[]; steps: number } {
  const signs = words(pattern).join("")
  if (!/^([Xxo]_*|\.)+$/.test(signs)) throw new Error(`"${pattern}" is no rhythm`)
  const hits = [...signs.matchAll(/([Xxo])_*/g)].map(hit => ({
    step: hit.index,
    steps: hit[0].length,
    force: FORCES[hit[1]],
  }))
  return { hits, steps: signs.length }
}
