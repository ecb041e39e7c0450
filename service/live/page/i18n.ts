// Runs in the player's page before its scripts, which take their words from it.
import { createPlayerTranslator, type PlayerI18n } from "../player-translator.ts"

declare const given: PlayerI18n

Object.defineProperty(window, "__zrPlayerI18n", { value: Object.freeze(createPlayerTranslator(given)) })
