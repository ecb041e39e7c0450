import { missingFeature } from "../../api/missing-feature.ts"

export const inspectLlmProviders = missingFeature("编稿连接检测")
