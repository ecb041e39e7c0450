/*
 * Checks that contexts read inside a sequence still work when a second, separate render gets them
 * with another frame. `Take` leaves them in the module's `taken` while the first tree renders, and
 * `Show` prints what the hooks find below the provider, so the first render must come before the
 * second.
 */
import assert from "node:assert/strict"
import { test } from "node:test"
import { renderToStaticMarkup } from "react-dom/server"
import * as timeline from "./index.ts"

const { Internals, Sequence, useCurrentFrame, useVideoConfig } = Object.freeze({ ...timeline })

const film = { id: "film", width: 100, height: 50, fps: 30, durationInFrames: 100, defaultProps: {}, props: {} }

let taken: timeline.RemotionContexts | undefined

function Take() {
  taken = Internals.useRemotionContexts()
  return null
}

function Show() {
  return `${Internals.useTimelinePosition()} ${useCurrentFrame()}/${useVideoConfig().durationInFrames}`
}

test("another React tree can take over the contexts, with a frame of its own choice", () => {
  const standing = { frame: { film: 30 }, playing: false, playbackRate: 1 }
  renderToStaticMarkup(
    <Internals.CompositionContext value={film}>
      <Internals.TimelineContext value={standing}>
        <Sequence from={10} trimBefore={5} durationInFrames={40} layout="none">
          <Take />
        </Sequence>
      </Internals.TimelineContext>
    </Internals.CompositionContext>,
  )
  assert.ok(taken)
  const { cumulatedFrom, relativeFrom, cumulatedNegativeFrom, durationInFrames } = taken.sequenceContext!
  // The sequence starts at 10 - 5 = 5, as its 5 trimmed frames count as passed.
  assert.deepEqual([cumulatedFrom, relativeFrom, cumulatedNegativeFrom, durationInFrames], [0, 5, -5, 40])

  const later = { ...taken, timelineContext: { ...taken.timelineContext, frame: { film: 35 } } }
  const shown = renderToStaticMarkup(
    <Internals.RemotionContextProvider contexts={later}>
      <Show />
    </Internals.RemotionContextProvider>,
  )
  // Position 35 less the start 0 + 5 gives frame 30; the length is the sequence's 40, not the
  // film's 100.
  assert.equal(shown, "35 30/40")
})
