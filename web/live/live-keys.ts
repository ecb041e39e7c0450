// Keys pressed in the workbench, and those that the player's page hands over.

import { isRecord } from "../../contracts/values.ts"
import { keepsKey } from "../../contracts/workbench/control-keys.ts"
import { byId } from "../common/elements.ts"
import { choosePalette, chooseRate, chooseVoice, RATES } from "./live-controls.ts"
import { pause, play, seek } from "./live-send.ts"
import type { LiveHost } from "./live-types.ts"

/**
 * Escape leaves full screen first, then the owner's onShortcut may take the key, and the player's
 * own actions come last. The answer says whether the key was used.
 */
export function shortcut(host: LiveHost, key: string, shift: boolean): boolean {
  if (key.toLowerCase() === "escape" && document.fullscreenElement) {
    void document.exitFullscreen()
    return true
  }
  if (host.options.onShortcut?.(key, shift)) return true
  const action = ACTIONS.get(key.toLowerCase())
  action?.(host)
  return Boolean(action)
}

const ACTIONS = new Map<string, (host: LiveHost) => void>([
  [" ", host => (host.playing ? pause(host) : play(host))],
  ["arrowleft", host => seek(host, host.position - 1)],
  ["arrowright", host => seek(host, host.position + 1)],
  ["c", nextPalette],
  ["v", host => byId<HTMLInputElement>("liveVoice").disabled || chooseVoice(host, host.state.muted)],
  ["[", host => stepSentence(host, -1)],
  ["]", host => stepSentence(host, 1)],
  ["-", host => stepRate(host, -1)],
  ["=", host => stepRate(host, 1)],
])

function nextPalette(host: LiveHost): void {
  const chips = [...byId("livePalettes").querySelectorAll<HTMLButtonElement>("button:enabled")]
  // From the last chip it wraps to the first. If the chosen palette has no enabled chip, findIndex
  // gives -1 and the first chip is next; with no chips at all nothing is chosen.
  const next = chips[(chips.findIndex(chip => chip.dataset.palette === host.paletteId) + 1) % chips.length]
  if (next?.dataset.palette) choosePalette(host, next.dataset.palette)
}

function stepRate(host: LiveHost, direction: number): void {
  // One step beyond either end of RATES finds undefined, and the pace stays.
  const rate = RATES[RATES.indexOf(host.state.playbackRate) + direction]
  if (rate) chooseRate(host, rate)
}

function stepSentence(host: LiveHost, direction: number): void {
  // One frame of margin keeps a jump from landing where it began. At 30 fps and position 4.02, a
  // start at 4 is not below 3.987, so going back reaches the sentence before.
  const frame = 1 / host.info.fps
  const starts = sentenceStarts(host)
  const start =
    direction < 0 ? starts.findLast(at => at < host.position - frame) : starts.find(at => at > host.position + frame)
  if (start !== undefined) seek(host, start)
}

function sentenceStarts(host: LiveHost): number[] {
  const sources = [host.sentenceStarts, captionStarts(host), host.info.segments.map(({ start }) => start)]
  // The first source with entries wins: reported sentences, then captions, then segments. The
  // search in stepSentence relies on the ascending order.
  return [...new Set(sources.find(starts => starts.length))].sort((a, b) => a - b)
}

function captionStarts({ job, info }: LiveHost): number[] {
  const { scenes } = job as { scenes?: unknown }
  if (!Array.isArray(scenes)) return []
  return info.segments.flatMap(({ start }, index) => {
    const captions: unknown[] = Array.isArray(scenes[index]?.captions) ? scenes[index].captions : []
    // Caption frames count from their own segment: one that starts at 6 s with frame 45 at 30 fps
    // gives 7.5 s.
    return captions.flatMap(caption => (isRecord(caption) ? start + Number(caption.startFrame) / info.fps : []))
  })
}

export function onKeyDown(host: LiveHost, event: KeyboardEvent): void {
  // Keys already handled, belonging to text composition or held with Meta, Control or Alt are left
  // alone.
  if (event.defaultPrevented || event.isComposing || event.metaKey || event.ctrlKey || event.altKey) return
  const target = event.target instanceof HTMLElement ? event.target : document.body
  if (target.isContentEditable || target.closest("input, textarea, select")) return
  if (keepsKey(target, event.key)) return
  const stage = byId("liveStage")
  // An open dialog covers the player unless the stage is inside it, as it is in the live dialog.
  const covered = [...document.querySelectorAll("dialog[open]")].some(dialog => !dialog.contains(stage))
  if (covered || !stage.checkVisibility()) return
  if (shortcut(host, event.key, event.shiftKey)) event.preventDefault()
}
