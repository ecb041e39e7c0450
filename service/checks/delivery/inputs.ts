// What a delivery check reads in a work's folder besides the frozen film.
import { readFile, stat } from "node:fs/promises"
import { join } from "node:path"
import { filmLength } from "../../../contracts/film/film-length.ts"
import { filmSize } from "../../../contracts/film/film-size.ts"
import type { VideoProject } from "../../../contracts/film/project.ts"
import { fieldsOf } from "../../../contracts/values.ts"
import { unlessMissing } from "../../base/disk/unless-missing.ts"
import { probe } from "../../base/processes/run-program.ts"
import {
  type CheckDiagnostic,
  type Classified,
  classifyDiagnostic,
  resolveStyleFloors,
  type StyleFloorResolution,
} from "../../scenes/board/style-floors.ts"
import type { VideoArtifact } from "./report.ts"

/**
 * The names are also the keys of the loaded metadata. `checkDelivery` looks three of them up by
 * these strings, so a renamed entry must be changed there too.
 */
const METADATA_FILES = ["job.json", "storyboard.json", "report.json", "estimate-duration.json"]
const VIDEO = "preview.mp4"
/** Besides one frame: the sound of an MP4 ends a little after its pictures. */
const LENGTH_TOLERANCE_SECONDS = 0.1
/**
 * Keeps a length that lies exactly on the limit from failing through floating-point rounding.
 */
const EPSILON = 1e-9

/** A missing file is null; one that cannot be read is null and a finding. */
export async function loadDeliveryMetadata(jobDir: string) {
  const metadata: Record<string, unknown> = {}
  const source: Record<string, string | null> = {}
  const diagnostics: Classified[] = []
  for (const file of METADATA_FILES) {
    // Both are set before reading, so the early `continue` and the catch leave null rather than an
    // absent key. Text that was read but does not parse stays in `source`, while its metadata is
    // null.
    metadata[file] = source[file] = null
    try {
      const text = await unlessMissing(readFile(join(jobDir, file), "utf8"))
      if (text === undefined) continue
      source[file] = text
      metadata[file] = JSON.parse(text)
    } catch {
      const hint = "修正无效的交付元数据后重试。"
      diagnostics.push(classifyDiagnostic({ code: "DELIVERY_METADATA_INVALID", hint, file }))
    }
  }
  return { metadata, source, diagnostics }
}

/**
 * Failures of `stat` or `probe` become a failed artifact instead of a rejection, so the rest of
 * the report can still be made.
 */
export async function inspectVideo(jobDir: string, project: VideoProject): Promise<VideoArtifact> {
  const file = join(jobDir, VIDEO)
  try {
    const { size: bytes } = await stat(file)
    const { streams, format } = await probe(file)
    // Without a video stream the sizes are undefined and fail the comparison below, which gives a
    // mismatch rather than an exception.
    const { width, height } = streams.find(({ codec_type }) => codec_type === "video") ?? {}
    // A missing duration becomes NaN. Comparisons with NaN are false, so the file fails and
    // `actualSeconds` is reported as null.
    const seconds = Number(format?.duration)
    const expectedSeconds = filmLength(project) / project.fps
    // For 300 frames at 30 fps, 10 s are expected and 1/30 + 0.1, about 0.133 s, may be off: 10.12
    // s passes and 10.14 s does not.
    const isAsLong = Math.abs(seconds - expectedSeconds) <= 1 / project.fps + LENGTH_TOLERANCE_SECONDS + EPSILON
    const expected = filmSize(project)
    const matches = width === expected.width && height === expected.height && seconds > 0 && isAsLong
    const mismatch = { code: "DELIVERY_VIDEO_MISMATCH", hint: "重新导出当前 project，并检查 MP4 尺寸与时长。" }
    return {
      status: matches ? "pass" : "fail",
      file: VIDEO,
      bytes,
      actualSeconds: Number.isFinite(seconds) ? seconds : null,
      expectedSeconds,
      width,
      height,
      diagnostics: matches ? [] : [classifyDiagnostic(mismatch)],
    }
  } catch {
    const hint = "确认 preview.mp4 已导出且 ffprobe 可读取。"
    return { status: "fail", diagnostics: [classifyDiagnostic({ code: "DELIVERY_VIDEO_UNAVAILABLE", hint })] }
  }
}

/** The compiler's warnings, of which the work's records hold several copies. */
export function collectRevealWarnings(
  project: VideoProject,
  job: unknown,
  report: unknown,
  _perceptual?: unknown,
  resolution: StyleFloorResolution = resolveStyleFloors(project),
): Classified[] {
  // Holders without a list of warnings add nothing. Records come from disk untyped, so the code is
  // tested to be a string before it is searched.
  const warnings = [project, project.timeline, job, report, fieldsOf(report).timeline]
    .map(holder => fieldsOf(holder).warnings)
    .flatMap(list => (Array.isArray(list) ? list : []))
    .filter((item): item is CheckDiagnostic => typeof item?.code === "string" && item.code.includes("REVEAL"))
    .map(warning => classifyDiagnostic(warning, resolution))
  // Copies are compared by their JSON after classification, so two that differ in one field, or in
  // the order of their keys, both stay.
  return [...new Map(warnings.map(warning => [JSON.stringify(warning), warning])).values()]
}
