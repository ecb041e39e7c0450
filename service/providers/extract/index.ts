import { missingFeature } from "../../base/messages/missing-feature.ts"

export const inspectExtractProviders = missingFeature("PDF 提取检测")
