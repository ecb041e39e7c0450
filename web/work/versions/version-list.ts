// The rows of the versions menu.
import { element } from "../../common/elements.ts"
import { formatDate, t } from "../../text/i18n.ts"

export interface Version {
  id: string
  createdAt: string
  source?: string
  changedScenes?: (string | number)[]
  settingsChanged?: boolean
  restoredFrom?: { id: string; createdAt: string }
  current?: boolean
}

/**
 * A source that is not listed here finds no text, and its row goes without a label.
 */
const SOURCES = new Map([
  ["me", "player.versionSourceMe"],
  ["agent", "player.versionSourceAgent"],
  ["system", "player.versionSourceSystem"],
])

const timeText = (time: string) =>
  formatDate(time, { dateStyle: "short", timeStyle: "short" }) || t("player.versionTimeUnknown")

/**
 * The first case that fits wins: a restored version says from when, the oldest says that the work
 * was opened, and only the others list their changes. With no changes known the text is empty.
 */
function summary(version: Version, oldest: boolean, sceneIds: string[]): string {
  if (version.restoredFrom) return t("player.versionRestored", { time: timeText(version.restoredFrom.createdAt) })
  if (oldest) return t("player.versionOpened")
  // Scenes are numbered from 1. For one that is gone, indexOf gives -1, the sum is 0, and its id
  // is shown instead: with scenes a and b, changes in b and x read 2 and x.
  const numbers = (version.changedScenes ?? []).map(id => sceneIds.indexOf(String(id)) + 1 || id)
  const scenes = numbers.join(t("player.versionSceneSeparator"))
  const parts = [
    numbers.length > 0 && t("player.versionScenes", { count: numbers.length, scenes }),
    version.settingsChanged && t("player.versionWholeProject"),
  ]
  return parts.filter(Boolean).join(" · ")
}

export function versionRow(version: Version, oldest: boolean, sceneIds: string[]): HTMLLIElement {
  const time = element("time", "", timeText(version.createdAt))
  // A time that cannot be parsed gets no machine-readable value; the visible text is handled
  // apart.
  if (Number.isFinite(Date.parse(version.createdAt))) time.dateTime = version.createdAt
  const sourceKey = oldest ? undefined : SOURCES.get(version.source ?? "")
  const words = element("div")
  words.append(
    time,
    element("span", "version-source", sourceKey ? t(sourceKey) : ""),
    element("p", "hint", summary(version, oldest, sceneIds)),
  )
  const action = version.current
    ? element("button", "text-button small", t("player.versionCurrent"))
    : element("button", "secondary small", t("player.versionRestore"))
  action.dataset.zr = "versions.restore"
  const row = element("li", "version-row")
  // The button carries no handler yet. renderList binds it, and disables it for the current
  // version.
  row.dataset.versionId = version.id
  row.append(words, action)
  return row
}
