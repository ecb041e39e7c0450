// Draws a film whose scenes are somebody else's code: from an origin of its own, in a browser of its own, under a watch
// that ends the browser when a scene does not come back.
import { setTimeout as delay } from "node:timers/promises"
import type { VideoProject } from "../../../contracts/film/project.ts"
import {
  type BrowserLog,
  type CancelSignal,
  makeCancelSignal,
  withRendererBrowser,
} from "../renderer/electron-renderer.ts"
import { isTemporaryProfile } from "./browser-group.ts"
import { absorbClosedTargets } from "./closed-targets.ts"
import { pageProbes } from "./probe/page-probe.ts"
import { putsOffCode } from "./probe/puts-off-code.ts"
import { stalledScene } from "./probe/stalled-scene.ts"
import type { SceneEvidence } from "./scene-evidence.ts"
import { type RunnerLimits, resolveLimits, sceneRenderTimeoutMs } from "./scene-limits.ts"
import { startSceneServer } from "./scene-server.ts"
import { type SupervisorError, supervisorError } from "./scene-stop.ts"
import { type SceneWatch, type StopCause, sceneModules, watchScenes } from "./scene-watch.ts"
import { openSessionBrowser, type SessionBrowser, type SessionBrowserOptions } from "./session-browser.ts"

/**
 * Also the grain of detection: a limit of 2000 ms is noticed at the first look after it has
 * passed, not at the moment itself.
 */
const LOOK_EVERY_MS = 100

/** Films of code and of outside projects; other records need only the fields that they have. */
type SceneProject = Partial<VideoProject>

export type SceneRunnerOptions = Partial<RunnerLimits> &
  SessionBrowserOptions & {
    /** The folder of a render bundle. */
    bundleDir: string
    publicRoot: string
    jobId: string
    project: SceneProject
  }

/** To be passed to every renderer call of a run; a still takes only the first two. */
export type RunHooks = {
  /**
   * The watch learns of frames, pulses and errors through this hook; a renderer call without it
   * leaves the watch blind to them.
   */
  onBrowserLog: (log: BrowserLog) => void
  cancelSignal: CancelSignal
  /**
   * Until this is called the stall limit for new frames does not apply, only the scene limits and
   * the limit of the whole run.
   */
  onStart: (start: { frameCount: number }) => void
  onProgress: (progress: { renderedFrames: number }) => void
}

type Task<T> = (hooks: RunHooks) => T | Promise<T>

export type SceneRunner = Pick<SessionBrowser, "browser" | "frameProxyPort"> & {
  serveUrl: string
  origin: string
  /** Changes while the session lasts. */
  evidence: SceneEvidence
  run<T>(task: Task<T>): Promise<T>
  close(): Promise<SceneEvidence>
}

/**
 * What the supervisor knows of the task now running. Times come from `performance.now()`; `total`
 * is null until the renderer reports its start.
 */
type CurrentRun = {
  fail(error: unknown): void
  cancel(): void
  rendering: boolean
  rendered: number
  total: number | null
  lastProgressAt: number
  startedAt: number
}

