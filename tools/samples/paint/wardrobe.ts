// Hair and clothes for the people of figure.ts, as worn about 1900. A film adds its own beside its pictures.
import { between, blob, dry, fill, form, ink, leaf, oval, place, puff, times } from "./brush.ts"
import type { Cloth } from "./figure.ts"

/**
 * Each curl is a five-lobed puff with one line of shine. The line is drawn for a radius of 30 and
 * sized by r / 30, so a curl of radius 18 takes it at 0.6; the random turn keeps the curls from
 * looking alike.
 */
export function curls(hair: string, shine: string) {
  const curl = ([x, y, r]: number[]) =>
    fill(puff(x, y, r, r, 5), hair) +
    place(
      { x, y, turn: between(0, 360), size: r / 30 },
      ink("-17 8 1, -13 -12 5, 8 -16 6, 16 2 4, 3 10 3, -3 0 1", shine, 0.85),
    )
  // biome-ignore format: x, y and radius of each curl
  const [back, front] = [
    [[-92, 48, 30], [-64, 74, 26], [-108, 2, 33], [86, -34, 26], [92, 4, 18]],
    [[-98, -46, 34], [-70, -88, 35], [-22, -108, 35], [28, -104, 33], [66, -76, 30], [24, -66, 27], [-22, -62, 29], [-62, -34, 26]],
  ]
  // The oval comes first and lies under the front curls, so that no gap shows between them. Back
  // and front are returned apart, so that a head can be painted between the two.
  return { back: back.map(curl).join(""), front: fill(oval(-22, -72, 84, 44), hair) + front.map(curl).join("") }
}

/**
 * In the front outline the corner at (-18, -68), where two curves of the hairline meet, makes the
 * parting. The ink strokes run from width 1 to 6 or 8 and back to 1, which gives the shine its
 * pointed ends.
 */
export const parted = (hair: string, shine: string) => ({
  back: fill(oval(-30, -10, 72, 78), hair),
  front: form(
    blob(
      "-56 18!, -72 -6!, -92 14!, -104 -40, -78 -96, -20 -120, 44 -122, 92 -98, 104 -62!, 76 -46, 30 -50, -18 -68!, -44 -40, -46 -10",
    ),
    hair,
    ink("-14 -82 1, 24 -100 8, 74 -88 1", shine),
    ink("4 -72 1, 44 -78 6, 84 -68 1", shine),
    ink("-36 -86 1, -68 -72 6, -86 -36 1", shine),
  ),
})

/** Long hair, swept back from the face; a bun or a fall of hair goes behind it. */
export const swept = (hair: string, shine: string) => ({
  back: fill(oval(-22, -8, 96, 92), hair),
  front: form(
    blob(
      "-58 10!, -84 4!, -104 26, -116 -30, -88 -94, -20 -124, 54 -112, 98 -64, 94 -8!, 74 -46, 34 -74!, 2 -50, -40 -30",
    ),
    hair,
    times(4, i =>
      ink(
        `${26 - i * 8} ${-80 - i * 9} 1, ${-34 - i * 10} ${-48 - i * 17} 6, ${-86 - i * 7} ${-8 - i * 12} 1`,
        shine,
        0.8,
      ),
    ),
    ink("42 -86 1, 72 -72 6, 90 -34 1", shine, 0.8),
  ),
})

/**
 * Adds a bun to `swept` and leaves the front as it is. The three strokes are nested arcs: their
 * middles lie at y -160, -145 and -130, and each is shorter than the one before.
 */
export function pinned(hair: string, shine: string) {
  const { back, front } = swept(hair, shine)
  const coil = times(3, i =>
    ink(`${-100 + i * 12} -112 1, ${-66 + i * 6} ${-160 + i * 15} 6, ${-14 - i * 6} ${-140 + i * 8} 1`, shine, 0.8),
  )
  // The bun is painted before the swept back hair, which covers its foot: the bun reaches down to
  // y -76, the hair up to y -100.
  return { back: form(oval(-56, -124, 58, 48), hair, coil) + back, front }
}

/**
 * Both shapes start from the same waist, x -62 to 66 at y 250, so one bodice fits either. Seated,
 * the outline swings out to the knees and ends at y 640; standing, it falls to about 850. The
 * folds fan out from the waist: in the standing skirt they start 22 apart and end 72 apart.
 */
function skirt([colour, shadow, light]: Cloth, seated: boolean): string {
  if (seated) {
    return form(
      blob("-62 250!, 66 250!, 170 300, 262 350, 292 460, 312 640!, 110 660, -84 640!, -112 460, -104 340"),
      colour,
      dry(14, ink("40 290 30, 220 345 50, 262 440 24", light, 0.8), ink("-90 440 60, 60 560 120", shadow, 0.8)),
      times(5, i =>
        ink(`${-30 + i * 24} ${330 - i * 8} 1, ${10 + i * 54} ${450 - i * 14} 8, ${i * 66} 640 3`, shadow, 0.7),
      ),
    )
  }
  return form(
    blob("-62 250!, 66 250!, 128 400, 178 640, 196 850!, 0 872, -216 850!, -190 620, -136 390"),
    colour,
    dry(14, ink("-60 280 30, -140 520 60, -170 850 70", light, 0.9)),
    times(5, i => ink(`${-40 + i * 22} 290 1, ${-84 + i * 48} 520 9, ${-130 + i * 72} 850 3`, shadow, 0.7)),
  )
}

