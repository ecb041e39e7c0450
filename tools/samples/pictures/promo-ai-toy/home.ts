// What the rooms are made of.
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
  place,
  puff,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"
import { star } from "./toy.ts"

/**
 * The one setting of the paint for nearly all the things in these rooms, so a change here is seen
 * on many plates. Marks are passed on in order, and later ones lie on top.
 */
export const gouache = (...marks: string[]) => wash({ waver: 3, rim: 0.5, pool: 0.5, thin: 0.15 }, ...marks)

/** Over all that is painted so far, as evening and night are. */
export const tint = (colour: string) =>
  `<rect width="100%" height="100%" fill="${colour}" style="mix-blend-mode:multiply"/>`

/**
 * The base and the stripes both end at "height", whose default of 1140 is below the picture's edge
 * at 1080. Stripes are 46 wide and 124 apart; the first starts at -30 and the last at 1954, so the
 * whole width is covered. They are laid outside the wash, thin enough for the wall to show
 * through.
 */
export const wall = (colours: readonly string[], stripe: string, height = 1140) =>
  wash({ pool: 0.3, thin: 0.25, rim: 0 }, fill(box(-40, -40, 2000, height + 40), colours)) +
  times(17, i => fill(box(i * 124 - 30, -20, 46, height + 20), stripe, 0.3))

const cloud = (x: number, y: number, size: number, colour: string) =>
  place({ x, y, size }, soft(6, fill(puff(0, 0, 70, 20, 7), colour, 0.6)))

/** A window from (x, y) onto a night of stars; the moon by its centre. */
export const nightWindow = (x: number, y: number, w: number, h: number, moon?: readonly [number, number, number]) =>
  gouache(
    form(
      box(x, y, w, h),
      ["#1d2a5c", "#33478a", "#5a6fb0"],
      times(26, () => fill(oval(between(x, x + w), between(y, y + h * 0.9), between(1.4, 3.6)), "#fff3d0", 0.8)),
      moon ? glow(moon[0], moon[1], moon[2] * 3.4, "#fff0c0", 0.55) + fill(oval(...moon), "#fff4cf") : "",
      cloud(x + w * 0.3, y + h * 0.72, 1.3, "#8ea2d8"),
      cloud(x + w * 0.75, y + h * 0.55, 1, "#8ea2d8"),
    ),
    ...[x, x + w / 2, x + w].map(at => fill(box(at - 9, y - 10, 18, h + 20), "#e9dfcf")),
    ...[y, y + h].map(at => fill(box(x - 9, at - 9, w + 18, 18), "#e9dfcf")),
    fill(box(x - 30, y + h + 6, w + 60, 22), ["#f6ecdb", "#cdbfa8"]),
  )

/**
 * The heights are shares of h, so the cloth keeps its shape at any length, narrowest at 0.72 of
 * the way down. The folds draw together as it does: the fourth goes from x 90 at the top to 72
 * halfway and 62 at the hem. With "flip" the wide side points left, as for a curtain at the right
 * edge.
 */
export const curtain = (x: number, y: number, h: number, flip: boolean, colours: readonly [string, string]) =>
  place(
    { x, y, flip },
    gouache(
      form(
        blob(`-20 0!, 120 0!, 104 ${h * 0.4}, 66 ${h * 0.72}, 84 ${h}!, -30 ${h}!`),
        colours[0],
        times(4, i => ink(`${i * 30} 0 3, ${i * 24} ${h * 0.5} 11, ${-10 + i * 24} ${h} 4`, colours[1], 0.6)),
      ),
    ),
  )

/**
 * The point is the pillow's middle, and rx and ry are half its size, though the sides bulge to
 * 1.06 of rx. The shadow is inside the same place(), so it turns with the pillow.
 */
