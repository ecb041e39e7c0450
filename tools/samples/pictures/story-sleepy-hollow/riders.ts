// Horses and those who ride them. A horse stands on the ground at (0, 0), faces right and is 720 high at its withers.
import { blob, dry, fill, form, ink, leaf, type Placing, place, soft, stroke, times, wash } from "../../paint/brush.ts"
import type { Table } from "../../paint/source.ts"
import { united } from "./trace.ts"

/** Points "x y width!, …", turned around (cx, cy). */
function turned(text: string, cx: number, cy: number, degrees: number): string {
  // With y pointing down, positive degrees turn clockwise on the screen. Widths and the corner
  // mark pass through unchanged: "10 0 5!" turned by 30 around the origin becomes about "8.66 5
  // 5!".
  const [sin, cos] = [Math.sin((degrees * Math.PI) / 180), Math.cos((degrees * Math.PI) / 180)]
  const knot = (written: string) => {
    const [x, y, ...width] = written.replace("!", "").trim().split(/\s+/).map(Number)
    const [dx, dy] = [x - cx, y - cy]
    return [cx + dx * cos - dy * sin, cy + dx * sin + dy * cos, ...width].join(" ") + (written.includes("!") ? "!" : "")
  }
  return text.split(",").map(knot).join()
}

const BODY =
  "215 -716, 110 -684, 0 -670, -130 -686, -240 -712, -330 -690, -374 -610, -366 -510, -300 -440, -200 -420, -90 -392, 60 -378, 190 -392, 300 -430, 366 -500, 380 -590, 330 -690"
const NECK =
  "150 -690, 230 -742, 320 -812, 400 -890, 470 -946, 520 -938, 572 -872, 626 -790, 672 -716, 676 -672, 646 -654, 606 -672, 566 -716, 520 -752, 482 -744, 452 -680, 410 -590, 350 -520, 250 -560"
const EARS = ["452 -936 30, 452 -980 26, 470 -1018 4", "488 -940 28, 494 -982 22, 514 -1014 4"]
const MANE = "212 -724 40, 300 -816 56, 384 -900 54, 452 -956 34"

/** Each leg from the body to its hoof: the near and the far foreleg, the near and the far hind leg. */
const GAITS = {
  walk: [
    "276 -480 160, 292 -360 96, 294 -270 68, 298 -208 60!, 302 -110 42, 304 -62 48, 326 -16 64",
    "300 -470 150, 372 -366 88, 418 -286 64!, 380 -186 44, 346 -132 44, 366 -92 58",
    "-270 -520 250, -250 -400 156, -304 -290 88, -334 -232 66!, -306 -120 46, -300 -62 50, -276 -16 66",
    "-230 -500 220, -190 -390 140, -196 -290 82, -220 -232 64!, -160 -130 44, -142 -70 50, -116 -22 62",
  ],
  gallop: [
    "290 -480 160, 410 -420 98, 520 -404 70!, 620 -336 46, 676 -296 46, 722 -280 62",
    "300 -470 150, 410 -340 88, 482 -262 64!, 410 -176 44, 362 -146 42, 372 -104 56",
    "-280 -520 250, -370 -420 156, -462 -334 88, -514 -292 66!, -606 -190 46, -654 -140 52, -672 -88 64",
    "-240 -500 220, -226 -380 140, -292 -284 80!, -254 -160 44, -204 -92 46, -172 -50 60",
  ],
  rear: [
    "290 -480 160, 420 -440 96, 508 -372 68!, 470 -268 46, 436 -226 46, 462 -186 60",
    "310 -500 150, 450 -520 90, 556 -486 66!, 590 -380 44, 592 -326 46, 624 -298 60",
    "-270 -520 250, -230 -400 156, -284 -290 88, -318 -232 66!, -300 -120 46, -296 -62 50, -270 -16 66",
    "-230 -500 220, -150 -390 140, -170 -290 82, -200 -232 64!, -130 -130 44, -112 -70 50, -86 -18 62",
  ],
}
/**
 * All three tails start at the same root on the rump. The keys must be those of GAITS, since
 * shapesOf looks both tables up by the same gait.
 */
const TAILS = {
  walk: "-350 -664 40, -420 -620 74, -456 -500 84, -452 -360 64, -476 -270 8",
  gallop: "-350 -664 40, -440 -664 70, -540 -620 92, -630 -580 74, -740 -580 8",
  rear: "-350 -664 40, -430 -610 74, -470 -480 88, -500 -360 60, -560 -290 8",
}

type Gait = keyof typeof GAITS
/** `nod` lowers the head, in degrees; `rear` lifts the whole horse around its hind hooves. */
export type Stance = { gait: Gait; nod?: number; rear?: number }

