// 步骤流程：编号圆圈排在一条轨道上，旁白讲到哪一步，强调色就走到哪一步；适合操作步骤与工作流程。
// heading 标题、steps 步骤、icons 图标名；素材槽 step-1 至 step-5 是圆圈里的图，background 是底图。
import { assets, ease, Icon, Media, type SceneAsset, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * The component doesn't read these defaults. textOf and listOf turn a missing heading into "" and
 * missing lists into [].
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    steps: { label: "步骤", type: "list", default: [], max: 5, maxLength: 8, help: "建议 4 步" },
    icons: {
      label: "步骤图标",
      type: "list",
      default: [],
      max: 5,
      help: "随包图标名，与步骤一一对应，如 rocket；素材槽 step-N 优先",
    },
  },
}

/**
 * Nothing is kept from one frame to the next: the picture follows from the input alone, so frames
 * can be rendered in any order.
 */
export default function ProcessSteps(input: SceneInput) {
  const { frame, durationInFrames, aspect, theme, sentences, params } = input
  const { t, box } = useScene(input)
  const slots = assets(input)
  const portrait = aspect === "portrait"
  const heading = textOf(params.heading)
  const steps = listOf(params.steps)
  const icons = listOf(params.icons)

  // Steps per sentence, rounded up so that no step is left without one. With 5 steps and 2
  // sentences it is 3: steps 0 to 2 go with the first sentence, 3 and 4 with the second.
  const together = Math.max(1, Math.ceil(steps.length / Math.max(1, sentences.length)))
  // One value per step, 0 before it comes and 1 once it is there. It drives the circle, the label
  // and the rail alike. Without narration step i starts when t reaches i.
  const values = steps.map((_, i) => {
    if (!sentences.length) return ease(t - i)
    return ease(input.progress(sentences[Math.floor(i / together)].id, i % together))
  })
  // The first step only lights its own circle, hence the minus 1. Four steps at 1, 1, 0.5 and 0
  // add up to 2.5, and 1.5 / 3 = 0.5 puts the end of the rail halfway between the second and third
  // circle.
  const reached = Math.max(0, values.reduce((sum, value) => sum + value, 0) - 1) / Math.max(1, steps.length - 1)

  const column = box.width / Math.max(1, steps.length)
  // Centre of circle i. In a row the circles stay 230 above the bottom of the box, which leaves
  // the labels at least 230 - 90 = 140 of height.
  const center = (i: number) =>
    portrait
      ? { x: box.left + 70, y: box.top + 240 + i * 190 }
      : { x: box.left + column * (i + 0.5), y: Math.min(box.top + 380, box.bottom - 230) }
  // From the first centre to the last, not across the whole box. With no steps it is negative, but
  // the rail is drawn only from two steps on.
  const length = (portrait ? 190 : column) * (steps.length - 1)
  // The offset of 3 is half the rail's thickness and centres it on the circles. Only the long side
  // grows with the share.
  const rail = (share: number) => ({
    position: "absolute" as const,
    left: center(0).x - 3,
    top: center(0).y - 3,
    width: portrait ? 6 : length * share,
    height: portrait ? length * share : 6,
    borderRadius: 3,
  })

  // One size for all labels: that of the text which needs the most room.
  const labelWidth = portrait ? box.width - 160 : column
  // Upright labels start 30 above their centre and may be 130 high; the next one starts 190
  // further down, so they stay apart. In a row the 90 is the label's distance below the centre.
  const labelHeight = portrait ? 130 : box.bottom - center(0).y - 90
  // The 20 is the label's padding on both sides. With no steps the minimum is Infinity, which no
  // label then uses.
  const size = Math.min(...steps.map(step => fittingSize(step, 42, labelWidth - 20, labelHeight, 1.15)))

  const headingSize = fittingSize(heading, portrait ? 64 : 76, box.width, portrait ? 150 : 180, 1.15)

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontWeight: 800,
        opacity: 1 - ease((frame - (durationInFrames - 10)) / 10),
      }}
    >
      <Backdrop asset={visible(slots.background) ?? visible(slots.scene)} input={input} />
      <div
        style={{
          ...WRAP,
          position: "absolute",
          left: box.left,
          top: box.top,
          width: box.width,
          fontSize: headingSize,
          lineHeight: 1.15,
          opacity: ease(t / 0.6),
        }}
      >
        {breakable(heading, box.width / headingSize)}
      </div>
      {steps.length > 1 && (
        <>
          <div style={{ ...rail(1), background: `${theme.muted}33` }} />
          <div style={{ ...rail(reached), background: theme.accent }} />
        </>
      )}
      {steps.map((step, i) => {
        const { x, y } = center(i)
        // Slots count from 1. The picture goes before the icon, and the icon before the plain
        // number.
        const picture = visible(slots[`step-${i + 1}`])
        // The border takes the accent as soon as the step begins, the filling only past the half,
        // when the content changes colour with it.
        const filled = values[i] > 0.5
        return (
          <div key={i}>
            <div
              style={{
                position: "absolute",
                left: x - 54,
                top: y - 54,
                width: 108,
                height: 108,
                boxSizing: "border-box",
                display: "grid",
                placeItems: "center",
                borderRadius: "50%",
                border: `4px solid ${values[i] > 0 ? theme.accent : `${theme.muted}66`}`,
                background: filled ? theme.accent : theme.background,
                color: filled ? theme.background : theme.muted,
                fontSize: 46,
                fontWeight: 900,
                lineHeight: 1,
                transform: `scale(${0.75 + 0.25 * values[i]})`,
              }}
            >
              {picture ? (
                <div style={{ width: 64, height: 64 }}>
                  <Media asset={picture} frame={frame} />
                </div>
              ) : icons[i]?.trim() ? (
                <Icon name={icons[i]} size={56} />
              ) : (
                i + 1
              )}
            </div>
            <div
              style={{
                ...WRAP,
                position: "absolute",
                left: portrait ? x + 90 : x - column / 2,
                top: portrait ? y - 30 : y + 90,
                width: labelWidth,
                boxSizing: "border-box",
                padding: "0 10px",
                textAlign: portrait ? "left" : "center",
                fontSize: size,
                lineHeight: 1.15,
                opacity: 0.2 + 0.8 * values[i],
              }}
            >
              {breakable(step, (labelWidth - 20) / size)}
            </div>
          </div>
        )
      })}
    </div>
  )
}

