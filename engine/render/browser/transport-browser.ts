import type { RenderBrowser, RenderTransport, Viewport } from "../types.ts"
import { type CdpConnection, connectCdp } from "./cdp.ts"
import { openPage } from "./page.ts"

/** A browser that somebody else runs and that is reached over a transport. */
export function connectBrowser(transport: RenderTransport, size: Viewport): RenderBrowser {
  const connection = connectCdp(transport)
  return browserOver(connection, size, async () => {
    try {
      await transport.shutdown?.()
    } finally {
      transport.close()
    }
  })
}

/** State stays in closures and nothing uses `this`: callers put a view in front of the object or replace `newPage`. */
export function browserOver(
  connection: CdpConnection,
  size: Viewport,
  end: () => Promise<void>,
  target?: Record<string, unknown>,
): RenderBrowser {
  let ending: Promise<void> | undefined
  return {
    newPage: () => openPage(connection, size, target),
    async close({ silent = false } = {}) {
      ending ??= end()
      await (silent ? ending.catch(() => {}) : ending)
    },
    send: connection.browser.send,
    cdp: connection.browser,
    session: connection.session,
  }
}
