// A sentence drops into water and rises from the ripples: from the idea to the finished film, in five pictures.
import { clamp, ease, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The defaults are read at run time by paramOf, so they are part of the picture and not just hints
 * for an editor. The entry for mode is a plain string without a default; the component supplies
 * "idea" itself. Each picture finds its heading under its mode's name plus "Title", so a new mode
 * needs such a key here.
 */
export const meta = {
  title: "澄幕涟漪宣传片",
  params: {
    mode: "画面：idea、handoff、ripple、revise，别的都是成片；不写就是 idea",
    ideaTitle: { label: "想法：标题", type: "text", default: "先写下想看的画面" },
    ideaLabel: { label: "想法：卡片名", type: "text", default: "画面描述" },
    ideaLine1: { label: "想法：第一行", type: "longtext", default: "一句话轻轻落进水里" },
    ideaLine2: { label: "想法：第二行", type: "longtext", default: "又从涟漪中升起来" },
    handoffTitle: { label: "交给助手：标题", type: "text", default: "交给编程助手" },
    handoffLabel: { label: "交给助手：卡片名", type: "text", default: "你的想法" },
    handoffLine1: { label: "交给助手：第一行", type: "longtext", default: "一句话落进水里，" },
    handoffLine2: { label: "交给助手：第二行", type: "longtext", default: "涟漪升起来" },
    previewLabel: { label: "交给助手：预览名", type: "text", default: "画面正在成形中" },
    rippleTitle: { label: "涟漪：标题", type: "text", default: "字落进水里，涟漪漾开" },
    rippleText: { label: "水面上的字", type: "text", default: "一句话有了回声", help: "也是成片的字幕" },
    reviseTitle: { label: "修改：标题", type: "text", default: "想要暖一点？再说一句就行" },
    reviseLabel: { label: "修改：说明", type: "text", default: "同一个场景，两种心情" },
    draftLabel: { label: "修改：第一版", type: "text", default: "冷色调，第一版" },
    revisionLabel: { label: "修改：第二版", type: "text", default: "暖金色，再慢一点" },
    finalTitle: { label: "成片：标题", type: "text", default: "一句话，成了片" },
    finalTagline: { label: "成片：标语", type: "text", default: "Sorvane 澄幕 · 让 agent 写画面" },
  },
}

/**
 * Colours the second version and the finished film whatever the theme's accent is. It has to stay
 * a six-digit hex value, because two alpha digits are appended to it.
 */
const GOLD = "#f4bf71"

/**
 * Progress of one entrance, in seconds: it starts at start and is complete at start + span, so
 * rise(t, 0.2) is done at 0.85.
 */
const rise = (time: number, start: number, span = 0.65) => ease(clamp((time - start) / span))

/**
 * slow changes only the timing of the drops, compact only the corners and the type size. color
 * must be six-digit hex, as alpha digits are appended to it.
 */
type RippleProps = { time: number; color: string; font: string; text: string; slow?: boolean; compact?: boolean }

/** Fills its parent. */
function RippleArt({ time, color, font, text, slow = false, compact = false }: RippleProps) {
  // Seconds until the first drop lands, the rate of its waves, and seconds between drops. The last
  // ring rests when the wave reaches 1.66, which takes 2.2 seconds at 0.76 and 3.5 at 0.47, both
  // shorter than the pause; a lower speed needs a longer pause. The first drop stays drawn at
  // rest, and a second Drop shows the latest one: at 7 seconds in the quick version, latest is 6
  // and that drop is 0.5 seconds old.
  const [launch, speed, pause] = slow ? [1.1, 0.47, 4.4] : [0.5, 0.76, 3]
  // The rings of an earlier drop have come to rest when the next one falls.
  const latest = pause * Math.max(0, Math.floor((time - launch) / pause))
  // The words sink 120 pixels and settle at 1.02 seconds in both versions, just before the slow
  // drop lands at 1.1 but well after the quick one at 0.5.
  const fall = rise(time, 0.12, 0.9)
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        borderRadius: compact ? 24 : 36,
        background: `radial-gradient(ellipse at 50% 65%, ${color}22, #0b1523 67%)`,
      }}
    >
      <svg viewBox="0 0 800 500" width="100%" height="100%" fill="none" style={{ position: "absolute", inset: 0 }}>
        <ellipse cx={400} cy={300} rx={340} ry={110} stroke={`${color}24`} strokeWidth={2} />
        <Drop time={time - launch} speed={speed} color={color} />
        {latest > 0 && <Drop time={time - launch - latest} speed={speed} color={color} />}
      </svg>
      <div
        style={{
          position: "absolute",
          left: "6%",
          right: "6%",
          top: "22%",
          textAlign: "center",
          color: "#f5f2ea",
          fontFamily: font,
          fontSize: compact ? 33 : 68,
          fontWeight: 800,
          letterSpacing: "0.04em",
          textShadow: `0 0 28px ${color}88`,
          opacity: fall,
          transform: `translateY(${-120 * (1 - fall)}px)`,
        }}
      >
        {text}
      </div>
    </div>
  )
}

