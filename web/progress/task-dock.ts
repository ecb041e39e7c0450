// Keeps in view what goes on while the user is elsewhere.
import { escapeHtml } from "../common/markup.ts"
import type { AgentRun } from "../common/workbench-state.ts"
import { t } from "../text/i18n.ts"
import { type DockState, isUnderWay, type TaskCard, taskCards } from "./task-cards.ts"

export { thumbnail, viewTarget } from "./task-cards.ts"
export { type TaskCard, taskCards }

const DISMISSED_KEY = "quenlomir-dock-dismissed"
/**
 * Bounds what is stored; the keys closed last are the ones kept.
 */
const DISMISSED_KEPT = 100
const ACTIONS = { "view-changes": "dock.viewChanges", "open-video": "dock.openVideo", open: "dock.openWork" }

/**
 * Builds the card as a string, so text from the record is escaped before it goes in. The key is
 * written on the article and its buttons, and a click finds its card again by it.
 */
export function cardHtml(card: TaskCard): string {
  const [key, title, text, detail, image] = [card.key, card.title, card.text, card.detail, card.thumbnail].map(
    escapeHtml,
  )
  const button = (operation: string, label: string) =>
    `<button type="button" class="secondary small" data-op="${operation}" data-key="${key}">${escapeHtml(t(label))}</button>`
  // Without a percentage the value is left out altogether, which marks the bar as indeterminate
  // for assistive technology; 0 would claim that nothing is done.
  const known = card.progress === null ? "" : ` aria-valuenow="${+card.progress}" style="--value:${+card.progress}"`
  const bar = `<div class="progress" role="progressbar" aria-valuemin="0" aria-valuemax="100" aria-label="${text}"${known}></div>`
  // The buttons depend on the state: a card under way can only be opened, a failed one can also
  // offer a retry. Entries that do not apply are falsy and filtered out below.
  const buttons = [
    card.action && button("open", ACTIONS[card.action.type]),
    card.retry && button("retry", "dock.retry"),
    isUnderWay(card) && button("open", "dock.openWork"),
  ]
  const dismiss = escapeHtml(t("dock.dismiss", { title: card.title }))
  return [
    `<article class="task-card" data-key="${key}" data-state="${card.state}" data-kind="${card.kind}">`,
    image && `<img src="${image}" alt="" loading="lazy">`,
    `<div class="stack"><div><h3 class="clip" title="${title}">${title}</h3><p class="hint" role="status">${text}</p>`,
    detail && `<p class="hint">${detail}</p>`,
    `</div>${card.state === "running" ? bar : ""}<div class="row">${buttons.filter(Boolean).join("")}</div></div>`,
    `<button type="button" class="icon-button small" data-op="dismiss" data-key="${key}" aria-label="${dismiss}" title="${dismiss}">`,
    `<i class="icon i-x-lg"></i></button></article>`,
  ].join("")
}

export function taskDockHtml(cards: readonly TaskCard[], { expanded = true, historyExpanded = false } = {}): string {
  // "Active" is wider here than under way: failed and cancelled cards belong to it too, so they
  // are not folded into the history.
  const active = cards.filter(({ state }) => state !== "done")
  const done = cards.filter(({ state }) => state === "done")
  const control = (operation: string, open: boolean, label: string, count: number) =>
    `<button type="button" class="text-button small" data-op="${operation}" aria-expanded="${open}">${escapeHtml(t(label, { count }))}</button>`
  const history = historyExpanded ? "dock.historyCollapse" : "dock.historyExpand"
  const controls = [
    active.length > 1 ? control("toggle", expanded, expanded ? "dock.collapse" : "dock.expand", active.length) : "",
    done.length ? control("history", historyExpanded, history, done.length) : "",
  ].join("")
  // Folded, the dock shows the first active card; taskCards puts those under way first, so a
  // running task is preferred to a failed one. Done cards appear only with the history open.
  const listed = [...(expanded ? active : active.slice(0, 1)), ...(historyExpanded ? done : [])]
  return `${controls && `<div class="row">${controls}</div>`}${listed.map(cardHtml).join("")}`
}

interface TaskDockOptions {
  document?: Document
  projectJobId(): string | null | undefined
  onOpen(card: TaskCard): unknown
  onRetry(card: TaskCard): unknown
  narrow?(): boolean
}

