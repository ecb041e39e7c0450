// What a route's handler gets and gives, whichever front door the request came through.

import { isRecord } from "../../../contracts/values.ts"
import type { RouteResult } from "../../base/messages/route-results.ts"

/** A file that came with a form, and its name there. */
export type Upload = { path: string; originalname: string }

export interface RouteInput {
  params: Record<string, string>
  query: Record<string, any>
  /** The record of a JSON body, or the text fields of a form. */
  body: any
  file?: Upload
  files?: Upload[]
  /** Of the page that asks. */
  origin?: string
}

/** An answer that goes on while something runs. Pages that leave abort the signal. */
export interface StreamResult {
  stream: (send: (line: object) => void, signal: AbortSignal) => Promise<void>
}

export type RouteHandler = (input: RouteInput) => Promise<RouteResult | StreamResult> | RouteResult | StreamResult
export type RouteHandlers = Record<string, RouteHandler>

/** Refused input names its field and no status. The errors of the file system have a path too, and a number. */
export function withInputStatus(error: unknown): unknown {
  if (!isRecord(error)) return error
  const { code, path, errno, status } = error
  const isInput = typeof code === "string" && typeof path === "string" && errno === undefined && status === undefined
  return isInput ? Object.assign(error, { status: 400 }) : error
}