/**
 * Turns a stance into outlines, grouped by what is painted together. The two functions go out with
 * them, so that a caller can put eyes, bridle, saddle or reins through the same turns and have
 * them stay on the horse.
 */
function shapesOf({ gait, nod = 0, rear = 0 }: Stance) {
  // Turns counter-clockwise around a point near the hind hooves. With `rear` 14 the chest point
  // (380, -590) goes to about (222, -733); with 0 the text is passed on as written.
  const lifted = (text: string) => (rear ? turned(text, -280, -20, -rear) : text)
  // Nod first, then lift: the pivot (240, -640) is the root of the neck on the level horse. The
  // other way round the neck would turn around a point it had already left.
  const headed = (text: string) => lifted(turned(text, 240, -640, nod))
  // Relies on the order in GAITS: the forelegs, 0 and 1, go up with the trunk, while the hind legs
  // keep their hooves on the ground.
  const [nearFore, farFore, nearHind, farHind] = GAITS[gait].map((leg, i) => (i < 2 ? lifted(leg) : leg))
  return {
    far: [stroke(farFore), stroke(farHind)],
    near: [
      blob(lifted(BODY)),
      blob(headed(NECK)),
      ...EARS.map(ear => stroke(headed(ear))),
      stroke(nearFore),
      stroke(nearHind),
    ],
    mane: [stroke(headed(MANE))],
    tail: [stroke(lifted(TAILS[gait]))],
    headed,
    lifted,
  }
}

export type Coat = { colour: string; shadow: string; light: string; mane: string; hoof?: string }
export const GUNPOWDER: Coat = { colour: "#8d8578", shadow: "#4c4a50", light: "#c9c3b4", mane: "#5a5450" }
export const DAREDEVIL: Coat = { colour: "#262430", shadow: "#0e0d14", light: "#66708a", mane: "#12111a" }
export const GHOSTLY: Coat = { colour: "#12141d", shadow: "#05060a", light: "#566a8e", mane: "#090a10" }

/** The wash of animals: it keeps their legs crisp. */
const crisp = (...marks: string[]) => wash({ waver: 3, rim: 0.5, pool: 0.5, thin: 0.08 }, ...marks)

/** A painted horse, whose light falls from the left and above. `isOld` shows its ribs. */
export function horse(at: Placing, coat: Coat, stance: Stance, isOld = false, eye = "#f4e6c0"): string {
  const { far, near, mane, tail, headed, lifted } = shapesOf(stance)
  const { colour, shadow, light } = coat
  // Trunk, neck, ears and near legs become a single outline first, so the paint runs across them
  // without seams. An old horse gets six ribs 48 apart, their upper ends at x -110 to 130, put
  // through `lifted` like the other marks on the trunk.
  const body = form(
    united(near),
    colour,
    dry(16, ink(lifted("-360 -430 90, -100 -380 90, 200 -380 100, 380 -500 60"), shadow, 0.9)),
    dry(10, ink(headed("400 -640 60, 500 -740 30, 620 -664 24"), shadow, 0.7)),
    dry(12, ink(lifted("-350 -660 34, -230 -704 40, -60 -676 30, 140 -684 30"), light, 0.75)),
    dry(8, ink(headed("470 -930 18, 560 -860 22, 650 -720 22"), light, 0.7)),
    isOld
      ? times(6, i =>
          ink(lifted(`${-110 + i * 48} -600 2, ${-120 + i * 48} -510 9, ${-96 + i * 48} -430 2`), shadow, 0.5),
        )
      : "",
  )
  // Later entries cover earlier ones: far legs, tail, body, mane, then the face and the tack.
  // Whatever sits on the head goes through `headed` and whatever sits on the trunk through
  // `lifted`; a mark given in plain numbers would stay behind when the horse nods or rears.
  return place(
    at,
    crisp(fill(united(far), shadow)),
    crisp(fill(tail.join(""), coat.mane), body, fill(mane.join(""), coat.mane)),
    fill(stroke(headed("546 -846 17, 556 -840 17")), "#0c0a0c"),
    fill(stroke(headed("552 -850 6, 554 -848 6")), eye),
    fill(stroke(headed("648 -704 9, 654 -694 10")), "#0c0a0c"),
    ink(headed("604 -676 2, 630 -684 5, 660 -676 2"), shadow),
    // The bridle, and the saddle with its girth.
    ink(headed("508 -930 9, 520 -860 9, 506 -760 9"), "#3a2418"),
    ink(headed("590 -822 9, 584 -756 9, 566 -718 9"), "#3a2418"),
    ink(headed("520 -850 8, 592 -800 8"), "#3a2418"),
    crisp(
      ink(lifted("20 -640 16, 30 -500 14, 24 -390 14"), "#3a2418"),
      fill(blob(lifted("-80 -706!, -70 -660, -30 -620, 60 -618, 130 -650, 142 -712!, 90 -690, 0 -686")), "#5c3420"),
    ),
  )
}

