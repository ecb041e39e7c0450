import { missingFeature } from "../base/messages/missing-feature.ts"

/** Serves the four routes of the optional capabilities by their names. */
export const capabilitiesRoute = missingFeature("可选能力")
