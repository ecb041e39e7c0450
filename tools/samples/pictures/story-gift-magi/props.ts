// The things that return from plate to plate.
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
  place,
  soft,
  stroke,
  times,
} from "../../paint/brush.ts"
import type { Point } from "../../paint/figure.ts"
import { BRASS } from "./light.ts"

/**
 * Takes ready path data, so the same helper outlines an oval for a chain link and a box for the
 * border of the jeweller's card. With no fill, whatever lies behind still shows through the
 * middle.
 */
export const ring = (d: string, colour: string, width: number) =>
  `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}"/>`

/** Places `pitch` apart along straight lines through "x y, x y, …", each turned the way the line runs. */
function paced(course: string, pitch: number) {
  // Each pair must be split by exactly one space: a second space between x and y yields an empty
  // string, which Number turns into 0. Spaces around the commas are trimmed.
  const points = course.split(",").map(point => point.trim().split(" ").map(Number))
  const places = []
  // Distance from the start of the current line to the next place. It starts at 0, so the first
  // point of the course gets a place.
  let ahead = 0
  // slice(1) drops the first point, so index i names the point before the target. A course of a
  // single point has no lines and gives no places.
  for (const [i, [toX, toY]] of points.slice(1).entries()) {
    const [x, y] = points[i]
    const [length, angle] = [Math.hypot(toX - x, toY - y), Math.atan2(toY - y, toX - x)]
    // A place that falls exactly on a corner belongs to the line that ends there, and the step of
    // `pitch` then keeps the next line from repeating it. The pitch must be above zero or the loop
    // never ends.
    for (; ahead <= length; ahead += pitch) {
      places.push({ x: x + Math.cos(angle) * ahead, y: y + Math.sin(angle) * ahead, turn: (angle * 180) / Math.PI })
    }
    // Carries the remainder round the corner so that the spacing does not start afresh. With pitch
    // 30 and a line of 50, places fall at 0 and 30, `ahead` reaches 60, and the next line begins
    // its places at 10.
    ahead -= length
  }
  return places
}

/** The platinum chain, with a bar at its first end and a clasp at the other. */
export function chain(course: string, pitch: number): string {
  // Worked out once and shared by the three layers below, so that shadow, metal and highlight fall
  // on the same links.
  const places = paced(course, pitch)
  // Draws the whole chain in one colour and wire thickness. Links are designed for a pitch of 30
  // and scaled by pitch / 30, so they keep touching at other pitches.
  const links = (colour: string, wire: number) => {
    // The letter w in the text stands for the wire thickness, filled in here before ink reads it.
    const bar = (text: string) => ink(text.replaceAll("w", String(wire)), colour)
    // Even places get an oval and odd ones a straight bar. At a distance of 30 the oval reaches
    // 18.6 and the bar 16, so they overlap by 4.6 and look joined.
    const link = (i: number) => (i % 2 ? bar("-16 0 w, 16 0 w") : ring(oval(0, 0, 18.6, 10.2), colour, wire))
    // The first place is tested before the last, so a chain with one place gets the bar and no
    // clasp. The clasp sits a full pitch beyond the last place, so the chain ends further along
    // than its links do.
    const ends = (i: number) =>
      i === 0 ? bar("-20 -34 w, -20 34 w") : i === places.length - 1 ? ring(oval(30, 0, 18), colour, wire) : ""
    return places.map((at, i) => place({ ...at, size: pitch / 30 }, link(i), ends(i))).join("")
  }
  // At a pitch of 30 the blurred shadow lies 5 lower and the thin pale wire 1 higher than the grey
  // one. The wide grey wire has to come before the pale one or it would hide it.
  return (
    place({ y: pitch / 6 }, soft(pitch / 10, links("#1d1220", 6))) +
    links("#7d8898", 7) +
    place({ y: -pitch / 30 }, links("#f2f6fc", 3.6))
  )
}

/**
 * Pearls 22 across stand 21 apart, so neighbours just touch. The turn is left out on purpose of
 * `place`, which keeps every highlight at the upper left however the string bends.
 */
