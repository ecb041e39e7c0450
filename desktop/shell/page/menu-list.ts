// The application's menu. The window has no menu bar, so it is a list that a button or F10 opens.
import type { PageChannels } from "./channels.ts"
import { MENU_CHANNEL, MENU_CHOICE_CHANNEL, type MenuEntry } from "./protocol.ts"

/**
 * Custom properties of the page inherit into the shadow root, while its other rules stop there.
 * After each comma stands a system value for a page that does not define the property.
 */
const STYLE = `
  dialog { inset: auto auto 12px 12px; box-sizing: border-box; max-height: calc(100vh - 24px); margin: 0; padding: 8px;
    border: 1px solid var(--line-strong, GrayText); border-radius: 10px; background: var(--ground-raised, Canvas);
    color: var(--text, CanvasText); font: var(--type-body, menu); box-shadow: 0 12px 40px rgb(0 0 0 / 0.5); }
  dialog::backdrop { background: none; }
  nav { columns: 2 230px; column-gap: 8px; width: min(500px, 100vw - 48px); outline: none; }
  section { break-inside: avoid; padding-bottom: 8px; }
  h2 { margin: 0; padding: 4px 10px; color: var(--text-muted, GrayText); font: var(--type-small, menu); }
  hr { margin: 4px 10px; border: 0; border-top: 1px solid var(--line-strong, GrayText); }
  button { display: flex; gap: 16px; justify-content: space-between; width: 100%; padding: 4px 10px; border: 0;
    border-radius: 6px; background: none; color: inherit; font: inherit; text-align: start; outline: none; }
  button:enabled:hover, button:focus-visible { background: var(--wash-strong, Highlight); }
  button:disabled, kbd { color: var(--text-muted, GrayText); font: inherit; }`

const isMac = navigator.userAgent.includes("Macintosh")

/** Any element of the page with `data-application-menu` opens it. */
export function installMenuList(channels: PageChannels): void {
  let menus: MenuEntry[] = []
  let dialog: HTMLDialogElement | undefined
  const choose = ({ key }: MenuEntry) => {
    // The focus returns first: editing commands act on where it was.
    dialog?.close()
    void channels.ask(MENU_CHOICE_CHANNEL, key)
  }
  // Does nothing until the dialog exists, so a menu that arrives earlier is only stored; `open`
  // draws it later. The first child is the `nav` that `createDialog` puts in.
  const draw = () => dialog?.firstElementChild?.replaceChildren(...menus.map(menu => section(menu, choose)))
  const open = () => {
    // One dialog is made at the first opening and used again after that; only its rows are
    // replaced.
    dialog ??= createDialog()
    draw()
    if (!dialog.open) dialog.showModal()
  }

  channels.listen(MENU_CHANNEL, (template: MenuEntry[]) => {
    menus = template
    draw()
    for (const button of document.querySelectorAll<HTMLElement>("[data-application-menu]")) button.hidden = false
  })
  addEventListener("click", ({ target }) => (target as Element).closest?.("[data-application-menu]") && open())
  addEventListener("keydown", event => {
    // Looks exactly one level down, at the items of the top menus. Native ones are passed over,
    // because preventing the default would stop the browser from answering them.
    const entry = menus.flatMap(({ items = [] }) => items).find(item => !item.isNative && isKeyOf(item, event))
    if (!entry && event.key !== "F10") return
    event.preventDefault()
    if (entry) choose(entry)
    else open()
  })
}

function isKeyOf({ accelerator }: MenuEntry, event: KeyboardEvent): boolean {
  if (!accelerator) return false
  // The order is part of the comparison: CommandOrControl, Alt, Shift, then the key. Ctrl, Shift
  // and z give "CommandOrControl+Shift+Z" outside macOS, and an accelerator written in another
  // order does not match.
  const held = [(isMac ? event.metaKey : event.ctrlKey) && "CommandOrControl", event.altKey && "Alt"]
  const pressed = [...held, event.shiftKey && "Shift", event.key?.toUpperCase()]
  return pressed.filter(Boolean).join("+") === accelerator
}

function createDialog(): HTMLDialogElement {
  const host = document.documentElement.appendChild(document.createElement("application-menu"))
  const root = host.attachShadow({ mode: "open" })
  const dialog = document.createElement("dialog")
  // With `tabIndex` -1 the list can take the focus itself when the dialog opens, so no entry is
  // active before an arrow is pressed.
  const list = Object.assign(document.createElement("nav"), { role: "menu", tabIndex: -1 })
  dialog.append(list)
  root.append(Object.assign(document.createElement("style"), { textContent: STYLE }), dialog)
  // The target is the dialog itself only for a click on the backdrop or on its padding; a click on
  // an entry has that entry as its target.
  dialog.addEventListener("click", ({ target }) => target === dialog && dialog.close())
  dialog.addEventListener("keydown", event => {
    // Keeps keys from the listener on the window, so no accelerator fires while the menu is open.
    event.stopPropagation()
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    const buttons = [...list.querySelectorAll<HTMLElement>("button:enabled")]
    const at = buttons.indexOf(root.activeElement as HTMLElement)
    // With no entry focused, down gives index 0 and up gives -1, the last. Among five entries,
    // down from 4 gives 5 % 5 = 0, and up from 0 gives -1, which `at` again counts from the end.
    // An empty list yields undefined, and nothing is focused.
    buttons.at(at < 0 ? Math.min(step, 0) : (at + step) % buttons.length)?.focus()
  })
  return dialog
}

function section({ label = "", items = [] }: MenuEntry, choose: (entry: MenuEntry) => void): HTMLElement {
  const group = Object.assign(document.createElement("section"), { role: "group", ariaLabel: label })
  group.append(Object.assign(document.createElement("h2"), { textContent: label }))
  for (const item of items) group.append(item.type === "separator" ? document.createElement("hr") : row(item, choose))
  return group
}

function row(item: MenuEntry, choose: (entry: MenuEntry) => void): HTMLElement {
  // A missing `enabled` counts as enabled; only an explicit false disables the button, and then it
  // gets no click.
  const button = Object.assign(document.createElement("button"), { role: "menuitem", disabled: item.enabled === false })
  if (item.type === "checkbox") Object.assign(button, { role: "menuitemcheckbox", ariaChecked: String(item.checked) })
  const keys = item.accelerator?.replace("CommandOrControl", isMac ? "⌘" : "Ctrl") ?? ""
  // The tick takes the place of the keys while an item is checked. It is hidden from screen
  // readers, which have the state from `ariaChecked`.
  const hint = Object.assign(document.createElement("kbd"), {
    textContent: item.checked ? "✓" : keys,
    ariaHidden: "true",
  })
  button.append(item.label ?? "", hint)
  button.addEventListener("click", () => choose(item))
  return button
}
