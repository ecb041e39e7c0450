// Makes offscreen windows look like one browser to the engine, without any debugging socket. Commands to the browser as
// a whole are answered here: passed on, a "close" would quit the desktop application.
import { randomUUID } from "node:crypto"
import type { RenderTransport } from "../../../engine/render/index.ts"

type MessageListener = (method: string, params: any, sessionId?: string) => void

/** The debugger interface of one window's page. */
export type WindowDebugger = {
  attach(version: string): unknown
  detach(): unknown
  send(method: string, params?: Record<string, unknown>, sessionId?: string): Promise<any>
  on(event: "message", listener: MessageListener): unknown
  on(event: "detach", listener: () => void): unknown
  off(event: "message" | "detach", listener: (...args: any[]) => void): unknown
}

/**
 * What the transport needs of a window. The caller supplies it, so a test can put a plain object
 * in its place.
 */
export type OffscreenWindow = {
  debugger: WindowDebugger
  url(): string
  visible(): boolean
  destroyed(): boolean
  destroy(): void
  on(event: "closed" | "navigated", listener: () => void): unknown
}

export type ShellVersions = { chrome?: string; electron?: string; v8?: string }

type DebuggerTransportOptions = {
  createWindow(signal: AbortSignal): Promise<OffscreenWindow>
  versions?: ShellVersions
  /**
   * Gets the picture as base64 text, and only after the window has proved to be still invisible.
   */
  onScreenshot?: (base64: string) => void
}

type Target = {
  id: string
  window: OffscreenWindow
  /** Taken when the window was new: one that is destroyed cannot be asked for it any more. */
  debugger: WindowDebugger
  /** Empty until somebody has attached. */
  sessionId: string
  closed: boolean
  /**
   * Kept here because `off` needs the very functions that were given to `on`.
   */
  onMessage: MessageListener
  onDetach: () => void
}

/** `native` is the shell's own name of a session below the page, for example of a frame's. */
type Session = { target: Target; native?: string }
type Params = Record<string, any>

/**
 * Counts over the whole life of the transport. `commandMs` adds up the time of each command, so
 * commands that run at the same time count side by side and the sum can exceed the time that
 * passed.
 */
type DebuggerMetrics = {
  commands: number
  screenshots: number
  screenshotBase64Bytes: number
  commandMs: number
  screenshotCommandMs: number
}

const PROTOCOL = "1.3"

/**
 * Text from the engine goes through `send` to `answer`, which hands it to the browser or to a page
 * by its session. Events of the pages come back through `forward`. `targets` and `sessions` have
 * to agree: a session is usable only while its target is open.
 */
