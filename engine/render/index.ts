export type { CompositionRecord } from "../timeline/film-page.ts"
export { openBrowser } from "./browser/browser.ts"
export { setBrowserOpener } from "./browser/browser-opener.ts"
export { ensureBrowser } from "./browser/ensure-browser.ts"
export { connectBrowser } from "./browser/transport-browser.ts"
export { makeCancelSignal } from "./cancel.ts"
export { HELPER_PAGES } from "./capture/helper-server.ts"
export { holdFrameProxy } from "./frame-proxy.ts"
export { type RenderMediaOptions, renderMedia } from "./render-media.ts"
export { renderStill, renderStills, withStillPage } from "./render-still.ts"
export { selectComposition } from "./select-composition.ts"
export { SOUND_LEFT_OUT } from "./sound/page-sound.ts"
export { mixSounds } from "./sound/sound.ts"
export type {
  BrowserLog,
  BrowserOptions,
  CancelSignal,
  RenderBrowser,
  RenderPage,
  RenderTransport,
} from "./types.ts"
