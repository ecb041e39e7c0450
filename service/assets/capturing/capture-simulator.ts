// An iOS simulator that is running already; none is ever booted or installed.
import { join } from "node:path"
import { run } from "../../base/common.ts"
import { captureError, failingAs } from "./capture-error.ts"
import type { CaptureOptions } from "./capture-options.ts"
import { type Execute, recordUntilStopped, writtenFile } from "./recorder.ts"

/**
 * Anchored at both ends, so a device name that merely contains a UDID is still looked up as a
 * name.
 */
export const SIMULATOR_UDID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i
type Simulator = { name: string; udid: string; state: string }

const HINTS = {
  install: "请安装 Xcode 及命令行工具（xcode-select --install），确认 xcrun simctl list devices 可用。",
  boot: "先在 Simulator.app 里启动一台设备，或运行 xcrun simctl boot <名称或 UDID>；用 xcrun simctl list devices 查看已安装的设备。",
  list: "用 xcrun simctl list devices 查看已安装的模拟器名称与状态。",
  failed: "确认已安装 Xcode 命令行工具、所选模拟器已启动，且没有另一个 recordVideo 进程占用它。",
}

export const simulatorScreenshotArgs = (udid: string, file: string) => ["simctl", "io", udid, "screenshot", file]
/**
 * With --force the recording replaces a file that already exists under this name.
 */
export function simulatorRecordArgs(udid: string, file: string): string[] {
  return ["simctl", "io", udid, "recordVideo", "--codec=h264", "--force", file]
}

const isBooted = ({ state }: Simulator) => state === "Booted"

/**
 * A UDID is returned as it is, without asking simctl, so an unknown one shows up only when the
 * capture itself fails. A name or no device at all needs the list.
 */
export async function resolveSimulatorDevice(device?: string, execute: Execute = run): Promise<string> {
  if (device && SIMULATOR_UDID.test(device)) return device
  const all = await failingAs("SIMULATOR_UNAVAILABLE", HINTS.install, async () => {
    const { stdout } = await execute("xcrun", ["simctl", "list", "devices", "--json"])
    // The JSON groups the devices by runtime, one array under each key; flat() joins them, so one
    // name can occur several times.
    return Object.values<Simulator[]>(JSON.parse(stdout).devices).flat()
  })
  if (device) {
    const named = all.filter(({ name }) => name === device)
    if (!named.length) {
      const details = { code: "SIMULATOR_NOT_FOUND", params: { device }, hint: HINTS.list }
      throw captureError("SIMULATOR_NAME_UNKNOWN", details)
    }
    // Among devices of the same name a booted one wins. If none is booted, the first listed is
    // returned although it is shut down.
    return (named.find(isBooted) ?? named[0]).udid
  }
  // With no device given, the choice must be unambiguous: one booted simulator is taken, none is
  // an error, and two or more are listed with their UDIDs in the hint.
  const booted = all.filter(isBooted)
  if (booted.length === 1) return booted[0].udid
  if (!booted.length) throw captureError("SIMULATOR_NOT_FOUND", { hint: HINTS.boot })
  const choices = booted.map(({ name, udid }) => `${name} (${udid})`).join("；")
  throw captureError("SIMULATOR_AMBIGUOUS", { hint: choices })
}

export function captureSimulator({ device, seconds }: CaptureOptions, folder: string, execute: Execute) {
  return failingAs("SIMULATOR_FAILED", HINTS.failed, async () => {
    const udid = await resolveSimulatorDevice(device, execute)
    // The length alone decides between clip and picture: 0 or no seconds means a screenshot.
    const file = join(folder, seconds ? "screen.mov" : "screen.png")
    // recordVideo runs until it is interrupted. For 5 seconds the signal comes after 5,000 ms, and
    // the limit of 35,000 ms leaves it time to finish the file.
    if (seconds) await recordUntilStopped("xcrun", simulatorRecordArgs(udid, file), seconds, execute)
    else await execute("xcrun", simulatorScreenshotArgs(udid, file))
    return writtenFile(file)
  })
}