/** The reins from a hand to the horse's mouth. */
export const reins = (at: Placing, hand: string, { nod = 0, rear = 0 }: Partial<Stance> = {}) => {
  // Any gait will do here, since only `headed` is used and it depends on `nod` and `rear` alone.
  // Both must equal the horse's own, and so must the placing, or the reins miss the mouth. `hand`
  // is "x y" without a width, in the horse's measures; the width 6 is added below.
  const { headed } = shapesOf({ gait: "walk", nod, rear })
  return place(at, ink(`${hand} 6, ${headed("584 -724 6")}`, "#2a1a12"))
}

// ---- The horseman, in the horse's measures: his collar ends at (150, -1000)

const CLOAK =
  "100 -972!, 30 -950, -70 -850, -180 -780, -320 -752!, -300 -800, -440 -810!, -360 -850, -500 -880!, -300 -910, -110 -960, 30 -1004, 110 -996!"
/**
 * The arm, then the leg. The headless rider takes them by index: the leg goes under the torso and
 * the arm over it.
 */
const LIMBS = [
  "118 -920 92, 150 -826 76, 236 -772 56, 322 -768 46, 344 -764 52",
  "40 -690 160, 178 -604 116, 190 -548 96!, 156 -430 80, 138 -348 74, 156 -320 62, 226 -306 42",
]
const TORSO = "-20 -676!, 26 -780, 56 -880, 64 -950, 98 -978!, 208 -978!, 238 -944, 222 -860, 176 -780, 150 -676!"
const COLLAR = "92 -952!, 84 -1000!, 122 -986, 152 -982, 184 -986, 218 -1000!, 212 -950!"

/** The headless rider without his horse. The collar stands open, and there is nothing in it. */
export const headless = (at: Placing): string =>
  place(
    at,
    crisp(
      form(
        blob(CLOAK),
        ["#2c2034", "#120e1a"],
        dry(10, ink("-440 -870 20, -160 -930 30, 60 -990 26", "#7484ac", 0.7)),
        ink("60 -960 4, -100 -880 10, -300 -800 3", "#08070c"),
        ink("90 -980 4, -80 -920 9, -420 -840 3", "#08070c"),
      ),
    ),
    crisp(
      fill(stroke(LIMBS[1]), "#1a1822"),
      form(
        blob(TORSO),
        "#262434",
        dry(12, ink("66 -960 24, 40 -860 26, -10 -700 24", "#7f92bc", 0.8)),
        dry(12, ink("236 -940 40, 200 -700 60", "#08080e", 0.8)),
        times(4, i =>
          fill(stroke(`${150 - i * 7} ${-920 + i * 56} 11, ${151 - i * 7} ${-919 + i * 56} 11`), "#a8a078"),
        ),
        ink("66 -690 22, 170 -690 22", "#0c0b12"),
      ),
      ink("150 -430 84, 140 -352 76, 156 -320 64, 226 -306 44", "#0c0b12"),
      ink("120 -436 10, 196 -420 10", "#5c6a88", 0.7),
    ),
    // The empty collar: its far side, the dark inside, and the near side with a pale rim.
    crisp(
      fill(blob("84 -1000!, 120 -1012, 152 -1015, 186 -1012, 218 -1000!, 184 -978, 152 -974, 120 -978"), "#030305"),
      fill(blob(COLLAR), "#3a3650"),
      ink("86 -998 5!, 122 -984 5, 152 -980 5, 184 -984 5, 217 -998 5", "#a9bce0"),
    ),
    crisp(
      form(
        stroke(LIMBS[0]),
        "#2a2838",
        dry(9, ink("100 -930 20, 120 -830 20, 220 -790 14, 320 -786 10", "#7f92bc", 0.8)),
      ),
      ink("318 -768 44, 350 -764 50", "#0c0b12"),
    ),
  )

export const shadowUnder = (at: Placing, wide = 460) =>
  place(at, soft(14, fill(leaf(-wide, 0, 2 * wide, 0, 60, 0), "#04050a", 0.75)))

// ---- Silhouettes

type Outline = { w: number; h: number; d: string }

