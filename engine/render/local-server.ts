import type { Server } from "node:http"
import type { AddressInfo } from "node:net"

export type LocalServer = {
  port: number
  /** Resolves when nothing is connected any more. */
  close(): Promise<void>
}

/** Lets a server listen on the loopback alone, on any free port unless one is given. */
export async function listen(server: Server, { port = 0, host = "127.0.0.1" } = {}): Promise<LocalServer> {
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject)
    server.listen(port, host, resolve)
  })
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise(resolve => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}
