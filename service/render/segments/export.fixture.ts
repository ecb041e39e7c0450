// For tests: exports a film in the order in which a production does it.
import type { BrandOutroRender } from "../../../contracts/film/outro-render.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { appDir, publicDir } from "../../base/disk/paths.ts"
import { type RenderMedia, type RenderOutro, renderWholeFilm } from "../export/export-media.ts"
import { renderIsolatedBrand } from "../export/export-outro.ts"
import { renderMedia, selectComposition } from "../renderer/electron-renderer.ts"
import { previewBundle } from "../renderer/preview-bundle.ts"
import { resolveRenderPaths } from "../renderer/render-paths.ts"
import { openRenderSession, usesWebGl } from "../sandbox/scene-runner.ts"
import { prepareSegmentRender, type SegmentRenderOptions } from "./segment-render.ts"

export type ExportRequest = {
  project: VideoProject
  jobId: string
  output: string
  /** In one go, without the cache. */
  whole?: boolean
  brandOutroRender?: BrandOutroRender
  onProgress?: (ratio: number, message: string) => void
  /**
   * Overrides for preparing the segments; their `video` part also goes into a render in one go.
   */
  options?: Partial<SegmentRenderOptions>
}

/**
 * Opens a session, selects the composition in it, prepares the segments and then tries to render
 * by segments. The whole film is rendered in one go if that was asked for or if the segments did
 * not deliver.
 */
export async function exportFilm(request: ExportRequest) {
  const { project, jobId, output, whole = false, brandOutroRender = {}, onProgress, options } = request
  const serveDir = await previewBundle()
  const renderPaths = resolveRenderPaths(appDir())
  const publicRoot = publicDir()
  const chromiumOptions = usesWebGl(project, publicRoot) ? { gl: "angle" } : {}
  const film = { project, jobId, publicRoot, chromiumOptions, serveDir, renderPaths }
  // The outro gets the means to open a render session of its own and the plain `renderMedia`, so
  // it does not run under the film's session.
  const renderOutro: RenderOutro = outro => {
    const renderer = { openRenderSession, selectComposition, renderMedia }
    const place = { jobId, publicRoot, chromiumOptions, serveDir, renderPaths: { ...renderPaths } }
    return renderIsolatedBrand({ ...place, id: "BrandOutro", options: outro }, renderer)
  }

  const session = await openRenderSession({ ...film, isolated: true })
  const inputProps = { project, brandOutroRender }
  // The session's extras follow the render paths and win over them where both set the same key.
  const shared = { ...renderPaths, ...session.extra, serveUrl: session.serveUrl, logLevel: "error" as const }
  // Declared outside the `try` so that `finally` can reach it; it is still undefined when
  // selecting the composition fails.
  let segments: Awaited<ReturnType<typeof prepareSegmentRender>> | undefined
  try {
    const composition = await session.run(({ onBrowserLog, cancelSignal }) =>
      selectComposition({ ...shared, id: "DocumentVideo", inputProps, chromiumOptions, onBrowserLog, cancelSignal }),
    )
    const drawn = { project, composition, jobId, brandOutroRender, chromiumOptions }
    segments = await prepareSegmentRender({ ...drawn, renderMedia, renderOutro, ...options })
    // With `whole` set, the segments are prepared but not rendered. They are still needed for the
    // sound below and for the report.
    const isDone = !whole && (await segments.render({ session, shared, output, onProgress }))
    if (!isDone) {
      const audio = segments.audio()
      const all = { ...shared, ...options?.video, composition, inputProps, chromiumOptions }
      // Runs every render of the whole film inside the session. The hooks come last, so the
      // session's log handler and cancel signal cannot be displaced by the media options.
      const watched: RenderMedia = media => session.run(hooks => renderMedia({ ...media, ...hooks }))
      await renderWholeFilm({ renderMedia: watched, renderOutro, brandOutroRender, options: all, output, audio })
    }
    return segments.report()
  } finally {
    // Closing comes first because it yields the evidence that the segments are settled with. This
    // also happens after a failure, and the report above has been taken by then.
    const evidence = await session.close()
    await segments?.settle([evidence])
  }
}
