// Rock, tunnels, lamps and rails: the manner of the whole film is gouache with an engraver's lines.
import {
  between,
  blob,
  box,
  fill,
  form,
  glow,
  ink,
  oneOf,
  oval,
  type Placing,
  place,
  soft,
  times,
} from "../../paint/brush.ts"
import { gouache } from "../../paint/landscape.ts"

/** Broken rock inside an outline: facets, then an engraver's short strokes. */
export function rock(d: string, colours: readonly string[], [x, y, w, h]: readonly number[], count = 60): string {
  // Centres are drawn from the given box, not from the outline `d`, so the box should cover the
  // outline or parts of it stay bare.
  const facet = () => {
    const [px, py, s] = [between(x, x + w), between(y, y + h), between(40, 130)]
    // Stretches a corner of the facet at random: with `dx` -1 and `s` 100 it lies 60 to 110 left
    // of the centre.
    const corner = (dx: number, dy: number) => `${px + dx * s * between(0.6, 1.1)} ${py + dy * s * between(0.5, 1)}!`
    return fill(
      blob([corner(-1, -0.3), corner(-0.2, -0.7), corner(0.9, -0.4), corner(0.7, 0.5), corner(-0.5, 0.6)].join()),
      oneOf(["#1a120d", "#9a7654", "#c29a6c", "#2c2019"]),
      between(0.12, 0.4),
    )
  }
  const stroke = () => {
    const [px, py, l] = [between(x, x + w), between(y, y + h), between(18, 60)]
    return ink(
      `${px} ${py} 1, ${px + l * 0.5} ${py + between(2, 12)} 4, ${px + l} ${py + between(6, 26)} 1`,
      "#140d09",
      0.5,
    )
  }
  // Twice as many strokes as facets, laid over them: the default `count` of 60 gives 60 facets and
  // 120 strokes.
  return gouache(form(d, colours, times(count, facet), times(count * 2, stroke)))
}

/** The inside of the tunnel: it leads away at (x, y), and its face is the right end of the picture. */
export function tunnel(x: number, y: number, far = 0.34): string {
  // The arch scales around (x, y): 900k to each side, 640k up and 560k down. With `k` 0.34 the
  // opening is 612 wide.
  const arch = (k: number, dy = 0) =>
    `${x - 900 * k} ${y + 560 * k + dy}!, ${x - 900 * k} ${y - 60 * k}, ${x - 560 * k} ${y - 520 * k}, ${x} ${y - 640 * k}, ${x + 560 * k} ${y - 520 * k}, ${x + 900 * k} ${y - 60 * k}, ${x + 900 * k} ${y + 560 * k + dy}!`
  // Three timber frames, each with two posts, a beam and a light edge along it, shrunk towards (x,
  // y) so that they seem to recede. They are listed from near to far and reversed below, so that
  // nearer ones cover farther ones.
  const frames = [1, 0.72, 0.52].map(k =>
    gouache(
      ink(`${x - 760 * k} ${y + 560 * k} ${54 * k}, ${x - 730 * k} ${y - 330 * k} ${54 * k}`, "#5a3d26"),
      ink(`${x + 760 * k} ${y + 560 * k} ${54 * k}, ${x + 730 * k} ${y - 330 * k} ${54 * k}`, "#4a3220"),
      ink(`${x - 800 * k} ${y - 340 * k} ${58 * k}, ${x + 800 * k} ${y - 340 * k} ${58 * k}`, "#6a4a2e"),
      ink(`${x - 790 * k} ${y - 356 * k} ${10 * k}, ${x + 790 * k} ${y - 356 * k} ${10 * k}`, "#a67c4c", 0.8),
    ),
  )
  // From back to front: rock over the whole picture, a dark arch a quarter larger than `far`, the
  // blurred darker arch inside it, the frames, then the floor and its stones.
  return [
    rock(box(-20, -20, 1960, 1120), ["#4a382a", "#5c4634", "#3a2b20"], [0, 0, 1920, 1080], 90),
    fill(blob(arch(far * 1.25)), "#0c0806"),
    soft(30, fill(blob(arch(far)), "#050302")),
    frames.reverse().join(""),
    gouache(
      fill(blob(`-20 1100!, ${x - 300} ${y + 200}!, ${x + 300} ${y + 200}!, 1940 1100!`), ["#4e3b2a", "#2b1f16"]),
    ),
    times(40, () => {
      // Stones begin 30 below the far edge of the floor, which is at y + 200. `y` has to stay
      // under 850 for the range to run downwards.
      const py = between(y + 230, 1080)
      return fill(
        oval(between(0, 1920), py, between(8, 40), between(5, 16)),
        oneOf(["#6b523c", "#2a1e15", "#8a6c4e"]),
        0.8,
      )
    }),
  ].join("")
}

