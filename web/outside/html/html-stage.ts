// Where the picture of an HTML work stands: one frame at a time, and a word in its place when its page hangs.
import type { HtmlSessionAnswer } from "../../../contracts/work/html-report.ts"
import { t } from "../../text/i18n.ts"
import { createFrame, type ViewerDialog } from "./html-dialog.ts"
import { type FrameState, fitFrame } from "./html-frame.ts"
import { createPlayback, type Playback, type PlaybackOptions } from "./html-playback.ts"

type StageOptions = Pick<PlaybackOptions, "onSeeked" | "onKey" | "onLength" | "onState"> & {
  onFit(): void
  onHang(): void
  /** Loads a page that hung once more, from where it stood. */
  reopen(resume: number | undefined): void
}

export function createStage({ part }: ViewerDialog, { onFit, onHang, reopen, ...heard }: StageOptions) {
  const [stage, stopped] = [part("stage"), part("stopped")]
  let picture: { answer: HtmlSessionAnswer; frame: HTMLIFrameElement; playback: Playback } | undefined
  /** While another picture is on its way, the old one takes no commands. */
  let isAwaiting = false
  let pendingJump: number | undefined
  let isPlaying = false

  const playback = () => (isAwaiting ? undefined : picture?.playback)

  function jump(seconds: number) {
    if (playback()) playback()?.jump(seconds)
    else pendingJump = seconds
  }

  /** In a frame of its own: the page before it may still be reporting from the old one. */
  function show(jobId: string, answer: HtmlSessionAnswer, start: number, autoplay: boolean) {
    const frame = createFrame(answer.url, part("title").textContent)
    picture?.frame.remove()
    stopped.hidden = true
    isPlaying = false
    const hears = { ...heard, onState, onLength, onHang: stop }
    picture = { answer, frame, playback: createPlayback({ jobId, answer, frame, start, autoplay, ...hears }) }
    fit()
    stage.prepend(frame)
  }

  function fit() {
    if (picture) fitFrame(picture.frame, stage, picture.answer)
    onFit()
  }

  function onState(state: FrameState) {
    if (isAwaiting) return
    // The pause that annotating asks for comes a few frames later, and the note is about the frame that stays.
    if (isPlaying && !state.playing) heard.onSeeked()
    isPlaying = state.playing
    picture?.frame.classList.toggle("standing", !state.seeking)
    heard.onState(state)
  }

  const onLength = (seconds: number) => !isAwaiting && heard.onLength(seconds)

  /** The frame goes, and with it the process that is caught. */
  function stop(awaitsClock: boolean) {
    const resume = picture?.playback.position()
    picture?.playback.dispose()
    picture?.frame.remove()
    picture = undefined
    const [text, again] = stopped.children as HTMLCollectionOf<HTMLElement>
    text.textContent = t(awaitsClock ? "live.htmlAwaitsClock" : "live.htmlStalled")
    again.onclick = () => reopen(resume)
    stopped.hidden = false
    onHang()
  }

  const resizing = new ResizeObserver(fit)
  resizing.observe(stage)

  return {
    playback,
    jump,
    show,
    isAwaiting: () => isAwaiting,
    awaitPicture() {
      isAwaiting = true
    },
    /** The new picture is there, or it failed and the old one plays on. */
    endAwaiting() {
      isAwaiting = false
      if (pendingJump !== undefined) picture?.playback.jump(pendingJump)
      pendingJump = undefined
    },
    /** Where to go on after a change. */
    position: () => picture?.playback.position(),
    isPlaying: () => picture?.playback.state().playing,
    /** The frame stays in sight until the next one comes. */
    quiet: () => picture?.playback.dispose(),
    dispose() {
      resizing.disconnect()
      picture?.playback.dispose()
    },
  }
}
