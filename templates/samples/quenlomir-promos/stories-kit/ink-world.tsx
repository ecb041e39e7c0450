// The landscape in ink wash: pale layers that dry with a darker rim, and a dry brush for what is near.
import { HaloDefs } from "./bug.tsx"
import { puffs, ripples, strokesFor, trees } from "./ink-strokes.tsx"
import {
  BANK,
  BANK_EDGE,
  CLOUDS,
  cloudAt,
  FAR,
  grass,
  K,
  layer,
  layerTransform,
  MOON,
  MOON_R,
  NEAR,
  RIVER,
  ridge,
  ridgeLine,
  stars,
  toScreen,
} from "./landscape.tsx"
import { reedGeo } from "./reeds.tsx"
import { Spread } from "./spread.tsx"
import type { State, WorldProps } from "./state.tsx"
import { type Curve, cached, f1, H, line, mix, nz, type Pal, sm, taper, W } from "./tools.tsx"

/**
 * Paints from back to front, so the order of the elements decides what hides what: clouds pass
 * before the moon, and the haze lies on the far ridge but behind the near one. Each group takes
 * its own transform from the one camera in `S`. Nothing is remembered between frames; movement
 * comes from `S.T` and `S.cover`.
 */
export function InkWorld({ S, pal, id }: WorldProps) {
  const { ink, paper, mist } = pal
  const tone = (t: number) => mix(ink, mist, t)
  // The names on the left and the depths on the right must stay in the same order. A camera at `z`
  // 2 enlarges the far ridge 1.34 times and the bank twice, which gives the parallax.
  const [moon, cloud, far, near, river, bank] = [K.moon, K.cloud, K.far, K.near, K.river, K.bank].map(depth =>
    layer(S.cam, depth),
  )
  // Must build the same ids as Washes does, or a fill finds no gradient.
  const url = (name: string) => `url(#${id}-${name})`
  // Falls from 1 under an open sky to 0.1 under full cover, so a tenth of the moon's reflection
  // stays on the water.
  const light = 1 - 0.9 * S.cover

  // Star opacity is rounded to hundredths: 0.537 becomes 5.4 and then 0.54. The moon's disc and
  // seas share one group, so they fade as one picture. The haze is placed in screen coordinates to
  // span the full width wherever the camera looks; only its top and height follow the far layer.
  // Cached elements keep the colours they were made with, so their keys carry the ink.
  return (
    <g>
      <HaloDefs id={id} pal={pal} />
      <Washes pal={pal} id={id} />
      <rect width={W} height={H} fill={ink} />
      <Spread S={S} id={id}>
        <rect width={W} height={H} fill={url("sky")} />
        {stars().map(({ x, y, r, ph }, i) => (
          <circle
            key={i}
            cx={f1(x)}
            cy={f1(y)}
            r={f1(r)}
            fill={paper}
            opacity={f1(10 * (0.5 + 0.3 * nz(0.7 * S.T, ph))) / 10}
          />
        ))}
        <g transform={layerTransform(moon)}>
          <circle cx={MOON.x} cy={MOON.y} r={430} fill={url("shine")} opacity={0.45 + 0.55 * light} />
          <g opacity={1 - sm(0.45, 1, S.cover)}>
            <circle cx={MOON.x} cy={MOON.y} r={MOON_R} fill={url("moon")} />
            <path d={MARIA} fill={mix(paper, mist, 0.5)} opacity={0.32} />
          </g>
        </g>
        <g transform={layerTransform(cloud)}>
          {CLOUDS.map(one => {
            // Puffs are laid out around the origin, and this point carries them into the cloud
            // layer. They arrive with the lit ones last, which puts those on top. `puffs` caches
            // by salt alone, so every cloud needs a salt of its own.
            const [x, y] = cloudAt(one, S.cover, S.T)
            return (
              <g key={one.salt} transform={`translate(${f1(x)} ${f1(y)})`}>
                {puffs(one.w, one.h, one.salt).map(({ cx, cy, rx, ry, lit }, j) => (
                  <ellipse key={j} {...{ cx, cy, rx, ry }} fill={url(lit ? "lit" : "puff")} />
                ))}
              </g>
            )
          })}
        </g>
        <Ridge L={layerTransform(far)} shape={FAR} fill={url("far")} pal={pal} rim={0.2} />
        <rect y={f1(toScreen(far, [0, 560])[1])} width={W} height={f1(190 * far.s)} fill={url("haze")} />
        <Ridge L={layerTransform(near)} shape={NEAR} fill={url("near")} pal={pal} rim={0.34} />
        <g transform={layerTransform(near)}>
          {cached(`trees ${ink}`, () => (
            <g fill={mix(ink, "#000000", 0.25)}>
              {trees().map(({ d, o }, i) => (
                <path key={i} d={d} opacity={o.toFixed(2)} />
              ))}
            </g>
          ))}
        </g>
        <g transform={layerTransform(river)}>
          <rect {...RIVER} fill={url("river")} />
          <Water T={S.T} light={light} pal={pal} />
        </g>
        <g transform={layerTransform(bank)}>
          <path d={BANK} fill={mix(ink, "#000000", 0.35)} />
          <path d={BANK_EDGE} fill="none" stroke={tone(0.5)} strokeWidth={3} opacity={0.35} />
          <Grass colour={mix(ink, "#000000", 0.3)} rim={tone(0.34)} />
          <Reeds S={S} pal={pal} />
        </g>
      </Spread>
    </g>
  )
}

