import { failure } from "./failure.ts"

/**
 * Stands for an operation that this version does not have yet: whoever asks for it is told so, and never gets an empty
 * answer that looks like a real one.
 */
export function missingFeature(feature: string): (...given: any[]) => Promise<any> {
  return async () => {
    throw failure("当前版本不支持这项功能", { code: "FEATURE_MISSING", status: 400, feature })
  }
}
