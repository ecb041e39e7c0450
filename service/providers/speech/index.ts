// Every decision about speech, in one place.
export { isExecutable as fileAvailable } from "../../base/disk/is-file.ts"
export { commandAvailable } from "../../base/processes/find-command.ts"
export { assertTtsAvailable, inspectTtsProviders, ttsFallbackAllowed } from "./inspection.ts"
export { getTtsProvider, pickDefaultTtsEngine, resolveTtsSelection, selectedEngine } from "./selection.ts"
export { detectSentenceLanguage, pickVoiceForSentence } from "./sentence-voice.ts"
