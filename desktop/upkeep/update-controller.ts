// Updates are cautious: nothing is fetched while work is under way, and nothing installs by itself.
import { t } from "../i18n.ts"
import type { UpdateClient } from "../shell/types.ts"

type Phase = "idle" | "checking" | "downloading" | "ready" | "installing"

interface UpdateControllerOptions {
  updater: Pick<UpdateClient, "checkForUpdates" | "downloadUpdate" | "quitAndInstall" | "on" | "off">
  source: string
  enabled: boolean
  currentVersion: string
  busy(): boolean
  log(code: string): void
  changed?(): void
  /** Answers what undoes the preparation. */
  prepareInstall?(): () => void
  now?(): number
}

const RETRY_MS = 60_000
const CHECK_MS = 6 * 3_600_000
/**
 * Groups 1 to 3 hold the numbers and group 4 the pre-release tag with its hyphen. Leading zeros do
 * not match, so "1.09.0" is no version at all.
 */
const VERSION = /^v?(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)(-[\dA-Za-z.-]+)?(\+[\dA-Za-z.-]+)?$/

/** A pre-release is never taken, though one may be running. */
function isNewerVersion(version: unknown, than: string): boolean {
  const [offered, running] = [VERSION.exec(String(version)), VERSION.exec(than)]
  if (!offered || !running || offered[4]) return false
  // The first part that differs decides: 1.10.0 against 1.9.0 gives [0, 1, 0], and find(Boolean)
  // skips the zero and answers 1. With equal numbers it answers undefined, and the offer counts as
  // newer only if a pre-release is running, as 1.9.0 is over 1.9.0-beta.
  const difference = [1, 2, 3].map(at => Number(offered[at]) - Number(running[at])).find(Boolean)
  return difference ? difference > 0 : Boolean(running[4])
}

export function preferenceStatus(enabled: boolean, source: string) {
  const configured = source !== ""
  const state = enabled ? "desktop.updateEnabled" : "desktop.updateDisabled"
  return {
    enabled,
    configured,
    channel: configured ? "stable" : null,
    text: t(configured ? state : "desktop.updateUnconfigured"),
  }
}

export function createUpdateController(options: UpdateControllerOptions) {
  const { updater, source, currentVersion, busy, log, changed, prepareInstall, now = Date.now } = options
  let { enabled } = options
  let phase: Phase = "idle"
  let candidate = ""
  let ready = ""
  /** Counts changes of the preference: what began before one does not count after it. */
  let epoch = 0
  let downloading: AbortController | undefined
  let checkedAt = 0
  let downloadedAt = 0
  let undoInstall: (() => void) | undefined
  let isDisposed = false

  // Asked afresh before each step and again after the check's await, since work, preference and
  // phase can change meanwhile.
  const isAllowed = () => !isDisposed && enabled && source !== "" && !busy() && phase !== "installing"
  const isNewer = (version: unknown) => isNewerVersion(version, currentVersion)
  const isIn = (wanted: Phase) => phase === wanted

  // Called without a phase, it only announces that something else in the status has changed. A
  // listener that throws is logged and swallowed; otherwise its error would end a check or
  // download halfway and leave the phase stuck.
  function enter(next: Phase = phase): void {
    phase = next
    try {
      changed?.()
    } catch {
      log("UPDATE_NOTIFICATION_FAILED")
    }
  }

  async function check(): Promise<void> {
    if (!isAllowed() || !isIn("idle")) return
    const began = epoch
    candidate = ""
    checkedAt = now()
    enter("checking")
    try {
      const { isUpdateAvailable, version } = await updater.checkForUpdates()
      // The answer may arrive after work began or the preference changed, so both are tested again
      // before the version is kept.
      if (began === epoch && isAllowed() && isUpdateAvailable && isNewer(version)) candidate = version
    } catch {
      log("UPDATE_UNAVAILABLE")
    }
    enter("idle")
    // With no acceptable version the candidate is still "", which VERSION does not match, so
    // download() returns at once.
    if (began === epoch) await download()
  }

  async function download(): Promise<void> {
    if (!isAllowed() || !isNewer(candidate) || !isIn("idle")) return
    const began = epoch
    downloading = new AbortController()
    const { signal } = downloading
    downloadedAt = now()
    enter("downloading")
    try {
      await updater.downloadUpdate(signal)
    } catch {
      log(signal.aborted ? "UPDATE_DOWNLOAD_PAUSED" : "UPDATE_UNAVAILABLE")
    }
    downloading = undefined
    if (began !== epoch) candidate = ""
    // onDownloaded may have moved the phase to "ready" during the await, and that must stand. Only
    // a download that ended without it falls back to "idle"; its candidate is kept, so that tick()
    // can try again.
    enter(isIn("downloading") ? "idle" : phase)
  }

  function onDownloaded({ version }: { version: string }): void {
    // The version must be the one check() chose. setEnabled() empties the candidate, so a download
    // that finishes after a change of preference is dropped here.
    if (!isAllowed() || downloading?.signal.aborted || !isNewer(version) || version !== candidate) return
    ready = version
    enter("ready")
  }

  function undo(): void {
    undoInstall?.()
    undoInstall = undefined
  }

  function onError(): void {
    if (isDisposed) return
    log("UPDATE_UNAVAILABLE")
    undo()
    // Only a failed installation changes the phase here, going back to "ready" so that it can be
    // asked for again. During a check or download the phase stays, because those methods leave it
    // themselves.
    const before = ready ? "ready" : "idle"
    enter(isIn("installing") ? before : phase)
  }

  updater.on("update-downloaded", onDownloaded)
  updater.on("error", onError)
  return {
    get status() {
      const can = { canInstall: isAllowed() && ready !== "", canCheck: isAllowed() && isIn("idle") }
      return { ...preferenceStatus(enabled, source), phase, version: ready || candidate, ...can }
    },
    networkAllowed: isAllowed,
    check,
    async tick(): Promise<void> {
      // A candidate left by a paused or failed download is retried once more than a minute has
      // passed since that download began: not at 60,000 ms, but at 60,001. Since checkedAt starts
      // at 0, the first tick checks straight away.
      if (candidate && now() - downloadedAt > RETRY_MS) await download()
      else if (now() - checkedAt > CHECK_MS) await check()
    },
    activityChanged(): void {
      if (!isAllowed()) downloading?.abort()
      enter()
    },
    setEnabled(value: boolean): void {
      enabled = value
      // A check under way compares this number after its await, so switching off and on again
      // still invalidates its answer, though enabled is back to true.
      epoch++
      candidate = ""
      checkedAt = 0
      if (!enabled) downloading?.abort()
      enter()
    },
    install(): boolean {
      if (!isAllowed() || !isNewer(ready) || !isIn("ready")) return false
      // The phase comes first, because it makes isAllowed() false while the installer is being
      // started. The preparation must precede quitAndInstall(), so that undoing it covers whatever
      // that call leaves behind. If either throws, onError() undoes the preparation and restores
      // "ready".
      enter("installing")
      try {
        undoInstall = prepareInstall?.()
        updater.quitAndInstall()
        return true
      } catch {
        onError()
        return false
      }
    },
    dispose(): void {
      isDisposed = true
      downloading?.abort()
      undo()
      // The error listener stays attached, since a Node emitter throws on an "error" that nobody
      // listens to; isDisposed keeps it silent.
      updater.off("update-downloaded", onDownloaded)
    },
  }
}
