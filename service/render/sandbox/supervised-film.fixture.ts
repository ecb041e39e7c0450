// For tests: draws a film of scene code in a supervised session, with its sound.
import { join } from "node:path"
import type { FilmFixture } from "../../scenes/compile/film.fixture.ts"
import { renderMedia } from "../renderer/electron-renderer.ts"
import { previewBundle } from "../renderer/preview-bundle.ts"
import { openSceneRunner, type SceneRunner, type SceneRunnerOptions } from "./scene-runner.ts"

/**
 * `onLine` gets the runner along with the text, so that a test can act on the session while it is
 * still drawing.
 */
type Options = Partial<SceneRunnerOptions> & { onLine?(text: string, runner: SceneRunner): void }

/** `failure` is what ended the render, `errors` what the session holds against its scenes. */
export async function drawSupervised({ project, jobId, jobDir, publicDir }: FilmFixture, options: Options = {}) {
  const bundleDir = await previewBundle()
  // The caller's options stand last and replace the values that the fixture sets.
  const runner = await openSceneRunner({ bundleDir, publicRoot: publicDir, jobId, project, ...options })
  const { serveUrl, browser, frameProxyPort: port } = runner
  const { width, height, fps, scenes } = project
  const durationInFrames = scenes.reduce((sum, scene) => sum + scene.durationInFrames, 0)
  const inputProps = { project }
  const composition = { id: "DocumentVideo", width, height, fps, durationInFrames, props: inputProps }
  const files = { outputLocation: join(jobDir, "film.mp4"), separateAudioTo: join(jobDir, "film.wav") }
  // A failed render becomes a value instead of being thrown, so that the runner is still closed
  // and its evidence can be compared with the failure.
  const failure = await runner
    .run(hooks =>
      renderMedia({
        ...{ serveUrl, browser, port, inputProps, composition, concurrency: 1, ...files, ...hooks },
        // Stands behind the spread hooks and therefore replaces theirs, which is why it calls the
        // session's own handler first; without that call the session would miss the page's
        // messages.
        onBrowserLog(log) {
          hooks.onBrowserLog(log)
          options.onLine?.(log.text, runner)
        },
      }),
    )
    .then(
      () => null,
      error => error,
    )
  const evidence = await runner.close()
  // The same complaint can come up in several frames. Folding and sorting give tests a list that
  // does not depend on how often or in which order it was raised.
  const errors = new Set(evidence.errors.map(({ sceneId, code, message }) => `${sceneId} ${code} ${message}`))
  return { failure, errors: [...errors].sort(), wav: files.separateAudioTo }
}
