// One install at a time, which the settings panel starts, watches and may cancel.
import { codeOf, failure, sentenceOf } from "../../contracts/failure.ts"
import type { InstallState } from "../../contracts/workbench/optional-capabilities.ts"
import { messageOf } from "../base/common.ts"
import { type RouteResult, refused } from "../base/messages/route-results.ts"
import {
  assertEditionMayInstall,
  type InstallOptions,
  inspectOptionalCapabilities,
  installOptionalCapability,
  removeOptionalCapability,
} from "./optional-capabilities.ts"

/**
 * Both default to the real operations; passing others runs the same state machine without them.
 */
type Operations = {
  install?: (id: string, options: InstallOptions) => Promise<unknown>
  remove?: (id: string) => Promise<unknown>
}

export function createCapabilityInstaller(operations: Operations = {}) {
  const { install = installOptionalCapability, remove = removeOptionalCapability } = operations
  // Null until the first install, then the state of the latest one, which stays readable after it
  // has ended.
  let state: InstallState | null = null
  let cancellation: AbortController | undefined

  async function runInstall(running: InstallState, signal: AbortSignal): Promise<void> {
    const { id } = running
    const onProgress = (message: string) => {
      // Changes the very object that state holds during the run, so the next poll sees the
      // message.
      running.message = message
    }
    try {
      await install(id, { yes: true, signal, onProgress })
      state = { id, phase: "done" }
    } catch (error) {
      const code = codeOf(error)
      const cause = { error: messageOf(error).slice(0, 300), ...(code && { code }), ...sentenceOf(error) }
      // An error after a cancel counts as the cancel, whatever it says. An install that still
      // succeeds after the abort has already been set to "done".
      state = signal.aborted ? { id, phase: "cancelled" } : { id, phase: "error", ...cause }
    }
  }

  return {
    // A copy, so that a caller can't change the running state and an answer doesn't change after
    // it was given.
    state: () => state && { ...state },
    /** The caller has the user's consent. */
    start(id: string): InstallState {
      // Nothing is awaited between this check and the new state below, so two calls can't both get
      // through.
      if (state?.phase === "running") throw failure("INSTALL_RUNNING", { code: "BUSY", status: 409 })
      cancellation = new AbortController()
      state = { id, phase: "running", message: "准备中" }
      // Copied before the install begins, as its first progress message may arrive before start
      // returns.
      const begun = { ...state }
      // Not awaited: the caller gets its answer at once, and runInstall turns a failed install
      // into a state instead of rejecting.
      void runInstall(state, cancellation.signal)
      return begun
    },
    cancel() {
      // Only asks for the end. The phase stays "running" until the install has settled, and until
      // then a new start or a removal is refused. After an install has ended, this changes
      // nothing.
      cancellation?.abort()
      return { ok: true }
    },
    async remove(id: string) {
      if (state?.phase === "running") throw failure("INSTALL_BEFORE_REMOVAL", { code: "BUSY", status: 409 })
      await remove(id)
      return { ok: true }
    },
  }
}

/**
 * One for the whole process, since the limit of one install holds only within a single installer.
 */
export const capabilityInstaller = createCapabilityInstaller()

export async function capabilitiesStatus() {
  // Asked first: an install that is said to be done is then also seen as installed.
  const install = capabilityInstaller.state()
  return { items: await inspectOptionalCapabilities(), install }
}

export const CAPABILITY_ROUTES = [
  "GET /api/capabilities",
  "POST /api/capabilities/install",
  "POST /api/capabilities/cancel",
  "POST /api/capabilities/remove",
] as const

export async function capabilitiesRoute(
  route: string,
  body?: { id?: unknown; yes?: unknown } | null,
): Promise<RouteResult> {
  const id = typeof body?.id === "string" ? body.id : ""
  try {
    if (route === "GET /api/capabilities") return { status: 200, body: await capabilitiesStatus() }
    if (route === "POST /api/capabilities/cancel") return { status: 200, body: capabilityInstaller.cancel() }
    if (route === "POST /api/capabilities/remove") return { status: 200, body: await capabilityInstaller.remove(id) }
    // The await matters: without it, a rejection from startInstall would pass by the catch below.
    if (route === "POST /api/capabilities/install") return await startInstall(id, body?.yes)
    return refused("ROUTE_UNKNOWN", { status: 404 })
  } catch (error) {
    // Object() makes an empty object of a thrown null or undefined, which could not be
    // destructured. Errors without a status become a 500.
    const { status = 500, nextActions } = Object(error)
    const code = codeOf(error)
    return {
      status: code === "CHANNEL_UNSUPPORTED" ? 409 : status,
      body: {
        error: messageOf(error),
        ...(code && { code }),
        ...sentenceOf(error),
        ...(nextActions && { nextActions }),
      },
    }
  }
}

/**
 * The checks run from the edition and the consent to the state of the capability, and the first
 * that fails gives the answer. A refusal by the edition is thrown and gets its answer from the
 * caller's catch.
 */
async function startInstall(id: string, yes: unknown): Promise<RouteResult> {
  await assertEditionMayInstall(id)
  if (yes !== true) return refused("CONSENT_REQUIRED", { code: "CONSENT_REQUIRED" })
  const entry = (await inspectOptionalCapabilities()).find(entry => entry.id === id)
  if (!entry) return refused("CAPABILITY_UNKNOWN", { status: 404, params: { id } })
  if (entry.status === "needs-prerequisite") return refused("PREREQUISITE_MISSING", { status: 409, code: entry.status })
  // Only "missing" gets past this line; the other statuses are handed back as the code, so that
  // the panel can tell them apart.
  if (entry.status !== "missing") return refused("INSTALL_NEEDLESS", { status: 409, code: entry.status })
  if (entry.nextSteps.some(({ manual }) => manual)) {
    return refused("MANUAL_STEP", { status: 409, code: "MANUAL_STEP" })
  }
  // 202 because the install has only begun. Its outcome, even an early failure, shows in the
  // status route and not here.
  return { status: 202, body: capabilityInstaller.start(id) }
}
