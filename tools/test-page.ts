// For tests: the built pages in the installed Chromium, either a few scripts against answers from a table, or the
// whole workbench against a real server.
import { readFile } from "node:fs/promises"
import { createServer, type IncomingMessage } from "node:http"
import type { AddressInfo } from "node:net"
import { extname, join } from "node:path"
import { text } from "node:stream/consumers"
import { chromium, type Page } from "playwright-core"
import { openServer, skipIntroduction } from "../service/api/http/server.fixture.ts"
import { appDir } from "../service/base/disk/paths.ts"

interface BrowserOptions {
  /** The browser's preferred language. */
  locale?: string
  viewport?: { width: number; height: number }
  args?: string[]
  /** Before the page is loaded: routes, scripts that run first, permissions. */
  prepare?(page: Page): unknown
}

export type TestRequest = { method: string; path: string; query: Record<string, string>; body: any }

interface TestPageOptions extends BrowserOptions {
  /** The text of a module, which imports served scripts as "/i18n.js". It has run when the page is returned. */
  script?: string
  html?: string
  /** By "GET /api/state": a body, `{status, body}`, or a function of the request that gives one. */
  answers?: Record<string, unknown>
}

const TYPES: Record<string, string> = { ".js": "text/javascript", ".css": "text/css", ".json": "application/json" }

/** `problems` gathers what the console would show: uncaught errors, error lines and warnings. */
export async function openBrowser({
  locale = "en-US",
  viewport = { width: 1280, height: 800 },
  ...options
}: BrowserOptions) {
  const executablePath = process.env.CHROMIUM ?? "/usr/bin/chromium"
  const browser = await chromium.launch({ executablePath, args: options.args })
  const page = await browser.newPage({ locale, viewport })
  const problems: string[] = []
  page.on("pageerror", error => problems.push(error.stack ?? error.message))
  page.on("console", line => {
    if (line.type() === "error" || line.type() === "warning") problems.push(`${line.text()} (${line.location().url})`)
  })
  await options.prepare?.(page)
  return { browser, page, problems }
}

export async function openTestPage({ script = "", html = "", answers = {}, ...options }: TestPageOptions = {}) {
  const requests: TestRequest[] = []
  const sheets = ["style", "work-page", "selection-editor"].map(name => `<link rel="stylesheet" href="/${name}.css">`)
  const markup = `<!doctype html><meta charset="utf-8">${sheets.join("")}<body>${html}`

  async function answer(incoming: IncomingMessage): Promise<[number, string, string | Buffer]> {
    const { pathname: path, searchParams } = new URL(incoming.url ?? "/", "http://page")
    if (path === "/") return [200, "text/html", markup]
    if (path === "/test-script.js") return [200, TYPES[".js"], script]
    const method = incoming.method ?? "GET"
    const given = answers[`${method} ${path}`]
    if (given === undefined && !path.startsWith("/api/")) return builtFile(path)
    const sent = await text(incoming)
    const body = incoming.headers["content-type"]?.includes("json") && sent ? JSON.parse(sent) : sent || undefined
    const request = { method, path, query: Object.fromEntries(searchParams), body }
    requests.push(request)
    const found = (typeof given === "function" ? await given(request) : given) ?? { status: 404, body: {} }
    const result = typeof found.status === "number" && "body" in found ? found : { status: 200, body: found }
    return [result.status, TYPES[".json"], JSON.stringify(result.body)]
  }

  const server = createServer(async (incoming, response) => {
    const [status, type, body] = await answer(incoming)
    response.writeHead(status, { "Content-Type": type }).end(body)
  })
  await new Promise<void>(resolve => server.listen(0, "127.0.0.1", resolve))
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const { browser, page, problems } = await openBrowser(options)
  async function close(): Promise<void> {
    await browser.close()
    server.close().closeAllConnections()
  }
  try {
    await page.goto(origin)
    await page.evaluate(`import("/test-script.js").then(() => {})`)
  } catch (error) {
    await close()
    throw error
  }
  return { page, origin, requests, problems, close }
}

async function builtFile(path: string): Promise<[number, string, string | Buffer]> {
  for (const folder of ["dist/web", "web", "public"]) {
    const content = await readFile(join(appDir(), folder, path)).catch(() => null)
    if (content) return [200, TYPES[extname(path)] ?? "application/octet-stream", content]
  }
  return [404, "text/plain", ""]
}

interface WorkbenchOptions extends BrowserOptions {
  address?: string
  /** Only then does the introduction film open over the page. */
  isFirstVisit?: boolean
}

/** On the workspace of this process: call `scratchWorkspace()` first. `address` is what follows the origin. */
export async function openWorkbench({ address = "/", isFirstVisit = false, ...options }: WorkbenchOptions = {}) {
  if (!isFirstVisit) await skipIntroduction()
  const server = await openServer()
  const { browser, page, problems } = await openBrowser(options)
  async function close(): Promise<void> {
    await browser.close()
    await server.close()
  }
  await page.goto(`${server.origin}${address}`)
  return { page, origin: server.origin, ask: server.ask, problems, close }
}
