// The browser in which a check draws frames of a frozen film.
import type { VideoProject } from "../../contracts/film/project.ts"
import { appDir, publicDir } from "../base/disk/paths.ts"
import { selectComposition } from "../render/renderer/electron-renderer.ts"
import { resolveRenderPaths } from "../render/renderer/render-paths.ts"
import { openRenderSession } from "../render/sandbox/scene-runner.ts"

/** Answers the folder of a render page. */
export type BundleGetter = () => Promise<string> | string

type FilmSessionRequest = { project: VideoProject; bundleDir: string; jobId: string }

/** Isolated also without scene code: only then the page, which holds no media, gets them from the public folder. */
export async function openFilmSession({ project, bundleDir, jobId }: FilmSessionRequest) {
  const renderPaths = resolveRenderPaths(appDir())
  const chromiumOptions = { gl: "angle" }
  const place = { serveDir: bundleDir, publicRoot: publicDir(), renderPaths, chromiumOptions }
  const { serveUrl, extra, run, close } = await openRenderSession({ ...place, jobId, project, isolated: true })
  const inputProps = { project }
  const shared = { ...renderPaths, ...extra, serveUrl, inputProps, chromiumOptions, logLevel: "error" as const }
  try {
    const composition = await run(({ onBrowserLog, cancelSignal }) =>
      selectComposition({ ...shared, onBrowserLog, cancelSignal, id: "DocumentVideo" }),
    )
    const options = { ...shared, composition, imageFormat: "png" as const }
    return {
      /** Runs under the session's watch. The task gets what a renderer call needs. */
      draw: <T>(task: (call: typeof options) => Promise<T>) =>
        run(({ onBrowserLog, cancelSignal }) => task(Object.assign({ onBrowserLog, cancelSignal }, options))),
      close,
    }
  } catch (error) {
    await close()
    throw error
  }
}
