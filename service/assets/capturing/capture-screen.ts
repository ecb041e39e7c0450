// The screen of a Mac, one of its windows, or a region.
import { join } from "node:path"
import { run } from "../../base/common.ts"
import { captureError, failingAs } from "./capture-error.ts"
import type { CaptureOptions } from "./capture-options.ts"
import { type Execute, timeLimit, writtenFile } from "./recorder.ts"

export const permissionHint =
  "系统设置 → 隐私与安全性 → 屏幕与系统音频录制（旧版：屏幕录制），允许运行命令的终端或宿主 App，然后重新打开该 App 再试。"

/** Reading the list of windows needs neither the accessibility permission nor control of another application. */
const WINDOW_QUERY = `
ObjC.import("CoreGraphics")
const windows = ObjC.deepUnwrap(ObjC.castRefToObject($.CGWindowListCopyWindowInfo(0, 0)))
const isOurs = name => /^(Sorvane|澄幕|拾澜轩)($|[\\s·—-])/i.test(name || "")
const ours = windows.filter(one => one.kCGWindowLayer === 0 && (isOurs(one.kCGWindowOwnerName) || isOurs(one.kCGWindowName)))
JSON.stringify(ours.map(one => one.kCGWindowNumber))`

/**
 * Succeeds only when exactly one window matches. The array is copied inside the callback, so
 * output that is not a list fails there, under WINDOW_QUERY_FAILED, and not later at
 * numbers.length.
 */
export async function findWindow(execute: Execute = run): Promise<number> {
  const numbers = await failingAs(
    "WINDOW_QUERY_FAILED",
    "请使用 --window-id，或使用 region --rect。",
    async (): Promise<number[]> => [
      ...JSON.parse((await execute("osascript", ["-l", "JavaScript", "-e", WINDOW_QUERY])).stdout),
    ],
  )
  if (numbers.length === 1) return numbers[0]
  // Several matches are not guessed between: the hint lists their ids, and one of them can be
  // given as the window id, which skips this query.
  throw numbers.length
    ? captureError("WINDOW_AMBIGUOUS", { code: "WINDOW_NOT_FOUND", hint: `窗口 id：${numbers.join(", ")}` })
    : captureError("WINDOW_NOT_FOUND", { hint: "先打开工作台，或使用 region --rect。" })
}

export function captureArgs({ mode, image, seconds, audio, rect, windowId }: CaptureOptions, file: string): string[] {
  // A 10-second recording with sound gives -v -V 10 -g; "mute" is the one audio value that leaves
  // -g out.
  const kind = image ? ["-t", "png"] : ["-v", "-V", String(seconds), ...(audio === "mute" ? [] : ["-g"])]
  // All three entries are built, but only the one for the mode is used, so the text "undefined" of
  // an absent rect or windowId stays out of the other modes' arguments.
  const area = { screen: ["-m"], region: ["-R", String(rect)], window: ["-l", String(windowId), "-o"] }[mode] ?? []
  return ["-x", ...kind, ...area, file]
}

export async function captureScreen(options: CaptureOptions, folder: string, execute: Execute): Promise<string> {
  // This runs outside failingAs below, so a window that is not found keeps its own error code
  // instead of being reported as a denied permission.
  const windowId = options.mode === "window" ? (options.windowId ?? (await findWindow(execute))) : undefined
  const file = join(folder, options.image ? "screen.png" : "screen.mov")
  return failingAs("PERMISSION_DENIED", permissionHint, async () => {
    // Without seconds, as for a picture, the limit is 30,000 ms; for 10 seconds it is 40,000 ms.
    await execute("/usr/sbin/screencapture", captureArgs({ ...options, windowId }, file), timeLimit(options.seconds))
    // A missing or empty file throws here, still inside the callback, and so gets the permission
    // hint too.
    return writtenFile(file)
  })
}
