export type { CompositionRecord } from "../timeline/film-page.ts"
export { openBrowser } from "./browser.ts"
export { setBrowserOpener } from "./browser-opener.ts"
export { makeCancelSignal } from "./cancel.ts"
export { HELPER_PAGES } from "./capture/helper-server.ts"
export { ensureBrowser } from "./ensure-browser.ts"
export { holdFrameProxy } from "./frame-proxy.ts"
export { SOUND_LEFT_OUT } from "./page-sound.ts"
export { type RenderMediaOptions, renderMedia } from "./render-media.ts"
export { type RenderStillOptions, renderStill, renderStills, withStillPage } from "./render-still.ts"
export { selectComposition } from "./select-composition.ts"
export { mixSounds } from "./sound.ts"
export { connectBrowser } from "./transport-browser.ts"
export type {
  BrowserLog,
  BrowserOpener,
  BrowserOptions,
  CancelSignal,
  Cdp,
  RenderBrowser,
  RenderCallOptions,
  RenderPage,
  RenderTransport,
  Viewport,
} from "./types.ts"
