// Skies, hills, houses, fields and the great tree. Gouache, with warm light from above.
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
  puff,
  soft,
  times,
  wash,
} from "../../paint/brush.ts"

/**
 * The last colour first fills the whole 1920 by 1080 picture, so that the part below the gradient
 * still has a tone. The gradient box starts at -30 and is bottom + 60 tall, so it ends 30 below
 * bottom: a bottom of 640 stops at 670. The list of colours must not be empty.
 */
export const sky = (colours: readonly string[], bottom = 1080) => [
  fill(box(0, 0, 1920, 1080), colours[colours.length - 1]),
  wash({ pool: 0.5, thin: 0.5, rim: 0 }, fill(box(-30, -30, 1980, bottom + 60), colours)),
]
export const DAY = ["#6fbfe0", "#aedcea", "#fdeec2", "#fbd9a0"]
export const HOT = ["#f0a45c", "#f8c67e", "#fce3ae", "#f6cf94"]
export const DAWN = ["#5f7fb4", "#a894be", "#f2ae94", "#fcd79c"]
export const FRESH = ["#7cc7ea", "#b8e4ee", "#f4f6d8"]

/** Far to near, from the left edge to the right: each height belongs to an equal step. */
export function ridge(
  heights: readonly number[],
  colours: string | readonly string[],
  bottom = 1120,
  waver = 10,
): string {
  // Nine heights give steps of 250, so the points stand at x -40, 210, 460 and on to 1960, with
  // both ends outside the picture. Give three heights or more: one alone divides zero by zero and
  // yields NaN, and two leave an empty entry between the commas of the outline below. A smaller
  // number is a higher crest.
  const top = heights.map((y, i) => `${-40 + (i * 2000) / (heights.length - 1)} ${y}`)
  // The default bottom of 1120 lies under the picture's edge at 1080. A ridge that ends higher,
  // such as the hills of field at 700, needs a nearer layer painted over its base afterwards.
  return wash(
    { waver },
    fill(
      blob(`-40 ${bottom}!, ${top[0]}!, ${top.slice(1, -1).join()}, ${top[top.length - 1]}!, 1960 ${bottom}!`),
      colours,
    ),
  )
}

export const haze = (y: number, colour: string, opacity = 0.6) =>
  soft(26, fill(oval(960, y, 1100, 34), colour, opacity))

export function tree(x: number, y: number, size: number, colours: readonly string[]): string {
  // Each further colour adds a smaller puff on top, 10 to the right and 16 higher. Three colours
  // give k of 1, 0.76 and 0.52, and so half widths of 92, 70 and 48. A sixth colour would make k
  // negative.
  const crown = colours.map((colour, i) => {
    const [dx, dy, k] = [i * 10, -i * 16, 1 - i * 0.24]
    return fill(puff(dx, -150 + dy, 92 * k, 84 * k, 9), colour)
  })
  return place(
    { x, y, size },
    wash(
      { waver: 6, thin: 0.4 },
      ink("0 6 26, 4 -60 20, -4 -130 14", "#8a6044"),
      ink("2 -70 12, 40 -120 7", "#8a6044"),
      ...crown,
    ),
  )
}

/** A cottage with a thatched roof; (x, y) lies in the middle of its foot. */
export function cottage(
  at: Placing,
  wall = "#f4e0bc",
  roof: readonly [string, string] = ["#c98a4c", "#8f5a30"],
): string {
  const straw = times(17, i =>
    ink(`${-150 + i * 18.5} ${-196 + Math.abs(i - 8) * 3} 1, ${-168 + i * 21} -118 5`, roof[1], 0.55),
  )
  // The roof comes last because its lower edge, between -108 and -122, has to cover the top of the
  // wall at -124. The window bars have a fixed colour and do not follow another wall colour.
  return place(
    at,
    soft(10, fill(oval(10, 4, 170, 20), "#5d3a20", 0.45)),
    wash(
      { waver: 4, thin: 0.3 },
      form(
        blob("-126 0!, -126 -124!, 126 -124!, 126 0!"),
        wall,
        dry(10, ink("118 -120 40, 118 0 50", "#c99c6c", 0.8), ink("-120 -112 26, 120 -112 30", "#b98a60", 0.6)),
      ),
      fill(box(-30, -84, 52, 86), "#7a4a30"),
      fill(box(-26, -80, 20, 80), "#95603e"),
      fill(box(58, -86, 40, 36), "#7a4a30"),
      ink("78 -86 4, 78 -50 4", "#f4e0bc"),
      form(
        blob("-178 -108!, -146 -170, -96 -222!, 98 -222!, 148 -170, 180 -108!, 90 -122, 0 -116, -90 -122"),
        roof[0],
        straw,
        dry(10, ink("-90 -214 16, 90 -214 16", "#f0c27e", 0.8)),
      ),
    ),
  )
}

