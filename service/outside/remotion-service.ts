/*
 * Binds both operations on external Remotion projects to `missingFeature`, under one shared label.
 */
import { missingFeature } from "../api/missing-feature.ts"

export const inspectExternalRemotion = missingFeature("Remotion 工程")
export const importExternalRemotion = missingFeature("Remotion 工程")
