// What the application knows of its own life: tasks that the last run left, crashes, updates. Pages read it in the state.
import { isRecord } from "../contracts/values.ts"
import { can } from "../service/base/channel.ts"
import { type RouteResult, refuse } from "../service/base/messages/route-results.ts"
import { tidyTemporaryFiles } from "../service/opening/temporary-files.ts"
import { recoverInterruptedTasks } from "../service/tasks/interrupted-tasks.ts"
import { keepPromises } from "../service/tasks/promised-tasks.ts"
import { ensureDesktopLocale, t } from "./i18n.ts"
import type { BridgeInput, JobBridge } from "./pages/job-bridge.ts"
import { SETTINGS_ROUTE } from "./pages/settings-channel.ts"
import type { TaskQueue } from "./quit.ts"
import type { Shell } from "./shell/types.ts"
import {
  readCrashReportEnabled,
  setCrashReportEnabled,
  writeCrashReport,
  writeCrashReportSync,
} from "./upkeep/crash-report.ts"
import { readUpdaterStatus } from "./upkeep/updater.ts"

interface Lifecycle {
  app: Pick<Shell, "on" | "version">
  bridge: Pick<JobBridge, "dispatch">
  service: Pick<TaskQueue, "subscribe">
  readUpdateState?: () => unknown
}

export async function installDesktopLifecycle({ app, bridge, service, readUpdateState }: Lifecycle): Promise<void> {
  // The texts come first, because refusals further down are worded with t.
  await ensureDesktopLocale()
  const recovered = await recoverInterruptedTasks()
  // keepPromises is awaited now; what it resolves to is the handler that runs at the quit.
  app.on("will-quit", await keepPromises())
  // Not awaited, so the start does not wait for the tidying.
  void tidyTemporaryFiles()
  recordCrashes(app, service)
  // Taken before bridge.dispatch is replaced below. Read from the bridge later, it would be the
  // wrapper, which would then call itself without end.
  const { dispatch } = bridge

  // Splits one request between two stores. The other settings go first, so their refusal leaves
  // the crash preference as it was. A body of only { crashReportEnabled: true } skips the settings
  // route and is answered with 200 and that same value.
  async function saveWithCrashPreference(input: BridgeInput): Promise<RouteResult> {
    const { crashReportEnabled, ...body } = input.body
    // Checked before anything is saved, so a wrong type changes neither store.
    if (typeof crashReportEnabled !== "boolean") return refuse(400, t("desktop.crashSettingBoolean"))
    const saved = Object.keys(body).length
      ? await dispatch(SETTINGS_ROUTE, { ...input, body })
      : { status: 200, body: {} }
    if (saved.status !== 200) return saved
    await setCrashReportEnabled(crashReportEnabled)
    return { status: 200, body: { ...saved.body, crashReportEnabled } }
  }

  // Two routes are treated specially, all others pass through unchanged. A failed state answer
  // also passes as it is, without the lifecycle part.
  bridge.dispatch = async (route, input) => {
    const isCrashPreference = isRecord(input?.body) && Object.hasOwn(input.body, "crashReportEnabled")
    if (route === SETTINGS_ROUTE && isCrashPreference) return saveWithCrashPreference(input)
    const answer = await dispatch(route, input)
    if (route !== "GET /api/state" || answer.status !== 200) return answer
    // The updater and the crash preference are read anew for each request; recovered is what this
    // start found and stays the same.
    const lifecycle = {
      updater: await (readUpdateState ?? readUpdaterStatus)(),
      crashReportEnabled: await readCrashReportEnabled(),
      crashUploadAllowed: can("crashUpload"),
      recovered,
    }
    return { status: 200, body: { ...answer.body, lifecycle } }
  }
}

/** A record must never cause a second failure. */
function recordCrashes(app: Lifecycle["app"], service: Lifecycle["service"]): void {
  const { version } = app
  // The application goes on after a failed page, so this record may be written asynchronously, and
  // a failed write is dropped.
  const onRenderFailure = () =>
    void writeCrashReport({ version, stage: "rendering", code: "render-failed" }).catch(() => {})
  // The monitor event only observes: the process still ends as it would have. Hence the
  // synchronous write, since nothing asynchronous is sure to finish.
  const onFatal = (_: unknown, origin: string) => {
    try {
      const code = origin === "unhandledRejection" ? "unhandled-rejection" : "unexpected-exception"
      writeCrashReportSync({ version, stage: "startup", code })
    } catch {
      // The process is ending with the failure that matters.
    }
  }
  process.on("uncaughtExceptionMonitor", onFatal)
  // The list grows: each window that is created later adds the removal of its own page-gone
  // listener, so the loop at the quit reaches those too.
  const stops = [
    () => process.off("uncaughtExceptionMonitor", onFatal),
    service.subscribe(({ type }) => type === "error" && onRenderFailure()),
    app.on("window-created", ({ window }) => void stops.push(window.on("page-gone", onRenderFailure))),
  ]
  app.on("will-quit", () => {
    for (const stop of stops) stop()
  })
}
