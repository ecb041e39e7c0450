// The home page's reel: one sample after another, muted, in the shared preview.
import { byId } from "../common/elements.ts"
import { recipeStartLabel } from "../samples/recipe-ui.ts"
import { formatNumber, t } from "../text/i18n.ts"
import type { LibraryContext } from "./library-context.ts"
import { coverFit, placeLabel, prefersStillness, ratioName } from "./sample-labels.ts"

/**
 * `stop` leaves the place and the user's pause alone, so `resume` goes on with the same sample,
 * and only if the user hasn't paused.
 */
type HomeReel = { init(): Promise<void>; stop(): void; resume(): void; refresh(): void }

/**
 * The share of the stage that must be in view before the reel plays.
 */
const VISIBLE_SHARE = 0.4

/**
 * Three things decide whether the reel runs: `paused` is the user's wish, `visible` follows
 * scrolling, and isCovered is asked afresh each time. `index` is the place in the reel.
 */
export function libraryReel(context: LibraryContext): HomeReel {
  const { ops, preview } = context
  const stage = byId("heroReel")
  const label = byId("heroReelLabel")
  const toggle = byId("heroReelPlay")
  let index = 0
  let visible = true
  // Someone who prefers reduced motion starts with a paused reel and can still press play.
  let paused = prefersStillness()
  const reel = () => context.data?.reel ?? []
  const current = () => ops.find(reel()[index])
  const isCovered = () =>
    stage.closest("[hidden], details:not([open])") !== null || document.querySelector("dialog[open]") !== null

  // Draws the current sample without starting it. With an empty reel, or a number that isn't
  // loaded, the whole fold is hidden.
  function show(): void {
    const sample = current()
    byId("heroReelFold").hidden = !sample
    if (!sample) return
    const place = { no: sample.no, index: formatNumber(index + 1), total: formatNumber(reel().length) }
    label.textContent = t(paused ? "library.heroPaused" : "library.heroPlaying", place)
    const cover = byId<HTMLImageElement>("heroReelCover")
    cover.hidden = !sample.cover
    cover.className = coverFit(sample.ratio)
    if (sample.cover) cover.src = sample.cover
    byId("heroReelTitle").textContent = sample.title
    byId("heroReelUse").textContent = recipeStartLabel()
    toggle.title = toggle.ariaLabel = t(paused ? "library.columnPlay" : "library.columnPause")
    toggle.firstElementChild!.className = `icon ${paused ? "i-play-fill" : "i-pause-fill"}`
  }

  // May be called after any change, as it does nothing while the reel is paused, out of view or
  // covered.
  function play(): void {
    const sample = current()
    if (!sample || paused || !visible || isCovered()) return
    void preview.start(sample.no, stage, {
      track: true,
      // With reduced motion the reel ends after one sample; otherwise it moves on, and from the
      // last to the first.
      onEnded: () => prefersStillness() || go(1),
      onState(state, detail) {
        stage.classList.toggle("playing", state === "playing")
        if (state === "preparing") label.textContent = detail || t("library.preparing")
        else show()
      },
    })
  }

  // The preview is shared with the rest of the library, so the reel stops it only while it plays
  // on this stage.
  function stop(): void {
    if (preview.isActive(stage)) preview.stop()
  }

  function moveTo(place: number): void {
    index = place
    stop()
    show()
    play()
  }

  // Adding the length keeps the remainder from going negative: back from place 0 of 5 gives (0 - 1
  // + 5) % 5 = 4.
  function go(step: number): void {
    const { length } = reel()
    if (length) moveTo((index + step + length) % length)
  }

  function setPaused(isPaused: boolean): void {
    paused = isPaused
    if (paused) stop()
    show()
    play()
  }

  // Opens the current sample in the live dialog. Its group is made to show the same sample, so
  // that both agree on the active item.
  function enlarge(): void {
    stop()
    const sample = current()
    const group = sample && context.data?.groups.find(({ items }) => items.includes(sample))
    if (!sample || !group) return
    const { no, ratio = "" } = sample
    group.active = group.items.indexOf(sample)
    void ops.present({
      sample,
      language: context.language,
      meta: t("library.heroMeta", { no, format: ratioName(ratio), ratio }),
      label: placeLabel(index, reel().length),
      // While the dialog is open the stage counts as covered, so `go` only moves the place and
      // redraws; `enlarge` then presents the new sample.
      step(delta) {
        go(delta)
        enlarge()
      },
      onProgress(text) {
        label.textContent = text
      },
      onSettled: show,
      onClose: () => byId("heroReelOpen").focus(),
    })
  }

  const use = byId<HTMLButtonElement>("heroReelUse")
  use.addEventListener("click", () => {
    const sample = current()
    if (sample) void ops.copy(sample, use)
  })
  byId("heroReelPrev").addEventListener("click", () => go(-1))
  // On a paused reel, next starts the sample on show and doesn't skip it.
  byId("heroReelNext").addEventListener("click", () => (paused ? setPaused(false) : go(1)))
  toggle.addEventListener("click", () => setPaused(!paused))
  byId("heroReelOpen").addEventListener("click", enlarge)
  stage.addEventListener("click", enlarge)
  // The keys act as on a button; preventDefault keeps Space from scrolling the page.
  stage.addEventListener("keydown", event => {
    if (event.key !== "Enter" && event.key !== " ") return
    event.preventDefault()
    enlarge()
  })

  const adjust = () => (visible && !isCovered() ? play() : stop())
  const onIntersection = (entries: IntersectionObserverEntry[]) => {
    // Several observations may arrive together, and only the last tells the present state.
    visible = entries.at(-1)!.intersectionRatio >= VISIBLE_SHARE
    adjust()
  }
  new IntersectionObserver(onIntersection, { threshold: [0, VISIBLE_SHARE] }).observe(stage)
  // Dialogs and the reel's own fold open and close by this attribute.
  new MutationObserver(adjust).observe(document.body, { subtree: true, attributeFilter: ["open"] })

  ops.stopReel = stop
  // If loading fails, `stop` takes the place of `play` and the promise still resolves, so whoever
  // awaits init goes on.
  return {
    // An installation may have no samples, and the home page works without them.
    init: () => ops.load().then(show).then(play, stop),
    stop,
    resume: play,
    // Starts from the first place, since an old index may not fit a changed reel.
    refresh: () => moveTo(0),
  }
}
