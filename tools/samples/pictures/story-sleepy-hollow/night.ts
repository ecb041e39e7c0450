// The manner of this film: gouache by moon and lamp, with bare trees, mist and old Dutch houses.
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
  oneOf,
  oval,
  type Placing,
  paper,
  place,
  soft,
  stroke,
  times,
  wash,
} from "../../paint/brush.ts"
import { nextSerial } from "../../paint/chance.ts"

/**
 * The one wash setting behind nearly all the scenery, so a change here shows in every scene. Marks
 * given in one call are washed together.
 */
export const gouache = (...marks: string[]) => wash({ waver: 4, rim: 0.55, pool: 0.6, thin: 0.1 }, ...marks)
/**
 * The outermost call of a scene: it takes all the marks in painting order, the farthest first.
 */
export const sheet = (...marks: string[]) => paper(0.16, ...marks)
/**
 * Covers the whole 1920 by 1080 picture, so it tints only what was painted earlier, and an opacity
 * of 1 would hide that entirely.
 */
export const over = (colour: string, opacity: number) => fill(box(0, 0, 1920, 1080), colour, opacity)
/**
 * A blurred dark oval for the ground under a thing; it has to be painted before the thing that
 * stands on it.
 */
export const shade = (x: number, y: number, rx: number, ry: number, opacity = 0.6) =>
  soft(12, fill(oval(x, y, rx, ry), "#05060c", opacity))

/** Multiplies all that is painted so far with the light of one source: full at (x, y), and `far` at the edges. */
export function lit(x: number, y: number, near: string, middle: string, far: string, reach = 0.62): string {
  // url(#id) finds a gradient by its id across the whole SVG document, so two lights with the same
  // id would both show one gradient. The serial keeps them apart.
  const id = `lit${nextSerial()}`
  const stops = `<stop offset="0" stop-color="${near}"/><stop offset=".4" stop-color="${middle}"/><stop offset="1" stop-color="${far}"/>`
  // userSpaceOnUse makes the centre and radius picture units instead of fractions of the
  // rectangle. A reach of 0.62 gives a radius of 1190, with the middle colour at 476; beyond the
  // radius the far colour simply goes on.
  const light = `<radialGradient id="${id}" gradientUnits="userSpaceOnUse" cx="${x}" cy="${y}" r="${1920 * reach}">${stops}</radialGradient>`
  // Multiplying can only darken: white leaves a colour as it was. Flames and glows that should
  // stay bright therefore go after this mark. Inside a group with its own opacity or filter it
  // would blend with that group alone.
  return `${light}<rect width="1920" height="1080" fill="url(#${id})" style="mix-blend-mode:multiply"/>`
}
/**
 * The far colour keeps about 35% of the red but 56% of the blue, so things turn bluer with
 * distance from the moon.
 */
export const moonlit = (x: number, y: number, reach = 0.75) => lit(x, y, "#f2f6ff", "#a9b9dc", "#5a678e", reach)
/**
 * Here the far colour keeps 36% of the red and about 27% of the green and blue, so the corners
 * stay warm as they darken.
 */
export const firelit = (x: number, y: number, reach = 0.75) => lit(x, y, "#fff0cc", "#eeb884", "#5c4348", reach)

export const NIGHT = ["#0d1730", "#1d3358", "#48648a", "#7d93ac"]
export const DUSK = ["#232a52", "#5a4870", "#b06a68", "#eaa868", "#f6cf90"]

/**
 * The box starts at -20 and ends 20 below the horizon, so its uneven edges fall outside the
 * picture or behind the land painted over it.
 */
export const sky = (colours: readonly string[], horizon: number) =>
  gouache(fill(box(-20, -20, 1960, horizon + 40), colours))
/**
 * Scattered over the full width from the top down to depth. Hills, trees and the moon must come
 * later, or stars will shine through them.
 */
export const stars = (count: number, depth: number) =>
  times(count, () => fill(oval(between(0, 1920), between(0, depth), between(0.8, 2.4)), "#e4ecff", between(0.3, 0.85)))
/**
 * All sizes follow r. Each spot's distance from the centre plus its own radius stays under 0.64 of
 * r, so none crosses the rim at any size; the glow reaches out to 8 r, or 480 for the usual 60.
 */
export const moon = (x: number, y: number, r = 60) =>
  glow(x, y, r * 8, "#b9cbee", 0.6) +
  fill(oval(x, y, r), "#f6f1de") +
  soft(
    3,
    fill(oval(x - r * 0.3, y - r * 0.2, r * 0.27), "#cfcab8", 0.7),
    fill(oval(x + r * 0.28, y + r * 0.12, r * 0.22), "#cfcab8", 0.7),
    fill(oval(x - r * 0.04, y + r * 0.42, r * 0.17), "#cfcab8", 0.6),
  )

