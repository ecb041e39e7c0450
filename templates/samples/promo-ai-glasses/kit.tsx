// The kit of the glasses advertisement. `npm run kit` copies it into every scene; edit it here.
import {
  assets,
  clamp,
  Icon,
  Media,
  type SceneAsset,
  type SceneInput,
  type SceneMeta,
  seeded,
  useCanvas,
  useScene,
} from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Both names are declared for the type checker alone. The module that this code is copied into has
 * to define them, else the first read throws.
 */
declare const meta: SceneMeta
declare const MEDIA: Record<string, string>

// ---- Times, params and easing

export const W = 1080
export const H = 1920
export const FULL: CSSProperties = { position: "absolute", inset: 0 }

/**
 * Starts and ends with no speed, so a fade has no visible corner; 0.25 gives 0.0625 * 2.5 = 0.156.
 */
export function sm(v: number): number {
  const p = clamp(v)
  return p * p * (3 - 2 * p)
}
/**
 * Fast at first, then settling: half the way in time is 0.875 of the way in value.
 */
export const out3 = (v: number) => 1 - (1 - clamp(v)) ** 3
/**
 * The power alone would stop at 1 - 2 ** -10 = 0.999, so the end is set to exactly 1.
 */
export const outExpo = (v: number) => (v >= 1 ? 1 : 1 - 2 ** (-10 * clamp(v)))
/** Overshoots by an eighth, a little past its middle. */
export function outBack(v: number, s = 1.9): number {
  // `q` runs from -1 to 0, which makes the curve exactly 1 at the end. With the default `s` it
  // peaks at about 1.121 when `v` is 0.563.
  const q = clamp(v) - 1
  return 1 + (s + 1) * q ** 3 + s * q ** 2
}
/**
 * `p` is not clamped, so a value outside 0 to 1 runs on past `a` or `b`.
 */
export const mix = (a: number, b: number, p: number) => a + (b - a) * p
/** 1 at the hit, and nearly nothing `len` seconds later. */
export const hit = (t: number, at: number, len = 0.3) => (t < at ? 0 : Math.exp((-3 * (t - at)) / len))

/**
 * Takes three or six hex digits, with or without the hash. A colour name or an `rgb()` text would
 * give NaN channels, so accents and tints that pass through here must be hex.
 */
export function rgba(hex: string, a: number): string {
  const digits = hex.replace("#", "")
  // Each digit is doubled, so "5cf" becomes "55ccff" and the slices below can read two digits per
  // channel.
  const full = digits.length === 3 ? digits.replace(/./g, "$&$&") : digits
  const [r, g, b] = [0, 2, 4].map(from => Number.parseInt(full.slice(from, from + 2), 16))
  return `rgba(${r},${g},${b},${a})`
}

function defaultOf(key: string): unknown {
  const spec = meta.params?.[key]
  return typeof spec === "object" ? spec.default : undefined
}

