// The look that a user chose in the live player, as a change of the work.

import { type Fields, fieldsOf, isRecord, listOf } from "../../contracts/values.ts"
import type { Theme, VideoSettings } from "../../contracts/workbench/settings.ts"
import { paletteTheme } from "../documents/palette-theme.ts"

interface LivePalette {
  id: string
  name: string
  /** The work's own colours have none. */
  primary?: string
}

/**
 * `original` has no primary, which is how the functions below tell "keep the work's own look" from
 * a chosen colour.
 */
export const LIVE_PALETTES: readonly LivePalette[] = [
  { id: "original", name: "原配色" },
  { id: "ocean", name: "海蓝", primary: "#4FA3FF" },
  { id: "amber", name: "琥珀", primary: "#FFB547" },
  { id: "rose", name: "玫红", primary: "#FF6B8A" },
  { id: "violet", name: "紫罗兰", primary: "#A98BFF" },
  { id: "jade", name: "青玉", primary: "#3FD8B0" },
]

export const livePalettes = (theme: Theme) =>
  LIVE_PALETTES.map(({ id, name, primary }) => ({
    id,
    name,
    theme: primary ? paletteTheme({ primary }, theme) : theme,
  }))

/**
 * The values are unknown on purpose: `liveExportPatch` checks each at run time and ignores a wrong
 * type.
 */
export interface LiveChoice {
  palette?: unknown
  /** Narration is heard. */
  voice?: unknown
  playbackRate?: unknown
}

const DEFAULT_RATE = 245
const SLOWEST = 120
const FASTEST = 360

/** Changes neither storyboard nor settings; what it does not recognise it leaves out. */
export function liveExportPatch<Board extends Fields>(
  board: Board,
  settings: Partial<VideoSettings>,
  { palette, voice, playbackRate }: LiveChoice,
) {
  const settingsPatch: Fields = {}
  // An unknown id and `original` both give undefined, so theme and board stay untouched.
  const primary = LIVE_PALETTES.find(({ id }) => id === palette)?.primary
  if (primary) settingsPatch.theme = paletteTheme({ primary }, settings.theme)
  const isHeard = settings.voiceMuted !== true
  // Written when it differs from the current setting, so an unchanged choice leaves no entry in
  // the patch.
  if (typeof voice === "boolean" && voice !== isHeard) settingsPatch.voiceMuted = !voice
  if (typeof playbackRate === "number" && Number.isFinite(playbackRate) && playbackRate !== 1) {
    // A missing or zero speech rate counts as 245. At 1.25 that gives 306.25, rounded to 306; at
    // 1.5 it gives 367.5, held at 360.
    const rate = (settings.speechRate || DEFAULT_RATE) * playbackRate
    settingsPatch.speechRate = Math.round(Math.min(FASTEST, Math.max(SLOWEST, rate)))
  }
  return { board: primary ? withoutPalette(board) : board, settingsPatch }
}

/**
 * Builds copies, so the caller's board and scenes keep their palettes.
 */
function withoutPalette<Board extends Fields>({ palette: _own, scenes, ...board }: Board): Board {
  return { ...board, scenes: listOf(scenes).map(withoutScenePalette) } as Fields as Board
}

function withoutScenePalette(scene: unknown): unknown {
  const component = fieldsOf(fieldsOf(scene).component)
  // A scene without a palette of its own is returned as the same object.
  if (!isRecord(component.params) || !("palette" in component.params)) return scene
  const { palette: _own, ...params } = component.params
  return { ...fieldsOf(scene), component: { ...component, params } }
}
