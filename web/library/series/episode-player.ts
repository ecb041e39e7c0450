// The dialog in which episodes play one after another: its buttons, its keys and its memory.
import { keepsKey } from "../../../contracts/workbench/control-keys.ts"
import { element } from "../../common/elements.ts"
import { browserStore } from "../../common/stored.ts"
import { uiSampleLanguage } from "../../samples/sample-locale.ts"
import type { Episode, Post } from "../../samples/sample-types.ts"
import type { Prepare } from "../sample-preparation.ts"
import { nextEpisode, type Place, type ShownColumn } from "./column-catalogue.ts"
import { episodeCards, episodeLanguage, playerMarkup } from "./column-markup.ts"
import { type ColumnMemory, readColumnMemory, recordColumnWatch, writeColumnMemory } from "./column-memory.ts"
import { type EpisodePlay, playEpisode } from "./episode-play.ts"

export interface ColumnsHost {
  root: HTMLElement
  prepare: Prepare
  post: Post
  onCopy(episode: Episode, language: string): unknown
  onSource(episode: Episode): unknown
  stopPreview(): void
}

const SEEK_SECONDS = 5

export function createEpisodePlayer(
  host: ColumnsHost,
  { onChange, onClose }: Record<"onChange" | "onClose", () => void>,
) {
  const dialog = element("dialog", "episode-dialog")
  // A browser refuses full screen to a dialog itself. This element stays from episode to episode, and so does that.
  const view = element("div", "episode-player")
  dialog.setAttribute("aria-labelledby", "episodeTitle")
  dialog.append(view)
  host.root.append(dialog)
  const storage = browserStore()
  // Read once from storage. From then on this variable is what the dialog works with, and remember
  // is the one place that replaces and stores it.
  let memory = readColumnMemory(storage)
  let current: { column: ShownColumn; place: Place; play: EpisodePlay } | undefined

  function remember(next: ColumnMemory): void {
    memory = next
    writeColumnMemory(storage, memory)
  }

  function open(column: ShownColumn, place: Place): void {
    const { series, episode } = place
    let recorded = false
    // The old play has to end before the markup is replaced, or its timer and message listener
    // would go on working beside the new one.
    current?.play.dispose()
    host.stopPreview()
    view.innerHTML = playerMarkup(column, place, memory)
    // showModal throws on a dialog that is already open as a modal in some states, and stepping to
    // another episode comes here with the dialog open.
    if (!dialog.open) dialog.showModal()
    view.querySelector<HTMLElement>("[data-action=back]")?.focus()
    function drawRow(): void {
      const row = view.querySelector(".episode-row")!
      // Drawing the row destroys the focused card. Its index is kept and the new card there gets
      // the focus; if the focus was elsewhere, the index is -1 and nothing is focused.
      const focused = [...row.children].indexOf(document.activeElement!)
      row.innerHTML = episodeCards(column, series, memory, episode.no)
      ;(row.children[focused] as HTMLElement | undefined)?.focus()
    }
    const play = playEpisode({
      view,
      place,
      next: nextEpisode(column, series.id, episode.no),
      prepare: host.prepare,
      post: host.post,
      autoplay: () => memory.autoplay,
      onKey: shortcut,
      playNext: () => step(1),
      onDuration(seconds) {
        // The episode object belongs to the column the overview was given, so the measured length
        // reaches the cards there too once onChange has them drawn.
        episode.previewDurations = { ...episode.previewDurations, [episodeLanguage(episode)]: seconds }
        drawRow()
        onChange()
      },
      onProgress(seconds, duration) {
        const next = recordColumnWatch(memory, series.id, episode.no, seconds, duration)
        const isNewlyWatched = next.watched.length !== memory.watched.length
        // Frame reports come in quick succession, so storage is written only on the first progress
        // of this play and when the episode passes the watched share.
        if (!recorded || isNewlyWatched) remember(next)
        recorded = true
        if (isNewlyWatched) drawRow()
      },
    })
    current = { column, place, play }
  }

  /** A step of 0 plays the same episode again. */
  function step(delta: number): void {
    if (!current) return
    const { column, place } = current
    // Beyond the first or last episode of the column this is null, and the current one stays open.
    const next = nextEpisode(column, place.series.id, place.episode.no, delta)
    if (next) open(column, next)
  }

  function close(): void {
    if (!current) return
    current.play.dispose()
    // Closing the dialog fires its close event, which calls this function again. With current
    // cleared, that second call returns at once and onClose runs a single time.
    current = undefined
    dialog.close()
    view.replaceChildren()
    // Nothing behind a full screen can take the focus.
    if (document.fullscreenElement) document.exitFullscreen().then(onClose, onClose)
    else onClose()
  }

  // Expects lower-case key names and tells whether the key was used, so the caller knows to
  // suppress the browser's own action. Escape has two stages: it first leaves full screen, and
  // only the next press closes the dialog. N and P count only with shift.
  function shortcut(key: string, shift = false): boolean {
    if (!current) return false
    if (key === "escape" && document.fullscreenElement) void document.exitFullscreen()
    else if (key === "escape") close()
    else if (key === "f") view.requestFullscreen().catch(() => {})
    else if (shift && (key === "n" || key === "p")) step(key === "n" ? 1 : -1)
    else if (key === "arrowleft") current.play.seekBy(-SEEK_SECONDS)
    else if (key === "arrowright") current.play.seekBy(SEEK_SECONDS)
    else if (key === " ") current.play.toggle()
    else return false
    return true
  }

  // The keys are the data-action names from the markup. The click handler calls an entry without
  // checking for it, so a new button in the dialog needs one here.
  const actions: Record<string, (episode: Episode, play: EpisodePlay) => unknown> = {
    back: close,
    previous: () => step(-1),
    next: () => step(1),
    "play-now": () => step(1),
    replay: () => step(0),
    // Opening the same episode again builds a new play, with a new frame and without the old error
    // state.
    retry: () => step(0),
    cancel: (_, play) => play.stopCountdown(),
    sound: (_, play) => play.playAloud(),
    toggle: () => shortcut(" "),
    fullscreen: () => shortcut("f"),
    source: episode => host.onSource(episode),
    use(episode) {
      // Closing clears current, but the episode was handed in as an argument and is still at hand
      // for the copy.
      close()
      host.onCopy(episode, uiSampleLanguage())
    },
  }

  dialog.addEventListener("click", ({ target }) => {
    // A click often lands on the icon inside a button, so the nearest element with an action is
    // looked up.
    const name = (target as Element).closest<HTMLElement>("[data-action]")?.dataset.action
    if (name && current) actions[name](current.place.episode, current.play)
  })
  dialog.addEventListener("change", ({ target }) => {
    // The slider fires change as well, and only the checkbox may alter the memory.
    if (!(target instanceof HTMLInputElement) || target.type !== "checkbox") return
    remember({ ...memory, autoplay: target.checked })
    // On the end card, ticking the box starts the countdown and clearing it stops a running one.
    current?.play.restartCountdown()
  })
  dialog.addEventListener("keydown", event => {
    if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return
    const key = event.key.toLowerCase()
    const target = event.target as HTMLElement
    // The slider is an input too, so the arrow keys move it instead of seeking by five seconds.
    // Escape gets through from everywhere.
    if (key !== "escape" && (target.isContentEditable || target.matches("input, select, textarea"))) return
    if (keepsKey(target, key)) return
    if (shortcut(key, event.shiftKey)) event.preventDefault()
  })
  dialog.addEventListener("cancel", event => {
    // Left alone, the browser would close the dialog itself and skip the step that only leaves
    // full screen.
    event.preventDefault()
    shortcut("escape")
  })
  // Cleans up when the dialog was closed by other means. The event arrives later than the closing,
  // so a dialog opened again in the meantime is left alone.
  dialog.addEventListener("close", () => dialog.open || close())
  return { open, close, memory: () => memory }
}
