// The workbench's side of the live player, as the other views use it.
export { sampleNarrationNoticeText } from "./live-narration.ts"
export { placeLivePlayer } from "./live-placement.ts"
export { openLivePlayer, stopLivePlayer, waitForVisible } from "./live-player.ts"
export {
  bindCopy,
  copyPromptText,
  openSampleReel,
  sampleHowMadeView,
  showSampleHowMade,
  showSamplePrompt,
} from "./live-reel.ts"
export { mergePendingProps } from "./live-send.ts"
export type { LiveChoice, LiveOptions, LivePlayerHandle } from "./live-types.ts"
export { openWaitingDialog } from "./live-waiting.ts"
