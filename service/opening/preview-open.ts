import { missingFeature } from "../base/messages/missing-feature.ts"

export { validatePreviewOpen, validatePreviewPath } from "./preview-request.ts"

export const openPreviewPath = missingFeature("原地打开本机文件")
