import { codeOf, failure } from "../../base/messages/failure.ts"

export const captureError = (code: string, message: string, hint?: string, cause?: unknown) =>
  failure(message, { code: `CAPTURE_${code}`, ...(hint && { hint }), cause })

export const isCaptureError = (error: unknown) => String(codeOf(error)).startsWith("CAPTURE_")

/** Whatever goes wrong in `work` without a name of its own gets this one. */
export async function failingAs<Result>(
  [code, message, hint]: [code: string, message: string, hint: string],
  work: () => Promise<Result>,
): Promise<Result> {
  try {
    return await work()
  } catch (error) {
    throw isCaptureError(error) ? error : captureError(code, message, hint, error)
  }
}

export function errorOutput(error: unknown): { code: string; message: string; hint?: string } {
  const { message = "", hint } = (error ?? {}) as { message?: string; hint?: string }
  const told = isCaptureError(error)
    ? { code: String(codeOf(error)), message }
    : { code: "CAPTURE_FAILED", message: "素材处理失败；请检查本地文件、ffmpeg/ffprobe 和工作区写入权限。" }
  return { ...told, ...(hint && { hint }) }
}
