// The frame that holds the player's page, and what is said around it.
import { byId } from "../common/elements.ts"
import { currentLocale, t } from "../text/i18n.ts"
import { createScrubber } from "./live-scrubber.ts"
import { play, seek } from "./live-send.ts"
import type { LiveHost } from "./live-types.ts"

/** A new element is a new window: late messages of the old page cannot pass for the next one's. */
export function replaceFrame(page?: { url: string; opaque: boolean }): HTMLIFrameElement {
  const old = byId<HTMLIFrameElement>("liveFrame")
  const frame = old.cloneNode() as HTMLIFrameElement
  frame.setAttribute("sandbox", page && !page.opaque ? "allow-scripts allow-same-origin" : "allow-scripts")
  frame.src = page ? `${page.url}?locale=${encodeURIComponent(currentLocale())}` : "about:blank"
  // Until it has a picture nothing in it answers, and it would not let the keyboard out again.
  frame.tabIndex = -1
  old.replaceWith(frame)
  return frame
}

export function showStatus(text: string, state: "" | "preparing" | "stalled" | "warning" | "failed" = ""): void {
  const line = byId("liveStatus")
  line.textContent = line.title = text
  line.dataset.state = state
}

/** Stands in for the film until that is ready. */
export function showCover(address?: string | null): void {
  const stage = byId("livePreparing")
  stage.classList.toggle("covered", Boolean(address))
  stage.style.setProperty("--cover", address ? `url(${JSON.stringify(address)})` : "none")
}

export function showPreparing(): void {
  byId("livePreparing").hidden = false
  showStatus(t("live.preparing"), "preparing")
}

export function rebuildScrubber(host: LiveHost): void {
  const { durationSeconds, fps, segments } = host.info
  let wasPlaying = false
  host.scrubber?.dispose()
  host.scrubber = createScrubber(byId("liveScrub"), {
    duration: durationSeconds,
    fps,
    segments: segments.map(segment => (segment.outro ? { ...segment, title: t("live.outro") } : segment)),
    seek: seconds => seek(host, seconds),
    onDragStart: () => {
      wasPlaying = host.playing
    },
    onDragEnd: () => wasPlaying && play(host),
  })
  host.scrubber.report(host.position)
}
