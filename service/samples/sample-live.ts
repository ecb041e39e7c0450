import { missingFeature } from "../base/messages/missing-feature.ts"

export const sampleReel = missingFeature("样片播放")
export const prepareSampleLive = missingFeature("样片播放")
