// Which of the three first steps the user has taken. A page that has a checklist shows them.
import { isRecord } from "../../contracts/values.ts"
import { readStored, writeStored } from "../common/stored.ts"
import { formatNumber, t } from "../text/i18n.ts"

/**
 * The order gives the numbers in the checklist: "copy" is shown as 2 until it is done.
 */
const STEPS = ["watch", "copy", "edit"]
const KEY = "quenlomir-onboarding"

export function createOnboarding({ onStart }: { onStart?: () => unknown } = {}) {
  const stored = readStored(KEY)
  // A stored value of another shape counts as nothing done and nothing skipped, so a damaged entry
  // cannot stop the page.
  const record = isRecord(stored) ? stored : {}
  const done = new Set<unknown>(Array.isArray(record.done) ? record.done : [])
  let skipped = record.skipped === true

  function drawItem(item: Element, step: string): void {
    const tick = item.firstElementChild
    // The name is put together without the tick, or the label would begin with its number or check
    // mark.
    const others = [...item.childNodes].filter(node => node !== tick)
    const name = others.reduce((words, node) => words + node.textContent, "").trim()
    if (tick) tick.textContent = done.has(step) ? "✓" : formatNumber(STEPS.indexOf(step) + 1)
    item.classList.toggle("done", done.has(step))
    item.ariaLabel = done.has(step) ? t("library.stepComplete", { step: name }) : name
  }

  function draw(): void {
    const checklist = document.getElementById("onboarding")
    if (!checklist) return
    // Gone once skipped or once the three steps are done.
    checklist.hidden = skipped || STEPS.every(step => done.has(step))
    for (const step of STEPS) {
      const item = checklist.querySelector(`[data-step="${step}"]`)
      if (item) drawItem(item, step)
    }
  }

  function save(): void {
    writeStored(KEY, { done: [...done], skipped })
    draw()
  }

  document.getElementById("onboardingStart")?.addEventListener("click", () => onStart?.())
  document.getElementById("onboardingSkip")?.addEventListener("click", () => {
    skipped = true
    save()
  })
  draw()
  return {
    mark(step: string): void {
      // Unknown and repeated steps end here, without a write. After a skip a step is still
      // recorded, but the checklist stays hidden.
      if (!STEPS.includes(step) || done.has(step)) return
      done.add(step)
      save()
    },
  }
}
