/*
 * Opens a page in a new target, attaches a session to it and wraps both as a `RenderPage`. Page
 * commands go through the session, while closing goes through the browser connection, which also
 * reports the detachment that settles `closed`. A close is not done when the command is answered
 * but when that report arrives or the connection ends.
 */
import type { Cdp, RenderPage, Viewport } from "../types.ts"
import type { CdpConnection } from "./cdp.ts"
import { errorFromException } from "./errors.ts"

/** A page that is stuck in a loop is asked to stop its script before its close is given up. */
const CLOSE_PATIENCE = 500
const CLOSE_LIMIT = 5000

export async function openPage(
  connection: CdpConnection,
  viewport: Viewport,
  target: Record<string, unknown> = {},
): Promise<RenderPage> {
  const { browser } = connection
  const { targetId } = await browser.send("Target.createTarget", { url: "about:blank", ...target })
  try {
    const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true })
    const page = pageOf(connection, targetId, sessionId)
    // An open dialog blocks the page's scripts, so it is accepted at once; the listener stands
    // before `Page.enable` lets such events through.
    page.cdp.on("Page.javascriptDialogOpening", () => {
      page.cdp.send("Page.handleJavaScriptDialog", { accept: true }).catch(() => {})
    })
    await Promise.all([page.cdp.send("Page.enable"), page.cdp.send("Runtime.enable"), page.setViewport(viewport)])
    return page
  } catch (error) {
    // Without this, a target whose setup failed would stay open with nobody holding it. The first
    // error is the one passed on.
    await browser.send("Target.closeTarget", { targetId }).catch(() => {})
    throw error
  }
}

function pageOf(connection: CdpConnection, targetId: string, sessionId: string): RenderPage {
  const cdp = oneScreenshotAtATime(connection.session(sessionId))
  const closed = untilDetached(connection, sessionId)
  let gone = false
  closed.then(() => {
    gone = true
  })
  let closing: Promise<void> | undefined

  const page: RenderPage = {
    cdp,
    targetId,
    closed,
    isClosed: () => gone,
    async setViewport({ width, height, deviceScaleFactor = 1 }) {
      await cdp.send("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor, mobile: false })
    },
    async setContent(html) {
      const { frameTree } = await cdp.send("Page.getFrameTree")
      await cdp.send("Page.setDocumentContent", { frameId: frameTree.frame.id, html })
      // The load event may already be past, and then a listener would wait forever; hence the look
      // at `readyState` first.
      await page.evaluate(
        "document.readyState === 'complete' || new Promise(done => addEventListener('load', () => done(true), { once: true }))",
      )
    },
    async evaluate(code, ...args) {
      // A function travels as its source text, so it cannot use variables from around it. `(a, b)
      // => a + b` with 1 and 2 becomes `((a, b) => a + b)(1,2)`; undefined has no JSON and is
      // written out.
      const expression =
        typeof code === "string" ? code : `(${code})(${args.map(arg => JSON.stringify(arg) ?? "undefined").join()})`
      const { result, exceptionDetails } = await cdp.send("Runtime.evaluate", {
        expression,
        awaitPromise: true,
        returnByValue: true,
        // Code of the page that runs meanwhile would be let off its policy.
        allowUnsafeEvalBlockedByCSP: false,
      })
      if (exceptionDetails) throw errorFromException(exceptionDetails)
      return result.value
    },
    close() {
      // Later calls share the first close and its outcome.
      closing ??= closePage(connection, page)
      return closing
    },
  }
  return page
}

function untilDetached(connection: CdpConnection, sessionId: string): Promise<void> {
  return new Promise(resolve => {
    const onDetached = (params: { sessionId: string }) => {
      if (params.sessionId !== sessionId) return
      connection.browser.off("Target.detachedFromTarget", onDetached)
      resolve()
    }
    connection.browser.on("Target.detachedFromTarget", onDetached)
    // A connection that has died reports no detachment, so its end counts as one.
    connection.closed.then(resolve)
  })
}

async function closePage({ browser }: CdpConnection, page: RenderPage): Promise<void> {
  if (page.isClosed()) return
  const timers: NodeJS.Timeout[] = []
  const late = new Promise<never>((_, reject) => {
    const stopScript = () => void page.cdp.send("Runtime.terminateExecution").catch(() => {})
    timers.push(setTimeout(stopScript, CLOSE_PATIENCE))
    timers.push(setTimeout(() => reject(new Error("The page does not close")), CLOSE_LIMIT))
  })
  // The page may be gone before the command gets there; such an error is as good as success.
  const close = browser.send("Target.closeTarget", { targetId: page.targetId }).catch(error => {
    if (!page.isClosed() && !/closed|no target/i.test(error.message)) throw error
  })
  try {
    await Promise.race([close.then(() => page.closed), late])
  } finally {
    timers.forEach(clearTimeout)
  }
}

/** Hosts of offscreen windows take one screenshot of a page at a time. */
function oneScreenshotAtATime(cdp: Cdp): Cdp {
  let last: Promise<unknown> = Promise.resolve()
  return {
    ...cdp,
    send(method, params) {
      if (method !== "Page.captureScreenshot") return cdp.send(method, params)
      const shot = last.then(() => cdp.send(method, params))
      // The chain swallows a failure so that the next screenshot still runs; the caller sees it
      // through `shot`.
      last = shot.catch(() => {})
      return shot
    },
  }
}
