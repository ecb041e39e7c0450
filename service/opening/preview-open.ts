import { missingFeature } from "../base/messages/missing-feature.ts"

export const openPreviewPath = missingFeature("原地打开本机文件")
