// Where checked scenes are drawn: one after another, each on a page of its own, in one browser that is started for the
// first of them.
import type { TimedScene, VideoProject } from "../../../contracts/film/project.ts"
import { appDir } from "../../base/disk/paths.ts"
import type { BrowserLog } from "../renderer/electron-renderer.ts"
import type { RenderSession, SceneEvidence } from "../sandbox/scene-runner.ts"
import type { SmokeBrowser, SmokeLease } from "./scene-smoke-browser.ts"

/**
 * Upper limit for the longer side of a drawn picture. The scale never exceeds 1, so a project of
 * 1920 by 1080 is drawn at 0.5, as 960 by 540, and one of 640 by 360 keeps its size.
 */
const LONGER_SIDE = 960

export type SmokeTools = Awaited<ReturnType<typeof loadSmokeTools>>

/** Loaded only when there is a scene to draw. */
export async function loadSmokeTools() {
  // The modules are fetched side by side at run time. The imports at the top are types only, which
  // vanish when the code runs, so importing this module does not load the renderer.
  const [{ previewBundle }, runner, { createSmokeBrowser }, renderer, { resolveRenderPaths }] = await Promise.all([
    import("../renderer/preview-bundle.ts"),
    import("../sandbox/scene-runner.ts"),
    import("./scene-smoke-browser.ts"),
    import("../renderer/electron-renderer.ts"),
    import("../renderer/render-paths.ts"),
  ])
  const { openSmokeSession, usesWebGl } = runner
  const { renderStill } = renderer
  const renderPaths = resolveRenderPaths(appDir())
  return { previewBundle, openSmokeSession, usesWebGl, createSmokeBrowser, renderStill, renderPaths }
}

export type Failure = Error & { code?: string }

/**
 * A failure does not rule out the other fields: a session that opened and then failed to draw
 * still leaves its evidence and logs here.
 */
export type Attempt = {
  failure: Failure | null
  session: RenderSession | null
  evidence: SceneEvidence | null
  logs: BrowserLog[]
}

type StageOptions = {
  tools: SmokeTools
  project: VideoProject
  options: { jobId: string; publicDir: string; signal?: AbortSignal }
  isInShell: boolean
  /**
   * This array belongs to the caller; the stage only appends to it.
   */
  sessions: SceneEvidence[]
}

export function openSmokeStage({ tools, project, options, isInShell, sessions }: StageOptions) {
  const { publicDir, jobId, signal } = options
  const { renderPaths } = tools
  // Asks about the whole project rather than the scene being drawn, because the browser outlives a
  // single scene.
  const chromiumOptions = () => (tools.usesWebGl(project, publicDir) ? { gl: "angle" } : {})
  let browser: SmokeBrowser | null = null
  let bundle: Promise<string> | null = null

  // The first lease creates the browser and later ones reuse it. In the shell nothing calls this,
  // so the browser stays null and close has nothing to do.
  const lease = () => {
    browser ??= tools.createSmokeBrowser({ ...renderPaths, chromiumOptions: chromiumOptions(), logLevel: "error" })
    return browser.lease()
  }

  // Makes one try at a scene. Errors of opening, drawing and closing are recorded in the outcome
  // instead of thrown; an abort is thrown, but only after the cleanup.
  const attempt = async (scene: TimedScene, frame: number, output: string) => {
    const { width, height, fps } = project
    const single = oneScene(project, scene)
    const inputProps = { project: single }
    const outcome: Attempt = { failure: null, session: null, evidence: null, logs: [] }
    let smokeLease: SmokeLease | null = null
    try {
      signal?.throwIfAborted()
      // The promise is kept rather than its result, so attempts that overlap wait for the same
      // bundle.
      bundle ??= tools.previewBundle()
      const serveDir = await bundle
      const browserOptions = isInShell ? { chromiumOptions: chromiumOptions() } : {}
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
          triesSounds: true,
          composition: {
            id: "DocumentVideo",
            width,
            height,
            fps,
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
          // Each message is kept for the caller and also passed on to the session's own handler,
          // which would otherwise miss it.
          onBrowserLog(log) {
            outcome.logs.push(log)
            onBrowserLog?.(log)
          },
        }),
      )
      // An abort ends this wait even while the drawing is still pending, so the closing below can
      // start at once.
      await unlessAborted(drawing, signal)
    } catch (error) {
      outcome.failure = error as Failure
    }
    // Runs after success and failure alike. With a session, closing it yields the evidence;
    // without one, a lease already taken has to be given back here. An error in closing replaces
    // an earlier failure.
    try {
      if (outcome.session) outcome.evidence = await outcome.session.close()
      else await smokeLease?.close(true)
    } catch (error) {
      outcome.failure = error as Failure
    }
    // Recorded before the abort is thrown, so a cancelled drawing leaves its evidence too. A scene
    // that is tried twice can add two entries.
    if (outcome.evidence) sessions.push(outcome.evidence)
    signal?.throwIfAborted()
    return { outcome, smokeLease }
  }

  return {
    async draw(scene: TimedScene, frame: number, output: string): Promise<Attempt> {
      const { outcome, smokeLease } = await attempt(scene, frame, output)
      const { failure, evidence } = outcome
      // A scene that was stopped would only be stopped again.
      if (!failure || !smokeLease || evidence?.termination) return outcome
      // A crash named in the message settles the matter without asking the lease. Any other
      // failure counts as a crash only when the lease is no longer healthy.
      const hasCrashed = failure.message?.includes("Page crashed!") || !(await smokeLease.healthy())
      // The second outcome is final, whether it succeeded or not. An error of the scene itself, on
      // a healthy page, is returned without another try.
      return hasCrashed ? (await attempt(scene, frame, output)).outcome : outcome
    },
    close: async () => browser?.close(),
  }
}

/**
 * Builds a new project around the scene and leaves the given one unchanged. Without timeline,
 * transitions and outro, the frame number counts from the start of this scene.
 */
function oneScene(project: VideoProject, scene: TimedScene): VideoProject {
  const { timeline, transitions, timelineAudioSrc, brandOutro, ...film } = project
  const { transitionOut, ...picture } = scene
  return { ...film, music: { ...film.music, src: "" }, scenes: [{ ...picture, audioSrc: "" }] }
}

function unlessAborted<T>(work: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    // This rejects the returned promise only; the work itself goes on until it settles.
    const abort = () => reject(signal.reason)
    signal.addEventListener("abort", abort, { once: true })
    // The listener is removed once the work settles, so a long-lived signal does not gather one
    // for each scene. A rejection that arrives after an abort is still handled here and has no
    // effect.
    work.finally(() => signal.removeEventListener("abort", abort)).then(resolve, reject)
    // A signal that was aborted earlier sends no further event, so its state has to be checked by
    // hand.
    if (signal.aborted) abort()
  })
}
