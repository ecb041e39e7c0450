// A story to read along, beside a paper boat that drifts on as it is told.
import { assets, clamp, Media, type SceneInput } from "@quenlomir/scene"

export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "故事时间" },
    title: { label: "标题", type: "text", default: "一条纸船的旅行" },
    text: {
      label: "样张正文",
      type: "longtext",
      default: "小小的纸船，等着一阵温柔的风。",
      help: "只在这一幕没有旁白时显示",
    },
    way: "这一幕里纸船走过的一段 [起, 止]；1 在石头旁边，-0.8 在水面左端",
  },
}

export default function StoryIllustration(input: SceneInput) {
  const { frame, fps, durationInFrames, aspect, theme, layout, sentences, params, progress } = input
  const { scene, illustration } = assets(input)
  const picture = scene ?? illustration
  const wide = aspect === "landscape"
  const { art, body } = boxesOf(layout.content, aspect)
  const sample = filled(params.text, meta.params.text.default)

  const size =
    longestOf(sentences.map(({ text }) => text)) > { landscape: 64, square: 30, portrait: 60 }[aspect] ? 1 : 2
  const { active, whole, spoken, counter } = pageOf(input, size)
  const longest = Math.max(1, longestOf(sentences.length ? whole.map(({ text }) => text) : [sample]))
  const titleSize = Math.min(wide ? 52 : 48, body.width / 11)
  const reading = Math.max(100, body.height - 1.6 * titleSize - 58)
  const fits = Math.min(
    wide ? 45 : 42,
    body.width / Math.min(15, Math.max(7, longest)),
    reading / (1.6 + (size * longest) / (wide ? 23 : 17)),
  )
  const fontSize = Math.max(26, fits)
  const told = sentences.length ? (active + 1) / sentences.length : 0.34
  const [from, to] = Array.isArray(params.way) ? params.way.map(Number) : [0, 1]

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: '"Noto Sans CJK SC", "PingFang SC", sans-serif',
        opacity: clamp((durationInFrames - frame) / 10),
      }}
    >
      <div style={{ position: "absolute", ...art, overflow: "hidden", borderRadius: 30 }}>
        {picture ? (
          <Media asset={picture} frame={frame} />
        ) : (
          <PaperBoat way={from + (to - from) * told} seconds={frame / Math.max(1, fps)} theme={theme} />
        )}
      </div>
      <div
        style={{
          ...WRAP,
          position: "absolute",
          ...body,
          boxSizing: "border-box",
          overflow: "hidden",
          padding: wide ? "14px 18px 12px 4px" : "2px 8px",
        }}
      >
        <div
          style={{
            fontSize: Math.max(17, 0.42 * titleSize),
            fontWeight: 700,
            letterSpacing: "0.18em",
            color: theme.accent,
          }}
        >
          {filled(params.kicker, meta.params.kicker.default)}
        </div>
        <div style={{ marginTop: 12, fontSize: titleSize, fontWeight: 750, lineHeight: 1.2 }}>
          {breakable(filled(params.title, meta.params.title.default))}
        </div>
        <div style={{ width: 76, height: 4, margin: "20px 0", borderRadius: 3, background: theme.accent }} />
        <div style={{ display: "flex", flexDirection: "column", gap: 12, lineHeight: 1.38 }}>
          {sentences.length === 0 && <div style={{ fontSize }}>{breakable(sample)}</div>}
          {spoken.map(({ id, text }) => {
            const isRead = id === sentences[active].id
            return (
              <div
                key={id}
                style={{
                  padding: "8px 14px",
                  borderLeft: `4px solid ${isRead ? theme.accent : "transparent"}`,
                  borderRadius: 12,
                  background: isRead ? `${theme.accent}20` : undefined,
                  fontSize: isRead ? fontSize : 0.88 * fontSize,
                  color: isRead ? theme.text : theme.muted,
                  opacity: isRead ? clamp(progress(id)) : 0.68,
                }}
              >
                {breakable(text)}
              </div>
            )
          })}
        </div>
        <div style={{ position: "absolute", right: 8, bottom: 4, fontSize: 18, color: theme.muted }}>{counter}</div>
      </div>
    </div>
  )
}

function boxesOf({ left, top, right, bottom }: SceneInput["layout"]["content"], aspect: SceneInput["aspect"]) {
  const [width, height] = [right - left, bottom - top]
  if (aspect === "landscape") {
    return {
      art: { left: left + 0.53 * width, top: top + 8, width: 0.47 * width, height: height - 16 },
      body: { left: left + 4, top: top + 8, width: 0.48 * width, height: height - 16 },
    }
  }
  const art = { left: left + 8, top: top + 4, width: width - 16, height: (aspect === "square" ? 0.43 : 0.46) * height }
  const under = art.top + art.height
  return { art, body: { left: left + 4, top: under + 14, width: width - 8, height: bottom - under - 18 } }
}

type PaperBoatProps = { way: number; seconds: number; theme: SceneInput["theme"] }

function PaperBoat({ way, seconds, theme }: PaperBoatProps) {
  const { background, accent, text, muted } = theme
  return (
    <svg viewBox="0 0 800 620" fill="none" aria-label="水面上的纸船" style={{ width: "100%", height: "100%" }}>
      <circle cx={622} cy={138} r={62} fill={accent} opacity={0.14} />
      <path d="M40 390Q240 330 440 400T770 385V620H40Z" fill={accent} opacity={0.12} />
      {[410, 470, 530].map((y, i) => (
        <path
          key={y}
          d={`M60 ${y}Q240 ${y - 35} 410 ${y}T750 ${y}`}
          stroke={accent}
          strokeWidth={4}
          opacity={0.25 + 0.12 * i}
        />
      ))}
      <ellipse cx={590} cy={385} rx={66} ry={36} fill={muted} opacity={0.65} />
      <g transform={`translate(${110 + 80 * way} ${230 + 5 * Math.sin(1.8 * seconds)})`}>
        <path d="M30 100L150 10L160 100Z" fill={text} opacity={0.9} />
        <path d="M160 100L150 10L270 100Z" fill={accent} />
        <path d="M0 100H300L245 160H55Z" fill={text} opacity={0.82} />
        <path d="M0 100L150 135L300 100M150 135V10" stroke={background} strokeWidth={5} />
      </g>
    </svg>
  )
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
