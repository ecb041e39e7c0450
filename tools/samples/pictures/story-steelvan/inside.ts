// Inside the mountain: the opening, the two men at their drill, the contest, and the end of it.
import { between, blob, fill, glow, ink, oval, soft, times } from "../../paint/brush.ts"
import { figure, limb, type Pose, whole } from "../../paint/figure.ts"
import { dark, gouache, lampOver, shadow, sheet } from "../../paint/landscape.ts"
import { lamp, rock, steel, tunnel } from "./ground.ts"
import { bareheaded, FIRST, JOHN, SECOND, SHAKER, sledge, THIRD } from "./people.ts"

/**
 * Each limb is three points in the figure's own measures, hip, knee and foot, so one pair of legs
 * serves John at any size.
 */
const STANCE = [limb("50 300, 100 560, 120 860"), limb("-44 300, -110 560, -160 860")]
const KNEELING = [limb("-44 300, 80 420, -90 520"), limb("50 300, 200 380, 170 560")]

/** The face that is drilled, from `x` to the right edge. */
const face = (x: number) =>
  rock(
    blob(
      `${x + 90} -20!, ${x + 30} 160!, ${x + 70} 330!, ${x - 10} 520!, ${x + 40} 690!, ${x - 20} 860!, ${x + 50} 1100!, 1960 1100!, 1960 -20!`,
    ),
    ["#6b5440", "#7d6349", "#4c3a2b"],
    [x, 0, 1920 - x, 1080],
    50,
  )

/** Struck at (1240, 742); lamps at (644, 282) and (1016, 300). */
export function opening(): string {
  // The figure comes in separate parts, among them the far arm, the body, the head and the near
  // arm. That lets the sheet below slip steel and hammer between them.
  const john = figure(JOHN, {
    at: { x: 880, y: 486, size: 0.88 },
    face: { eyes: "steady", mouth: "still", brows: -8, nod: 12 },
    near: { through: limb("-44 66, 90 190, 236 110"), hand: "closed", bend: 30 },
    far: { through: limb("54 60, 150 120, 226 56"), hand: "closed", bend: 30 },
    legs: STANCE,
  })
  // Mirrored, so his x runs leftwards: the near hand (40, 224) lands at about (1418, 754), which
  // is on the steel drawn below from (1244, 742) to (1640, 772). Moving him means moving the
  // steel.
  const shaker = figure(SHAKER, {
    at: { x: 1452, y: 566, size: 0.84, flip: true },
    face: { eyes: "lowered", mouth: "still", nod: 14 },
    near: { through: limb("-44 66, -60 190, 40 224"), hand: "closed" },
    far: { through: limb("54 60, 90 180, 112 222"), hand: "closed" },
    legs: KNEELING,
  })
  // Later entries cover earlier ones. The near arms come after steel and hammer, so the hands
  // close over them; the lamps come after `lampOver`, so its tint does not fall on them.
  return sheet(
    tunnel(830, 470, 0.32),
    face(1600),
    shadow(1000, 1060, 260, 30),
    john.far,
    john.body,
    john.head,
    shaker.far,
    shaker.body,
    shaker.head,
    steel(1244, 742, 1640, 772, 19),
    sledge({ x: 1112, y: 520, turn: 67 }, 240, 0.8),
    john.near,
    shaker.near,
    // Lighter than the other scenes in here: it is mostly seen at a tenth of its strength, between the blows.
    lampOver(1030, 480, "#a08a8c", 0.7, ["#ffffff", "#ffecd0"]),
    glow(1130, 560, 620, "#ffc478", 0.34),
    lamp(644, 282, 0.8),
    lamp(1016, 300, 0.8),
  )
}