export const pearls = (course: string) =>
  paced(course, 21)
    .map(at => place({ x: at.x, y: at.y }, fill(oval(0, 0, 11), ["#fff8ec", "#bfae9c"]), fill(oval(-3, -4, 3), "#fff")))
    .join("")

const jewel = (colour: string, r: number) =>
  fill(oval(0, 0, r + 3.5), "#f6d178") + fill(oval(0, 0, r), colour) + fill(oval(-r / 3, -r / 3, r / 3), "#fff", 0.85)

/** A tortoiseshell comb whose jewelled rim runs through "x y, …" and whose teeth reach as far as `reach`. */
export function comb(rim: string, [reachX, reachY]: Point): string {
  // Rebuilds the rim as a stroke of even width, moved by the fraction `part` of the reach. A
  // negative part moves it away from the teeth. The plain join gives the commas that ink needs
  // between its points.
  const shifted = (part: number, width: number) =>
    paced(rim, 30)
      .map(({ x, y }) => `${x + reachX * part} ${y + reachY * part} ${width}`)
      .join()
  // A tooth starts a fifth of the way along the reach and not at the rim, because the band painted
  // later covers its root.
  const tooth = ({ x, y }: { x: number; y: number }, colour: string) =>
    ink(
      `${x + reachX * 0.2} ${y + reachY * 0.2} 14, ${x + reachX * 0.7} ${y + reachY * 0.7} 11, ${x + reachX} ${y + reachY} 3`,
      colour,
    )
  // A list with one colour gives uniform teeth, which is how the shadow is made from the same
  // shapes.
  const teeth = (colours: string[]) =>
    paced(rim, 19)
      .map(at => tooth(at, oneOf(colours)))
      .join("")
  // Flecks are strewn a tenth to 0.42 of the reach below the rim, so some spill past the band. The
  // form around them cuts those off.
  const fleck = ({ x, y }: { x: number; y: number }) => {
    const down = between(0.1, 0.42)
    return fill(
      oval(x + reachX * down, y + reachY * down, between(6, 15), between(5, 10)),
      oneOf(["#3c1a0e", "#e09a38"]),
      0.85,
    )
  }
  // Painted from back to front: shadow, teeth, band, gold edge, jewels. Odd jewels are small and
  // pale; of the even ones, 0 and 4 are green while 2 and 6 are red.
  return [
    place({ x: 6, y: 10 }, soft(6, `<g opacity=".5">${teeth(["#1d1220"])}${ink(shifted(0.12, 70), "#1d1220")}</g>`)),
    teeth(["#7a3a18", "#93501e", "#5e2a14"]),
    form(stroke(shifted(0.18, 58)), "#94501c", soft(3, ...paced(rim, 13).map(fleck))),
    ink(shifted(0, 24), "#a87428"),
    ink(shifted(-0.015, 15), "#eec062"),
    ...paced(rim, 33).map(({ x, y }, i) =>
      place({ x, y }, i % 2 ? jewel("#fff6e4", 7) : jewel(i % 4 ? "#c8324a" : "#3fb0a4", 11)),
    ),
  ].join("")
}

/** About 330 wide, with the top of its rim at the origin. */
export const sideComb = (at: Placing) => place(at, comb("-150 46, -110 20, -60 4, 0 0, 60 4, 110 20, 152 46", [0, 150]))

