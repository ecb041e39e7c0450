// From a sample's number to a work that plays. Everyone who asks for the same one waits for the same request.
import type { JobRecord } from "../../contracts/work/job.ts"
import { waitForVisible } from "../live/live.ts"
import { uiSampleLanguage } from "../samples/sample-locale.ts"
import type { Get, Post } from "../samples/sample-types.ts"
import { workErrorText } from "../text/error-text.ts"
import { t } from "../text/i18n.ts"
import { queuedWorkLabel } from "../text/work-status.ts"

/**
 * getState may be left out or may give nothing, so the fields are optional and waitingText starts
 * from empty lists.
 */
export type QueueState = { queued?: string[]; jobs?: JobRecord[]; tasks?: { id: string }[] }
export type PreparationHost = { api: Get; post: Post; getState?: () => QueueState | null | undefined }
type Consumer = { isNeeded: () => boolean; onPreparing?: (text: string) => void }

/** Gives nothing when nobody needs the work any more. */
export type Prepare = (no: string, options?: Partial<Consumer> & { language?: string }) => Promise<JobRecord | null>

/**
 * With a pause of 400 ms after each unfinished look, 300 looks wait at least 120 seconds before
 * the timeout error. A look that finds the job cancelled uses up an attempt but skips the pause.
 */
const ATTEMPTS = 300
const PAUSE_MS = 400

export function createPreparation({ api, post, getState }: PreparationHost): Prepare {
  // Keyed by number and language. A finished work stays here and answers later calls without a new
  // request, while an empty result or a failure is dropped so that the next call starts afresh.
  const entries = new Map<string, { consumers: Set<Consumer>; result: Promise<JobRecord | null> }>()

  function waitingText(work: JobRecord): string {
    if (work.status === "compiled") return t("library.preparingSound")
    const { queued = [], jobs = [], tasks = [] } = getState?.() ?? {}
    // When tasks are listed, this work is placed behind them all: tasks a and b give the queue a,
    // b, work. Otherwise the reported queue is used as it is.
    const queue = tasks.length ? [...tasks.map(({ id }) => id), work.id] : queued
    const label = work.status === "queued" ? queuedWorkLabel(work, { queued: queue, jobs }) : ""
    return label && label !== t("status.startProduction") ? label : t("library.preparing")
  }

  async function compile(no: string, language: string, consumers: Set<Consumer>): Promise<JobRecord | null> {
    // Evaluated anew at each use, because callers join and lose interest while the polling goes
    // on.
    const waiting = () => [...consumers].filter(({ isNeeded }) => isNeeded())
    const request = async (): Promise<string> => (await post(`/api/samples/${no}/live`, { language })).jobId
    let id = await request()
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      await waitForVisible()
      if (!waiting().length) return null
      const work: JobRecord = await api(`/api/jobs/${id}`)
      // Its picture is there before its music, and no later one reaches the player of a sample.
      if (work.status === "compiled" && !work.audioPending) return work
      if (work.status === "error" || work.status === "interrupted") {
        throw new Error(work.error ? workErrorText(work) : t("library.prepareFailed", { no }))
      }
      // It gave way to a sample that was asked for later, which is no failure.
      if (work.status === "cancelled") {
        if (!waiting().length) return null
        id = await request()
        continue
      }
      for (const { onPreparing } of waiting()) onPreparing?.(waitingText(work))
      await new Promise(resolve => setTimeout(resolve, PAUSE_MS))
    }
    throw new Error(t("library.prepareTimeout", { no }))
  }

  return async (no, { isNeeded = () => true, onPreparing, language = uiSampleLanguage() } = {}) => {
    const key = `${no}:${language}`
    const consumer = { isNeeded, onPreparing }
    let entry = entries.get(key)
    if (!entry) {
      const consumers = new Set<Consumer>()
      // The set is still empty when compile starts. Its first look at the set comes after an
      // await, and by then the caller has been added below.
      entry = { consumers, result: compile(no, language, consumers) }
      entries.set(key, entry)
      const forget = () => entries.delete(key)
      entry.result.then(work => work || forget(), forget)
    }
    entry.consumers.add(consumer)
    try {
      return await entry.result
    } finally {
      // Once the result has settled, the entry may live on, but it must not hold on to the
      // callbacks of callers that are done.
      entry.consumers.delete(consumer)
    }
  }
}
