// 诗句化画：诗句随朗读逐字落上宣纸，念完后墨点四散、晕成一幅水墨画，诗句缩为题画诗；只适合横屏。
// poem 诗句、title 诗题、author 作者、painting 画面、signature 左侧落款（留空不画）、palette 配色。
import { clamp, ease, easeInOut, lerp, noise2d, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import { memo, type ReactNode } from "react"

export const meta = {
  title: "诗句化画",
  description:
    "诗句随朗读逐字写在宣纸上，念完后字化成水墨画（江河 / 江雪 / 柳岸 / 月夜 / 山峦），诗句缩成题画诗。第一句旁白作介绍，含诗句的那句按逐字时间落纸；化画后给本幕 hold 约 3 秒。",
  category: "故事插画",
  aesthetic: "水墨",
  techniques: ["逐字落纸", "字化成画", "墨分五色", "晕染揭示"],
  bestFor: ["古诗词朗读", "文化与历史介绍", "意境转场"],
  notFor: ["竖屏", "长段说明文字", "数据图表"],
  aspects: ["landscape"],
  slots: ["poem", "title", "author", "painting", "signature", "palette"],
  params: {
    poem: {
      label: "诗句",
      type: "text",
      default: "孤帆远影碧空尽，唯见长江天际流",
      maxLength: 32,
      help: "逗号分行，竖排从右往左；每行最多 8 字、最多 4 行。旁白里念到的字按实测时间落纸",
    },
    title: { label: "诗题", type: "text", default: "黄鹤楼送孟浩然之广陵", maxLength: 12 },
    author: { label: "作者", type: "text", default: "李白", maxLength: 6 },
    painting: {
      label: "画面",
      type: "select",
      default: "river",
      options: [
        { value: "river", label: "江河" },
        { value: "snow", label: "江雪" },
        { value: "willow", label: "柳岸" },
        { value: "moon", label: "月夜" },
        { value: "hills", label: "山峦" },
      ],
    },
    signature: {
      label: "落款",
      type: "text",
      default: "",
      maxLength: 4,
      help: "左侧竖排落款与朱印，化画时淡出；留空不画",
    },
    palette: {
      label: "配色",
      type: "select",
      options: [
        { value: "rice", label: "宣纸" },
        { value: "night", label: "夜墨" },
        { value: "celadon", label: "青瓷" },
        { value: "tea", label: "茶笺" },
      ],
      help: "留空跟随制作设定的配色",
    },
  },
  themes: [
    { id: "rice", name: "宣纸", background: "#EEE6D3", accent: "#B8372A", text: "#15130F", muted: "#6D655A" },
    { id: "night", name: "夜墨", background: "#1A1916", accent: "#D9573B", text: "#EFE7D6", muted: "#A39985" },
    { id: "celadon", name: "青瓷", background: "#DCE5DC", accent: "#A4433A", text: "#1C2925", muted: "#5F7068" },
    { id: "tea", name: "茶笺", background: "#E3D3B4", accent: "#9C3424", text: "#2B2117", muted: "#7B6850" },
  ],
  license: { spdx: "MIT", attribution: true, commercial: true, redistribution: true },
}

type Point = readonly [x: number, y: number]

const W = 1920
const H = 1080
const KINDS = ["river", "snow", "willow", "moon", "hills"] as const
type Kind = (typeof KINDS)[number]

/** Where the river meets the sky. */
const VP = { x: 1180, y: 612 }
/** The fisherman's boat. */
const FISH = { x: 960, y: 700 }
const MOON = { x: 1180, y: 300, r: 105 }

const FOCUS: Record<Kind, Point> = {
  river: [VP.x, VP.y],
  snow: [FISH.x, FISH.y],
  willow: [960, 520],
  moon: [MOON.x, MOON.y],
  hills: [1000, 560],
}
/** Where the ink dots of each painting land. */
const TARGETS: Record<Kind, Point[]> = {
  river: [FOCUS.river, [380, 640], [1700, 700], [1050, 900], [700, 520]],
  snow: [FOCUS.snow, [300, 420], [1650, 430], [960, 640], [600, 560]],
  willow: [
    [300, 400],
    [700, 300],
    [1200, 500],
    [500, 700],
    [1400, 300],
  ],
  moon: [FOCUS.moon, [470, 600], [1000, 980], [1600, 760], [780, 420]],
  hills: [
    [760, 420],
    [1460, 380],
    [300, 700],
    [1300, 640],
    [1800, 800],
  ],
}
/** From where the paper soaks up every painting. */
const BLOBS: Point[] = [
  [1150, 560],
  [1240, 300],
  [1060, 760],
  [620, 620],
  [1520, 700],
  [320, 860],
  [1700, 320],
  [880, 250],
  [200, 300],
  [1800, 980],
]

const FONT = '"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", serif, "Noto Serif CJK SC"'
const SEAL_FONT = '"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", serif, "Noto Serif CJK SC"'

/** How far a stretch that starts at `a` and lasts `d` seconds has come at t. */
const seg = (t: number, a: number, d: number) => clamp((t - a) / d)
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * x))

export default function InkPoemPainting(input: SceneInput) {
  const { params, seed, aspect } = input
  const { t, seconds, fadeOut } = useScene(input)
  const k = `ipp${seed}`
  const c = palette(input)
  const kind = KINDS.find(name => name === params.painting) ?? "river"
  const signature = word(params.signature, "", 4)
  const given = poemLines(word(params.poem, meta.params.poem.default, 32))
  const lines = given.length ? given : poemLines(meta.params.poem.default)
  const times = charTimes(input, lines, seconds)
  const painting = t - Math.max(times.poemEnd, seconds - 3.35)
  const isWide = aspect === "landscape"

  return (
    <div lang="zh-CN" style={{ position: "absolute", inset: 0, overflow: "hidden", background: c.paper }}>
      <Paper k={k} color={c.paper} />
      {/* The painting is a wide one: in other frames it lies whole on the paper, like a mounted leaf. */}
      <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio={`xMidYMid ${isWide ? "slice" : "meet"}`} style={FULL}>
        <Definitions k={k} c={c} />
        <svg width={W} height={H} opacity={fadeOut(9)}>
          {painting > 0 && (
            <Revealed k={k} t={painting} kind={kind}>
              <Painting kind={kind} k={k} t={painting} c={c} />
            </Revealed>
          )}
          {!isWide && (
            <rect
              x={2}
              y={2}
              width={W - 4}
              height={H - 4}
              fill="none"
              stroke={c.muted}
              strokeWidth={3}
              opacity={0.5 * seg(painting, 0, 1)}
            />
          )}
          <Writing
            k={k}
            c={c}
            t={t}
            painting={painting}
            lines={lines}
            times={times}
            title={[...word(params.title, meta.params.title.default, 12)]}
            author={[...word(params.author, meta.params.author.default, 6)]}
          />
          {painting > 0 && <InkDots t={painting} kind={kind} lines={lines} color={c.ink} />}
          {signature && painting < 0.6 && (
            <g opacity={1 - seg(painting, 0, 0.6)}>
              <Signature k={k} c={c} text={signature} />
            </g>
          )}
        </svg>
      </svg>
    </div>
  )
}

const FULL = { position: "absolute", inset: 0, width: "100%", height: "100%" } as const

/** The trimmed text, cut to so many characters; the fallback when there is none. */
function word(value: unknown, fallback: string, max: number): string {
  const text = typeof value === "string" ? value.trim() : ""
  return text ? [...text].slice(0, max).join("") : fallback
}

// The poem and its times

function poemLines(text: string): string[][] {
  return text
    .split(/[，,。.、；;！!？?\s]+/u)
    .map(piece => (piece.match(/[\p{Script=Han}\p{L}]/gu) ?? []).slice(0, 8))
    .filter(line => line.length)
    .slice(0, 4)
}

type Times = {
  /** For every line, when each of its characters falls onto the paper. */
  chars: number[][]
  poemEnd: number
  introStart: number
}

