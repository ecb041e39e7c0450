// One picture for each of the lesson's six thoughts; `mode` picks it. The motion follows the sentences.
import { clamp, ease, OrbitHalo, ParticleGlyph, type SceneInput, useScene } from "@quenlomir/scene"
import type { ReactNode } from "react"

/**
 * Draws a full-frame lesson scene with a title above, a footer with a progress line below and one
 * picture between them. stageOf first gathers geometry, colours and the readers for sentences and
 * parameters into one object, and WalletStage passes that object to the drawing function that
 * PICTURES holds for the mode. The drawing functions keep no state: what they show follows from
 * the frame and from how far the sentences have come, counted from 0. Parameter texts that are not
 * set fall back to the defaults in meta, and most labels shrink to the room they are given.
 */
export const meta = {
  title: "钱包小课",
  params: {
    mode: "画面：wallet、roles、networks、process、backup 或 summary",
    index: "第几幕，1 到 6",
    title: { label: "标题", type: "text", default: "" },
    lessonLabel: { label: "课程名", type: "text", default: "一分钟课 / " },
    walletLabel: { label: "钱包说明", type: "text", default: "你的钱包，管着你的钥匙" },
    recordLabel: { label: "记录说明", type: "text", default: "链上记录" },
    roleLabels: {
      label: "地址和钥匙",
      type: "list",
      min: 2,
      max: 2,
      default: [
        { title: "地址", description: "可以分享的收件口" },
        { title: "钥匙", description: "自己保管的签名笔" },
      ],
      item: [
        { key: "title", label: "名称", type: "text" },
        { key: "description", label: "说明", type: "text" },
      ],
    },
    networkLabels: {
      label: "两个网络",
      type: "list",
      min: 2,
      max: 2,
      default: [
        { name: "甲网络", address: "甲地址" },
        { name: "乙网络", address: "乙地址" },
      ],
      item: [
        { key: "name", label: "网络", type: "text" },
        { key: "address", label: "地址", type: "text" },
      ],
    },
    networkNote: { label: "网络说明", type: "text", default: "两条路各自独立，没有直达路线" },
    processLabels: {
      label: "三个步骤",
      type: "list",
      min: 3,
      max: 3,
      default: ["核对内容", "签名授权", "网络确认"],
    },
    processNumbers: { label: "步骤编号", type: "list", min: 3, max: 3, default: ["01", "02", "03"] },
    updateLabel: { label: "第三步的结果", type: "text", default: "记录更新" },
    backupTitle: { label: "备份标题", type: "text", default: "备份 → 恢复" },
    backupNote: { label: "卡片说明", type: "text", default: "仅为示意，不显示真实的恢复词" },
    backupWarning: { label: "提醒", type: "text", default: "不要把钥匙发给任何人" },
    summaryLabels: {
      label: "三个要点",
      type: "list",
      min: 3,
      max: 3,
      default: ["钱包操作", "钥匙签名", "链上记录"],
    },
    footerTitle: { label: "页脚", type: "text", default: "一分钟认识区块链钱包" },
    footerCount: { label: "总幕数", type: "text", default: " / 06" },
  },
}

/**
 * One type for the rows of both roleLabels and networkLabels, hence all fields are optional.
 */
type Named = { title?: string; description?: string; name?: string; address?: string }

/**
 * Pixels added to the top by mode. A mode without an entry gets 0, so roles starts 245 below the
 * top of the box and wallet 185.
 */
const LOWER: Record<string, number> = { roles: 60, networks: 40, process: 80, summary: 70 }

