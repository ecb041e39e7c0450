// The browser's front door to the workbench, on this machine only.
import { once } from "node:events"
import { mkdir } from "node:fs/promises"
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as delay } from "node:timers/promises"
import fastifyMultipart from "@fastify/multipart"
import fastifyStatic from "@fastify/static"
import type { FSWatcher } from "chokidar"
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest, type HTTPMethods } from "fastify"
import { WORKBENCH_PORT } from "../../../contracts/app-constants.ts"
import { failure, refusal } from "../../../contracts/failure.ts"
import { fieldsOf } from "../../../contracts/values.ts"
import { routes } from "../../../contracts/workbench/routes.ts"
import { appDir, dataDir, inboxDir, uploadsDir } from "../../base/disk/paths.ts"
import { httpErrorResponse, type RouteResult, workbenchResponseBody } from "../../base/messages/route-results.ts"
import { cleanupWorkbenchEndpoint, writeWorkbenchEndpoint } from "../../base/workbench-endpoint.ts"
import { tidyTemporaryFiles } from "../../opening/temporary-files.ts"
import { recoverInterruptedTasks } from "../../tasks/interrupted-tasks.ts"
import { keepPromises } from "../../tasks/promised-tasks.ts"
import { routeHandlers } from "../routes/route-handlers.ts"
import { type RouteHandler, type RouteHandlers, type StreamResult, withInputStatus } from "../routes/route-input.ts"
import { pageUsed, streamEvents } from "./event-stream.ts"
import { watchInbox } from "./inbox.ts"
import { guardAnswer, isOwnPage } from "./local-origin.ts"
import { stateJson } from "./state-text.ts"
import { fileRoutes } from "./static-files.ts"
import { readForm, releaseUploads, removeUploadsInUse } from "./uploads.ts"

/**
 * The body limit given to the framework; a larger JSON body ends in 413.
 */
const MAX_JSON_BYTES = 20 * 1024 * 1024
/** A browser that holds a paused video would keep a closing server open for ever. */
const CLOSING_MS = 2000
/**
 * The longest wait for a refused sender to finish, so that a slow one cannot hold back its answer.
 */
const LAST_BYTES_MS = 2000
const JSON_TYPE = "application/json; charset=utf-8"
const STATE = "GET /api/state"
/**
 * These two are not in the route table and are registered by hand in createApp, which takes the
 * path from behind the space.
 */
const EVENTS = "GET /api/events"
const PAGE_USED = "POST /api/events/used"

/** Every registered route, known without a port being opened. */
export const routeList: readonly string[] = [
  ...routes.map(({ route }) => route),
  EVENTS,
  PAGE_USED,
  ...Object.keys(fileRoutes).map(path => `GET ${path}`),
]

/**
 * Serialises here and sends finished text, so the framework adds no serialising of its own. A
 * result without a body is passed on as null.
 */
export function sendResult(reply: FastifyReply, { status, body }: RouteResult) {
  const text = JSON.stringify(workbenchResponseBody(body ?? null, status))
  return reply.code(status).type(JSON_TYPE).send(text)
}

/**
 * Serves errors of handlers and those the framework meets before it reaches one, such as a
 * malformed address.
 */
export async function handleHttpError(error: unknown, request: FastifyRequest, reply: FastifyReply): Promise<unknown> {
  // Once the status is out it cannot be changed; cutting the connection keeps a half-sent answer
  // from looking complete.
  if (reply.raw.headersSent) return reply.raw.destroy()
  const { status, body, log } = httpErrorResponse(readable(error), request.url.split("?", 1)[0])
  // A page that left while it was sending is no failure of the service.
  if (log && !request.raw.socket.destroyed) console.error("HTTP 请求失败：", error)
  if (status === 413) await restOf(request.raw)
  // The framework's own, such as the length of a file for a range beyond its end.
  const { headers } = fieldsOf(error)
  // Set before sendResult, whose content type therefore wins over one carried by the error.
  if (headers) reply.headers(headers as Record<string, string>)
  return sendResult(reply, { status, body })
}

/** A browser that is still sending would see a broken connection in place of the answer. */
async function restOf(request: IncomingMessage): Promise<void> {
  // Reads on and discards the data. The wait ends when the request closes or after LAST_BYTES_MS,
  // whichever comes first.
  request.resume()
  if (!request.complete) await Promise.race([once(request, "close"), delay(LAST_BYTES_MS)])
}

/** What the framework says of a request that it could not read, in words for the one who sent it. */
function readable(error: unknown): unknown {
  // Framework errors are known by their FST_ code or by the expose mark; anything else goes on to
  // withInputStatus. A 415, for example, keeps its status and becomes INVALID_REQUEST, and an
  // error without a status becomes 400.
  const { code, expose, statusCode } = fieldsOf(error)
  if (!String(code).startsWith("FST_") && !expose) return withInputStatus(error)
  return failure(statusCode === 413 ? "REQUEST_TOO_LARGE" : "INVALID_REQUEST", { status: Number(statusCode ?? 400) })
}

