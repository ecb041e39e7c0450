// The source text beside the captions: a click on a caption marks the place that its scene quotes.

import { sourceParagraphs as paragraphSpans } from "../../../contracts/board/source-quotes.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { element } from "../../common/elements.ts"
import { t } from "../../text/i18n.ts"

/**
 * start and end are offsets into the whole source, with end just behind the last character. A
 * QuoteRange counts the same way, so the two can be compared directly.
 */
type Paragraph = { paragraph: number; start: number; end: number; text: string }
type QuoteRange = { start: number; end: number; paragraph?: number; method?: string }
type Project = { scenes?: { captions?: { text: string }[]; sourceRange?: QuoteRange | null }[] }
type Resolved = NonNullable<ReturnType<typeof resolvedRange>>

/**
 * The two missing flags tell a file that could not be read from one that is merely empty; each
 * case gets its own message.
 */
interface Evidence {
  project?: Project | null
  source?: string
  projectMissing?: boolean
  sourceMissing?: boolean
}

const METHODS = new Map([
  ["exact", "evidence.methodExact"],
  ["normalized-whitespace", "evidence.methodNormalized"],
  ["closest-match", "evidence.methodClosest"],
])

export function sourceParagraphs(source: string): Paragraph[] {
  // The text is cut from the source unchanged, line ends included, so that an offset minus start
  // is also the place within text.
  return paragraphSpans(source).map(span => ({ ...span, text: source.slice(span.start, span.end) }))
}

export function resolvedRange(source: string, paragraphs: Paragraph[], range?: QuoteRange | null) {
  if (!range || !Number.isInteger(range.start) || !Number.isInteger(range.end)) return null
  // An empty, reversed or overlong range is refused as a whole, not trimmed: after a change of the
  // source it could mark the wrong words. An end equal to the length is still valid.
  if (range.start < 0 || range.end <= range.start || range.end > source.length) return null
  // Both comparisons are strict, so a quote that ends exactly where a paragraph starts does not
  // touch it.
  const touched = paragraphs.filter(({ start, end }) => range.start < end && range.end > start)
  // The declared paragraph counts only if the quote touches it and does not start before it. For
  // paragraphs at 0 to 9 and 14 to 17, a quote from 1 to 16 that declares the second falls back to
  // the first.
  const declared = touched.find(({ paragraph, start }) => paragraph === range.paragraph && start <= range.start)
  const first = declared ?? touched[0]
  // A quote that lies wholly between paragraphs touches none and gives null, like an invalid
  // range.
  return first ? { range, paragraphs: touched, first } : null
}

function matchStatus({ range, paragraphs, first }: Resolved): string {
  const location =
    paragraphs.length > 1
      ? t("evidence.paragraphRange", { first: first.paragraph, last: paragraphs.at(-1)?.paragraph })
      : t("evidence.paragraph", { number: first.paragraph })
  return t("evidence.matchStatus", { location, method: t(METHODS.get(range.method ?? "") ?? "evidence.matched") })
}

function drawSource(paragraphs: Paragraph[]) {
  const article = element("article", "evidence-source")
  article.ariaLabel = t("evidence.sourceLabel")
  article.tabIndex = 0
  // The paragraph objects themselves are the keys, so mark works only with ranges resolved against
  // this very array. renderEvidence passes the same one to both.
  const drawn = new Map(paragraphs.map(paragraph => [paragraph, element("p", "", paragraph.text)]))
  for (const [{ paragraph }, line] of drawn) line.dataset.paragraph = String(paragraph)
  article.append(...drawn.values())

  function mark(resolved: Resolved | null): void {
    for (const [paragraph, line] of drawn) {
      const active = resolved?.paragraphs.includes(paragraph) === true
      // aria-current also serves as the record of which lines are marked. Lines that were plain
      // and stay plain are left alone.
      if (!active && !line.ariaCurrent) continue
      line.classList.toggle("active", active)
      line.ariaCurrent = active ? "true" : null
      const { text, start } = paragraph
      if (!resolved || !active) {
        line.textContent = text
        continue
      }
      // For "Two" at 14 and a quote from 11 to 16, from is 0 and to is 2, which marks "Tw".
      // Without Math.max the -3 would count from the end of the text. An end beyond the paragraph
      // needs no limit, as slice stops there.
      const from = Math.max(0, resolved.range.start - start)
      const to = resolved.range.end - start
      line.replaceChildren(text.slice(0, from), element("mark", "", text.slice(from, to)), text.slice(to))
    }
    if (resolved) drawn.get(resolved.first)?.scrollIntoView({ behavior: "smooth", block: "center" })
  }
  return { article, mark }
}

