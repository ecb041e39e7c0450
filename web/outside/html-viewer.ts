// One opening of the HTML viewer: it loads a work's picture, follows its revisions, and ends when it is closed.
import type { HtmlSessionAnswer } from "../../contracts/html-report.ts"
import type { JobRecord } from "../../contracts/job.ts"
import { whileDisabled } from "../common/elements.ts"
import type { RouteCall } from "../notes/review-note.ts"
import { t } from "../text/i18n.ts"
import { htmlWorkTypeLabel } from "../text/work-status.ts"
import { refreshWarningText } from "./external-source.ts"
import { showClips } from "./html-clips.ts"
import { createFrame, createViewerDialog } from "./html-dialog.ts"
import { type FrameState, fitFrame } from "./html-frame.ts"
import { installImport } from "./html-import-form.ts"
import { createViewerNotes } from "./html-notes.ts"
import { createPlayback, htmlResumeTime, type Playback } from "./html-playback.ts"
import { htmlStatusText, installHtmlExportNotice, resourceWarnings } from "./html-status.ts"
import { createTransport } from "./html-transport.ts"
import type { ViewerHost } from "./viewer-host.ts"

/**
 * The interval between two looks at the job. A tick that finds the last one still busy is skipped.
 */
const POLL_MS = 600
const REFRESHED_FOR_MS = 5000

/**
 * durationAtRequest is the text of the duration field when the request was made. It tells whether
 * the user has typed since.
 */
export type LoadOptions = { resume?: number; autoplay?: boolean; noteId?: string; durationAtRequest?: string }
export type Viewer = ReturnType<typeof createViewer>

/**
 * The answer's revision counts before the job's, and the source's hash stands in when neither has
 * one. As text, the number 3 and "3" are the same revision.
 */
const revisionOf = (job: JobRecord, answer?: HtmlSessionAnswer) =>
  String(answer?.revision ?? job.revision ?? job.sourceHtml?.hash ?? "")

/**
 * The close button and Escape only call askToClose; the caller decides and then calls close. A
 * closed viewer is spent, as its signal stays aborted, so each opening needs a new one.
 */