/** One drop, so many seconds after it has landed. */
function Drop({ time, speed, color }: { time: number; speed: number; color: string }) {
  // Before landing the time is negative, and the floor keeps all rings and sparks at their start.
  // One unit of wave is the full journey of one ring. The dot in the middle ignores speed: it
  // grows within 0.22 seconds and fades between 1 and 1.6.
  const wave = Math.max(0, time) * speed
  return (
    <>
      {[0, 1, 2].map(ring => {
        // The rings set out 0.33 apart: at a wave of 0.5 they stand at 0.5, 0.17 and 0. A ring
        // that has not started has p = 0, and the p && below hides it; without that it would wait
        // at full strength around the centre. At rest it keeps an opacity of about 0.22.
        const p = clamp(wave - 0.33 * ring)
        return (
          <ellipse
            key={ring}
            cx={400}
            cy={300}
            rx={70 + 245 * p}
            ry={22 + 82 * p}
            stroke={color}
            strokeWidth={4 - 2 * p}
            opacity={p && 0.78 * (1 - 0.72 * p)}
          />
        )
      })}
      {Array.from({ length: 12 }, (_, spark) => {
        // Every third spark shares a start, at 0.22, 0.32 or 0.42, and travels for 0.75, so the
        // last ones stop at a wave of 1.17, before the outer rings do.
        const p = clamp((wave - 0.22 - 0.1 * (spark % 3)) / 0.75)
        // Twelve directions, 30 degrees apart. The horizontal reach below is about three times the
        // vertical one, which lays the circle flat on the water like the rings.
        const angle = (spark * Math.PI) / 6
        return (
          <circle
            key={spark}
            cx={400 + Math.cos(angle) * (36 + 285 * p)}
            cy={300 + Math.sin(angle) * (12 + 90 * p)}
            r={3.5 + (spark % 3)}
            fill={color}
            opacity={p && 0.9 * (1 - 0.65 * p)}
          />
        )
      })}
      <circle
        cx={400}
        cy={300}
        r={8 + 11 * rise(time, 0, 0.22)}
        fill={color}
        opacity={rise(time, 0, 0.15) * (1 - clamp((time - 1) / 0.6))}
      />
    </>
  )
}

/**
 * Draws the title and, below it, one of five pictures. The pictures are inner functions that read
 * the time, the box and the shared styles from this scope; being hoisted, they can be listed in
 * modes before they are written, but must not be called before the constants above the return are
 * set.
 */
