// A setting that nobody knows changes nothing. An agent must hear of it, and what the setting is called here.

import { type Fields, fieldsOf } from "../../../contracts/values.ts"
import { baseSettingsSchema, settingsThemeSchema } from "../../../contracts/workbench/settings.ts"
import { editDistance } from "../../scenes/catalog/edit-distance.ts"

/** Those that the schema leaves to other parts of the system. */
const UNDECLARED = ["uiLanguage", "reviewConfigured", "styleFloors", "genre", "defaultGenre", "descriptionRepair"]
/**
 * Taken from the schema, so a setting added there is known here at once. Settings the schema does
 * not declare must be listed by hand, or they would be reported as unknown.
 */
const NAMES = [...Object.keys(baseSettingsSchema.shape), ...UNDECLARED]
const COLOURS = Object.keys(settingsThemeSchema.shape)

/** What other programs, and our own pages, call them. */
const OTHER_NAMES: Record<string, string> = {
  aspectratio: "aspectPreset",
  aspect: "aspectPreset",
  ratio: "aspectPreset",
  orientation: "aspectPreset",
  resolution: "exportResolution",
  framerate: "fps",
  duration: "targetSeconds",
  durationseconds: "targetSeconds",
  seconds: "targetSeconds",
  maxseconds: "maxDurationSeconds",
  lang: "language",
  locale: "language",
  music: "musicFile",
  bgm: "musicFile",
  backgroundmusic: "musicFile",
  volume: "musicVolume",
  outro: "brandOutro",
  speed: "speechRate",
  rate: "speechRate",
  voiceover: "narration",
  muted: "voiceMuted",
  palette: "theme",
  colors: "theme",
  captions: "captionStyle",
  subtitles: "captionStyle",
  template: "templateId",
  style: "visualStyle",
}
/**
 * Kept apart from the setting names because a word can mean something else inside a theme: `muted`
 * is a colour there, but as a setting it leads to voiceMuted.
 */
const OTHER_COLOURS: Record<string, string> = {
  bg: "background",
  primary: "accent",
  foreground: "text",
  color: "text",
  secondary: "muted",
}

/**
 * "aspectPrest" lacks one letter of aspectPreset and is still recognised.
 */
const MOST_SLIPS = 2

/**
 * Keys of the two tables above must be written in this form, or they are never found: "frame_rate"
 * becomes "framerate", which leads to fps.
 */
const plainName = (name: string) => name.toLowerCase().replace(/[-_]/g, "")

/** The setting that an argument of this name is meant for. */
export function settingCalled(name: string): string | undefined {
  // hasOwn keeps a name such as "constructor" from finding what every object inherits.
  const plain = plainName(name)
  return Object.hasOwn(OTHER_NAMES, plain) ? OTHER_NAMES[plain] : NAMES.find(known => plainName(known) === plain)
}

/**
 * A listed other name wins over any likeness in spelling. Otherwise the name with the fewest slips
 * is taken, and among equals the one that stands first in `names`. Nothing close enough gives
 * undefined.
 */
function nearest(name: string, names: string[], others: Record<string, string>): string | undefined {
  const plain = plainName(name)
  if (Object.hasOwn(others, plain)) return others[plain]
  const scored = names.map(known => ({ known, slips: editDistance(plain, known.toLowerCase()) }))
  return scored.filter(({ slips }) => slips <= MOST_SLIPS).sort((a, b) => a.slips - b.slips)[0]?.known
}

/**
 * Names are compared exactly, so "FPS" is reported although its hint is only fps. Within the
 * settings, `theme` is the one record whose own keys are checked.
 */
export function unknownSettings(given: unknown): Fields[] {
  const unknown = (record: unknown, names: string[]) =>
    Object.keys(fieldsOf(record)).filter(name => !names.includes(name))
  return [
    ...unknown(given, NAMES).map(name => warning(name, nearest(name, NAMES, OTHER_NAMES))),
    ...unknown(fieldsOf(given).theme, COLOURS).map(name =>
      warning(`theme.${name}`, nearest(name, COLOURS, OTHER_COLOURS), "theme."),
    ),
  ]
}

/**
 * `place` goes before the suggestion, as the caller has already put it before `name`: theme.bg is
 * answered with settings.theme.background. Without a suggestion the hint leads to the schema.
 */
function warning(name: string, known?: string, place = ""): Fields {
  const rightName = known && place + known
  return {
    code: "SETTING_UNKNOWN",
    path: `settings.${name}`,
    message: `没有 ${name} 这项设置，它没有起作用。`,
    hint: rightName ? `改用 settings.${rightName}。` : "可用的设置见 sorvane://schema/settings。",
    hintEn: rightName ? `It is called settings.${rightName}.` : "sorvane://schema/settings has the settings there are.",
  }
}
