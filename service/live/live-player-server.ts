import { type LivePlayerServer, startLivePlayerServer } from "./live-player.ts"

let starting: Promise<LivePlayerServer> | undefined

/** The one server of this process, started at its first use. */
export function livePlayerServer(): Promise<LivePlayerServer> {
  starting ??= startLivePlayerServer().catch(error => {
    starting = undefined
    throw error
  })
  return starting
}
