// The viewer's play button, seek bar and keys.
import { keepsKey } from "../../../contracts/workbench/control-keys.ts"
import { secondsText } from "../../notes/timeline-strip.ts"
import { t } from "../../text/i18n.ts"
import type { ViewerDialog } from "./html-dialog.ts"
import type { Playback } from "./html-playback.ts"

/**
 * Where a key belongs to the field itself. Range inputs are left out, so the arrows still work
 * while the seek bar has the focus.
 */
const TYPING = 'input:not([type="range"]), textarea, select, [contenteditable="true"], [data-keys-local]'
const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 }

type TransportOptions = {
  playback(): Playback | undefined
  total(): number
  /** The picture is about to leave the second that it shows. */
  onMove(): void
  signal: AbortSignal
}

export function createTransport({ dialog, part }: ViewerDialog, { playback, total, onMove, signal }: TransportOptions) {
  const bar = part<HTMLInputElement>("seek")
  let isDragged = false

  function update() {
    // Without a playback, as while another picture is awaited, the defaults show 0 seconds and
    // disable the buttons.
    const { seconds = 0, playing = false, ready = false } = playback()?.state() ?? {}
    part("play").textContent = t(playing ? "live.htmlPause" : "live.htmlPlay")
    part("play").ariaPressed = String(playing)
    part("time").textContent = `${secondsText(seconds)} / ${secondsText(total())}`
    for (const name of ["play", "annotate", "export"]) part(name).disabled = !ready
    // Disabled under the pointer, the bar would drop the drag at its first seek.
    if (!isDragged) Object.assign(bar, { max: total(), value: seconds, disabled: !ready })
  }

  function jump(seconds: number) {
    // Comes before the jump, while the picture still shows the second that is being left.
    onMove()
    playback()?.jump(seconds)
  }

  function press(key: string) {
    const picture = playback()
    if (!picture) return
    const { ready, playing } = picture.state()
    // A step counts from the playback's own position, not the bar's: at 4.5 seconds ArrowLeft asks
    // for 3.5 and ArrowRight for 5.5. Unlike play and pause, it does not wait for `ready`.
    if (key in STEPS) jump(picture.position() + STEPS[key])
    else if (ready && playing) picture.pause()
    else if (ready) {
      onMove()
      picture.play()
    }
  }

  function onKey(event: KeyboardEvent) {
    const { key, defaultPrevented, metaKey, ctrlKey, altKey } = event
    if ((key !== " " && !(key in STEPS)) || defaultPrevented || metaKey || ctrlKey || altKey) return
    // The event may come from the document itself, which has no `closest`.
    const target = event.target instanceof Element ? event.target : dialog
    // A key pressed inside another dialog is left to that dialog. A target outside every dialog,
    // such as the body, counts as this one.
    if (target.closest(TYPING) || keepsKey(target, key) || (target.closest("dialog") ?? dialog) !== dialog) return
    // Otherwise an arrow would also move the focused seek bar by its own step.
    event.preventDefault()
    event.stopPropagation()
    press(key)
  }

  function endDrag() {
    isDragged = false
    update()
  }

  part("play").addEventListener("click", () => press(" "))
  bar.addEventListener("input", () => jump(Number(bar.value)))
  bar.addEventListener("pointerdown", () => {
    // From here until `endDrag`, `update` leaves the bar's value, maximum and disabled state
    // alone.
    isDragged = !bar.disabled
  })
  // On the document because the pointer may be let go outside the bar; the signal takes these
  // listeners away when the viewer closes.
  for (const type of ["pointerup", "pointercancel"]) document.addEventListener(type, endDrag, { signal })
  // Not on the dialog: a button that is disabled during a seek leaves the focus with the body.
  document.addEventListener("keydown", onKey, { signal })
  update()
  return { update, jump, press }
}
