// What the chapters share: the ground, a chapter's title, the bar at the top, headlines, windows and the sunflower.
import { clamp } from "@quenlomir/scene"
import { type ReactNode, useMemo } from "react"
import {
  CHAPTER_STARTS,
  centred,
  css,
  FULL,
  IDENT_OUT,
  inOut,
  isFirstHalf,
  kick,
  lerp,
  mix,
  n2,
  outExpo,
  type Pal,
  place,
  type RGB,
  span,
  win,
} from "./clock.tsx"
import { cw, MONO, mono } from "./code.tsx"
import type { Chapter, Cut } from "./cut.tsx"
import { Mark } from "./mark.tsx"

/**
 * Only declared here; Ident and Hud read it while they render, so it has to be in scope by then.
 */
declare const CUT: Cut

/** A size at which each line of a text keeps to its room; a capital is about 0.62 em wide. */
export function fitted(size: number, text: string, room: number): number {
  const em = (line: string) => [...line].reduce((sum, char) => sum + (cw(char) === 1 ? 1.02 : 0.58), 0)
  // The widest line decides for all of them. Ten Latin letters are 5.8 em, so a room of 1230
  // allows at most 212 px. An empty text divides by zero, and the infinite result leaves the size
  // as it was.
  return Math.min(size, room / Math.max(...text.split("\n").map(em)))
}

/**
 * Holds the last picture only, shared by every Backdrop of the module. Another stage size or
 * palette replaces it, and whoever gets the pixels must not write to them.
 */
let ground: { key: string; pixels: ImageData } | undefined

/** Lighter in the middle, with a faint grid of dots; noise of less than a level keeps it free of bands. */
function backdropPixels(W: number, H: number, pal: Pal): ImageData {
  // Compared by content, because palette builds new arrays at each call and a comparison by
  // identity would reckon some two million pixels anew for every frame.
  const key = JSON.stringify([W, H, pal])
  if (ground?.key === key) return ground.pixels
  const pixels = new ImageData(W, H)
  const light = mix(pal.bg, pal.panel, 0.8)
  // The offset runs on through all rows, four bytes for each pixel, and is not reset with x.
  for (let y = 0, at = 0; y < H; y++) {
    for (let x = 0; x < W; x++, at += 4) {
      // 0 at the middle of the width and 46% of the height, 1 on an ellipse around it. The upper
      // left corner comes to 0.65 + 0.43 = 1.08 and so gets no light.
      const away = ((x / W - 0.5) / 0.62) ** 2 + ((y / H - 0.46) / 0.7) ** 2
      // The limit at zero has to come before the power, since a negative number to the power of
      // 1.5 is NaN.
      const lit = Math.max(0, 1 - away) ** 1.5
      const isDot = x % 48 < 2 && y % 48 < 2
      // Depends on x and y alone, so the grain stands still from frame to frame. It runs from 0 to
      // 96/97 and is the same for the three channels, so it adds no tint.
      const noise = ((x * 7919 + y * 104729 + ((x * y) % 613) * 31) % 97) / 97
      for (let c = 0; c < 3; c++) {
        const level = lerp(pal.bg[c], light[c], lit)
        // The pixel array rounds what it is given, so with the noise a level of 20.3 becomes 20 in
        // some pixels and 21 in others. That mixture hides the steps of the gradient.
        pixels.data[at + c] = (isDot ? lerp(level, pal.line[c], 0.3 + 0.3 * lit) : level) + noise
      }
      pixels.data[at + 3] = 255
    }
  }
  ground = { key, pixels }
  return pixels
}

export function Backdrop({ pal, W, H }: { pal: Pal; W: number; H: number }) {
  // A new function at each render, so React calls it again after each one, with null for the old
  // ref and then with the canvas. The stored pixels keep the repeated drawing cheap.
  const draw = (canvas: HTMLCanvasElement | null) => {
    canvas?.getContext("2d")?.putImageData(backdropPixels(W, H, pal), 0, 0)
  }
  return <canvas ref={draw} width={W} height={H} style={FULL} />
}

/** Takes no room, so that a line stays where it is when the cursor leaves it. */
export function Cursor({ pal, isShown = true }: { pal: Pal; isShown?: boolean }) {
  return (
    <span style={{ position: "absolute", color: css(pal.accent), fontFamily: MONO, opacity: Number(isShown) }}>▍</span>
  )
}

type IdentProps = { g: number; at: number; no: string; title: string; sub: string; pal: Pal; font: string }