/** `streams`: the answers that never end by themselves. */
async function createApp(handlers: RouteHandlers, streams: Set<ServerResponse>): Promise<FastifyInstance> {
  // Takes the response out of the framework's hands, so the caller must write and end it. The set
  // holds it until it closes, which lets a closing server find the streams that are still open.
  const streamTo = (reply: FastifyReply): ServerResponse => {
    reply.hijack()
    streams.add(reply.raw)
    return reply.raw.once("close", () => streams.delete(reply.raw))
  }
  const app = fastify({
    bodyLimit: MAX_JSON_BYTES,
    routerOptions: { maxParamLength: 500 },
    exposeHeadRoutes: false,
    frameworkErrors: handleHttpError,
  })
  app.setErrorHandler(handleHttpError)
  // Also reached when a file route calls callNotFound, so a missing file and an unknown page get
  // the same answer.
  app.setNotFoundHandler((request, reply) => {
    const missing = request.url.startsWith("/api/")
      ? { status: 404, body: { error: "NOT_FOUND" } }
      : missingFile(request)
    return sendResult(reply, missing)
  })
  // Without a parser for plain text such a body is refused with 415. The JSON parser is replaced
  // below by one that reads an empty body as an empty object, for posts that send nothing.
  app.removeContentTypeParser(["application/json", "text/plain"])
  app.addContentTypeParser("application/json", { parseAs: "string" }, (_, text, done) => {
    try {
      done(null, text === "" ? {} : JSON.parse(text as string))
    } catch {
      done(refusal("INVALID_REQUEST"))
    }
  })
  await app.register(fastifyMultipart)
  // With serve off this adds no routes, only the sendFile that the file routes call with a root of
  // their own.
  await app.register(fastifyStatic, { root: appDir(), serve: false })

  for (const { route } of routes) {
    const [method, url] = route.split(" ")
    app.route({ method: method as HTTPMethods, url, handler: adapter(route, handlers[route], streamTo) })
  }
  app.get(EVENTS.split(" ")[1], (request, reply) => {
    streamEvents(streamTo(reply), lastValues(request.query as Record<string, unknown>))
  })
  app.post(PAGE_USED.split(" ")[1], (request, reply) => {
    pageUsed(String(lastValues(request.query as Record<string, unknown>).page))
    return sendResult(reply, { status: 200, body: {} })
  })
  for (const [url, handler] of Object.entries(fileRoutes)) {
    // HEAD is named here because exposeHeadRoutes is off. The async wrapper turns an exception
    // thrown by a plain handler into a rejection, so both kinds reach the error handler.
    app.route({ method: ["GET", "HEAD"], url, handler: async (request, reply) => handler(request, reply) })
  }
  // Needed because the app never listens itself: startServer passes requests to its routing, which
  // must be complete by then.
  await app.ready()
  return app
}

const missingFile = ({ url }: FastifyRequest) => httpErrorResponse({ code: "ENOENT", status: 404 }, url)

/** Only the video of a work that was opened from it stays. */
const keepsUpload = (route: string, { status }: RouteResult) => route === "POST /api/videos/open" && status < 400

function adapter(route: string, handler: RouteHandler, streamTo: (reply: FastifyReply) => ServerResponse) {
  return async (request: FastifyRequest, reply: FastifyReply) => {
    // Handed to readForm and read again in the finally block, so paths already entered are
    // released even when reading the form fails halfway.
    const stored: string[] = []
    let isKept = false
    try {
      const isBatch = route === "POST /api/jobs/batch"
      const form = request.isMultipart()
        ? await readForm(request, isBatch, stored)
        : { body: request.body ?? {}, file: undefined, files: [] }
      // When a request carries no Origin header, its address is built from the host it asked for.
      const { host, origin = `http://${host}` } = request.headers
      const result = await handler({
        ...form,
        params: request.params as Record<string, string>,
        query: lastValues(request.query as Record<string, unknown>),
        origin,
      })
      // The await matters: without it the finally block would release the uploads while the stream
      // is still running.
      if ("stream" in result) return await streamLines(streamTo(reply), result)
      isKept = keepsUpload(route, result)
      return route === STATE ? reply.type(JSON_TYPE).send(stateJson(result.body)) : sendResult(reply, result)
    } finally {
      await releaseUploads(stored, isKept)
    }
  }
}

/**
 * A parameter given twice arrives as an array and its last value wins: page=a&page=b yields b.
 */
function lastValues(query: Record<string, unknown>): Record<string, any> {
  return Object.fromEntries(
    Object.entries(query).map(([key, value]) => [key, Array.isArray(value) ? value.at(-1) : value]),
  )
}

async function streamLines(response: ServerResponse, { stream }: StreamResult): Promise<void> {
  const left = new AbortController()
  response.once("close", () => left.abort())
  // The connection may have closed before the listener was added, and that event does not come
  // again.
  if (response.destroyed) left.abort()
  response.writeHead(200, {
    "Content-Type": "application/x-ndjson; charset=utf-8",
    "Cache-Control": "no-store",
  })
  // Sends the headers now, so the page sees the answer begin before the first line is ready.
  response.flushHeaders()
  // A closing server ends the response before its socket is gone, so both states are checked; a
  // write after the end would be an error.
  const isOpen = () => !response.destroyed && !response.writableEnded
  await stream(line => {
    if (isOpen()) response.write(`${JSON.stringify(line)}\n`)
  }, left.signal)
  if (isOpen()) response.end()
}

