import { Easing, interpolate } from "remotion"
import latin from "../../public/fonts/noto-sans-latin.woff2"
import chinese from "../../public/fonts/noto-sans-sc-common.woff2"

export const PAPER = "#f5efe4"
export const INK = "#17202e"
export const RED = "#e2512f"
export const FONT = "'Demo Latin', 'Demo Chinese', sans-serif"

/** Every scene takes four beats of the music. */
export const SCENE = 105
/** How long the next scene takes to cover the last one. */
export const WIPE = 26

for (const [name, address] of Object.entries({ "Demo Latin": latin, "Demo Chinese": chinese })) {
  const face = new FontFace(name, `url(${address})`, { weight: "100 900" })
  document.fonts.add(face)
  face.load()
}

/** From 0 to 1 between two frames, quick at first and calm at the end. */
export function ease(frame: number, from: number, to: number): number {
  const easing = Easing.out(Easing.cubic)
  return interpolate(frame, [from, to], [0, 1], { easing, extrapolateLeft: "clamp", extrapolateRight: "clamp" })
}
