// The end plate: one night is written layer by layer, becomes four by changing a word, and ends in the credits.
import { clamp, seeded, type SceneInput, type SceneMeta } from "@quenlomir/scene"

// pictures
// biome-ignore format: written by npm run paint
const SIL: Record<string, { w: number; h: number; d: string }> = {"horseman":{"w":1405,"h":1000,"d":"M753 -6 776 -4 809 3 811 4 810 9 813 11 846 18 877 16 894 11 918 0 915 27 922 31 933 42 938 55 938 71 934 98 923 136 914 155 903 170 903 173 929 191 950 201 964 204 992 205 1061 161 1123 128 1170 110 1214 99 1219 86 1231 73 1258 57 1261 57 1261 61 1245 90 1241 103 1242 117 1236 128 1246 126 1252 110 1266 90 1286 78 1301 73 1302 76 1290 90 1280 107 1271 135 1284 146 1294 162 1327 255 1367 388 1369 399 1368 427 1361 442 1352 449 1342 452 1330 452 1319 448 1298 429 1291 419 1272 376 1254 346 1214 331 1198 323 1193 323 1175 342 1166 356 1143 382 1112 422 1076 457 1070 478 1064 489 1064 494 1105 600 1141 683 1146 703 1141 721 1101 803 1086 828 1065 855 1087 876 1089 880 1092 890 1091 901 1087 910 1078 918 1070 921 1056 921 1046 916 1039 908 1038 903 1027 884 1021 858 1022 909 1031 927 1051 951 1055 962 1054 978 1048 989 1039 996 1029 999 1021 999 1014 998 1005 993 996 983 982 941 978 917 980 899 979 863 966 776 953 669 946 639 927 590 886 599 875 645 896 653 933 663 943 670 946 677 946 688 939 699 931 703 863 701 844 697 827 690 814 678 806 663 803 649 803 624 806 610 777 612 711 610 646 603 584 592 581 620 566 670 546 718 523 758 570 855 583 899 593 917 616 946 620 958 619 971 614 980 607 987 595 992 580 991 570 986 563 978 548 944 540 922 537 904 533 879 525 861 492 813 467 782 457 764 459 741 471 708 472 693 470 691 438 723 409 762 425 859 430 912 441 930 461 952 464 961 464 974 456 990 454 990 449 996 437 1000 422 999 412 994 404 985 385 932 383 921 383 881 379 863 343 760 343 752 347 737 359 706 368 670 381 633 387 605 387 587 385 582 370 570 338 531 318 499 317 449 333 411 334 390 339 370 328 380 320 394 309 428 300 469 294 514 294 609 288 642 282 658 272 676 237 722 234 722 231 719 232 703 229 635 218 569 213 525 214 483 223 435 232 406 248 371 260 353 279 335 293 327 320 318 348 314 355 311 363 311 370 314 372 310 385 300 411 289 451 283 481 284 512 291 564 307 621 317 666 322 665 292 675 264 696 241 725 228 740 187 758 123 762 97 764 55 771 41 783 31 772 32 755 37 731 50 705 74 705 76 692 88 673 111 642 142 615 164 577 191 529 216 488 228 451 235 389 244 407 222 414 209 413 200 402 194 356 189 272 187 276 184 330 165 345 157 350 152 350 148 345 144 313 135 214 118 365 97 432 84 595 40 713 0ZM873 230 871 231 867 245 856 294 858 295 868 291 869 278 871 274 880 267 898 262 918 261 920 255 925 250 893 240ZM1212 316 1205 317 1206 319 1239 332 1244 334 1243 331 1229 320ZM867 637 866 638 872 643 873 642ZM1036 650 1034 652 1025 726 1026 786 1022 850 1029 833 1038 822 1050 807 1058 792 1081 708 1060 678Z"}}
// end of pictures

