// The machine's gate before a film is shown: every measure over one exported work, folded into one report. It changes
// nothing of the work.
import { mkdir, mkdtemp } from "node:fs/promises"
import { join, resolve } from "node:path"
import { contentLength } from "../../contracts/film/film-length.ts"
import type { VideoProject } from "../../contracts/film/project.ts"
import { type Fields, fieldsOf, isFiniteNumber } from "../../contracts/values.ts"
import { messageOf, writeJson } from "../base/common.ts"
import { replaceFile } from "../base/disk/replace-file.ts"
import { classifyDiagnostic, resolveStyleFloors, styleCheckContext } from "../scenes/board/style-floors.ts"
import { captionBeatReport } from "./caption-beats.ts"
import type { CheckContext } from "./check-context.ts"
import { loadProject, printReport, withLogsOnStderr } from "./command.ts"
import { cutsReport } from "./cuts.ts"
import { collectRevealWarnings, inspectVideo, loadDeliveryMetadata } from "./delivery/inputs.ts"
import { qualityAndLimits, sceneCodeQualityLine } from "./delivery/quality-text.ts"
import { type DeliveryCheckReport, deliveryComplete, deliveryDiagnostics, deliveryExitCode } from "./delivery/report.ts"
import { checkOutputRoot, evidencePath } from "./output-root.ts"
import { runPerceptualChecks } from "./perceptual.ts"
import { checkSceneCode, markSceneCodeUnmeasured } from "./scene-code-check.ts"
import { attachSlideshow } from "./slideshow.ts"
import {
  captionsDisabledByDesign,
  captionsSkipped,
  captionsUnavailable,
  markCaptionDesignSkip,
  sampleVisibleCaptions,
} from "./visible-captions.ts"

/**
 * These names are passed on, so a caller can take the check and the helpers that judge or word its
 * report from one module.
 */
export type { DeliveryCheckReport }
export {
  collectRevealWarnings,
  deliveryComplete,
  deliveryDiagnostics,
  deliveryExitCode,
  inspectVideo,
  loadDeliveryMetadata,
  qualityAndLimits,
  sceneCodeQualityLine,
}

/**
 * The cast is a matter of types and converts nothing at run time. The measures below read the
 * context that comes out of here, so they share one view of the film and its settings.
 */
export const deliveryCheckContext = (project: VideoProject, settings?: Fields) =>
  styleCheckContext(project, settings) as CheckContext

/** Also leaves the report, its text and the stills in a folder of their own. */
export async function checkDelivery(jobDir: string): Promise<DeliveryCheckReport> {
  // A broken record does not stop the check: it arrives as a warning and its value is null. The
  // project is different, since a rejected load ends the whole check.
  const { metadata, diagnostics: warnings } = await loadDeliveryMetadata(jobDir)
  const project = await loadProject(join(jobDir, "project.json"))
  const { "job.json": job, "report.json": production } = metadata
  const settings = fieldsOf(fieldsOf(job).settings)
  const context = deliveryCheckContext(project, settings)
  // Resolved once and used twice: the floors classify the reveal warnings, and their own
  // diagnostics count against `complete` further down.
  const floors = resolveStyleFloors(context, settings)
  const captionBeats = captionBeatReport(context, settings)
  const measured = runPerceptualChecks(context, settings)
  // Both markers take the result of the one before and return the one that is reported, so the
  // measured value itself must not be used after this line.
  const perceptual = markSceneCodeUnmeasured(markCaptionDesignSkip(measured, context), context)
  const cuts = cutCounts(context, settings)

  const output = checkOutputRoot("delivery")
  await mkdir(output.root, { recursive: true })
  // `mkdtemp` does not create parents, hence the `mkdir` before it. Its random suffix gives each
  // run its own folder, so an earlier report is not overwritten.
  const checkDir = await mkdtemp(join(output.root, "check-"))
  const artifact = await inspectVideo(jobDir, project)
  const { visibleCaptions, sceneCode } = await drawStills(jobDir, project, checkDir, captionsDisabledByDesign(context))

  const estimatedSeconds = numberOf(fieldsOf(metadata["estimate-duration.json"]).estimatedSeconds)
  // The default replaces undefined, which is what a video that could not be probed leaves.
  // `deltaSeconds` then becomes null instead of NaN.
  const { actualSeconds = null } = artifact
  // `pass`, `complete` and the text start as placeholders because the functions that work them out
  // take the report itself as input.
  const report: DeliveryCheckReport = {
    schemaVersion: 1,
    pass: false,
    complete: false,
    artifact,
    captionBeats,
    perceptual,
    cuts,
    revealWarnings: collectRevealWarnings(project, job, production, perceptual, floors),
    visibleCaptions,
    ...(sceneCode && { sceneCode }),
    duration: {
      estimatedSeconds,
      contentSeconds: contentLength(project) / project.fps,
      targetSeconds: numberOf(settings.targetSeconds) ?? numberOf(fieldsOf(production).targetSeconds),
      deltaSeconds: actualSeconds === null || estimatedSeconds === null ? null : actualSeconds - estimatedSeconds,
    },
    warnings,
    evidence: evidencePath(output, checkDir),
    qualityAndLimits: "",
  }
  // The order matters from here on: the text states both `pass` and `complete`, so it must be made
  // after the two are set. One unreadable record or one floor diagnostic is enough to make the
  // report incomplete.
  report.complete = deliveryComplete(report, [...warnings, ...floors.diagnostics])
  report.pass = deliveryExitCode(report) === 0
  report.qualityAndLimits = qualityAndLimits(report)
  // Attached before the JSON is written, so the stored report holds it, but after the text, which
  // therefore cannot mention it.
  await attachSlideshow(report, jobDir, project)
  await writeJson(join(checkDir, "delivery.json"), report)
  await replaceFile(join(checkDir, "quality-and-limits.txt"), `${report.qualityAndLimits}\n`)
  return report
}

