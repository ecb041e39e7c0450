import { missingFeature } from "../../base/messages/missing-feature.ts"

export const inspectLlmProviders = missingFeature("编稿连接检测")
