// A request to show a preview brings the window forward, and reaches a page that was still loading when it came.
import type { FocusEvent } from "../../contracts/work/job-event-types.ts"
import { WORK_ID_PATTERN } from "../../service/base/disk/ids.ts"
import type { Window } from "../shell/types.ts"

interface Presenter {
  getWindow(): Pick<Window, "state" | "show" | "focus"> | undefined
  showWindow(): unknown
  send(event: object): unknown
  now?(): number
}

const REPLAY_MS = 30_000

export function createPreviewPresenter({ getWindow, showWindow, send, now = Date.now }: Presenter) {
  const waiting = new Map<string, { event: object; at: number }>()
  return {
    /** The page gets the event itself like every other. */
    receive(event: object): void {
      const { type, openPreview, sourceRefresh, jobId } = (event ?? {}) as Partial<FocusEvent>
      if (type !== "focus" || openPreview !== true || sourceRefresh === true) return
      if (typeof jobId !== "string" || !WORK_ID_PATTERN.test(jobId)) return
      waiting.set(jobId, { event, at: now() })
      const window = getWindow()
      if (!window || window.state().destroyed) return void showWindow()
      window.show()
      window.focus()
    },
    replay(): void {
      const recent = [...waiting.values()].filter(({ at }) => at >= now() - REPLAY_MS)
      waiting.clear()
      for (const { event } of recent) send(event)
    },
    get pending() {
      return waiting.size
    },
  }
}
