import { missingFeature } from "../api/missing-feature.ts"

export const inspectOptionalCapabilities = missingFeature("可选能力检测")
