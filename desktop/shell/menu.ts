// The menu template as the page gets it, and the standard actions behind its roles.
import type { MenuEntry } from "./page/protocol.ts"
import type { MenuItem } from "./types.ts"
import type { ShellWindow } from "./window.ts"

/**
 * `keys` is the shortcut that the entry shows, and `act` is what choosing it does. Without `keys`
 * the item's own accelerator is shown.
 */
type Role = { keys?: string; isNative?: boolean; act(window: ShellWindow, quit: () => void): unknown }

/**
 * Must stay in rising order, because the zoom roles take the nearest step on either side: from 1.1
 * they go to 1.25 or to 1. At 2 or 0.5 no step is found and the factor stays.
 */
const ZOOMS = [0.5, 0.67, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 2]

const editing = (command: string, key: string): Role => ({
  keys: `CommandOrControl+${key}`,
  isNative: true,
  // The event names no key; the editing command it carries does the work in the page. Without a
  // page nothing happens.
  act: window => window.page()?.send("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [command] }),
})

const zooming = (key: string, change: (factor: number) => number): Role => ({
  keys: `CommandOrControl+${key}`,
  act: window => window.zoom(change),
})

const reloading = (ignoreCache: boolean) => (window: ShellWindow) => window.page()?.send("Page.reload", { ignoreCache })

function openDevTools(window: ShellWindow) {
  // Sent on the browser's own session, as it is a command about a target and not one for the page.
  const page = window.page()
  return page?.browser.send("Target.openDevTools", { targetId: page.targetId })
}

const ROLES: Record<string, Role> = {
  undo: editing("undo", "Z"),
  redo: editing("redo", "Shift+Z"),
  cut: editing("cut", "X"),
  copy: editing("copy", "C"),
  paste: editing("paste", "V"),
  selectAll: editing("selectAll", "A"),
  reload: { keys: "CommandOrControl+R", isNative: true, act: reloading(false) },
  forceReload: { keys: "CommandOrControl+Shift+R", isNative: true, act: reloading(true) },
  toggleDevTools: { act: openDevTools },
  resetZoom: zooming("0", () => 1),
  zoomIn: zooming("=", now => ZOOMS.find(step => step > now) ?? now),
  zoomOut: zooming("-", now => ZOOMS.findLast(step => step < now) ?? now),
  togglefullscreen: { keys: "F11", isNative: true, act: window => window.toggle("fullscreen") },
  minimize: { act: window => window.toggle("minimized") },
  zoom: { act: window => window.toggle("maximized") },
  // As the window's own button does: a page with unsaved edits may ask first.
  close: { keys: "CommandOrControl+W", isNative: true, act: window => window.page()?.send("Page.close") },
  hide: { act: window => window.toggle("minimized") },
  front: { act: window => window.focus() },
  quit: { keys: "CommandOrControl+Q", act: (_, quit) => quit() },
}

/** Roles that only a system's own menu bar has are shown, and cannot be chosen. */
export function menuEntries(template: MenuItem[], above = ""): MenuEntry[] {
  return template.map(({ label, type, role, accelerator, enabled, checked, items }, index) => {
    // The key is the path of positions: `1.0` is the first item below the second entry.
    // `chooseMenuItem` walks it back, so both need a template of the same order.
    const key = `${above}${index}`
    const { keys = accelerator, isNative } = ROLES[role ?? ""] ?? {}
    const entry = { key, label, type, checked, accelerator: keys, isNative }
    // With a role, the item's own `enabled` is ignored here: a role found in `ROLES` can be
    // chosen, another cannot.
    return { ...entry, enabled: role ? role in ROLES : enabled, items: items && menuEntries(items, `${key}.`) }
  })
}

export async function chooseMenuItem(template: MenuItem[], key: string, window: ShellWindow, quit: () => void) {
  // Starts from a made-up root that holds the template, so `1.0` reads `items[1]` and then its
  // `items[0]`. A position that does not exist gives undefined, and the choice is dropped.
  const item = key
    .split(".")
    .reduce<MenuItem | undefined>((at, index) => at?.items?.[Number(index)], { items: template })
  // An item that leaves `enabled` out counts as enabled.
  if (!item || item.enabled === false) return
  await (item.role ? ROLES[item.role]?.act(window, quit) : item.click?.())
}
