// The samples tab: its filters, its search and its cards.
import { byId } from "../../common/elements.ts"
import { localizedGroups } from "../../samples/sample-locale.ts"
import type { SampleGroup } from "../../samples/sample-types.ts"
import { formatNumber, t } from "../../text/i18n.ts"
import type { Filters, LibraryContext } from "../library-context.ts"
import { sceneTitle } from "../sample-labels.ts"
import { drawFilterRows, filterRow, ROW_FILTERS, type Row } from "./filter-rows.ts"
import { cardOf, openerOf, sampleCard, usualHint } from "./sample-card.ts"
import { itemsOfRatio, shownGroups } from "./sample-groups.ts"

/**
 * Keeps the samples tab in step with lib, the shared state that holds both the filters and the
 * resulting list. A filter control calls apply, which merges its change into lib, draws everything
 * again and announces the count. sampleGrid puts the drawing operations on ops for other parts to
 * call, so it must run before they are used. Cards are replaced as markup, hence the listeners sit
 * on the grid and find their group through groupAt.
 */
export const NO_FILTERS = { scenario: "all", cat: "all", ratio: "all", voice: "all", tpl: null, q: "" }

const search = () => byId<HTMLInputElement>("librarySearch")

/**
 * The query defaults to the current search. Before the data is loaded the result is an empty list.
 */
function languageGroups({ data, language, lib }: LibraryContext, query = lib.q): SampleGroup[] {
  return localizedGroups(data?.groups ?? [], { locale: language, showAll: lib.showAll, query, browse: true })
}

export function showLanguageNote(context: LibraryContext): void {
  const { language, lib, data } = context
  // On the samples tab a search lifts the language limit in the note, though a query of spaces
  // alone does not.
  const isNarrowed = !lib.showAll && !(lib.tab === "samples" && lib.q.trim())
  const narrowed = language === "zh" ? "library.showingChinese" : "library.showingEnglish"
  byId("libraryLanguageNote").textContent = t(isNarrowed ? narrowed : "library.showingAll")
  if (!data) return
  // Counted with an empty query, so the number stays the same while the user types.
  const count = languageGroups(context, "").flatMap(({ items }) => items).length
  for (const counter of document.querySelectorAll("[data-library-count]")) counter.textContent = String(count)
}

/**
 * Counts just the samples in the chosen ratio: two topics with 3 and 1 items, each with one in
 * that ratio, give 2 topics and 2 samples. It reads lib.list, so it is right once renderSamples
 * has filled it.
 */
function countLine({ list, ratio }: LibraryContext["lib"]): string {
  const quantity = (key: string, count: number) => t(key, { count, number: formatNumber(count) })
  return t("library.sampleCount", {
    topics: quantity("library.topicQuantity", list.length),
    samples: quantity("library.sampleQuantity", list.flatMap(group => itemsOfRatio(group, ratio)).length),
  })
}

export function sampleGrid(context: LibraryContext): void {
  const { lib, ops } = context

  ops.setFilters = filters => {
    Object.assign(lib, filters)
    // Written when it differs, so typing does not write back into the field being typed in.
    if (search().value !== lib.q) search().value = lib.q
    byId<HTMLInputElement>("libraryShowAll").checked = lib.showAll
  }

  ops.renderSamples = () => {
    // A pending or running preview belongs to a card that the new markup is about to replace, so
    // both are ended first.
    ops.clearHover()
    ops.stopPreview()
    const { data } = context
    if (!data) return
    const groups = languageGroups(context)
    showLanguageNote(context)
    // Has to precede shownGroups, because it may set the scenario or category in lib back to
    // "all".
    drawFilterRows(groups, lib)
    // One condition serves both: without a query the clear button is disabled and the one in the
    // empty view is hidden.
    byId<HTMLButtonElement>("librarySearchClear").disabled = byId("libraryEmptyClear").hidden = !lib.q
    byId("libraryTemplateFilter").hidden = !lib.tpl
    const title = sceneTitle(data.templates.find(({ no }) => no === lib.tpl))
    byId("libraryTemplateFilterText").textContent = lib.tpl ? t("library.templateFilter", { no: lib.tpl, title }) : ""

    lib.list = shownGroups(groups, lib)
    // Each card turns to its first sample of the chosen ratio: with items in 16:9 and 9:16, the
    // filter 9:16 makes index 1 active. shownGroups has kept just groups with such an item, so the
    // first match exists.
    if (lib.ratio !== "all")
      for (const group of lib.list) group.active = group.items.indexOf(itemsOfRatio(group, lib.ratio)[0])
    byId("libraryCount").textContent = countLine(lib)
    byId("libraryGrid").innerHTML = lib.list.map(group => sampleCard(group, data.uses)).join("")

    // Without any sample there is nothing to filter, and no filter to blame.
    const isBare = data.samples.length === 0
    byId("libraryEmpty").hidden = lib.list.length > 0
    byId("libraryEmptyText").textContent = t(isBare ? "library.noneInstalled" : "library.noMatch")
    byId("libraryFilters").hidden = byId("libraryEmptyReset").hidden = isBare
    byId("libraryEmptyTemplates").hidden = !isBare
  }

  ops.activate = (group, index) => {
    group.active = index
    // The shown groups are copies: the choice must outlive the next filtering.
    const loaded = context.data?.groups.find(({ id }) => id === group.id)
    // Matched by number, not by index, since the copy may hold fewer items than the loaded group:
    // index 0 there can be index 1 here.
    if (loaded) loaded.active = loaded.items.findIndex(({ no }) => no === group.items[index].no)
  }

  // Returns the new element, as the old one is detached once outerHTML is set. Null means that the
  // card is not in the grid or the data is not loaded.
  ops.redrawCard = group => {
    const card = cardOf(group)
    if (!card || !context.data) return null
    ops.clearHover()
    ops.stopPreview()
    card.outerHTML = sampleCard(group, context.data.uses)
    return cardOf(group)
  }

  // Without text the usual hint returns and "lasting" goes off. Any given text, even an empty one,
  // counts as lasting.
  ops.setHint = (group, text) => {
    const hint = cardOf(group)?.querySelector(".cover-hint")
    if (!hint) return
    hint.textContent = text ?? usualHint(group)
    hint.classList.toggle("lasting", text !== undefined)
  }

  listenToFilters(context)
  listenToCards(context)
}

