import { byId } from "./elements.ts"

const SHOWN_MS = 6000
let timer: number | undefined

/** The page's one short message, repeated where the user is looking. */
export function toast(message: string): void {
  const line = byId("toast")
  // Shown anew, it rises above a dialog that has opened since.
  line.togglePopover(false)
  line.togglePopover(true)
  line.textContent = message
  if (byId<HTMLDialogElement>("liveDialog").open) byId("liveFeedback").textContent = message
  if (!byId("projectView").hidden) byId("editorStatus").textContent = message
  clearTimeout(timer)
  timer = window.setTimeout(() => line.togglePopover(false), SHOWN_MS)
}

/** Tells of a failure. That somebody has left what was being done is none. */
export function report(error: Error, explain = ({ message }: Error) => message): void {
  if (error.name !== "AbortError") toast(explain(error))
}
