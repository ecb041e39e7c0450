import { realpath, stat } from "node:fs/promises"
import { VERSION } from "../../../engine/timeline/version.ts"
import { appDir } from "../../base/disk/paths.ts"
import { browserProgram, electronRendererIdentity } from "../renderer/electron-renderer.ts"
import { sourceManifest } from "../renderer/render-bundle.ts"
import { resolveRenderPaths } from "../renderer/render-paths.ts"
import { canonical } from "./cache-key.ts"
import { installedFonts } from "./installed-fonts.ts"

/** Changes with everything that draws a film, so that no picture of another browser or composition is used again. */
export async function rendererIdentity(env: NodeJS.ProcessEnv = process.env): Promise<string> {
  const [browser, { hash }] = await Promise.all([browserIdentity(env), sourceManifest(appDir())])
  return canonical({ ...browser, framework: VERSION, sources: hash })
}

/** The browser, and the fonts that it finds. */
export async function browserIdentity(env: NodeJS.ProcessEnv = process.env) {
  const [program, fonts] = await Promise.all([programIdentity(env), installedFonts(env)])
  return { ...program, fonts }
}

/** Another version is another file. Only to ask the browser for it would take longer than joining a film. */
async function programIdentity(env: NodeJS.ProcessEnv) {
  const shell = electronRendererIdentity(env)
  if (shell) return { backend: "electron", browser: shell }
  const { browserExecutable } = resolveRenderPaths(appDir(), { renderer: env.QUENLOMIR_RENDERER })
  const program = await realpath(browserProgram({ browserExecutable }))
  const { size, mtimeMs } = await stat(program)
  return { backend: "headless", browser: { program, size, mtimeMs } }
}
