// Baking at noon, with flour on both hands. What is worth a photo lies at (750, 1105).
import { between, blob, box, fill, form, glow, ink, leaf, oval, place, soft, times } from "../../paint/brush.ts"
import type { Cloth, Person } from "../../paint/figure.ts"
import { ownArm, WEARER } from "./people.ts"

const LINEN: Cloth = ["#f6ead2", "#d2b896", "#fffaf0"]
/**
 * The spread comes first, so that the floury skin and the linen sleeves replace the values of
 * WEARER, which itself stays as it is for the other pictures.
 */
const FLOURED: Person = { ...WEARER, skin: "#fcefe2", tan: "#e4c2a6", sleeves: LINEN }

/**
 * Stands with its base at y and is h + 16 tall with the lid, which overlaps the glass by 2. The
 * contents fill the lower 70 percent and stop 4 short of the base: with h 120 they go from y - 84
 * to y - 4. The highlight comes last, over glass and contents.
 */
const jar = (x: number, y: number, h: number, what: string) =>
  fill(box(x, y - h, 64, h), "#e8f6f4", 0.85) +
  fill(box(x + 5, y - h * 0.7, 54, h * 0.7 - 4), what) +
  fill(box(x - 3, y - h - 16, 70, 18), "#b9805a") +
  fill(box(x + 8, y - h + 6, 7, h - 16), "#fff", 0.7)

/** A tart with berries. */
const tart = () =>
  place(
    { x: 750, y: 1105 },
    soft(12, fill(oval(8, 44, 168, 54), "#6a3c28", 0.5)),
    fill(oval(0, 26, 172, 70), ["#fffaf0", "#d8cabc"]),
    form(blob("-138 2!, 138 2!, 118 48, 60 66, -60 66, -118 48"), ["#f0b060", "#b8702c"]),
    times(19, i => {
      // The crimps sit on an ellipse of 128 by 48, because the round edge is seen at a slant.
      const angle = (i / 19) * 2 * Math.PI
      return fill(oval(Math.cos(angle) * 128, Math.sin(angle) * 48, 21, 15), i % 2 ? "#f6c074" : "#eaa850")
    }),
    fill(oval(0, 0, 120, 44), "#ffe9b0"),
    times(17, i => {
      // The first 11 berries form the outer ring and the other 6 the inner one. The inner angles
      // start at i = 11, not 0, but six steps of a sixth of a turn still go once round, so the
      // berries stay evenly spread.
      const ring = i < 11
      const angle = (i / (ring ? 11 : 6)) * 2 * Math.PI
      // The 6 taken off lifts the berries above the cream that they lie on.
      const [x, y] = [Math.cos(angle) * (ring ? 90 : 42), Math.sin(angle) * (ring ? 31 : 14) - 6]
      // Berries whose index divides by 3 are purple, the rest red. Each shine is added straight
      // after its berry, so a later neighbour can cover it.
      return fill(oval(x, y, 20, 17), i % 3 ? "#d8344a" : "#5a3f9a") + fill(oval(x - 6, y - 6, 5, 4), "#fff", 0.8)
    }),
    fill(leaf(-6, -14, 52, -60, 24), "#4f9a5c"),
    fill(leaf(-2, -12, 48, -130, 22), "#6ab46c"),
  )

/**
 * Painted from back to front. The table starts at y 880 and covers the end of the wall; the jars
 * and the stack stand on the shelves at y 430 and 690, and move with them only if their own
 * numbers are changed too. Flour goes under the dough, and the arms come last so that the hands
 * lie on it. The right arm is the left one mirrored, with x turned into 1086 - x.
 */