/** A hill from edge to edge, whose ridge runs through the points. */
export const hill = (ridge: string, colours: readonly string[], ...inside: string[]) =>
  gouache(form(blob(`-60 1140!, ${ridge}, 1980 1140!`), colours, ...inside))

/**
 * The heavy blur spreads the oval beyond rx and ry, so the mist reaches a little farther than its
 * numbers say.
 */
export const mist = (x: number, y: number, rx: number, ry: number, colour = "#a8bad2", opacity = 0.4) =>
  soft(26, fill(oval(x, y, rx, ry), colour, opacity))

export const LEAVES = ["#a8471c", "#c9741f", "#7a2f17", "#d79a2c", "#8a4a22"]
/**
 * The top has to lie above 1080, the lower edge, because the scale below divides by the distance
 * between them.
 */
export const scattered = (count: number, top: number, size = 1) =>
  times(count, () => {
    const y = between(top, 1080)
    // Leaves grow towards the viewer, from 0.35 at the top to 1.35 at the lower edge. With top
    // 800, a leaf at y 940 gets 140 / 280 + 0.35 = 0.85.
    const k = ((y - top) / (1080 - top) + 0.35) * size
    return fill(leaf(between(0, 1920), y, 26 * k, between(-30, 30), 11 * k), oneOf(LEAVES), 0.85)
  })

/**
 * The lean is in radians from upright, positive to the right; leaves is a count; without a light
 * colour no lit edges are drawn; thick multiplies the trunk's width.
 */
type Tree = { lean?: number; leaves?: number; light?: string; thick?: number }

/** A bare tree on (x, y). */
export function tree(
  x: number,
  y: number,
  h: number,
  colour: string,
  { lean = 0, leaves = 0, light, thick = 1 }: Tree = {},
): string {
  // The branches gather here as outlines and are filled in a single mark, so their overlaps don't
  // show as separate layers.
  const wood: string[] = []
  const edges: string[] = []
  // Ends of the thinner branches, where the foliage is hung; it must be full before the leaves are
  // made.
  const tips: [number, number][] = []
  // Draws one branch and then calls itself for those growing from its end. The full tree has 1 + 3
  // + 9 + 18 + 36 + 72 = 139 branches, so one more level would add 144 and more than double the
  // output.
  const grow = (x0: number, y0: number, towards: number, length: number, width: number, depth: number) => {
    if (depth > 5) return
    const angle = towards + between(-0.28, 0.28)
    // The first half follows the given direction and the second turns by up to 0.28 radians, about
    // 16 degrees, which puts a bend in the middle.
    const [mx, my] = [x0 + Math.cos(towards) * length * 0.5, y0 + Math.sin(towards) * length * 0.5]
    const [ex, ey] = [mx + Math.cos(angle) * length * 0.5, my + Math.sin(angle) * length * 0.5]
    wood.push(stroke(`${x0} ${y0} ${width}, ${mx} ${my} ${width * 0.8}, ${ex} ${ey} ${width * 0.6}`))
    // Light edges go on the trunk and the two levels after it, 13 in all. They are shifted to
    // smaller x, so the light comes from the left whatever the scene.
    if (depth < 3) {
      const w = width * 0.1
      edges.push(
        stroke(`${x0 - width * 0.3} ${y0} ${w}, ${mx - width * 0.26} ${my} ${w}, ${ex - width * 0.2} ${ey} ${w * 0.6}`),
      )
    }
    if (depth > 2) tips.push([ex, ey])
    const children = depth < 2 ? 3 : 2
    for (let k = 0; k < children; k++) {
      // Centres the fan on the parent's direction: three children get -1, 0 and 1 times the random
      // spread, so the middle one runs on, while two get -0.5 and 0.5 and fork.
      const spread = (k - (children - 1) / 2) * between(0.5, 0.9)
      // A child starts at 0.58 of the parent's width, just under the 0.6 at which the parent ends,
      // so the joint tapers without a step.
      grow(ex, ey, angle + spread, length * between(0.6, 0.82), width * 0.58, depth + 1)
    }
  }
  // Minus a quarter turn is straight up, as y grows downward. The branch lengths add up to between
  // about 0.8 and 1.28 of h if they ran straight, so h is a rough height and not a limit.
  grow(x, y - h * 0.04, -Math.PI / 2 + lean, h * 0.32, h * 0.075 * thick, 0)
  const r = h * 0.075 * thick
  // The foot widens from 0.4 r on each side to r at the ground and reaches 6 below y. For h 400
  // and thick 1, r is 30: the foot rises 60 above the ground and hides the trunk's lower end,
  // which starts 16 up.
  const foot = `${x - r} ${y + 6}!, ${x - r * 0.5} ${y - r * 0.5}, ${x - r * 0.4} ${y - r * 2}!, ${x + r * 0.4} ${y - r * 2}!, ${x + r * 0.5} ${y - r * 0.5}, ${x + r} ${y + 6}!`
  const foliage = times(leaves, () => {
    const [tx, ty] = oneOf(tips)
    return fill(
      leaf(tx + between(-9, 9), ty + between(-9, 9), h * 0.035, between(0, 360), h * 0.016),
      oneOf(LEAVES),
      0.9,
    )
  })
  // The lit edges lie over the washed wood, and the leaves over both.
  return (
    gouache(fill(blob(foot), colour), fill(wood.join(""), colour)) +
    (light ? fill(edges.join(""), light, 0.32) : "") +
    foliage
  )
}

