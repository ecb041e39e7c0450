import { randomBytes } from "node:crypto"
import { createServer } from "node:http"
import { listen } from "../local-server.ts"

const FOLDER = randomBytes(18).toString("hex")

/** URL patterns of the windows that the engine opens from a film's page, for whoever restricts where it may go. */
export const HELPER_PAGES = ["127.0.0.1", "localhost"].map(host => `http://${host}:*/${FOLDER}/*`)

export type HelperPage = {
  url: string
  origin: string
  /** Who may hand the page a port. */
  key: string
  /** Resolves when the page listens. */
  listening: Promise<void>
  close(): Promise<void>
}

/**
 * The helper window needs an origin of its own, or scene code could reach into it, but the film's host, or Chromium
 * would keep the two in different processes. So it comes from another port, at an address nobody can guess, once.
 */
export async function serveHelperPage(hostname: string, worker: string): Promise<HelperPage> {
  const key = randomBytes(18).toString("hex")
  let heard = () => {}
  const listening = new Promise<void>(resolve => {
    heard = resolve
  })
  const path = `/${FOLDER}/${key}`
  const unasked = new Set([path, `${path}/listening`])
  const server = createServer((request, response) => {
    if (!unasked.delete(request.url!)) return void response.writeHead(404).end()
    response.writeHead(200, { "content-type": "text/html; charset=utf-8", "cache-control": "no-store" })
    if (unasked.size) return void response.end(pageText(key, worker))
    response.end()
    heard()
  })
  const { port, close } = await listen(server, { host: hostname === "localhost" ? hostname : "127.0.0.1" })
  const origin = `http://${hostname}:${port}`
  return { url: origin + path, origin, key, listening, close }
}

function pageText(key: string, worker: string): string {
  const code = JSON.stringify(worker).replaceAll("<", "\\u003c")
  return `<!doctype html><script>
addEventListener("message", function take(event) {
  if (event.data !== "${key}") return
  removeEventListener("message", take)
  window.worker = new Worker(URL.createObjectURL(new Blob([${code}])))
  worker.postMessage(event.ports[0], [event.ports[0]])
})
fetch(location.pathname + "/listening")
</script>`
}
