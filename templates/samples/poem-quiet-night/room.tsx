// The poet's room at night. Six numbers, a mood, decide what the moon does in it.
import { seeded } from "@quenlomir/scene"
import { f1, f3, mix, out3, path, pen, range, sm } from "../film-kit/drawing.tsx"
import { LIGHT, MOON, SILHOUETTE } from "./kit.tsx"
import { House, MoonDisc, Ridge, Stars, Tree } from "./landscape.tsx"

/** `head` runs from -1, looking up, to 1, bowed; the others from 0 to 1. */
export type Mood = { light: number; frost: number; moonUp: number; head: number; home: number; zoom: number }

/**
 * `blend` mixes field by field, so a mood needs all six numbers. `night` has to stay: `mood` falls
 * back to it.
 */
export const MOODS: Record<string, Mood> = {
  night: { light: 0.3, frost: 0, moonUp: 0, head: 0.1, home: 0, zoom: 0 },
  moonlight: { light: 1, frost: 0, moonUp: 0.1, head: 0.35, home: 0, zoom: 0.25 },
  frost: { light: 1, frost: 1, moonUp: 0.15, head: 0.55, home: 0, zoom: 0.45 },
  moon: { light: 0.85, frost: 0.3, moonUp: 1, head: -1, home: 0, zoom: 1 },
  home: { light: 0.7, frost: 0.15, moonUp: 0.85, head: 1, home: 1, zoom: 0.35 },
}

/**
 * `Object.hasOwn` ignores inherited names, so "toString" gives `night` and not a function, as does
 * an unknown or missing name.
 */
export const mood = (name: string | undefined): Mood => (Object.hasOwn(MOODS, name ?? "") ? MOODS[name!] : MOODS.night)

/**
 * `p` = 0 gives `a` and 1 gives `b`. It isn't limited here, so a caller passes an eased value
 * between 0 and 1; halfway from `night` to `moonlight` the light is 0.65.
 */
export const blend = (a: Mood, b: Mood, p: number): Mood => ({
  light: mix(a.light, b.light, p),
  frost: mix(a.frost, b.frost, p),
  moonUp: mix(a.moonUp, b.moonUp, p),
  head: mix(a.head, b.head, p),
  home: mix(a.home, b.home, p),
  zoom: mix(a.zoom, b.zoom, p),
})

/**
 * The opening of the window. `Window` repeats these numbers by hand in the box of its stars and
 * the ends of its hills, so they change together.
 */
const WIN = { left: 640, right: 1060, top: 120, bottom: 520 }
/**
 * `patchAt` holds the same four corners as numbers. If one of the two changes alone, the shadows
 * and the crystals leave the lit patch. The middle, (0.5, 0.5), is at 791.25, 810.
 */
const PATCH = "M600 728 H1085 L1012 892 H468 Z"

/** A point of the moonlit floor: `u` from left to right, `v` from the wall towards us. */
export const patchAt = (u: number, v: number) =>
  [mix(mix(600, 1085, u), mix(468, 1012, u), v), mix(728, 892, v)] as const

type FadeProps = { id: string; colors: [string, string]; opacities?: [number, number] }

/**
 * Without `opacities` the attribute is left out and the stops are opaque.
 */
const Fade = ({ id, colors, opacities }: FadeProps) => (
  <linearGradient id={id} x1={0} y1={0} x2={0} y2={1}>
    <stop offset={0} stopColor={colors[0]} stopOpacity={opacities?.[0]} />
    <stop offset={1} stopColor={colors[1]} stopOpacity={opacities?.[1]} />
  </linearGradient>
)

/** Fills the whole frame: there is no ground to draw under it. */
type RoomProps = { k: string; mood: Mood; frame: number; shift?: number }

