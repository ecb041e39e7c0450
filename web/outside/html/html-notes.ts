// The on-frame note tool over the viewer's stage.
import type { HtmlSessionAnswer } from "../../../contracts/work/html-report.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import { createReviewer, type ReviewerParts } from "../../notes/review.ts"
import type { Note } from "../../notes/review-note.ts"
import { reviewRoutes } from "../../notes/review-routes.ts"
import type { ViewerDialog } from "./html-dialog.ts"
import type { Playback } from "./html-playback.ts"

type NotesOptions = Pick<ReviewerParts, "api" | "copy"> & {
  answer(): HtmlSessionAnswer | undefined
  playback(): Playback | undefined
  onSeek(seconds: number): void
}

/**
 * Lets the reviewer, which is made for a video, work on an HTML page. It gets an object with the
 * members of a video element, fed from the session answer, the stage and the playback.
 */
export function createViewerNotes({ part }: ViewerDialog, { answer, playback, ...given }: NotesOptions) {
  const [stage, form] = [part("stage"), part<HTMLFormElement>("composer")]
  const field = form.querySelector("[data-note-text]") as HTMLTextAreaElement
  const clearButton = form.querySelector("[data-note-clear]") as HTMLElement
  const events = new EventTarget()
  // Getters, because answer and playback may be undefined now and be replaced later. Until they
  // exist, size, duration and time read as 0.
  const video = {
    get videoWidth() {
      return answer()?.width ?? 0
    },
    get videoHeight() {
      return answer()?.height ?? 0
    },
    get clientWidth() {
      return stage.clientWidth
    },
    get clientHeight() {
      return stage.clientHeight
    },
    get hidden() {
      return stage.hidden
    },
    get duration() {
      return answer()?.durationSeconds ?? 0
    },
    get currentTime() {
      return playback()?.state().seconds ?? 0
    },
    pause: () => playback()?.pause(),
    addEventListener: events.addEventListener.bind(events),
  }
  const places = { overlay: part("overlay"), form, list: part("note-list"), panel: part("notes") }
  // Besides api and copy, the rest carries onSeek, through which the reviewer can move the
  // picture.
  const reviewer = createReviewer({ video, ...places, ...given })
  part("annotate").addEventListener("click", reviewer.start)

  function load(
    job: JobRecord & { source?: string },
    { entry, width, height, fps, durationSeconds }: HtmlSessionAnswer,
  ) {
    const own = job.sourceHtml
    // The session's entry wins over the one stored in the job, and the path falls back to the
    // job's source if sourceHtml has none.
    const source = { ...own, kind: "html", path: own?.path ?? job.source, entry: entry ?? own?.entry, width, height }
    return reviewer.load(job.id, { fps, totalSeconds: durationSeconds, scenes: [], sourceVideo: source }, source)
  }

  return {
    reviewer,
    load,
    /** A note that is being written follows the picture. */
    moved: () => void events.dispatchEvent(new Event("seeked")),
    // A marked area alone counts as writing, even with no text: the clear button is visible then.
    // Blanks alone do not count.
    isWriting: () => reviewer.active && (field.value.trim() !== "" || !clearButton.hidden),
    /** Whether somebody else, an agent usually, has changed the notes. */
    async areStale(id: string) {
      const { notes = [] } = await reviewRoutes(given.api, id).read()
      // Compares id, status and text, and sorts first so that another order does not count as a
      // change. Other fields may differ without making the notes stale.
      const listed = (list: Note[]) => String(list.map(({ id, status, note }) => [id, status, note]).sort())
      return listed(notes) !== listed(reviewer.notes)
    },
  }
}
