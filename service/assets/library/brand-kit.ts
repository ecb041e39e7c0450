import { missingFeature } from "../../base/messages/missing-feature.ts"

export const getBrand = missingFeature("品牌素材")
export const saveBrand = missingFeature("品牌素材")
