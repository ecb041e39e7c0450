import { isRecord } from "../../../contracts/values.ts"
import { ASPECT_SIZES } from "../../../contracts/workbench/settings.ts"

const SIZES: Record<string, readonly [width: number, height: number]> = ASPECT_SIZES

type Settings = Record<string, any>

/** Settings as people write them: a picture's shape brings its size, and one colour keeps the others. */
export function normalizeSettingsPatch(base: Settings, patch: Settings = {}): Settings {
  const complete = { ...patch }
  if (isRecord(patch.theme)) complete.theme = { ...base.theme, ...patch.theme }
  if (Object.hasOwn(SIZES, patch.aspectPreset) && patch.width === undefined && patch.height === undefined) {
    const [width, height] = SIZES[patch.aspectPreset]!
    Object.assign(complete, { width, height })
  }
  return complete
}