export function Room({ k, mood: now, frame, shift = 0 }: RoomProps) {
  // At most 6% larger. The transforms apply from right to left: the room is scaled about (850,
  // 400), straight below the middle of the window, and `shift` is added afterwards, unscaled.
  const zoom = f3(1 + 0.06 * now.zoom)
  // At `home` = 1 the window and the beam fall to 0.65 of their strength. The patch on the floor
  // keeps its own.
  const dimmed = 1 - 0.35 * now.home
  return (
    <g transform={`translate(${f1(shift)} 0) translate(850 400) scale(${zoom}) translate(-850 -400)`}>
      <Walls k={k} />
      <Haze k={k} light={now.light} />
      <g opacity={f3(dimmed)}>
        <Window k={k} mood={now} frame={frame} />
      </g>
      <Moonlight k={k} light={now.light} dimmed={dimmed} t={frame / 30} />
      {now.frost > 0 && <Frost k={k} frost={now.frost} t={frame / 30} />}
      <Couch light={now.light} />
      <Figure head={now.head} rim={0.4 + 0.6 * now.light} />
      <HomeCircle k={k} p={now.home} frame={frame} />
    </g>
  )
}

/**
 * Wall and floor run from -700 to 2120, far past the picture, so a shifted room shows no edge. The
 * floor is painted over the wall's last 60 units. Its boards are 260 apart at the front and 130 at
 * the wall, which gives the depth.
 */
const Walls = ({ k }: { k: string }) => (
  <>
    <Fade id={`${k}wall`} colors={["#0d1426", "#151f38"]} />
    <Fade id={`${k}floor`} colors={["#0f1729", "#060a13"]} />
    <rect x={-700} y={-60} width={2820} height={760} fill={`url(#${k}wall)`} />
    <rect x={-700} y={640} width={2820} height={500} fill={`url(#${k}floor)`} />
    <path d="M-700 640 H2120" {...pen("#1d2a47", 3)} />
    <path
      d={range(10)
        .map(i => path`M${260 * i - 200} 1080 L${300 + 130 * i} 640`)
        .join(" ")}
      {...pen("#121b30", 2, 0.7)}
    />
  </>
)

/** Moonlight on the wall behind the figure, which would be lost on it. */
const Haze = ({ k, light }: { k: string; light: number }) => (
  <>
    <radialGradient id={`${k}haze`}>
      {[0.34, 0.2, 0].map((opacity, i) => (
        <stop key={i} offset={i / 2} stopColor="#8fa6d8" stopOpacity={opacity} />
      ))}
    </radialGradient>
    <ellipse cx={400} cy={560} rx={640} ry={500} fill={`url(#${k}haze)`} opacity={f3(0.6 + 0.4 * light)} />
  </>
)

function Window({ k, mood: { moonUp, light }, frame }: { k: string; mood: Mood; frame: number }) {
  // One eased value moves the moon, enlarges it, brightens its halo and dims the stars, so they
  // stay in step. Halfway, the moon stands at (867.5, 301) with a radius of 55.
  const u = sm(moonUp)
  const { left, right, top, bottom } = WIN
  const [width, height] = [right - left, bottom - top]
  const thirds = [1 / 3, 2 / 3]
  // Each third gives one upright and one crossbar: at 1/3 they are x = 780 and y = 253.3.
  const bars = thirds.map(
    part => path`M${left + part * width} ${top} V${bottom} M${left} ${top + part * height} H${right}`,
  )
  // The `base` of 526 lies just under the opening's lower edge, 520, so the clip hides the foot of
  // the hills.
  const hill = [
    [700, 70, 160],
    [930, 110, 200],
    [1080, 60, 120],
  ]
  return (
    <>
      <Fade id={`${k}winsky`} colors={["#172443", "#2c3f68"]} />
      <clipPath id={`${k}win`}>
        <rect x={left} y={top} width={width} height={height} />
      </clipPath>
      <g clipPath={`url(#${k}win)`}>
        <rect x={left} y={top} width={width} height={height} fill={`url(#${k}winsky)`} />
        <Stars n={22} box={[640, 120, 1060, 460]} seed="winstars" frame={frame} opacity={0.8 - 0.4 * u} />
        <MoonDisc k={`${k}rm`} x={mix(915, 820, u)} y={mix(352, 250, u)} r={mix(42, 68, u)} glow={0.35 + 0.65 * u} />
        <Ridge peaks={hill} base={526} color="#0a1122" seed="winhill" x0={620} x1={1080} />
      </g>
      <rect
        x={left - 14}
        y={top - 14}
        width={width + 28}
        height={height + 28}
        fill="none"
        stroke="#04070d"
        strokeWidth={26}
      />
      <path d={bars.join(" ")} {...pen("#04070d", 8)} />
      <rect x={600} y={534} width={500} height={16} fill="#04070d" />
      <rect x={600} y={534} width={500} height={3} fill={MOON} opacity={f3(0.25 * light)} />
    </>
  )
}

