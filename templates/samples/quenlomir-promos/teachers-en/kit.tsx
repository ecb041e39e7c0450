// How the English cut measures its text, and where on the handout its words stand.
import type { SceneInput } from "@quenlomir/scene"
import { useScene } from "@quenlomir/scene"

/**
 * Measures text from a table of glyph widths, without a browser, and builds on that to place marks
 * on a handout and to time a scene. Widths feed the size that fits, the span of a part within its
 * line, and from there the boxes, gaps and line ends on the page. The lines of the handout and the
 * cue phrases are only declared here and must exist when the functions run. Timing is separate: it
 * turns the narration's seconds into frames and falls back to fixed distances where sentences or
 * cues are lacking.
 */
declare const LINES: readonly { t: string; y: number }[]
declare const CUES: { sideways: string; down: string }

/**
 * A glyph's place in this string is its index in each row of ADV, so a new glyph needs its width
 * at the same place in all five rows.
 */
export const GLYPHS =
  " !\"#$%&'()*+,-./0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\\]^_`abcdefghijklmnopqrstuvwxyz{|}~·—–“”‘’×…½²"

/** The advance of each glyph in thousandths of the size, by weight: Noto Sans, as the product brings it. */
export const ADV: Record<number, readonly number[]> = {
  500: [
    260, 273, 429, 646, 572, 852, 737, 237, 312, 312, 548, 572, 273, 321, 272, 385, 572, 572, 572, 572, 572, 572, 572,
    572, 572, 572, 272, 273, 572, 572, 572, 447, 899, 655, 654, 635, 731, 557, 528, 727, 748, 354, 290, 632, 534, 918,
    776, 784, 610, 784, 632, 550, 562, 738, 615, 941, 611, 584, 574, 330, 385, 330, 572, 434, 306, 572, 620, 491, 620,
    574, 357, 620, 627, 270, 270, 559, 270, 947, 627, 611, 620, 620, 423, 486, 383, 627, 527, 807, 543, 528, 477, 384,
    551, 384, 572, 272, 1000, 500, 384, 384, 187, 187, 572, 810, 801, 359,
  ],
  600: [
    260, 277, 452, 646, 572, 875, 743, 250, 324, 324, 546, 572, 279, 320, 276, 399, 572, 572, 572, 572, 572, 572, 572,
    572, 572, 572, 276, 279, 572, 572, 572, 461, 898, 672, 659, 638, 732, 558, 538, 726, 756, 370, 309, 647, 546, 929,
    793, 787, 615, 787, 643, 550, 569, 747, 631, 953, 638, 603, 576, 330, 399, 330, 572, 423, 333, 585, 626, 502, 626,
    585, 371, 626, 638, 283, 283, 588, 283, 960, 638, 617, 626, 626, 434, 493, 406, 638, 547, 830, 560, 548, 484, 389,
    551, 389, 572, 276, 1000, 500, 413, 413, 201, 201, 572, 831, 835, 368,
  ],
  700: [
    260, 282, 479, 646, 572, 902, 750, 266, 339, 339, 542, 572, 285, 320, 281, 415, 572, 572, 572, 572, 572, 572, 572,
    572, 572, 572, 281, 285, 572, 572, 572, 477, 898, 692, 665, 642, 732, 560, 549, 724, 765, 389, 331, 664, 559, 943,
    813, 791, 621, 791, 656, 551, 577, 756, 650, 967, 670, 626, 579, 331, 415, 331, 572, 411, 365, 599, 632, 516, 632,
    597, 387, 632, 650, 299, 298, 620, 298, 975, 650, 625, 632, 632, 447, 502, 434, 650, 571, 856, 578, 571, 493, 394,
    551, 394, 572, 281, 1000, 500, 445, 445, 217, 217, 572, 855, 874, 379,
  ],
  800: [
    260, 286, 500, 653, 574, 923, 773, 278, 348, 348, 540, 578, 296, 319, 285, 427, 578, 578, 578, 578, 578, 578, 578,
    578, 578, 578, 285, 291, 578, 578, 578, 490, 897, 708, 669, 645, 733, 555, 544, 731, 765, 413, 341, 675, 570, 954,
    823, 794, 626, 794, 665, 563, 584, 756, 670, 1000, 694, 643, 594, 328, 427, 328, 550, 452, 389, 610, 637, 527, 637,
    607, 399, 637, 659, 311, 310, 638, 309, 986, 659, 630, 637, 637, 457, 509, 446, 659, 589, 881, 602, 589, 499, 412,
    532, 412, 578, 285, 1000, 500, 470, 470, 232, 232, 578, 861, 898, 388,
  ],
  900: [
    260, 290, 524, 662, 577, 948, 799, 292, 359, 359, 537, 586, 309, 318, 289, 442, 586, 586, 586, 586, 586, 586, 586,
    586, 586, 586, 289, 297, 586, 586, 586, 505, 897, 726, 674, 649, 734, 549, 539, 740, 766, 440, 352, 687, 582, 967,
    834, 797, 632, 797, 677, 577, 591, 757, 694, 1039, 723, 664, 611, 324, 442, 324, 525, 500, 418, 623, 643, 539, 643,
    618, 413, 643, 670, 325, 324, 659, 323, 1000, 670, 637, 643, 643, 469, 517, 460, 670, 611, 910, 630, 610, 507, 433,
    509, 433, 586, 289, 1000, 500, 499, 499, 250, 250, 586, 867, 926, 399,
  ],
}

