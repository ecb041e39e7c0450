// Files to and from an agent that does not share the application's file system.
import { createHash, randomUUID } from "node:crypto"
import { lstat, mkdir, open, readdir, realpath, rename, rm, stat } from "node:fs/promises"
import type { IncomingMessage, ServerResponse } from "node:http"
import { dirname, join, relative, sep } from "node:path"
import { pipeline } from "node:stream/promises"
import { codeOf, failure, refusal } from "../../../contracts/failure.ts"
import { isPathBelow, workspacePath } from "../../base/disk/mcp-paths.ts"
import { workspaceDir } from "../../base/disk/paths.ts"
import { answerJson, noSuchEndpoint, wrongMethod } from "./host-answer.ts"

export const MCP_UPLOAD_DIR = ".agent-files"
export const MAX_UPLOAD_BYTES = 200 * 1024 * 1024
export const MAX_LIST_FILES = 2000
/**
 * The top folders that an agent may list and read. The workspace itself can be listed too, but
 * shows only these.
 */
export const EXPOSED_WORKSPACE_DIRS = [
  ...["jobs", "public", "inbox", "templates", "assets", "briefs", "works"],
  ...[MCP_UPLOAD_DIR, ".preview-frames", ".preview-scene"],
]

/** The members of tool results that name files and folders of the workspace. A client fetches what they name. */
export const MCP_ARTIFACT_FIELDS = {
  files: [
    ...["framePath", "contactSheet", "mp4Path", "brief", "reportPath", "storyboard", "source", "artifacts.*"],
    ...["editable.storyboard", "editable.timeline", "editable.review"],
  ],
  dirs: ["codeDir", "directory", "editable.scenesDir"],
}

const SKIPPED = ["node_modules", ".DS_Store"]

const notExposed = () => failure("PATH_NOT_EXPOSED", { status: 403 })
const tooLarge = () => failure("UPLOAD_TOO_LARGE", { status: 413 })

/**
 * The workspace is created first, because resolving its real path later fails while it is missing.
 * A PUT goes to the upload whatever its path, and uploadPath turns down those of another form.
 */
export async function serveWorkspaceFiles(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
  await mkdir(workspaceDir(), { recursive: true })
  if (request.method === "PUT") return answerJson(response, 201, await upload(request, url))
  if (request.method !== "GET") throw wrongMethod()
  const path = url.searchParams.get("path") ?? ""
  if (url.pathname === "/sorvane/files") return answerJson(response, 200, await listWorkspaceFiles(path))
  if (url.pathname === "/sorvane/files/raw") return download(path, response)
  throw noSuchEndpoint()
}

/**
 * Expects a decoded path. A segment that is empty, a dot, two dots or a drive such as C: is
 * refused, so a//b fails and a/b.txt passes.
 */
export function safeUploadPath(path: string): boolean {
  if (path.length > 512 || /[\\\0]/.test(path)) return false
  return path.split("/").every(segment => !/^(?:\.{0,2}|[a-zA-Z]:)$/.test(segment))
}

function uploadPath({ pathname }: URL): string | undefined {
  // The digest in the address only names a folder and may be short; the content is checked against
  // the header instead. A file a.txt under 0123456789abcdef lands in
  // .agent-files/0123456789abcdef/a.txt.
  const [, digest, rest] = /^\/sorvane\/files\/([a-f0-9]{16,64})\/(.+)$/.exec(pathname) ?? []
  try {
    // Decoding must come before the check, or an encoded slash or backslash would slip past it. A
    // broken escape throws and ends as undefined.
    const name = decodeURIComponent(rest ?? "")
    return safeUploadPath(name) ? `${MCP_UPLOAD_DIR}/${digest}/${name}` : undefined
  } catch {
    return undefined
  }
}

async function upload(request: IncomingMessage, url: URL): Promise<{ path: string; size: number }> {
  const path = uploadPath(url)
  // A missing header becomes the text "undefined", which the pattern below refuses.
  const digest = String(request.headers["x-sorvane-sha256"])
  if (!path || !/^[a-f0-9]{64}$/.test(digest)) throw failure("UPLOAD_INVALID", { status: 400 })
  // Spares reading a body that admits to being too large. Without the header the comparison is
  // with NaN and false, and receive counts the bytes instead.
  if (Number(request.headers["content-length"]) > MAX_UPLOAD_BYTES) throw tooLarge()

  const target = await workspacePath(path, { mustExist: false })
  // A link among the uploads must not turn one into a write to a work.
  if (!isPathBelow(join(await realpath(workspaceDir()), MCP_UPLOAD_DIR), target)) throw notExposed()
  await mkdir(dirname(target), { recursive: true })
  // The folder exists by now, so it is checked once more, this time as a path that must exist,
  // before anything is written into it.
  await workspacePath(dirname(target))
  // Lies beside the target, so the rename stays within one file system. The target keeps its old
  // content until the digest has matched.
  const temporary = `${target}.${randomUUID()}.part`
  try {
    const { size, sha256 } = await receive(request, temporary)
    if (sha256 !== digest) throw failure("UPLOAD_HASH_MISMATCH", { status: 400 })
    await rename(temporary, target)
    return { path, size }
  } finally {
    await rm(temporary, { force: true })
  }
}

