// A speech service on this machine, to try the engine `openai-speech` without an account. It has the system's voice.
import { once } from "node:events"
import { readFile } from "node:fs/promises"
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { json } from "node:stream/consumers"
import { parseArgs } from "node:util"
import { isRecord } from "../contracts/values.ts"
import { messageOf, run } from "../service/base/common.ts"
import { inTemporaryFolder } from "../service/base/disk/pending.ts"
import { createSystemTtsProvider } from "../service/providers/speech/system.ts"

/** With a `key`, it answers only those who name it. */
export async function startSpeechServer({ port = 0, key }: { port?: number; key?: string } = {}) {
  // Whatever fails while answering becomes a 500 with its message, so one bad request doesn't end
  // the service.
  const server = createServer((request, response) =>
    answer(request, response, key).catch(error => refuse(response, 500, messageOf(error))),
  )
  // With port 0 the system picks a free one, so the address can be read only after this. A port
  // already in use rejects here.
  await once(server.listen(port, "127.0.0.1"), "listening")
  return {
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`,
    // `close` alone would only refuse new connections; those still open are cut as well.
    close() {
      server.close().closeAllConnections()
    },
  }
}

/**
 * Path, key and body are checked in this order, so no speech is made for a request that is
 * refused.
 */
async function answer(request: IncomingMessage, response: ServerResponse, key?: string): Promise<unknown> {
  if (request.method !== "POST" || request.url !== "/v1/audio/speech") return refuse(response, 404, "not found")
  if (key && request.headers.authorization !== `Bearer ${key}`) return refuse(response, 401, "wrong key")
  // A body that isn't JSON becomes null and then an empty record, which ends as a 400 and not as a
  // 500.
  const body = await json(request).catch(() => null)
  const { input, response_format: format = "mp3" } = isRecord(body) ? body : {}
  if (typeof input !== "string" || !input.trim() || (format !== "wav" && format !== "mp3")) {
    return refuse(response, 400, "input must be a text, response_format wav or mp3")
  }
  // Finished before the header is sent, so a failure here can still be answered with status 500.
  const sound = await speak(input, format)
  return response.writeHead(200, { "Content-Type": format === "wav" ? "audio/wav" : "audio/mpeg" }).end(sound)
}

const refuse = (response: ServerResponse, status: number, message: string) =>
  response.writeHead(status, { "Content-Type": "application/json" }).end(JSON.stringify({ error: { message } }))

const speak = (text: string, format: "wav" | "mp3") =>
  inTemporaryFolder(join(tmpdir(), "sorvane-speech-"), async folder => {
    const output = join(folder, "speech.wav")
    await createSystemTtsProvider({}).synthesizeOne({ text, output })
    // The voice writes a WAV in either case, and ffmpeg makes the MP3 beside it.
    if (format === "mp3") await run("ffmpeg", ["-v", "error", "-i", output, join(folder, "speech.mp3")])
    // Read whole while the temporary folder is in use, so the answer doesn't depend on its files.
    return readFile(join(folder, `speech.${format}`))
  })

export async function main(args: string[]): Promise<number> {
  const { values } = parseArgs({ args, options: { port: { type: "string", default: "8880" } } })
  const { baseUrl } = await startSpeechServer({ port: Number(values.port) })
  // `answer` looks at neither model nor voice; they only complete the settings.
  const openaiSpeech = { baseUrl, model: "system", voice: "auto", format: "wav" }
  console.log(
    `Settings for a work:\n${JSON.stringify({ tts: { engine: "openai-speech", openaiSpeech } })}\nCtrl-C stops it.`,
  )
  // The listening server keeps the process alive after this return.
  return 0
}
