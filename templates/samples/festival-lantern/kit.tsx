// What the film's scenes share beside the timing and the brush of the poem films: the colours of the festival night and
// everything that is painted into it. `k` is a scene's prefix, which begins every id in it.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import {
  BaseTag,
  BRUSH_FONT,
  box,
  f1,
  f3,
  GOLD,
  Gradient,
  H,
  hexMix,
  INK,
  lettering,
  mix,
  out3,
  outBack,
  oval,
  POEM_FONT,
  type Point,
  path,
  pen,
  range,
  sm,
  type TagProps,
  through,
  W,
} from "../poem-stork-tower/kit.tsx"

export const NIGHT0 = "#0d0618"
export const NIGHT1 = "#1e1140"
/**
 * NightSky mixes this with HORIZON through hexMix, which reads two hex digits for each channel, so
 * both must keep the form #rrggbb.
 */
export const NIGHT2 = "#3f2058"
export const HORIZON = "#95455f"
export const WATER = "#180c30"
export const CREAM = "#fff3d6"
export const AMBER = "#ffb648"
export const ORANGE = "#ff8a3d"
export const RED = "#d8352a"
export const RED_D = "#8c1c1c"
const BRASS = "#c9932f"

export const ROUND_FONT = '"Yuanti SC", "YouYuan", "Hiragino Maru Gothic ProN", "Microsoft YaHei", sans-serif'

type FrameProps = { input: SceneInput; opacity: number; children: ReactNode }

/** The root of every scene: a stage of 1920 × 1080, scaled into the frame with its layers of text. */
export function NightFrame({ input, opacity, children }: FrameProps) {
  // The smaller ratio keeps the whole stage in view, and the spare room is split between both
  // sides. A frame of 1080 × 1920 gives min(0.5625, 1.778) = 0.5625: the stage becomes 1080 ×
  // 607.5 and moves down by 656.25 px.
  const fit = Math.min(input.width / W, input.height / H)
  const place = `translate(${(input.width - W * fit) / 2}px, ${(input.height - H * fit) / 2}px) scale(${fit})`
  // The offsets in `place` are reckoned for scaling from the top left corner; the browser's
  // default origin, the centre, would shift the stage.
  const stage: CSSProperties = { position: "absolute", width: W, height: H, transform: place, transformOrigin: "0 0" }
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: NIGHT0, opacity: f3(opacity) }}>
      <div style={stage}>{children}</div>
    </div>
  )
}

/** The opacity of cards and texts: they are absent while the scene fades into its neighbours, whose cards they would cover. */
export const staging = (t: number, dur: number, entersLate = true, leavesEarly = true) =>
  (entersLate ? sm((t - 0.55) / 0.3) : 1) * (leavesEarly ? sm((dur - 0.55 - t) / 0.3) : 1)

/**
 * The font follows the spread, so a `font` that is passed as undefined cannot wipe out the
 * default.
 */
export const Label = (props: TagProps) => <BaseTag {...props} font={props.font ?? ROUND_FONT} />

type GlowProps = { id: string; stops: [offset: number, color: string, opacity?: number][]; focus?: number }

/**
 * The gradient is measured on the shape that it fills, so one definition serves circles and
 * ellipses of any size. Offsets double as React keys and must differ within one gradient.
 */
export const Glow = ({ id, stops, focus = 0.5 }: GlowProps) => (
  <radialGradient id={id} cy={focus}>
    {stops.map(([offset, color, opacity]) => (
      <stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />
    ))}
  </radialGradient>
)

/** The fills of everything that shines, once in each scene, and what softens a reflection. */
export function LanternDefs({ k }: { k: string }) {
  // Shapes elsewhere refer to these ids by `k`, so a scene has to render this with the same prefix
  // that it hands to its lanterns. The halo ends at opacity 0, which leaves its circle without a
  // visible rim.
  return (
    <defs>
      <Glow
        id={`${k}halo`}
        stops={[
          [0, "#ffd98a", 0.6],
          [0.35, "#ffa24a", 0.26],
          [1, "#ff7a3a", 0],
        ]}
      />
      <Glow
        id={`${k}lanoff`}
        stops={[
          [0, "#8c2a2c"],
          [1, "#4b1119"],
        ]}
      />
      <Glow
        id={`${k}lan`}
        focus={0.56}
        stops={[
          [0, "#ffe79a"],
          [0.38, "#ff9a45"],
          [0.74, "#e23b26"],
          [1, "#a8181b"],
        ]}
      />
      <Glow
        id={`${k}paper`}
        stops={[
          [0, "#fff7df"],
          [0.6, "#ffe0a0"],
          [1, "#f4b468"],
        ]}
      />
      {/* Only the water is blurred, which lies below this height in every scene. */}
      <filter
        id={`${k}refl`}
        filterUnits="userSpaceOnUse"
        {...box(-40, 740, W + 80, H - 700)}
        colorInterpolationFilters="sRGB"
      >
        <feGaussianBlur stdDeviation="7 2" />
      </filter>
    </defs>
  )
}

type NightSkyProps = { k: string; t: number; horizon?: number; warm?: number; stars?: number }

