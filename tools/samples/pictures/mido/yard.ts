// A morning in the park. Films lay a river over it below y 470, or a paved place from y 630 to 870; the sun shines from
// the upper left, where the scenes hang it.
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
  paper,
  place,
  puff,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"

/**
 * The outline runs from -210 to 220 about its own origin, so a size of 0.62 gives a cloud about
 * 267 wide.
 */
const cloud = (x: number, y: number, size: number) =>
  wash(
    { waver: 12, rim: 0, pool: 0.2, thin: 0 },
    place(
      { x, y, size },
      form(
        blob("-210 30!, -170 -8, -115 -14!, -80 -66, -15 -72!, 30 -98, 92 -72, 108 -30!, 165 -26, 220 30!, 0 40"),
        "#fffdf6",
        soft(14, fill(oval(10, 48, 220, 30), "#dcdcee", 0.8)),
      ),
    ),
  )

/**
 * The wash ends at y 530, which the hills and the lawn paint over later.
 */
const sky = () => [
  fill(box(0, 0, 1920, 1080), "#fff4dd"),
  wash({ pool: 0.6, thin: 0.7 }, fill(box(-30, -30, 1980, 560), ["#a9d9ea", "#cfeaec", "#fbf3d6"])),
  glow(220, 150, 620, "#ffe9a8", 0.8),
  cloud(1500, 250, 0.62),
  cloud(1130, 330, 0.36),
  cloud(700, 300, 0.3),
]

/**
 * The foot of the trunk is at (x, y). Each lighter puff is smaller and sits further up and to the
 * left, and the shadow lies to the right, in keeping with the sun. The crown comes after the trunk
 * and hides its top.
 */
function tree(x: number, y: number, size: number, [dark, middle, light]: string[]): string {
  const crown = [
    fill(puff(0, -190, 120, 110, 11), dark),
    fill(puff(-16, -210, 92, 80, 9), middle),
    fill(puff(-34, -232, 52, 42, 7), light),
  ]
  return place(
    { x, y, size },
    soft(10, fill(oval(44, 0, 120, 12), "#5f8a5a", 0.45)),
    wash({ waver: 3, thin: 0.3 }, ink("0 4 30, 2 -60 22, -4 -130 18", "#9a6f50")),
    wash({ waver: 9 }, ...crown),
  )
}

/**
 * Both lists run from dark to light, the order in which tree() takes them apart.
 */
const FAR = ["#8dbba0", "#a5cdaa", "#bfdcb4"]
const NEAR = ["#6fa56a", "#8fbd74", "#b4d388"]

/**
 * Every third tree from the first gets the stronger greens: those at x 70, 1010 and 1860. Their
 * feet, at y 462 to 474, stay just above the lawn's edge.
 */
const distance = () => [
  wash(
    { waver: 12, rim: 0.6 },
    fill(blob("-40 520!, -40 420!, 240 380, 560 430, 880 372, 1240 424, 1560 360, 1960 410!, 1960 520!"), [
      "#b6cfdc",
      "#d9e6d8",
    ]),
  ),
  wash(
    { waver: 8 },
    fill(blob("-40 560!, -40 462!, 420 448, 960 460, 1500 444, 1960 456!, 1960 560!"), ["#a9cf98", "#c6dd9c"]),
  ),
  ...[
    [70, 470, 0.62],
    [470, 462, 0.44],
    [560, 466, 0.34],
    [1010, 466, 0.3],
    [1290, 462, 0.4],
    [1740, 470, 0.66],
    [1860, 474, 0.5],
  ].map(([x, y, size], i) => tree(x, y, size, i % 3 ? FAR : NEAR)),
]

/**
 * Seven blades stand 4 apart at the foot and lean outwards in proportion to h: at h 34 the outer
 * tips are about 24 from the middle, the outer feet 12.
 */
function tuft(x: number, y: number, h: number): string {
  return times(7, i => {
    const tall = h * between(0.55, 1)
    return ink(`${x + (i - 3) * 4} ${y} ${h / 12}, ${x + (i - 3) * h * 0.24} ${y - tall} 0.8`, oneOf(NEAR), 0.9)
  })
}

/**
 * The blossom's centre is near (x, y), with the stalk 60 below. Adding x to the petals' angle
 * turns each flower differently: x 90 gives a turn of 30 degrees within the 60-degree step, x 190
 * gives 10.
 */
const flower = (x: number, y: number, colour: string) =>
  ink(`${x} ${y + 60} 4, ${x + 3} ${y} 3`, "#6fa56a") +
  times(6, i => fill(leaf(x + 3, y, 20, i * 60 + x, 13, 0), colour)) +
  fill(oval(x + 3, y, 6), "#f0ae35")

const lawn = () => [
  wash(
    { waver: 10, thin: 0.6 },
    form(
      blob("-40 1120!, -40 492!, 500 480, 1100 494, 1960 482!, 1960 1120!"),
      ["#cfe2a2", "#c0d990", "#a8cb7c"],
      dry(24, fill(oval(500, 590, 560, 44), "#e6efb8", 0.8), fill(oval(1500, 560, 420, 26), "#a9cf84", 0.6)),
    ),
  ),
  wash(
    { waver: 3, thin: 0.3 },
    ...[
      [120, 590, 34],
      [420, 560, 26],
      [1180, 570, 28],
      [1640, 600, 36],
      [60, 960, 70],
      [330, 1050, 60],
      [760, 1066, 50],
      [1240, 1070, 52],
      [1700, 1040, 66],
      [1880, 950, 70],
    ].map(([x, y, h]) => tuft(x, y, h)),
    ...[90, 190, 1760, 1850].map((x, i) => flower(x, 930 + (i % 2) * 44, i % 2 ? "#f28d6c" : "#fffaf0")),
  ),
]

/**
 * Painted from back to front: the lawn has to come last, because it covers the straight lower ends
 * of the hills at y 520 and 560.
 */
export const yard = () => paper(0.14, ...sky(), ...distance(), ...lawn())
