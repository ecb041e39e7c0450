// Open country for gouache plates: sky, hills, smoke, and the light over all of it.
import { between, blob, box, dry, fill, form, oneOf, oval, paper, soft, times, wash } from "./brush.ts"

export const gouache = (...marks: string[]) => wash({ waver: 4, rim: 0.6, pool: 0.7, thin: 0.15 }, ...marks)
export const sheet = (...marks: string[]) => paper(0.18, ...marks)
export const shadow = (x: number, y: number, rx: number, ry: number) =>
  soft(14, fill(oval(x, y, rx, ry), "#0d0806", 0.6))
export const dark = (colour: string, opacity: number) => fill(box(0, 0, 1920, 1080), colour, opacity)

const WARM = ["#fff0cc", "#f0c088"]

/** Multiplies the picture with the light of one lamp: warm around it, `far` at the edges. */
export function lampOver(x: number, y: number, far = "#3c3038", reach = 0.62, near = WARM): string {
  const id = `lamp${Math.round(between(0, 1e9))}`
  const stops = `<stop stop-color="${near[0]}"/><stop offset=".35" stop-color="${near[1]}"/><stop offset="1" stop-color="${far}"/>`
  const light = `<radialGradient id="${id}" gradientUnits="userSpaceOnUse" cx="${x}" cy="${y}" r="${1920 * reach}">${stops}</radialGradient>`
  return `${light}<rect width="1920" height="1080" fill="url(#${id})" style="mix-blend-mode:multiply"/>`
}

const AUTUMN = ["#8a4a26", "#b06a2c", "#3c4a30", "#5a5a30", "#6e3a24"]

/** Hills from `left` to `right`, whose ridge runs through the points. */
export const hill = (ridge: string, colours: readonly string[], trees = 0, top = 0, h = 0, leaves = AUTUMN) =>
  gouache(
    form(
      blob(`-60 1120!, ${ridge}, 1980 1120!`),
      colours,
      times(trees, () => {
        const [x, y, s] = [between(0, 1920), between(top, top + h), between(14, 34)]
        return fill(blob(`${x} ${y - s * 1.6}!, ${x + s * 0.7} ${y}, ${x - s * 0.7} ${y}`), oneOf(leaves), 0.75)
      }),
    ),
  )

/** Smoke, in soft grey masses that rise from (x, y). */
export const smoke = (x: number, y: number, dx: number, dy: number, size: number, colour = "#d8cdb8") =>
  soft(
    16,
    ...Array.from({ length: 9 }, (_, i) =>
      fill(
        oval(x + (dx * i) / 8 + between(-20, 20), y + (dy * i) / 8, size * (0.3 + i * 0.1), size * (0.24 + i * 0.08)),
        colour,
        0.6 - i * 0.05,
      ),
    ),
  )

export function sky(colours: readonly string[], horizon: number, cloud: string): string {
  const drift = () =>
    fill(oval(between(0, 1920), between(60, horizon - 120), between(160, 420), between(12, 34)), cloud, 0.3)
  return gouache(fill(box(-20, -20, 1960, horizon + 60), colours)) + dry(14, times(9, drift))
}
