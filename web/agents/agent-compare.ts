// When the picture before an agent's change may be compared with the one after it.
import type { AgentComparison } from "../../contracts/work/job.ts"

const STORAGE_PREFIX = "sorvane-agent-compare:"

type Work = { id?: string; beforeRef?: Partial<AgentComparison> | null } | null | undefined

interface ComparingPlayer {
  readonly comparisonJobId?: string | null
  readonly viewing?: "before" | "after"
  refresh?: () => Promise<unknown>
}

interface ComparisonContext {
  jobId?: string
  /** The work page is shown. */
  active?: boolean
  live?: ComparingPlayer | null
}

/**
 * The player must have loaded the comparison of this very job. While it still holds another job's,
 * or none, nothing may be compared.
 */
export function agentComparisonContext(job: Work, { jobId, active, live }: ComparisonContext = {}): boolean {
  if (!job?.id || !active) return false
  return jobId === job.id && live?.comparisonJobId === job.id && typeof live.refresh === "function"
}

/**
 * Names one change of one work, as "one:0123" for change "one" and ref "0123". A later change
 * gives another key, so closing the earlier comparison does not hide the new one. Null means that
 * there is nothing to compare with.
 */
export function agentComparisonKey(job: Work): string | null {
  const before = job?.beforeRef
  return before?.source === "agent" && before.ref && before.changeId ? `${before.changeId}:${before.ref}` : null
}

export function createAgentComparison({ storage }: { storage?: Pick<Storage, "getItem" | "setItem"> } = {}) {
  // By job id, the key of the change whose comparison was closed. It is asked before storage.
  const closed = new Map<string, string>()
  const returns = new WeakMap<ComparingPlayer, Promise<unknown>>()

  // Storage may refuse every access; the page's own memory then holds until it is reloaded.
  function stored(id: string): string | null | undefined {
    try {
      return storage?.getItem(STORAGE_PREFIX + id)
    } catch {
      return null
    }
  }
  function store(id: string, key: string): void {
    try {
      storage?.setItem(STORAGE_PREFIX + id, key)
    } catch {}
  }

  return {
    visible(job: Work, context?: ComparisonContext): boolean {
      const key = agentComparisonKey(job)
      if (!key || !job?.id || !agentComparisonContext(job, context)) return false
      // Storage is read only if this page has closed nothing for the job. An older key left there
      // does not match, and the comparison shows.
      return (closed.get(job.id) ?? stored(job.id)) !== key
    },

    /** Back to the present picture; those who ask at the same time share one refresh. */
    restore(live: ComparingPlayer | null | undefined): Promise<unknown> {
      if (!live?.refresh || live.viewing !== "before") return Promise.resolve()
      // The entry goes when the refresh settles, also when it fails, so that a later call starts a
      // new one instead of getting the old result.
      const running = returns.get(live) ?? live.refresh().finally(() => returns.delete(live))
      returns.set(live, running)
      return running
    },

    reveal(job: Work): void {
      if (!job?.id || !agentComparisonKey(job)) return
      // Both places have to be cleared: with the entry gone from memory, visible() falls back to
      // storage, where the closing would still stand.
      closed.delete(job.id)
      store(job.id, "")
    },

    dismiss(job: Work): void {
      const key = agentComparisonKey(job)
      if (!job?.id || !key) return
      closed.set(job.id, key)
      store(job.id, key)
    },
  }
}

/**
 * Neither side is marked as pressed afterwards. Elements that the document lacks are skipped.
 */
export function resetLiveComparison(doc: Document = document): void {
  doc.getElementById("liveCompare")?.setAttribute("hidden", "")
  for (const id of ["liveCompareBefore", "liveCompareAfter"]) {
    doc.getElementById(id)?.setAttribute("aria-pressed", "false")
  }
  doc.getElementById("liveCompareNote")?.replaceChildren()
}
