// The briefs that wait for the user's agent, as cards of the sidebar.
import { element } from "../../common/elements.ts"
import type { Brief } from "../../common/workbench-state.ts"
import { formatDate, t } from "../../text/i18n.ts"
import type { BriefWork } from "./brief-config.ts"

export type BriefActions = Record<"copy" | "remove", (brief: Brief) => unknown>

export const SHOWN_BRIEFS = 3
/**
 * Selectors that find the focused button again after its card has been built anew.
 */
const CONTROLS = ["[data-brief-copy]", "[data-brief-delete]", "[data-brief-more]"]

/**
 * Undefined for a brief that isn't linked, and also for a linked one whose work is not in the
 * list.
 */
export const workOf = ({ status, jobId }: Brief, works: BriefWork[]) =>
  status === "linked" ? works.find(({ id }) => id === jobId) : undefined

function isWaiting({ destination, status }: Brief, work?: BriefWork): boolean {
  // A brief without a destination counts as the agent's. Only pending and linked ones can wait.
  if ((destination && destination !== "agent") || (status !== "pending" && status !== "linked")) return false
  // A linked brief leaves the list once its work is done, compiled or has a description request.
  // While the work can't be found it stays, and so it does after an error, so that the user can
  // copy the prompt again.
  return !work || !(work.status === "done" || work.status === "compiled" || work.descriptionRequest)
}

/** Answers how many briefs wait, shown or not. */
export function renderBriefCards(
  list: HTMLElement,
  briefs: Brief[],
  actions: BriefActions,
  works: BriefWork[] = [],
  expanded = false,
): number {
  // Focus and open menus are read from the old cards before these are replaced, because the new
  // elements know nothing of either.
  const focused = list.ownerDocument.activeElement
  const before = [...list.querySelectorAll<HTMLElement>("[data-brief-id]")]
  const focusedId = before.find(card => card.contains(focused))?.dataset.briefId
  const focusedControl = CONTROLS.find(selector => focused?.matches(selector))
  const openIds = before.filter(({ dataset }) => dataset.menuOpen === "true").map(({ dataset }) => dataset.briefId)

  const waiting = briefs.filter(brief => isWaiting(brief, workOf(brief, works)))
  const shown = expanded ? waiting : waiting.slice(0, SHOWN_BRIEFS)
  const cards = shown.map(brief => briefCard(brief, workOf(brief, works), actions, openIds.includes(brief.id)))
  list.replaceChildren(...cards)

  const card = cards.find(({ dataset }) => dataset.briefId === focusedId)
  // The button may be gone, as copy is once the work is queued; then the card itself takes the
  // focus. If the card is gone too, or none had the focus, nothing is focused.
  const control = focusedControl ? card?.querySelector<HTMLElement>(focusedControl) : undefined
  ;(control ?? card)?.focus({ preventScroll: true })
  return waiting.length
}

function briefCard(brief: Brief, work: BriefWork | undefined, actions: BriefActions, isOpen: boolean): HTMLElement {
  const title = brief.title || brief.source?.name || t("app.nvTitle")
  const card = Object.assign(element("article", "brief-card"), { tabIndex: 0, title, ariaLabel: title })
  card.dataset.briefId = brief.id
  const more = element("button", "icon-button small", "…")
  more.title = t("app.sidebarActions")
  more.ariaLabel = `${more.title} · ${title}`
  more.dataset.briefMore = ""
  // The data attribute is the menu's only state. renderBriefCards reads it back to open the same
  // menu on the new card.
  const setOpen = (open: boolean) => {
    card.dataset.menuOpen = more.ariaExpanded = String(open)
  }
  const setOpenFromKeyboard = (event: Event, open: boolean) => {
    event.preventDefault()
    // Focus goes to the button first, so that closing doesn't leave it on a menu item, and a menu
    // opened by right click has the focus inside its card, where leaving it closes the menu.
    more.focus()
    setOpen(open)
  }
  const action = (attribute: string, text: string, act: BriefActions["copy"]) => {
    const button = element("button", "text-button small", text)
    button.setAttribute(attribute, brief.id)
    button.addEventListener("click", () => {
      // Closed before acting, because the action may redraw the list, which would carry an open
      // menu over.
      setOpen(false)
      act(brief)
    })
    return button
  }
  more.addEventListener("click", () => setOpen(card.dataset.menuOpen !== "true"))
  card.addEventListener("contextmenu", event => setOpenFromKeyboard(event, true))
  card.addEventListener("keydown", event => event.key === "Escape" && setOpenFromKeyboard(event, false))
  // Moving between controls of one card keeps the menu. When focus goes nowhere, relatedTarget is
  // null, contains answers false and the menu closes.
  card.addEventListener("focusout", event => card.contains(event.relatedTarget as Node | null) || setOpen(false))
  setOpen(isOpen)

  const line = element("div", "job-item")
  // Tests the brief, not the work: a linked brief whose work isn't found still gets a mark, that
  // of a running one.
  if (brief.status === "linked") line.append(workMark(work))
  line.append(element("span", "job-title clip", title), savedAt(brief.createdAt), more)
  const menu = element("div", "row brief-actions")
  // While the work is queued or running the prompt is not offered again; deleting the brief stays
  // possible.
  const isUnderWay = work?.status === "queued" || work?.status === "running"
  if (!isUnderWay) menu.append(action("data-brief-copy", t("app.nvCopy"), actions.copy))
  menu.append(action("data-brief-delete", t("app.nvDelete"), actions.remove))
  card.append(line, menu)
  return card
}

function workMark(work?: BriefWork): HTMLElement {
  const hasFailed = work?.status === "error" || work?.status === "interrupted"
  const label = t(hasFailed ? "app.nvFailed" : "app.sidebarWorking")
  const mark = element("span", "brief-mark", hasFailed ? "!" : "•")
  mark.dataset.state = hasFailed ? "failed" : "running"
  return Object.assign(mark, { role: "img", ariaLabel: label, title: label })
}

function savedAt(createdAt = ""): HTMLElement {
  const date = new Date(createdAt)
  const today = new Date()
  // Built from calendar parts, not by taking off 24 hours, so days with a clock change count
  // right. On 1 March the day becomes 0, which Date turns into the last day of February.
  const yesterday = new Date(today.getFullYear(), today.getMonth(), today.getDate() - 1)
  const isOn = (day: Date) => day.toDateString() === date.toDateString()
  const short = formatDate(
    date,
    isOn(today) ? { hour: "2-digit", minute: "2-digit" } : { month: "short", day: "numeric" },
  )
  const time = element("time", "job-status", isOn(yesterday) ? t("app.sidebarYesterday") : short)
  // Without a formatted date the element gets no dateTime or title either.
  return short ? Object.assign(time, { dateTime: createdAt, title: formatDate(date) }) : time
}
