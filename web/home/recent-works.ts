// The sidebar's list of works.
import { byId } from "../common/elements.ts"
import { report } from "../common/toast.ts"
import { onChange, page } from "../page.ts"
import { isOpen, openedWork, withWork } from "../session/session.ts"
import { isQueued } from "../session/work-record.ts"
import { formatNumber, t } from "../text/i18n.ts"
import { recentWorkCard } from "../text/work-status.ts"
import { selectJob } from "../work/open-work.ts"
import { displayTitle, restartCurrentJob } from "../work/work-header.ts"

/**
 * Draws the sidebar's job rows from the page state, again on each "works" change and each press of
 * the toggle. Whether the list is unfolded is kept in the toggle's ariaExpanded alone, so a redraw
 * reads it back from there. Each redraw builds new cards, and showCards swaps in those that differ
 * from the rows already in place.
 */
const SHOWN = 8

/**
 * Folded, the list holds at most 8 works. An open work further down takes the last place: when it
 * stands at index 10, indexes 0 to 6 are shown and then 10.
 */
function visibleWorks<Work extends { id: string }>(works: Work[], expanded: boolean): Work[] {
  if (expanded) return works
  const open = works.slice(SHOWN).find(({ id }) => isOpen(id))
  return open ? [...works.slice(0, SHOWN - 1), open] : works.slice(0, SHOWN)
}

export function renderJobs(): void {
  const { state } = page
  if (!state) return
  const toggle = byId("jobsToggle")
  const expanded = toggle.ariaExpanded === "true"
  byId("jobCount").textContent = formatNumber(state.jobs.length)
  byId("jobListEmpty").hidden = state.jobs.length > 0
  toggle.hidden = state.jobs.length <= SHOWN
  toggle.textContent = t(expanded ? "app.sidebarShowLess" : "app.sidebarShowMore")

  const cards = visibleWorks(state.jobs, expanded).map(job =>
    recentWorkCard(job, {
      document,
      title: displayTitle(job.title || job.originalName),
      active: isOpen(job.id),
      notes: isOpen(job.id) ? openedWork()?.selectionEditor?.notes : undefined,
      queued: isQueued(job),
      task: state.tasks?.find(({ id }) => id === job.id),
      onSelect: id => selectJob(id).catch(report),
      onRestart: id =>
        selectJob(id)
          .then(opened => (opened ? withWork(restartCurrentJob)() : undefined))
          .catch(report),
    }),
  )
  showCards(byId("jobList"), cards)
}

/** Rows that read the same stay, so that a poll never lands between the press and the release of a click. */
function showCards(list: HTMLElement, cards: HTMLElement[]): void {
  // Read before the rows change, because replacing or removing the focused row drops the focus.
  const focused = list.contains(document.activeElement) && (document.activeElement as HTMLElement).dataset.id
  const rows = [...list.children]
  // Equality of nodes ignores listeners, so a row that stays keeps the handlers it was made with.
  // That works because the callbacks act on the id passed to them and capture nothing of the job.
  for (const [index, card] of cards.entries()) {
    const row = rows[index]
    if (!row) list.append(card)
    else if (!row.isEqualNode(card)) row.replaceWith(card)
  }
  for (const row of rows.slice(cards.length)) row.remove()
  if (focused) list.querySelector<HTMLElement>(`[data-id="${CSS.escape(focused)}"]`)?.focus({ preventScroll: true })
}

export function installRecentWorks(): void {
  onChange("works", renderJobs)
  const toggle = byId("jobsToggle")
  toggle.addEventListener("click", () => {
    toggle.ariaExpanded = String(toggle.ariaExpanded !== "true")
    renderJobs()
  })
}
