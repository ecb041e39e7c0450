// Installing an agent tool and signing in to one, as streams of what the tool says. One of the two at a time.

import { messageOf } from "../../base/common.ts"
import { type RouteResult, refused } from "../../base/messages/route-results.ts"
import type { FlowResult } from "../../providers/llm/cli/cli-flow.ts"
import { type InstallOptions, installDefinition, startCliInstall } from "../../providers/llm/cli/cli-install.ts"
import { type LoginOptions, loginDefinition, startCliLogin } from "../../providers/llm/cli/cli-login.ts"
import type { RouteHandlers, RouteInput, StreamResult } from "./route-input.ts"

/**
 * `done` settles when the tool's run is over. The stream stays open until then.
 */
type Started = { done: Promise<FlowResult> }

/**
 * Both are absent while a login is still starting. They are copied onto the flow once
 * startCliLogin has resolved.
 */
interface LoginControls {
  input?(text: unknown): unknown
  finish?(): unknown
}

interface Flow extends LoginControls {
  kind: "install" | "login"
  provider: unknown
  /** Ends the flow although its page is still there. */
  cancel: AbortController
}

export interface AgentConnectionSteps {
  /** The two definitions are only asked whether they refuse. */
  installDefinition(provider: unknown, confirmed: unknown): unknown
  loginDefinition(provider: unknown): unknown
  startCliInstall(provider: unknown, options: InstallOptions): Promise<Started>
  startCliLogin(provider: unknown, options: LoginOptions): Promise<Started & LoginControls>
}

const installed: AgentConnectionSteps = { installDefinition, startCliInstall, loginDefinition, startCliLogin }

const accepted: RouteResult = { status: 200, body: { ok: true } }

/**
 * `active` is the one place shared by both kinds of flow. The stream handlers occupy it through
 * `begin`, and the two input handlers look in it for the flow they address.
 */
export function agentConnectionRoutes(steps: Partial<AgentConnectionSteps> = {}): RouteHandlers {
  const operations = { ...installed, ...steps }
  let active: Flow | undefined

  /** Occupies the one place before anything else can ask for it, and leaves it when the stream has ended. */
  function begin(
    flow: Omit<Flow, "cancel">,
    run: (flow: Flow, send: (line: object) => void) => Promise<FlowResult>,
  ): StreamResult {
    const current: Flow = { ...flow, cancel: new AbortController() }
    // Runs in the same turn as the caller's check of `active`, with no await between them. Two
    // requests at once therefore cannot both find the place empty.
    active = current
    return {
      async stream(send, signal) {
        const leave = () => current.cancel.abort()
        // A signal that is already aborted fires no further event, so a page that left early has
        // to be noticed here.
        if (signal.aborted) leave()
        signal.addEventListener("abort", leave, { once: true })
        try {
          // Success and failure both end in one `done` line. A thrown error becomes `ok: false`
          // with its message instead of breaking the stream.
          const { ok, message } = await run(current, send)
          send({ type: "done", ok, message })
        } catch (error) {
          send({ type: "done", ok: false, message: messageOf(error) })
        } finally {
          signal.removeEventListener("abort", leave)
          // Compared by identity, so a flow can clear its own entry and no other.
          if (active === current) active = undefined
        }
      },
    }
  }

  // The definition is asked before `active` is looked at. The other way round, its await would
  // leave a gap in which a second request could take the place.
  async function install({ body }: RouteInput) {
    const provider = body?.provider
    await operations.installDefinition(provider, body?.confirmed)
    if (active) return refused("LOGIN_FLOW_ACTIVE", { status: 409 })
    return begin({ kind: "install", provider }, async ({ cancel }, send) => {
      const onOutput = (text: string) => send({ type: "output", text })
      // The request's own `confirmed` has already been put to installDefinition, so the start gets
      // a fixed true.
      const started = await operations.startCliInstall(provider, { confirmed: true, signal: cancel.signal, onOutput })
      return started.done
    })
  }

  async function login({ body }: RouteInput) {
    const provider = body?.provider
    await operations.loginDefinition(provider)
    if (active) return refused("LOGIN_FLOW_OCCUPIED", { status: 409 })
    return begin({ kind: "login", provider }, async (flow, send) => {
      send({ type: "output", text: "请按 CLI 提示完成授权；凭证仅由 CLI 管理。\n" })
      const started = await operations.startCliLogin(provider, {
        signal: flow.cancel.signal,
        onOutput: (text: string) => send({ type: "output", text }),
        onAuthLink: (url: string) => send({ type: "auth-link", url }),
      })
      // `flow` is the same object that `active` holds, so this is what makes loginInput accept
      // text. Until here it answers LOGIN_FLOW_MISSING.
      Object.assign(flow, { input: started.input, finish: started.finish })
      return started.done
    })
  }

  // The provider has to match the running install, so a page for another tool cannot cancel it.
  // Actions other than `cancel` are refused.
  function installInput({ body }: RouteInput): RouteResult {
    const isRunning = active?.kind === "install" && active.provider === body?.provider
    if (!isRunning || body.action !== "cancel") return refused("LOGIN_FLOW_MISSING", { status: 409 })
    // This just gives the signal. The place becomes free when the stream reaches its `finally`, so
    // a new install sent straight after this answer may still be refused.
    active!.cancel.abort()
    return accepted
  }

  // An action other than `finish` is passed on as text. A login without a `finish` control accepts
  // that action and does nothing.
  async function loginInput({ body }: RouteInput): Promise<RouteResult> {
    const isWaiting = active?.kind === "login" && active.input && active.provider === body?.provider
    if (!isWaiting) return refused("LOGIN_FLOW_MISSING", { status: 409 })
    if (body.action === "finish") await active!.finish?.()
    else await active!.input!(body.text)
    return accepted
  }

  return {
    "POST /api/llm/install": install,
    "POST /api/llm/install/input": installInput,
    "POST /api/llm/login": login,
    "POST /api/llm/login/input": loginInput,
  }
}
