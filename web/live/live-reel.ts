// The shipped samples, one after another, in the live dialog.
import type { JobRecord } from "../../contracts/work/job.ts"
import { byId } from "../common/elements.ts"
import { browserLanguageUrl, languageItems, localizeSample, uiSampleLanguage } from "../samples/sample-locale.ts"
import type { Get, Post, Sample } from "../samples/sample-types.ts"
import { workErrorText } from "../text/error-text.ts"
import { formatNumber, t } from "../text/i18n.ts"
import { showStatus } from "./live-frame.ts"
import { openLivePlayer, stopLivePlayer, waitForVisible } from "./live-player.ts"
import { sampleHowMadeView } from "./live-sample-sections.ts"
import type { LiveChoice } from "./live-types.ts"
import { openWaitingDialog } from "./live-waiting.ts"

export {
  bindCopy,
  copyPromptText,
  sampleHowMadeView,
  showSampleHowMade,
  showSamplePrompt,
} from "./live-sample-sections.ts"

interface ReelOptions {
  api: Get
  post: Post
  toast(message: string): void
  onMakeMine(sample: Sample): unknown
  onCopy?(sample: Sample, choice: LiveChoice): unknown
  locale?: string
}

/**
 * With PAUSE_MS between reads this allows at least 96 seconds (240 × 400 ms). Time spent in the
 * requests and in waitForVisible comes on top and uses up no reads.
 */
const READS = 240
const PAUSE_MS = 400
const SKIP_MS = 1200

/**
 * Keyed by sample number and holding promises, not results, so that preparing ahead and the
 * sample's own turn share one job. The map outlives a single reel.
 */
const preparations = new Map<string, Promise<JobRecord | null>>()

/** Nothing when a later request has withdrawn it from the queue. */
async function compile(number: string, { api, post }: ReelOptions): Promise<JobRecord | null> {
  const { jobId } = await post(`/api/samples/${number}/live`, { language: uiSampleLanguage() })
  for (let read = 0; read < READS; read++) {
    await waitForVisible()
    const work: JobRecord = await api(`/api/jobs/${jobId}`)
    // A compiled work whose audio is pending is not handed out yet; the loop reads on.
    if (work.status === "compiled" && !work.audioPending) return work
    if (work.status === "cancelled") return null
    if (work.status === "error" || work.status === "interrupted") throw new Error(workErrorText(work))
    await new Promise(resolve => setTimeout(resolve, PAUSE_MS))
  }
  throw new Error(t("live.samplePrepareTimeout", { number }))
}

function prepare({ no }: Sample, options: ReelOptions): Promise<JobRecord | null> {
  const known = preparations.get(no)
  if (known) return known
  const started = compile(no, options)
  const forget = () => preparations.delete(no)
  preparations.set(no, started)
  // A withdrawn (null) or failed preparation is forgotten, so the next call posts a new one. The
  // second handler keeps this side chain from rejecting, while callers still see the failure
  // through the returned promise.
  started.then(work => work || forget(), forget)
  return started
}

/**
 * The second address is asked only when the first leaves no sample visible in this locale. A
 * request that fails is not a reason to go on: it rejects at once.
 */
async function readSamples({ api, locale = "zh" }: ReelOptions): Promise<Sample[]> {
  for (const address of ["/api/samples/reel", "/api/samples"]) {
    const { samples = [] }: { samples?: Sample[] } = await api(browserLanguageUrl(address))
    const visible = languageItems(samples, { locale })
    if (visible.length) return visible.map(sample => localizeSample(sample, locale))
  }
  throw new Error(t("live.noSamples"))
}

export async function openSampleReel(options: ReelOptions): Promise<void> {
  const { post, toast, onMakeMine, onCopy } = options
  // The failure is shown as a toast and void turns it into undefined, so the reel ends here before
  // a running player is stopped or the dialog is touched.
  const samples = await readSamples(options).catch(error => void toast(error.message))
  if (!samples) return
  const total = samples.length
  let index = 0
  let stopped = false

  const play = async (place: number): Promise<void> => {
    if (stopped) return
    // Wraps at both ends: with 5 samples, place 5 becomes 0 and place -1 becomes 4.
    const at = (place + total) % total
    const sample = samples[at]
    const isCurrent = () => !stopped && index === at
    // An end may be reported twice, and an older player's late: neither may skip a sample.
    const step = (delta: number) => void (isCurrent() && play(at + delta))
    // Set before the first await, because this is what makes isCurrent false for a play of another
    // place that is still waiting.
    index = at
    showStatus(t("live.samplePreparing", { number: sample.no, title: sample.title }), "preparing")
    try {
      let work: JobRecord | null = null
      // Null means that the job was withdrawn. By then prepare has forgotten it, so another turn
      // of the loop posts a new request, as long as this sample is still the current one.
      while (!work && isCurrent()) work = await prepare(sample, options)
      if (!work || !isCurrent()) return
      // Its failure is shown when its turn comes.
      prepare(samples[(at + 1) % total], options).catch(() => {})
      const counts = { position: formatNumber(at + 1), total: formatNumber(total) }
      await openLivePlayer(work, {
        sample,
        post,
        toast,
        isCurrent,
        autoplay: true,
        startSeconds: 0,
        onEnded: () => step(1),
        reel: {
          label: t("live.samplePosition", { number: sample.no, ...counts }),
          onPrev: () => step(-1),
          onNext: () => step(1),
          onMakeMine() {
            dialog.close()
            return onMakeMine(sample)
          },
          onCopy: onCopy && (choice => onCopy(sample, choice)),
          prompt: sample.prompt,
          howMade: sampleHowMadeView(sample),
        },
      })
    } catch (error) {
      if (!isCurrent()) return
      showStatus(t("live.sampleSkip", { message: (error as Error).message }), "warning")
      // The 1 is passed to step as its delta. Since step asks isCurrent when the timer fires,
      // moving to another sample or closing the dialog in the meantime cancels the skip.
      setTimeout(step, SKIP_MS, 1)
    }
  }

  stopLivePlayer()
  const dialog = openWaitingDialog(t("live.sampleReel"))
  byId("liveReel").hidden = false
  dialog.addEventListener("close", function stop() {
    // The event of an earlier closing may arrive after the dialog has opened again.
    if (dialog.open) return
    // Final for this reel: each isCurrent made by it is false from now on, so pending preparations
    // and timers come to nothing. Opening the reel again starts with fresh variables.
    stopped = true
    dialog.removeEventListener("close", stop)
  })
  await play(0)
}