export function renderEvidence(root: HTMLElement, evidence: Evidence): void {
  const { project, source = "", projectMissing = false, sourceMissing = false } = evidence
  const heading = element("div")
  heading.append(element("h3", "", t("evidence.heading")), element("p", "hint", t("evidence.hint")))
  const status = element("p", "soft", t("evidence.selectCaption"))
  status.role = "status"
  status.ariaLive = "polite"
  root.replaceChildren(heading, status)
  const explain = (place: HTMLElement, what: string, hint: string) => {
    status.textContent = what
    place.append(element("p", "hint", hint))
  }
  // Without the source there is nothing to mark, so the captions are not drawn either, even if the
  // project was read.
  if (sourceMissing) {
    explain(root, t("evidence.sourceMissing"), t("evidence.legacySourceHint"))
    return
  }

  const paragraphs = sourceParagraphs(source)
  const { article, mark } = drawSource(paragraphs)
  const captions = element("section", "evidence-captions")
  captions.ariaLabel = t("evidence.captionLabel")
  const grid = element("div", "evidence-grid")
  grid.append(captions, article)
  root.append(grid)
  // The source is already on the page by now and stays readable when there are no captions to
  // click.
  if (!project?.scenes?.length) {
    const what = t(projectMissing ? "evidence.projectMissing" : "evidence.noCaptions")
    explain(captions, what, t("evidence.regenerateHint"))
    return
  }

  function captionRow(text: string, resolved: Resolved | null): HTMLElement {
    const button = element("button", "text-button", text)
    button.ariaPressed = "false"
    button.addEventListener("click", () => {
      for (const other of captions.querySelectorAll("button")) other.ariaPressed = String(other === button)
      mark(resolved)
      status.textContent = resolved ? matchStatus(resolved) : t("evidence.unmatched")
    })
    const row = element("div")
    // A caption without a place in the source says so at once, and again in the status line when
    // it is clicked.
    row.append(button, ...(resolved ? [] : [element("p", "hint", t("evidence.unmatched"))]))
    return row
  }
  // The index runs over all scenes, also those skipped for lack of captions, so the third scene
  // keeps the number 3 when the second has none.
  for (const [index, scene] of project.scenes.entries()) {
    if (!scene.captions?.length) continue
    // The range belongs to the scene, so all its captions mark the same place.
    const resolved = resolvedRange(source, paragraphs, scene.sourceRange)
    const group = element("section")
    group.append(element("h4", "hint", t("editor.sceneNumber", { number: index + 1 })))
    group.append(...scene.captions.map(({ text }) => captionRow(text, resolved)))
    captions.append(group)
  }
  if (!captions.firstChild) explain(captions, t("evidence.noCaptions"), t("evidence.voiceHint"))
}

export function createEvidenceLoader(root: HTMLElement, fetchFile: typeof fetch = (...args) => fetch(...args)) {
  let current: AbortController | undefined

  async function load(jobId: string, { projectReady = true } = {}): Promise<boolean> {
    // A new load ends the one before. Each call keeps its own signal, because current already
    // belongs to the later call when an earlier one wakes up.
    current?.abort()
    current = new AbortController()
    const { signal } = current
    const read = async (name: string) => {
      const answer = await fetchFile(`/jobs/${encodeURIComponent(jobId)}/${name}`, { signal })
      // fetch does not reject on a status such as 404. The throw turns it into a rejection, which
      // is shown as a missing file.
      if (!answer.ok) throw new Error(`${name}: ${answer.status}`)
      return answer
    }
    root.ariaBusy = "true"
    root.replaceChildren(element("p", "hint", t("evidence.loading")))
    // Waiting for both outcomes lets one file be shown when the other fails. If the project is not
    // ready, null counts as success, so the view speaks of no captions and not of a missing
    // project.
    const [project, source] = await Promise.allSettled([
      projectReady ? read("project.json").then(answer => answer.json()) : null,
      read("source.txt").then(answer => answer.text()),
    ])
    // After an abort the root belongs to a newer load or has been cleared, so nothing may be
    // drawn. False tells the caller that this load was overtaken.
    if (signal.aborted) return false
    renderEvidence(root, {
      project: project.status === "fulfilled" ? project.value : null,
      source: source.status === "fulfilled" ? source.value : "",
      projectMissing: project.status === "rejected",
      sourceMissing: source.status === "rejected",
    })
    root.ariaBusy = null
    return true
  }

  function clear(): void {
    current?.abort()
    root.ariaBusy = null
    root.replaceChildren()
  }
  return { load, clear }
}

export function projectEvidenceReady(job: Partial<JobRecord> & { hasProject?: boolean }): boolean {
  // An explicit hasProject decides, even when it is false; the other signs count only when it is
  // absent.
  return job.hasProject ?? Boolean(job.compiledAt || job.hasVideo || job.status === "compiled" || job.status === "done")
}
