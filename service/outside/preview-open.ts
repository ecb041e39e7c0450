/*
 * Offers opening a local file in place only through `missingFeature`, called with that label.
 */
import { missingFeature } from "../api/missing-feature.ts"

export const openPreviewPath = missingFeature("原地打开本机文件")
