// The edit-studio film, fourth scene: where every asset comes from.

export const meta = {
  title: "四 · 素材来源",
  description: "三个素材依次进来，各带来源和许可。",
  params: {
    label: { label: "角标", type: "text", default: "素材来源" },
    title: { label: "标题", type: "text", default: "每个素材，都记得从哪来" },
    footnote: { label: "结尾一行", type: "text", default: "素材都留在这台电脑上" },
  },
}

import type { SceneInput } from "@quenlomir/scene"

// kit ../studio-kit/kit.tsx
import type { CSSProperties, ReactNode } from "react"

/**
 * Must match the beat in build.mjs, which places this scene from bar 14 to 18.
 */
const BEAT = 60 / 124
const BAR = 4 * BEAT
const MONO = '"SF Mono", Menlo, Monaco, Consolas, monospace'

/**
 * When the bounds are left out this limits to 0 to 1, the range the easings and opacities work in.
 */
const clamp = (v: number, a = 0, b = 1) => Math.min(b, Math.max(a, v))
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/** The progress of a move that starts at beat `at` and lasts `len` beats. */
const hit = (b: number, at: number, len = 1) => clamp((b - at) / len)

const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
/**
 * Used for the exit: it stays near 0 for most of the move and reaches 1 only at the end.
 */
const inExpo = (x: number) => (x <= 0 ? 0 : 2 ** (10 * clamp(x) - 10))

/** Beats since the scene's first bar line, in the exact time of the music. */
function beatOf({ params, frame, fps }: SceneInput): number {
  // Here bar0 is 14 and f0 is round(812.90) = 813, so frame 0 at 30 fps falls about 0.007 beats
  // after the bar line. Subtracting the exact bar time keeps that rounding from shifting the moves
  // against the music.
  return (((Number(params.f0) || 0) + frame) / fps - (Number(params.bar0) || 0) * BAR) / BEAT
}

/**
 * Guards the theme colours; anything but # and six digits is refused, because the helpers below
 * cut the string at fixed places.
 */
const HEX = /^#[0-9a-f]{6}$/i
const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
const hexOf = (value: number) => Math.round(value).toString(16).padStart(2, "0")

function mix(a: string, b: string, t: number): string {
  // `to` is read once, and each channel of `a` is then moved towards its partner by the share `t`,
  // which should stay within 0 to 1 so that hexOf gets valid values.
  const to = channelsOf(b)
  return `#${channelsOf(a)
    .map((channel, i) => hexOf(lerp(channel, to[i], t)))
    .join("")}`
}

/**
 * The clamp keeps the added pair at two digits: an opacity of 1 gives "ff", and a larger one does
 * too.
 */
const alpha = (hex: string, a: number) => hex + hexOf(clamp(a) * 255)

function kit({ theme }: SceneInput) {
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  const [bg, ink] = [themed(theme?.background, "#0A0D0E"), themed(theme?.text, "#F2F3EF")]
  // The two panels and the line are steps from background towards text colour, so they keep their
  // order of contrast on a light theme as well as on a dark one.
  return {
    bg,
    ink,
    mute: themed(theme?.muted, "#8A9691"),
    lime: themed(theme?.accent, "#C9F65A"),
    panel: mix(bg, ink, 0.045),
    panel2: mix(bg, ink, 0.085),
    line: mix(bg, ink, 0.16),
  }
}

type Kit = ReturnType<typeof kit>

/** A missing text is the default; an empty one stays empty. */
const txt = ({ params }: SceneInput, key: string) => {
  // Defaults come from `meta` above, so a new text needs an entry there to have one.
  const declared: Record<string, { default?: unknown }> = meta.params as Record<string, object>
  return String(params[key] ?? declared[key]?.default ?? "")
}

const STAGE: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }
const at = (left: number, top: number, more?: CSSProperties): CSSProperties => ({
  position: "absolute",
  left,
  top,
  ...more,
})
const ONE_LINE: CSSProperties = { whiteSpace: "nowrap" }

