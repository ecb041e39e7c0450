import { escapeHtml } from "../common/markup.ts"
import { t } from "../text/i18n.ts"

/** A catalogue text, ready to stand in markup. */
export const words = (key: string, params?: Parameters<typeof t>[1]) => escapeHtml(t(key, params))

/** The attributes of a control without words of its own. */
export const named = (key: string) => `aria-label="${words(key)}" title="${words(key)}"`

export const iconButton = (name: string, icon: string, key: string, classes = "small") =>
  `<button type="button" class="icon-button ${classes}" data-zr="${name}" ${named(key)}><i class="icon i-${icon}"></i></button>`

export const button = (name: string, classes: string, key: string, attributes = "") =>
  `<button type="button" class="${classes}" data-zr="${name}" ${attributes}>${words(key)}</button>`