export function NightSky({ k, t, horizon = 760, warm = 1, stars = 70 }: NightSkyProps) {
  // Seeded anew on each render, so the stars keep their places from frame to frame. Just the first
  // two characters of `k` count: the prefixes "lo1" and "lo2" get the same sky.
  const random = seeded(`stars-${k.slice(0, 2)}`)
  // At `warm` 1 the mist is 30 % HORIZON and the town is HORIZON itself; at 0 both stay NIGHT2.
  const [mist, town] = [0.3 * warm, warm].map(p => hexMix(NIGHT2, HORIZON, p))
  // A horizon of 760 gives the stops 0, 0.387, 0.633 and 0.704, followed by the fixed 1 for WATER.
  // The clamp holds them at 1 if the horizon lies below the picture.
  const offsets = [0, 0.55, 0.9, 1].map(part => clamp((part * horizon) / H))
  return (
    <g>
      <Gradient id={`${k}night`} colors={[NIGHT0, NIGHT1, mist, town, WATER]} offsets={[...offsets, 1]} />
      <rect {...box(-60, -400, 2040, 1880)} fill={`url(#${k}night)`} />
      <g fill={CREAM}>
        {range(stars).map(i => {
          // Each star takes four draws in this order; one draw more or less would rearrange the
          // sky. Raising `stars` merely adds new ones after the old.
          const [x, y, r, phase] = [W * random(), 0.78 * horizon * random(), 0.8 + 2.2 * random(), 6.28 * random()]
          // Twinkles between 0.35 and 0.8, each star at its own phase.
          const light = 0.35 + 0.45 * (0.5 + 0.5 * Math.sin(1.7 * t + phase))
          return <circle key={i} cx={f1(x)} cy={f1(y)} r={f1(r)} opacity={f3(light)} />
        })}
      </g>
    </g>
  )
}

type MoonProps = { k: string; x: number; y: number; r: number; phase?: number; glow?: number }

/** A waxing moon: `phase` runs from 0 (new) to 1 (full). */
export function Moon({ k, x, y, r, phase = 1, glow = 1 }: MoonProps) {
  const p = clamp(phase)
  // The border between light and dark is half an ellipse, drawn from the bottom back to the top.
  // Up to `p` 0.5 it bulges to the right and leaves a crescent, beyond that to the left. The lit
  // part is 2 · p · r wide in the middle: 0.5 r at 0.25, 1.5 r at 0.75. At 0.5 the radius is 0,
  // which SVG draws as a straight line.
  const edge = path`A${r * Math.abs(1 - 2 * p)} ${r} 0 0 ${p <= 0.5 ? 0 : 1} ${x} ${y - r} Z`
  // Offset and size of each dark patch in parts of `r`. They appear above phase 0.9 and reach an
  // opacity of 0.18 at the full moon.
  const seas = [
    [-0.3, -0.2, 0.18],
    [0.25, 0.3, 0.13],
    [0.35, -0.35, 0.08],
  ]
  // The dim disc under the lit shape keeps the dark side faintly visible. The glow's id depends on
  // `k` alone, so a second moon needs another prefix.
  return (
    <g>
      <Glow
        id={`${k}moonglow`}
        stops={[
          [0, "#fff2c8", 0.55],
          [0.45, "#ffd98a", 0.16],
          [1, "#ffd98a", 0],
        ]}
      />
      <circle
        cx={f1(x)}
        cy={f1(y)}
        r={f1(3.2 * r)}
        fill={`url(#${k}moonglow)`}
        opacity={f3(glow * (0.25 + 0.75 * p))}
      />
      <circle cx={f1(x)} cy={f1(y)} r={f1(r)} fill="#2c1d44" opacity={0.85} />
      {p >= 0.995 ? (
        <circle cx={f1(x)} cy={f1(y)} r={f1(r)} fill="#fff4d2" />
      ) : (
        <path d={path`M${x} ${y - r} A${r} ${r} 0 0 1 ${x} ${y + r} ` + edge} fill="#fff4d2" />
      )}
      {p > 0.9 && (
        <g fill="#e9d3a0" opacity={f3((p - 0.9) * 1.8)}>
          {seas.map(([dx, dy, size]) => (
            <circle key={dx} cx={f1(x + dx * r)} cy={f1(y + dy * r)} r={f1(size * r)} />
          ))}
        </g>
      )}
    </g>
  )
}

type LanternProps = {
  k: string
  /** Where it hangs. */
  x: number
  /**
   * The upper end of the cord, and the pivot about which the whole lantern swings.
   */
  y: number
  /** Half the width of its body. */
  r: number
  /**
   * Clamped to 0–1. At 0 the dull body remains and the halo is left out.
   */
  lit?: number
  t?: number
  /**
   * The greatest swing to either side, in degrees; `phase` is in radians and sets neighbours out
   * of step.
   */
  sway?: number
  phase?: number
  ch?: string
  /**
   * Half of `r` when left out, which is what lanternHeight counts on.
   */
  cord?: number
  tassel?: boolean
  halo?: boolean
  font?: string
}

/** How far a lantern reaches below the point that it hangs from, with its tassel and the usual cord. */
export const lanternHeight = (r: number) => 3.22 * r

/** How far that lower end has swung to the side. */
export const swingOf = (r: number, t: number, sway: number, phase: number) =>
  -lanternHeight(r) * Math.sin((sway * Math.sin(1.25 * t + phase) * Math.PI) / 180)

