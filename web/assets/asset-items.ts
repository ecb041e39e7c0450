// The groups and the cards of the assets view. A card is made once and kept while its asset is unchanged, so that a
// keystroke in a library of thousands only puts finished cards in order.
import { escapeHtml } from "../common/markup.ts"
import { t } from "../text/i18n.ts"
import { type AssetContext, folderGroup, folderOfGroup, type ShownAsset } from "./asset-context.ts"
import { assetName, filterLibraryAssets, isFavorite, isInGroup, timesUsed } from "./asset-filter.ts"
import { button, folderOptions, icon, keepingFocus, labelled, preview, rewrite, text } from "./asset-markup.ts"

export function renderGroups({ state, part }: AssetContext): void {
  const entry = (group: string, picture: string, label: string, more = "") => {
    // "recent" would repeat the number of "all", and "brand" is a form, so both go without a
    // count.
    const isCounted = group !== "recent" && group !== "brand"
    const count = isCounted ? state.assets.filter(asset => isInGroup(asset, group)).length : ""
    const content = `${icon(picture)}<span class="clip">${label}</span><span class="hint push">${count}</span>`
    // The current group is marked for the eye by its class and for screen readers by aria-current.
    const [look, current] = group === state.group ? ["nav-item active", 'aria-current="true"'] : ["nav-item", ""]
    return button(look, "group", content, `data-value="${escapeHtml(group)}" title="${label}" ${current} ${more}`)
  }
  const folder = (name: string) =>
    entry(folderGroup(name), "folder2", escapeHtml(name), `data-drop-folder="${escapeHtml(name)}"`)
  rewrite(
    part("groups"),
    `${entry("all", "grid", text("all"))}${entry("recent", "clock", text("recent"))}
    ${entry("favorites", "star", text("favorites"))}${entry("unfiled", "inbox", text("unfiled"))}
    <hr>${entry("brand", "palette", text("brand"))}
    <div class="row asset-folders"><h2 class="hint">${text("folders")}</h2>
      ${button("icon-button small push", "new-folder", icon("plus-lg"), labelled("newFolder"))}</div>
    ${state.folders.map(folder).join("")}
    ${button("nav-item", "new-folder", `${icon("plus-lg")}<span class="clip">${text("newFolder")}</span>`, 'data-value="last"')}
    <p class="hint">${text("foldersHint")}</p>`,
  )
  // The folder list of the add dialog is filled with the groups, with the open folder preselected.
  part("add-folder").innerHTML = folderOptions(state.folders, folderOfGroup(state.group))
}

/**
 * The markup depends on the asset alone, because cardOf compares it as a string. The selection is
 * left out and set by draw. The select button must stay the first child, where draw looks for it;
 * the star is its sibling, as HTML allows no button within a button.
 */
function cardMarkup(asset: ShownAsset): string {
  const [name, id] = [escapeHtml(assetName(asset)), `data-value="${escapeHtml(asset.id)}"`]
  const place = escapeHtml([asset.folder || t("assets.unfiled"), ...(asset.tags ?? [])].join(" · "))
  const count = timesUsed(asset)
  const words = `<b class="clip" title="${name}">${name}</b><span class="hint clip">${place}</span>
    ${count ? `<span class="hint clip">${text("usageCount", { count })}</span>` : ""}`
  const [star, label] = isFavorite(asset) ? ["star-fill", "unfavorite"] : ["star", "favorite"]
  const starState = `${id} aria-pressed="${isFavorite(asset)}" aria-label="${text(label)} · ${name}" title="${text(label)}"`
  return (
    button("asset-open", "select", `<span class="cover" aria-hidden="true">${preview(asset)}</span>${words}`, id) +
    button("icon-button small asset-star", "favorite", icon(star), starState)
  )
}

/**
 * Tells a filter that matches nothing, which offers to clear it, from an empty library, which
 * offers to add files.
 */