/** `isCheck`: the session belongs to a check, and its messages say so. */
export async function superviseScenes(options: SceneRunnerOptions, isCheck: boolean): Promise<SceneRunner> {
  const { project, smokeLease } = options
  const limits = resolveLimits(options)
  const modules = sceneModules(project.scenes)
  const probes = pageProbes({ withDebugger: await putsOffCode(project, options.publicRoot) })
  const server = await startSceneServer(options)
  // The probe supplies each page's own clock. Where there is none, the watch falls back to the
  // wall clock.
  const watch = watchScenes(modules, undefined, page => probes.of(page)?.now())
  const onNavigation = (address: string, sceneId: string | null) =>
    watch.report(sceneId, "CODE_SCENE_PERMISSION_DENIED", `navigate-to 拒绝 ${address.slice(0, 120)}`)
  // The server is already listening, and the caller gets no runner to close if the browser fails
  // to open, so it is closed here.
  const session = await openSessionBrowser({ ...options, onNavigation, probes }, server).catch(async error => {
    await server.close()
    throw error
  })
  const { browser, backend, frameProxyPort } = session
  const openedAt = performance.now()
  const evidence = evidenceOf(watch, session, limits, server)

  // State of the session. `current` is null between runs; `failure` is set once and never cleared,
  // as the browser is gone afterwards; `termination` is the ending under way; `lastRun` is the
  // tail of the queue.
  let current: CurrentRun | null = null
  let failure: SupervisorError | null = null
  let termination: Promise<void> | null = null
  let lastRun: Promise<unknown> = Promise.resolve()

  const runLimit = ({ total }: CurrentRun) => sceneRenderTimeoutMs(total, project, limits)
  // Causes go from the most telling to the least: a scene that can be named, then a film without
  // new frames, then the limit of the whole run.
  const causeOf = async (run: CurrentRun): Promise<StopCause | null> => {
    const stalled = await stalledScene(watch, probes, limits)
    if (stalled) return stalled
    const now = performance.now()
    const unattributed = { sceneId: null, frame: null, since: null }
    // Once the last frame is rendered, or before the total is known, nothing is being waited for.
    // What follows the frames, such as encoding, falls under the whole-run limit alone.
    const isWaiting = run.rendering && run.rendered < (run.total ?? 0)
    if (isWaiting && now - run.lastProgressAt > limits.hostStallMs) {
      return { trigger: "render-stall", phase: "render", ...unattributed }
    }
    return now - run.startedAt > runLimit(run) ? { trigger: "timeout", phase: null, ...unattributed } : null
  }

  let isLooking = false
  const look = async () => {
    if (!current || failure) return
    // Ticks even while an earlier look is still waiting, so the probes keep their rhythm.
    probes.tick()
    // A look may outlast the interval; without this, several would judge the same run at once.
    if (isLooking) return
    const run = current
    isLooking = true
    const cause = await causeOf(run)
    isLooking = false
    // The run may have ended during the wait, and its cause must not be charged to the next one.
    if (!cause || run !== current) return
    const module = cause.sceneId === null ? null : (modules.get(cause.sceneId) ?? null)
    const lastScene = watch.lastScene()
    const error = supervisorError({ cause, module, lastScene, limits, runMs: runLimit(run), isCheck })
    // Set before `terminate`, which cancels the task at once. The task may then fail with an error
    // of its own, and `supervise` must already know the real one.
    failure = error
    termination = terminate(error, cause, run)
    // The run fails only when the browser has ended, or when ending it failed; either way the
    // waiting caller is released.
    termination.then(() => run.fail(error), run.fail)
  }
  // Unreferenced, so a forgotten session does not keep the process alive by its timer.
  const timer = setInterval(look, LOOK_EVERY_MS).unref()

  const terminate = async (error: SupervisorError, { since }: StopCause, run: CurrentRun) => {
    // Taken before the kill, so the time needed for it does not count as stalling.
    const detectedAt = performance.now()
    absorbClosedTargets()
    // First, or the renderer opens another browser when its page disappears.
    run.cancel()
    const end = await session.kill()
    evidence.termination = {
      trigger: error.trigger,
      code: error.code,
      sceneId: error.sceneId,
      module: error.module,
      frame: error.frame,
      phase: error.phase,
      detectedMs: Math.round(detectedAt - openedAt),
      stalledForMs: since === null ? null : Math.round(detectedAt - since),
      ...end,
      settledMs: null,
    }
  }

  /**
   * A scene that fills the memory ends its page in the middle of a frame. That frame stands still from then on, by which
   * the watch finds the scene. A check tries such a page again instead.
   */
  const explainCrash = async (stopped: Promise<never>) => {
    // With no work open no scene can be blamed, and the crash reaches the caller as it is.
    const scene = watch.openScene()
    if (scene === null) return
    // The dead page's frame has to pass `stallMs` before a look can find it; the extra second
    // leaves room for that look and the ending. A rejection of `stopped` is the expected outcome
    // here.
    if (!smokeLease) await Promise.race([stopped, delay(limits.stallMs + 1000)]).catch(() => {})
    watch.report(failure?.sceneId ?? scene, "CODE_SCENE_RENDER_ERROR", "画面所在的页面已崩溃，多半是内存用尽")
  }

  // A run ends in the task's result, the task's own error, or the supervisor's. As soon as
  // `failure` is set the last wins, even over a result that arrived in time.
  const supervise = async <T>(task: Task<T>): Promise<T> => {
    if (failure) throw failure
    const { run, hooks, stopped } = startRun(watch)
    current = run
    // Frames left open by the run before would look stuck in this one.
    watch.reset()
    // The async wrapper turns an immediate throw of the task into a rejection.
    const working = withRendererBrowser(browser, async () => task(hooks))
    // When `stopped` wins the race, nobody may be listening to this promise any more, and its late
    // rejection would count as unhandled.
    working.catch(() => {})
    try {
      const result = await Promise.race([working, stopped])
      if (!failure) return result
    } catch (error) {
      if (!failure && isCrash(error)) await explainCrash(stopped)
      if (!failure) throw error
    } finally {
      current = null
    }

    // Whatever the task says now only follows from the browser's end.
    await termination
    const waitingSince = performance.now()
    // The task gets `settleMs` to finish its own cleanup before the error is handed on. How it
    // ends is ignored.
    await Promise.race([working.catch(() => {}), delay(limits.settleMs, undefined, { ref: false })])
    if (evidence.termination) evidence.termination.settledMs = Math.round(performance.now() - waitingSince)
    throw failure
  }

  return {
    browser,
    frameProxyPort,
    evidence,
    serveUrl: server.serveUrl,
    origin: server.origin,
    // Runs are queued: of two calls at once, the second starts when the first has settled. The
    // queue swallows the error so that it can go on, while the caller still gets it from `run`.
    run(task) {
      const run = lastRun.then(() => supervise(task))
      lastRun = run.catch(() => {})
      return run
    },
    async close() {
      clearInterval(timer)
      try {
        // With a lease, the browser is given up through it instead of through the session.
        // Otherwise an ending already under way is awaited rather than closing a second time.
        if (smokeLease) {
          current?.cancel()
          await smokeLease.close(true)
        } else if (termination) await termination.catch(() => {})
        else evidence.closed = await session.close()
      } finally {
        // In `finally`, so the network and the port are released even if closing the browser
        // fails.
        await session.releaseNetwork()
        await server.close()
      }
      if (backend) evidence.captures = browser.quenlomirMetrics ?? null
      return evidence
    },
  }
}

