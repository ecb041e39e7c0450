// Keeps the sidebar's section of waiting briefs current.
import { writeText } from "../../common/elements.ts"
import type { Brief } from "../../common/workbench-state.ts"
import { t } from "../../text/i18n.ts"
import { briefPrompt } from "../brief-prompt.ts"
import { type BriefActions, renderBriefCards, SHOWN_BRIEFS, workOf } from "./brief-cards.ts"
import { type BriefWork, controlsOf, type NewVideoConfig } from "./brief-config.ts"
import { briefRoute } from "./brief-source.ts"

export function createBriefList(config: NewVideoConfig, isHidden: (id: string) => boolean) {
  const { api, copy, toast, getState, doc } = config
  const control = controlsOf(doc)
  const toggle = control("briefShowMore")
  // Counts reads and updates, so that an older answer can be told from a newer one.
  let generation = 0
  let expanded = false
  // Kept before hidden briefs are filtered out, so that the toggle can redraw without a request
  // and isHidden is asked afresh.
  let last: [Brief[], BriefWork[]] = [[], []]
  let drawn = ""

  const showFailure = (error: Error) => toast(error.message)
  const actions: BriefActions = {
    copy: brief => copyPrompt(brief).catch(showFailure),
    remove: ({ id }) => api(briefRoute(id), { method: "DELETE" }).then(reload).catch(showFailure),
  }

  async function copyPrompt(brief: Brief): Promise<void> {
    await copy(briefPrompt(brief))
    toast(t("app.nvCopied"))
  }

  function render(briefs: Brief[], works = getState()?.jobs ?? []): void {
    last = [briefs, works]
    const listed = briefs.filter(({ id }) => !isHidden(id))
    // Cards that would read the same stay, so that a poll never lands between the press and the release of a click.
    const facts = listed.map(brief => {
      const work = workOf(brief, works)
      // The work's status and description request are included because they decide whether a card
      // is shown at all, and which mark and buttons it has.
      return [brief.id, brief.title, brief.status, brief.destination, work?.status, !work?.descriptionRequest]
    })
    // The day is part of the comparison: after midnight a time must turn into "yesterday" though
    // no brief has changed.
    const content = JSON.stringify([facts, expanded, new Date().toDateString()])
    if (content === drawn) return
    drawn = content
    // Counts all waiting briefs, not just the cards. With five, three are shown and the toggle
    // appears; with three it stays hidden.
    const count = renderBriefCards(control("briefList"), listed, actions, works, expanded)
    control("pendingBriefs").hidden = count === 0
    toggle.hidden = count <= SHOWN_BRIEFS
    toggle.ariaExpanded = String(expanded)
    writeText(toggle, t(expanded ? "app.sidebarShowLess" : "app.sidebarShowMore"))
  }

  async function read(works?: BriefWork[]): Promise<void> {
    // If read 1 answers after read 2 has begun, its number no longer matches and its briefs are
    // dropped.
    const mine = ++generation
    const { briefs } = await api("/api/briefs")
    if (mine === generation) render(briefs, works)
  }

  async function update(state = getState()): Promise<void> {
    // The list keeps what it shows: trouble with briefs must never stand in the way of opening videos.
    if (!Array.isArray(state?.briefs)) return read(state?.jobs).catch(() => {})
    // Makes a read still under way outdated, or its older answer would overwrite the state drawn
    // here.
    generation++
    render(state.briefs, state.jobs)
  }

  function reload(): Promise<void> {
    // After a failed read the page's state is drawn instead. If that has no briefs, update reads
    // once more and swallows a second failure.
    return read().catch(() => update())
  }

  toggle.addEventListener("click", () => {
    expanded = !expanded
    // The changed expanded is part of the compared content, so the same briefs are drawn again.
    render(...last)
  })
  return { update, reload, copyPrompt }
}