function charTimes({ sentences }: SceneInput, lines: string[][], seconds: number): Times {
  const poem = lines.flat()
  const count = poem.length
  const texts = sentences.map(({ text }) => [...text.replace(/\s+/g, "")])
  const opening = poem.slice(0, 2).join("")
  const found = texts.findIndex(text => text.join("").includes(opening))
  const first = found < 0 ? sentences.length - 1 : found

  let at = { sentence: first, position: 0 }
  let lastRead = -1
  const spoken = poem.map(character => {
    for (let j = Math.max(0, at.sentence); j < sentences.length; j++) {
      const position = texts[j].indexOf(character, j === at.sentence ? at.position : 0)
      if (position < 0) continue
      at = { sentence: j, position: position + 1 }
      lastRead = j
      const { start, end, words } = sentences[j]
      const word = words?.find(({ index, text }) => index + [...text].length > position)
      return word?.start ?? start + ((end - start) * position) / Math.max(1, texts[j].length)
    }
    return undefined
  })

  const isRead = lastRead >= 0
  const a = isRead ? sentences[first].start : (sentences[0]?.start ?? 0.6)
  const b = isRead ? sentences[lastRead].end : Math.max(a + 0.12 * count, Math.min(a + 0.3 * count, seconds - 3))
  let previous = Number.NEGATIVE_INFINITY
  const falls = spoken.map((time, i) => {
    previous = Math.max(time ?? a + ((b - a) * i) / count, previous + 0.05)
    return previous
  })

  let read = 0
  const chars = lines.map(line => {
    read += line.length
    return falls.slice(read - line.length, read)
  })
  return {
    chars,
    poemEnd: Math.max(b, falls[count - 1] + 0.3),
    introStart: isRead && first > 0 ? sentences[0].start : Math.max(0, falls[0] - 1.2),
  }
}

// Writing

type Place = { x: number; y: number; size: number }

/** Where the characters stand while the poem is read: `y` is the baseline. */
function writingPlaces(lines: string[][]) {
  const longest = Math.max(...lines.map(line => line.length))
  const step = Math.min(132, 800 / longest)
  const gap = 1.5 * step
  const size = 0.9 * step
  const top = 510 - (longest * step) / 2
  // Title and author stand to the right of the poem.
  const right = W / 2 + ((lines.length - 1) * gap) / 2 - 70
  const places = lines.map((line, l) =>
    line.map((_, i): Place => ({ x: right - l * gap, y: top + (i + 0.84) * step, size })),
  )
  return { places, top, right: right + size / 2 }
}

/** Where the poem ends up: small, at the top right of the painting. */
const inscribedPlace = (l: number, i: number): Place => ({ x: 1800 - 62 * l, y: 118 + 54 * i, size: 46 })

type WritingProps = {
  k: string
  c: Pal
  t: number
  painting: number
  lines: string[][]
  times: Times
  title: string[]
  author: string[]
}

function Writing({ k, c, t, painting, lines, times, title, author }: WritingProps) {
  const { places } = writingPlaces(lines)
  const first = times.chars[0][0]
  const isInscribed = painting >= 1.3
  let order = 0
  return (
    <g fontFamily={FONT} fontWeight={700} textAnchor="middle">
      {t >= times.introStart && painting < 0.5 && (
        <g opacity={1 - seg(painting, 0, 0.5)}>
          <Heading c={c} t={t - times.introStart} wait={first - times.introStart} {...{ lines, title, author }} />
        </g>
      )}
      <g fill={c.ink} filter={`url(#${k}dry)`}>
        {lines.flatMap((line, l) =>
          line.map((character, i) => {
            const since = t - times.chars[l][i]
            const move = isInscribed ? 1 : easeInOut(seg(painting, 0.02 * order++, 0.85))
            if (since < 0) return null
            const [from, to] = [places[l][i], inscribedPlace(l, i)]
            const fall = 1 - ease(since / 0.34)
            const size = lerp(from.size, to.size, move) * (1 + 0.45 * fall)
            return (
              <text
                key={`${l}-${i}`}
                x={lerp(from.x, to.x, move)}
                y={lerp(from.y, to.y, move) - 70 * fall}
                fontSize={size}
                opacity={seg(since, -0.04, 0.16)}
              >
                {character}
              </text>
            )
          }),
        )}
      </g>
      {painting < 0.4 &&
        lines.flatMap((line, l) =>
          line.map((_, i) => {
            const since = t - times.chars[l][i] - 0.2
            const { x, y, size } = places[l][i]
            if (since <= 0 || since >= 1.4) return null
            return (
              <circle
                key={`${l}-${i}`}
                cx={x}
                cy={y - 0.36 * size}
                r={size * (0.5 + 0.5 * ease(since / 0.7))}
                fill={`url(#${k}wet)`}
                opacity={0.5 * (1 - since / 1.4)}
              />
            )
          }),
        )}
      {painting > 0.8 && (
        <g
          fill={c.muted}
          stroke={c.paper}
          strokeWidth={5}
          strokeOpacity={0.4}
          paintOrder="stroke"
          fontSize={30}
          opacity={seg(painting, 0.8, 0.5)}
        >
          <text x={1800 - 62 * lines.length + 2} y={inscribedPlace(0, lines[lines.length - 1].length - 1).y}>
            {author.join("")}
          </text>
        </g>
      )}
    </g>
  )
}

type HeadingProps = {
  c: Pal
  /** Seconds since the introduction began, and its length until the poem's first character. */
  t: number
  wait: number
  lines: string[][]
  title: string[]
  author: string[]
}

/** Title and author: beside the poem, and before it in the middle of the paper while they are introduced. */
function Heading({ c, t, wait, lines, title, author }: HeadingProps) {
  const { top, right } = writingPlaces(lines)
  const titleEnd = 50 * title.length
  const authorTop = Math.max(56, titleEnd - 42 * author.length)
  const height = Math.max(titleEnd, authorTop + 42 * author.length)
  const isIntroduced = wait > 2.2
  const stay = isIntroduced ? 1 - easeInOut(seg(t, wait - 1, 0.9)) : 0
  const scale = lerp(1, Math.min(2.1, 780 / height), stay)
  const x = lerp(right + 138, W / 2 + 30 * scale, stay)
  const y = lerp(top, 510 - (height * scale) / 2, stay)
  const shown = (i: number) => seg(t, 0.07 * i, 0.4)
  return (
    <g transform={`translate(${x} ${y}) scale(${scale})`}>
      {title.map((character, i) => (
        <text key={i} y={50 * i + 42} fontSize={44} fill={c.ink} opacity={0.86 * shown(i)}>
          {character}
        </text>
      ))}
      {author.map((character, i) => (
        <text
          key={i}
          x={-62}
          y={authorTop + 42 * i + 34}
          fontSize={34}
          fill={c.muted}
          opacity={shown(title.length + i)}
        >
          {character}
        </text>
      ))}
    </g>
  )
}

type SignatureProps = { k: string; c: Pal; text: string }

const Signature = painted(({ k, c, text }: SignatureProps) => {
  const characters = [...text]
  const step = Math.min(174, 360 / characters.length)
  const baseline = (i: number) => 263 - (174 - step) / 2 + i * step
  return (
    <>
      <g fontFamily={FONT} fontWeight={700} fontSize={0.94 * step} textAnchor="middle" fill={c.ink}>
        {characters.map((character, i) => (
          <text key={i} x={181} y={baseline(i)}>
            {character}
          </text>
        ))}
      </g>
      <Seal
        cx={182}
        cy={baseline(characters.length - 1) + 75}
        size={52}
        label={characters}
        color={c.red}
        paper={c.paper}
        k={k}
      />
    </>
  )
})

/** Font size and places of the characters on a seal of 100 by 100, by their number. */
const SEAL_TEXT: { size: number; places: Point[] }[] = [
  { size: 60, places: [[0, 20]] },
  {
    size: 38,
    places: [
      [0, -8],
      [0, 34],
    ],
  },
  {
    size: 34,
    places: [
      [21, -6],
      [21, 34],
      [-21, -6],
      [-21, 34],
    ],
  },
]

type SealProps = { cx: number; cy: number; size: number; label: string[]; color: string; paper: string; k: string }

function Seal({ cx, cy, size, label, color, paper, k }: SealProps) {
  const text = SEAL_TEXT[Math.min(label.length, 3) - 1]
  const random = seeded(`seal-${label.join("")}`)
  const specks = (count: number, side: number, least: number, more: number) =>
    Array.from({ length: count }, (_, i) => (
      <circle key={i} cx={side * random() - side / 2} cy={side * random() - side / 2} r={least + more * random()} />
    ))
  return (
    <g transform={`translate(${cx} ${cy}) rotate(-2) scale(${size / 100})`}>
      <g filter={`url(#${k}sealRough)`}>
        <rect x={-50} y={-50} width={100} height={100} rx={6} fill={color} />
        <rect x={-43} y={-43} width={86} height={86} rx={3} fill="none" stroke={paper} strokeWidth={2.4} />
        <g fill={paper} fontFamily={SEAL_FONT} fontWeight={700} fontSize={text.size} textAnchor="middle">
          {label.map((character, i) => (
            <text key={i} x={text.places[i][0]} y={text.places[i][1]}>
              {character}
            </text>
          ))}
        </g>
      </g>
      <g fill={color} opacity={0.55}>
        {specks(18, 96, 0.6, 2.2)}
      </g>
      <g fill={paper} opacity={0.7}>
        {specks(10, 90, 0.5, 1.6)}
      </g>
    </g>
  )
}