function Moonlight({ k, light, dimmed, t }: { k: string; light: number; dimmed: number; t: number }) {
  // Both ends are given in the floor's own terms, so a shadow follows the slant of the patch.
  const line = (u1: number, v1: number, u2: number, v2: number) => {
    const [[x1, y1], [x2, y2]] = [patchAt(u1, v1), patchAt(u2, v2)]
    return path`M${x1} ${y1} L${x2} ${y2}`
  }
  // The thirds are those of the window's bars: two lines away from the wall and two along it. The
  // beam, drawn first, starts under the sill at 550 and ends on the patch's far edge, 728.
  const shadows = [1 / 3, 2 / 3].flatMap(part => [line(part, 0, part, 1), line(0, part, 1, part)])
  return (
    <>
      <Fade id={`${k}beam`} colors={[LIGHT, LIGHT]} opacities={[0.16, 0.04]} />
      <path d="M646 550 H1054 L1085 728 H600 Z" fill={`url(#${k}beam)`} opacity={f3(light * dimmed)} />
      <path d={PATCH} fill={LIGHT} opacity={f3(0.08 + 0.2 * light)} filter={`url(#${k}soft)`} />
      <path d={PATCH} fill={LIGHT} opacity={f3(0.04 + 0.1 * light)} />
      <path d={shadows.join(" ")} {...pen("#0a1020", 7, f3(0.55 * light))} />
      {light > 0.4 && <Dust t={t} opacity={(0.4 * (light - 0.4)) / 0.6} />}
    </>
  )
}

function Dust({ t, opacity }: { t: number; opacity: number }) {
  // The seed is fixed, so the motes are the same in each render. `Moonlight` starts them at a
  // light of 0.4 with opacity 0, so they don't pop in.
  const random = seeded("motes")
  const mote = (i: number) => {
    const [phase, place, speed] = [random(), random(), random()]
    // A mote falls 8 to 18 units a second and wraps within 560 to 750. With `speed` and `phase`
    // 0.5 at `t` = 10, 130 + 100 leaves 40 after the wrap, so `y` is 600.
    const y = 560 + ((t * (8 + 10 * speed) + 200 * phase) % 190)
    // The lower the mote, the further left: 6 units at the top of its fall and 34.5 at the bottom,
    // plus a sway of 8 either way.
    const x = mix(680, 1020, place) - 0.15 * (y - 520) + 8 * Math.sin(0.7 * t + 9 * phase)
    return <circle key={i} cx={f1(x)} cy={f1(y)} r={f1(1.3 + 1.6 * phase)} />
  }
  return (
    <g fill={LIGHT} opacity={f3(opacity)}>
      {range(16).map(mote)}
    </g>
  )
}

/**
 * The points reach 10 from the centre, which is why `Frost` divides the size by 10.
 */
const CRYSTAL = "M0 -10 L1.6 -1.6 L10 0 L1.6 1.6 L0 10 L-1.6 1.6 L-10 0 L-1.6 -1.6 Z"