export const kitchen = () =>
  [
    fill(box(0, 0, 1080, 1920), ["#7fb0aa", "#8cbab2"]),
    times(15 * 14, i => {
      // Fourteen columns, 80 apart, and fifteen rows, 62 apart: i = 15 is the second tile of the
      // second row, at (60, 62). The last column ends at x 1095 and the last row at y 925, past
      // the picture's side and below the table's edge. Each tile is 5 smaller than its step, and
      // the wall shows between them as joints.
      const [x, y] = [(i % 14) * 80 - 20, Math.floor(i / 14) * 62]
      // The remainder is 0 only when i divides by 5, so every fifth tile is the darker one. With
      // 14 to a row the dark tiles move one column to the right in each row, which makes slanting
      // lines.
      return fill(box(x, y, 75, 57), (i * 7) % 5 ? "#a4ccc4" : "#94c0ba")
    }),
    // Noon in the window.
    fill(box(84, 226, 470, 560), "#fffaf0"),
    fill(box(108, 250, 422, 512), ["#7cc0ea", "#c8ecf8"]),
    fill(blob("108 640!, 200 590, 340 640, 450 600, 530 630!, 530 762!, 108 762!"), ["#9ccc7c", "#6aa868"]),
    fill(oval(430, 340, 44), "#fff4c0"),
    glow(430, 340, 260, "#fff0b0", 0.8),
    fill(box(308, 250, 18, 512), "#fffaf0"),
    fill(box(108, 480, 422, 16), "#fffaf0"),
    fill(box(64, 778, 510, 30), ["#fffaf0", "#d8ccb4"]),
    fill(blob("150 700!, 240 700!, 228 780!, 162 780!"), ["#e88a5c", "#c0603c"]),
    ...[-130, -108, -90, -70, -48].map((turn, i) =>
      fill(leaf(195, 704, 96 + (i % 2) * 24, turn, 28), i % 2 ? "#4f9a5c" : "#74b868"),
    ),
    // Shelves.
    ...[430, 690].map(
      y =>
        soft(6, fill(box(636, y + 22, 400, 14), "#5a4a3c", 0.3)) + fill(box(630, y, 420, 22), ["#c8946a", "#9a6a48"]),
    ),
    jar(660, 430, 120, "#e8b04c"),
    jar(748, 430, 94, "#c86a4a"),
    jar(836, 430, 130, "#f4ead0"),
    jar(940, 430, 104, "#7a4a34"),
    ...[0, 1, 2, 3].map(i => fill(box(660 + i * 6, 668 - i * 18, 150 - i * 12, 16), i % 2 ? "#fffaf0" : "#8cc4c0")),
    form(
      blob("866 610!, 1000 610!, 984 690!, 882 690!"),
      ["#5fa8a4", "#3a7a7c"],
      fill(box(884, 616, 12, 70), "#fff", 0.4),
    ),
    // The table, from above.
    fill(blob("-20 880!, 1100 880!, 1100 1960!, -20 1960!"), ["#9a6446", "#80503a", "#5c382c"]),
    ink("-20 884 14, 1100 884 14", "#d8a478"),
    times(7, i => ink(`-20 ${970 + i * 140} 2, 500 ${964 + i * 142} 5, 1100 ${974 + i * 140} 2`, "#4a2c22", 0.5)),
    soft(34, fill(blob("90 900!, 460 900!, 900 1920!, 240 1920!"), "#ffe8b8", 0.34)),
    place(
      { x: 232, y: 936, size: 0.72 },
      soft(10, fill(oval(6, 172, 140, 20), "#3a2018", 0.5)),
      form(
        blob("-150 0!, 150 0!, 110 150, 60 176, -60 176, -110 150"),
        ["#7cb8c0", "#3f7f8c"],
        fill(box(-100, 0, 24, 180), "#fff", 0.3),
      ),
      fill(oval(0, 0, 150, 42), "#a8d8dc"),
      fill(oval(0, 6, 130, 33), "#fffaf0"),
    ),
    soft(10, ink("470 960 30, 690 930 30", "#6a3c28", 0.35)),
    ink("430 950 22, 700 918 22", "#b87a4c"),
    ink("480 944 48, 652 924 48", ["#f0c08c", "#c88a58"]),
    tart(),
    // The dough, and her hands.
    soft(14, fill(oval(540, 1420, 400, 130), "#fffaf0", 0.9)),
    times(80, () => fill(oval(between(120, 980), between(1270, 1600), between(2, 6)), "#fffdf6", 0.85)),
    soft(12, fill(oval(548, 1446, 210, 66), "#8a5a3c", 0.4)),
    form(
      blob("350 1420, 400 1330, 540 1296, 690 1330, 738 1420, 660 1486, 430 1488"),
      ["#fff2d4", "#e4c496"],
      soft(12, ink("400 1390 20, 520 1330 36, 640 1356 16", "#fffdf4", 0.9)),
      ink("520 1340 2, 560 1400 7, 548 1470 2", "#d0a878", 0.7),
    ),
    ownArm(FLOURED, "20 1060, 70 950, 150 826", 1.85, "open", 16),
    place({ x: 1086, flip: true }, ownArm(FLOURED, "20 1060, 70 950, 150 826", 1.85, "open", 16)),
  ].join("")
