// Chapter 2: the city is built, starts to play, is weighed against a video file, lights up and is flown through.
import { clamp, seeded } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import { liveState } from "./city-model.tsx"
import { CityView, lightBlend } from "./city-view.tsx"
import { centred, DEEP, FULL, H, INK, kick, LIME, lerp, MUTE, outExpo, PAPER, place, rgba, W, WARM } from "./clock.tsx"
import { ExampleScene } from "./example-scene.tsx"
import { Accented, Key, Slate, Tag } from "./furniture.tsx"

/**
 * `b` is the current bar and `at` the bar of the entrance, both counted over the whole film.
 */
export type RiseProps = {
  text: string
  b: number
  at: number
  step?: number
  dur?: number
  style?: CSSProperties
  accent?: string
}

declare function Rise(props: RiseProps): ReactNode
/**
 * The texts of one language, with the font sizes in pixels that they need. `status` is a function
 * because the frame number goes inside its text.
 */
declare const LIVE_COPY: Record<
  | "headline"
  | "subline"
  | "sublineAccent"
  | "caption"
  | "captionAccent"
  | "example"
  | "exampleTitle"
  | "data"
  | "video"
  | "about"
  | "footnote"
  | "lineLabel"
  | "keyPhrase",
  string
> & {
  status: (frame: string) => string
  sizes: Record<"subline" | "caption" | "about" | "footnote" | "lineLabel" | "sentence", number>
}

export const MONO = "Menlo, 'SF Mono', Monaco, Consolas, monospace"

/** The example work that comes with the product, as measured: see source.md. */
const MEASURED = { kilobytes: 19, megabytes: 4.6 }

/** 1 between the bars a and z, with both fades inside. */
export const win = (b: number, a: number, z: number, fi = 0.05, fo = 0.05) => clamp((b - a) / fi) * clamp((z - b) / fo)

/**
 * Padding keeps the counter as wide from 0087 to 2636, so in a monospaced font it does not jump.
 */
export const fourDigits = (frame: number) => String(frame).padStart(4, "0")

/** Not there at all while it is invisible. */
export function Layer({ opacity, children }: { opacity: number; children: ReactNode }) {
  // At 0 this returns `false`, so the children are unmounted and their components do not run. They
  // start anew when the layer returns, and so should draw from their props alone.
  return opacity > 0 && <div style={{ ...FULL, opacity }}>{children}</div>
}

/** Darkens the city behind a text: each stop is an opacity and where it lies, in percent. */
export function veil(shape: string, ...stops: [alpha: number, at: number][]): string {
  // The array becomes a comma-separated list when it is put in the text below. `[0.5, 34]` gives
  // `rgba(8,16,13,0.5) 34%`.
  const colors = stops.map(([alpha, at]) => `${rgba(DEEP, alpha)} ${at}%`)
  // A shape that ends in "deg" is an angle and makes a linear gradient; anything else is taken as
  // an ellipse for a radial one.
  return `${shape.endsWith("deg") ? "linear" : "radial"}-gradient(${shape}, ${colors})`
}

/** From the drop on, the windows follow the drum. */
export function drummedState(bb: number, beatSec: number) {
  const drum = kick(bb, beatSec)
  // Overrides two values of `liveState` from bar 20 on. A drum of 0.65 gives a flicker of 0.55 +
  // 0.45 × 0.78 = 0.901 and a pulse of 0.325; from about 0.83 the flicker stays at 1.
  return bb < 20 ? liveState(bb) : { ...liveState(bb), flicker: 0.55 + 0.45 * Math.min(1, 1.2 * drum), pulse: drum / 2 }
}

type LiveProps = { b: number; gf: number; beatSec: number; font: string; sentence: string }

/**
 * The picture follows from the props alone, so frames can be drawn in any order. Each part sits in
 * a `Layer` whose window is in film bars, and these windows must be kept in step with the times
 * inside the parts, which count the same bars. The city lies under them from bar 11 on.
 */