// From the poem to the painting

/** Ink dots leave the characters and land where the painting will soak through. */
function InkDots({ t, kind, lines, color }: { t: number; kind: Kind; lines: string[][]; color: string }) {
  if (t >= 1.1) return null
  const from = writingPlaces(lines).places.flat()
  const random = seeded("dots")
  const landings = [...TARGETS[kind], ...BLOBS]
  return (
    <g fill={color}>
      {Array.from({ length: 45 }, (_, i) => {
        const start = from[(i * 5) % from.length]
        const [x, y] = landings[i % landings.length]
        const scatter = i < landings.length ? 0 : 260
        const dx = x + (random() - 0.5) * scatter - start.x
        const dy = y + (random() - 0.5) * scatter - (start.y - 0.36 * start.size)
        const radius = (i < landings.length ? 9 : 2.5) + 7 * random() ** 2
        const q = outExpo(seg(t, 0.1 * random(), 0.8))
        return (
          <ellipse
            key={i}
            rx={radius * (1 + 2.2 * (1 - q))}
            ry={radius}
            transform={`translate(${start.x + dx * q} ${start.y - 0.36 * start.size + dy * q}) rotate(${(Math.atan2(dy, dx) * 180) / Math.PI})`}
            opacity={0.9 * seg(t, 0, 0.06) * (1 - seg(t, 0.4, 0.7))}
          />
        )
      })}
    </g>
  )
}

/** The paper soaks the painting up from the spots where the dots land. */
function Revealed({ k, t, kind, children }: { k: string; t: number; kind: Kind; children: ReactNode }) {
  const isOpen = t >= 1.3
  const [fx, fy] = FOCUS[kind]
  return (
    <>
      {!isOpen && (
        <mask id={`${k}reveal`} maskUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
          {[...TARGETS[kind], ...BLOBS].map(([x, y], i) => {
            const delay = 0.08 + Math.hypot(x - fx, y - fy) / 4200
            const grown = ease(seg(t, delay, 1))
            return grown > 0 && <circle key={i} cx={x} cy={y} r={40 + 560 * grown} fill={`url(#${k}soak)`} />
          })}
          <rect width={W} height={H} fill="#FFFFFF" opacity={easeInOut(seg(t, 0.6, 0.7))} />
        </mask>
      )}
      <g mask={isOpen ? undefined : `url(#${k}reveal)`}>{children}</g>
    </>
  )
}

// Paper, filters and washes

const RICE = { paper: "#EEE6D3", ink: "#15130F" }

type Pal = {
  paper: string
  ink: string
  red: string
  muted: string
  /** A grey of the rice paper as it lies between this paper and this ink. */
  g: (color: string) => string
}

function palette({ params, theme }: SceneInput): Pal {
  const { background, text, accent, muted } = meta.themes.find(({ id }) => id === params.palette) ?? theme
  const isRice = background.toUpperCase() === RICE.paper && text.toUpperCase() === RICE.ink
  const g = (color: string) => (isRice ? color : greyBetween(color, background, text))
  return { paper: background, ink: text, red: accent, muted, g }
}

/** Drawn again only for other colours: the record of them is a new one in every frame. */
function painted<Props extends { c: Pal }>(component: (props: Props) => ReactNode) {
  const isSame = (before: Props, after: Props) =>
    (["paper", "ink", "red", "muted"] as const).every(role => before.c[role] === after.c[role]) &&
    (Object.keys(after) as (keyof Props)[]).every(name => name === "c" || before[name] === after[name])
  return memo(component, isSame)
}

const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
const luminance = ([r, g, b]: number[]) => 0.3 * r + 0.59 * g + 0.11 * b

function greyBetween(color: string, paper: string, ink: string): string {
  if (!/^#[0-9a-f]{6}$/i.test(color)) return color
  const lightest = luminance(channels(RICE.paper))
  const share = (lightest - luminance(channels(color))) / (lightest - luminance(channels(RICE.ink)))
  if (share < 0.03) return color
  const to = channels(ink)
  const mixed = channels(paper).map((from, i) => clamp(Math.round(lerp(from, to[i], clamp(share))), 0, 255))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`.toUpperCase()
}

const Paper = memo(({ k, color }: { k: string; color: string }) => {
  const strength = /^#[0-9a-f]{6}$/i.test(color) && luminance(channels(color)) <= 128 ? 0.35 : 1
  const grain = `${0.3 * strength} ${0.3 * strength} ${0.3 * strength} 0 ${-0.34 * strength}`
  const blotches = `${0.5 * strength} ${0.5 * strength} 0 0 ${-0.38 * strength}`
  return (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio="xMidYMid slice" style={FULL}>
      <filter id={`${k}paper`} filterUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
        <feTurbulence type="fractalNoise" baseFrequency={0.85} numOctaves={2} seed={7} />
        <feColorMatrix values={`0 0 0 0 0.36 0 0 0 0 0.31 0 0 0 0 0.23 ${grain}`} result="grain" />
        <feTurbulence type="fractalNoise" baseFrequency="0.003 0.004" numOctaves={3} seed={3} />
        <feColorMatrix values={`0 0 0 0 0.5 0 0 0 0 0.42 0 0 0 0 0.3 ${blotches}`} result="blotches" />
        <feMerge>
          <feMergeNode in="blotches" />
          <feMergeNode in="grain" />
        </feMerge>
      </filter>
      <Still margin={0}>
        <rect width={W} height={H} filter={`url(#${k}paper)`} />
      </Still>
    </svg>
  )
})

type Stop = [offset: number, color: string, opacity: number]

const stops = (list: Stop[]) =>
  list.map(([offset, color, opacity]) => <stop key={offset} offset={offset} stopColor={color} stopOpacity={opacity} />)

type RoughProps = { id: string; frequency: number; octaves: number; seed: number; scale: number; blur?: number }

/** A displacement by noise: what a brush leaves on rough paper. */
const Rough = ({ id, frequency, octaves, seed, scale, blur }: RoughProps) => (
  <filter id={id} colorInterpolationFilters="sRGB">
    <feTurbulence type="fractalNoise" baseFrequency={frequency} numOctaves={octaves} seed={seed} result="noise" />
    <feDisplacementMap in="SourceGraphic" in2="noise" scale={scale} xChannelSelector="R" yChannelSelector="G" />
    {blur && <feGaussianBlur stdDeviation={blur} />}
  </filter>
)