/** Jim's watch with its lid open, 100 in radius. */
export function goldWatch(at: Placing): string {
  const gold = ["#fbe6a0", "#dca640", "#8f5c1e"]
  // Each mark is drawn at twelve o'clock and turned by 30 degrees per hour. Multiples of three get
  // the width 6, the rest 3.
  const hour = (i: number) => place({ turn: i * 30 }, ink(`0 -76 ${i % 3 ? 3 : 6}, 0 -60 ${i % 3 ? 3 : 6}`, "#3a2a20"))
  // The lid comes first, so the case, 102 in radius, covers its near edge, which begins at x 88.
  // The hands follow the dial and the marks, and the small disc last hides where they meet.
  return place(
    at,
    fill(oval(138, -6, 50, 96), gold),
    fill(oval(134, -6, 37, 80), ["#a8701f", "#f4d480"]),
    ring(oval(0, -134, 22), BRASS, 9),
    fill(box(-12, -120, 24, 24), gold),
    fill(oval(0, 0, 102), gold),
    fill(oval(0, 0, 84), ["#fffaf0", "#ecdcbc"]),
    times(12, hour),
    ink("0 0 8, -36 -24 4", "#1c2740"),
    ink("0 0 6, 54 -36 3", "#1c2740"),
    fill(oval(0, 0, 7), "#1c2740"),
  )
}

/** Its flame burns at the origin. */
export const candle = (at: Placing, height: number) =>
  place(
    at,
    fill(oval(0, height + 22, 30, 7), ["#f4d480", "#8f5c1e"]),
    form(
      box(-9, 18, 18, height),
      "#f8ebcf",
      ink(`9 18 8, 9 ${height + 18} 8`, "#cdb088"),
      ink("-4 18 6, -4 36 4", "#fffaf0"),
    ),
    ink(`-11 ${height + 16} 8, 11 ${height + 16} 8`, BRASS),
    ink("0 20 1.5, 0 10 1.5", "#452a22"),
    fill(leaf(0, 15, 36, -90, 16), "#ffc85a"),
    fill(leaf(0, 14, 22, -90, 8), "#fffbe0"),
  )

/** A paraffin lamp whose globe is at the origin and whose foot stands at y 130. */
export const oilLamp = (at: Placing) =>
  place(
    at,
    fill(blob("-16 38!, 16 38!, 38 66, 10 94, 10 112, 40 130!, -40 130!, -10 112, -10 94, -38 66"), [
      "#f0c468",
      "#8f5c1e",
    ]),
    fill(box(-13, -72, 26, 40), "#ffeec4", 0.75),
    form(oval(0, 0, 44, 42), "#ffe3a0", dry(5, fill(oval(0, 4, 22, 26), "#fffbe8"))),
  )

/** The light that a flame or a mantle throws `reach` far. */
export const lamplight = (x: number, y: number, reach: number) =>
  glow(x, y, reach, "#ffbe62", 0.85) + glow(x, y, reach / 5, "#fff4d0", 0.9)

/**
 * Seven needles share one root and point in random directions.
 */
const fir = (x: number, y: number) =>
  times(7, () => fill(leaf(x, y, between(30, 52), between(0, 360), 11), oneOf(["#2f5a44", "#3f7050", "#5c8a58"])))
const berry = (x: number, y: number) => fill(oval(x, y, 7.5), "#d8453e") + fill(oval(x - 2, y - 2, 2), "#ffd0b8")

/**
 * Two passes, so that no needle covers a berry. The unequal pitches of 26 and 40 keep the berries
 * from sitting at the same spot in each tuft.
 */
export const garland = (course: string) =>
  paced(course, 26)
    .map(({ x, y }) => fir(x, y))
    .join("") +
  paced(course, 40)
    .map(({ x, y }) => berry(x, y + between(-16, 16)))
    .join("")

export function holly(at: Placing): string {
  const outline = blob(
    "0 0!, 14 -22!, 28 -14, 42 -28!, 54 -15, 72 -22!, 80 -8, 100 0!, 80 8, 72 22!, 54 15, 42 28!, 28 14, 14 22!",
  )
  // The leaf lies along the x axis with its stem at the origin, so turning it swings it about the
  // stem. The lighter box reaches only down to y 0 and so tints one side of the rib.
  const blade = (turn: number) =>
    place({ turn }, form(outline, "#2f5a44", fill(box(0, -30, 100, 30), "#4c7c52"), ink("0 0 3, 92 0 1", "#9ab878")))
  // The berries come last to cover the point where the three stems meet.
  return place(at, blade(-30), blade(85), blade(190), berry(-7, -3), berry(8, -5), berry(1, 9))
}
