// The share that scenes of an outside project have in a production.

import type { Storyboard } from "../../contracts/board/storyboard.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import type { JobRecord } from "../../contracts/work/job.ts"
import type { ReportWarning } from "../../contracts/work/job-reports.ts"
import { publicDir } from "../base/disk/paths.ts"
import type { ProjectReaders } from "../outside/remotion/remotion-scenes.ts"
import { inspectExternalSource } from "../outside/source-state.ts"
import { type JobPatch, jobPath } from "../workspace/jobs/job-store.ts"

export type OutsideCollaborators = {
  packExternal?: ProjectReaders["compile"]
  readExternalCompositions?: ProjectReaders["metadata"]
}

/** Null for a board without such scenes. */
export async function prepareOutsideScenes(job: JobRecord, board: Storyboard, collaborators: OutsideCollaborators) {
  if (!board.scenes.some(({ component }) => component.id === "external.remotion")) return null
  // Loaded only now: it brings the renderer with it.
  const { compileExternalProject, prepareExternalProject } = await import("../outside/remotion/remotion-scenes.ts")
  const { id: jobId, externalSource: source } = job
  const sourceHash = await hashOf(source)
  const work = { jobId, jobDir: jobPath(jobId), sourceDir: source?.dir, mode: source?.mode, sourceHash }
  const { packExternal: compile, readExternalCompositions: metadata } = collaborators
  const preparation = await prepareExternalProject(board, work, { compile, metadata })
  return {
    /** H.264 takes no odd sides: an export does without the last pixel. */
    format(forExport: boolean) {
      const { width, height, fps } = preparation.dimensions!
      const side = (pixels: number) => (forExport ? Math.max(2, pixels - (pixels % 2)) : pixels)
      return { width: side(width), height: side(height), fps }
    },
    sceneFrames: new Map([...preparation.prepared].map(([id, { selected }]) => [id, selected.durationInFrames])),
    async compile(project: VideoProject, boardWarnings: ReportWarning[]) {
      const report = await compileExternalProject(project, { jobId, publicDir: publicDir() }, preparation)
      const facts: JobPatch = { external: project.external }
      if (source) facts.importWarnings = [...boardWarnings, ...preparation.warnings]
      // The watch compares with this: sources that are in the picture are not built again.
      if (source && sourceHash) facts.externalSource = { ...source, watchHash: sourceHash }
      // The work's record holds one inspection already.
      const scenes = report?.scenes.map(({ inspection: _, ...scene }) => scene)
      return { report: report && { ...report, scenes }, facts }
    },
  }
}

/** Unknown while any file of the repository is being written or leads outside it, which need not concern this project. */
async function hashOf(source: JobRecord["externalSource"]): Promise<string | undefined> {
  if (!source || source.mode === "copied") return undefined
  const inventory = await inspectExternalSource(source.readRoot ?? source.dir).catch(() => undefined)
  return inventory?.hash
}
