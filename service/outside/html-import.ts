/*
 * Exports what missingFeature returns for this label; nothing is imported here.
 */
import { missingFeature } from "../api/missing-feature.ts"

export const importHtmlPreview = missingFeature("HTML 动画工程")
