// A delivery check in words: what was measured, and what it cannot prove.
import { isFiniteNumber } from "../../../contracts/values.ts"
import type { Skip } from "../check-context.ts"
import { DETERMINISM_TOLERANCE } from "../determinism.ts"
import { SCENE_CODE_UNMEASURED_DIMENSIONS, type SceneCodeSection } from "../scene-code-check.ts"
import { NO_CAPTIONS_BY_DESIGN } from "../visible-captions.ts"
import { type DeliveryCheckReport, deliveryDiagnostics } from "./report.ts"

/**
 * Stands wherever a number was not measured, so that a gap is not read as zero.
 */
const MISSING = "缺测"
const LIMITS =
  "限制：静帧按当前冻结 project 复渲，不证明 MP4 与该 project 逐像素一致；未核对全片语义、逐词音画同步、可读性与听感。幕代码自绘歌词时宿主字幕检查不适用，歌词同步须另行审看。估算缺测时需补保存 estimate_duration 的结果，不能用目标时长冒充估算。"

/**
 * Three decimals: 2.5 becomes "2.500 秒". Null, undefined and NaN are worded as missing.
 */
const seconds = (value: unknown) => (isFiniteNumber(value) ? `${value.toFixed(3)} 秒` : MISSING)
/**
 * Takes a ratio, not a percentage: 0.005 becomes "0.500%".
 */
const percent = (ratio: unknown) => (isFiniteNumber(ratio) ? `${(ratio * 100).toFixed(3)}%` : MISSING)
const reasonsOf = (skips: Skip[] = []) => skips.map(({ reason }) => reason)
/**
 * Undefined when the perceptual report has no dimension of that id; the callers have to allow for
 * it.
 */
const dimension = ({ perceptual }: DeliveryCheckReport, name: string) =>
  perceptual.dimensions.find(({ id }) => id === name)

/**
 * Expects `pass` and `complete` to be final, since the result line words them. The scene code line
 * is left out altogether when the report has no such section, and no newline ends the text.
 */
export function qualityAndLimits(report: DeliveryCheckReport): string {
  return [
    "质量与限制：",
    beatsLine(report),
    cutsLine(report),
    revealLine(report),
    styleLine(report),
    captionsLine(report),
    ...(report.sceneCode ? [sceneCodeQualityLine(report.sceneCode)] : []),
    durationLine(report),
    resultLine(report),
    LIMITS,
  ].join("\n")
}

function beatsLine(report: DeliveryCheckReport): string {
  const beats = dimension(report, "captionBeats")
  // Just the skip by design gets this sentence. A skip for another reason falls through to the
  // numbers, where a missing median is worded as missing.
  if (beats?.status === "skip" && reasonsOf(beats.skips).includes(NO_CAPTIONS_BY_DESIGN)) {
    return "字幕节拍：不适用（NO_CAPTIONS_BY_DESIGN；设计上无字幕，不计为 pass）。"
  }
  const { medianSeconds, beatCount, longDurationBeats: long, denseTextBeats: dense } = report.captionBeats.overall
  return `字幕中位 ${seconds(medianSeconds)}；超时 ${long.length}/${beatCount} 拍，超密 ${dense.length}/${beatCount} 拍。`
}

function cutsLine({ cuts: { body, outro, inSegment, logicalApplicable } }: DeliveryCheckReport): string {
  // Without a map of logical segments the count within segments means nothing, so it is worded as
  // missing even if it is 0.
  return `硬切：正文 ${body} 次、片尾 ${outro} 次；段内 ${logicalApplicable ? `${inSegment} 次` : "缺测（无逻辑段映射）"}。`
}

function revealLine(report: DeliveryCheckReport): string {
  // An absent dimension gives the missing word as its status and no skips.
  const { status = MISSING, skips } = dimension(report, "reveal") ?? {}
  // Joining an empty list gives an empty string, which `||` replaces and `??` would not.
  const reasons = reasonsOf(skips).join("、") || "无"
  return `揭示 warning ${report.revealWarnings.length} 条；揭示检查 ${status}，缺测 ${reasons}（零 warning 不证明全部文字无抢先）。`
}

