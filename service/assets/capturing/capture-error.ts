/*
 * Turns what goes wrong in a capture into an error with a code that begins with CAPTURE_ and a
 * sentence from one table. Code that knows the cause picks a sentence directly; other work is
 * wrapped, so that a foreign error gets a fitting name and is kept as the cause. The prefix is
 * what tells own errors from foreign ones: both the wrapper and the final output go by it. An
 * error without it is shown with a general sentence in place of its own message.
 */
import { codeOf, errorSaying } from "../../../contracts/failure.ts"
import { fillText, type TextValues } from "../../../contracts/fill-text.ts"

/** In this one language, as the makers' other programs: no page shows them. */
const SENTENCES = {
  ANDROID_AMBIGUOUS: "发现多台设备，请用 --serial 指定其一",
  ANDROID_FAILED: "安卓录屏或截图失败，或产生了空文件",
  ANDROID_NOT_FOUND: "没有已连接并授权调试的安卓设备",
  ANDROID_SERIAL_UNKNOWN: "未找到序列号为「{serial}」且已授权调试的安卓设备",
  ANDROID_UNAVAILABLE: "无法运行 adb",
  CHOICE_INVALID: "audio 或 fit 无效",
  FAILED: "素材处理失败；请检查本地文件、ffmpeg/ffprobe 和工作区写入权限。",
  FILE_INVALID: "输入必须是大小在素材限制内的普通本地文件",
  FILE_PROTECTED: "不支持受 DRM 或加密保护的视频",
  FILE_REQUIRED: "请选择本地文件",
  IMPORT_INCOMPLETE: "import 需要 --file 和 --license",
  LENGTH_INVALID: "视频时长必须大于 0 且不超过 60 秒",
  MODE_REQUIRED: "请选择捕获方式并提供 1～60 位字母、数字、短横线或下划线名称",
  NAME_EXISTS: "名称已存在；请换一个 --name，已有文件不会覆盖",
  OPTION_INVALID: "未知、重复或缺少值的参数",
  OPTION_REPEATED: "重复参数",
  OPTION_UNSUITED: "参数与捕获方式不匹配",
  PERMISSION_DENIED: "屏幕捕获失败或文件为空；请检查屏幕录制权限和所选区域/窗口",
  PICTURE_MISSING: "输入没有可用的画面",
  PICTURE_UNSUPPORTED: "截图导入仅接受像素限制内的 PNG、JPEG 或 WebP",
  REGION_INVALID: "region 需要 --rect x,y,width,height，宽高必须为正整数",
  SECONDS_INVALID: "录屏秒数应为 1～60，不能与 --image 或 import 同用",
  SIMULATOR_AMBIGUOUS: "发现多台已启动的模拟器，请用 --device 指定其一",
  SIMULATOR_FAILED: "模拟器录屏或截图失败，或产生了空文件",
  SIMULATOR_NAME_UNKNOWN: "未找到名为「{device}」的模拟器",
  SIMULATOR_NOT_FOUND: "没有已启动的 iOS 模拟器",
  SIMULATOR_UNAVAILABLE: "无法查询 iOS 模拟器",
  UNSAFE_DIRECTORY: "输出目录必须是普通目录，不能经过符号链接",
  UNSUPPORTED_PLATFORM: "仅 macOS 支持直接录屏、截图与模拟器捕获",
  WINDOW_AMBIGUOUS: "发现多个匹配窗口，请指定 --window-id",
  WINDOW_ID_INVALID: "窗口 id 必须为正整数",
  WINDOW_NOT_FOUND: "没有找到 Sorvane / 澄幕窗口",
  WINDOW_QUERY_FAILED: "无法查询窗口",
}
export type CaptureSentence = keyof typeof SENTENCES

/** The sentence is the code too, unless it has another. */
type CaptureDetails = { code?: string; hint?: string; params?: TextValues; cause?: unknown }

/**
 * `code` is set after the details are spread, or the bare code would replace the prefixed one.
 * FILE_INVALID with the code INVALID_INPUT keeps its own sentence and becomes
 * CAPTURE_INVALID_INPUT.
 */
export const captureError = (sentence: CaptureSentence, details: CaptureDetails = {}) =>
  errorSaying(fillText(SENTENCES[sentence], details.params ?? {}), {
    ...details,
    code: `CAPTURE_${details.code ?? sentence}`,
  })

const isCaptureError = (error: unknown) => String(codeOf(error)).startsWith("CAPTURE_")

/** Whatever goes wrong in `work` without a name of its own gets this one. */
export async function failingAs<Result>(
  sentence: CaptureSentence,
  hint: string,
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    // The `await` matters: without it a rejected promise would leave the function before `catch`
    // could name it.
    return await work()
  } catch (cause) {
    // An error already named is passed on as it is, so when calls are nested the innermost and
    // most exact name survives.
    throw isCaptureError(cause) ? cause : captureError(sentence, { hint, cause })
  }
}

/**
 * Takes whatever was thrown, null and undefined included. A hint is passed on for foreign errors
 * as well, and left out when empty.
 */
export function errorOutput(error: unknown): { code: string; message: string; hint?: string } {
  const { message = "", hint } = (error ?? {}) as { message?: string; hint?: string }
  const told = isCaptureError(error)
    ? { code: String(codeOf(error)), message }
    : { code: "CAPTURE_FAILED", message: SENTENCES.FAILED }
  return { ...told, ...(hint && { hint }) }
}
