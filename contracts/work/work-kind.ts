import type { JobRecord } from "./job.ts"

/** A film of the workbench's own, or the user's video file, page or project, which was opened in place or copied. */
export type WorkKind = "own" | "video-file" | "external-html" | "external-remotion"

type Sources = Partial<Pick<JobRecord, "kind" | "sourceVideo" | "sourceHtml">> & {
  externalSource?: { kind?: string } | null
}

/** What a work is, whichever of these fields its record has: older ones lack some, and only pages have a `kind`. */
export function workKind(job: Sources | null | undefined): WorkKind {
  const { kind, sourceVideo, sourceHtml, externalSource } = job ?? {}
  if (sourceVideo || kind === "video-file") return "video-file"
  if (sourceHtml || externalSource?.kind === "html" || kind === "external-html") return "external-html"
  return externalSource || String(kind).startsWith("external-") ? "external-remotion" : "own"
}
