import { missingFeature } from "../base/messages/missing-feature.ts"

export const getPronunciationText = missingFeature("读音词典")
export const savePronunciationText = missingFeature("读音词典")