/**
 * Seven blades spread like a fan from a narrow foot. For h = 100 the outer ones lean 48, give or
 * take 5, and the factor 1.3 carries their tips to about 62 from the middle, at a height of 60 to
 * 100. The width at the foot is h / 13, so a taller tuft is also sturdier.
 */
export const tuft = (x: number, y: number, h: number, colours: readonly string[]) =>
  times(7, i => {
    const lean = (i - 3) * h * 0.16 + between(-5, 5)
    const tall = h * between(0.6, 1)
    return ink(
      `${x + (i - 3) * 3} ${y} ${h / 13}, ${x + lean * 0.5} ${y - tall * 0.6} ${h / 17}, ${x + lean * 1.3} ${y - tall} 0.6`,
      oneOf(colours),
      0.92,
    )
  })

/** Pale, since the heat of the suns will be laid over it. */
const PALE = ["#b4dcea", "#d6eaea", "#fdf2cc", "#fbdfb0"]

export function village(): string {
  const meadow = ["#b9cf7e", "#e3d48a"]
  const houses = [
    [250, 850, 0.95],
    [560, 800, 0.72],
    [1120, 790, 0.66],
    [1400, 836, 0.9],
    [1720, 800, 0.76],
  ] as const
  // Painted from far to near. The path widens from 60 at its top to 480 at its base, and the
  // foreground keeps clear of it: tufts stop at 520 and go on at 1240, while flowers run from 40
  // to 592 and then from 1210 to 1850. Odd houses are mirrored.
  return [
    ...sky(PALE, 760),
    glow(960, 120, 760, "#fff2c0", 0.7),
    ridge([640, 590, 640, 560, 620, 570, 610, 560, 630], ["#b4cfe0", "#e3e6d4"], 900),
    haze(690, "#fff6dc"),
    ridge([700, 680, 712, 700, 660, 690, 720, 690, 700], ["#a3c58c", "#cfdc96"], 940),
    ...[
      [90, 760, 0.9],
      [420, 742, 0.7],
      [820, 740, 0.62],
      [960, 748, 0.5],
      [1560, 752, 0.8],
      [1860, 772, 1],
    ].map(([x, y, s]) => tree(x, y, s, ["#6f9f58", "#93bc66", "#bcd67c"])),
    ridge([780, 770, 764, 780, 790, 776, 770, 786, 780], meadow, 1120),
    ...houses.map(([x, y, size], i) => cottage({ x, y, size, flip: i % 2 === 1 }, i % 2 ? "#f7e6c6" : "#f0d8b0")),
    wash(
      { waver: 12 },
      form(
        blob("700 1120!, 780 980, 900 900, 930 830, 900 780!, 960 780!, 1010 840, 1010 930, 1060 1000, 1180 1120!"),
        ["#f0d8a0", "#e3bd7c"],
      ),
    ),
    wash(
      { waver: 5, thin: 0.3 },
      times(15, i => ink(`${90 + i * 44} 968 9, ${92 + i * 44} ${896 + (i % 2) * 6} 9`, "#a8744a")),
      ink("70 918 9, 400 912 10, 730 922 9", "#b98556"),
      ink("70 944 9, 400 940 10, 730 948 9", "#b98556"),
    ),
    wash(
      { waver: 4, thin: 0.3 },
      ...[40, 180, 330, 520, 1240, 1420, 1600, 1760, 1900].map(x =>
        tuft(x, 1092, between(90, 150), ["#6f9f58", "#93bc66", "#b5cf6e"]),
      ),
    ),
    wash(
      { waver: 3, thin: 0.2 },
      times(16, i =>
        fill(
          oval(i < 7 ? 40 + i * 92 : 1210 + (i - 7) * 80, between(1000, 1050), 10),
          oneOf(["#f2806c", "#fff6e0", "#f7cf5c"]),
        ),
      ),
    ),
  ].join("")
}

