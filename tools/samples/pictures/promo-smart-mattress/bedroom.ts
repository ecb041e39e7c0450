// Her bedroom, awake at three in the morning and again at sunrise.
import { blob, box, dry, fill, form, glow, ink, oval, paper, soft, times } from "../../paint/brush.ts"
import { type Cloth, figure, limb, type Person } from "../../paint/figure.ts"
import { swept } from "../../paint/wardrobe.ts"
import { line, rounded } from "./block.ts"

const [HAIR, SHINE] = ["#3a2a32", "#7a5a5e"]
const PYJAMAS: Cloth = ["#a9c3ea", "#7690c4", "#d8e6fb"]

/**
 * The buttons stand at 96, 170 and 244, beside the dark line of the opening and well above the hem
 * at 330.
 */
function pyjamas(): string {
  const [colour, shadow, light] = PYJAMAS
  return form(
    blob("-36 -10!, 44 -6!, 94 34, 108 150, 104 330!, -108 330!, -114 150, -100 32"),
    colour,
    dry(12, ink("-94 40 34, -100 310 38", light, 0.8), ink("112 110 44, 104 310 60", shadow, 0.8)),
    ink("-34 -8 14, 6 44 16, 42 -4 14", shadow),
    ink("8 44 4, 10 320 4", shadow, 0.8),
    times(3, i => fill(oval(24, 96 + 74 * i, 7), "#fff6e2")),
  )
}

const HER: Person = {
  skin: "#f8d2b2",
  tan: "#dc9f80",
  lips: "#c05a54",
  blush: 0.35,
  brows: HAIR,
  lashes: true,
  // The long fall of hair is put before the back part from swept(), so it lies beneath it; the
  // front is passed on unchanged.
  hair: () => {
    const { back, front } = swept(HAIR, SHINE)
    const fall = blob("-100 -40, -30 -110, 60 -60, 40 60!, 10 130, -40 190, -110 170, -140 80")
    return { back: form(fall, HAIR, ink("-110 -10 1, -118 80 8, -84 170 1", SHINE, 0.6)) + back, front }
  },
  clothes: pyjamas,
  sleeves: PYJAMAS,
  arm: 58,
}

/**
 * Stands in for both arms at night, where the head alone is used and no arm is painted.
 */
const REST = { through: limb("0 0, 10 100, 20 200"), hand: "hidden" } as const

/** Multiplied over all that is painted so far. */
const tint = (colour: string) => `<rect width="1920" height="1080" fill="${colour}" style="mix-blend-mode:multiply"/>`

/**
 * rounded() adds its radius on every side, so the mattress box from 700 to 796 really covers 684
 * to 812, and the thin line at 690 runs just inside its upper edge. The pale band at 760 is laid
 * later and hides where mattress and frame meet.
 */
function bedside(linen: string, shade: string): string {
  return [
    soft(20, fill(box(600, 860, 1120, 40), "#050714", 0.7)),
    rounded(box(1650, 440, 44, 420), "#8a6a5c", 14),
    rounded(box(610, 800, 1060, 56), "#7a5c50", 10),
    rounded(box(616, 700, 1030, 96), "#3a509a", 16),
    fill(box(606, 760, 1050, 46), "#a8a296"),
    line("M606 690H1656", "#f2c27b", 5),
    fill(blob("1300 700!, 1296 650, 1350 612, 1480 604, 1590 572, 1650 610, 1648 700!"), linen),
    soft(10, fill(oval(1480, 676, 130, 22), shade, 0.7)),
  ].join("")
}

export function night(): string {
  // The place given is the figure's origin below the head, not its centre. Turned by 76 degrees
  // and flipped, the head comes to lie to the right of it, at about (1430, 590) on the pillow,
  // which is where two of the glows are set.
  const head = figure(HER, {
    at: { x: 1334, y: 622, turn: 76, flip: true },
    face: { eyes: "wide", mouth: "still", brows: 10 },
    near: REST,
    far: REST,
  }).head
  // The right end of the outline reaches past 1334, the origin of the head, so the duvet covers
  // the place where the neck stops. It has to be painted after the head.
  const duvet =
    "1366 706!, 1382 650, 1338 588, 1250 560, 1120 570, 1010 592, 910 566, 830 590, 736 610, 640 640, 600 720, 612 830!, 720 846, 900 834, 1060 850, 1220 836, 1342 846!, 1372 780"
  const folds = [
    ink("1312 600 4, 1276 690 16, 1294 820 4", "#7f93c8", 0.7),
    ink("1140 580 3, 1092 700 18, 1112 830 4", "#7f93c8", 0.6),
    ink("910 580 3, 880 690 16, 910 820 4", "#7f93c8", 0.6),
    ink("740 620 3, 720 710 14, 760 820 4", "#7f93c8", 0.6),
    ink("1342 590 8, 1200 566 16, 1080 576 6", "#ffffff", 0.7),
    ink("990 600 4, 892 572 14, 790 604 6", "#ffffff", 0.6),
  ]
  // The room is painted in pale day colours, and the tint makes the night by multiplying them: the
  // linen #f4f6ff becomes about #6274b8. What gives light, the disc in the window, the glows and
  // the beam, comes after the tint, or it would be darkened as well.
  return paper(
    0.08,
    fill(box(0, 0, 1920, 880), ["#8fa0d0", "#a3b2dc"]),
    fill(box(0, 870, 1920, 210), ["#7a7fae", "#5b6090"]),
    rounded(box(150, 150, 330, 520), "#dfe6fa", 14),
    form(
      box(150, 150, 330, 520),
      ["#5f7fd0", "#b9cdf8"],
      fill(blob("100 640, 240 620, 400 640, 520 626, 540 720!, 90 720!"), "#5570b4"),
    ),
    fill(box(308, 150, 12, 520), "#dfe6fa"),
    ink("120 120 20, 110 400 46, 126 760 40", "#c2cdec") + ink("512 120 20, 524 400 46, 506 760 40", "#c2cdec"),
    rounded(box(1760, 690, 200, 180), "#8a6a5c", 12),
    fill(box(1846, 560, 10, 130), "#d8c8b4") + fill(blob("1800 570!, 1820 480!, 1884 480!, 1904 570!"), "#d9cdb8"),
    bedside("#f4f6ff", "#a4b2da"),
    head,
    soft(12, fill(blob("1362 700, 1372 640, 1332 590, 1282 600, 1292 700"), "#3a4470", 0.5)),
    form(blob(duvet), ["#e6ecfc", "#b4c2ea"], soft(7, ...folds)),
    tint("#6678b8"),
    glow(392, 556, 150, "#dfe8ff", 0.9) + fill(oval(392, 556, 32), "#f4f7ff"),
    glow(1440, 590, 330, "#c9d8ff", 0.3),
    glow(1400, 590, 150, "#ffd9c0", 0.18),
    soft(40, fill("M180 200L470 200L1300 1000L700 1000Z", "#b8ccff", 0.12)),
  )
}

