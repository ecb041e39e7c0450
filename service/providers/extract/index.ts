import { missingFeature } from "../../api/missing-feature.ts"

export const inspectExtractProviders = missingFeature("PDF 提取检测")