function Stage({ props, C, children }: { props: SceneInput; C: Kit; children: ReactNode }) {
  // The inner area is always laid out at 1920 pixels and scaled as a whole; at an output width of
  // 960 the factor is 0.5.
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: C.bg, fontFamily: props.fonts.text }}>
      <div style={{ ...STAGE, transform: `scale(${props.width / 1920})`, transformOrigin: "0 0", color: C.ink }}>
        {children}
      </div>
    </div>
  )
}

function Mark({ h, ink, lime }: { h: number; ink: string; lime: string }) {
  return (
    <svg
      viewBox="16 20 69 66"
      height={h}
      width={(h * 69) / 66}
      style={{ display: "block", flex: "none", overflow: "visible" }}
    >
      <rect x={16} y={20} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={43.5} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={67} width={41.4} height={13} rx={6.5} fill={ink} />
      <path
        d="M64.5 62.13L84.98 73.5L64.5 84.88Z"
        fill={lime}
        stroke={lime}
        strokeWidth={2.73}
        strokeLinejoin="round"
      />
    </svg>
  )
}

/** The film's section marker at the top left. */
function Corner({ C, y, opacity = 1, children }: { C: Kit; y: number; opacity?: number; children: ReactNode }) {
  const type = { color: C.lime, fontSize: 36, fontWeight: 900, letterSpacing: 2 }
  // `y` is the vertical centre of the row, not its top: the translate moves it up by half its own
  // height.
  return (
    <div
      style={at(110, y, { ...ONE_LINE, display: "flex", alignItems: "center", gap: 16, opacity, translate: "0 -50%" })}
    >
      <Mark h={40} ink={C.ink} lime={C.lime} />
      <span style={type}>{children}</span>
    </div>
  )
}

/** Shows a line from left to right. */
const wiped = (p: number): CSSProperties => ({ clipPath: `inset(-20% ${100 - 100 * p}% -20% 0)` })
// end of kit

// kit ../studio-kit/assets.tsx
import { Icon } from "@quenlomir/scene"

type Row = { k: string; v: string }
/**
 * `at` is the beat on which the card enters; its other moves are timed from it. `name` also serves
 * as the React key, so it must be unique, and so must each `k` within one asset.
 */
type Asset = { at: number; name: string; tag: string; rows: Row[]; chip: string; extra?: string }
/**
 * `licence` is the text looked for in the row labels; the value under a matching label gets the
 * accent colour.
 */
type AssetsCut = { assets: Asset[]; licence: string; size: number; spacing: number }

/**
 * Eight names fill the grid of four columns in two rows. They double as React keys, so none may
 * appear twice.
 */
const ICONS = [
  "image-fill",
  "music-note-beamed",
  "film",
  "palette-fill",
  "camera-reels-fill",
  "star-fill",
  "rocket-fill",
  "globe2",
]

/**
 * `kind` is the asset's position in the list, so reordering the assets also changes which picture
 * each one gets. `t` is in seconds since the card entered and must not be negative.
 */
