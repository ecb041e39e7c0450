// Those who came to watch: small in the picture, so each is a shape, a face and two raised arms.
import { blob, dry, fill, ink, leaf, oval, place, times } from "../../paint/brush.ts"
import { bead, blush, DARK, limb, rimmed, sticker } from "./body.ts"

/**
 * Draws five spectators, each as one finished sticker with its feet at y 0 and its body at
 * negative y. The four furry ones pass a coat to the same arms and trunk and end with the same
 * face; the owl has its own body and shares only the basic shapes. Marks are listed from back to
 * front, so that each part hides the root of the one behind it: arms go under the trunk, ears
 * under the head, and the face on top.
 */
type Coat = { fur: string; rim: string; belly: string }

/**
 * Hangs down from y: 52 wide and 37 deep at size 1, with the tongue inside its lower half.
 */
const smile = (x: number, y: number, size = 1) =>
  place(
    { x, y, size },
    fill(blob("-26 0!, 0 7, 26 0!, 16 30, 0 37, -16 30"), "#a23c3c"),
    fill(oval(0, 27, 11, 7), "#f08a86"),
  )

/**
 * The width is half the real one: 190 gives a body 380 across, with feet centred at -95 and 95.
 * The feet come first, so the body covers their upper part.
 */
function trunk({ fur, rim, belly }: Coat, width: number, height: number): string {
  const shape = blob(
    `${-width * 0.6} ${-height}, 0 ${-height - 20}, ${width * 0.6} ${-height}, ${width} ${-height * 0.4}, ${width * 0.8} -24, 0 -6, ${-width * 0.8} -24, ${-width} ${-height * 0.4}`,
  )
  return (
    rimmed(rim, oval(-width * 0.5, -16, 62, 32), fur) +
    rimmed(rim, oval(width * 0.5, -16, 62, 32), fur) +
    rimmed(rim, shape, fur, fill(oval(0, -height * 0.42, width * 0.62, height * 0.42), belly))
  )
}

/**
 * The elbow goes 0.7 of the way out but only 0.3 of the way up, so the arm bends upwards. For the
 * bear the right arm runs from (120, -350) by (184, -395) to (212, -500).
 */
const cheer = ({ fur, rim }: Coat, x: number, y: number, reach: number, up: number) =>
  limb(rim, `${-x} ${y} 66, ${-x - reach * 0.7} ${y - up * 0.3} 60, ${-x - reach} ${y - up} 62`, fur) +
  limb(rim, `${x} ${y} 66, ${x + reach * 0.7} ${y - up * 0.3} 60, ${x + reach} ${y - up} 62`, fur)

/**
 * The eyes lie at y, each "apart" from the middle, and the rest is measured from them. It returns
 * a list, which callers spread at the end of their marks.
 */
const face = (y: number, apart: number, nose: string) => [
  bead(-apart, y),
  bead(apart, y),
  blush(-apart * 1.65, y + 42),
  blush(apart * 1.65, y + 42),
  fill(oval(0, y + 28, 22, 15), nose),
  smile(0, y + 50),
]

const BEAR = { fur: "#a87550", rim: "#68432c", belly: "#e3bb8c" }
export function bear(): string {
  const ear = (x: number) => rimmed(BEAR.rim, oval(x, -690, 52), BEAR.fur, fill(oval(x, -682, 28), BEAR.belly))
  // The head reaches down to -400 and the trunk up to -420, so they overlap and no neck is needed.
  return sticker(
    cheer(BEAR, 120, -350, 92, 150),
    trunk(BEAR, 190, 400),
    ear(-124),
    ear(124),
    rimmed(
      BEAR.rim,
      oval(0, -560, 186, 160),
      BEAR.fur,
      dry(16, ink("-180 -520 30, -60 -410 60, 120 -420 40", "#7d5238", 0.6)),
    ),
    fill(oval(0, -512, 84, 64), BEAR.belly),
    ...face(-580, 72, DARK),
  )
}

const DEER = { fur: "#d69a5f", rim: "#8a5730", belly: "#fbe6c6" }
export function deer(): string {
  // Drawn for the right side; flip mirrors it for the left, and x changes sign to match.
  const antler = (flip: boolean) =>
    place(
      { x: flip ? -62 : 62, y: -640, flip },
      ink("0 0 26, 44 -60 20, 40 -126 8", "#8a5f3e"),
      ink("34 -50 18, 92 -76 14, 108 -116 6", "#8a5f3e"),
    )
  const ear = (flip: boolean) =>
    place(
      { x: flip ? -118 : 118, y: -590, flip },
      rimmed(DEER.rim, leaf(0, 0, 160, -16, 84), DEER.fur),
      fill(leaf(24, -4, 104, -16, 44), "#f3b6a4"),
    )
  const spots = [
    [-120, -300],
    [-140, -220],
    [124, -310],
    [144, -230],
    [-100, -150],
    [112, -150],
  ]
  // The spots must follow the trunk, which would otherwise cover them.
  return sticker(
    cheer(DEER, 104, -330, 170, 130),
    trunk(DEER, 170, 390),
    ...spots.map(([x, y]) => fill(oval(x, y, 13), "#fff3dc")),
    antler(true),
    antler(false),
    ear(true),
    ear(false),
    rimmed(DEER.rim, blob("0 -690, 110 -650, 136 -550, 86 -440, 0 -400, -86 -440, -136 -550, -110 -650"), DEER.fur),
    fill(oval(0, -468, 72, 56), DEER.belly),
    ...face(-556, 66, DARK),
  )
}

