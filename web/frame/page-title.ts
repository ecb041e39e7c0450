// The window is named after the view and the open work, so that it is found among others, and heard when it changes.
import { byId } from "../common/elements.ts"
import { onChange } from "../page.ts"
import { t } from "../text/i18n.ts"

const NAMES = { createView: "app.settingsNewVideoBreadcrumb", libraryView: "library.title", assetsView: "assets.title" }

export function installPageTitle(): void {
  const draw = () => {
    const shown = Object.entries(NAMES).find(([id]) => !byId(id).hidden)
    const name = shown ? t(shown[1]) : byId("projectTitle").textContent
    document.title = [name, t("first-run.brand")].filter(Boolean).join(" · ")
  }
  onChange("view", draw)
  onChange("work", draw)
}
