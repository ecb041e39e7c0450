/*
 * Cuts the byte stream from the browser into messages at zero bytes and passes them to
 * `onmessage`; bytes after the last zero wait in `parts` for the next chunk.
 */
import type { Readable, Writable } from "node:stream"
import type { RenderTransport } from "../types.ts"

/** Chromium's `--remote-debugging-pipe`: messages end with a zero byte. */
export function pipeTransport(input: Writable, output: Readable): RenderTransport {
  let parts: Buffer[] = []
  const transport: RenderTransport = {
    send: message => void input.write(`${message}\0`),
    close: () => {
      input.destroy()
      output.destroy()
    },
  }
  output.on("data", (chunk: Buffer) => {
    let from = 0
    for (let to = chunk.indexOf(0); to >= 0; to = chunk.indexOf(0, from)) {
      parts.push(chunk.subarray(from, to))
      from = to + 1
      // Chunks "ab" and "c\0d" give "abc" and keep "d". Text is decoded only when whole, since a
      // chunk may end inside a character of several bytes.
      const message = (parts.length > 1 ? Buffer.concat(parts) : parts[0]).toString()
      parts = []
      transport.onmessage?.(message)
    }
    if (from < chunk.length) parts.push(chunk.subarray(from))
  })
  output.on("close", () => transport.onclose?.())
  // A browser that is gone shows as a closed output.
  input.on("error", () => {})
  output.on("error", () => {})
  return transport
}
