// The elephant, in red and gold as it was given away. It stands on the origin and is about 800 high.
import { blob, dry, fill, form, ink, oval, type Placing, place, soft, times } from "../../paint/brush.ts"
import { GOLD, gouache, LINE, outlined, RED } from "./manner.ts"

const [SKIN, DARK, LIGHT, ROSE] = ["#93a9c4", "#6b81a3", "#bccde0", "#f0aca6"]

/**
 * Both views fill omitted fields with their own defaults: from the side look is [7, 4] and the
 * trunk smiles, from the front look is [0, 4] and the trunk hangs down.
 */
type Mood = {
  /** Where it looks: the pupils' way from the middle of the eyes. */
  look?: readonly [number, number]
  eyes?: "open" | "happy"
  /**
   * The names come from TRUNKS, but the front view only asks whether the value is "up"; there
   * "smile" and "down" give the same picture.
   */
  trunk?: keyof typeof TRUNKS
}

/**
 * Happy eyes are arcs without a pupil, so look has no effect on them. An open pupil is 19 by 23 in
 * a white of 27 by 31, and nothing here clips it: a sideways look of 8 already brings its edge to
 * 27.
 */
const eye = (x: number, y: number, size: number, [dx, dy]: readonly [number, number], eyes: Mood["eyes"]) =>
  eyes === "happy"
    ? place({ x, y, size }, ink("-26 10 3, -10 -12 9, 10 -12 9, 26 10 3", LINE))
    : place(
        { x, y, size },
        fill(oval(0, 0, 27, 31), "#fffaf0"),
        fill(oval(dx, dy, 19, 23), "#3a2a2e"),
        fill(oval(dx + 6, dy - 9, 7), "#fff"),
        ink("-32 -14 3, -12 -33 7, 14 -33 7, 32 -14 3", DARK),
      )

const toes = (x: number) => times(3, i => fill(oval(x - 36 + i * 36, -12, 15, 13), "#eef2f6"))

/**
 * Draws one leg standing on y 0, with w as half its width. top is negative and must lie above -90,
 * where the leg narrows before the foot spreads. With x 110 and w 72 the top runs from 38 to 182
 * and the foot from about 32 to 188.
 */
const column = (x: number, top: number, colour: string, w = 66) =>
  form(
    blob(
      `${x - w} ${top}!, ${x + w} ${top}!, ${x + w * 0.9} -90, ${x + w * 1.08} 0!, ${x - w * 1.08} 0!, ${x - w * 0.9} -90`,
    ),
    colour,
    dry(10, ink(`${x + w * 0.8} ${top} 40, ${x + w * 0.8} 0 40`, DARK, 0.7)),
    toes(x),
  )

/** Where one leg stands before another. */
const edged = (mark: string) => place({ x: 5 }, soft(3, mark)) + mark

/**
 * Used by the side view only, where the skull is painted over the thick root. "smile" and "down"
 * nearly share their first three points, so one set of wrinkles fits both; a path that bends
 * elsewhere needs other wrinkles.
 */
const TRUNKS = {
  smile: "440 -520 160, 530 -410 116, 556 -300 90, 600 -214 72, 664 -212 58, 692 -280 46",
  down: "440 -520 160, 528 -410 116, 556 -290 92, 552 -170 72, 520 -80 56, 470 -60 46",
  up: "430 -540 160, 540 -470 118, 622 -520 92, 650 -630 74, 612 -720 58, 560 -740 46",
}

const wrinkles = (points: readonly (readonly [number, number, number])[]) =>
  points.map(([x, y, w]) => ink(`${x - w} ${y - 4} 2, ${x} ${y + 8} 6, ${x + w} ${y - 4} 2`, DARK, 0.55)).join("")

/**
 * The discs hang in an arc, the middle one at y -470 and the outer two at -482. The tassels are
 * added after the form, not inside it, because they reach past its lower edge.
 */
