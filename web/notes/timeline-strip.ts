// Stepping through a film by frame, second, sentence and scene.

import type { TimelineIndex } from "../../contracts/film/timeline-index.ts"
import { frameAt } from "../../contracts/notes/note-time.ts"
import { clamp } from "../../contracts/values.ts"
import { formatNumber, t } from "../text/i18n.ts"

export { frameAt, noteSeconds } from "../../contracts/notes/note-time.ts"

export type Step =
  | { type: "frame"; delta: number }
  | { type: "second"; delta: number }
  | { type: "sentence"; dir: number }
  | { type: "scene"; dir: number }
  | { type: "time"; seconds: number }
type KeyAction = Step | { type: "goto" } | { type: "annotate" } | { type: "escape" }

type Index = Pick<TimelineIndex, "fps" | "totalFrames" | "scenes" | "outro">
type Key = Partial<Pick<KeyboardEvent, "key" | "code" | "shiftKey" | "metaKey" | "ctrlKey" | "altKey">>
type Stop = { frame: number; sceneIndex?: number }

const KEYLESS_INPUTS = ["button", "submit", "reset", "checkbox", "file", "color", "image"]

const byFrame = (a: Stop, b: Stop) => a.frame - b.frame

/** A seek to the centre lands in the frame even when the player's time carries a rounding error. */
export const frameCenter = (frame: number, fps: number) => (frame + 0.5) / fps

export function secondsText(seconds: number) {
  const tenths = Math.floor(seconds * 10 + 0.000001) / 10
  const digits = { minimumFractionDigits: 1, maximumFractionDigits: 1, useGrouping: false }
  return t("common.seconds", { seconds: formatNumber(tenths, digits) })
}

export function sentenceStops({ scenes, fps }: Index) {
  const firstFrame = (seconds: number) => Math.max(0, Math.ceil(seconds * fps - 0.000001))
  return scenes
    .flatMap(({ index, sentences }) =>
      (sentences ?? []).map(sentence => ({ frame: firstFrame(sentence.start), sceneIndex: index, sentence })),
    )
    .sort(byFrame)
}

export function sceneStops({ scenes, outro }: Index) {
  const stops: Stop[] = scenes.map(({ startFrame, index }) => ({ frame: startFrame, sceneIndex: index }))
  if (outro) stops.push({ frame: outro.startFrame })
  return stops.sort(byFrame)
}

function targetFrame(index: Index, current: number, step: Step) {
  if (step.type === "frame") return current + Math.trunc(step.delta)
  if (step.type === "second") return current + Math.round(step.delta * index.fps)
  if (step.type === "time") return frameAt(step.seconds, index.fps)
  const stops: Stop[] = step.type === "sentence" ? sentenceStops(index) : sceneStops(index)
  if (step.dir < 0) return stops.findLast(({ frame }) => frame < current)?.frame ?? 0
  return stops.find(({ frame }) => frame > current)?.frame ?? current
}

/** The second to seek to. The shorter of the index and the video decides where the film ends. */
export function seekTarget(index: Index, seconds: number, step: Step, duration = Number.NaN) {
  const { fps, totalFrames } = index
  const videoFrames = Number.isFinite(duration) && duration > 0 ? Math.round(duration * fps) : totalFrames
  const last = Math.max(0, Math.min(totalFrames, videoFrames) - 1)
  const current = Math.min(last, frameAt(seconds, fps))
  return frameCenter(clamp(targetFrame(index, current, step), 0, last), fps)
}

export function keyAction({ key, code, shiftKey, metaKey, ctrlKey, altKey }: Key): KeyAction | null {
  if (metaKey || ctrlKey || altKey) return null
  if (key === "ArrowLeft" || key === "ArrowRight") {
    return { type: shiftKey ? "second" : "frame", delta: key === "ArrowLeft" ? -1 : 1 }
  }
  if (key === "PageUp" || key === "PageDown") return { type: "scene", dir: key === "PageUp" ? -1 : 1 }
  // A Chinese input method turns the bracket keys into 【 and 】.
  if (!shiftKey && (key === "[" || key === "【" || code === "BracketLeft")) return { type: "sentence", dir: -1 }
  if (!shiftKey && (key === "]" || key === "】" || code === "BracketRight")) return { type: "sentence", dir: 1 }
  if (key === "g" || key === "G" || code === "KeyG") return { type: "goto" }
  if (key === "a" || key === "A" || code === "KeyA") return { type: "annotate" }
  return key === "Escape" ? { type: "escape" } : null
}

/** Whether a key belongs to the control that has the focus. Sliders and radio buttons keep their arrows. */
export function isTypingTarget(target: EventTarget | null | undefined) {
  const element = target as Partial<HTMLInputElement> | null | undefined
  const tag = element?.tagName?.toLowerCase()
  if (!element || !tag) return false
  if (element.isContentEditable || element.closest?.("[data-keys-local]")) return true
  if (tag === "input") return !KEYLESS_INPUTS.includes(String(element.type).toLowerCase())
  return tag === "textarea" || tag === "select"
}

/** Finds a time in loose words, as in "第 12 秒". The editor's boundary fields use the strict reader of the selection. */
export function parseTime(text: string): number | null {
  const clock = String(text ?? "")
    .replaceAll("：", ":")
    .replace(/[^\d.:]/g, "")
  if (!/^\d+(\.\d+)?(:\d+(\.\d+)?)*$/.test(clock)) return null
  const parts = clock.split(":").map(Number)
  return parts.every(Number.isFinite) ? parts.reduce((sum, part) => sum * 60 + part) : null
}
