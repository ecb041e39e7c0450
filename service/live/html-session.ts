// Sessions of HTML works, which stand in the same table as those of compiled works. This version cannot play them.
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from "node:http"
import { missingFeature } from "../base/messages/missing-feature.ts"
import type { SessionAnswer, SessionTable } from "./live-sessions.ts"

export type HtmlSession = { type: "html"; jobId: string; parentOrigin: string; csp: string; createdAt: number }

export type HtmlRegistration = { jobId: string; html: { entry: string }; parentOrigin: string }

export type HtmlRequest = {
  req: IncomingMessage
  res: ServerResponse
  session: HtmlSession
  /** The path after the token, decoded and checked. */
  relative: string
  headers: OutgoingHttpHeaders
  deny(response: ServerResponse, status: number, headers?: OutgoingHttpHeaders): void
}

export const registerHtmlSession: (
  sessions: SessionTable,
  work: HtmlRegistration,
  options: { maxSessions: number; csp(parentOrigin: string): string },
) => Promise<SessionAnswer> = missingFeature("HTML 预览")

export const serveHtmlSession: (request: HtmlRequest) => Promise<void> = missingFeature("HTML 预览")