export function ChapterLive({ b, gf, beatSec, font, sentence }: LiveProps) {
  // The slate counts from the chapter's start at bar 10, and while it shows no city is drawn.
  if (b < 11) return <Slate n={2} s={b - 10} font={font} />
  const drum = kick(b, beatSec)
  // Half a bar of quiet before the drop: the counter has faded out by 19.5, the tag is taken away,
  // and the riser's line is alone over the city. At 20 the flash starts at 0.85, and by 20.1 it is
  // down to about 0.35.
  const isRising = b >= 19.5 && b < 20
  return (
    <div style={{ ...FULL, background: DEEP, fontFamily: font, color: PAPER, whiteSpace: "pre" }}>
      <CityView st={drummedState(b, beatSec)} flash={b < 20 ? 0 : 0.85 * Math.exp(-9 * (b - 20))} />
      <Layer opacity={win(b, 11, 14.05, 0.05, 0.1)}>
        <div style={{ ...FULL, background: veil("90deg", [0.85, 0], [0.5, 34], [0, 60]) }} />
      </Layer>
      <Layer opacity={win(b, 11, 13.97, 0.01, 0.08)}>
        <NotAVideo b={b} />
      </Layer>
      <Layer opacity={win(b, 14, 15.95, 0.03, 0.12)}>
        <PlayBadge b={b} />
      </Layer>
      <Layer opacity={win(b, 16, 18.72, 0.03, 0.1)}>
        <Sizes b={b} drum={drum} />
      </Layer>
      <Layer opacity={win(b, 11, 19.5, 0.1, 0.02)}>
        <HeadsUp gf={gf} drum={drum} />
      </Layer>
      {isRising && <Riser width={W * outExpo((b - 19.5) / 0.4)} />}
      {b >= 20 && b < 20.7 && <Streaks k={(b - 20) / 0.7} />}
      <Layer opacity={win(b, 22, 24, 0.04, 0.1)}>
        <UsersLine sentence={sentence} sweep={outExpo((b - 22.02) / 0.5)} />
      </Layer>
      <Layer opacity={win(b, 24, 25.85, 0.02, 0.1)}>
        <KeyPhrase gf={gf} sweep={outExpo((b - 24.05) / 0.45)} />
      </Layer>
      {!isRising && <Tag n={2} font={font} />}
    </div>
  )
}

/**
 * The headline comes at bar 11, as the slate is cut, and the subline one bar later, over the dark
 * left side that the veil beneath prepares.
 */
function NotAVideo({ b }: { b: number }) {
  const { headline, subline, sublineAccent, sizes } = LIVE_COPY
  const large = { ...place(140, 380), fontSize: 118, fontWeight: 800, letterSpacing: "-0.01em" }
  const small = { ...place(146, 540), fontSize: sizes.subline, fontWeight: 600, color: rgba(PAPER, 0.9) }
  return (
    <>
      <Rise text={headline} b={b} at={11} style={large} />
      <Rise text={subline} b={b} at={12} style={small} accent={sublineAccent} />
    </>
  )
}

export const Dot = ({ opacity = 1 }) => (
  <span style={{ width: 10, height: 10, borderRadius: 5, background: LIME, opacity }} />
)

export const ROW: CSSProperties = { display: "flex", alignItems: "center" }

/**
 * `gf` counts from the film's start, not the chapter's. The dot rests at half opacity and
 * brightens with the drum.
 */
function HeadsUp({ gf, drum }: { gf: number; drum: number }) {
  const type = { fontFamily: MONO, fontSize: 24, letterSpacing: "0.04em" }
  return (
    <div style={{ position: "absolute", right: 72, top: 54, ...ROW, gap: 18, ...type }}>
      <Dot opacity={0.5 + 0.5 * drum} />
      <span style={{ color: rgba(PAPER, 0.75) }}>render(t)</span>
      <span>{`frame ${fourDigits(gf)}`}</span>
    </div>
  )
}

function PlayBadge({ b }: { b: number }) {
  // Lasts from bar 14.7 to 14.9. It both enlarges the badge and fades it, so at 14.8 the scale is
  // 1.3 and the opacity 0.5.
  const burst = clamp((b - 14.7) / 0.2)
  const scale = lerp(0.7, 1, outExpo((b - 14) / 0.15)) * (1 + 0.6 * burst)
  // The ring closes at about 14.66, just before the burst. Its dash is measured against 766.5, the
  // circumference for radius 122, so the two numbers change together. The ring is left out at 0,
  // where the round cap would leave a dot.
  const filled = clamp((b - 14.08) / 0.583)
  const caption = { fontSize: LIVE_COPY.sizes.caption, fontWeight: 800, opacity: outExpo((b - 14.05) / 0.12) }
  return (
    <div style={{ ...FULL, background: veil("at 50% 46%", [0.75, 0], [0.35, 30], [0, 55]) }}>
      <svg width={W} height={H} style={FULL}>
        <g transform={`translate(960 470) scale(${scale})`} opacity={1 - burst} fill="none" strokeWidth={5}>
          <circle r={96} fill={LIME} />
          <circle r={122} stroke={rgba(PAPER, 0.18)} />
          {filled > 0 && (
            <circle
              r={122}
              stroke={PAPER}
              strokeLinecap="round"
              strokeDasharray={`${filled * 766.5} 766.5`}
              transform="rotate(-90)"
            />
          )}
          <Key points="-26,-40 44,0 -26,40" color={INK} rounding={8} />
        </g>
      </svg>
      <div style={{ ...centred(640), ...caption }}>
        <Accented text={LIVE_COPY.caption} accents={[LIVE_COPY.captionAccent]} />
      </div>
    </div>
  )
}

