// Agent tools cannot be signed in to from here yet: every request is refused before anything starts.
import { missingFeature } from "../../../base/messages/missing-feature.ts"

export const loginDefinition = missingFeature("Agent 登录")
export const startCliLogin = missingFeature("Agent 登录")