/** An empty text is a choice and stays; anything that is no text gives the default. */
export function txt(props: SceneInput, key: string): string {
  const value = props.params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

export function num(props: SceneInput, key: string): number {
  // Null and undefined take the default, but a text such as "fast" ends as 0. A caller for whom 0
  // makes no sense has to replace it, as `clock` does for the tempo.
  const value = Number(props.params[key] ?? defaultOf(key))
  return Number.isFinite(value) ? value : 0
}

/** An empty list counts as not set. */
export function list(props: SceneInput, key: string): readonly unknown[] {
  const value = props.params[key]
  // The entries are not checked, so a caller must expect any kind of value in them.
  if (Array.isArray(value) && value.length) return value
  const preset = defaultOf(key)
  return Array.isArray(preset) ? preset : []
}

/** The picture that was put into a slot, else the plate that the module carries. */
export function slot(props: SceneInput, name: string): SceneAsset | undefined {
  // A bound asset wins over the built-in one. The result is undefined when there is neither, and
  // `Plate` accepts that.
  return assets(props)[name] ?? (MEDIA[name] ? { src: MEDIA[name], kind: "image" } : undefined)
}

/** The music's beats and the narration's words, in scene seconds. Every lookup has a second to fall back on. */
export function clock(props: SceneInput) {
  const s = useScene(props)
  // `||` and not `??`, because `num` reports an unusable tempo as 0, and dividing by that would
  // put the beats at infinity.
  const B = 60 / (num(props, "bpm") || 126)
  const first = num(props, "beatOffset")
  // `k` may be a fraction or negative: at 120 bpm and an offset of 0.2, beat 0.5 is at 0.45 and
  // beat -2 at -0.8.
  const beat = (k: number) => first + k * B
  return {
    s,
    t: s.t,
    dur: s.seconds,
    B,
    beat,
    // `occurrence` counts from 0. An empty phrase goes straight to the fallback, and `??` lets a
    // cue at second 0 stand.
    at: (phrase: string, fallback: number, occurrence = 0) =>
      phrase ? (s.cue(phrase, occurrence) ?? fallback) : fallback,
    start: (i: number, fallback: number) => s.sentence(i)?.start ?? fallback,
    end: (i: number, fallback: number) => s.sentence(i)?.end ?? fallback,
    // Rounds down to the beat that has already sounded. Before the first beat it still gives the
    // first one, so the result can lie after `t`.
    lastBeat: (t: number) => beat(Math.max(0, Math.floor((t - first) / B))),
  }
}

// ---- Camera and layers

/** Every feature begins a little too near, so that its cut lands as a hit. */
export const punch = (t: number) => 1 + 0.045 * (1 - outExpo(t / 0.35))

/**
 * A length of 0 means no fade on that side and keeps the division from being by zero. The smaller
 * of the two fades wins, so in a short scene they are not multiplied into a darker one.
 */
export const fadeEdges = (t: number, dur: number, inS = 0, outS = 0) =>
  Math.min(inS ? sm(t / inS) : 1, outS ? sm((dur - t) / outS) : 1)

export function shake(t: number, at: number, power = 14, len = 0.35): string | undefined {
  const d = t - at
  // Outside the jolt there is no transform at all, and the result can be handed straight to a
  // `transform` style.
  if (d < 0 || d > len) return undefined
  // The strength falls evenly from `power` to 0, so the picture is back in place when the jolt
  // ends. At the hit itself the sine is 0 and the cosine 1, which makes the first move purely
  // vertical: 0.7 * 14 = 9.8 px by default.
  const k = (1 - d / len) * power
  return `translate(${Math.sin(95 * d) * k}px, ${Math.cos(70 * d) * 0.7 * k}px)`
}

type StageProps = { of: SceneInput; background?: string; opacity: number; transform?: string; children: ReactNode }

/** The root of a scene. All inside it is laid out in W × H pixels; a film of another size shows that frame whole. */
export function Stage({ of, background = "#05070a", opacity, transform, children }: StageProps) {
  const { width, height, fonts } = of
  // The smaller ratio fits the whole frame in. A film of 1920 × 1080 gives 1080 / 1920 = 0.5625,
  // so the stage is 607.5 px wide and starts 656.25 px from the left.
  const scale = Math.min(width / W, height / H)
  // The shift is written before the scale and so counts in film pixels. It fits together with the
  // origin at the top left corner, set below; another origin would move the stage off centre.
  const fit = `translate(${(width - W * scale) / 2}px, ${(height - H * scale) / 2}px) scale(${scale})`
  const frame = { position: "absolute", left: 0, top: 0, width: W, height: H, overflow: "hidden" } as const
  return (
    <div style={{ ...FULL, overflow: "hidden", background, opacity, fontFamily: fonts.text }}>
      <div style={{ ...frame, transform: fit, transformOrigin: "0 0" }}>
        {/* The background once more, as layers blend only with what lies in the transformed frame. */}
        <div style={{ ...FULL, background, transform }}>{children}</div>
      </div>
    </div>
  )
}

type PlateProps = {
  asset: SceneAsset | undefined
  frame: number
  scale?: number
  x?: number
  y?: number
  rotate?: number
  origin?: string
  opacity?: number
  children?: ReactNode
}

/** What is drawn into a plate moves with its picture. */
export function Plate({ asset, frame, scale = 1, x = 0, y = 0, rotate = 0, ...rest }: PlateProps) {
  const { origin = "50% 50%", opacity = 1, children } = rest
  // The picture is turned first, then scaled, then shifted, so `x` and `y` are stage pixels
  // whatever the scale is.
  const transform = `translate(${x}px, ${y}px) scale(${scale}) rotate(${rotate}deg)`
  return (
    <div style={{ ...FULL, overflow: "hidden", opacity }}>
      <div style={{ ...FULL, transform, transformOrigin: origin }}>
        <Media asset={asset} frame={frame} fit="cover" style={{ width: "100%", height: "100%" }} />
        {children}
      </div>
    </div>
  )
}

export function Svg({ children, style }: { children?: ReactNode; style?: CSSProperties }) {
  // One unit of the view box is one stage pixel as long as the parent fills the stage, so paths
  // can use the same coordinates as positioned elements.
  return (
    <svg viewBox={`0 0 ${W} ${H}`} width="100%" height="100%" style={{ ...FULL, overflow: "visible", ...style }}>
      {children}
    </svg>
  )
}

/**
 * `style` comes last and may move an edge, as the shine in `Glass` does with `bottom`.
 */
export const Fill = ({ style }: { style: CSSProperties }) => <div style={{ ...FULL, ...style }} />

// ---- Texts

export function typed(text: string, p: number): string {
  // Spreading splits by code points. Slicing the string itself could cut a character such as 𠮷 in
  // half.
  const characters = [...text]
  // Rounding down means that the last character shows only once `p` reaches 1: three characters at
  // 0.7 give 2.1, so two.
  return characters.slice(0, Math.floor(clamp(p) * characters.length)).join("")
}

export function Caret({ on, color, h }: { on: boolean; color: string; h: number }) {
  // An unlit caret leaves the layout, and its 4 px of width and 4 px of margin go with it.
  if (!on) return null
  const bar = { display: "inline-block", width: 4, height: h, marginLeft: 4, verticalAlign: "middle" }
  return <span style={{ ...bar, background: color }} />
}

/** About how wide a bold line is, in its own height. */
export function emsOf(text: string): number {
  // The first match decides. East Asian characters and those made of two code units take a full
  // em, then come narrow, wide and capital letters. "Hi 5" is 0.76 + 0.32 + 0.32 + 0.6 = 2 ems.
  const widthOf = (char: string) => {
    if (/[\u1100-\u11ff\u2e80-\uffef]/.test(char) || char.length > 1) return 1
    if (/[ilj.,'’:;!|() ]/.test(char)) return 0.32
    if (/[mwMW—…@%]/.test(char)) return 1
    if (/[A-Z]/.test(char)) return 0.76
    return 0.6
  }
  return [...text].reduce((sum, char) => sum + widthOf(char), 0)
}

/** What a line's size and spacing are multiplied by, so that it fits its room. */
export function fit(text: string, size: number, room: number, spacing = 0): number {
  // Spacing is counted after the last character too. Two full-width characters at 100 px with a
  // spacing of 5 need 210 px, so a room of 110 gives 110 / 210.
  const width = emsOf(text) * size + [...text].length * spacing
  // A line that has room to spare keeps its size, as the factor never exceeds 1.
  return width > room ? room / width : 1
}

// ---- What the wearer sees

export function Lens({ accent, amount = 1 }: { accent: string; amount?: number }) {
  // Clear in the middle and dark towards the rim; `amount` fades this layer and the reflection
  // together.
  const edge = "radial-gradient(ellipse 75% 62% at 50% 46%, rgba(0,0,0,0) 55%, rgba(0,0,0,.55) 100%)"
  const reflection = `linear-gradient(128deg, rgba(255,255,255,.07) 0%, rgba(255,255,255,0) 22%, ${rgba(accent, 0)} 70%, ${rgba(accent, 0.05)} 100%)`
  return (
    <>
      <Fill style={{ background: edge, opacity: amount }} />
      <Fill style={{ background: reflection, opacity: amount }} />
    </>
  )
}

type GlassProps = {
  x: number
  y: number
  w: number
  h: number
  accent: string
  p?: number
  radius?: number
  tint?: string
  style?: CSSProperties
  children?: ReactNode
}

/** A frosted panel. Nothing behind it is blurred: a blur costs much, and its edges differ from frame to frame. */
export function Glass({ x, y, w, h, accent, p = 1, radius = 30, tint = "#0b1418", style, children }: GlassProps) {
  if (p <= 0) return null
  // Position and scale follow `k`, the opacity follows `p`. At 0.5 the panel is 70% opaque, 3.25
  // px low and at 0.9925 of its size; it is fully opaque from about 0.71 on.
  const k = out3(p)
  const fill = `linear-gradient(160deg, ${rgba(tint, 0.62)} 0%, ${rgba(tint, 0.42)} 60%, ${rgba(accent, 0.1)} 100%)`
  const lights = `0 0 36px ${rgba(accent, 0.22)}, inset 0 1px 0 rgba(255,255,255,.18), 0 18px 40px rgba(0,0,0,.35)`
  return (
    <div
      style={{
        position: "absolute",
        left: x,
        top: y,
        width: w,
        height: h,
        boxSizing: "border-box",
        borderRadius: radius,
        overflow: "hidden",
        opacity: clamp(1.4 * p),
        transform: `translateY(${(1 - k) * 26}px) scale(${mix(0.94, 1, k)})`,
        background: fill,
        border: `2px solid ${rgba(accent, 0.55)}`,
        boxShadow: lights,
        ...style,
      }}
    >
      <Fill style={{ bottom: "55%", background: "linear-gradient(rgba(255,255,255,.1), rgba(255,255,255,0))" }} />
      {children}
    </div>
  )
}

type ChipProps = {
  x: number
  y: number
  icon?: string
  text: string
  accent: string
  color?: string
  p?: number
  size?: number
  dot?: string
  fonts: SceneInput["fonts"]
  /** It ends before the edge of the frame, unless something else stands in its way. */
  room?: number
}

export function Chip({ x, y, icon, text, accent, color = "#f2f6f7", p = 1, dot, fonts, ...rest }: ChipProps) {
  if (p <= 0 || !text) return null
  // `x` is the chip's left edge, so the default room leaves 40 px free at the right of the stage.
  const { size: wanted = 32, room = W - 40 - x } = rest
  // What the text cannot use, in multiples of the size: 2 * 0.62 padding, 1.05 + 0.4 for the icon
  // with its gap, 0.42 + 0.4 for the dot with its gap, then 4 px of border. These factors must
  // change together with the styles below.
  const beside = wanted * (1.24 + (icon ? 1.45 : 0) + (dot ? 0.82 : 0)) + 4
  const size = wanted * fit(text, wanted, room - beside, 1)
  return (
    <div
      style={{
        position: "absolute",
        left: x,
        top: y,
        display: "flex",
        alignItems: "center",
        gap: 0.4 * size,
        padding: `${0.34 * size}px ${0.62 * size}px`,
        borderRadius: size,
        background: rgba("#081013", 0.58),
        border: `2px solid ${rgba(accent, 0.6)}`,
        boxShadow: `0 0 24px ${rgba(accent, 0.25)}`,
        color,
        fontFamily: fonts.text,
        fontSize: size,
        fontWeight: 600,
        letterSpacing: 1,
        whiteSpace: "pre",
        opacity: clamp(3 * p),
        transform: `scale(${outBack(p)})`,
        transformOrigin: "0 50%",
      }}
    >
      {dot && <span style={{ ...disc(0.42 * size), background: dot, boxShadow: `0 0 ${0.6 * size}px ${dot}` }} />}
      {icon && <Icon name={icon} size={1.05 * size} color={accent} />}
      <span>{text}</span>
    </div>
  )
}

/**
 * `flex: "none"` keeps the dot round in a row that is short of space.
 */
export const disc = (size: number): CSSProperties => ({ width: size, height: size, borderRadius: "50%", flex: "none" })

type BracketsProps = {
  x: number
  y: number
  w: number
  h: number
  color: string
  p?: number
  len?: number
  thick?: number
  opacity?: number
}

/** The corners of a viewfinder close in on their target. */
export function Brackets({ x, y, w, h, color, p = 1, len = 70, thick = 6, opacity = 1 }: BracketsProps) {
  if (p <= 0) return null
  // The corners start 140 px outside the target and are halfway in when `p` is only 0.1.
  const away = 140 * (1 - outExpo(p))
  const [left, top, right, bottom] = [x - away, y - away, x + w + away, y + h + away]
  // `dx` and `dy` are the signs of the two arms, which point from the corner along the sides of
  // the target. The result is path data, so the component has to stand inside an `Svg`.
  const corner = (cx: number, cy: number, dx: number, dy: number) =>
    `M${cx + dx * len} ${cy}L${cx} ${cy}L${cx} ${cy + dy * len}`
  const d = [corner(left, top, 1, 1), corner(right, top, -1, 1), corner(right, bottom, -1, -1)]
  return (
    <path
      d={[...d, corner(left, bottom, 1, -1)].join("")}
      fill="none"
      stroke={color}
      strokeWidth={thick}
      strokeLinecap="round"
      strokeLinejoin="round"
      opacity={clamp(2 * p) * opacity}
      style={{ filter: `drop-shadow(0 0 10px ${color})` }}
    />
  )
}

type WaveProps = {
  t: number
  x: number
  y: number
  w: number
  h: number
  color: string
  bars?: number
  level?: number
}

export function Wave({ t, x, y, w, h, color, bars = 18, level = 1 }: WaveProps) {
  const cell = w / bars
  const bar = (_: unknown, i: number) => {
    // The height depends on nothing but the time and the bar's index, so a frame looks the same
    // however often it is drawn. The factor stays between 0.25 and 1.
    const a = 0.25 + 0.75 * Math.abs(Math.sin(7.3 * t + 1.7 * i) * Math.sin(3.1 * t + 0.9 * i + 1.3))
    // At a level of 0 a row of marks 4 px tall remains. Each bar is centred on the middle of the
    // box and fills 0.55 of its cell.
    const tall = Math.max(4, h * a * level)
    const place = { x: x + i * cell, y: y + (h - tall) / 2, width: 0.55 * cell, height: tall, rx: 0.27 * cell }
    return <rect key={i} {...place} fill={color} />
  }
  return <g>{Array.from({ length: bars }, bar)}</g>
}

// ---- Product shots

type SweepProps = { t: number; at: number; len?: number; color?: string; strength?: number; angle?: number }

/** Light that runs across the frame. It brightens what is lit, and leaves black black. */
export function Sweep({ t, at, len = 0.7, color = "#ffffff", strength = 0.85, angle = 115 }: SweepProps) {
  const p = (t - at) / len
  if (p < 0 || p > 1) return null
  // The band reaches 14% to each side, so going from -30 to 130 starts and ends it wholly outside
  // the gradient.
  const c = mix(-30, 130, out3(p))
  const band = `linear-gradient(${angle}deg, ${rgba(color, 0)} ${c - 14}%, ${color} ${c}%, ${rgba(color, 0)} ${c + 14}%)`
  return <Fill style={{ background: band, mixBlendMode: "overlay", opacity: strength * Math.sin(Math.PI * p) }} />
}

type ParticlesProps = {
  frame: number
  seed?: number
  count?: number
  color: string
  mode?: "drift" | "burst" | "gather"
  cx?: number
  cy?: number
  p?: number
  opacity?: number
}

/**
 * `%` keeps the sign in JavaScript, so the size is added before the second one: -10 in 1080
 * becomes 1070.
 */
const wrap = (value: number, size: number) => ((value % size) + size) % size

export function Particles({ frame, seed = 1, count = 160, color, mode = "drift", ...rest }: ParticlesProps) {
  const { cx = W / 2, cy = H / 2, p = 0, opacity = 1 } = rest
  const tt = frame / 30
  const ref = useCanvas(frame, context => {
    // The generator starts afresh in each drawing, so particle `i` gets the same numbers in every
    // frame. Created outside, it would run on and the particles would jump.
    const r = seeded(seed)
    context.fillStyle = color
    for (let i = 0; i < count; i++) {
      // Six numbers are drawn per particle in every mode. Another draw, or another order, changes
      // the whole pattern for every seed.
      const [a, d, s, homeX, homeY, ph] = [2 * Math.PI * r(), 0.3 + 0.9 * r(), r(), W * r(), H * r(), 6.28 * r()]
      let [x, y, radius, alpha] = [0, 0, 1.5 + 3.5 * s, 0.35 + 0.6 * s]
      if (mode === "drift") {
        x = wrap(homeX + 30 * Math.sin(0.7 * tt + ph) + 12 * tt * (s - 0.5), W)
        // Particles rise by 20 to 70 px a second and return at the bottom. A large `s` also means
        // bigger and brighter, which gives depth.
        y = wrap(homeY - tt * (20 + 50 * s), H)
      } else {
        // The distance ends or starts at 270 to 1080 px from the centre: "burst" moves outwards
        // and "gather" runs the same way back.
        const far = 900 * d * (mode === "burst" ? out3(p) : 1 - out3(p))
        x = cx + Math.cos(a) * far
        y = cy + Math.sin(a) * far * 1.1
        if (mode === "burst") {
          alpha *= 1 - 0.85 * clamp(p)
          // Gathering particles are fully there at half time. From 0.85 on they fade, down to a
          // tenth at the end.
          radius *= 1.3 - 0.7 * clamp(p)
        } else alpha *= clamp(2 * p) * (1 - 6 * clamp(p - 0.85))
      }
      context.globalAlpha = clamp(alpha)
      context.beginPath()
      context.arc(x, y, radius, 0, 2 * Math.PI)
      context.fill()
    }
    // The context outlives this drawing, so it is not left with the last particle's opacity.
    context.globalAlpha = 1
  })
  return <canvas ref={ref} width={W} height={H} style={{ ...FULL, width: "100%", height: "100%", opacity }} />
}

type LogoProps = {
  x: number
  y: number
  size: number
  accent: string
  text?: string
  p?: number
  name: string
  latin: string
  fonts: SceneInput["fonts"]
}

/** A lens with a feather in it, and the name beside it. */
export function Logo({ x, y, size, accent, text = "#f3f6f7", p = 1, name, latin, fonts }: LogoProps) {
  if (p <= 0) return null
  // The three parts overlap in time: the ring closes from 0 to 0.6, the feather turns in from 0.25
  // to 0.75, and the name follows from 0.4 on.
  const [ring, feather, word] = [clamp(p / 0.6), out3((p - 0.25) / 0.5), outBack((p - 0.4) / 0.6)]
  const r = 0.46 * size
  // The ring is drawn as a single dash of growing length. The gap after it is a little longer than
  // the circle, so no second dash can begin.
  const around = 2 * Math.PI * r
  const left = x - 0.22 * size
  const room = W - 40 - left
  // The two lines are fitted separately, so a long name does not shrink the line below it. Each
  // factor is applied to both size and spacing.
  const nameFit = fit(name, 0.62 * size, room, 0.06 * size)
  const latinFit = fit(latin, 0.22 * size, room, 0.16 * size)
  // Points of the feather are given in units of the ring's radius, with the ring's centre at 0, 0.
  const at = (u: number, v: number) => `${u * r} ${v * r}`
  const blade = `M${at(-0.62, 0.62)}C${at(-0.72, -0.1)} ${at(-0.08, -0.66)} ${at(0.62, -0.66)}C${at(0.66, 0.06)} ${at(0.1, 0.6)} ${at(-0.62, 0.62)}Z`
  return (
    <>
      <Svg style={{ filter: `drop-shadow(0 0 ${0.12 * size}px ${rgba(accent, 0.7)})` }}>
        <g transform={`translate(${x - 0.87 * size} ${y})`} fill="none" strokeLinecap="round">
          {ring > 0 && (
            <circle
              r={r}
              stroke={accent}
              strokeWidth={0.06 * size}
              strokeDasharray={`${ring * around} ${around * 1.01}`}
              transform="rotate(-210)"
            />
          )}
          <g opacity={feather} transform={`rotate(${mix(-30, 0, feather)}) scale(${mix(0.6, 1, feather)})`}>
            <path d={blade} fill={rgba(text, 0.95)} />
            <path d={`M${at(-0.78, 0.78)}L${at(0.5, -0.52)}`} stroke={accent} strokeWidth={0.035 * size} />
          </g>
        </g>
      </Svg>
      <div
        style={{
          position: "absolute",
          left,
          top: y - size / 2,
          height: size,
          display: "flex",
          flexDirection: "column",
          justifyContent: "center",
          gap: 0.1 * size,
          fontFamily: fonts.text,
          lineHeight: 1,
          whiteSpace: "pre",
          opacity: clamp(1.5 * word),
          transform: `translateX(${-(1 - clamp(word)) * 30}px)`,
        }}
      >
        <span
          style={{
            fontSize: 0.62 * size * nameFit,
            fontWeight: 800,
            color: text,
            letterSpacing: 0.06 * size * nameFit,
          }}
        >
          {name}
        </span>
        <span
          style={{
            fontSize: 0.22 * size * latinFit,
            fontWeight: 600,
            color: accent,
            letterSpacing: 0.16 * size * latinFit,
          }}
        >
          {latin}
        </span>
      </div>
    </>
  )
}
