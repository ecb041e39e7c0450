/*
 * Describes the menus as plain data and opens the manual. The labels are looked up while the
 * template is built, so a change of language shows only in a template built after it. The platform
 * decides whether the application has a menu of its own or a File menu takes the settings and the
 * quit.
 */
import { join } from "node:path"
import { appDir, unpackedPath } from "../service/base/disk/paths.ts"
import { t } from "./i18n.ts"
import type { MenuItem, Shell } from "./shell/types.ts"

const SEPARATOR: MenuItem = { type: "separator" }

export function desktopMenuTemplate(
  platform: string,
  app: string,
  updateItems?: MenuItem[],
  packaged = false,
  openSettings?: () => unknown,
  openManual?: () => unknown,
): MenuItem[] {
  const label = (name: string) => t(`desktop.menu${name}`, { app })
  // The role follows from the name, as "SelectAll" gives "selectAll". Where the two differ the
  // role is passed, as "unhide" for "ShowAll".
  const item = (name: string, role = name[0].toLowerCase() + name.slice(1)): MenuItem => ({ role, label: label(name) })
  const menu = (name: string, items: MenuItem[]) => ({ label: label(name), items })
  const isMac = platform === "darwin"

  const settingsItem = { id: "open-settings", label: label("Settings"), accelerator: "CommandOrControl+," }
  // The separator belongs to the entry: without openSettings both are absent and no stray line
  // remains.
  const settings = openSettings ? [{ ...settingsItem, click: openSettings }, SEPARATOR] : []
  const hiding = [item("Hide"), item("HideOthers"), item("ShowAll", "unhide")]
  const ownMenu = [item("About"), SEPARATOR, ...settings, item("Services"), SEPARATOR, ...hiding, SEPARATOR]
  // These two entries appear only when the application is not packaged.
  const forMakers = packaged ? [] : [item("ForceReload"), item("DevTools", "toggleDevTools")]
  const zooming = [item("ResetZoom"), item("ZoomIn"), item("ZoomOut")]
  return [
    isMac ? { label: app, items: [...ownMenu, item("Quit")] } : menu("File", [...settings, item("Quit")]),
    menu("Edit", [item("Undo"), item("Redo"), SEPARATOR, item("Cut"), item("Copy"), item("Paste"), item("SelectAll")]),
    menu("View", [
      item("Reload"),
      ...forMakers,
      SEPARATOR,
      ...zooming,
      SEPARATOR,
      item("Fullscreen", "togglefullscreen"),
    ]),
    menu("Window", [item("Minimize"), item("Zoom"), item("Close"), ...(isMac ? [SEPARATOR, item("Front")] : [])]),
    menu("Help", [{ id: "help-manual", label: label("Manual"), click: openManual }]),
    ...(updateItems?.length ? [menu("Updates", updateItems)] : []),
  ]
}

export async function openManual({ openPath, dialogs }: Pick<Shell, "openPath" | "dialogs">): Promise<void> {
  try {
    // A manual that cannot be opened ends in an error dialog, so the caller sees a failure only if
    // the dialog itself fails.
    await openPath(join(unpackedPath(appDir()), "help", "index.html"))
  } catch {
    await dialogs.error(t("desktop.menuHelp"), t("desktop.helpOpenFailed"))
  }
}
