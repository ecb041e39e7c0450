// For tests: a small film whose scenes are given as source text, compiled like a work's own.
import { mkdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { compileSceneCodeProject } from "./project-compile.ts"

export type FilmFixture = { project: VideoProject; jobId: string; jobDir: string; publicDir: string }

/** Scene ids are the modules' names. */
export async function createFilm(
  folder: string,
  sources: Record<string, string>,
  durationInFrames = 12,
): Promise<FilmFixture> {
  const jobId = "film"
  const jobDir = join(folder, "jobs", jobId)
  const publicDir = join(folder, "public")
  // Creating the scenes folder also creates the job folder above it, and it must exist before the
  // first module is written.
  await mkdir(join(jobDir, "scenes"), { recursive: true })
  const scenes = []
  for (const [module, source] of Object.entries(sources)) {
    await writeFile(join(jobDir, "scenes", `${module}.tsx`), source)
    // Module name, scene id and title are one string, so a test can find a scene by the key it
    // gave in sources. Captions and audio are empty, so the scene has no voice timing.
    scenes.push({
      id: module,
      type: "keypoints",
      kicker: "",
      title: module,
      narration: "潮水退去。",
      sourceQuote: "",
      bullets: [],
      nodes: [],
      metrics: [],
      captions: [],
      audioSrc: "",
      durationInFrames,
      component: { id: "scene.code", version: 1, params: { module } },
    })
  }
  const project = {
    title: "潮汐",
    fps: 30,
    width: 320,
    height: 180,
    presenter: false,
    scenes,
    theme: { background: "#0C1420", accent: "#C9F65A", text: "#F5F4EC", muted: "#93A1B0" },
    music: { src: "", volume: 0 },
  } as unknown as VideoProject
  // Sets code on the scenes of this same project object, so the project returned below is already
  // compiled. A source that is refused makes createFilm reject.
  await compileSceneCodeProject(project, { jobId, jobDir, publicDir })
  return { project, jobId, jobDir, publicDir }
}
