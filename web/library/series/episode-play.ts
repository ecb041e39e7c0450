// One episode on the stage: its frame, its transport and its end card.

import type { Fields } from "../../../contracts/values.ts"
import type { LiveCommand, LiveSessionAnswer } from "../../../contracts/workbench/live-protocol.ts"
import { element } from "../../common/elements.ts"
import { isPlaybackEnd, uiSampleLanguage } from "../../samples/sample-locale.ts"
import type { Post } from "../../samples/sample-types.ts"
import { t } from "../../text/i18n.ts"
import { commandPlayer, playerReport, playerSandbox } from "../player-link.ts"
import type { Prepare } from "../sample-preparation.ts"
import type { Place } from "./column-catalogue.ts"
import { action, clock, endCardMarkup, episodeSeconds } from "./column-markup.ts"

interface PlayOptions {
  /** Holds the player's markup. */
  view: HTMLElement
  place: Place
  next: Place | null
  prepare: Prepare
  post: Post
  /**
   * A function rather than a value, because the checkbox can change while the episode is running.
   */
  autoplay(): boolean
  onDuration(seconds: number): void
  onProgress(seconds: number, duration: number): void
  onKey(key: string, shift: boolean): void
  playNext(): void
}

export type EpisodePlay = ReturnType<typeof playEpisode>

const COUNTDOWN_SECONDS = 5
/**
 * Limits the error text that comes out of the frame before it is put on the page.
 */
const MAX_MESSAGE = 200
const PROGRESS_KINDS: unknown[] = ["frame", "play", "pause", "ended"]

