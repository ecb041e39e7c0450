// What the shell and its script in the page say to each other.

export const BINDING = "__shellCall"
export const RECEIVER = "__shellReceive"

/** Bytes travel beside a call, which carries `{[BYTES_KEY]: id}` in their place. */
export const BYTES_PATH = "/.shell/bytes"
export const BYTES_KEY = "$shellBytes"

export const MENU_CHANNEL = "shell:menu"
export const MENU_CHOICE_CHANNEL = "shell:menu-choice"
export const SAVE_CHANNEL = "shell:save"

export type PageCall = { id: number; channel: string; input?: unknown }
export type ShellMessage = { id: number; result?: unknown; error?: string } | { channel: string; value?: unknown }

/** An item of the menu as the page shows it. `key` is its place in the template. */
export interface MenuEntry {
  key: string
  label?: string
  type?: "separator" | "checkbox"
  accelerator?: string
  /** The browser answers the keys by itself. */
  isNative?: boolean
  enabled?: boolean
  checked?: boolean
  items?: MenuEntry[]
}
