// One module draws the whole film: a scene knows its part of it from `part`, and its place in it from `start`.
import { clamp, type SceneInput } from "@quenlomir/scene"
import { Chapter1 } from "./chapter1.tsx"
import { Chapter2 } from "./chapter2.tsx"
import { Chapter3 } from "./chapter3.tsx"
import { Chapter4 } from "./chapter4.tsx"
import { CHAPTER_STARTS, css, FULL, IDENT_OUT, palette } from "./clock.tsx"
import { type Chapter, type Copy, type PartArgs, textOr } from "./cut.tsx"
import { Backdrop, Hud, Ident } from "./furniture.tsx"
import { Open } from "./opening.tsx"
import { Outro } from "./outro.tsx"

/**
 * Only declared here, so the value has to be in scope at run time. It is read when the props bring
 * no array of chapters.
 */
declare const COPY: Copy

/**
 * The order has to match the part names in DeveloperFilm and the starts in CHAPTER_STARTS, since
 * one index serves all three.
 */
const CHAPTERS = [Chapter1, Chapter2, Chapter3, Chapter4]

/**
 * An empty array is kept as it is, and then no title is drawn and the bar lists no chapters. A
 * missing field becomes an empty string.
 */
function chaptersOf(value: unknown): Chapter[] {
  if (!Array.isArray(value)) return COPY.chapters
  return value.map(chapter => ({ no: textOr(chapter?.no), title: textOr(chapter?.title) }))
}

export function DeveloperFilm({ frame, fps, width, height, params: props, theme, fonts }: SceneInput) {
  // A start that is missing or not a number counts as 0. With a start of 26.4, frame 15 at 30 fps
  // is second 26.9 of the film.
  const g = (Number(props.start) || 0) + frame / fps
  // The stage is 1920 wide or 1080 high, and as large as the frame's shape allows.
  const fit = Math.min(width / 1920, height / 1080)
  // A frame of 1080 by 1920 has a fit of 0.5625 and a stage of 1920 by 3413; one of 2560 by 1080
  // has a fit of 1 and keeps its own size.
  const [W, H] = [Math.round(width / fit), Math.round(height / fit)]
  const pal = palette(theme)
  const font = fonts.text
  const chapters = chaptersOf(props.chapters)
  // Gives -1 for the outro and for any unknown part, and the unknown ones fall through to the
  // opening.
  const chapterIndex = ["ch1", "ch2", "ch3", "ch4"].indexOf(String(props.part))
  const args: PartArgs = { g, W, H, pal, font, props }
  return (
    <div style={{ ...FULL, overflow: "hidden", background: css(pal.bg) }}>
      <div
        style={{
          position: "absolute",
          width: W,
          height: H,
          overflow: "hidden",
          fontFamily: font,
          transform: fit === 1 ? undefined : `scale(${fit})`,
          transformOrigin: "0 0",
        }}
      >
        <Backdrop pal={pal} W={W} H={H} />
        {chapterIndex >= 0 ? (
          <ChapterFrame args={args} index={chapterIndex} chapters={chapters} frame={Math.round(g * fps)} />
        ) : props.part === "outro" ? (
          <Outro {...args} />
        ) : (
          <Open {...args} />
        )}
      </div>
    </div>
  )
}

type FrameProps = { args: PartArgs; index: number; chapters: Chapter[]; frame: number }

/** A chapter's picture comes as its title leaves. Chapters 2 and 3 are drawn slowly nearer. */
function ChapterFrame({ args, index, chapters, frame }: FrameProps) {
  const { g, pal, font, props } = args
  // The fifth entry of CHAPTER_STARTS gives the last chapter its end.
  const [start, end] = CHAPTER_STARTS.slice(index)
  // Zero when the title starts to leave. The picture fades in from 0.2 before that to 0.15 after,
  // so the two overlap.
  const since = g - start - IDENT_OUT
  // Half a cosine wave, so the move starts and stops without a jerk. Chapter 2 has 9.6 - 1.8 = 7.8
  // seconds for it, and halfway the scale is 1.015.
  const push = 0.5 - 0.5 * Math.cos(Math.PI * clamp(since / (end - start - IDENT_OUT)))
  const isPushed = index === 1 || index === 2
  const transform = isPushed ? `scale(${1 + 0.03 * push})` : undefined
  const Body = CHAPTERS[index]
  const chapter = chapters[index]
  return (
    <>
      <div style={{ ...FULL, opacity: clamp((since + 0.2) / 0.35), transform }}>
        <Body {...args} />
      </div>
      {chapter && (
        <Ident
          g={g}
          at={start}
          no={textOr(props.no || chapter.no)}
          title={textOr(props.title || chapter.title)}
          sub={textOr(props.sub)}
          pal={pal}
          font={font}
        />
      )}
      <Hud {...{ g, pal, font, chapters, frame }} chapterIndex={index} opacity={clamp(since / 0.3)} />
    </>
  )
}
