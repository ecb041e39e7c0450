// Updates from a folder on an HTTPS server: `latest.json` {version, file, size, sha512} names one installer beside it.
import { spawn } from "node:child_process"
import { createHash } from "node:crypto"
import { EventEmitter } from "node:events"
import { createWriteStream, readFileSync } from "node:fs"
import { mkdir, rename, rm } from "node:fs/promises"
import type { IncomingMessage } from "node:http"
import { Agent, get } from "node:https"
import { join } from "node:path"
import { json } from "node:stream/consumers"
import { pipeline } from "node:stream/promises"
import type { UpdateClient } from "../types.ts"

/**
 * Checks a feed for a release, downloads the installer it names and starts it, as three separate
 * steps that share two variables. A check fills `offered`; a download needs that and fills
 * `downloaded`; the installation needs `downloaded`. Size and digest from the feed are compared
 * with the bytes as they arrive, and the digest once more with the file on disk before it is run.
 */
type Release = { version: string; file: string; size: number; sha512: string }

interface UpdateClientOptions {
  feed: string
  allowRequest(url: string): boolean
  /** Where downloads are kept. */
  folder: string
  /** Of the running application. */
  version: string
  quit(): void
  agent?: Agent
}

/**
 * How long the connection may stay idle, not how long a whole download may take.
 */
const SILENCE_MS = 60_000

export function createUpdateClient(options: UpdateClientOptions): UpdateClient {
  const { feed, allowRequest, folder, agent = new Agent() } = options
  const events = new EventEmitter()
  let offered: Release | undefined
  let downloaded: Release | undefined

  function request(name: string, signal?: AbortSignal): Promise<IncomingMessage> {
    // Resolved like a relative link: a feed path of /app/ gives /app/latest.json, but /app gives
    // /latest.json.
    const url = new URL(name, feed).href
    return new Promise((resolve, reject) => {
      // Throwing inside the executor rejects the promise, so callers see a refusal like any failed
      // request.
      if (!allowRequest(url)) throw new Error("The request is not allowed now")
      const sent = get(url, { agent, signal, timeout: SILENCE_MS }, response => {
        if (response.statusCode === 200) resolve(response)
        else sent.destroy(new Error(`The feed answered ${response.statusCode}`))
      })
      sent.on("error", reject).on("timeout", () => sent.destroy(new Error("The feed does not answer")))
    })
  }

  async function download(release: Release, signal: AbortSignal): Promise<void> {
    const { file, size, sha512 } = release
    await rm(folder, { recursive: true, force: true })
    await mkdir(folder, { recursive: true, mode: 0o700 })
    const partial = join(folder, `${file}.part`)
    const hash = createHash("sha512")
    let received = 0
    async function* measured(chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        received += chunk.length
        // Ends the transfer at the first chunk beyond the announced size, before that chunk is
        // written.
        if (received > size) throw new Error("The update is larger than announced")
        hash.update(chunk)
        yield chunk
      }
    }
    try {
      // The owner's execute permission outlasts the rename; quitAndInstall starts the file
      // directly and needs it.
      await pipeline(await request(file, signal), measured, createWriteStream(partial, { mode: 0o700 }), { signal })
      if (received !== size || hash.digest("base64") !== sha512) throw new Error("The update has another digest")
      await rename(partial, join(folder, file))
    } finally {
      await rm(partial, { force: true })
    }
  }

  return Object.assign(events, {
    async checkForUpdates() {
      offered = undefined
      offered = checkedRelease(await json(await request("latest.json")))
      return { isUpdateAvailable: offered.version !== options.version, version: offered.version }
    },
    async downloadUpdate(signal: AbortSignal) {
      // Held locally, because another check may replace `offered` while the download runs.
      const release = offered
      if (!release) throw new Error("No update is offered")
      downloaded = undefined
      await download(release, signal)
      downloaded = release
      events.emit("update-downloaded", { version: release.version })
    },
    quitAndInstall() {
      if (!downloaded) throw new Error("No update is downloaded")
      const installer = join(folder, downloaded.file)
      // Days may have passed since it arrived.
      const digest = createHash("sha512").update(readFileSync(installer)).digest("base64")
      if (digest !== downloaded.sha512) throw new Error("The update has another digest")
      const child = spawn(installer, [], { detached: true, stdio: "ignore" })
      // The application quits only once the installer has started; if it cannot start, the
      // application stays and emits the error.
      child.once("spawn", options.quit).once("error", error => events.emit("error", error))
      child.unref()
    },
    closeConnections: () => agent.destroy(),
  })
}

function checkedRelease(value: unknown): Release {
  const { version, file, size, sha512 } = (value ?? {}) as Record<string, unknown>
  // No slash and no leading dot can pass, so the joined path stays inside the download folder.
  const isFile = typeof file === "string" && /^\w[\w.-]*$/.test(file) && Number.isSafeInteger(size)
  // A SHA-512 digest has 64 bytes: 63 make 84 base64 characters, the last makes 2 and the padding.
  const hasDigest = typeof sha512 === "string" && /^[A-Za-z0-9+/]{86}==$/.test(sha512)
  if (typeof version !== "string" || !isFile || !hasDigest) throw new Error("The feed names no complete update")
  return value as Release
}