function Frost({ k, frost, t }: { k: string; frost: number; t: number }) {
  const random = seeded("frost")
  const crystal = (i: number) => {
    // The margins keep the crystals' centres off the edges of the patch.
    const [x, y] = patchAt(0.04 + 0.92 * random(), 0.06 + 0.88 * random())
    const [size, phase, delay] = [4 + 9 * random(), 6.28 * random(), random()]
    // `delay` staggers the growth. At `frost` 0.5 a crystal with delay 0 is full and one with
    // delay 1 still has no size; at 1 they are all full, as 2 minus a delay is at least 1.
    const scale = f1((sm(2 * frost - delay) * size) / 10)
    // The cube holds the glint low for most of the swing, with short bright peaks.
    const glint = (0.5 + 0.5 * Math.sin(t * (2 + 2 * delay) + phase)) ** 3
    return (
      <path
        key={i}
        d={CRYSTAL}
        transform={path`translate(${x} ${y}) scale(${scale})`}
        opacity={f1(0.35 + 0.65 * glint)}
      />
    )
  }
  return (
    <g fill="#fff" opacity={f3(frost)}>
      <path d={PATCH} filter={`url(#${k}rime)`} opacity={0.55} />
      {range(46).map(crystal)}
    </g>
  )
}

const Couch = ({ light }: { light: number }) => (
  <>
    <rect x={70} y={692} width={460} height={20} fill="#070b15" />
    <rect x={70} y={692} width={460} height={2.5} fill={MOON} opacity={f3(0.18 + 0.2 * light)} />
    <path d="M84 712 H516 V752 H84 Z M92 752 h20 v58 h-20 Z M488 752 h20 v58 h-20 Z" fill="#050811" />
    <path d="M86 692 V678 Q88 662 106 662 H172 Q190 664 190 680 V692 Z" fill="#0a1020" />
  </>
)

const BODY = [
  "M-46 6 C-66 -34 -66 -104 -42 -136 C-28 -154 14 -158 30 -150",
  "C42 -122 42 -82 38 -48 C74 -50 122 -38 140 -4 C147 24 142 62 138 94",
  "C152 96 164 100 164 110 L164 112 H106 C104 78 100 48 92 24 C50 30 -10 26 -46 6 Z",
].join(" ")
/**
 * Follows the front edge of `BODY` point by point, apart from its last one, so the moonlit line
 * lies on the silhouette. Change both together.
 */
const FRONT = "M30 -150 C42 -122 42 -82 38 -48 C74 -50 122 -38 140 -4 C147 24 142 62 136 96"
const SLEEVE =
  "M-14 -140 C14 -146 30 -126 36 -100 C48 -70 84 -44 122 -30 L120 -14 C92 -14 76 -8 56 -4 C22 -28 -22 -80 -14 -140 Z"
const PROFILE = [
  "M-20 -158 C-26 -176 -26 -208 -2 -217 C16 -221 31 -215 33 -202 L33 -194 L40 -184 L34 -180 L35 -173 L32 -169",
  "C33 -160 28 -153 16 -152 L14 -142 H-12 Z",
].join(" ")
const CAP = "M-24 -200 C-28 -226 -12 -236 8 -236 C26 -236 34 -224 34 -208 C16 -212 -4 -210 -24 -196 Z"

