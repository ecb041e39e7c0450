// Closes the ways out of a render page that its policy leaves open, in every frame and before any script runs.
import type { RenderPage } from "../renderer/electron-renderer.ts"
import refusedWays from "./page/refused-ways.ts?page"
import { ERROR_LINE } from "./scene-watch.ts"

export async function closeWaysOutOf({ cdp }: RenderPage): Promise<void> {
  await cdp.send("Page.addScriptToEvaluateOnNewDocument", { source: refusedWays({ prefix: ERROR_LINE }) })
}
