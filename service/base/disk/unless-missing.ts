import { codeOf } from "../../../contracts/failure.ts"

/** Undefined when the path, or a folder on the way to it, is not there. */
export async function unlessMissing<T>(operation: Promise<T>): Promise<T | undefined> {
  try {
    return await operation
  } catch (error) {
    const code = codeOf(error)
    if (code !== "ENOENT" && code !== "ENOTDIR") throw error
  }
}
