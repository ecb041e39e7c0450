// A scene that compiles can still fail when it runs: each one is drawn once, at its middle frame, right after a compile.
// One frame proves only what it executed.
import { mkdir, mkdtemp, readFile, rename, rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { TimedScene, VideoProject } from "../../contracts/project.ts"
import type { BrowserLog } from "../render/electron-renderer.ts"
import { contentFingerprint } from "../workspace/common.ts"
import { appDir } from "../workspace/paths.ts"
import { type CheckedCode, type RuntimeFinding, runtimeFinding } from "./runtime-finding.ts"
import { isSceneCode } from "./scene-code.ts"
import type { RenderSession, SceneEvidence } from "./scene-runner.ts"
import type { SmokeBrowser, SmokeLease } from "./scene-smoke-browser.ts"

export { sceneCodeOriginalPosition } from "./source-position.ts"
export type { RuntimeFinding }

export type CheckedScene = {
  sceneId: string
  module: string | null
  /**
   * Counted from the scene's own start, not the film's.
   */
  frame: number
  ok: boolean
  /**
   * Also true for a result from the cache; stays false when the code is missing or the
   * infrastructure failed.
   */
  executed: boolean
  cached?: true
  /** Why the scene could not be checked. */
  error?: { code: string; message: string }
  framePath?: string
}

export type SmokeResult = {
  ok: boolean
  /** Every scene was executed, now or before. */
  runtimeChecked: boolean
  checkedScenes: CheckedScene[]
  runtimeErrors: RuntimeFinding[]
  /**
   * One entry for each session that closed with evidence, so a scene drawn twice after a crash can
   * have two.
   */
  sessions: SceneEvidence[]
}

export type SmokeOptions = {
  jobId: string
  jobDir: string
  publicDir: string
  /** Leaves the pictures in the work's folder. */
  keepFrames?: boolean
  signal?: AbortSignal
}

const UNAVAILABLE = "SCENE_RUNTIME_SMOKE_UNAVAILABLE"
const PAGE_CLOSE_FAILED = "SCENE_SMOKE_PAGE_CLOSE_FAILED"
/**
 * Pixels. A 1920x1080 project is drawn at scale 0.5, as 960x540; smaller ones are not enlarged.
 */
const LONGER_SIDE = 960

type Tools = Awaited<ReturnType<typeof loadTools>>

/**
 * Imported only on demand: a project without code scenes returns before any of these modules is
 * loaded.
 */
async function loadTools() {
  const [{ previewBundle }, runner, { createSmokeBrowser }, renderer, { resolveRenderPaths }] = await Promise.all([
    import("../render/preview-bundle.ts"),
    import("./scene-runner.ts"),
    import("./scene-smoke-browser.ts"),
    import("../render/electron-renderer.ts"),
    import("../render/render-paths.ts"),
  ])
  const { openSmokeSession, usesWebGl } = runner
  const { renderStill } = renderer
  const renderPaths = resolveRenderPaths(appDir())
  return { previewBundle, openSmokeSession, usesWebGl, createSmokeBrowser, renderStill, renderPaths }
}

/**
 * Checks the code scenes one after another and keeps two kinds of failure apart. What a scene's
 * code did wrong is collected in the result and the next scene follows; what kept a scene from
 * being checked is thrown at the end, after the cleanup, with the partial results attached to the
 * error.
 */
export async function smokeSceneCodeProject(
  project: VideoProject,
  options: SmokeOptions,
  replaced: Partial<Tools> = {},
): Promise<SmokeResult> {
  const { jobDir, publicDir, keepFrames = false, signal } = options
  const result: SmokeResult = { ok: true, runtimeChecked: true, checkedScenes: [], runtimeErrors: [], sessions: [] }
  const scenes = project.scenes.filter(scene => scene.code || isSceneCode(scene))
  if (!scenes.length) return result

  const tools: Tools = { ...(await loadTools()), ...replaced }
  const { electronRendererIdentity } = await import("../render/electron-renderer.ts")
  const renderer = electronRendererIdentity()
  await mkdir(jobDir, { recursive: true })
  const folder = await mkdtemp(join(jobDir, ".scene-runtime-smoke-"))
  const stage = openStage({ tools, project, options, isInShell: renderer !== null, sessions: result.sessions })
  let infrastructure: Failure | null = null

  const check = async (scene: TimedScene, index: number): Promise<boolean> => {
    const { code } = scene
    const module = moduleOf(scene)
    // The middle, rounded down: 90 frames give floor(89 / 2) = 44. Durations of 0 and 1 both give
    // frame 0.
    const frame = Math.max(0, Math.floor((scene.durationInFrames - 1) / 2))
    const checked: CheckedScene = { sceneId: scene.id, module, frame, ok: true, executed: false }
    // Added before the outcome is known and changed in place afterwards, so each path below only
    // has to update `checked`.
    result.checkedScenes.push(checked)
    const place: CheckedCode = { sceneId: scene.id, module, src: code?.src, publicDir }
    // There is nothing to draw, but this is the scene's own fault, so the loop goes on. `executed`
    // stays false, which makes `runtimeChecked` false for the whole result.
    if (!code || code.blocked) {
      const missing = { code: "CODE_SCENE_MISSING", message: "本幕缺少编译后的 code 投影" }
      result.runtimeErrors.push(await runtimeFinding(code?.blocked ?? missing, place))
      checked.ok = false
      return true
    }

    const cache = openCache({ jobDir, folder, signal, key: keyOf(project, scene, renderer) })
    // The cache holds findings, not pictures, so a caller who wants the frames needs a fresh
    // drawing.
    const known = keepFrames ? null : await cache.read()
    // An empty list is a hit as well: it stands for a scene that passed. Only null means that
    // nothing is known.
    if (known) {
      // The line may have moved in the source since, while the bundle stayed the same.
      for (const finding of known) result.runtimeErrors.push(await runtimeFinding(finding, place))
      Object.assign(checked, { ok: known.length === 0, executed: true, cached: true })
      return true
    }

    const output = join(folder, `${index}.png`)
    const attempt = await stage.draw(scene, frame, output)
    const { failure, session } = attempt
    if (failure && isInfrastructure(attempt, code.src)) {
      const { code: cause = UNAVAILABLE, message } = failure
      Object.assign(checked, { ok: false, error: { code: cause, message } })
      // The first such failure is the one thrown in the end; later ones show only in their scene's
      // `error`.
      infrastructure ??= failure
      // False ends the loop. With no session opened, or a page that would not close, the remaining
      // scenes are not tried; after other failures the next one still gets its turn.
      return session !== null && cause !== PAGE_CLOSE_FAILED
    }
    const findings = await findingsOf(attempt, place)
    checked.ok = findings.length === 0
    checked.executed = true
    if (keepFrames && !failure) checked.framePath = output
    result.runtimeErrors.push(...findings)
    // What fails for want of a file works as soon as the file is there, while the scene stays the same.
    const lacksFile = Boolean(attempt.evidence?.requests?.denied.length)
    if (checked.ok || !lacksFile) await cache.write(findings)
    return true
  }

  try {
    for (const [index, scene] of scenes.entries()) {
      signal?.throwIfAborted()
      if (!(await check(scene, index))) break
    }
  } finally {
    // The browser is closed before its output folder is removed. An aborted run removes the folder
    // even when the frames were to be kept.
    await stage.close()
    if (!keepFrames || signal?.aborted) await rm(folder, { recursive: true, force: true })
  }

  const { checkedScenes, runtimeErrors, sessions } = result
  if (infrastructure) {
    const { code = UNAVAILABLE } = infrastructure as Failure
    const details = { code, scope: "infrastructure", runtimeChecked: false, checkedScenes, runtimeErrors, sessions }
    // The same error object is thrown on, so its message and stack survive beside the added
    // fields.
    throw Object.assign(infrastructure, details)
  }
  // The loop stops early only with an infrastructure failure, which has been thrown by now, so
  // `checkedScenes` covers every code scene here.
  return { ...result, ok: !runtimeErrors.length, runtimeChecked: checkedScenes.every(({ executed }) => executed) }
}

const moduleOf = ({ code, component }: TimedScene): string | null =>
  code?.module ?? (component?.params as { module?: string } | undefined)?.module ?? null

type Failure = Error & { code?: string }

/**
 * How far an attempt came: without a `session` it failed before the page was opened, and
 * `evidence` exists only once that session has closed.
 */
type Attempt = {
  failure: Failure | null
  session: RenderSession | null
  evidence: SceneEvidence | null
  logs: BrowserLog[]
}

type StageOptions = {
  tools: Tools
  project: VideoProject
  options: SmokeOptions
  isInShell: boolean
  sessions: SceneEvidence[]
}

/** Draws one scene after another, each on a page of its own, in one browser that is started for the first of them. */
function openStage({ tools, project, options, isInShell, sessions }: StageOptions) {
  const { publicDir, jobId, signal } = options
  const { renderPaths } = tools
  const chromiumOptions = () => (tools.usesWebGl(project, publicDir) ? { gl: "angle" } : {})
  let browser: SmokeBrowser | null = null
  let bundle: Promise<string> | null = null

  // The browser is created at the first lease and shared by later ones, so a run answered wholly
  // from the cache starts none.
  const lease = () => {
    browser ??= tools.createSmokeBrowser({ ...renderPaths, chromiumOptions: chromiumOptions(), logLevel: "error" })
    return browser.lease()
  }

  const attempt = async (scene: TimedScene, frame: number, output: string) => {
    const { width, height, fps } = project
    const single = oneScene(project, scene)
    const inputProps = { project: single }
    const outcome: Attempt = { failure: null, session: null, evidence: null, logs: [] }
    let smokeLease: SmokeLease | null = null
    try {
      signal?.throwIfAborted()
      // The promise itself is kept, so later attempts share one bundle.
      bundle ??= tools.previewBundle()
      const serveDir = await bundle
      const browserOptions = isInShell ? { chromiumOptions: chromiumOptions() } : {}
      // Inside the shell no lease is taken and the Chromium options go to the session and the
      // renderer; otherwise they were given to the leased browser when it was created.
      if (!isInShell) smokeLease = await lease()
      const request = { serveDir, publicRoot: publicDir, jobId, project: single, renderPaths, smokeLease }
      const session = await tools.openSmokeSession({ ...request, ...browserOptions })
      outcome.session = session
      const drawing = session.run(({ onBrowserLog, cancelSignal }) =>
        tools.renderStill({
          ...renderPaths,
          ...browserOptions,
          ...session.extra,
          serveUrl: session.serveUrl,
          composition: {
            ...{ id: "DocumentVideo", width, height, fps },
            durationInFrames: Math.max(1, scene.durationInFrames),
            props: inputProps,
            defaultProps: {},
          },
          inputProps,
          frame,
          output,
          imageFormat: "png",
          scale: Math.min(1, LONGER_SIDE / Math.max(width, height)),
          logLevel: "error",
          cancelSignal,
          onBrowserLog(log) {
            // Kept for `findingsOf`, which looks for the error lines that the page prints.
            outcome.logs.push(log)
            onBrowserLog?.(log)
          },
        }),
      )
      // On abort this rejects at once, without waiting for the drawing to settle, so that the
      // session below can be closed.
      await unlessAborted(drawing, signal)
    } catch (error) {
      outcome.failure = error as Failure
    }
    try {
      // Runs after success and failure alike. The lease is closed directly only when no session
      // came about.
      if (outcome.session) outcome.evidence = await outcome.session.close()
      else await smokeLease?.close(true)
    } catch (error) {
      // A failure to close replaces an earlier one from drawing, so `PAGE_CLOSE_FAILED` is not
      // hidden from the checks that look for it.
      outcome.failure = error as Failure
    }
    if (outcome.evidence) sessions.push(outcome.evidence)
    // An abort leaves as the signal's reason; returned as an outcome, it could pass for a failure
    // of the scene or the infrastructure.
    signal?.throwIfAborted()
    return { outcome, smokeLease }
  }

  return {
    async draw(scene: TimedScene, frame: number, output: string): Promise<Attempt> {
      const { outcome, smokeLease } = await attempt(scene, frame, output)
      const { failure, evidence } = outcome
      // A scene that was stopped would only be stopped again.
      if (!failure || !smokeLease || evidence?.termination) return outcome
      // The lease is asked for its health only if the message doesn't already tell of a crash. The
      // second attempt takes a new lease, and its outcome stands whatever it is.
      const hasCrashed = failure.message?.includes("Page crashed!") || !(await smokeLease.healthy())
      return hasCrashed ? (await attempt(scene, frame, output)).outcome : outcome
    },
    close: async () => browser?.close(),
  }
}

/**
 * Takes the scene out of its film: without timeline, transitions, outro and sound, frame 0 of the
 * composition is the scene's own first frame, and a failure can't come from its neighbours.
 */
function oneScene(project: VideoProject, scene: TimedScene): VideoProject {
  const { timeline, transitions, timelineAudioSrc, brandOutro, ...film } = project
  const { transitionOut, ...picture } = scene
  return { ...film, music: { ...film.music, src: "" }, scenes: [{ ...picture, audioSrc: "" }] }
}

/**
 * Settles with the work or rejects with the signal's reason, whichever comes first. The work
 * itself is not stopped by this.
 */
function unlessAborted<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason)
    signal.addEventListener("abort", abort, { once: true })
    work.finally(() => signal.removeEventListener("abort", abort)).then(resolve, reject)
    // A signal that was aborted before the listener was added fires no event any more.
    if (signal.aborted) abort()
  })
}

