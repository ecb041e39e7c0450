import { missingFeature } from "../base/messages/missing-feature.ts"

export const inspectExternalRemotion = missingFeature("Remotion 工程")
export const importExternalRemotion = missingFeature("Remotion 工程")