export interface ServerOptions {
  /** Ends the process on SIGINT and SIGTERM; an embedding program does that itself. */
  signals?: boolean
  /** 0 for any free one. */
  port?: number
  handlers?: RouteHandlers
  /** False for a program that tells the address in its own words. */
  announce?: boolean
}

export async function startServer({
  signals = true,
  port = WORKBENCH_PORT,
  handlers = routeHandlers,
  announce = true,
}: ServerOptions = {}): Promise<{ httpServer: Server; watcher: FSWatcher }> {
  // Awaited, so tasks left by an earlier run are dealt with before a request can arrive; the
  // tidying below runs alongside.
  await recoverInterruptedTasks()
  void tidyTemporaryFiles()
  await mkdir(uploadsDir(), { recursive: true })
  await mkdir(inboxDir(), { recursive: true })
  const streams = new Set<ServerResponse>()
  const app = await createApp(handlers, streams)
  // Runs ahead of the framework, which is why unknown and malformed addresses are refused in the
  // same way as real ones.
  const serve = (request: IncomingMessage, response: ServerResponse) => {
    guardAnswer(response)
    return isOwnPage(request) ? app.routing(request, response) : refuseSender(response)
  }
  const httpServer = closable(createServer(serve), streams)
  const watcher = watchInbox(inboxDir())
  // Kept: the setting can change before the record has to go.
  const directory = dataDir()
  let bound: number
  try {
    httpServer.listen(port, "127.0.0.1")
    // Rejects if the server reports an error first, which is how a taken port reaches the catch
    // below with EADDRINUSE.
    await once(httpServer, "listening")
    // Read back from the socket, since port 0 lets the system choose.
    bound = (httpServer.address() as AddressInfo).port
    writeWorkbenchEndpoint({ port: bound }, { directory })
    httpServer.once("close", await keepPromises())
  } catch (error) {
    httpServer.close()
    // The watcher was started before the port was tried, and would go on taking in documents for a
    // server that never came up.
    await watcher.close()
    throw error
  }
  // Called on stopping, on closing and on exit, so it has to bear being repeated.
  const release = () => void cleanupWorkbenchEndpoint(process.pid, { directory })
  process.once("exit", release)

  // The record goes first, so nobody is sent to a server that is already closing. Uploads are
  // removed just before the exit, because process.exit does not wait for the finally blocks that
  // would release them.
  const stop = (code: number) => {
    release()
    void watcher.close()
    httpServer.close(() => {
      removeUploadsInUse()
      process.exit(code)
    })
  }
  // By convention 128 plus the signal's number: 2 for SIGINT gives 130, 15 for SIGTERM gives 143.
  const interrupt = () => stop(130)
  const terminate = () => stop(143)
  if (signals) process.once("SIGINT", interrupt).once("SIGTERM", terminate)
  httpServer.once("close", () => {
    release()
    // An embedding program can start and close several servers; their listeners would otherwise
    // pile up on the process.
    process.off("exit", release).off("SIGINT", interrupt).off("SIGTERM", terminate)
  })
  if (announce)
    console.log(`拾澜轩：http://127.0.0.1:${bound}\n收件箱：${inboxDir()}\n仅本机会话，停止服务后不再监听文件。`)
  return { httpServer, watcher }
}

/** Before any route: a stranger learns nothing, not even which addresses exist. */
function refuseSender(response: ServerResponse): void {
  response.writeHead(403, { "Content-Type": JSON_TYPE })
  response.end(JSON.stringify(workbenchResponseBody({ error: "FORBIDDEN" }, 403)))
}

/** Closing the server ends its streams at once, and whatever else is still open after a moment. */
function closable(server: Server, streams: Set<ServerResponse>): Server {
  const close = server.close.bind(server)
  // Replaces close on the server itself, so every caller gets this behaviour. The timer is cleared
  // once the server has closed, or it would keep the process alive for up to two seconds more.
  server.close = done => {
    const timer = setTimeout(() => server.closeAllConnections(), CLOSING_MS)
    server.once("close", () => clearTimeout(timer))
    for (const response of streams) response.end()
    return close(done)
  }
  return server
}

/**
 * Returns 0 as soon as the server is up; the open port keeps the process running. Arguments other
 * than none or --port with one to five digits give the usage text and 2.
 */
export async function main(args: string[]): Promise<number> {
  const [option, port] = args
  if (args.length && !(args.length === 2 && option === "--port" && /^\d{1,5}$/.test(port))) {
    console.error("usage: node tools/run.mjs workbench [--port <number>]")
    return 2
  }
  await startServer(port === undefined ? {} : { port: Number(port) })
  return 0
}
