// The hare: white, long-eared, in an orange running vest. It faces right.
import { between, blob, dry, fill, ink, oneOf, oval, type Placing, pivot, place, times } from "../../paint/brush.ts"
import { bead, blush, DARK, limb, rimmed, shut, sticker } from "./body.ts"

/**
 * RIM outlines the fur, and SHADE is used only for shadows on it. FUR also paints the lids in
 * smug, so they vanish into the face if the two colours differ.
 */
const [FUR, SHADE, RIM] = ["#fdf4e8", "#dcc3bf", "#a5827c"]
const [PINK, VEST, DEEP] = ["#f3a8ad", "#f07c3c", "#c9551f"]

type Ear = Placing & { /** Degrees by which its tip hangs down. */ fold?: number }

/**
 * An upright ear is one piece about 305 tall, standing on its root at the origin. A folded ear is
 * a stump that ends at -176 plus a separate tip. Taking fold out of the argument leaves only the
 * placing in at, which moves stump and tip together.
 */
function ear({ fold, ...at }: Ear): string {
  const long = [
    rimmed(RIM, blob("-36 20, -54 -100, -42 -230, 0 -305, 42 -230, 54 -100, 36 20"), FUR),
    fill(blob("-16 -20, -28 -110, -20 -215, 2 -262, 22 -210, 28 -110, 16 -20"), PINK),
  ]
  if (!fold) return place(at, ...long)
  // The tip hinges at y -150, 26 below the top of the stump, so the two overlap and no gap opens
  // as it swings. Its fold adds to the turn of the whole ear: the shy hare's 18 and 116 make 134
  // degrees from upright, so that tip points downwards.
  const tip = place(
    { y: -150, turn: fold },
    rimmed(RIM, blob("-48 6, -46 -70, 0 -160, 46 -70, 48 6, 0 26"), FUR, fill(oval(-30, -40, 30, 80), SHADE, 0.5)),
  )
  return place(
    at,
    rimmed(RIM, blob("-36 20, -52 -80, -46 -150, 0 -176, 46 -150, 52 -80, 36 20"), FUR),
    fill(blob("-16 -20, -26 -90, 0 -150, 26 -90, 16 -20"), PINK),
    tip,
  )
}

export type Mood = "proud" | "racing" | "asleep" | "shocked" | "shy"

/**
 * The tilt is about the brow's own middle, so x and y keep their meaning at each angle. Racing and
 * shy use the same 20 degrees with opposite signs.
 */
const brow = (x: number, y: number, turn: number) =>
  pivot(x, y, turn, ink(`${x - 30} ${y + 4} 3, ${x} ${y - 6} 10, ${x + 30} ${y + 4} 3`, RIM))

const wide = (x: number, y: number) =>
  rimmed(RIM, oval(x, y, 37, 44), "#ffffff") + fill(oval(x, y + 2, 12, 14), DARK) + fill(oval(x + 4, y - 3, 4), "#fff")

/** Lids half down: it has seen slower runners. */
const smug = (x: number, y: number) =>
  bead(x, y, 25) +
  fill(blob(`${x - 33} ${y - 34}!, ${x + 33} ${y - 34}!, ${x + 33} ${y - 8}!, ${x - 33} ${y - 4}!`), FUR) +
  ink(`${x - 34} ${y - 3} 4, ${x} ${y - 8} 9, ${x + 34} ${y - 9} 4`, DARK)

/**
 * Both eyes sit right of the middle of the skull, at about -34 and 88, which is what turns the
 * face to the right. A new mood needs an entry here and in MOUTHS.
 */
const EYES: Record<Mood, () => string> = {
  proud: () => smug(-34, -8) + smug(88, -8) + brow(-38, -62, -6) + brow(92, -74, -14),
  racing: () => bead(-30, -8, 24) + bead(90, -8, 24) + brow(-32, -54, 20) + brow(92, -54, -20),
  asleep: () => shut(-36, -4, false, 30) + shut(88, -4, false, 30),
  shocked: () => wide(-36, -20) + wide(90, -20) + brow(-42, -92, -16) + brow(96, -92, 16),
  shy: () => bead(-38, 6, 22) + bead(78, 6, 22) + brow(-42, -42, -20) + brow(84, -42, 20),
}

/**
 * Two teeth 14 wide with a gap of 2: for x 30 they cover 15 to 29 and 31 to 45. Nothing trims them
 * to the mouth, so they have to fit inside it.
 */
const teeth = (x: number, y: number) => fill(`M${x - 15} ${y}h14v20h-14ZM${x + 1} ${y}h14v20h-14Z`, "#fff")