/** Scales a figure to a height of 1000; `middle` is what stands on the middle of its lower edge. */
function cutOut(paths: readonly string[], top: number, middle: number, width?: number): Outline {
  // Reads the corners back out of finished paths, so these must consist of plain "x y" pairs.
  const corners = Array.from(paths.join("").matchAll(/(-?[\d.]+) (-?[\d.]+)/g), ([, x, y]) => [Number(x), Number(y)])
  const bottom = Math.max(...corners.map(([, y]) => y))
  // `top` comes from the caller and is not measured. With a top of -1144 and a lowest corner at
  // 56, `k` is 1000 / 1200, about 0.83; a corner above `top` would get a negative y.
  const k = 1000 / (bottom - top)
  const reach = Math.max(...corners.map(([x]) => Math.abs(x - middle))) * k
  // Without a given width the picture takes twice what the farther side needs: a reach of 612.3
  // makes 1226. Either way `middle` falls on w / 2.
  const w = width ?? Math.ceil(reach) * 2
  // Scaling comes before joining, so the grid and the tolerance of `united` count in thousandths
  // of the figure's height.
  const scaled = paths.map(d =>
    d.replace(/(-?[\d.]+) (-?[\d.]+)/g, (_, x, y) => `${(Number(x) - middle) * k + w / 2} ${(Number(y) - top) * k}`),
  )
  // Whole numbers, and implicit lines after each move.
  return { w, h: 1000, d: united(scaled).replaceAll("L", " ") }
}

function silhouettes(): Record<string, Outline> {
  const trot = shapesOf({ gait: "walk", nod: 16 })
  const rider = [blob(CLOAK), blob(TORSO), blob(COLLAR), ...LIMBS.map(stroke)]
  // The rein, written for a nod of 16: the mouth point used by `reins`, (584, -724), then lies
  // near (594, -626), close to where this strap ends. Another nod needs another strap.
  const strap = stroke("330 -764 9, 470 -690 8, 590 -640 8")
  const horseman = [...trot.far, ...trot.near, ...trot.mane, ...trot.tail, ...rider, strap]

  const nag = shapesOf({ gait: "gallop", nod: 12 })
  const schoolmaster = [
    "10 -690 96, 60 -800 92, 140 -900 100",
    "150 -930 46, 196 -980 42",
    "206 -1026 96, 216 -1010 92",
    "96 -1062 12, 210 -1072 22, 320 -1046 12",
    "176 -1100 84, 232 -1096 78",
    "100 -890 56, 60 -790 44!, 180 -750 38, 300 -760 40",
    "30 -690 90, 196 -700 64!, 180 -560 50, 140 -470 44, 206 -444 34",
    "60 -800 60, -60 -790 56, -180 -740 34, -270 -750 6",
    "40 -740 60, -80 -730 46, -210 -680 6",
  ].map(stroke)
  const ichabod = [...nag.far, ...nag.near, ...nag.mane, ...nag.tail, ...schoolmaster]

  // Only the horse goes through `rear`; the rider below is written where he sits on the lifted
  // horse, so a change of the angle means moving him too.
  const steed = shapesOf({ gait: "rear", nod: 16, rear: 14 })
  const raised = [
    blob(
      "-60 -1000!, -100 -900, -230 -820, -400 -760!, -340 -860, -470 -880!, -300 -960, -120 -1090, 0 -1150!, 80 -1140!",
    ),
    blob("-70 -850!, -60 -960, -40 -1080, -20 -1140, 30 -1156!, 120 -1150!, 150 -1110, 130 -1000, 90 -850!"),
    blob("12 -1130!, 6 -1186!, 40 -1172, 70 -1170, 100 -1174, 132 -1186!, 126 -1130!"),
    ...[
      "120 -1110 84, 214 -1160 66, 236 -1270 52!, 214 -1370 44, 210 -1400 50",
      "0 -1100 80, 60 -1000 62, 170 -960 48, 230 -960 46",
      "0 -860 150, 90 -740 110, 100 -640 86, 80 -540 74, 100 -500 62, 170 -486 42",
    ].map(stroke),
  ]
  const thrower = [...steed.far, ...steed.near, ...steed.mane, ...steed.tail, ...raised]

  // In thousandths of the height, the raised hand ends 50 below the top and 164 right of the middle, once the scene has
  // leaned the figure back by four degrees.
  const height = 1400 / 0.95
  // For the throw, `height` is about 1473.7 and the middle about -128.9. With the hooves near y 0,
  // the hand at (210, -1400) lands 50 below the top and 230 right of the middle, before the scene
  // leans the figure.
  return {
    horseman: cutOut(horseman, -1000, -1, 1405),
    ichabod: cutOut(ichabod, -1144, 0),
    throw: cutOut(thrower, -height, 210 - 0.23 * height),
  }
}

type Name = "horseman" | "ichabod" | "throw"
/**
 * Filled on the first request and kept, because all three figures are traced cell by cell. Every
 * table made later holds the same outline objects, so a change to one would show in the others.
 */
let cut: Record<string, Outline> | undefined

/** The table of silhouettes that a scene carries. */
export function silhouettesOf(...names: Name[]): Table {
  cut ??= silhouettes()
  // A constant, because TypeScript does not carry the check on a `let` into the callback below.
  const all = cut
  const value = Object.fromEntries(names.map(name => [name, all[name]]))
  return { type: "Record<string, { w: number; h: number; d: string }>", value }
}