/** Everything that a picture is drawn with. */
function stageOf(input: SceneInput) {
  const { theme, width, params } = input
  const { t, box, sentence, reveal } = useScene(input)
  // The roles picture has a light palette of its own and ignores the theme's background, text,
  // accent and muted colours.
  const light = params.mode === "roles"
  // Low drawings hang in the middle of the free field, not under the title.
  const top = box.top + 185 + (LOWER[String(params.mode)] ?? 0)
  // Lower end of the picture; bodyHeight is measured to it, so heights given as a share of
  // bodyHeight follow the box.
  const floor = box.bottom - 30
  return {
    input,
    t,
    box,
    width,
    top,
    floor,
    bodyHeight: floor - top,
    // A missing sentence counts as starting at 0, so motion tied to it begins with the scene.
    startOf: (i: number) => sentence(i)?.start ?? 0,
    // Progress of sentence i, which the pictures use as opacity. Its place in the narration
    // decides what appears, so reordering sentences reorders the picture.
    shown: (i: number) => reveal(i, { seconds: 0.7 }),
    text: (key: string) => String(paramOf(params, key) ?? ""),
    // Just a cast: callers index or map the result, so the parameter has to be a list. Single
    // entries may be missing.
    texts: (key: string) => paramOf(params, key) as (string | undefined)[],
    // A missing row becomes an empty object, whose undefined fields Label draws as empty text.
    named: (key: string, i: number) => (paramOf(params, key) as Named[])[i] ?? {},
    colors: light
      ? {
          background: "#eeefe6",
          ink: "#132a32",
          accent: "#47791f",
          second: "#167d95",
          glow: "#c4dccb55",
          footer: "#64776d",
          track: "#b8c6bb",
        }
      : {
          background: theme.background,
          ink: theme.text,
          accent: theme.accent,
          second: "#6acddf",
          glow: "#28514f44",
          footer: theme.muted,
          track: "#314854",
        },
  }
}

type Stage = ReturnType<typeof stageOf>
/**
 * Called as a plain function and not rendered as a component. A hook inside one would count as a
 * hook of WalletStage and change with the mode.
 */
type Picture = (stage: Stage) => ReactNode

/**
 * The keys are the values of mode, shared with LOWER. The functions stand further down and are
 * hoisted; as const arrows they would not be ready when this object is built.
 */
const PICTURES: Record<string, Picture> = {
  wallet: Wallet,
  roles: Roles,
  networks: Networks,
  process: Steps,
  backup: Backup,
  summary: Summary,
}

export default function WalletStage(input: SceneInput) {
  const stage = stageOf(input)
  const { box, colors, text } = stage
  const { frame, durationInFrames, params, fonts } = input
  // Counts from 1. The footer line fills to (index - 1 + share of the scene) / 6, so halfway
  // through scene 3 it is at 41.7%. The 6 is fixed there and does not follow footerCount.
  const index = Number(params.index)
  // Two digits for both header and footer: 3 is shown as "03", and with the default count as "03 /
  // 06".
  const number = String(index).padStart(2, "0")
  // Undefined for an unknown mode; the optional call below then leaves title and footer without a
  // picture.
  const Picture = PICTURES[String(params.mode)]
  const glow = `radial-gradient(ellipse farthest-corner at 72% 52%, ${colors.glow}, transparent 60%)`

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: `${glow}, ${colors.background}`,
        color: colors.ink,
        fontFamily: fonts.text,
      }}
    >
      <div style={{ position: "absolute", left: box.left, top: box.top, opacity: ease(stage.t / 0.65) }}>
        <div style={{ fontSize: 28, letterSpacing: 5, color: colors.accent }}>{text("lessonLabel") + number}</div>
        <div style={{ marginTop: 14, fontSize: 64, fontWeight: 800, lineHeight: 1.2, letterSpacing: -2 }}>
          {text("title")}
        </div>
        <div style={{ width: 96, height: 5, marginTop: 25, background: colors.accent }} />
      </div>
      {Picture?.(stage)}
      <div
        style={{
          position: "absolute",
          left: box.left,
          right: input.width - box.right,
          bottom: 20,
          display: "flex",
          alignItems: "center",
          gap: 20,
          fontSize: 28,
          color: colors.footer,
        }}
      >
        <span>{text("footerTitle")}</span>
        <div style={{ flex: 1, height: 2, background: colors.track }}>
          <div
            style={{
              width: `${(100 * (index - 1 + frame / durationInFrames)) / 6}%`,
              height: 2,
              background: colors.accent,
            }}
          />
        </div>
        <span>{number + text("footerCount")}</span>
      </div>
    </div>
  )
}

/**
 * Without a viewBox one unit is one pixel of the frame, so shapes share their coordinates with
 * glyphs and boxes outside the svg. Shapes inherit no fill and round line ends unless they set
 * their own.
 */
function Drawing({ children }: { children: ReactNode }) {
  return (
    <svg
      width="100%"
      height="100%"
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      style={{ position: "absolute", inset: 0 }}
    >
      {children}
    </svg>
  )
}

type CaptionProps = { x: number; y: number; text?: string; size?: number; color: string; width: number }

/**
 * x is the centre of the text and y its baseline; text wider than width is set smaller by Label.
 */