/**
 * Zero is finite and stays a number. Null stands for anything else, so that a `??` behind it falls
 * through to the next source.
 */
const numberOf = (value: unknown) => (isFiniteNumber(value) ? value : null)

function cutCounts(context: CheckContext, settings: Fields): DeliveryCheckReport["cuts"] {
  const { measurements, applicable } = cutsReport(context, settings)
  const { timeline, brandOutro } = context
  // The first source that has a value wins, even when that value is 0. A timeline outro of 0
  // frames thus gives no outro cut, though the context's own `brandOutro` may say 60.
  const outroFrames =
    timeline?.brandOutro?.durationInFrames ??
    numberOf(fieldsOf(timeline).outroDurationInFrames) ??
    brandOutro?.durationInFrames ??
    0
  return {
    body: measurements.hardCutCount,
    outro: outroFrames > 0 ? 1 : 0,
    inSegment: measurements.hardCutsInSegment,
    logicalApplicable: applicable,
  }
}

/**
 * The two checks run one after the other into the same folder. A caption failure is turned into a
 * result, so scene code is still checked; a rejection from `checkSceneCode` passes through to the
 * caller.
 */
async function drawStills(jobDir: string, project: VideoProject, checkDir: string, isCaptionless: boolean) {
  const visibleCaptions = isCaptionless
    ? captionsSkipped()
    : await sampleVisibleCaptions(project, checkDir).catch(captionsNotDrawn)
  return { visibleCaptions, sceneCode: await checkSceneCode(jobDir, project, checkDir) }
}

function captionsNotDrawn(error: unknown) {
  console.warn("字幕取样未能完成：", messageOf(error))
  return captionsUnavailable("CAPTION_RENDER_FAILED", "检查本机渲染依赖与冻结素材，修复后重跑；不能宣称字幕可见。")
}

/**
 * Exit codes: 0 when nothing blocks, 1 when the report has hard failures, 2 when there is no
 * report. Anything but exactly one argument, and any rejection inside the check, ends in 2.
 */
export async function main(args: string[]): Promise<number> {
  const check = () => checkDelivery(resolve(args[0]))
  const report = args.length === 1 ? await withLogsOnStderr(check).catch(() => null) : null
  if (!report) {
    const hint = "运行 npm run check:delivery -- <job-dir>，并指定含有效 project.json 的最终任务目录。"
    const error = classifyDiagnostic({ code: "DELIVERY_INPUT_INVALID", hint })
    // The machine-readable answer goes to stdout and the sentence for people to stderr, so a
    // caller can parse stdout also after a failure.
    console.log(JSON.stringify({ pass: false, complete: false, error }))
    console.error("质量与限制：输入检查失败，尚未完成交付检查。")
    return 2
  }
  printReport(report)
  console.error(report.qualityAndLimits)
  return deliveryExitCode(report)
}
