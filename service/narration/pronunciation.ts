import { missingFeature } from "../api/missing-feature.ts"

export const getPronunciationText = missingFeature("读音词典")
export const savePronunciationText = missingFeature("读音词典")
