// Media are named by the page but read outside it, where its policy does not hold. These rules hold there.
import type { RenderBrowser } from "./types.ts"

/** Formats that hold their own samples. Playlists and their like would have ffmpeg read whatever they name. */
const FORMATS = [
  ...["wav", "w64", "aiff", "caf", "au", "mp3", "aac", "flac", "ogg", "ac3", "eac3", "dts", "amr", "ape", "wv"],
  ...["mov", "matroska", "avi", "asf", "flv", "mpeg", "mpegts", "mxf", "dv", "ivf", "nut", "gif", "apng"],
]
export const SELF_CONTAINED = ["-format_whitelist", FORMATS.join()]

export type MayRead = (address: string) => boolean

/** A page that came over HTTP loads no file of this computer; whoever guards its browser may allow less. */
export function pageMayLoad({ mayLoad = () => true }: Pick<RenderBrowser, "mayLoad">): MayRead {
  return address => address.startsWith("data:") || (/^https?:/.test(address) && mayLoad(address))
}

const MAX_REDIRECTS = 10

/** Every address on the way is judged before it is asked. */
export async function fetchAllowed(address: string, mayRead: MayRead, signal: AbortSignal): Promise<Response> {
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    assertMayRead(address, mayRead)
    const answer = await fetch(address, { signal, redirect: "manual" })
    const next = answer.status >= 300 && answer.status < 400 && answer.headers.get("location")
    if (!next) return answer
    await answer.body?.cancel()
    address = new URL(next, address).href
  }
  throw new Error("too many redirects")
}

export function assertMayRead(address: string, mayRead: MayRead): void {
  if (!mayRead(address)) throw new Error("the page may not load this address")
}