/**
 * Sets the two sizes under each other at one scale: the data comes at bar 16.5 and the video at
 * 17, whose bar then grows to 1100 pixels. Meanwhile the example draws itself from 15.9, a little
 * before the layer opens, so its lines have begun when it appears.
 */
function Sizes({ b, drum }: { b: number; drum: number }) {
  const { example, exampleTitle, data, video, about, footnote, sizes } = LIVE_COPY
  const playing = { ...place(1120, 130), width: 728, height: 410, borderRadius: 22 }
  const label = { fontSize: 30, fontWeight: 600, color: MUTE, marginBottom: 14 }
  const value = { ...ROW, gap: 36, fontSize: 96, fontWeight: 800, letterSpacing: "-0.01em", lineHeight: 1.1 }
  // The video's bar stands for 4.6 MB at 1100 pixels, so 19 KB come to 1100 × 19 / 4600, about 4.5
  // pixels. The ring around the tick helps to find it. Its SVG has one unit to the pixel, which
  // keeps the scale true.
  const tick = (1100 * MEASURED.kilobytes) / (1000 * MEASURED.megabytes)
  // Puts the word for "about" before a size in a font size of its own, since it stands beside
  // figures of 96 pixels.
  const roughly = (size: string) => (
    <span>
      <span style={{ fontSize: sizes.about }}>{about}</span> {size}
    </span>
  )
  return (
    <div style={{ ...FULL, background: veil("90deg", [0.92, 0], [0.82, 55], [0.3, 82], [0, 100]) }}>
      <Rise text={example} b={b} at={16} step={0.04} style={{ ...place(140, 250), fontSize: 60, fontWeight: 700 }} />
      <ExampleScene
        title={exampleTitle}
        draw={clamp((b - 15.9) / 0.7)}
        bloom={outExpo((b - 16.4) / 0.5)}
        style={playing}
      />
      <div style={{ ...place(140, 400), opacity: outExpo((b - 16.5) / 0.1) }}>
        <div style={label}>{data}</div>
        <div style={{ ...value, color: LIME }}>
          <svg width={40} height={40} viewBox="-20 -20 40 40" overflow="visible">
            <circle r={19 * (1 + 0.25 * drum)} fill="none" stroke={rgba(LIME, 0.6)} strokeWidth={2} />
            <rect x={-tick / 2} y={-6} width={tick} height={12} fill={LIME} />
          </svg>
          {roughly(`${MEASURED.kilobytes} KB`)}
        </div>
      </div>
      <div style={{ ...place(140, 610), opacity: outExpo((b - 17) / 0.1) }}>
        <div style={label}>{video}</div>
        <div style={value}>
          <span style={{ width: 1100 * outExpo((b - 17) / 0.7), height: 12, background: rgba(PAPER, 0.85) }} />
          <span style={{ opacity: clamp((b - 17.2) / 0.1) }}>{roughly(`${MEASURED.megabytes} MB`)}</span>
        </div>
      </div>
      <div
        style={{
          ...place(140, 820),
          fontSize: sizes.footnote,
          color: rgba(PAPER, 0.6),
          opacity: outExpo((b - 17.6) / 0.12),
        }}
      >
        {footnote}
      </div>
    </div>
  )
}

/**
 * Grows from the middle to both sides: at a width of 960 it starts at 480. The top of 538 and the
 * height of 4 centre it on 540, half of the stage.
 */
function Riser({ width }: { width: number }) {
  const boxShadow = `0 0 24px ${LIME}, 0 0 60px ${rgba(LIME, 0.6)}`
  return <div style={{ ...place((W - width) / 2, 538), width, height: 4, background: LIME, boxShadow }} />
}