export function Lantern(props: LanternProps) {
  const { k, x, y, r, lit = 1, t = 0, sway = 3, phase = 0, ch = "", tassel = true, halo = true } = props
  const { cord = 0.5 * r, font = BRUSH_FONT } = props
  const light = clamp(lit)
  // The parts are stacked downward in multiples of `r`. With `r` 100 and the default cord, the
  // centre lies 151 below `y`, the foot 232 and the tassel's end 322, which is the 3.22 of
  // lanternHeight: change them together.
  const centre = y + cord + 1.01 * r
  const foot = centre + 0.81 * r
  const body = oval(x, centre, r, 0.81 * r)
  // `pen` sets fill to "none", so the brass has to come after it. The upper cap overlaps the body
  // by 0.02 r and leaves no gap.
  const cap = (top: number) => (
    <rect {...box(x - 0.38 * r, top, 0.76 * r, 0.22 * r, f1(0.05 * r))} {...pen("#7a4b14", 0.015 * r)} fill={BRASS} />
  )
  // Threads fan out by 1.6 on the way down. The outermost ends at 0.192 r, just inside the skirt's
  // 0.2 r.
  const thread = (u: number) => path`M${x + u * r} ${foot + 0.34 * r} L${x + 1.6 * u * r} ${foot + 0.88 * r}`
  const skirt = [
    [x - 0.14 * r, foot + 0.3 * r],
    [x + 0.14 * r, foot + 0.3 * r],
    [x + 0.2 * r, foot + 0.9 * r],
    [x - 0.2 * r, foot + 0.9 * r],
  ]
  // One rotation about the hanging point carries cord, body, halo and tassel, and swingOf repeats
  // its formula for things attached below. The glowing body is faded in over the dull one, so half
  // light shows a blend of both.
  return (
    <g transform={path`rotate(${sway * Math.sin(1.25 * t + phase)} ${x} ${y})`}>
      {halo && light > 0 && (
        <circle cx={f1(x)} cy={f1(centre)} r={f1(2.6 * r)} fill={`url(#${k}halo)`} opacity={f3(light)} />
      )}
      <path d={path`M${x} ${y} V${y + cord}`} {...pen(GOLD, Math.max(2, 0.025 * r), 0.7)} />
      {cap(y + cord)}
      <ellipse {...body} fill={`url(#${k}lanoff)`} />
      <ellipse {...body} fill={`url(#${k}lan)`} opacity={f3(light)} />
      {[-0.72, -0.4, 0, 0.4, 0.72].map(u => (
        <ellipse key={u} {...oval(x, centre, r * Math.abs(u) + 0.5, 0.81 * r)} {...pen(RED_D, 0.02 * r, 0.35)} />
      ))}
      <ellipse {...body} {...pen("#5a1416", 0.025 * r, 0.6)} />
      {ch && (
        <text
          x={f1(x)}
          y={f1(centre + 0.3 * r)}
          {...lettering(font, 0.9 * r, hexMix("#5a1010", "#2a0808", light))}
          opacity={f3(0.55 + 0.3 * light)}
        >
          {ch}
        </text>
      )}
      {cap(foot - 0.1 * r)}
      {tassel && (
        <>
          <path d={path`M${x} ${foot + 0.12 * r} V${foot + 0.3 * r}`} {...pen(BRASS, 0.04 * r)} />
          <path d={`${through(skirt)} Z`} fill={RED} opacity={0.92} />
          <path d={[-0.12, -0.04, 0.04, 0.12].map(thread).join(" ")} {...pen(RED_D, 0.012 * r, 0.6)} />
        </>
      )}
    </g>
  )
}

type LanternStringProps = {
  k: string
  x0: number
  y0: number
  x1: number
  y1: number
  sag?: number
  n?: number
  r?: number
  lit?: number
  t?: number
  seed?: number
  /** The part of the wire from which the light spreads; below 0 it runs from the left. */
  origin?: number
}

export function LanternString(props: LanternStringProps) {
  const { k, x0, y0, x1, y1, sag = 60, n = 8, r = 22, lit = 1, t = 0, seed = 0, origin = -1 } = props
  // A parabola: 4u(1 − u) is 0 at both ends and 1 in the middle, where the wire hangs `sag` below
  // the straight line. From 34 to 70 with a sag of 80 the middle is at 52 + 80 = 132.
  const wire = (u: number): Point => [mix(x0, x1, u), mix(y0, y1, u) + sag * 4 * u * (1 - u)]
  // The largest distance that the light must travel, counted in lanterns; from an origin inside
  // the wire it is the longer side.
  const span = origin < 0 ? n : n * Math.max(origin, 1 - origin)
  return (
    <g>
      <path d={through(range(21).map(i => wire(i / 20)))} {...pen("#3a2030", 2.5)} />
      {range(n).map(i => {
        // Lanterns hang in the middle of `n` equal parts, so none sits on an end of the wire.
        const u = (i + 0.5) / n
        const [x, y] = wire(u).map(f1)
        const rank = origin < 0 ? i : Math.abs(u - origin) * n
        // Each lantern takes two steps to brighten. With 8 lanterns lit from the left and `lit`
        // 0.5, number 3 is at (5 − 3) / 2 = 1, number 4 at 0.5 and number 5 at 0. The extra 2 in
        // the sum lets the last one reach full light at `lit` 1.
        const light = clamp((lit * (span + 2) - rank) / 2)
        // This cord is shorter than the usual one, so lanternHeight does not give the lower end of
        // these lanterns. A radius of 16 or less goes without a tassel.
        return (
          <Lantern
            key={i}
            {...{ k, x, y, r, t }}
            lit={light}
            sway={4}
            phase={1.7 * i + seed}
            cord={0.3 * r}
            tassel={r > 16}
          />
        )
      })}
    </g>
  )
}

