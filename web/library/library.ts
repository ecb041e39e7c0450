// The library of samples and templates: its catalogue, its three tabs, and its entry points for the page.
import { byId } from "../common/elements.ts"
import { readStored, writeStored } from "../common/stored.ts"
import { markTab, steerTabs } from "../common/tabs.ts"
import { browserLanguageUrl, localizedReel, localizeSample, uiSampleLanguage } from "../samples/sample-locale.ts"
import type { Sample } from "../samples/sample-types.ts"
import { currentLocale, formatNumber, t } from "../text/i18n.ts"
import { createColumns, filterColumns } from "./columns.ts"
import { cardPreview } from "./grid/card-preview.ts"
import { NO_FILTERS, sampleGrid, showLanguageNote } from "./grid/sample-grid.ts"
import { groupSamples } from "./grid/sample-groups.ts"
import {
  type LibraryContext,
  type LibraryData,
  type LibraryHost,
  type LibraryOperations,
  type LibraryState,
  TABS,
  type Tab,
} from "./library-context.ts"
import { libraryOpening } from "./library-open.ts"
import { libraryReel } from "./library-reel.ts"
import { libraryTemplates } from "./library-templates.ts"
import { introductionFilm, libraryTutorial } from "./library-tutorial.ts"
import { sceneBestFor, sceneTitle } from "./sample-labels.ts"
import { createSharedPreview } from "./shared-preview.ts"
import { tutorialLabels } from "./tutorial.ts"

export { fitFor, soundLabel } from "./sample-labels.ts"
export type Library = ReturnType<typeof createLibrary>

const TAB_KEY = "sorvane-library-tab"
const PANELS = { columns: "libraryPanelColumns", samples: "libraryPanelSamples", templates: "libraryPanelTemplates" }

/**
 * The page must hold a button for each tab, as the result is used without a check.
 */
const tabButton = (tab: Tab) => byId("libraryTabs").querySelector<HTMLElement>(`[data-zr="library.tab.${tab}"]`)!

const offeredTabs = () => TABS.filter(tab => !tabButton(tab).hidden)

/**
 * Builds the context, adds the features to its shared ops object and returns the entry points. The
 * features keep that same object, so an operation added later is still found when it is called.
 */
export function createLibrary(host: LibraryHost) {
  const context = createContext(host)
  const { lib, ops } = context
  let loading: Promise<LibraryData> | undefined
  let columns: ReturnType<typeof createColumns> | undefined
  // A stored value that is no known tab gives undefined, as if nothing had been chosen.
  let chosenTab = TABS.find(tab => tab === readStored(TAB_KEY))

  function hush(): void {
    ops.clearHover()
    ops.stopPreview()
  }

  function showReplay(): void {
    const replay = byId("tutorialReplay")
    ;(replay.querySelector("span") ?? replay).textContent = tutorialLabels().replay
    replay.hidden = !introductionFilm(context)
  }

  async function load(): Promise<LibraryData> {
    const data = await readCatalogue(context).catch(error => {
      // Forgetting the failed promise lets the next call try again; otherwise load would hand out
      // the same failure for good.
      loading = undefined
      throw error
    })
    // Set before the steps below, because showReplay looks for the film among the context's
    // samples.
    context.data = data
    offerSeries(data)
    showLanguageNote(context)
    showReplay()
    const count = formatNumber(data.templates.length)
    for (const counter of document.querySelectorAll("[data-template-count]")) counter.textContent = count
    return data
  }

  function refreshColumns(): void {
    if (!context.data) return
    // The columns are built when first needed and from then on merely updated.
    columns ??= createColumns({
      root: byId(PANELS.columns),
      prepare: ops.prepare,
      post: host.post,
      onCopy: (sample, language) => ops.copy(sample, null, null, language),
      onSource: ops.source,
      stopPreview: hush,
    })
    columns.update(context.data.columns, context.data.samples)
  }

  // The remembered tab wins if it is offered, then the first offered one with entries. Without
  // samples and columns, for example, that is "templates"; with nothing at all it is "samples".
  function openingTab(data: LibraryData): Tab {
    const offered = offeredTabs()
    const chosen = offered.find(tab => tab === chosenTab)
    return chosen ?? offered.find(tab => data[tab].length > 0) ?? "samples"
  }

  function offerSeries({ columns, samples }: LibraryData): void {
    // The tab goes away when no column is left after filtering for the current locale, and
    // offeredTabs then passes over it.
    tabButton("columns").hidden = !filterColumns(columns, samples, currentLocale()).length
  }

  // Shows a tab without remembering it. Storing is left to selectTab, so a tab opened by default
  // does not become the user's choice.
  function showTab(selected: Tab): void {
    lib.tab = selected
    columns?.close()
    byId("libraryView").dataset.tab = selected
    byId("libraryLanguage").hidden = selected === "columns"
    for (const tab of TABS) {
      markTab(tabButton(tab), tab === selected)
      byId(PANELS[tab]).hidden = tab !== selected
    }
    hush()
    ops.announce("")
    showLanguageNote(context)
    if (selected === "templates") ops.renderTemplates()
    if (selected === "columns") refreshColumns()
  }

  // Callers share one promise, so the catalogue is read once even when the tutorial and the view
  // ask at the same time.
  ops.load = () => (loading ??= load())
  ops.selectTab = tab => {
    chosenTab = tab
    writeStored(TAB_KEY, tab)
    showTab(tab)
  }
  // These fill in operations that createContext left out, such as renderSamples and clearHover, so
  // they run before anything calls one.
  for (const add of [sampleGrid, cardPreview, libraryOpening, libraryTemplates]) add(context)
  const hero = libraryReel(context)
  const tutorial = libraryTutorial(context)
  listenToTabs(context)

  async function show({ template }: { template?: string } = {}): Promise<void> {
    hero.stop()
    host.onShow()
    let data: LibraryData
    try {
      data = await ops.load()
    } catch (error) {
      // The view stays on its present tab and shows the reason in the place of the count. The next
      // successful show removes the failed mark.
      byId("libraryCount").textContent = t("library.libraryUnavailable", { error: (error as Error).message })
      return byId("libraryCount").classList.add("failed")
    }
    byId("libraryCount").classList.remove("failed")
    if (template) {
      // Starts from no filters, so that earlier choices cannot hide the template's samples. Going
      // through selectTab also makes "samples" the remembered tab.
      ops.setFilters({ ...NO_FILTERS, tpl: template })
      ops.selectTab("samples")
    } else showTab(openingTab(data))
    ops.renderSamples()
  }

  // Takes in a new state from the page. The language is compared before the context is
  // overwritten, as afterwards the old one is gone.
  function setState(state: LibraryState): void {
    const language = uiSampleLanguage()
    const hasChanged = language !== context.language
    Object.assign(context, { state, language })
    showReplay()
    showLanguageNote(context)
    if (context.data && hasChanged) {
      ops.stopPreview()
      // The texts change first, because the tabs, the reel and the grid below are drawn from them.
      localizeAgain(context.data, language)
      offerSeries(context.data)
      // The new language may have taken the columns tab away while it was open.
      if (!offeredTabs().includes(lib.tab)) showTab(openingTab(context.data))
      hero.refresh()
      if (!byId("libraryView").hidden) ops.renderSamples()
      if (lib.tab === "templates") ops.renderTemplates()
    }
    // Columns that were built once are kept up to date even while another tab is open.
    if (columns || lib.tab === "columns") refreshColumns()
  }

  function hide(): void {
    // A sample that is still being prepared must not open over another view.
    context.browse++
    columns?.close()
    hush()
  }

  // openSample is read from ops at this moment, so the features must have been added by now.
  return { load: ops.load, show, hide, find: ops.find, openSample: ops.openSample, setState, hero, tutorial }
}

