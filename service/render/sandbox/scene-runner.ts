// The sessions in which everything is drawn that holds scene code.

import { isElectronRenderer, type RenderBrowser } from "../renderer/electron-renderer.ts"
import type { RenderPaths } from "../renderer/render-paths.ts"
import { isExternalRemotionProject } from "./network-policy.ts"
import type { SceneEvidence } from "./scene-evidence.ts"
import { type RunHooks, type SceneRunner, type SceneRunnerOptions, superviseScenes } from "./scene-supervisor.ts"

export { processRows } from "./browser-group.ts"
export { absorbClosedTargets } from "./closed-targets.ts"
export { blockTimedOutScene, type SceneEvidence, summarizeSceneRuntime } from "./scene-evidence.ts"
export { SCENE_RUNNER_DEFAULTS, sceneRenderTimeoutMs } from "./scene-limits.ts"
export { usesWebGl } from "./uses-webgl.ts"
export type { SceneRunner, SceneRunnerOptions }

export type RenderSession = {
  /** An address, or the bundle's folder. */
  serveUrl: string
  /** Belongs into every renderer call of the session. */
  extra: { browser?: RenderBrowser; port?: number }
  run<T>(task: (hooks: Partial<RunHooks>) => T | Promise<T>): Promise<T>
  close(): Promise<SceneEvidence | null>
}

type SessionRequest = {
  /** The folder of a render bundle. */
  serveDir: string
  renderPaths: RenderPaths
}

export function openSceneRunner(options: SceneRunnerOptions): Promise<SceneRunner> {
  return superviseScenes(options, Boolean(options.smokeLease))
}

/** Films without scene code may be drawn without a supervisor. */
export async function openRenderSession({
  isolated,
  serveDir,
  renderPaths,
  ...options
}: SessionRequest &
  Pick<SceneRunnerOptions, "publicRoot" | "jobId" | "project" | "chromiumOptions"> & {
    isolated: boolean
  }): Promise<RenderSession & { isolated: boolean }> {
  const externalNetwork = isExternalRemotionProject(options.project)
  if (!isolated && !externalNetwork && !isElectronRenderer()) {
    const run: RenderSession["run"] = async task => task({})
    return { isolated: false, serveUrl: serveDir, extra: {}, run, close: async () => null }
  }
  const { browserExecutable } = renderPaths
  const runner = await openSceneRunner({ ...options, bundleDir: serveDir, browserExecutable, externalNetwork })
  return { isolated: true, ...sessionOf(runner) }
}

/** For checks, whose pages come from a shared browser when they bring a lease. */
export async function openSmokeSession({
  serveDir,
  renderPaths,
  ...options
}: SessionRequest & Omit<SceneRunnerOptions, "bundleDir" | "browserExecutable">): Promise<RenderSession> {
  const { browserExecutable } = renderPaths
  const externalNetwork = isExternalRemotionProject(options.project)
  return sessionOf(await superviseScenes({ ...options, bundleDir: serveDir, browserExecutable, externalNetwork }, true))
}

function sessionOf({ serveUrl, browser, frameProxyPort, run, close }: SceneRunner): RenderSession {
  return { serveUrl, extra: { browser, port: frameProxyPort }, run, close }
}
