// The page's one muted preview. Its box is laid over a cover, never moved into it: a frame that is moved loads again.
import type { LiveCommand, LiveSessionAnswer } from "../../contracts/workbench/live-protocol.ts"
import { byId } from "../common/elements.ts"
import { commandPlayer, playerReport, playerSandbox } from "./player-link.ts"
import { createPreparation, type PreparationHost } from "./sample-preparation.ts"

type PreviewState = "preparing" | "playing" | "error" | "stopped"

interface PreviewOptions {
  onState?: (state: PreviewState, detail?: string) => void
  /** Without it the film loops. */
  onEnded?: () => void
  /** Follows its host while the page scrolls; otherwise scrolling ends it. */
  track?: boolean
}

/**
 * Each start makes a new object, and that object serves as its token: a pending step compares it
 * with active to see whether it still counts.
 */
type Preview = PreviewOptions & { no: string; host: Element; session?: LiveSessionAnswer; playing?: boolean }

export type SharedPreview = ReturnType<typeof createSharedPreview>

const MAX_MESSAGE = 80

export function createSharedPreview({ api, post, getState }: PreparationHost) {
  const prepare = createPreparation({ api, post, getState })
  const box = byId("libraryPreview")
  let frame = byId<HTMLIFrameElement>("libraryPreviewFrame")
  let active: Preview | undefined
  let following = 0

  // The rectangle is relative to the viewport, so it goes stale with a resize or a scroll and has
  // to be measured again.
  function place(): void {
    if (!active) return
    const { left, top, width, height } = active.host.getBoundingClientRect()
    Object.assign(box.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
  }

  // Runs once per animation frame and goes on until end cancels it.
  function follow(): void {
    place()
    following = requestAnimationFrame(follow)
  }

  function end(state: PreviewState, detail?: string): void {
    const ended = active
    if (!ended) return
    // Cleared first, so that pending steps of the old preview see they are no longer needed. The
    // callback comes last, when the frame is already replaced, and may start another preview at
    // once.
    active = undefined
    cancelAnimationFrame(following)
    // A new element is a new window: late messages of the old page cannot pass for the next one's.
    const fresh = frame.cloneNode() as HTMLIFrameElement
    fresh.setAttribute("sandbox", "allow-scripts")
    fresh.src = "about:blank"
    frame.replaceWith(fresh)
    frame = fresh
    box.hidden = true
    box.classList.remove("playing")
    ended.onState?.(state, detail)
  }

  const stop = () => end("stopped")

  async function start(no: string, host: Element, options: PreviewOptions = {}): Promise<void> {
    // Asking again for the sample already active on the same host keeps it running, and the new
    // options are not taken over.
    if (active?.no === no && active.host === host) return
    stop()
    const preview: Preview = { ...options, no, host }
    // Compares the object, not the number, so it is false even when the same sample was stopped
    // and started again.
    const isNeeded = () => active === preview
    active = preview
    preview.onState?.("preparing")
    try {
      const work = await prepare(no, { isNeeded, onPreparing: text => preview.onState?.("preparing", text) })
      if (!work || !isNeeded()) return
      const session: LiveSessionAnswer = await post(`/api/jobs/${work.id}/live`, { preview: true })
      if (!isNeeded()) return
      preview.session = session
      if (preview.track) follow()
      else place()
      box.hidden = false
      // The sandbox is set before the address, because the restrictions that count are those in
      // place when the load begins.
      frame.setAttribute("sandbox", playerSandbox(session))
      frame.src = session.url
    } catch (error) {
      // A failure that arrives after another preview has taken over must not end that one.
      if (isNeeded()) end("error", (error as Error).message)
    }
  }

  function receive(event: MessageEvent): void {
    const preview = active
    const report = preview?.session && playerReport(event, frame, preview.session)
    if (!report) return
    const send = (command: LiveCommand) => commandPlayer(frame, preview.session!, command)
    // An error from the running page is reported but leaves the preview active, whereas a failed
    // start ends it.
    if (report.kind === "error") preview.onState?.("error", String(report.message ?? "").slice(0, MAX_MESSAGE))
    else if (report.kind === "ready") send({ action: "play", muted: true })
    else if (report.kind === "ended" && preview.onEnded) preview.onEnded()
    else if (report.kind === "ended") {
      // Without an onEnded callback the film goes back to its beginning and plays on, still muted.
      send({ seekSeconds: 0 })
      send({ action: "play", muted: true })
    } else if (report.kind === "frame" && report.playing === true && !preview.playing) {
      // Frame reports keep coming, and this flag lets only the first playing one reveal the box
      // and report the state. A loop does not report it again.
      preview.playing = true
      box.classList.add("playing")
      preview.onState?.("playing")
    }
  }

  window.addEventListener("message", receive)
  window.addEventListener("resize", place)
  // Scroll events of inner elements do not bubble, so the listener captures them on their way
  // down. Unless the preview tracks its host, scrolling anywhere in the page stops it.
  window.addEventListener("scroll", () => active?.track || stop(), { capture: true, passive: true })
  // Handing out prepare lets other parts of the page share its requests and finished works.
  return { prepare, start, stop, isActive: (host: Element | null) => active !== undefined && active.host === host }
}
