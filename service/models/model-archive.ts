// An archive is somebody else's file: its listing is judged before, and its tree after it is unpacked.
import { spawn } from "node:child_process"
import { lstat, readdir } from "node:fs/promises"
import { join, relative } from "node:path"
import type { ModelRecord } from "./model-manifest.ts"

/** Settles only when the tool has closed, so that nobody deletes a folder that it may still write into. */
export function runSystemTar(args: string[], { signal }: { signal?: AbortSignal } = {}): Promise<{ stdout: string }> {
  const tool = process.platform === "win32" ? "tar.exe" : "tar"
  return new Promise((resolve, reject) => {
    const child = spawn(tool, args, { stdio: ["ignore", "pipe", "pipe"], signal })
    const output = { stdout: "", stderr: "" }
    let failure: Error | undefined
    for (const stream of ["stdout", "stderr"] as const) {
      child[stream].setEncoding("utf8").on("data", text => {
        output[stream] += text
      })
    }
    // A failed start or an abort arrives here, possibly while the process is still running. It is
    // only remembered; the "close" handler rejects with it in preference to the exit code.
    child.on("error", error => {
      failure = error
    })
    child.on("close", code => {
      if (!failure && code === 0) resolve({ stdout: output.stdout })
      else reject(failure ?? new Error(`${tool} exited with ${code}: ${output.stderr.trim()}`))
    })
  })
}

export function validateArchiveListing(listing: string, root: string): void {
  const entries = listing.split(/\r?\n/).filter(Boolean)
  if (!entries.length) throw new Error("Model archive is empty")
  for (const entry of entries) {
    // "./kokoro/" and "kokoro" become the same path, because tar may list a folder either way.
    const path = entry.replace(/^\.\//, "").replace(/\/$/, "")
    // Refuses backslashes, absolute paths, drive letters, and "." or ".." as a whole segment:
    // "a/../b" fails, "a..b" passes.
    if (!path || /\\|^\/|^[a-z]:|(^|\/)\.\.?(\/|$)/i.test(path)) throw new Error(`Unsafe archive entry: ${entry}`)
    // The added slash matters: with root "kokoro", the entry "kokoro-old/x" is refused although it
    // begins with the same letters.
    if (path !== root && !path.startsWith(`${root}/`)) throw new Error(`Unexpected archive root: ${entry}`)
  }
}

/**
 * Walks the tree depth first and adds up files and bytes. Folders count for nothing themselves,
 * and `root` is passed along unchanged only to give errors a relative path.
 */
export async function measureTree(root: string, path = root): Promise<{ files: number; bytes: number }> {
  // lstat does not follow links, so a symbolic link is neither file nor directory here and is
  // refused.
  const found = await lstat(path)
  if (found.isFile()) return { files: 1, bytes: found.size }
  if (!found.isDirectory()) throw new Error(`Unsupported extracted entry: ${relative(root, path) || "."}`)
  const sum = { files: 0, bytes: 0 }
  for (const name of await readdir(path)) {
    const { files, bytes } = await measureTree(root, join(path, name))
    sum.files += files
    sum.bytes += bytes
  }
  return sum
}

export async function checkExtracted(root: string, model: ModelRecord): Promise<void> {
  const { extractedFileCount, unpackedSizeBytes, requiredFiles, requiredFileSizes = {} } = model
  // This walk is needed even when the record has no file count, since it is what refuses links and
  // other special entries.
  const { files, bytes } = await measureTree(root)
  if (extractedFileCount !== undefined && (files !== extractedFileCount || bytes !== unpackedSizeBytes)) {
    const expected = `${extractedFileCount} files/${unpackedSizeBytes} bytes`
    throw new Error(`Extracted model mismatch: expected ${expected}, received ${files} files/${bytes} bytes`)
  }
  // lstat rejects when the path is absent, which is the whole check for a required file at this
  // point.
  for (const path of Object.values(requiredFiles)) await lstat(join(root, path))
  for (const [path, size] of Object.entries(requiredFileSizes)) {
    if ((await lstat(join(root, path))).size !== size) {
      throw new Error(`Extracted model file has unexpected size: ${path}`)
    }
  }
}
