// One module draws all five chapters. A scene knows its place from `t0`, so the picture goes on across every cut.
import { clamp, type SceneInput } from "@quenlomir/scene"
import type { ChapterProps, Copy, Cut, Rows } from "./cut.tsx"
import { END, Finale } from "./finale.tsx"
import { ChapterMark, Note, noteLines } from "./furniture.tsx"
import { Page } from "./page.tsx"
import { GRID, Grid } from "./scene-grid.tsx"
import { StyleCycle } from "./style-cycle.tsx"
import { FULL, H, mix, type Pal, sm, W, win } from "./tools.tsx"
import { PageTurn } from "./turn.tsx"

/**
 * A declaration without a value: the cut's module must have `CUT` and `COPY` in scope before a
 * function here runs. They are read inside functions only, so nothing needs them sooner.
 */
declare const CUT: Cut
declare const COPY: Copy

/** The page turn that leads from chapter 4 to chapter 5. */
export const TURN5 = { a: 59.25, b: 60 }
/** The music whose loudness the bars of chapter 4 show. */
const WAVE_SECONDS = 80

/**
 * `typeof` says "object" for null and for arrays too, hence the two further tests.
 */
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * Objects, arrays, null and undefined become an empty text; 0 becomes "0", since `??` replaces
 * only null and undefined.
 */
const textOf = (value: unknown) => (typeof value === "object" ? "" : String(value ?? ""))
const rowsIn = (value: unknown): Rows => (Array.isArray(value) ? value.map(textOf) : textOf(value))

/** What a storyboard leaves out, or gives in another shape, is said in the film's own words. */
export function copyOf(given: unknown): Copy {
  // Without a record there is nothing to merge, and the film's own copy is returned whole.
  if (!isRecord(given)) return COPY
  const { chapters, story, styles, paragraph, notes, brand } = given
  // An array replaces the film's own list as a whole, even when it is empty or shorter; entries
  // are not merged one by one.
  const list = <T,>(value: unknown, own: readonly T[], read: (one: unknown) => T) =>
    Array.isArray(value) ? value.map(read) : own
  // Merges key by key, with the given keys winning. Notes of `{ ch1: ["Hi"] }` change chapter 1
  // and keep the other chapters' own notes.
  const deeper = <T,>(value: unknown, own: Readonly<Record<string, T>>, read: (one: unknown, key: string) => T) => {
    const entries = Object.entries(isRecord(value) ? value : {})
    return { ...own, ...Object.fromEntries(entries.map(([key, one]) => [key, read(one, key)])) }
  }
  return {
    chapters: list(chapters, COPY.chapters, one => {
      // A chapter that is no record keeps its place with empty texts, so that the ones after it
      // don't move up.
      const { no, title } = isRecord(one) ? one : {}
      return { no: textOf(no), title: textOf(title) }
    }),
    story: list(story, COPY.story, rowsIn),
    styles: list(styles, COPY.styles, textOf),
    paragraph: list(paragraph, COPY.paragraph, rowsIn),
    notes: deeper(notes, COPY.notes, (one, key) => list(one, COPY.notes[key] ?? [], textOf)),
    brand: deeper(brand, COPY.brand, textOf),
  }
}

/**
 * Five starts and the end of the film, in rising order. With an end of 82, chapter 5 runs from 60
 * to 82.
 */
export const chapters = () => [0, 14, 28, 44, 60, CUT.end]

/** 1 to 5; a time outside the film belongs to the last. */
export function chapterAt(T: number): number {
  // A start belongs to the chapter it opens: 14 gives index 1, so chapter 2. The last entry has no
  // successor, and a comparison with undefined is false, so the end itself finds nothing and falls
  // to 5.
  const starts = chapters()
  const n = starts.findIndex((start, i) => start <= T && T < starts[i + 1])
  return n < 0 ? 5 : n + 1
}

/**
 * Turns the frame of one scene into the second of the whole film, from which the rest is drawn:
 * `t0` 28 and frame 45 at 30 frames a second give 29.5, in chapter 3. Note that the theme's
 * background is the ink and its text colour the paper.
 */