/**
 * The offset also serves as the React key, so no two stops of one gradient may share it.
 */
type StopOf = [offset: number, colour: string, opacity: number]

/**
 * Sky and haze gradients stretch over the shape they fill. Ridges and river use fixed heights in
 * their layer's coordinates, so the wash moves and grows with the layer. A ridge's shape reaches
 * down to 1400, and a gradient fitted to that box would spread the fade far below the visible
 * slope; fixed, the far ridge is fully clear from 700 on.
 */
function Washes({ pal, id }: { pal: Pal; id: string }) {
  const { ink, paper, mist } = pal
  const tone = (t: number) => mix(ink, mist, t)
  // `more` comes last so that it can replace `y1` and `y2`. Both x values stay 0, which keeps
  // every fade vertical.
  const fade = (name: string, stops: StopOf[], more = {}) => (
    <linearGradient id={`${id}-${name}`} x1={0} y1={0} x2={0} y2={1} {...more}>
      {stops.map(([offset, colour, opacity]) => (
        <stop key={offset} offset={offset} stopColor={colour} stopOpacity={opacity} />
      ))}
    </linearGradient>
  )
  const fixed = (y1: number, y2: number) => ({ gradientUnits: "userSpaceOnUse", y1, y2 })
  // The plain puffs are almost solid out to 0.55 of their radius, which lets a cloud cover the
  // moon. The lit ones stay half clear, with their bright point a little above the middle, and
  // only tint what is below them.
  return (
    <defs>
      {fade("sky", [
        [0, mix(ink, "#000000", 0.3), 1],
        [0.42, tone(0.16), 1],
        [0.68, tone(0.5), 1],
        [1, tone(0.2), 1],
      ])}
      {fade(
        "far",
        [
          [0, tone(0.3), 1],
          [0.28, tone(0.42), 0.85],
          [1, tone(0.6), 0],
        ],
        fixed(470, 700),
      )}
      {fade(
        "near",
        [
          [0, tone(0.06), 1],
          [0.4, tone(0.2), 0.96],
          [1, tone(0.48), 0.25],
        ],
        fixed(580, 720),
      )}
      {fade(
        "river",
        [
          [0, tone(0.56), 1],
          [0.3, tone(0.34), 1],
          [1, tone(0.08), 1],
        ],
        fixed(682, 990),
      )}
      {fade("haze", [
        [0, mist, 0],
        [0.5, mix(mist, paper, 0.3), 0.34],
        [1, mist, 0],
      ])}
      <radialGradient id={`${id}-shine`}>
        <stop offset={0} stopColor={mix(mist, paper, 0.7)} stopOpacity={0.62} />
        <stop offset={0.3} stopColor={mix(mist, paper, 0.4)} stopOpacity={0.3} />
        <stop offset={1} stopColor={mist} stopOpacity={0} />
      </radialGradient>
      {["puff", "lit"].map(name => (
        <radialGradient key={name} id={`${id}-${name}`} cx={0.5} cy={name === "lit" ? 0.42 : 0.5}>
          <stop
            offset={0}
            stopColor={name === "lit" ? mix(mist, paper, 0.35) : tone(0.52)}
            stopOpacity={name === "lit" ? 0.5 : 1}
          />
          <stop
            offset={0.55}
            stopColor={name === "lit" ? mist : tone(0.5)}
            stopOpacity={name === "lit" ? 0.22 : 0.86}
          />
          <stop offset={1} stopColor={tone(0.5)} stopOpacity={0} />
        </radialGradient>
      ))}
      <radialGradient id={`${id}-moon`} cx={0.42} cy={0.4} r={0.62}>
        <stop offset={0} stopColor={paper} />
        <stop offset={0.75} stopColor={mix(paper, mist, 0.1)} />
        <stop offset={1} stopColor={mix(paper, mist, 0.42)} />
      </radialGradient>
    </defs>
  )
}