const Caption = ({ size = 36, ...rest }: CaptionProps) => <Label {...rest} size={size} weight={650} anchor="middle" />

/**
 * The glyph runs on scene time and gathers without waiting for a sentence. The caption under it
 * comes with the second sentence, and the records, with the dashed line leading to them, come with
 * the third.
 */
function Wallet({ input, t, width, top, floor, bodyHeight, shown, text, colors }: Stage) {
  // Top of the first record. The records are 205 by 135 but step by just 105 and 44, so a later
  // one covers part of the one before.
  const y = top + 0.32 * bodyHeight
  // Where the three lines of a record end; they start at 25 and are thus 120, 100 and 80 long. The
  // values are also React keys and must differ.
  const rows = [145, 125, 105]
  return (
    <>
      <ParticleGlyph
        name="wallet"
        from="scatter"
        progress={ease(t / 1.4)}
        frame={input.frame}
        seed={input.seed}
        x={0.39 * width}
        y={top + 0.53 * bodyHeight}
        size={490}
        halo
        accent={colors.accent}
      />
      <Drawing>
        <g opacity={shown(2)}>
          <path
            d={`M${0.61 * width} ${top + 0.4 * bodyHeight}H${0.74 * width}`}
            stroke={colors.second}
            strokeWidth={3}
            strokeDasharray="9 12"
          />
          {[0, 1, 2].map(k => (
            <g key={k} transform={`translate(${0.69 * width + 105 * k} ${y + 44 * k})`}>
              <rect width={205} height={135} rx={13} fill="#172f3b" stroke={colors.second} strokeWidth={2} />
              {rows.map((end, i) => (
                <path
                  key={end}
                  d={`M25 ${38 + 25 * i}H${end}`}
                  stroke={i ? "#6b8b98" : colors.accent}
                  strokeWidth={5}
                />
              ))}
            </g>
          ))}
          <Caption
            x={0.8 * width}
            y={floor - 10}
            text={text("recordLabel")}
            size={32}
            color={colors.second}
            width={500}
          />
        </g>
        <g opacity={shown(1)}>
          <Caption
            x={0.36 * width}
            y={floor - 10}
            text={text("walletLabel")}
            size={34}
            color={colors.ink}
            width={800}
          />
        </g>
      </Drawing>
    </>
  )
}

function Roles({ input, width, top, floor, shown, named, colors }: Stage) {
  // Left edge of the envelope, which is 420 wide. In a frame of 1920 its middle lies at 536.4,
  // nearly over the captions at 0.28 * width = 537.6. The envelope's width is fixed in pixels, so
  // another frame width moves the two apart.
  const left = 0.17 * width
  // Both halves take their captions from here, which keeps titles and descriptions at the same
  // heights.
  const names = (i: number, x: number, color: string) => (
    <>
      <Caption x={x} y={top + 362} text={named("roleLabels", i).title} size={52} color={color} width={700} />
      <Caption x={x} y={top + 420} text={named("roleLabels", i).description} color={colors.ink} width={760} />
    </>
  )
  // The key glyph stands outside the drawing, so the opacity of the second group does not reach it
  // and has to be given to it again.
  return (
    <>
      <Drawing>
        <path d={`M${width / 2} ${top + 10}V${floor - 20}`} stroke="#a4b4aa" strokeWidth={2} />
        <g opacity={shown(0)}>
          <rect
            x={left}
            y={top + 50}
            width={420}
            height={240}
            rx={20}
            fill="#d8e7de"
            stroke={colors.second}
            strokeWidth={3}
          />
          <path
            d={`M${left + 12} ${top + 60}L${left + 210} ${top + 195}L${left + 408} ${top + 60}`}
            stroke={colors.second}
            strokeWidth={4}
          />
          {names(0, 0.28 * width, colors.second)}
        </g>
        <g opacity={shown(1)}>{names(1, 0.73 * width, colors.accent)}</g>
      </Drawing>
      <ParticleGlyph
        name="key"
        from="scatter"
        progress={shown(1)}
        frame={input.frame}
        seed={input.seed}
        x={0.73 * width}
        y={top + 165}
        size={300}
        tone="light"
        accent={colors.accent}
        opacity={shown(1)}
      />
    </>
  )
}

