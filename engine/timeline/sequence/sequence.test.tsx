/*
 * Checks what a film of 100 frames shows at a given frame, and which frame and length the children
 * read there. A table pairs pieces of film with the texts expected at some frames, and each pair
 * is rendered to static markup on its own, so no state or effect carries over from one frame to
 * the next. Clock prints what the hooks tell it, and the tags are stripped before the comparison.
 * Two more tests cover early mounting, which needs the markup itself, and props that are refused.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import type { ReactNode } from "react"
import { renderToStaticMarkup } from "react-dom/server"
import { CompositionContext } from "../contexts/composition-context.ts"
import { TimelineContext } from "../contexts/timeline-context.ts"
import { useCurrentFrame } from "../frame/use-current-frame.ts"
import { useVideoConfig } from "../frame/use-video-config.ts"
import { Freeze } from "./freeze.tsx"
import { Loop } from "./loop.tsx"
import { Sequence } from "./sequence.tsx"
import { Series } from "./series.tsx"

/**
 * The expected lengths rest on these 100 frames: a sequence without a length of its own runs to
 * the film's end, so one from 40 has 60.
 */
const FILM = { id: "film", width: 100, height: 50, fps: 30, durationInFrames: 100, defaultProps: {}, props: {} }

/** What stands on the page at a frame of a film of 100 frames. */
function at(frame: number, film: ReactNode): string {
  // The frame is stored under the composition's id, so the key `film` has to match the id in FILM.
  // Tags turn into spaces before white space is squeezed, which keeps the texts of neighbouring
  // clocks apart.
  return renderToStaticMarkup(
    <CompositionContext value={FILM}>
      <TimelineContext value={{ frame: { film: frame }, playing: false, playbackRate: 1 }}>{film}</TimelineContext>
    </CompositionContext>,
  )
    .replace(/<[^>]*>/g, " ")
    .replace(/\s+/g, " ")
    .trim()
}

/** Shows its name, its frame and its length. */
function Clock({ name = "" }: { name?: string }) {
  const loop = Loop.useLoop()
  // The round is added only inside a loop: `a8/10*0` is the clock a at frame 8 of 10 in round 0.
  const round = loop ? `*${loop.iteration}` : ""
  return ` ${name}${useCurrentFrame()}/${useVideoConfig().durationInFrames}${round} `
}

const clock = <Clock />

/**
 * `shows` goes from a film frame to the text expected at that frame.
 */
type Case = { film: ReactNode; shows: Record<number, string> }

/**
 * Two cases worked out. With trimBefore 15, the outer sequence from 10 reads 30 at film frame 25,
 * where the inner one from 30 begins; the outer clock ends at 20 + 15 = 35, which leaves the inner
 * one 5 frames. In the series from 10, a starts at 0, b at 10 - 3 = 7 and c at 17 + 5 = 22, so
 * they appear at film frames 10, 17 and 32, and c has the remaining 68 frames.
 */
