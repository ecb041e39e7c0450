import { appDir } from "../workspace/paths.ts"
import { canonical } from "./cache-key.ts"
import { electronRendererIdentity, ensureBrowser } from "./electron-renderer.ts"
import { FRAMEWORK_VERSION } from "./framework.ts"
import { sourceManifest } from "./render-bundle.ts"
import { resolveRenderPaths } from "./render-paths.ts"

/** Changes with everything that draws a film, so that no picture of another browser or composition is used again. */
export async function rendererIdentity(env: NodeJS.ProcessEnv = process.env): Promise<string> {
  const shell = electronRendererIdentity(env)
  const browserVersion = async () => {
    const { browserExecutable } = resolveRenderPaths(appDir(), { renderer: env.QUENLOMIR_RENDERER })
    return (await ensureBrowser({ browserExecutable })).version
  }
  const [browser, { hash }] = await Promise.all([shell ?? browserVersion(), sourceManifest(appDir())])
  return canonical({ backend: shell ? "electron" : "headless", browser, framework: FRAMEWORK_VERSION, sources: hash })
}