function createContext(host: LibraryHost): LibraryContext {
  // getState reads the context when called, which is why it may refer to a constant declared
  // further down.
  const preview = createSharedPreview({ api: host.api, post: host.post, getState: () => context.state })
  const first: Partial<LibraryOperations> = {
    prepare: preview.prepare,
    stopPreview: preview.stop,
    sceneTitle,
    sceneBestFor,
    find: no => context.data?.samples.find(sample => sample.no === no),
    announce(text, quietly = false) {
      byId("libraryStatus").classList.toggle("sr-only", quietly)
      byId("libraryStatus").textContent = text
    },
  }
  // Read from the page, so the filters begin with what its controls show; a browser may restore
  // these after a reload.
  const showAll = byId<HTMLInputElement>("libraryShowAll").checked
  const sort = byId<HTMLSelectElement>("librarySort").value
  const context: LibraryContext = {
    host,
    lib: { ...NO_FILTERS, showAll, sort, tab: "samples", list: [] },
    data: null,
    state: {},
    language: uiSampleLanguage(),
    browse: 0,
    preview,
    ops: first as LibraryOperations,
  }
  return context
}

/** The library is of use without the reel's order and without the templates' own list. */
async function readCatalogue({ host: { api }, language }: LibraryContext): Promise<LibraryData> {
  // A failure of the catalogue itself rejects the whole. The other two fall back to empty values.
  const [library, reel, scenes] = await Promise.all([
    api(browserLanguageUrl("/api/samples")),
    api(browserLanguageUrl("/api/samples/reel")).catch(() => ({})),
    api("/api/scene-templates").catch(() => []),
  ])
  const { columns = [], templates = [], samples: entries = [] }: Partial<LibraryData> = library
  const reelOrder = (reel.samples ?? []).map(({ no }: Sample) => no)
  const samples = entries.map(sample => localizeSample(sample, language))
  return {
    columns,
    samples,
    templates,
    groups: groupSamples(samples, reelOrder),
    reelOrder,
    reel: localizedReel(samples, reelOrder, language),
    uses: new Map(templates.map(({ no, bestFor }) => [no, sceneBestFor(no, bestFor)])),
    sceneTemplates: scenes,
  }
}

/**
 * Localizing gives new sample objects, so the groups, which hold the old ones, are pointed to the
 * new by number. Groups and their order stay as they are, and nothing is fetched.
 */
function localizeAgain(data: LibraryData, language: string): void {
  data.samples = data.samples.map(sample => localizeSample(sample, language))
  const byNumber = new Map(data.samples.map(sample => [sample.no, sample]))
  for (const group of data.groups) group.items = group.items.map(item => byNumber.get(item.no) ?? item)
  data.reel = localizedReel(data.samples, data.reelOrder, language)
}

function listenToTabs({ ops }: LibraryContext): void {
  const choose = (tab: Tab) => {
    // The tab is selected before it takes the focus. The button in the empty grid comes this way
    // too, so the focus moves from it to the templates tab.
    ops.selectTab(tab)
    tabButton(tab).focus()
  }
  for (const tab of TABS) tabButton(tab).addEventListener("click", () => choose(tab))
  byId("libraryEmptyTemplates").addEventListener("click", () => choose("templates"))
  steerTabs(byId("libraryTabs"))
}