/**
 * `k` runs from 0 to 1 over 0.7 bars; the streaks fly outwards and fade to nothing by its end.
 */
function Streaks({ k }: { k: number }) {
  return (
    <svg width={W} height={H} style={{ ...FULL, mixBlendMode: lightBlend() }} strokeLinecap="round">
      {Array.from({ length: 46 }, (_, i) => {
        // Seeded by index, so a streak keeps its angle, speed, length and width from frame to
        // frame. The order of the `r()` calls decides which number each gets.
        const r = seeded(`streak-${i}`)
        const [angle, speed, length, width] = [2 * Math.PI * r(), 0.6 + 0.8 * r(), 120 + 260 * r(), 1.5 + 2.5 * r()]
        // The 0.7 flattens the circle to an ellipse around the point 960, 560.
        const at = (radius: number) => `${960 + radius * Math.cos(angle)} ${560 + 0.7 * radius * Math.sin(angle)}`
        // Speed scales the way travelled, so the streaks spread apart: at k = 0.5 a speed of 0.6
        // reaches 500 and a speed of 1.4 reaches 1060.
        const start = 80 + 1400 * k * speed
        // `i % 5` is 0 for every fifth streak, which makes 10 of the 46 lime and the others warm.
        const stroke = rgba(i % 5 ? WARM : LIME, 0.8 * (1 - k))
        return <path key={i} d={`M${at(start)}L${at(start + length)}`} stroke={stroke} strokeWidth={width} />
      })}
    </svg>
  )
}

/** Lit windows pass behind the letters. */
const textShadow = `0 0 4px ${DEEP}, 0 0 8px ${DEEP}, 0 2px 16px ${DEEP}`

function UsersLine({ sentence, sweep }: { sentence: string; sweep: number }) {
  // A soft edge, a tenth of the width, uncovers the sentence from the left. The 110 lets it start
  // and end outside: a sweep of 0 puts it at -10 to 0 percent, with nothing shown, and 1 puts it
  // at 100 to 110, with the sentence complete.
  const maskImage = `linear-gradient(90deg, #000 ${110 * sweep - 10}%, transparent ${110 * sweep}%)`
  // The veil stays even up to 55 percent and then fades, so the middle of the sentence has the
  // same ground throughout.
  const band = veil("closest-side", [0.7, 0], [0.7, 55], [0, 100])
  const label = { fontSize: LIVE_COPY.sizes.lineLabel, fontWeight: 700, letterSpacing: "0.4em", color: LIME }
  return (
    <>
      <div style={{ ...place(0, 640), width: W, height: 300, background: band }} />
      <div style={{ ...centred(712), ...label, textShadow }}>{LIVE_COPY.lineLabel}</div>
      <div style={{ ...centred(756), fontSize: LIVE_COPY.sizes.sentence, fontWeight: 700 }}>
        <span style={{ display: "inline-block", padding: "0 20px 20px", maskImage, textShadow }}>{sentence}</span>
      </div>
    </>
  )
}

function KeyPhrase({ gf, sweep }: { gf: number; sweep: number }) {
  // From 360 to 1560, which is 600 to either side of the phrase's middle at 960. A longer or
  // larger phrase needs a wider range, or its ends stay outlined.
  const front = 360 + 1200 * sweep
  // Given to the outline and to the clipped fill alike, so that the letters lie exactly on each
  // other.
  const phrase = { x: 960, y: 600, fontSize: 230, fontWeight: 800, letterSpacing: 20, children: LIVE_COPY.keyPhrase }
  const status = { fontFamily: MONO, fontSize: 26, letterSpacing: "0.06em", color: rgba(PAPER, 0.75) }
  return (
    <>
      <svg width={W} height={H} style={FULL} textAnchor="middle">
        <clipPath id="key-phrase-fill">
          <rect width={front} height={H} />
        </clipPath>
        <text {...phrase} fill="none" stroke={rgba(PAPER, 0.8)} strokeWidth={3} />
        <text {...phrase} fill={PAPER} clipPath="url(#key-phrase-fill)" />
        {sweep < 0.99 && <rect x={front - 3} y={380} width={6} height={260} fill={LIME} opacity={1 - sweep} />}
      </svg>
      <div style={{ ...centred(660), ...status }}>
        <span style={{ padding: "8px 24px", borderRadius: 12, background: rgba(DEEP, 0.7) }}>
          {LIVE_COPY.status(fourDigits(gf))}
        </span>
      </div>
    </>
  )
}