const saddle = () =>
  form(
    blob("-292 -694!, -190 -722, -70 -738, 40 -728, 120 -704!, 140 -560, 128 -380!, -60 -352, -286 -372!, -316 -560"),
    RED,
    dry(14, ink("120 -700 50, 110 -380 70", "#9c2c33", 0.7)),
    ink("-292 -404 20, -60 -384 20, 128 -412 20", GOLD),
    times(5, i => fill(oval(-228 + i * 78, -470 + Math.abs(i - 2) * -6, 19), GOLD)),
    times(5, i => fill(oval(-228 + i * 78, -470 + Math.abs(i - 2) * -6, 8), RED)),
  ) +
  times(12, i =>
    ink(`${-278 + i * 36} ${-366 + Math.abs(i - 5) * -3} 11, ${-279 + i * 36} ${-334 + Math.abs(i - 5) * -3} 7`, GOLD),
  )

/** Seen from its side, facing right: 1160 wide. */
export function elephant(at: Placing, { look = [7, 4], eyes = "open", trunk = "smile" }: Mood = {}): string {
  const ear = form(
    blob("250 -700!, 170 -742, 60 -690, 24 -560, 70 -430, 170 -400, 240 -470, 262 -590"),
    SKIN,
    dry(14, ink("60 -640 50, 60 -480 60, 170 -410 40", DARK, 0.55)),
    fill(blob("214 -660, 130 -680, 78 -590, 100 -470, 168 -450, 212 -540"), ROSE, 0.75),
  )
  const body = form(
    blob("-430 -560, -310 -690, -90 -730, 140 -700, 290 -560, 262 -330, 120 -232, -190 -222, -390 -262, -462 -410"),
    SKIN,
    dry(22, ink("-420 -300 90, -150 -220 90, 200 -250 90", DARK, 0.8), ink("-330 -660 50, -90 -706 50", LIGHT, 0.9)),
  )
  const skull = form(
    blob("330 -752, 452 -706, 510 -590, 480 -450, 380 -392, 250 -420, 180 -540, 214 -690"),
    SKIN,
    dry(14, ink("300 -720 36, 420 -700 36", LIGHT, 0.9), ink("250 -420 40, 380 -400 40", DARK, 0.6)),
  )
  // Painted from back to front: the body covers the tops of the legs and the skull covers the root
  // of the trunk. The ear goes last because it bridges the gap between saddle and skull. Moving an
  // entry can uncover a joint.
  const marks = [
    ink("-440 -500 30, -500 -410 18, -492 -320 12", DARK),
    fill(blob("-506 -330!, -470 -326!, -462 -268, -492 -236!, -516 -270"), LINE),
    column(-190, -330, DARK),
    column(196, -300, DARK),
    column(-340, -380, SKIN, 72),
    column(110, -360, SKIN, 72),
    body,
    saddle(),
    ink(TRUNKS[trunk], SKIN),
    skull,
    fill(blob("392 -442!, 440 -440!, 470 -372, 500 -352!, 440 -356, 404 -392"), "#fffaf0"),
    trunk === "up"
      ? ""
      : wrinkles([
          [520, -420, 40],
          [546, -340, 34],
          [564, -266, 28],
        ]),
    fill(oval(376, -492, 36, 24), ROSE, 0.8),
    eye(400, -588, 1, look, eyes),
    form(
      blob("262 -742!, 356 -772, 440 -730!, 420 -672, 366 -640!, 300 -676"),
      RED,
      ink("262 -716 12, 366 -652 14!, 440 -706 12", GOLD),
    ),
    fill(oval(362, -716, 18), GOLD),
    fill(oval(350, -792, 26), GOLD),
    ear,
  ]
  // The outline is taken from all the marks together, so parts that touch share one contour. It
  // sits inside place and is scaled with the drawing.
  return place(at, outlined(6, gouache(...marks)))
}

