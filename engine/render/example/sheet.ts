/**
 * Names the kinds of picture and derives the sheet's layout from them. The order decides which
 * cell a kind gets, so new ones at the end leave the others in place.
 */
export const KINDS = [
  "text",
  "text shadow",
  "text filled with a gradient",
  "text outline",
  "vertical text",
  "gradients",
  "shadows",
  "2D transform",
  "3D transform",
  "hidden backface",
  "turned backface",
  "CSS filter",
  "backdrop filter",
  "blend mode",
  "clip path",
  "mask",
  "opacity",
  "SVG filter",
  "HTML in SVG",
  "2D canvas",
  "turned 2D canvas",
  "WebGL",
  "video",
  "picture",
  "background",
  "embedded page",
  "CSS animation",
  "scrolled content",
  "stretched canvas",
  "cut video",
  "hidden back",
] as const
export type Kind = (typeof KINDS)[number]

export const CELL = { width: 120, height: 90 }
export const COLUMNS = 7
/**
 * 31 kinds in 7 columns need 5 rows: 840 x 450.
 */
export const SHEET = { width: CELL.width * COLUMNS, height: CELL.height * Math.ceil(KINDS.length / COLUMNS) }
