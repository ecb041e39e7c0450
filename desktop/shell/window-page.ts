// The page of one window for as long as that window stands: its documents, its calls and where it may go.
import { setTimeout as delay } from "node:timers/promises"
import { DESKTOP_PAGE_ORIGIN } from "../../contracts/app-constants.ts"
import { forApplication, forBrowser } from "./addresses.ts"
import { BINDING, BYTES_KEY, type PageCall, RECEIVER, type ShellMessage } from "./page/protocol.ts"
import { EMPTY_PAGE } from "./page-server.ts"
import type { WindowOptions } from "./types.ts"
import type { WindowBrowser } from "./window-browser.ts"

/**
 * Ties one browser target to its owner: protocol events become owner callbacks, and calls from the
 * page become answers sent back into it. `context` decides which document may call and be
 * answered, `url` is where the page stands, and `isLoaded` holds back posted messages until the
 * load event. Document requests are paused until they are allowed here, by an order from load or
 * by the owner. When the target detaches, the listeners stop and the owner is told.
 */
export interface PageOwner {
  takeBytes(id: string): Uint8Array | undefined
  answer(url: string, channel: string, input: unknown): Promise<unknown>
  mayNavigate(from: string, to: string): boolean
  moved(url: string): void
  loaded(): void
  said(text: string): void
  crashed(): void
  closed(): void
}

/**
 * A page that takes longer to answer mayLeave counts as hung and may be closed.
 */
const HUNG_MS = 1500

export type WindowPage = Awaited<ReturnType<typeof openWindowPage>>

