// The assets view: the user's pictures, videos, sounds and fonts, and their brand.
import { copyText } from "../common/clipboard.ts"
import { showText } from "../common/elements.ts"
import { t } from "../text/i18n.ts"
import { assetBrand } from "./asset-brand.ts"
import {
  type AssetContext,
  type AssetLibraryOptions,
  type AssetState,
  assetRoute,
  folderOfGroup,
  type ShownAsset,
  selectedAsset,
} from "./asset-context.ts"
import { assetDeletion } from "./asset-delete.ts"
import { assetDetail } from "./asset-detail.ts"
import { assetName, assetType, assetUses, filterLibraryAssets, isFavorite } from "./asset-filter.ts"
import { assetImport, importFolderName } from "./asset-import.ts"
import { assetItems, renderGroups } from "./asset-items.ts"
import { folderOptions, viewMarkup } from "./asset-markup.ts"

export { assetName, assetType, assetUses, filterLibraryAssets, importFolderName }
export type AssetLibrary = ReturnType<typeof createAssetLibrary>

/**
 * The order of the set-up matters: the markup must stand before its parts are collected, and the
 * parts before the helpers below are made, since these look up their elements at once. They share
 * one context and draw from its state.
 */
export function createAssetLibrary(options: AssetLibraryOptions) {
  const { root, api, post, toast, onChanged, useAsset: copyIntoWork } = options
  root.classList.add("assets")
  root.innerHTML = viewMarkup()
  const filter = { group: "all", query: "", type: "", sort: "recent" }
  // All helpers hold this same object, so it is changed in place; a new object would leave them
  // with the old one.
  const state: AssetState = {
    assets: [],
    folders: [],
    selected: null,
    brand: {},
    layout: "grid",
    isRead: false,
    ...filter,
  }
  // Collected once, so a named part must not lie inside markup that is redrawn later, or the map
  // would keep a detached element.
  const parts = new Map(
    [...root.querySelectorAll<HTMLElement>("[data-asset-part]")].map(one => [one.dataset.assetPart, one]),
  )
  const context: AssetContext = { ...options, state, part, reload, update, openAdd, attempt }
  const [renderCards, renderDetail] = [assetItems(context), assetDetail(context)]
  const { renderBrand } = assetBrand(context)
  const { closeReport } = assetImport(context)
  const { askToDelete, confirmDelete } = assetDeletion(context)
  const dialog = (name: string) => part<HTMLDialogElement>(`${name}-dialog`)

  function part<Found extends HTMLElement>(name: string): Found {
    // A misspelt name fails here with its name instead of as a null further on.
    if (!parts.has(name)) throw new Error(`The assets view has no element "${name}"`)
    return parts.get(name) as Found
  }

  // Awaiting the work catches both a direct throw and a rejected promise. Callers can therefore
  // leave the returned promise alone.
  async function attempt(work: () => unknown): Promise<void> {
    try {
      await work()
    } catch (error) {
      toast((error as Error).message)
    }
  }

  function renderItems(): void {
    // toggle returns whether the class is now set, and that one value decides which parts are
    // hidden and which drawing runs.
    const isBrand = root.classList.toggle("brand-mode", state.group === "brand")
    for (const name of ["tools", "items", "detail"]) part(name).hidden = isBrand
    part("brand").hidden = !isBrand
    if (isBrand) {
      part("count").textContent = ""
      renderBrand()
    } else renderCards()
  }

  function renderLists(): void {
    renderGroups(context)
    renderItems()
  }

  // Reads the library and redraws the lists. On failure the old state stays, the message is shown
  // in the view and the error is thrown on, so that a caller's later steps do not run.
  async function reload(withDetail = true): Promise<void> {
    const { assets = [], folders = [] } = await api("/api/assets/library").catch(error => {
      showText(part("failure"), t("assets.readFailed", { error: error.message }))
      // Before the first successful read the count holds the loading text, which would otherwise
      // remain.
      if (!state.isRead) part("count").textContent = ""
      throw error
    })
    showText(part("failure"), "")
    // A folder may arrive as a plain name or as an object with one.
    const names = folders.map((folder: string | { name: string }) =>
      typeof folder === "string" ? folder : folder.name,
    )
    // The selection is kept by id. If that asset is no longer in the list, the detail pane finds
    // none and shows its hint.
    Object.assign(state, { assets, folders: names, isRead: true })
    renderLists()
    if (withDetail) renderDetail()
  }

  function update(id: string, patch: object, withDetail = true): Promise<void> {
    // A failed post skips the reload and becomes a toast. The promise resolves either way, so it
    // does not tell the caller whether the change was stored.
    return attempt(async () => {
      await post(assetRoute(id, "update"), patch)
      await reload(withDetail)
      await onChanged?.()
    })
  }

  function openAdd(): void {
    part("add-folder").innerHTML = folderOptions(state.folders, folderOfGroup(state.group))
    dialog("add").showModal()
  }

  // Wraps an action on the selected asset, looked up at the click and not when the handlers are
  // made. Without a selection the click does nothing.
  const withSelected = (action: (asset: ShownAsset, value: string) => unknown) => (value: string) => {
    const asset = selectedAsset(state)
    return asset && action(asset, value)
  }
  const clicks: Record<string, (value: string) => unknown> = {
    async group(group) {
      // The brand is read before the group changes, so a failed read leaves the user in the group
      // they were in.
      if (group === "brand") state.brand = await api("/api/assets/brand")
      state.group = group
      renderLists()
    },
    select(id) {
      state.selected = id
      renderItems()
      renderDetail()
    },
    // The star works on the card's own asset, which need not be the selected one.
    favorite(id) {
      const asset = state.assets.find(one => one.id === id)
      return asset && update(id, { favorite: !isFavorite(asset) })
    },
    layout(layout) {
      state.layout = layout
      // The toggles are not redrawn by renderItems, so their pressed state is set by hand.
      for (const toggle of root.querySelectorAll<HTMLElement>("[data-asset-action=layout]")) {
        toggle.ariaPressed = String(toggle.dataset.value === layout)
      }
      renderItems()
    },
    clear() {
      // The inputs do not follow the state, so both are reset. Setting a value from code fires no
      // event, hence the drawing below. The sort is left as chosen.
      Object.assign(state, { query: "", type: "", group: "all" })
      part<HTMLInputElement>("search").value = part<HTMLSelectElement>("type").value = ""
      renderLists()
      part("search").focus()
    },
    "open-use": withSelected((asset, index) => {
      // The value is the position that useMarkup wrote into the button. A use without a time opens
      // at 0.
      const { jobId, atSeconds } = assetUses(asset)[Number(index)]
      return options.openJob(jobId, atSeconds ?? 0)
    }),
    copy: withSelected(async asset => {
      const copied = copyText(t("assets.agentText", { name: assetName(asset), id: asset.id }))
      // A failed copy is caught here to give its own message instead of the raw error.
      toast(await copied.then(() => t("assets.copied")).catch(() => t("assets.copyFailed")))
    }),
    use: withSelected(({ id }) => options.getCurrentJob?.() && copyIntoWork?.(id)),
    reveal: withSelected(({ id }) => post(assetRoute(id, "reveal"), {})),
    delete: askToDelete,
    "confirm-delete": confirmDelete,
    outro: () => options.openOutro(),
    add: openAdd,
    // The button stands in for the file input, whose click opens the browser's chooser.
    files: () => part("files").click(),
    directory: () => part("directory").click(),
    "new-folder": () => {
      dialog("folder").showModal()
      part("folder-name").focus()
    },
    "close-add": () => dialog("add").close(),
    "close-folder": () => dialog("folder").close(),
    "close-delete": () => dialog("delete").close(),
    "close-import": closeReport,
  }
  // One listener covers buttons that are drawn later. closest() finds the button when the click
  // lands on its icon, and a button without a value passes an empty string.
  root.addEventListener("click", ({ target }) => {
    const { assetAction, value = "" } = (target as Element).closest<HTMLElement>("[data-asset-action]")?.dataset ?? {}
    if (assetAction) attempt(() => clicks[assetAction](value))
  })

  // Ties a control to a field of the state. The groups are not redrawn, as their counts come from
  // the whole library and not from the filter.
  function follow(name: string, event: string, field: "query" | "type" | "sort"): void {
    part(name).addEventListener(event, () => {
      state[field] = part<HTMLInputElement>(name).value
      renderItems()
    })
  }
  follow("search", "input", "query")
  follow("type", "change", "type")
  follow("sort", "change", "sort")

  part("folder-form").addEventListener("submit", event => {
    event.preventDefault()
    const field = part<HTMLInputElement>("folder-name")
    // The dialog closes and the field is emptied after the server has accepted the name, so a
    // refused one stays there to be corrected.
    attempt(async () => {
      await post("/api/assets/folders", { name: field.value })
      dialog("folder").close()
      field.value = ""
      await reload()
    })
  })

  // The items are not drawn yet, since an unread library would look like an empty one.
  renderGroups(context)
  renderDetail()
  return {
    // Reads afresh each time the view is shown, but the loading text appears only until the first
    // read succeeds. The promise rejects when the read fails.
    show(): Promise<void> {
      if (!state.isRead) part("count").textContent = t("assets.loading")
      return reload()
    },
    refresh: () => reload(),
  }
}
