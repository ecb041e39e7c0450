// A piece of music for a film: its clock, its players, and how it stands in the music library.
import type { Energy, Mood } from "../../../../service/workspace/settings/music-ranking.ts"
import { DRUM_KITS, type DrumKit, INSTRUMENTS, type Instrument } from "./instruments.ts"
import { Drums, type Mix, Part } from "./part.ts"

export interface Heading {
  /** In the library: "夜城 Night City". */
  title: string
  /** The track's id; "score-" and the name of the score's file if not given. */
  id?: string
  mood: Mood
  energy: Energy
  /** Beats a minute. */
  tempo: number
  /** The second of beat 0. Notes before it have negative beats. */
  firstBeat?: number
  beatsPerBar?: number
  /** The track's length. No shorter than the film, or it would begin again. */
  seconds: number
  /** The second at which each section begins; the command tells how loud each is. */
  sections?: Record<string, number>
}

export class Score {
  readonly parts: Part[] = []
  readonly heading: Heading & { firstBeat: number; beatsPerBar: number }

  constructor(heading: Heading) {
    this.heading = { firstBeat: 0, beatsPerBar: 4, ...heading }
  }

  /** The beat on which a bar begins, counted from 0. */
  bar = (bar: number) => bar * this.heading.beatsPerBar

  /** The beat that falls on a second of the film. */
  beatAt = (second: number) => ((second - this.heading.firstBeat) * this.heading.tempo) / 60

  secondOf = (beat: number) => this.heading.firstBeat + (beat * 60) / this.heading.tempo

  part(instrument: Instrument, mix: Mix = {}): Part {
    return this.add(instrument, { program: INSTRUMENTS[instrument], drums: false }, mix)
  }

  drums(kit: DrumKit = "standard", mix: Mix = {}): Drums {
    return new Drums(this.add(`${kit} drums`, { program: DRUM_KITS[kit], drums: true }, { reverb: 0.15, ...mix }))
  }

  private add(name: string, sound: Part["sound"], mix: Mix): Part {
    const part = new Part(name, sound, mix, this.heading.beatsPerBar)
    this.parts.push(part)
    return part
  }
}
