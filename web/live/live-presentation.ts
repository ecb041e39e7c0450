// What the player can prove about a request to open its work at a second.
import { heldSeconds, sameFrame } from "./live-state.ts"
import type { LiveHost } from "./live-types.ts"

const requestOf = ({ options, job }: LiveHost) => options.presentation?.pendingPresentation(job.id)

/** By these the service knows which picture is on screen. */
const pictureFields = (host: LiveHost) => ({ session: host.info.session, counter: host.shownRevision })

/**
 * Compares the aim with the pending request after the requested second has gone through
 * heldSeconds. A match marks the request dispatched and remembers it for reportIfPositioned. A
 * seek elsewhere withdraws the request only once it has been dispatched; before that the request
 * stays pending.
 */
export function trackSeek(host: LiveHost, aim: number): void {
  const request = requestOf(host)
  if (!request || request.seconds === null) {
    host.tracked = null
    return
  }
  const target = heldSeconds(host, request.seconds)
  if (sameFrame(host, aim, target)) {
    request.dispatched = true
    // Both seconds are kept: target is compared with later positions, while requested is what gets
    // reported. A request for 12 in a 10 second film is thus reported as "clamped", one for 8 with
    // a null state.
    host.tracked = { requestId: request.requestId, requested: request.seconds, target }
  } else if (request.dispatched) {
    host.tracked = null
    const fields = { level: "received", seconds: host.position, ...pictureFields(host) }
    host.options.presentation?.supersedePresentation(host.job.id, fields)
  }
}

export function reportPresented(host: LiveHost, seconds: number): void {
  if (host.viewing !== "after") return
  const request = requestOf(host)
  host.options.presentation?.reportPresentation(host.job.id, {
    level: "presented",
    requestId: request?.requestId,
    target: request?.seconds,
    seconds,
    ...pictureFields(host),
  })
}

export function reportIfPositioned(host: LiveHost, seconds: number): void {
  const { tracked } = host
  if (!tracked || host.reloading || host.viewing !== "after" || !sameFrame(host, seconds, tracked.target)) return
  // Cleared before the id is compared, so one tracked seek gives at most one "positioned" report,
  // and none when another request has taken its place.
  host.tracked = null
  if (requestOf(host)?.requestId !== tracked.requestId) return
  host.options.presentation?.reportPresentation(host.job.id, {
    level: "positioned",
    state: tracked.requested > host.info.durationSeconds ? "clamped" : null,
    requestId: tracked.requestId,
    target: tracked.requested,
    seconds,
    ...pictureFields(host),
  })
}