function Networks({ input, t, width, box, top, floor, startOf, shown, text, named, colors }: Stage) {
  // The order ties a lane to its row in networkLabels and to the sentence with the same index. The
  // band colour is also the React key.
  const lanes = [
    { color: colors.accent, band: "#263629" },
    { color: colors.second, band: "#18303e" },
  ]
  return (
    <Drawing>
      {lanes.map(({ color, band }, i) => {
        // Lanes lie 210 apart and bands are 135 high, which leaves 75 between them.
        const y = top + 110 + 210 * i
        const { name, address } = named("networkLabels", i)
        // Way of the square along the dashed line, which takes 5 from the start of the lane's
        // sentence. The 570 covers the 270 before its start, its own 60 and 240 after it, so it
        // halts 20 short of the line's end. In a box 1600 wide it moves by 1030, and by 515 at
        // half time.
        const way = (box.width - 570) * clamp((t - startOf(i)) / 5)
        return (
          <g key={band} opacity={shown(i)}>
            <rect x={box.left} y={y - 65} width={box.width} height={135} rx={24} fill={band} />
            <Caption x={box.left + 125} y={y + 10} text={name} size={36} color={color} width={220} />
            <path
              d={`M${box.left + 260} ${y}H${box.right - 220}`}
              stroke={color}
              strokeWidth={3}
              strokeDasharray="10 12"
            />
            <rect x={box.left + 270 + way} y={y - 30} width={60} height={60} rx={10} fill={color} />
            <Caption x={box.right - 120} y={y + 10} text={address} size={32} color={color} width={200} />
          </g>
        )
      })}
      <g opacity={shown(2)}>
        <Caption x={width / 2} y={floor} text={text("networkNote")} size={34} color={input.theme.muted} width={1200} />
      </g>
    </Drawing>
  )
}

function Steps({ width, top, shown, text, texts, colors }: Stage) {
  // Height of the line and of the circles' centres. The numbers have their baseline 24 lower,
  // which sets digits of size 65 about in the middle.
  const y = top + 170
  // The line is drawn first so that the filled circles cover it. A ring switches colour at once
  // when its sentence passes 0.1, whereas number and label fade in.
  return (
    <Drawing>
      <path d={`M${0.2 * width} ${y}H${0.8 * width}`} stroke="#35505c" strokeWidth={5} />
      {texts("processLabels").map((label, i) => {
        // Centres at 0.2, 0.5 and 0.8 of the width; the line behind runs from the first to the
        // last, so more than three steps would run past it.
        const x = (0.2 + 0.3 * i) * width
        return (
          <g key={i}>
            <circle
              cx={x}
              cy={y}
              r={91}
              fill="#142c36"
              stroke={shown(i) > 0.1 ? colors.accent : "#35505c"}
              strokeWidth={3}
            />
            <g opacity={shown(i)}>
              <Label
                x={x}
                y={top + 194}
                text={texts("processNumbers")[i]}
                size={65}
                weight={750}
                color={colors.accent}
                width={150}
                anchor="middle"
              />
              <Caption x={x} y={top + 325} text={label} size={38} color={colors.ink} width={500} />
              {i === 2 && (
                <Caption x={x} y={top + 382} text={text("updateLabel")} size={34} color={colors.second} width={500} />
              )}
            </g>
          </g>
        )
      })}
    </Drawing>
  )
}

function Backup({ input, t, width, box, top, bodyHeight, shown, text, colors }: Stage) {
  // These texts are HTML with nowrap and do not pass through Label, so they are fitted here. The
  // room of 456 for the note is the column's 520 less twice the padding of 30 and twice the border
  // of 2; a change to either needs a new number.
  const fitting = (key: string, size: number, room: number) => ({ fontSize: sizeWithin(text(key), size, room) })
  // The warning lies inside the column that fades in with the first sentence, so its opacity is
  // the product of both. It can't be seen before the column, even once its own sentence has begun.
  return (
    <>
      <ParticleGlyph
        name="shield"
        from="key"
        progress={ease(t / 1.3)}
        frame={input.frame}
        seed={input.seed}
        x={0.68 * width}
        y={top + 0.46 * bodyHeight}
        size={435}
        halo
        accent={colors.accent}
      />
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: top + 55,
          width: 520,
          lineHeight: 1.2,
          whiteSpace: "nowrap",
          opacity: shown(0),
        }}
      >
        <div style={{ ...fitting("backupTitle", 42, 520), fontWeight: 750 }}>{text("backupTitle")}</div>
        <div
          style={{ marginTop: 32, padding: 30, border: "2px solid #48606c", borderRadius: 18, background: "#152b35" }}
        >
          <div style={{ display: "grid", gridTemplateColumns: "1fr 1fr 1fr", gap: 16 }}>
            {[0, 1, 2, 3, 4, 5].map(i => (
              <div key={i} style={{ height: 35, borderRadius: 6, background: "#49606a", opacity: 0.6 }} />
            ))}
          </div>
          <div style={{ ...fitting("backupNote", 28, 456), marginTop: 25, color: input.theme.muted }}>
            {text("backupNote")}
          </div>
        </div>
        <div style={{ ...fitting("backupWarning", 34, 520), marginTop: 38, color: colors.accent, opacity: shown(1) }}>
          {text("backupWarning")}
        </div>
      </div>
    </>
  )
}

