// Finds the key behind a Chinese text that the service wrote, so that pages translate by key and never match texts.
import { fillText } from "../../../contracts/fill-text.ts"
import errorTexts from "../../../web/locales/zh-CN/errors.json"
import { sourceStatusText } from "./source-status.ts"

type StageParams = Record<string, string | number>

const TEXTS = new Map<string, string>(Object.entries(errorTexts))
const STAGE_PREFIX = "stage_"

/** What each error code says, as far as it says the same whatever the circumstances. */
export const ERROR_MESSAGES: ReadonlyMap<string, string> = new Map(
  [...TEXTS].filter(([key, text]) => /^[A-Z_]+$/.test(key) && !text.includes("{")),
)

const CODES = errorCodes()
const STAGES = stageKeys()
const NUMBERED_STAGES = numberedStages()

export function errorCodeForMessage(message: unknown): string | undefined {
  return typeof message === "string" ? CODES.get(message) : undefined
}

function errorCodes() {
  const codes = new Map([...ERROR_MESSAGES].map(([code, text]) => [text, code]))
  // A finer code that happens to share a generic text must not claim it.
  for (const code of ["INVALID_REQUEST", "INTERNAL_ERROR"]) codes.set(ERROR_MESSAGES.get(code)!, code)
  return codes
}

function stageKeys() {
  const keys = new Map<string, string>()
  for (const [key, text] of TEXTS) if (key.startsWith(STAGE_PREFIX)) keys.set(text, key.slice(STAGE_PREFIX.length))
  keys.set(sourceStatusText("status.compiledPlayable"), "compiled")
  keys.set(sourceStatusText("status.connectionInterrupted"), "disconnected")
  // Wordings of single producers, beside the catalogue's own.
  for (const [text, key] of [
    ["等待生成", "queued"],
    ["分镜已就绪，可编辑并生成视频", "storyboardReady"],
    ["提取附件正文", "extracting"],
    ["准备一句话创作方向", "drafting"],
    ["Agent 正在按体裁编稿（需要联网）", "drafting"],
    ["画面已编译，可以即时播放", "compiled"],
    ["HTML 动画可以即时播放", "compiled"],
    ["视频已生成，含品牌片尾，可播放并精调", "generatedWithOutro"],
    ["视频已生成，可播放并精调", "generated"],
    ["视频已生成，请查看质量与限制", "generated"],
    ["视频已生成，未评审", "unreviewed"],
    ["视频已可播放，正在检查质量与限制", "qualityChecking"],
    ["修改已保存，更新画面后生效", "storyboardSaved"],
    ["任务未完成，可重试", "failed"],
    ["本机环境需要处理，内容已保留", "environmentFailed"],
    ["已取消排队", "cancelled"],
    ["已取消，可重试", "cancelled"],
    ["制作已中断，可重试", "interrupted"],
  ] as const) {
    keys.set(text, key)
  }
  return keys
}

/** Stages whose text holds numbers: "可以播放，自检 92 分" belongs to "可以播放，自检 {score} 分". */
function numberedStages() {
  return [...STAGES]
    .filter(([text]) => /\{\w+\}/.test(text))
    .map(([text, key]) => {
      const pattern = text.replace(/[.*+?^$()|[\]\\]/g, "\\$&").replace(/\{(\w+)\}/g, "(?<$1>\\d+(?:\\.\\d+)?)")
      return { key, pattern: new RegExp(`^${pattern}$`) }
    })
}

export function stageKeyForText(text: unknown): string | null {
  if (typeof text !== "string") return null
  const key = STAGES.get(text) ?? NUMBERED_STAGES.find(({ pattern }) => pattern.test(text))?.key
  if (key) return key
  return /^让 agent 修一轮（[12]\/2）$/.test(text) ? "descriptionRepair" : null
}

/** The numbers in a stage's text by their names, which pages need to say the same in another language. */
export function stageParamsForText(text: unknown): StageParams | null {
  if (typeof text !== "string" || STAGES.has(text)) return null
  for (const { pattern } of NUMBERED_STAGES) {
    const found = pattern.exec(text)?.groups
    if (found) return Object.fromEntries(Object.entries(found).map(([name, value]) => [name, Number(value)]))
  }
  return null
}

/** What a producer writes into a work's `stage`, so that `stageKeyForText` leads back to the key. */
export function stageText(key: string, params: StageParams = {}): string {
  if (key === "compiled") return sourceStatusText("status.compiledPlayable")
  if (key === "disconnected") return sourceStatusText("status.connectionInterrupted")
  const text = TEXTS.get(STAGE_PREFIX + key)
  if (text === undefined) throw new Error(`no stage text for ${key}`)
  return fillText(text, params)
}

const RENDERER_CRASH =
  /Target closed|Session closed|Page crashed|Render process gone|browser crashed|render host disconnected|render session terminated/i

/** Words a crash of the rendering browser for readers; its protocol text belongs into the log only. */
export function rendererCrashFailure(message: unknown) {
  if (typeof message !== "string" || !RENDERER_CRASH.test(message)) return null
  const userMessage = ERROR_MESSAGES.get("RENDERER_CRASHED")!
  return { code: "RENDERER_CRASHED", userMessage, message: userMessage }
}
