// The undo button, the versions menu and the notice of a changed picture, before they have anything to show.
import { closeMenuOnLeave, element } from "../../common/elements.ts"
import { t } from "../../text/i18n.ts"

/**
 * Hands back the same element with its own type, so a button stays a button for the caller.
 */
function named<Made extends HTMLElement>(made: Made, name: string): Made {
  made.dataset.zr = name
  return made
}

export function buildVersionControls(root: HTMLElement, feedback: HTMLElement) {
  const undo = named(element("button", "text-button"), "versions.undo")
  undo.append(element("i", "icon i-arrow-counterclockwise"), element("span", "", t("player.versionUndo")))
  const summary = element("summary", "text-button")
  summary.append(element("i", "icon i-layers"), element("span", "", t("player.versionHistory")))
  const status = element("p", "hint")
  // A status role has screen readers speak the text when it changes, without moving the focus.
  status.role = "status"
  const list = element("ol")
  const panel = element("div", "menu version-menu")
  panel.append(element("h3", "", t("player.versionRecent")), status, list)
  const menu = named(element("details", "has-menu"), "versions.menu")
  menu.append(summary, panel)
  const controls = element("div", "version-controls")
  controls.append(undo, menu)
  root.prepend(controls)
  closeMenuOnLeave(menu, controls)

  const notice = named(element("span", "hint version-notice"), "versions.updated")
  notice.role = "status"
  notice.ariaLive = "polite"
  // Shown only once versions.ts has put words into it.
  notice.hidden = true
  feedback.prepend(notice)
  // Made here but not attached: showNotice puts it into the notice each time, since dismissing a
  // notice empties it. Holding on to the one button lets its disabled state be set even while no
  // notice is shown.
  const noticeUndo = named(element("button", "", t("player.versionUndo")), "versions.notice-undo")
  return { controls, undo, menu, status, list, notice, noticeUndo }
}