/** The title with which a chapter opens; it leaves towards the chapter's name in the bar. */
export function Ident({ g, at, no, title, sub, pal, font }: IdentProps) {
  const t = g - at
  // The title has faded out at IDENT_OUT + 0.42, so nothing visible is cut off here.
  if (t < 0 || t > IDENT_OUT + 0.5) return null
  // The offsets inside outExpo give the first frame something to show: at t = 0 the number is
  // already 91% uncovered and the line below has 65% of its length. They are complete after 0.27
  // and 0.6 seconds.
  const number = outExpo(0.35 + t / 0.42)
  const rise = outExpo((t - 0.08) / 0.45)
  const scan = outExpo(0.15 + t / 0.7)
  const out = inOut(win(t, IDENT_OUT, 0.42))
  // Typed between 0.45 and 0.95 seconds. The small addend catches rounding: 20 characters at t =
  // 0.7 should give 10, and the product may fall just short of it. Counted by code point, as the
  // slice below is.
  const letters = Math.floor(clamp((t - 0.45) / 0.5) * [...sub].length + 0.001)
  const { accent, muted, line, text } = pal
  const sweep = `transparent, ${css(accent, 0.16)} 70%, ${css(accent, 0.5)} 96%, ${css(accent, 0)}`
  const giant = { color: "transparent", WebkitTextStroke: `2px ${css(line, 0.9)}`, letterSpacing: "-0.04em" }
  const glow = `0 0 ${30 + 30 * kick(g)}px ${css(accent, 0.28)}`
  // Opens from left to right. The right inset goes from 100% to -80px, and the negative insets
  // leave room for the glow, which would otherwise be cut at the edge of the box.
  const uncovered = `inset(-80px calc(${100 * (1 - number)}% - ${80 * number}px) -80px -80px)`
  return (
    <div style={{ ...FULL, opacity: 1 - out }}>
      {t < 0.4 && (
        <div
          style={{
            ...place(0, lerp(-160, 1080, t / 0.38) - 80),
            width: "100%",
            height: 160,
            background: `linear-gradient(${sweep})`,
          }}
        />
      )}
      <div
        style={{
          position: "absolute",
          right: 40 - 30 * t,
          top: 60,
          ...mono(820),
          fontWeight: 700,
          lineHeight: 1,
          ...giant,
          opacity: number,
        }}
      >
        {no}
      </div>
      <div
        style={{
          ...place(150, 300),
          transformOrigin: "0 0",
          transform: `translate(${-60 * out}px, ${-160 * out}px) scale(${1 - 0.55 * out})`,
        }}
      >
        <div style={{ ...mono(26), letterSpacing: "0.3em", color: css(muted), opacity: number, marginBottom: 6 }}>
          {`// CHAPTER ${no}`}
        </div>
        <div style={{ display: "flex", alignItems: "baseline", gap: 54, lineHeight: 1, whiteSpace: "pre" }}>
          <div
            style={{
              ...mono(250),
              fontWeight: 700,
              letterSpacing: "-0.03em",
              color: css(accent),
              textShadow: glow,
              clipPath: uncovered,
            }}
          >
            {no}
          </div>
          {/* Its own lower edge, with room for the tails of letters. */}
          <div style={{ clipPath: "inset(-0.3em -1em -0.16em)", fontSize: fitted(CUT.titleSize, title, 1230) }}>
            <div
              style={{
                fontFamily: font,
                fontWeight: 900,
                letterSpacing: "0.01em",
                color: css(text),
                opacity: rise,
                transform: `translateY(${70 * (1 - rise)}px)`,
              }}
            >
              {title}
            </div>
          </div>
        </div>
        <div
          style={{
            position: "relative",
            width: 1620 * scan,
            height: 3,
            marginTop: 34,
            background: `linear-gradient(90deg, ${css(accent, 0.15)}, ${css(accent)})`,
          }}
        >
          {scan < 1 && (
            <div
              style={{
                position: "absolute",
                right: -4,
                top: -9,
                width: 8,
                height: 21,
                borderRadius: 4,
                background: css(accent),
                boxShadow: `0 0 26px ${css(accent, 0.9)}`,
              }}
            />
          )}
        </div>
        <div style={{ ...mono(36), marginTop: 30, color: css(muted), opacity: win(t, 0.45, 0.3) }}>
          {[...sub].slice(0, letters).join("")}
          <Cursor pal={pal} isShown={letters < [...sub].length || isFirstHalf(g)} />
        </div>
      </div>
    </div>
  )
}

type HudProps = {
  g: number
  pal: Pal
  font: string
  chapterIndex: number
  chapters: readonly Chapter[]
  frame: number
  opacity: number
}

