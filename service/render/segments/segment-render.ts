// Exports a film through the cache of its segments. Whenever the result might differ from a film drawn in one go, or
// anything fails, it gives up and says why, and the caller draws the whole film.
import { existsSync } from "node:fs"
import { mkdir, rm } from "node:fs/promises"
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { messageOf } from "../../base/common.ts"
import { publicDir } from "../../base/disk/paths.ts"
import { compositorEnv } from "../export/export-media.ts"
import { assertExportOutroHardCut, exportOutroIsolation } from "../export/export-outro.ts"
import { isElectronRenderer, rendererConcurrency } from "../renderer/electron-renderer.ts"
import { soundSource, trackName } from "./film-sound.ts"
import { rendererIdentity } from "./renderer-identity.ts"
import { cacheFile, freshEntries, pruneSegmentCache, type SessionEvidence, segmentCacheDir } from "./segment-cache.ts"
import { type FilmReport, makeFilm } from "./segment-film.ts"
import { planSegments, sceneScans, segmentKeys } from "./segment-plan.ts"
import type { FilmRender, SegmentSession } from "./segment-run.ts"
import { type SegmentStills, segmentStills } from "./segment-stills.ts"

export { pruneSegmentCache } from "./segment-cache.ts"

/**
 * What stays the same for all attempts at one export. The plan is made from it once, while scans
 * and keys are taken again for each attempt.
 */
export type SegmentRenderOptions = Pick<
  FilmRender,
  "composition" | "chromiumOptions" | "renderMedia" | "renderOutro"
> & {
  /** Its outro is cut hard. A scene that is blocked in it meanwhile is drawn as such in the next attempt. */
  project: VideoProject
  jobId: string
  brandOutroRender?: BrandOutroRender
  /**
   * Encoder settings. They enter the keys, so other settings find none of the segments stored
   * under these.
   */
  video?: FilmRender["video"]
  /** The film gets its sound afterwards. */
  soundtrack?: boolean
  /**
   * The folder that the scenes' files are read from; the usual public folder if it is not given.
   */
  publicRoot?: string
  /**
   * Needed with the Electron renderer, where its absence turns the cache off, and ignored with any
   * other.
   */
  openSegmentSession?: () => Promise<SegmentSession>
  env?: NodeJS.ProcessEnv
  /** Neighbouring segments are drawn in one go. */
  merge?: boolean
}

type RenderCall = Pick<FilmRender, "session" | "shared" | "stills"> & {
  output: string
  onProgress?: (ratio: number, message: string) => void
  /** Called when all is drawn and heard, while the film is still being joined. */
  onDrawn?: () => void
}

type Evidence = SessionEvidence | null | undefined

/**
 * Errors with these codes are passed on to the caller. They do not lead to a fallback that draws
 * the whole film.
 */
const STOPS = ["CODE_SCENE_TIMEOUT", "SCENE_RENDER_STALLED", "SCENE_RENDER_TIMEOUT"]

/**
 * Decides whether the film can go through the cache and returns the handle for doing so. The
 * functions inside share the scans, the renderer's identity and the fallback reason; once a reason
 * is set, rendering and stills are refused. The caller renders, closes its sessions and then calls
 * settle.
 */
