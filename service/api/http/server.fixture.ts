// For tests: a server in a workspace of its own, and what its pages would ask it.
import { mkdirSync, readdirSync, writeFileSync } from "node:fs"
import { type IncomingHttpHeaders, request } from "node:http"
import type { AddressInfo } from "node:net"
import { dirname, join } from "node:path"
import { uploadsDir } from "../../base/disk/paths.ts"
import { enterFoldersIn, scratchFolder } from "../../base/disk/scratch.fixture.ts"
import { jobService } from "../../tasks/job-service.ts"
import { jobPath } from "../../workspace/jobs/job-store.ts"
import { updateSettings } from "../../workspace/settings/settings-store.ts"
import { type ServerOptions, startServer } from "./server.ts"

/** Sets the folders of this process: at most one for a test file. */
export function scratchWorkspace(): string {
  const root = scratchFolder("workbench-")
  enterFoldersIn(root)
  return root
}

/** Before a page is opened on it: a first visit has the introduction compiled, a task that would race with the test's. */
export const skipIntroduction = () => updateSettings({ tutorialSeen: true })

export async function openServer(options: ServerOptions = {}) {
  const { httpServer, watcher } = await startServer({ signals: false, port: 0, ...options })
  // Both ends share one busy process, whose client would miss the moment at which an idle connection is closed.
  httpServer.keepAliveTimeout = 0
  const { port } = httpServer.address() as AddressInfo
  const origin = `http://127.0.0.1:${port}`

  async function ask(route: string, given?: unknown): Promise<{ status: number; body: any }> {
    const [method, path] = route.split(" ")
    const isForm = given instanceof FormData
    const response = await fetch(`${origin}${path}`, {
      method,
      ...(given !== undefined && { body: isForm ? given : JSON.stringify(given) }),
      ...(given !== undefined && !isForm && { headers: { "Content-Type": "application/json" } }),
    })
    const text = await response.text()
    return { status: response.status, body: text && JSON.parse(text) }
  }

  /** With headers that a browser would not let a page set. */
  function raw(route: string, headers: Record<string, string>) {
    const [method, path] = route.split(" ")
    return new Promise<{ status: number; headers: IncomingHttpHeaders; text: string }>((resolve, reject) => {
      const sent = request({ host: "127.0.0.1", port, method, path, headers }, response => {
        let text = ""
        response.setEncoding("utf8").on("data", part => {
          text += part
        })
        response.on("end", () => resolve({ status: response.statusCode!, headers: response.headers, text }))
      })
      sent.on("error", reject).end()
    })
  }

  async function close(): Promise<void> {
    await watcher.close()
    await new Promise(resolve => httpServer.close(resolve))
  }

  return { httpServer, watcher, port, origin, ask, raw, close }
}

/** Text fields, and files as {name: content}. */
export function form(
  fields: Record<string, string>,
  files: [field: string, name: string, content: string | Blob][] = [],
) {
  const data = new FormData()
  for (const [name, value] of Object.entries(fields)) data.append(name, value)
  for (const [field, name, content] of files) data.append(field, new Blob([content]), name)
  return data
}

export function writeWork(id: string, files: Record<string, unknown>, fields: object = {}): void {
  const createdAt = "2026-01-01T00:00:00.000Z"
  const job = { schemaVersion: 2, id, title: id, status: "compiled", stage: "", settings: {}, createdAt, ...fields }
  for (const [name, content] of Object.entries({ "job.json": job, ...files })) {
    const file = join(jobPath(id), name)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, typeof content === "string" ? content : JSON.stringify(content))
  }
}

export const uploads = () => readdirSync(uploadsDir())

/** Ends what a test has queued, so that nothing is produced behind it. */
export async function cancelAll(): Promise<void> {
  for (const id of [...jobService.queued]) await jobService.cancel(id).catch(() => {})
}

export const DOCUMENT = `# 城市里的水去了哪里\n\n${"雨水从屋顶流入街道，再经雨水管网汇入河流。".repeat(6)}`
