// The seek bar of the live dialog. What the user asked for stays ahead of reports that are still on their way.
import type { LiveSegment } from "../../contracts/workbench/live-protocol.ts"
import { element } from "../common/elements.ts"
import { t } from "../text/i18n.ts"

interface ScrubberOptions {
  duration: number
  fps: number
  segments?: LiveSegment[]
  seek: (seconds: number) => void
  onDragStart?: () => void
  onDragEnd?: () => void
}

export type Scrubber = ReturnType<typeof createScrubber>

/**
 * Both parts round down, so 75.9 seconds reads "1:15". Minutes are not carried into hours: 3600
 * seconds reads "60:00".
 */
const clock = (seconds: number) => `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, "0")}`

/**
 * Replaces whatever `root` held and gives it the slider role and range. Without segments, one
 * untitled block covers the bar from 0 to `total`.
 */
function buildTrack(root: HTMLElement, segments: LiveSegment[], total: number) {
  const bar = element("div", "track")
  for (const { title, start, end, outro } of segments.length ? segments : [{ title: "", start: 0, end: total }]) {
    const block = element("span", outro ? "outro-block" : "scene-block", title)
    block.title = t("live.segmentTime", { title, start: clock(start), end: clock(end) })
    block.style.left = `${(100 * start) / total}%`
    // With a total of 20, a segment from 5 to 9 starts at 25% and is 20% wide. An end before the
    // start gives a width of 0 instead of a negative one.
    block.style.width = `${(100 * Math.max(0, end - start)) / total}%`
    bar.append(block)
  }
  const track = element("div", "scrubber-track")
  const head = element("div", "playhead")
  const tip = element("div", "scrubber-tip")
  tip.hidden = true
  track.append(bar, head, tip)
  root.replaceChildren(track)
  root.tabIndex = 0
  root.role = "slider"
  root.ariaLabel = t("live.scrubAria")
  root.ariaValueMin = "0"
  root.ariaValueMax = String(Math.round(total))
  return { track, head, tip }
}

