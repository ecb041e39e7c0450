// The whole film: which chapter a scene draws, at which frame, and in which colours.
import { clamp, type SceneInput } from "@quenlomir/scene"
import { Board, type Ctx, Defs, Eraser, H, type Layers, type Pal, W } from "./board.tsx"
import { Coda } from "./close.tsx"
import { Ch1 } from "./drop.tsx"
import type { Timing } from "./lesson.tsx"
import { Ch4 } from "./live.tsx"
import { Ch3 } from "./source.tsx"
import { wipeAt } from "./stage.tsx"
import { Ch2 } from "./voice.tsx"

/** When the voice of chapter 2 says what. */
declare function timingOf(input: SceneInput, offset: number): Timing

/**
 * Expects "#rrggbb": the slices at 1, 3 and 5 take two digits apiece, so a short "#fff" would end
 * in NaN.
 */
export const rgb = (hex: string) => [1, 3, 5].map(at => Number.parseInt(hex.slice(at, at + 2), 16))

/**
 * Blends channel by channel, from `a` at t = 0 to `b` at t = 1. From black to white at 0.075,
 * 19.125 rounds to 19 and gives "#131313"; the padding keeps a level below 16 at two digits. Since
 * `t` isn't clamped, keep it within 0 and 1.
 */
export function mix(a: string, b: string, t: number): string {
  const [from, to] = [rgb(a), rgb(b)]
  const channels = from.map((level, i) => Math.round(level + (to[i] - level) * t))
  return `#${channels.map(level => level.toString(16).padStart(2, "0")).join("")}`
}

export function paletteOf({ background, accent, text, muted }: SceneInput["theme"]): Pal {
  return {
    board: background,
    chalk: text,
    lime: accent,
    muted,
    paper: text,
    ink: background,
    card: mix(background, text, 0.075),
    inkMuted: mix(background, text, 0.42),
    inkFaint: mix(background, text, 0.8),
    screen: mix(background, "#000000", 0.28),
  }
}

/**
 * A number outside 1 to 4 falls through to the coda.
 */
function layersOf(chapter: number, ctx: Ctx, timing: Timing): Layers {
  if (chapter === 1) return Ch1(ctx)
  if (chapter === 2) return Ch2(ctx, timing)
  if (chapter === 3) return Ch3(ctx)
  return chapter === 4 ? Ch4(ctx) : Coda(ctx, ctx.total)
}

export function Film(input: SceneInput) {
  const { frame, durationInFrames, theme, fonts, params } = input
  const chapter = Math.round(Number(params.chapter ?? 1))
  const offset = Number(params.offset ?? 0)
  const total = Number(params.chapterFrames ?? durationInFrames)
  // Scenes of one chapter share a clock: with an offset of 119, frame 0 of the later scene is
  // frame 119 of the chapter.
  const f = frame + offset
  const pre = `tc${chapter}`
  // Counting restarts with each render, and the chapter's prefix keeps the ids of different
  // chapters apart.
  let ids = 0
  const ctx: Ctx = { f, c: paletteOf(theme), sans: fonts.text, pre, total, id: () => `${pre}-${ids++}` }

  // Outside chapters 1 to 4 this stays undefined, which leaves out both the mask and the eraser.
  const wipe = chapter >= 1 && chapter <= 4 ? wipeAt(f, total) : undefined
  const smearIn = chapter >= 2 ? 1 - clamp(f / 22) : 0
  // The maximum guards against dividing by a length of zero.
  const push = 0.045 * clamp(f / Math.max(1, total))
  const { under, chalk, ui } = layersOf(chapter, ctx, timingOf(input, offset))
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: ctx.c.board }}>
      <svg width="100%" height="100%" viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="xMidYMid slice">
        <Defs ctx={ctx} wipeX={wipe?.x} />
        <Board ctx={ctx} push={push} smearIn={smearIn} wipeX={wipe?.x} />
        <g mask={wipe && `url(#${pre}-wipe)`}>
          {under}
          <g filter={`url(#${pre}-chalk)`}>{chalk}</g>
          {ui}
        </g>
        {wipe && <Eraser {...wipe} />}
      </svg>
    </div>
  )
}
