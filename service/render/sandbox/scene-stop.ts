// Why a supervised render was stopped, as the error that its caller sees.

import { errorSaying } from "../../../contracts/failure.ts"
import type { SceneLimits, SceneTrigger, StopCause } from "./scene-watch.ts"

/**
 * Both scene triggers share one code. Whoever must tell silence from a slow frame reads `trigger`
 * on the error.
 */
const CODES: Record<SceneTrigger, string> = {
  "scene-stall": "CODE_SCENE_TIMEOUT",
  "scene-frame-budget": "CODE_SCENE_TIMEOUT",
  "render-stall": "SCENE_RENDER_STALLED",
  timeout: "SCENE_RENDER_TIMEOUT",
}

export type SupervisorError = Error & {
  code: string
  sceneId: string | null
  module: string | null
  frame: number | null
  phase: StopCause["phase"]
  trigger: SceneTrigger
  /** The scene that was drawn last, when nothing names the culprit. */
  suspect: string | null
}

type StopDetails = {
  cause: StopCause
  module: string | null
  lastScene: string | null
  limits: Pick<SceneLimits, "stallMs" | "frameMs" | "hostStallMs">
  /** The limit of the whole run. */
  runMs: number
  /** A smoke test loses its page, not its browser. */
  isCheck: boolean
}

export function supervisorError(details: StopDetails): SupervisorError {
  const { cause, module, lastScene } = details
  const { trigger, sceneId, frame, phase } = cause
  const code = CODES[trigger]
  // Filled only when the cause names no scene. A timeout after drawing `s2` gives `sceneId` null
  // and `suspect` `s2`; a stall in `s1` gives `s1` and null. The last scene is a hint, not a
  // finding.
  const suspect = sceneId === null ? lastScene : null
  const fields = { code, sceneId, module, frame, phase, trigger, suspect }
  return errorSaying(`${code}: ${explain(details)}`, fields)
}

/**
 * Has a case for each trigger and no default, so a new trigger without a message fails the type
 * check.
 */
function explain({ cause, module, lastScene, limits, runMs, isCheck }: StopDetails): string {
  const stopped = `监督器已中止${isCheck ? "检查页" : "渲染进程"}`
  const last = lastScene === null ? "" : `（最后在渲染幕 ${lastScene}）`
  switch (cause.trigger) {
    case "scene-frame-budget":
      return `${placeOf(cause, module)}持续有进度但超过单帧上限 ${limits.frameMs} ms，${stopped}（把重计算缓存到模块级或减少每帧工作量）`
    case "scene-stall":
      return `${placeOf(cause, module)}超过 ${limits.stallMs} ms 没有进度（死循环或帧内长时间不报 pulse），${stopped}`
    case "timeout":
      // Rounded to whole seconds: 90 500 ms reads as 91.
      return `渲染超过整任务上限 ${Math.round(runMs / 1000)} 秒，${stopped}${last}`
    case "render-stall":
      return `渲染停滞超过 ${Math.round(limits.hostStallMs / 1000)} 秒，${stopped}${last}`
  }
}

/**
 * Used only for the two scene triggers, whose causes carry a scene id.
 */
function placeOf(cause: StopCause, module: string | null): string {
  return `幕 ${cause.sceneId}（scenes/${module}.tsx）${stepOf(cause)}`
}

function stepOf({ frame, phase }: StopCause): string {
  // Tested first, because a step of work has no frame either and would otherwise be described as
  // module loading.
  if (phase === "work") return "帧后异步工作（如 useP5 回放）的一步"
  return frame === null ? "模块加载" : `第 ${frame} 帧`
}