/** A character that the table lacks counts as an "n", and a weight as the nearest that it has. */
export function textW(text: string, size: number, weight = 700): number {
  // Rounded to a hundred and held between 500 and 900: 740 uses 700, and 400 uses 500.
  const advances = ADV[Math.min(900, Math.max(500, 100 * Math.round(weight / 100)))]
  // A missing glyph has index -1, which reads undefined from the row and so falls through to the
  // "n".
  const advanceOf = (glyph: string) => advances[GLYPHS.indexOf(glyph)] ?? advances[GLYPHS.indexOf("n")]
  // A plain sum of advances, without kerning. At weight 500 and size 100, "in" is (270 + 627) *
  // 100 / 1000 = 89.7.
  return ([...text].reduce((sum, glyph) => sum + advanceOf(glyph), 0) * size) / 1000
}

/** The size at which a text stays within `maxWidth`, and never more than `size`. */
export const fitSize = (text: string, size: number, maxWidth: number, weight = 700) =>
  Math.min(size, (size * maxWidth) / Math.max(1e-9, textW(text, size, weight)))

/** The left and right end of a part of a written line. */
export function partSpan(
  line: string,
  part: string,
  x: number,
  size: number,
  anchor: "start" | "middle" = "start",
  weight = 700,
): [number, number] {
  // For "middle", x is the centre of the whole line and not of the part.
  const x0 = anchor === "middle" ? x - textW(line, size, weight) / 2 : x
  // The text before the first occurrence is measured to find the left end. A part that isn't in
  // the line is treated as if it stood at the start.
  const left = x0 + textW(line.slice(0, Math.max(0, line.indexOf(part))), size, weight)
  return [left, left + textW(part, size, weight)]
}

// The handout

export const PG = { w: 600, h: 800, left: 48, size: 27, weight: 500 }
export const FORMULA_Y = 500
export const FORMULA_BOX = { x: 104, y: 460, w: 400, h: 58 }

/**
 * The line is an index into LINES, and the text should be copied from that line exactly, since it
 * is found by plain search.
 */
export type Span = { line: number; text: string }

export function spanBox({ line, text }: Span) {
  // An index outside LINES fails here, as there is nothing to take apart.
  const { t, y } = LINES[line]
  const [left, right] = partSpan(t, text, PG.left, PG.size, "start", PG.weight)
  // Reaches from 26 above the line's y to 9 below it, which leaves room for descenders: y = 200
  // gives 174 to 209.
  return { x: left, y: y - 26, w: right - left, h: 35 }
}

/** Ink would hide a mark that follows the words. */
export function inkAfter({ line, text }: Span): number {
  const { t } = LINES[line]
  // A punctuation mark right behind the words narrows the overhang from 8 to 5. At the end of the
  // line there is no next character, and the empty string gives 8.
  return /[,.;:]/.test(t[t.indexOf(text) + text.length] ?? "") ? 5 : 8
}

/** Where a line of the handout ends, at the height of its letters. */
export const endOfLine = (line: number) => ({
  x: PG.left + textW(LINES[line].t, PG.size, PG.weight),
  y: LINES[line].y - 8,
})

/** All sentences but the last describe the motion. */
export function timingOf(input: SceneInput, offset: number) {
  const { sentences } = input
  const { cue } = useScene(input)
  // Thirty frames to a second; the offset moves the narration to its place in the scene and is not
  // added to the fallbacks below.
  const frameOf = (second: number) => second * 30 + offset
  // Five beats at 76 a minute, in frames: 1800 frames make a minute, so this is about 118.4.
  const cardEnd = (5 * 1800) / 76
  const last = sentences.length - 1
  const a1 = sentences[0] ? frameOf(sentences[0].start) : cardEnd + 12
  // Needs two sentences, one to describe and one to close. With a single one, a1 comes from the
  // narration but e1, a2 and e2 are counted from the card.
  const e1 = last > 0 ? frameOf(sentences[last - 1].end) : cardEnd + 220
  const a2 = last > 0 ? frameOf(sentences[last].start) : e1 + 20
  const e2 = last > 0 ? frameOf(sentences[last].end) : e1 + 150
  const cueOr = (phrase: string, share: number) => {
    const second = cue(phrase)
    // Without a cue the moment is a share of the way from a1 to e1. With no sentences at all these
    // are about 130.4 and 338.4, so a share of 0.32 falls near frame 197.
    return second === undefined ? a1 + share * (e1 - a1) : frameOf(second)
  }
  return { a1, e1, a2, e2, cH: cueOr(CUES.sideways, 0.32), cV: cueOr(CUES.down, 0.66) }
}