/**
 * Known only by the wording of the message; if that changed, crashes would pass as ordinary
 * errors.
 */
const isCrash = (error: unknown) => error instanceof Error && error.message.includes("Page crashed!")

function startRun(watch: SceneWatch): { run: CurrentRun; hooks: RunHooks; stopped: Promise<never> } {
  const { cancelSignal, cancel } = makeCancelSignal()
  const startedAt = performance.now()
  // Replaced at once, since a promise runs its function synchronously; `run` below already gets
  // the real `reject`.
  let fail: CurrentRun["fail"] = () => {}
  const stopped = new Promise<never>((_, reject) => {
    fail = reject
  })
  // Keeps a rejection that comes after the race from counting as unhandled.
  stopped.catch(() => {})
  const run: CurrentRun = {
    fail,
    startedAt,
    rendering: false,
    rendered: 0,
    total: null,
    lastProgressAt: startedAt,
    cancel() {
      try {
        cancel()
      } catch {
        // Whoever cannot be cancelled ends with the browser.
      }
    },
  }
  const hooks: RunHooks = {
    cancelSignal,
    onBrowserLog: ({ text }) => watch.read(text ?? ""),
    onStart({ frameCount }) {
      // The stall clock starts over, so time spent preparing is not held against the first frame.
      Object.assign(run, { total: frameCount, rendering: true, lastProgressAt: performance.now() })
    },
    onProgress({ renderedFrames }) {
      // Only a changed count is progress. A renderer that repeats "12 frames" does not push back
      // the stall limit.
      if (renderedFrames === run.rendered) return
      Object.assign(run, { rendered: renderedFrames, lastProgressAt: performance.now() })
    },
  }
  return { run, hooks, stopped }
}

/** One record with what the watch learns, which goes on changing. */
function evidenceOf(
  { reports }: SceneWatch,
  { backend, network, frameProxyPort, csp, group, profile }: SessionBrowser,
  { settleMs: _, ...limits }: RunnerLimits,
  { origin, wasm, requests }: Awaited<ReturnType<typeof startSceneServer>>,
): SceneEvidence {
  return Object.assign(reports, {
    origin,
    csp,
    frameProxyPort,
    wasm,
    ...(network && { network }),
    browser: {
      ...(backend && { backend }),
      pgid: group?.pgid ?? null,
      profileIsTemporary: isTemporaryProfile(profile),
      membersAtOpen: group?.members ?? null,
    },
    limits,
    requests,
    termination: null,
    closed: null,
    captures: null,
  })
}
