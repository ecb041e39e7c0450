// A request and its receipt, or the two ways in which a call can end. Nothing is sent anywhere.
import { ease, type SceneInput, useScene } from "@quenlomir/scene"
import type { CSSProperties } from "react"

/**
 * mode, request and response are described by bare strings and have no default here. The other
 * defaults are read again below, by text for the notes and labels and by rowsOf for the field
 * names.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    mode: "outcome 画两种结局；别的都画请求和回执",
    request: "请求卡片的值：name 和 quantity",
    response: "回执卡片的值：status 和 id",
    success: { label: "成功的结局", type: "text", default: "" },
    timeout: { label: "超时的结局", type: "text", default: "" },
    outcomeNote: {
      label: "结局画面的说明",
      type: "text",
      default: "流程为虚构演示，并非真实的接口",
      help: "右下角，跟第二句旁白出现",
    },
    fieldsNote: { label: "字段说明", type: "text", default: "字段虚构，仅在本地演示", help: "标题下面的小字" },
    requestLabel: { label: "请求卡片标题", type: "text", default: "新的请求" },
    responseLabel: { label: "回执卡片标题", type: "text", default: "示例回执" },
    requestKeys: { label: "请求字段名", type: "list", default: ["名称", "数量"], min: 2, max: 2 },
    responseKeys: { label: "回执字段名", type: "list", default: ["状态", "编号"], min: 2, max: 2 },
    networkNote: { label: "联网说明", type: "text", default: "未访问网络", help: "右下角，跟第三句旁白出现" },
  },
}

/**
 * These keys have an entry with a default text in meta, which is what allows text to look it up by
 * key. A key described by a bare string would not type-check there.
 */
type Texts = "outcomeNote" | "fieldsNote" | "requestLabel" | "responseLabel" | "networkNote"
/**
 * Both parts are already strings, so Packet prints them without further checks.
 */
type Row = { name: string; value: string }

/**
 * The heading is common to both modes; params.mode then picks one of two separate layouts. Each
 * sentence index passed to shown brings in the next part of the chosen layout.
 */
export default function ApiPackets(input: SceneInput) {
  const { width, theme, fonts, params } = input
  const { t, box, reveal, fadeOut } = useScene(input)
  const heading = String(params.heading ?? "")
  // A label that was cleared on purpose stays cleared; the default steps in for null and undefined
  // alone.
  const text = (key: Texts) => String(params[key] ?? meta.params[key].default)
  const shown = (sentence: number) => reveal(sentence, { seconds: 0.8 })

  // Names are matched by position, values by field. With a request of name "tea" and quantity 2
  // and no requestKeys, the rows are 名称 with "tea" and 数量 with "2".
  const rowsOf = (keys: "requestKeys" | "responseKeys", record: "request" | "response", fields: string[]): Row[] => {
    const names = Array.isArray(params[keys]) ? params[keys] : []
    // Object() turns null and undefined into an empty object, so looking up a field below cannot
    // throw when the record is missing.
    const values = Object(params[record]) as Record<string, unknown>
    // The fields argument fixes the number and order of rows; extra keys in the record are
    // ignored. A list with one name takes the default for the second, and a value of 0 is kept.
    return fields.map((field, i) => ({
      name: String(names[i] ?? meta.params[keys].default[i]),
      value: String(values[field] ?? ""),
    }))
  }
  // The given top is a share of the box height, not pixels: 0.79 for two endings, 0.84 for the
  // cards. Anchoring by the right edge lets a longer note grow to the left.
  const corner = (top: number, opacity: number): CSSProperties => ({
    position: "absolute",
    right: width - box.right,
    top: box.top + top * box.height,
    fontSize: 28,
    color: theme.muted,
    opacity,
  })
  // Sharing these keeps both cards equal and level. Across the box they take 0 to 0.43 and 0.57 to
  // 1, and the arrow stands between them from 0.455 to 0.545.
  const card = { input, width: 0.43 * box.width, height: 0.5 * box.height, top: box.top + 0.29 * box.height }
  // The indent of 0.035 is the same on both sides. With tops at 0.29 and 0.52 and a height of
  // 0.18, the endings stop at 0.47 and 0.70, clear of the note at 0.79.
  const ending = { left: box.left + 0.035 * box.width, width: 0.93 * box.width, height: 0.18 * box.height }

  // For outcomes, success is there from the start, the timeout comes with the first sentence and
  // the note with the second. Otherwise the request comes with the first, the arrow and receipt
  // together with the second, and the note with the third. nowrap is inherited by everything
  // inside unless an element overrides it.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
        whiteSpace: "nowrap",
        opacity: fadeOut(),
      }}
    >
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top + 0.04 * box.height,
          fontSize: sizeWithin(heading, 68, box.width),
          fontWeight: 800,
          lineHeight: 1.1,
          opacity: ease(t / 0.6),
        }}
      >
        {heading}
      </div>
      {params.mode === "outcome" ? (
        <>
          <Ending
            {...ending}
            top={box.top + 0.29 * box.height}
            mark="✓"
            text={String(params.success ?? "")}
            color={theme.accent}
            shown={1}
          />
          <Ending
            {...ending}
            top={box.top + 0.52 * box.height}
            mark="…"
            text={String(params.timeout ?? "")}
            color={theme.muted}
            shown={shown(0)}
          />
          <div style={corner(0.79, shown(1))}>{text("outcomeNote")}</div>
        </>
      ) : (
        <>
          <div
            style={{
              position: "absolute",
              left: box.left,
              top: box.top + 0.16 * box.height,
              fontSize: 28,
              color: theme.muted,
              opacity: ease(t / 0.6),
            }}
          >
            {text("fieldsNote")}
          </div>
          <Packet
            {...card}
            left={box.left}
            title={text("requestLabel")}
            rows={rowsOf("requestKeys", "request", ["name", "quantity"])}
            shown={shown(0)}
          />
          <div
            style={{
              position: "absolute",
              left: box.left + 0.455 * box.width,
              top: box.top + 0.45 * box.height,
              width: 0.09 * box.width,
              textAlign: "center",
              fontSize: 61,
              color: theme.accent,
              opacity: shown(1),
            }}
          >
            →
          </div>
          <Packet
            {...card}
            left={box.left + 0.57 * box.width}
            title={text("responseLabel")}
            rows={rowsOf("responseKeys", "response", ["status", "id"])}
            shown={shown(1)}
          />
          <div style={corner(0.84, shown(2))}>{text("networkNote")}</div>
        </>
      )}
    </div>
  )
}