export function playEpisode(options: PlayOptions) {
  const { view, place, next } = options
  // Assumes that the element exists. The parts of the end card, such as the countdown, are there
  // only after showEnd has drawn it, so callers must check first.
  const part = <Found extends HTMLElement>(selector: string) => view.querySelector<Found>(selector)!
  const [status, sound, endCard] = [part(".episode-status"), part(".episode-sound"), part(".episode-end")]
  const [toggleButton, bar] = [part<HTMLButtonElement>("[data-action=toggle]"), part<HTMLInputElement>("[type=range]")]
  // One abort ends this play: it removes the message listener and makes isCurrent false, so that
  // pending steps of load stop at their next check.
  const life = new AbortController()
  const isCurrent = () => !life.signal.aborted
  let link: { frame: HTMLIFrameElement; info: LiveSessionAnswer } | undefined
  let duration = episodeSeconds(place.episode)
  let position = 0
  let [playing, ready, ended, playbackIssue] = [false, false, false, false]
  let countdown: number | undefined

  // Does nothing until load has set the link, so the controls may be called at any time.
  const send = (command: LiveCommand) => link && commandPlayer(link.frame, link.info, command)
  const playAloud = () => send({ action: "play", preferSound: true, muted: false })

  function updateTransport(): void {
    bar.value = String(position)
    part("time").textContent = `${clock(position)} / ${clock(duration)}`
    toggleButton.ariaLabel = toggleButton.title = t(playing ? "library.columnPause" : "library.columnPlay")
    toggleButton.children[0].className = `icon ${playing ? "i-pause-fill" : "i-play-fill"}`
    toggleButton.disabled = !link || ended
  }

  // Setting textContent also removes a retry button left by an earlier failure, and shows the
  // message as plain text rather than as markup.
  function showFailure(error: string, offersRetry: boolean): void {
    status.textContent = t("library.playFailed", { error })
    if (offersRetry) status.insertAdjacentHTML("beforeend", action("retry", "secondary", "library.columnRetry"))
  }

  function showCountdown(number: string, announcement?: string): void {
    // The countdown elements exist only once the end card has been drawn with a next episode.
    if (!next || !ended) return
    part(".episode-countdown").textContent = number
    if (announcement !== undefined) part(".episode-announcement").textContent = announcement
  }

  function stopCountdown(): void {
    clearInterval(countdown)
    showCountdown("", "")
  }

  // Runs when the end card appears and again when the autoplay box changes, so it first clears any
  // running timer and then reads the setting anew.
  function restartCountdown(): void {
    stopCountdown()
    if (!ended || !next || !options.autoplay()) return
    let n = COUNTDOWN_SECONDS
    showCountdown(t("library.columnSeconds", { n }), t("library.columnAnnouncement", { title: next.episode.title }))
    countdown = window.setInterval(() => {
      // Shows 5 at once, then 4 down to 0, so the next episode opens after five seconds. Only the
      // first call passes an announcement, which keeps screen readers from hearing every second.
      // Opening the next episode disposes of this play, and that clears the timer.
      showCountdown(t("library.columnSeconds", { n: --n }))
      if (n === 0) options.playNext()
    }, 1000)
  }

  function showEnd(): void {
    // Several reports may signal the same end, and only the first may draw the card and start the
    // countdown. A seek clears the flag, so the end can be reached again.
    if (ended) return
    ended = true
    playing = false
    send({ action: "pause" })
    updateTransport()
    status.textContent = ""
    sound.hidden = true
    endCard.innerHTML = endCardMarkup(place, next)
    endCard.hidden = false
    endCard.querySelector("button")?.focus()
    restartCountdown()
  }

  function seek(seconds: number): void {
    if (!link) return
    // Must come before ended is cleared, because showCountdown ignores calls while the episode has
    // not ended and the old text would stay.
    stopCountdown()
    ended = false
    // The keys must still reach the dialog when the button that had the focus is gone.
    if (endCard.contains(document.activeElement)) part("[data-action=back]").focus()
    endCard.hidden = true
    // Stops one frame short of the end: at 25 frames a second, a film of 10 seconds allows 9.96 at
    // most. The outer maximum keeps the result from falling below 0.
    position = Math.max(0, Math.min(seconds, duration - 1 / link.info.fps))
    send({ seekSeconds: position })
    updateTransport()
  }

  function takePosition(report: Fields, fps: number): void {
    // Frame 50 at 25 frames a second is second 2. A report without a number gives NaN and leaves
    // the position alone, but is still checked for the end below.
    const seconds = typeof report.frame === "number" ? report.frame / fps : Number.NaN
    if (Number.isFinite(seconds) && seconds >= 0) {
      position = seconds
      playing = report.playing === true
      if (PROGRESS_KINDS.includes(report.kind)) options.onProgress(seconds, duration)
      updateTransport()
      // A film that runs clears the preparing text, but not the message of an earlier playback
      // issue.
      if ((report.kind === "frame" || report.kind === "play") && playing && !playbackIssue) status.textContent = ""
    }
    if (isPlaybackEnd(report, duration, fps)) showEnd()
  }

  function receive(event: MessageEvent): void {
    const report = link && playerReport(event, link.frame, link.info)
    if (!link || !report) return
    const { kind, playerMuted } = report
    // Playback starts on the first ready report only, and until then no report moves the position.
    if (kind === "ready" && !ready) {
      ready = true
      playAloud()
    }
    // Handled before the checks for end and readiness, so that shortcuts pressed inside the frame
    // work in each of those states.
    if (kind === "key") {
      options.onKey(String(report.key), report.shiftKey === true)
      return
    }
    if (!ended && (kind === "autoplay-muted" || typeof playerMuted === "boolean")) {
      // The button shows after a muted autoplay or while the player says it is muted, and hides
      // once it reports sound.
      sound.hidden = kind !== "autoplay-muted" && !playerMuted
    }
    // An error pauses the film and offers a retry, while a media warning lets it play on and
    // offers none.
    if (!ended && (kind === "error" || kind === "media-warning")) {
      playbackIssue = true
      showFailure(String(report.message ?? "").slice(0, MAX_MESSAGE), kind === "error")
      if (kind === "error") send({ action: "pause" })
    } else if (ready) takePosition(report, link.info.fps)
  }

  async function load(): Promise<void> {
    const { no, title } = place.episode
    const onPreparing = (text: string) => {
      if (isCurrent() && !ended) status.textContent = text
    }
    const work = await options.prepare(no, { language: uiSampleLanguage(), isNeeded: isCurrent, onPreparing })
    // The dialog may have moved on during either wait, so each await is followed by a check before
    // the page is touched.
    if (!work || !isCurrent()) return
    const info: LiveSessionAnswer = await options.post(`/api/jobs/${work.id}/live`, { preview: true })
    if (!isCurrent()) return
    duration = info.durationSeconds
    options.onDuration(duration)
    const frame = Object.assign(element("iframe"), { title: title || no, allow: "autoplay; fullscreen", src: info.url })
    // Both the sandbox and the link are set before the frame is appended. Appending starts the
    // load, the sandbox applies from that moment, and receive needs the link to recognise the
    // first message.
    frame.setAttribute("sandbox", playerSandbox(info))
    link = { frame, info }
    part(".episode-frame").append(frame)
    // The markup starts with a maximum of 1, and a slider clamps its value, so the real length
    // must be set before the transport is updated.
    Object.assign(bar, { max: String(duration), disabled: false })
    updateTransport()
  }

  window.addEventListener("message", receive, { signal: life.signal })
  bar.addEventListener("input", () => seek(Number(bar.value)))
  updateTransport()
  load().catch(error => isCurrent() && showFailure(error.message, true))
  return {
    playAloud,
    stopCountdown,
    restartCountdown,
    seekBy: (seconds: number) => seek(position + seconds),
    toggle: () => ended || send({ action: "toggle" }),
    // Leaves the frame in the page. The caller removes it by replacing the content of the view.
    dispose(): void {
      clearInterval(countdown)
      life.abort()
    },
  }
}