/** An oil lamp whose flame is at (x, y). */
export const lamp = (x: number, y: number, size = 1) =>
  place(
    { x, y, size },
    ink("0 -120 4, 0 -66 4", "#20160f"),
    ink("-24 -44 5, 0 -72 5, 24 -44 5", "#20160f"),
    fill(box(-26, -46, 52, 12), "#2a1d14"),
    form(blob("-22 -34!, 22 -34!, 27 0, 22 32!, -22 32!, -27 0"), ["#ffe9a8", "#ffb950"]),
    fill(blob("0 -20, 9 6, 0 20, -9 6"), "#fffbe6"),
    fill(box(-28, 32, 56, 22), "#2a1d14"),
  ) + glow(x, y, 210 * size, "#ffb454", 0.7)

/** A steel from one point to another. */
export const steel = (x1: number, y1: number, x2: number, y2: number, width = 20) =>
  ink(`${x1} ${y1} ${width}, ${x2} ${y2} ${width}`, "#59636a") +
  ink(`${x1} ${y1 - width * 0.22} ${width * 0.3}, ${x2} ${y2 - width * 0.22} ${width * 0.3}`, "#d4dce0")

/** Somebody far enough to need no face, about 250 high, standing on the origin and working to the right. */
export const worker = (at: Placing, kind: "hammer" | "shovel" | "rail" | "stand", cloth: string, skin = "#5f3b2a") => {
  // All four entries are made and one is picked by `kind`; "rail" leaves the hands empty.
  const tool = {
    hammer:
      ink("18 -150 7, 70 -236 7", "#7a5630") +
      place({ x: 74, y: -242, turn: 30 }, fill(box(-26, -13, 52, 26), "#2e3338")),
    shovel: ink("30 -120 7, 88 -30 7", "#7a5630") + fill(blob("78 -44!, 104 -26!, 110 4, 84 -4!"), "#4a5258"),
    rail: "",
    stand: ink("40 -130 7, 46 0 7", "#7a5630"),
  }[kind]
  // Painted after the tool, so that the hands close over its handle. Where there is a tool, the
  // arm ends near that handle, so the two must be moved together.
  const arms = {
    hammer: ink("-4 -176 17, 26 -196 14, 34 -168 12", skin),
    shovel: ink("0 -174 17, 30 -140 14, 44 -104 12", skin),
    rail: ink("0 -174 17, 26 -128 14, 40 -92 12", skin),
    stand: ink("0 -174 17, 24 -140 14, 42 -128 12", skin),
  }[kind]
  // Only trunk and head lean, by 9 degrees; legs, tool and arms are drawn outside that group and
  // keep their places.
  const lean = kind === "stand" ? 0 : 9
  return place(
    at,
    soft(5, fill(oval(4, 2, 56, 9), "#1d120c", 0.55)),
    ink("-10 -90 26, -26 -48 20, -24 -4 17", "#39434e"),
    ink("8 -90 26, 24 -48 20, 22 -4 17", "#2c343e"),
    place(
      { turn: lean },
      form(
        blob("-24 -190, 20 -192, 32 -150, 26 -84!, -26 -84!, -32 -150"),
        cloth,
        ink("24 -180 16, 26 -90 20", "#1d120c", 0.35),
      ),
      fill(oval(6, -214, 16, 19), skin),
      fill(blob("-14 -222!, -10 -244, 16 -246, 24 -224!"), "#4a3826"),
      ink("-24 -222 6, 36 -226 6", "#3a2c1e"),
    ),
    tool,
    arms,
  )
}
