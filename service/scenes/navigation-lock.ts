// A render page stays where its renderer put it. Scene code that sends it elsewhere would reach the network past the
// page's policy, and pictures of a page that is leaving may never come.
import type { RenderBrowser } from "../render/electron-renderer.ts"

/** From now on new pages of the browser go only where `Page.navigate` tells them to. */
export function lockNavigation(browser: RenderBrowser, onRefused: (address: string) => void): void {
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
    cdp.on("Fetch.requestPaused", ({ requestId, request }) => {
      const isAsked = asked > 0
      if (isAsked) asked--
      else onRefused(request.url)
      // An aborted navigation leaves the page as it is.
      const answer = isAsked
        ? send("Fetch.continueRequest", { requestId })
        : send("Fetch.failRequest", { requestId, errorReason: "Aborted" })
      answer.catch(() => {})
    })
    await send("Fetch.enable", { patterns: [{ urlPattern: "*", resourceType: "Document", requestStage: "Request" }] })
    return page
  }
}