function Visual({ kind, t, C }: { kind: number; t: number; C: Kit }) {
  // A still drawing that ignores `t`; of its colours only the backdrop follows the theme.
  if (kind === 0) {
    return (
      <svg viewBox="0 0 320 180" width={320} height={180} style={{ display: "block" }}>
        <rect width={320} height={180} fill={mix(C.bg, "#2F6B4F", 0.5)} />
        <circle cx={250} cy={52} r={26} fill="#F4E7B0" opacity={0.9} />
        <path d="M0 130L60 92L110 118L170 70L230 112L280 90L320 108V180H0Z" fill="#3E8E62" />
        <path d="M0 150L80 120L150 146L220 118L320 150V180H0Z" fill="#2B6B49" />
        {[40, 96, 150, 210, 262].map((x, i) => (
          <g key={x} transform={`translate(0 ${i % 2 ? -8 : 0})`}>
            <rect x={x - 3} y={128} width={6} height={22} fill="#1E3B2C" />
            <circle cx={x} cy={120} r={14} fill="#5DBB7E" />
          </g>
        ))}
      </svg>
    )
  }
  if (kind === 1) {
    return (
      <svg viewBox="0 0 320 180" width={320} height={180} style={{ display: "block" }}>
        <rect width={320} height={180} fill={C.panel2} />
        {Array.from({ length: 40 }, (_, i) => {
          // The sum of sines lies within ±72, so a bar is 12 to 84 high and fits the 180 of the
          // box. It depends on `i` and `t` alone, so a frame drawn twice looks the same.
          const height = 12 + Math.abs(50 * Math.sin(0.9 * i) + 22 * Math.sin(0.37 * i + 6 * t))
          // The played part runs through once in 4 seconds and starts again: at t = 2 the share is
          // 0.5 and the first 20 of 40 bars are lit.
          const isPlayed = i / 40 < (0.25 * t) % 1
          const look = { fill: isPlayed ? C.lime : C.mute, opacity: isPlayed ? 1 : 0.55 }
          return <rect key={i} x={20 + 7 * i} y={90 - height / 2} width={4} height={height} rx={2} {...look} />
        })}
      </svg>
    )
  }
  return (
    <div
      style={{
        boxSizing: "border-box",
        width: 320,
        height: 180,
        padding: "14px 10px",
        display: "grid",
        gridTemplateColumns: "repeat(4, 1fr)",
        placeItems: "center",
        background: C.panel2,
      }}
    >
      {ICONS.map((name, i) => {
        // Each icon starts 0.1 s after the one before and takes 0.25 s, so the eighth runs from
        // 0.7 to 0.95 s.
        const p = clamp(4 * t - 0.4 * i)
        const style = { opacity: p, transform: `scale(${0.6 + 0.4 * outExpo(p)})` }
        // Icons 0, 3 and 6 get the accent colour.
        return <Icon key={name} name={name} size={52} color={i % 3 ? C.ink : C.lime} style={style} />
      })}
    </div>
  )
}

