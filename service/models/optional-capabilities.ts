import { missingFeature } from "../base/messages/missing-feature.ts"

export const inspectOptionalCapabilities = missingFeature("可选能力检测")