export function Hud({ g, pal, font, chapterIndex, chapters, frame, opacity }: HudProps) {
  // ChapterFrame passes 0 until the title starts to leave, so the bar and the full title are not
  // seen together before that.
  if (opacity <= 0) return null
  const current = chapters[chapterIndex]
  // The chapter's name comes 0.1 seconds after its title starts to leave and takes 0.3: from 11.5
  // to 11.8 in chapter 1.
  const badge = clamp((g - CHAPTER_STARTS[chapterIndex] - IDENT_OUT - 0.1) / 0.3)
  const name = { fontFamily: font, fontSize: 21, fontWeight: 600, letterSpacing: "0.04em", color: css(pal.muted) }
  return (
    <div style={{ ...FULL, opacity, whiteSpace: "pre" }}>
      <Mark left={64} top={42} height={24} pal={pal} />
      <div style={{ ...place(104, 41), ...name, lineHeight: "26px" }}>{CUT.brand}</div>
      {current && (
        <div
          style={{
            ...place(CUT.badgeLeft, 40),
            display: "flex",
            alignItems: "baseline",
            gap: 12,
            lineHeight: "28px",
            opacity: badge,
            transform: `translateX(${-16 * (1 - badge)}px)`,
          }}
        >
          <span style={{ ...mono(21), color: css(pal.dim) }}>/</span>
          <span style={{ ...mono(22), fontWeight: 700, color: css(pal.accent) }}>{current.no}</span>
          <span style={{ fontFamily: font, fontSize: 22, fontWeight: 700, color: css(pal.text) }}>{current.title}</span>
        </div>
      )}
      <div
        style={{
          position: "absolute",
          right: 64,
          top: 42,
          display: "flex",
          alignItems: "center",
          gap: 22,
          ...mono(19),
          lineHeight: 1.1,
        }}
      >
        {chapters.map(({ no }, i) => {
          // The share of chapter i that has passed: at second 31.2 chapter 2 stands at 4.8 / 9.6 =
          // 0.5, a bar of 23 px. The fallback to 0 keeps a NaN out of the width, as when the list
          // is longer than CHAPTER_STARTS allows for.
          const share = clamp((g - CHAPTER_STARTS[i]) / (CHAPTER_STARTS[i + 1] - CHAPTER_STARTS[i])) || 0
          const isCurrent = i === chapterIndex
          const color = css(isCurrent ? pal.accent : share >= 1 ? pal.muted : pal.dim)
          return (
            <div key={i} style={{ color, fontWeight: isCurrent ? 700 : 400 }}>
              {no}
              <div style={{ width: 46, height: 3, marginTop: 6, background: css(pal.line) }}>
                <div style={{ width: 46 * share, height: 3, background: css(isCurrent ? pal.accent : pal.muted) }} />
              </div>
            </div>
          )
        })}
        <span style={{ marginLeft: 14, color: css(pal.muted), fontVariantNumeric: "tabular-nums" }}>
          {`f ${String(frame).padStart(4, "0")}`}
        </span>
      </div>
    </div>
  )
}

type HeadlineProps = {
  g: number
  at: number
  until: number
  text?: string
  x?: number
  y: number
  size: number
  pal: Pal
  font: string
  color?: string
  align?: "left" | "center"
  weight?: number
  sub?: string
  subColor?: string
  subFont?: string
}

export function Headline({
  g,
  at,
  until,
  text = "",
  x = 0,
  y,
  size,
  pal,
  font,
  align = "left",
  ...rest
}: HeadlineProps) {
  const { color = css(pal.text), weight = 900, sub, subColor = css(pal.muted), subFont } = rest
  // Zero at the very start and end, so the headline is not in the tree at those two moments.
  const opacity = span(g, at, until, 0.32, 0.22)
  if (opacity <= 0) return null
  // Rises from 48 px below within half a second, then leaves 24 px upwards in the last 0.22.
  // outExpo is 0 below zero, which keeps the second term silent until then. Its 0.22 has to stay
  // equal to the fade-out above, or the move and the fade come apart.
  const offset = 48 * (1 - outExpo((g - at) / 0.5)) - 24 * outExpo((g - until + 0.22) / 0.22)
  // Only the headline is measured. The line below it takes its size from the one asked for, so it
  // does not shrink along with a long headline and needs to be short enough by itself.
  const fontSize = fitted(size, text, 1720)
  const type = { fontFamily: font, fontWeight: weight, fontSize, lineHeight: 1.12, letterSpacing: "0.005em" }
  // At size 100 this is 34 px, or 30 px in a font of its own, with 22 px above it. Without subFont
  // it inherits the headline's font.
  const subline = { marginTop: 0.22 * size, fontFamily: subFont, fontSize: (subFont ? 0.3 : 0.34) * size }
  return (
    <div
      style={{
        ...(align === "center" ? centred(y) : place(x, y)),
        ...type,
        whiteSpace: "pre",
        color,
        opacity,
        transform: `translateY(${offset}px)`,
      }}
    >
      {text}
      {sub && <div style={{ ...subline, fontWeight: 500, color: subColor }}>{sub}</div>}
    </div>
  )
}

