// Any page that a user visits can send requests to this machine, and any host name can be made to lead here. Only the
// workbench's own pages and programs without a page are answered.
import type { IncomingMessage } from "node:http"

const HOSTS = ["127.0.0.1", "localhost", "[::1]"]
const HTTP_PORT = 80

export function isOwnPage({ headers, socket }: IncomingMessage): boolean {
  const host = headers.host?.toLowerCase()
  const port = socket.localPort === HTTP_PORT ? "" : `:${socket.localPort}`
  if (!HOSTS.some(name => host === `${name}${port}`)) return false
  return headers.origin === undefined || headers.origin === `http://${host}`
}
