import type { SceneLimits } from "./scene-watch.ts"

export type RunnerLimits = SceneLimits & {
  /** How long a failed run waits for the renderer's call to wind down. */
  settleMs: number
}

export const SCENE_RUNNER_DEFAULTS: Readonly<RunnerLimits> = {
  stallMs: 2000,
  frameMs: 5000,
  hostStallMs: 60_000,
  timeoutMs: 1_200_000,
  perFrameMs: 1000,
  settleMs: 5000,
}

const VARIABLES: Partial<Record<keyof RunnerLimits, string>> = {
  stallMs: "PXN_SCENE_STALL_MS",
  frameMs: "PXN_SCENE_FRAME_MS",
  hostStallMs: "PXN_SCENE_HOST_STALL_MS",
  timeoutMs: "PXN_SCENE_RENDER_TIMEOUT_MS",
  perFrameMs: "PXN_SCENE_PER_FRAME_MS",
}

/** What the caller gives comes first, then the environment. */
export function resolveLimits(given: Partial<RunnerLimits>): RunnerLimits {
  const names = Object.keys(SCENE_RUNNER_DEFAULTS) as (keyof RunnerLimits)[]
  const limits = Object.fromEntries(names.map(name => [name, given[name] ?? fromEnvironment(name)])) as RunnerLimits
  return { ...limits, frameMs: Math.max(limits.frameMs, limits.stallMs) }
}

function fromEnvironment(name: keyof RunnerLimits): number {
  const value = Number(process.env[VARIABLES[name] ?? ""])
  return Number.isFinite(value) && value > 0 ? value : SCENE_RUNNER_DEFAULTS[name]
}

/** The whole-run limit grows with the film's frames and with their size beyond 1920 x 1080. */
export function sceneRenderTimeoutMs(
  frames: number | null | undefined,
  { width = 0, height = 0 }: { width?: number; height?: number },
  { timeoutMs, perFrameMs }: Pick<SceneLimits, "timeoutMs" | "perFrameMs">,
): number {
  if (!frames) return timeoutMs
  const pixels = width * height
  const factor = Number.isFinite(pixels) && pixels > 0 ? Math.max(1, pixels / (1920 * 1080)) : 1
  return Math.max(timeoutMs, Math.round(frames * perFrameMs * factor))
}