type RooftopsProps = {
  /** The foot of the houses. */
  y?: number
  lit?: number
  seed?: string
  color?: string
  scale?: number
  windows?: boolean
}

export function Rooftops(props: RooftopsProps) {
  const { y = 780, lit = 1, seed = "roofs", color = "#1d0f2a", scale = 1, windows = true } = props
  // The same seed builds the same row in each frame, and again when the houses are rendered as a
  // reflection.
  const random = seeded(seed)
  const houses: { x: number; w: number; top: number }[] = []
  // Houses are set side by side, 6 apart, from left of the frame until one reaches past 1960, so
  // no edge stays empty.
  for (let x = -40; x < 1960; ) {
    const [w, h] = [(150 + 130 * random()) * scale, (120 + 120 * random()) * scale]
    // The two draws move the generator on. Without them, the houses after the first would change
    // their sizes for the same seed.
    random()
    random()
    houses.push({ x, w, top: y - h })
    x += w + 6
  }
  const eave = 26 * scale
  return (
    <g>
      {houses.map(({ x, w, top }, i) => {
        const ridge = top - 46 * scale
        // Two curves from the left eave over the ridge to the right eave. The path stays open so
        // that it can be stroked as a lit edge; the fill closes it separately.
        const slope =
          path`M${x - eave} ${top + 6} Q${x + 0.2 * w} ${top + 4} ${x + 0.5 * w} ${ridge} ` +
          path`Q${x + 0.8 * w} ${top + 4} ${x + w + eave} ${top + 6}`
        // Widths already contain `scale`, so a house has 2 to 4 windows at any scale: 200 wide at
        // scale 1 gives 3.
        const count = windows ? Math.max(1, Math.floor(w / (60 * scale))) : 0
        // The remainder, 0 to 4, delays a window by up to 1.6, in a scattered but fixed pattern.
        // At `lit` 0.5 the brightness is 1, 1, 0.7, 0.3 or 0 by remainder; at 1 all are fully lit.
        const glow = (j: number) => clamp(3 * lit - ((7 * i + 3 * j) % 5) * 0.4)
        return (
          <g key={i}>
            <rect {...box(x, top, w, y + 10 - top)} fill={color} />
            <path d={`${slope} ${path`L${x + w + eave - 10} ${top - 12}`} Z`} fill={color} />
            <path d={slope} {...pen(AMBER, 2, 0.25 * lit)} />
            {range(count).map(j => {
              // A pane is 32 wide before scaling, so taking off 16 centres it in its share of the
              // wall.
              const left = x + ((j + 0.5) * w) / count - 16 * scale
              const pane = box(left, top + 0.3 * (y - top), 32 * scale, 40 * scale, 3)
              return <rect key={j} {...pane} fill={hexMix("#2a1830", "#ffbf5e", glow(j))} opacity={0.9} />
            })}
          </g>
        )
      })}
    </g>
  )
}

/** Under a light at `x`: [x, width, kind], kind 1 being gold and others amber. */
export type Glint = readonly [x: number, width: number, kind?: number]

type WaterProps = { k: string; y?: number; t?: number; children?: ReactNode; glints?: Glint[]; strength?: number }

/** Water below the shore at `y`, with the children mirrored in it. */
export function Water({ k, y = 800, t = 0, children, glints = [], strength = 0.55 }: WaterProps) {
  // Reaches 40 past both sides and the bottom of the stage.
  const surface = box(-40, y, W + 80, H + 40 - y)
  // The mirror sends a height Y to 2y − Y: with the shore at 800, a point at 700 appears at 900.
  // The clip is on the group around the blur, so that blurred colour cannot spill over the shore.
  return (
    <g>
      <clipPath id={`${k}water`}>
        <rect {...surface} />
      </clipPath>
      <rect {...surface} fill={WATER} />
      <g clipPath={`url(#${k}water)`}>
        <g filter={`url(#${k}refl)`} opacity={f3(strength)}>
          <g transform={path`translate(0 ${2 * y}) scale(1 -1)`}>{children}</g>
        </g>
        {glints.map(([gx, width, kind], i) =>
          range(7).map(j => {
            // Seven bars lie below each light, 34 apart, each 8 % of the full width narrower than
            // the last: from 260 down to 135. The phase grows with `j`, so a sideways wave runs
            // down the column.
            const [wide, x] = [width * (1 - 0.08 * j), gx + 18 * Math.sin(1.6 * t + 1.3 * j + i)]
            const bar = box(x - wide / 2, y + 18 + 34 * j, wide, 4, 2)
            return <rect key={`${i} ${j}`} {...bar} fill={kind === 1 ? GOLD : AMBER} opacity={f3(0.55 - 0.06 * j)} />
          }),
        )}
      </g>
      <rect {...box(-40, y, W + 80, 3)} fill={AMBER} opacity={0.25} />
    </g>
  )
}

