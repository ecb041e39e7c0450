// What leaves the machine when a work is made, in words.

import { codeOf } from "../../contracts/failure.ts"
import { type BoundarySettings, boundaryStages, type StageRule } from "../../contracts/work/submission-boundary.ts"
import type { VideoSettings } from "../../contracts/workbench/settings.ts"
import { resolveLlmSettings } from "../workspace/settings/llm-settings.ts"

const FAILURES: Record<string, string> = {
  authoring: "无法识别编稿方式，请先确认设置",
  speech: "无法识别配音方式，请先确认设置",
  address: "请先填写有效的服务地址，再确认内容去向",
}
const NAMES = { authoring: "编稿", speech: "配音", rendering: "渲染", assets: "素材" }
const KINDS: Partial<Record<StageRule["kind"], string>> = {
  import: "（粘贴导入／复用分镜）",
  compatible: "（兼容服务）",
  off: "（已关闭）",
  service: "（旁白句子）",
  custom: "（本机自定义程序；联网由程序决定）",
}

export function describeBoundary(settings: Partial<VideoSettings> & { fromStoryboard?: boolean }) {
  const llm = settings.fromStoryboard === true ? {} : resolveLlmSettings(settings)
  return boundaryFromResolvedSettings({ ...settings, llm })
}

export function boundaryFromResolvedSettings(settings: BoundarySettings) {
  const rules = rulesOf(settings)
  const stages = rules.map(({ stage, kind, tool, ...rest }) => ({
    id: stage,
    label: NAMES[stage] + (KINDS[kind] ?? signIn(tool)),
    ...rest,
  }))
  return { stages, summary: summaryOf(rules) }
}

function rulesOf(settings: BoundarySettings): StageRule[] {
  try {
    return boundaryStages(settings)
  } catch (error) {
    const message = FAILURES[codeOf(error) ?? ""]
    throw message ? new Error(message) : error
  }
}

const signIn = (tool?: string) => (tool ? `（${tool} 登录）` : "")

function summaryOf(rules: StageRule[]): string {
  const speech = rules[1]
  const sent = rules
    .filter(({ recipient }) => recipient)
    .map(
      ({ stage, recipient, tool }) =>
        `本次会把${stage === "authoring" ? "提取正文" : "旁白句子"}发给 ${recipient}${signIn(tool)}`,
    )
  const rest = speech.runsOn === "cloud" ? "渲染与素材在本机" : "配音与渲染全程本机"
  const told = sent.length ? [...sent, rest].join("；") : undefined
  if (speech.kind !== "custom") return told ?? "全程本机，不发送任何内容"
  return `${told ?? "编稿导入、渲染与素材在本机"}；配音交给本机自定义程序，其联网行为由程序决定`
}
