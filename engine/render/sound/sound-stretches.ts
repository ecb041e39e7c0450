import type { SoundUse } from "../../timeline/film-page.ts"

/** A sound that plays on without a jump over several frames. */
export type SoundStretch = {
  src: string
  playbackRate: number
  /** The place in the medium that is heard at the beginning of the first frame. */
  seconds: number
  /** Index of the first frame. */
  frame: number
  /** One volume for each frame. */
  volumes: number[]
}

const HALF_SAMPLE = 0.5 / 48000

/** Joins what is heard frame by frame; the first list belongs to the frame `first`. */
export function soundStretches(frames: SoundUse[][], fps: number, first = 0): SoundStretch[] {
  const stretches: SoundStretch[] = []
  let open = new Map<string, SoundStretch>()
  frames.forEach((sounds, index) => {
    const next = new Map<string, SoundStretch>()
    for (const sound of sounds) {
      let stretch = open.get(sound.key)
      if (!stretch || !goesOn(stretch, sound, fps)) {
        const { src, playbackRate, seconds } = sound
        stretch = { src, playbackRate, seconds, frame: first + index, volumes: [] }
        stretches.push(stretch)
      }
      open.delete(sound.key)
      next.set(sound.key, stretch)
      stretch.volumes.push(sound.volume)
    }
    open = next
  })
  return stretches
}

function goesOn(stretch: SoundStretch, sound: SoundUse, fps: number) {
  const expected = stretch.seconds + (stretch.volumes.length * stretch.playbackRate) / fps
  return (
    stretch.src === sound.src &&
    stretch.playbackRate === sound.playbackRate &&
    Math.abs(sound.seconds - expected) < HALF_SAMPLE
  )
}
