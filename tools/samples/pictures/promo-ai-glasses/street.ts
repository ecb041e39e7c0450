// The crossing, on a bright morning. The lamp for people on foot is at (531, 932); it is red.
import { between, blob, box, fill, form, glow, ink, oval, place, puff, soft, times } from "../../paint/brush.ts"

/**
 * Where the houses and tree trunks end and the pavement begins. Walkers and the signal are set
 * from it as well, and the road starts 28 below.
 */
const KERB = 1222

function house(x: number, w: number, top: number, colours: readonly [string, string], shop: string): string {
  // Windows are about 74 apart, and there are at least two in a row. A house 250 wide gets 3 with
  // a step of 83.3, and one 152 wide gets 2 with a step of 76.
  const across = Math.max(2, Math.round(w / 74))
  const step = w / across
  // Six rows are tried for any house, and the check on the height below drops those that would run
  // into the shop. A house with its top at 520 keeps five, as its sixth would be at 1020; one with
  // its top at 720 keeps three.
  const panes = times(across * 6, i => {
    // The pane takes 0.56 of the step and leaves 0.22 on either side, so the windows stay centred
    // however wide the house is.
    const [px, py] = [x + (i % across) * step + step * 0.22, top + 40 + Math.floor(i / across) * 92]
    // A pane that starts at 1000 ends, with its sill, at 1062, just where the awning begins.
    // Moving the awning means moving this limit.
    if (py > 1000) return ""
    return (
      fill(box(px, py, step * 0.56, 56), ["#e8f8ff", "#9cc4d8"]) +
      fill(box(px - 3, py + 56, step * 0.56 + 6, 6), "#fff", 0.7)
    )
  })
  // The awning is painted after the shop window and hangs 12 over its upper edge, so no wall shows
  // between them. The glow is last and warms both.
  return [
    fill(box(x, top, w, KERB - top), colours),
    fill(box(x - 6, top - 12, w + 12, 18), "#fff6e4", 0.9),
    panes,
    fill(box(x + 12, 1092, w - 24, 108), ["#34505e", "#4a7080"]),
    fill(blob(`${x + 4} 1062!, ${x + w - 4} 1062!, ${x + w + 6} 1104!, ${x - 6} 1104!`), shop),
    glow(x + w / 2, 1150, w * 0.4, "#ffe2a0", 0.4),
  ].join("")
}

/**
 * The trunk goes up to y + 60 * size, well inside the crown, which is painted over its end. Light
 * lies on the upper left of the crown and shade on the lower right.
 */
const tree = (x: number, y: number, size: number) =>
  ink(`${x} ${KERB} ${26 * size}, ${x + 6} ${y + 60 * size} ${18 * size}`, "#7a5444") +
  form(
    puff(x, y, 120 * size, 108 * size, 9),
    ["#a8d078", "#5a9a68"],
    soft(14, fill(oval(x - 44 * size, y - 42 * size, 58 * size, 46 * size), "#dcf09c", 0.7)),
    soft(14, fill(oval(x + 56 * size, y + 56 * size, 76 * size, 50 * size), "#3a7a60", 0.55)),
  )

/** Passing, while people wait. */
const car = (x: number, y: number, colours: readonly [string, string]) =>
  place(
    { x, y },
    soft(7, fill(oval(0, 52, 170, 14), "#2a3644", 0.5)),
    fill(blob("-158 40!, -166 0, -150 -22, -96 -30, -56 -78, 60 -80, 106 -32, 152 -20, 166 8, 160 40!"), colours),
    fill(blob("-78 -32!, -46 -66, 0 -68!, 0 -32!"), "#cfeaf4"),
    fill(blob("10 -32!, 10 -68!, 54 -68, 84 -32!"), "#cfeaf4"),
    ...[-92, 94].map(dx => fill(oval(dx, 40, 31), "#20262e") + fill(oval(dx, 40, 14), "#c4d0d6")),
    fill(oval(158, -2, 9, 12), "#fff4c0"),
    ink("-150 6 3, 0 2 4, 156 8 3", "#fff", 0.6),
  )

/**
 * The feet are at y 0 of the walker's own units, 6 below KERB. The pavement is painted later and
 * covers that bit, so people stand behind its edge.
 */
const walker = (x: number, size: number, colour: string, hair: string) =>
  place(
    { x, y: KERB + 6, size },
    fill(blob("-22 -104!, 22 -104!, 30 -40, 18 -36!, 14 0!, 2 0!, 0 -34!, -4 0!, -16 0!, -18 -36!, -30 -40"), colour),
    fill(oval(0, -124, 16, 18), "#f0c4a0"),
    fill(blob("-17 -122!, -18 -142, 0 -150, 18 -142, 17 -122!, 0 -134"), hair),
  )