/** Paving below the houses where there is no water, warm where lamps hang above it. */
export function Ground({ k, y, lamps }: { k: string; y: number; lamps: number[] }) {
  // Each lamp's glow is centred 50 below `y` with a half height of 60, so it reaches 10 up the
  // house walls. The positions serve as keys and must differ.
  return (
    <g>
      <Gradient id={`${k}ground`} colors={["#3a1c46", "#160a26"]} />
      <rect {...box(-40, y, W + 80, H + 40 - y)} fill={`url(#${k}ground)`} />
      {lamps.map(x => (
        <ellipse key={x} {...oval(x, y + 50, 260, 60)} fill={`url(#${k}halo)`} />
      ))}
    </g>
  )
}

type StreetProps = {
  k: string
  t: number
  lit?: number
  children?: ReactNode
  glints?: Glint[]
  strings?: boolean
  roofY?: number
}

/** An old street by the water, which mirrors the houses and the children. */
export function Street({ k, t, lit = 1, children, glints, strings = true, roofY = 800 }: StreetProps) {
  // The same element is drawn upright and inside Water, so the reflection follows each movement.
  // The sky and the string of lanterns stay outside and are not mirrored.
  const scene = (
    <>
      <Rooftops y={roofY} lit={lit} seed={`roof-${k.slice(0, 2)}`} scale={0.82} />
      {children}
    </>
  )
  // Water is painted last and begins 10 above the houses' foot, which hides the lower end of their
  // walls. The reflection's filter starts at height 740, so a `roofY` under 750 would cut off the
  // top of the mirror image.
  return (
    <g>
      <NightSky k={k} t={t} horizon={roofY} />
      {strings && <LanternString {...{ k, t, lit }} x0={-60} y0={34} x1={1980} y1={70} sag={80} n={13} r={19} />}
      {scene}
      <Water {...{ k, t, glints }} y={roofY - 10}>
        {scene}
      </Water>
    </g>
  )
}

/** A galloping horse that runs to the right, about 100 × 76 around (50, 38). */
export const HORSE = [
  "M21 30 C29 23 43 27 54 26 C61 23 66 15 72 9 L75 2 L79 8 C86 11 91 16 97 22 C97 27 92 28 88 26 C83 25 80 25 78 25",
  "C77 31 74 36 70 40 C76 44 82 46 88 48 L98 46 L99 50 L88 54 C79 54 71 51 64 48 C68 54 73 58 79 61",
  "L88 66 L86 70 L75 66 C66 61 60 55 55 50 C46 52 39 51 33 47 C31 55 25 61 18 65 L10 72 L7 69 L14 60",
  "C19 54 21 49 21 44 C16 49 11 51 7 52 L0 58 L-2 54 L4 46 C11 42 15 38 17 34 C10 33 4 37 0 43 C-1 33 9 26 21 30 Z",
].join(" ")

type HorseLanternProps = { k: string; x: number; y: number; h: number; t?: number; spin?: number; lit?: number }

