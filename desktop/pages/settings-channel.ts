// Besides settings, their channel carries what only the main process can serve: the agents' host, feedback, the first run.
import { NODE_DOWNLOAD_URL } from "../../contracts/app-constants.ts"
import { type Fields, fieldsOf, isRecord } from "../../contracts/values.ts"
import { feedbackUrl } from "../../contracts/workbench/feedback-url.ts"
import type { McpHost } from "../../service/agents/mcp/mcp-host.ts"
import { type RouteResult, refuse } from "../../service/base/messages/route-results.ts"
import { desktopTexts, ensureDesktopLocale } from "../i18n.ts"
import type { Sender } from "../shell/types.ts"
import type { FirstRunService } from "../upkeep/first-run.ts"
import type { BridgeInput, JobBridge } from "./job-bridge.ts"
import { assertTrusted, type Trusted } from "./request-checks.ts"

/**
 * Answers the settings request of a page, choosing by the first known key in its body: the MCP
 * host, feedback, the first run, or else an ordinary update that goes on to the bridge. Each
 * request passes the sender check and waits for the locale before that choice. What the answers
 * need from the application comes in through this interface, and they report most failures as
 * refusals with a code that the page can read.
 */
interface SettingsChannel {
  trusted: Trusted
  isDraining(): boolean
  bridge: Pick<JobBridge, "dispatch">
  firstRun: Pick<FirstRunService, "dispatch" | "authorizeRequest">
  busy(): boolean
  onOpen(): unknown
  onComplete(view: "library" | ""): unknown
  openExternal(url: string): unknown
  mcpHost: Pick<McpHost, "info" | "resetToken"> | null
  feedbackVersion?: string
  feedbackPlatform?: string
}

export const SETTINGS_ROUTE = "POST /api/settings"

const PLATFORMS: Record<string, string> = { darwin: "macos", win32: "windows", linux: "linux" }
const done = (body: unknown = { ok: true }): RouteResult => ({ status: 200, body })

export function createSettingsUpdateHandler(channel: SettingsChannel) {
  const { trusted, isDraining, bridge, firstRun } = channel
  return async (sender: Sender, input: BridgeInput): Promise<RouteResult> => {
    assertTrusted(trusted, sender)
    // Feedback reads the desktop texts synchronously later on, so they have to be loaded by then.
    await ensureDesktopLocale()
    const body = fieldsOf(input?.body)
    // Asked before the draining check, so the MCP host still answers while everything below is
    // refused with 409.
    if (Object.hasOwn(body, "mcpHost")) return answerMcpHost(fieldsOf(body.mcpHost).action, channel)
    if (isDraining()) return refuse(409, "BUSY")
    if (Object.hasOwn(body, "feedback")) return openFeedback(body.feedback, channel)
    // The catch belongs to the first run alone; what the other branches throw rejects the whole
    // request.
    if (Object.hasOwn(body, "firstRun")) return answerFirstRun(fieldsOf(body.firstRun), channel).catch(setupFailure)
    // Only a null or undefined answer from the first run lets the update through; anything else is
    // the page's result.
    return (await firstRun.authorizeRequest(SETTINGS_ROUTE, input)) ?? bridge.dispatch(SETTINGS_ROUTE, input)
  }
}

async function answerMcpHost(action: unknown, { mcpHost, openExternal }: SettingsChannel): Promise<RouteResult> {
  // Comes before the check for a host, because the download page must open without one too.
  if (action === "open-node-download") {
    await openExternal(NODE_DOWNLOAD_URL)
    return done()
  }
  if (!mcpHost) return refuse(404, "MCP_HOST_UNAVAILABLE")
  if (action === "status") return done(mcpHost.info())
  return action === "reset-token" ? done(await mcpHost.resetToken()) : refuse(400, "INVALID_REQUEST")
}

async function openFeedback(request: unknown, channel: SettingsChannel): Promise<RouteResult> {
  if (!isRecord(request)) return refuse(400, "INVALID_REQUEST")
  const { feedbackVersion: version, feedbackPlatform = process.platform } = channel
  // With "darwin" the platform becomes "macos"; a system that is not in the table leaves it
  // undefined.
  const context = {
    source: "app",
    version,
    platform: PLATFORMS[feedbackPlatform],
    lang: request.lang,
    page: request.page,
  }
  const codes = desktopTexts().policy.locales.map(({ code }) => code)
  try {
    await channel.openExternal(feedbackUrl(context, codes))
    return done()
  } catch {
    return refuse(503, "FEEDBACK_OPEN_FAILED")
  }
}

async function answerFirstRun(request: Fields, { firstRun, busy, onOpen, onComplete }: SettingsChannel) {
  if (request.action === "open") {
    // Thrown, not returned: setupFailure turns it into a 400 with the code BUSY.
    if (busy()) throw new Error("BUSY")
    await onOpen()
    return done()
  }
  const result = await firstRun.dispatch(request)
  const isDecided = request.action === "complete" || request.action === "defer"
  // Reached only when the dispatch has succeeded. An inline request keeps its window's state to
  // itself, so nothing is told of its completion.
  if (isDecided && !request.inline) await onComplete(request.open === "library" ? "library" : "")
  return done(result)
}

function setupFailure(error: Error): RouteResult {
  // A message of capitals and underscores counts as a code and reaches the page, as "BUSY" does.
  // Any other, such as "ENOENT: no such file", is only logged, and the page gets SETUP_FAILED.
  if (/^[A-Z_]+$/.test(error?.message)) return refuse(400, error.message)
  console.warn("[first-run] SETUP_FAILED", error?.message)
  return refuse(400, "SETUP_FAILED")
}