/** Seen from the front: 800 wide. */
export function elephantFacing(at: Placing, { look = [0, 4], eyes = "open", trunk = "down" }: Mood = {}): string {
  const ear = (flip: boolean) =>
    place(
      { flip },
      form(
        blob("120 -720!, 210 -776, 330 -750, 398 -640, 380 -500, 300 -410, 200 -420, 130 -500"),
        SKIN,
        dry(16, ink("390 -660 50, 380 -500 60, 280 -410 50", DARK, 0.6)),
        fill(blob("170 -690, 260 -716, 336 -650, 330 -530, 264 -456, 190 -490"), ROSE, 0.75),
      ),
    )
  const lifted = trunk === "up"
  // The last number of each point is a width, and the replace below relies on that to make a dark
  // edge under the trunk. Its callback's own at is the match's position in the string, not the
  // placing. Only the first width starts before character 12, so 170 becomes 140 while 126 becomes
  // 138: the edge shows 6 on either side except at the root. Keep the first point short.
  const nose = lifted
    ? "0 -580 170, 20 -470 126, 90 -400 100, 180 -400 82, 236 -470 66, 226 -540 52"
    : "0 -590 170, -8 -460 126, -18 -340 98, -8 -230 78, 46 -180 62, 98 -206 50"
  // Unlike in the side view, the front legs come after the body, so their tops stay visible and
  // edged puts a soft shadow beneath them. A lifted trunk crosses the right corner of the mouth,
  // which then gets opacity 0.
  const marks = [
    column(-206, -260, DARK),
    column(206, -260, DARK),
    form(
      blob("0 -730, 190 -690, 290 -520, 290 -330, 190 -200, 0 -180, -190 -200, -290 -330, -290 -520, -190 -690"),
      SKIN,
      fill(blob("-330 -700!, -150 -740!, -214 -420, -236 -300!, -340 -320!"), RED),
      fill(blob("330 -700!, 150 -740!, 214 -420, 236 -300!, 340 -320!"), RED),
      ink("-176 -640 16, -214 -420 18, -236 -300 18", GOLD),
      ink("176 -640 16, 214 -420 18, 236 -300 18", GOLD),
      dry(24, ink("-200 -260 70, 0 -200 90, 200 -260 70", DARK, 0.8)),
    ),
    edged(column(-136, -330, SKIN, 74)),
    edged(column(136, -330, SKIN, 74)),
    ear(false),
    ear(true),
    form(
      blob("0 -776, 130 -750, 204 -650, 196 -530, 120 -440, 0 -410, -120 -440, -196 -530, -204 -650, -130 -750"),
      SKIN,
      dry(18, ink("-120 -730 40, 60 -750 50", LIGHT, 0.9), ink("-120 -440 50, 120 -440 50", DARK, 0.5)),
    ),
    ink("-92 -446 3, -64 -414 8, -30 -410 3", LINE, lifted ? 0.9 : 0.7),
    ink("92 -446 3, 64 -414 8, 30 -410 3", LINE, lifted ? 0 : 0.7),
    fill(blob("-110 -452!, -66 -448!, -74 -380, -104 -350!, -118 -400"), "#fffaf0"),
    fill(blob("110 -452!, 66 -448!, 74 -380, 104 -350!, 118 -400"), "#fffaf0"),
    ink(
      nose.replace(/(\d+)(?=,|$)/g, (width, _, at) => String(Number(width) + (at < 12 ? -30 : 12))),
      DARK,
      0.8,
    ),
    ink(nose, SKIN),
    lifted
      ? ""
      : wrinkles([
          [-4, -500, 50],
          [-12, -420, 44],
          [-17, -340, 36],
          [-12, -270, 30],
        ]),
    fill(oval(-138, -520, 38, 26), ROSE, 0.8),
    fill(oval(138, -520, 38, 26), ROSE, 0.8),
    eye(-104, -606, 1.12, look, eyes),
    eye(104, -606, 1.12, look, eyes),
    form(
      blob("-116 -762!, 0 -800, 116 -762!, 70 -700, 0 -650!, -70 -700"),
      RED,
      ink("-116 -746 14, 0 -664 16!, 116 -746 14", GOLD),
    ),
    fill(oval(0, -734, 22), GOLD),
  ]
  return place(at, outlined(6, gouache(...marks)))
}
