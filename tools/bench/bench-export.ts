// How long `sorvane export` takes as a whole command, against the engine alone on the same pictures.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { bundle } from "../../engine/bundle/index.ts"
import { renderMedia, selectComposition } from "../../engine/render/index.ts"
import { run, writeJson } from "../../service/base/common.ts"
import { appDir } from "../../service/base/disk/paths.ts"

/**
 * Used for the length of each scene and for the offset of the second, so the two halves always
 * meet without a gap.
 */
const SCENE_FRAMES = 150
const SETTINGS = { brandOutro: "off", narration: false, musicFile: "library:none" }

export async function measure(folder: string) {
  // A copy for the child processes; the environment of the benchmark itself stays as it was.
  const env = { ...process.env, PXN_WORKSPACE: folder, PXN_DATA: join(folder, "data") }
  // Each call starts a new Node process, so the start-up of the command is part of every time
  // taken. The output must be JSON alone, or parsing throws.
  const sorvane = async (...args: string[]) => {
    const command = [join(appDir(), "cli", "sorvane.mjs"), ...args, "--json"]
    return JSON.parse((await run(process.execPath, command, { cwd: folder, env, timeout: 0 })).stdout)
  }
  await writeWork(folder)
  const { jobId } = await sorvane("import", "board.json", "--with-code", "code", "--settings", "settings.json")

  const engine = await engineSeconds(folder)
  const exported = () => seconds(() => sorvane("export", jobId))
  const cold = await exported()
  const scene = join(folder, "jobs", jobId, "scenes", "second.tsx")
  // Changes one word in the second scene and leaves the first untouched. It relies on
  // films/charts.tsx containing "Every picture"; without these words replace() changes nothing and
  // the next export would have no edited scene.
  await writeFile(scene, (await readFile(scene, "utf8")).replace("Every picture", "Each picture"))
  // The order matters, and properties are evaluated as written: the first export here meets the
  // edit, the second finds nothing changed since. The cold one had to run before the edit.
  const times = { cold, oneScene: await exported(), unchanged: await exported() }

  // An export of 12 s against an engine time of 8 s gives 1.5. The plus turns the text from
  // toFixed back into a number.
  const rows = Object.entries(times).map(([name, time]) => ({
    name,
    seconds: time,
    toEngine: +(time / engine).toFixed(2),
  }))
  const lines = rows.map(({ name, seconds, toEngine }) => `export, ${name}: ${seconds} s, ${toEngine} times the engine`)
  return { figures: { engine, exports: rows }, text: [`engine with start-up: ${engine} s`, ...lines].join("\n") }
}

/** The film "charts", cut in two. */
async function writeWork(folder: string): Promise<void> {
  const charts = await readFile(join(appDir(), "tools", "bench", "films", "charts.tsx"), "utf8")
  await mkdir(join(folder, "code"))
  const scenes = []
  for (const [index, id] of ["first", "second"].entries()) {
    // Scenes are default exports, and each counts its frames from 0. The second therefore gets "+
    // 150" and goes on where the first ends; the first gets a harmless "+ 0". Both patterns must
    // occur in the source as written here.
    const source = charts
      .replace("export function", "export default function")
      .replace("= useCurrentFrame()", `= useCurrentFrame() + ${index * SCENE_FRAMES}`)
    await writeFile(join(folder, "code", `${id}.tsx`), source)
    const component = { id: "scene.code", version: 1, params: { module: id } }
    // 150 frames at 30 a second make 5 seconds.
    const duration = { mode: "fixed", seconds: SCENE_FRAMES / 30 }
    scenes.push({ id, title: id, narration: "", duration, component, transition: { kind: "cut", duration: 0 } })
  }
  await writeJson(join(folder, "board.json"), { contractVersion: 3, title: "Charts", scenes })
  await writeJson(join(folder, "settings.json"), SETTINGS)
}

async function engineSeconds(folder: string): Promise<number> {
  const serveUrl = join(folder, "page")
  await bundle({ root: appDir(), entry: "tools/bench/films/films.tsx", outDir: serveUrl })
  const composition = await selectComposition({ serveUrl, id: "charts" })
  // Bundling and selecting are done by now and stay outside the time. What counts is the render
  // call with all that it starts.
  return seconds(() => renderMedia({ serveUrl, composition, outputLocation: join(folder, "engine.mp4") }))
}

async function seconds(action: () => Promise<unknown>): Promise<number> {
  const startedAt = performance.now()
  await action()
  // Rounds to hundredths of a second: 12345.6 ms becomes 1235, then 12.35.
  return Math.round((performance.now() - startedAt) / 10) / 100
}
