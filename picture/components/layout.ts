// The one layout of the picture. Pages, the scene compiler and the checks compute the same rectangles from it, so it
// imports nothing at run time.
import type { SceneCodeAspect as Aspect } from "../../contracts/code/scene-code.ts"

export type { SceneCodeAspect as Aspect } from "../../contracts/code/scene-code.ts"

/** Pixels from the top-left corner; `right` and `bottom` are coordinates, not sizes. */
export type Rect = { left: number; top: number; right: number; bottom: number }
export type VideoSlot = "left" | "right" | "top" | "bottom" | "full" | "pip"

/**
 * In landscape, `captionBand` here is the preset area, not the measured band that SceneLayout
 * carries: at 1080p its top is 853.2, against 933.2 for one line of captions.
 */
export type VideoLayout = {
  aspect: Aspect
  safeArea: Rect
  title: Rect
  body: Rect
  illustration: Rect
  captionBand: Rect
  footer: Rect
  videoSlots: Record<VideoSlot, Rect>
  type: { eyebrow: number; title: number; body: number; caption: number; footer: number }
}

/** Margins as fractions of the frame, each measured inward from its own edge. */
export type SafeArea = { top?: number; right?: number; bottom?: number; left?: number }
export type SceneLayout = { safeArea: Rect; captionBand: Rect; content: Rect }

type Dimensions = { width: number; height: number }
type TimedText = { text: string; startFrame: number; endFrame: number }

// `side` and `presenterRight` are fractions of the width; the other lengths are pixels at every frame size.
export const CAPTION_GEOMETRY = Object.freeze({
  side: 0.08,
  presenterRight: 0.24,
  bottom: 76,
  maxWidth: 1320,
  paddingX: 24,
  paddingY: 28,
  border: 2,
  fontSize: 30,
  lineHeight: 1.36,
  letterSpacing: 0.015,
})

/**
 * Both sides are equal here, so a presenter does not narrow this box. It ends 6 pixels lower than
 * the plain one and thereby sets the bottom of the common band.
 */
export const TRANSITION_CAPTION_GEOMETRY = Object.freeze({
  side: 0.1,
  presenterRight: 0.1,
  bottom: 70,
  maxWidth: 1400,
  paddingX: 24,
  paddingY: 26,
  border: 2,
  fontSize: 29,
  lineHeight: 1.38,
  letterSpacing: 0.012,
})

/**
 * Pixels between content and captions, the same at every frame size.
 */
const CONTENT_GAP = 16

/**
 * All four are measured from the top-left corner, unlike the margins of SafeArea: a right edge of
 * 0.95 leaves 5% free.
 */
type Fractions = readonly [left: number, top: number, right: number, bottom: number]
type Preset = {
  areas: Record<"safeArea" | "title" | "body" | "illustration" | "captionBand" | "footer", Fractions>
  slots: Record<VideoSlot, Fractions>
  type: VideoLayout["type"]
}

/**
 * Fractions let one preset serve every size of its aspect. The type sizes are pixels for a frame
 * whose shorter side is 1080.
 */