/** The boughs pass under the perches that the scene names. */
export function fusang(): string {
  // Each bough is a row of points, x, y and width, from the trunk out to a thin tip. The order
  // counts, because the first five also get a light stripe further down.
  const boughs = [
    "985 700 96, 965 520 84, 905 372 60, 800 274 36, 640 342 24, 500 392 8",
    "975 720 90, 940 560 66, 870 424 44, 720 482 26, 560 528 8",
    "990 640 100, 985 420 70, 990 300 44, 965 227 30, 880 190 10",
    "1000 700 96, 1020 520 84, 1060 372 60, 1130 274 36, 1290 342 24, 1440 392 8",
    "1000 720 90, 1010 560 66, 1040 410 40, 1200 444 28, 1345 498 24, 1420 524 8",
    "990 420 40, 1040 250 26, 1080 150 10",
    "980 420 40, 880 270 26, 800 140 10",
  ]
  const masses = [
    [700, 210, 190, 110],
    [980, 110, 250, 110],
    [1260, 210, 190, 110],
    [560, 330, 130, 84],
    [1400, 330, 140, 84],
    [1000, 260, 210, 100],
    [620, 460, 120, 66],
    [1380, 440, 90, 60],
    [860, 330, 130, 70],
    [1120, 330, 130, 70],
  ]
  // One washed layer for each colour, dark to light, and each holds the ten masses. They stay
  // separate so that the first two can go behind the boughs and the last two, half transparent, in
  // front of them.
  const foliage = ["#a8402c", "#cf6434", "#e98b42", "#f6b860"].map((colour, layer) =>
    wash(
      { waver: 9, thin: 0.4 },
      ...masses.map(([x, y, rx, ry]) => {
        // The layers shrink and rise: in layer 2 the first mass has k = 0.6, which turns 190 by
        // 110 into 114 by 66, with its middle at 192 instead of 210.
        const k = 1 - layer * 0.2
        const leaves = times(15, () => {
          // The angle is in radians, just short of a full turn, and the 57.3 below changes it to
          // degrees for leaf. A distance of up to 1.12 lets leaves stick out past the puff, which
          // breaks its smooth outline.
          const [a, far] = [between(0, 6.28), between(0.5, 1.12) * k]
          return fill(
            leaf(x + Math.cos(a) * rx * far, y - layer * 9 + Math.sin(a) * ry * far, between(26, 40), a * 57.3),
            colour,
          )
        })
        // The lightest layer gets no puff, just loose leaves, so the colours beneath stay visible.
        return (layer < 3 ? fill(puff(x, y - layer * 9, rx * k, ry * k, 11), colour) : "") + leaves
      }),
    ),
  )
  const trunk = blob(
    "880 960!, 930 900, 950 800, 940 660, 960 540!, 1030 540!, 1040 660, 1030 800, 1060 900, 1120 960!, 1060 944, 1000 962, 940 944",
  )
  const waves = times(40, () => {
    const [x, y, w] = [between(-20, 1900), between(800, 1070), between(50, 180)]
    return ink(`${x} ${y} 1, ${x + w / 2} ${y - 4} ${w / 22}, ${x + w} ${y} 1`, "#ffe9c0", 0.55)
  })
  return [
    ...sky(DAWN, 800),
    glow(1330, 740, 640, "#ffd890", 0.95),
    ...[
      [260, 250, 0.9],
      [1690, 200, 0.8],
      [1750, 420, 0.5],
    ].map(([x, y, size]) => cloud({ x, y, size }, "#f6c8b4")),
    wash({ waver: 6, rim: 0, thin: 0.5 }, fill(box(-30, 776, 1980, 360), ["#f2b48c", "#a88a9c", "#56719c", "#3c5784"])),
    wash({ waver: 6, thin: 0 }, waves),
    ...foliage.slice(0, 2),
    wash(
      { waver: 6, thin: 0.4 },
      ...boughs.map(bough => ink(bough, "#6b4030")),
      form(
        trunk,
        "#7c4c36",
        dry(
          13,
          ink("960 560 40, 950 800 50, 900 950 40", "#4a2a24", 0.8),
          ink("1016 560 20, 1020 800 26, 1080 940 20", "#c98a5c", 0.8),
        ),
      ),
    ),
    wash(
      { waver: 4, thin: 0 },
      ...boughs.slice(0, 5).map(bough => place({ y: -4 }, ink(thinned(bough), "#b27a52", 0.8))),
    ),
    wash(
      { waver: 8 },
      form(
        blob("640 1010!, 760 950, 900 934, 1090 936, 1240 952, 1370 1010!, 1180 1040, 820 1040"),
        "#5f7c56",
        dry(14, ink("680 1010 40, 1000 1030 50, 1340 1010 40", "#35503f", 0.8)),
        dry(10, ink("800 950 18, 1000 940 22, 1200 954 18", "#a8b86a", 0.8)),
      ),
    ),
    ...foliage.slice(2).map(layer => `<g opacity=".62">${layer}</g>`),
  ].join("")
}

