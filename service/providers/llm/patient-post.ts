// A request whose answer may take many minutes. The platform's fetch gives up when a server is silent for five.
import { request as httpRequest, type IncomingMessage } from "node:http"
import { request as httpsRequest } from "node:https"

export type Post = (
  address: string,
  init: { method: "POST"; headers: Record<string, string>; body: string; signal?: AbortSignal },
) => Promise<{ status: number; text(): Promise<string> }>

const MAX_ANSWER_BYTES = 20_000_000

/** Follows no redirect: the content goes to the address that the user was shown, and to no other. */
export const patientPost: Post = (address, { body, ...init }) =>
  new Promise((resolve, reject) => {
    const request = address.startsWith("https:") ? httpsRequest : httpRequest
    request(address, init, response => resolve({ status: response.statusCode ?? 0, text: () => textOf(response) }))
      .on("error", reject)
      .end(body)
  })

async function textOf(response: IncomingMessage): Promise<string> {
  const parts: Buffer[] = []
  let bytes = 0
  for await (const part of response) {
    bytes += part.length
    if (bytes > MAX_ANSWER_BYTES) throw new Error("the answer is larger than 20 MB")
    parts.push(part)
  }
  return new TextDecoder().decode(Buffer.concat(parts))
}
