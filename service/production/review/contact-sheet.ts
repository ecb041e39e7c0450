// The one picture through which a review sees a film: three frames of every scene, and one of its end.
import { mkdir, rm } from "node:fs/promises"
import { join, relative, resolve, sep } from "node:path"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { readJson, writeJson } from "../../base/common.ts"
import { appDir } from "../../base/disk/paths.ts"
import type { RenderPaths } from "../../render/renderer/render-paths.ts"
import { readPng, writePng } from "../../render/stills/png.ts"
import { refusal } from "./refusal.ts"
import { blankSheet, drawCell, sheetGrid } from "./sheet-layout.ts"
import { type ContactSheetPoint, contactSheetFrames, fileOfPoint, labelOfPoint } from "./sheet-points.ts"
import {
  FFMPEG_QUIET,
  FFMPEG_TIMEOUT_MS,
  type FrameSource,
  SOURCE_TOOLS,
  type SourceFacts,
  withCompiledFrames,
  withVideoFrames,
} from "./sheet-sources.ts"

export { analyzeStillFrame } from "./still-frame.ts"
export { type ContactSheetPoint, contactSheetFrames }

/** Its file is relative to the sheet's folder. */
type Sample = ContactSheetPoint & { file: string }

/**
 * The source facts are not filled in by this module's own code but come with the result of
 * withVideoFrames or withCompiledFrames. The fields frames and samples hold the same list.
 */
export type ContactSheetManifest = SourceFacts & {
  sheet: string
  /** Relative to the work's folder. */
  contactSheet: string
  project: string
  width: number
  height: number
  fps: number
  frames: Sample[]
  samples: Sample[]
}

type Encoder = { command: string; env: NodeJS.ProcessEnv }
type Tools = typeof SOURCE_TOOLS & { jpegEncoder: (paths: RenderPaths) => Encoder | Promise<Encoder> }
type SheetOptions = { outputDir?: string; source?: "mp4" | "compiled"; dependencies?: Partial<Tools> }

const SHEET = "contact-sheet.jpg"

export async function createContactSheet(folder: string, options: SheetOptions = {}): Promise<ContactSheetManifest> {
  const { source = "mp4", dependencies } = options
  // Checked again at run time, because the type binds no caller that passes a plain string. It
  // comes before any file is read or written.
  if (source !== "mp4" && source !== "compiled") throw refusal("CONTACT_SHEET_INVALID_SOURCE")
  const jobDir = resolve(folder)
  const outputDir = resolve(options.outputDir ?? join(jobDir, "review"))
  // Given dependencies are spread last, so a test or caller can replace a single tool and keep the
  // others.
  const tools: Tools = { ...SOURCE_TOOLS, jpegEncoder, ...dependencies }
  const projectFile = join(jobDir, "project.json")
  const project = await readJson<VideoProject>(projectFile)
  const samples = contactSheetFrames(project).map(point => ({ ...point, file: fileOfPoint(point) }))

  // The highest sampled frame tells the source how far it has to reach: samples at 10, 50 and 90
  // give 90.
  const film = { jobDir, outputDir, project, lastFrame: Math.max(...samples.map(({ frame }) => frame)), tools }
  const withFrames = source === "mp4" ? withVideoFrames : withCompiledFrames
  // The sheet is put together inside the callback, since the frame source is handed over only
  // there. With the default folder, contactSheet becomes "review/contact-sheet.jpg", with forward
  // slashes on Windows too, while project is relative to the output folder.
  const manifest = await withFrames(film, async frames => ({
    sheet: SHEET,
    contactSheet: relative(jobDir, join(outputDir, SHEET)).replaceAll(sep, "/"),
    project: relative(outputDir, projectFile),
    ...(await assembleContactSheet(frames, samples, outputDir, tools)),
    fps: project.fps,
    frames: samples,
    samples,
  }))
  // Written after the picture, so a run that fails earlier leaves no new manifest that describes a
  // sheet it never finished.
  await writeJson(join(outputDir, "contact-sheet.json"), manifest)
  return manifest
}

async function assembleContactSheet(source: FrameSource, samples: Sample[], outputDir: string, tools: Tools) {
  const { width, height, cell } = sheetGrid(source, samples.length)
  const sheet = blankSheet({ width, height })
  await mkdir(join(outputDir, "frames"), { recursive: true })
  // One capture at a time, in the order of the samples. The index picks the cell, so the third
  // sample lands in cell(2).
  for (const [index, sample] of samples.entries()) {
    const file = join(outputDir, sample.file)
    // A capture that finds no frame writes nothing: the frame of an earlier sheet must not pass for it.
    await rm(file, { force: true })
    await source.capture(sample.frame, file)
    drawCell(sheet, cell(index), await readPng(file), labelOfPoint(sample))
  }

  // The process id keeps two processes that write to the same folder from sharing this
  // intermediate picture.
  const png = join(outputDir, `contact-sheet.${process.pid}.png`)
  try {
    await writePng(png, sheet)
    const { command, env } = await tools.jpegEncoder(tools.resolveRenderPaths(appDir()))
    // The drawn sheet is a PNG and ffmpeg turns it into one JPEG. On its -q:v scale a lower number
    // means better quality.
    const args = [...FFMPEG_QUIET, "-i", png, "-frames:v", "1", "-q:v", "4", join(outputDir, SHEET)]
    await tools.run(command, args, { env, timeout: FFMPEG_TIMEOUT_MS })
  } finally {
    // Runs after a failed encoding as well. With force, a PNG that was never written is no error
    // and does not hide the first one.
    await rm(png, { force: true })
  }
  return { width, height }
}

function jpegEncoder({ binariesDirectory }: RenderPaths): Encoder {
  const { env, platform } = process
  // Without a directory of binaries, the system has to find ffmpeg through its PATH.
  if (!binariesDirectory) return { command: "ffmpeg", env }
  const command = join(binariesDirectory, platform === "win32" ? "ffmpeg.exe" : "ffmpeg")
  // On macOS the loader is also pointed at this directory for shared libraries. The environment is
  // copied, so that of the running process stays as it is.
  return { command, env: platform === "darwin" ? { ...env, DYLD_LIBRARY_PATH: binariesDirectory } : env }
}
