// The sandboxed frame of an HTML work: talking to the clock inside it, and fitting it into the stage.

import { plainLine } from "../../../contracts/quotation.ts"
import { isFiniteNumber, isRecord } from "../../../contracts/values.ts"
import type { ZrHtmlControl, ZrHtmlPulse, ZrHtmlState } from "../../../contracts/workbench/live-protocol.ts"
import { contentBox } from "../../notes/review-geometry.ts"
import { t } from "../../text/i18n.ts"

export type FrameState = {
  seconds: number
  playing: boolean
  ready: boolean
  seeking: boolean
  error?: string
  diagnostics: string[]
  inferredDuration?: number
  key?: ZrHtmlState["key"]
}

/** The page itself can write into these, and they stand in the workbench's own line. */
const MAX_DIAGNOSTICS = 12
const MAX_DETAIL = 300

const KEYS = [" ", "ArrowLeft", "ArrowRight"]

const textOf = (code: unknown, detail: string) =>
  code === "LOAD_SLOW" ? t("live.htmlLoadSlow", { address: detail }) : detail

/** The frame has no origin: messages go to "*", and only its window tells its reports from anybody else's. */
export function htmlFrameController(
  frame: HTMLIFrameElement,
  onState: (state: FrameState) => void,
  onPulse?: (pulse: Partial<ZrHtmlPulse>) => void,
  win = window,
) {
  let disposed = false

  function onMessage({ source, origin, data }: MessageEvent) {
    if (disposed || !source || source !== frame.contentWindow || origin !== "null") return
    if (data?.type === "zr-html-pulse") onPulse?.(data)
    if (data?.type !== "zr-html-state") return
    const { seconds, playing, error, inferredDuration, key } = data
    if (!isFiniteNumber(seconds) || seconds < 0 || typeof playing !== "boolean") return
    const entries: unknown[] = Array.isArray(data.diagnostics) ? data.diagnostics.slice(0, MAX_DIAGNOSTICS) : []
    onState({
      seconds,
      playing,
      ready: data.ready === true,
      seeking: data.seeking === true,
      ...(typeof error === "string" && { error: plainLine(error, MAX_DETAIL) }),
      diagnostics: entries.flatMap(entry =>
        isRecord(entry) && typeof entry.detail === "string"
          ? textOf(entry.code, plainLine(entry.detail, MAX_DETAIL))
          : [],
      ),
      ...(inferredDuration !== undefined && { inferredDuration }),
      ...(KEYS.includes(key) && { key }),
    })
  }

  function send(control: Omit<ZrHtmlControl, "type">) {
    if (!disposed) frame.contentWindow?.postMessage({ type: "zr-html-control", ...control }, "*")
  }

  win.addEventListener("message", onMessage)
  return {
    play: () => send({ command: "play" }),
    pause: () => send({ command: "pause" }),
    seek(seconds: number) {
      if (isFiniteNumber(seconds) && seconds >= 0) send({ command: "seek", seconds })
    },
    dispose() {
      disposed = true
      win.removeEventListener("message", onMessage)
    },
  }
}

/** The page keeps its own viewport and is scaled as a whole. */
export function htmlFrameLayout(width: number, height: number, containerWidth: number, containerHeight: number) {
  const box = contentBox(width, height, containerWidth, containerHeight)
  return { ...box, scale: width ? box.width / width : 1 }
}

export function fitFrame(frame: HTMLElement, stage: HTMLElement, { width, height }: { width: number; height: number }) {
  const { left, top, scale } = htmlFrameLayout(width, height, stage.clientWidth, stage.clientHeight)
  const transform = `translate(${left}px, ${top}px) scale(${scale})`
  Object.assign(frame.style, { width: `${width}px`, height: `${height}px`, transform })
}
