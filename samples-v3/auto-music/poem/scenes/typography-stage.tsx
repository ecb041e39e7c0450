// A poem to read along: its lines appear as they are spoken, beside a moon over the water.
import { assets, clamp, Media, type SceneInput } from "@quenlomir/scene"
import { Img } from "remotion"

export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "一首小诗" },
    title: { label: "标题", type: "text", default: "月下的河" },
    lines: {
      label: "样张诗句",
      type: "list",
      default: ["月亮在水里", "小船轻轻地摇着它"],
      max: 3,
      help: "只在这一幕没有旁白时显示",
    },
    moon: "月亮的位置 [x, y]，画面宽 500、高 600",
  },
}

export default function TypographyStage(input: SceneInput) {
  const { frame, durationInFrames, aspect, theme, layout, sentences, params, progress } = input
  const { scene, background } = assets(input)
  const wide = aspect === "landscape"
  const { art, column } = boxesOf(layout.content, wide)

  const longestSentence = longestOf(sentences.map(({ text }) => text))
  const size = longestSentence > (wide ? 60 : 42) ? 1 : longestSentence > (wide ? 36 : 24) ? 2 : 3
  const { active, whole, spoken, counter } = pageOf(input, size)
  const samples = sentences.length ? [] : samplesOf(params.lines)
  const longest = Math.max(1, longestOf([...samples, ...whole.map(({ text }) => text)]))
  const fits = Math.min(
    wide ? 64 : 54,
    column.width / Math.min(19, Math.max(9, longest)),
    column.height / (2.5 + (size * longest) / (wide ? 24 : 18)),
  )
  const fontSize = Math.max(26, fits)
  const lines = [
    ...samples.map((text, i) => ({ text, isRead: i === 0, shown: 1 })),
    ...spoken.map(({ id, text }) => ({ text, isRead: id === sentences[active]?.id, shown: clamp(progress(id)) })),
  ]

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: '"Noto Serif CJK SC", "Songti SC", serif',
        opacity: clamp((durationInFrames - frame) / 10),
      }}
    >
      {background && (
        <div style={{ position: "absolute", inset: 0 }}>
          <Media asset={background} frame={frame} fit={background.fit ?? "cover"} />
          <div style={{ position: "absolute", inset: 0, background: `${theme.background}b3` }} />
        </div>
      )}
      <div style={{ position: "absolute", ...art }}>
        {scene ? (
          <div style={{ height: "100%", overflow: "hidden", borderRadius: 24 }}>
            <Media asset={scene} frame={frame} />
          </div>
        ) : (
          <Img
            src={moonlitNight(theme, Array.isArray(params.moon) ? params.moon.map(Number) : [308, 224])}
            style={{ width: "100%", height: "100%", objectFit: "contain", imageRendering: "pixelated" }}
          />
        )}
      </div>
      <div
        style={{
          ...WRAP,
          position: "absolute",
          ...column,
          boxSizing: "border-box",
          overflow: "hidden",
          padding: "8px 10px",
        }}
      >
        <div style={{ fontSize: 20, fontWeight: 700, letterSpacing: "0.25em", color: theme.accent }}>
          {filled(params.kicker, meta.params.kicker.default)}
        </div>
        <div style={{ marginTop: 17, fontSize: Math.min(43, 0.8 * fontSize), color: theme.muted }}>
          {filled(params.title, meta.params.title.default)}
        </div>
        <div style={{ width: 68, height: 3, marginTop: 23, background: theme.accent, opacity: 0.7 }} />
        <div style={{ display: "flex", flexDirection: "column", gap: Math.max(10, 0.18 * fontSize), marginTop: 27 }}>
          {lines.map(({ text, isRead, shown }) => (
            <div
              key={text}
              style={{
                fontSize,
                lineHeight: 1.42,
                letterSpacing: "0.035em",
                color: isRead ? theme.text : theme.muted,
                opacity: (isRead ? 1 : 0.62) * shown,
              }}
            >
              {breakable(text)}
            </div>
          ))}
        </div>
        <div style={{ position: "absolute", right: 8, bottom: 4, fontSize: 18, color: theme.muted }}>{counter}</div>
      </div>
    </div>
  )
}

/** What an empty scene shows. */
function samplesOf(value: unknown): string[] {
  const given = Array.isArray(value) ? value.filter(line => typeof line === "string").slice(0, 3) : []
  return given.length ? given : meta.params.lines.default
}

function boxesOf({ left, top, right, bottom }: SceneInput["layout"]["content"], wide: boolean) {
  const [width, height] = [right - left, bottom - top]
  if (wide) {
    return {
      column: { left: left + 8, top: top + 18, width: 0.62 * width, height: height - 36 },
      art: { left: left + 0.66 * width, top: top + 8, width: 0.34 * width, height: height - 16 },
    }
  }
  return {
    art: { left: left + 8, top: top + 6, width: width - 16, height: 0.37 * height },
    column: { left: left + 8, top: top + 0.38 * height, width: width - 16, height: 0.6 * height },
  }
}

/** One large picture, scaled without smoothing: so its edges look the same on every page that draws it. */
function moonlitNight({ background, accent, text, muted }: SceneInput["theme"], [moonX, moonY]: number[]): string {
  const stars = Array.from({ length: 28 }, (_, i) => {
    const [x, y] = [35 + ((137 * i) % 430), 38 + ((89 * i) % 390)]
    const [color, radius] = [i % 4 ? text : accent, i % 5 ? 1.8 : 3.3]
    return `<circle cx="${x}" cy="${y}" r="${radius}" fill="${color}" opacity="${0.15 + 0.1 * (i % 5)}"/>`
  })
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="2400" height="2880" viewBox="0 0 500 600">
    <rect width="500" height="600" fill="${background}"/>
    <circle cx="${moonX}" cy="${moonY}" r="116" fill="${accent}" opacity=".06"/>
    <circle cx="${moonX}" cy="${moonY}" r="81" fill="${accent}" opacity=".72"/>
    <circle cx="${moonX + 26}" cy="${moonY - 18}" r="80" fill="${background}" opacity=".88"/>
    <path d="M32 488Q146 458 251 490T480 478M25 525Q161 494 278 530T481 510"
      fill="none" stroke="${muted}" stroke-width="3" opacity=".35"/>
    ${stars.join("")}</svg>`
  return `data:image/svg+xml,${encodeURIComponent(svg)}`
}

// kit ../reading.tsx
const filled = (value: unknown, otherwise: string) => (typeof value === "string" && value ? value : otherwise)
const longestOf = (texts: readonly string[]) => Math.max(0, ...texts.map(text => [...text].length))

/** The page turns only when a sentence starts; `spoken` are those of its sentences that have. */
function pageOf({ frame, fps, sentences }: SceneInput, size: number) {
  const active = sentences.findLastIndex(({ start }) => start <= frame / Math.max(1, fps))
  const page = Math.floor(Math.max(0, active) / size)
  const whole = sentences.slice(page * size, (page + 1) * size)
  return {
    active,
    whole,
    spoken: whole.slice(0, Math.max(0, active + 1 - page * size)),
    counter: sentences.length > size ? `${page + 1} / ${Math.ceil(sentences.length / size)}` : "",
  }
}

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function breakable(text: string) {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    if (words.length && (!isWordLike || /^[的了着过地得们吗呢吧啊呀]$/.test(segment)))
      words[words.length - 1] += segment
    else words.push(segment)
  }
  return words.flatMap((word, i) => (i ? [<wbr key={i} />, word] : [word]))
}

const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
// end of kit