/**
 * Holds the state, the memory and the view for one dock, and draws them all through `render`. The
 * dock adds itself to the body and stays hidden until there are cards.
 */
export function createTaskDock({ document = globalThis.document, ...options }: TaskDockOptions) {
  const root = Object.assign(document.createElement("aside"), { className: "task-dock", hidden: true })
  root.setAttribute("aria-label", t("dock.label"))
  root.dataset.zr = "task-dock"
  document.body.append(root)
  // The height is handed to the style sheets as a property, and the observer renews it whenever
  // the dock changes its size.
  const tellHeight = () => document.body.style.setProperty("--dock-height", `${root.offsetHeight}px`)
  new ResizeObserver(tellHeight).observe(root)
  // Only the closed keys survive a reload. What was watched or finished starts empty, so earlier
  // results of tasks do not come back.
  const memory = { dismissed: new Set(storedKeys()), watching: new Map(), finished: new Map() }
  const view = { expanded: !options.narrow?.(), historyExpanded: false }
  let state: DockState = {}
  let cards: TaskCard[] = []
  let shown = ""

  function render(): void {
    cards = taskCards(state, { ...memory, projectJobId: options.projectJobId() })
    const markup = cards.length ? taskDockHtml(cards, view) : ""
    root.hidden = !markup
    // Unchanged markup leaves the page alone, and with it the focus and any click in progress.
    if (markup === shown) return
    // Must be read before the markup is replaced, since that removes the focused button. Its
    // dataset can still be read afterwards and serves to find the new button.
    const focused = root.contains(document.activeElement) && (document.activeElement as HTMLElement).dataset
    root.innerHTML = shown = markup
    if (!focused) return
    // A bar that moves on must not take the keyboard's place away.
    const isSame = ({ dataset }: HTMLElement) => dataset.op === focused.op && dataset.key === focused.key
    Array.from(root.querySelectorAll("button")).find(isSame)?.focus({ preventScroll: true })
  }

  function operate(operation: string, card: TaskCard): void {
    // Opening a card under way leaves it in the dock; each other operation closes it.
    if (operation !== "open" || !isUnderWay(card)) memory.dismissed.add(card.key)
    // A retry alone writes nothing to the storage, but its key is in the set and is stored with
    // the next card that is dismissed or opened after its end.
    if (operation === "dismiss" || (operation === "open" && !isUnderWay(card))) storeKeys(memory.dismissed)
    if (operation === "open") options.onOpen(card)
    if (operation === "retry") options.onRetry(card)
  }

  // One listener on the root serves all buttons, since those inside are replaced with each new
  // markup. `closest` also finds the button when its icon was hit.
  root.addEventListener("click", ({ target }) => {
    const { op, key } = (target as Element).closest<HTMLElement>("[data-op]")?.dataset ?? {}
    const card = cards.find(card => card.key === key)
    if (op === "toggle") view.expanded = !view.expanded
    else if (op === "history") view.historyExpanded = !view.historyExpanded
    else if (op && card) operate(op, card)
    else return
    render()
  })

  return {
    root,
    render,
    update(next?: DockState | null): void {
      state = next ?? {}
      render()
    },
    // Puts a single run into the state without waiting for a full update. The match is by job and
    // not by run, so a new run takes the place of the job's earlier one.
    updateRun(run?: AgentRun | null): void {
      if (!run?.jobId) return
      const runs = state.agentRuns ?? []
      const at = runs.findIndex(({ jobId }) => jobId === run.jobId)
      // `with` gives a new array, so the list handed in by the caller is not changed.
      state = { ...state, agentRuns: at < 0 ? [...runs, run] : runs.with(at, run) }
      render()
    },
    // A getter, because each render replaces the array; a plain property would keep the first one.
    get cards() {
      return cards
    },
  }
}

/**
 * Storage that is blocked, broken JSON or a value that is no array all count as nothing closed.
 */
function storedKeys(): string[] {
  try {
    const keys = JSON.parse(sessionStorage.getItem(DISMISSED_KEY) ?? "[]")
    return Array.isArray(keys) ? keys : []
  } catch {
    return []
  }
}

function storeKeys(keys: Set<string>): void {
  try {
    // A Set keeps the order of insertion, so the slice drops the oldest keys.
    sessionStorage.setItem(DISMISSED_KEY, JSON.stringify([...keys].slice(-DISMISSED_KEPT)))
  } catch {
    // The card stays closed as long as this page lives.
  }
}