const MOUTHS: Record<Mood, () => string> = {
  proud: () => fill(blob("-16 56!, 30 66, 84 46!, 66 92, 28 102, -2 84"), "#a23c3c") + teeth(34, 62),
  racing: () => fill(blob("-4 58!, 30 64, 66 56!, 56 98, 28 108, 4 94"), "#a23c3c") + teeth(30, 62),
  asleep: () => fill(oval(30, 76, 14, 17), "#a23c3c"),
  shocked: () => fill(oval(30, 86, 25, 33), "#a23c3c") + fill(oval(30, 104, 16, 12), "#f08a86"),
  shy: () => ink("2 76 3, 14 68 8, 28 74 8, 42 68 8, 54 76 3", DARK),
}

function head(at: Placing, mood: Mood): string {
  const skull = blob("0 -140, 96 -116, 146 -34, 146 50, 84 112, 10 126, -70 114, -138 56, -142 -30, -92 -114")
  // The second cheek is narrower than the first, being on the side that is turned away: 32 gives
  // widths of 32 and 19.2, and shy gives 46 and 27.6.
  const red = mood === "shy" ? 46 : 32
  return place(
    at,
    rimmed(RIM, skull, FUR, dry(16, ink("-150 -40 40, -130 80 60, 0 146 50", SHADE, 0.7))),
    ink("-24 -136 16, -4 -176 9, 16 -190 2", FUR) + ink("4 -136 16, 34 -166 9, 60 -168 2", FUR),
    blush(-88, 48, red, red * 0.7),
    blush(114, 46, red * 0.6, red * 0.6),
    EYES[mood](),
    MOUTHS[mood](),
    fill(blob("10 26, 30 20, 50 26, 32 48"), "#ea7d86"),
  )
}

export type HarePose = {
  mood: Mood
  head: Placing
  ears: [far: Ear, near: Ear]
  body: Placing
  /** Strokes from the body outwards. */
  behind: string[]
  /**
   * Painted after the head, so these limbs may cross the chest or the face. Those in behind start
   * inside the torso, which then hides the joint.
   */
  before: string[]
  feet: Placing[]
  tail: Placing
  under?: string
}

/**
 * The sole lies close to y 0 and the toes reach to the right, so a foot placed at y 0 stands on
 * the ground.
 */
const paw = (at: Placing) => place(at, rimmed(RIM, blob("-44 -8, -30 -42, 40 -44, 92 -26, 96 -4, 60 2, -30 4"), FUR))
const fur = (line: string) => limb(RIM, line, FUR)

export function hare({ mood, head: at, ears, body, behind, before, feet, tail, under = "" }: HarePose): string {
  const torso = blob("-74 -290, 0 -310, 74 -290, 108 -180, 122 -70, 84 10, 0 30, -84 10, -122 -70, -108 -180")
  // The vest is cut wider than the torso, 150 against 122 to each side, and is therefore handed to
  // rimmed along with the torso. Painted by itself it would stick out at the sides and shoulders.
  const vest = [
    fill(blob("-140 -330!, 140 -330!, 150 -70!, 0 -56, -150 -70!"), VEST),
    dry(12, ink("-118 -280 40, -120 -60 50", DEEP, 0.6)),
    ink("-140 -120 17, 0 -104 17, 140 -120 17", "#fff3dc"),
  ]
  // Later parts cover earlier ones. The ears come before the head so that the skull hides their
  // roots, and tail and paws come before the torso for the same reason.
  return sticker(
    under,
    ...behind.map(fur),
    place(tail, rimmed(RIM, oval(0, 0, 46, 42), FUR, dry(8, fill(oval(-10, 18, 36, 20), SHADE, 0.8)))),
    ...feet.map(paw),
    ...ears.map(ear),
    place(body, rimmed(RIM, torso, FUR, ...vest)),
    head(at, mood),
    ...before.map(fur),
  )
}

/** A heap that holds the sleeper's head. */
export function hay(): string {
  // Lies flat on y 0 and reaches further right than left, from -300 to 560, because the sleeper's
  // head is at x 226.
  const heap = blob("-300 0!, -240 -56, -60 -76, 90 -130, 260 -150, 420 -140, 520 -70, 560 0!")
  const straws = times(44, () => {
    const [x, y, lean] = [between(-270, 500), between(-120, 0), between(-40, 40)]
    return ink(`${x} ${y} 7, ${x + lean} ${y - 26} 3`, oneOf(["#f6dd8c", "#b98f3c", "#dcb658"]))
  })
  return rimmed("#a57c34", heap, "#e6c468", straws)
}
