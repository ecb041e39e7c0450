// A night market abroad, over the counter. The keeper's face is at (580, 600).
import { between, blob, box, fill, form, glow, ink, oval, place, soft, times } from "../../paint/brush.ts"
import { figure, limb } from "../../paint/figure.ts"
import { KEEPER } from "./people.ts"

/**
 * The glow lies outside place(), so its radius has to be multiplied by size here: 228 at size 1.2.
 * The two dark caps come after the body and cover its upper and lower ends.
 */
const lantern = (x: number, y: number, size: number, colour: string) =>
  glow(x, y, 190 * size, colour, 0.5) +
  place(
    { x, y, size },
    ink("0 -90 3, 0 -46 3", "#3a2430"),
    form(
      oval(0, 0, 52, 46),
      colour,
      fill(oval(-12, -6, 26, 38), "#fff3c4", 0.6),
      ink("18 -46 3, 30 0 4, 18 46 3", "#a63a2e", 0.6),
    ),
    fill(box(-18, -52, 36, 10), "#6a2c30"),
    fill(box(-18, 42, 36, 10), "#6a2c30"),
  )

/** A filled pasty, crimped at its edge. */
const pasty = (x: number, y: number, size: number, turn: number) =>
  place(
    { x, y, size, turn },
    soft(6, fill(oval(0, 42, 94, 16), "#20100c", 0.6)),
    form(
      blob("-96 34!, -84 -20, -30 -58, 34 -58, 86 -18, 96 34!, 0 46"),
      ["#ffcf78", "#e08c34"],
      ink("-60 -14 4, -10 -40 16, 46 -30 5", "#fff0bc", 0.8),
      ...[-30, 12, 48].map(dx => fill(oval(dx, -4 + Math.abs(dx) * 0.2, 9, 6), "#b0601c", 0.5)),
    ),
    times(10, i => ink(`${-88 + i * 19.5} 30 13, ${-82 + i * 19.5} 42 13`, "#f0a648")),
  )

/**
 * The centre of the rim is at (x, y), and the body goes 76 below it. The sauce is a smaller oval
 * set 3 lower than the rim, so 11 of the rim shows at the back and 5 at the front, as if one
 * looked down into the bowl.
 */
const bowl = (x: number, y: number, sauce: string) =>
  soft(8, fill(oval(x, y + 60, 118, 26), "#20100c", 0.5)) +
  fill(blob(`${x - 112} ${y}!, ${x + 112} ${y}!, ${x + 62} ${y + 76}!, ${x - 62} ${y + 76}!`), ["#f4e6d0", "#c8a888"]) +
  fill(oval(x, y, 112, 30), "#fff4e0") +
  fill(oval(x, y + 3, 94, 22), sauce) +
  ink(`${x - 60} ${y - 2} 2, ${x - 10} ${y - 8} 6, ${x + 40} ${y - 6} 2`, "#fff", 0.5)

