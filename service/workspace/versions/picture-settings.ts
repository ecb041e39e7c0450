/*
 * Brings the settings of a work into one comparable form, limited to those that change its
 * picture. pictureSettings copies the listed keys, fills in defaults and lowers the case of theme
 * colours, on a new object that leaves its input as it was. Applying it to its own result changes
 * nothing, so stored and fresh settings can be compared alike.
 */
import { type Fields, fieldsOf, isRecord } from "../../../contracts/values.ts"
import { ASPECT_SIZES } from "../../../contracts/workbench/settings.ts"

/** The settings that change the picture; all others stay as they are when a version returns. */
export const PICTURE_KEYS = [
  "exportResolution",
  "aspectPreset",
  "platform",
  "width",
  "height",
  "fps",
  "targetSeconds",
  "voice",
  "speechRate",
  "narration",
  "voiceMuted",
  "tts",
  "presenter",
  "showSourceBadge",
  "visualStyle",
  "typographyPreset",
  "language",
  "brandOutro",
  "outroMusic",
  "outroStyle",
  "brandOutroCustom",
  "musicFile",
  "musicVolume",
  "musicDuckDb",
  "sfx",
  "theme",
  "direction",
  "sceneHolds",
  "sentencePauses",
  "rangeThemes",
  "sentenceGapSeconds",
  "captionStyle",
  "maxDurationSeconds",
  "sceneAssets",
  "templateId",
]

/**
 * Turned round for the lookup by size: an entry "16:9" with [1920, 1080] becomes "1920x1080" to
 * "16:9".
 */
const ASPECTS = new Map(Object.entries(ASPECT_SIZES).map(([aspect, size]) => [size.join("x"), aspect]))

/** In one form, so that a default of a form or the case of a colour never counts as a change. */
export function pictureSettings(settings: Fields = {}): Fields {
  const picture: Fields = {}
  for (const key of PICTURE_KEYS) if (Object.hasOwn(settings, key)) picture[key] = settings[key]
  if (isAbsent(picture.maxDurationSeconds)) delete picture.maxDurationSeconds
  picture.platform = settings.platform ?? "generic"
  picture.typographyPreset = settings.typographyPreset ?? "science"
  const aspect = ASPECTS.get(`${settings.width}x${settings.height}`)
  // A size that is not in the table adds no aspect, but one already in the settings has been
  // copied above and stays.
  if (aspect) picture.aspectPreset = settings.aspectPreset ?? aspect
  const tts = fieldsOf(settings.tts)
  // Present in every result, so settings without `tts` equal those that spell out the default.
  picture.tts = { ...tts, fallback: tts.fallback ?? true }
  if (isRecord(settings.theme)) picture.theme = lowerColours(settings.theme)
  if (Array.isArray(settings.rangeThemes)) {
    picture.rangeThemes = settings.rangeThemes.map(range =>
      range?.theme ? { ...range, theme: lowerColours(range.theme) } : range,
    )
  }
  return picture
}

const isAbsent = (value: unknown) => value === undefined || value === null

function lowerColours(theme: Fields): Fields {
  // Short forms such as "#FFF" do not match and keep their case.
  const isColour = (value: unknown): value is string => typeof value === "string" && /^#[0-9a-f]{6}$/i.test(value)
  const entries = Object.entries(theme).map(([key, value]) => [key, isColour(value) ? value.toLowerCase() : value])
  return Object.fromEntries(entries)
}