/**
 * Makes the lit stripe of a bough: each point moves up by 0.22 of its width and keeps 0.3 of it,
 * so "985 700 96" becomes y 678.88 and width 28.8. Each point needs three plain numbers, since a
 * missing width or one with a "!" turns into NaN. As a const it exists once the module has loaded
 * this far, so fusang must not be called earlier.
 */
const thinned = (text: string) =>
  text
    .split(",")
    .map(point => point.trim().split(" "))
    .map(([x, y, w]) => `${x} ${Number(y) - Number(w) * 0.22} ${Number(w) * 0.3}`)
    .join()

export function cloud(at: Placing, colour = "#fffaf0"): string {
  const shape = blob(
    "-210 30!, -170 -8, -115 -14!, -80 -66, -15 -72!, 30 -98, 92 -72, 108 -30!, 165 -26, 220 30!, 0 40",
  )
  return wash(
    { waver: 12, rim: 0, pool: 0.2, thin: 0 },
    place(at, form(shape, colour, soft(14, fill(oval(10, 46, 220, 26), "#d8b6c4", 0.6)))),
  )
}

/** The field before the village: a river on the left, bare earth in the middle. */
export function field(isGreen: boolean): string[] {
  // The same outline holds the water and the dry bed, so the river keeps its place in both states.
  // It runs from the skyline at the right down to the left edge, which it leaves at -40.
  const bed = blob(
    "-40 606!, 160 598, 330 600, 500 596, 640 602!, 560 650, 430 706, 310 780, 200 864, 96 952, -40 1050!",
  )
  const hills = isGreen ? ["#9fcf9a", "#cfe6a8"] : ["#dfae7c", "#f0cf9c"]
  const plain = isGreen ? ["#a9d072", "#86b955", "#6da545"] : ["#e6bf84", "#d9a566", "#c98d52"]
  const near = isGreen ? ["#6fae46", "#8fc65a", "#b5dc74"] : ["#c9a45c", "#b58a4a", "#dcc078"]
  const leaves = isGreen ? ["#4f9048", "#73b254", "#a5d26a"] : ["#a87c48", "#c29a58", "#d9b870"]
  const rows = isGreen
    ? wash(
        { waver: 4, thin: 0.2 },
        times(9, row =>
          times(12, i => {
            const v = row / 8
            const x = 1000 + (i - 5.5) * (62 + 42 * v) + between(-8, 8)
            // Rows draw apart as they come nearer. v = 0 stands at y 742, v = 0.5 at about 874,
            // which is above the even middle of 912, and v = 1 at 1082. Height grows alongside
            // from 30 to 74, and the gap between tufts in the line above from 62 to 104.
            return tuft(x, 742 + 340 * (0.45 * v * v + 0.55 * v), 30 + 44 * v, near)
          }),
        ),
      )
    : ""
  const blooms = isGreen
    ? wash(
        { waver: 3, thin: 0.2 },
        times(26, i =>
          fill(
            oval(i % 2 ? between(300, 700) : between(1560, 1900), between(860, 1060), between(7, 12)),
            oneOf(["#f2806c", "#fff6e0", "#f7cf5c"]),
          ),
        ),
      )
    : ""
  // Returns layers without a sky, so the caller must paint one first. Houses and trees come before
  // the plain, whose upper edge near 600 then hides their feet and the base of the hills.
  return [
    ridge([560, 510, 566, 520, 590, 540, 560, 500, 540], hills, 700),
    haze(600, isGreen ? "#f4f8dc" : "#ffe6b8"),
    ...[
      [760, 600, 0.42],
      [900, 604, 0.52],
      [1120, 598, 0.4],
    ].map(([x, y, size]) => cottage({ x, y, size })),
    ...[
      [690, 606, 0.4],
      [1010, 606, 0.44],
      [1850, 640, 1],
    ].map(([x, y, s]) => tree(x, y, s, leaves)),
    ridge([600, 604, 600, 606, 600, 604, 600, 606, 612], plain, 1120),
    wash(
      { waver: 7 },
      isGreen
        ? form(
            bed,
            ["#bfe8f0", "#6fbfdc", "#4a9fc4"],
            ...times(9, i =>
              ink(
                `${40 + i * 40} ${640 + i * 4} 1, ${100 + i * 44} ${636 + i * 6} 5, ${170 + i * 46} ${642 + i * 4} 1`,
                "#f0fbff",
                0.7,
              ),
            ),
          )
        : form(
            bed,
            ["#d2a068", "#b98450"],
            dry(14, ink("0 640 30, 300 620 24, 620 606 12", "#8f5f38", 0.7)),
            ...times(8, i => fill(oval(50 + i * 60, 640 + ((i * 53) % 130), 22, 10), "#a9865e", 0.8)),
          ),
    ),
    rows,
    blooms,
    wash(
      { waver: 5, thin: 0.3 },
      ...[600, 700, 1640, 1760, 1880].map((x, i) => tuft(x, i < 2 ? 720 + i * 20 : 1080, i < 2 ? 44 : 110, leaves)),
    ),
  ]
}

