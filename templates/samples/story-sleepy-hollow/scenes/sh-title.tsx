// The title, drawn in code: lightning over a moonlit valley, and letters that light up one by one.
import type { SceneInput, SceneMeta } from "@quenlomir/scene"

// kit
import { clamp, noise2d, seeded, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

// ---- Time, params and easing

const W = 1920
const H = 1080
const FULL: CSSProperties = { position: "absolute", inset: 0 }

/** The narration's times. Every lookup has a second to fall back on, so a rewritten narration loses no picture. */
function cues(props: SceneInput) {
  // Reads the scene clock through a React hook, so cues() has to be called unconditionally while a
  // component renders, as Title does at its top.
  const s = useScene(props)
  const dur = s.seconds
  // An empty phrase skips the lookup and gives the fallback at once. The ?? keeps a cue that falls
  // at second 0, which || would throw away.
  const at = (phrase: string, fallback = 0) => (phrase ? (s.cue(phrase) ?? fallback) : fallback)
  const start = (i: number, fallback = 0) => s.sentence(i)?.start ?? fallback
  return {
    s,
    t: s.t,
    dur,
    at,
    start,
    end: (i: number, fallback = dur) => s.sentence(i)?.end ?? fallback,
    // The index lies beyond any real sentence. If the lookup yields nothing for it, the fallback
    // stands in, which is the scene's whole length unless the caller passes another.
    endAll: (fallback = dur) => s.sentence(Number.MAX_SAFE_INTEGER)?.end ?? fallback,
    /** When the words of a param are said; else the start of a sentence; else a second. */
    beat: (key: string, sentence: number, second: number) => at(txt(props, key), start(sentence, second)),
  }
}

/**
 * Reads `meta`, a const declared near the end of the module. That works because the call happens
 * during a render, after the module has loaded; a call at module level above `meta` would throw.
 */
function defaultOf(key: string): unknown {
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text is a choice and stays; anything that is no text gives the default. */
function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  // A key without a default ends as an empty string, not as the word "undefined", because ??
  // replaces the missing value before String() sees it.
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

/**
 * Eases in and out: the slope is zero at both ends, so a fade starts and stops softly. For example
 * 0.25 gives 0.0625 * 2.5 = 0.156, and 0.5 stays 0.5. The clamp matters, as the cubic turns back
 * outside 0 to 1.
 */
function sm(v: number): number {
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
/**
 * Fast at first, then settling: half of the time already gives 1 - 0.5 ** 3 = 0.875 of the way.
 */
const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/** Outside its own time a scene stays whole, so that it never darkens in a transition. */
const fadeEdges = (t: number, dur: number, inS = 0.2, outS = 0.18) =>
  Math.min(t < 0 ? 1 : sm(t / inS), t > dur ? 1 : sm((dur - t) / outS))
/** The remainder, also of a negative value from 0 up to `span`. */
const wrap = (value: number, span: number) => ((value % span) + span) % span

// ---- Palette and lettering

const INK = "#07090d"
const PAPER = "#efe6d2"
const AMBER = "#e8862a"
const MOON = "#ebe8d8"
const SERIF =
  'Baskerville, "Big Caslon", "Hoefler Text", Georgia, "Times New Roman", "Songti SC", "STSong", serif, "Noto Serif CJK SC"'

/** The size at which a line fits its room; `em` is how wide a letter is. */
function fitted(text: string, size: number, room: number, em = 0.8): number {
  const isWide = (char: string) => /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/.test(char)
  // Spreading the string walks it by code points, so a character stored as a surrogate pair counts
  // once. Wide East Asian characters count 1.1 em, whatever `em` is.
  const ems = [...text].reduce((sum, char) => sum + (isWide(char) ? 1.1 : em), 0)
  // Text is shrunk but not enlarged. With em 0.6 and a room of 1720, 13 Latin letters are 7.8 em
  // and could be 220 px, so 168 stays; 32 letters are 19.2 em and come down to about 89 px. Empty
  // text divides by zero, which gives Infinity, and `size` wins. Letter spacing is not part of the
  // sum.
  return Math.min(size, room / ems)
}

// ---- The stage

type RootProps = { of: SceneInput; background?: string; opacity?: number; transform?: string; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
function Root({ of: { width, height }, background = INK, opacity = 1, transform, children }: RootProps) {
  const scale = Math.min(width / W, height / H)
  // CSS scales about the centre of the box, so the shift has to bring centre to centre. A 1080 ×
  // 1920 film gets scale 0.5625 and a shift of -420, 420. The shift is written before the scale so
  // that it counts in film pixels.
  const fit =
    width === W && height === H ? undefined : `translate(${(width - W) / 2}px, ${(height - H) / 2}px) scale(${scale})`
  // The outer box fills the film and carries background and opacity, so the bars beside a scaled
  // frame have the scene's colour and fade with it. The inner box clips whatever is drawn past the
  // W × H frame.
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
  // The caller's style comes after FULL and can therefore override the position or the inset.
  return <div style={{ ...FULL, ...style }}>{children}</div>
}

/**
 * User units equal the frame's pixels, so coordinates here match those of the HTML elements beside
 * it. Overflow stays visible for shapes that reach past the edge; Root does the clipping.
 */
function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

function Finish({ vignette = 0.6 }: { vignette?: number }) {
  // The gradient's 100% lies in the corners, which puts the middle of an edge at about 71%. With a
  // vignette of 0.75 the corners get 0.75 black and the edge middles about 0.37. It darkens what
  // was painted before it, so it belongs last in the scene.
  const rim = `radial-gradient(ellipse at 50% 50%, rgba(0,0,0,0) 42%, rgba(0,0,0,${vignette}) 100%)`
  return <div style={{ ...FULL, background: rim, pointerEvents: "none" }} />
}

// ---- Light, leaves and motes

const flicker = (t: number, seed = 0) =>
  0.93 + 0.09 * noise2d(97 + seed)(5.5 * t, seed) + 0.05 * Math.sin(19 * t + 3 * seed) * Math.sin(7.3 * t + seed)

/**
 * `color` is a bare "r,g,b" triple, because it is pasted into rgba() with an alpha of its own; a
 * hex colour would break the gradient.
 */
type GlowProps = { x: number; y: number; r: number; t: number; seed?: number; color?: string; strength?: number }

function Glow({ x, y, r, t, seed = 0, color = "255,170,80", strength = 0.55 }: GlowProps) {
  const f = flicker(t, seed)
  // Size and brightness follow the same flicker, so the light swells as it brightens. At f = 1 the
  // radius is 1.04 * r.
  const rr = r * (0.94 + 0.1 * f)
  const light = `rgba(${color},${strength * f}) 0%, rgba(${color},${strength * f * 0.35}) 30%, rgba(${color},0) 70%`
  const disc = { left: x - rr, top: y - rr, width: 2 * rr, height: 2 * rr }
  const background = `radial-gradient(circle closest-side, ${light})`
  return <div style={{ position: "absolute", ...disc, background, mixBlendMode: "screen", pointerEvents: "none" }} />
}

// ---- The night: moon, clouds, fog and lightning

type MoonProps = { x: number; y: number; r?: number; opacity?: number; glow?: number; tint?: string; id?: string }

/** Every instance of these in one picture needs an `id` of its own, as their gradients are named after it. */
function Moon({ x, y, r = 70, opacity = 1, glow = 1, tint = MOON, id = "moon" }: MoonProps) {
  // Offset x, offset y and radius of the dark patches, in units of the moon's radius. The x offset
  // is also the React key, so it must differ from row to row.
  const seas = [
    [-0.3, -0.2, 0.28],
    [0.25, 0.1, 0.22],
    [-0.05, 0.35, 0.18],
    [0.3, -0.32, 0.12],
  ]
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

/**
 * Offset x, offset y, width and height of the ellipses in one cloud, relative to that cloud's
 * size. The x offset doubles as the React key and must stay distinct.
 */
const PUFFS = [
  [0, 0, 1, 1],
  [-0.32, 0.25, 0.6, 0.8],
  [0.3, 0.18, 0.55, 0.9],
  [0.05, -0.3, 0.5, 0.7],
]

function Clouds(props: CloudsProps) {
  const { t, seed = 1, count = 8, y = 40, h = 360, speed = 14, color = "24,30,44" } = props
  const { opacity = 0.85, light = 0, id = "cl" } = props
  // The generator is made anew on every render from the same seed, so the clouds keep their shapes
  // from frame to frame and only `t` moves them. Six numbers are drawn per cloud; another draw or
  // another order changes the whole sky, while a higher count leaves the earlier clouds as they
  // were.
  const random = seeded(seed)
  const clouds = Array.from({ length: count }, () => {
    const [x, cy, w, hh] = [random() * 1.6 * W, y + random() * h, 360 + 700 * random(), 36 + 70 * random()]
    const [v, alpha] = [speed * (0.6 + 0.8 * random()), 0.45 + 0.5 * random()]
    // Drift runs round a loop of 1.6 frame widths, shifted left by 0.3. Centres thus go from -576
    // to 2496 and jump back while they are outside the frame.
    return { cx: wrap(x + v * t, 1.6 * W) - 0.3 * W, cy, w, hh, alpha }
  })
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
  if (amount <= 0) return null
  const random = seeded(seed * 7 + 1)
  const color = `rgb(${tint})`
  const banks = Array.from({ length: layers * 7 }, (_, i) => {
    const [x, fy, w, h] = [random() * 1.8 * W, random(), 520 + 680 * random(), 90 + 120 * random()]
    const [phase, alpha] = [random() * 6.28, 0.25 + 0.4 * random()]
    // Neighbouring banks take turns through the layers. With 3 layers depth is 1/3, 2/3 and 1, so
    // at speed 40 they drift at about 33, 47 and 60 pixels a second, and the faster ones are
    // larger too.
    const depth = ((i % layers) + 1) / layers
    return {
      alpha,
      cx: wrap(x + speed * (0.5 + depth) * t, 1.8 * W) - 0.4 * W,
      cy: y0 + fy * (y1 - y0) + 18 * Math.sin(0.4 * t + phase),
      rx: w * (0.7 + 0.5 * depth),
      ry: h * (0.7 + 0.5 * depth),
    }
  })
  // Where the band ends above the lower edge of the frame, a second strip of 160 px is drawn
  // upside down through the negative y scale. It reuses the same gradient, dense at y1 and clear
  // below, so the fog has no hard lower border.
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
  if (d < 0 || d > 0.45) return null
  // Full light, a dip, a second flash, then a fade from 0.5 that reaches zero 0.44 s after the
  // start. For example d = 0.34 gives 0.5 * 0.5 = 0.25, before `strength`.
  const level = (d < 0.08 ? 1 : d < 0.16 ? 0.25 : d < 0.24 ? 0.8 : 0.5 * Math.max(0, 1 - (d - 0.24) / 0.2)) * strength
  // Seeded from the flash time in hundredths of a second, so the bolt holds one shape through its
  // frames, and flashes at other times get other bolts.
  const random = seeded(Math.round(100 * at))
  const bolt: string[] = []
  // Walks down in steps of 40 to 100 px, swerving up to 60 px sideways. The bolt ends at the last
  // point above y = 620, so it stops somewhere from 520 on.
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
 * Shared by all tree rows and kept as long as the module lives, since growing a tree is recursive
 * and would otherwise be repeated on each frame. Entries are handed out uncopied, hence the
 * readonly type.
 */
const TREE_CACHE = /* @__PURE__ */ new Map<string, readonly Branches[]>()

/** One dead tree that grows up from (0, 0): for each depth of branches their width and their paths. */
function treePaths(seed: number, height: number): readonly Branches[] {
  const key = `${seed}:${height}`
  const known = TREE_CACHE.get(key)
  if (known) return known
  const random = seeded(seed)
  // Seven groups for depths 0 to 6, matching the depth limit in grow(); raising one without the
  // other would push into a missing group.
  const groups: string[][] = Array.from({ length: 7 }, () => [])
  const grow = (fromX: number, fromY: number, towards: number, length: number, depth: number) => {
    if (depth > 6 || length < 6) return
    let [x, y, angle] = [fromX, fromY, towards]
    let d = `M${Math.round(x)} ${Math.round(y)}`
    for (let step = 0; step < 3; step++) {
      // The turn adds up over the three segments, up to 0.25 rad each, so a branch bends instead
      // of zigzagging around its first direction.
      angle += (random() - 0.5) * 0.5
      x += (Math.cos(angle) * length) / 3
      y += (Math.sin(angle) * length) / 3
      d += `L${Math.round(x)} ${Math.round(y)}`
    }
    groups[depth].push(d)
    // The random number is drawn just for the two lowest depths because && stops early. Changing
    // this condition shifts every later draw and so reshapes the trees.
    const children = depth < 2 && random() > 0.5 ? 3 : 2
    for (let k = 0; k < children; k++) {
      // Children fan out evenly around the parent's direction: two get factors -0.5 and 0.5, three
      // get -1, 0 and 1, times 0.45 to 0.95 rad.
      const spread = (k - (children - 1) / 2) * (0.45 + 0.5 * random())
      const jitter = (random() - 0.5) * 0.3
      grow(x, y, angle + spread + jitter, length * (0.64 + 0.16 * random()), depth + 1)
    }
  }
  // SVG's y axis points down, so -π/2 is upwards. The trunk takes 34% of the height, and the
  // branches build the rest.
  grow(0, 0, -Math.PI / 2 + (random() - 0.5) * 0.2, 0.34 * height, 0)
  // Joining a depth into one path keeps a tree to seven elements at most. Width shrinks by 0.62
  // per depth: a height of 520 gives 23.4, 14.5, 9.0 and so on. Depths that got no branch are
  // dropped.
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
    // Every tree has its own slot and strays through at most 0.6 of it, so the trunks keep a gap.
    // Six trees on a span of 2880 get slots of 480 px and stray up to 288.
    const [x, h] = [((i + 0.6 * random()) * span) / count, height * (0.7 + 0.5 * random())]
    // Trees move left and re-enter on the right, at 1.3 frame widths when `spread` is 1. The
    // height is rounded because it becomes part of the cache key in treePaths().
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
  const noise = noise2d(seed)
  const points = [`-40,${H + 10}`]
  // The x positions stay fixed while `shift` moves the place where the noise is read, so a growing
  // shift slides the land to the left. Points run past both sides of the frame to keep the
  // polygon's upright ends out of sight.
  for (let x = -40; x <= W + 40; x += 24) {
    const hills = noise(((x + shift) / 520) * rough, 0) * amp
    points.push(`${x},${y + hills + noise(((x + shift) / 140) * rough, 3) * amp * 0.18}`)
  }
  return <polygon points={[...points, `${W + 40},${H + 10}`].join(" ")} fill={color} opacity={opacity} />
}

type PumpkinProps = {
  x: number
  y: number
  r: number
  t: number
  rot?: number
  light?: number
  carved?: boolean
  opacity?: number
  id?: string
}

/**
 * Offset x and half width of each rib, in radii. The outer ribs come first and the middle one
 * last, so that it lies on top.
 */
const RIBS = [
  [-0.62, 0.42],
  [0.62, 0.42],
  [-0.33, 0.55],
  [0.33, 0.55],
  [0, 0.6],
]
/** For a radius of 1. */
const CARVED =
  "M-.5-.12L-.32-.42L-.14-.12ZM.14-.12L.32-.42L.5-.12ZM-.07.02L0-.12L.07.02ZM-.56.2Q0 .7 .56 .2L.42.3L.28.2L.14.34L0 .24L-.14.34L-.28.2L-.42.3Z"

function Pumpkin(props: PumpkinProps) {
  const { x, y, r, t, rot = 0, light = 1, carved = true, opacity = 1, id = "pk" } = props
  // `light` scales the halo and the brightness of the face together. At 0 the halo is gone, but a
  // carved face is still drawn at 0.55 opacity.
  const f = flicker(t, 5) * light
  return (
    <g transform={`translate(${x} ${y}) rotate(${rot})`} opacity={opacity}>
      <radialGradient id={`${id}-halo`}>
        <stop offset="0" stopColor="#ffb45a" stopOpacity={0.55 * f} />
        <stop offset="1" stopColor="#ff8a2a" stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-skin`} cx=".4" cy=".35">
        <stop offset="0" stopColor="#ffb347" />
        <stop offset=".55" stopColor="#e2701c" />
        <stop offset="1" stopColor="#8a3409" />
      </radialGradient>
      <radialGradient id={`${id}-fire`}>
        <stop offset="0" stopColor="#fff3b0" />
        <stop offset=".6" stopColor="#ffc244" />
        <stop offset="1" stopColor="#ff7a18" />
      </radialGradient>
      {light > 0 && <circle r={3.2 * r} fill={`url(#${id}-halo)`} />}
      <path
        d={`M${-0.07 * r} ${-0.8 * r}Q${-0.04 * r} ${-1.02 * r} ${0.12 * r} ${-1.1 * r}L${0.2 * r} ${-1.02 * r}Q${0.08 * r} ${-0.96 * r} ${0.1 * r} ${-0.78 * r}Z`}
        fill="#4a5a22"
      />
      {RIBS.map(([dx, rx]) => (
        <ellipse
          key={dx}
          cx={dx * r}
          rx={rx * r}
          ry={0.86 * r}
          fill={`url(#${id}-skin)`}
          stroke="#6b2806"
          strokeWidth={0.025 * r}
        />
      ))}
      {carved && (
        <path d={CARVED} transform={`scale(${r})`} fill={`url(#${id}-fire)`} opacity={0.55 + 0.45 * clamp(f)} />
      )}
    </g>
  )
}
// end of kit

export const meta: SceneMeta = {
  title: "Title",
  params: {
    kicker: {
      label: "Line above the title",
      type: "text",
      maxLength: 40,
      default: "The legend of",
      locales: { "zh-CN": { label: "标题上方" } },
    },
    title: {
      label: "Title",
      type: "text",
      maxLength: 32,
      default: "Sleepy Hollow",
      locales: { "zh-CN": { label: "标题" } },
    },
    subtitle: {
      label: "Line below the title",
      type: "text",
      maxLength: 60,
      default: "After Washington Irving, 1820",
      locales: { "zh-CN": { label: "标题下方" } },
    },
  },
}

const SKY = "linear-gradient(#0b1424 0%, #0a1220 45%, #06080d 100%)"

/**
 * Runs on the clock alone, without narration cues: lightning at 0.12 s, kicker from 0.2, letters
 * from 0.45, the amber line from 1.4 and the subtitle from 1.8. The children of Root are painted
 * in order, from the moon at the back to the vignette in front. Moon, Clouds, Fog and Pumpkin
 * appear once each with their default ids; a second one of a kind needs its own.
 */
export default function Title(props: SceneInput) {
  const { t, dur } = cues(props)
  // One flicker value for the whole title, so the letters shimmer together once lit. Letter i
  // starts at 0.45 + 0.07 * i and takes 0.35 s; the last of 13 starts at 1.29 and is full at 1.64.
  const f = flicker(t, 3)
  const title = txt(props, "title")
  const kicker = {
    fontSize: 40,
    letterSpacing: 16,
    textTransform: "uppercase",
    opacity: 0.9 * sm((t - 0.2) / 0.5),
  } as const
  const name = { fontSize: fitted(title, 168, 1720, 0.6), lineHeight: 1.1, letterSpacing: 4, marginTop: 6 }
  const subtitle = { fontSize: 34, letterSpacing: 5, fontStyle: "italic", opacity: 0.85 * sm((t - 1.8) / 0.5) }
  return (
    <Root of={props} background={SKY} opacity={fadeEdges(t, dur, 0.05, 0.01)}>
      <Svg>
        <Moon x={1450} y={300} r={118} glow={1.1} />
        <Clouds t={t + 6} seed={8} count={6} y={150} h={260} speed={40} color="14,20,32" opacity={0.8} light={0.7} />
        <Ridge y={800} amp={70} seed={6} color="#0b111b" shift={10 * t} />
        <TreeRow t={t} y={900} speed={14} seed={31} count={6} height={560} color="#070a10" />
        <Ridge y={930} amp={40} seed={9} color="#05070b" shift={22 * t} />
        <TreeRow t={t} y={1060} speed={30} seed={47} count={4} height={820} color="#030407" spread={1.2} />
      </Svg>
      <Fog t={t} amount={0.6} y0={820} y1={1080} layers={3} speed={40} tint="120,135,160" seed={4} />
      <Svg>
        <Pumpkin x={420} y={915} r={104} t={t} rot={-4} />
      </Svg>
      <Glow x={420} y={915} r={320} t={t} seed={4} color="255,150,60" strength={0.45} />
      <div
        style={{
          position: "absolute",
          top: 330,
          width: W,
          textAlign: "center",
          whiteSpace: "nowrap",
          fontFamily: SERIF,
          color: PAPER,
          textShadow: "0 4px 24px rgba(0,0,0,.9)",
        }}
      >
        <div style={kicker}>{txt(props, "kicker")}</div>
        <div style={{ ...name, minHeight: 185 }}>
          {[...title].map((letter, i) => (
            <span
              key={`${i}${letter}`}
              style={{
                color: i % 2 ? PAPER : "#f4ead2",
                opacity: sm((t - 0.45 - 0.07 * i) / 0.35) * (0.85 + 0.15 * f),
              }}
            >
              {letter}
            </span>
          ))}
        </div>
        <div style={{ height: 2, width: 520 * out3((t - 1.4) / 0.8), background: AMBER, margin: "14px auto 18px" }} />
        <div style={subtitle}>{txt(props, "subtitle")}</div>
      </div>
      <Lightning t={t} at={0.12} x={1180} strength={0.9} />
      <Finish vignette={0.75} />
    </Root>
  )
}
