// What a capture is asked for, from the command line or from a caller.

import { isFilled } from "../../../contracts/values.ts"
import { type CaptureSentence, captureError } from "./capture-error.ts"

/**
 * Refused on other platforms before anything is written; the modes added below work there too.
 */
export const MAC_ONLY_MODES = ["screen", "window", "region", "simulator"]
const MODES = [...MAC_ONLY_MODES, "android", "import"]
/**
 * 1 to 60 characters, beginning with a letter or digit. The name becomes a folder and a file name,
 * so dots and slashes are kept out; the two excluded words are names that plain objects already
 * carry.
 */
export const namePattern = /^(?!(constructor|prototype)$)[A-Za-z0-9][\w-]{0,59}$/

export interface CaptureOptions {
  mode: string
  name: string
  /** Without them a picture is taken. */
  seconds?: number
  /**
   * Decides on PNG or MP4 further on. After validation it is set in any case, false for a
   * recording or an imported video.
   */
  image: boolean
  rect?: string
  windowId?: string | number
  file?: string
  license?: string
  device?: string
  serial?: string
  audio: "mute" | "keep" | "duck"
  fit: "contain" | "cover"
}

/**
 * Which mode an option belongs to; given with another mode, it is refused.
 */
const MODE_OF = { rect: "region", windowId: "window", file: "import", device: "simulator", serial: "android" } as const
/**
 * From the option as typed to its field. Only `--window-id` is spelled differently from its field
 * and needs an entry of its own.
 */
const FIELDS = new Map([
  ["--window-id", "windowId"],
  ...["name", "seconds", "rect", "file", "license", "device", "serial", "audio", "fit"].map(
    field => [`--${field}`, field] as const,
  ),
])

export const help = `用法：node tools/run.mjs capture <方式> --name <名称> [选项]

  screen     主显示器（macOS）
  window     一个窗口（macOS）：--window-id <id>，省略时查找工作台窗口
  region     屏幕的一个区域（macOS）：--rect x,y,width,height
  simulator  iOS 模拟器（macOS，需 Xcode 命令行工具）：--device <名称或 UDID>，省略时用唯一已启动的一台
  android    安卓设备（任何平台，需 adb 与已授权的设备）：--serial <序列号>
  import     已有的文件：--file <文件> --license <授权说明>；图片另加 --image

  --seconds <1～60>        录屏；不给秒数（或给 --image）则截图
  --audio mute|keep|duck   默认 mute；keep 与 duck 录下默认麦克风，不保证录到系统声音
  --fit contain|cover      默认 contain
  --license <授权说明>     模拟器与安卓捕获默认记为“用户自有录屏”

PXN_WORKSPACE 决定素材进入哪个素材库，PXN_DATA 决定捕获文件放在哪里。`

/**
 * One code for whatever is wrong with the request, with the sentence to tell why.
 */
const invalid = (sentence: CaptureSentence) => captureError(sentence, { code: "INVALID_ARGUMENT" })

/**
 * The mode comes first, then options with their values. `--help` anywhere wins over the rest, even
 * over mistakes.
 */
export function parseArgs(argv: readonly string[]): CaptureOptions | { help: true } {
  if (!argv.length || argv.includes("--help")) return { help: true }
  const [mode, ...rest] = argv
  const given: Record<string, unknown> = { mode }
  while (rest.length) {
    const option = rest.shift()!
    // The one option without a value, so it must not take the next word along.
    if (option === "--image") {
      if (given.image) throw invalid("OPTION_REPEATED")
      given.image = true
      continue
    }
    const [field, value] = [FIELDS.get(option), rest.shift()]
    // A forgotten value shows in two ways: nothing is left, or the next option stands in its
    // place. One dash is allowed, for a rectangle that begins with a negative number.
    if (!field || !value || value.startsWith("--") || field in given) throw invalid("OPTION_INVALID")
    // Text that is no number becomes NaN here and is refused by the check of the seconds.
    given[field] = field === "seconds" ? Number(value) : value
  }
  return validateOptions(given)
}

/**
 * The corner may be negative, as on a screen left of the main one, but not the width or height.
 * The pattern admits digits without end, hence the test for safe integers.
 */
function isRectangle(rect: unknown): boolean {
  if (typeof rect !== "string" || !/^-?\d+,-?\d+,\d+,\d+$/.test(rect)) return false
  const numbers = rect.split(",").map(Number)
  return numbers.every(Number.isSafeInteger) && numbers[2] > 0 && numbers[3] > 0
}

/**
 * Command line options pass through here twice, in `parseArgs` and again in `capture`, so the
 * result must itself be valid input.
 */
export function validateOptions(options: Partial<CaptureOptions>): CaptureOptions {
  const { mode = "", name, seconds, image, windowId, audio = "mute", fit = "contain" } = options
  if (!MODES.includes(mode) || typeof name !== "string" || !namePattern.test(name)) throw invalid("MODE_REQUIRED")
  if (!["mute", "keep", "duck"].includes(audio) || !["contain", "cover"].includes(fit)) throw invalid("CHOICE_INVALID")
  const isImport = mode === "import"
  if (seconds !== undefined && (!Number.isFinite(seconds) || seconds < 1 || seconds > 60 || image || isImport))
    throw invalid("SECONDS_INVALID")
  // An option counts as given unless it is undefined, so even an empty text is refused with the
  // wrong mode.
  for (const [field, itsMode] of Object.entries(MODE_OF)) {
    if (options[field as keyof typeof MODE_OF] !== undefined && mode !== itsMode) throw invalid("OPTION_UNSUITED")
  }
  if (mode === "region" && !isRectangle(options.rect)) throw invalid("REGION_INVALID")
  // Number or text, but without a leading zero: 7 and "7" pass, "07" and "0" do not.
  if (windowId !== undefined && !/^[1-9]\d*$/.test(String(windowId))) throw invalid("WINDOW_ID_INVALID")
  if (isImport && !(isFilled(options.file) && isFilled(options.license))) throw invalid("IMPORT_INCOMPLETE")
  // Without seconds a capture is a picture. An import is one only if `image` says so, and is
  // otherwise treated as a video.
  return { ...options, mode, name, audio, fit, image: Boolean(image) || (!isImport && seconds === undefined) }
}
