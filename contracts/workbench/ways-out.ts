// A content security policy says what a page may load. It says nothing of new windows, of leaving the page, or of peer
// connections; these two do, for every page that runs somebody else's code.

/** `way` is named like a directive of a policy. */
type OnRefusedWay = (way: "navigate-to" | "webrtc", address: string) => void

/**
 * The header by which the browser itself refuses every connection but those to the page's origin and to the given URL
 * patterns. It tells nobody, older browsers ignore it, and a page that tries to leave ends on an error page: so it
 * goes together with `closeWaysOut`.
 */
export function connectionAllowlist(patterns: readonly string[] = []): { "Connection-Allowlist": string } {
  const listed = ["response-origin", ...patterns.map(pattern => JSON.stringify(pattern))]
  return { "Connection-Allowlist": `(${listed.join(" ")});redirects=allow;webrtc=block` }
}

/**
 * Call it before any foreign code runs. From then on the page opens no window, follows no link but to a place in
 * itself, goes to no other origin and calls no peer.
 */
export function closeWaysOut(onRefused: OnRefusedWay, page: Window & typeof globalThis = window): void {
  const CLOSED = Symbol.for("sorvane.waysOutClosed")
  if (CLOSED in page) return
  Object.defineProperty(page, CLOSED, { value: true })

  const { apply } = Reflect
  const replace = (owner: object, name: string, value: unknown) =>
    Object.defineProperty(owner, name, { value, writable: true, configurable: true })
  const refuseWindow = (address?: unknown) => {
    onRefused("navigate-to", String(address || "about:blank"))
    return null
  }

  replace(page, "open", refuseWindow)
  const { open } = page.Document.prototype
  replace(page.Document.prototype, "open", function (this: Document, ...args: unknown[]) {
    // With three arguments it is the window's.
    return args.length > 2 ? refuseWindow(args[0]) : apply(open, this, args)
  })

  for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection"]) {
    replace(page, name, function refusePeer() {
      onRefused("webrtc", name)
      throw Error(`CODE_SCENE_PERMISSION_DENIED: 幕代码不能访问 ${name}`)
    })
  }

  const refuseLink = (event: Event, path: readonly unknown[]) => {
    for (const node of path as Element[]) {
      if (node.localName !== "a" && node.localName !== "area") continue
      const address = node.getAttribute("href") ?? node.getAttribute("xlink:href")
      if (address === null) continue
      if (address.startsWith("#") && !["target", "download", "ping"].some(name => node.hasAttribute(name))) continue
      event.preventDefault()
      refuseWindow(address)
      return true
    }
    return false
  }
  for (const type of ["click", "auxclick"]) {
    page.addEventListener(type, event => void refuseLink(event, event.composedPath()), true)
  }

  // A click of a script may be one that the window does not hear of, or that cannot be cancelled.
  const pathOf = (target: unknown) => {
    const path = []
    for (let node: any = target; node; node = node.assignedSlot ?? node.parentNode ?? node.host) path.push(node)
    return path
  }
  const { click } = page.HTMLElement.prototype
  replace(page.HTMLElement.prototype, "click", function (this: HTMLElement) {
    if (!refuseLink(new page.Event("click"), pathOf(this))) apply(click, this, [])
  })
  const { dispatchEvent } = page.EventTarget.prototype
  replace(page.EventTarget.prototype, "dispatchEvent", function (this: EventTarget, event: Event) {
    const isClick = event?.type === "click" || event?.type === "auxclick"
    return isClick && refuseLink(event, pathOf(this)) ? false : apply(dispatchEvent, this ?? page, [event])
  })

  const { origin } = page
  ;(page as any).navigation?.addEventListener("navigate", (event: Event & { destination: { url: string } }) => {
    const { url } = event.destination
    if (url.startsWith(`${origin}/`)) return
    event.preventDefault()
    refuseWindow(url)
  })

  // An empty frame has all of this anew.
  const frames = page.HTMLIFrameElement.prototype
  const windowOf = Object.getOwnPropertyDescriptor(frames, "contentWindow")!.get!
  const documentOf = Object.getOwnPropertyDescriptor(frames, "contentDocument")!.get!
  for (const [name, get] of Object.entries({ contentWindow: windowOf, contentDocument: documentOf })) {
    Object.defineProperty(frames, name, {
      get() {
        // Frames of other origins have no document for this page.
        if (apply(documentOf, this, [])) closeWaysOut(onRefused, apply(windowOf, this, []))
        return apply(get, this, [])
      },
    })
  }
}
