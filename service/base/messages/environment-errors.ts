import { createEnvironmentErrors } from "../../../contracts/environment-errors.ts"
import { sourceStatusText } from "./source-status.ts"

export { availableVoiceSettings, VOICE_CAPABILITIES } from "../../../contracts/environment-errors.ts"

export const { voiceUnavailable, environmentFailure } = createEnvironmentErrors(sourceStatusText)
