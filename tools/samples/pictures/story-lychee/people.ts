// The clerk, the lady, those who ride, and the fruit, each written once.
import { between, blob, dry, fill, form, ink, leaf, oval, type Placing, place, times } from "../../paint/brush.ts"
import type { Cloth, Person } from "../../paint/figure.ts"
import { gouache } from "../../paint/landscape.ts"

/**
 * Shared by the heads, brows and beard below. `rider` writes the same colour out by itself, so a
 * change here doesn't reach him.
 */
const HAIR = "#241a1c"

/** A robe with a round collar, belted. */
const robe = ([colour, shadow, light]: Cloth, belt: string) =>
  form(
    blob(
      "-34 -18!, 40 -14!, 104 28, 124 150, 106 262, 150 520, 176 780!, -180 780!, -150 520, -108 262, -126 150, -110 28",
    ),
    colour,
    dry(
      14,
      ink("-104 50 32, -108 260 34, -150 760 50", light, 0.8),
      ink("118 120 50, 104 260 60, 160 760 90", shadow, 0.85),
    ),
    ink("-34 -10 14, 8 16 16, 44 -8 14", "#f2e6cc"),
    ink("30 300 3, 44 520 9, 56 770 4", shadow, 0.7),
    ink("-30 300 3, -50 520 9, -70 770 4", shadow, 0.6),
  ) +
  ink("-106 264 26, 0 274 28, 106 264 26", belt) +
  fill(oval(8, 274, 14, 12), "#d8b05a")

/**
 * The head is drawn in two layers, `back` for what lies behind the face and `front` for what lies
 * over it. In front, the hair goes first and the cap over it; the hair reaches down to y 14 and
 * the cap only to about -42, so a strip of hair shows below the brim.
 */
const capped = (cap: string) => ({
  back: fill(oval(-24, -14, 82, 80), HAIR) + ink("-92 -60 18, -140 -30 10, -150 20 6", cap),
  front:
    fill(blob("-54 14!, -78 6, -98 -44!, 88 -52!, 60 -58, 10 -66, -36 -50"), HAIR) +
    form(
      blob("-98 -42!, -92 -104, -64 -126!, -50 -176, 0 -186, 42 -168, 56 -122!, 86 -96, 90 -48!, 0 -70"),
      cap,
      ink("-60 -124 4, 0 -132 6, 54 -120 4", "#6a5c62", 0.8),
    ),
})

/**
 * Two strokes part from x 28 and 32 for the moustache, and a tuft hangs from y 86 to 118. They
 * centre near x 30 and not 0, because the face is turned to one side.
 */
const BEARD =
  ink("28 52 3, 10 58 6, -2 72 1", HAIR) +
  ink("32 52 3, 48 57 6, 60 70 1", HAIR) +
  fill(blob("20 86!, 38 86!, 32 118!"), HAIR)

/**
 * The same cloth goes to the robe and the sleeves, so they can't drift apart in colour. `cap`
 * matters only as long as `hair` isn't replaced, as `GRAFTER` does.
 */
const official = (cloth: Cloth, cap = "#2a2226"): Person => ({
  skin: "#f0c49c",
  tan: "#cb9068",
  lips: "#9a4a3c",
  blush: 0.35,
  brows: HAIR,
  hair() {
    const { back, front } = capped(cap)
    // The beard is joined on after the cap layer, so it is painted last. `EXILE` builds his head
    // the same way.
    return { back, front: front + BEARD }
  },
  // `robe` takes the cloth as colour, shadow, light, in that order; swapping the last two would
  // turn the folds inside out.
  clothes: () => robe(cloth, "#5a3a28"),
  sleeves: cloth,
  arm: 84,
  cuff: "#f2e6cc",
})
export const CLERK = official(["#4f8078", "#30544e", "#86b4a8"])
/**
 * The spread comes first, so that the `hair` below replaces the one from `official`. Skin, cuffs
 * and arm stay those of the clerk.
 */
export const GRAFTER: Person = {
  ...official(["#8a6a48", "#5c4430", "#bc9a70"]),
  // Without a cap the hair closes over the skull, with a knot on top and a red band painted across
  // it. `BEARD` isn't added here, which lets `EXILE` add it once.
  hair: () => ({
    back: fill(oval(-24, -14, 82, 80), HAIR),
    front:
      fill(
        blob("-54 14!, -80 4, -100 -46, -76 -100, -20 -124, 46 -118, 92 -80, 88 -46!, 40 -66, -10 -66, -42 -36!"),
        HAIR,
      ) +
      fill(oval(-20, -134, 26, 22), HAIR) +
      ink("-96 -50 13, -10 -86 14, 88 -56 13", "#c8323c"),
  }),
}

