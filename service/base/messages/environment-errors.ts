/*
 * Binds the shared environment errors to this service's status texts, and turns an unavailable
 * engine into a throwable error.
 */
import { errorSaying } from "../../../contracts/failure.ts"
import { createEnvironmentErrors } from "../../../contracts/work/environment-errors.ts"
import { sourceStatusText } from "./source-status.ts"

export { availableVoiceSettings, VOICE_CAPABILITIES } from "../../../contracts/work/environment-errors.ts"

export const { voiceUnavailable, environmentFailure } = createEnvironmentErrors(sourceStatusText)

export function engineUnavailable(engine: string, cause?: unknown): Error {
  const { message, ...fields } = voiceUnavailable(engine)
  // Without a cause the spread adds nothing, so no empty cause field appears.
  return errorSaying(message, { ...fields, ...(cause !== undefined && { cause }) })
}
