// Signing in to an agent tool and installing one. What the tool says reaches the page as events.
import type { AgentConnectionSteps } from "../../service/api/routes/agent-connection.ts"
import { messageOf } from "../../service/base/common.ts"
import { type RouteResult, refuse } from "../../service/base/messages/route-results.ts"
import { installDefinition, startCliInstall } from "../../service/providers/llm/cli/cli-install.ts"
import { loginDefinition, startCliLogin } from "../../service/providers/llm/cli/cli-login.ts"
import { t } from "../i18n.ts"
import type { DesktopHandlers, DesktopInput } from "./desktop-routes.ts"
import { desktopInputError } from "./input-error.ts"

/**
 * One run of a tool, from its start until it ends. `input` and `finish` are missing until a login
 * has started, and an installation does not get them at all.
 */
interface Session {
  owner: object
  type: "login" | "install"
  provider: unknown
  requestId: string
  controller: AbortController
  input?(text: unknown): unknown
  finish?(): unknown
}

type Say = (event: string, fields: object) => void

export interface AgentSessionOptions {
  emit(event: object): void
  platform?: NodeJS.Platform
  agentTools?: Partial<AgentConnectionSteps>
}

/** One in the whole process. */
let active: Session | undefined

const accepted: RouteResult = { status: 200, body: { ok: true } }
const absent = () => refuse(409, t("desktop.loginAbsent"))

export function createAgentSessions({ emit, platform = process.platform, agentTools }: AgentSessionOptions) {
  const tools = { installDefinition, startCliInstall, loginDefinition, startCliLogin, ...agentTools }
  // An empty object that serves as identity, so that `dispose` can tell its own session from that
  // of another instance.
  const owner = {}

  // Answers only when the tool has ended. Until then the page follows the run through events that
  // carry its request id.
  async function begin(
    type: Session["type"],
    { body, requestId }: DesktopInput,
    run: (session: Session, say: Say) => Promise<object>,
  ): Promise<RouteResult> {
    if (typeof requestId !== "string" || !requestId.trim() || requestId.length > 200) {
      throw desktopInputError("loginIdInvalid")
    }
    // Nothing waits between this check and the assignment below, so two requests cannot both
    // become the active session.
    if (active) return refuse(409, t("desktop.loginActive"))
    const session: Session = { owner, type, provider: body.provider, requestId, controller: new AbortController() }
    // The fixed keys come after the spread, so no field from a tool can replace them.
    const say: Say = (event, fields) => emit({ ...fields, type, requestId, event })
    active = session
    // A failed run is a result with `ok: false` under status 200, and it goes out with the closing
    // event like a success.
    const result = await run(session, say).catch(error => ({ ok: false, message: messageOf(error) }))
    // Cleared before "done" is said, so that a page which starts the next session on that event is
    // not refused.
    if (active === session) active = undefined
    say("done", result)
    return { status: 200, body: result }
  }

  const relay = ({ controller }: Session, say: Say) => ({
    signal: controller.signal,
    onOutput: (text: string) => say("output", { text }),
  })

  async function signIn(session: Session, say: Say) {
    say("output", { text: `${t("desktop.loginInstructions")}\n` })
    const onAuthLink = (url: string) => say("auth-link", { url })
    const { input, finish, done } = await tools.startCliLogin(session.provider, { ...relay(session, say), onAuthLink })
    // Written into the object that `active` points to, which is where `control` looks for them.
    // Returning `done` then keeps the session active until the tool ends.
    Object.assign(session, { input, finish })
    return done
  }

  async function install(session: Session, say: Say) {
    return (await tools.startCliInstall(session.provider, { ...relay(session, say), confirmed: true, platform })).done
  }

  // Reaches the running session only if type and provider match. The request id may be left out,
  // but one from an earlier session is refused.
  async function control(type: Session["type"], { body, requestId }: DesktopInput): Promise<RouteResult> {
    const session = active
    if (session?.type !== type || session.provider !== body.provider) return absent()
    if (requestId !== undefined && requestId !== session.requestId) return absent()
    // Cancelling comes first because it must also work for an installation, or for a login that
    // has no input yet.
    if (body.action === "cancel") session.controller.abort()
    else if (!session.input) return absent()
    else if (body.action === "finish") await session.finish?.()
    else await session.input(body.text)
    return accepted
  }

  const handlers: DesktopHandlers = {
    async "POST /api/llm/login"(input) {
      // Awaited before `begin`, so that an error here rejects the request without taking the one
      // place for a session.
      await tools.loginDefinition(input.body.provider)
      return begin("login", input, signIn)
    },
    async "POST /api/llm/install"(input) {
      await tools.installDefinition(input.body.provider, input.body.confirmed)
      return begin("install", input, install)
    },
    "POST /api/llm/login/input": input => control("login", input),
    "POST /api/llm/install/input": input => control("install", input),
  }
  // Aborts without clearing `active`. That is left to `begin` once the run has ended.
  return { handlers, dispose: () => void (active?.owner === owner && active.controller.abort()) }
}