/** Whether a failure says nothing about the scene's code. */
function isInfrastructure({ failure, session, evidence }: Attempt, src: string): boolean {
  const code = String(failure?.code ?? "")
  if (code === PAGE_CLOSE_FAILED || !session) return true
  const isReported = evidence !== null && (evidence.errors.length > 0 || evidence.termination !== null)
  // Any one of three signs puts the blame on the scene: evidence of errors or a termination, a
  // `CODE_SCENE_` code, or the bundle's path in the stack.
  return !isReported && !code.startsWith("CODE_SCENE_") && !String(failure?.stack ?? "").includes(src)
}

const ERROR_LINE = "QUENLOMIR_SCENE_CODE_ERROR "

/**
 * Gathers what the session saw, what the drawing threw and what the page printed. One error may
 * arrive by several of these ways, so they are merged at the end.
 */
async function findingsOf({ failure, evidence, logs }: Attempt, place: CheckedCode): Promise<RuntimeFinding[]> {
  const { termination } = evidence ?? {}
  // A copy, because the evidence is also part of the result's `sessions` and must not grow with
  // the errors added here.
  const errors: unknown[] = [...(evidence?.errors ?? [])]
  if (failure) errors.push(failure)
  else if (termination) errors.push({ ...termination, message: "幕代码运行被监督器中止" })
  for (const { text } of logs) {
    if (!text?.startsWith(ERROR_LINE)) continue
    try {
      errors.push(JSON.parse(text.slice(ERROR_LINE.length)))
    } catch {
      // Scene code can write such a line itself.
    }
  }

  const findings = new Map<string, RuntimeFinding>()
  for (const error of errors) {
    const finding = await runtimeFinding(error, place, logs)
    const key = JSON.stringify([finding.runtimeCode, finding.message])
    const known = findings.get(key)
    // Of two findings with the same code and message, the one that knows its line wins; it takes
    // the place of the first in the order.
    if (!known || (known.line === null && finding.line !== null)) findings.set(key, finding)
  }
  return [...findings.values()]
}

