// For tests: a work with two short scenes of code, in a workspace of its own.

import { mkdtempSync, rmSync } from "node:fs"
import { mkdir, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { JobRecord } from "../../contracts/work/job.ts"
import { enterFoldersIn } from "../base/disk/scratch.fixture.ts"
import { jobPath } from "../workspace/jobs/job-store.ts"
import { createImportedStoryboardJob } from "./works/storyboard-import.ts"

/**
 * The quote of the "tide" scene must stand in this text word for word; change both together.
 */
export const SOURCE =
  "潮水一天涨落两次，是月亮拉着它走。\n\n海边的人按潮水安排一天：退潮时赶海，涨潮时出船，几百年都是这样过来的。"

/** Answers how to leave it again. */
export function openTestWorkspace(): () => void {
  const root = mkdtempSync(join(tmpdir(), "sorvane-production-"))
  enterFoldersIn(root)
  // Windows may hold a file for a moment after its use, so removal is tried again up to five
  // times.
  return () => rmSync(root, { recursive: true, force: true, maxRetries: 5 })
}

/**
 * The id also serves as title and as module name, which ties the scene to the file
 * scenes/<id>.tsx. Later fields win, so a caller can replace the empty narration.
 */
const scene = (id: string, seconds: number, fields: object = {}) => ({
  id,
  title: id,
  narration: "",
  duration: { mode: "fixed", seconds },
  component: { id: "scene.code", version: 1, params: { module: id } },
  ...fields,
})

/** 24 frames of "tide" and 12 of "moon". */
export async function createWork(settings: object = {}): Promise<JobRecord> {
  // The quote is the narration without its full stop, since the source goes on with a comma there.
  const spoken = { narration: "潮水一天涨落两次。", sourceQuote: "潮水一天涨落两次" }
  const storyboard = {
    contractVersion: 3,
    title: "潮汐",
    scenes: [scene("tide", 0.8, spoken), scene("moon", 0.4)],
  }
  // For so few frames a second page only costs.
  const size = { width: 1280, height: 720, fps: 30, concurrency: 1 }
  // Leaves out outro, music and voice, so the length comes from the scenes alone: 0.8 and 0.4
  // seconds at 30 fps. The caller's settings are spread last and can turn each of these on again.
  const plain = { brandOutro: "off", musicFile: "library:none", outroMusic: false, narration: false }
  const job = await createImportedStoryboardJob({
    storyboard,
    sourceText: SOURCE,
    settings: { ...size, ...plain, ...settings },
  })
  // The folder lies inside the work, so it can only be made once the job has its id.
  await mkdir(join(jobPath(job.id), "scenes"), { recursive: true })
  await writeScene(job.id, "tide", "#123456")
  await writeScene(job.id, "moon", "#654321")
  return job
}

/**
 * Writes a scene that fills the picture with one colour and prints the frame number, so its frames
 * differ from each other. Writing the same module again replaces it.
 */
export async function writeScene(id: string, module: string, colour: string): Promise<void> {
  // The braces here and those in the template below together make the double braces of a JSX
  // style. The colour is put between quotes as it is, so it must not contain one.
  const style = `{ position: "absolute", inset: 0, background: "${colour}" }`
  const text = `export default ({ frame }) => <div style={${style}}>{frame}</div>`
  await writeFile(join(jobPath(id), "scenes", `${module}.tsx`), text)
}
