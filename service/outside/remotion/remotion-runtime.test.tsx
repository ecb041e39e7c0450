// biome-ignore-all lint/correctness/useJsxKeyInIterable: the cases of a table are not drawn as a list
// The code that is sent to pages, run against the real engine.
import assert from "node:assert/strict"
import { test } from "node:test"
import * as React from "react"
import { renderToStaticMarkup } from "react-dom/server"
import * as host from "../../../engine/timeline/index.ts"
import contextBridge from "./page/context-bridge.ts?page"
import sequenceRates from "./page/sequence-rates.ts?page"

/**
 * Evaluates the texts that pages receive and draws their components with the real engine.
 * `sequenceRates` is built over the host, with its `Video` replaced by one that prints the props
 * it gets. `at` draws a tree at one frame of a film of 100 frames and returns the bare text, which
 * the tests compare with worked values.
 */
const sent = (code: () => string) => new Function(`return ${code()}`)()
/**
 * Calling `volume` with 2 shows how the frame handed to an author's function is converted.
 */
const Heard = ({ playbackRate, volume }: any) => `${playbackRate}x ${volume(2)}`
const { Sequence, Series, Freeze, Loop, Video, useCurrentFrame, useVideoConfig }: any = sent(
  sequenceRates,
).sequenceRates(React, {
  ...host,
  Video: Heard,
})
/**
 * The space at the end keeps neighbours apart when the tags are stripped; `at` trims the last one.
 */
const Now = () => `${useCurrentFrame()}/${useVideoConfig().durationInFrames} `

/**
 * The frame is stored under the composition's id, so the key `a` must match `config.id`.
 */
function at(frame: number, picture: React.ReactNode): string {
  const { CompositionContext, TimelineContext } = host.Internals
  const config = { id: "a", width: 1, height: 1, fps: 30, durationInFrames: 100, props: {}, defaultProps: {} }
  const film = (
    <CompositionContext value={config}>
      <TimelineContext value={{ frame: { a: frame }, playing: false, playbackRate: 1 }}>{picture}</TimelineContext>
    </CompositionContext>
  )
  return renderToStaticMarkup(film).replace(/<.*?>/g, "").trim()
}

test("below a sequence with a rate, authors count in its units", t => {
  const warn = t.mock.method(console, "warn", () => {})
  const twice = (inner: React.ReactNode) => (
    <Sequence playbackRate={2} durationInFrames={60}>
      {inner}
    </Sequence>
  )
  // Frame 29 at rate 2 is 58, and frame 30 reaches the length of 60, so nothing is drawn. Nested,
  // frame 4 becomes 8, less the start at 5 is 3, times 3 is 9. The video plays at 2 × 3 × 1.5 = 9,
  // but its volume is asked for 2 × 6 = 12, without its own rate. In the series the second part
  // starts at 10 − 2 = 8, so frame 9 is its frame 1.
  const cases: [number, React.ReactNode, string][] = [
    [29, twice(<Now />), "58/60"],
    [30, twice(<Now />), ""],
    [
      4,
      twice(
        <Sequence from={5} playbackRate={3} durationInFrames={20}>
          <Now />
        </Sequence>,
      ),
      "9/20",
    ],
    [
      1,
      twice(
        <Sequence playbackRate={3}>
          <Video playbackRate={1.5} volume={(f: number) => f} />
        </Sequence>,
      ),
      "9x 12",
    ],
    [
      20,
      twice(
        <Freeze frame={10}>
          <Now />
        </Freeze>,
      ),
      "10/60",
    ],
    [
      6,
      twice(
        <Loop durationInFrames={10}>
          <Now />
        </Loop>,
      ),
      "2/10",
    ],
    [
      3,
      <Sequence playbackRate={0}>
        <Now />
      </Sequence>,
      "3/100",
    ],
    [
      9,
      <Series>
        <Series.Sequence durationInFrames={10}>
          <Now />
        </Series.Sequence>{" "}
        <>
          <Series.Sequence offset={-2} durationInFrames={5}>
            <Now />
          </Series.Sequence>
        </>
        {false}
      </Series>,
      "9/10 1/5",
    ],
  ]
  for (const [frame, picture, expected] of cases) assert.equal(at(frame, picture), expected)
  // Counted over the whole table, so a case that adds a warning changes this number.
  assert.equal(warn.mock.callCount(), 1)
  assert.throws(
    () =>
      at(
        0,
        <Series>
          <p />
        </Series>,
      ),
    /Series expects Series.Sequence children/,
  )
})

test("a project's own copy of the framework is given the host's frame", () => {
  // Plays the context of the project's copy. Its default frame is 0, so reading 40 below proves
  // that the host's frame came through.
  const TimelineContext = React.createContext({ frame: { a: 0 } })
  const Internals = { TimelineContext, RemotionContextProvider: ({ children }: any) => children }
  const ProjectRuntime: any = sent(contextBridge).contextBridge(React, host, { Internals })
  assert.equal(
    at(
      40,
      <ProjectRuntime>
        <TimelineContext.Consumer>{({ frame }) => frame.a}</TimelineContext.Consumer>
      </ProjectRuntime>,
    ),
    "40",
  )
})
