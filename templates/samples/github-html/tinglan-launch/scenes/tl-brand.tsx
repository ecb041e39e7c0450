// Brand: the closing sentence leaves its place to the product, and the camera goes into the logo.

export const meta = {
  title: "七 · 品牌收尾",
  description: "最后半句话拼在标志旁边，镜头推进标志，它随拍子呼吸，下面亮出宣传语。",
  params: {
    lead: {
      label: "收尾的前半句",
      type: "text",
      default: "会开完了，",
      maxLength: 8,
      locales: { en: { label: "First half of the closing line" } },
    },
    brand: { label: "产品名", type: "text", default: "听澜纪要", maxLength: 8, locales: { en: { label: "Product" } } },
    slogan: {
      label: "宣传语",
      type: "text",
      default: "听见每句，做完每件",
      maxLength: 14,
      locales: { en: { label: "Slogan" } },
    },
    note: {
      label: "底部小字",
      type: "text",
      default: "听澜纪要是虚构的应用，人名和数字也是",
      maxLength: 20,
      locales: { en: { label: "Small line at the bottom" } },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * At 124 beats a minute, a beat lasts 60 / 124 ≈ 0.484 s and a bar ≈ 1.935 s. Cues written in BAR
 * or BEAT move when this changes; cues written as plain seconds, such as 0.73 or 1.5 in Brand,
 * stay where they are.
 */
const BPM = 124
const BEAT = 60 / BPM
const BAR = 4 * BEAT
const W = 1920
const H = 1080

/** The scene's second and length, and how many beats of the whole film have passed. */
function clock({ params, frame, fps, durationInFrames }: SceneInput) {
  // A missing or non-numeric f0 counts as 0, since NaN also falls through the ||. At 30 fps with
  // f0 = 0, frame 15 is 0.5 s, or about 1.03 beats.
  const beat = ((Number(params.f0) || 0) + frame) / fps / BEAT
  return { t: frame / fps, dur: durationInFrames / fps, beat }
}

// Easings

type Ease = (p: number) => number
/**
 * The power is four, so half the time already gives 1 - 0.5 ** 4 = 0.9375. Inputs have to stay
 * within 0 and 1: the even power would bring p = 2 back down to 0.
 */
const p3o: Ease = p => 1 - (1 - p) ** 4
/**
 * Both halves give 0.5 at p = 0.5, so the motion has no jump where the formula changes. The same
 * holds for p3io.
 */
const p2io: Ease = p => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2)
const p3io: Ease = p => (p < 0.5 ? 8 * p ** 4 : 1 - (2 - 2 * p) ** 4 / 2)
/** Overshoots before it settles. */
const backO =
  (s = 1.7): Ease =>
  p =>
    1 + (s + 1) * (p - 1) ** 3 + s * (p - 1) ** 2

/**
 * Applied to (t - start) / length, this makes a progress that waits at 0 before its cue and rests
 * at 1 after it, so no easing is fed a value outside its range.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))

// Params

function defaultOf(key: string): unknown {
  // The wider type lets any string be looked up. A key that meta does not declare gives undefined,
  // which txt turns into an empty string.
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function txt({ params }: SceneInput, key: string): string {
  // Only a value that is not a string falls back to the default. An empty string is kept, so a
  // text can be blanked on purpose.
  const value = params[key]
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

// Texts

const CJK_RE = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/

/** What is typed at once: a character, or a word where words are written. An English line thus keeps the rhythm. */
function typeUnits(text: string): string[] {
  // A single CJK character anywhere splits the whole text by character. Otherwise each word keeps
  // the spaces after it, so "All done, " becomes "All " and "done, " and joining the units
  // restores the spacing. An empty text gives no units.
  return CJK_RE.test(text) ? [...text] : (text.match(/\S+\s*/g) ?? [])
}

/** In font sizes; the first class that matches holds. */
const WIDTHS: [RegExp, number][] = [
  [/[\u3000-\u9fff\uff00-\uffef]/, 1],
  [/ /, 0.28],
  [/[mwMW]/, 0.84],
  [/[A-Z0-9]/, 0.64],
  [/[il.,'’:;!|·]/, 0.28],
]

/** Estimated, never measured: the layout is the same on every machine. */
function textWidth(text: string, size: number, spacing = 0): number {
  // A character in no class counts as 0.54 of the size. Spacing is added after the last character
  // too, as CSS letter spacing does. Five full-width characters at size 110 with spacing 4 come to
  // 5 * 114 = 570.
  const factor = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.54
  return [...text].reduce((width, character) => width + spacing + size * factor(character), 0)
}

/** The size at which a line has room. */
const fitted = (text: string, size: number, width: number, spacing = 0) =>
  Math.min(size, (size * width) / Math.max(1, textWidth(text, size, spacing)))

// Colours and pieces

function palette({ theme }: SceneInput) {
  // Only a # with six hex digits passes; short hex, colour names and rgb() take the fallback.
  const themed = (color: string | undefined, fallback: string) =>
    color && /^#[0-9a-f]{6}$/i.test(color) ? color : fallback
  return {
    bg: themed(theme?.background, "#070A14"),
    ink: themed(theme?.text, "#F8FAFC"),
    mute: themed(theme?.muted, "#94A3B8"),
    accent: themed(theme?.accent, "#18D9E8"),
    green: "#22C55E",
    lime: "#7BEA5A",
    purple: "#A78BFA",
    violet: "#7C3AED",
    gold: "#EDCB50",
    red: "#EF4444",
  }
}

/**
 * Spread this first in a style object, so that the properties after it can override its position
 * or size.
 */
const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A box of 1920 × 1080, scaled into the middle of the frame. */
function Stage({ props, background, children }: { props: SceneInput; background?: string; children: ReactNode }) {
  const { width, height, fonts } = props
  const { bg, ink } = palette(props)
  // The smaller ratio keeps the whole box visible. A 1080 × 1920 frame gives k = 0.5625, a box
  // 607.5 high and 656.25 of room above and below it, which the outer div fills with the
  // background.
  const k = Math.min(width / W, height / H)
  return (
    <div
      style={{
        position: "absolute",
        left: 0,
        top: 0,
        width,
        height,
        overflow: "hidden",
        background: background ?? bg,
        color: ink,
        fontFamily: fonts.text,
        WebkitFontSmoothing: "antialiased",
      }}
    >
      <div
        style={{
          ...FULL,
          left: (width - W * k) / 2,
          top: (height - H * k) / 2,
          transform: `scale(${k})`,
          transformOrigin: "0 0",
        }}
      >
        {children}
      </div>
    </div>
  )
}

/** The app's mark: what was heard becomes what is done. */
function Logo({ size, id, glow = 0 }: { size: number; id: string; glow?: number }) {
  // The negative inset lets the halo reach 45% of the size beyond each side, so a logo of 150 gets
  // a halo 285 wide. Opacity stops at 1, even where a caller passes more.
  const halo = "radial-gradient(circle, rgba(24,217,232,.45), rgba(124,58,237,.18) 38%, transparent 68%)"
  // The gradients are found through url(#…), which looks an id up in the whole document. Each logo
  // on a page therefore needs its own id prefix.
  return (
    <div style={{ position: "relative", width: size, height: size, flex: "none" }}>
      {glow > 0 && (
        <div style={{ position: "absolute", inset: -0.45 * size, background: halo, opacity: Math.min(1, glow) }} />
      )}
      <svg viewBox="0 0 96 96" width={size} height={size} style={{ position: "absolute", left: 0, top: 0 }}>
        <linearGradient id={`${id}-ground`} x1="0" y1="0" x2="1" y2="1">
          <stop offset="0" stopColor="#7C3AED" />
          <stop offset="0.55" stopColor="#18A8E8" />
          <stop offset="1" stopColor="#22C55E" />
        </linearGradient>
        <linearGradient id={`${id}-sheen`} x1="0" y1="0" x2="0" y2="1">
          <stop offset="0" stopColor="#fff" stopOpacity="0.35" />
          <stop offset="0.5" stopColor="#fff" stopOpacity="0" />
        </linearGradient>
        <rect x="4" y="4" width="88" height="88" rx="24" fill={`url(#${id}-ground)`} />
        <rect x="4" y="4" width="88" height="88" rx="24" fill={`url(#${id}-sheen)`} />
        <path
          d="M22 42v12M32 34v28M42 42v12M50 50l9 10 16-24"
          fill="none"
          stroke="#fff"
          strokeWidth="7"
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </svg>
    </div>
  )
}
// end of kit

const PUSH_AT = 1.5 * BAR
/** Where the logo comes to stand. */
const FOCUS = { x: 960, y: 430 }

function Sweep({ t, at }: { t: number; at: number }) {
  // One pass takes 0.55 s from `at`. At either end nothing is rendered, so a sweep leaves no trace
  // outside its own time.
  const p = clamp01((t - at) / 0.55)
  if (p <= 0 || p >= 1) return null
  const band = "linear-gradient(90deg, transparent, rgba(255,255,255,.85), transparent)"
  // The band's left edge runs from -300 to 700, which starts and ends it outside the clip of about
  // 352. Its middle lies at -224 + 400 = 176, half the clip's height, and the extra length keeps
  // its ends out of sight when it is tilted.
  const place = { left: -300 + 1000 * p2io(p), top: -224, width: 120, height: 800 }
  return <div style={{ position: "absolute", ...place, rotate: "24deg", background: band, opacity: 0.55 }} />
}

/**
 * Everything here is computed from the current frame and nothing is remembered between frames, so
 * a frame looks the same whether it is reached by playing or by jumping. The lead is typed, the
 * logo and the name come in beside it, the lead leaves, and then the push hands over to the
 * closing layout.
 */
export default function Brand(props: SceneInput) {
  const { t, beat } = clock(props)
  const C = palette(props)
  // The order of the keys must match the order of the names on the left.
  const [brand, slogan, note] = ["brand", "slogan", "note"].map(key => txt(props, key))
  const units = typeUnits(txt(props, "lead"))
  // Measured with the same size and spacing as the lead's style below, plus 40 to spare; change
  // them together.
  const leadW = textWidth(units.join(""), 110, 4) + 40
  const leadOut = p3io(clamp01((t - 1.5) / 0.7))
  // With 2.2 the pop climbs to about 1.15 a little past half its time, then settles at 1. It never
  // goes below 0 on the way.
  const logoPop = backO(2.2)(clamp01((t - 0.73) / 0.5))
  const nameIn = p3o(clamp01((t - 1) / 0.45))
  // 186 is the logo's 150 and a gap of 36; the name is placed with the same 186. A name of four
  // full-width characters makes the group 186 + 4 * 126 = 690 wide.
  const groupW = 186 + textWidth(brand, 120, 6)
  // While the lead is there, the group stands half a lead to the right, so that both together look
  // centred. With leadW = 610 and groupW = 690 it starts at 920 and slides to 615 as leadOut goes
  // from 0 to 1.
  const groupX = W / 2 - groupW / 2 + (leadW / 2) * (1 - leadOut)
  // The logo's centre: half of 150 to the right of the group's edge. Its height is 425 + 75 = 500,
  // the 500 used in push.
  const cx = groupX + 75
  const zoom = p3io(clamp01((t - PUSH_AT) / 0.9))
  const k = 1 + 1.6 * zoom
  // The scale grows with zoom ** 2 while the translation uses k, and the squared terms cancel: the
  // logo's centre lands at cx + zoom * (FOCUS.x - cx), a straight line to FOCUS. With cx = 690,
  // zoom 0.5 puts it at 825 and zoom 1 at 960. Changing 1.6 in only one of the two places would
  // break this.
  const push = `translate(${zoom * (FOCUS.x - cx * k)}px, ${zoom * (FOCUS.y - 500 * k)}px) scale(${1 + 1.6 * zoom ** 2})`
  // One breath takes two beats and changes the size by at most 2.5%. The last factor fades it in
  // from the second bar, so the logo does not jump into the middle of a breath.
  const breathe = 1 + 0.025 * Math.sin(Math.PI * beat) * clamp01((t - 2 * BAR) / 0.4)
  // The same 0.9 s as in zoom: the ring and the sweeps stand at fixed places around FOCUS and fit
  // only once the logo has arrived there.
  const isIn = t >= PUSH_AT + 0.9
  // Runs from 0 towards 1 within each beat and starts again, so the ring widens and fades once per
  // beat of the film.
  const pulse = beat % 1
  const final = p3o(clamp01((t - 2 * BAR) / 0.6))
  const flash = 1 - clamp01(t / 0.35)
  // The logo's coloured square ends up 150 * 88 / 96 * 2.6 ≈ 357 wide, so 352 keeps the sweep just
  // inside its edge. It follows breathe because the logo does.
  const clip = 352 * breathe
  // The two digits after each colour are its alpha, which works because violet and green are
  // six-digit hex.
  const glows = [
    `radial-gradient(ellipse at 50% 42%, ${C.violet}${zoom > 0 ? "3b" : "21"}, transparent 58%)`,
    `radial-gradient(ellipse at 50% 70%, ${C.green}1c, transparent 55%)`,
  ]
  // Shared by the lead and the name. Top 400 and height 200 centre both lines on 500, level with
  // the logo's centre.
  const line: CSSProperties = {
    position: "absolute",
    top: 400,
    height: 200,
    display: "flex",
    alignItems: "center",
    whiteSpace: "pre",
  }
  // The lead, the logo and the first copy of the name are inside the pushed layer and grow with
  // it. What follows is placed directly on the stage and keeps its size, including the second copy
  // of the name, which fades in after the first has gone. The white flash comes last so that it
  // covers everything.
  return (
    <Stage props={props} background="#000">
      <div style={{ ...FULL, background: glows.join() }} />
      <div style={{ ...FULL, transform: push, transformOrigin: "0 0" }}>
        <div
          style={{
            ...line,
            left: groupX - 10 - leadW,
            width: leadW,
            justifyContent: "flex-end",
            fontSize: 110,
            fontWeight: 800,
            letterSpacing: 4,
            opacity: 1 - leadOut,
            transform: `translateX(${-240 * leadOut}px)`,
          }}
        >
          {units.map((unit, i) => {
            // Units follow each other by 0.55 of half a beat, about 0.133 s, and each takes 0.25
            // s. Five units are all in place after about 0.78 s, just as the logo starts to pop.
            const e = p3o(clamp01((t - (i * 0.55 * BEAT) / 2) / 0.25))
            return (
              <span key={i} style={{ opacity: e, transform: `translateY(${30 * (1 - e)}px)` }}>
                {unit}
              </span>
            )
          })}
        </div>
        <div
          style={{
            position: "absolute",
            left: groupX,
            top: 425,
            opacity: clamp01(2 * logoPop),
            transform: `scale(${Math.max(0, logoPop) * (zoom > 0 ? breathe : 1)})`,
          }}
        >
          <Logo size={150} id="brand" glow={0.6 + 0.6 * zoom} />
        </div>
        <div
          style={{
            ...line,
            left: groupX + 186,
            fontSize: 120,
            fontWeight: 900,
            letterSpacing: 6,
            opacity: nameIn * (1 - clamp01(zoom / 0.45)),
            transform: `translateX(${30 * (1 - nameIn)}px)`,
          }}
        >
          {brand}
        </div>
      </div>
      {isIn && (
        <>
          <div
            style={{
              position: "absolute",
              left: FOCUS.x - 195,
              top: FOCUS.y - 195,
              width: 390,
              height: 390,
              boxSizing: "border-box",
              border: `3px solid ${C.accent}`,
              borderRadius: 98,
              opacity: 0.32 * (1 - pulse),
              transform: `scale(${(1 + 0.45 * pulse) * breathe})`,
            }}
          />
          <div
            style={{
              position: "absolute",
              left: FOCUS.x - clip / 2,
              top: FOCUS.y - clip / 2,
              width: clip,
              height: clip,
              borderRadius: 96 * breathe,
              overflow: "hidden",
            }}
          >
            <Sweep t={t} at={2 * BAR} />
            <Sweep t={t} at={3 * BAR} />
          </div>
        </>
      )}
      <div
        style={{
          position: "absolute",
          left: 0,
          top: 650,
          width: W,
          textAlign: "center",
          whiteSpace: "pre",
          opacity: clamp01((zoom - 0.55) / 0.45),
        }}
      >
        <div
          style={{
            fontSize: 96,
            fontWeight: 900,
            letterSpacing: 8,
            lineHeight: 1.2,
            transform: `translateY(${20 * (1 - zoom)}px)`,
          }}
        >
          {brand}
        </div>
        <div
          style={{
            display: "inline-block",
            marginTop: 26,
            fontSize: fitted(slogan, 52, 1600, 6),
            fontWeight: 700,
            letterSpacing: 6,
            lineHeight: 1.4,
            color: "transparent",
            background: `linear-gradient(90deg, ${C.purple}, ${C.accent}, ${C.lime})`,
            backgroundClip: "text",
            opacity: final,
            transform: `translateY(${24 * (1 - final)}px)`,
          }}
        >
          {slogan}
        </div>
      </div>
      <div
        style={{
          position: "absolute",
          left: 0,
          bottom: 44,
          width: W,
          textAlign: "center",
          fontSize: 22,
          color: C.mute,
          opacity: 0.7 * final,
        }}
      >
        {note}
      </div>
      <div style={{ ...FULL, background: "#fff", opacity: 0.55 * flash ** 2 }} />
    </Stage>
  )
}
