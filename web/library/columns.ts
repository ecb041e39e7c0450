// The series tab: columns of series, each a row of episodes that open in the episode player.
import { element } from "../common/elements.ts"
import type { Column, Sample } from "../samples/sample-types.ts"
import { currentLocale } from "../text/i18n.ts"
import { prefersStillness } from "./sample-labels.ts"
import { filterColumns, nextEpisode, type ShownColumn } from "./series/column-catalogue.ts"
import { overviewMarkup } from "./series/column-markup.ts"
import { type ColumnsHost, createEpisodePlayer } from "./series/episode-player.ts"

export { filterColumns, nextEpisode, resumeEpisode, validateColumns } from "./series/column-catalogue.ts"
export { COLUMN_MEMORY_KEY, readColumnMemory, recordColumnWatch, writeColumnMemory } from "./series/column-memory.ts"

/**
 * Draws the series overview into the host's root and passes a chosen episode to the player that
 * shares this host. update filters the catalogue into shown, and render turns shown and the
 * player's memory into markup, again whenever the player reports a change or closes. As each
 * render replaces the markup, rows are observed anew and the opener is kept as a selector instead
 * of an element.
 */
const SCROLL_SHARE = 0.8

export function createColumns(host: ColumnsHost) {
  const { root } = host
  const overview = element("div", "columns")
  root.prepend(overview)
  let given: { columns?: readonly Column[]; samples?: readonly Sample[]; locale: string } | undefined
  let shown: ShownColumn[] = []
  /** The overview is drawn anew meanwhile, so the opener is found again by what it opens. */
  let opener = ""

  // A ResizeObserver also reports when observation begins, so each new row gets its first check
  // without a separate call. An overflow of up to 1 pixel counts as none: 1201 against 1200 hides
  // the buttons.
  const sizes = new ResizeObserver(entries => {
    for (const { target: row } of entries) {
      const buttons = row.parentElement?.querySelector<HTMLElement>(".series-scroll")
      if (buttons) buttons.hidden = row.scrollWidth - row.clientWidth <= 1
    }
  })

  function render(): void {
    // Lets go of the old rows before the new markup replaces them.
    sizes.disconnect()
    overview.innerHTML = overviewMarkup(shown, player.memory())
    for (const row of overview.querySelectorAll(".episode-row")) sizes.observe(row)
  }

  // render reads player, so it cannot run until this assignment is done.
  const player = createEpisodePlayer(host, {
    onChange: render,
    onClose() {
      // Drawn first, so that the focus goes to the new card and not to one about to be replaced.
      render()
      if (!root.hidden && opener) overview.querySelector<HTMLElement>(opener)?.focus()
    },
  })

  function scrollRow(button: HTMLElement): void {
    const series = button.closest(".column-series")!
    // A series 1000 pixels wide moves by 800, which leaves a fifth of the old view as a point of
    // reference.
    const left = series.clientWidth * SCROLL_SHARE * (button.dataset.action === "scroll-on" ? 1 : -1)
    series.querySelector(".episode-row")?.scrollBy({ left, behavior: prefersStillness() ? "instant" : "smooth" })
  }

  root.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest("button")
    if (button?.dataset.action?.startsWith("scroll-")) return scrollRow(button)
    const { column: key, series = "", episode = "" } = button?.dataset ?? {}
    const column = shown.find(column => column.key === key)
    const place = column && nextEpisode(column, series, episode, 0)
    if (!column || !place) return
    // A button outside the overview leaves the opener as it was, so closing still returns to the
    // card the viewing began from.
    if (overview.contains(button)) opener = `[data-episode="${CSS.escape(episode)}"]`
    player.open(column, place)
  })

  // Before the player's own keys, which would seek.
  const stepFocus = (event: KeyboardEvent) => {
    const card = (event.target as Element).closest(".episode-card")
    if (!card || (event.key !== "ArrowLeft" && event.key !== "ArrowRight")) return
    event.preventDefault()
    // At either end of the row there is no neighbour and the focus stays. The default scrolling is
    // held back there too.
    const neighbour = event.key === "ArrowLeft" ? card.previousElementSibling : card.nextElementSibling
    ;(neighbour as HTMLElement | null)?.focus()
  }
  root.addEventListener("keydown", stepFocus, { capture: true })

  function update(columns?: readonly Column[], samples?: readonly Sample[]): void {
    const locale = currentLocale()
    // Compared by reference, so repeated calls with the same arrays cost nothing, but an array
    // changed in place would not be drawn again.
    if (given?.locale === locale && given.columns === columns && given.samples === samples) return
    // The first call also counts as a change of locale, since nothing is given yet.
    if (given?.locale !== locale) player.close()
    given = { columns, samples, locale }
    shown = filterColumns(columns ?? [], samples ?? [], locale)
    render()
  }

  return { update, close: player.close }
}