type PaneProps = {
  x: number
  y: number
  w: number
  h: number
  title: string
  pal: Pal
  opacity?: number
  right?: string
  glow?: number
  bg?: RGB
  children?: ReactNode
}

/** An editor's window; what it holds is placed from its upper left corner. */
export function Pane({ x, y, w, h, title, pal, opacity = 1, right, glow = 0, bg = pal.panel, children }: PaneProps) {
  const shadows = [`0 0 0 1.5px ${css(pal.line)}`, "0 30px 80px rgba(0,0,0,0.35)"]
  // Grows in width and strength together: a glow of 0.5 is a blur of 30 px at an alpha of 0.125.
  if (glow > 0) shadows.push(`0 0 ${60 * glow}px ${css(pal.accent, 0.25 * glow)}`)
  const box = { width: w, height: h, borderRadius: 18, background: css(bg, 0.94), boxShadow: shadows.join() }
  const label = { ...mono(19), lineHeight: 1.1, color: css(pal.muted) }
  // The bar is drawn after the children and is half transparent, so whatever they place in the
  // upper 48 px shows dimly through it. Contents meant to be read start below that.
  const bar = { background: css(pal.deep, 0.5), borderBottom: `1.5px solid ${css(pal.line)}` }
  return (
    <div style={{ ...place(x, y), ...box, opacity, overflow: "hidden" }}>
      {children}
      <div style={{ ...place(0, 0), width: w, height: 48, boxSizing: "border-box", ...bar }} />
      {[22, 46, 70].map((left, i) => {
        const background = i === 2 ? css(pal.accent, 0.9) : css(pal.dim, 0.7)
        return <div key={left} style={{ ...place(left, 17), width: 14, height: 14, borderRadius: 7, background }} />
      })}
      <div style={{ ...place(110, 15), ...label }}>{title}</div>
      <div style={{ position: "absolute", right: 22, top: 15, ...label }}>{right}</div>
    </div>
  )
}

type SunflowerProps = {
  n: number
  rotDeg: number
  size: number
  pal: Pal
  /** Its middle. */
  x: number
  y: number
  /** Every so manieth dot has the accent; all of them without it. */
  accentEvery?: number
  opacity?: number
  /** Draws the dots together, or apart. */
  grow?: number
}

/** Dot i lies 1.3·√i from the middle, each 137.5 degrees further: what the code of chapter 1 draws. */
export function Sunflower({ n, rotDeg, size, pal, x, y, accentEvery = 0, opacity = 1, grow = 1 }: SunflowerProps) {
  // Strings, not the palette's arrays: the memo below compares by identity, and the arrays are new
  // at each render while equal strings count as the same.
  const [accent, other] = [css(pal.accent), css(pal.text, 0.92)]
  // Place, size and opacity belong to the svg and leave the dots alone; a turn or a change of grow
  // builds them all again.
  const dots = useMemo(() => {
    return Array.from({ length: n }, (_, i) => {
      // Dot 4 without a turn lies at 550 degrees, which is 190, and 2.6 from the middle: at -2.56,
      // -0.45. The view reaches 60 units each way, and 2000 dots at a grow of 1 end at 58.1.
      const [angle, r] = [((137.5 * i + rotDeg) * Math.PI) / 180, 1.3 * Math.sqrt(i) * grow]
      // Testing for 0 first also avoids a remainder by zero, which is NaN and would leave no dot
      // with the accent.
      const fill = !accentEvery || i % accentEvery === 0 ? accent : other
      return <circle key={i} cx={n2(r * Math.cos(angle))} cy={n2(r * Math.sin(angle))} r={1} fill={fill} />
    })
  }, [n, rotDeg, grow, accentEvery, accent, other])
  return (
    <svg
      width={size}
      height={size}
      viewBox="-60 -60 120 120"
      style={{ ...place(x - size / 2, y - size / 2), overflow: "visible", opacity }}
    >
      {dots}
    </svg>
  )
}
