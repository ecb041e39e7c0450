// An archive over HTTP into a partial file, from where the last attempt ended.
import { open, rm, stat } from "node:fs/promises"
import { unlessMissing } from "../base/disk/unless-missing.ts"

export interface DownloadProgress {
  downloadedBytes: number
  sizeBytes: number
  speedBytesPerSecond: number | null
  remainingSeconds: number | null
}

interface Transfer {
  url: string
  file: string
  sizeBytes: number
  signal?: AbortSignal
  onProgress?: (progress: DownloadProgress) => void
  fetchImpl?: typeof fetch
  /** Before what has arrived is given up. */
  beforeRestart: () => Promise<void>
}

/**
 * Rethrows the caller's own reason when it is an Error, so a custom message survives; any other
 * reason becomes a standard AbortError.
 */
export function stopIfAborted(signal?: AbortSignal): void {
  if (!signal?.aborted) return
  throw signal.reason instanceof Error ? signal.reason : new DOMException("The operation was aborted", "AbortError")
}

/** 0 for a file that is not there. */
export const sizeOf = async (file: string) => (await unlessMissing(stat(file)))?.size ?? 0

/**
 * Resumes at the end of the partial file, and falls back to a full download when the server will
 * not continue from there. The caller still has to check the digest, because only sizes are
 * compared here.
 */
export async function transfer(job: Transfer): Promise<void> {
  const { file, sizeBytes, beforeRestart } = job
  // A file longer than the expected size cannot be the beginning of the archive, so the download
  // starts from 0.
  if ((await sizeOf(file)) > sizeBytes) await rm(file)
  const start = await sizeOf(file)
  const response = await request(job, start)
  // 416 means that the server has no bytes from `start` on. That is expected when the file is
  // already complete; otherwise the partial file is dropped and the whole requested once more.
  if (response.status !== 416 || start === 0) return receive(job, response, start)
  await response.body?.cancel()
  if (start === sizeBytes) return
  await beforeRestart()
  await rm(file)
  await receive(job, await request(job, 0), 0)
}

function request(job: Transfer, start: number): Promise<Response> {
  const { url, signal, fetchImpl = fetch } = job
  stopIfAborted(signal)
  // Reports the resumed bytes before the server answers. Nothing has been fetched yet, so the
  // speed is null.
  if (start > 0) meter(job, start)(start)
  // "identity" asks for the body uncompressed, so that lengths and range offsets count the same
  // bytes as the file on disk.
  const headers = { "Accept-Encoding": "identity", ...(start > 0 && { Range: `bytes=${start}-` }) }
  return fetchImpl(url, { headers, redirect: "follow", signal })
}

async function receive(job: Transfer, response: Response, asked: number): Promise<void> {
  const { file, sizeBytes, signal } = job
  // Only 206 continues the file. A 200 carries the body from byte 0 even if a range was asked for,
  // so the file is then opened with "w" and overwritten.
  const start = response.status === 206 ? asked : 0
  try {
    checkAnswer(response, start, sizeBytes)
    // This runs before the file is opened, so a refusal here leaves the partial file as it was.
    if (start < asked) await job.beforeRestart()
  } catch (error) {
    await response.body?.cancel()
    throw error
  }
  const report = meter(job, start)
  const target = await open(file, start ? "a" : "w")
  let present = start
  try {
    for await (const chunk of response.body as AsyncIterable<Uint8Array>) {
      stopIfAborted(signal)
      // Checked before writing, so the file does not grow past the expected size.
      if (present + chunk.length > sizeBytes) throw new Error(`Downloaded file exceeds expected size ${sizeBytes}`)
      // A write may take only part of the chunk; the loop goes on from the first byte not yet
      // written.
      for (let written = 0; written < chunk.length; ) {
        const { bytesWritten } = await target.write(chunk, written)
        if (!bytesWritten) throw new Error("Unable to write model download")
        written += bytesWritten
      }
      present += chunk.length
      report(present)
    }
  } finally {
    await target.close()
  }
  // The partial file stays on disk after this error, and a later attempt can resume from it.
  if (present !== sizeBytes) {
    throw new Error(`Incomplete HTTP range: expected ${sizeBytes - start} bytes, received ${present - start}`)
  }
  const size = await sizeOf(file)
  if (size !== sizeBytes) throw new Error(`Incomplete model download: expected ${sizeBytes} bytes, received ${size}`)
}

function checkAnswer({ status, headers, body }: Response, start: number, size: number): void {
  if (status < 200 || status > 299 || !body) throw new Error(`Model download failed with HTTP ${status}`)
  if (status !== 200 && status !== 206) throw new Error(`Unexpected HTTP status ${status}`)
  const range = headers.get("content-range")
  const given = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(range ?? "")?.slice(1)
  // With start 500 and size 2000 the header must read "bytes 500-1999/2000". A missing or
  // malformed one gives "undefined", which never matches.
  if (status === 206 && String(given?.map(Number)) !== String([start, size - 1, size])) {
    throw new Error(`Invalid Content-Range: ${range ?? "(missing)"}`)
  }
  const length = headers.get("content-length")
  // The header may be absent, as in a chunked answer; the byte count in `receive` then decides.
  if (length !== null && Number(length) !== size - start) {
    throw new Error(`Invalid Content-Length: expected ${size - start}, received ${length}`)
  }
}

function meter({ sizeBytes, onProgress }: Transfer, start: number) {
  const startedAt = performance.now()
  return (downloadedBytes: number) => {
    const seconds = (performance.now() - startedAt) / 1000
    // Resumed bytes do not count as speed: from 500 to 1500 in 2 seconds is 500 bytes per second,
    // and a size of 2000 then leaves 1 second.
    const speed = downloadedBytes > start && seconds > 0 ? (downloadedBytes - start) / seconds : null
    const remainingSeconds = downloadedBytes >= sizeBytes ? 0 : speed && (sizeBytes - downloadedBytes) / speed
    onProgress?.({ downloadedBytes, sizeBytes, speedBytesPerSecond: speed, remainingSeconds })
  }
}
