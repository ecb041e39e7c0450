import { spawn } from "node:child_process"

/** An opener that is still there by then has become the browser. */
const STAYS_MS = 1500

/** Has the system open an address, on macOS in the given application. False when nothing here can. */
export function handToSystem(url: string, application?: string | null): Promise<boolean> {
  const [program, ...args] = opener(url, application)
  if (!program) return Promise.resolve(false)
  return new Promise(resolve => {
    const child = spawn(program, args, { detached: true, stdio: "ignore" })
    const timer = setTimeout(resolve, STAYS_MS, true)
    const settle = (wasTaken: boolean) => {
      clearTimeout(timer)
      resolve(wasTaken)
    }
    child.once("error", () => settle(false)).once("exit", code => settle(code === 0))
    child.unref()
  })
}

function opener(url: string, application?: string | null): string[] {
  if (process.platform === "darwin") return ["open", ...(application ? ["-a", application] : []), url]
  // Not through the command interpreter, for which "&" ends the address.
  if (process.platform === "win32") return ["rundll32", "url.dll,FileProtocolHandler", url]
  const { DISPLAY, WAYLAND_DISPLAY, BROWSER } = process.env
  return DISPLAY || WAYLAND_DISPLAY || BROWSER ? ["xdg-open", url] : []
}
