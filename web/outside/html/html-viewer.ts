// One opening of the HTML viewer: it loads a work's picture, follows its revisions, and ends when it is closed.
import type { HtmlSessionAnswer } from "../../../contracts/work/html-report.ts"
import type { JobRecord } from "../../../contracts/work/job.ts"
import type { RouteCall } from "../../notes/review-note.ts"
import { t } from "../../text/i18n.ts"
import { htmlWorkTypeLabel } from "../../text/work-status.ts"
import { refreshWarningText } from "../external-source.ts"
import { showClips } from "./html-clips.ts"
import { createViewerDialog } from "./html-dialog.ts"
import { installDuration } from "./html-duration.ts"
import { installImport } from "./html-import-form.ts"
import { createViewerNotes } from "./html-notes.ts"
import { htmlResumeTime } from "./html-playback.ts"
import { createStage } from "./html-stage.ts"
import { installHtmlExportNotice } from "./html-status.ts"
import { createStatusLine } from "./html-status-line.ts"
import { createTransport } from "./html-transport.ts"
import type { ViewerHost } from "./viewer-host.ts"

const POLL_MS = 600

type LoadOptions = { resume?: number; autoplay?: boolean; noteId?: string; typedAtRequest?: string }
export type Viewer = ReturnType<typeof createViewer>

const liveRoute = (id: string) => `/api/external/html/${encodeURIComponent(id)}/live`

/**
 * The first revision found counts: the answer's, then the record's, then the hash of the source.
 * With none of them the result is "", so two such records compare as equal.
 */
const revisionOf = (job: JobRecord, answer?: HtmlSessionAnswer) =>
  String(answer?.revision ?? job.revision ?? job.sourceHtml?.hash ?? "")