export async function openWindowPage(browser: WindowBrowser, options: WindowOptions, owner: PageOwner) {
  const { targetId, sessionId } = await browser.openWindow(options)
  const send = (method: string, params?: object) => browser.send(method, params, sessionId)
  const tell = (method: string, params?: object) => browser.tell(method, params, sessionId)
  /** The top document's own world, when that document is one of ours. */
  let context: { id: number; uniqueId: string } | undefined
  let url = EMPTY_PAGE
  let isLoaded = false
  /** What the application itself loads needs nobody's leave. */
  let ordered: string | undefined
  let isFirst = true
  let onAnswer = (_leaves: boolean) => {}

  function deliver(message: ShellMessage, to = context): void {
    // An answer carries the context that called. If another document has taken its place
    // meanwhile, the answer is dropped instead of reaching the wrong page.
    if (!to || to !== context) return
    const functionDeclaration = `text => ${RECEIVER}(text)`
    const value = JSON.stringify(message)
    tell("Runtime.callFunctionOn", { functionDeclaration, uniqueContextId: to.uniqueId, arguments: [{ value }] })
  }

  async function answerCall(payload: string, caller: typeof context): Promise<void> {
    const withBytes = (_: string, value: any) => (value?.[BYTES_KEY] ? owner.takeBytes(value[BYTES_KEY]) : value)
    // Parsed outside the try: without a readable id there is nothing to reply to, so the failure
    // goes to the caller's log.
    const { id, channel, input }: PageCall = JSON.parse(payload, withBytes)
    try {
      deliver({ id, result: await owner.answer(forApplication(url), channel, input) }, caller)
    } catch (error) {
      deliver({ id, error: String((error as Error)?.message ?? error) }, caller)
    }
  }

  function moved(to: string): void {
    url = to
    if (!to.startsWith(EMPTY_PAGE)) owner.moved(forApplication(to))
  }

  const events: Record<string, (params: any) => unknown> = {
    "Runtime.executionContextCreated": ({ context: created }) => {
      const { isDefault, frameId } = created.auxData ?? {}
      // The top frame has the id of its target. A top document of another origin clears the
      // context, so it can neither call nor receive.
      if (isDefault && frameId === targetId) context = created.origin === DESKTOP_PAGE_ORIGIN ? created : undefined
    },
    "Runtime.bindingCalled": ({ name, payload, executionContextId }) => {
      // Calls from inner frames or other worlds have another context id and are ignored.
      if (name !== BINDING || executionContextId !== context?.id) return
      answerCall(payload, context).catch(error => console.warn("[shell] unreadable call of a page:", error))
    },
    "Page.frameNavigated": ({ frame }) => {
      if (frame.id !== targetId) return
      isLoaded = false
      // The protocol reports the fragment apart from the address.
      moved(frame.url + (frame.urlFragment ?? ""))
    },
    "Page.navigatedWithinDocument": ({ frameId, url }) => frameId === targetId && moved(url),
    "Page.loadEventFired": () => {
      if (url.startsWith(EMPTY_PAGE)) return
      // Nothing leads back to the empty page.
      if (isFirst) tell("Page.resetNavigationHistory")
      isFirst = false
      isLoaded = true
      owner.loaded()
    },
    "Fetch.requestPaused": ({ requestId, request, frameId }) => {
      // Which frames a page may have is said by its own policy.
      const isFree = frameId !== targetId || request.url === ordered || request.url.startsWith(EMPTY_PAGE)
      // `url` is still the document being left, since frameNavigated comes only after the request
      // may continue. A failed request leaves that document in place.
      if (isFree || owner.mayNavigate(forApplication(url), forApplication(request.url))) {
        tell("Fetch.continueRequest", { requestId })
      } else tell("Fetch.failRequest", { requestId, errorReason: "Aborted" })
    },
    "Page.javascriptDialogClosed": ({ result }) => onAnswer(result),
    "Log.entryAdded": ({ entry }) => owner.said(entry.text),
    "Inspector.targetCrashed": () => {
      context = undefined
      isLoaded = false
      owner.crashed()
    },
  }
  const stops = [
    browser.listen(sessionId, (method, params) => events[method]?.(params)),
    browser.listen("", (method, params) => {
      if (method !== "Target.detachedFromTarget" || params.sessionId !== sessionId) return
      for (const stop of stops) stop()
      // Settles a mayLeave that is still waiting, as when the page closed without a dialog.
      onAnswer(true)
      owner.closed()
    }),
  ]

  // The listeners are already in place, because enabling Runtime reports the contexts that exist
  // by then.
  const [{ windowId }] = await Promise.all([
    browser.send("Browser.getWindowForTarget", { targetId }),
    ...["Inspector", "Page", "Runtime", "Log"].map(domain => send(`${domain}.enable`)),
    send("Fetch.enable", { patterns: [{ resourceType: "Document" }] }),
    send("Runtime.addBinding", { name: BINDING }),
    send("Page.addScriptToEvaluateOnNewDocument", { source: options.bridge }),
  ])

  return {
    browser,
    targetId,
    windowId: windowId as number,
    tell,
    send,
    async load(address: string): Promise<void> {
      // Set before navigating, as the request is paused on the way. Requests carry no fragment, so
      // /edit#a has to be compared as /edit.
      ordered = forBrowser(address).split("#")[0]
      await send("Page.navigate", { url: forBrowser(address) })
    },
    post: (channel: string, value: unknown) => isLoaded && deliver({ channel, value }),
    /** A page with unsaved edits asks its user, and is closed when they agree. */
    async mayLeave(): Promise<boolean> {
      const expression = 'dispatchEvent(new Event("beforeunload", { cancelable: true }))'
      const asked = send("Runtime.evaluate", { expression }).catch(() => undefined)
      // Only an exact false, from a listener that cancelled the event, means unsaved edits. An
      // error or silence gives undefined, and the page may go.
      if ((await Promise.race([asked, delay(HUNG_MS)]))?.result.value !== false) return true
      return new Promise(resolve => {
        // Set before Page.close, which runs the real beforeunload and its dialog; the user's
        // choice arrives through javascriptDialogClosed.
        onAnswer = resolve
        void browser.ended.then(() => resolve(true))
        tell("Page.bringToFront")
        tell("Page.close")
      })
    },
    close: () => browser.tell("Target.closeTarget", { targetId }),
  }
}