export function dawn(): string {
  // Her parts are laid one by one so that the phone can go between body and near arm. That arm
  // ends at about (788, 603), from where the closed hand reaches the phone; the phone has page
  // coordinates and does not move with her.
  const her = figure(HER, {
    at: { x: 690, y: 450, size: 1.02 },
    face: { nod: 8, eyes: "lowered", mouth: "smile" },
    near: { through: limb("-60 60, -30 200, 96 150"), hand: "closed", bend: -30 },
    far: { through: limb("70 60, 120 190, 170 130"), hand: "hidden" },
  })
  // The case grows by its radius of 9 to span 813 to 877 and 511 to 621, which leaves a dark rim
  // of 9 at the sides of the screen and 11 above and below. Both turn together about (850, 560).
  const phone = `<g transform="rotate(14 850 560)">${rounded(box(822, 520, 46, 92), "#1b2030", 9)}${fill(box(822, 522, 46, 88), ["#7cc8ff", "#f2c27b"])}</g>`
  // The pyjamas end at 450 + 330 * 1.02 = 787, and the upper edge here lies at about 730 to 744 in
  // front of her, so the hem stays covered. The other sides run past the page, and no lower edge
  // shows.
  const duvet =
    "300 1100!, 330 860, 470 760, 640 730, 800 744, 980 716, 1200 740, 1420 770, 1700 800, 1960 860!, 1960 1100!"
  // No tint is used here, so the colours are those of the finished morning. The window's hills are
  // drawn wider than the opening and belong inside its form; the bars follow, to lie over the
  // view. The beam comes last and falls across her and the duvet alike.
  return paper(
    0.08,
    fill(box(0, 0, 1920, 1080), ["#fbe7c4", "#f6d5a4", "#eec48e"]),
    rounded(box(150, 90, 380, 520), "#fffaf0", 16),
    form(
      box(150, 90, 380, 520),
      ["#ffcf94", "#ffe9bd", "#fff6dd"],
      glow(412, 290, 300, "#ffffff", 0.95),
      fill(oval(412, 290, 46), "#fffdf0"),
      fill(blob("100 520, 240 470, 400 510, 560 476, 600 640!, 90 640!"), "#e5b27a"),
    ),
    fill(box(333, 90, 13, 520), "#fffaf0") + fill(box(150, 380, 380, 12), "#fffaf0"),
    ink("120 60 24, 108 320 54, 124 700 46", "#fff3dc") + ink("562 60 24, 576 320 54, 556 700 46", "#fff3dc"),
    rounded(box(480, 400, 1040, 460), "#b98352", 22),
    times(7, i => line(`M${570 + i * 140} 420V800`, "#9c6a40", 5, 0.5)),
    fill(blob("520 800!, 500 640, 560 560, 720 572, 880 556, 940 630, 930 800!"), "#f6ead6"),
    soft(16, fill(oval(740, 700, 150, 60), "#d8bc94", 0.7)),
    fill(blob("1010 790!, 996 660, 1060 600, 1220 614, 1390 600, 1450 660, 1440 800!"), "#fffaf0"),
    soft(16, fill(oval(1220, 740, 170, 26), "#d8bc94", 0.6)),
    her.far,
    her.body,
    her.head,
    phone,
    her.near,
    form(
      blob(duvet),
      ["#fffaf0", "#f1dfc2", "#dcc19a"],
      soft(
        8,
        ink("560 760 4, 520 880 20, 560 1080 6", "#d8bb92", 0.7),
        ink("860 750 4, 900 880 22, 860 1080 6", "#d8bb92", 0.7),
        ink("1240 760 4, 1290 900 22, 1240 1080 6", "#d8bb92", 0.7),
        ink("1600 810 4, 1640 920 20, 1600 1080 6", "#d8bb92", 0.7),
      ),
    ),
    soft(50, fill("M150 90L530 90L1500 1080L620 1080Z", "#fff4cf", 0.3)),
  )
}
