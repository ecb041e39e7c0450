import { missingFeature } from "../../base/messages/missing-feature.ts"

export const importHtmlPreview = missingFeature("HTML 动画工程")