/** A buttoned bodice with a collar and a sash in `trim`, over a long skirt. */
export function dress([colour, shadow, light]: Cloth, below: Cloth, trim: string, seated: boolean): string {
  // Later marks cover earlier ones. The bodice ends at y 276 and so hides the skirt's top edge at
  // 250. The buttons follow the curve of the chest, at x 44, 47, 48 and 47. Of the sash's two
  // leaves, one points up to the left and one down, as y grows downward; the band goes over both
  // of their roots.
  return [
    skirt(below, seated),
    form(
      blob("-28 -8!, 20 12!, 40 -6!, 72 40, 96 130, 78 210, 64 276!, -62 276!, -80 170, -92 70, -72 18"),
      colour,
      dry(11, ink("-84 30 30, -88 140 30, -66 270 20", light, 0.8), ink("90 90 40, 70 270 60", shadow, 0.8)),
      times(4, i => fill(oval(44 + i * 4 - i * i, 72 + i * 42, 5), trim)),
    ),
    fill(leaf(-60, 268, 70, 200, 36), trim),
    fill(leaf(-60, 272, 130, 112, 26), trim),
    ink("-56 268 24, 0 276 26, 58 270 24", trim),
    fill(blob("22 14!, -4 50, -44 40, -56 8, -32 -16!, -8 4"), trim),
    fill(blob("22 14!, 36 -12!, 60 12, 52 42"), trim),
    fill(oval(23, 20, 8), "#d9a441"),
  ].join("")
}

/**
 * Two white points that reach down to y 44 and 38. `coat` and `waistcoat` add them last, so that
 * they cover the top of the necktie, which starts at y 16.
 */
const collar = () =>
  fill(blob("-26 -26!, 32 16!, 2 44!, -30 4!"), "#fff7e6") + fill(blob("44 -22!, 34 16!, 58 38!, 58 0!"), "#fff7e6")
const necktie = (colour: string) => fill(blob("24 16!, 44 16!, 54 90!, 44 124!, 26 92!"), colour)

/** An overcoat down to the knees, open over a waistcoat. */
export function coat([colour, shadow, light]: Cloth, vest: string, tie: string): string {
  // Painted from the inside outward: waistcoat, shirt front, tie, buttons, then the lapels over
  // the edges of them all. The buttons start at y 160, below the point of the shirt at 128, and
  // end at 274, above the waistcoat's lower edge.
  const marks = [
    dry(13, ink("-122 30 30, -136 300 34, -150 620 40", light, 0.85), ink("120 120 60, 110 600 110", shadow, 0.85)),
    fill(blob("-22 -14!, 52 -14!, 84 150, 84 330!, 50 300!, 14 330!, 0 150"), vest),
    fill(blob("-22 -14!, 52 -14!, 44 128!"), "#f6e9d2"),
    necktie(tie),
    times(4, i => fill(oval(48, 160 + i * 38, 5), "#5b3a22")),
    fill(blob("-40 -20!, -18 -12!, 18 210!, -56 88!, -34 66!, -62 48!"), shadow),
    fill(blob("50 -14!, 92 40!, 80 66!, 100 86!, 80 200!"), shadow),
    ink("16 210 3, 14 400 6, 20 620 4", shadow),
  ]
  // The hem is straight because both of its ends, (140, 620) and (-150, 620), are corners.
  const outline = "-36 -16!, 40 -10!, 104 34, 124 160, 122 340, 140 620!, -150 620!, -128 340, -132 150, -112 34"
  return form(blob(outline), colour, ...marks) + collar()
}

/** A waistcoat over a shirt. Its watch pocket is at (-12, 176). */
export function waistcoat([colour, shadow, light]: Cloth, tie: string): string {
  // The neckline's corner at (46, 130) meets the tip of the shirt, and the front edge runs from
  // there to (48, 306). The last stroke is the edge of the watch pocket; if it moves, the place
  // given above has to move with it.
  const marks = [
    dry(12, ink("-100 40 30, -100 300 34", light, 0.8), ink("112 110 44, 96 310 60", shadow, 0.8)),
    fill(blob("-30 -18!, 56 -18!, 46 128!"), "#f6e9d2"),
    necktie(tie),
    ink("-30 -14 4, 46 130 5!, 56 -10 4", shadow),
    ink("46 130 3, 48 306 4", shadow),
    times(4, i => fill(oval(58, 150 + i * 42, 6), "#5b3a22")),
    ink("-44 172 7, 18 178 7", shadow),
  ]
  // The lower edge has two points, at y 336 and 340, and the notch between them at (48, 306) is
  // where the front edge ends.
  const outline = "-36 -16!, 40 -10!, 94 30, 112 150, 104 300!, 72 336!, 48 306!, 16 340!, -104 304!, -114 150, -100 30"
  return form(blob(outline), colour, ...marks) + collar()
}
