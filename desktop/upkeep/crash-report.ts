// With the user's consent a crash leaves a record on this machine: its version, stage and kind, and nothing of the user's.
import { randomUUID } from "node:crypto"
import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { dataDir } from "../../service/base/disk/paths.ts"
import { ensureDesktopLocale, t } from "../i18n.ts"
import { changeDesktopOptions, type DesktopOptions, readDesktopOptions } from "../options.ts"

/**
 * Stage and code must come from these closed lists, which keeps free text, such as an error
 * message with a path in it, out of a report.
 */
export const crashStages = Object.freeze(["startup", "authoring", "audio", "rendering", "export", "shutdown"])
export const crashCodes = Object.freeze([
  "unexpected-exception",
  "unhandled-rejection",
  "startup-failed",
  "render-failed",
  "export-failed",
])

type Crash = { version: string; stage: string; code: string }

/**
 * Matches the whole string: 1.4.0 and 1.4.0-beta.2 pass, while 1.4 and 1.4.0-nightly do not.
 */
const VERSION = /^\d{1,6}\.\d{1,6}\.\d{1,6}(-(alpha|beta|rc)(\.\d{1,6})?)?$/

/**
 * Anything but a stored true, missing options included, counts as no consent.
 */
const isEnabled = () => readDesktopOptions()?.crashReport?.enabled === true
export const readCrashReportEnabled = async () => isEnabled()

export async function setCrashReportEnabled(enabled: unknown): Promise<boolean> {
  await ensureDesktopLocale()
  if (typeof enabled !== "boolean") throw new TypeError(t("desktop.crashBoolean"))
  // Builds the options anew from the checked updater fields and the new consent; other fields are
  // not carried into the result.
  await changeDesktopOptions(options => ({ ...knownUpdater(options?.updater), crashReport: { enabled } }))
  return enabled
}

/**
 * Without a boolean enabled the updater part is dropped whole; with an unknown channel only its
 * source is, because spreading false adds nothing.
 */
function knownUpdater(updater: DesktopOptions["updater"]): DesktopOptions {
  if (typeof updater?.enabled !== "boolean") return {}
  const channel = updater.source?.channel
  const source = ["stable", "beta", "testing"].some(known => known === channel) && { source: { channel } }
  return { updater: { enabled: updater.enabled, ...source } }
}

/**
 * Loads the texts first, which the error messages of the synchronous writer need.
 */
export async function writeCrashReport(crash: Crash): Promise<boolean> {
  await ensureDesktopLocale()
  return writeCrashReportSync(crash)
}

/**
 * Consent is checked before the input, so with reports off even an invalid crash returns false
 * instead of throwing.
 */
export function writeCrashReportSync(crash: Crash): boolean {
  if (!isEnabled()) return false
  const { version, stage, code } = crash
  const { platform } = process
  if (typeof version !== "string" || !VERSION.test(version)) throw new TypeError(t("desktop.versionInvalid"))
  if (!crashStages.includes(stage)) throw new TypeError(t("desktop.crashStageInvalid"))
  if (!crashCodes.includes(code)) throw new TypeError(t("desktop.crashCodeInvalid"))
  if (!["darwin", "win32", "linux"].includes(platform)) throw new Error(t("desktop.platformUnsupported"))
  const text = `${JSON.stringify({ version, platform, stage, code, time: new Date().toISOString() }, null, 2)}\n`
  const folder = join(dataDir(), "crash")
  mkdirSync(folder, { recursive: true })
  // The wx flag fails on an existing file rather than overwriting it, and the mode gives access to
  // the owner alone.
  writeFileSync(join(folder, `${randomUUID()}.json`), text, { flag: "wx", mode: 0o600 })
  return true
}
