// The scenes of a music film: cut hard at lyric lines or fixed lengths that cover the song exactly.

import type { Storyboard } from "../../contracts/board/storyboard.ts"
import { failure, refusal } from "../../contracts/failure.ts"
import type { TimedScene } from "../../contracts/film/project.ts"
import type { RenderBoard } from "../scenes/board/registry.ts"
import type { LyricLine } from "./lyrics.ts"
import type { SongFeatures } from "./song-analysis.ts"

type Scene = Storyboard["scenes"][number]
type CodeComponent = Extract<TimedScene["component"], { id: "scene.code" }>

/**
 * Checks the whole plan before it builds a scene, then turns the scenes' ends into frame cuts.
 * `rendered.scenes` must be in the same order as the storyboard's, since the two are matched by
 * index.
 */
export function makeSoundtrackScenes(
  { soundtrack, scenes }: Storyboard,
  rendered: Pick<RenderBoard, "scenes">,
  fps: number,
  duration: number,
  features?: SongFeatures,
): TimedScene[] {
  const { lyrics = [], beats = [], bpm } = soundtrack ?? {}
  const isOver = lyrics.some(({ end }) => end > duration + 0.001) || beats.some(beat => beat >= duration)
  if (!Number.isFinite(duration) || duration <= 0 || isOver) throw refusal("SONG_TIMES_OUTSIDE")
  // Either every scene names lyric lines or every scene has a fixed length; a mixture is refused.
  const isRanged = scenes.every(scene => scene.lyricRange && !scene.duration)
  if (!isRanged && !scenes.every(scene => !scene.lyricRange && scene.duration?.mode === "fixed")) {
    throw refusal("SONG_SCENES_MIXED")
  }
  if (!scenes.every(keepsTime)) throw refusal("SONG_SCENES_UNSUPPORTED")

  const ends = isRanged ? endsByLyrics(scenes, lyrics, duration) : endsByLengths(scenes)
  // One frame of difference is allowed. The test is written as a negation so that an empty scene
  // list, which gives NaN here, is refused too.
  if (!(Math.abs(ends[ends.length - 1] - duration) <= 1 / fps + 1e-9)) throw refusal("SONG_NOT_COVERED")
  // Rounding the running ends keeps errors from piling up. At 30 fps, ends of 2.51 and 5.02
  // seconds give cuts 0, 75 and 151, so the scenes last 75 and 76 frames. The last cut is rounded
  // up, like the frame count of the song features.
  const cuts = [0, ...ends.slice(0, -1).map(end => Math.round(end * fps)), Math.ceil(duration * fps)]
  if (features && (features.fps !== fps || features.frames.length !== cuts.at(-1))) {
    throw failure("SONG_FEATURES_MISMATCH")
  }

  return rendered.scenes.map((scene, i) => {
    const [first, last] = [cuts[i], cuts[i + 1]]
    if (last <= first) throw refusal("SONG_SCENE_TOO_SHORT")
    const [start, end] = [first / fps, last / fps]
    const range = scenes[i].lyricRange
    const sentences = lyrics.flatMap((line, n) => {
      // A range includes its first line and excludes its second number. Without ranges, a line
      // that crosses a cut appears in both scenes.
      if (!(range ? n >= range[0] && n < range[1] : line.end > start && line.start < end)) return []
      // Times become relative to the scene and are clipped to it: in a scene from 10 to 15
      // seconds, a line from 9 to 11 runs from 0 to 1.
      const times = { start: Math.max(0, line.start - start), end: Math.min(end, line.end) - start }
      return { id: `lyric-${n + 1}`, text: line.text, ...times }
    })
    const song = {
      lyricsMode: true,
      songStart: start,
      songDuration: duration,
      beats: beats.filter(beat => beat >= start && beat < end).map(beat => beat - start),
      ...(bpm !== undefined && { bpm }),
      ...(features && { audioFeatures: { ...features, frames: features.frames.slice(first, last) } }),
    }
    const component = scene.component as CodeComponent
    // The song's values are spread last, so they replace props of the same name.
    const params = { ...component.params, props: { ...component.params.props, ...song } }
    return {
      ...scene,
      narration: "",
      sentences,
      durationInFrames: last - first,
      audioSrc: "",
      captions: [],
      sentenceCaptions: sentences.map(({ text, start, end }) => ({
        text,
        startFrame: start * fps,
        endFrame: end * fps,
      })),
      component: { ...component, params },
    }
  })
}

const keepsTime = ({ component, clip, hold, transition }: Scene) =>
  component.id === "scene.code" && !clip && !hold && (!transition || transition.kind === "cut")

function endsByLyrics(scenes: Scene[], lyrics: LyricLine[], duration: number): number[] {
  // The line the next scene must start with. Ranges may neither skip nor repeat a line.
  let next = 0
  const ends = scenes.map(({ lyricRange }) => {
    const [from, to] = lyricRange!
    if (from !== next || to <= from || to > lyrics.length) {
      throw refusal("LYRIC_RANGE_INCOMPLETE")
    }
    next = to
    // A scene lasts until the next scene's first line begins, so pauses after its lines belong to
    // it. With five lines, [0, 3] ends where the fourth line starts and [3, 5] ends with the song.
    return lyrics[to]?.start ?? duration
  })
  if (next !== lyrics.length) throw refusal("SONG_NOT_COVERED")
  return ends
}

function endsByLengths(scenes: Scene[]): number[] {
  let end = 0
  return scenes.map(({ duration }) => {
    // Ends are running sums: lengths of 4, 3 and 5 seconds give 4, 7 and 12.
    end += duration?.seconds ?? 0
    return end
  })
}