// kit
import { noise2d, useCanvas, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- Time, params and easing

const W = 1920
const H = 1080
const FULL: CSSProperties = { position: "absolute", inset: 0 }

/** The narration's times. Every lookup has a second to fall back on, so a rewritten narration loses no picture. */
function cues(props: SceneInput) {
  // Credit calls cues once, at its top, and takes all times of the scene from that one result.
  const s = useScene(props)
  const dur = s.seconds
  // For the nights' change of kind, a word that is not said leaves the fallback, so the scene
  // keeps its order even with a different narration.
  const at = (phrase: string, fallback = 0) => (phrase ? (s.cue(phrase) ?? fallback) : fallback)
  const start = (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback
  return {
    s,
    t: s.t,
    dur,
    at,
    start,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    endAll: (fallback = dur) => s.sentence(Number.MAX_SAFE_INTEGER)?.end ?? fallback,
    /** When the words of a param are said; else the start of a sentence; else a second. */
    beat: (key: string, sentence: number, second: number) => at(txt(props, key), start(sentence, second)),
  }
}

function defaultOf(key: string): unknown {
  // meta is defined further down in this file. That works because it is read while a scene
  // renders, when the whole module has been evaluated.
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text is a choice and stays; anything that is no text gives the default. */
function txt(props: SceneInput, key: string): string {
  // If changeCue is left empty, the empty text goes through to at, and beat then uses the start of
  // the sentence with index 1.
  const value = props.params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/** An empty list counts as not set. */
function list(props: SceneInput, key: string): readonly unknown[] {
  const value = props.params[key]
  // As the nights param has a default of four entries, an empty list gives those four; Credit
  // relies on that when it divides by the number of nights.
  if (Array.isArray(value) && value.length) return value
  const preset = defaultOf(key)
  return Array.isArray(preset) ? preset : []
}

/**
 * Takes any number, also one far outside 0 to 1, so Credit and NightScene can hand it plain time
 * differences.
 */
function sm(v: number): number {
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
/**
 * Because of the clamp a negative time since the title gives 0, so the parts of the credits wait
 * in their starting state.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/** Rises from 0 to 1 within `d` seconds from second `a`. */
const ramp = (t: number, a: number, d: number) => clamp((t - a) / d)
/** Rises over `f` seconds from second `a`, and falls as long from second `b`. */
const win = (t: number, a: number, b: number, f = 0.25) => sm((t - a) / f) * (1 - sm((t - b) / f))
/** Outside its own time a scene stays whole, so that it never darkens in a transition. */
const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.18) =>
  Math.min(t < 0 ? 1 : sm(t / inS), t > dur ? 1 : sm((dur - t) / outS))
/** The remainder, also of a negative value from 0 up to `span`. */
const wrap = (value: number, span: number) => ((value % span) + span) % span

// ---- Palette and lettering

const INK = "#07090d"
const PAPER = "#efe6d2"
const AMBER = "#e8862a"
const EMBER = "#ffb45a"
const MOON = "#ebe8d8"
const SERIF =
  'Baskerville, "Big Caslon", "Hoefler Text", Georgia, "Times New Roman", "Songti SC", "STSong", serif, "Noto Serif CJK SC"'

/** The size at which a line fits its room; `em` is how wide a letter is. */
function fitted(text: string, size: number, room: number, em = 0.8): number {
  const isWide = (char: string) => /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/.test(char)
  const ems = [...text].reduce((sum, char) => sum + (isWide(char) ? 1.1 : em), 0)
  return Math.min(size, room / ems)
}

// ---- The stage

type RootProps = { of: SceneInput; background?: string; opacity?: number; transform?: string; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
function Root({ of: { width, height }, background = INK, opacity = 1, transform, children }: RootProps) {
  // The grid of nights counts in halves of W and H, 960 and 540, and this one scale adapts all of
  // it to the size of the film.
  const scale = Math.min(width / W, height / H)
  const fit =
    width === W && height === H ? undefined : `translate(${(width - W) / 2}px, ${(height - H) / 2}px) scale(${scale})`
  // A transform wraps the children in a Layer of its own, so a movement of the picture is not
  // mixed with the fitting to the film.
  return (
    <div style={{ ...FULL, overflow: "hidden", background, opacity }}>
      <div style={{ position: "absolute", width: W, height: H, overflow: "hidden", transform: fit }}>
        {transform ? <Layer transform={transform}>{children}</Layer> : children}
      </div>
    </div>
  )
}

/** Whatever moves or fades as one. */
function Layer({ children, ...style }: { children?: ReactNode } & CSSProperties) {
  // Credit uses this for its zIndex levels, for the dark veil and for layers that fade in as one.
  return <div style={{ ...FULL, ...style }}>{children}</div>
}

/**
 * The pictures of a night share this coordinate system with the canvases and the HTML around them,
 * so a position means the same point in all three.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

function Finish({ vignette = 0.6 }: { vignette?: number }) {
  // The ellipse follows the shape of the frame, so the darkening reaches all four corners alike.
  const rim = `radial-gradient(ellipse at 50% 50%, rgba(0,0,0,0) 42%, rgba(0,0,0,${vignette}) 100%)`
  return <div style={{ ...FULL, background: rim, pointerEvents: "none" }} />
}

/** A canvas over the whole frame, drawn anew each time. */
function Sheet({ draw, opacity }: { draw: (pen: CanvasRenderingContext2D) => void; opacity?: number }) {
  // Leaves, Motes and Rain each render a Sheet of their own, so this hook sits in a component that
  // may come and go when the kind of night changes.
  const canvas = useCanvas(0, draw)
  const style = { ...FULL, width: "100%", height: "100%", pointerEvents: "none", opacity } as const
  return <canvas ref={canvas} width={W} height={H} style={style} />
}

const LEAF_COLORS = ["#a8471c", "#c9741f", "#7a2f17", "#d79a2c", "#5e3a1c"]

type LeavesProps = {
  frame: number
  amount?: number
  wind?: number
  seed?: number
  n?: number
  opacity?: number
  size?: number
  fall?: number
}

function Leaves(props: LeavesProps) {
  const { frame, amount = 1, wind = 1, seed = 3, n = 60, opacity = 1, size = 1, fall = 1 } = props
  const t = frame / 30
  const draw = (pen: CanvasRenderingContext2D) => {
    // Restarted at each drawing; a generator kept outside would go on with its series, and the
    // leaves would jump about from frame to frame.
    const random = seeded(seed)
    for (let i = 0; i < n; i++) {
      const [x, y, s, phase] = [random() * (W + 400), random() * H, random(), random() * 6.28]
      const [spin, color] = [(random() - 0.5) * 6, LEAF_COLORS[Math.floor(random() * 5)]]
      // A moonlit night passes n = 60 and amount = 0.4, which draws the leaves 0 to 24; a harvest
      // night shows the same ones and adds the rest.
      if (i / n > amount) continue
      const length = (10 + 16 * s) * size
      pen.save()
      pen.translate(
        wrap(x + wind * (180 + 260 * s) * t + 50 * Math.sin(1.7 * t + phase), W + 400) - 200,
        wrap(y + fall * (50 + 70 * s) * t + 34 * Math.sin(2.3 * t + phase), H + 120) - 60,
      )
      // Order matters: the pen is moved, then turned, then squeezed, so the squeeze works along
      // the leaf's own short side whatever way it points.
      pen.rotate(phase + spin * t)
      pen.scale(1, 0.25 + 0.75 * Math.abs(Math.cos(3.1 * t + phase)))
      pen.globalAlpha = 0.55 + 0.45 * s
      pen.fillStyle = color
      pen.beginPath()
      pen.moveTo(-length, 0)
      pen.quadraticCurveTo(0, -1.1 * length, length, 0)
      pen.quadraticCurveTo(0, 1.1 * length, -length, 0)
      pen.fill()
      pen.restore()
    }
  }
  return <Sheet draw={draw} opacity={opacity} />
}

type MotesProps = {
  frame: number
  kind?: string
  amount?: number
  seed?: number
  opacity?: number
  x0?: number
  x1?: number
  y0?: number
  y1?: number
  n?: number
}

/** Embers and wisps that rise, or snow that falls, within a box. */
function Motes(props: MotesProps) {
  const { frame, kind = "ember", amount = 1, seed = 5, opacity = 1, x0 = 0, x1 = W, y0 = 0, y1 = H, n = 140 } = props
  const t = frame / 30
  // Kinds are compared by exact text; frost nights ask for "snow".
  const [isWisp, isSnow] = [kind === "wisp", kind === "snow"]
  const draw = (pen: CanvasRenderingContext2D) => {
    const random = seeded(seed + kind.length)
    for (let i = 0; i < n; i++) {
      const [fx, fy, s, phase] = [random(), random(), random(), random() * 6.28]
      // The numbers of a flake are drawn before it can be skipped, so its place in the series does
      // not depend on amount.
      if (i / n > amount) continue
      const speed = isWisp ? -(12 + 14 * s) : isSnow ? 60 + 80 * s : -(50 + 70 * s)
      const sway = isWisp ? 60 * Math.sin(0.7 * t + phase) : 24 * Math.sin(1.4 * t + phase)
      // Snow also drifts 30 px per second to the right, on top of a sway of up to 24 px either
      // way.
      const x = x0 + wrap(fx * (x1 - x0) + sway + (isSnow ? 30 * t : 0), x1 - x0)
      const y = y0 + wrap(fy * (y1 - y0) + speed * t, y1 - y0)
      const size = isWisp ? 2 + 3 * s : isSnow ? 1.6 + 3.2 * s : 1.2 + 2.2 * s
      if (isWisp) {
        // The gradient ends at the same radius as the arc below, 6 × size, so a wisp has no
        // visible rim.
        const light = pen.createRadialGradient(x, y, 0, x, y, 6 * size)
        light.addColorStop(0, `rgba(190,255,220,${0.75 * (0.5 + 0.5 * Math.sin(2.2 * t + 3 * phase))})`)
        light.addColorStop(1, "rgba(120,220,200,0)")
        pen.fillStyle = light
      } else if (isSnow) {
        pen.fillStyle = `rgba(240,246,255,${0.5 + 0.45 * s})`
      } else {
        pen.fillStyle = `rgba(255,${Math.round(130 + 90 * s)},60,${0.45 + 0.5 * Math.sin(6 * t + phase) ** 2})`
      }
      pen.beginPath()
      pen.arc(x, y, isWisp ? 6 * size : size, 0, 2 * Math.PI)
      pen.fill()
    }
  }
  return <Sheet draw={draw} opacity={opacity} />
}

// ---- The night: moon, clouds, fog and lightning

type MoonProps = { x: number; y: number; r?: number; opacity?: number; glow?: number; tint?: string; id?: string }

/** Every instance of these in one picture needs an `id` of its own, as their gradients are named after it. */
function Moon({ x, y, r = 70, opacity = 1, glow = 1, tint = MOON, id = "moon" }: MoonProps) {
  const seas = [
    [-0.3, -0.2, 0.28],
    [0.25, 0.1, 0.22],
    [-0.05, 0.35, 0.18],
    [0.3, -0.32, 0.12],
  ]
  // A halo is seven times as wide as its moon: for the moonlit night with r = 92 it has a radius
  // of 644 px.
  return (
    <g opacity={opacity}>
      <radialGradient id={`${id}-halo`}>
        <stop offset="0" stopColor={tint} stopOpacity={0.55 * glow} />
        <stop offset=".25" stopColor={tint} stopOpacity={0.18 * glow} />
        <stop offset="1" stopColor={tint} stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-disc`} cx=".42" cy=".4">
        <stop offset="0" stopColor="#fff" />
        <stop offset=".7" stopColor={tint} />
        <stop offset="1" stopColor={tint} stopOpacity={0.9} />
      </radialGradient>
      <circle cx={x} cy={y} r={7 * r} fill={`url(#${id}-halo)`} />
      <circle cx={x} cy={y} r={r} fill={`url(#${id}-disc)`} />
      {seas.map(([dx, dy, size]) => (
        <circle key={dx} cx={x + dx * r} cy={y + dy * r} r={size * r} fill="#8d8a7c" opacity={0.16} />
      ))}
    </g>
  )
}

type CloudsProps = {
  t: number
  seed?: number
  count?: number
  y?: number
  h?: number
  speed?: number
  color?: string
  opacity?: number
  light?: number
  id?: string
}

const PUFFS = [
  [0, 0, 1, 1],
  [-0.32, 0.25, 0.6, 0.8],
  [0.3, 0.18, 0.55, 0.9],
  [0.05, -0.3, 0.5, 0.7],
]

function Clouds(props: CloudsProps) {
  const { t, seed = 1, count = 8, y = 40, h = 360, speed = 14, color = "24,30,44" } = props
  const { opacity = 0.85, light = 0, id = "cl" } = props
  // NightScene passes the length of the kind as seed, so moonlit and harvest, both of seven
  // letters, have the same clouds.
  const random = seeded(seed)
  const clouds = Array.from({ length: count }, () => {
    const [x, cy, w, hh] = [random() * 1.6 * W, y + random() * h, 360 + 700 * random(), 36 + 70 * random()]
    const [v, alpha] = [speed * (0.6 + 0.8 * random()), 0.45 + 0.5 * random()]
    // The wrap is applied to the position at time t, not step by step, so any second can be
    // rendered directly.
    return { cx: wrap(x + v * t, 1.6 * W) - 0.3 * W, cy, w, hh, alpha }
  })
  // The rim light is left out at light = 0, as in a storm; the calm nights pass 0.6.
  return (
    <g opacity={opacity}>
      <radialGradient id={`${id}-g`}>
        <stop offset="0" stopColor={`rgb(${color})`} />
        <stop offset=".6" stopColor={`rgb(${color})`} stopOpacity={0.55} />
        <stop offset="1" stopColor={`rgb(${color})`} stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-l`}>
        <stop offset="0" stopColor="#b9c6d8" stopOpacity={0.5} />
        <stop offset="1" stopColor="#b9c6d8" stopOpacity={0} />
      </radialGradient>
      {clouds.map(({ cx, cy, w, hh, alpha }) => (
        <g key={cy} opacity={alpha}>
          {PUFFS.map(([dx, dy, sw, sh]) => (
            <ellipse
              key={dx}
              cx={cx + dx * w}
              cy={cy + dy * hh}
              rx={0.5 * w * sw}
              ry={hh * sh}
              fill={`url(#${id}-g)`}
            />
          ))}
          {light > 0 && (
            <ellipse cx={cx} cy={cy - 0.45 * hh} rx={0.42 * w} ry={0.35 * hh} fill={`url(#${id}-l)`} opacity={light} />
          )}
        </g>
      ))}
    </g>
  )
}

type FogProps = {
  t: number
  amount?: number
  y0?: number
  y1?: number
  layers?: number
  speed?: number
  tint?: string
  seed?: number
  id?: string
}

/** Fog that flows in a band of the frame, and thins out below it; its nearer layers are faster. */
function Fog(props: FogProps) {
  const {
    t,
    amount = 1,
    y0 = 620,
    y1 = 1080,
    layers = 3,
    speed = 30,
    tint = "200,210,222",
    seed = 2,
    id = "fog",
  } = props
  // Ends before any bank is computed. The nights here pass 0.7 or 0.9, which becomes the opacity
  // of the whole fog.
  if (amount <= 0) return null
  const random = seeded(seed * 7 + 1)
  const color = `rgb(${tint})`
  const banks = Array.from({ length: layers * 7 }, (_, i) => {
    const [x, fy, w, h] = [random() * 1.8 * W, random(), 520 + 680 * random(), 90 + 120 * random()]
    const [phase, alpha] = [random() * 6.28, 0.25 + 0.4 * random()]
    const depth = ((i % layers) + 1) / layers
    return {
      alpha,
      cx: wrap(x + speed * (0.5 + depth) * t, 1.8 * W) - 0.4 * W,
      cy: y0 + fy * (y1 - y0) + 18 * Math.sin(0.4 * t + phase),
      rx: w * (0.7 + 0.5 * depth),
      ry: h * (0.7 + 0.5 * depth),
    }
  })
  // The nights end their fog at 1080, which is H, so the strip below the band is not drawn for
  // them.
  return (
    <Svg style={{ opacity: Math.min(1, amount), pointerEvents: "none" }}>
      <linearGradient id={`${id}-v`} x2="0" y2="1">
        <stop offset="0" stopColor={color} stopOpacity={0} />
        <stop offset="1" stopColor={color} stopOpacity={0.22} />
      </linearGradient>
      <radialGradient id={`${id}-b`}>
        <stop offset="0" stopColor={color} stopOpacity={0.6} />
        <stop offset=".55" stopColor={color} stopOpacity={0.22} />
        <stop offset="1" stopColor={color} stopOpacity={0} />
      </radialGradient>
      <rect y={y0} width={W} height={y1 - y0} fill={`url(#${id}-v)`} />
      {y1 < H && <rect y={-y1 - 160} width={W} height={160} transform="scale(1 -1)" fill={`url(#${id}-v)`} />}
      {banks.map(({ alpha, ...place }) => (
        <ellipse key={alpha} {...place} fill={`url(#${id}-b)`} opacity={alpha} />
      ))}
    </Svg>
  )
}

/** A double flash, with a bolt that belongs to its second. */
function Lightning({ t, at, x = 1200, strength = 1 }: { t: number; at: number; x?: number; strength?: number }) {
  const d = t - at
  // NightScene renders this all through a storm and moves at along in steps; between strikes it
  // gives nothing.
  if (d < 0 || d > 0.45) return null
  const level = (d < 0.08 ? 1 : d < 0.16 ? 0.25 : d < 0.24 ? 0.8 : 0.5 * Math.max(0, 1 - (d - 0.24) / 0.2)) * strength
  // Strikes at 0.3, 2.0 and 3.7 s give the seeds 30, 200 and 370, so each has a bolt of its own.
  const random = seeded(Math.round(100 * at))
  const bolt: string[] = []
  // Walks down in steps of 40 to 100 px, up to 60 px to either side, and stops adding points at
  // 620.
  for (let [px, py] = [x, 0]; py < 620; ) {
    bolt.push(`${px},${py}`)
    px += (random() - 0.5) * 120
    py += 40 + 60 * random()
  }
  return (
    <>
      <Layer background={`rgba(215,228,255,${0.5 * level})`} mixBlendMode="screen" pointerEvents="none" />
      <Svg>
        <polyline points={bolt.join(" ")} fill="none" stroke="#f4f7ff" strokeWidth={4} opacity={level} />
      </Svg>
    </>
  )
}

// ---- The land: dead trees, ridges, riders and pumpkins

type Branches = { w: number; d: string }
/**
 * Up to four nights stand side by side with the same row of trees. They all find the same entries
 * here, so the branching is worked out once and not again in every cell and frame.
 */
const TREE_CACHE = /* @__PURE__ */ new Map<string, readonly Branches[]>()

/** One dead tree that grows up from (0, 0): for each depth of branches their width and their paths. */
function treePaths(seed: number, height: number): readonly Branches[] {
  const key = `${seed}:${height}`
  const known = TREE_CACHE.get(key)
  if (known) return known
  const random = seeded(seed)
  const groups: string[][] = Array.from({ length: 7 }, () => [])
  const grow = (fromX: number, fromY: number, towards: number, length: number, depth: number) => {
    // With each branch at most 0.8 as long as its parent, short trees reach the 6 px limit before
    // the seventh depth.
    if (depth > 6 || length < 6) return
    let [x, y, angle] = [fromX, fromY, towards]
    let d = `M${Math.round(x)} ${Math.round(y)}`
    for (let step = 0; step < 3; step++) {
      // The direction is bent by up to 0.25 radians before each third of the branch, and children
      // continue from the bent direction, which makes the wood look gnarled.
      angle += (random() - 0.5) * 0.5
      x += (Math.cos(angle) * length) / 3
      y += (Math.sin(angle) * length) / 3
      d += `L${Math.round(x)} ${Math.round(y)}`
    }
    groups[depth].push(d)
    const children = depth < 2 && random() > 0.5 ? 3 : 2
    for (let k = 0; k < children; k++) {
      const spread = (k - (children - 1) / 2) * (0.45 + 0.5 * random())
      const jitter = (random() - 0.5) * 0.3
      grow(x, y, angle + spread + jitter, length * (0.64 + 0.16 * random()), depth + 1)
    }
  }
  // y grows downwards in SVG, so -π/2 points up. The trunk leans by at most 0.1 radians and has
  // 34% of the tree's height.
  grow(0, 0, -Math.PI / 2 + (random() - 0.5) * 0.2, 0.34 * height, 0)
  const tree = groups
    .map((paths, depth) => ({ w: height * 0.045 * 0.62 ** depth, d: paths.join("") }))
    .filter(({ d }) => d)
  TREE_CACHE.set(key, tree)
  return tree
}

type TreeRowProps = {
  t: number
  speed?: number
  y?: number
  seed?: number
  count?: number
  height?: number
  color?: string
  opacity?: number
  spread?: number
}

function TreeRow(props: TreeRowProps) {
  const { t, speed = 60, y = 1000, seed = 11, count = 7, height = 520 } = props
  const { color = "#05070b", opacity = 1, spread = 1 } = props
  const random = seeded(seed)
  const span = 1.5 * W * spread
  const trees = Array.from({ length: count }, (_, i) => {
    // Two numbers for place and height, then a third for own in the next line; all three depend on
    // the seed alone, so a row keeps its trees.
    const [x, h] = [((i + 0.6 * random()) * span) / count, height * (0.7 + 0.5 * random())]
    // The nights pass speed 0, so their trees stand still. At spread 1 the places run from -384 to
    // 2496 px.
    return { x: wrap(x - speed * t, span) - 0.2 * W, h: Math.round(h), own: Math.floor(1000 * random()) }
  })
  return (
    <g opacity={opacity} fill="none" stroke={color} strokeLinecap="round" strokeLinejoin="round">
      {trees.map(({ x, h, own }) => (
        <g key={`${own}:${h}`} transform={`translate(${x} ${y})`}>
          {treePaths(seed * 100 + own, h).map(({ w, d }) => (
            <path key={w} d={d} strokeWidth={w} />
          ))}
        </g>
      ))}
    </g>
  )
}

type RidgeProps = {
  y?: number
  amp?: number
  seed?: number
  color?: string
  rough?: number
  opacity?: number
  shift?: number
}

/** A hilly horizon, filled down to the lower edge. */
function Ridge(props: RidgeProps) {
  const { y = 820, amp = 60, seed = 4, color = "#04060a", rough = 1, opacity = 1, shift = 0 } = props
  // The second argument of noise differs for hills and ripples, so the ripples are not a shrunken
  // copy of the hills.
  const noise = noise2d(seed)
  // The outline begins and ends 40 px outside the frame and 10 px below it, so its sides and base
  // do not show.
  const points = [`-40,${H + 10}`]
  for (let x = -40; x <= W + 40; x += 24) {
    const hills = noise(((x + shift) / 520) * rough, 0) * amp
    points.push(`${x},${y + hills + noise(((x + shift) / 140) * rough, 3) * amp * 0.18}`)
  }
  return <polygon points={[...points, `${W + 40},${H + 10}`].join(" ")} fill={color} opacity={opacity} />
}

type SilProps = {
  name: string
  x: number
  y: number
  h: number
  flip?: boolean
  rot?: number
  fill?: string
  opacity?: number
}

/** A silhouette whose middle stands on (x, y). */
function Sil({ name, x, y, h, flip = false, rot = 0, fill = "#040508", opacity = 1 }: SilProps) {
  // An unknown name draws nothing and raises no error.
  const shape = Object.hasOwn(SIL, name) ? SIL[name] : undefined
  if (!shape || opacity <= 0) return null
  const k = h / 1000
  // The horseman is 1405 units wide; at h = 230 the scale is 0.23, and he is about 323 px wide on
  // the screen.
  const place = `translate(${x} ${y}) rotate(${rot}) scale(${flip ? -k : k} ${k}) translate(${-shape.w / 2} -1000)`
  return (
    <g opacity={opacity} transform={place}>
      <path d={shape.d} fill={fill} fillRule="evenodd" />
    </g>
  )
}

/** Makes a still silhouette ride: a bounce in pixels, and a rocking in degrees. */
const gallop = (t: number, rate = 2.6, amp = 1) => ({
  dy: -Math.abs(Math.sin(Math.PI * rate * t)) * 14 * amp,
  rot: 3.2 * amp * Math.sin(2 * Math.PI * rate * t + 0.6),
})
// end of kit

export const meta: SceneMeta = {
  title: "Change the night",
  params: {
    nights: {
      label: "Nights",
      type: "list",
      min: 1,
      max: 4,
      default: ["moonlit", "storm", "harvest", "frost"],
      help: "moonlit, storm, harvest or frost",
      locales: {
        "zh-CN": { label: "夜晚", help: "可以填 moonlit（月夜）、storm（风暴）、harvest（丰收月）、frost（霜夜）" },
      },
    },
    changeCue: {
      label: "Word: four nights",
      type: "text",
      maxLength: 24,
      default: "word",
      locales: { "zh-CN": { label: "提示词：分成四格" } },
    },
    cycleCue: {
      label: "Word: the nights change",
      type: "text",
      maxLength: 24,
      default: "harvest",
      locales: { "zh-CN": { label: "提示词：夜晚轮换" } },
    },
    title: {
      label: "Title",
      type: "text",
      maxLength: 40,
      default: "The Legend of Sleepy Hollow",
      locales: { "zh-CN": { label: "标题" } },
    },
    brand: {
      label: "Made with",
      type: "text",
      maxLength: 24,
      default: "Sorvane",
      locales: { "zh-CN": { label: "制作工具" } },
    },
    line1: {
      label: "First credit",
      type: "text",
      maxLength: 70,
      default: "After the tale by Washington Irving, 1820",
      locales: { "zh-CN": { label: "第一行说明" } },
    },
    line2: {
      label: "Second credit",
      type: "text",
      maxLength: 90,
      default: "Pictures and music written as code · computer voice",
      locales: { "zh-CN": { label: "第二行说明" } },
    },
  },
}

/**
 * Upper and lower colour of the sky. The keys are the kinds of night that the other tables and the
 * comparisons in NightScene use; a kind without an entry gets the moonlit sky.
 */
const SKY: Record<string, readonly [string, string]> = {
  moonlit: ["#13233d", "#070b14"],
  storm: ["#0d1118", "#040507"],
  harvest: ["#3b1b0c", "#0e0605"],
  frost: ["#2a3b50", "#0d141d"],
}
/**
 * There is no entry for storm: NightScene draws no moon then, but still reads a position for its
 * label and takes the moonlit one.
 */
const MOONS: Record<string, { x: number; y: number; r: number; tint: string }> = {
  moonlit: { x: 1450, y: 235, r: 92, tint: MOON },
  harvest: { x: 1330, y: 430, r: 150, tint: "#ffae55" },
  frost: { x: 1460, y: 240, r: 72, tint: "#e2ecf7" },
}
/**
 * Props for Clouds, spread after seed and y. The names must therefore match CloudsProps, and a y
 * or seed put here would win over those of NightScene.
 */
const CALM = { count: 5, h: 240, speed: 20, color: "18,24,36", opacity: 0.6, light: 0.6 }
const STORMY = { count: 10, h: 380, speed: 60, color: "10,12,16", opacity: 0.95, light: 0 }
/**
 * Amount and tint are spread into Fog. Kinds without an entry get a greyish blue haze in
 * NightScene.
 */
const HAZE: Record<string, { amount: number; tint: string }> = {
  harvest: { amount: 0.7, tint: "220,150,95" },
  frost: { amount: 0.9, tint: "225,232,240" },
}
/**
 * The kinds are free text from a param, so an own-property check is needed: a night called
 * "toString" gives undefined and falls back like any unknown one.
 */
const of = <T,>(table: Record<string, T>, kind: string) => (Object.hasOwn(table, kind) ? table[kind] : undefined)
const MONO = "Menlo, monospace"

/**
 * Three phases: one night builds up layer by layer, splits into a grid of up to four, and the
 * first cell grows back to the full frame while its night keeps changing. The credits then fade in
 * above it. All of it is computed from t.
 */
export default function Credit(props: SceneInput) {
  const { t, dur, at, beat, end } = cues(props)
  const { frame } = props
  // The moment of the split: when the cue word is said, else the start of the sentence with index
  // 1, else second 3.
  const change = beat("changeCue", 1, 3)
  // An unsaid cycle word puts the cycling 1.2 s after the split, which leaves time for the grid to
  // be seen.
  const cycleAt = at(txt(props, "cycleCue"), change + 1.2)
  // For change = 3 and no cycle word, split runs from 2.95 to 3.3 s; cycleAt is then 4.2, and
  // merge runs from 4.8 to 5.25 s.
  const [split, merge] = [sm((t - change + 0.05) / 0.35), sm((t - cycleAt - 0.6) / 0.45)]
  // A tenth of a second after the narration's sentence with index 1, but at the latest 2.2 s
  // before the end, so the credits have time to appear. With dur = 10 and a sentence that ends at
  // 9, the title comes at 7.8.
  const titleAt = Math.min(dur - 2.2, end(1, cycleAt + 1) + 0.1)
  const title = sm((t - titleAt) / 0.5)
  // Cut to four because the grid has two columns and two rows; String turns entries of other types
  // into text.
  const nights = list(props, "nights").slice(0, 4).map(String)
  // Switches at the middle of the merge, 0.825 s after cycleAt. From then on the first cell shows
  // the cycled night, and the chips of the cells give way to a single large one.
  const isCycling = merge > 0.5
  // A new night every 0.32 s, round and round. At cycleAt + 1.3 it is floor(0.7 / 0.32) = 2, the
  // third night. The max keeps the index from going negative, and the count still stands at 0 when
  // isCycling turns true, so the first cell changes without a jump.
  const cycled = nights[Math.floor(Math.max(0, t - cycleAt - 0.6) / 0.32) % nights.length]
  // 0 is the full frame and 1 the grid: it rises with split and falls again with merge.
  const f = split * (1 - merge)

  // Lays out one night. Each cell holds a complete frame, drawn at W × H and shrunk, so the nights
  // need not know that they stand in a grid.
  const cell = (night: string, i: number) => {
    // Once the merge is complete the other cells have faded out, and leaving them out saves
    // drawing them.
    if (i && merge >= 1) return null
    // The chips turn one after another, 0.18 s apart: the first from change + 0.15, the fourth
    // from change + 0.69, for 0.22 s each.
    const flip = ramp(t, change + 0.15 + 0.18 * i, 0.22)
    const scale = 1 - 0.5 * f
    const gap = 2 * split
    // The place in the grid grows with f, so all cells start from the upper left corner. Fully
    // split, the fourth stands at 962, 542 and measures 956 × 536.
    const box = { left: (i % 2) * 960 * f + gap, top: Math.floor(i / 2) * 540 * f + gap }
    const size = { width: W * scale - 2 * gap, height: H * scale - 2 * gap }
    // Scaling from the corner keeps the small picture in line with its cell; around the centre it
    // would slide out of the box.
    const inner = { position: "absolute", width: W, height: H, transformOrigin: "0 0" } as const
    // The index in the key keeps cells apart when a night is listed twice. The first cell lies
    // above the others, so it can grow over them while they fade.
    return (
      <div
        key={`${i}${night}`}
        style={{
          position: "absolute",
          ...box,
          ...size,
          overflow: "hidden",
          zIndex: i ? 0 : 1,
          opacity: i ? 1 - merge : 1,
        }}
      >
        <div style={{ ...inner, transform: scale < 1 ? `scale(${scale})` : undefined }}>
          <NightScene kind={isCycling && !i ? cycled : night} t={t} frame={frame} />
        </div>
        {!isCycling && (
          <Chip night={night} x={22} y={18} size={24} turn={(1 - Math.abs(2 * flip - 1)) * 80} isLit={flip > 0.5} />
        )}
      </div>
    )
  }

  // fadeEdges gets 0.25 s at the start but a hundredth of a second at the end, so the credits stay
  // up to the end. While split is 0 a single night is built, complete 0.3 s before the change,
  // though not in less than 0.8 s. The zIndex levels put the chip above the cells and the credits
  // above the chip.
  return (
    <Root of={props} opacity={fadeEdges(t, dur, 0.25, 0.01)}>
      {split <= 0 ? (
        <NightScene
          kind={nights[0] ?? "moonlit"}
          t={t}
          frame={frame}
          build={clamp(t / Math.max(0.8, change - 0.3))}
          tags
        />
      ) : (
        nights.map(cell)
      )}
      {isCycling && (
        <Layer zIndex={2}>
          <Chip night={cycled} x={60} y={50} size={30} isLit />
        </Layer>
      )}
      <Layer zIndex={3}>
        <Layer background={`rgba(4,4,6,${0.66 * title})`} />
        <Credits of={props} since={t - titleAt} opacity={title} />
        <Finish vignette={0.55} />
      </Layer>
    </Root>
  )
}

/**
 * turn is in degrees; isLit marks the chip whose word has been changed.
 */
type ChipProps = { night: string; x: number; y: number; size: number; turn?: number; isLit: boolean }

/**
 * The caller raises turn from 0 to 80 degrees and back to 0, and lights the border at the steepest
 * point, where the change of colour is least seen.
 */
function Chip({ night, x, y, size, turn = 0, isLit }: ChipProps) {
  const border = `2px solid ${isLit ? AMBER : "rgba(239,230,210,.3)"}`
  const box = { background: "rgba(8,8,10,.8)", borderRadius: 10, padding: "8px 16px", border }
  const type = { fontFamily: MONO, fontSize: size, color: PAPER, whiteSpace: "nowrap" } as const
  // Without a turn no transform is set, so a resting chip is drawn as plain text.
  const transform = turn ? `perspective(600px) rotateX(${turn}deg)` : undefined
  return (
    <div style={{ position: "absolute", left: x, top: y, ...box, ...type, transform }}>
      night: "<span style={{ color: EMBER }}>{night}</span>"
    </div>
  )
}

/**
 * since is the time from titleAt and is negative before it. The block is rendered then too, with
 * opacity 0.
 */
function Credits({ of: props, since, opacity }: { of: SceneInput; since: number; opacity: number }) {
  const [title, line1, line2] = ["title", "line1", "line2"].map(key => txt(props, key))
  // The brand lands like a stamp: scale 1.5 until since = 0.5, 1.06 at 0.65, and 1 from 0.8 on.
  // Its opacity is full at 0.75, just before it comes to rest.
  const stamp = 1 + 0.5 * (1 - out3((since - 0.5) / 0.3))
  // The rule below the title grows from its middle to 420 px between 0.2 and 0.8 s, so title, rule
  // and stamp follow one another.
  return (
    <div
      style={{
        position: "absolute",
        top: 300,
        width: W,
        textAlign: "center",
        whiteSpace: "nowrap",
        fontFamily: SERIF,
        color: PAPER,
        textShadow: "0 4px 20px rgba(0,0,0,.9)",
        opacity,
      }}
    >
      <div style={{ fontSize: fitted(title, 96, 1760, 0.58), letterSpacing: 3 }}>{title}</div>
      <div style={{ height: 2, width: 420 * out3((since - 0.2) / 0.6), background: AMBER, margin: "20px auto 22px" }} />
      <div style={{ fontSize: 30, letterSpacing: 2, fontStyle: "italic", opacity: 0.9 }}>{line1}</div>
      <div style={{ fontSize: 24, letterSpacing: 2, marginTop: 14, opacity: 0.75 }}>{line2}</div>
      <div
        style={{
          display: "inline-block",
          marginTop: 34,
          border: `2px solid ${AMBER}`,
          borderRadius: 8,
          padding: "10px 26px",
          fontSize: 30,
          letterSpacing: 8,
          textTransform: "uppercase",
          color: EMBER,
          transform: `scale(${stamp})`,
          opacity: clamp((since - 0.5) * 4),
        }}
      >
        {txt(props, "brand")}
      </div>
    </div>
  )
}

/**
 * Places of the posts across the bridge. They have to lie between 640 and 1280, the two ends of
 * the arch that pier measures from.
 */
const PIERS = [700, 800, 900, 1020, 1120, 1220]

/**
 * kind is free text, not a fixed set. build and tags are passed for the first night alone; the
 * cells of the grid leave them out and show the finished picture.
 */
type NightProps = { kind: string; t: number; frame: number; build?: number; tags?: boolean }

/** One night of a kind. `build` shows its layers one after another, `tags` the names of what draws them. */
function NightScene({ kind, t, frame, build = 1, tags = false }: NightProps) {
  // Seven steps for a build from 0 to 1: layer i starts at i and is full at i + 0.8. At build =
  // 0.5 the value is 3.5, so layer 3 stands at 0.68 and layer 4 is still hidden. Layer 6 is full
  // before the build ends; a step above 6.2 would not be.
  const layer = (i: number) => sm((build * 7 - i) / 0.8)
  const isStorm = kind === "storm"
  // An unknown kind gets the moonlit moon and sky, the default haze below, and no rain, snow or
  // leaves.
  const moon = of(MOONS, kind) ?? MOONS.moonlit
  const haze = of(HAZE, kind) ?? { amount: 0.7, tint: "150,165,190" }
  // 2.4 bounces a second of up to 14 px, with a rocking of up to 3.2 degrees. dy is not positive,
  // so the horse rises from its line but does not sink below it.
  const gait = gallop(t, 2.4)
  // One post of 30 px whose height above the road grows with the distance to the nearer end, to
  // follow the arch. For x = 900 that distance is 260, which lifts the post by 65: it runs from
  // 840 to 810.
  const pier = (x: number) => {
    const d = Math.min(x - 640, 1280 - x)
    return `M${x} ${905 - 0.25 * d}V${875 - 0.25 * d}`
  }
  // Position and text; the text is also the key. The order has to follow the layers, since the
  // index picks the moment: entry i appears when layer i + 1 begins and fades from i + 3.2. For
  // the last two that point lies beyond 7, so they stay until the split.
  const labels = [
    [moon.x - 300, moon.y + 10, "<Moon />"],
    [160, 700, "<Ridge />"],
    [150, 560, "<TreeRow seed={52} />"],
    [760, 760, "<Bridge /> <Church />"],
    [700, 640, '<Sil name="horseman" />'],
    [1240, 860, "<Fog /> <Leaves />"],
  ] as const
  // Painted from back to front: sky, moon, clouds, far ridge, trees, bridge and church, rider,
  // near ridge, then weather. The near ridge has no layer and stands from the first frame. Ids
  // carry the kind, so different nights in the grid keep their own gradients. The rider crosses in
  // 10 s, from -340 to 2260, and jumps back out of sight. Lightning gets a strike 0.3 s into each
  // stretch of 1.7 s.
  return (
    <Layer background={`linear-gradient(${(of(SKY, kind) ?? SKY.moonlit).join()})`}>
      <Svg>
        {!isStorm && <Moon {...moon} opacity={layer(1)} id={`m-${kind}`} />}
        <g opacity={layer(1.5)}>
          <Clouds t={t} seed={kind.length} y={60} {...(isStorm ? STORMY : CALM)} id={`c-${kind}`} />
        </g>
        <Ridge y={760} amp={70} seed={6} color={kind === "harvest" ? "#1c0d07" : "#0b111b"} opacity={layer(2)} />
        <TreeRow t={0} speed={0} y={900} seed={52} count={7} height={520} color="#06080d" opacity={layer(3)} />
        <g opacity={layer(4)}>
          <g fill="none" stroke="#030407">
            <path d="M640 912Q960 820 1280 912" strokeWidth={18} />
            <path d="M640 880Q960 790 1280 880" strokeWidth={7} />
            <path d={PIERS.map(pier).join("")} strokeWidth={6} />
          </g>
          <g transform="translate(1540 860)" fill="#05070b">
            <path d="M-80 0V-110H80V0ZM-95 -110L0 -175L95 -110ZM-22 -160V-250H22V-160ZM-28 -250L0 -330L28 -250Z" />
            {[-50, -14, 22].map(x => (
              <rect key={x} x={x} y={-80} width={22} height={34} fill="#ffb24f" opacity={0.85} />
            ))}
          </g>
        </g>
        <Sil
          name="horseman"
          x={((260 * t) % 2600) - 340}
          y={905 + gait.dy}
          h={230}
          rot={gait.rot}
          fill="#020305"
          opacity={layer(5)}
        />
        <Ridge y={1000} amp={18} seed={10} color="#020304" />
        {tags &&
          labels.map(([x, y, label], i) => (
            <text
              key={label}
              x={x}
              y={y}
              fill={EMBER}
              fontFamily={MONO}
              fontSize={30}
              opacity={win(build * 7, i + 1, i + 3.2, 0.5)}
            >
              {label}
            </text>
          ))}
      </Svg>
      <Layer opacity={layer(6)}>
        <Fog t={t} y0={760} y1={1080} layers={3} speed={30} seed={5} {...haze} id={`f-${kind}`} />
        {isStorm && (
          <>
            <Rain frame={frame} amount={0.9} seed={4} />
            <Lightning t={t} at={Math.floor(t / 1.7) * 1.7 + 0.3} x={1200} strength={0.9} />
          </>
        )}
        {kind === "frost" && <Motes frame={frame} kind="snow" n={220} seed={6} />}
        {(kind === "harvest" || kind === "moonlit") && (
          <Leaves frame={frame} wind={1.4} seed={9} n={60} amount={kind === "harvest" ? 1 : 0.4} />
        )}
      </Layer>
    </Layer>
  )
}

/**
 * angle is the slant, in pixels to the left for each pixel of fall.
 */
type RainProps = { frame: number; amount?: number; angle?: number; seed?: number; opacity?: number }

/**
 * Works like Leaves: each drop is placed from the seed and the time alone, so frames can be
 * rendered in any order.
 */
function Rain({ frame, amount = 1, angle = 0.18, seed = 3, opacity = 1 }: RainProps) {
  const t = frame / 30
  const draw = (pen: CanvasRenderingContext2D) => {
    const random = seeded(seed)
    pen.lineCap = "round"
    for (let i = 0; i < 480; i++) {
      // Five random numbers for each drop, two of them in the next line, all drawn before the
      // skip; so amount changes how many drops fall and not where they are.
      const [x0, y0, length] = [random() * 1.3 * W, random() * H, 30 + 70 * random()]
      const [speed, z] = [1500 + 1300 * random(), random()]
      // With amount = 0.9, as in the storm, the drops 0 to 432 of the 480 are drawn.
      if (i / 480 > amount) continue
      // Falls from 60 px above the frame to 60 px below it, then starts again at the top.
      const y = ((y0 + speed * t) % (H + 120)) - 60
      // Shifted to the left by the same slant as the stroke itself, so a drop moves along its own
      // line. The wrap leaves 288 px outside the frame on each side.
      const x = wrap(x0 - y * angle, 1.3 * W) - 0.15 * W
      // z stands for nearness: alpha from 0.16 to 0.54 and a width from 0.8 to 2.4 px grow
      // together.
      pen.strokeStyle = `rgba(200,214,232,${0.16 + 0.38 * z})`
      pen.lineWidth = 0.8 + 1.6 * z
      pen.beginPath()
      pen.moveTo(x, y)
      pen.lineTo(x - length * angle, y + length)
      pen.stroke()
    }
  }
  return <Sheet draw={draw} opacity={opacity} />
}