const Definitions = painted(({ k, c }: { k: string; c: Pal }) => {
  const grey = c.g("#4A463E")
  const fall = { x1: 0, y1: 0, x2: 0, y2: 1 }
  return (
    <defs>
      <Rough id={`${k}dry`} frequency={0.09} octaves={2} seed={9} scale={2.6} />
      <Rough id={`${k}rough`} frequency={0.04} octaves={3} seed={2} scale={9} />
      <Rough id={`${k}farblur`} frequency={0.03} octaves={2} seed={4} scale={10} blur={2.2} />
      <Rough id={`${k}sealRough`} frequency={0.09} octaves={2} seed={6} scale={4} />
      <filter id={`${k}mist`} colorInterpolationFilters="sRGB" x="-30%" y="-120%" width="160%" height="340%">
        <feGaussianBlur stdDeviation={24} />
      </filter>
      <filter id={`${k}gsoft`} colorInterpolationFilters="sRGB" x="-20%" y="-60%" width="140%" height="220%">
        <feGaussianBlur stdDeviation={7} />
      </filter>
      <linearGradient id={`${k}skywash`} {...fall}>
        {stops([
          [0, grey, 0.26],
          [0.5, grey, 0.1],
          [1, grey, 0],
        ])}
      </linearGradient>
      <linearGradient id={`${k}overcast`} {...fall}>
        {stops([
          [0, grey, 0.46],
          [0.6, grey, 0.2],
          [1, grey, 0.26],
        ])}
      </linearGradient>
      <linearGradient id={`${k}qingsky`} {...fall}>
        {stops([
          [0, "#6F9C98", 0.42],
          [0.6, "#9DBBA9", 0.2],
          [1, "#9DBBA9", 0.08],
        ])}
      </linearGradient>
      <linearGradient id={`${k}river`} {...fall}>
        {stops([
          [0, grey, 0],
          [0.35, grey, 0.13],
          [1, grey, 0.3],
        ])}
      </linearGradient>
      <radialGradient id={`${k}moonhalo`}>
        {stops([
          [0.2, grey, 0.42],
          [0.5, grey, 0.22],
          [1, grey, 0],
        ])}
      </radialGradient>
      <linearGradient id={`${k}rockwash`} {...fall}>
        {stops([
          [0, c.ink, 0.72],
          [0.5, c.ink, 0.4],
          [1, c.ink, 0],
        ])}
      </linearGradient>
      <radialGradient id={`${k}soak`}>
        {stops([
          [0.55, "#FFFFFF", 1],
          [0.8, "#FFFFFF", 0.5],
          [1, "#FFFFFF", 0],
        ])}
      </radialGradient>
      <radialGradient id={`${k}wet`}>
        {stops([
          [0, c.ink, 0.34],
          [0.6, c.ink, 0.12],
          [1, c.ink, 0],
        ])}
      </radialGradient>
    </defs>
  )
})

// Still layers

type StillProps = { margin?: number; children: ReactNode }

/**
 * Shapes that no frame changes, under filters that are slow: they are painted once, and the frames show the bitmap.
 * `margin` is how far filters and strokes reach beyond the shapes.
 */
const Still = ({ margin = 80, children }: StillProps) => (
  <>
    <g ref={shapes => paintOnce(shapes, margin)}>{children}</g>
    <foreignObject width={0} height={0}>
      <canvas style={{ display: "block" }} />
    </foreignObject>
  </>
)

function paintOnce(shapes: SVGGElement | null, margin: number) {
  const frame = shapes?.nextElementSibling
  const canvas = frame?.firstElementChild as HTMLCanvasElement | undefined
  if (!shapes || !frame || !canvas) return
  shapes.style.display = ""
  frame.setAttribute("width", "0")
  // Enlarged bitmaps are less sharp than shapes, and reduced ones not equal to the pixel in every drawing.
  if (devicePixelRatio !== 1) return
  const box = shapes.getBBox()
  const x = Math.floor(box.x - margin)
  const y = Math.floor(box.y - margin)
  canvas.width = Math.ceil(box.width + 2 * margin)
  canvas.height = Math.ceil(box.height + 2 * margin)
  const context = canvas.getContext("2d")
  if (!context || !("filter" in context)) return
  context.translate(-x, -y)
  paintChildren(context, shapes)
  const place = { x, y, width: canvas.width, height: canvas.height }
  for (const [name, value] of Object.entries(place)) frame.setAttribute(name, String(value))
  shapes.style.display = "none"
}

type Painter = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

function paintChildren(context: Painter, group: SVGGraphicsElement) {
  for (const child of group.children) {
    if (/^(g|path|rect|ellipse)$/.test(child.tagName)) paintShape(context, child as SVGGraphicsElement)
  }
}

function paintShape(context: Painter, shape: SVGGraphicsElement) {
  const filter = shape.getAttribute("filter")
  const opacity = Number(getComputedStyle(shape).opacity)
  const isGroup = shape.tagName === "g"
  const layer = filter || (isGroup && opacity < 1) ? layerOver(context) : null
  const painter = layer ?? context

  painter.save()
  const move = shape.transform.baseVal.consolidate()?.matrix
  if (move) painter.transform(move.a, move.b, move.c, move.d, move.e, move.f)
  if (isGroup) paintChildren(painter, shape)
  else paintOutline(painter, shape, layer ? 1 : opacity)
  painter.restore()

  if (!layer) return
  context.save()
  context.resetTransform()
  context.globalAlpha = opacity
  context.filter = filter ? canvasFilter(filter) : "none"
  context.drawImage(layer.canvas, 0, 0)
  context.restore()
}

function layerOver(context: Painter): OffscreenCanvasRenderingContext2D | null {
  const layer = new OffscreenCanvas(context.canvas.width, context.canvas.height).getContext("2d")
  layer?.setTransform(context.getTransform())
  return layer
}

/** Off the page, a canvas finds no filter by its name: blurs are given by their size. */
function canvasFilter(reference: string): string {
  const steps = document.getElementById(reference.slice(5, -1))?.children
  const deviation = steps?.length === 1 && steps[0].getAttribute("stdDeviation")
  return deviation ? `blur(${deviation}px)` : reference
}

function paintOutline(context: Painter, shape: SVGGraphicsElement, opacity: number) {
  const { fill, stroke, strokeWidth, strokeLinecap, strokeLinejoin, strokeDasharray } = getComputedStyle(shape)
  const path = outlineOf(shape)
  context.globalAlpha = opacity
  if (fill !== "none") {
    context.fillStyle = paintOf(context, shape, fill)
    context.fill(path)
  }
  if (stroke !== "none") {
    context.strokeStyle = stroke
    context.lineWidth = Number.parseFloat(strokeWidth)
    context.lineCap = strokeLinecap as CanvasLineCap
    context.lineJoin = strokeLinejoin as CanvasLineJoin
    context.setLineDash(strokeDasharray.match(/[\d.]+/g)?.map(Number) ?? [])
    context.stroke(path)
  }
}

function outlineOf(shape: SVGGraphicsElement): Path2D {
  if (shape.tagName === "path") return new Path2D(shape.getAttribute("d") ?? "")
  const { x, y, width, height } = shape.getBBox()
  const path = new Path2D()
  if (shape.tagName === "rect") path.rect(x, y, width, height)
  else path.ellipse(x + width / 2, y + height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI)
  return path
}

/** A colour, or a gradient from the top of the shape to its bottom. */
function paintOf(context: Painter, shape: SVGGraphicsElement, paint: string): string | CanvasGradient {
  const id = /^url\("?#([^")]+)/.exec(paint)?.[1]
  if (!id) return paint
  const { y, height } = shape.getBBox()
  const gradient = context.createLinearGradient(0, y, 0, y + height)
  for (const stop of document.getElementById(id)?.children ?? []) {
    const { stopColor, stopOpacity } = getComputedStyle(stop)
    const color = stopColor.replace(/^rgb\((.+)\)$/, `rgba($1, ${stopOpacity})`)
    gradient.addColorStop(Number(stop.getAttribute("offset")), color)
  }
  return gradient
}

// Pieces of the paintings

function bez([a, b, c, d]: readonly Point[], u: number): Point {
  const v = 1 - u
  const at = (i: 0 | 1) => v ** 3 * a[i] + 3 * v * v * u * b[i] + 3 * v * u * u * c[i] + u ** 3 * d[i]
  return [at(0), at(1)]
}

function quad([a, b, c]: readonly Point[], u: number): Point {
  const v = 1 - u
  const at = (i: 0 | 1) => v * v * a[i] + 2 * v * u * b[i] + u * u * c[i]
  return [at(0), at(1)]
}

const along = (count: number, pointAt: (u: number) => Point) =>
  Array.from({ length: count }, (_, i) => pointAt(i / (count - 1)))

/** The outline of a brush stroke whose width changes evenly from one end to the other. */
function taper(points: Point[], w0: number, w1: number): string {
  const last = points.length - 1
  const left: string[] = []
  const right: string[] = []
  points.forEach(([x, y], i) => {
    const [from, to] = [points[Math.max(0, i - 1)], points[Math.min(last, i + 1)]]
    const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
    const reach = lerp(w0, w1, i / last) / 2 / (Math.hypot(dx, dy) || 1)
    left.push(`${(x - dy * reach).toFixed(1)} ${(y + dx * reach).toFixed(1)}`)
    right.push(`${(x + dy * reach).toFixed(1)} ${(y - dx * reach).toFixed(1)}`)
  })
  return `M${[...left, ...right.reverse()].join("L")}Z`
}

type Peak = { x: number; h: number; w: number }
type MountainsProps = {
  id: string
  k: string
  peaks: Peak[]
  base: (x: number) => number
  color: string
  alpha: number
  outline?: number
  texture?: number
  blur?: boolean
  seed: string
  snowy?: boolean
}