export function StoryFilm(input: SceneInput) {
  const { frame, fps, theme, fonts, params, width, height } = input
  const T = (typeof params.t0 === "number" ? params.t0 : 0) + frame / fps
  const pal: Pal = { ink: theme.background, paper: theme.text, glow: theme.accent, mist: theme.muted }
  const copy = copyOf(params.copy)
  // What is no number counts as silence. Without a list the wave is empty, and the note of chapter
  // 4 comes without bars.
  const wave = Array.isArray(params.wave) ? params.wave.map(value => clamp(Number(value) || 0)) : []
  const sans = fonts.text
  // The smaller ratio keeps the whole picture in view at any aspect; the room left over is halved
  // to centre it, and shows the ink colour.
  const fit = Math.min(width / W, height / H)
  const place = `translate(${(width - W * fit) / 2}px, ${(height - H * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: pal.ink }}>
      {CUT.faces?.()}
      <div style={{ ...FULL, overflow: "hidden", background: pal.ink, transform: place, transformOrigin: "0 0" }}>
        <Chapter {...{ T, pal, copy, frame, sans, wave }} />
      </div>
    </div>
  )
}

function Chapter({ wave, ...props }: ChapterProps & { wave: readonly number[] }) {
  const { T, pal, copy, frame, sans } = props
  const n = chapterAt(T)
  // Undefined when the copy has no such chapter, and then no mark is drawn.
  const mark = copy.chapters[n - 1] && { ...copy.chapters[n - 1], t0: chapters()[n - 1], sans }
  // `more` is spread last, so it can override `T` as well as add a mark.
  const page = (number: number, more = {}) => (
    <Page page={number} T={T} style="ink" {...{ pal, copy, frame }} id={`p${number}`} {...more} />
  )
  // The turn fills the last 0.75 seconds of chapter 4 and ends at 60, where chapter 5 starts. The
  // page beneath is held at 60, so it meets the first picture of chapter 5 without a jump. The
  // mark is handed to page 4 and turns with it, which is why this returns before the fixed mark
  // below.
  if (n === 4 && T >= TURN5.a) {
    const q = (T - TURN5.a) / (TURN5.b - TURN5.a)
    return <PageTurn p={q} under={page(5, { T: TURN5.b })} over={page(4, { mark })} pal={pal} id="t4" />
  }
  return (
    <>
      {n === 1 && (
        <>
          {page(1)}
          <FirstNote {...props} />
        </>
      )}
      {n === 2 && (T < GRID.out0 ? page(2) : <Grid {...props} />)}
      {n === 3 && <StyleCycle {...props} />}
      {n === 4 && (
        <>
          {page(4)}
          <MusicNote {...props} wave={wave} />
        </>
      )}
      {n === 5 && (T < END.pull0 ? page(5) : <Finale {...props} />)}
      {mark && (
        <div style={{ opacity: n === 5 ? 1 - sm(69.4, 70.2, T - CUT.late) : 1 }}>
          <ChapterMark {...mark} T={T} pal={pal} />
        </div>
      )}
    </>
  )
}

/**
 * Its window closes at 13.75, shortly before chapter 2 starts at 14.
 */
function FirstNote({ T, pal, copy, sans }: ChapterProps) {
  const { x, y, from } = CUT.notes.ch1
  const [small = "", bold = ""] = copy.notes.ch1 ?? []
  const lines = [
    { t: small, s: 30, tone: 0.4 },
    { t: bold, s: 40, b: true },
  ]
  return <Note lines={lines} a={win(T, from, 13.75, 0.6, 0.4)} {...{ x, y, pal, sans }} />
}

function MusicNote({ T, pal, copy, sans, wave }: ChapterProps & { wave: readonly number[] }) {
  const { x, y, from, sizes } = CUT.notes.ch4
  // Each bar takes 8 units, so the width of 512 has room for 64 values.
  const bars = wave.length > 0 && (
    <svg width={512} height={44} style={{ display: "block", marginTop: 12 }}>
      {wave.map((v, i) => {
        // Compares the middle of the bar with the share of the music played, counted from the
        // start of the film. At second 50 the share is 0.625, so 40 of 64 bars are dark.
        const isPlayed = (i + 0.5) / wave.length <= T / WAVE_SECONDS
        // From 4 to 42 of the 44 units, so silence still shows a stub.
        const height = 4 + 38 * v
        const fill = isPlayed ? pal.ink : mix(pal.paper, pal.mist, 0.55)
        return <rect key={i} x={8 * i} y={44 - height} width={5} height={height} rx={2.5} fill={fill} />
      })}
    </svg>
  )
  // Ends at 59.25, the same moment as `TURN5.a`, when the page turn takes over; move the two
  // together.
  const a = win(T, from, 59.25, 0.6, 0.35)
  return <Note lines={noteLines(copy.notes.ch4, sizes)} a={a} {...{ x, y, pal, sans }} extra={bars} />
}
