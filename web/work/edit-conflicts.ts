// Where the user and somebody else have changed the same thing, both are shown, and the user says which one stays.
import { type EditChoice, type EditConflict, isSameValue } from "../../contracts/board/merge-edits.ts"
import { byId, element } from "../common/elements.ts"
import type { WorkSession } from "../session/session.ts"
import { t } from "../text/i18n.ts"
import { conflictLabel, conflictText } from "./conflict-text.ts"

/** One question may decide several fields: a title stands in the scene and in its parameters. */
type Question = { label: string; mine: string; theirs: string; conflicts: EditConflict[] }

export function hideConflicts(work: WorkSession): void {
  work.conflicts = []
  byId("editConflicts").hidden = true
}

/** The keyboard stays where it is: the user may be typing. */
export function showConflicts(
  work: WorkSession,
  conflicts: EditConflict[],
  decide: (choices: EditChoice[]) => unknown,
): void {
  const form = byId<HTMLFormElement>("editConflicts")
  // What has been ticked already stays ticked while the page tries to save again.
  if (isSameValue(work.conflicts, conflicts)) return
  work.conflicts = conflicts
  const questions = questionsOf(work, conflicts)
  byId("editConflictsMessage").textContent = t("errors.EDIT_CONFLICT")
  byId("editConflictList").replaceChildren(...questions.map(questionField))
  form.onsubmit = event => {
    event.preventDefault()
    const answers = new FormData(form)
    const choices = questions.flatMap(({ conflicts }, at) => {
      const take = answers.get(`conflict-${at}`) === "theirs" ? "theirs" : "mine"
      return conflicts.map(({ path, theirs }) => ({ path, theirs, take }) as const)
    })
    return decide(choices)
  }
  form.hidden = false
}

function questionField({ label, mine, theirs }: Question, at: number): HTMLElement {
  const field = element("fieldset", "edit-conflict")
  const option = (take: EditChoice["take"], name: string, text: string) => {
    const choice = element("label", "choice")
    const radio = Object.assign(element("input"), { type: "radio", name: `conflict-${at}`, value: take })
    radio.defaultChecked = take === "mine"
    const words = element("span")
    words.append(element("span", "soft", name), " ", text)
    choice.append(radio, words)
    return choice
  }
  field.append(
    element("legend", "", label),
    option("mine", t("app.workConflictMine"), mine),
    option("theirs", t("app.workConflictTheirs"), theirs),
  )
  return field
}

function questionsOf(work: WorkSession, conflicts: EditConflict[]): Question[] {
  const byLabel = new Map<string, EditConflict[]>()
  for (const conflict of conflicts) {
    const label = conflictLabel(work, conflict.path)
    byLabel.set(label, [...(byLabel.get(label) ?? []), conflict])
  }
  return [...byLabel].map(([label, conflicts]) => {
    const text = (side: "mine" | "theirs") =>
      [...new Set(conflicts.map(conflict => conflictText(conflict.path, conflict[side])))].join(" · ")
    return { label, mine: text("mine"), theirs: text("theirs"), conflicts }
  })
}