function styleLine(report: DeliveryCheckReport): string {
  // The number counts every finding, while the list behind it names equal entries once. Five
  // warnings with the same code and hint read as 5 with a single entry.
  const { styleWarnings } = deliveryDiagnostics(report)
  const entries = styleWarnings.map(({ code, hint }) => `${code}：${hint || "风格提醒（可在 styleFloors 覆盖）"}`)
  return `风格提醒 ${styleWarnings.length} 条：${[...new Set(entries)].join("；") || "无"}。`
}

function captionsLine({ visibleCaptions: { status, samples, skips } }: DeliveryCheckReport): string {
  // A caption counts when it both exists and is nonempty. The 2 in the sentence is fixed and does
  // not follow the number of samples.
  const shown = samples.filter(({ exists, nonempty }) => exists && nonempty).length
  const outcome =
    status === "skip"
      ? `skip（${reasonsOf(skips).join("、") || MISSING}）（设计上无字幕，未执行字幕渲染取样；不计为 pass）`
      : `${status}（renderStill 字幕带像素对照，非 OCR 或全片审看）`
  return `可见字幕：${shown}/2 帧；${outcome}。`
}

export function sceneCodeQualityLine(section: SceneCodeSection): string {
  // The defaults let a section that has little more than a status be worded too: its counts become
  // 0 and its maxima missing.
  const { status, modules = [], samples = [], warnings = [], tolerance = DETERMINISM_TOLERANCE } = section
  const count = (flag: "identical" | "consistent") => samples.filter(sample => sample[flag]).length
  const hints = [...new Set(warnings.map(({ hint }) => hint))]
  // Files are grouped under the hint they share, so two files with one hint read as "a、b：hint" and
  // the advice is not repeated.
  const filesOf = (asked: string) => warnings.flatMap(({ file, hint }) => (hint === asked ? [file] : []))
  const advice = hints.map(hint => `${filesOf(hint).join("、")}：${hint}`).join("；")
  // Without warnings `advice` is an empty string, which adds nothing when the parts are joined.
  return [
    `幕代码：${modules.length} 个模块、${samples.length} 帧两轮重复渲染（第二轮乱序、各自新隔离会话），`,
    `逐像素一致 ${count("identical")} 帧、容差内一致 ${count("consistent")} 帧`,
    `（容差：通道差 ≤ ${tolerance.channelDelta} 视为相同，超容差像素须 < ${percent(tolerance.overToleranceRatio)}）；`,
    `最大通道差 ${section.maxChannelDelta ?? MISSING}，差异像素最高 ${percent(section.maxChangedRatio)}，`,
    `超容差最高 ${percent(section.maxOverToleranceRatio)}；${status}。`,
    advice && `渲染排查提醒 ${warnings.length} 条：${advice}。`,
    `感知检查中 ${SCENE_CODE_UNMEASURED_DIMENSIONS.join("、")} 对幕代码缺测（CODE_SCENE_UNMEASURED）。`,
    "扫描、shim、CSP 与重复渲染不是操作系统级沙箱。",
  ].join("")
}

function durationLine({ duration, artifact }: DeliveryCheckReport): string {
  const { estimatedSeconds, contentSeconds, deltaSeconds, targetSeconds } = duration
  const lengths = `编稿估算 ${seconds(estimatedSeconds)}，实配正文含停留 ${seconds(contentSeconds)}，成片 ${seconds(artifact.actualSeconds)}`
  // The difference is signed: a film of 58 s against an estimate of 60 s reads "-2.000 秒".
  return `时长：${lengths}；成片减估算 ${seconds(deltaSeconds)}，目标 ${seconds(targetSeconds)}。`
}

function resultLine(report: DeliveryCheckReport): string {
  const { pass, fail, skip } = report.perceptual.summary
  // Codes are listed once however often they occur. The same hard failures decide `pass`, so the
  // verdict and this list agree.
  const codes = new Set(deliveryDiagnostics(report).hardFailures.map(({ code }) => code))
  const verdict = report.pass ? "未检出阻断错误" : "未通过"
  const completeness = report.complete ? "自动检查项齐备" : "存在缺测"
  const errors = codes.size ? `错误：${[...codes].join("、")}。` : ""
  return `检查结果：${verdict}；perceptual ${pass} pass / ${fail} fail / ${skip} skip；${completeness}。${errors}`
}