const presets: Record<Aspect, Preset> = {
  landscape: {
    areas: {
      safeArea: [0.05, 0.05, 0.95, 0.95],
      title: [0.05, 0.1, 0.77, 0.34],
      body: [0.05, 0.36, 0.77, 0.82],
      illustration: [0.54, 0.12, 0.95, 0.82],
      captionBand: [0.08, 0.79, 0.92, 0.93],
      footer: [0.036, 0.94, 0.964, 0.985],
    },
    slots: {
      left: [0.05, 0.12, 0.48, 0.82],
      right: [0.52, 0.12, 0.95, 0.82],
      top: [0.17, 0.07, 0.83, 0.48],
      bottom: [0.17, 0.49, 0.83, 0.9],
      full: [0, 0, 1, 1],
      pip: [0.7, 0.68, 0.95, 0.92],
    },
    type: { eyebrow: 22, title: 82, body: 34, caption: 30, footer: 16 },
  },
  portrait: {
    areas: {
      safeArea: [0.06, 0.045, 0.94, 0.955],
      title: [0.06, 0.075, 0.94, 0.325],
      body: [0.06, 0.35, 0.94, 0.77],
      illustration: [0.1, 0.38, 0.9, 0.67],
      captionBand: [0.06, 0.835, 0.94, 0.955],
      footer: [0.06, 0.965, 0.94, 0.992],
    },
    slots: {
      left: [0.06, 0.3, 0.48, 0.78],
      right: [0.52, 0.3, 0.94, 0.78],
      top: [0.08, 0.06, 0.92, 0.48],
      bottom: [0.08, 0.42, 0.92, 0.82],
      full: [0, 0, 1, 1],
      pip: [0.62, 0.7, 0.92, 0.9],
    },
    type: { eyebrow: 20, title: 76, body: 32, caption: 28, footer: 15 },
  },
  square: {
    areas: {
      safeArea: [0.065, 0.065, 0.935, 0.935],
      title: [0.07, 0.09, 0.93, 0.31],
      body: [0.07, 0.35, 0.93, 0.76],
      illustration: [0.15, 0.39, 0.85, 0.68],
      captionBand: [0.07, 0.8, 0.93, 0.92],
      footer: [0.065, 0.94, 0.935, 0.98],
    },
    slots: {
      left: [0.07, 0.26, 0.47, 0.75],
      right: [0.53, 0.26, 0.93, 0.75],
      top: [0.1, 0.08, 0.9, 0.45],
      bottom: [0.1, 0.48, 0.9, 0.84],
      full: [0, 0, 1, 1],
      pip: [0.65, 0.68, 0.91, 0.9],
    },
    type: { eyebrow: 22, title: 92, body: 37, caption: 30, footer: 16 },
  },
}

/**
 * A side must be more than 1.15 times the other to leave the square preset: 1242 by 1080 is still
 * square, 1243 by 1080 is landscape.
 */
export function getAspect(width: number, height: number): Aspect {
  if (height > 1.15 * width) return "portrait"
  return width > 1.15 * height ? "landscape" : "square"
}

/**
 * Object.fromEntries forgets which keys went in, so the cast restores them; it holds because each
 * key is carried over unchanged.
 */
const mapValues = <Key extends string, From, To>(record: Record<Key, From>, change: (value: From) => To) =>
  Object.fromEntries(Object.entries<From>(record).map(([key, value]) => [key, change(value)])) as Record<Key, To>

export function getVideoLayout(width: number, height: number): VideoLayout {
  const aspect = getAspect(width, height)
  const { areas, slots, type } = presets[aspect]
  const scale = ([left, top, right, bottom]: Fractions): Rect => ({
    left: left * width,
    top: top * height,
    right: right * width,
    bottom: bottom * height,
  })
  // Type follows the shorter side, so turning a frame does not change the scale. At 1280 by 720
  // the unit is 2/3, and a title of 82 becomes about 54.7.
  const unit = Math.min(width, height) / 1080
  return {
    aspect,
    ...mapValues(areas, scale),
    videoSlots: mapValues(slots, scale),
    type: mapValues(type, size => size * unit),
  }
}

/** A clip of the picture's own orientation plays alone; any other sits in the side slot. */
export function defaultVideoSlot(template: Aspect, clip: Aspect): VideoSlot {
  return template === clip ? "full" : "right"
}

// Conservative advances for the two shipped faces: wide capitals must not run over the box either.
function advanceOf(character: string): number {
  // The result is a share of the font size. Characters beyond Latin-1, such as Chinese ones, take
  // the full size.
  if (character.codePointAt(0)! > 255 || "MW@#%&".includes(character)) return 1
  return character >= "A" && character <= "Z" ? 0.8 : 0.65
}

type Geometry = typeof CAPTION_GEOMETRY | typeof TRANSITION_CAPTION_GEOMETRY

/**
 * Estimates wrapped lines from the total advance, without measuring fonts, so the result is the
 * same wherever it is computed.
 */
function linesOf(text: string, { fontSize, letterSpacing }: Geometry, innerWidth: number): number {
  return text.split("\n").reduce((lines, piece) => {
    // Spreading walks code points, so a character stored as a surrogate pair gets one advance, not
    // two.
    const glyphs = [...piece].reduce((sum, character) => sum + fontSize * advanceOf(character), 0)
    const advance = glyphs + piece.length * fontSize * letterSpacing
    // An empty piece still takes a line, so "a\n" counts as two. Fifty wide characters at size 30
    // advance 1522.5 pixels, which over 1270 makes two lines. The inner minimum keeps a very
    // narrow frame from dividing by zero or less.
    return lines + Math.max(1, Math.ceil(advance / Math.max(1, innerWidth)))
  }, 0)
}

