// Installs or removes a model: node tools/run.mjs download-model kokoro [--delete]
import { messageOf } from "../base/common.ts"
import { type DownloadProgress, deleteModel, downloadModel } from "./store.ts"

const PROGRESS_EVERY_MS = 250

export async function main(args: string[]): Promise<number> {
  try {
    // The Set folds repeated words, so "kokoro kokoro" still names one model, while "kokoro other"
    // leaves a word in `others` and brings up the usage text. `--delete` is filtered out first and
    // may stand anywhere.
    const [id, ...others] = new Set(args.filter(arg => arg !== "--delete"))
    if (!id || id.startsWith("--") || others.length) {
      throw new Error("Usage: node tools/run.mjs download-model kokoro [--delete]")
    }
    const isRemoval = args.includes("--delete")
    await (isRemoval ? deleteModel(id) : download(id))
    console.log(`${isRemoval ? "Deleted" : "Installed"} ${id}`)
    return 0
  } catch (error) {
    console.error(messageOf(error))
    // 130 is the shell's convention for a command ended by SIGINT (128 + 2).
    return error instanceof Error && error.name === "AbortError" ? 130 : 1
  }
}

async function download(id: string): Promise<void> {
  const interruption = new AbortController()
  const interrupt = () => interruption.abort(new DOMException("Interrupted", "AbortError"))
  // Minus infinity lets the first report through the throttle.
  let shownAt = Number.NEGATIVE_INFINITY
  const onProgress = ({ downloadedBytes, sizeBytes }: DownloadProgress) => {
    // A report that reaches the full size is shown however recent the last one was, so the line
    // ends on the final count.
    if (downloadedBytes < sizeBytes && performance.now() - shownAt < PROGRESS_EVERY_MS) return
    shownAt = performance.now()
    process.stderr.write(`\rDownloading ${id}: ${downloadedBytes}/${sizeBytes} bytes`)
  }
  // While this listener is attached, Ctrl+C no longer ends the process by itself; it aborts the
  // download, and `finally` detaches it on either outcome.
  process.once("SIGINT", interrupt)
  try {
    await downloadModel(id, { signal: interruption.signal, onProgress })
    process.stderr.write("\n")
  } catch (error) {
    // The archive tool gets the interrupt too, and may report it first in its own words.
    throw interruption.signal.reason ?? error
  } finally {
    process.off("SIGINT", interrupt)
  }
}