/** The clerk without his cap and his green robe. */
export const EXILE: Person = {
  ...GRAFTER,
  hair() {
    // It asks `GRAFTER` by name: the method replaces the one that came with the spread, so calling
    // its own `hair` would never end. The brown robe comes along with that spread.
    const { back, front } = GRAFTER.hair()
    return { back, front: front + BEARD }
  },
}

/**
 * The robe's three colours are written twice, in `clothes` and in `sleeves`, and must be changed
 * in both places.
 */
export const LADY: Person = {
  skin: "#fbe0c8",
  tan: "#e0a88c",
  lips: "#c2323c",
  blush: 0.9,
  brows: HAIR,
  lashes: true,
  // The four flowers form a shallow arch. `Math.abs(i - 1.5) * 14` gives 21, 7, 7, 21, so the
  // outer two sit at y -165 and the inner two at -179; x runs -70, -22, 26, 74. The remainder of
  // `i` alternates red and pink, and the jewel on the brow comes last.
  hair: () => ({
    back: fill(oval(-20, -14, 98, 92), HAIR),
    front:
      fill(blob("-150 -90, -120 -170, -40 -210, 40 -206, 110 -160, 130 -90, 70 -110, -80 -110"), HAIR) +
      form(
        blob(
          "-56 20!, -86 10, -112 -36, -90 -96, -20 -128, 50 -122, 100 -78, 100 -24!, 76 -54, 30 -76, -8 -62, -44 -26!",
        ),
        HAIR,
        ink("-70 -80 1, -10 -108 7, 60 -96 1", "#6a5458"),
      ) +
      times(
        4,
        i =>
          fill(oval(-70 + i * 48, -186 + Math.abs(i - 1.5) * 14, 17), ["#e8586a", "#f2a0a8"][i % 2]) +
          fill(oval(-70 + i * 48, -186 + Math.abs(i - 1.5) * 14, 6), "#e8b65c"),
      ) +
      ink("104 -130 5, 150 -120 4, 156 -60 3", "#e8b65c") +
      fill(oval(26, -30, 5, 9), "#c2323c"),
  }),
  // The pale scarf is two strokes joined on after the robe, one down each side, so they lie over
  // its folds. Their 0.85 opacity lets a little of the cloth through.
  clothes: () =>
    robe(["#d8607a", "#a23c58", "#f4a0a8"], "#e8b65c") +
    ink("-110 30 40, -130 200 34, -110 420 26", "#e8d8a8", 0.85) +
    ink("104 30 38, 130 210 32, 112 420 24", "#e8d8a8", 0.85),
  sleeves: ["#d8607a", "#a23c58", "#f4a0a8"],
  arm: 72,
  cuff: "#f4e6c8",
}

