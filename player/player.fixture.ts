// For tests: a film in the live player, framed by the least of a workbench, in the installed browser.
import { once } from "node:events"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { chromium, type Frame, type Page } from "playwright-core"
import type { LiveCommand } from "../contracts/workbench/live-protocol.ts"

type Report = Record<string, any>

declare global {
  interface Window {
    reports: Report[]
  }
}

/**
 * Playwright passes --disable-popup-blocking by default; leaving it out here brings back the
 * browser's own blocking of popups. Subpixel text is off, so that the edges of letters carry no
 * colour fringes into compared pictures.
 */
export const launchBrowser = (flags: string[] = [], executablePath = process.env.CHROMIUM ?? "/usr/bin/chromium") =>
  chromium.launch({
    executablePath,
    args: ["--no-sandbox", "--disable-lcd-text", ...flags],
    ignoreDefaultArgs: ["--disable-popup-blocking"],
  })

/**
 * The empty data: icon spares the host a request for a favicon, which would otherwise turn up
 * among the visits. Only messages of the player's own type are kept, in the order they arrive.
 */
const HOST_PAGE = `<!doctype html><link rel="icon" href="data:,"><body style="margin:0"><script>
  window.reports = []
  addEventListener("message", ({ data }) => data?.type === "zr-live-state" && reports.push(data))
</script>`

/** Answers every path with an empty page, and notes who has come. */
export async function startHost() {
  const visits: string[] = []
  const server = createServer((request, response) => {
    visits.push(request.url!)
    response.writeHead(200, { "Content-Type": "text/html" }).end(HOST_PAGE)
  })
  // Port 0 lets the system pick a free one, and the address can be read only once the server
  // listens.
  await once(server.listen(0, "127.0.0.1"), "listening")
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // Closing alone only stops new connections; those the browser keeps open have to be ended as
  // well.
  const close = () => {
    server.close()
    server.closeAllConnections()
  }
  return { origin, server, visits, close }
}

export async function addFrame(page: Page, url: string, sandbox = "allow-scripts allow-same-origin"): Promise<Frame> {
  const element = await page.evaluateHandle(
    async ({ url, sandbox }) => {
      const frame = Object.assign(document.createElement("iframe"), {
        src: url,
        sandbox,
        allow: "autoplay; fullscreen",
      })
      frame.style.cssText = "display: block; width: 100vw; height: 100vh; border: 0"
      // The listener is added in the same turn as the insertion, so the load cannot slip by
      // unheard.
      await new Promise(loaded => document.body.appendChild(frame).addEventListener("load", loaded))
      return frame
    },
    { url, sandbox },
  )
  return (await element.contentFrame())!
}

/** Frames the player in a page of the host and waits until it is ready. */
export async function embedPlayer(page: Page, hostOrigin: string, url: string, sandbox?: string) {
  // Listening starts before the first navigation, so that complaints made while loading count too.
  const complaints: string[] = []
  page.on("console", message => ["error", "warning"].includes(message.type()) && complaints.push(message.text()))
  page.on("pageerror", error => complaints.push(error.message))
  await page.goto(hostOrigin)
  const frame = await addFrame(page, url, sandbox)

  const reports = () => page.evaluate(() => window.reports)
  /** The first report since the last command that has these fields. */
  async function heard(fields: Report): Promise<Report> {
    // Fields are compared with ===, so a wanted array or object would never match and the wait
    // would time out.
    const found = await page.waitForFunction(
      fields => window.reports.find(report => Object.entries(fields).every(([key, value]) => report[key] === value)),
      fields,
    )
    return (await found.jsonValue())!
  }
  const forget = () => page.evaluate(() => void window.reports.splice(0))
  // Old reports are dropped in the same step that posts the command, so an earlier answer can't
  // pass for the new one. The target is "*" because a sandboxed frame may have no origin to name.
  async function send(command: LiveCommand | Report) {
    await page.evaluate(command => {
      window.reports.splice(0)
      window.frames[0].postMessage({ type: "zr-live", ...command }, "*")
    }, command)
  }
  /** Sends a command and waits for its answer. */
  const ask = (command: LiveCommand | Report, answer: Report) => send(command).then(() => heard(answer))

  return { page, frame, complaints, ready: await heard({ kind: "ready" }), reports, heard, forget, send, ask }
}