/** Every peak is dark at its crest and lost in mist at its foot; with snow it is the other way round. */
const Mountains = memo((props: MountainsProps) => {
  const { id, k, peaks, base, color, alpha, outline = 0, texture = 0, blur = false, seed, snowy = false } = props
  const noise = noise2d(seed)
  const random = seeded(seed)
  const wash: Stop[] = snowy
    ? [
        [0, color, 0.04 * alpha],
        [0.3, color, 0.2 * alpha],
        [0.75, color, 0.62 * alpha],
        [1, color, 0.1 * alpha],
      ]
    : [
        [0, color, alpha],
        [0.42, color, 0.72 * alpha],
        [1, color, 0],
      ]
  return (
    <Still>
      <g filter={`url(#${k}${blur ? "farblur" : "rough"})`} fill="none" strokeLinecap="round" strokeLinejoin="round">
        <linearGradient id={`${k}${id}`} x2={0} y2={1}>
          {stops(wash)}
        </linearGradient>
        {peaks.map(({ x: px, h, w }, j) => {
          const outlinePoints: Point[] = []
          const ridge: Point[] = []
          for (let x = px - w; x <= px + w; x += 8) {
            const shape = Math.cos((clamp(Math.abs(x - px) / w) * Math.PI) / 2) ** 1.15
            const detail =
              0.2 * noise(0.0075 * x, 3.1 * j) + 0.07 * noise(0.028 * x, 7.7 * j) + 0.02 * noise(0.09 * x, j)
            const point: Point = [x, base(x) - h * Math.max(0, shape + detail * Math.sqrt(shape))]
            outlinePoints.push(point)
            if (shape > 0.2) ridge.push(point)
          }
          const onRidge = () => ridge[Math.floor(random() * ridge.length)] ?? outlinePoints[0]
          const strokes = Array.from({ length: texture }, (_, i) => {
            const [sx, sy] = onRidge()
            const side = sx < px ? -1 : 1
            const length = 16 + 36 * random()
            const reach = side * (6 + 14 * random())
            return (
              <path
                key={i}
                d={`M${fixed(sx)} ${fixed(sy + 4)}q${6 * side} ${fixed(0.5 * length)} ${fixed(reach)} ${fixed(length)}`}
                strokeWidth={fixed(1.8 + 2.6 * random())}
                opacity={fixed(alpha * (0.3 + 0.35 * random()), 3)}
              />
            )
          })
          const moss = Array.from({ length: Math.ceil(texture / 2) }, (_, i) => {
            const [x, y] = onRidge()
            return (
              <ellipse
                key={i}
                cx={fixed(x + 8 * (random() - 0.5))}
                cy={fixed(y + 2 + 6 * random())}
                rx={fixed(2.5 + 3.5 * random())}
                ry={fixed(2 + 2 * random())}
              />
            )
          })
          const line = pathOf(ridge)
          return (
            <g key={px}>
              <path
                d={`M${px - w} ${fixed(base(px - w) + 4)}L${pathOf(outlinePoints).slice(1)}L${px + w} ${fixed(base(px + w) + 4)}Z`}
                fill={`url(#${k}${id})`}
              />
              {outline > 0 && (
                <path
                  d={line}
                  stroke={color}
                  strokeWidth={6 * outline}
                  opacity={0.28 * alpha}
                  filter={`url(#${k}gsoft)`}
                />
              )}
              <g fill={color} opacity={Math.min(1, 1.2 * alpha)}>
                {moss}
              </g>
              {outline > 0 && (
                <path d={line} stroke={color} strokeWidth={outline} opacity={Math.min(1, 1.15 * alpha)} />
              )}
              <g stroke={color}>{strokes}</g>
            </g>
          )
        })}
      </g>
    </Still>
  )
})

const fixed = (value: number, digits = 1) => Number(value.toFixed(digits))
const pathOf = (points: readonly Point[]) => `M${points.map(([x, y]) => `${fixed(x)} ${fixed(y)}`).join("L")}`
const peak = (x: number, h: number, w: number): Peak => ({ x, h, w })
/** A foot line that is level. */
const level = (y: number) => () => y

type MistProps = {
  k: string
  t: number
  y: number
  x0: number
  w: number
  h: number
  speed: number
  alpha: number
  color: string
}

const Mist = ({ t, speed, ...band }: MistProps) => (
  <g transform={`translate(${speed * t} 0)`}>
    <MistBand {...band} />
  </g>
)

const MistBand = memo(({ k, y, x0, w, h, alpha, color }: Omit<MistProps, "t" | "speed">) => (
  <Still>
    <ellipse cx={x0} cy={y} rx={w} ry={h} fill={color} opacity={alpha} filter={`url(#${k}mist)`} />
  </Still>
))

// The paintings. Their time is 0 when the poem turns into them.

type Art = { k: string; t: number; c: Pal }

function Painting({ kind, ...art }: Art & { kind: Kind }) {
  if (kind === "snow") return <Snow {...art} />
  if (kind === "willow") return <Willow {...art} />
  if (kind === "moon") return <Moon {...art} />
  if (kind === "hills") return <Hills {...art} />
  return <River {...art} />
}

function leftBank(x: number): number {
  const along = clamp(x / 1120)
  return 1100 + (VP.y + 8 - 1100) * along ** 0.62 + 16 * noise2d("banks")(0.006 * x, 1) * (1 - along)
}

function rightBank(x: number): number {
  const along = clamp((x - 1240) / 680)
  return VP.y + 8 + (920 - VP.y - 8) * along ** 1.5 + 12 * noise2d("banks")(0.006 * x, 5) * along
}

const RIVER = {
  far: [peak(640, 380, 200), peak(820, 300, 160), peak(1560, 360, 190), peak(1720, 270, 150)],
  horizon: [peak(790, 95, 130), peak(980, 62, 100), peak(1340, 120, 150), peak(1530, 75, 110), peak(1660, 50, 90)],
  right: [peak(1470, 170, 150), peak(1700, 330, 190), peak(1930, 520, 240)],
  left: [peak(120, 580, 260), peak(400, 420, 210), peak(660, 270, 170), peak(890, 140, 130), peak(1050, 60, 80)],
  cliff: [peak(30, 700, 240), peak(260, 430, 180)],
  farBase: level(VP.y + 20),
  horizonBase: level(VP.y + 4),
  cliffBase: level(1100),
}

function River({ k, t, c }: Art) {
  const { g } = c
  const random = seeded("ripples")
  const opacity = 1 - seg(t, 1.75, 0.6)
  const sail = ease(seg(t, -0.2, 2.9))
  const p = sail ** 0.8
  const boat = `translate(${lerp(1010, VP.x + 4, p)} ${lerp(905, VP.y + 6, p)}) scale(${1 - 0.93 * sail ** 0.7})`
  const mist = { k, t, color: c.paper }
  return (
    <>
      <rect width={W} height={VP.y} fill={`url(#${k}skywash)`} />
      <Mountains
        {...{ k, id: "m1t", seed: "m1t", peaks: RIVER.far, base: RIVER.farBase, color: g("#6A665C"), alpha: 0.2 }}
        blur
      />
      <Mist {...mist} y={VP.y - 60} x0={700} w={760} h={60} speed={10} alpha={0.8} />
      <Mountains
        {...{ k, id: "m1a", seed: "m1a", peaks: RIVER.horizon, base: RIVER.horizonBase, color: g("#59554C") }}
        alpha={0.32}
        blur
      />
      <Mist {...mist} y={VP.y - 18} x0={1100} w={520} h={34} speed={14} alpha={0.75} />
      <Mountains
        {...{ k, id: "m1c", seed: "m1c", peaks: RIVER.right, base: rightBank, color: g("#2E2B26"), alpha: 0.6 }}
        outline={2.4}
        texture={10}
      />
      <Mountains
        {...{ k, id: "m1b", seed: "m1b", peaks: RIVER.left, base: leftBank, color: g("#2B2823"), alpha: 0.66 }}
        outline={2.8}
        texture={16}
      />
      <rect y={VP.y} width={W} height={H - VP.y} fill={`url(#${k}river)`} />
      <Banks k={k} color={g("#3A372F")} />
      <g fill="none" stroke={g("#3A3832")} strokeLinecap="round">
        {Array.from({ length: 46 }, (_, i) => {
          const depth = i / 46 + 0.035 * t
          const d = (depth - Math.floor(depth)) ** 1.9
          const y = VP.y + 12 + (1090 - VP.y - 12) * d
          const x = VP.x + (random() - 0.5) * 2 * (70 + 830 * d) * 0.85
          const length = (8 + 112 * d) * (0.5 + random())
          return (
            <path
              key={i}
              d={`M${x - length / 2} ${y}Q${x} ${y - 2 - 4 * d} ${x + length / 2} ${y}`}
              strokeWidth={0.8 + 2.4 * d}
              opacity={0.18 + 0.2 * d}
            />
          )
        })}
      </g>
      <Mist {...mist} y={760} x0={260} w={520} h={46} speed={-18} alpha={0.55} />
      <Mountains
        {...{ k, id: "m1d", seed: "m1d", peaks: RIVER.cliff, base: RIVER.cliffBase, color: c.ink, alpha: 0.88 }}
        outline={4}
        texture={22}
      />
      {opacity > 0 && (
        <g transform={boat} opacity={opacity}>
          <Reflection k={k} c={c} />
          <Boat c={c} />
        </g>
      )}
    </>
  )
}

