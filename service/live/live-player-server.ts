import { type LivePlayerServer, startLivePlayerServer } from "./live-player.ts"

let starting: Promise<LivePlayerServer> | undefined

/** The one server of this process, started at its first use. It lives as long as the workbench that it serves. */
export function livePlayerServer(): Promise<LivePlayerServer> {
  starting ??= startLivePlayerServer({ unref: true }).catch(error => {
    starting = undefined
    throw error
  })
  return starting
}