/** The steel runs from his hands at (1300, 860) to its tip at (1846, 846). */
export function crew(): string {
  const john = figure(JOHN, {
    at: { x: 800, y: 330, size: 0.98 },
    face: { eyes: "steady", mouth: "smile", brows: -4, nod: 10 },
    near: { through: limb("-44 66, 50 230, 196 262"), hand: "closed", bend: 60 },
    far: { through: limb("54 60, 170 150, 204 186"), hand: "closed", bend: 50 },
    legs: STANCE,
  })
  const shaker = figure(SHAKER, {
    at: { x: 1262, y: 596, size: 0.88, flip: true },
    face: { eyes: "open", mouth: "smile", nod: -6 },
    near: { through: limb("-44 66, -76 190, -30 268"), hand: "closed", bend: 10 },
    far: { through: limb("54 60, 120 180, 92 270"), hand: "closed", bend: 10 },
    legs: KNEELING,
  })
  // Unlike in the opening, both of the shaker's arms follow the steel, so it passes before his
  // body and under both hands. John comes after that, and his near arm after the hammer.
  return sheet(
    tunnel(560, 420, 0.34),
    face(1800),
    shadow(820, 1064, 280, 26),
    shadow(1290, 1070, 260, 24),
    shaker.body,
    shaker.head,
    steel(1082, 868, 1850, 846, 22),
    shaker.far,
    shaker.near,
    john.far,
    john.body,
    john.head,
    sledge({ x: 1022, y: 566, turn: 91 }, 300, 0.9),
    john.near,
    lampOver(1080, 420, "#56444a", 0.66),
    lamp(1096, 160, 0.9),
  )
}

/**
 * The contest, hammer raised or fallen; it meets the steel at (1800, 832), under a lamp at (960, 140).
 * With the hammer over his shoulder both arms are before him, and their hands close round the handle.
 */
function contest(pose: Pick<Pose, "face" | "near" | "far">, hammer: string, isShouldered: boolean): string {
  // `pose` brings only face and arms, while place, size and legs are fixed here. So John stands on
  // the same spot in both pictures of the race, and only his head, arms and hammer change.
  const john = figure(JOHN, { at: { x: 690, y: 410, size: 1.6 }, legs: STANCE, ...pose })
  // `isShouldered` only moves the far arm: behind the body when the hammer has fallen, over body
  // and hammer when it is raised. The steel stands nearly upright here, its top at 836, just under
  // the point where the hammer lands.
  return sheet(
    tunnel(1180, 470, 0.36),
    rock(
      blob("1560 1100!, 1620 990!, 1730 960!, 1800 930!, 1960 900!, 1960 1100!"),
      ["#7d6349", "#4c3a2b"],
      [1560, 900, 400, 200],
      20,
    ),
    steel(1800, 836, 1842, 1010, 26),
    isShouldered ? "" : john.far,
    john.body,
    john.head,
    hammer,
    john.near,
    isShouldered ? john.far : "",
    lampOver(960, 330, "#4c3a42", 0.62),
    lamp(960, 140, 1),
  )
}

/**
 * The hammer is placed apart from the arms, with its own position and turn; a change to one must
 * be matched in the other.
 */
export const raised = () =>
  contest(
    {
      face: { eyes: "steady", mouth: "still", brows: -14, nod: 6 },
      near: { through: limb("-56 66, -196 142, -152 16"), hand: "closed" },
      far: { through: limb("54 66, 72 172, -47 63"), hand: "closed" },
    },
    sledge({ x: 540, y: 446, turn: -119 }, 345, 1.35),
    true,
  )

/**
 * At size 1.6 the near hand (272, 146) lands on about (1125, 644) and the far one (330, 152) on
 * (1218, 653), both close to the height of 652 at which the hammer is placed.
 */
export const struck = () =>
  contest(
    {
      face: { eyes: "steady", mouth: "open", brows: -14, nod: 12 },
      near: { through: limb("-44 66, 110 190, 272 146"), hand: "closed", bend: 20 },
      far: { through: limb("54 60, 190 130, 330 152"), hand: "closed", bend: 10 },
    },
    sledge({ x: 1140, y: 652, turn: 6 }, 652, 1.35),
    false,
  )