export function createScrubber(root: HTMLElement, options: ScrubberOptions) {
  const { fps, segments = [], seek, onDragStart, onDragEnd } = options
  const frame = 1 / fps
  // At least one frame long, so that a duration of 0 neither divides by zero in the percentages
  // nor pushes the upper limit in `hold` below 0.
  const total = Math.max(frame, options.duration)
  const { track, head, tip } = buildTrack(root, segments, total)
  const listeners = new AbortController()
  const { signal } = listeners

  // A second together with the moment at which it held. While the film plays, the head is worked
  // out from this pair, so it moves on smoothly between reports.
  let base = { seconds: 0, at: performance.now() }
  let playing = false
  let rate = 1
  // Not null exactly while a drag is under way. It then decides where the head stands, and reports
  // are ignored.
  let drag: number | null = null
  let waiting: number | null = null
  // The second that a key asked for, kept until a "seeked" report confirms it or a press on the
  // bar replaces it.
  let keyTarget: number | null = null
  let lastSent: number | null = null
  let announced: number | null = null
  let sending = 0
  let drawing = 0

  // The last place allowed is the start of the last frame, not the end of the film: 10 seconds at
  // 25 fps are held to 9.96.
  const hold = (seconds: number) => Math.min(total - frame, Math.max(0, seconds))
  // A drag goes before the running clock. With a base of 4 seconds, 500 ms later at rate 2, the
  // head stands at 5.
  const headSeconds = () => hold(drag ?? base.seconds + (playing ? ((performance.now() - base.at) / 1000) * rate : 0))

  function draw(): void {
    drawing = 0
    const seconds = headSeconds()
    head.style.left = `${(100 * seconds) / total}%`
    // The slider's value changes only with the whole second, so assistive technology is not given
    // a new one at every frame.
    if (announced !== Math.floor(seconds)) {
      announced = Math.floor(seconds)
      root.ariaValueNow = String(announced)
      root.ariaValueText = clock(announced)
    }
    // The loop feeds itself only while something moves. At rest one drawing is enough, and
    // `standAt` or a resize asks for the next.
    if (playing || drag !== null) redraw()
  }
  function redraw(): void {
    // At most one frame is booked at a time. `draw` sets `drawing` back to 0 first, as otherwise
    // it could not book its successor.
    if (!signal.aborted) drawing ||= requestAnimationFrame(draw)
  }
  function standAt(seconds: number): void {
    base = { seconds, at: performance.now() }
    redraw()
  }

  // Also drops a send that is still booked, so an older drag position cannot follow this one. A
  // place less than half a frame from the last one sent is skipped: at 25 fps, 3.01 after 3.
  function sendNow(seconds: number | null): void {
    cancelAnimationFrame(sending)
    sending = 0
    waiting = null
    if (seconds === null || (lastSent !== null && Math.abs(seconds - lastSent) < frame / 2)) return
    lastSent = seconds
    seek(seconds)
  }
  function dragTo(seconds: number): void {
    drag = waiting = seconds
    // Many moves may arrive within one frame. The callback reads `waiting` when it runs, so only
    // the latest of them is sent.
    sending ||= requestAnimationFrame(() => sendNow(waiting))
    redraw()
  }

  function pointerAt(event: PointerEvent) {
    const { left, width } = track.getBoundingClientRect()
    const x = Math.min(width, Math.max(0, event.clientX - left))
    return { x, seconds: hold(width ? (x / width) * total : 0) }
  }
  function showTip({ x, seconds }: { x: number; seconds: number }): void {
    // The end of a segment belongs to the next one. In a gap, or where the title is empty, the tip
    // shows the time alone.
    const title = segments.find(({ start, end }) => start <= seconds && seconds < end)?.title
    tip.textContent = title ? t("live.scrubTimeTitle", { time: clock(seconds), title }) : clock(seconds)
    tip.style.left = `${x}px`
    // It slides along itself with the pointer, and so never leaves the track.
    tip.style.translate = `${(-100 * seconds) / total}%`
    tip.hidden = false
  }

  function press(event: PointerEvent): void {
    if (event.button !== 0) return
    event.preventDefault()
    try {
      track.setPointerCapture(event.pointerId)
    } catch {
      // The drag then follows only over the bar.
    }
    const pointer = pointerAt(event)
    // An unconfirmed key target would make `report` turn away the reports that follow this drag.
    keyTarget = null
    root.classList.add("dragging")
    // Set before the callback, so that `dragging` is already true for whoever asks from within it.
    drag = pointer.seconds
    onDragStart?.()
    showTip(pointer)
    dragTo(pointer.seconds)
  }
  function move(event: PointerEvent): void {
    const pointer = pointerAt(event)
    showTip(pointer)
    if (drag !== null) dragTo(pointer.seconds)
  }
  function release(event: PointerEvent): void {
    if (drag === null) return
    // After a fling the last move is older than the release; a cancel has no position.
    const seconds = event.type === "pointerup" ? pointerAt(event).seconds : drag
    // Cleared before the seek goes out, so that reports count again and `dragging` is false by the
    // time `onDragEnd` runs.
    drag = null
    root.classList.remove("dragging")
    if (track.hasPointerCapture(event.pointerId)) track.releasePointerCapture(event.pointerId)
    sendNow(seconds)
    standAt(seconds)
    onDragEnd?.()
  }
  function step(event: KeyboardEvent): void {
    // Quick presses add up without waiting for the player: two ArrowRight from second 4 ask for 5
    // and then 6.
    const from = keyTarget ?? headSeconds()
    const distance = event.shiftKey ? 5 : 1
    const targets: Record<string, number> = {
      ArrowLeft: from - distance,
      ArrowRight: from + distance,
      Home: 0,
      End: total,
    }
    const target = targets[event.key]
    if (target === undefined) return
    event.preventDefault()
    event.stopImmediatePropagation()
    keyTarget = hold(target)
    // Forgets the last send, so a key press is sent even when it leads to the same place, as
    // ArrowRight does at the end.
    lastSent = null
    standAt(keyTarget)
    sendNow(keyTarget)
  }

  track.addEventListener("pointerdown", press, { signal })
  track.addEventListener("pointermove", move, { signal })
  track.addEventListener("pointerup", release, { signal })
  track.addEventListener("pointercancel", release, { signal })
  // While a drag goes on, the tip stays although the pointer has left the track.
  track.addEventListener("pointerleave", () => (tip.hidden ||= drag === null), { signal })
  root.addEventListener("keydown", step, { signal })
  window.addEventListener("resize", redraw, { signal })
  redraw()

  return {
    report(seconds: number, isPlaying?: boolean, playbackRate?: number, kind?: string): void {
      if (drag !== null || !Number.isFinite(seconds)) return
      if (keyTarget !== null) {
        // Until the player has reached the key's target, other reports would pull the head back.
        // At 25 fps a "seeked" report may be off by 0.02 seconds; the tiny addition absorbs
        // rounding.
        if (kind !== "seeked" || Math.abs(hold(seconds) - keyTarget) > frame / 2 + 1e-6) return
        keyTarget = null
      }
      // The picture has moved on, so the same place on the bar is a real seek again.
      if (lastSent !== null && Math.abs(seconds - lastSent) > frame) lastSent = null
      playing = Boolean(isPlaying)
      // A missing rate, 0 or NaN counts as normal speed.
      rate = Number(playbackRate) || 1
      standAt(hold(seconds))
    },
    get dragging() {
      return drag !== null
    },
    dispose(): void {
      listeners.abort()
      cancelAnimationFrame(sending)
      cancelAnimationFrame(drawing)
      root.classList.remove("dragging")
    },
  }
}