function captionBox(
  geometry: Geometry,
  { width, height }: Dimensions,
  captions: readonly TimedText[],
  presenter: boolean,
) {
  const left = width * geometry.side
  const right = width * (1 - (presenter && width >= height ? geometry.presenterRight : geometry.side))
  // `maxWidth` limits only the text; the returned box keeps its full width. At 1920 wide the plain
  // box leaves 1320 - 48 - 2 = 1270 pixels.
  const innerWidth = Math.min(geometry.maxWidth, right - left) - 2 * geometry.paddingX - geometry.border
  const lines = captions.map(caption => linesOf(caption.text, geometry, innerWidth))
  // The number of lines shown can rise only when a caption starts, so looking at the start frames
  // is enough to find the peak. The end frame is exclusive: a caption ending at 9 does not stack
  // with one starting at 9.
  const shownWith = (caption: TimedText) =>
    captions.reduce((sum, other, index) => {
      const shown = other.startFrame <= caption.startFrame && caption.startFrame < other.endFrame
      return shown ? sum + lines[index] : sum
    }, 0)
  // Starting from 1 reserves a line even without captions, so the content keeps its height when
  // there are none.
  const count = captions.reduce((most, caption) => Math.max(most, shownWith(caption)), 1)
  const bottom = height - geometry.bottom
  // The bottom edge is fixed, so more lines push the top upwards. `paddingY` and `border` enter
  // once, whereas `paddingX` is taken twice for the inner width.
  const top = bottom - geometry.paddingY - geometry.border - count * geometry.fontSize * geometry.lineHeight
  return { left, top, right, bottom }
}

/** The band that captions occupy: as high as the largest block of captions shown at once, in either caption box. */
export function captionBand(dimensions: Dimensions, captions: readonly TimedText[] = [], presenter = false): Rect {
  const layout = getVideoLayout(dimensions.width, dimensions.height)
  // Portrait and square frames use the fixed preset area, whatever the captions or presenter.
  if (layout.aspect !== "landscape") return layout.captionBand
  const plain = captionBox(CAPTION_GEOMETRY, dimensions, captions, presenter)
  const inTransition = captionBox(TRANSITION_CAPTION_GEOMETRY, dimensions, captions, presenter)
  // The union of both boxes keeps the content from shifting when a transition changes the caption
  // style. At 1080p without a presenter, left, top and right come from the plain box and the
  // bottom, 1010, from the other.
  return {
    left: Math.min(plain.left, inTransition.left),
    top: Math.min(plain.top, inTransition.top),
    right: Math.max(plain.right, inTransition.right),
    bottom: Math.max(plain.bottom, inTransition.bottom),
  }
}

export function sceneLayout(
  dimensions: Dimensions,
  safe: SafeArea = {},
  captions: readonly TimedText[] = [],
  presenter = false,
): SceneLayout {
  const { width, height } = dimensions
  const preset = getVideoLayout(width, height).safeArea
  // Comparing with undefined lets a margin of 0 reach the frame's edge instead of falling back to
  // the preset. Each edge falls back on its own.
  const safeArea = {
    left: safe.left === undefined ? preset.left : width * safe.left,
    top: safe.top === undefined ? preset.top : height * safe.top,
    right: safe.right === undefined ? preset.right : width * (1 - safe.right),
    bottom: safe.bottom === undefined ? preset.bottom : height * (1 - safe.bottom),
  }
  // The band depends on the frame and the captions, not on the margins given, so a custom safe
  // area does not move it.
  const band = captionBand(dimensions, captions, presenter)
  return { safeArea, captionBand: band, content: contentAbove(safeArea, band) }
}

/** What is left of a safe area for the scene, clear of the captions. */
export function contentAbove(safeArea: Rect, band: Rect): Rect {
  // Takes the higher of the two limits, so a safe area that already ends above the captions is
  // left as it is.
  return { ...safeArea, bottom: Math.min(safeArea.bottom, band.top - CONTENT_GAP) }
}

/** Rectangles that only touch do not intersect. */
export function intersects(a: Rect, b: Rect): boolean {
  // Both axes must overlap by more than 0.01 pixel, which keeps rounding in scaled fractions from
  // turning shared edges into collisions.
  return (
    Math.min(a.right, b.right) > Math.max(a.left, b.left) + 0.01 &&
    Math.min(a.bottom, b.bottom) > Math.max(a.top, b.top) + 0.01
  )
}
