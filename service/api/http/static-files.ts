// The pages and what they load by plain paths, each from its own folder and nothing beside it.
import { readFile, realpath } from "node:fs/promises"
import { basename, dirname, join, relative } from "node:path"
import type { FastifyReply, FastifyRequest } from "fastify"
import { BROWSER_SHARED_FILES } from "../../../contracts/app-constants.ts"
import languages from "../../../web/locales/index.json"
import { assetFile } from "../../assets/library/asset-library.ts"
import { safeId } from "../../base/disk/ids.ts"
import { isFile } from "../../base/disk/is-file.ts"
import { isPathInside, workspacePath } from "../../base/disk/mcp-paths.ts"
import { appDir, publicDir } from "../../base/disk/paths.ts"
import { getJob, jobPath } from "../../workspace/jobs/job-store.ts"
import { WORKSPACE_FILE_POLICY } from "./local-origin.ts"

/** What a page may have of a work's folder; the text of its source has a route of its own. */
const WORK_FILES = new Set([
  "preview.mp4",
  "share.png",
  "cover.jpg",
  "captions.srt",
  "script.md",
  "report.json",
  "storyboard.json",
  "project.json",
])

type FileHandler = (request: FastifyRequest, reply: FastifyReply) => unknown
type Params = Record<string, string>

const paramsOf = (request: FastifyRequest) => request.params as Params
const notFound = (reply: FastifyReply) => reply.code(404).send()

/** Folders are looked up for every file: the workspace can change while the server runs. */
const fromFolder =
  (folder: () => string, isServed: (path: string) => boolean = () => true): FileHandler =>
  (request, reply) => {
    const path = paramsOf(request)["*"]
    return isServed(path) ? sendFrom(folder(), path, reply) : notFound(reply)
  }

/** A link inside a served folder cannot lead out of it. */
async function sendFrom(folder: string, path: string, reply: FastifyReply) {
  const root = await realpath(folder).catch(() => null)
  const file = root && (await realpath(join(root, path)).catch(() => null))
  if (!file || !isPathInside(root, file)) return reply.callNotFound()
  return reply.sendFile(relative(root, file), root)
}

const PAGE_FONT = "noto-sans-latin.woff2"
const PAGE_FILE = /^[\w-]+\.(html|js|css|ico|json|svg|png)$/

/** Built scripts stand apart from the files that are served as they were written. */
async function sendPage(name: string, reply: FastifyReply) {
  if (!PAGE_FILE.test(name)) return reply.callNotFound()
  const folders = [join(appDir(), "dist", "web"), join(appDir(), "web")]
  const found = await Promise.all(folders.map(folder => realpath(join(folder, name)).catch(() => null)))
  return sendFrom(folders[found[0] ? 0 : 1], name, reply)
}

/** A dictionary that nobody has translated yet is empty, not an error in the console of every page. */
async function sendTexts(request: FastifyRequest, reply: FastifyReply) {
  const [folder, path] = [join(appDir(), "web", "locales"), paramsOf(request)["*"]]
  const isDictionary = languages.locales.some(({ code }) =>
    languages.namespaces.some(name => path === `${code}/${name}.json`),
  )
  return isDictionary && !(await isFile(join(folder, path))) ? reply.send({}) : sendFrom(folder, path, reply)
}

async function sendSource(request: FastifyRequest, reply: FastifyReply) {
  const { id } = paramsOf(request)
  await getJob(id)
  const text = await readFile(await workspacePath(`jobs/${id}/source.txt`))
  return reply.type("text/plain; charset=utf-8").send(text)
}

function sendFrame(request: FastifyRequest, reply: FastifyReply) {
  const { id, name } = paramsOf(request)
  return /^scene-\d{2,3}\.jpg$/.test(name) ? sendFrom(join(jobPath(id), "frames"), name, reply) : notFound(reply)
}

function sendWorkFile(request: FastifyRequest, reply: FastifyReply) {
  const { id, file } = paramsOf(request)
  return WORK_FILES.has(file) ? sendFrom(jobPath(safeId(id)), file, reply) : notFound(reply)
}

async function sendAsset(request: FastifyRequest, reply: FastifyReply) {
  const file = await assetFile(paramsOf(request).id)
  return sendFrom(dirname(file), basename(file), reply)
}

const isSharedModule = (path: string) => (BROWSER_SHARED_FILES as readonly string[]).includes(path)
const ofWorkspace =
  (handler: FileHandler): FileHandler =>
  (request, reply) =>
    handler(request, reply.header("Content-Security-Policy", WORKSPACE_FILE_POLICY))
const inPublic = (name: string) => ofWorkspace(fromFolder(() => join(publicDir(), name)))

/** By path; all answer GET. */
export const fileRoutes: Readonly<Record<string, FileHandler>> = {
  "/jobs/:id/source.txt": ofWorkspace(sendSource),
  "/jobs/:id/:file": ofWorkspace(sendWorkFile),
  "/jobs/:id/frames/:name": ofWorkspace(sendFrame),
  "/": (_, reply) => sendPage("index.html", reply),
  "/:name": (request, reply) => sendPage(paramsOf(request).name, reply),
  "/fonts/noto-sans-latin.woff2": (_, reply) => sendFrom(join(appDir(), "public", "fonts"), PAGE_FONT, reply),
  "/locales/*": sendTexts,
  "/help/*": fromFolder(() => join(appDir(), "help")),
  "/shared/browser/*": fromFolder(() => join(appDir(), "dist", "shared", "browser"), isSharedModule),
  "/music/library/*": fromFolder(() => join(appDir(), "public", "music", "library")),
  "/samples/covers/*": fromFolder(() => join(appDir(), "templates", "samples", "covers")),
  "/asset-files/:id": ofWorkspace(sendAsset),
  "/music/*": inPublic("music"),
  "/voices/*": inPublic("voices"),
  "/assets/*": inPublic("assets"),
  "/library/*": inPublic("library"),
}