/** Its red figure stands. */
const signal = () =>
  [
    ink(`531 1030 17, 531 ${KERB + 4} 19`, "#3c4a54"),
    soft(10, fill(box(474, 852, 128, 186), "#1a2a38", 0.35)),
    fill(blob("468 848!, 594 848!, 594 1026!, 468 1026!"), ["#2c3840", "#161e24"]),
    fill(box(468, 846, 126, 7), "#8aa0aa"),
    fill(oval(531, 896, 37), "#3a0e10"),
    glow(531, 896, 118, "#ff4a3a", 0.95),
    fill(oval(531, 874, 7.5), "#ffe0d4"),
    ink("531 889 18, 531 901 16", "#ffe0d4"),
    ...[-1, 1].map(side =>
      [
        ink(`${531 + side * 12} 888 5, ${531 + side * 13} 904 4`, "#ffe0d4"),
        ink(`${531 + side * 5} 902 7, ${531 + side * 5} 922 6`, "#ffe0d4"),
      ].join(""),
    ),
    fill(oval(531, 980, 37), "#12231e"),
    fill(oval(531, 980, 37), "#1f4a3c", 0.6),
  ].join("")

/** Wide across, and nearer ones larger. */
function stripe(i: number): string {
  // The power of 1.7 makes the steps grow towards the viewer: the first is about 30 high, from
  // 1330 to 1360, and the sixth about 171, from 1799 to 1970.
  const depth = (k: number) => 1330 + 640 * (k / 6) ** 1.7
  // The white takes 0.52 of each step, and the rest is bare road before the next stripe.
  const [top, bottom] = [depth(i), depth(i) + (depth(i + 1) - depth(i)) * 0.52]
  // The half width grows evenly with y, so the ends of all stripes lie on two straight lines.
  // Below about 1645 it is more than 540, and the stripe runs off both sides of the picture.
  const half = (y: number) => 250 + (y - 1330) * 0.92
  return fill(
    blob(
      `${540 - half(top)} ${top}!, ${540 + half(top)} ${top}!, ${540 + half(bottom)} ${bottom}!, ${540 - half(bottom)} ${bottom}!`,
    ),
    "#f8f4e8",
    0.94,
  )
}

/**
 * Painted from far to near. The specks of the road come before the stripes, which cover them, and
 * the cars come after the signal, so that they would pass in front of it if they were moved there.
 */
export const street = () =>
  [
    fill(box(0, 0, 1080, 1920), ["#2469b0", "#4a96d4", "#b4dcec", "#ffeccc", "#ffe2b8"]),
    glow(800, 640, 480, "#fff0c0", 0.6),
    ...[
      [230, 150, 150, 36],
      [860, 96, 170, 36],
      [560, 560, 120, 28],
    ].map(([x, y, rx, ry]) => fill(puff(x, y, rx, ry, 8), "#fffaf0", 0.85)),
    // Far along the street.
    ...[
      [330, 90, 800],
      [420, 70, 880],
      [640, 80, 850],
      [716, 90, 780],
    ].map(([x, w, top]) => fill(box(x, top, w, KERB - top), ["#b4d0dc", "#d8dcd4"])),
    fill(box(300, 1150, 520, 80), "#c8ccc4"),
    house(-70, 250, 520, ["#f2a67c", "#e4bc94"], "#3f8a86"),
    house(186, 190, 690, ["#f4dcae", "#eed2a4"], "#d8604c"),
    house(900, 260, 480, ["#8fb4c8", "#b8ccd0"], "#e8a83c"),
    house(742, 152, 720, ["#f0b8a0", "#ecc8b0"], "#4f7fae"),
    tree(296, 968, 0.82),
    tree(812, 950, 0.9),
    tree(40, 900, 1.15),
    walker(330, 0.78, "#e8a03c", "#3a2a28"),
    walker(706, 0.8, "#4f7fae", "#5a3a2a"),
    walker(752, 0.72, "#d8604c", "#2a2228"),
    fill(box(0, KERB, 1080, 28), ["#e4dccc", "#b4aca4"]),
    fill(box(0, KERB + 28, 1080, 700), ["#6c7a86", "#56626e", "#3e4852"]),
    times(70, () => fill(oval(between(0, 1080), between(1290, 1910), between(2, 6), 2), "#8a98a4", 0.4)),
    times(6, stripe),
    signal(),
    car(888, 1262, ["#ffd05a", "#e09a2c"]),
    car(118, 1280, ["#6cc0c8", "#2f7f8e"]),
    soft(40, fill(blob("0 1500!, 300 1420, 420 1920!, 0 1920!"), "#2a3440", 0.3)),
  ].join("")
