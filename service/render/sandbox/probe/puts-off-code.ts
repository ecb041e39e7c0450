import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { isPathInside } from "../../../base/disk/mcp-paths.ts"

/** The ways in which a module hands over a function that is called when its own frame may be over. */
const LATER = [
  /\b(?:set(?:Timeout|Interval)|request\w*(?:Frame|Callback)|queueMicrotask|postTask|\w+Observer|MessageChannel)\b/,
  /\b(?:async|await|Promise|addEventListener|componentWillUnmount|ref)\b|\.\s*(?:then|on[a-z]+)\b|\bon[A-Z]\w*["']?\s*:/,
  /\buse(?:\w*Effect|Frame|SyncExternalStore|ImperativeHandle)\b/,
]

type Film = { scenes?: readonly { code?: { src?: unknown; blocked?: unknown } | null }[] }

/** Whether code of a scene may run outside its own frames. The text is read, not run: this keeps nobody out. */
export async function putsOffCode({ scenes = [] }: Film, publicRoot: string): Promise<boolean> {
  const sources = scenes.flatMap(({ code }) => (typeof code?.src === "string" && !code.blocked ? code.src : []))
  for (const src of new Set(sources)) {
    const file = join(publicRoot, ...src.split("/"))
    const text = isPathInside(publicRoot, file) ? await readFile(file, "utf8").catch(() => "") : ""
    if (LATER.some(pattern => pattern.test(text))) return true
  }
  return false
}
