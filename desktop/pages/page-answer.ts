import { Readable } from "node:stream"
import type { PageAnswer } from "../shell/types.ts"
import { desktopCsp, localFileResponse } from "./file-response.ts"

/** Whatever goes wrong, a page learns no more than that there is nothing. */
export const answerWithFile =
  (locate: (url: string) => Promise<string>): PageAnswer =>
  async request => {
    try {
      return await localFileResponse(await locate(request.url), request)
    } catch {
      return { status: 404, headers: { "Content-Security-Policy": desktopCsp }, body: Readable.from("Not found") }
    }
  }