/** A lantern with horses that run round inside; at `spin` 0 they stand. */
export function HorseLantern({ k, x, y, h, t = 0, spin = 1, lit = 1 }: HorseLanternProps) {
  const w = 0.78 * h
  const [paperTop, paperFoot] = [y + 0.1 * h, y + 0.76 * h]
  const paper = box(x - w / 2, paperTop, w, 0.66 * h)
  const horses = range(4)
    .map(i => {
      // Four horses a quarter turn apart; at `spin` 1 a round takes about 4.5 seconds. `spin`
      // multiplies the whole time so far, so changing it late in a scene makes the horses jump.
      const angle = 1.4 * t * spin + (i * Math.PI) / 2
      // `across` runs from −1 on the left to 1 on the right, and `depth` is positive on the near
      // side. Sorting by depth paints the far horses first; `i` is kept because the order changes
      // while key and bob must stay with the horse.
      return { i, across: Math.sin(angle), depth: Math.cos(angle) }
    })
    .sort((a, b) => a.depth - b.depth)
  // A trapezium with half widths in parts of `w`: it widens for the roof and narrows for the base.
  const slab = (top: number, upper: number, foot: number, lower: number) =>
    path`M${x - upper * w} ${top} H${x + upper * w} L${x + lower * w} ${foot} H${x - lower * w} Z`
  const curl = (side: number) => {
    const from = x + side * 0.58 * w
    return path`M${from} ${paperTop} Q${from + 26 * side} ${paperTop - 6} ${from + 34 * side} ${paperTop - 34}`
  }
  // Horses are clipped to the paper, and the bars and frame are painted over them, so that they
  // seem to run inside.
  return (
    <g>
      <circle cx={f1(x)} cy={f1(y + 0.43 * h)} r={f1(0.9 * h)} fill={`url(#${k}halo)`} opacity={f3(lit)} />
      <path d={path`M${x} ${y - 0.25 * h} V${y}`} {...pen(GOLD, 3, 0.7)} />
      <path d={slab(y, 0.36, paperTop, 0.58)} {...pen(BRASS, 4)} fill={RED} />
      <path d={`${curl(-1)} ${curl(1)}`} {...pen(BRASS, 6)} strokeLinecap="round" />
      <rect {...paper} fill={`url(#${k}paper)`} opacity={f3(0.35 + 0.65 * lit)} />
      <clipPath id={`${k}horses`}>
        <rect {...paper} />
      </clipPath>
      <g clipPath={`url(#${k}horses)`} fill="#4a1a12">
        {horses.map(({ i, across, depth }) => {
          // HORSE is about 100 wide, so it covers 0.34 of the lantern's height: 102 at `h` 300.
          const size = 0.0034 * h
          const bob = 6 * Math.sin(6 * t * spin + i)
          const place = path`translate(${x + 0.36 * w * across} ${paperTop + 0.52 * 0.66 * h + bob})`
          // A horse narrows as it comes round the side, but never below 15 %, so it does not
          // vanish edge-on. The sign turns it to the left on the far side. f3 is used because the
          // one decimal of `path` is too coarse for a scale.
          const turned = f3(Math.max(0.15, Math.abs(depth)) * size * (depth > 0 ? 1 : -1))
          // Read from the right: the horse's middle goes to the origin, is scaled there, and is
          // then put in its place.
          const transform = `${place} scale(${turned} ${f3(size)}) translate(-50 -38)`
          return <path key={i} d={HORSE} transform={transform} opacity={depth > 0 ? 0.9 : 0.32} />
        })}
      </g>
      {[-0.5, -0.3, -0.1, 0.1, 0.3, 0.5].map(u => (
        <path
          key={u}
          d={path`M${x + u * w} ${paperTop} V${paperFoot}`}
          {...pen("#a3352a", Math.abs(u) === 0.5 ? 7 : 4)}
        />
      ))}
      <rect {...paper} {...pen(BRASS, 6)} />
      <path d={slab(paperFoot, 0.58, paperFoot + 0.09 * h, 0.4)} {...pen(BRASS, 4)} fill={RED} />
      <path
        d={[-0.45, -0.15, 0.15, 0.45].map(u => path`M${x + u * w} ${paperFoot + 0.09 * h} v${0.12 * h}`).join(" ")}
        {...pen(RED, 8)}
        strokeLinecap="round"
      />
    </g>
  )
}

type RabbitLanternProps = {
  k: string
  x: number
  /**
   * The body's height, not the ground: the wheels reach down to about 130 · s below it.
   */
  y: number
  s?: number
  t?: number
  lit?: number
  /** 1 looks to the left, -1 to the right. */
  facing?: number
  /** The distance that it has been pulled. */
  roll?: number
}

export function RabbitLantern({ k, x, y, s = 1, t = 0, lit = 1, facing = -1, roll = 0 }: RabbitLanternProps) {
  // Distance over wheel radius is an angle in radians, and 57.3 turns it into degrees: a pull of
  // 107 at `s` 1 is about 180. The radius is scaled too, so a smaller rabbit's wheels turn
  // further.
  const turned = (57.3 * roll) / (34 * s)
  const rim = pen("#e8b48a", 4)
  // The rabbit is drawn looking left, and a negative horizontal scale mirrors it. Ears come before
  // the head, which covers their roots, and each turns about its own root.
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(facing * s)} ${f3(s)})`}>
      <ellipse {...oval(0, -40, 300, 190)} fill={`url(#${k}halo)`} opacity={f3(lit)} />
      {[
        [-6, -22],
        [26, -10],
      ].map(([dx, lean], i) => (
        <g key={dx} transform={path`rotate(${lean + 3 * Math.sin(3 * t + i)} ${-120 + dx} ${-120})`}>
          <ellipse {...oval(-120 + dx, -215, 30, 92)} {...rim} fill="#fff6e6" />
          <ellipse {...oval(-120 + dx, -205, 13, 66)} fill="#ffb3a6" opacity={0.85} />
        </g>
      ))}
      <ellipse {...oval(20, -40, 175, 112)} {...pen("#e8a46a", 5)} fill={`url(#${k}paper)`} />
      <ellipse {...oval(-120, -95, 88, 76)} {...pen("#e8a46a", 5)} fill={`url(#${k}paper)`} />
      <path
        d={[-50, 10, 70, 130].map(u => `M${u} -148 Q${u + 22} -40 ${u} 66`).join(" ")}
        {...pen("#e39a5c", 3, 0.45)}
      />
      <path d="M-40 -20 Q20 20 100 -20" {...pen(RED, 8, 0.8)} strokeLinecap="round" />
      <circle cx={-158} cy={-108} r={13} fill={RED} />
      <circle cx={-162} cy={-112} r={4} fill="#ffffff" />
      <ellipse {...oval(-205, -82, 10, 7)} fill="#ff8e8e" />
      <circle cx={198} cy={-60} r={30} {...rim} fill="#fff6e6" />
      <rect x={-170} y={60} width={360} height={16} rx={6} fill="#7a4b14" />
      {[-120, 140].map(wheel => (
        <g key={wheel} transform={path`translate(${wheel} 96) rotate(${turned})`}>
          <circle r={34} {...pen(BRASS, 6)} fill="#3a1a14" />
          {[0, 60, 120].map(angle => (
            <path key={angle} d="M-30 0 H30" transform={`rotate(${angle})`} {...pen(BRASS, 4)} />
          ))}
        </g>
      ))}
    </g>
  )
}