/**
 * Two sets of strokes: ripples over the whole river, then the moon's reflection above them. Only
 * the reflection follows `light`.
 */
function Water({ T, light, pal }: { T: number; light: number; pal: Pal }) {
  // One pale colour and the same dark one twice, so `i % 3` makes every third ripple pale,
  // beginning with the first.
  const colours = [mix(pal.mist, pal.paper, 0.4), ...[0, 1].map(() => mix(pal.ink, "#000000", 0.45))]
  return (
    <>
      {ripples().map(({ x, y, l, w, o, k }, i) => {
        // The ripples themselves are cached and still; only this shift depends on time. Each has
        // its own `k`, which keeps them from drifting in step.
        const from = x + 22 * nz(0.25 * T, k)
        const stroke: Curve = [
          [from, y],
          [from + l / 2, y + 2.5],
          [from + l, y - 1],
        ]
        return (
          <path key={i} d={taper(stroke, s => w * Math.sin(Math.PI * s) ** 0.7)} fill={colours[i % 3]} opacity={o} />
        )
      })}
      {Array.from({ length: 15 }, (_, i) => {
        // Fifteen strokes go down from 698 to 915. Going down they get shorter (150 to 66 at most,
        // if the noise stays within 1), thicker and fainter (0.78 to 0.276 before `light`), and
        // sway further. The sway reads the noise at `i + 20`, so it doesn't simply copy the change
        // in width.
        const width = (150 - 6 * i) * (0.82 + 0.18 * nz(0.9 * T, i))
        const x = MOON.x - width / 2 + (6 + 1.6 * i) * nz(0.7 * T, i + 20)
        const y = 698 + 15.5 * i
        const stroke: Curve = [
          [x, y],
          [x + width / 2, y + 3],
          [x + width, y],
        ]
        return (
          <path
            key={i}
            d={taper(stroke, s => (4 + 0.5 * i) * Math.sin(Math.PI * s) ** 0.6)}
            fill={pal.paper}
            opacity={(0.78 - 0.036 * i) * light}
          />
        )
      })}
    </>
  )
}

/** The moon's seas. */
const MARIA =
  "M1342 262c18 -22 46 -20 58 -4s-6 34 -28 34s-42 -12 -30 -30ZM1412 318c14 -14 40 -12 44 4s-14 30 -32 26s-24 -18 -12 -30ZM1366 342c10 -8 26 -4 26 8s-16 16 -26 10s-10 -12 0 -18Z"

/**
 * `shape` holds base, amplitude and salt in the order in which `ridge`, `ridgeLine` and
 * `strokesFor` take them.
 */
type RidgeProps = { L: string; shape: readonly [number, number, number]; fill: string; pal: Pal; rim: number }