export function createViewer(host: ViewerHost, askToClose: () => void) {
  const view = createViewerDialog()
  const { dialog, part } = view
  const [stage, durationField] = [part("stage"), part<HTMLInputElement>("duration")]
  // Aborting it removes the listeners that were given its signal and tells work still under way
  // that the viewer is closed.
  const lifetime = new AbortController()
  const { signal } = lifetime
  // Requests that must end before polling goes on or settle resolves. The poll's own reads are
  // left out.
  const requests = new Set<Promise<unknown>>()

  // Number of the latest load. A load that finds a higher one stops touching the view.
  let serial = 0
  // A new object with every load, so comparing it by identity tells whether another load came
  // between.
  let shown: { job: JobRecord; answer: HtmlSessionAnswer } | undefined
  // Undefined before the first picture and again after one has hung.
  let picture: { frame: HTMLIFrameElement; playback: Playback } | undefined
  /** While another picture is on its way, the old one takes no commands. */
  let loading = false
  // A jump made while no picture takes commands. The end of the next load carries it out, and a
  // later jump replaces it.
  let pendingJump: number | undefined
  let lastState: FrameState | undefined
  let refreshedUntil = 0
  /** What is wrong with the source or with the user's last request stays on show while the picture reports. */
  let trouble = { source: "", request: "" }
  let isPolling = false

  const playback = () => (loading ? undefined : picture?.playback)
  const total = () => shown?.answer.durationSeconds ?? 0
  // What the duration field holds when nobody has changed it. Any other text there counts as
  // pending input.
  const durationText = () => (shown ? String(total()) : "")
  const liveRoute = (id: string) => `/api/external/html/${encodeURIComponent(id)}/live`
  const say = (text: string) => {
    // A live region would repeat the same text at every frame.
    if (part("status").textContent !== text) part("status").textContent = text
  }

  function track<Result>(request: Promise<Result>): Promise<Result> {
    // The callback names tracked before it is assigned, which is fine because finally calls back
    // later. A failure passes on to the caller, who has to handle it.
    const tracked = request.finally(() => requests.delete(tracked))
    requests.add(tracked)
    return tracked
  }

  // Only calls with options are tracked. A plain read does not hold up the poll.
  const api: RouteCall = (url, options) => (options ? track(host.api(url, options)) : host.api(url))
  // The answer and the playback are handed over as functions, because each load replaces them.
  const notes = createViewerNotes(view, { api, copy: host.copy, answer: () => shown?.answer, playback, onSeek: jump })
  const { reviewer } = notes
  const transport = createTransport(view, { playback, total, onMove: reviewer.clearShown, signal })
  const source = host.sourcePanel((url, body) => track(host.post(url, body)))
  // Cancelling the import closes the viewer only when there is no work behind the form.
  const importing = installImport(view, host, { track, say, signal, load, onCancelled: () => shown || close() })
  // Unsaved input of three kinds: a note being written, a changed duration, an import being filled
  // in. While there is any, polling and inferred lengths are held back.
  const pending = () => notes.isWriting() || durationField.value !== durationText() || importing.isPending()

  // The notice of a stopped picture silences the rest. After it the user's last request goes
  // before the source, and the picture's own state comes last. Until that has reported, seeking
  // counts as true and the text says it is preparing.
  function showStatus() {
    if (!part("stopped").hidden) return say("")
    if (trouble.request || trouble.source) return say(trouble.request || trouble.source)
    const { diagnostics, error, seeking = true } = lastState ?? {}
    const warnings = resourceWarnings(shown?.answer.report)
    say(htmlStatusText({ warnings, diagnostics, error, preparing: seeking, refreshedUntil }))
  }

  function jump(seconds: number) {
    if (playback()) playback()?.jump(seconds)
    else pendingJump = seconds
  }

  function goTo(seconds: number) {
    // The note on show belongs to the place that is being left.
    reviewer.clearShown()
    jump(seconds)
  }

  function fit() {
    if (picture && shown) fitFrame(picture.frame, stage, shown.answer)
    reviewer.redraw()
  }

  /** Answers false when a newer load, or the closing, has overtaken it. After a failure the old picture plays on. */
  async function load(job: JobRecord, options: LoadOptions = {}): Promise<boolean> {
    const { resume, autoplay = true, noteId, durationAtRequest = durationField.value } = options
    const number = ++serial
    const isOvertaken = () => number !== serial
    loading = true
    transport.update()
    say(t("live.preparing"))
    try {
      // The old playback is disposed only after this has succeeded, which is how it can play on
      // after a failure.
      const answer = await host.post<HtmlSessionAnswer>(liveRoute(job.id), {})
      if (isOvertaken()) return false
      picture?.playback.dispose()
      showWork(job, answer, durationAtRequest)
      // A missing timeline does not fail the load. The clips then come from the answer's report,
      // or else from the job.
      const timeline = await host.api(`/api/jobs/${encodeURIComponent(job.id)}/timeline`).catch(() => null)
      if (isOvertaken()) return false
      const clips = timeline?.clips ?? answer.report?.hyperframes?.clips ?? job.sourceHtml?.hyperframes?.clips ?? []
      showClips(part("clips"), clips, total(), transport.jump)
      // Has to come before the picture, whose start is worked out from the notes when no resume is
      // given.
      await notes.load(job, answer)
      if (isOvertaken()) return false
      // The note may move the picture only when no place was asked for. Such a jump waits in
      // pendingJump, as loading is still true.
      showNote(noteId, !resume)
      showPicture(job.id, answer, resume ?? htmlResumeTime(reviewer.notes), autoplay)
      return true
    } finally {
      // An overtaken load leaves loading alone, since the newer one needs it. After a failure a
      // waiting jump goes to the old picture.
      if (!isOvertaken()) {
        loading = false
        if (pendingJump !== undefined) picture?.playback.jump(pendingJump)
        pendingJump = undefined
        transport.update()
      }
    }
  }

  // Drops the state and the complaints of the work before, so they cannot be reported about this
  // one.
  function showWork(job: JobRecord, answer: HtmlSessionAnswer, durationAtRequest: string) {
    shown = { job, answer }
    lastState = undefined
    trouble = { source: "", request: "" }
    source.update(job)
    const report = (answer.report ?? job.report) as JobRecord["report"]
    part("type").textContent = htmlWorkTypeLabel({ sourceHtml: job.sourceHtml, kind: "external-html", report })
    part("title").textContent = job.title || answer.title
    // If the field held "10" at the request and the user has typed "12" since, the "12" stays and
    // counts as pending.
    if (durationField.value === durationAtRequest) durationField.value = durationText()
    if (!importing.isPending()) part("import").hidden = true
    for (const name of ["settings", "stage", "controls"]) part(name).hidden = false
  }

  /** In a frame of its own: the page before it may still be reporting from the old one. */
  function showPicture(jobId: string, answer: HtmlSessionAnswer, start: number, autoplay: boolean) {
    const frame = createFrame(answer.url, part("title").textContent)
    const heard = { onState, onSeeked: notes.moved, onKey: transport.press, onLength, onHang }
    picture?.frame.remove()
    part("stopped").hidden = true
    // The playback is made and the frame fitted before the frame is put in the page, because
    // inserting it is what starts its loading.
    picture = { frame, playback: createPlayback({ jobId, answer, frame, start, autoplay, ...heard }) }
    fit()
    stage.prepend(frame)
  }

  function onState(state: FrameState) {
    // While a load is under way, reports still come from the picture that is about to go.
    if (loading) return
    // The pause that annotating asks for comes a few frames later, and the note is about the frame that stays.
    if (lastState?.playing && !state.playing) notes.moved()
    lastState = state
    picture?.frame.classList.toggle("standing", !state.seeking)
    showStatus()
    transport.update()
  }

  /** Its frame goes, and with it the process that is caught. */
  function onHang(awaitsClock: boolean) {
    // Read before the playback is disposed, so that trying again goes on from the same place.
    const resume = picture?.playback.position()
    picture?.playback.dispose()
    picture?.frame.remove()
    picture = undefined
    // Relies on the markup: the text comes first and the button second.
    const [text, again] = part("stopped").children as HTMLCollectionOf<HTMLElement>
    text.textContent = t(awaitsClock ? "live.htmlAwaitsClock" : "live.htmlStalled")
    // Assigned rather than added, so a second hang replaces the handler with its older place.
    again.onclick = () =>
      shown && void track(load(shown.job, { resume })).catch(() => complain(t("live.htmlOpenFailed")))
    part("stopped").hidden = false
    showStatus()
    transport.update()
  }

  function showNote(id: string | undefined, seek: boolean) {
    const note = reviewer.notes.find(note => note.id === id)
    if (note) reviewer.showNote(note, seek)
  }

  // Answers whether the length was taken. It is refused during a load or while there is unsaved
  // input, so a measured length does not push aside a typed one.
  function onLength(seconds: number): boolean {
    if (loading || pending()) return false
    void changeDuration(seconds, true)
    return true
  }

  // Posts the new length, then loads the work again at the place where it stood. Failures end as a
  // complaint in the status, so callers need not catch them.
  function changeDuration(durationSeconds: number, isInferred = false): Promise<void> {
    const change = async () => {
      if (!shown) return
      const { job } = shown
      // Taken before the request, so that anything typed during the request or the load after it
      // is kept.
      const durationAtRequest = durationField.value
      const body = { durationSeconds, ...(isInferred && { durationInferred: true }) }
      const answer = await host.post<HtmlSessionAnswer>(liveRoute(job.id), body)
      if (signal.aborted) return
      const sourceHtml = job.sourceHtml && { ...job.sourceHtml, durationSeconds: answer.durationSeconds }
      // Read after the answer, since the old picture plays on until then. Without a picture both
      // are undefined and load uses its defaults.
      const place = { resume: picture?.playback.position(), autoplay: picture?.playback.state().playing }
      await load({ ...job, revision: answer.revision, sourceHtml }, { ...place, durationAtRequest })
    }
    return track(change()).catch(() => complain(t("live.htmlOpenFailed")))
  }

  function complain(text: string) {
    trouble.request = text
    showStatus()
  }

  function applyDuration(event: Event) {
    event.preventDefault()
    const seconds = Number(durationField.value)
    // Accepts 0.5 and 86400, but not 0 or 86401. Text that is no number gives NaN, which fails
    // both comparisons.
    if (seconds > 0 && seconds <= 86400) void whileDisabled(part("apply"), () => changeDuration(seconds))
    else complain(t("live.htmlDurationInvalid"))
  }

  async function poll() {
    // Asked before the request and again after it, because a load, a request or some typing may
    // have begun in between.
    const isHeld = () => signal.aborted || loading || requests.size > 0 || pending()
    if (!shown || isPolling || isHeld()) return
    // The job's answer is used only if this is still on show when it arrives.
    const before = shown
    isPolling = true
    try {
      // Goes to the host directly, so a look in the background does not make the viewer busy.
      const job = await host.api<JobRecord>(`/api/jobs/${encodeURIComponent(before.job.id)}`)
      if (isHeld() || shown !== before) return
      source.update(job)
      trouble.source = refreshWarningText(job)
      if (revisionOf(job) !== revisionOf(before.job, before.answer)) {
        const resume = htmlResumeTime(reviewer.notes, picture?.playback.position())
        // The new picture stands still at the resumed place. The notice of the refresh is set only
        // if no newer load overtook this one.
        if (await load(job, { resume, autoplay: false })) refreshedUntil = Date.now() + REFRESHED_FOR_MS
      }
    } catch {
      // Reached by a failed look and by a failed load of the new revision alike.
      trouble.source = t("live.htmlSourceUnavailable")
    } finally {
      isPolling = false
    }
    showStatus()
  }

  /** For a work that is on show already: go where the request says. */
  function revisit({ resume, autoplay, noteId }: LoadOptions) {
    // A resume of 0 is a real place to go to, yet it still lets the note move the picture. A
    // resume without autoplay pauses.
    if (resume !== undefined) goTo(resume)
    showNote(noteId, !resume)
    if (autoplay) playback()?.play()
    else if (resume !== undefined) playback()?.pause()
  }

  async function reloadNotes() {
    const before = shown
    if (!before || !(await notes.areStale(before.job.id))) return
    // Checked again after the wait: another work, a load, the closing or a note in progress each
    // call the reload off.
    if (shown === before && !loading && !signal.aborted && !reviewer.active) await notes.load(before.job, before.answer)
  }

  // Undoes each of the three things that pending asks about.
  function discard() {
    reviewer.cancel()
    durationField.value = durationText()
    importing.discard()
  }

  function close() {
    // A second call does nothing, so onClosed is told once. It is not told when the page itself
    // goes away, as pagehide calls dispose.
    if (signal.aborted) return
    dispose()
    host.onClosed?.()
  }

  function dispose() {
    // Has to come before dialog.close(), because the close listener would otherwise show the
    // dialog again.
    lifetime.abort()
    // Overtakes a load still under way, so its answer builds no picture in the removed dialog.
    serial++
    clearInterval(polling)
    resizing.disconnect()
    reviewer.reset()
    picture?.playback.dispose()
    dialog.close()
    dialog.remove()
  }

  const polling = setInterval(poll, POLL_MS)
  const resizing = new ResizeObserver(fit)
  resizing.observe(stage)
  part("settings").append(source.panel)
  installHtmlExportNotice(part("export"), part("export-notice"), host.toast)
  part("duration-form").addEventListener("submit", applyDuration)
  durationField.addEventListener("input", () => complain(""))
  part("close").addEventListener("click", askToClose)
  dialog.addEventListener("cancel", event => {
    // Escape must not close the dialog by itself, since there may be unsaved input to ask about.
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
      // The dialog has to be in the document before showModal, which throws otherwise.
      document.body.append(dialog)
      dialog.showModal()
      ;(isImporting ? part("source") : dialog).focus()
    },
    revisit,
    reloadNotes,
    jump: goTo,
    // False for the same job in another revision too, so that a caller can tell it needs loading.
    isShowing: (job: JobRecord) => shown?.job.id === job.id && revisionOf(job) === revisionOf(shown.job, shown.answer),
    currentId: () => shown?.job.id ?? null,
    isClosed: () => signal.aborted,
    busy: () => requests.size > 0,
    async settle() {
      // Repeats because a finished request can start another. Failed requests count as settled and
      // do not reject here.
      while (requests.size) await Promise.allSettled(requests)
    },
    pending,
    discard,
    close,
  }
}