type PacketProps = {
  input: SceneInput
  left: number
  top: number
  width: number
  height: number
  title: string
  rows: Row[]
  /**
   * Runs from 0 to 1 and drives both the opacity and a rise of 20 pixels.
   */
  shown: number
}

/**
 * The whole input is handed over, but the theme colours are all that is taken from it.
 */
function Packet({ input, left, top, width, height, title, rows, shown }: PacketProps) {
  const { accent, muted } = input.theme
  // border-box counts padding and border into the given size; without it the cards would outgrow
  // their share and run into the arrow. Values may wrap, against the inherited nowrap, but the
  // height is fixed and what goes beyond it is cut off. The suffix 66 is an alpha of 40 percent
  // and needs muted as a six-digit hex colour.
  return (
    <div
      style={{
        position: "absolute",
        left,
        top,
        width,
        height,
        boxSizing: "border-box",
        overflow: "hidden",
        padding: "28px 34px",
        border: `2px solid ${accent}`,
        background: "#14283a",
        opacity: shown,
        transform: `translateY(${(1 - shown) * 20}px)`,
      }}
    >
      <div style={{ fontSize: 32, fontWeight: 800, letterSpacing: "0.09em", color: accent }}>{title}</div>
      {rows.map(({ name, value }, i) => (
        <div
          key={i}
          style={{
            display: "flex",
            alignItems: "baseline",
            gap: 18,
            marginTop: i ? 19 : 31,
            paddingTop: 17,
            borderTop: `1px solid ${muted}66`,
            fontSize: 46,
            lineHeight: 1.3,
          }}
        >
          <span style={{ minWidth: 190, color: muted }}>{name}</span>
          <b style={{ whiteSpace: "normal" }}>{value}</b>
        </div>
      ))}
    </div>
  )
}

type EndingProps = {
  left: number
  top: number
  width: number
  height: number
  mark: string
  text: string
  color: string
  /**
   * A constant 1 leaves the ending still and fully visible, as the success line uses it.
   */
  shown: number
}

function Ending({ left, top, width, height, mark, text, color, shown }: EndingProps) {
  // The 100 taken from the width is the mark's 66 plus the gap of 34, so those three numbers have
  // to change together. The text stays on one line and sizeWithin shrinks it from 43 as needed.
  return (
    <div
      style={{
        position: "absolute",
        left,
        top,
        width,
        height,
        boxSizing: "border-box",
        display: "flex",
        alignItems: "center",
        gap: 34,
        borderBottom: `3px solid ${color}`,
        opacity: shown,
        transform: `translateY(${(1 - shown) * 20}px)`,
      }}
    >
      <span style={{ width: 66, fontSize: 66, fontWeight: 800, textAlign: "center", color }}>{mark}</span>
      <span style={{ fontSize: sizeWithin(text, 43, width - 100), fontWeight: 700 }}>{text}</span>
    </div>
  )
}

// kit ../texts.tsx
/** A little more than bold type takes, in ems. */
const emsOf = (text: string) =>
  [...text].reduce((sum, character) => sum + (character > "\u2e7f" ? 1 : /[A-Zmw%]/.test(character) ? 0.72 : 0.56), 0)

/** The size, or the largest one below it at which the text fits into so many pixels. */
const sizeWithin = (text: string, size: number, width: number) => Math.min(size, width / Math.max(1, emsOf(text)))
// end of kit