/** A rock that falls away to the sea, and the sea below an edge of sky. */
export function sea(y: number): string[] {
  const waves = times(54, () => {
    // Waves start 14 below the edge of the sea, and their middles rise by 4, so none crosses the
    // horizon. Keep y under 1056, or the range for the height turns round.
    const [x, at, w] = [between(-20, 1900), between(y + 14, 1070), between(40, 180)]
    return ink(`${x} ${at} 1, ${x + w / 2} ${at - 4} ${w / 24}, ${x + w} ${at} 1`, "#fff2d4", 0.55)
  })
  return [
    wash({ waver: 5, rim: 0, thin: 0.5 }, fill(box(-30, y, 1980, 1120 - y), ["#bfe0dc", "#6fb4c0", "#3f87a0"])),
    wash({ waver: 5, thin: 0 }, waves),
  ]
}

export function rock(outline: string, lights: string): string {
  return wash(
    { waver: 8 },
    form(
      blob(outline),
      ["#b98a68", "#8d6656", "#5f4a50"],
      dry(16, ink(lights, "#f0cda0", 0.75)),
      times(12, () => {
        // The cracks fall between 0 and 620 across and start between 880 and 1080, whatever the
        // outline is. They suit a rock at the lower left, and one elsewhere would need other
        // ranges.
        const [x, y] = [between(0, 620), between(880, 1080)]
        return ink(
          `${x} ${y} 1, ${x + between(20, 60)} ${y + 40} 7, ${x + between(30, 90)} ${y + 100} 1`,
          "#4a3a44",
          0.5,
        )
      }),
    ),
  )
}
