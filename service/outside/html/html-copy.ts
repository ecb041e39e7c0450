import { missingFeature } from "../../base/messages/missing-feature.ts"

export const copyHtmlPreview = missingFeature("HTML 动画工程")
