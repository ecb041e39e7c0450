// How long a storyboard is waited for. After the warning the user may end the attempt; a little later it ends anyway.
import { messageOf } from "../../base/common.ts"

type WaitBudget = { warningMs: number; graceMs: number }
/** Times in milliseconds since the epoch. */
export type WaitWindow = { attemptId: string; startedAt: number; warningAt: number; deadlineAt: number }

interface WaitOptions {
  targetSeconds?: number
  /** The window before the attempt starts, null once it has settled. */
  onState: (window: WaitWindow | null) => unknown
  shouldStop: (attemptId: string) => boolean | Promise<boolean>
  onWarning?: () => void
  budget?: WaitBudget
  pollMs?: number
}

// "等待结束" is how a failure is later told from a stop by the user.
const DEADLINE = "分镜编稿等待结束：提醒后的30秒内仍未完成，已结束本次编稿。原文和已有产物已保留。"
const STOPPED = "你已结束本次分镜编稿。原文和已有产物已保留。"

/** Twelve minutes for a film of a minute, and one more for every further six seconds. */
export function storyboardWaitBudget(targetSeconds = 60): WaitBudget {
  const target = Number.isFinite(targetSeconds) ? Math.max(60, targetSeconds) : 60
  return { warningMs: Math.round((12 + (target - 60) / 6) * 60_000), graceMs: 30_000 }
}

export function storyboardTimeLimitMs(targetSeconds?: number): number {
  const { warningMs, graceMs } = storyboardWaitBudget(targetSeconds)
  return warningMs + graceMs
}

/** Returns only when `generate` has settled: no provider writes into the work after its lock is gone. */
export async function waitForStoryboard<Result>(
  generate: (signal: AbortSignal) => Promise<Result>,
  options: WaitOptions,
): Promise<Result> {
  const { onState, shouldStop, onWarning, budget = storyboardWaitBudget(options.targetSeconds), pollMs = 250 } = options
  const controller = new AbortController()
  const { signal } = controller
  const attemptId = crypto.randomUUID()
  const startedAt = Date.now()
  const warningAt = startedAt + budget.warningMs
  const deadlineAt = warningAt + budget.graceMs
  await onState({ attemptId, startedAt, warningAt, deadlineAt })

  let isSettled = false
  let isAsking = false
  const abort = (message: string) => {
    if (!isSettled) controller.abort(new Error(message))
  }
  const askToStop = async () => {
    if (isAsking || signal.aborted) return
    isAsking = true
    try {
      if (await shouldStop(attemptId)) abort(STOPPED)
    } catch (error) {
      abort(`无法读取编稿结束请求：${messageOf(error)}`)
    } finally {
      isAsking = false
    }
  }
  const at = (time: number, action: () => void) => setTimeout(action, Math.max(0, time - Date.now()))
  const timers = [at(warningAt, () => onWarning?.()), at(deadlineAt, () => abort(DEADLINE))]
  const poll = setInterval(askToStop, pollMs)

  try {
    const result = await generate(signal)
    signal.throwIfAborted()
    return result
  } catch (error) {
    throw signal.aborted ? signal.reason : error
  } finally {
    isSettled = true
    for (const timer of timers) clearTimeout(timer)
    clearInterval(poll)
    await onState(null)
  }
}
