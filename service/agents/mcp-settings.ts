const SIZES: Record<string, readonly [width: number, height: number]> = {
  "16:9": [1920, 1080],
  "9:16": [1080, 1920],
  "1:1": [1080, 1080],
}

type Settings = Record<string, any>

const isObject = (value: unknown) => typeof value === "object" && value !== null && !Array.isArray(value)

/** Settings as people write them: a picture's shape brings its size, and one colour keeps the others. */
export function normalizeSettingsPatch(base: Settings, patch: Settings = {}): Settings {
  const complete = { ...patch }
  if (isObject(patch.theme)) complete.theme = { ...base.theme, ...patch.theme }
  if (Object.hasOwn(SIZES, patch.aspectPreset) && patch.width === undefined && patch.height === undefined) {
    const [width, height] = SIZES[patch.aspectPreset]!
    Object.assign(complete, { width, height })
  }
  return complete
}