/** Everything that a scene's picture depends on; null when its bundle has no digest. */
function keyOf(project: VideoProject, scene: TimedScene, renderer: string | null): string | null {
  if (!scene.code?.sha256) return null
  // The source's path and digest stay out of the key: an edit that leaves the bundle unchanged
  // still hits, and the caller works out the positions again.
  const { src, sourceSha256, ...code } = scene.code
  const { theme, width, height, fps } = project
  return contentFingerprint({
    v: 3,
    ...(renderer !== null && { renderer }),
    ...{ code, sceneId: scene.id, theme, width, height, fps },
    duration: scene.durationInFrames,
  })
}

/**
 * A null `key` turns the cache off: reads find nothing and writes do nothing.
 */
type CacheOptions = { jobDir: string; folder: string; key: string | null; signal?: AbortSignal }

function openCache({ jobDir, folder, key, signal }: CacheOptions) {
  const store = join(jobDir, ".scene-runtime-cache")
  const file = join(store, `${key}.json`)
  return {
    async read(): Promise<RuntimeFinding[] | null> {
      if (!key) return null
      // A file that is absent or is not JSON counts as a miss, and the scene is simply drawn.
      const entry = await readFile(file, "utf8")
        .then(JSON.parse)
        .catch(() => null)
      // The entry must name its own key, and `ok` must agree with the list: true with no errors,
      // false with at least one.
      const isSound = entry?.key === key && Array.isArray(entry.errors) && entry.ok === (entry.errors.length === 0)
      return isSound ? entry.errors : null
    },
    async write(errors: RuntimeFinding[]): Promise<void> {
      if (!key) return
      // Written in the run's own folder and then renamed into the store, so a reader doesn't meet
      // a half-written entry. Scenes are checked one at a time, so one name is enough.
      const pending = join(folder, "cache.json")
      signal?.throwIfAborted()
      await mkdir(store, { recursive: true })
      signal?.throwIfAborted()
      await writeFile(pending, JSON.stringify({ key, ok: errors.length === 0, errors }))
      // Checked again after each wait, so that a run aborted meanwhile doesn't publish its entry.
      signal?.throwIfAborted()
      await rename(pending, file)
    },
  }
}