const textOf = (value: unknown) => String(value ?? "")
const listOf = (value: unknown) => (Array.isArray(value) ? value.map(textOf) : [])
/**
 * Sound can't be drawn. As undefined it lets the callers fall through to the next choice.
 */
const visible = (asset?: SceneAsset) => (asset?.kind === "audio" ? undefined : asset)

type BackdropProps = { asset?: SceneAsset; input: SceneInput }

/** Behind everything: a picture, veiled so that texts stay readable over it, or a light in the lower right corner. */
function Backdrop({ asset, input }: BackdropProps) {
  const { frame, width, height, theme } = input
  if (asset) {
    const { background } = theme
    // Two hex digits of opacity are appended to the colour, so the theme's background has to be
    // written as #RRGGBB. The veil is solid on the left and lets more of the picture through
    // towards the right.
    const veil = `linear-gradient(100deg, ${background} 0%, ${background}9E 48%, ${background}88 100%)`
    return (
      <div style={{ position: "absolute", inset: 0 }}>
        <Media asset={asset} frame={frame} fit={asset.fit ?? "cover"} />
        <div style={{ position: "absolute", inset: 0, background: veil }} />
      </div>
    )
  }
  // An upright frame has more room below its list.
  const size = Math.sqrt(width * height) * (height > width ? 1 : 0.64)
  // The negative offsets push the light partly out of the frame: its centre lies 0.2 of its size
  // from the right edge and 0.14 from the bottom. The scene's root cuts off the rest.
  return (
    <svg
      viewBox="-50 -50 100 100"
      fill="none"
      stroke={`${theme.muted}40`}
      strokeWidth={0.16}
      style={{
        position: "absolute",
        right: -size * 0.3,
        bottom: -size * 0.36,
        width: size,
        height: size,
        background: `radial-gradient(closest-side, ${theme.accent}4D, ${theme.accent}14 55%, ${theme.accent}00)`,
      }}
    >
      <circle r={10} />
      <circle r={16} />
      <circle r={22} />
    </svg>
  )
}

/**
 * keep-all forbids breaks between Han characters, which leaves spaces and the wbr marks from
 * breakable. Only a word wider than its line is broken inside.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation, particles and measure words stay with the one before. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const last = words.at(-1) ?? ""
    const isCounted = segment.length === 1 && /[一两二三四五六七八九十几每]$/.test(last)
    // Spaces aren't word-like and stay at the end of the word before. An opening bracket starts a
    // new word, and what follows is glued to it, so "（", "可选" and "）" become one piece.
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || isCounted || /[\p{Ps}\p{Pi}]$/u.test(last)
    if (words.length && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

/** The text as it is when a line holds it, or else with places to break it between words. */
const breakable = (text: string, ems = 0) =>
  emsOf(text) <= ems ? text : wordsOf(text).flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))

/** The size, or the largest one below it at which the text fits with its words whole. */
function fittingSize(text: string, largest: number, width: number, height: number, lineHeight: number): number {
  const words = wordsOf(text).map(emsOf)
  let size = largest
  // Shrinks by 2% a turn and gives up at about 40% of the largest size, even if the text doesn't
  // fit there. For 42 that is near 16.8.
  while (size > largest * 0.4 && linesOf(words, width / size) * lineHeight * size > height) size *= 0.98
  return size
}

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // Infinity makes every height too small, so fittingSize goes on shrinking until the word fits
    // on a line.
    if (word > ems) return Number.POSITIVE_INFINITY
    if (used + word > ems) {
      lines++
      used = 0
    }
    used += word
  }
  return lines
}

/** A little more than the boldest type takes, in ems. */
const emsOf = (text: string) => [...text].reduce((sum, character) => sum + widthOf(character), 0)

/**
 * The order of the tests matters, as the last line takes whatever is left. "Swap" gives 0.78 + 1 +
 * 0.64 + 0.64 = 3.06 ems.
 */
function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}
