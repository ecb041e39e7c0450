// Hand-offs for works whose picture comes from the user's own files, and what the user is told of the open notes file.

import type { PickRect } from "../../contracts/notes/note-time.ts"
import { type ReviewLocation, UNFINISHED } from "../../contracts/notes/review-note.ts"
import { t } from "../text/i18n.ts"
import { showLine } from "./review-redraw.ts"

/** A video file or an HTML project; sizes are the source's own pixels. */
export type SourceRecord = { path?: string; kind?: string; entry?: string; width?: number; height?: number }
export type RemotionRecord = {
  kind: "remotion"
  sourceDir: string
  composition: string
  width?: number
  height?: number
}

type Target = { start?: number; t?: number; rect?: PickRect | null }
type Carrier = { external?: unknown; scenes?: readonly object[] } | null | undefined
type NoticeStorage = Pick<Storage, "getItem" | "setItem">

const announced = new Set<string>()

/** Names the source and the open notes file in a hand-off's first line, whose last sentence stays the intent rule. */
export function withOpenReview(text: string, location?: ReviewLocation | null) {
  const [firstLine] = text.split("\n", 1)
  const intent = t("editor.intentRule")
  const endsWithIntent = firstLine.endsWith(intent)
  const sentences = [
    endsWithIntent ? firstLine.slice(0, -intent.length).trimEnd() : firstLine,
    t("review.sourceIntent"),
  ]
  const path = location?.path
  if (path) sentences.push(t("review.openFile", { path }))
  if (path && location.fallback) sentences.push(t("review.openFallback", { path }))
  if (endsWithIntent) sentences.push(intent)
  return sentences.join(" ") + text.slice(firstLine.length)
}

/** Without the account's name, so that screenshots of the workbench don't show it. */
export function displayPath(path: string | null | undefined) {
  return String(path ?? "")
    .replace(/^\/(?:Users|home)\/[^/]+/, "~")
    .replace(/^[A-Za-z]:\\Users\\[^\\]+/, "~")
}

/** Says that the open notes file was written: once for each file. */
export function takeOpenReviewNotice(location: ReviewLocation | null | undefined, storage?: NoticeStorage | null) {
  const path = location?.path
  if (!path || location.notice !== true || announced.has(path)) return ""
  if (location.fallback && !location.existingReview) return ""
  announced.add(path)

  const key = `sorvane.review-notice:${path}`
  try {
    const kept = storage ?? globalThis.localStorage
    if (kept?.getItem(key)) return ""
    kept?.setItem(key, "1")
  } catch {
    // Without storage the notice comes once for each load of the page.
  }

  const shown = { path: displayPath(path) }
  if (location.existingReview) return t("review.openOtherWorkNotice", shown)
  return t(/[/\\]video-review\.json$/.test(path) ? "review.openProjectNotice" : "review.openVideoNotice", shown)
}

export function openReviewLocationText(location: ReviewLocation | null | undefined) {
  if (!location?.path) return ""
  return t(location.fallback ? "review.openFallback" : "review.openFile", { path: displayPath(location.path) })
}

/** The service words its warnings in Chinese only: the line says what they mean, and its tooltip has them whole. */
export function showOpenReviewWarning(line: HTMLElement, location: ReviewLocation | null | undefined): void {
  const { warnings = [], path = "", fallback } = location ?? {}
  const shown = { path: displayPath(path) || "video-review.json" }
  if (warnings.some(text => text.startsWith(UNFINISHED))) showLine(line, t("review.openOutOfStep", shown))
  // Of a file that had to go elsewhere the location's own line tells.
  else showLine(line, warnings.length && !fallback ? t("review.openPartlyTaken", shown) : "")
  line.title = warnings.join("\n")
}

export function hasSourceVideo(source: SourceRecord | null | undefined): source is SourceRecord & { path: string } {
  return typeof source?.path === "string" && source.path !== ""
}

export function hasExternalRemotion(record: unknown): record is RemotionRecord {
  const { kind, sourceDir, composition } = (record ?? {}) as Partial<RemotionRecord>
  return kind === "remotion" && typeof sourceDir === "string" && sourceDir !== "" && typeof composition === "string"
}

export function externalRemotionSource(index: Carrier, storyboard?: Carrier): RemotionRecord | null {
  const ofScenes = index?.scenes?.map(scene => (scene as Carrier)?.external).find(hasExternalRemotion)
  const candidate = index?.external ?? ofScenes ?? storyboard?.external
  return hasExternalRemotion(candidate) ? candidate : null
}

export function sourceVideoLocation(source: SourceRecord | null | undefined, target: Target | null | undefined) {
  const { path, kind, entry, width = 0, height = 0 } = source ?? {}
  const rect = Array.isArray(target?.rect) ? target.rect : undefined
  const pixels = ([x, y, w, h]: PickRect) => ({
    x: Math.round(x * width),
    y: Math.round(y * height),
    width: Math.round(w * width),
    height: Math.round(h * height),
  })
  return {
    path,
    ...(kind === "html" && { entry }),
    timestampSeconds: target?.start ?? target?.t ?? 0,
    ...(rect && { rectNormalized: [...rect] }),
    ...(rect && width > 0 && height > 0 && { rectPixels: pixels(rect) }),
  }
}

export function externalRemotionLocation(record: RemotionRecord | null | undefined, target: Target | null | undefined) {
  return { ...sourceVideoLocation({ ...record, path: record?.sourceDir }, target), composition: record?.composition }
}
