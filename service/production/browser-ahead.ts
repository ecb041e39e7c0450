// The browser of an export starts while the program and the work are still being read. Nothing here waits: by the time
// an answer came, the rest of the program would be loading, and the browser would start after it.
import { readdirSync, readFileSync, statSync } from "node:fs"
import { join } from "node:path"
import { appDir, jobsDir } from "../base/disk/paths.ts"
import { isElectronRenderer } from "../render/renderer/electron-renderer.ts"
import { resolveRenderPaths } from "../render/renderer/render-paths.ts"
import { startSpareBrowser } from "../render/renderer/spare-browser.ts"

/** Only for a film that surely has something to draw: what is unchanged needs no browser. */
export function startBrowserAhead(jobId: string): void {
  const jobDir = join(jobsDir(), jobId)
  // The desktop's windows need no start.
  if (isElectronRenderer() || !isFilmBehind(jobDir)) return
  const { settings } = JSON.parse(readFileSync(join(jobDir, "job.json"), "utf8"))
  startSpareBrowser({ browserExecutable: resolveRenderPaths(appDir()).browserExecutable }, settings?.concurrency)
}

function isFilmBehind(jobDir: string): boolean {
  const changedAt = (name: string) => statSync(join(jobDir, name), { throwIfNoEntry: false })?.mtimeMs ?? 0
  const film = changedAt("preview.mp4")
  const scenes = changedAt("scenes") ? readdirSync(join(jobDir, "scenes")) : []
  return ["storyboard.json", "scenes", ...scenes.map(name => join("scenes", name))].some(name => changedAt(name) > film)
}
