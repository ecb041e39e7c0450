// How an agent or the command line shows a work to the user at a second.
import { realpath } from "node:fs/promises"
import { thousandths } from "../../contracts/thousandths.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import { readWorkbenchEndpoint } from "../base/workbench-endpoint.ts"
import { findExistingPreviewWork, jobSourceCandidates } from "../workspace/jobs/job-identity.ts"
import { LATEST_SECOND, NOTE_ID_PATTERN, validatePreviewOpen } from "./preview-request.ts"

type OpenAction =
  | { kind: "url"; url: string }
  | { kind: "deeplink"; url: string; app: "Sorvane"; registered: boolean; appPath?: string; command?: string[] }
  | { kind: "app"; app: "Sorvane" }

export type PlayLink = { jobId: string; url: string | null; open: OpenAction | null; hint: string }

type PlayLinkOptions = {
  note?: string | null
  /** The source that the work was opened from in place. */
  path?: string | null
  appBundle?: string | null
}

const PLAYS_HERE = "本机现场逐帧播放，可马上换配色、开关配音、调节奏。"

export async function livePlayLink(
  jobId: string,
  title?: string | null,
  seconds?: unknown,
  { note, path, appBundle = currentAppBundle() }: PlayLinkOptions = {},
): Promise<PlayLink> {
  const query = linkQuery(jobId, seconds, { note, path })
  const inBrowser = (origin: string, hint: string): PlayLink => {
    const url = `${origin}/${query}`
    return { jobId, url, open: { kind: "url", url }, hint }
  }
  const withoutAddress = (open: OpenAction | null, hint: string): PlayLink => ({ jobId, url: null, open, hint })

  if (process.env.SORVANE_CLI === "1") {
    const origin = cliWorkbenchOrigin()
    if (origin) return inBrowser(origin, "在浏览器工作台打开作品并从改动秒播放。")
    return withoutAddress(null, "CLI 播放服务地址不可用，请重新启动 sorvane mcp 后再打开预览。")
  }

  const endpoint = await readWorkbenchEndpoint()
  if (endpoint && "port" in endpoint) return inBrowser(`http://127.0.0.1:${endpoint.port}`, PLAYS_HERE)

  const url = `sorvane://open${query}`
  const inThisCopy = appBundle ? { appPath: appBundle, command: ["open", "-a", appBundle, url] } : {}
  const open: OpenAction = { kind: "deeplink", url, app: "Sorvane", registered: endpoint !== null, ...inThisCopy }
  if (endpoint) return { jobId, url, open, hint: PLAYS_HERE }
  if (appBundle) return withoutAddress(open, "执行 open.command 在这份 Sorvane 里打开作品并播放。")
  if (path) return withoutAddress(open, "打开 open.url，在澄幕里原地打开工程并跳到改动秒。")
  return withoutAddress({ kind: "app", app: "Sorvane" }, `在 Sorvane 里打开作品「${title ?? jobId}」，点"即时播放"`)
}

export function linkQuery(jobId: string, seconds: unknown, { note: noteId, path }: PlayLinkOptions): string {
  const t = deepLinkSeconds(seconds)
  const note = typeof noteId === "string" && NOTE_ID_PATTERN.test(noteId) ? noteId : undefined
  const work = path
    ? `?path=${encodeURIComponent(validatePreviewOpen({ path, t, note }).path)}`
    : `?job=${encodeURIComponent(jobId)}&live=1`
  return `${work}${t ? `&t=${t}` : ""}${note ? `&note=${encodeURIComponent(note)}` : ""}`
}

/** A second as links carry it: a plain decimal of at most three places. */
export function deepLinkSeconds(seconds: unknown): string | undefined {
  const isUsable = typeof seconds === "number" && seconds >= 0 && seconds <= LATEST_SECOND
  return isUsable ? String(thousandths(seconds)) : undefined
}

/** The workbench that the command line has started. A link never guesses a port. */
export function cliWorkbenchOrigin(): string | null {
  const address = process.env.SORVANE_CLI_ORIGIN ?? ""
  if (!URL.canParse(address)) return null
  const { protocol, hostname, username, password, port, pathname, search, hash, origin } = new URL(address)
  const isBare = !username && !password && pathname === "/" && !search && !hash
  return protocol === "http:" && hostname === "127.0.0.1" && port !== "0" && isBare ? origin : null
}

export function currentAppBundle(): string | undefined {
  return process.env.SORVANE_APP_BUNDLE || undefined
}

/** The source that a work was opened from in place; nothing for works the system owns and for copied sources. */
export function previewSourcePath({ sourceVideo, sourceHtml, externalSource }: Partial<JobRecord>): string | undefined {
  if (sourceVideo?.path) return sourceVideo.path
  if (sourceHtml) return sourceHtml.mode === "copied" ? undefined : sourceHtml.path
  return externalSource && externalSource.mode !== "copied" ? externalSource.dir : undefined
}

/** The same, but only when opening that path leads to this very work and not to a twin. */
export async function previewSourcePathForJob(job: Partial<JobRecord>): Promise<string | undefined> {
  try {
    const path = previewSourcePath(job)
    const [source] = jobSourceCandidates(job, "preview-identity")
    if (!path || !source) return undefined
    const opened = await findExistingPreviewWork(await realpath(source))
    return opened && opened.id === job.id ? path : undefined
  } catch {
    // The link then names the work by its id.
    return undefined
  }
}