/** A white church of boards with a spire, standing on the middle of its wall; about 330 high. */
export const church = (at: Placing, wall: string, roof = "#2c2c3c", isLit = true) =>
  place(
    at,
    gouache(
      form(box(-86, -112, 172, 116), wall, fill(box(40, -120, 60, 130), "#20263c", 0.35)),
      fill(blob("-100 -108!, 0 -180!, 100 -108!"), roof),
      form(box(-26, -236, 52, 130), wall, fill(box(8, -240, 30, 140), "#20263c", 0.35)),
      fill(blob("-34 -232!, 0 -338!, 34 -232!"), roof),
    ),
    [-62, -14, 34]
      .map(x =>
        fill(blob(`${x} -26!, ${x} -74, ${x + 14} -88, ${x + 28} -74, ${x + 28} -26!`), isLit ? "#ffc260" : "#3a4458"),
      )
      .join(""),
    fill(oval(0, -200, 9), "#3a4458"),
    isLit ? glow(0, -60, 150, "#ffb254", 0.35) : "",
  )

/** A Dutch house with a bent roof, standing on the middle of its wall; about 210 high. */
export const house = (at: Placing, wall: string, roof: string) =>
  place(
    at,
    gouache(
      fill(box(62, -232, 30, 70), "#5c3a34"),
      form(box(-120, -100, 240, 104), wall, fill(box(70, -110, 60, 120), "#1c1c30", 0.3)),
      fill(blob("-140 -96!, -112 -168!, -46 -208!, 46 -208!, 112 -168!, 140 -96!"), roof),
    ),
    [-92, -36, 52]
      .map(x => fill(box(x, -74, 32, 38), ["#ffe09a", "#f2a04c"]) + ink(`${x + 16} -74 3, ${x + 16} -36 3`, "#3a2418"))
      .join(""),
    fill(box(10, -76, 30, 78), "#3a2418"),
    glow(-40, -50, 170, "#ffae52", 0.4),
  )

/** Graves: a few leaning stones on the ground. */
export const graves = (points: readonly (readonly [number, number, number])[], colour: string) =>
  gouache(
    ...points.map(([x, y, size]) =>
      place(
        { x, y, size, turn: between(-9, 9) },
        form(blob("-16 4!, -16 -34, 0 -48, 16 -34, 16 4!"), colour, fill(box(5, -50, 14, 60), "#10141f", 0.4)),
      ),
    ),
  )

/** Pickets from x to x + width, whose points reach up to y. */
export const fence = (x: number, y: number, width: number, high: number, colour: string, step = 44) =>
  gouache(
    fill(box(x, y + high * 0.26, width, high * 0.09), colour) +
      fill(box(x, y + high * 0.66, width, high * 0.09), colour),
    times(Math.floor(width / step), i => {
      // A picket fills 0.52 of its step, so at 44 it is about 23 wide with gaps of about 21. The
      // count is rounded down: a width of 300 gets 6 pickets, and the rails run on past the last.
      const [px, w] = [x + i * step + step * 0.2 + between(-2, 2), step * 0.52]
      // Only the points vary in height; the feet all stay on one line.
      const top = y + between(-4, 4)
      return form(
        blob(
          `${px} ${y + high}!, ${px} ${top + 14}!, ${px + w / 2} ${top}!, ${px + w} ${top + 14}!, ${px + w} ${y + high}!`,
        ),
        colour,
        ink(`${px + w * 0.85} ${top} 5, ${px + w * 0.85} ${y + high} 5`, "#14121c", 0.4),
      )
    }),
  )

