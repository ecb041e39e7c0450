// The server from which works play in the workbench. It has an origin of its own, which keeps scene code away from the
// workbench's pages and routes.
import { once } from "node:events"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { publicDir } from "../base/disk/paths.ts"
import type { LiveRegistration } from "./boot-script.ts"
import type { HtmlRegistration } from "./html-session.ts"
import { allowsLiveNetworkRequest, type LiveNetworkRequest, livePlayerHost } from "./live-policy.ts"
import { livePlayerRequestHandler, type RequestOptions } from "./live-requests.ts"
import { createLiveSessions, type SessionOptions, type SessionTable } from "./live-sessions.ts"

export { isSoundtrackProject, musicOnlyTrack } from "./live-audio.ts"
export { isLoopbackOrigin, livePlayerCsp } from "./live-policy.ts"
export { buildLivePlayer, bundleLivePlayer, prebuildLivePlayer } from "./player-bundle.ts"
export { themeableScenes } from "./themeable-scenes.ts"
export { allowsLiveNetworkRequest, createLiveSessions, livePlayerRequestHandler }

type Address = { url: string; origin: string; session: string }

type OpenedSession = Address & { revision: number; hot?: boolean; unchanged?: boolean; audioOnly?: boolean }

export interface LivePlayerServer {
  origin: string
  sessions: SessionTable
  register(work: LiveRegistration): Promise<OpenedSession>
  registerHtml(work: HtmlRegistration): Promise<Address & { type: "html" }>
  allowsNetworkRequest(request: LiveNetworkRequest): boolean
  close(): Promise<void>
}

export type ServerOptions = SessionOptions &
  Pick<RequestOptions, "player"> & {
    /** The process may end while the server listens. */
    unref?: boolean
  }

export async function startLivePlayerServer(options: ServerOptions = {}): Promise<LivePlayerServer> {
  const { publicRoot = publicDir(), maxSessions, player, unref = false } = options
  const { sessions, register, registerHtml } = createLiveSessions({ publicRoot, maxSessions })
  const handler = livePlayerRequestHandler({ sessions, publicRoot, player })
  // Both servers share one handler, and through it one table of sessions, because a Node server
  // listens on a single address.
  const listeners = [createServer(handler), createServer(handler)]
  // Port 0 lets the system pick a free port, which address() can tell only after "listening". An
  // error here rejects the whole start, unlike one from the second listener.
  await once(listeners[0].listen(0, "127.0.0.1"), "listening")
  const { port } = listeners[0].address() as AddressInfo
  // "localhost" may mean either. Without IPv6 the first one is enough.
  await once(listeners[1].listen(port, "::1"), "listening").catch(() => {})
  // The sockets need this as well as the listeners: one open connection would otherwise keep the
  // process alive.
  if (unref) for (const listener of listeners) listener.unref().on("connection", socket => socket.unref())

  const origin = `http://127.0.0.1:${port}`
  // The host follows the parent page: a parent on "localhost" gets a player on "localhost", and
  // other parents get 127.0.0.1. The inner origin therefore may differ from the server's own
  // origin outside.
  const address = (parentOrigin: string, session: string, page = ""): Address => {
    const origin = `http://${livePlayerHost(parentOrigin)}:${port}`
    return { url: `${origin}/${session}/${page}`, origin, session }
  }
  return {
    origin,
    sessions,
    async register(work) {
      // The token leaves the answer under the name "session", with the address. A new session's
      // answer has no audioOnly, hence the default.
      const { token, audioOnly = false, ...verdict } = await register(work)
      return { ...address(work.parentOrigin, token), ...verdict, audioOnly }
    },
    async registerHtml(work) {
      const { token } = await registerHtml(work)
      // Segments are encoded one by one so that the slashes stay separators: "my page/a#b.html"
      // becomes "my%20page/a%23b.html". The request handler decodes them in the same way.
      const page = work.html.entry.split("/").map(encodeURIComponent).join("/")
      return { ...address(work.parentOrigin, token, page), type: "html" }
    },
    allowsNetworkRequest: request => allowsLiveNetworkRequest(request, { origin, sessions }),
    // Resolves when both have stopped. If the second never listened, its close reports an error to
    // the callback, which stop ignores.
    close: async () => void (await Promise.all(listeners.map(stop))),
  }
}

function stop(listener: Server): Promise<void> {
  return new Promise(done => {
    listener.close(() => done())
    // close() alone refuses new connections but waits for busy ones, so a long response could hold
    // up the end.
    listener.closeAllConnections()
  })
}