function AssetsScene({ props, cut }: { props: SceneInput; cut: AssetsCut }) {
  const b = beatOf(props)
  const C = kit(props)
  // One wrapper fades everything to nothing over beats 15.4 to 16. Inside it the title wipes in
  // from beat 0.2, the cards follow at their own beats and the footnote comes at beat 12. The
  // cards share a slow zoom that reaches 1.02 at beat 16.
  return (
    <Stage props={props} C={C}>
      <div style={{ ...STAGE, opacity: 1 - inExpo(hit(b, 15.4, 0.6)) }}>
        <div
          style={{
            ...STAGE,
            background: `radial-gradient(circle at 70% 60%, ${alpha(C.lime, 0.05)}, transparent 60%)`,
          }}
        />
        <Corner C={C} y={84} opacity={outExpo(hit(b, 0, 0.5))}>
          {txt(props, "label")}
        </Corner>
        <div
          style={at(110, 128, {
            ...ONE_LINE,
            ...wiped(outExpo(hit(b, 0.2, 1.2))),
            fontSize: cut.size,
            fontWeight: 800,
            letterSpacing: cut.spacing,
          })}
        >
          {txt(props, "title")}
        </div>
        <div style={{ ...STAGE, transform: `scale(${1 + (0.02 * b) / 16})`, transformOrigin: "960px 640px" }}>
          {cut.assets.map((asset, i) => {
            // The card slides in over 0.8 beats; the remaining distance is 140 * (1 - e) pixels.
            const e = outExpo(hit(b, asset.at, 0.8))
            // The chip waits until the card has settled: for an asset at beat 5 the card is done
            // at 5.8, its rows start at 5.4, 5.65 and 5.9, and the chip runs from 6.2 to 6.7.
            const c = outExpo(hit(b, asset.at + 1.2, 0.5))
            // The bright border lasts 4 beats. The assets below start at 1, 5 and 9, so it passes
            // from card to card without overlap.
            const isCurrent = b >= asset.at && b < asset.at + 4
            // A card that has not begun to enter is left out, so its picture isn't drawn either.
            if (e <= 0) return null
            // Cards are 224 high and 248 apart, so three of them stand at 262, 510 and 758 and end
            // at 982, above the footnote at 1028. The border takes 4 of the height, which leaves
            // the 180-high picture a margin of 20 on either side.
            return (
              <div
                key={asset.name}
                style={at(110, 262 + 248 * i, {
                  ...ONE_LINE,
                  boxSizing: "border-box",
                  width: 1700,
                  height: 224,
                  border: `2px solid ${isCurrent ? alpha(C.lime, 0.55) : C.line}`,
                  borderRadius: 20,
                  overflow: "hidden",
                  background: C.panel,
                  opacity: e,
                  transform: `translateX(${140 * (1 - e)}px)`,
                })}
              >
                <div style={at(20, 20, { borderRadius: 12, overflow: "hidden" })}>
                  <Visual kind={i} t={Math.max(0, (b - asset.at) * BEAT)} C={C} />
                </div>
                <div
                  style={at(378, 28, {
                    display: "flex",
                    alignItems: "baseline",
                    gap: 20,
                    fontSize: 44,
                    fontWeight: 800,
                  })}
                >
                  {asset.name}
                  <span style={{ color: C.mute, fontSize: 26, fontWeight: 400 }}>{asset.tag}</span>
                </div>
                <div style={at(378, 96, { display: "flex", gap: 48 })}>
                  {asset.rows.map(({ k, v }, j) => (
                    <div key={k} style={{ opacity: outExpo(hit(b, asset.at + 0.4 + 0.25 * j, 0.4)) }}>
                      <div style={{ color: C.mute, fontSize: 21 }}>{k}</div>
                      <div
                        style={{
                          marginTop: 6,
                          color: k.includes(cut.licence) ? C.lime : C.ink,
                          fontSize: 30,
                          fontWeight: 700,
                        }}
                      >
                        {v}
                      </div>
                    </div>
                  ))}
                </div>
                <div
                  style={{
                    position: "absolute",
                    right: 28,
                    top: 78,
                    padding: "14px 24px",
                    borderRadius: 14,
                    background: C.lime,
                    color: C.bg,
                    fontSize: 30,
                    fontWeight: 800,
                    opacity: c,
                    scale: String(lerp(1.25, 1, c)),
                  }}
                >
                  ✓ {asset.chip}
                </div>
                {asset.extra && (
                  <div
                    style={at(378, 184, {
                      ...wiped(outExpo(hit(b, asset.at + 1.4, 1.2))),
                      color: C.mute,
                      fontFamily: MONO,
                      fontSize: 18,
                      opacity: c,
                    })}
                  >
                    {asset.extra}
                  </div>
                )}
              </div>
            )
          })}
        </div>
        <div
          style={at(0, 1028, {
            width: 1920,
            color: C.mute,
            fontSize: 26,
            letterSpacing: 4,
            textAlign: "center",
            opacity: outExpo(hit(b, 12, 0.8)),
          })}
        >
          {txt(props, "footnote")}
        </div>
      </div>
    </Stage>
  )
}
// end of kit

const CUT: AssetsCut = {
  size: 70,
  spacing: 3,
  licence: "许可",
  assets: [
    {
      at: 1,
      name: "青山",
      tag: "插画 · 来自网页",
      chip: "导入时记下来源",
      rows: [
        { k: "来源", v: "保留链接 ↗" },
        { k: "作者", v: "Mina Hale" },
        { k: "许可", v: "CC0 1.0" },
      ],
    },
    {
      at: 5,
      name: "静水",
      tag: "配乐 · 曲库 9 首之一",
      chip: "不用署名",
      rows: [
        { k: "作者", v: "Sorvane" },
        { k: "许可", v: "自制，可放心用" },
        { k: "署名", v: "想写就有" },
      ],
      extra: "《静水》· Sorvane",
    },
    {
      at: 9,
      name: "图标",
      tag: "131 个实心图标",
      chip: "许可一起带上",
      rows: [
        { k: "来源", v: "Bootstrap Icons" },
        { k: "许可", v: "MIT" },
        { k: "格式", v: "SVG" },
      ],
    },
  ],
}

/**
 * The texts in `meta` can be set through params, while the assets, their timing and type sizes are
 * fixed in CUT.
 */
export default function Scene(props: SceneInput) {
  return <AssetsScene props={props} cut={CUT} />
}