const Banks = memo(({ k, color }: { k: string; color: string }) => {
  const lines = [
    along(40, u => [1110 * u, leftBank(1110 * u) + 2]),
    along(40, u => [1240 + 680 * u, rightBank(1240 + 680 * u) + 2]),
  ].map(pathOf)
  return (
    <Still>
      <g fill="none" stroke={color}>
        {lines.map(line => (
          <g key={line}>
            <path d={line} strokeWidth={18} opacity={0.16} filter={`url(#${k}gsoft)`} />
            <path d={line} strokeWidth={2.4} opacity={0.4} strokeDasharray="140 50 70 90" filter={`url(#${k}rough)`} />
          </g>
        ))}
      </g>
    </Still>
  )
})

/** Its waterline is at 0. */
const Boat = ({ c }: { c: Pal }) => (
  <>
    <path d="M-94 -16Q-52 2 0 2Q56 2 94 -20Q76 20 34 24L-40 24Q-78 18 -94 -16Z" fill={c.ink} opacity={0.88} />
    <path d="M4 4V-196" stroke={c.ink} strokeWidth={4.5} strokeLinecap="round" />
    <path
      d="M4 -190L62 -168Q74 -96 66 -24L-34 -14Q-30 -110 4 -190Z"
      fill={c.g("#CFC6B1")}
      stroke={c.ink}
      strokeWidth={3}
      strokeLinejoin="round"
      opacity={0.92}
    />
    <path
      d="M-6 -160L65 -146M-17 -128L69 -118M-25 -96L70 -90M-30 -66L70 -62M-33 -38L68 -40"
      stroke={c.ink}
      strokeWidth={2}
      opacity={0.7}
    />
  </>
)

const Reflection = painted(({ k, c }: { k: string; c: Pal }) => (
  <Still>
    <g opacity={0.14} filter={`url(#${k}mist)`}>
      <g transform="scale(1 -0.45)">
        <Boat c={c} />
      </g>
    </g>
  </Still>
))

const SNOW = {
  near: [
    peak(120, 420, 230),
    peak(360, 300, 200),
    peak(560, 190, 160),
    peak(1380, 230, 170),
    peak(1600, 360, 210),
    peak(1850, 470, 240),
  ],
  far: [peak(760, 150, 170), peak(1080, 110, 150), peak(1220, 170, 160)],
  nearBase: level(660),
  farBase: level(640),
}

function Snow({ k, t, c }: Art) {
  const { g } = c
  const random = seeded("snow")
  const between = (value: number, size: number) => ((value % size) + size) % size
  return (
    <>
      <rect width={W} height={H} fill={`url(#${k}overcast)`} />
      <Mountains
        {...{ k, id: "ms1", seed: "ms1", peaks: SNOW.near, base: SNOW.nearBase, color: g("#3A3731"), alpha: 0.62 }}
        outline={2.6}
        texture={10}
        snowy
      />
      <Mountains
        {...{ k, id: "ms0", seed: "ms0", peaks: SNOW.far, base: SNOW.farBase, color: g("#5D5A52"), alpha: 0.45 }}
        blur
        snowy
      />
      <Mist k={k} t={t} y={650} x0={900} w={900} h={40} speed={9} alpha={0.8} color={c.paper} />
      <g fill="none" stroke={g("#5B5850")}>
        {[0, 1, 2, 3].map(i => {
          const q = between(0.35 * t + i / 4, 1)
          return (
            <ellipse
              key={i}
              cx={FISH.x + 160}
              cy={FISH.y + 12}
              rx={30 + 260 * q}
              ry={5 + 34 * q}
              strokeWidth={2}
              opacity={0.4 * (1 - q)}
            />
          )
        })}
        {Array.from({ length: 14 }, (_, i) => (
          <path
            key={i}
            d={`M${300 + 1300 * random()} ${760 + 280 * random()}q30 -3 70 0`}
            strokeWidth={1.6}
            strokeLinecap="round"
            opacity={0.22}
          />
        ))}
      </g>
      <Fisherman t={t} c={c} />
      <g fill="#FDFCF7" opacity={0.92}>
        {Array.from({ length: 190 }, (_, i) => {
          const x0 = (W + 200) * random() - 100
          const speed = 40 + 70 * random()
          const phase = 1200 * random()
          const size = 1.4 + 4.2 * random() ** 2
          const x = x0 + 18 * Math.sin((t + phase) * (0.6 + 0.1 * size)) - 12 * (t + 3)
          return (
            <circle
              key={i}
              cx={fixed(between(x + 100, W + 200) - 100)}
              cy={fixed(between((t + 3) * speed + phase, 1160) - 40)}
              r={fixed(size, 2)}
            />
          )
        })}
      </g>
    </>
  )
}

const Fisherman = ({ t, c }: { t: number; c: Pal }) => (
  <g
    transform={`translate(${FISH.x} ${FISH.y + 3 * Math.sin(1.6 * t)}) rotate(${1.2 * Math.sin(1.2 * t)})`}
    fill="none"
    strokeLinecap="round"
  >
    <path d="M-128 -12Q-70 8 0 8Q74 8 124 -16Q100 26 46 30L-58 30Q-106 24 -128 -12Z" fill={c.ink} opacity={0.9} />
    <path d="M-34 8Q-44 -34 -20 -62Q-4 -74 14 -62Q40 -34 34 8Q0 14 -34 8Z" fill={c.g("#3A3832")} opacity={0.92} />
    <path
      d="M-14 -56Q-26 -28 -27 2M-8 -58Q-16 -28 -16 4M-2 -60Q-6 -28 -6 5M4 -60Q5 -28 4 5M9 -58Q15 -28 14 4M14 -55Q24 -28 23 3M18 -50Q31 -26 30 0"
      stroke={c.paper}
      strokeWidth={1.6}
      opacity={0.35}
    />
    <path d="M-44 -60Q-16 -78 -2 -102Q14 -78 42 -60Q0 -48 -44 -60Z" fill={c.ink} />
    <path d="M22 -26Q120 -128 236 -170" stroke={c.ink} strokeWidth={3.2} />
    <path d="M236 -170Q206 -80 160 12" stroke={c.ink} strokeWidth={1.3} opacity={0.7} />
  </g>
)

const WTRUNK: Point[] = [
  [90, 1110],
  [40, 820],
  [230, 520],
  [430, 240],
]
const WBR = [
  { u: 0.98, control: [640, 150], end: [940, 210] },
  { u: 0.7, control: [520, 380], end: [800, 420] },
  { u: 0.85, control: [250, 230], end: [60, 260] },
].map(({ u, control, end }) => [bez(WTRUNK, u), control, end] as Point[])

const WILLOW = {
  far: [peak(900, 170, 220), peak(1250, 240, 240), peak(1600, 190, 220), peak(1880, 260, 220)],
  farBase: level(900),
}

