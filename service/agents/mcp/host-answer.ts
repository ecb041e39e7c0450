import type { ServerResponse } from "node:http"
import { failure } from "../../base/messages/failure.ts"

export function answerJson(response: ServerResponse, status: number, body: unknown): void {
  if (response.headersSent) return
  response.writeHead(status, { "content-type": "application/json; charset=utf-8", "cache-control": "no-store" })
  response.end(JSON.stringify(body))
}

export const hostRefusal = (status: number, code: string, message: string) => failure(message, { status, code })
export const noSuchEndpoint = () => hostRefusal(404, "NOT_FOUND", "没有这个端点")
export const wrongMethod = () => hostRefusal(405, "METHOD_NOT_ALLOWED", "不支持的方法")
