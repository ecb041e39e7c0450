// The application quits only with an empty queue: the user chooses between cancelling what is in it and waiting.
import { messageOf } from "../service/base/common.ts"
import { formatNumber, t } from "./i18n.ts"
import type { Shell } from "./shell/types.ts"

export interface TaskQueue {
  /** Those that wait. */
  queue: readonly unknown[]
  /** Those and the running one, oldest first. */
  queued: ReadonlySet<string>
  subscribe(listener: (event: { type: string }) => void): () => unknown
  cancel(id: string): Promise<unknown>
}

export function createQuitController(service: TaskQueue, quit: () => void) {
  let isDraining = false
  let isCancelling = false
  let isFinished = false

  function check(): void {
    if (!isDraining || isCancelling || isFinished || service.queued.size) return
    isFinished = true
    quit()
  }
  // The queue lets go of a task after it has told of its end.
  const dispose = service.subscribe(() => setImmediate(check))

  return {
    get draining() {
      return isDraining
    },
    async request(cancel: boolean): Promise<void> {
      if (isDraining) return
      isDraining = true
      isCancelling = cancel
      try {
        // Newest first, or each would start when the one before it has gone.
        if (cancel) for (const id of [...service.queued].reverse()) await service.cancel(id)
      } catch (error) {
        isDraining = false
        throw error
      } finally {
        isCancelling = false
      }
      check()
    },
    dispose,
  }
}

export function installQuitQuestion(app: Pick<Shell, "on" | "quit" | "dialogs">, service: TaskQueue) {
  let allowQuit = false
  let isPrompting = false
  const controller = createQuitController(service, () => {
    allowQuit = true
    app.quit()
  })

  async function ask(): Promise<void> {
    isPrompting = true
    try {
      const counts = { count: formatNumber(service.queued.size), queuedCount: formatNumber(service.queue.length) }
      const answer = await app.dialogs.ask({
        type: "question",
        title: t("desktop.quitTitle"),
        message: t("desktop.quitQuestion"),
        detail: t("desktop.quitDetail", counts),
        buttons: [t("desktop.quitCancel"), t("desktop.quitWait")],
        defaultId: 1,
        cancelId: 1,
      })
      await controller.request(answer === 0)
    } catch (error) {
      await app.dialogs.error(t("desktop.quitFailed"), messageOf(error))
    } finally {
      isPrompting = false
    }
  }

  app.on("before-quit", ({ refuse }) => {
    allowQuit ||= !service.queued.size
    if (allowQuit) return
    refuse()
    if (!isPrompting && !controller.draining) void ask()
  })
  app.on("will-quit", controller.dispose)
  return {
    get allowQuit() {
      return allowQuit
    },
    get draining() {
      return controller.draining
    },
  }
}