export default function QuenlomirRipple(input: SceneInput) {
  const { theme, fonts, params } = input
  const { t, seconds, box, portrait, fadeOut } = useScene(input)
  const { width: cw, height: ch } = box
  const mode = String(params.mode ?? "idea")
  // Only a missing or null value falls back to the default in meta; an empty text from the
  // storyboard stays empty. A key unknown to both gives an empty string.
  const text = (key: string) => String(paramOf(params, key) ?? "")
  const main = theme.accent
  // Spread into each RippleArt, so that the same words fall into the water in every picture that
  // has one; time and colour are added on the spot.
  const ripple = { font: fonts.text, text: text("rippleText") }

  const label: CSSProperties = {
    fontSize: 28,
    fontWeight: 700,
    letterSpacing: "0.12em",
    color: main,
  }
  // Has no place or size of its own: each picture spreads it first and then sets them, so later
  // properties win. Padding counts within the width because of border-box.
  const card: CSSProperties = {
    position: "absolute",
    boxSizing: "border-box",
    border: `2px solid ${main}66`,
    borderRadius: 28,
    background: "#142337",
    boxShadow: "0 25px 80px #0005",
  }
  const inCorner: CSSProperties = { position: "absolute", left: 24, bottom: 18, fontSize: 28 }

  // The function for "ripple" is called water because ripple already holds the shared props. A
  // mode that is not listed here gets finished.
  const modes: Record<string, () => ReactNode> = { idea, handoff, ripple: water, revise }
  // "revise" reads reviseTitle, while an unlisted mode such as "film" reads finalTitle, in line
  // with the picture chosen below.
  const title = text(`${modes[mode] ? mode : "final"}Title`)

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
        opacity: fadeOut(10),
      }}
    >
      <div style={{ position: "absolute", left: box.left, top: box.top, width: cw, height: ch }}>
        <div
          style={{
            fontSize: sizeWithin(title, portrait ? 70 : 75, cw),
            fontWeight: 800,
            lineHeight: 1.12,
            letterSpacing: "-0.02em",
            whiteSpace: "nowrap",
            opacity: rise(t, 0, 0.5),
          }}
        >
          {title}
        </div>
        {(modes[mode] ?? finished)()}
      </div>
    </div>
  )

  // The card rises into place first, then the rings under it widen and brighten one after another,
  // 0.2 seconds apart. They are faintly visible from the first frame, at 0.14, and end at 0.42.
  function idea() {
    const shown = rise(t, 0.55, 0.8)
    return (
      <>
        <div
          style={{
            ...card,
            left: 0.08 * cw,
            top: (portrait ? 0.27 : 0.3) * ch,
            width: 0.84 * cw,
            minHeight: portrait ? 260 : 205,
            padding: portrait ? "38px 42px" : "30px 48px",
            opacity: shown,
            transform: `translateY(${35 * (1 - shown)}px)`,
          }}
        >
          <div style={label}>{text("ideaLabel")}</div>
          <div style={{ marginTop: 20, fontSize: portrait ? 47 : 55, fontWeight: 700, lineHeight: 1.25 }}>
            {text("ideaLine1")}
            <br />
            {text("ideaLine2")}
          </div>
        </div>
        <svg
          viewBox="0 0 800 160"
          fill="none"
          style={{
            position: "absolute",
            left: 0.13 * cw,
            top: (portrait ? 0.57 : 0.66) * ch,
            width: 0.74 * cw,
            height: 0.19 * ch,
          }}
        >
          {[0, 1, 2].map(ring => (
            <ellipse
              key={ring}
              cx={400}
              cy={80}
              rx={75 + 85 * ring + 25 * rise(t, 1.7 + 0.2 * ring)}
              ry={14 + 18 * ring}
              stroke={main}
              strokeWidth={3}
              opacity={0.14 + 0.28 * rise(t, 1.4 + 0.2 * ring)}
            />
          ))}
        </svg>
      </>
    )
  }

  // Tells its story from one card to the other: the idea appears at 0.2 seconds, then the
  // connecting line and the preview arrive together. The line grows from its left or top end,
  // towards the preview; in landscape it spans 0.43 to 0.53 of the width, between cards that end
  // at 0.42 and begin at 0.55.
  function handoff() {
    // The preview's own clock starts at 1.3, shortly after this begins, so its words fall while
    // the card is fading in.
    const ready = rise(t, 1.2, 0.9)
    return (
      <>
        <div
          style={{
            ...card,
            left: portrait ? 0.06 * cw : 0,
            top: (portrait ? 0.18 : 0.29) * ch,
            width: (portrait ? 0.88 : 0.42) * cw,
            padding: portrait ? 36 : 32,
            opacity: rise(t, 0.2),
          }}
        >
          <div style={label}>{text("handoffLabel")}</div>
          <div style={{ marginTop: 18, fontSize: portrait ? 43 : 48, fontWeight: 700, lineHeight: 1.25 }}>
            {text("handoffLine1")}
            <br />
            {text("handoffLine2")}
          </div>
        </div>
        <div
          style={{
            position: "absolute",
            left: (portrait ? 0.49 : 0.43) * cw,
            top: (portrait ? 0.4 : 0.48) * ch,
            width: portrait ? 3 : 0.1 * cw,
            height: portrait ? 0.09 * ch : 3,
            background: main,
            opacity: ready,
            transform: portrait ? `scaleY(${ready})` : `scaleX(${ready})`,
            transformOrigin: "left top",
          }}
        />
        <div
          style={{
            ...card,
            left: (portrait ? 0.06 : 0.55) * cw,
            top: (portrait ? 0.5 : 0.33) * ch,
            width: (portrait ? 0.88 : 0.45) * cw,
            height: (portrait ? 0.36 : 0.52) * ch,
            padding: portrait ? 28 : 24,
            opacity: ready,
          }}
        >
          <div style={label}>{text("previewLabel")}</div>
          <div style={{ position: "relative", height: "77%", marginTop: 12 }}>
            <RippleArt {...ripple} time={Math.max(0, t - 1.3)} color={main} compact />
          </div>
        </div>
      </>
    )
  }

  // RippleArt is absolutely positioned and takes its size from its parent, so the card needs an
  // explicit height here.
  function water() {
    return (
      <div
        style={{
          ...card,
          left: 0,
          top: (portrait ? 0.16 : 0.2) * ch,
          width: cw,
          height: (portrait ? 0.67 : 0.72) * ch,
          overflow: "hidden",
          opacity: rise(t, 0.15),
        }}
      >
        <RippleArt {...ripple} time={t} color={main} />
      </div>
    )
  }

  // Both versions show the same words. From 1.7 to 2.9 seconds the first dims to 0.7 while the
  // second fades in and grows to full size. The second counts its time from 1.7 and is slow, so
  // its first drop lands at 2.8.
  function revise() {
    const changed = rise(t, 1.7, 1.2)
    const gap = portrait ? 24 : 32
    // Side by side, the two cards share what the gap leaves: a width of 1600 gives 784 each, and
    // the second starts at 816. In portrait they are stacked at full width.
    const size = portrait ? { width: cw, height: 0.33 * ch } : { width: (cw - gap) / 2, height: 0.65 * ch }
    return (
      <>
        <div style={{ ...label, position: "absolute", left: 0, top: (portrait ? 0.15 : 0.19) * ch }}>
          {text("reviseLabel")}
        </div>
        <div
          style={{
            ...card,
            ...size,
            left: 0,
            top: (portrait ? 0.24 : 0.31) * ch,
            overflow: "hidden",
            opacity: 1 - 0.3 * changed,
          }}
        >
          <RippleArt {...ripple} time={t} color={main} compact />
          <div style={{ ...inCorner, color: main }}>{text("draftLabel")}</div>
        </div>
        <div
          style={{
            ...card,
            ...size,
            left: portrait ? 0 : size.width + gap,
            top: (portrait ? 0.59 : 0.31) * ch,
            overflow: "hidden",
            borderColor: `${GOLD}88`,
            opacity: changed,
            transform: `scale(${0.93 + 0.07 * changed})`,
          }}
        >
          <RippleArt {...ripple} time={Math.max(0, t - 1.7)} color={GOLD} compact slow />
          <div style={{ ...inCorner, color: GOLD }}>{text("revisionLabel")}</div>
        </div>
      </>
    )
  }

  // Sets the ripple into a card like a player, with a row of bars and a caption under it. The
  // art's bottom offset leaves room for both and must come after inset, which would otherwise
  // override it. Bar heights follow from the index alone, between 8 and 29 within a row of 30, so
  // they are the same in each frame.
  function finished() {
    const assemble = rise(t, 1.3, 1.1)
    // The bars light up from 2 seconds until half a second before the end. In a scene of 8 seconds
    // the span is 5.5, so at 4.75 played is 0.5 and the first 13 of 26 are lit. The floor of 1
    // prevents a zero or negative span in short scenes.
    const played = clamp((t - 2) / Math.max(1, seconds - 2.5))
    const width = (portrait ? 0.94 : 0.71) * cw
    return (
      <>
        <div
          style={{
            ...card,
            left: (cw - width) / 2,
            top: (portrait ? 0.22 : 0.2) * ch,
            width,
            height: (portrait ? 0.49 : 0.65) * ch,
            overflow: "hidden",
            opacity: rise(t, 0.15),
          }}
        >
          <div style={{ position: "absolute", inset: 14, bottom: portrait ? 125 : 95 }}>
            <RippleArt {...ripple} time={t} color={GOLD} compact />
          </div>
          <div
            style={{
              position: "absolute",
              left: 30,
              right: 30,
              bottom: portrait ? 66 : 54,
              height: 30,
              display: "flex",
              alignItems: "center",
              gap: 7,
              opacity: assemble,
            }}
          >
            {Array.from({ length: 26 }, (_, bar) => (
              <div
                key={bar}
                style={{
                  flex: 1,
                  height: 8 + ((17 * bar) % 22),
                  borderRadius: 4,
                  background: GOLD,
                  opacity: bar / 26 < played ? 1 : 0.4,
                }}
              />
            ))}
          </div>
          <div
            style={{
              position: "absolute",
              left: 0,
              right: 0,
              bottom: 14,
              textAlign: "center",
              fontSize: 28,
              lineHeight: 1,
              opacity: assemble,
            }}
          >
            {ripple.text}
          </div>
        </div>
        <div
          style={{
            position: "absolute",
            top: (portrait ? 0.78 : 0.9) * ch,
            width: cw,
            textAlign: "center",
            fontSize: sizeWithin(text("finalTagline"), portrait ? 40 : 35, cw),
            fontWeight: 700,
            opacity: assemble,
          }}
        >
          {text("finalTagline")}
        </div>
      </>
    )
  }
}

// kit ../texts.tsx
import type { SceneMeta } from "@quenlomir/scene"

/** As the storyboard sets it, or else as `meta` does. */
function paramOf(params: Readonly<Record<string, unknown>>, key: string): unknown {
  // An entry can be a bare string, as mode is, and then offers no default; hence the check for an
  // object in the next line.
  const spec = (meta.params as SceneMeta["params"])?.[key]
  return params[key] ?? (typeof spec === "object" ? spec.default : undefined)
}

/** A little more than bold type takes, in ems. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.72 : 0.56), 0)

/** The size, or the largest one below it at which the text fits into so many pixels. */
const sizeWithin = (text: string, size: number, width: number) => Math.min(size, width / Math.max(1, emsOf(text)))
// end of kit