/** At full gallop to the right, about 520 wide and standing on the origin, with its rider. */
export function rider(at: Placing, coat = "#7a4a30", cloth = "#b8404a", hasLoad = true): string {
  // The far legs, the tail and the mane share this darker tone, whatever `coat` is, which sets
  // them off from the body. A very dark coat would lose that difference.
  const dark = "#3c2418"
  const leg = (points: string, colour: string) => ink(points, colour)
  // The order gives the depth: two dark legs and the tail, then the body, then two legs in the
  // colour of the coat, then saddle, rider and baskets. Moving the first pair behind the body in
  // this list would put all four legs on the near side. Without a load the spread adds an empty
  // list, and nothing is drawn behind the saddle.
  return place(
    at,
    gouache(
      leg("-130 -190 48, -190 -120 22, -260 -90 14, -290 -40 13", dark),
      leg("110 -190 40, 190 -150 20, 250 -110 14, 290 -60 13", dark),
      ink("-176 -240 14, -240 -250 26, -300 -210 14, -330 -170 3", dark),
      form(
        blob(
          "-186 -240, -150 -280, -60 -272, 40 -274, 110 -290, 160 -350, 206 -402, 232 -424!, 244 -396, 290 -360, 318 -330, 308 -306, 262 -312, 232 -306, 204 -250, 164 -200, 60 -166, -60 -164, -150 -180",
        ),
        coat,
        dry(
          11,
          ink("-150 -262 22, 0 -262 26, 150 -320 22", "#c08a5c", 0.7),
          ink("-120 -180 30, 60 -176 34, 180 -220 22", dark, 0.8),
        ),
      ),
      ink("150 -330 10, 196 -396 22, 226 -418 8", dark),
      fill(oval(262, -356, 6), "#120c0a"),
      ink("300 -324 5, 244 -344 5!, 120 -270 4", "#c8a04c"),
      leg("-90 -186 46, -60 -110 22, -130 -70 15, -160 -16 13", coat),
      leg("80 -190 42, 150 -120 20, 130 -60 14, 176 -20 13", coat),
      fill(blob("-60 -284!, 40 -286!, 50 -214!, -60 -212!"), "#3f6a6a"),
      ink("-60 -216 8, 50 -218 8", "#e8b65c"),
      ink("6 -300 52, 36 -230 34, 10 -176 24", "#4a3a34"),
      ink("8 -176 22, 34 -168 16", "#221816"),
      form(
        blob("-40 -300!, -34 -400, 10 -440, 60 -430, 70 -380, 50 -296!"),
        cloth,
        dry(8, ink("-24 -390 20, -20 -310 20", "#e88a80")),
      ),
      ink("40 -410 30, 96 -360 22, 140 -340 16", cloth),
      fill(oval(146, -338, 12), "#e8b488"),
      fill(oval(50, -466, 32, 36), "#e8b488"),
      fill(blob("14 -470!, 20 -512, 56 -520, 86 -496, 84 -478!, 50 -486"), "#241a1c"),
      ink("18 -480 10, -30 -468 8, -70 -490 3", "#c8323c"),
      fill(oval(64, -468, 4, 6), "#241a1c"),
      ink("54 -482 2, 64 -486 4, 74 -482 2", "#241a1c"),
      ink("62 -446 2, 70 -444 4, 78 -448 2", "#96493c"),
      ...(hasLoad
        ? [
            fill(blob("-70 -420!, -20 -424!, -16 -330!, -76 -326!"), "#9a7040"),
            ink("-74 -394 5, -18 -396 5", "#5a3c20") + ink("-74 -360 5, -18 -362 5", "#5a3c20"),
            times(5, i => fill(oval(-62 + i * 9, -424 - (i % 2) * 8, 9), "#c8323c")),
          ]
        : []),
    ),
  )
}

/** One lychee; `peeled` shows its white flesh. */
export const lychee = (at: Placing, peeled = false) =>
  place(
    at,
    peeled
      ? gouache(
          form(
            oval(0, 0, 50, 52),
            ["#fffdf6", "#e8e2d4"],
            dry(8, ink("20 30 30, 40 0 20", "#c4b8a8", 0.6)),
            fill(oval(-16, -20, 13, 9), "#fff"),
          ),
          form(
            blob("-52 8!, -30 22, 0 14, 30 24, 52 6!, 46 40, 0 58, -46 40"),
            "#c8323c",
            times(9, i => fill(oval(-40 + i * 10, 34 + (i % 2) * 8, 4), "#8a1c28")),
          ),
        )
      : gouache(
          form(
            oval(0, 0, 50, 52),
            ["#e0525a", "#b4283a"],
            dry(8, ink("-26 -26 22, -10 -38 18", "#f4a09a", 0.8), ink("26 30 30, 44 4 20", "#7a1426", 0.8)),
            times(34, () =>
              fill(oval(between(-46, 46), between(-46, 46), 4.4), between(0, 1) < 0.5 ? "#8a1c2c" : "#ee7a7a", 0.6),
            ),
          ),
        ),
  )

/** A bunch with leaves, hanging from the origin. */
export const bunch = (at: Placing, count = 7) =>
  place(
    at,
    ink("0 -40 9, 4 40 6, -10 120 4", "#6a4a2c"),
    times(6, i => gouache(fill(leaf(0, 0, 150, -160 + i * 64, 52), ["#3f7a40", "#5c9448", "#2f5c38"][i % 3]))),
    times(count, i =>
      lychee({
        x: [-46, 50, 2, -92, 96, -40, 48][i % 7],
        y: [84, 80, 150, 160, 156, 226, 222][i % 7] + 76 * Math.floor(i / 7),
        size: 0.94,
      }),
    ),
  )
