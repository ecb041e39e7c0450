/** For the folders whose failures still bring their sentence with them, and no key. */
export { errorSaying as failure } from "../../../contracts/failure.ts"

/** The code of one of our failures or of the system's; anything at all may have been thrown. */
export function codeOf(error: unknown): string | undefined {
  const code = (error as { code?: unknown } | null | undefined)?.code
  return typeof code === "string" ? code : undefined
}