function emptyMarkup(hasAssets: boolean): string {
  const [picture, title, hint] = hasAssets ? ["search", "noMatches", "searchHint"] : ["images", "empty", "dropHint"]
  const way = hasAssets ? button("secondary", "clear", text("clear")) : button("secondary", "add", text("add"))
  return `<div class="empty">${icon(picture)}<h2>${text(title)}</h2><p>${text(hint)}</p>${way}</div>`
}

type Card = { asset: ShownAsset; markup: string; element: HTMLElement }

export function assetItems({ state, part }: AssetContext): () => void {
  const list = part("items")
  const cards = new Map<string, Card>()
  // The margin starts a video 300 pixels before its card scrolls into view.
  const sight = new IntersectionObserver(showVideos, { root: part("content"), rootMargin: "300px" })

  // Checks twice, the cheap way first. The same object returns its card at once, as on a
  // keystroke. If a reload has brought new objects, the markup is built and compared, and an equal
  // one keeps the element untouched along with its loaded picture.
  function cardOf(asset: ShownAsset): HTMLElement {
    const known = cards.get(asset.id)
    if (known?.asset === asset) return known.element
    const markup = cardMarkup(asset)
    const element = known?.element ?? Object.assign(document.createElement("article"), { className: "card" })
    // A new card has no known markup, so it is filled here too.
    if (known?.markup !== markup) {
      element.innerHTML = markup
      // Observed anew, it is reported anew.
      sight.unobserve(element)
      if (element.querySelector("video")) sight.observe(element)
    }
    cards.set(asset.id, { asset, markup, element })
    return element
  }

  function forgetDeleted(): void {
    // The pass is skipped while the cards do not outnumber the assets. A deleted asset's card can
    // wait in the map until then, unseen, since draw works from the current assets.
    if (cards.size <= state.assets.length) return
    const present = new Set(state.assets.map(({ id }) => id))
    for (const [id, { element }] of cards) if (!present.has(id) && cards.delete(id)) sight.unobserve(element)
  }

  // Filters, fetches or makes the cards, sets the pressed state and then puts them in the list.
  // The cards must exist before forgetDeleted compares their number with the assets.
  function draw(): void {
    const shown = filterLibraryAssets(state.assets, {
      ...state,
      sort: state.group === "recent" ? "recent" : state.sort,
    })
    part("count").textContent = t("assets.count", { count: shown.length })
    list.dataset.layout = state.layout
    const elements = shown.map(cardOf)
    forgetDeleted()
    for (const [i, { firstElementChild: select }] of elements.entries()) {
      const pressed = String(shown[i].id === state.selected)
      // Written only on a difference, so an unchanged selection touches no element.
      if (select && select.ariaPressed !== pressed) select.ariaPressed = pressed
    }
    // The empty message replaces the cards in the list, but the map keeps them for the next match.
    // arrange later removes the message as a child it does not want.
    if (!shown.length) list.innerHTML = emptyMarkup(state.assets.length > 0)
    else arrange(list, elements)
  }
  return () => keepingFocus(list, draw)
}

/** Moves as little as it can: a card that stays where it is keeps its layout and its picture. */
function arrange(list: HTMLElement, wanted: Element[]): void {
  // Unwanted children go first. With A B C in the list and B C wanted, removing A makes B the next
  // one and nothing has to move.
  const kept = new Set(wanted)
  for (const child of [...list.children]) if (!kept.has(child)) child.remove()
  // next is the first child not yet placed. From A B C D to A C D B, A stays, C and D are each put
  // before B, and B then matches. When next is null, insertBefore appends.
  let next = list.firstElementChild
  for (const card of wanted) {
    if (card === next) next = card.nextElementSibling
    else list.insertBefore(card, next)
  }
}

function showVideos(entries: IntersectionObserverEntry[]): void {
  for (const { target, isIntersecting } of entries) {
    const video = target.querySelector("video")
    // Skips a card without a video, and one whose video is already in the right state: near with a
    // src, or far without.
    if (!video || isIntersecting === video.hasAttribute("src")) continue
    if (isIntersecting) video.src = video.dataset.src ?? ""
    else {
      video.removeAttribute("src")
      // Taking the src away does not by itself release the media; load() makes the element drop
      // it.
      video.load()
    }
  }
}
