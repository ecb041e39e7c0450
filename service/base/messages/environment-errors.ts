import { createEnvironmentErrors } from "../../../contracts/environment-errors.ts"
import { errorSaying } from "../../../contracts/failure.ts"
import { sourceStatusText } from "./source-status.ts"

export { availableVoiceSettings } from "../../../contracts/environment-errors.ts"

export const { voiceUnavailable, environmentFailure } = createEnvironmentErrors(sourceStatusText)

export function engineUnavailable(engine: string, cause?: unknown): Error {
  const { message, ...fields } = voiceUnavailable(engine)
  return errorSaying(message, { ...fields, ...(cause !== undefined && { cause }) })
}