const cases: Record<string, Case> = {
  "no sequence": { film: clock, shows: { 0: "0/100", 99: "99/100" } },
  "a window": {
    film: (
      <Sequence from={10} durationInFrames={20}>
        {clock}
      </Sequence>
    ),
    shows: { 9: "", 10: "0/20", 29: "19/20", 30: "" },
  },
  "to the film's end": { film: <Sequence from={40}>{clock}</Sequence>, shows: { 39: "", 40: "0/60", 99: "59/60" } },
  "longer than the film": {
    film: (
      <Sequence from={90} durationInFrames={50}>
        {clock}
      </Sequence>
    ),
    shows: { 95: "5/10" },
  },
  "a negative start cuts the beginning off": {
    film: (
      <Sequence from={-10} durationInFrames={30}>
        {clock}
      </Sequence>
    ),
    shows: { 0: "10/30", 19: "29/30", 20: "" },
  },
  "starts and lengths between frames": {
    film: (
      <Sequence from={2.5} durationInFrames={2.5}>
        {clock}
      </Sequence>
    ),
    shows: { 2: "", 3: "0.5/2.5", 4: "1.5/2.5", 5: "" },
  },
  "thirds add up to whole frames": {
    film: (
      <Sequence from={10 / 3}>
        <Sequence from={20 / 3}>{clock}</Sequence>
      </Sequence>
    ),
    shows: { 9: "", 10: "0/90", 11: "1/90" },
  },
  "nested windows": {
    film: (
      <Sequence from={10} durationInFrames={20}>
        <Clock name="outer" />
        <Sequence from={5}>
          <Clock name="inner" />
        </Sequence>
      </Sequence>
    ),
    shows: { 14: "outer4/20", 15: "outer5/20 inner0/15", 29: "outer19/20 inner14/15", 30: "" },
  },
  "a negative start inside a later sequence": {
    film: (
      <Sequence from={50}>
        <Sequence from={-5} durationInFrames={10}>
          {clock}
        </Sequence>
      </Sequence>
    ),
    shows: { 49: "", 50: "5/10", 54: "9/10", 55: "" },
  },
  "trimBefore skips content and keeps the length": {
    film: (
      <Sequence from={10} durationInFrames={20} trimBefore={15}>
        <Clock name="outer" />
        <Sequence from={30}>
          <Clock name="inner" />
        </Sequence>
      </Sequence>
    ),
    shows: { 10: "outer15/20", 25: "outer30/20 inner0/5", 29: "outer34/20 inner4/5", 30: "" },
  },
  "freeze holds the own frame": {
    film: (
      <Sequence from={10} freeze={7}>
        <Sequence from={5}>{clock}</Sequence>
      </Sequence>
    ),
    shows: { 9: "", 10: "2/85", 60: "2/85" },
  },
  "Freeze holds nested sequences too": {
    film: (
      <Sequence from={20}>
        <Freeze frame={12}>
          <Clock name="outer" />
          <Sequence from={10} durationInFrames={5}>
            <Clock name="inner" />
          </Sequence>
          <Sequence from={13}>
            <Clock name="later" />
          </Sequence>
        </Freeze>
      </Sequence>
    ),
    shows: { 20: "outer12/80 inner2/5", 77: "outer12/80 inner2/5" },
  },
  "Freeze while a function says so": {
    film: (
      <Sequence from={20}>
        <Freeze frame={3} active={frame => frame > 5}>
          {clock}
        </Freeze>
      </Sequence>
    ),
    shows: { 25: "5/80", 26: "3/80" },
  },
  "Freeze that isn't active": {
    film: (
      <Freeze frame={3} active={false}>
        {clock}
      </Freeze>
    ),
    shows: { 25: "25/100" },
  },
  "Series with overlap and gap": {
    film: (
      <Series from={10}>
        <Series.Sequence durationInFrames={10}>
          <Clock name="a" />
        </Series.Sequence>{" "}
        <>
          <Series.Sequence durationInFrames={10} offset={-3}>
            <Clock name="b" />
          </Series.Sequence>
          {null}
          <Series.Sequence durationInFrames={Infinity} offset={5}>
            <Clock name="c" />
          </Series.Sequence>
        </>
      </Series>
    ),
    shows: { 9: "", 16: "a6/10", 17: "a7/10 b0/10", 20: "b3/10", 27: "", 31: "", 32: "c0/68", 99: "c67/68" },
  },
  Loop: {
    film: (
      <Sequence from={5}>
        <Loop durationInFrames={10} times={2}>
          <Clock name="a" />
          <Sequence from={8}>
            <Clock name="b" />
          </Sequence>
        </Loop>
      </Sequence>
    ),
    shows: { 4: "", 5: "a0/10*0", 13: "a8/10*0 b0/2*0", 15: "a0/10*1", 24: "a9/10*1 b1/2*1", 25: "" },
  },
  "Loop of thirds": {
    film: <Loop durationInFrames={10 / 3}>{clock}</Loop>,
    shows: { 10: `0/${10 / 3}*3`, 20: `0/${10 / 3}*6` },
  },
}

test("sequences give their children a clock and a length of their own", () => {
  for (const [what, { film, shows }] of Object.entries(cases)) {
    for (const [frame, expected] of Object.entries(shows)) {
      // Object keys come back as strings, hence the conversion. The message names case and frame,
      // because all cases share this one assertion.
      assert.equal(at(Number(frame), film), expected, `${what}, frame ${frame}`)
    }
  }
})

test("a sequence that is mounted early stands unseen at its first frame", () => {
  const film = (
    <Sequence from={10} durationInFrames={5} premountFor={3}>
      {clock}
    </Sequence>
  )
  // Keeps the tags, unlike `at`, because the style that hides the box is written in them.
  const markup = (frame: number) =>
    renderToStaticMarkup(
      <CompositionContext value={FILM}>
        <TimelineContext value={{ frame: { film: frame }, playing: true, playbackRate: 1 }}>{film}</TimelineContext>
      </CompositionContext>,
    )
  // From 10 with a lead of 3, the early stretch covers film frames 7 to 9. Frame 6 lies before it;
  // at frame 7 the clock is held at its frame 0, so the text equals that of frame 10, where the
  // sequence really begins.
  assert.deepEqual([at(6, film), at(7, film)], ["", at(10, film)])
  // Frame 9 is the last of the lead and still hidden; at frame 10 the same box is drawn without
  // the hiding style.
  assert.deepEqual(
    [9, 10].map(frame => markup(frame).includes("opacity:0")),
    [true, false],
  )
})

test("what can't be placed is refused", () => {
  // Creating an element runs no component. The checks fire only when `at` renders it, which
  // therefore has to happen inside the callback.
  const refuses = (film: ReactNode, message: RegExp) => assert.throws(() => at(0, film), message)
  // NaN is of type number, so this reaches the separate test for NaN.
  refuses(<Sequence from={Number.NaN} />, /from must be a number/)
  refuses(<Sequence durationInFrames={0} />, /durationInFrames must be above 0/)
  refuses(<Loop durationInFrames={0} />, /durationInFrames/)
  // The cast gets undefined past the type checker, so that the check at run time is what is
  // tested.
  refuses(<Freeze frame={undefined as never} />, /frame must be a finite number/)
  // Text that is more than white space is refused; the blank between two items in the table above
  // is skipped.
  refuses(<Series>text</Series>, /only <Series.Sequence>/)
  // Series only reads the props of such an element and never renders it, so its body runs, and
  // throws, just when it stands elsewhere.
  refuses(<Series.Sequence durationInFrames={3} />, /direct child of <Series>/)
  // Rendered directly, since `at` would put a composition around the clock.
  assert.throws(() => renderToStaticMarkup(clock), /outside a composition/)
})
