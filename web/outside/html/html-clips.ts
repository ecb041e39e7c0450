// The clips of a HyperFrames composition as a way to get around. Timing that isn't known is shown as unknown.
import { isFiniteNumber } from "../../../contracts/values.ts"
import { element } from "../../common/elements.ts"
import { secondsText } from "../../notes/timeline-strip.ts"
import { t } from "../../text/i18n.ts"

/**
 * The fields are unknown because nothing has checked them yet; htmlClipTimelineModel does that for
 * each one.
 */
type Clip = { id?: unknown; start?: unknown; duration?: unknown }

/**
 * Zero counts as known, so a clip at the very start keeps its place; a negative number or a
 * non-number becomes null.
 */
const known = (seconds: unknown) => (isFiniteNumber(seconds) && seconds >= 0 ? seconds : null)

/** `left` and `width` are percentages of the film. */
export function htmlClipTimelineModel(clips: readonly Clip[] | null | undefined, total: number) {
  return (clips ?? []).map(clip => {
    const id = String(clip.id ?? "")
    const [start, duration] = [known(clip.start), known(clip.duration)]
    // A start past the end is held at the right edge: 12 of 10 seconds gives 100, not 120.
    const left = start !== null && total > 0 ? Math.min(100, (start / total) * 100) : 0
    if (start === null || duration === null) {
      return { id, start, duration, label: t("live.htmlClipTimingUnknown", { id }), left, width: null }
    }
    const label = t("live.htmlClipRange", { id, start: secondsText(start), end: secondsText(start + duration) })
    // The bar is cut where the film ends, while the label keeps the full range. A clip from 8
    // lasting 4 in a film of 10 has 2 seconds left, so its width is 20.
    const width = total > 0 ? (Math.min(duration, Math.max(0, total - start)) / total) * 100 : null
    return { id, start, duration, label, left, width }
  })
}

export function showClips(list: HTMLElement, clips: readonly Clip[], total: number, jump: (seconds: number) => void) {
  const rows = htmlClipTimelineModel(clips, total).map(({ id, start, label, left, width }) => {
    const button = element("button", "clip", label)
    // A known start is enough to jump to, even if the duration is unknown. The fallback to 0 is
    // out of reach by click, since the button is then disabled.
    Object.assign(button, { title: label, ariaLabel: label, disabled: start === null, onclick: () => jump(start ?? 0) })
    if (width === null) button.dataset.timing = "unknown"
    else Object.assign(button.style, { left: `${left}%`, width: `${width}%` })
    const [row, rail] = [element("div", "html-clip"), element("div", "html-clip-rail")]
    rail.append(button)
    row.append(element("span", "hint clip", id), rail)
    return row
  })
  // An empty list is hidden and also emptied, so rows of an earlier call do not linger.
  list.hidden = !rows.length
  list.replaceChildren(...(rows.length ? [element("h2", "hint", t("live.htmlClipTimeline")), ...rows] : []))
}
