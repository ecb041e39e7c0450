// The scenes of a music film: cut hard at lyric lines or fixed lengths that cover the song exactly.
import type { TimedScene } from "../../contracts/project.ts"
import type { Storyboard } from "../../contracts/storyboard.ts"
import type { RenderBoard } from "../scenes/board/registry.ts"
import type { LyricLine } from "./lyrics.ts"
import type { SongFeatures } from "./song-analysis.ts"

type Scene = Storyboard["scenes"][number]
type CodeComponent = Extract<TimedScene["component"], { id: "scene.code" }>

export function makeSoundtrackScenes(
  { soundtrack, scenes }: Storyboard,
  rendered: Pick<RenderBoard, "scenes">,
  fps: number,
  duration: number,
  features?: SongFeatures,
): TimedScene[] {
  const { lyrics = [], beats = [], bpm } = soundtrack ?? {}
  const isOver = lyrics.some(({ end }) => end > duration + 0.001) || beats.some(beat => beat >= duration)
  if (!Number.isFinite(duration) || duration <= 0 || isOver) throw new Error("歌曲时间标记超出实际音频")
  const isRanged = scenes.every(scene => scene.lyricRange && !scene.duration)
  if (!isRanged && !scenes.every(scene => !scene.lyricRange && scene.duration?.mode === "fixed")) {
    throw new Error("MV 所有幕须统一用 lyricRange 或显式 fixed duration")
  }
  if (!scenes.every(keepsTime)) throw new Error("MV 仅支持 scene.code 与硬切；停留、视频混音或重叠转场会改变歌曲时间轴")

  const ends = isRanged ? endsByLyrics(scenes, lyrics, duration) : endsByLengths(scenes)
  if (!(Math.abs(ends[ends.length - 1] - duration) <= 1 / fps + 1e-9)) throw new Error(UNCOVERED)
  const cuts = [0, ...ends.slice(0, -1).map(end => Math.round(end * fps)), Math.ceil(duration * fps)]
  if (features && (features.fps !== fps || features.frames.length !== cuts.at(-1))) {
    throw new Error("歌曲逐帧特征与时间轴不匹配")
  }

  return rendered.scenes.map((scene, i) => {
    const [first, last] = [cuts[i], cuts[i + 1]]
    if (last <= first) throw new Error("MV 幕短于一帧")
    const [start, end] = [first / fps, last / fps]
    const range = scenes[i].lyricRange
    const sentences = lyrics.flatMap((line, n) => {
      if (!(range ? n >= range[0] && n < range[1] : line.end > start && line.start < end)) return []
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

const UNCOVERED = "MV 幕时长必须覆盖整首歌曲"

const keepsTime = ({ component, clip, hold, transition }: Scene) =>
  component.id === "scene.code" && !clip && !hold && (!transition || transition.kind === "cut")

function endsByLyrics(scenes: Scene[], lyrics: LyricLine[], duration: number): number[] {
  let next = 0
  const ends = scenes.map(({ lyricRange }) => {
    const [from, to] = lyricRange!
    if (from !== next || to <= from || to > lyrics.length) {
      throw new Error("lyricRange 须连续完整覆盖歌词（从 0 开始，右端不含）")
    }
    next = to
    return lyrics[to]?.start ?? duration
  })
  if (next !== lyrics.length) throw new Error(UNCOVERED)
  return ends
}

function endsByLengths(scenes: Scene[]): number[] {
  let end = 0
  return scenes.map(({ duration }) => {
    end += duration?.seconds ?? 0
    return end
  })
}
