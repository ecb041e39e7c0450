// One part as a standard MIDI file. Its ticks are milliseconds, so no tempo is rounded and nothing drifts.
import type { Part } from "./part.ts"
import type { Score } from "./score.ts"

const TICKS_PER_SECOND = 1000
const DRUM_CHANNEL = 9
const [NOTE_OFF, NOTE_ON, CONTROL, PROGRAM] = [0x80, 0x90, 0xb0, 0xc0]
const [PAN, EXPRESSION, REVERB] = [10, 11, 91]
/** A quarter note of 1,000,000 microseconds. */
const ONE_SECOND_A_QUARTER = [0xff, 0x51, 3, 0x0f, 0x42, 0x40]
const END_OF_TRACK = [0xff, 0x2f, 0]

type MidiEvent = { tick: number; bytes: number[] }

export function midiFile(score: Score, part: Part): Buffer {
  const channel = part.sound.drums ? DRUM_CHANNEL : 0
  const tickOf = (beat: number) => Math.round(score.secondOf(beat) * TICKS_PER_SECOND)
  const event = (tick: number, kind: number, ...data: number[]) => ({
    tick: Math.max(0, tick),
    bytes: [kind | channel, ...data.map(value => Math.max(0, Math.min(127, Math.round(value))))],
  })
  const { pan = 0, reverb = 0.35 } = part.mix
  const notes = soundingNotes(score, part, tickOf)
  // The sort keeps this order within a tick: a key is let go before it is struck again.
  const events: MidiEvent[] = [
    { tick: 0, bytes: ONE_SECOND_A_QUARTER },
    event(0, PROGRAM, part.sound.program),
    event(0, CONTROL, PAN, 64 + 63 * pan),
    event(0, CONTROL, REVERB, 127 * reverb),
    ...part.expression.map(({ at, value }) => event(tickOf(at), CONTROL, EXPRESSION, 127 * value)),
    ...notes.map(({ off, key }) => event(off, NOTE_OFF, key, 0)),
    ...notes.map(({ on, key, velocity }) => event(on, NOTE_ON, key, Math.max(1, velocity))),
  ].sort((a, b) => a.tick - b.tick)
  const end = Math.max(events.at(-1)?.tick ?? 0, Math.ceil(score.heading.seconds * TICKS_PER_SECOND))
  events.push({ tick: end, bytes: END_OF_TRACK })
  const track = events.flatMap(({ tick, bytes }, i) => [...variableLength(tick - (events[i - 1]?.tick ?? 0)), ...bytes])
  return Buffer.concat([
    chunk("MThd", [0, 0, 0, 1, TICKS_PER_SECOND >> 8, TICKS_PER_SECOND & 0xff]),
    chunk("MTrk", track),
  ])
}

/** A key sounds once at a time: the end of a note that rang on would else cut off the next one. */
function soundingNotes(score: Score, part: Part, tickOf: (beat: number) => number) {
  const nextOn = new Map<number, number>()
  return part.notes
    .toSorted((a, b) => b.at - a.at)
    .flatMap(({ at, beats, key, velocity }) => {
      const on = tickOf(at)
      if (on < 0 || on >= score.heading.seconds * TICKS_PER_SECOND) {
        throw new Error(`${part.name} has a note at ${score.secondOf(at).toFixed(2)} s, outside the track`)
      }
      const off = Math.min(Math.max(on + 1, tickOf(at + beats)), nextOn.get(key) ?? Number.POSITIVE_INFINITY)
      nextOn.set(key, on)
      return off > on ? [{ on, off, key, velocity }] : []
    })
}

function variableLength(value: number): number[] {
  const bytes = [value & 0x7f]
  for (let rest = value >> 7; rest; rest >>= 7) bytes.unshift((rest & 0x7f) | 0x80)
  return bytes
}

function chunk(name: string, bytes: number[]): Buffer {
  const head = Buffer.alloc(8, name)
  head.writeUInt32BE(bytes.length, 4)
  return Buffer.concat([head, Buffer.from(bytes)])
}