export async function prepareSegmentRender(options: SegmentRenderOptions) {
  const { project, composition, jobId, brandOutroRender = {}, video = {}, chromiumOptions } = options
  const { publicRoot = publicDir(), renderMedia, renderOutro, openSegmentSession } = options
  const { env = process.env, merge = true, soundtrack = false } = options
  const openSession = isElectronRenderer(env) ? openSegmentSession : undefined
  const film = { project, composition, brandOutroRender, video, chromiumOptions, renderMedia, renderOutro }
  const plan = planSegments(project)
  const fresh = freshEntries()
  const sessionEvidence: SessionEvidence[] = []
  // Handed to makeFilm, which fills it in. All segments count as missing at first, so a film that
  // never gets that far reports no hits.
  const report: FilmReport = {
    hits: 0,
    misses: plan.segments.length,
    renderSeconds: 0,
    concatSeconds: 0,
    isolatedOutro: { ...exportOutroIsolation(project), rendered: false },
    audio: null,
    rendered: [],
  }
  let scans = await sceneScans(project, publicRoot)
  let identity = ""
  let framesToRender = 0

  const unkeyable = () => [...scans.values()].find(scan => scan.unkeyable)
  // Reads the scans and the identity as they are at the time of the call, so the identity must be
  // set before. Segments are silent, since the sound is a track of its own.
  const keys = () => {
    const render = { codec: "h264", ...video, chromiumOptions: chromiumOptions ?? null, muted: true }
    return segmentKeys(project, plan, { jobId, publicRoot, brandOutroRender, render, identity, scans })
  }

  // Gives the reason against using the cache, or undefined. The identity and the keys come last,
  // so that they are not worked out for a film that is refused anyway.
  const prepare = async (): Promise<string | undefined> => {
    if (env.PXN_SEGMENT_CACHE === "0") return "PXN_SEGMENT_CACHE=0：已关闭分段缓存，整片渲染"
    if (isElectronRenderer(env) && !openSession) return "Electron 分段渲染缺少独立会话工厂，整片渲染"
    // If this throws, the catch below turns the error into the fallback reason.
    assertExportOutroHardCut(project)
    if (project.brandOutro && !renderOutro) return "品牌片尾需要独立 renderOutro 会话，禁止正文会话渲染片尾"
    if (plan.reason) return plan.reason
    const { durationInFrames } = composition
    if (plan.total !== durationInFrames) return `分段总帧数 ${plan.total} 与合成时长 ${durationInFrames} 不符`
    const scan = unkeyable()
    if (scan) return `幕 ${scan.sceneId} 的代码直接调用 staticFile 读取文件，读到的文件无法纳入缓存键，整片渲染`
    identity = await rendererIdentity(env)
    const names = await keys()
    // An estimate from the files' presence alone, not their soundness. If just a segment from 30
    // to 42 is absent, 12 frames are left to render.
    for (const { index, start, end } of plan.segments) {
      if (!existsSync(cacheFile(names[index]))) framesToRender += end - start
    }
    return undefined
  }
  let fallbackReason = await prepare().catch(error => `无法规划分段渲染，整片渲染：${shortened(error)}`)

  // True means that the output is complete, false that the caller has to draw the whole film. A
  // stop is thrown.
  const render = async (call: RenderCall): Promise<boolean> => {
    const { session, shared, stills, output, onProgress = () => {}, onDrawn } = call
    if (fallbackReason !== undefined) return false
    const concurrency = rendererConcurrency(shared.concurrency, env)
    // After a cancellation any error counts as a stop, whatever its code, because the failure may
    // merely follow from it.
    let isCancelled = false
    const onCancel = () => {
      isCancelled = true
    }
    const isStop = (error: unknown) => isCancelled || STOPS.includes((error as { code?: string } | null)?.code ?? "")
    try {
      await mkdir(segmentCacheDir(), { recursive: true })
      // A scene may have been blocked since the last scan, which changes both the keys and the
      // sound.
      scans = await sceneScans(project, publicRoot)
      const scan = unkeyable()
      if (scan) {
        fallbackReason = `幕 ${scan.sceneId} 的素材无法可靠纳入缓存键，整片渲染`
        return false
      }
      const source = audio() ? soundSource(project, scans) : null
      const input = { project, brandOutroRender }
      const sound = { film: input, scans, total: plan.total, identity, publicRoot, jobId }
      await makeFilm({
        film: { ...film, session, shared: { ...shared, concurrency }, stills, onCancel },
        plan,
        keys: await keys(),
        track: source && { source, name: await trackName({ ...sound, source }) },
        scans,
        publicRoot,
        merge,
        openSession,
        fresh,
        report,
        output,
        onProgress,
        onDrawn,
        isStop,
        env: compositorEnv(env),
        workers: openSession ? Number(concurrency) : 1,
        onEvidence: evidence => sessionEvidence.push(evidence),
      })
      return true
    } catch (error) {
      // A stop must leave before the fallback is recorded, or the caller would start a whole film
      // that nobody waits for.
      if (isStop(error)) throw error
      // No partial output may remain where the caller is about to draw the whole film.
      await rm(output, { force: true })
      fallbackReason = `分段渲染失败，已回退整片渲染：${shortened(error)}`
      return false
    }
  }

  /** Whether the film has sound of its own, as it stands now. */
  const audio = () => !soundtrack && soundSource(project, scans) !== null

  return {
    // A getter, because a failed render turns it to false later; a copied value would go stale.
    get enabled() {
      return fallbackReason === undefined
    },
    get framesToRender() {
      return framesToRender
    },
    sessionEvidence,
    audio,
    render,
    /** The stored stills of the film as it stands now; null when its frames have no keys. */
    async stills(): Promise<SegmentStills | null> {
      return fallbackReason === undefined ? segmentStills(project, plan, await keys(), fresh) : null
    },
    /** Once every session is closed, with what the caller's have told. */
    async settle(evidence: Evidence | readonly Evidence[] = []) {
      // The caller may pass one piece of evidence, a list or nothing. The set drops any that is
      // also among those collected during rendering.
      const all = new Set([evidence, sessionEvidence].flat().filter(one => one != null))
      await fresh.settle(project, all)
      // Runs after the new entries are settled. The film is finished by now, so a failure to tidy
      // the store is ignored.
      await pruneSegmentCache().catch(() => {})
    },
    report() {
      return {
        enabled: fallbackReason === undefined,
        ...(fallbackReason !== undefined && { fallbackReason }),
        segments: plan.segments.length,
        ...report,
      }
    },
  }
}

/**
 * Keeps a long error, such as an encoder's output, from filling the reason that is shown.
 */
const shortened = (error: unknown) => messageOf(error).slice(0, 300)