async function receive(request: IncomingMessage, file: string) {
  const hash = createHash("sha256")
  const handle = await open(file, "wx")
  let size = 0
  try {
    // The connection must outlive a refusal, which still has to be sent over it.
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      size += chunk.length
      // Counted before the chunk is written, so the file on disk does not grow past the limit.
      if (size > MAX_UPLOAD_BYTES) throw tooLarge()
      hash.update(chunk)
      await handle.appendFile(chunk)
    }
  } finally {
    // Closed on failure too, and before upload renames or removes the file.
    await handle.close()
  }
  return { size, sha256: hash.digest("hex") }
}

/**
 * Clients get forward slashes on every platform.
 */
const nameBelow = (root: string, file: string) => relative(root, file).split(sep).join("/")

/**
 * The folder is judged by the path that workspacePath returns, not by the requested text: a link
 * jobs/private that leads to private/c is refused.
 */
export async function exposedWorkspacePath(requested: string): Promise<string> {
  const file = await workspacePath(requested)
  const [first] = nameBelow(await realpath(workspaceDir()), file).split("/")
  // There is no first name when the workspace itself is asked for. That passes, and walk does the
  // narrowing.
  if (first && !EXPOSED_WORKSPACE_DIRS.includes(first)) throw notExposed()
  return file
}

type FileListing = { kind: "file" | "dir"; root: string; files: ListedFile[] }
type ListedFile = { path: string; size: number; mtimeMs: number }

export async function listWorkspaceFiles(requested: string): Promise<FileListing> {
  const start = await exposedWorkspacePath(requested)
  const workspace = await realpath(workspaceDir())
  const files: ListedFile[] = []

  async function add(file: string): Promise<void> {
    // A listing that is too long fails instead of being cut short: the 2000th file is added, the
    // 2001st throws.
    if (files.length >= MAX_LIST_FILES) {
      throw failure("TOO_MANY_FILES", { status: 413, params: { limit: MAX_LIST_FILES } })
    }
    const { size, mtimeMs } = await lstat(file)
    files.push({ path: nameBelow(workspace, file), size, mtimeMs: Math.round(mtimeMs) })
  }

  async function walk(folder: string): Promise<void> {
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      // The list of open folders counts only at the top, where loose files are left out as well;
      // further down everything is open but the skipped names.
      const isOpen = folder !== workspace || (entry.isDirectory() && EXPOSED_WORKSPACE_DIRS.includes(entry.name))
      if (!isOpen || SKIPPED.includes(entry.name)) continue
      // Links are neither directory nor file to these entries, so the walk does not follow them.
      // What vanishes meanwhile is passed over, while other errors end the listing.
      if (entry.isDirectory()) await walk(join(folder, entry.name)).catch(unlessGone)
      else if (entry.isFile()) await add(join(folder, entry.name)).catch(unlessGone)
    }
  }

  const found = await stat(start)
  if (found.isFile()) await add(start)
  else if (found.isDirectory()) await walk(start)
  else throw refusal("FILE_OR_FOLDER_REQUIRED", { code: "NOT_A_FILE" })
  return { kind: found.isFile() ? "file" : "dir", root: nameBelow(workspace, start), files }
}

/** Locks and temporary files come and go while a work is produced. */
function unlessGone(error: unknown): void {
  if (codeOf(error) !== "ENOENT") throw error
}

async function download(requested: string, response: ServerResponse): Promise<void> {
  const file = await exposedWorkspacePath(requested)
  if (!(await stat(file)).isFile()) throw refusal("DOWNLOAD_NOT_FILE", { code: "NOT_A_FILE" })
  const handle = await open(file)
  try {
    // Of the file that is open: its name may be another's by now.
    const { size, mtimeMs } = await handle.stat()
    response.writeHead(200, {
      "content-type": "application/octet-stream",
      "content-length": size,
      "x-sorvane-mtime": Math.round(mtimeMs),
      "cache-control": "no-store",
    })
    // The end is inclusive: 5 bytes are read from 0 to 4, and a file that grows meanwhile still
    // sends no more than the announced length. An empty file would give -1, which is no valid
    // offset.
    await pipeline(handle.createReadStream({ autoClose: false, end: Math.max(0, size - 1) }), response)
  } finally {
    await handle.close()
  }
}
