// One run of the bundler, in memory and within a time budget.
import { type BuildContext, type BuildOptions, context, type Metafile, type OutputFile, stop } from "esbuild"

export type Built = { outputFiles: OutputFile[]; metafile: Metafile }

const MAX_TIMER_MS = 2 ** 31 - 1

/** Null when the time is up first. The options are asked for each attempt. */
export function buildWithin(budgetMs: number, options: () => BuildOptions): Promise<Built | null> {
  return withBundler(async () => {
    const starting = context({ ...options(), write: false, metafile: true })
    const building = starting.then(started => started.rebuild())
    if (!(await endsWithin(budgetMs, building))) {
      // The context may still be starting; it is stopped as soon as it stands.
      starting.then(abandon).catch(() => {})
      return null
    }
    try {
      return await building
    } finally {
      await starting.then(started => started.dispose())
    }
  })
}

/** The bundler is a process of its own. Once it has ended, every call fails until it is let go. */
export async function withBundler<T>(work: () => Promise<T>, attempts = 2): Promise<T> {
  try {
    return await work()
  } catch (error) {
    const isDead = error instanceof Error && /^The service (was stopped|is no longer running)/.test(error.message)
    if (isDead) void stop()
    if (!isDead || attempts === 1) throw error
    return withBundler(work, attempts - 1)
  }
}

/** A failure counts as an end. */
function endsWithin(budgetMs: number, work: Promise<unknown>): Promise<boolean> {
  return new Promise(resolve => {
    const timer = setTimeout(resolve, Math.min(budgetMs, MAX_TIMER_MS), false)
    const finish = () => {
      clearTimeout(timer)
      resolve(true)
    }
    work.then(finish, finish)
  })
}

async function abandon(started: BuildContext) {
  await started.cancel()
  await started.dispose()
}