function Ridge({ L, shape, fill, pal, rim }: RidgeProps) {
  const dark = mix(pal.ink, "#000000", 0.5)
  const strokes = cached(`ridge strokes ${shape[0]} ${pal.ink}`, () => (
    <g fill={dark}>
      {strokesFor(...shape).map(({ x, y, dx, dy, w, o }, i) => {
        // Falls steeply first and bends outward at the end: with `dx` 20 and `dy` 40 it passes (4,
        // 24) on its way to (20, 40).
        const stroke: Curve = [
          [x, y],
          [x + 0.2 * dx, y + 0.6 * dy],
          [x + dx, y + dy],
        ]
        return (
          <path
            key={i}
            d={taper(stroke, s => 2.2 * w * Math.sin(Math.PI * (0.1 + 0.9 * s)) + 0.3)}
            opacity={(0.8 * o).toFixed(3)}
          />
        )
      })}
    </g>
  ))
  // Each rim line is moved down by half its width, so on level ground all eight share their upper
  // edge with the crest and none spills into the sky. They add up there: with `rim` 0.34 each has
  // opacity 0.068, which makes about 0.43 at the crest but only 0.13 at 50 below, where just the
  // two widest reach.
  return (
    <g transform={L}>
      <path d={ridge(...shape)} fill={fill} />
      {/* Ink gathers at the crest of a wet wash. */}
      {[62, 52, 43, 34, 26, 18, 11, 4].map(width => (
        <path
          key={width}
          d={ridgeLine(...shape)}
          transform={`translate(0 ${width / 2})`}
          fill="none"
          stroke={dark}
          strokeWidth={width}
          opacity={0.2 * rim}
        />
      ))}
      {strokes}
    </g>
  )
}

/**
 * Every fourth blade, beginning with the first, takes the paler rim colour. The width given to
 * `taper` shrinks from 4.9 at the root to 0.5 at the tip.
 */
const Grass = ({ colour, rim }: { colour: string; rim: string }) =>
  cached(`grass ${colour}`, () => (
    <g>
      {grass().map((blade, i) => (
        <path
          key={i}
          d={taper(blade, s => 4.4 * (1 - s) + 0.5)}
          fill={i % 4 ? colour : rim}
          opacity={i % 4 ? 1 : 0.7}
        />
      ))}
    </g>
  ))

/** A brush that is set down, pressed, and lifted at the tip. */
const pressed = (width: number) => (s: number) => width * Math.sin(Math.PI * Math.min(1, 0.12 + 0.88 * s)) ** 0.8 + 0.4

/**
 * Drawn anew for each `T` because the reeds move, unlike the cached grass.
 */
function Reeds({ S, pal }: { S: State; pal: Pal }) {
  const { ink, paper, mist } = pal
  // Those that stand apart are further off, and paler.
  const colours = [...[0.5, 0.34, 0.42].map(t => mix(ink, "#000000", t)), mix(ink, "#000000", 0.15), ink]
  // The hero's colour wins over the list. Otherwise reeds up to index 18 take one of the three
  // dark tones and later ones the two paler: 7 gives 1, 20 gives 3 and 21 gives 4. Leaves and
  // stalk are joined into one path per reed. A reed with an empty plume gets no strands; the
  // others start at 4.4 and lose 0.6 with each strand.
  return reedGeo(S.T).map(({ stalk, leaves, plume, w, hero }, i) => (
    <g key={i} fill={hero ? mix(ink, mist, 0.16) : colours[i > 18 ? 3 + (i % 2) : i % 3]}>
      <path
        d={[...leaves.map(leaf => taper(leaf, pressed(w + 5))), taper(stalk, s => (w + 2.4) * (1 - 0.7 * s))].join("")}
      />
      {plume.map((strand, j) => (
        <path
          key={j}
          d={line(strand)}
          fill="none"
          stroke={mix(mist, paper, 0.3)}
          strokeWidth={f1(4.4 - 0.6 * j)}
          strokeLinecap="round"
          opacity={0.5}
        />
      ))}
    </g>
  ))
}