const KID_SHADE = "#1a0b22"
/** What the lanterns throw on a dark figure's edge: without it, it is lost in front of dark houses. */
const KID_RIM = "#7c4038"

type KidProps = {
  /** Between the feet. */
  x: number
  y: number
  h?: number
  /**
   * Drives the stride, not the place: one full stride for about each 1.05 that it grows, and a
   * standing figure while it stays 0.
   */
  walk?: number
  /** Relative to the feet. */
  hand?: Point
}

export function Kid({ x, y, h = 260, walk = 0, hand }: KidProps) {
  const s = h / 260
  const step = 14 * Math.sin(6 * walk)
  // The group is scaled by `s`, so a given hand is divided by it first: at `h` 130, [-60, -100]
  // becomes [-120, -200] and lands at [-60, -100] again. The default is in drawing units and grows
  // with the figure.
  const [hx, hy] = hand ? [hand[0] / s, hand[1] / s] : [-70, -110]
  const legs = path`M-16 -80 L${-16 - step} 0 M16 -80 L${16 + step} 0`
  // The raised arm starts at the shoulder on the hand's side, so it does not cross the body; the
  // idle arm takes the other one.
  const side = hx < 0 ? -1 : 1
  const arm = path`M${34 * side} -168 L${hx} ${hy}`
  const idleArm = path`M${-34 * side} -168 L${-50 * side} -104`
  // Two strokes over each other: the wider one shows 2.5 of rim on both sides of the dark limb.
  const limb = (d: string, width: number) => (
    <>
      <path d={d} {...pen(KID_RIM, width + 5)} strokeLinecap="round" />
      <path d={d} {...pen(KID_SHADE, width)} strokeLinecap="round" />
    </>
  )
  // The order gives the depth: the idle arm lies behind the coat, the raised arm in front of it,
  // and the head covers the lower hair.
  return (
    <g transform={`translate(${f1(x)} ${f1(y)}) scale(${f3(s)})`}>
      {limb(legs, 20)}
      {limb(idleArm, 16)}
      <path d="M-30 -180 Q0 -196 30 -180 L52 -80 H-52 Z" {...pen(KID_RIM, 3)} fill="#b83a30" />
      {limb(arm, 16)}
      <path d="M-12 -252 Q-16 -278 4 -282 Q0 -268 14 -252 Z" {...pen(KID_RIM, 3)} fill={KID_SHADE} />
      <circle cy={-222} r={34} {...pen(KID_RIM, 3)} fill={KID_SHADE} />
    </g>
  )
}

type SlipProps = {
  /** Where it hangs. */
  x: number
  y: number
  w?: number
  h?: number
  text?: string
  t?: number
  phase?: number
  sway?: number
  color?: string
  ink?: string
  font?: string
  /**
   * Adds a quick shake of up to 12 degrees at 1, on top of the slow sway.
   */
  flutter?: number
}

/** A strip of paper on a cord, with its text from top to bottom. */
export function Slip(props: SlipProps) {
  const { x, y, w = 70, h = 260, text = "", t = 0, phase = 0, sway = 4, flutter = 0 } = props
  const { color = "#ffe3a3", ink = INK, font = POEM_FONT } = props
  // Spreading splits by code point, so rare characters outside the basic plane stay whole; blanks
  // are dropped and take no room.
  const letters = [...text].filter(character => character.trim())
  // Limited by the width or by the height for each letter. On the default strip 4 letters get 43.4
  // from the width, and 7 get 230 / 7 · 0.92 = 30.2. The 1 prevents a division by zero without
  // text.
  const size = Math.min(0.62 * w, ((h - 30) / Math.max(1, letters.length)) * 0.92)
  const swing = sway * Math.sin(1.6 * t + phase) + 12 * flutter * Math.sin(9 * t + phase)
  return (
    <g transform={path`rotate(${swing} ${x} ${y})`}>
      <path d={path`M${x} ${y} v26`} {...pen(GOLD, 2, 0.7)} />
      <rect {...box(x - w / 2, y + 26, w, h, 6)} {...pen("rgba(120,60,20,.35)", 2)} fill={color} />
      {letters.map((letter, i) => (
        <text key={i} x={f1(x)} y={f1(y + 46 + size * (i + 0.85))} {...lettering(font, size, ink)}>
          {letter}
        </text>
      ))}
    </g>
  )
}

type FireworkProps = {
  x: number
  y: number
  /** The second of the burst. */
  at: number
  t: number
  n?: number
  /**
   * The nominal reach: single rays end between 0.75 and 1.1 times this.
   */
  R?: number
  color?: string
  seed?: string
  life?: number
}