function Summary({ input, width, top, shown, texts, colors }: Stage) {
  // The seed is raised by i for the glyphs below, so the three do not share one seed.
  const { frame, seed, sentences } = input
  // The last word belongs to the key.
  const last = sentences.length > 2 ? shown(2) : 0
  return (
    <>
      <OrbitHalo
        frame={frame}
        seed={seed}
        x={width / 2}
        y={top + 210}
        size={540}
        accent={colors.second}
        opacity={0.22}
      />
      {(["wallet", "key", "network"] as const).map((name, i) => {
        const x = (0.2 + 0.3 * i) * width
        // The fallback is needed because sizeWithin spreads the text into characters, which throws
        // on undefined. A label of 12 Chinese characters in 380 pixels gets size 31.7 instead of
        // 40.
        const label = texts("summaryLabels")[i] ?? ""
        // At the end wallet and network are down to 0.3 of their opacity, while the key grows from
        // 220 to 290.
        const dimmed = name === "key" ? 0 : 0.7 * last
        // Math.min(i, 1) brings key and network in together with the second sentence, which leaves
        // the third for the emphasis on the key.
        return (
          <div key={name} style={{ position: "absolute", inset: 0, opacity: shown(Math.min(i, 1)) * (1 - dimmed) }}>
            <ParticleGlyph
              name={name}
              frame={frame}
              seed={seed + i}
              x={x}
              y={top + 160}
              size={name === "key" ? 220 + 70 * last : 220}
              accent={name === "key" ? colors.accent : colors.second}
            />
            <div
              style={{
                position: "absolute",
                left: x - 190,
                top: top + 320,
                width: 380,
                textAlign: "center",
                whiteSpace: "nowrap",
                fontSize: sizeWithin(label, 40, 380),
                fontWeight: 750,
              }}
            >
              {label}
            </div>
          </div>
        )
      })}
    </>
  )
}

// kit ../texts.tsx
import type { SceneMeta } from "@quenlomir/scene"

/** As the storyboard sets it, or else as `meta` does. */
function paramOf(params: Readonly<Record<string, unknown>>, key: string): unknown {
  // Entries such as mode and index are plain texts without a default, so for them an unset
  // parameter gives undefined.
  const spec = (meta.params as SceneMeta["params"])?.[key]
  // Empty text counts as set, so a label can be blanked on purpose; null and undefined take the
  // default.
  return params[key] ?? (typeof spec === "object" ? spec.default : undefined)
}

/** A little more than bold type takes, in ems. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.72 : 0.56), 0)

/** The size, or the largest one below it at which the text fits into so many pixels. */
const sizeWithin = (text: string, size: number, width: number) => Math.min(size, width / Math.max(1, emsOf(text)))

type LabelProps = {
  x: number
  y: number
  text?: string
  size: number
  color: string
  /** Longer texts become smaller. */
  width: number
  /**
   * The widths in emsOf are meant for bold type, so lighter text takes less room than is reckoned.
   */
  weight?: number
  /**
   * Decides whether x is the left edge or the centre of the text.
   */
  anchor?: "start" | "middle"
}

/**
 * An empty text counts as one em in sizeWithin, which avoids a division by 0.
 */
function Label({ x, y, text = "", size, color, width, weight = 800, anchor = "start" }: LabelProps) {
  return (
    <text x={x} y={y} textAnchor={anchor} fontSize={sizeWithin(text, size, width)} fontWeight={weight} fill={color}>
      {text}
    </text>
  )
}
// end of kit
