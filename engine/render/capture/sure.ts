import type { RenderBrowser, RenderPage } from "../types.ts"
import type { PageWay, PictureForm, Way } from "./capture.ts"

/** What waits in a page for its next frame gets one after so many milliseconds. */
const FRAME_INTERVAL = 10

type SureOptions = {
  browser: RenderBrowser
  /** Opens a further browser of the same session that draws when it is told to. */
  open(): Promise<RenderBrowser>
  imageFormat: "png" | "jpeg"
  jpegQuality: number
}

/** How long a new page may take to show anything at all. */
const FIRST_PICTURE = 30_000

type Shoot = (page: RenderPage) => { take(isFirst: boolean): Promise<string | undefined>; stop(): void }

/**
 * Takes ordinary screenshots: frame by frame, which needs a browser for each page, or, where the headless shell is
 * missing, whenever a page has drawn.
 */
export async function sureWay({ browser, open, imageFormat, jpegQuality }: SureOptions): Promise<Way> {
  const image = imageFormat === "jpeg" ? { format: "jpeg", quality: jpegQuality } : { format: "png" }
  const picture = { ...image, optimizeForSpeed: true }
  const codec = imageFormat === "jpeg" ? "mjpeg" : "png"
  const form = { input: ["-f", "image2pipe", "-c:v", codec], converted: false }

  // A browser behind a transport stands alone: no other may take its place.
  const first = browser.pid === undefined ? undefined : await open().catch(() => undefined)
  if (!first?.beginFrameControl) {
    await first?.close({ silent: true })
    return { forPage: async () => pageWay(browser, form, page => screenshots(page, picture)), close: async () => {} }
  }
  const opened = [first]
  const idle = [first]
  return {
    async forPage() {
      const next = idle.pop() ?? (await open())
      if (!opened.includes(next)) opened.push(next)
      return pageWay(next, form, page => framesOnDemand(page, picture))
    },
    async close() {
      await Promise.all(opened.map(one => one.close({ silent: true })))
    },
  }
}

function pageWay(browser: RenderBrowser, form: PictureForm, shoot: Shoot): PageWay {
  let camera: ReturnType<Shoot>
  return {
    browser,
    async prepare(page) {
      // Where the film draws nothing, a video is black.
      await page.cdp.send("Emulation.setDefaultBackgroundColorOverride", { color: { r: 0, g: 0, b: 0, a: 1 } })
      camera = shoot(page)
    },
    connect: async ({ hold }) => ({
      ...form,
      async take(isFirst) {
        const data = await hold(camera.take(isFirst))
        return data === undefined ? undefined : async () => Buffer.from(data, "base64")
      },
      close: async () => camera.stop(),
    }),
  }
}

function screenshots({ cdp }: RenderPage, picture: object): ReturnType<Shoot> {
  return {
    take: async () => (await cdp.send("Page.captureScreenshot", { ...picture })).data,
    stop: () => {},
  }
}

/** Such a page draws nothing by itself, so between the pictures it gets frames that nobody sees. */
function framesOnDemand({ cdp }: RenderPage, picture: object): ReturnType<Shoot> {
  let last: Promise<unknown> = Promise.resolve()
  let isIdle = true
  const frame = (more: object) => {
    isIdle = false
    const drawn = last.then(() => cdp.send("HeadlessExperimental.beginFrame", { interval: 16, ...more }))
    last = drawn
      .catch(() => {})
      .then(() => {
        isIdle = true
      })
    return drawn
  }
  const timer = setInterval(() => {
    if (isIdle) frame({ noDisplayUpdates: true }).catch(() => {})
  }, FRAME_INTERVAL)
  return {
    async take(isFirst) {
      const start = performance.now()
      for (;;) {
        const { screenshotData } = await frame({ screenshot: picture })
        // A new page may need some frames until it is on the screen.
        if (screenshotData || !isFirst) return screenshotData
        if (performance.now() - start > FIRST_PICTURE) throw new Error("The browser shows nothing of the page")
      }
    },
    stop: () => clearInterval(timer),
  }
}
