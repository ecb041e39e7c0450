// A render page stays where its renderer put it. Scene code that sends it elsewhere would reach the network past the
// page's policy, and pictures of a page that is leaving may never come.
import type { RenderBrowser } from "../renderer/electron-renderer.ts"

type Refused = (address: string, sceneId: string | null) => void

/** From now on new pages of the browser go only where `Page.navigate` tells them to. */
export function lockNavigation(browser: RenderBrowser, onRefused: Refused): void {
  const { newPage } = browser
  browser.newPage = async () => {
    const page = await newPage()
    const { cdp } = page
    const { send } = cdp
    let asked = 0
    cdp.send = (method, params) => {
      if (method === "Page.navigate") asked++
      return send(method, params)
    }

    const decide = async ({ requestId, request }: { requestId: string; request: { url: string } }) => {
      if (asked > 0) {
        asked--
        await send("Fetch.continueRequest", { requestId })
        return
      }
      // Aborted, it leaves the page as it is.
      await send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      const { result } = await send("Runtime.evaluate", ACTIVE_SCENE)
      onRefused(request.url, typeof result.value === "string" ? result.value : null)
    }
    cdp.on("Fetch.requestPaused", paused => void decide(paused).catch(() => {}))
    await send("Fetch.enable", { patterns: [{ urlPattern: "*", resourceType: "Document", requestStage: "Request" }] })
    return page
  }
}

const ACTIVE_SCENE = {
  expression: "globalThis.__quenlomir?.active",
  returnByValue: true,
  allowUnsafeEvalBlockedByCSP: false,
}