export function market(): string {
  // The figure comes back in separate layers, which the list below puts in the order far arm,
  // body, head, near arm. They go after the stall's dark inside and before the counter, which
  // hides what reaches below y 880.
  const keeper = figure(KEEPER, {
    at: { x: 570, y: 764, size: 1.56 },
    face: { nod: 2, mouth: "laugh", brows: 2 },
    near: { through: limb("-102 70, -190 170, -212 44"), hand: "open", bend: 10 },
    far: { through: limb("100 70, 160 170, 130 260"), hand: "hidden" },
  })
  const bulb = (i: number) => {
    // Twelve bulbs hang in an arc from x 10 to 1088: the first and last at y 196, the middle ones
    // at about 255. The 11 is the number of bulbs less one, so it has to change with the count in
    // times() or the arc ends at the wrong height.
    const [x, y] = [i * 98 + 10, 196 + Math.sin((i / 11) * Math.PI) * 60]
    return glow(x, y, 60, "#ffdf9a", 0.7) + fill(oval(x, y, 10, 13), "#fff4cc")
  }
  // Painted from back to front: the awning, bulbs and lanterns hang before the keeper, and the
  // steam is laid over the pasties but under the bowls. Rows that mix numbers with a colour have
  // entries of the type string or number, hence the + and String() where they are taken apart.
  return [
    fill(box(0, 0, 1080, 1920), ["#121a3a", "#2c2450", "#54304e", "#2a1a2a"]),
    ...[
      [60, 560, "#ff9a5a"],
      [200, 470, "#ffd27a"],
      [950, 520, "#7ad8d0"],
      [1030, 640, "#ff8a7a"],
      [860, 430, "#ffc46a"],
      [130, 700, "#e86a8a"],
    ].map(([x, y, colour]) => soft(12, fill(oval(+x, +y, 42), String(colour), 0.55))),
    // The stall: posts, a striped awning, its shelf.
    fill(box(76, 300, 30, 800), ["#6a3c34", "#3a2024"]),
    fill(box(974, 300, 30, 800), ["#6a3c34", "#3a2024"]),
    fill(box(106, 380, 868, 560), "#2a1a2c", 0.66),
    ...[0, 1, 2, 3, 4, 5].map(i => {
      // Two groups of three bottles: the first at x 140, 174 and 208, the second moved a further
      // 560 to 802, 836 and 870. The space between is left for the keeper.
      const x = 140 + i * 34 + (i > 2 ? 560 : 0)
      // The colours repeat after three, so both groups look alike. A bottle ends at y 790, on the
      // shelf's upper edge, and its neck reaches 4 into the body so that no gap shows.
      return (
        fill(box(x, 716, 25, 74), ["#e8a03c", "#6fb08a", "#c84c3c"][i % 3]) + fill(box(x + 5, 696, 15, 24), "#f0e0c0")
      )
    }),
    ink("110 796 14, 350 796 14", "#8a5440"),
    ink("780 796 14, 970 796 14", "#8a5440"),
    glow(580, 560, 520, "#ffc078", 0.42),
    keeper.far,
    keeper.body,
    keeper.head,
    keeper.near,
    times(9, i =>
      fill(
        blob(
          `${-20 + i * 125} 214!, ${105 + i * 125} 214!, ${108 + i * 125} 350, ${42 + i * 125} 384, ${-23 + i * 125} 350`,
        ),
        i % 2 ? ["#fff0d8", "#e8c8a0"] : ["#d85444", "#a8382e"],
      ),
    ),
    fill(box(-20, 180, 1120, 44), ["#8a3a34", "#5a2428"]),
    times(12, bulb),
    lantern(150, 520, 1.1, "#ff8a4a"),
    lantern(930, 500, 1.2, "#ffa04a"),
    // The counter, its hot plate and what is on it.
    fill(box(0, 880, 1080, 1040), ["#5e3226", "#48261f", "#2e1818"]),
    ink("-20 884 24, 1100 884 24", "#e0945c"),
    fill(blob("90 1210!, 990 1210!, 1070 1560!, 10 1560!"), ["#3a3a44", "#1e1e26"]),
    ink("90 1212 8, 990 1212 8", "#8a8a9a"),
    ...[
      [260, 1276, 0.86],
      [540, 1268, 0.88],
      [820, 1280, 0.86],
      [180, 1420, 1.1],
      [520, 1426, 1.16],
      [880, 1420, 1.1],
    ].map(([x, y, size]) => pasty(x, y, size, between(-8, 8))),
    soft(
      18,
      ...[240, 520, 800].map(x =>
        ink(`${x} 1280 20, ${x + 36} 1160 40, ${x - 20} 1040 44, ${x + 30} 930 16`, "#fff4e4", 0.28),
      ),
    ),
    ...[
      [250, 1690, "#d8402c"],
      [540, 1706, "#6a9a3c"],
      [830, 1690, "#f0b03c"],
    ].map(([x, y, sauce]) => bowl(+x, +y, String(sauce))),
  ].join("")
}
