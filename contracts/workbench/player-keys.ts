/** The keys that the player's frame may hand to the workbench: they play, seek, select and try a look, and change nothing. */
export const PLAYER_KEYS: ReadonlySet<unknown> = new Set([..." npflcv[]{}-=gioas", "arrowleft", "arrowright", "escape"])