/** A lantern whose flame is at (0, 0), hanging by its ring. */
export const lantern = (x: number, y: number, size = 1, cord = 0) =>
  place(
    { x, y, size },
    cord ? ink(`0 ${-cord / size} 3, 0 -60 3`, "#20160f") : "",
    ink("-16 -46 4, 0 -66 4, 16 -46 4", "#20160f"),
    fill(blob("-24 -30!, -12 -48!, 12 -48!, 24 -30!"), "#2c2018"),
    fill(box(-20, -30, 40, 58), ["#ffedb0", "#ffb850"]),
    fill(blob("0 -18, 8 2, 0 18, -8 2"), "#fffbe6"),
    ink("-20 -30 4, -20 28 4", "#2c2018") + ink("20 -30 4, 20 28 4", "#2c2018") + ink("0 -30 2, 0 28 2", "#2c2018"),
    fill(box(-25, 26, 50, 10), "#2c2018"),
  ) + glow(x, y, 190 * size, "#ffb050", 0.65)

/** A pumpkin around (x, y). */
export const pumpkin = (x: number, y: number, r: number, isCarved = false) =>
  place(
    { x, y, size: r / 100 },
    shade(0, 84, 112, 16),
    gouache(
      ink("0 -70 22, 8 -104 16, 26 -118 14", "#4f5a28"),
      [-62, 62, -34, 34, 0]
        .map((dx, i) =>
          form(
            oval(dx, 0, [44, 44, 54, 54, 52][i], 84),
            i < 2 ? "#b4501a" : i < 4 ? "#cf651e" : "#e07c26",
            soft(8, fill(oval(dx - 12, -34, 20, 32), "#ffc468", 0.55)),
            ink(`${dx + 40} -60 6, ${dx + 46} 0 9, ${dx + 36} 66 5`, "#6b2806", 0.5),
          ),
        )
        .join(""),
    ),
    isCarved
      ? fill(blob("-54 -10!, -34 -44!, -12 -10!"), ["#fff0a8", "#ffb23c"]) +
          fill(blob("12 -10!, 34 -44!, 54 -10!"), ["#fff0a8", "#ffb23c"]) +
          fill(blob("-8 10!, 0 -8!, 8 10!"), "#ffc85a") +
          fill(blob("-58 22!, -30 34!, -22 24!, -10 38!, 10 38!, 20 24!, 32 34!, 58 22!, 34 58, 0 66, -34 58"), [
            "#fff0a8",
            "#ffa030",
          ]) +
          glow(0, 10, 170, "#ff9a34", 0.55)
      : "",
  )

/**
 * The point (x, y) is the flame, not the base. Size scales the widths and the flame but not high,
 * so a candle on a surface needs y = surface - high - 14 * size. For y 648, high 66 and size 1.15
 * the wax runs from about 662 to 728 and the dish lies at 730.
 */
export const candle = (x: number, y: number, high: number, size = 1) =>
  form(
    box(x - 9 * size, y + 12 * size, 18 * size, high),
    ["#fff2cc", "#d8b888"],
    fill(box(x + 3 * size, y, 8 * size, high + 20), "#8a6844", 0.4),
  ) +
  fill(oval(x, y + 14 * size + high, 34 * size, 8 * size), "#8a6a34") +
  fill(
    blob(
      `${x} ${y - 20 * size}, ${x + 8 * size} ${y + 2 * size}, ${x} ${y + 13 * size}, ${x - 8 * size} ${y + 2 * size}`,
    ),
    "#fffbe0",
  ) +
  glow(x, y, 130 * size, "#ffb454", 0.6)

/** Boards from wall to wall. */
export const boards = (top: number, bottom: number, colours: readonly string[], step = 96) =>
  gouache(
    fill(box(-20, top, 1960, bottom - top), colours),
    times(Math.ceil(1960 / step), i =>
      ink(`${i * step} ${top} 4, ${i * step + between(-3, 3)} ${bottom} 4`, "#20120e", 0.55),
    ),
    times(90, () => {
      // Ninety streaks of grain whatever the wall's height. One that starts near the bottom can
      // run up to 130 past it, so the floor or table has to be painted afterwards.
      const [x, y] = [between(0, 1920), between(top, bottom)]
      return ink(`${x} ${y} 1, ${x + between(-4, 4)} ${y + between(40, 130)} 3`, "#20120e", 0.28)
    }),
  )

/** Firewood and flames around (x, y). */
export const fire = (x: number, y: number, size = 1) =>
  place(
    { x, y, size },
    ink("-110 70 34, 90 50 38", "#4a2c1c") + ink("-90 46 34, 112 74 36", "#5c3824"),
    dry(
      6,
      fill(blob("-96 62!, -110 -6, -66 -60, -56 -120!, -20 -60, 4 -150!, 34 -70, 62 -110!, 72 -40, 108 0, 92 62!"), [
        "#ffb43c",
        "#f0641c",
      ]),
      fill(blob("-52 60!, -60 10, -26 -30, -8 -88!, 20 -28, 54 8, 48 60!"), ["#fff0a0", "#ffc040"]),
    ),
  ) + glow(x, y, 420 * size, "#ff9a3c", 0.65)
