/*
 * Connects a film page to a helper window whose worker puts pictures into slots of a file, from
 * which they are read here. `prepare` has to run before the page loads and `connect` after it,
 * since the scripts and the id of their world come with the document. From then on `take` asks the
 * page for a picture, and a binding reports when its slot is filled. A film that cannot be drawn
 * this way ends in an `unfit` error.
 */
import { randomBytes } from "node:crypto"
import { errorFromException } from "../browser/errors.ts"
import { UNDER_WAY } from "../drawing/draw-frames.ts"
import type { OpenFilmPage } from "../drawing/film-page.ts"
import { STILL_QUALITY } from "../drawing/take-picture.ts"
import type { RenderBrowser } from "../types.ts"
import { type Capture, type PageWay, type Size, unfit, type Way } from "./capture.ts"
import { type HelperPage, serveHelperPage } from "./helper-server.ts"
import { differingBlocks, LIKE } from "./likeness.ts"
import filmWorld from "./page/film-world.ts?page"
import type { WorkerOptions } from "./page/helper-worker.ts"
import helperWorker from "./page/helper-worker.ts?page"
import keepWebGl from "./page/keep-web-gl.ts?page"
import { openPixelFile } from "./pixel-file.ts"
import { yuvModule } from "./yuv.ts"

const WORLD = "sorvane-capture"
/** Pictures that may be on their way at once, the one that is being drawn, and one that is being read. */
const SLOTS = UNDER_WAY + 2

const HELPER_PATIENCE = 10_000

type FastOptions = {
  browser: RenderBrowser
  size: Size
  /** Whether the pictures may be yuv420p; else they keep their full colours. */
  halfColours: boolean
  binariesDirectory?: string | null
}

/**
 * Takes pictures with HTML-in-canvas: the film stands inside a canvas, and a worker of another window draws it. That
 * window is needed because the page's policy, which stays as it is, forbids workers and connections.
 */
export function fastWay(options: FastOptions): Way {
  // The name carries the colour choice, so pages kept for one choice are not taken for the other.
  return { keptAs: `fast ${options.halfColours}`, forPage: async () => fastPage(options), close: async () => {} }
}

function fastPage(options: FastOptions): PageWay {
  const { browser, size } = options
  // Set by the listener in `prepare` when the page's world comes up, and read when `connect` is
  // called; a new document replaces it.
  let world = 0
  return {
    browser,
    async prepare({ cdp, targetId }) {
      cdp.on("Runtime.executionContextCreated", ({ context }) => {
        // Frames inside the film get such a world as well.
        if (context.name === WORLD && context.auxData.frameId === targetId) world = context.id
      })
      await Promise.all([
        // Where the film draws nothing, a video is black.
        cdp.send("Emulation.setDefaultBackgroundColorOverride", { color: { r: 0, g: 0, b: 0, a: 1 } }),
        cdp.send("Runtime.addBinding", { name: "sorvanePictureDone", executionContextName: WORLD }),
        cdp.send("Page.addScriptToEvaluateOnNewDocument", {
          worldName: WORLD,
          source: filmWorld(size),
        }),
        cdp.send("Page.addScriptToEvaluateOnNewDocument", { source: keepWebGl() }),
      ])
    },
    connect: opened => connect(options, opened, world),
  }
}

type Call = (expression: string, userGesture?: boolean) => Promise<any>

