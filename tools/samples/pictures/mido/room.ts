// The playroom. Things stand on the low table, whose near edge is at y 820, and notes are written on its front.
// Between x 560 and 1700 the wall stays empty: basin, balance and paper are drawn before it.
import {
  between,
  blob,
  box,
  dry,
  fill,
  form,
  glow,
  ink,
  leaf,
  oval,
  paper,
  place,
  puff,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"

/**
 * The first box covers the whole picture and the later layers go over it. Seventeen stripes, 120
 * apart and 50 wide, reach from x -20 to 1950. They end at y 710, behind the rail at 690 to 716,
 * and the floor starts at 714, so no gap opens.
 */
const wall = () => [
  fill(box(0, 0, 1920, 1080), "#fff4dd"),
  wash({ pool: 0.3, thin: 0.3, rim: 0 }, fill(box(-30, -30, 1980, 760), ["#f3e9cd", "#f8efd8", "#f6e8c8"])),
  times(17, i => fill(box(i * 120 - 20, -20, 50, 730), "#eedfbd", 0.35)),
  wash({ waver: 2, thin: 0.2 }, fill(box(-30, 690, 1980, 26), ["#fffaf0", "#e6d5b2"])),
]

/**
 * Drawn about its own origin. The glass spans x -190 to 190 and y -230 to 210, and the bars in
 * window() repeat these numbers, so change them together.
 */
const pane = () => [
  fill(box(-190, -230, 380, 440), ["#b9e0ec", "#def0ea", "#f5f3d8"]),
  fill(blob("-190 210!, -190 110!, -60 80, 80 116, 190 84!, 190 210!"), "#b8d69a"),
  fill(puff(-110, 70, 54, 50, 8), "#8fbd74"),
  fill(puff(120, 84, 44, 40, 8), "#a5cdaa"),
]

const curtain = (flip: boolean) =>
  place(
    { x: flip ? 236 : -236, flip },
    form(
      blob("-30 -262!, 84 -262!, 70 -100, 34 60, 44 262!, -40 262!, -26 0"),
      "#f2a988",
      times(3, i => ink(`${-6 + i * 26} -262 3, ${-8 + i * 18} 20 9, ${-18 + i * 18} 262 3`, "#d98468", 0.6)),
    ),
  )

const frame = (x: number, y: number, w: number, h: number) => fill(box(x, y, w, h), "#fffaf0")

/**
 * The cream box is 22 larger than the glass on each side, which leaves the border; the bars must
 * follow the pane, and the curtains come last to hang over both.
 */
const window = () =>
  place(
    { x: 282, y: 414 },
    soft(12, fill(box(-206, -236, 430, 476), "#b99a6c", 0.35)),
    wash(
      { waver: 3, thin: 0.3 },
      fill(box(-212, -252, 424, 484), "#fffaf0"),
      ...pane(),
      frame(-9, -230, 18, 440),
      frame(-190, -34, 380, 16),
      fill(box(-232, 212, 464, 26), ["#fffaf0", "#e0cda6"]),
    ),
    wash({ waver: 3, thin: 0.3 }, ink("-290 -266 12, 290 -266 12", "#b98457"), curtain(false), curtain(true)),
  )

/**
 * The leaves fan from -158 to -22 degrees, evenly about straight up. They start at -54, below the
 * rim at -62, so the pot has to be painted after them to hide their ends.
 */
const pot = (x: number, y: number) =>
  place(
    { x, y },
    times(9, i => fill(leaf(0, -54, between(80, 118), -158 + i * 17, 26), i % 2 ? "#7fae6c" : "#9cc47c")),
    form(blob("-40 -62!, 40 -62!, 30 0!, -30 0!"), "#e2664f", dry(6, ink("36 -60 16, 28 0 16", "#b2443c", 0.8))),
  )

/**
 * Here y is the board that the book stands on; the box is drawn upwards from it.
 */
const book = (x: number, y: number, h: number, colour: string) =>
  fill(box(x, y - h, 24, h), colour) + fill(box(x, y - h + 14, 24, 6), "#fff4dd", 0.8)

const shelf = () =>
  wash(
    { waver: 3, thin: 0.3 },
    pot(1812, 372),
    fill(box(1724, 372, 230, 20), ["#d9a877", "#b98457"]),
    ...["#5f9fb8", "#f2bc51", "#e2664f", "#8fbd74", "#5f9fb8"].map((colour, i) =>
      book(1744 + i * 28, 620, [104, 88, 112, 96, 100][i], colour),
    ),
    fill(box(1724, 620, 230, 20), ["#d9a877", "#b98457"]),
  )

/**
 * The joints are 190 apart at the wall and 330 apart at y 1090, so they spread from the upright
 * one at x 960.
 */
const floor = () => [
  wash(
    { waver: 4, thin: 0.5 },
    form(
      box(-30, 714, 1980, 400),
      ["#e9c795", "#dfb67e", "#d3a268"],
      times(13, i => ink(`${960 + (i - 6) * 190} 714 3, ${960 + (i - 6) * 330} 1090 6`, "#c08f58", 0.55)),
    ),
  ),
  dry(18, fill(oval(300, 868, 240, 26), "#a97a48", 0.5)),
]

/**
 * The legs begin at y 880 and go first, so that the front, down to 902, covers their tops.
 */
const table = () => [
  soft(16, fill(box(520, 900, 1260, 50), "#7d5632", 0.5)),
  wash(
    { waver: 2, thin: 0.3 },
    fill(box(566, 880, 56, 130), ["#c8935f", "#9a6b46"]),
    fill(box(1666, 880, 56, 130), ["#c8935f", "#9a6b46"]),
    fill(blob("590 772!, 1690 772!, 1768 826!, 520 826!"), ["#f2d9ae", "#e6c28e"]),
    fill(box(520, 824, 1248, 78), ["#fbe9c8", "#f4dbb0"]),
    ink("520 826 5, 1768 826 5", "#fff8e6"),
    ink("520 902 4, 1768 902 4", "#b98457"),
  ),
]

export const room = () =>
  paper(0.12, ...wall(), glow(282, 360, 620, "#fff0c0", 0.4), window(), shelf(), ...floor(), ...table())