export const pillow = (x: number, y: number, rx: number, ry: number, turn = 0) =>
  place(
    { x, y, turn },
    soft(16, fill(oval(0, 20, rx, ry), "#26305c", 0.35)),
    gouache(
      form(
        blob(
          `${-rx} ${-ry * 0.8}, 0 ${-ry}, ${rx} ${-ry * 0.8}, ${rx * 1.06} 0, ${rx} ${ry * 0.85}, 0 ${ry}, ${-rx} ${ry * 0.85}, ${-rx * 1.06} 0`,
        ),
        "#fdf5e8",
        dry(20, ink(`${-rx} ${ry * 0.7} 60, 0 ${ry * 0.9} 70, ${rx} ${ry * 0.6} 70`, "#cdbfb8", 0.7)),
        ink(`${-rx * 0.5} ${-ry * 0.4} 1, ${-rx * 0.2} ${ry * 0.1} 7, ${-rx * 0.3} ${ry * 0.5} 1`, "#d9cbc0", 0.6),
      ),
    ),
  )

/** A quilt with stars below the curve "x y, …", which runs from left to right. */
export const quilt = (edge: string, [colour, shadow, light]: readonly [string, string, string]) =>
  soft(
    16,
    ink(
      edge
        .split(",")
        .map(point => `${point} 40`)
        .join(),
      "#26305c",
      0.4,
    ),
  ) +
  gouache(
    form(
      blob(`-60 1140!, ${edge.replace(/^\s*(\S+ \S+)/, "$1!")}!, 1980 1140!`),
      colour,
      dry(
        24,
        ink(
          edge
            .split(",")
            .map(point => `${point} 70`)
            .join(),
          light,
          0.7,
        ),
      ),
      times(5, i => ink(`${160 + i * 400} 860 2, ${190 + i * 390} 960 14, ${140 + i * 400} 1090 4`, shadow, 0.5)),
      times(24, i => fill(star(60 + (i % 12) * 164 + (i > 11 ? 80 : 0), 950 + (i > 11 ? 84 : 0), 17), "#fff3dc", 0.6)),
    ),
    ink(
      edge
        .split(",")
        .map(point => `${point} 26`)
        .join(),
      "#fdf5e8",
    ),
  )

/**
 * The point is the middle of the pot's foot. The lengths of the leaves come from a remainder and
 * not from chance, so they are the same each time: 84, 87, 90 and so on up to 108. They start
 * below the rim and are painted first, so the pot hides their ends.
 */
export const pot = (x: number, y: number, size = 1) =>
  place(
    { x, y, size },
    times(9, i => fill(leaf(0, -54, 84 + ((i * 37) % 34), -158 + i * 17, 26), i % 2 ? "#7fae6c" : "#9cc47c")),
    form(blob("-42 -62!, 42 -62!, 32 0!, -32 0!"), "#ef8a6d", dry(6, ink("36 -60 16, 28 0 16", "#b95a48", 0.8))),
  )

/**
 * The pile grows upwards from y, with the first colour at the bottom.
 */
export const books = (x: number, y: number, colours: readonly string[]) =>
  colours
    .map((colour, i) => {
      // Each book is 32 high in a step of 34, which leaves a thin gap. The remainders vary the
      // widths without chance: 210, 179, 198 and 167 for the first four.
      const [w, top] = [210 - ((i * 31) % 50), y - 34 * (i + 1)]
      // The sideways shift is 0, 17, 4 and 21 for the first four. It stands in both lines and must
      // be the same in both, or the pale band would slip along the spine.
      return (
        fill(box(x + ((i * 17) % 30), top, w, 32), [colour, colour]) +
        fill(box(x + ((i * 17) % 30) + 14, top, 12, 32), "#fff3dc", 0.7)
      )
    })
    .join("")

/**
 * The stem is painted first, so that the foot covers its lower end and the shade its upper 10
 * units.
 */
export const lamp = (x: number, y: number, size = 1) =>
  place(
    { x, y, size },
    gouache(
      fill(box(-6, -150, 12, 140), "#b98457"),
      form(oval(0, -4, 52, 14), "#b98457"),
      form(blob("-52 -250!, 52 -250!, 92 -140!, -92 -140!"), ["#ffe9b8", "#ffd27a"]),
    ),
  )