export function createDebuggerTransport({
  createWindow,
  versions = {},
  onScreenshot,
}: DebuggerTransportOptions): RenderTransport & { metrics: DebuggerMetrics } {
  const targets = new Map<string, Target>()
  const sessions = new Map<string, Session>()
  // Reaches into `createWindow`, so that a window still being made can learn that the transport
  // has closed.
  const lifetime = new AbortController()
  const metrics = { commands: 0, screenshots: 0, screenshotBase64Bytes: 0, commandMs: 0, screenshotCommandMs: 0 }
  let discovered = false
  // Two flags, since closing still has something to tell: `closing` refuses new commands, while
  // `closed` silences `emit` once the last targets have been reported as gone.
  let closing = false
  let closed = false

  const emit = (message: Params) => {
    if (!closed) transport.onmessage?.(JSON.stringify(message))
  }
  const emitEvent = (method: string, params: Params) => emit({ method, params })
  // A destroyed window cannot be asked for its address, so a blank one stands in.
  const infoOf = ({ id, window, sessionId }: Target) => ({
    targetId: id,
    type: "page",
    title: "",
    url: window.destroyed() ? "about:blank" : window.url(),
    attached: sessionId !== "",
  })

  const answer = async (text: string) => {
    const startedAt = performance.now()
    const { id, method, params = {}, sessionId } = JSON.parse(text)
    metrics.commands++
    // The answer carries the id of its command and, for a page, the session, by which the engine
    // matches the two.
    const about = { id, ...(sessionId && { sessionId }) }
    try {
      const result = await (sessionId ? commandPage(sessionId, method, params) : commandBrowser(method, params))
      emit({ ...about, result })
    } catch (error) {
      // A failure becomes an answer too; otherwise the engine would go on waiting for this id.
      emit({ ...about, error: { code: -32000, message: (error as Error).message } })
    } finally {
      metrics.commandMs += performance.now() - startedAt
    }
  }

  const commandBrowser = async (method: string, params: Params): Promise<unknown> => {
    if (closed || closing) throw new Error("Target closed")
    const target = targets.get(params.targetId)
    switch (method) {
      case "Target.setDiscoverTargets":
        // Targets that are already there are announced only when discovery is switched on, not
        // when it is asked for again. Later ones are announced by `createTarget`.
        if (params.discover && !discovered) {
          for (const one of targets.values()) emitEvent("Target.targetCreated", { targetInfo: infoOf(one) })
        }
        discovered = params.discover === true
        return {}
      case "Target.getTargets":
        return { targetInfos: [...targets.values()].map(infoOf) }
      case "Target.createTarget":
        if (params.url !== "about:blank" || params.browserContextId) {
          throw new Error("Only owned about:blank pages are supported")
        }
        return { targetId: await createTarget() }
      case "Target.attachToTarget":
        if (!target || target.closed || params.flatten !== true) {
          throw new Error("Unknown target or non-flat attachment")
        }
        // A page has at most one session of its own: attaching twice gives the same name again.
        return { sessionId: target.sessionId || attach(target) }
      case "Target.getTargetInfo":
        if (!target) throw new Error("Unknown target")
        return { targetInfo: infoOf(target) }
      case "Target.closeTarget":
        if (target) destroyTarget(target)
        return { success: target !== undefined }
      case "Target.detachFromTarget":
        return detach(params)
      case "Browser.getVersion":
        return {
          protocolVersion: PROTOCOL,
          product: `Chrome/${versions.chrome ?? "unknown"}`,
          revision: "",
          userAgent: `Electron/${versions.electron ?? "unknown"}`,
          jsVersion: versions.v8 ?? "",
        }
    }
    throw new Error(`Unsupported browser command: ${method}`)
  }

  // The window belongs to nobody until it stands in `targets`, where `close` finds it. Whatever
  // fails before that has to destroy it here.
  const createTarget = async (): Promise<string> => {
    const window = await createWindow(lifetime.signal)
    const target: Target = {
      id: randomUUID(),
      window,
      debugger: window.debugger,
      sessionId: "",
      closed: false,
      onMessage: (method, params, native) => forward(target, method, params, native),
      // Losing the debugger of one open page ends the whole transport. When the target was closed
      // from here, the loss is expected and ignored.
      onDetach: () => {
        if (!target.closed) close()
      },
    }
    const checkLife = () => {
      if (lifetime.signal.aborted || window.destroyed()) throw new Error("Target closed")
    }
    try {
      // Checked after both waits, since the transport may close or the window vanish during
      // either.
      checkLife()
      await target.debugger.attach(PROTOCOL)
      checkLife()
    } catch (error) {
      if (!window.destroyed()) window.destroy()
      throw error
    }
    targets.set(target.id, target)
    target.debugger.on("message", target.onMessage)
    target.debugger.on("detach", target.onDetach)
    // Also fires when `destroyTarget` itself destroys the window; the `closed` mark makes that
    // second call do nothing.
    window.on("closed", () => destroyTarget(target))
    window.on("navigated", () => {
      if (discovered && !target.closed) emitEvent("Target.targetInfoChanged", { targetInfo: infoOf(target) })
    })
    if (discovered) emitEvent("Target.targetCreated", { targetInfo: infoOf(target) })
    return target.id
  }

  const attach = (target: Target): string => {
    target.sessionId = randomUUID()
    // Registered before the event goes out, so a listener that uses the session at once finds it.
    sessions.set(target.sessionId, { target })
    const { sessionId } = target
    emitEvent("Target.attachedToTarget", { sessionId, targetInfo: infoOf(target), waitingForDebugger: false })
    return sessionId
  }

  const detach = async (params: Params): Promise<unknown> => {
    const session = sessions.get(params.sessionId)
    // Detaching what is already gone counts as done.
    if (!session) return {}
    const { target, native } = session
    // A session below the page is ended by the page's debugger under its native name. Our entry
    // goes when its detached event arrives in `forward`.
    if (native) return target.debugger.send("Target.detachFromTarget", { ...params, sessionId: native })
    emitEvent("Target.detachedFromTarget", { sessionId: params.sessionId, targetId: target.id })
    sessions.delete(params.sessionId)
    // The debugger itself stays attached, but `forward` drops the page's events until somebody
    // attaches again and gets a new session.
    target.sessionId = ""
    return {}
  }

  const commandPage = async (sessionId: string, method: string, params: Params): Promise<unknown> => {
    if (closed || closing) throw new Error("Target closed")
    const session = sessions.get(sessionId)
    if (!session) throw new Error("Target closed: unknown session")
    // Even through a page's session such a command would concern the whole application.
    if (method.startsWith("Browser.")) throw new Error(`Unsupported browser command: ${method}`)
    const { target, native } = session
    // Answered without telling the window, which has to stay offscreen.
    if (method === "Target.activateTarget") {
      if (params.targetId !== target.id) throw new Error("Target belongs to another page")
      return {}
    }
    // The engine knows a child only by its outer name, the shell only by its native one. A page
    // may detach its own children, but neither itself nor those of another page.
    if (method === "Target.detachFromTarget" && params.sessionId) {
      const child = sessions.get(params.sessionId)
      if (!child?.native || child.target !== target) throw new Error("Unknown child session")
      params = { ...params, sessionId: child.native }
    }
    // The engine tries again only when it reads exactly this.
    if (target.closed || target.window.destroyed()) throw new Error("Target closed")
    // `native` is undefined for the page itself and names the frame or worker otherwise.
    if (method !== "Page.captureScreenshot") return target.debugger.send(method, params, native)
    return capture(target, params, native)
  }

  const capture = async ({ window, debugger: page }: Target, params: Params, native?: string): Promise<unknown> => {
    const startedAt = performance.now()
    const result = await page.send("Page.captureScreenshot", params, native)
    // Looked at after the picture was taken, so one from a window that appeared meanwhile is
    // refused and not counted.
    if (window.visible()) throw new Error("Offscreen page became visible")
    metrics.screenshots++
    // Measures the base64 text, not the picture: "AP8H" counts as 4 bytes though it holds 3.
    metrics.screenshotBase64Bytes += Buffer.byteLength(result.data)
    metrics.screenshotCommandMs += performance.now() - startedAt
    onScreenshot?.(result.data)
    return result
  }

  // Translates names on the way out, as `commandPage` does on the way in. With target "t", the
  // native session "worker" becomes "t:worker"; the prefix keeps equal names from two windows
  // apart. Events from before the attachment are dropped.
  const forward = (target: Target, method: string, params: Params = {}, native?: string) => {
    if (!target.sessionId || target.closed) return
    const outerName = (name: string) => `${target.id}:${name}`
    const sessionId = native ? outerName(native) : target.sessionId
    const isAttached = method === "Target.attachedToTarget"
    if (isAttached || method === "Target.detachedFromTarget") {
      const child = outerName(params.sessionId)
      // The entry must exist before the event is emitted, because the engine may answer it with a
      // command to the child.
      if (isAttached) sessions.set(child, { target, native: params.sessionId })
      else sessions.delete(child)
      params = { ...params, sessionId: child }
    }
    emit({ method, params, sessionId })
  }

  const destroyTarget = (target: Target) => {
    if (target.closed) return
    // Set first: destroying the window below can lead straight back here.
    target.closed = true
    for (const [sessionId, session] of [...sessions]) {
      if (session.target !== target) continue
      emitEvent("Target.detachedFromTarget", { sessionId, targetId: target.id })
      sessions.delete(sessionId)
    }
    targets.delete(target.id)
    if (discovered) emitEvent("Target.targetDestroyed", { targetId: target.id })
    // Unhooked before the window goes, so that its end is not taken for a lost debugger.
    target.debugger.off("message", target.onMessage)
    target.debugger.off("detach", target.onDetach)
    if (!target.window.destroyed()) target.window.destroy()
  }

  const close = () => {
    if (closing) return
    closing = true
    lifetime.abort()
    // Runs before `closed` is set, since `emit` would otherwise swallow the events about these
    // targets.
    for (const target of [...targets.values()]) destroyTarget(target)
    closed = true
    transport.onclose?.()
  }

  // Handlers are looked up on this object at each message, so the engine may set `onmessage` and
  // `onclose` after it was created.
  const transport: RenderTransport & { metrics: DebuggerMetrics } = {
    metrics,
    // Never at once: the engine expects an answer only after `send` has returned.
    send: text => void setImmediate(() => answer(text).catch(() => {})),
    close,
  }
  return transport
}
