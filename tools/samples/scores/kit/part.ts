// What one player plays. Every time and length is in beats; a method that writes a passage answers where it ends.
import { DRUMS, type Drum } from "./instruments.ts"
import { chord, pitch, sequence, strokes, words } from "./notation.ts"

export interface Mix {
  /** How loud the part is while it plays, in dB beside the others: 0 for a tune, about -6 for what carries it. */
  level?: number
  /** From -1, left, to 1. */
  pan?: number
  /** From 0, dry, to 1. */
  reverb?: number
  /** An ffmpeg filter for this part alone, such as "lowpass=f=3000". */
  filter?: string
}

export interface Touch {
  /** From 1 to 127; 80 if not given. Half the velocity is about 12 dB less. */
  velocity?: number
  /** Semitones. */
  transpose?: number
  /** The share of its written length that a note sounds: 0.4 is staccato. */
  legato?: number
}

export interface Figure extends Touch {
  /** The beats of a chord that names none; a bar if not given. */
  each?: number
  /** The lowest pitch that may be played. */
  from?: string
  /** The beats of one sign of the rhythm or pattern. */
  step?: number
}

export type Note = { at: number; beats: number; key: number; velocity: number }
type Expression = { at: number; value: number }

export class Part {
  readonly notes: Note[] = []
  readonly expression: Expression[] = []

  constructor(
    readonly name: string,
    readonly sound: { program: number; drums: boolean },
    readonly mix: Mix,
    private readonly beatsPerBar: number,
  ) {}

  /** One pitch, or several at once: "C4", "C4+E4+G4", or MIDI keys. */
  note(at: number, pitches: string | number | number[], beats = 1, touch: Touch = {}): number {
    const { velocity = 80, transpose = 0, legato = 0.95 } = touch
    const keys = typeof pitches === "string" ? pitches.split("+").map(pitch) : [pitches].flat()
    for (const key of keys.map(written => written + transpose)) {
      if (!(Number.isFinite(at + velocity) && beats * legato > 0 && Number.isInteger(key) && key >= 0 && key < 128)) {
        throw new Error(`${this.name} cannot play ${pitches} for ${beats} beats at beat ${at}`)
      }
      this.notes.push({ at, beats: beats * legato, key, velocity })
    }
    return at + beats
  }

  /** A tune: "E5:1 D5:.5 C5 | -:1 G4+C5:2". */
  play(at: number, phrase: string, touch: Touch = {}): number {
    const { items, beats } = sequence(phrase, 1)
    for (const item of items) this.note(at + item.offset, item.name, item.beats, touch)
    return at + beats
  }

  /** Chords ("C G/B Am7:2 F:2"), held or struck in a rhythm ("x__x__x_", in eighths). */
  chords(at: number, progression: string, figure: Figure & { rhythm?: string } = {}): number {
    return this.strike(at, progression, figure, name => chord(name, figure.from ?? "G3").tones)
  }

  /** The bass notes of the chords, held or in a rhythm. */
  bass(at: number, progression: string, figure: Figure & { rhythm?: string } = {}): number {
    return this.strike(at, progression, figure, name => [chord(name, figure.from ?? "E1").bass])
  }

  /** Broken chords. The pattern counts the tones upwards from 0, on into the next octaves; "-" rests. */
  arpeggio(at: number, progression: string, figure: Figure & { pattern?: string } = {}): number {
    const { each = this.beatsPerBar, from = "G3", step = 0.5, pattern = "0 1 2 1" } = figure
    const order = words(pattern)
    const { items, beats } = sequence(progression, each)
    for (const item of items) {
      const { tones } = chord(item.name, from)
      for (let i = 0; i * step < item.beats - 1e-6; i++) {
        if (order[i % order.length] === "-") continue
        const tone = Number(order[i % order.length])
        const key = tones[tone % tones.length] + 12 * Math.floor(tone / tones.length)
        this.note(at + item.offset + i * step, key, step, figure)
      }
    }
    return at + beats
  }

  /** Grows or fades, also within held notes: 1 is full, 0 silent. The last value stays. */
  swell(from: number, to: number, first: number, last: number): void {
    const steps = Math.max(1, Math.ceil((to - from) * 16))
    for (let i = 0; i <= steps; i++) {
      this.expression.push({ at: from + ((to - from) * i) / steps, value: first + ((last - first) * i) / steps })
    }
  }

  private strike(at: number, text: string, figure: Figure & { rhythm?: string }, keysOf: (name: string) => number[]) {
    const { each = this.beatsPerBar, step = 0.5, rhythm, velocity = 80 } = figure
    const { items, beats } = sequence(text, each)
    for (const item of items) {
      const hits = rhythm ? repeat(rhythm, step, item.beats) : [{ offset: 0, beats: item.beats, force: 1 }]
      for (const hit of hits) {
        const touch = { ...figure, velocity: velocity * hit.force }
        this.note(at + item.offset + hit.offset, keysOf(item.name), hit.beats, touch)
      }
    }
    return at + beats
  }
}

export class Drums {
  constructor(private readonly part: Part) {}

  hit(at: number, drum: Drum, velocity = 90): void {
    this.part.note(at, DRUMS[drum], 0.25, { velocity })
  }

  /** Repeats a rhythm for each drum, in sixteenths: { kick: "x...", clap: "....x..." }. */
  groove(from: number, to: number, rhythms: Partial<Record<Drum, string>>, { velocity = 90, step = 0.25 } = {}): void {
    for (const [drum, rhythm] of Object.entries(rhythms)) {
      for (const hit of repeat(rhythm, step, to - from)) this.hit(from + hit.offset, drum as Drum, velocity * hit.force)
    }
  }

  /** Even strokes whose velocity goes from `first` to `last`. */
  roll(from: number, to: number, drum: Drum, { first = 40, last = 100, step = 0.25 } = {}): void {
    for (const { offset } of repeat("x", step, to - from)) {
      this.hit(from + offset, drum, first + ((last - first) * offset) / (to - from))
    }
  }
}

function repeat(rhythm: string, step: number, beats: number) {
  if (!(step > 0)) throw new Error(`"${rhythm}" needs a step above 0`)
  const { hits, steps } = strokes(rhythm)
  return Array.from({ length: Math.ceil(beats / (steps * step)) })
    .flatMap((_, round) => hits.map(hit => ({ ...hit, offset: (round * steps + hit.step) * step })))
    .filter(({ offset }) => offset < beats - 1e-6)
    .map(({ offset, steps, force }) => ({ offset, beats: Math.min(steps * step, beats - offset), force }))
}
