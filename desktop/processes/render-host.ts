// With the in-shell renderer every frame is drawn in an offscreen window of this process, for tasks and for itself.
import {
  createDebuggerTransport,
  type OffscreenWindow,
} from "../../service/render/renderer/electron-debugger-transport.ts"
import { createRenderWorkerHost } from "../../service/render/renderer/electron-render-host.ts"
import { type RenderTransport, setMainRendererFactory } from "../../service/render/renderer/electron-renderer.ts"
import { isAllowedExternalHttpsUrl } from "../../service/render/sandbox/network-policy.ts"
import { setRenderWorkerHost } from "../../service/tasks/task-launch.ts"
import type { Shell } from "../shell/types.ts"

type RenderShell = Pick<Shell, "userSwitches" | "versions" | "createOffscreenWindow">
type WindowRequest = { origins: string[]; signal: AbortSignal; externalNetwork?: boolean }
type LocalOptions = { quenlomirOrigins?: string[]; quenlomirOrigin?: string; externalNetwork?: boolean }

/**
 * Serves two users with one `createWindow`: the worker host, and the transports that `openLocal`
 * opens in this process. Windows and transports are kept in sets so that `dispose` can end
 * whatever is still open.
 */
export function createDesktopRenderHost(shell: RenderShell) {
  // Both spellings of a switch match, `--remote-debugging-port=9222` and a bare
  // `--remote-debugging-pipe`; `(=|$)` lets a longer name that merely starts alike pass.
  if (shell.userSwitches.some(name => /^--remote-debugging-(port|pipe)(=|$)/.test(name))) {
    throw new Error("Electron rendering forbids remote CDP endpoints")
  }
  const windows = new Set<OffscreenWindow>()
  const transports = new Set<RenderTransport>()
  const versions = {
    electron: shell.versions.shell,
    // Known only once the shell has started.
    get chrome() {
      return shell.versions.chromium
    },
  }

  async function createWindow({ origins, signal, externalNetwork }: WindowRequest): Promise<OffscreenWindow> {
    if (signal.aborted) throw new Error("Render window creation cancelled")
    // Without `allows` the window is limited to its `origins`.
    const allows = externalNetwork ? isAllowedExternalHttpsUrl : undefined
    const window = await shell.createOffscreenWindow({ origins, allows, signal })
    windows.add(window)
    window.on("closed", () => windows.delete(window))
    return window
  }
  const workers = createRenderWorkerHost({ createWindow, versions })

  return {
    connect: workers.connect,
    openLocal({ quenlomirOrigins, quenlomirOrigin, externalNetwork }: LocalOptions = {}): RenderTransport {
      // The list wins over the single origin, even when it is empty. With neither, the window gets
      // no origin, and the check below passes on the empty list.
      const origins = quenlomirOrigins ?? (quenlomirOrigin ? [quenlomirOrigin] : [])
      if (!origins.every(isLoopbackOrigin)) throw new Error("Render windows require loopback origins")
      const request = { origins, externalNetwork: externalNetwork === true }
      const transport = createDebuggerTransport({
        versions,
        createWindow: signal => createWindow({ ...request, signal }),
      })
      // Taken before the property is replaced, since calling `transport.close` inside the new
      // function would call itself without end.
      const { close } = transport
      transport.close = () => {
        transports.delete(transport)
        close()
      }
      transports.add(transport)
      return Object.assign(transport, { shutdown: async () => transport.close() })
    },
    dispose(): void {
      workers.dispose()
      for (const transport of [...transports]) transport.close()
      // The transports have been closed by now; this ends the windows that are still listed, those
      // of the workers included.
      for (const window of [...windows]) window.destroy()
    },
  }
}

function isLoopbackOrigin(value: string): boolean {
  if (!URL.canParse(value)) return false
  const { origin, protocol, hostname } = new URL(value)
  // Comparing with the parsed origin demands the exact form: scheme, host and port pass, while a
  // trailing slash, a path or the default `:80` makes the two texts differ.
  return origin === value && protocol === "http:" && ["localhost", "127.0.0.1"].includes(hostname)
}

export function installRenderHost(shell: Shell): void {
  const host = createDesktopRenderHost(shell)
  setRenderWorkerHost(host)
  // Handed over without its object, which works because `openLocal` does not use `this`.
  setMainRendererFactory(host.openLocal)
  shell.on("will-quit", host.dispose)
}