export function Firework({ x, y, at, t, n = 22, R = 190, color = GOLD, seed = "fw", life = 2.6 }: FireworkProps) {
  const u = t - at
  // Nothing is drawn except from 0.6 seconds before the burst until `life` seconds after it.
  if (u < -0.6 || u > life) return null
  // The rocket climbs from 420 below and slows towards the burst: halfway through its 0.6 seconds
  // it is just 52.5 below.
  if (u < 0) return <circle cx={f1(x)} cy={f1(y + 420 * (1 - out3((u + 0.6) / 0.6)))} r={5} fill={color} />
  const random = seeded(seed)
  const spread = out3(u / 0.7)
  // Sparks start to sink 0.35 seconds after the burst, with growing speed: 70 lower after 1.35
  // seconds, 280 after 2.35.
  const fall = 70 * Math.max(0, u - 0.35) ** 2
  const rays = range(n).map(i => {
    const [angle, reach] = [(6.283 * i) / n + 0.2 * random(), 0.75 + 0.35 * random()]
    const [dx, dy] = [Math.cos(angle), Math.sin(angle)].map(part => part * R * reach * spread)
    // `part` is the share of the ray and `sunk` the share of the fall. Inner points sink less than
    // the head, which bends the rays downward.
    const along = (part: number, sunk: number) => [x + part * dx, y + part * dy + sunk * fall]
    return { head: along(1, 1), tail: along(0.78, 0.8), trail: along(0.4, 0.5) }
  })
  // Full strength for the first 55 % of `life`, then a fade to 0 at its end; with 2.6 seconds it
  // starts at 1.43.
  return (
    <g opacity={f3(1 - sm((u - 0.55 * life) / (0.45 * life)))}>
      <circle cx={f1(x)} cy={f1(y)} r={f1(40 * (1 - clamp(u / 0.25)))} fill="#fff6d0" />
      <path d={rays.map(({ tail, trail }) => through([trail, tail])).join(" ")} {...pen(color, 2, 0.35)} />
      <path
        d={rays.map(({ head, tail }) => through([tail, head])).join(" ")}
        {...pen(color, 3.5)}
        strokeLinecap="round"
      />
      {rays.map(({ head }, i) => (
        <circle key={i} cx={f1(head[0])} cy={f1(head[1])} r={4.5} fill="#fff3c0" />
      ))}
    </g>
  )
}

type Branch = { from: Point; to: Point; width: number }

/** A tree's branches, and the points on which lanterns hang. */
export function treeTips(seed: string, x: number, base: number, h: number): { tips: Point[]; segs: Branch[] } {
  const random = seeded(seed)
  const tips: Point[] = []
  const segs: Branch[] = []
  // Adds the branch before its children, so `segs` begins with the trunk. Depth counts down to 1,
  // and a start at 5 makes 31 branches.
  function grow(from: Point, angle: number, length: number, depth: number): void {
    const along = (part: number): Point => [
      from[0] + part * length * Math.cos(angle),
      from[1] + part * length * Math.sin(angle),
    ]
    const to = along(1)
    segs.push({ from, to, width: Math.max(2, 3.2 * depth) })
    if (depth === 1) {
      tips.push(to)
      return
    }
    // Height grows downward, so a smaller angle leans this child to the left and the next to the
    // right. Both share one generator: the left subtree takes its draws first, and reordering the
    // calls or draws would reshape the trees of all seeds.
    grow(to, angle - 0.42 - 0.25 * random(), length * (0.68 + 0.1 * random()), depth - 1)
    grow(to, angle + 0.38 + 0.25 * random(), length * (0.66 + 0.1 * random()), depth - 1)
    // Some of the thicker branches carry a lantern at 70 % of their length. The depth is tested
    // first, so thin branches use up no draw.
    if (depth > 2 && random() > 0.5) tips.push(along(0.7))
  }
  grow([x, base], -Math.PI / 2, 0.32 * h, 5)
  return { tips, segs }
}

type LanternTreeProps = { k: string; x: number; base: number; h: number; bloom?: number; t?: number; seed?: string }

/** A bare tree whose lanterns open like blossoms, from the left of the crown to its right. */
export function LanternTree({ k, x, base, h, bloom = 0, t = 0, seed = "tree" }: LanternTreeProps) {
  const { tips, segs } = treeTips(seed, x, base, h)
  return (
    <g>
      {segs.map(({ from, to, width }, i) => (
        <path key={i} d={through([from, to])} {...pen("#140a1c", width)} strokeLinecap="round" />
      ))}
      {tips.map(([tx, ty], i) => {
        // 0 at 0.6 h left of the trunk and 1 as far to its right.
        const order = (tx - (x - 0.6 * h)) / (1.2 * h)
        // The left side starts opening at `bloom` 0, the right side at 0.375. At 0.25 a tip at
        // order 0 has 0.88, one at the trunk 0.22 and one at order 1 still 0; at 1 all three are
        // open.
        const p = clamp((1.6 * bloom - 0.6 * order) * 2.2)
        if (p <= 0) return null
        // outBack overshoots: the radius swells to about 14.2 before it settles at 13.
        const r = 13 * outBack(p)
        const y = ty + 14 + 2 * Math.sin(2 * t + i)
        return (
          <g key={i}>
            <circle cx={f1(tx)} cy={f1(y)} r={f1(2.6 * r)} fill={`url(#${k}halo)`} />
            <ellipse {...oval(tx, y, r, 1.3 * r)} fill={[AMBER, RED, ORANGE][i % 3]} />
          </g>
        )
      })}
    </g>
  )
}

/** A dark edge for text in front of lit windows. */
export const EDGE = { stroke: NIGHT1, strokeWidth: 12, strokeLinejoin: "round", paintOrder: "stroke" } as const