/** The hammer's head at (1236, 690); lamps at (1722, 598) and (330, 760). */
export function rest(): string {
  // He is posed upright and then laid down by the turn, head to the left, so his limbs are still
  // written in standing measures.
  const at = { x: 640, y: 776, turn: -84, size: 0.9 }
  const john = figure(JOHN, {
    at,
    face: { eyes: "closed", mouth: "smile", brows: 8 },
    near: { through: limb("-40 66, -60 230, 70 300"), hand: "hidden" },
    far: { through: limb("54 60, 130 150, 118 214"), hand: "closed", bend: 10 },
    legs: [limb("46 300, 60 560, 50 820"), limb("-44 300, -60 560, -50 820")],
  })
  // Mourners come whole, as nothing has to pass between their parts. They share one pose and
  // differ in person, place, size and direction.
  const mourner = (who: typeof FIRST, x: number, y: number, size: number, flip: boolean) =>
    whole(bareheaded(who), {
      at: { x, y, size, flip },
      face: { eyes: "lowered", mouth: "sad", brows: 12, nod: 20 },
      near: { through: limb("-44 66, -50 220, 60 280"), hand: "closed" },
      far: { through: limb("54 60, 110 210, 60 290"), hand: "hidden" },
      legs: [limb("46 300, 50 560, 50 860"), limb("-44 300, -50 560, -50 860")],
    })
  // The mourners come before the ground, which hides their feet: the one at y 404 with size 0.86
  // would stand at about 1144, below the picture's edge at 1080. The hammer lies between John's
  // arms, so the near one is under it and the far hand closes over it.
  return sheet(
    tunnel(1010, 420, 0.36),
    mourner(SECOND, 1090, 384, 0.74, false),
    mourner(FIRST, 1470, 404, 0.86, true),
    mourner(THIRD, 800, 404, 0.8, false),
    mourner(SHAKER, 520, 424, 0.86, false),
    gouache(fill(blob("-20 1100!, 0 890, 400 846, 1100 860, 1600 846, 1940 890!, 1940 1100!"), ["#4e3b2a", "#2b1f16"])),
    shadow(1000, 906, 520, 30),
    gouache(
      fill(blob("236 1000!, 240 812!, 420 808!, 426 1000!"), ["#8a6440", "#5a3e26"]),
      ink("236 870 5, 424 868 5", "#3a2818"),
      ink("238 934 5, 424 932 5", "#3a2818"),
    ),
    gouache(
      fill(blob("440 890!, 450 800, 530 760, 640 780, 690 850, 680 900!"), "#8a8268"),
      ink("480 830 5, 560 800 8, 650 850 4", "#5c563e"),
    ),
    john.body,
    john.head,
    john.near,
    sledge({ x: 850, y: 700, turn: -1.5 }, 386, 0.88),
    john.far,
    lampOver(1010, 720, "#3c343e", 0.64),
    lamp(1722, 598, 0.9),
    lamp(330, 760, 0.9),
    soft(
      30,
      times(5, () => fill(oval(between(200, 1700), between(980, 1060), 160, 16), "#120c08", 0.4)),
    ),
  )
}

/** His face on the right, by the light of a lamp at (1850, 320). */
export const answer = () =>
  sheet(
    tunnel(520, 560, 0.4),
    dark("#120b08", 0.5),
    whole(JOHN, {
      at: { x: 1490, y: 940, size: 3.1, flip: true },
      face: { eyes: "steady", mouth: "still", brows: -9 },
      near: { through: limb("-44 66, -120 200, -60 330"), hand: "hidden" },
      far: { through: limb("54 60, 130 200, 90 330"), hand: "hidden" },
    }),
    lampOver(1640, 460, "#40303a", 0.62),
    glow(1850, 320, 420, "#ffb454", 0.5),
  )