/** Seated, facing the window. */
export function Figure({ head, rim }: { head: number; rim: number }) {
  // The figure looks to the right, so a negative, anticlockwise turn lifts the face: -1 gives -28
  // degrees, 0.55 gives 16.5. The pivot (0, -150) is the neck, and `PROFILE` reaches below it into
  // the body.
  const turn = head * (head < 0 ? 28 : 30)
  return (
    <g transform="translate(330 692) scale(1.25)">
      <path d={BODY} fill={SILHOUETTE} />
      <path d={SLEEVE} fill="#070b16" />
      {rim > 0 && <path d={FRONT} {...pen(MOON, 2.4, f3(0.55 * rim))} />}
      <g transform={path`rotate(${turn} 0 -150)`}>
        <path d={PROFILE} fill={SILHOUETTE} />
        <path d={CAP} fill={SILHOUETTE} />
        <path d="M-22 -206 C-40 -206 -60 -196 -78 -176 M-22 -200 C-36 -196 -46 -182 -52 -164" {...pen(SILHOUETTE, 6)} />
        <path d="M24 -164 Q27 -146 22 -128" {...pen(SILHOUETTE, 3)} />
        {rim > 0 && (
          <path d="M30 -218 Q35 -208 33 -194 L40 -184 L34 -180 L35 -170" {...pen(MOON, 2.2, f3(0.6 * rim))} />
        )}
      </g>
    </g>
  )
}

/** The distant home, in a circle above the figure. */
export function HomeCircle({ k, p, frame }: { k: string; p: number; frame: number }) {
  if (p <= 0) return null
  // The radius grows from about 158 to 186 while the centre stays.
  const [x, y, r] = [470, 250, 186 * (0.85 + 0.15 * out3(p))]
  // The hills are drawn just as wide as the circle. Their peaks and noise depend on absolute x, so
  // they keep their place while it grows.
  const span = { x0: f1(x - r), x1: f1(x + r) }
  // From far to near. The first two lie behind the pale line across the scene, the third in front
  // of it, so the order matters.
  const hills = [
    {
      seed: "hc1",
      base: 290,
      color: "#2c3b5e",
      peaks: [
        [350, 90, 130],
        [510, 120, 150],
        [640, 70, 110],
      ],
    },
    {
      seed: "hc2",
      base: 340,
      color: "#1a253f",
      peaks: [
        [410, 60, 140],
        [590, 50, 120],
      ],
    },
    {
      seed: "hc3",
      base: 420,
      color: SILHOUETTE,
      peaks: [
        [320, 26, 90],
        [610, 30, 120],
      ],
    },
  ]
  const disc = { cx: x, cy: y, r: f1(r) }
  return (
    <g opacity={f3(sm(p))}>
      <circle {...disc} r={f1(r + 26)} fill={LIGHT} opacity={0.12} filter={`url(#${k}glow)`} />
      <radialGradient id={`${k}homeSky`} cx={0.5} cy={0.3}>
        <stop offset={0} stopColor="#3a4d77" />
        <stop offset={1} stopColor="#151e35" />
      </radialGradient>
      <clipPath id={`${k}homeClip`}>
        <circle {...disc} />
      </clipPath>
      <g clipPath={`url(#${k}homeClip)`}>
        <rect x={f1(x - r)} y={f1(y - r)} width={f1(2 * r)} height={f1(2 * r)} fill={`url(#${k}homeSky)`} />
        <MoonDisc k={`${k}hm`} x={562} y={158} r={22} glow={0.3} />
        {hills.slice(0, 2).map(hill => (
          <Ridge key={hill.seed} {...hill} {...span} />
        ))}
        <path d={path`M${x - r} 378 Q430 350 ${x + r} 390`} {...pen(LIGHT, 5, 0.35)} />
        <Ridge {...hills[2]} {...span} />
        <House x={440} y={362} s={108} lit={sm((p - 0.3) / 0.5)} k={k} frame={frame} />
        <Tree x={540} y={368} s={92} seed="hometree" />
      </g>
      <circle {...disc} {...pen(LIGHT, 3, 0.4)} filter={`url(#${k}dry)`} />
      {range(3).map(i => {
        // Three dots rising towards the circle, each larger than the last. They start one after
        // another, the third at `p` = 0.27, and are complete at 0.6.
        const place = { cx: 372 + 16 * i, cy: 442 - 13 * i, r: 4 + 2.5 * i }
        return <circle key={i} {...place} fill={LIGHT} opacity={f3(0.5 * sm(3 * p - 0.4 * i))} />
      })}
    </g>
  )
}