async function connect(
  { browser, size, halfColours, binariesDirectory }: FastOptions,
  opened: OpenFilmPage,
  world: number,
): Promise<Capture> {
  const { page, hold } = opened
  const call: Call = async (expression, userGesture = false) => {
    const parameters = {
      expression,
      contextId: world,
      awaitPromise: true,
      returnByValue: true,
      userGesture,
      // Scene code that runs meanwhile would be let off its policy.
      allowUnsafeEvalBlockedByCSP: false,
    }
    const { result, exceptionDetails } = await hold(page.cdp.send("Runtime.evaluate", parameters))
    if (exceptionDetails) throw errorFromException(exceptionDetails)
    return result.value
  }

  if (!browser.userDataDir) throw unfit("the browser runs elsewhere")
  if (!(await call("typeof sorvaneCapture === 'object'"))) throw unfit("the browser does not draw elements in a canvas")
  // yuv420p has one colour sample for 2 x 2 pixels, so both sides must be even. Other sizes, and
  // those narrower than 16, keep full colours.
  const converted = halfColours && size.width >= 16 && size.width % 2 === 0 && size.height % 2 === 0
  // Both byte orders go along, because the helper tells its order only once it is connected.
  const converters = converted ? { BGR: [...yuvModule("BGR")], RGB: [...yuvModule("RGB")] } : undefined
  const marker = randomBytes(18).toString("hex")
  const worker = { ...size, slots: SLOTS, marker, converters }
  const helper = await openHelper(browser, call, hold, worker)

  const rawFormat = helper.order === "BGR" ? "bgr0" : "rgb0"
  const pixelFormat = converted ? "yuv420p" : rawFormat
  const pixels = size.width * size.height * 4
  // A pixel has 4 bytes raw and 1.5 as yuv420p: at 1920 x 1080 that is 8294400 and 3110400.
  const bytes = converted ? (pixels * 3) / 8 : pixels
  // Room for the slots, one raw picture for `verify` and the marker. If the file fails, there is
  // no capture whose `close` would take the helper along, so it is closed here.
  const file = await openPixelFile(browser.userDataDir, bytes * SLOTS + pixels + marker.length, marker).catch(
    async error => {
      await helper.close()
      throw error
    },
  )
  const drawn = drawnPictures(opened, world)
  const read = async (slot: number, buffer: Buffer) => {
    // Slot number `SLOTS` starts right behind the ring, where the raw picture of `verify` lies.
    await file.read(buffer, 0, buffer.length, slot * bytes)
    return buffer
  }
  // Shared by all calls of `take`: a picture has to be used up before the next one is read.
  const picture = Buffer.alloc(bytes)
  let next = 0
  /** Each is a program of its own, which a render that fails would leave running. */
  const comparisons = new Set<Promise<number>>()

  return {
    converted,
    input: ["-f", "rawvideo", "-video_size", `${size.width}x${size.height}`, "-pixel_format", pixelFormat],
    async take(isFirst) {
      const slot = next
      // Waiting begins before the page is asked, as the report may come ahead of the answer.
      const arrival = drawn.next(slot)
      const answer = await call(`sorvaneCapture.shoot(${slot}, ${isFirst})`)
      if (typeof answer === "string") throw unfit(answer)
      // The picture is the last one again. `next` stays, so the coming call uses the same slot.
      if (!answer) return
      // The slots form a ring, so a picture has to be read before the ring comes round to it
      // again.
      next = (next + 1) % SLOTS
      return async () => {
        await arrival
        return read(slot, picture)
      }
    },
    async verify() {
      const arrival = drawn.next(SLOTS)
      await call("sorvaneCapture.keepPixels()")
      await arrival
      // A buffer of its own, because the comparison still needs it while `take` goes on filling
      // the shared one.
      const raw = await read(SLOTS, Buffer.alloc(pixels))
      await call("sorvaneCapture.lift()")
      const options = { format: "jpeg", quality: STILL_QUALITY, optimizeForSpeed: true }
      const { data } = await hold(page.cdp.send("Page.captureScreenshot", options))
      await call("sorvaneCapture.lower()")
      const jpeg = Buffer.from(data, "base64")
      const compare = async () => {
        const comparison = differingBlocks({ pixels: raw, order: helper.order }, jpeg, size, binariesDirectory)
        comparisons.add(comparison)
        const count = await hold(comparison.finally(() => comparisons.delete(comparison)))
        if (count >= LIKE) throw unfit(`${count} places differ from the browser's own picture`)
      }
      // The comparison runs on behind the returned promise, so the page need not wait for it.
      return { jpeg, compared: compare() }
    },
    async close() {
      drawn.stop()
      // Running comparisons are waited for, failing ones too, before the file and the helper go.
      await Promise.allSettled(comparisons)
      await file.close()
      await helper.close()
    },
  }
}

/** The window whose worker draws the pictures. */
async function openHelper(browser: RenderBrowser, call: Call, hold: OpenFilmPage["hold"], options: WorkerOptions) {
  const hostname = await call("location.hostname")
  if (!["127.0.0.1", "localhost"].includes(hostname)) throw unfit("the film does not come from this computer")
  const page: HelperPage = await serveHelperPage(hostname, helperWorker(options))
  const close = async () => {
    const { targetInfos } = await browser.send("Target.getTargets")
    // The page's script opens the window, so no target id comes back; it is found by its address.
    const target = targetInfos.find(({ url }: { url: string }) => url === page.url)
    if (target) await browser.send("Target.closeTarget", { targetId: target.targetId })
  }
  try {
    // Passed as a user gesture, since browsers block windows that scripts open without one.
    await call(`sorvaneCapture.openHelper("${page.url}")`, true)
    await hold(inTime(page.listening))
    const order: "BGR" | "RGB" = await call(`sorvaneCapture.connect("${page.origin}", "${page.key}")`)
    return { order, close: () => close().catch(() => {}) }
  } catch (error) {
    await close().catch(() => {})
    throw error
  } finally {
    // The server goes in either case; after success the window lives on until the helper's
    // `close`.
    await page.close()
  }
}

/** Whoever guards the browser's windows may have closed it. */
function inTime(listening: Promise<void>): Promise<void> {
  let timer: NodeJS.Timeout
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(unfit("the helper window does not load")), HELPER_PATIENCE)
  })
  // The timer is cleared, or it would keep the process alive after the window has loaded.
  return Promise.race([listening, late]).finally(() => clearTimeout(timer))
}

/** Tells when the worker has put a picture into its slot. */
function drawnPictures({ page, hold }: OpenFilmPage, world: number) {
  const waiting = new Map<number, { resolve(): void; reject(error: Error): void }>()
  const onBinding = ({ payload, executionContextId }: any) => {
    // Frames with a world of the same name have the binding too, so calls from them are dropped.
    if (executionContextId !== world) return
    const { slot, error } = JSON.parse(payload)
    // An error is not tied to one picture, so it fails all that wait; for a slot already settled
    // this does nothing.
    if (!error) waiting.get(slot)?.resolve()
    else for (const one of waiting.values()) one.reject(new Error(error))
  }
  page.cdp.on("Runtime.bindingCalled", onBinding)
  return {
    next(slot: number): Promise<void> {
      const arrival = hold(new Promise<void>((resolve, reject) => waiting.set(slot, { resolve, reject })))
      // It may fail before anybody asks.
      arrival.catch(() => {})
      return arrival
    },
    stop: () => page.cdp.off("Runtime.bindingCalled", onBinding),
  }
}
