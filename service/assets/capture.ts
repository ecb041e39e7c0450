// A screenshot, a screen recording or a file of the user's becomes an asset, with a scene that shows it.

import { lstat, mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { codeOf } from "../../contracts/failure.ts"
import { run } from "../base/common.ts"
import { dataDir } from "../base/disk/paths.ts"
import { exists, storeFolder, underPlainName } from "./asset-files.ts"
import { type CapturedAsset, registerLocalAsset } from "./captured-asset.ts"
import { captureAndroid } from "./capturing/capture-android.ts"
import { captureError, errorOutput } from "./capturing/capture-error.ts"
import { checkInput, normalisingArgs } from "./capturing/capture-media.ts"
import { type CaptureOptions, help, MAC_ONLY_MODES, parseArgs, validateOptions } from "./capturing/capture-options.ts"
import { captureScreen } from "./capturing/capture-screen.ts"
import { captureSimulator } from "./capturing/capture-simulator.ts"
import type { Execute } from "./capturing/recorder.ts"

export {
  androidCleanupArgs,
  androidPullArgs,
  androidRecordArgs,
  androidScreenshotArgs,
  resolveAndroidDevice,
} from "./capturing/capture-android.ts"
export { captureArgs, findWindow, permissionHint } from "./capturing/capture-screen.ts"
export { resolveSimulatorDevice, simulatorRecordArgs, simulatorScreenshotArgs } from "./capturing/capture-simulator.ts"
export { recordUntilStopped } from "./capturing/recorder.ts"
export { errorOutput, help, parseArgs, validateOptions }

/**
 * What a capture takes from its surroundings. A caller may put others in their place; by default
 * they are the real platform and the real runner.
 */
type Machine = { platform?: string; execute?: Execute }

const ELSEWHERE_HINT =
  "使用系统自带录屏或截图后运行 capture import --file <文件> --name <id> --license <授权说明>；安卓录屏在本机装好 adb 后可用。"

/**
 * Options and platform are checked before anything is written, so a refusal there does not use up
 * the name. After that come raw file, check, conversion, asset and JSON, in this order.
 */
export async function capture(asked: Partial<CaptureOptions>, machine: Machine = {}): Promise<CapturedAsset> {
  const { platform = process.platform, execute = run } = machine
  const options = validateOptions(asked)
  const { mode, name, image, audio, fit } = options
  if (platform !== "darwin" && MAC_ONLY_MODES.includes(mode))
    throw captureError("UNSUPPORTED_PLATFORM", { hint: ELSEWHERE_HINT })
  // The asset folder is checked now, so that a link on its way is found before time is spent on
  // recording.
  await realDirectory(storeFolder())
  const folder = join(await realDirectory(resolve(dataDir(), "capture")), name)
  // Making the folder is what claims the name: of two captures that ask for it at once, only one
  // succeeds. The folder is not removed after a failure, so a second try needs another name.
  if (!(await madeFolder(folder))) throw captureError("NAME_EXISTS")

  // Recordings land here first. Beside the finished files there is then nothing half done once the
  // `finally` below has cleared it.
  const raw = await mkdtemp(join(folder, "raw-"))
  try {
    const input = await obtain(options, raw, execute)
    await checkInput(input, options)
    const file = join(folder, `${name}.${image ? "png" : "mp4"}`)
    await underPlainName(input, plain => execute("ffmpeg", normalisingArgs(plain, file, options)))
    const kind = image ? "image" : "video"
    const result = await registerLocalAsset(file, { name, kind, audio, fit, metadata: originOf(options) })
    // With `wx` the write fails if the file exists instead of replacing it.
    await writeFile(join(folder, `${name}.json`), `${JSON.stringify(result, null, 2)}\n`, { flag: "wx" })
    return result
  } finally {
    await rm(raw, { recursive: true, force: true })
  }
}

async function obtain(options: CaptureOptions, raw: string, execute: Execute): Promise<string> {
  // An import is read where it lies: the raw folder stays empty, and the user's file is neither
  // moved nor changed.
  if (options.mode === "import") return resolve(String(options.file))
  // The modes screen, window and region are not in the table and fall through to `captureScreen`.
  const recorder = { simulator: captureSimulator, android: captureAndroid }[options.mode] ?? captureScreen
  return recorder(options, raw, execute)
}

/**
 * A licence that is missing or blank gives way to the usual wording. An import does not come to
 * that, as its options are refused without one.
 */
function originOf({ mode, name, license }: CaptureOptions) {
  const usual = mode === "simulator" || mode === "android" ? "用户自有录屏" : "本人录制；画面内第三方内容的权利另行确认"
  return {
    kind: "local",
    title: name,
    credit: mode === "import" ? "" : "本人录制",
    license: license?.trim() ? license : usual,
  }
}

/** False when something of that name was there already. */
async function madeFolder(path: string): Promise<boolean> {
  // Called without `recursive`, which would pass over an existing folder in silence and so hide
  // that the name is taken.
  try {
    await mkdir(path)
    return true
  } catch (error) {
    if (codeOf(error) === "EEXIST") return false
    throw error
  }
}

/** No step of the way is a link, which could lead what is written anywhere. */
export async function realDirectory(path: string): Promise<string> {
  // The parent comes first, up to the root, whose parent is itself. For /a/b the order is /, /a,
  // /a/b, so a missing folder is made inside one already checked.
  if (dirname(path) !== path) await realDirectory(dirname(path))
  if (!(await exists(path))) await madeFolder(path)
  // `lstat` looks at the link and not at its target, so a link to a folder does not count as a
  // folder here.
  if (!(await lstat(path)).isDirectory()) throw captureError("UNSAFE_DIRECTORY")
  return path
}

/**
 * The result goes to standard output and an error to the error stream, both as JSON. The number
 * returned is 0 for success, help included, and 1 for failure.
 */
export async function main(args: string[]): Promise<number> {
  try {
    const options = parseArgs(args)
    console.log("help" in options ? help : JSON.stringify(await capture(options), null, 2))
    return 0
  } catch (error) {
    console.error(JSON.stringify(errorOutput(error), null, 2))
    return 1
  }
}
