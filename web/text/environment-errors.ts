/*
 * Passes the page's `t` to the shared factory and offers the two functions it returns.
 */
import { createEnvironmentErrors } from "../../contracts/work/environment-errors.ts"
import { t } from "./i18n.ts"

export { availableVoiceSettings, VOICE_CAPABILITIES } from "../../contracts/work/environment-errors.ts"
export const { voiceUnavailable, environmentFailure } = createEnvironmentErrors(t)