function Willow({ k, t, c }: Art) {
  const random = seeded("willow")
  return (
    <>
      <rect width={W} height={H} fill={`url(#${k}qingsky)`} />
      <Mountains
        {...{ k, id: "mw0", seed: "mw0", peaks: WILLOW.far, base: WILLOW.farBase, color: c.g("#5D6660") }}
        alpha={0.28}
        blur
      />
      <Mist k={k} t={t} y={880} x0={1100} w={900} h={48} speed={12} alpha={0.75} color={c.paper} />
      {Array.from({ length: 6 }, (_, i) => {
        const q = 0.085 * t + 0.13 * i
        const x = 700 + 900 * q + 6 * Math.sin(1.3 * t + i)
        return (
          <g key={i} transform={`translate(${x} ${880 - 700 * q}) rotate(-32) scale(${1.55 - 0.1 * i})`}>
            <Egret flap={Math.sin(6.5 * t + 1.3 * i)} ink={c.ink} />
          </g>
        )
      })}
      <WillowTree k={k} ink={c.ink} />
      <g fill="none" strokeLinecap="round">
        {WBR.flatMap((branch, b) =>
          Array.from({ length: 11 }, (_, j) => {
            const [x, y] = quad(branch, 0.12 + 0.08 * j)
            const length = 180 + 420 * random() - 40 * b
            const phase = 6 * random()
            const sway = 30 * Math.sin(1.1 * t + phase) + 14 * Math.sin(0.5 * t + 2 * phase)
            return <Strand key={`${b}-${j}`} {...{ x, y, length, sway }} color={c.g("#2B2A25")} />
          }),
        )}
      </g>
      {[
        { branch: 0, u: 0.62, facing: 1 },
        { branch: 1, u: 0.78, facing: -1 },
      ].map(({ branch, u, facing }, i) => {
        const [x, y] = quad(WBR[branch], u)
        const hop = 5 * Math.max(0, Math.sin(5 * t + 2 * i))
        return (
          <g key={u} transform={`translate(${x} ${y - 26 - hop}) scale(${1.6 * facing} 1.6)`}>
            <Oriole isSinging={Math.sin(11 * t + i) > 0.3} />
          </g>
        )
      })}
    </>
  )
}

const WillowTree = memo(({ k, ink }: { k: string; ink: string }) => (
  <Still>
    <g fill={ink} filter={`url(#${k}rough)`}>
      <path
        d={taper(
          along(36, u => bez(WTRUNK, u)),
          74,
          20,
        )}
        opacity={0.9}
      />
      {WBR.map((branch, i) => (
        <path
          key={i}
          d={taper(
            along(18, u => quad(branch, u)),
            16,
            4,
          )}
          opacity={0.88}
        />
      ))}
    </g>
  </Still>
))

type StrandProps = { x: number; y: number; length: number; sway: number; color: string }

function Strand({ x, y, length, sway, color }: StrandProps) {
  const hanging: Point[] = [
    [x, y],
    [x + 0.3 * sway, y + 0.55 * length],
    [x + sway + 14, y + length],
  ]
  const leaves = ["", "", ""]
  for (let j = 0; j < Math.floor(length / 22); j++) {
    const u = (j + 1) / (length / 22 + 1)
    const [lx, ly] = quad(hanging, u)
    leaves[j % 3] += `M${fixed(lx + 0.3 * sway * Math.sin(Math.PI * u))} ${fixed(ly)}l${j % 2 ? 11 : -11} 9`
  }
  const [[, ,], [cx, cy], [ex, ey]] = hanging
  return (
    <>
      <path
        d={`M${fixed(x)} ${fixed(y)}Q${fixed(cx)} ${fixed(cy)} ${fixed(ex)} ${fixed(ey)}`}
        stroke={color}
        strokeWidth={1.5}
        opacity={0.6}
      />
      <path d={leaves[0]} stroke="#2E3F31" strokeWidth={3.4} opacity={0.72} />
      <path d={leaves[1] + leaves[2]} stroke="#3E5B40" strokeWidth={3.4} opacity={0.72} />
    </>
  )
}

/** It flies to the right; `flap` is 1 with the wings up. */
const Egret = ({ flap, ink }: { flap: number; ink: string }) => (
  <g stroke={ink} strokeWidth={0.8} strokeLinejoin="round" strokeLinecap="round">
    <path d="M-18 2L-42 5M-18 3L-41 7" fill="none" />
    <path d={`M8 -3Q16 ${-22 * flap} 6 ${-44 * flap}Q-10 ${-26 * flap} -12 0Z`} fill="#F1EEE4" />
    <path d="M-24 3Q-8 -7 10 -5Q20 -11 25 -5Q28 -2 32 -4L33 -1Q27 3 22 -2Q18 -3 12 2Q-6 8 -24 3Z" fill="#FBF9F2" />
    <path d="M32 -4L44 -1L33 -1Z" fill="#B08A3A" stroke="none" />
    <path d={`M10 -2Q8 ${-26 * flap} -14 ${-52 * flap}Q-24 ${-24 * flap} -14 3Z`} fill="#FBF9F2" />
  </g>
)

/** It looks to the right, its feet 16 below the middle of its body. */
const Oriole = ({ isSinging }: { isSinging: boolean }) => (
  <>
    <path d="M-3 8L-4 16M4 8L4 16" stroke="#4A4034" strokeWidth={1.4} strokeLinecap="round" />
    <path d="M-12 2L-34 12L-30 4L-13 -4Z" fill="#2B261E" />
    <path d="M-16 3Q-10 -10 6 -10Q18 -8 15 3Q8 12 -4 10Q-12 9 -16 3Z" fill="#E2A92E" />
    <circle cx={12} cy={-10} r={7.5} fill="#E6B238" />
    <path d={isSinging ? "M18 -13L29 -17L19 -10ZM18 -9L28 -6L18 -7Z" : "M18 -12L29 -9L18 -7Z"} fill="#C9632B" />
    <path d="M6 -12Q12 -14 19 -11Q12 -9 6 -12Z" fill="#211D17" />
    <path d="M5 -4Q-6 -6 -20 5Q-6 7 5 -4Z" fill="#211D17" />
  </>
)

const TRUNK: Point[] = [
  [330, 1110],
  [250, 860],
  [480, 650],
  [590, 360],
]
const trunkAt = (u: number) => bez(TRUNK, u)
const BRANCHES = [
  { u: 0.62, control: [700, 470], end: [930, 425], width: 17 },
  { u: 0.99, control: [700, 330], end: [835, 292], width: 13 },
  { u: 0.8, control: [430, 445], end: [285, 470], width: 13 },
  { u: 0.45, control: [620, 650], end: [800, 612], width: 14 },
].map(({ u, control, end, width }) => ({ line: [trunkAt(u), control, end] as Point[], width }))
const CLUSTERS = [
  ...[
    [0, 0.55, 62],
    [0, 0.86, 70],
    [0, 1, 74],
    [1, 0.6, 58],
    [1, 1, 66],
    [2, 0.65, 56],
    [2, 1, 62],
    [3, 0.7, 54],
    [3, 1, 60],
  ].map(([branch, u, R]) => ({ point: quad(BRANCHES[branch].line, u), R })),
  { point: trunkAt(1), R: 70 },
]
const ROCKS = [
  { x: 560, y: 1015, r: 150 },
  { x: 1185, y: 1045, r: 200 },
  { x: 1560, y: 995, r: 170 },
  { x: 1860, y: 1055, r: 200 },
]
const STREAM: Point[] = [
  [1030, 905],
  [960, 960],
  [850, 1000],
  [835, 1120],
]
const MOONLIT = {
  far: [peak(860, 170, 180), peak(1130, 250, 210), peak(1420, 200, 180), peak(1700, 300, 230), peak(1950, 240, 200)],
  near: [peak(1450, 290, 200), peak(1790, 380, 230)],
  farBase: level(790),
  nearBase: level(930),
}