export function createViewer(host: ViewerHost, askToClose: () => void) {
  const view = createViewerDialog()
  const { dialog, part } = view
  // Aborted once, in `dispose`. Its signal removes the listeners and is also the mark of a closed
  // viewer that `isClosed`, `poll` and `changeDuration` read.
  const lifetime = new AbortController()
  const { signal } = lifetime
  // What is still under way. While anything is in here, `busy` answers true and `poll` holds back.
  const requests = new Set<Promise<unknown>>()
  // Undefined until the first answer arrives, then replaced as a whole and never changed in place.
  // `poll` and `reloadNotes` rely on that: comparing the object tells them whether another picture
  // came during their wait.
  let shown: { job: JobRecord; answer: HtmlSessionAnswer } | undefined
  /** Counts the loads; closing overtakes them all. */
  let serial = 0
  let isPolling = false

  const status = createStatusLine(view)
  // The callbacks name `notes`, `reviewer` and `transport`, which are defined further down. That
  // works because `createStage` calls none of them while it runs, and its observer reports later.
  const stage = createStage(view, {
    onState(state) {
      status.follow(state)
      transport.update()
    },
    onSeeked: () => notes.moved(),
    onKey: key => transport.press(key),
    onLength(seconds) {
      // Taking the new length reloads the picture, so it is refused while there is unsaved input.
      if (pending()) return false
      void changeDuration(seconds, true)
      return true
    },
    onFit: () => reviewer.redraw(),
    onHang() {
      status.update()
      transport.update()
    },
    reopen: resume => shown && orComplain(load(shown.job, { resume })),
  })
  const { playback } = stage
  const total = () => shown?.answer.durationSeconds ?? 0
  // Only calls with options are tracked. Plain reads stay out of `requests`, so they neither make
  // the viewer busy nor hold back the poll.
  const api: RouteCall = (url, options) => (options ? track(host.api(url, options)) : host.api(url))
  const answer = () => shown?.answer
  const notes = createViewerNotes(view, { api, copy: host.copy, answer, playback, onSeek: stage.jump })
  const { reviewer } = notes
  const transport = createTransport(view, { playback, total, onMove: reviewer.clearShown, signal })
  const source = host.sourcePanel((url, body) => track(host.post(url, body)))
  const duration = installDuration(view, { change: changeDuration, complain: status.complain })
  // Giving up the import closes a viewer that has no work to fall back on; otherwise the work
  // stays.
  const onCancelled = () => shown || close()
  const importing = installImport(view, host, { track, say: status.say, signal, load, onCancelled })
  const pending = () => notes.isWriting() || duration.isPending() || importing.isPending()

  // Callers must use the promise it returns: that one carries the result or the failure, and it
  // leaves the set by itself when it settles.
  function track<Result>(request: Promise<Result>): Promise<Result> {
    const tracked = request.finally(() => requests.delete(tracked))
    requests.add(tracked)
    return tracked
  }

  const orComplain = (request: Promise<unknown>) =>
    track(request).catch(() => status.complain(t("live.htmlOpenFailed")))

  /** Answers false when a newer load, or the closing, has overtaken it. After a failure the old picture plays on. */
  async function load(job: JobRecord, options: LoadOptions = {}): Promise<boolean> {
    // `changeDuration` passes what was typed before its own request, since the field may have
    // changed by the time this runs.
    const { resume, autoplay = true, noteId, typedAtRequest = duration.typed() } = options
    // If load 1 still waits when load 2 starts, `serial` is 2; load 1 then finds 1 !== 2 after its
    // wait and answers false without touching the picture.
    const number = ++serial
    const isOvertaken = () => number !== serial
    // From here `playback()` answers undefined, and a jump is kept until `endAwaiting` hands it to
    // the picture that is there then.
    stage.awaitPicture()
    transport.update()
    status.say(t("live.preparing"))
    try {
      const answer = await host.post<HtmlSessionAnswer>(liveRoute(job.id), {})
      if (isOvertaken()) return false
      // Not before the answer is there: should the request fail, the old playback must still be
      // alive to go on. Its frame stays in sight until `stage.show`.
      stage.quiet()
      showWork(job, answer)
      duration.show(answer.durationSeconds, typedAtRequest)
      // A timeline that cannot be read does not fail the load; the clips then come from the
      // report, from the source, or are an empty list.
      const timeline = await host.api(`/api/jobs/${encodeURIComponent(job.id)}/timeline`).catch(() => null)
      if (isOvertaken()) return false
      const clips = timeline?.clips ?? answer.report?.hyperframes?.clips ?? job.sourceHtml?.hyperframes?.clips ?? []
      showClips(part("clips"), clips, total(), transport.jump)
      await notes.load(job, answer)
      if (isOvertaken()) return false
      showNote(noteId, !resume)
      // Needs the notes loaded above, since without `resume` they decide the start. A `resume` of
      // 0 is kept as a place of its own.
      stage.show(job.id, answer, resume ?? htmlResumeTime(reviewer.notes), autoplay)
      return true
    } finally {
      // An overtaken load must not end the wait, because the newer one is still waiting for its
      // picture.
      if (!isOvertaken()) {
        stage.endAwaiting()
        transport.update()
      }
    }
  }

  function showWork(job: JobRecord, answer: HtmlSessionAnswer) {
    // Set before the clips are drawn, because `total` reads the length from here.
    shown = { job, answer }
    status.begin(answer.report)
    source.update(job)
    const report = (answer.report ?? job.report) as JobRecord["report"]
    part("type").textContent = htmlWorkTypeLabel({ sourceHtml: job.sourceHtml, kind: "external-html", report })
    part("title").textContent = job.title || answer.title
    // An import form with input in it stays open beside the new work.
    if (!importing.isPending()) part("import").hidden = true
    for (const name of ["settings", "stage", "controls"]) part(name).hidden = false
  }

  function showNote(id: string | undefined, seek: boolean) {
    const note = reviewer.notes.find(note => note.id === id)
    if (note) reviewer.showNote(note, seek)
  }

  // Posts the new length, then loads the work again with the revision from the answer. It never
  // rejects: a failure ends up in the status line.
  function changeDuration(durationSeconds: number, isInferred = false): Promise<unknown> {
    const change = async () => {
      if (!shown) return
      const { job } = shown
      const typedAtRequest = duration.typed()
      const body = { durationSeconds, ...(isInferred && { durationInferred: true }) }
      const answer = await host.post<HtmlSessionAnswer>(liveRoute(job.id), body)
      if (signal.aborted) return
      const sourceHtml = job.sourceHtml && { ...job.sourceHtml, durationSeconds: answer.durationSeconds }
      // Read after the answer, so the new picture goes on from where the old one has got to
      // meanwhile. With no picture both are undefined, and `load` falls back on the notes and on
      // playing.
      const place = { resume: stage.position(), autoplay: stage.isPlaying() }
      await load({ ...job, revision: answer.revision, sourceHtml }, { ...place, typedAtRequest })
    }
    return orComplain(change())
  }

  /** The source may have changed, or be gone. */
  async function poll() {
    // Asked before the request and again after it, since the user may have started something in
    // between. The poll's own read is untracked and so does not hold itself.
    const isHeld = () => signal.aborted || stage.isAwaiting() || requests.size > 0 || pending()
    if (!shown || isPolling || isHeld()) return
    const before = shown
    isPolling = true
    try {
      const job = await host.api<JobRecord>(`/api/jobs/${encodeURIComponent(before.job.id)}`)
      if (isHeld() || shown !== before) return
      source.update(job)
      status.warnOfSource(refreshWarningText(job))
      // The usual case: nothing new, so only the source panel and the warning were brought up to
      // date.
      if (revisionOf(job) === revisionOf(before.job, before.answer)) return
      const resume = htmlResumeTime(reviewer.notes, stage.position())
      // A refreshed picture comes up paused. The notice is left out when a newer load or the
      // closing has overtaken this one.
      if (await load(job, { resume, autoplay: false })) status.tellRefreshed()
    } catch {
      // Covers a failed read and a failed reload. The interval goes on, and the next poll that
      // gets its record replaces this text.
      status.warnOfSource(t("live.htmlSourceUnavailable"))
    } finally {
      isPolling = false
    }
  }

  function goTo(seconds: number) {
    reviewer.clearShown()
    stage.jump(seconds)
  }

  /** For a work that is on show already: go where the request says. */
  function revisit({ resume, autoplay, noteId }: LoadOptions) {
    if (resume !== undefined) goTo(resume)
    // A place that was asked for goes before the note's own; the note moves the picture only when
    // `resume` is missing or 0.
    showNote(noteId, !resume)
    if (autoplay) playback()?.play()
    else if (resume !== undefined) playback()?.pause()
  }

  async function reloadNotes() {
    const before = shown
    if (!before || !(await notes.areStale(before.job.id))) return
    // Worked out after the wait, so that it tells how things stand now; an active reviewer keeps
    // its notes.
    const isHeld = stage.isAwaiting() || signal.aborted || reviewer.active
    if (shown === before && !isHeld) await notes.load(before.job, before.answer)
  }

  function discard() {
    reviewer.cancel()
    duration.discard()
    importing.discard()
  }

  function close() {
    // Closing twice does nothing, so `onClosed` is told once.
    if (signal.aborted) return
    dispose()
    host.onClosed?.()
  }

  function dispose() {
    // Must come before `dialog.close()`: it removes the "close" listener, which would otherwise
    // show the dialog again.
    lifetime.abort()
    // Every load still waiting now counts as overtaken and stops after its current wait.
    serial++
    clearInterval(polling)
    reviewer.reset()
    stage.dispose()
    dialog.close()
    dialog.remove()
  }

  const polling = setInterval(poll, POLL_MS)
  part("settings").append(source.panel)
  installHtmlExportNotice(part("export"), part("export-notice"), host.toast)
  part("close").addEventListener("click", askToClose)
  dialog.addEventListener("cancel", event => {
    // Escape only asks; whether the dialog closes is decided by `askToClose`.
    event.preventDefault()
    askToClose()
  })
  // A second Escape closes a dialog whatever it says, and with it a note that was not saved.
  dialog.addEventListener("close", () => dialog.showModal(), { signal })
  window.addEventListener("pagehide", dispose, { signal })

  return {
    load: (job: JobRecord, options: LoadOptions) => track(load(job, options)),
    open(isImporting: boolean) {
      part("import").hidden = !isImporting
      // `showModal` throws for a dialog that is not in the document.
      document.body.append(dialog)
      dialog.showModal()
      ;(isImporting ? part("source") : dialog).focus()
    },
    revisit,
    reloadNotes,
    jump: goTo,
    isShowing: (job: JobRecord) => shown?.job.id === job.id && revisionOf(job) === revisionOf(shown.job, shown.answer),
    currentId: () => shown?.job.id ?? null,
    isClosed: () => signal.aborted,
    busy: () => requests.size > 0,
    async settle() {
      // A loop, because one request may start another before it settles. Failures do not end the
      // wait, as `allSettled` never rejects.
      while (requests.size) await Promise.allSettled(requests)
    },
    pending,
    discard,
    close,
  }
}
