// All that the rest of the desktop application knows of its window layer.
import type { EventEmitter } from "node:events"
import type { Readable } from "node:stream"
import type { OffscreenWindow } from "../../service/render/renderer/electron-debugger-transport.ts"

type Refusable<Data = object> = Data & { refuse(): void }

export interface ShellEvents {
  "second-instance": { args: string[] }
  /** Refusing it keeps the system from handling the address further. */
  "open-url": { url: string }
  activate: object
  "before-quit": object
  "will-quit": object
  "browser-gone": object
  "window-created": { window: Window }
}

export interface WindowEvents {
  "first-ready": object
  "page-loaded": object
  /** Refused, the window is only hidden. */
  "close-request": object
  closed: object
  navigate: { from: string; to: string }
  console: { text: string }
  "page-gone": object
}

export type Listen<Events> = <Name extends keyof Events>(
  event: Name,
  listener: (event: Refusable<Events[Name]>) => void,
) => () => void

export interface Window {
  load(url: string): Promise<void>
  /** Restores a minimised window, and makes a hidden one again. */
  show(): void
  hide(): void
  focus(): void
  /** Dropped while no page is loaded. */
  send(channel: string, value: unknown): void
  state(): { minimized: boolean; destroyed: boolean; url: string }
  on: Listen<WindowEvents>
}

export type WindowFrame = { width: number; height: number; title: string }
/** `bridge`: the script that runs in every document before the document's own. */
export type WindowOptions = WindowFrame & { bridge: string }

export interface OffscreenOptions {
  origins: string[]
  /** Asked about HTTPS addresses, never for a document. */
  allows?: (url: string) => boolean
  signal?: AbortSignal
}

/** The window, and the address of the document that calls. */
export type Sender = { window: Window; url: string }
export type ChannelHandler = (sender: Sender, input: any) => Promise<unknown>

export type PageRequest = { url: string; method: string; headers: Record<string, string> }
export type PageResponse = { status: number; headers: Record<string, string>; body: Readable | null }
export type PageAnswer = (request: PageRequest) => Promise<PageResponse>

export interface OpenOptions {
  title?: string
  message?: string
  defaultPath?: string
  properties: ("openFile" | "openDirectory")[]
  filters?: { name: string; extensions: string[] }[]
  securityScopedBookmarks?: boolean
}

export interface AskOptions {
  type?: "question" | "warning"
  title: string
  message: string
  detail?: string
  /** Two for a question, none for a warning. */
  buttons?: string[]
  defaultId?: number
  /** The answer when the dialog is closed. */
  cancelId?: number
}

export interface Dialogs {
  open(options: OpenOptions): Promise<string[] | null>
  save(name: string): Promise<string | null>
  ask(options: AskOptions): Promise<number>
  error(title: string, text: string): Promise<void>
}

export interface MenuItem {
  id?: string
  label?: string
  type?: "separator" | "checkbox"
  /** One of the shell's standard actions. */
  role?: string
  accelerator?: string
  enabled?: boolean
  checked?: boolean
  click?: () => unknown
  items?: MenuItem[]
}

/** Emits "spawn", "message", "error" (kind, place) and "exit" (code). */
export interface UtilityProcess extends EventEmitter {
  pid?: number
  stderr: Readable | null
  postMessage(message: unknown): void
  kill(): boolean
}

/** Never downloads or installs by itself. Emits "update-downloaded" ({version}) and "error". */
export interface UpdateClient extends EventEmitter {
  checkForUpdates(): Promise<{ isUpdateAvailable: boolean; version: string }>
  downloadUpdate(signal: AbortSignal): Promise<void>
  quitAndInstall(): void
  closeConnections(): Promise<void> | void
}

export interface Shell {
  packaged: boolean
  version: string
  /** That of Chromium is known from `start` on. */
  versions: { shell: string; chromium: string }
  paths: { documents: string; appData: string; temp: string }
  userSwitches: string[]
  configure(folders: { data: string; temp: string }): void
  addBrowserSwitch(name: string, value?: string): void
  lockInstance(): Promise<boolean>
  /** The frame of the first window is made at once, while the application is still getting ready. */
  start(firstWindow?: WindowFrame): Promise<void>
  languages(): string[]
  on: Listen<ShellEvents>
  quit(): void
  exit(code: number): void

  createWindow(options: WindowOptions): Window
  createOffscreenWindow(options: OffscreenOptions): Promise<OffscreenWindow>
  /** A later call replaces the earlier, here and for a channel. */
  servePages(answer: PageAnswer): void
  handle(channel: string, answer: ChannelHandler): void
  permissions(decide: (name: string, url: string) => boolean): void

  dialogs: Dialogs
  reveal(path: string): Promise<void>
  trash(path: string): Promise<void>
  openPath(path: string): Promise<void>
  /** HTTPS only. */
  openExternal(url: string): Promise<void>
  setMenu(template: MenuItem[]): void
  /** `command` starts the application; the address follows it. */
  registerScheme(name: string, command: string[]): Promise<boolean>
  isSchemeHandler(name: string): Promise<boolean>
  applicationFor(url: string): Promise<string>
  forkUtility(entry: string, args: string[], options: { env: NodeJS.ProcessEnv; stderr: boolean }): UtilityProcess
  bookmarkOf(folder: string): string
  startAccessing(bookmark: string): (() => void) | null
  updateClient(options: { feed: string; allowRequest(url: string): boolean }): UpdateClient
}
