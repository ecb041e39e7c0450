// One bar a day on one scale, perhaps with a line to compare them with. With the second sentence the weekend stands out,
// unless all days are alike.
import { ease, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * Four of these defaults, those of caption, dayPrefix, weekendNote and levelNote, are read again
 * by textOf below, so editing them changes what the scene draws when the value is missing.
 */
export const meta = {
  params: {
    heading: { label: "标题", type: "text", default: "" },
    days: { label: "星期", type: "list", default: [], max: 7, help: "从星期一开始" },
    values: { label: "每天的数值", type: "list", default: [], max: 7, item: "number" },
    caption: { label: "图表说明", type: "text", default: "虚构数据，按天统计访问次数", help: "标题下面的小字" },
    dayPrefix: { label: "星期前缀", type: "text", default: "周", help: "写在每个星期前面；写全称时留空" },
    weekendNote: { label: "周末说明", type: "text", default: "周末更高，仅作效果演示", help: "跟第二句旁白出现" },
    level: { label: "参考线", type: "number", default: 0, min: 0, help: "高出或低于它的日子一眼可见；0 表示不画" },
    levelNote: { label: "参考线说明", type: "text", default: "", help: "写在参考线上方" },
    top: { label: "最高刻度", type: "number", default: 0, min: 0, help: "让两张图用同样的刻度；0 表示按最大的一天" },
  },
}

/**
 * The numbers are settled first (lists, scale, plot, bar width), and the markup then places
 * everything in absolute pixels from them. The first sentence raises the bars, the second colours
 * the weekend and shows its note.
 */
export default function WeekBars(input: SceneInput) {
  const { width, height, theme, fonts, sentences, progress, params } = input
  const { t, box, fadeOut } = useScene(input)
  // The fallback applies to null and undefined alone. A text that was deliberately left blank
  // stays blank, which is how dayPrefix can be switched off.
  const textOf = (key: "caption" | "dayPrefix" | "weekendNote" | "levelNote") =>
    String(params[key] ?? meta.params[key].default)
  const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value.slice(0, 7) : [])
  const values = listOf(params.values).map(Number)
  // Days are cut to the number of values, so no bar lacks its value. Surplus values get no bar,
  // yet they still count for the scale and for areAlike.
  const days = listOf(params.days).slice(0, values.length).map(String)
  const heading = String(params.heading ?? "")

  // Missing or non-numeric input becomes 0, which stands for no line and no fixed top.
  const [level, top] = [params.level, params.top].map(value => Number(value) || 0)
  // The 1 keeps the divisor above zero when all days are 0, and the filter keeps one NaN from
  // spoiling the maximum. Values of 320 and 480 with level 400 give 480; with top 600 they give
  // 600. A day above top raises the scale, so bars do not leave the plot.
  const scale = Math.max(1, level, top, ...values.filter(Number.isFinite))
  // The plot runs from 30 to 83 percent of the box height; the heading and caption sit above it,
  // the day names below.
  const plot = { top: box.top + 0.3 * box.height, height: 0.53 * box.height }
  const floor = plot.top + plot.height
  const gap = 0.026 * box.width
  // There is a gap on both outer sides too, hence one more gap than bars. With a box 1000 wide and
  // 7 days: gap 26, eight gaps 208, bars 792 / 7, about 113. Math.max avoids a division by zero
  // when there are no days.
  const barWidth = (box.width - gap * (days.length + 1)) / Math.max(1, days.length)
  const areAlike = values.every(value => value === values[0])
  const weekend = ease(progress(sentences[1]?.id ?? ""))

  // Order decides what covers what: the bars are painted over the dashed line and the ground line
  // over the bars. The dashed line is the bottom border of its note, so the box is placed by its
  // bottom edge, at the same share of the plot as a bar of that value.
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
          top: box.top + 0.045 * box.height,
          fontSize: sizeWithin(heading, 67, box.width),
          fontWeight: 800,
          lineHeight: 1.08,
          opacity: ease(t / 0.6),
        }}
      >
        {heading}
      </div>
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top + 0.155 * box.height,
          fontSize: 28,
          letterSpacing: "0.08em",
          color: theme.muted,
          opacity: ease(t / 0.6),
        }}
      >
        {textOf("caption")}
      </div>
      {level > 0 && (
        <div
          style={{
            position: "absolute",
            left: box.left,
            bottom: height - floor + (plot.height * level) / scale,
            width: box.width,
            paddingBottom: 10,
            borderBottom: `3px dashed ${theme.accent}`,
            fontSize: 30,
            fontWeight: 700,
            color: theme.accent,
            opacity: ease(t / 0.6),
          }}
        >
          {textOf("levelNote")}
        </div>
      )}
      {days.map((day, i) => {
        // Each day starts 0.52 after the one before but takes 0.65, so neighbouring bars overlap
        // in time; the seventh starts at 3.12.
        const shown = ease(progress(sentences[0]?.id ?? "", 0.52 * i, 0.65))
        // Weekend means the sixth and seventh entries by position, whatever their names, so the
        // list has to begin with Monday.
        const isWeekend = i > 4 && !areAlike
        // The weekend is tinted from the start: 40 percent accent, 70 when weekend is 0.5, and 100
        // at the end of its progress.
        const color = isWeekend
          ? `color-mix(in srgb, ${theme.accent} ${Math.round(40 + 60 * weekend)}%, ${theme.muted})`
          : theme.muted
        // A negative value gets a bar of no height, though its number is still printed. With a
        // plot of 530 and a scale of 480, a value of 240 reaches 265 pixels, and 132.5 when shown
        // is 0.5.
        const barHeight = ((plot.height * Math.max(0, values[i])) / scale) * shown
        const name = textOf("dayPrefix") + day
        // Both top and the inner height follow barHeight, so the foot stays on the floor while the
        // bar grows upwards. The number hangs 49 pixels above the top and rides up with it.
        return (
          <div
            key={i}
            style={{
              position: "absolute",
              left: box.left + gap + i * (barWidth + gap),
              top: floor - barHeight,
              width: barWidth,
              textAlign: "center",
              opacity: shown,
            }}
          >
            <div style={{ position: "absolute", top: -49, width: "100%", fontSize: 31, fontWeight: 800 }}>
              {values[i]}
            </div>
            <div style={{ height: barHeight, borderRadius: "13px 13px 0 0", background: color }} />
            <div
              style={{
                marginTop: 21,
                fontSize: sizeWithin(name, 28, barWidth + gap),
                color: isWeekend ? theme.accent : theme.text,
              }}
            >
              {name}
            </div>
          </div>
        )
      })}
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: floor,
          width: box.width,
          height: 2,
          background: theme.muted,
          opacity: 0.45,
        }}
      />
      <div
        style={{
          position: "absolute",
          right: width - box.right,
          top: box.bottom - 44,
          fontSize: 32,
          fontWeight: 700,
          color: theme.accent,
          opacity: weekend,
        }}
      >
        {textOf("weekendNote")}
      </div>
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
