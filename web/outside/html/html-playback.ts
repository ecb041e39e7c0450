// One loaded picture of an HTML work: bringing it to its first second, moving it, and confirming where it stands.

import { clamp } from "../../../contracts/values.ts"
import type { HtmlSessionAnswer } from "../../../contracts/work/html-report.ts"
import type { ZrHtmlPulse } from "../../../contracts/workbench/live-protocol.ts"
import { pendingPresentation, reportPresentation, supersedePresentation } from "../../common/presentation.ts"
import { SILENT_TICKS, SILENT_TICKS_AT_START, watchSilence } from "../../live/silence.ts"
import { type FrameState, htmlFrameController } from "./html-frame.ts"

const ARRIVED_WITHIN = 0.1
const SAME_WITHIN = 0.05

type StampedNote = { start?: unknown; t?: unknown; updatedAt?: string; createdAt?: string }

/** The second of the note that was touched last. */
export function htmlResumeTime(notes: readonly StampedNote[] | null | undefined, fallback: unknown = 0): number {
  const stampOf = (note?: StampedNote) => note?.updatedAt ?? note?.createdAt ?? ""
  let latest: StampedNote | undefined
  for (const note of notes ?? []) if (stampOf(note) >= stampOf(latest)) latest = note
  return Number(latest?.start ?? latest?.t ?? fallback) || 0
}

export type PlaybackOptions = {
  jobId: string
  answer: HtmlSessionAnswer
  frame: HTMLIFrameElement
  start: number
  autoplay: boolean
  onState(state: FrameState): void
  onSeeked(): void
  onKey(key: NonNullable<FrameState["key"]>): void
  /** The page has found out that it is of another length. Answers whether that was taken up. */
  onLength(seconds: number): boolean
  /** The page is caught in a loop. `awaitsClock`: in one that waits for time to pass. */
  onHang(awaitsClock: boolean): void
}

export type Playback = ReturnType<typeof createPlayback>

export function createPlayback({ jobId, answer, frame, autoplay, ...options }: PlaybackOptions) {
  const { durationSeconds: total, fps, revision, durationSource } = answer
  const start = clamp(options.start, 0, total)
  const clock = htmlFrameController(frame, onReport, onPulse)
  const lifetime = new AbortController()
  const pulse = { silentTicks: 0, hasBegun: false }
  watchSilence(pulse, {
    signal: lifetime.signal,
    mayLast: () => (pulse.hasBegun ? SILENT_TICKS : SILENT_TICKS_AT_START),
    onSilent: () => options.onHang(false),
  })

  let [seconds, playing, ready] = [0, false, false]
  let phase: "loading" | "travelling" | "started" = "loading"
  let isPresented = false
  let isInferred = false
  let armed: { requestId: string; requested: number; target: number } | null = null
  let pendingJump: number | null = null
  /** Of the seek under way. */
  let destination: number | null = null

  const fields = () => ({ kind: "html", revision, seconds })

  /**
   * A seek between two frames runs the page's frame callbacks once more than playback does, and a page that counts
   * them would look different from then on. Seconds of notes are rounded, hence the quarter.
   */
  function seek(to: number) {
    const onFrame = Math.min(Math.floor(to * fps + 0.25) / fps, total)
    destination = to
    clock.seek(to < total && Math.abs(onFrame - to) <= SAME_WITHIN ? onFrame : to)
  }

  function aim(position: number) {
    const request = pendingPresentation(jobId)
    if (!request || request.seconds === null) {
      armed = null
      return
    }
    const target = clamp(request.seconds, 0, total)
    if (Math.abs(position - target) <= SAME_WITHIN) {
      request.dispatched = true
      armed = { requestId: request.requestId, requested: request.seconds, target }
    } else if (request.dispatched) {
      // The user has taken over.
      armed = null
      supersedePresentation(jobId, fields())
    }
  }

  function confirmArrival() {
    if (!armed || Math.abs(seconds - armed.target) > ARRIVED_WITHIN) return
    const { requestId, requested, target } = armed
    armed = null
    const state = requested - target > SAME_WITHIN ? "clamped" : null
    reportPresentation(jobId, { level: "positioned", ...fields(), requestId, target: requested, state })
  }

  function confirmPicture() {
    isPresented = true
    const request = pendingPresentation(jobId)
    reportPresentation(jobId, {
      level: "presented",
      ...fields(),
      requestId: request?.requestId,
      target: request?.seconds,
    })
  }

  function jump(to: number) {
    const position = clamp(to, 0, total)
    aim(position)
    if (ready) seek(position)
    else pendingJump = position
  }

  function play() {
    // At the end the clock would stop again at once.
    if (seconds >= total - 0.000001) jump(0)
    playing = true
    clock.play()
  }

  function onPulse({ awaitsClock }: Partial<ZrHtmlPulse>) {
    Object.assign(pulse, { hasBegun: true, silentTicks: 0 })
    if (awaitsClock) options.onHang(true)
  }

  function onReport(state: FrameState) {
    const wasReady = ready
    ready = state.ready && !state.seeking
    seconds = state.seconds
    playing = state.playing
    if (ready && !wasReady) destination = null
    if (ready && !isPresented) confirmPicture()
    if (ready) confirmArrival()
    options.onState(state)
    if (!ready) return
    if (!wasReady) options.onSeeked()
    if (pendingJump !== null) {
      const to = pendingJump
      pendingJump = null
      phase = "started"
      return jump(to)
    }
    if (state.key) options.onKey(state.key)
    if (phase !== "started") makeStart()
    if (phase === "started" && !isInferred && isNews(state.inferredDuration)) {
      isInferred = options.onLength(state.inferredDuration)
    }
  }

  function makeStart() {
    if (phase === "loading") {
      aim(start)
      if (start > 0) {
        phase = "travelling"
        return seek(start)
      }
      confirmArrival()
    } else if (Math.abs(seconds - start) > ARRIVED_WITHIN) return
    phase = "started"
    if (!autoplay) return
    playing = true
    clock.play()
  }

  function isNews(length: unknown): length is number {
    if (typeof length !== "number" || !(length > 0 && length < 86400)) return false
    if (durationSource === "fallback") return true
    return (durationSource === "css" || durationSource === "runtime") && length > total + SAME_WITHIN
  }

  return {
    jump,
    play,
    pause: clock.pause,
    dispose() {
      lifetime.abort()
      clock.dispose()
    },
    state: () => ({ seconds, playing, ready }),
    /** Where the picture stands, or will once it has arrived. */
    position: () => pendingJump ?? destination ?? (phase === "loading" ? start : seconds),
  }
}
