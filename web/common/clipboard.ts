import { t } from "../text/i18n.ts"

export async function copyText(text: string): Promise<void> {
  try {
    return await navigator.clipboard.writeText(text)
  } catch {
    // No such interface, no permission or no focus: the copy command may still work.
    copySelected(text)
  }
}

function copySelected(text: string): void {
  if (!globalThis.document?.body) throw new Error(t("status.clipboardUnavailable"))
  const focused = document.activeElement as HTMLElement | null
  const field = Object.assign(document.createElement("textarea"), { value: text, readOnly: true })
  Object.assign(field.style, { position: "fixed", top: "0", opacity: "0" })
  // Behind a modal dialog nothing can be selected.
  const host = document.querySelector("dialog:modal") ?? document.body
  host.append(field)
  try {
    field.select()
    if (!document.execCommand("copy")) throw new Error(t("status.clipboardCopyFailed"))
  } finally {
    field.remove()
    focused?.focus({ preventScroll: true })
  }
}