function listenToFilters({ lib, ops }: LibraryContext): void {
  const apply = (filters: Partial<Filters>) => {
    ops.setFilters(filters)
    ops.renderSamples()
    // Comes after the drawing, which sets the list that is counted. On another tab the
    // announcement is empty.
    ops.announce(lib.tab === "samples" ? countLine(lib) : "", true)
  }
  const clearing = (id: string, filters: Partial<Filters>) =>
    byId(id).addEventListener("click", () => {
      apply(filters)
      // Clearing disables or hides the very button that was pressed, which would leave the
      // keyboard nowhere.
      search().focus()
    })
  clearing("librarySearchClear", { q: "" })
  clearing("libraryEmptyClear", { q: "" })
  clearing("libraryTemplateFilterClear", { tpl: null })
  // NO_FILTERS has neither sort nor showAll, so a reset leaves the order and the language choice
  // alone.
  clearing("libraryEmptyReset", NO_FILTERS)
  search().addEventListener("input", () => apply({ q: search().value }))
  const sort = byId<HTMLSelectElement>("librarySort")
  sort.addEventListener("change", () => apply({ sort: sort.value }))
  const showAll = byId<HTMLInputElement>("libraryShowAll")
  showAll.addEventListener("change", () => {
    apply({ showAll: showAll.checked })
    // The language choice applies to both tabs, and renderSamples does not draw the templates.
    if (lib.tab === "templates") ops.renderTemplates()
  })
  for (const row of Object.keys(ROW_FILTERS) as Row[]) {
    filterRow(row).addEventListener("change", ({ target }) => {
      apply({ [ROW_FILTERS[row]]: (target as HTMLInputElement).value })
      // apply has replaced the radio that had the focus. Its successor takes it, so the arrow keys
      // go on working. The listener itself survives, as it sits on the row and just the row's
      // content is replaced.
      filterRow(row).querySelector<HTMLElement>(":checked")?.focus()
    })
  }
  document.addEventListener("keydown", event => {
    if (event.key !== "/" || event.ctrlKey || event.metaKey) return
    if (byId("libraryView").hidden || lib.tab !== "samples" || document.querySelector("dialog[open]")) return
    const target = event.target as HTMLElement
    // Radios and checkboxes take no text, so the shortcut works from them. The target can be the
    // document itself, which has no matches method.
    if (target.isContentEditable || target.matches?.("input:not([type=radio], [type=checkbox]), select, textarea"))
      return
    // Keeps the slash from being typed into the search field that is about to get the focus.
    event.preventDefault()
    search().focus()
  })
}

/**
 * Gives undefined for a target outside the cards, for null, and for a card whose group is no
 * longer in the list.
 */
export function groupAt({ list }: LibraryContext["lib"], target: EventTarget | null): SampleGroup | undefined {
  const id = target instanceof Element ? target.closest<HTMLElement>("[data-group]")?.dataset.group : undefined
  return list.find(group => group.id === id)
}

function listenToCards({ lib, ops }: LibraryContext): void {
  const grid = byId("libraryGrid")
  grid.addEventListener("click", event => {
    const target = event.target as HTMLElement
    const group = groupAt(lib, target)
    if (!group) return
    // A click that meets no action falls through to the last branch, where the bare surface of the
    // card opens the sample. Clicks on radios and their labels are excluded there and left to the
    // change listener.
    const button = target.closest<HTMLButtonElement>("[data-action]")
    const action = button?.dataset.action
    if (action === "source") void ops.source(group.items[group.active])
    else if (action === "copy") void ops.copy(group.items[group.active], button)
    else if (action === "another") {
      // Wraps round: after index 4 of 5 cards comes index 0. It moves the focus to that card's
      // copy button and copies nothing.
      const next = lib.list[(lib.list.indexOf(group) + 1) % lib.list.length]
      cardOf(next)?.querySelector<HTMLElement>('[data-action="copy"]')?.focus()
    } else if (action === "open" || !target.closest("input, select, a, label, button")) {
      void ops.expand(group, openerOf(group))
    }
  })
  grid.addEventListener("change", ({ target }) => {
    const group = groupAt(lib, target)
    if (!group) return
    // The active index must be set before the card is redrawn, because the markup reads it. The
    // redraw removes the radio just used, so the new checked one gets the focus.
    ops.activate(group, Number((target as HTMLInputElement).value))
    ops.redrawCard(group)?.querySelector<HTMLElement>(":checked")?.focus()
  })
}
