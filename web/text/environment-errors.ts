import { createEnvironmentErrors } from "../../contracts/environment-errors.ts"
import { t } from "./i18n.ts"

export { availableVoiceSettings } from "../../contracts/environment-errors.ts"
export const { voiceUnavailable, environmentFailure } = createEnvironmentErrors(t)
