// The opening and chapter 1 of the overview film in Chinese, where every character is one square wide.
import { clamp, type SceneInput, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The component reads its fallbacks from the `default` entries of sentence and docs here, so they
 * are working values as well as descriptions; removing one breaks the fallback.
 */
export const meta = {
  title: "总览片：开场与写一句",
  description: "大字打出标语，行尾的光标变成播放键；一句话写进输入卡，文档飞入，按下生成后每个字化作一盏灯。",
  aspects: ["landscape"],
  params: {
    chapter: "0 是开场，1 是第 01 章",
    startFrame: "这一幕在全片中的第一帧",
    grid: "配乐的节拍 {beat0, beat}，单位为秒",
    sentence: { label: "写下的那句话", type: "text", default: "入夜了，城市的灯一盏一盏亮起来", maxLength: 18 },
    docs: { label: "文档格式", type: "list", default: ["PDF", "DOCX", "HTML", "MD"], max: 4 },
  },
}

/**
 * The layout of the opening counts on five characters in the first part and four in the second.
 * Another length needs new factors in FIRST_X, SECOND_X and END_X, and in DroppedHalf.
 */
const TAGLINE = ["写下一句，", "实时成片"]
const COPY = {
  header: "新建作品：写一句话，或者拖入一份文档",
  caption: "一个念头，或一份文档",
  captionAccent: "或一份文档",
  button: "生成",
}
/**
 * FlyingCharacter's start height of 508 follows from this height: the card's top is 520 - 165 =
 * 355, the typed row starts 108 lower, and half its height is 45. Changing the height alone would
 * make the sentence jump at take-off.
 */
const INPUT = { height: 330, captionSpacing: "normal" }
const TAG_SPACING = "normal"
/**
 * Both the size of a typed character and the step between flying ones, which works because each
 * character fills a square of this size.
 */
const TEXT_FONT = 66

// kit ../overview-kit/clock.tsx
const W = 1920
const H = 1080

/**
 * rgba() reads colours as three pairs of hex digits, so these must keep the six-digit form. A
 * short one such as #ABC would give NaN for blue.
 */
const INK = "#15241E"
const DEEP = "#08100D"
const PAPER = "#F2F3EF"
const LIME = "#C9F65A"
const MUTE = "#8FA39A"
const WARM = "#FFE9BF"

/** The brand mark's play key, on the mark's square of 100 units. */
const MARK_PLAY = { x: 64.5, cy: 73.5, h: 22.75 }
const PLAY_ROUNDING = 2.73

/**
 * Fast at first: x = 0.1 already gives 0.5. The case for x >= 1 is needed because the formula
 * alone ends at 0.999, and clamp makes negative x exactly 0, which the `q <= 0` tests rely on.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
const inCubic = (x: number) => clamp(x) ** 3
/**
 * Does not clamp t. Callers here pass eased values that already lie between 0 and 1.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

function inOut(x: number): number {
  const t = clamp(x)
  // Two cubic halves that meet at 0.5: 0.25 gives 0.0625 and 0.75 gives 0.9375.
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

function rgba(hex: string, alpha: number): string {
  // The leading # may be absent. "#C9F65A" with alpha 0.3 becomes rgba(201,246,90,0.3).
  const digits = hex.replace(/^#/, "")
  const [r, g, b] = [0, 2, 4].map(at => Number.parseInt(digits.slice(at, at + 2), 16))
  return `rgba(${r},${g},${b},${alpha})`
}

const BEAT_WEIGHTS = [0.65, 0.8, 0.5, 1]

/** The drum: peaks on every beat, most on the fourth, and dies away at once. */
function kick(b: number, beatSec: number): number {
  // Bars have four beats, so 4 * b counts beats. Before the first beat this is negative, and the
  // remainder in JavaScript would be too; adding 4 and taking it again keeps the index in range:
  // beat -1 gives index 3.
  const beat = Math.floor(4 * b)
  // The distance into the beat is turned into seconds before the decay, so the drum dies away
  // equally fast at any tempo. Halfway through a beat of 0.42858 s about 17 percent of the peak is
  // left.
  return BEAT_WEIGHTS[((beat % 4) + 4) % 4] * Math.exp((-(4 * b - beat) * beatSec) / 0.12)
}

/** Where a scene's frame lies in the whole film. */
function filmClock({ frame, fps, params }: SceneInput) {
  // A missing grid becomes an empty object, so that each of its values falls back by itself.
  const grid = (params.grid ?? {}) as { beat0?: unknown; beat?: unknown }
  const beatSec = Number(grid.beat ?? 0.42858)
  const startFrame = Number(params.startFrame ?? 0)
  const gf = startFrame + frame
  // Time since the first beat, divided by the length of a bar. With the default grid a bar lasts
  // 1.71432 s, so b is about -0.245 at the film's start and 1 at about 2.134 s. Since startFrame
  // is included, the scenes share one count and the limits on b below are places in the whole
  // film.
  return { startFrame, gf, beatSec, b: (gf / fps - Number(grid.beat0 ?? 0.4198)) / (4 * beatSec) }
}

/**
 * An empty string counts as no text and gives the fallback.
 */
const textOr = (value: unknown, fallback: string) => (typeof value === "string" && value ? value : fallback)

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

const place = (left: number, top: number): CSSProperties => ({ position: "absolute", left, top })

/** One line in the middle of the stage. */
const centred = (top: number): CSSProperties => ({
  ...place(0, top),
  width: W,
  textAlign: "center",
  whiteSpace: "pre",
})

/** Fades in while it comes up from `distance` pixels below. */
const risen = (q: number, distance: number): CSSProperties => ({
  opacity: q,
  transform: `translateY(${(1 - q) * distance}px)`,
})
// end of kit

// kit
const CHAPTERS = ["写一句", "现场播", "边看边改", "交给 agent", "带走"]

/** At most seven characters each: a card stands for one bar. */
const SUBTITLES = ["从一句话开始", "每一帧当场画出", "配色节奏随手调", "你说，agent 改画面", "满意了再导出 MP4"]

const CARD = { sublineLeft: 706, sublineAt: 0.2, haloWidth: 440 }

/**
 * Characters start a sixteenth of a bar apart, the first at s = 0.1. They are inline-block because
 * a transform has no effect on plain inline text; the `pre` that Slate sets keeps a space from
 * collapsing in a box of its own.
 */
function ChapterName({ text, s }: { text: string; s: number }) {
  return (
    <div style={{ ...place(700, 418), fontSize: 170, fontWeight: 800, lineHeight: 1.2, letterSpacing: "-0.01em" }}>
      {[...text].map((character, i) => (
        <span key={i} style={{ display: "inline-block", ...risen(outExpo((s - 0.1 - 0.0625 * i) / 0.12), 36) }}>
          {character}
        </span>
      ))}
    </div>
  )
}
// end of kit

// kit ../overview-kit/furniture.tsx
const twoDigits = (n: number) => String(n).padStart(2, "0")

/** A soft ellipse of light, such as "60% 50% at 50% 52%", that is gone at `end` percent. */
const glow = (ellipse: string, hex: string, alpha: number, end = 75) =>
  `radial-gradient(${ellipse}, ${rgba(hex, alpha)}, transparent ${end}%)`

function Grain({ seed, opacity = 0.05 }: { seed: string; opacity?: number }) {
  // Made anew from the same seed on each render, so the dots keep their places from frame to
  // frame. Each circle draws its numbers in the order x, y, radius, opacity; another order gives
  // another pattern.
  const r = seeded(seed)
  return (
    <svg width={W} height={H} style={FULL} fill={PAPER}>
      {Array.from({ length: 260 }, (_, i) => (
        <circle key={i} cx={r() * W} cy={r() * H} r={0.6 + 1.4 * r()} fillOpacity={opacity * (0.4 + r())} />
      ))}
    </svg>
  )
}

/** A text with some of its words in another colour. */
function Accented({ text, accents, color = LIME }: { text: string; accents: string[]; color?: string }) {
  // Takes the first accent and leaves the others to the recursive call, which searches only the
  // text after it. The accents must therefore come in the order of the text, and one that is not
  // found also ends the search for those behind it.
  const [accent, ...others] = accents
  const at = accent ? text.indexOf(accent) : -1
  if (at < 0) return text
  return (
    <>
      {text.slice(0, at)}
      <span style={{ color }}>{accent}</span>
      <Accented text={text.slice(at + accent.length)} accents={others} color={color} />
    </>
  )
}

/** A triangle with round corners. */
function Key({ points, color, rounding }: { points: string; color: string; rounding: number }) {
  // The stroke straddles the edge, so the shape grows by half of `rounding` on each side. The
  // button's key, from 3 to 20 with rounding 3, covers 1.5 to 21.5 and just fits its 22 pixel svg.
  return <polygon points={points} fill={color} stroke={color} strokeWidth={rounding} strokeLinejoin="round" />
}

/** The card with which chapter n opens, s bars after its start. */
function Slate({ n, s, font }: { n: number; s: number; font: string }) {
  // Drives the filling of the number: `front` runs from 150, the number's left edge, to 670
  // between s = 0.04 and 0.38. The solid number is clipped at `front`, while its outline is there
  // from the start.
  const sweep = outExpo((s - 0.04) / 0.34)
  const front = 150 + 520 * sweep
  const background = `${glow("55% 70% at 22% 52%", "#2A4A3E", 0.9, 70)}, ${INK}`
  // Spread into two text elements, outline and fill, which must share position and type exactly so
  // that the fill stays inside the outline. The digits go along as `children`.
  const number = { x: 150, y: 640, fontSize: 400, fontWeight: 800, letterSpacing: -12, children: twoDigits(n) }
  const label = { fontSize: 26, fontWeight: 600, letterSpacing: "0.34em", color: MUTE, opacity: clamp(s / 0.1) }
  const subline = { fontSize: 44, fontWeight: 500, color: rgba(PAPER, 0.72) }
  return (
    <div style={{ ...FULL, background, fontFamily: font, color: PAPER, whiteSpace: "pre" }}>
      <Grain seed={`slate-${n}`} />
      <svg width={W} height={H} style={FULL}>
        <clipPath id={`slate-${n}-fill`}>
          <rect width={front} height={H} />
        </clipPath>
        <filter id={`slate-${n}-blur`} x="-150%" y="-10%" width="400%" height="120%">
          <feGaussianBlur stdDeviation={9} />
        </filter>
        <text {...number} fill="none" stroke={rgba(PAPER, 0.55)} strokeWidth={2.5} />
        <text {...number} fill={PAPER} clipPath={`url(#slate-${n}-fill)`} />
        {sweep < 0.995 && (
          <g fill={LIME} opacity={1 - 0.7 * sweep}>
            <rect x={front - 14} y={300} width={28} height={380} opacity={0.5} filter={`url(#slate-${n}-blur)`} />
            <rect x={front - 3} y={300} width={6} height={380} />
          </g>
        )}
      </svg>
      <div style={{ ...place(158, 236), ...label }}>{`CHAPTER ${twoDigits(n)} / 05`}</div>
      <ChapterName text={CHAPTERS[n - 1]} s={s} />
      <div style={{ ...place(CARD.sublineLeft, 640), ...subline, ...risen(outExpo((s - CARD.sublineAt) / 0.1), 14) }}>
        {SUBTITLES[n - 1]}
      </div>
      <Rail n={n} s={s} />
    </div>
  )
}

function Rail({ n, s }: { n: number; s: number }) {
  return (
    <div style={{ ...place(158, 896), width: 1604, display: "flex", gap: 22, fontSize: 22 }}>
      {CHAPTERS.map((name, i) => {
        const isCurrent = i + 1 === n
        const isPast = i + 1 < n
        const color = isCurrent ? PAPER : rgba(PAPER, isPast ? 0.5 : 0.3)
        const accent = isCurrent ? LIME : color
        // Past chapters are full and coming ones empty. With n = 3, bars one and two stand at
        // 100%, the third fills between s = 0.05 and 0.65, and the last two stay at 0.
        const filled = isCurrent ? outExpo((s - 0.05) / 0.6) : Number(isPast)
        return (
          <div key={i} style={{ flex: 1, color, fontWeight: isCurrent ? 700 : 500 }}>
            <span style={{ color: accent, marginRight: 10 }}>{twoDigits(i + 1)}</span>
            {name}
            <div style={{ marginTop: 14, borderRadius: 2, background: rgba(PAPER, 0.14) }}>
              <div style={{ width: `${100 * filled}%`, height: 4, borderRadius: 2, background: accent }} />
            </div>
          </div>
        )
      })}
    </div>
  )
}

function Tag({ n, font, a = 1 }: { n: number; font: string; a?: number }) {
  // A dark patch behind the tag keeps it readable over lights and flash. The row after it is
  // positioned too, because otherwise the absolutely placed patch would paint over the text.
  const halo = `radial-gradient(closest-side, ${rgba(DEEP, 0.62)}, transparent)`
  const textShadow = `0 0 4px ${DEEP}, 0 0 10px ${DEEP}`
  const dotColor = (k: number) => (k === n ? LIME : rgba(PAPER, k < n ? 0.55 : 0.22))
  return (
    <div style={{ ...place(72, 52), opacity: a, fontFamily: font, fontSize: 26, whiteSpace: "pre" }}>
      <div style={{ ...place(-60, -34), width: CARD.haloWidth, height: 104, background: halo }} />
      <div style={{ position: "relative", display: "flex", alignItems: "center", gap: 14, textShadow }}>
        <span style={{ fontWeight: 800, color: LIME, letterSpacing: TAG_SPACING }}>{twoDigits(n)}</span>
        <span style={{ fontWeight: 700, color: PAPER }}>{CHAPTERS[n - 1]}</span>
        <span style={{ display: "flex", gap: 7, marginLeft: 8 }}>
          {[1, 2, 3, 4, 5].map(k => (
            <span key={k} style={{ width: k === n ? 22 : 7, height: 7, borderRadius: 4, background: dotColor(k) }} />
          ))}
        </span>
      </div>
    </div>
  )
}
// end of kit

// kit ../overview-kit/hook.tsx
const HOOK_FONT = 168

/** On for the first half of each beat, and all the time before the first. */
const blink = (b: number) => (4 * b) % 1 < 0.55

function hookBeats(b: number) {
  // The timing of the opening, in bars: the second half drops at 1, light fills it from 1.04 to
  // 1.46, and the key grows from 1.5 to 1.62. The caret stays lit from 0.25 to 1.5, while typing
  // goes on, and blinks outside that span.
  return {
    slam: outExpo((b - 1) / 0.1),
    sweep: outExpo((b - 1.04) / 0.42),
    playQ: outExpo((b - 1.5) / 0.12),
    isCaretOn: (b >= 0.25 && b < 1.5) || blink(b),
  }
}

function HookGround({ b, font, children }: { b: number; font: string; children: ReactNode }) {
  // The light behind the line grows from alpha 0.55 to 1 as the second half slams in.
  const light = glow("60% 50% at 50% 52%", "#1A3029", 0.55 + 0.45 * hookBeats(b).slam)
  return (
    <div style={{ ...FULL, background: `${light}, ${DEEP}`, fontFamily: font, color: PAPER }}>
      <Grain seed="hook" opacity={0.04} />
      {children}
    </div>
  )
}

/** The caret, grown into the brand's play key; for an SVG. */
function HookKey({ b, beatSec, x, y }: { b: number; beatSec: number; x: number; y: number }) {
  const { playQ } = hookBeats(b)
  // Nothing is drawn until bar 1.5. From then on the key grows from 40 percent of its size while
  // the caret fades by the same playQ, so that one seems to turn into the other.
  if (playQ <= 0) return null
  // The points lie around the origin, 0.35 of h to the left and 0.55 to the right, so the scale in
  // the transform swells the key about (x, y) and doesn't push it aside.
  const { h } = MARK_PLAY
  return (
    <g transform={`translate(${x} ${y}) scale(${(3.4 + 0.3 * kick(b, beatSec)) * (0.4 + 0.6 * playQ)})`}>
      <filter id="hook-glow" x="-70%" y="-70%" width="240%" height="240%">
        <feGaussianBlur stdDeviation={18} />
      </filter>
      <circle r={40} fill={LIME} opacity={0.22 * clamp((b - 1.5) / 0.5)} filter="url(#hook-glow)" />
      <g opacity={playQ}>
        <Key
          points={`${-0.35 * h},${-h / 2} ${0.55 * h},0 ${-0.35 * h},${h / 2}`}
          color={LIME}
          rounding={PLAY_ROUNDING}
        />
      </g>
    </g>
  )
}

function HookWordmark({ b, top, text }: { b: number; top: number; text: string }) {
  const type = { fontSize: 34, fontWeight: 600, letterSpacing: "0.42em", color: rgba(PAPER, 0.7) }
  return <div style={{ ...centred(top), ...type, ...risen(outExpo((b - 1.62) / 0.16), 12) }}>{text}</div>
}
// end of kit

// kit ../overview-kit/write-lights.tsx
/** The bar on which word or character i lands: one on each eighth note. */
const keyAt = (i: number) => 3.5 + i * 0.125

/** `at` is the word or character that lights it. */
type Bokeh = { x: number; y: number; r: number; a: number; warm: boolean; at: number; drift: number }

function bokehs(n: number, per = 5): Bokeh[] {
  // The seed is fixed, so calling this in every frame returns the same lamps. Each lamp takes six
  // numbers whichever branch `far` chooses, which keeps the later lamps independent of that
  // choice.
  const r = seeded("ov-bokeh")
  return Array.from({ length: n * per }, (_, i) => {
    const far = r() < 0.6
    // Far lamps are small, brighter and move at 0.3 of the speed; near ones are large, faint and
    // move fully, which gives depth. With five per character, lamps 0 to 4 light with character 0
    // and lamps 5 to 9 with character 1.
    return {
      x: 60 + 1800 * r(),
      y: 120 + 820 * r(),
      r: far ? 10 + 22 * r() : 34 + 60 * r(),
      a: far ? 0.35 + 0.4 * r() : 0.12 + 0.18 * r(),
      warm: r() > 0.14,
      at: Math.floor(i / per),
      drift: far ? 0.3 : 1,
    }
  })
}

type Context = CanvasRenderingContext2D

function cleared(canvas: HTMLCanvasElement | null): Context | null {
  // The canvas is null when React detaches the ref, and then there is nothing to draw on. Clearing
  // comes before the callers' own early returns, so a faded-out layer doesn't keep its last
  // picture.
  const context = canvas?.getContext("2d") ?? null
  context?.clearRect(0, 0, W, H)
  return context
}

function fading(gradient: CanvasGradient, hex: string, ...stops: [at: number, alpha: number][]) {
  // Changes the gradient it was given and returns it, so that a call can stand directly where a
  // fill style is wanted.
  for (const [at, alpha] of stops) gradient.addColorStop(at, rgba(hex, alpha))
  return gradient
}

function disc(context: Context, x: number, y: number, radius: number, fill: string | CanvasGradient) {
  context.fillStyle = fill
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
}

function drawBokeh(canvas: HTMLCanvasElement | null, b: number, lamps: Bokeh[]) {
  const context = cleared(canvas)
  // Reaches 0 at b = 8.8, the moment at which WriteStage drops this canvas.
  const fade = 1 - clamp((b - 8.2) / 0.6)
  if (!context || fade <= 0) return
  for (const lamp of lamps.filter(({ at }) => b >= keyAt(at))) {
    // Three factors: the lamp's own strength, its quick lighting up with its character, and the
    // common fade after take-off.
    const alpha = lamp.a * outExpo((b - keyAt(lamp.at)) / 0.25) * fade
    // A sway of up to 10 pixels plus a steady drift to the left, both scaled by depth. At b = 8
    // the drift is 30 pixels for a near lamp and 9 for a far one.
    const x = lamp.x + (Math.sin(0.9 * b + lamp.at) * 10 - (b - 3) * 6) * lamp.drift
    const y = lamp.y - (b - 3) * 4 * lamp.drift
    const light = context.createRadialGradient(x, y, 0, x, y, lamp.r)
    disc(context, x, y, lamp.r, fading(light, lamp.warm ? WARM : LIME, [0, alpha], [0.62, 0.55 * alpha], [1, 0]))
  }
}

/**
 * The height to which everything on the ground shrinks with distance. The camera stands 60 above
 * the ground, so a ground point lies 54000 / z below this line: 90 pixels at z = 600. The flying
 * characters head for the same height.
 */
const HORIZON = 430

/** A point Y above the ground and z ahead of the camera. */
const onStage = (X: number, Y: number, z: number) => [960 + (900 * X) / z, HORIZON + (900 * (60 - Y)) / z] as const

function strokeThrough(context: Context, points: (readonly [number, number])[], style: string | CanvasGradient) {
  context.strokeStyle = style
  context.beginPath()
  // On an empty path the first lineTo acts as a moveTo, so no separate start is needed, and an
  // empty list draws nothing.
  for (const point of points) context.lineTo(...point)
  context.stroke()
}

function drawGrid(canvas: HTMLCanvasElement | null, b: number) {
  const context = cleared(canvas)
  const gridA = clamp((b - 8.4) / 0.4)
  if (!context || gridA <= 0) return
  // How far the camera has travelled: 380 units per bar, with a burst of up to 2600 more between
  // 9.15 and 10. At 9.15 it stands at 285, at 10 at 3208.
  const camZ = 380 * (b - 8.4) + 2600 * inCubic((b - 9.15) / 0.85)

  context.lineWidth = 1.4
  for (let i = -14; i <= 14; i++) {
    // Lines along the way of travel look the same wherever the camera is, so camZ plays no part
    // here. The shift of 50 puts the middle of a lane, not a line, in the centre of the stage.
    const [far, near] = [6000, 45].map(z => onStage(100 * i + 50, 0, z))
    const nearing = context.createLinearGradient(0, far[1], 0, near[1])
    strokeThrough(context, [far, near], fading(nearing, LIME, [0, 0], [1, 0.38 * gridA]))
  }
  // Cross lines stand at fixed multiples of 100 and the camera passes them. With camZ = 250 the
  // first is j = 3, 50 units ahead; 60 of them are tried in each frame.
  for (let j = Math.ceil(camZ / 100); j < camZ / 100 + 60; j++) {
    // Dividing by a very small z would throw the line far below the stage.
    if (100 * j - camZ < 40) continue
    const [, y] = onStage(0, 0, 100 * j - camZ)
    const across = [0, W].map(x => [x, y] as const)
    // Fades out toward the horizon, where the lines crowd together. Full strength comes 120 pixels
    // below it, which is z = 450.
    strokeThrough(context, across, rgba(LIME, 0.3 * gridA * clamp((y - HORIZON) / 120)))
  }
  drawImpact(context, (b - 9.02) / 0.7, gridA)
  drawPillars(context, b, camZ, gridA)
  // A haze around the horizon: its brightest stop, at 0.6 of the way from 290 to 520, lies at 428.
  context.fillStyle = fading(context.createLinearGradient(0, 290, 0, 520), LIME, [0, 0], [0.6, 0.14 * gridA], [1, 0])
  context.fillRect(0, 290, W, 230)
}

function drawImpact(context: Context, ring: number, gridA: number) {
  if (ring <= 0 || ring >= 1) return
  const radius = 120 + 3200 * outExpo(ring)
  // The last of the 97 points repeats the first and so closes the circle. Points nearer than 40 or
  // behind the camera are dropped before projection, since a negative z would flip them to the
  // other side.
  const points = Array.from({ length: 97 }, (_, k) => (k / 96) * 2 * Math.PI)
    .map(angle => [radius * Math.cos(angle), 3000 + radius * Math.sin(angle)])
    .filter(([, z]) => z >= 40)
    .map(([X, z]) => onStage(X, 0, z))
  context.lineWidth = 3
  strokeThrough(context, points, rgba(LIME, 0.85 * (1 - ring) * gridA))
}

function drawPillars(context: Context, b: number, camZ: number, gridA: number) {
  const r = seeded("ov-grid-pillars")
  for (let i = 0; i < 420; i++) {
    // The five numbers are drawn before any `continue`. Were they drawn later, a pillar skipped in
    // one frame would shift the numbers of those after it, and the whole field would jump.
    const [ix, iz, hh, warm, jitter] = [Math.floor(26 * r()) - 13, Math.floor(60 * r()), r(), r() > 0.14, r()]
    // These two columns stand at about -50 and 50. Leaving them out keeps the middle free for the
    // camera and the flying characters.
    const isAvenue = ix === 0 || ix === -1
    const X = 100 * ix + 50 + (jitter - 0.5) * 30
    const Z = 300 + 100 * iz
    const z = Z - camZ
    // Growth spreads outward from X = 0, Z = 3000: a pillar 1600 units away starts 0.35 bars later
    // than one at the centre, at b = 9.4.
    const grow = outExpo((b - 9.05 - (Math.hypot(X, Z - 3000) / 3200) * 0.7) / 0.3)
    if (isAvenue || grow <= 0 || z < 40) continue
    const [x, foot] = onStage(X, 0, z)
    // Squaring hh makes tall pillars rare, and the exponential lowers them toward the sides. With
    // hh = 0.5 and X = 900 the full height is about 78.
    const [, top] = onStage(X, (30 + 520 * hh ** 2 * Math.exp(-Math.abs(X) / 900)) * grow, z)
    // Pillars well outside the stage are skipped; the margin of 80 leaves those whose width or
    // foot light still reaches in.
    if (x < -80 || x > W + 80) continue

    const width = clamp((900 * 26) / z, 1.5, 14)
    // The last factor dims a pillar as the camera nears it, from full at z = 320 to nothing at 60,
    // so that it has vanished before the cut at 40 and does not pop out.
    const alpha = clamp(1.5 * grow) * gridA * clamp((z - 60) / 260)
    const color = warm ? WARM : LIME
    const rising = context.createLinearGradient(0, foot, 0, top)
    context.fillStyle = fading(rising, color, [0, 0.8 * alpha], [0.7, 0.35 * alpha], [1, 0])
    context.fillRect(x - width / 2, top, width, foot - top)
    disc(context, x, foot, clamp(0.6 * width, 1.4, 7), rgba(color, alpha))
  }
}
// end of kit

// kit ../overview-kit/write.tsx
const TAKE_OFF = 8.05

const docsOr = (value: unknown, fallback: string[]) =>
  (Array.isArray(value) && value.length ? value.map(String) : fallback).slice(0, 4)

type WriteStageProps = { b: number; font: string; docs: string[]; lamps: Bokeh[]; typed: ReactNode; flying: ReactNode }

function WriteStage({ b, font, docs, lamps, typed, flying }: WriteStageProps) {
  const background = `${glow("70% 60% at 50% 55%", "#1C342C", 0.85)}, ${DEEP}`
  // Rises from 9.6 to 9.75 and then stays at 1, so the stage ends in light while the flying layer
  // is removed at 9.9.
  const flash = clamp((b - 9.6) / 0.15)
  // The arrow functions given as refs are new in each render, so React calls them again every
  // time; that is what repaints the canvases. Between 8.4 and 8.8 both are mounted, and the lamps
  // fade out while the grid fades in.
  return (
    <div style={{ ...FULL, overflow: "hidden", background, fontFamily: font, color: PAPER }}>
      {b < 8.8 && <canvas ref={canvas => drawBokeh(canvas, b, lamps)} width={W} height={H} style={FULL} />}
      {b > 8.4 && <canvas ref={canvas => drawGrid(canvas, b)} width={W} height={H} style={FULL} />}
      <Grain seed="write" opacity={0.035} />
      {b >= 6 && b < 8 && (
        <div style={{ ...FULL, perspective: 1400, perspectiveOrigin: "50% 48%" }}>
          {docs.map((kind, i) => (
            <DocCard key={i} b={b} i={i} kind={kind} />
          ))}
        </div>
      )}
      {b >= 6 && b < TAKE_OFF && <WriteCaption b={b} />}
      <InputCard b={b} docs={docs} typed={typed} />
      {b >= TAKE_OFF && b < 9.9 && flying}
      {flash > 0 && <div style={{ ...FULL, background: glow("60% 40% at 50% 40%", LIME, 0.55 * flash, 100) }} />}
      <Tag n={1} font={font} />
    </div>
  )
}

function WriteCaption({ b }: { b: number }) {
  const q = outExpo((b - 6) / 0.12)
  const type = { fontSize: 64, fontWeight: 800, letterSpacing: INPUT.captionSpacing }
  // `risen` also sets an opacity. The one written after it must stay last, or the fade-out at the
  // end is lost.
  return (
    <div style={{ ...centred(150), ...type, ...risen(q, 16), opacity: q * (1 - clamp((b - 7.9) / 0.12)) }}>
      <Accented text={COPY.caption} accents={[COPY.captionAccent]} />
    </div>
  )
}

/** From the input card's centre: x, y, depth, turn and tilt. */
const docPos = [
  [-840, -120, -220, 22, -7],
  [-760, 150, -40, 14, 5],
  [840, -130, -220, -22, 6],
  [770, 140, -40, -14, -4],
]

function DocCard({ b, i, kind }: { b: number; i: number; kind: string }) {
  const q = outExpo((b - 6 - 0.25 * i) / 0.3)
  if (q <= 0) return null
  const [x, y, z, turn, tilt] = docPos[i]
  // The fade-out from 7.6 to 8 is complete when the stage unmounts the documents. The rise is
  // short: clamp(2 * q) is full once q is 0.5, a mere 0.03 bars after the start.
  const sheet: CSSProperties = {
    ...place(960 + x - 120, 520 + y - 160),
    width: 240,
    height: 320,
    opacity: clamp(2 * q) * (1 - clamp((b - 7.6) / 0.4)),
    transform: `translateZ(${lerp(-2600, z, q) - (b - 6) * 30}px) rotateY(${turn}deg) rotateZ(${tilt}deg)`,
  }
  // Inside what moves, so that it is blurred once and not in every frame.
  const paper: CSSProperties = {
    position: "absolute",
    inset: 0,
    borderRadius: 14,
    background: PAPER,
    boxShadow: "0 30px 60px rgba(0,0,0,0.5)",
    filter: z < -100 ? "blur(2px)" : undefined,
  }
  const fold = `linear-gradient(225deg, ${DEEP} 50%, #C8CEC4 50%)`
  return (
    <div style={sheet}>
      <div style={paper}>
        <div style={{ ...place(196, 0), width: 44, height: 44, background: fold }} />
        <div style={{ ...place(24, 26), fontSize: 46, fontWeight: 800, color: INK, letterSpacing: "-0.01em" }}>
          {kind}
        </div>
        {[180, 160, 186, 120, 176, 150, 96].map((width, k) => {
          // The first bar is darker than the six below it and so reads as a heading.
          const background = rgba(INK, k ? 0.16 : 0.42)
          return <div key={k} style={{ ...place(24, 108 + 26 * k), width, height: 9, borderRadius: 5, background }} />
        })}
      </div>
    </div>
  )
}

const isPressed = (b: number) => b >= 8 && b < 8.12

function InputCard({ b, docs, typed }: { b: number; docs: string[]; typed: ReactNode }) {
  const cardIn = outExpo((b - 3) / 0.35)
  const tilt = inOut((b - 3) / 3)
  // Cubic, so the card hardly moves at first: at 8.35, half the time, only an eighth of the way is
  // done. At 8.6 it is 1 and the card is no longer rendered.
  const leave = inCubic((b - 8.1) / 0.5)
  if (leave >= 1) return null
  const card: CSSProperties = {
    ...place(370, 520 - INPUT.height / 2),
    width: 1180,
    height: INPUT.height,
    borderRadius: 30,
    background: `linear-gradient(160deg, ${rgba("#2A4639", 0.97)}, ${rgba("#13221C", 0.97)})`,
    boxShadow: `inset 0 0 0 1.5px ${rgba(PAPER, 0.2)}, 0 40px 80px rgba(0,0,0,0.55)`,
    opacity: cardIn * (1 - leave),
    transformOrigin: "50% 60%",
    transform: `translateY(${(1 - cardIn) * 140 + leave * 260}px) rotateX(${lerp(14, 4, tilt) + leave * 40}deg)
      rotateY(${lerp(-11, -3, tilt)}deg) scale(${lerp(0.94, 1.02, tilt) * (isPressed(b) ? 0.985 : 1)})`,
  }
  const row: CSSProperties = { position: "absolute", left: 44, display: "flex", alignItems: "center", gap: 12 }
  const chip = { padding: "6px 14px", borderRadius: 10, border: `1.5px solid ${rgba(PAPER, 0.25)}` }
  // Perspective must sit on the parent of the card that turns. `pre` is inherited by the typed
  // row, where a character that is a space would otherwise collapse.
  return (
    <div style={{ ...FULL, perspective: 1600, perspectiveOrigin: "50% 45%", whiteSpace: "pre" }}>
      <div style={card}>
        {b >= 5.5 && b < 6.1 && <Sheen left={lerp(-300, 1260, inOut((b - 5.5) / 0.55))} />}
        <div style={{ ...row, top: 34, fontSize: 26, color: rgba(PAPER, 0.58) }}>
          <span style={{ width: 12, height: 12, borderRadius: 6, background: LIME }} />
          {COPY.header}
        </div>
        {typed}
        <div style={{ ...row, bottom: 36, fontSize: 22, fontWeight: 700, color: rgba(PAPER, 0.7) }}>
          {docs.map((kind, i) => (
            <span key={i} style={chip}>
              {kind}
            </span>
          ))}
        </div>
        <GenerateButton b={b} />
      </div>
    </div>
  )
}

function Sheen({ left }: { left: number }) {
  // The wrapper repeats the card's radius and clips the band, which starts at -300 and ends at
  // 1260, so with its 220 pixels it begins and ends outside the card of 1180.
  const background = `linear-gradient(90deg, transparent, ${rgba(PAPER, 0.14)}, transparent)`
  return (
    <div style={{ position: "absolute", inset: 0, borderRadius: 30, overflow: "hidden" }}>
      <div style={{ ...place(left, 0), width: 220, height: "100%", background, transform: "skewX(-18deg)" }} />
    </div>
  )
}

function GenerateButton({ b }: { b: number }) {
  const ring = (b - 8) / 0.3
  const button: CSSProperties = {
    position: "absolute",
    right: 40,
    bottom: 30,
    display: "flex",
    alignItems: "center",
    gap: 12,
    padding: "14px 30px",
    borderRadius: 16,
    background: LIME,
    color: INK,
    fontSize: 32,
    fontWeight: 800,
    transform: isPressed(b) ? "scale(0.93)" : undefined,
    boxShadow: b >= 8 ? `0 0 0 ${30 * outExpo(ring)}px ${rgba(LIME, 0.35 * (1 - clamp(ring)))}` : undefined,
  }
  return (
    <div style={button}>
      {COPY.button}
      <svg width={22} height={24}>
        <Key points="3,2 20,12 3,22" color={INK} rounding={3} />
      </svg>
    </div>
  )
}

/** Flashes in the middle of what has landed `since` bars ago. */
function Spark({ since }: { since: number }) {
  if (since < 0 || since >= 0.14) return null
  // The margin of -4, half the dot's size, puts its centre and not its corner on the parent's
  // middle, so the scaling spreads evenly.
  const dot = { width: 8, height: 8, margin: -4, borderRadius: 4, background: LIME, boxShadow: `0 0 18px ${LIME}` }
  const flash = { opacity: 1 - since / 0.14, transform: `scale(${1 + 30 * since})` }
  return <span style={{ position: "absolute", left: "50%", top: "50%", ...dot, ...flash }} />
}

/** A piece of the line at t of its flight: how far away, how far above its straight way, and how much still text. */
function flight(t: number) {
  const e = inOut(t)
  // Distance grows from 1 to 10, and callers divide sizes and offsets by it.
  const z = 1 + 9 * e
  // Text until t = 0.2, then a crossfade into light that is complete at 0.4.
  const asText = 1 - clamp((t - 0.2) / 0.2)
  // The lift is 0 at both ends and is divided by z like other heights. At t = 0.5, z is 5.5 and
  // the lift about 25 pixels.
  return { z, lift: (Math.sin(e * Math.PI) * 140) / z, asText, opacity: 1 - clamp((t - 0.85) / 0.15) }
}

const lightRadius = (z: number, asText: number) => Math.max(2, (12 / z) * (1 - asText) + 2)
// end of kit

export default function OverviewType(input: SceneInput) {
  const { params, fonts } = input
  const { b, beatSec } = filmClock(input)
  // A missing chapter counts as 0 and gives the opening. Any other number, and also text that is
  // not a number, leads to the typing chapter.
  if (Number(params.chapter ?? 0) === 0) return <Hook b={b} beatSec={beatSec} font={fonts.text} />
  const sentence = textOr(params.sentence, meta.params.sentence.default)
  return <Write b={b} font={fonts.text} sentence={sentence} docs={docsOr(params.docs, meta.params.docs.default)} />
}

const BASELINE = 560
/**
 * Centres the line together with its gaps and the key: (1920 - 1552 - 150) / 2 = 109. The second
 * half then starts at 959, and the caret's final place is 1657.
 */
const FIRST_X = (W - (9 * HOOK_FONT + 40) - 150) / 2
const SECOND_X = FIRST_X + 5 * HOOK_FONT + 10
const END_X = SECOND_X + 4 * HOOK_FONT + 26

function Hook({ b, beatSec, font }: { b: number; beatSec: number; font: string }) {
  const { playQ, isCaretOn } = hookBeats(b)
  // One character per eighth note from 0.25 on; the fifth comes at 0.75, before the second half
  // drops at 1.
  const typedAt = (i: number) => 0.25 + 0.125 * i
  const typed = [...TAGLINE[0]].filter((_, i) => b >= typedAt(i))
  // Follows the typing until bar 1, for example at 109 + 3 * 168 + 6 = 619 after three characters.
  // Then it jumps to the end of the whole line, where the key will grow.
  const caret = { x: b < 1 ? FIRST_X + HOOK_FONT * typed.length + 6 : END_X, y: BASELINE - 0.82 * HOOK_FONT }
  return (
    <HookGround b={b} font={font}>
      <svg width={W} height={H} style={FULL} fontSize={HOOK_FONT} fontWeight={800} fill={PAPER}>
        {typed.map((character, i) => (
          <text key={i} x={FIRST_X + HOOK_FONT * i} y={BASELINE} opacity={outExpo((b - typedAt(i)) / 0.05)}>
            {character}
          </text>
        ))}
        {b >= 1 && <DroppedHalf b={b} />}
        {isCaretOn && <rect {...caret} width={12} height={0.95 * HOOK_FONT} fill={LIME} opacity={1 - playQ} />}
        <HookKey b={b} beatSec={beatSec} x={END_X + 30} y={BASELINE - 0.36 * HOOK_FONT} />
      </svg>
      <HookWordmark b={b} top={650} text="SORVANE · 澄幕" />
    </HookGround>
  )
}

/** Lands as an outline, which a light fills from the left. */
function DroppedHalf({ b }: { b: number }) {
  const { slam, sweep } = hookBeats(b)
  // The middle of the second half. Moving it to the origin, scaling and moving back makes the text
  // shrink from 1.14 to 1 in place.
  const [x, y] = [SECOND_X + 2 * HOOK_FONT, BASELINE - 0.35 * HOOK_FONT]
  // The clip starts at x = 0 and ends here. The extra 30 takes the light past the last character,
  // so the fill is complete when the sweep ends.
  const front = SECOND_X + sweep * (4 * HOOK_FONT + 30)
  const half = { x: SECOND_X, y: BASELINE, children: TAGLINE[1] }
  const light = { x: front - 3, y: BASELINE - 0.95 * HOOK_FONT, width: 6, height: 1.15 * HOOK_FONT }
  return (
    <g transform={`translate(${x} ${y}) scale(${lerp(1.14, 1, slam)}) translate(${-x} ${-y})`}>
      <clipPath id="hook-fill">
        <rect width={front} height={H} />
      </clipPath>
      <text {...half} fill="none" stroke={rgba(PAPER, 0.8)} strokeWidth={2.5} />
      <text {...half} clipPath="url(#hook-fill)" />
      {sweep < 0.99 && <rect {...light} fill={LIME} opacity={1 - 0.6 * sweep} />}
    </g>
  )
}

function Write({ b, font, sentence, docs }: { b: number; font: string; sentence: string; docs: string[] }) {
  // The chapter card fills the bar before typing starts; its own clock s runs from the start of
  // bar 2.
  if (b < 3) return <Slate n={1} s={b - 2} font={font} />
  // Spreading splits by code points, so a character outside the basic plane is not torn in two.
  // Typing, lamps and flight count by this same list.
  const characters = [...sentence]
  const typed = b < TAKE_OFF && <TypedRow b={b} characters={characters} />
  // Characters leave 0.025 bars apart. Until its turn a character has t = 0 and stands as plain
  // text, so the sentence stays whole when the typed row vanishes. With the 15 of the default
  // sentence the last one flies from 8.4 to 9.3.
  const flying = (
    <svg width={W} height={H} style={FULL} fontWeight={600} textAnchor="middle" strokeLinecap="round">
      {characters.map((character, i) => (
        <FlyingCharacter key={i} character={character} i={i} t={clamp((b - TAKE_OFF - 0.025 * i) / 0.9)} />
      ))}
    </svg>
  )
  return <WriteStage b={b} font={font} docs={docs} lamps={bokehs(characters.length)} typed={typed} flying={flying} />
}

function TypedRow({ b, characters }: { b: number; characters: string[] }) {
  // Landing times rise with i, so this is always the beginning of the sentence and its indices
  // still fit keyAt.
  const typed = characters.filter((_, i) => b >= keyAt(i))
  // Steady while typing, blinking once the sentence is complete, and gone at 8 when the button is
  // pressed.
  const isCaretOn = b < 8 && (typed.length < characters.length || blink(b))
  return (
    <div
      style={{
        ...place(44, 108),
        height: 90,
        display: "flex",
        alignItems: "center",
        fontSize: TEXT_FONT,
        fontWeight: 600,
      }}
    >
      {typed.map((character, i) => (
        <span key={i} style={{ position: "relative" }}>
          <span style={{ opacity: outExpo((b - keyAt(i)) / 0.06) }}>{character}</span>
          <Spark since={b - keyAt(i)} />
        </span>
      ))}
      {isCaretOn && <span style={{ flex: "none", width: 6, height: 72, marginLeft: 6, background: LIME }} />}
    </div>
  )
}

function FlyingCharacter({ character, i, t }: { character: string; i: number; t: number }) {
  if (t >= 1) return null
  // The tail is the same path 0.12 earlier. The start is the typed character's middle: 370 for the
  // card, 44 for the row and 33 for half a character make 447. Dividing the offsets by z draws
  // both points toward x = 960 on the horizon.
  const [head, tail] = [t, t - 0.12].map(flight).map(({ z, lift }) => ({
    x: 960 + (447 + TEXT_FONT * i - 960) / z,
    y: HORIZON + (508 - HORIZON) / z - lift,
  }))
  const { z, asText, opacity } = flight(t)
  // Characters 2, 8, 14 and so on fly in lime, the rest in the warm colour.
  const color = i % 6 === 2 ? LIME : WARM
  // The trail appears only as the text fades, and thins from 10 pixels with distance to no less
  // than 1.5.
  const trail = { stroke: rgba(color, 0.6 * (1 - asText)), strokeWidth: Math.max(1.5, 10 / z) }
  return (
    <g opacity={opacity}>
      {asText > 0 && (
        <text x={head.x} y={head.y + 22 / z} fontSize={TEXT_FONT / z} fill={rgba(PAPER, asText)}>
          {character}
        </text>
      )}
      {asText < 1 && <path d={`M${tail.x} ${tail.y}L${head.x} ${head.y}`} {...trail} />}
      {t > 0 && <circle cx={head.x} cy={head.y} r={lightRadius(z, asText)} fill={rgba(color, 1 - 0.8 * asText)} />}
    </g>
  )
}
