// An Android device records onto itself; the file is fetched and removed there.
import { extname, join } from "node:path"
import { run } from "../../base/common.ts"
import { captureError, failingAs } from "./capture-error.ts"
import type { CaptureOptions } from "./capture-options.ts"
import { type Execute, timeLimit, writtenFile } from "./recorder.ts"

/**
 * Fixed places on the device. The extension is used again for the local file, so a recording
 * arrives as screen.mp4 and a picture as screen.png.
 */
const [PICTURE, RECORDING] = ["/sdcard/quenlomir-capture.png", "/sdcard/quenlomir-capture.mp4"]
const HINTS = {
  install:
    "安装 Android SDK Platform Tools 并加入 PATH（如 brew install --cask android-platform-tools），确认 adb devices 可用。",
  state: "运行 adb devices 确认设备状态为 device（而非 unauthorized/offline）。",
  connect: "用 USB 或无线调试连接设备，在设备上允许该电脑的调试授权后运行 adb devices 确认状态为 device。",
  failed: "确认设备已连接并授权调试、/sdcard 可写，且屏幕未被系统权限对话框拦截。",
}

const inShell = (serial: string, ...command: string[]) => ["-s", serial, "shell", ...command]
export const androidScreenshotArgs = (serial: string, remote = PICTURE) => inShell(serial, "screencap", "-p", remote)
/** The recorder takes whole seconds only; the clip is cut to its length afterwards. */
export const androidRecordArgs = (serial: string, seconds: number, remote = RECORDING) =>
  inShell(serial, "screenrecord", "--time-limit", String(Math.ceil(seconds)), remote)
/**
 * Without the shell, unlike its neighbours: `pull` is a command of adb itself and writes to a path
 * on this computer.
 */
export const androidPullArgs = (serial: string, remote: string, file: string) => ["-s", serial, "pull", remote, file]
export const androidCleanupArgs = (serial: string, remote: string) => inShell(serial, "rm", remote)

/**
 * Gives the serial to use: the one asked for if it is ready, else the only one that is ready. With
 * several and none asked for it refuses to choose.
 */
export async function resolveAndroidDevice(serial?: string, execute: Execute = run): Promise<string> {
  const listing = () => execute("adb", ["devices"])
  const { stdout } = await failingAs("ANDROID_UNAVAILABLE", HINTS.install, listing)
  // The first line is adb's heading.
  const lines = stdout.split("\n").slice(1)
  // A line "B2, tab, device" gives B2. One that says unauthorized or offline gives nothing, and
  // neither does the blank line at the end.
  const ready = lines.map(line => line.trim().split(/\s+/)).flatMap(([name, state]) => (state === "device" ? name : []))
  if (serial && !ready.includes(serial)) {
    // The sentence names the serial, but the code is the same as when no device is connected, so
    // callers have one case to handle.
    const details = { code: "ANDROID_NOT_FOUND", params: { serial }, hint: HINTS.state }
    throw captureError("ANDROID_SERIAL_UNKNOWN", details)
  }
  if (serial || ready.length === 1) return serial || ready[0]
  // Zero was not caught above either, so the count decides between too many and none; the hint for
  // too many lists their serials.
  throw ready.length
    ? captureError("ANDROID_AMBIGUOUS", { hint: ready.join("、") })
    : captureError("ANDROID_NOT_FOUND", { hint: HINTS.connect })
}

/**
 * Choosing the device has errors of its own, which pass through unchanged; a failing recording or
 * fetch gets the general name. The steps depend on each other: record, fetch, and only then
 * remove.
 */
export function captureAndroid({ serial: asked, seconds }: CaptureOptions, folder: string, execute: Execute) {
  return failingAs("ANDROID_FAILED", HINTS.failed, async () => {
    const serial = await resolveAndroidDevice(asked, execute)
    const remote = seconds ? RECORDING : PICTURE
    const file = join(folder, `screen${extname(remote)}`)
    // Only a recording gets a limit worked out from its seconds, as it keeps the command busy for
    // that long.
    if (seconds) await execute("adb", androidRecordArgs(serial, seconds), timeLimit(seconds))
    else await execute("adb", androidScreenshotArgs(serial))
    await execute("adb", androidPullArgs(serial, remote, file))
    // What stays behind is overwritten by the next capture.
    await execute("adb", androidCleanupArgs(serial, remote)).catch(() => {})
    return writtenFile(file)
  })
}
