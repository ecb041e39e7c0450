export type Cdp = {
  send(method: string, params?: Record<string, unknown>): Promise<any>
  on(event: string, listener: (params: any) => void): void
  off(event: string, listener: (params: any) => void): void
}

export type Viewport = { width: number; height: number; deviceScaleFactor?: number }

export type RenderPage = {
  cdp: Cdp
  /** The DevTools target behind the page. */
  targetId: string
  setViewport(viewport: Viewport): Promise<void>
  setContent(html: string): Promise<void>
  /** An expression, or a function that is sent as text with JSON arguments. Promises are awaited. */
  evaluate<T = any>(code: string | ((...args: any[]) => T), ...args: unknown[]): Promise<Awaited<T>>
  close(): Promise<void>
  isClosed(): boolean
  /** Resolves when the page is gone, whoever closed it. */
  closed: Promise<void>
}

export type RenderBrowser = {
  /** The process of the browser itself, leader of its process group; undefined behind a transport. */
  pid?: number
  userDataDir?: string
  newPage(): Promise<RenderPage>
  close(options?: { silent?: boolean }): Promise<void>
  /** A command to the browser as a whole. */
  send(method: string, params?: Record<string, unknown>): Promise<any>
  /** The browser as a whole, with its events; `send` is the same as above. */
  cdp: Cdp
  /** What was attached with `Target.attachToTarget`, by the session id it answered. */
  session(sessionId: string): Cdp
  /** Its pages draw only when `HeadlessExperimental.beginFrame` says so, one page for each such browser. */
  beginFrameControl?: boolean
  /** Set by whoever restricts what its pages may load; media that are read on their behalf keep to it. */
  mayLoad?: (address: string) => boolean
}

/** One DevTools message at a time as JSON text, in both directions. */
export type RenderTransport = {
  send(message: string): void
  close(): void
  /** An orderly close that the other side confirms. */
  shutdown?(): Promise<unknown>
  onmessage?: ((message: string) => void) | null
  onclose?: (() => void) | null
  /** What the host of the browser counts for its own reports. */
  metrics?: Record<string, unknown>
}

export type BrowserOptions = {
  browserExecutable?: string | null
  chromiumOptions?: { gl?: string | null }
  logLevel?: LogLevel
  /** Starts a browser whose `beginFrameControl` is true; only the headless shell can. */
  beginFrameControl?: boolean
}

export type BrowserOpener = (kind: "chrome", options: BrowserOptions) => Promise<RenderBrowser>

type LogLevel = "error" | "warn" | "info" | "verbose"

export type BrowserLog = {
  text: string
  type: string
  stackTrace: { url: string; lineNumber: number; columnNumber: number }[]
}

export type CancelSignal = (onCancel: () => void) => void

/** Common to every call that draws. */
export type RenderCallOptions = {
  serveUrl: string
  inputProps?: Record<string, unknown>
  browser?: RenderBrowser
  port?: number | null
  chromiumOptions?: { gl?: string | null }
  browserExecutable?: string | null
  binariesDirectory?: string | null
  logLevel?: LogLevel
  timeoutInMilliseconds?: number
  cancelSignal?: CancelSignal
  onBrowserLog?: (log: BrowserLog) => void
}
