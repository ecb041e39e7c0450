/*
 * Exports what missingFeature returns for this label; nothing is copied here.
 */
import { missingFeature } from "../api/missing-feature.ts"

export const copyHtmlPreview = missingFeature("HTML 动画工程")