function Moon({ k, t, c }: Art) {
  const { g } = c
  const band = along(30, u => bez(STREAM, u))
  const mist = { k, t, color: c.paper }
  return (
    <>
      <circle cx={MOON.x} cy={MOON.y} r={460} fill={`url(#${k}moonhalo)`} />
      <circle cx={MOON.x} cy={MOON.y} r={MOON.r} fill="#F8F3E7" />
      <path
        d={`M${MOON.x - 260 + 9 * t} ${MOON.y + 70}q140 -26 300 -6t260 8`}
        fill="none"
        stroke={g("#6C685F")}
        strokeWidth={14}
        strokeLinecap="round"
        opacity={0.22}
        filter={`url(#${k}gsoft)`}
      />
      <Mountains
        {...{ k, id: "m2a", seed: "m2a", peaks: MOONLIT.far, base: MOONLIT.farBase, color: g("#5A564D"), alpha: 0.3 }}
        blur
      />
      <Mist {...mist} y={780} x0={900} w={700} h={40} speed={12} alpha={0.7} />
      <Mountains
        {...{ k, id: "m2b", seed: "m2b", peaks: MOONLIT.near, base: MOONLIT.nearBase, color: g("#2E2B26"), alpha: 0.5 }}
        outline={2.4}
        texture={12}
      />
      <Mist {...mist} y={900} x0={1300} w={600} h={44} speed={-10} alpha={0.6} />
      <g fill="none" stroke={g("#5E5A52")} strokeLinecap="round" opacity={0.55}>
        {Array.from({ length: 7 }, (_, i) => (
          <path
            key={i}
            d={pathOf(band.map(([x, y], j): Point => [x + (i - 3) * 9 * (0.3 + j / 29), y]))}
            strokeWidth={i % 3 ? 1.8 : 2.8}
            strokeDasharray={i % 2 ? "34 70" : "18 56"}
            strokeDashoffset={-t * (130 + 14 * i) - 37 * i}
          />
        ))}
      </g>
      <Rocks k={k} c={c} />
      <Pine k={k} t={t} c={c} />
    </>
  )
}

const Rocks = painted(({ k, c }: { k: string; c: Pal }) => {
  const noise = noise2d("rocks")
  const random = seeded("rocks")
  return (
    <Still>
      <g filter={`url(#${k}rough)`} fill="none" stroke={c.ink} strokeLinecap="round">
        {ROCKS.map(({ x, y, r }, i) => {
          const points = Array.from({ length: 28 }, (_, j): Point => {
            const a = Math.PI + (Math.PI * j) / 27
            const reach = r * (1 + 0.26 * noise(1.1 * Math.cos(a), 4 * i + 0.6 * Math.sin(a)))
            return [x + 1.15 * reach * Math.cos(a), y + 0.82 * reach * Math.sin(a)]
          })
          const outline = pathOf(points)
          return (
            <g key={x}>
              <path d={`${outline}Z`} fill={`url(#${k}rockwash)`} stroke="none" />
              <path d={outline} strokeWidth={5} opacity={0.85} />
              {[0, 1, 2, 3].map(stroke => {
                const [px, py] = points[5 + Math.floor(18 * random())]
                const [sx, sy] = [px + 0.18 * (x - px), py + 0.3 * (y - py) + 6]
                const control = `${fixed(0.25 * (x - px))} ${fixed(18 + 14 * random())}`
                const end = `${fixed(0.32 * (x - px) + 20)} ${fixed(30 + 30 * random())}`
                return (
                  <path
                    key={stroke}
                    d={`M${fixed(sx)} ${fixed(sy)}q${control} ${end}`}
                    strokeWidth={2 + 2 * random()}
                    opacity={0.38}
                  />
                )
              })}
            </g>
          )
        })}
      </g>
    </Still>
  )
})

function Pine({ k, t, c }: Art) {
  return (
    <>
      <PineWood k={k} c={c} />
      {CLUSTERS.map(({ point: [x, y] }, i) => (
        <g key={i} transform={`rotate(${1.1 * Math.sin(1.3 * t + 0.9 * i)} ${x} ${y})`}>
          <Needles k={k} c={c} index={i} />
        </g>
      ))}
    </>
  )
}

const Needles = painted(({ k, c, index }: { k: string; c: Pal; index: number }) => {
  const {
    point: [x, y],
    R,
  } = CLUSTERS[index]
  // One generator draws all clusters in turn, three values for each of 17 needles.
  const random = seeded("needles")
  for (let skipped = 0; skipped < index * 17 * 3; skipped++) random()
  return (
    <Still>
      <g filter={`url(#${k}rough)`}>
        <ellipse
          cx={x}
          cy={y - 0.32 * R}
          rx={1.25 * R}
          ry={0.52 * R}
          fill={c.g("#3B3832")}
          opacity={0.3}
          filter={`url(#${k}gsoft)`}
        />
        <g fill="none" stroke={c.ink} strokeLinecap="round">
          <path d={`M${x - 0.8 * R} ${y}Q${x} ${y + 8} ${x + 0.8 * R} ${y - 2}`} strokeWidth={7} />
          {Array.from({ length: 17 }, (_, j) => {
            const angle = -Math.PI + 0.32 + ((Math.PI - 0.64) * j) / 16 + 0.08 * (random() - 0.5)
            const length = R * (0.72 + 0.3 * random())
            const from = x + (j / 16 - 0.5) * 1.1 * R
            return (
              <path
                key={j}
                d={`M${fixed(from)} ${fixed(y)}l${fixed(length * Math.cos(angle))} ${fixed(length * Math.sin(angle))}`}
                strokeWidth={2.2 + 1.2 * random()}
                opacity={0.86}
              />
            )
          })}
        </g>
      </g>
    </Still>
  )
})

const PineWood = painted(({ k, c }: { k: string; c: Pal }) => (
  <Still>
    <g filter={`url(#${k}rough)`}>
      <path d={taper(along(40, trunkAt), 60, 18)} fill={c.ink} opacity={0.92} />
      <g fill="none" stroke={c.paper}>
        <path d={pathOf(along(40, trunkAt).map(([x, y]): Point => [x + 6, y]))} strokeWidth={4} opacity={0.16} />
        {Array.from({ length: 18 }, (_, i) => {
          const [x, y] = trunkAt(0.05 + 0.05 * i)
          const cx = i % 2 ? x - 8 : x + 7
          return (
            <ellipse
              key={i}
              cx={cx}
              cy={y}
              rx={13}
              ry={7}
              strokeWidth={2.2}
              opacity={0.22}
              transform={`rotate(${-30 + 18 * (i % 3)} ${cx} ${y})`}
            />
          )
        })}
      </g>
      {BRANCHES.map(({ line, width }) => (
        <path
          key={width + line[0][0]}
          d={taper(
            along(18, u => quad(line, u)),
            width,
            4,
          )}
          fill={c.ink}
          opacity={0.9}
        />
      ))}
    </g>
  </Still>
))

const HILLS = {
  far: [peak(420, 330, 230), peak(760, 420, 240), peak(1120, 300, 220), peak(1460, 380, 240), peak(1800, 280, 220)],
  middle: [peak(260, 380, 230), peak(620, 260, 200), peak(1300, 300, 220), peak(1640, 420, 240)],
  near: [peak(60, 560, 250), peak(330, 330, 190), peak(1780, 470, 230), peak(1980, 620, 240)],
  farBase: level(640),
  middleBase: level(820),
  nearBase: level(1110),
}

function Hills({ k, t, c }: Art) {
  const { g } = c
  const mist = { k, t, color: c.paper }
  return (
    <>
      <rect width={W} height={H} fill={`url(#${k}skywash)`} />
      <circle cx={1500} cy={250} r={64} fill={c.red} opacity={0.75} filter={`url(#${k}gsoft)`} />
      <Mountains
        {...{ k, id: "mh0", seed: "mh0", peaks: HILLS.far, base: HILLS.farBase, color: g("#6A665C"), alpha: 0.24 }}
        blur
      />
      <Mist {...mist} y={610} x0={900} w={900} h={56} speed={11} alpha={0.85} />
      <Mountains
        {...{
          k,
          id: "mh1",
          seed: "mh1",
          peaks: HILLS.middle,
          base: HILLS.middleBase,
          color: g("#3A372F"),
          alpha: 0.52,
        }}
        outline={2.4}
        texture={12}
      />
      <Mist {...mist} y={800} x0={600} w={760} h={50} speed={-14} alpha={0.7} />
      <Mountains
        {...{ k, id: "mh2", seed: "mh2", peaks: HILLS.near, base: HILLS.nearBase, color: c.ink, alpha: 0.86 }}
        outline={4}
        texture={20}
      />
      <g fill="none" stroke={c.ink} strokeWidth={3.4} strokeLinecap="round">
        {[0, 30, -20, 46].map((lower, i) => {
          const x = 1180 - 46 * t - 70 * i
          const y = 380 + lower + 6 * Math.sin(2 * t + i)
          const s = [20, 15, 17, 13][i]
          const f = 0.6 * Math.sin(9 * t + 1.7 * i)
          return (
            <path
              key={lower}
              d={`M${x - s} ${y - s * f}Q${x - 0.4 * s} ${y - 0.2 * s} ${x} ${y + 3}Q${x + 0.4 * s} ${y - 0.2 * s} ${x + s} ${y - s * f}`}
            />
          )
        })}
      </g>
    </>
  )
}
