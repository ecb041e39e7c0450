import { missingFeature } from "../../api/missing-feature.ts"

export const inspectTtsProviders = missingFeature("配音引擎检测")
