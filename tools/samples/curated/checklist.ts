// The page that a reviewer works through. What takes a person's eye is ticked only from that person's observations.
import { isFilled, isRecord } from "../../../contracts/values.ts"
import type { BuildManifest } from "./library.ts"
import { REVIEW_FRAMES, type ReviewPoint } from "./review-points.ts"

/**
 * The hash ties a description to the very picture it was written about.
 */
export type ReviewFrame = ReviewPoint & { file: string; seconds: number; bytes: number; sha256: string }

type Observations = Record<"layoutPassed" | "outroPassed" | "quotesPassed", boolean> &
  Record<"inputSha256" | "layout" | "outro" | "quotes" | "comparison", string> &
  Record<"frameHashes" | "frames" | "defects", string[]>

/**
 * `captionIssues` is empty when the captions pass. `observed` is absent until somebody's
 * observations are given, and the texts that depend on it then say that they are pending.
 */
export type Review = {
  title: string
  build: BuildManifest
  video: { seconds: number; width?: number; height?: number; fps: number }
  areQuotesFound: boolean
  withinDurationBand: boolean
  captionIssues: string[]
  frames: ReviewFrame[]
  observed?: Observations
}

/**
 * An empty list passes, which lets a film be reported without defects.
 */
const areSaid = (list: unknown): list is string[] => Array.isArray(list) && list.every(isFilled)

/**
 * Throws unless the observations are complete and belong to the current inputs and frames, so that
 * an older judgement cannot tick boxes for a new build.
 */
export function checkedObservations(given: unknown, inputSha256: string, frames: ReviewFrame[]): Observations {
  // Each decision must be a real boolean: false is an answer, a missing one is not. The four texts
  // are put in a list merely to be checked in one go.
  const isComplete =
    isRecord(given) &&
    areSaid(given.frames) &&
    given.frames.length === REVIEW_FRAMES &&
    [given.layoutPassed, given.outroPassed, given.quotesPassed].every(decision => typeof decision === "boolean") &&
    areSaid([given.layout, given.outro, given.quotes, given.comparison]) &&
    areSaid(given.defects)
  if (!isComplete) throw new Error("Observations require six descriptions and explicit review decisions")
  // Comparing the JSON text compares order as well as content, so swapped frames are refused too.
  const hashes = JSON.stringify(frames.map(({ sha256 }) => sha256))
  if (given.inputSha256 !== inputSha256 || JSON.stringify(given.frameHashes) !== hashes) {
    throw new Error("Observations do not match these frames")
  }
  return given as Observations
}

/**
 * Builds the page from its arguments alone and writes nothing. Each inner list is one paragraph.
 */
export function reviewChecklist(review: Review): string {
  const { title, build, video, frames, observed } = review
  const { id, elapsedSeconds, calibrationSeconds } = build
  // An empty defect list prints the same line as missing observations, so that the page never
  // claims a film to be free of defects.
  const defects = observed?.defects.length ? observed.defects : ["待完成观察；没有记录不代表没有缺陷。"]
  const paragraphs = [
    [`# ${id} 审看清单`],
    [`题目：${title}；来源：本批原创；许可：CC0-1.0。`],
    [
      `成片：\`<数据目录>/samples/${id}/preview.mp4\`；旁白：同目录 \`narration.wav\`。`,
      `输入 SHA-256：\`${build.inputSha256}\`；出片时间：${build.generatedAt}。`,
    ],
    [
      `实测：${video.seconds.toFixed(3)} 秒；${video.width}×${video.height}；${video.fps} fps；配音 ${build.engine.join("+")} / ${build.voice}。`,
      `耗时：${elapsedSeconds.toFixed(3)} 秒（含 ${calibrationSeconds.toFixed(3)} 秒配音校准；不含本会话编稿和人工审看）。`,
    ],
    checks(review).map(([isTicked, text]) => `- [${isTicked ? "x" : " "}] ${text}。`),
    ["## 六张实际视频抽帧"],
    ...frames.flatMap(({ label, seconds, file, bytes, sha256 }, at) => [
      [`### ${at + 1}. ${label} · ${seconds} 秒`],
      [`![${label}](frames/${file})`],
      [
        `观察：${observed?.frames[at] ?? "待人工审看；脚本不自动判定视觉通过。"}`,
        `证据：${bytes} 字节；SHA-256 \`${sha256}\`。`,
      ],
    ]),
    ["## 缺陷与检查边界"],
    [...defects, "六张静态帧不覆盖全部动画过程；连续播放流畅度、音质及逐句听感尚未验收。"].map(line => `- ${line}`),
    ["## 与第一批对照"],
    [observed?.comparison ?? "待人工填写：分别说明第一批缺陷的消失、保留和新发现；不能从配置或抽帧哈希推定。"],
    ["本片制作：AI 编稿在会话内完成，逐片 token 用量缺失；程序开发不计入。", timingsLine(build)],
  ]
  // Lines within a paragraph are joined by one newline and paragraphs by a blank line, which keeps
  // the checks together as a single Markdown list.
  return `${paragraphs.map(lines => lines.join("\n")).join("\n\n")}\n`
}

/**
 * Pairs each check with its text. A decision not yet made is undefined and prints as an empty box,
 * just like false, so the text beside it has to tell the two apart.
 */
function checks({ build, areQuotesFound, withinDurationBand, captionIssues, observed }: Review) {
  const { targetSeconds: target } = build
  const quotes = areQuotesFound ? "各幕 sourceQuote 在本支原文中找到；匹配不证明概括正确" : "校验失败，不可验收"
  // The issues themselves replace the good news, so an empty box for captions shows its reasons.
  const captions = captionIssues.join("；") || "逐句文本一致，字幕未越过本幕，绝对时间无重叠"
  // The tests read the boxes by position, so a new or moved check changes what they expect. The
  // entry for listening is fixed at false, because nothing here hears the film.
  return [
    [areQuotesFound, `引用命中：${quotes}`],
    [observed?.quotesPassed, `引用语义核对：${observed?.quotes ?? "待人工核对概括范围"}`],
    [withinDurationBand, `时长在档位 ±10%：目标 ${target} 秒，允许 ${(target * 9) / 10}～${(target * 11) / 10} 秒`],
    [!captionIssues.length, `字幕文本与旁白分句、时间轴结构检查：${captions}`],
    [false, "字幕与可听旁白对齐：尚未逐句试听，结构检查不等于听感验收"],
    [observed?.layoutPassed, `画面无叠字/越界：${observed?.layout ?? "待人工逐帧观察"}`],
    [observed?.outroPassed, `片尾正确：${observed?.outro ?? "待人工观察，不凭配置判定"}`],
  ] as const
}

function timingsLine({ elapsedSeconds, calibrationSeconds, timings }: BuildManifest): string {
  // A phase without a timing counts as 0. Phases are summed before rounding: 2.04 and 3.1 seconds
  // print as 5.1.
  const spent = (...phases: string[]) => phases.reduce((sum, phase) => sum + (timings[phase] ?? 0), 0).toFixed(1)
  return [
    `耗时：机器阶段 ${elapsedSeconds.toFixed(1)} 秒；编稿与人工审看计时缺失；配音校准 ${calibrationSeconds.toFixed(1)} 秒`,
    `管线配音 ${spent("audioAndTimelineSeconds")} 秒`,
    `渲染 ${spent("renderPreparationSeconds", "renderAndEncodeSeconds")} 秒`,
    `管线检查 ${spent("verificationAndFramesSeconds")} 秒。`,
  ].join("，")
}
