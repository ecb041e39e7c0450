// What lies under a point of the paused picture. Only the browser is asked; a scene's elements are never walked or changed.
import { getTimelineSegments } from "../contracts/film/compile-transitions.ts"
import type { VideoProject } from "../contracts/film/project.ts"
import type { PickRect } from "../contracts/notes/note-time.ts"

/** In pixels of the viewport. */
export type PickBox = { left: number; top: number; width: number; height: number }

/** The part of the stage that the picture covers. */
export function containContentBox(stage: PickBox, width: number, height: number): PickBox {
  // Without a usable film size there is no shape to fit, so the whole stage counts as the picture.
  if (!(width > 0 && height > 0)) return stage
  const aspect = width / height
  // A stage wider than the film is filled in height, any other in width. A square film in a stage
  // of 1600 by 900 becomes 900 by 900, with 350 pixels left over on either side.
  const size =
    stage.width / stage.height >= aspect
      ? { width: stage.height * aspect, height: stage.height }
      : { width: stage.width, height: stage.width / aspect }
  return {
    left: stage.left + (stage.width - size.width) / 2,
    top: stage.top + (stage.height - size.height) / 2,
    ...size,
  }
}

/**
 * Turns viewport pixels into shares of the picture and cuts off what lies outside. With the
 * picture at left 100 and 800 wide, a box from 60 to 300 gives x 0 (cut from -0.05) and width
 * 0.25.
 */
export function normalizedPickRect(box: PickBox, content: PickBox): PickRect | null {
  if (!(content.width > 0 && content.height > 0)) return null
  const within = (value: number, least: number) => Math.min(1, Math.max(least, value))
  const x = within((box.left - content.left) / content.width, 0)
  const y = within((box.top - content.top) / content.height, 0)
  // The near edge is the lower limit for the far one, so a size can't be negative. A box wholly
  // beside the picture ends with both edges at 0 or both at 1, and gives null.
  const right = within((box.left + box.width - content.left) / content.width, x)
  const bottom = within((box.top + box.height - content.top) / content.height, y)
  return right > x && bottom > y ? [x, y, right - x, bottom - y] : null
}

/** Relative to the stage. */
export function pickOutlineBox([x, y, w, h]: PickRect, stage: PickBox, width: number, height: number): PickBox {
  // The content box is in viewport pixels, so the stage's own offset is taken off below.
  const content = containContentBox(stage, width, height)
  return {
    left: content.left - stage.left + x * content.width,
    top: content.top - stage.top + y * content.height,
    width: w * content.width,
    height: h * content.height,
  }
}

/** Sums of shares are not exact. */
const WHOLE = 1.000001

/**
 * Nothing is cut to fit here: x 0.6 with width 0.5 reaches 1.1 and is refused. NaN fails as well,
 * since it compares false with everything.
 */
export function validPickRect(value: unknown): PickRect | null {
  if (!Array.isArray(value) || value.length !== 4) return null
  const [x, y, w, h] = value
  const areShares = [x, y, w, h].every(share => typeof share === "number" && share >= 0 && share <= 1)
  return areShares && x + w <= WHOLE && y + h <= WHOLE ? [x, y, w, h] : null
}

/** The workbench resizes the player's frame also while its own window stays. */
export function observePickStage(stage: Element, redraw: () => void): () => void {
  const observer = new ResizeObserver(redraw)
  observer.observe(stage)
  window.addEventListener("resize", redraw)
  return () => {
    observer.disconnect()
    window.removeEventListener("resize", redraw)
  }
}

export const boxHolds = ({ left, top, width, height }: PickBox, x: number, y: number) =>
  x >= left && x <= left + width && y >= top && y <= top + height

/**
 * Ancestors count too, so an icon or a label inside a button belongs to the control.
 */
export const isInControl = (element: Element) => !!element.closest("button, input, select, textarea, a, [role=slider]")

/**
 * The browser names the topmost element at the point. If that lies outside the stage or in a
 * control, the answer is null, and nothing beneath it is looked for.
 */
function elementAt(document: Document, stage: Element, x: number, y: number, content: PickBox): Element | null {
  const element = boxHolds(content, x, y) ? document.elementFromPoint(x, y) : null
  return element && stage.contains(element) && !isInControl(element) ? element : null
}

/**
 * Line breaks and indentation from the markup become single spaces, and null becomes the empty
 * string, which textAtPoint treats as no text.
 */
export const normalizePickedText = (text: string | null) => (text ?? "").trim().replace(/\s+/gu, " ")

const TEXT_NODE = 3

export function textAtPoint(document: Document, stage: Element, x: number, y: number, content: PickBox) {
  const element = elementAt(document, stage, x, y, content)
  if (!element) return null
  // Browsers differ in which of these two methods they offer, so either may be absent.
  const caret =
    document.caretPositionFromPoint?.(x, y)?.offsetNode ?? document.caretRangeFromPoint?.(x, y)?.startContainer
  // The caret's node counts only if it is text within the element found. Otherwise the element's
  // first direct text child that isn't blank is taken; text nested deeper is not searched.
  const node =
    caret?.nodeType === TEXT_NODE && element.contains(caret)
      ? caret
      : [...element.childNodes].find(child => child.nodeType === TEXT_NODE && normalizePickedText(child.textContent))
  if (!node) return null

  // The range measures the text itself, as its element may be far wider than the words.
  const range = document.createRange()
  range.selectNodeContents(node)
  const box = range.getBoundingClientRect()
  // The caret also lands on text beside the point.
  const rect = boxHolds(box, x, y) ? normalizedPickRect(box, content) : null
  const text = normalizePickedText(node.textContent)
  return rect && text ? { text, rect } : null
}

export function regionAtPoint(document: Document, stage: Element, x: number, y: number, content: PickBox) {
  const element = elementAt(document, stage, x, y, content)
  return element && normalizedPickRect(element.getBoundingClientRect(), content)
}

/** Under a transition, the scene that has begun last. */
export function pickSceneAt(project: VideoProject, frame: number): string | undefined {
  // The end is exclusive. With segments 0 to 100 and 90 to 200, frame 95 gives the second scene.
  // Past the last segment the index is -1, which finds no scene and gives undefined.
  const index = getTimelineSegments(project).findLastIndex(({ start, end }) => start <= frame && frame < end)
  return project.scenes[index]?.id
}

export function sentenceStartSeconds(project: VideoProject): number[] {
  const { fps, scenes } = project
  const segments = getTimelineSegments(project)
  const starts = scenes.flatMap(({ code, captions }, index) => {
    // Segments are matched to scenes by index, so both lists must keep the same order.
    const first = segments[index].start
    // Sentences are timed in seconds and captions in frames, both from the scene's start. At 30
    // fps in a scene that starts at frame 60, a sentence at 1.5 and a caption at frame 45 both
    // give 3.5. Captions count only where there are no sentences.
    if (code?.sentences?.length) return code.sentences.map(({ start }) => first / fps + start)
    return (captions ?? []).map(({ startFrame }) => (first + startFrame) / fps)
  })
  // The default sort compares numbers as text and would put 10 before 9.
  return [...new Set(starts)].sort((a, b) => a - b)
}
