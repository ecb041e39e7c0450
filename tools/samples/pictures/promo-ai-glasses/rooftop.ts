// Evening above the town: she has put the telephone away, and looks up.
import { between, blob, box, fill, glow, ink, leaf, oval, place, soft, times } from "../../paint/brush.ts"
import { figure, limb } from "../../paint/figure.ts"
import { WEARER } from "./people.ts"

/**
 * "lights" is a threshold from 0 to 1: the higher it is, the more panes are lit. The far towers
 * get 0.35 and the near ones 0.55.
 */
function tower(x: number, w: number, top: number, colour: string, lights: number): string {
  // Panes stand 26 apart across and 34 down. A tower 150 wide with its top at 1010 gets 5 columns
  // and 14 rows. Rows are counted to y 1500 although the wall goes to 1600, as rooftop() covers
  // the lower part anyway.
  const [across, down] = [Math.floor(w / 26), Math.floor((1500 - top) / 34)]
  const pane = (i: number) => {
    // Panes are numbered row by row. With 5 columns, pane 7 is in column 2 of row 1, at x + 61 and
    // top + 50.
    const [column, row] = [i % across, Math.floor(i / across)]
    if (between(0, 1) > lights) return ""
    return fill(
      box(x + 9 + column * 26, top + 16 + row * 34, 12, 17),
      between(0, 1) > 0.25 ? "#ffd592" : "#9ce8e0",
      between(0.45, 0.95),
    )
  }
  return fill(box(x, top, w, 1600 - top), [colour, "#2a3052"]) + times(across * down, pane)
}

/**
 * The leaves start at y -120, below the rim at -130, and are painted before the pot, so it hides
 * their ends. Their angle goes from -168 to -12 in steps of 19.5, which makes the fan. The foot is
 * at 1930, just below the picture's edge at 1920.
 */
const plant = (x: number, size: number) =>
  place(
    { x, y: 1930, size },
    times(9, i =>
      fill(leaf(0, -120, 150 + (i % 3) * 34, -168 + i * 19.5, 40), ["#3f7a68", "#5a9a78", "#2f5f5a"][i % 3]),
    ),
    fill(blob("-70 -130!, 70 -130!, 52 0!, -52 0!"), ["#c8705a", "#84464a"]),
    ink("-74 -128 18, 74 -128 18", "#e0907a"),
  )

export function rooftop(): string {
  // Both hands can be hidden because the arms end behind the parapet: the near one reaches about
  // 1146 + 350 * 1.2 = 1566, and the parapet starts at 1350.
  const her = figure(WEARER, {
    at: { x: 566, y: 1146, size: 1.2 },
    face: { nod: -17, mouth: "smile", brows: 4 },
    near: { through: limb("-98 70, -164 220, -96 350"), hand: "hidden" },
    far: { through: limb("96 70, 160 220, 150 380"), hand: "hidden" },
  })
  return [
    fill(box(0, 0, 1080, 1920), ["#0f1a3c", "#22316a", "#5a4a88", "#c4678a", "#ffab78", "#ffab78"]),
    times(70, () => fill(oval(between(0, 1080), between(0, 760), between(1, 3.4)), "#fff6dc", between(0.3, 0.95))),
    glow(860, 1060, 560, "#ffb070", 0.6),
    soft(
      10,
      ink("-40 930 10, 260 900 46, 520 936 8", "#f08a94", 0.5),
      ink("620 850 8, 880 820 38, 1120 842 10", "#e07a96", 0.5),
    ),
    ...[
      [-20, 150, 1010],
      [170, 110, 1110],
      [760, 120, 1060],
      [930, 180, 960],
    ].map(([x, w, top]) => tower(x, w, top, "#7a5688", 0.35)),
    ...[
      [70, 130, 1180],
      [236, 150, 1230],
      [420, 120, 1270],
      [660, 150, 1200],
      [850, 130, 1150],
      [1000, 120, 1230],
    ].map(([x, w, top]) => tower(x, w, top, "#41406e", 0.55)),
    fill(box(0, 1330, 1080, 590), ["#2b2c4c", "#191a30"]),
    glow(560, 1040, 400, "#ffd9a0", 0.25),
    her.far,
    her.body,
    her.head,
    her.near,
    // The parapet, on which her arms rest; its wall stays dark for the footnote.
    fill(box(0, 1350, 1080, 570), ["#3a3658", "#2a2844", "#1c1b30"]),
    ink("-10 1350 22, 1090 1350 22", "#e89a86"),
    ink("-10 1364 6, 1090 1364 6", "#7a5068"),
    ink("-20 1476 3, 180 1530 3, 380 1476 3, 580 1530 3, 780 1476 3, 980 1530 3, 1100 1490 3", "#14142a"),
    times(14, i => {
      // The bulbs hang on the cord painted just before, which sags every 400 units. Five bulbs at
      // 80 make one such wave, and 5 * 1.26 is close to a full turn. Bulb 2 is at x 174 and y
      // 1531, near the low point at (180, 1530). If the cord changes, these numbers must change
      // too.
      const [x, y] = [14 + i * 80, 1508 + 24 * Math.cos((i - 2.2) * 1.26)]
      return glow(x, y, 62, "#ffd08a", 0.8) + fill(oval(x, y, 9, 12), "#fff2c8")
    }),
    ...[
      [110, 1.2],
      [330, 0.8],
      [980, 1.25],
      [790, 0.85],
    ].map(([x, size]) => plant(x, size)),
  ].join("")
}