const QUILLS = ["#7c5c48", "#96705a", "#5f4638"]
const HEDGEHOG = { fur: "#f3d6ae", rim: "#9a7350", belly: "#fff1d8" }
export function hedgehog(): string {
  const ring = (count: number, rx: number, ry: number, row: number) =>
    times(count, i => {
      // From 0.92 to 2.08 PI, a fan over the top that dips slightly below level at both ends.
      // Dividing by count - 1 puts a quill on each end, so count must be at least 2.
      const angle = Math.PI * (0.92 + (1.16 * i) / (count - 1))
      const [x, y] = [Math.cos(angle) * rx, -300 + Math.sin(angle) * ry]
      // Each quill points outwards along its angle; row shifts the colours from ring to ring.
      return fill(leaf(x, y, 120, (angle * 180) / Math.PI, 52, 0), QUILLS[(i + row) % 3])
    })
  // Two rings lie behind the body. The third comes after the trunk and before the head, which
  // hides its roots.
  return sticker(
    ring(17, 168, 250, 0),
    ring(15, 140, 205, 1),
    fill(oval(0, -280, 188, 240), QUILLS[0]),
    cheer(HEDGEHOG, 120, -190, 90, 110),
    trunk(HEDGEHOG, 150, 210),
    ring(13, 120, 160, 2),
    rimmed(HEDGEHOG.rim, oval(0, -300, 158, 132), HEDGEHOG.fur),
    ...face(-318, 62, DARK),
  )
}

const SQUIRREL = { fur: "#d9783a", rim: "#8c4318", belly: "#fde3c0" }
export function squirrel(): string {
  const tail = blob(
    "90 -40, 250 -30, 366 -130, 390 -300, 336 -470, 210 -546, 126 -500, 100 -420, 170 -400, 200 -330, 180 -220, 100 -150",
  )
  const ear = (flip: boolean) =>
    place({ x: flip ? -84 : 84, y: -520, flip }, rimmed(SQUIRREL.rim, blob("-40 10!, 10 -110, 44 10!"), SQUIRREL.fur))
  // The tail lies wholly to the right and comes first, so the trunk covers its root. The two pale
  // cheeks overlap by 12 and read as one muzzle.
  return sticker(
    rimmed(SQUIRREL.rim, tail, SQUIRREL.fur, dry(14, ink("250 -80 30, 300 -280 40, 220 -480 30", "#f7b27a", 0.9))),
    cheer(SQUIRREL, 90, -230, 100, 110),
    trunk(SQUIRREL, 134, 280),
    ear(true),
    ear(false),
    rimmed(SQUIRREL.rim, oval(0, -420, 150, 128), SQUIRREL.fur),
    fill(oval(-56, -372, 62, 50), SQUIRREL.belly),
    fill(oval(56, -372, 62, 50), SQUIRREL.belly),
    ...face(-436, 60, DARK),
  )
}

/** The starter, with its flag. */
export function owl(): string {
  const [coat, rim, pale] = ["#9a7656", "#5c4230", "#f4e0bf"]
  const feathers = times(12, i => {
    // Three rows of four, centred on x 0: i 6 gives column 0.5 and row 1, so x 29.
    const [column, row] = [(i % 4) - 1.5, Math.floor(i / 4)]
    return ink(
      `${column * 58 - 22} ${-290 + row * 66} 4, ${column * 58} ${-270 + row * 66} 10, ${column * 58 + 22} ${-290 + row * 66} 4`,
      "#c39a6c",
    )
  })
  const eye = (x: number) =>
    rimmed("#c39a6c", oval(x, -500, 78), "#fff6e2") + fill(oval(x, -500, 46), "#f3b13c") + bead(x, -500, 27)
  const tuft = (flip: boolean) =>
    place({ x: flip ? -110 : 110, y: -580, flip }, rimmed(rim, blob("-70 10!, 66 -96!, 54 40!"), coat))
  const flag = [
    limb("#5c3c22", "-262 -180 15, -282 -470 15, -304 -770 13", "#8f6238"),
    rimmed(
      "#447a2a",
      blob("-300 -764!, -190 -752, -90 -770!, -76 -660!, -180 -640, -290 -650!"),
      "#7cc043",
      ink("-290 -690 12, -180 -676 12, -80 -700 12", "#d8f0a8", 0.9),
    ),
  ]
  // The flag comes first and the left wing last, so the wing crosses the pole and seems to hold
  // it.
  return sticker(
    ...flag,
    rimmed("#b3702a", oval(-66, -14, 56, 24), "#f0a23a"),
    rimmed("#b3702a", oval(66, -14, 56, 24), "#f0a23a"),
    tuft(true),
    tuft(false),
    rimmed(
      rim,
      blob("0 -630, 140 -600, 206 -480, 212 -250, 150 -60, 0 -14, -150 -60, -212 -250, -206 -480, -140 -600"),
      coat,
      fill(oval(0, -190, 146, 190), pale),
      feathers,
    ),
    eye(-82),
    eye(82),
    rimmed("#b3702a", blob("-26 -462!, 26 -462!, 0 -400!"), "#f0a23a"),
    rimmed(rim, blob("170 -400, 236 -300, 232 -130, 176 -60!, 140 -200"), "#85634a"),
    rimmed(rim, blob("-160 -390, -110 -300, -170 -180, -270 -200, -310 -270, -230 -330"), "#85634a"),
  )
}
