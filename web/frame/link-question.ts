// Any page can lead a browser here with a path in the address. Only a click in this dialog opens it.
import { plainPath } from "../../contracts/quotation.ts"
import { byId } from "../common/elements.ts"

/** Another page can bring this window under a click that is meant for its own. So soon nobody has read the question. */
const READING_MS = 1000

export function mayOpenLinked(path: string): Promise<boolean> {
  const dialog = byId<HTMLDialogElement>("linkDialog")
  byId("linkPath").textContent = plainPath(path)
  byId("linkOpen").onclick = () => dialog.close("open")
  byId("linkDecline").onclick = () => dialog.close()
  dialog.returnValue = ""
  const stop = enableOnceRead(byId<HTMLButtonElement>("linkOpen"))
  dialog.showModal()
  byId("linkDecline").focus()
  return new Promise(resolve => {
    const answer = () => {
      stop()
      resolve(dialog.returnValue === "open")
    }
    dialog.addEventListener("close", answer, { once: true })
  })
}

/** Anew whenever the window comes to the front. */
function enableOnceRead(button: HTMLButtonElement): () => void {
  const end = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const start = () => {
    button.disabled = true
    clearTimeout(timer)
    timer = setTimeout(() => {
      button.disabled = false
    }, READING_MS)
  }
  window.addEventListener("focus", start, { signal: end.signal })
  document.addEventListener("visibilitychange", start, { signal: end.signal })
  start()
  return () => {
    end.abort()
    clearTimeout(timer)
  }
}
