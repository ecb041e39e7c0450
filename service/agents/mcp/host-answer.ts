/*
 * Sends JSON answers that no cache may keep, leaves a response alone once its headers are out, and
 * builds the failures for unknown endpoints and methods.
 */
import type { ServerResponse } from "node:http"
import { failure } from "../../../contracts/failure.ts"

export function answerJson(response: ServerResponse, status: number, body: unknown): void {
  if (response.headersSent) return
  response.writeHead(status, { "content-type": "application/json; charset=utf-8", "cache-control": "no-store" })
  response.end(JSON.stringify(body))
}

export const noSuchEndpoint = () => failure("ENDPOINT_UNKNOWN", { code: "NOT_FOUND", status: 404 })
export const wrongMethod = () => failure("METHOD_NOT_ALLOWED", { status: 405 })
