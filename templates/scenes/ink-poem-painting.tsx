// 诗句化画：诗句随朗读逐字落上宣纸，念完后墨点四散、晕成一幅水墨画，诗句缩为题画诗；只适合横屏。
// poem 诗句、title 诗题、author 作者、painting 画面、signature 左侧落款（留空不画）、palette 配色。
import { clamp, ease, easeInOut, lerp, noise2d, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import { isValidElement, type ReactNode } from "react"

/**
 * The default poem, title and author double as the Chinese fallbacks that the component reads from
 * here, and `themes` is where it looks up the chosen palette. A painting option must match an
 * entry of KINDS, or the river is shown instead; a palette option must match a theme's `id`, or
 * the scene's own theme is used.
 */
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

/**
 * The type Kind is derived from this tuple. A new name here makes the compiler ask for entries in
 * FOCUS and TARGETS, but not for a branch in Painting, where an unhandled kind falls through to
 * the river.
 */
const KINDS = ["river", "snow", "willow", "moon", "hills"] as const
type Kind = (typeof KINDS)[number]

/** Where the river meets the sky. */
const VP = { x: 1180, y: 612 }
/** The fisherman's boat. */
const FISH = { x: 960, y: 700 }
/**
 * Without the first branch the curve would end at 1 - 2^-10, about 0.999, and an ink dot would
 * stop just short of its landing place.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * x))

/**
 * Every frame is worked out afresh from the time `t`; nothing is carried over in React state. The
 * order matters: the language decides the sample texts, these decide the lines, the lines decide
 * the character times, and those decide when `painting` turns positive. Writing, dots and picture
 * then run off that one clock.
 */
export default function InkPoemPainting(input: SceneInput) {
  const { params, seed, aspect } = input
  const { t, seconds } = useScene(input)
  // Filters, gradients and masks get this prefix on their ids. Where the scene is drawn as plain
  // SVG, ids belong to the whole page, so scenes with different seeds do not pick up one another's
  // definitions.
  const k = `ipp${seed}`
  const c = inkPalette(meta.themes.find(({ id }) => id === params.palette) ?? input.theme)
  const kind = KINDS.find(name => name === params.painting) ?? "river"
  const signature = clipped(params.signature, 4, "")
  const own = ownWords(input)
  const spoken = clipped(input.sentences[0]?.text ?? params.title, 32, "A")
  // The sample for a missing poem is the Chinese default, an English line, or, in another
  // language, the first spoken sentence. That sentence falls back to the title and then to "A".
  const sample = own(meta.params.poem.default, "A lone sail, the long river, the sky", spoken)
  const given = poemLines(clipped(params.poem, 32, sample))
  // A poem of nothing but punctuation survives `clipped` yet yields no lines, so the sample has to
  // step in a second time here. Later code reads the first character of the first line and relies
  // on there being one.
  const lines = given.length ? given : poemLines(sample)
  const times = charTimes(input, lines, seconds)
  // Seconds since the poem began to turn into the picture, negative until then. With `seconds` at
  // 12 and the poem over at 7, the change starts at 8.65, which leaves 3.35 seconds; with the poem
  // over at 10 it waits until 10 and leaves 2.
  const painting = t - Math.max(times.poemEnd, seconds - 3.35)
  const isWide = aspect === "landscape"

  // The well-known title and author stand in only where the scene's language is Chinese. In
  // English or another language an absent title stays empty rather than naming a poem that is not
  // shown.
  const heading = clipped(params.title, 12, own(meta.params.title.default, ""))
  const author = clipped(params.author, 6, own(meta.params.author.default, ""))
  return (
    <Canvas
      input={input}
      size={[W, H]}
      // The painting is a wide one: in other frames it lies whole on the paper, like a mounted leaf.
      isWhole={!isWide}
      look={`${k} ${c.paper} ${c.ink} ${c.red} ${c.muted}`}
      ground={<Paper k={k} color={c.paper} />}
      // The painting stays to its last frame, where another scene may take it over.
      shown={1}
      next={
        painting <= 0 && (
          <>
            <Definitions k={k} c={c} />
            <Painting kind={kind} k={k} t={0} c={c} />
          </>
        )
      }
    >
      <Definitions k={k} c={c} />
      {painting > 0 && (
        <Revealed k={k} t={painting} kind={kind}>
          <g transform={enlarged(FOCUS[kind], pushIn(painting))}>
            <Painting kind={kind} k={k} t={painting} c={c} />
          </g>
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
      <Writing {...{ k, c, t, painting, lines, times, title: heading, author }} />
      {painting > 0 && <InkDots t={painting} kind={kind} lines={lines} color={c.ink} />}
      {signature && painting < 0.6 && (
        <g opacity={1 - seg(painting, 0, 0.6)}>
          <Signature k={k} c={c} text={signature} />
        </g>
      )}
    </Canvas>
  )
}

// The poem and its times

type Times = {
  /** For every line, when each of its characters falls onto the paper. */
  chars: number[][]
  /**
   * The later of two moments: the end of the last sentence in which a piece of the poem was found,
   * and 0.3 seconds after the last character falls. The change into the painting cannot begin
   * before it.
   */
  poemEnd: number
  /**
   * When title and author appear. If the poem starts in a sentence after the first, that is the
   * start of the first sentence, so the heading has the introduction to itself; otherwise it is
   * 1.2 seconds before the first character, but not below 0.
   */
  introStart: number
}

/**
 * Finds when each piece of the poem is spoken. A cursor walks through the sentences, pieces that
 * are found take a measured or proportional time, and pieces that are not found are spread evenly
 * over the reading. A last pass forces the times to rise, so that characters land in reading
 * order.
 */
function charTimes({ sentences }: SceneInput, lines: string[][], seconds: number): Times {
  // A word is looked for without its punctuation.
  const poem = lines.flat().map(piece => piece.toLowerCase().replace(/^\p{P}+|\p{P}+$/gu, "") || piece)
  const count = poem.length
  // Sentences become arrays of whole characters without blanks. Positions below count in these
  // arrays, so a rare character made of two UTF-16 units still counts as one, and a line break in
  // the narration does not hide a match.
  const texts = sentences.map(({ text }) => [...text.toLowerCase().replace(/\s+/g, "")])
  const opening = poem.slice(0, 2).join("")
  // The poem's first two pieces together mark the sentence where it starts; a single character
  // would too easily turn up in the introduction. When nothing matches, the last sentence is
  // taken, and with no sentences at all `first` becomes -1, which the loop below guards with
  // Math.max.
  const found = texts.findIndex(text => text.join("").includes(opening))
  const first = found < 0 ? sentences.length - 1 : found

  // The cursor stands just behind the last match. A character that occurs twice in the poem
  // therefore takes its second time from its second occurrence in the narration.
  let at = { sentence: first, position: 0 }
  let lastRead = -1
  const spoken = poem.map(piece => {
    const letters = [...piece]
    for (let j = Math.max(0, at.sentence); j < sentences.length; j++) {
      // The cursor's position counts only in its own sentence; later sentences are searched from
      // their beginning. A piece that is found nowhere leaves the cursor where it was, so one
      // misread word does not spoil the matches after it.
      const from = j === at.sentence ? at.position : 0
      const position = texts[j].findIndex((_, p) => p >= from && letters.every((one, i) => texts[j][p + i] === one))
      if (position < 0) continue
      at = { sentence: j, position: position + letters.length }
      lastRead = j
      const { start, end, words } = sentences[j]
      const word = words?.find(({ index, text }) => index + [...text].length > position)
      // Without a word's own time, the sentence is taken as evenly spoken. In one from 2 to 6
      // seconds with 16 characters, position 4 gives 2 + 4 * 4 / 16 = 3 seconds.
      return word?.start ?? start + ((end - start) * position) / Math.max(1, texts[j].length)
    }
    return undefined
  })

  const isRead = lastRead >= 0
  const a = isRead ? sentences[first].start : (sentences[0]?.start ?? 0.6)
  // For a poem that is not spoken, 0.3 seconds per piece, shortened to end 3 seconds before
  // `seconds`, but not below 0.12 per piece. With 14 pieces from 0.6 and `seconds` at 10, the end
  // is 4.8; with `seconds` at 5, the limit of 2 is overruled by 0.6 + 1.68 = 2.28.
  const b = isRead ? sentences[lastRead].end : Math.max(a + 0.12 * count, Math.min(a + 0.3 * count, seconds - 3))
  let previous = Number.NEGATIVE_INFINITY
  // A guessed time may lie before a measured one, and a fast reader may give two characters the
  // same time. Each fall is therefore at least 0.05 after the one before: after 3.0, a guess of
  // 2.8 becomes 3.05. Starting from minus infinity leaves the first time as it is.
  const falls = spoken.map((time, i) => {
    previous = Math.max(time ?? a + ((b - a) * i) / count, previous + 0.05)
    return previous
  })

  let read = 0
  // Cuts the flat list back into the shape of `lines`, so that `chars[l][i]` belongs to
  // `lines[l][i]`. Two lines of seven take the slices 0 to 7 and 7 to 14.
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

/** Where the characters stand while the poem is read: `y` is the baseline. */
function writingPlaces(lines: string[][]) {
  if (isAcross(lines)) {
    // The widest line may fill 1240 units, and the type stays at 104 or less. At 20 ems the size
    // is 62; two such lines then start at 600 - 86.8 = 513.2 and have their baselines at 575.2 and
    // 662.
    const size = Math.min(104, 1240 / Math.max(...lines.map(line => emsOf(line.join(" ")))))
    const top = 600 - 0.7 * lines.length * size
    const places = lines.map((line, l) => linePlaces(line, W / 2, top + (1.4 * l + 1) * size, size))
    return { places, top, right: W / 2 }
  }
  const longest = Math.max(...lines.map(line => line.length))
  // The longest column decides the pitch for all columns, within 800 units. Seven characters give
  // 800 / 7, about 114, and a size of about 103; up to six characters the cap of 132 holds. The
  // block is centred on 510 from top to bottom.
  const step = Math.min(132, 800 / longest)
  const gap = 1.5 * step
  const size = 0.9 * step
  const top = 510 - (longest * step) / 2
  // Title and author stand to the right of the poem.
  const right = W / 2 + ((lines.length - 1) * gap) / 2 - 70
  const places = lines.map((line, l) =>
    line.map((_, i): Place => ({ x: right - l * gap, y: top + (i + 0.84) * step, size })),
  )
  // Unlike the x of the places, which is the middle of a column, this `right` is the outer edge of
  // the first column. Heading measures its distance from it.
  return { places, top, right: right + size / 2 }
}

type WritingProps = {
  k: string
  c: Pal
  t: number
  /**
   * Seconds on the painting's clock, negative while the poem is still being read.
   */
  painting: number
  lines: string[][]
  times: Times
  title: string
  author: string
}

/**
 * Carries each piece through three stages: it falls onto the paper at its time, rests at its
 * writing place, and travels to its small inscribed place once `painting` is positive. The heading
 * leaves in the first half second, and the inscribed author fades in from 0.8, when most of the
 * travelling is done.
 */
function Writing({ k, c, t, painting, lines, times, title, author }: WritingProps) {
  const { places } = writingPlaces(lines)
  const inscribed = inscribedPlaces(lines)
  const first = times.chars[0][0]
  // With 14 characters the last one sets out at 0.26 and arrives at 1.11. From 1.3 on, the move is
  // set to exactly 1 without further easing.
  const isInscribed = painting >= 1.3
  return (
    <g fontFamily={FONT} fontWeight={700} textAnchor="middle">
      {t >= times.introStart && painting < 0.5 && (
        <g opacity={1 - seg(painting, 0, 0.5)}>
          <Heading c={c} t={t - times.introStart} wait={first - times.introStart} {...{ lines, title, author }} />
        </g>
      )}
      {lines.flatMap((line, l) => {
        const before = lines.slice(0, l).flat().length
        return line.map((character, i) => {
          const since = t - times.chars[l][i]
          // Characters leave one after another; words of a line leave together, or they would run into each other.
          const order = isAcross(lines) ? before : before + i
          const move = isInscribed ? 1 : easeInOut(seg(painting, 0.02 * order, 0.85))
          if (since < 0) return null
          const [from, to] = [places[l][i], inscribed[l][i]]
          // Runs from 1 to 0 within 0.34 seconds of the character's time. At 1 the character hangs
          // 70 units above its place and is 1.45 times as large; at 0 it sits at its place and
          // size.
          const fall = 1 - ease(since / 0.34)
          const size = lerp(from.size, to.size, move) * (1 + 0.45 * fall)
          // The size handed to PoemCharacter is part of the key under which its bitmap is kept.
          // While a piece shrinks, it therefore keeps its writing size and the group scales it;
          // passing the changing `size` would paint a new bitmap in each frame. At rest it is
          // painted once more at its final size, and is sharp.
          const written = move < 1 ? from.size : to.size
          return (
            <g
              key={`${l}-${i}`}
              transform={`translate(${lerp(from.x, to.x, move)} ${lerp(from.y, to.y, move) - 70 * fall}) scale(${size / written})`}
              opacity={seg(since, -0.04, 0.16)}
            >
              <PoemCharacter k={k} character={character} size={written} color={c.ink} />
            </g>
          )
        })
      })}
      {painting < 0.4 &&
        lines.flatMap((line, l) =>
          line.map((_, i) => {
            // A wet halo starts 0.2 seconds after its character, when the ink has nearly reached
            // the paper. It spreads from half the character's size to its full size in 0.7 seconds
            // and has faded away after 1.4.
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
        <g opacity={seg(painting, 0.8, 0.5)}>
          <InscribedAuthor {...{ c, lines, author }} />
        </g>
      )}
    </g>
  )
}

type HeadingProps = {
  c: Pal
  /** Seconds since the introduction began, and its length until the poem's first character. */
  t: number
  /**
   * The heading's layout hangs on this length: above 2.2 seconds it is shown large in the middle
   * first, at 2.2 or less it stands beside the poem from the start.
   */
  wait: number
  lines: string[][]
  title: string
  author: string
}

/** Title and author: beside the poem, and before it in the middle of the paper while they are introduced. */
function Heading({ c, t, wait, lines, title, author }: HeadingProps) {
  const { top, right } = writingPlaces(lines)
  const isIntroduced = wait > 2.2
  // 1 while the heading is large in the middle, 0 when it stands beside the poem. With a wait of 4
  // seconds it moves from 3.0 to 3.9, so it is out of the way 0.1 seconds before the first
  // character falls.
  const stay = isIntroduced ? 1 - easeInOut(seg(t, wait - 1, 0.9)) : 0
  const shown = (i: number) => seg(t, 0.07 * i, 0.4)
  if (isAcross(lines)) {
    const scale = lerp(1, Math.min(2.1, 1240 / (44 * emsOf(title))), stay)
    return (
      <g transform={`translate(${W / 2} ${lerp(top - 110, 480, stay)}) scale(${scale})`}>
        <text fontSize={44} fill={c.ink} opacity={0.86 * shown(0)}>
          {title}
        </text>
        <text y={54} fontSize={32} fill={c.muted} opacity={shown(6)}>
          {author}
        </text>
      </g>
    )
  }

  const titleSize = hasWords(title) ? Math.min(44, 760 / emsOf(title)) : 44
  const titleEnd = hasWords(title) ? titleSize * emsOf(title) : 50 * [...title].length
  const authorHeight = hasWords(author) ? 34 * emsOf(author) : 42 * [...author].length
  // The author's column ends level with the title's, but starts at least 56 below its top. A title
  // of ten characters is 500 long and an author of two is 84, so the author starts at 416; under a
  // title of two it starts at 56 and reaches beyond it.
  const authorTop = Math.max(56, titleEnd - authorHeight)
  const height = Math.max(titleEnd, authorTop + authorHeight)
  // Large enough to fill 780 units of height, at most 2.1 times the normal size. A heading 500
  // high grows to 1.56 and is then 780 high, so it starts at 510 - 390 = 120.
  const scale = lerp(1, Math.min(2.1, 780 / height), stay)
  const x = lerp(right + 138, W / 2 + 30 * scale, stay)
  const y = lerp(top, 510 - (height * scale) / 2, stay)
  // Sets one column, either as a single sideways run when it holds words, or character by
  // character. `first` is the place in the order of appearance, 0.07 seconds apart, which lets the
  // author follow after the title's last character.
  const column = (text: string, x: number, top: number, size: number, step: number, first: number) =>
    hasWords(text) ? (
      <g opacity={shown(first)}>
        <Downwards {...{ text, x, top, size }} />
      </g>
    ) : (
      [...text].map((character, i) => (
        <text key={i} x={x} y={top + step * (i + 1) - 8} fontSize={size} opacity={shown(first + i)}>
          {character}
        </text>
      ))
    )
  return (
    <g transform={`translate(${x} ${y}) scale(${scale})`}>
      <g fill={c.ink} opacity={0.86}>
        {column(title, 0, 0, titleSize, 50, 0)}
      </g>
      <g fill={c.muted}>{column(author, -62, authorTop, 34, 42, hasWords(title) ? 6 : [...title].length)}</g>
    </g>
  )
}

type SignatureProps = { k: string; c: Pal; text: string }

/**
 * Colours come in through `c`, an object, and objects are not part of a still's key. That is sound
 * because the canvas drops its kept bitmaps when `look`, which names the colours, changes.
 */
const Signature = still(
  (_: SignatureProps) => ({ x: 60, y: 60, width: 250, height: 800 }),
  ({ k, c, text }) => {
    const characters = [...text]
    // Up to two characters stand 174 apart; more share 360 units. Four stand 90 apart with
    // baselines from 221 to 491, since the first baseline rises by half of what the pitch lost.
    // The seal follows 75 below the end of the text.
    const step = Math.min(174, 360 / characters.length)
    const baseline = (i: number) => 263 - (174 - step) / 2 + i * step
    const size = Math.min(110, 480 / emsOf(text))
    const end = hasWords(text) ? 110 + size * emsOf(text) : baseline(characters.length - 1)
    return (
      <>
        <g fontFamily={FONT} fontWeight={700} fontSize={0.94 * step} textAnchor="middle" fill={c.ink}>
          {hasWords(text) ? (
            <Downwards text={text} x={181} top={120} size={size} />
          ) : (
            characters.map((character, i) => (
              <text key={i} x={181} y={baseline(i)}>
                {character}
              </text>
            ))
          )}
        </g>
        <Seal cx={182} cy={end + 75} size={52} label={text} color={c.red} paper={c.paper} k={k} />
      </>
    )
  },
)

type SealProps = { cx: number; cy: number; size: number; label: string; color: string; paper: string; k: string }

function Seal({ cx, cy, size, label, color, paper, k }: SealProps) {
  const text = sealText(label)
  // Seeding with the label gives the same worn spots each time the seal is painted. The specks
  // draw three numbers each, those in the seal's colour first, so a different count there moves
  // the paper-coloured ones too.
  const random = seeded(`seal-${label}`)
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
          {text.pieces.map(({ text, x, y }, i) => (
            <text key={i} x={x} y={y}>
              {text}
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
  // The dots' fade ends at 0.4 + 0.7 = 1.1, so from here on there is nothing left to compute.
  if (t >= 1.1) return null
  const from = writingPlaces(lines).places.flat()
  // The generator starts over in each frame, which gives each dot the same numbers again. Only `t`
  // changes between frames, and that is what makes the dots travel instead of flicker.
  const random = seeded("dots")
  const landings = [...TARGETS[kind], ...BLOBS]
  return (
    <g fill={color}>
      {Array.from({ length: 45 }, (_, i) => {
        // A stride of 5 spreads the starts over the poem instead of emptying it from one end. With
        // 14 characters the first dots leave from 0, 5, 10, 1 and 6. The remainder lets a short
        // poem send several dots from one character.
        const start = from[(i * 5) % from.length]
        const [x, y] = landings[i % landings.length]
        // The five targets and ten blobs make 15 landings for 45 dots. The first 15 land exactly
        // on them and are large, with radii from 9 to 16; the other 30 scatter up to 130 units to
        // either side and are small.
        const scatter = i < landings.length ? 0 : 260
        const end = [x + (random() - 0.5) * scatter, y + (random() - 0.5) * scatter]
        const [dx, dy] = [end[0] - start.x, end[1] - (start.y - 0.36 * start.size)]
        const radius = (i < landings.length ? 9 : 2.5) + 7 * random() ** 2
        // This is the last of four draws for a dot, and it comes before dots on the moon are
        // dropped. Dropping one therefore leaves the numbers of the dots after it unchanged.
        const q = outExpo(seg(t, 0.1 * random(), 0.8))
        // Dots that rest on the moon would give it eyes.
        if (kind === "moon" && Math.hypot(end[0] - MOON.x, end[1] - MOON.y) < MOON.r + radius) return null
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
  // The white sheet in the mask is fully opaque at 0.6 + 0.7 = 1.3. After that the mask would
  // change nothing, so it is left out and its extra layers are no longer painted.
  const isOpen = t >= 1.3
  const [fx, fy] = FOCUS[kind]
  return (
    <>
      {!isOpen && (
        <mask id={`${k}reveal`} maskUnits="userSpaceOnUse" x={0} y={0} width={W} height={H}>
          {[...TARGETS[kind], ...BLOBS].map(([x, y], i) => {
            // The soaking starts at the focus and spreads outwards: a spot 840 units away begins
            // 0.2 seconds after the one in the focus. Each spot then grows from a radius of 40 to
            // 600 within a second.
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

// kit kit/ink-painting.tsx
type Point = readonly [x: number, y: number]

const W = 1920
const H = 1080
/**
 * Shared by the disc, its halo, the cloud, the focus of the moonlit painting and the dots that
 * must keep off it, so moving the moon here moves them together.
 */
const MOON = { x: 1180, y: 300, r: 105 }

// The poem on the painting

/** Columns of characters; or, for a poem without Han characters, lines of words. */
function poemLines(text: string): string[][] {
  // One character between U+2E80 and U+D7FF, a range that takes in Han, kana and Hangul, is enough
  // to choose columns, even beside Latin words. Columns keep letters and drop digits and signs;
  // whatever exceeds eight characters in a line or four lines is cut off.
  if (!/[\u2e80-\ud7ff]/.test(text) && hasWords(text)) return wordLines(text)
  return text
    .split(/[，,。.、；;！!？?\s]+/u)
    .map(piece => (piece.match(/[\p{Script=Han}\p{L}]/gu) ?? []).slice(0, 8))
    .filter(line => line.length)
    .slice(0, 4)
}

/** A line ends with its phrase; long phrases are halved, and short ones share a line when there are more than four. */
function wordLines(text: string): string[][] {
  const lengthOf = (line: string[]) => line.join(" ").length
  // Halves by number of words until a piece has at most 40 characters. A single longer word is
  // returned as it is, since halving it would go on forever. Nine words of 50 characters become
  // five and four.
  const halved = (line: string[]): string[][] => {
    const middle = Math.ceil(line.length / 2)
    return lengthOf(line) <= 40 || line.length < 2
      ? [line]
      : [line.slice(0, middle), line.slice(middle)].flatMap(halved)
  }
  // A phrase ends at a blank after punctuation, which stays with the phrase, or at a line break or
  // slash, which is dropped.
  const phrases = text.split(/(?<=[,.;!?])\s+|\s*[\n/]\s*/).filter(Boolean)
  const lines = phrases.flatMap(phrase => halved(phrase.split(/\s+/)))
  // Joins the two neighbours that are shortest together until four lines are left, so no word is
  // lost. Lengths of 10, 8, 12, 9 and 20 give the sums 18, 20, 21 and 29, and the first two lines
  // merge. Each round removes one line, so the loop ends.
  while (lines.length > 4) {
    const pairs = lines.slice(1).map((line, i) => lengthOf(lines[i]) + lengthOf(line))
    const at = pairs.indexOf(Math.min(...pairs))
    lines.splice(at, 2, [...lines[at], ...lines[at + 1]])
  }
  return lines
}

/** Whether the poem reads across. */
const isAcross = (lines: string[][]) => lines.some(line => line.some(piece => [...piece].length > 1))

/**
 * `x` is the middle of the piece, because texts are drawn with a middle anchor, and `y` is its
 * baseline.
 */
type Place = { x: number; y: number; size: number }

/**
 * The middle of a word is the width of the line up to its end, less half the word. Measuring the
 * joined beginning of the line, not adding up words, brings in the blanks between them.
 */
function linePlaces(words: string[], middle: number, y: number, size: number): Place[] {
  const left = middle - (size * emsOf(words.join(" "))) / 2
  return words.map((word, i) => ({
    x: left + size * (emsOf(words.slice(0, i + 1).join(" ")) - emsOf(word) / 2),
    y,
    size,
  }))
}

/** Where the poem ends up: small, at the top right of the painting. */
function inscribedPlaces(lines: string[][]): Place[][] {
  return lines.map((line, l) => {
    // Columns run from right to left, 62 apart, with 54 from one character to the next. In the
    // second column the seventh character stands at x 1738 and y 118 + 324 = 442.
    if (!isAcross(lines)) return line.map((_, i) => ({ x: 1800 - 62 * l, y: 118 + 54 * i, size: 46 }))
    const size = Math.min(34, 500 / Math.max(...lines.map(line => emsOf(line.join(" ")))))
    // The middle is chosen so that each line ends at 1840, whatever its length. The size fits the
    // widest line into 500 units, at most 34.
    return linePlaces(line, 1840 - (size * emsOf(line.join(" "))) / 2, 104 + 1.4 * size * l, size)
  })
}

type PoemCharacterProps = { k: string; character: string; size: number; color: string }

/** Its baseline is at 0. */
const PoemCharacter = still(
  ({ character, size }: PoemCharacterProps) => {
    // A still is cut off at its box, so the box is wider than the text: a single character gets
    // 1.4 ems, a word its measured width plus 0.4. The margin takes in the ragged edges that the
    // dry brush filter makes.
    const width = size * ([...character].length > 1 ? emsOf(character) + 0.4 : 1.4)
    return { x: -width / 2, y: -1.1 * size, width, height: 1.5 * size }
  },
  ({ k, character, size, color }) => (
    <g filter={`url(#${k}dry)`}>
      <text x={0} y={0} textAnchor="middle" fontFamily={FONT} fontWeight={700} fontSize={size} fill={color}>
        {character}
      </text>
    </g>
  ),
)

/** Words in a column lie on their side, as on the spine of a book. */
const Downwards = ({ text, x, top, size }: { text: string; x: number; top: number; size: number }) => (
  <g transform={`translate(${x - 0.33 * size} ${top + (size * emsOf(text)) / 2}) rotate(90)`}>
    <text fontSize={size}>{text}</text>
  </g>
)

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

function inkPalette({ background, text, accent, muted }: SceneInput["theme"]): Pal {
  // The greys in the paintings are written for the rice theme and are used as they stand with it.
  // Under other colours `g` moves them, which is why paintings ask for `g("#...")` instead of
  // naming a grey directly.
  const isRice = background.toUpperCase() === RICE.paper && text.toUpperCase() === RICE.ink
  const g = (color: string) => (isRice ? color : greyBetween(color, background, text))
  return { paper: background, ink: text, red: accent, muted, g }
}

const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
const luminance = ([r, g, b]: number[]) => 0.3 * r + 0.59 * g + 0.11 * b

function greyBetween(color: string, paper: string, ink: string): string {
  if (![color, paper, ink].every(one => /^#[0-9a-f]{6}$/i.test(one))) return color
  const lightest = luminance(channels(RICE.paper))
  // How far the grey lies from rice paper (0) to rice ink (1), by luminance. "#4A463E" has about
  // 70.3 between 230.3 and 19.2, a share of 0.758. Between the night theme's paper and ink that
  // share gives "#BBB5A7", so dark washes turn light on dark paper.
  const share = (lightest - luminance(channels(color))) / (lightest - luminance(channels(RICE.ink)))
  // A colour as light as the rice paper, or lighter, is a light and not a shade of ink, so it
  // stays as it is. Colours not written as six hex digits were already returned, since their
  // channels cannot be read.
  if (share < 0.03) return color
  const to = channels(ink)
  const mixed = channels(paper).map((from, i) => clamp(Math.round(lerp(from, to[i], clamp(share))), 0, 255))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`.toUpperCase()
}

/** The long threads that are seen in handmade paper. */
function fibres() {
  // Fixed seeds keep the threads in the same places whenever the paper is painted again, for
  // instance after a change of size. Five numbers are drawn for each thread, in this order.
  const random = seeded("fibres")
  return Array.from({ length: 170 }, (_, i) => {
    const [x, y] = [W * random(), H * random()]
    const [length, bend, fall] = [40 + 150 * random(), 9 * (random() - 0.5), 8 * (random() - 0.5)]
    return (
      <path
        key={i}
        d={`M${fixed(x)} ${fixed(y)}q${fixed(length / 2)} ${fixed(bend)} ${fixed(length)} ${fixed(fall)}`}
      />
    )
  })
}

/** A little larger than the picture, so that no rounding leaves a seam. */
const Paper = still(
  (_: { k: string; color: string }) => ({ x: -4, y: -4, width: W + 8, height: H + 8 }),
  ({ k, color }) => {
    // On dark paper, with a luminance up to 128, grain, blotches, threads and vignette are cut to
    // about a third, as they would stand out far more than on light paper. A colour that is not
    // six hex digits counts as light.
    const strength = /^#[0-9a-f]{6}$/i.test(color) && luminance(channels(color)) <= 128 ? 0.35 : 1
    // The last row of a colour matrix, which yields the opacity. Noise averages 0.5 in each
    // channel, so the grain lies around 0.3 * 3 * 0.5 - 0.34 = 0.11, and the blotches, from two
    // channels, around 0.12. The negative offset leaves bare paper where the noise is low.
    const grain = `${0.3 * strength} ${0.3 * strength} ${0.3 * strength} 0 ${-0.34 * strength}`
    const blotches = `${0.5 * strength} ${0.5 * strength} 0 0 ${-0.38 * strength}`
    return (
      <>
        <filter id={`${k}paper`} filterUnits="userSpaceOnUse" x={-4} y={-4} width={W + 8} height={H + 8}>
          <feTurbulence type="fractalNoise" baseFrequency={0.85} numOctaves={2} seed={7} />
          <feColorMatrix values={`0 0 0 0 0.36 0 0 0 0 0.31 0 0 0 0 0.23 ${grain}`} result="grain" />
          <feTurbulence type="fractalNoise" baseFrequency="0.003 0.004" numOctaves={3} seed={3} />
          <feColorMatrix values={`0 0 0 0 0.5 0 0 0 0 0.42 0 0 0 0 0.3 ${blotches}`} result="blotches" />
          <feMerge>
            <feMergeNode in="blotches" />
            <feMergeNode in="grain" />
          </feMerge>
        </filter>
        <radialGradient id={`${k}vignette`} r={0.75}>
          {stops([
            [0.55, "#7A6A50", 0],
            [1, "#5E4F38", 0.32],
          ])}
        </radialGradient>
        <rect x={-4} y={-4} width={W + 8} height={H + 8} fill={color} />
        <rect x={-4} y={-4} width={W + 8} height={H + 8} filter={`url(#${k}paper)`} />
        <g fill="none" stroke="#A99F8E" strokeWidth={1.2} opacity={0.3 * strength}>
          {fibres()}
        </g>
        <rect x={-4} y={-4} width={W + 8} height={H + 8} fill={`url(#${k}vignette)`} opacity={strength} />
      </>
    )
  },
)

type Stop = [offset: number, color: string, opacity: number]

/**
 * The offset serves as the key, so one list must not hold the same offset twice.
 */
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

/**
 * Has to come before whatever refers to it: the canvas collects definitions as it walks the tree,
 * and a reference is looked up at once. The pieces painted ahead are walked with an empty
 * collection, which is why `next` brings its own Definitions.
 */
function Definitions({ k, c }: { k: string; c: Pal }) {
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
}

/** Beside the columns of the inscribed poem, or below its lines. */
function InscribedAuthor({ c, lines, author }: { c: Pal; lines: string[][]; author: string }) {
  const end = inscribedPlaces(lines).flat().at(-1) as Place
  // Across, the author is moved left by half its width at size 30, so it ends at 1840 like the
  // lines above it. In columns it takes the place after the last one: for two columns x is 1800 -
  // 124 + 2 = 1678.
  const place = isAcross(lines)
    ? { x: 1840 - 15 * emsOf(author), y: end.y + 52 }
    : { x: 1800 - 62 * lines.length + 2, y: end.y }
  return (
    <g fill={c.muted} stroke={c.paper} strokeWidth={5} strokeOpacity={0.4} paintOrder="stroke" fontSize={30}>
      {hasWords(author) && !isAcross(lines) ? (
        <Downwards text={author} x={place.x} top={84} size={30} />
      ) : (
        <text {...place}>{author}</text>
      )}
    </g>
  )
}

// Pieces of the paintings

/** How large a painting has grown when it has been seen for `t` seconds. */
const pushIn = (t: number) => 1 + 0.05 * seg(t, 0, 3.75)

/**
 * Scales around the given point: it is moved to the origin, enlarged and moved back, so the focus
 * stays put while the picture grows around it.
 */
const enlarged = ([x, y]: Point, by: number) => `translate(${x} ${y}) scale(${by.toFixed(4)}) translate(${-x} ${-y})`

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

/**
 * Includes both ends of the curve. `count` must be at least 2, or the division by `count - 1` has
 * nothing to divide by.
 */
const along = (count: number, pointAt: (u: number) => Point) =>
  Array.from({ length: count }, (_, i) => pointAt(i / (count - 1)))

/** The outline of a brush stroke whose width changes evenly from one end to the other. */
function taper(points: Point[], w0: number, w1: number): string {
  const last = points.length - 1
  const left: string[] = []
  const right: string[] = []
  points.forEach(([x, y], i) => {
    // The direction at a point is taken from its two neighbours, which smooths the edges at bends.
    // At either end the point stands in for its missing neighbour.
    const [from, to] = [points[Math.max(0, i - 1)], points[Math.min(last, i + 1)]]
    const [dx, dy] = [to[0] - from[0], to[1] - from[1]]
    // Half the width at this point, divided by the length of the direction, so that multiplying by
    // `dx` and `dy` gives the offset to the side. The 1 prevents a division by zero where
    // neighbouring points coincide.
    const reach = lerp(w0, w1, i / last) / 2 / (Math.hypot(dx, dy) || 1)
    left.push(`${(x - dy * reach).toFixed(1)} ${(y + dx * reach).toFixed(1)}`)
    right.push(`${(x + dy * reach).toFixed(1)} ${(y - dx * reach).toFixed(1)}`)
  })
  return `M${[...left, ...right.reverse()].join("L")}Z`
}

/**
 * `w` is half the width of the foot: a peak reaches from x - w to x + w, and `h` is its height
 * over the foot line before noise is added.
 */
type Peak = { x: number; h: number; w: number }
type MountainsProps = {
  /**
   * Names the gradient and also tells one range from another in the kept bitmaps. `peaks` is an
   * array and `base` a function, and neither enters the key, so two ranges with different shapes
   * must differ in `id`, `seed` or another plain value.
   */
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

function mountainsBox({ peaks, base }: MountainsProps): Box {
  const feet = peaks.flatMap(({ x, w }) => [base(x - w), base(x), base(x + w)])
  const x = Math.max(-20, Math.min(...peaks.map(({ x, w }) => x - w)) - 20)
  // Noise may lift a crest above `h`. The three strengths in the drawing add up to 0.29, which the
  // factor 1.3 covers for noise between -1 and 1. The box is also held to 20 units around the
  // picture, so wide ranges do not take memory for what is cropped.
  const y = Math.max(-20, Math.min(...feet) - 1.3 * Math.max(...peaks.map(({ h }) => h)) - 20)
  const right = Math.min(W + 20, Math.max(...peaks.map(({ x, w }) => x + w)) + 20)
  return { x, y, width: right - x, height: Math.min(H + 20, Math.max(...feet) + 60) - y }
}

/** Every peak is dark at its crest and lost in mist at its foot; with snow it is the other way round. */
const Mountains = still(mountainsBox, props => {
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
    <g filter={`url(#${k}${blur ? "farblur" : "rough"})`} fill="none" strokeLinecap="round" strokeLinejoin="round">
      <linearGradient id={`${k}${id}`} x2={0} y2={1}>
        {stops(wash)}
      </linearGradient>
      {peaks.map(({ x: px, h, w }, j) => {
        const outlinePoints: Point[] = []
        const ridge: Point[] = []
        for (let x = px - w; x <= px + w; x += 8) {
          // A rounded hump: 1 at the peak, 0 at both feet. The power slightly above 1 makes the
          // slopes a little steeper than a plain cosine.
          const shape = Math.cos((clamp(Math.abs(x - px) / w) * Math.PI) / 2) ** 1.15
          const detail = 0.2 * noise(0.0075 * x, 3.1 * j) + 0.07 * noise(0.028 * x, 7.7 * j) + 0.02 * noise(0.09 * x, j)
          // The noise is weighted with the root of the shape, so it fades towards the feet and the
          // outline meets the foot line without a step. The Math.max keeps a deep dip from falling
          // below that line.
          const point: Point = [x, base(x) - h * Math.max(0, shape + detail * Math.sqrt(shape))]
          outlinePoints.push(point)
          if (shape > 0.2) ridge.push(point)
        }
        // Strokes and moss sit only on the upper part, where the shape exceeds 0.2; lower down the
        // wash dissolves and they would float in mist. One generator serves all peaks in turn, so
        // changing `texture` redraws the peaks that follow as well.
        const onRidge = () => ridge[Math.floor(random() * ridge.length)] ?? outlinePoints[0]
        const strokes = Array.from({ length: texture }, (_, i) => {
          const [sx, sy] = onRidge()
          // Strokes run down the side they stand on: to the left of the peak they lean left, to
          // the right they lean right.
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
            {outline > 0 && <path d={line} stroke={color} strokeWidth={outline} opacity={Math.min(1, 1.15 * alpha)} />}
            <g stroke={color}>{strokes}</g>
          </g>
        )
      })}
    </g>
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
  /**
   * Units per second; a negative value drifts to the left.
   */
  speed: number
  alpha: number
  color: string
}

/**
 * Only the group around the band knows the time. The band gets neither `t` nor `speed`, so its key
 * stays the same from frame to frame, and a heavily blurred shape is painted once and then merely
 * moved.
 */
const Mist = ({ t, speed, ...band }: MistProps) => (
  <g transform={`translate(${speed * t} 0)`}>
    <MistBand {...band} />
  </g>
)

/**
 * The margin of 75 holds three deviations of the mist's blur, 3 * 24 = 72. With a narrower box the
 * haze would end in a visible edge.
 */
const MistBand = still(
  ({ y, x0, w, h }: Omit<MistProps, "t" | "speed">) => ({
    x: x0 - w - 75,
    y: y - h - 75,
    width: 2 * w + 150,
    height: 2 * h + 150,
    isSoft: true,
  }),
  ({ k, y, x0, w, h, alpha, color }) => (
    <ellipse cx={x0} cy={y} rx={w} ry={h} fill={color} opacity={alpha} filter={`url(#${k}mist)`} />
  ),
)

type Art = { k: string; t: number; c: Pal }

const Sky = still(
  ({ height }: { wash: string; height: number }) => ({ x: 0, y: 0, width: W, height }),
  ({ wash, height }) => <rect width={W} height={height} fill={`url(#${wash})`} />,
)

// The moonlit pine. Its time is 0 when the painting begins.

const TRUNK: Point[] = [
  [330, 1110],
  [250, 860],
  [480, 650],
  [590, 360],
]
const trunkAt = (u: number) => bez(TRUNK, u)
/**
 * `u` is the place on the trunk where the branch springs. Computing its start from the trunk's
 * curve keeps the two joined when the trunk is reshaped.
 */
const BRANCHES = [
  { u: 0.62, control: [700, 470], end: [930, 425], width: 17 },
  { u: 0.99, control: [700, 330], end: [835, 292], width: 13 },
  { u: 0.8, control: [430, 445], end: [285, 470], width: 13 },
  { u: 0.45, control: [620, 650], end: [800, 612], width: 14 },
].map(({ u, control, end, width }) => ({ line: [trunkAt(u), control, end] as Point[], width }))
/**
 * Each row gives a branch, the place along it and the size of a needle cluster; the last cluster
 * crowns the trunk. Needles refers to clusters by index and counts random numbers by it, so a new
 * row in between redraws the clusters after it.
 */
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

/** `sky` is what shines behind the ranges: the moon, if nothing else is given. */
function Moon({ k, t, c, sky = <MoonDisc k={k} /> }: Art & { sky?: ReactNode }) {
  const { g } = c
  // The strands follow the middle of the stream and fan out downwards: the outermost ones lie 27 *
  // 0.3 = 8.1 units from the middle at the top and 35.1 at the bottom. A dash offset that falls
  // with time makes the dashes run downstream.
  const band = along(30, u => bez(STREAM, u))
  const mist = { k, t, color: c.paper }
  return (
    <>
      {sky}
      <g transform={`translate(${9 * t} 0)`}>
        <Cloud k={k} color={g("#6C685F")} />
      </g>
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
      <Brook k={k} color={g("#5E5A52")} light={c.paper} />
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

/**
 * The halo reaches 160 units above the picture. The box starts at 0, so that part is never
 * painted.
 */
const MoonDisc = still(
  (_: { k: string }) => ({ x: MOON.x - 460, y: 0, width: 920, height: MOON.y + 460 }),
  ({ k }) => (
    <>
      <circle cx={MOON.x} cy={MOON.y} r={460} fill={`url(#${k}moonhalo)`} />
      <circle cx={MOON.x} cy={MOON.y} r={MOON.r} fill="#F8F3E7" />
    </>
  ),
)

const Cloud = still(
  (_: { k: string; color: string }) => ({ x: MOON.x - 300, y: MOON.y, width: 640, height: 120 }),
  ({ k, color }) => (
    <path
      d={`M${MOON.x - 260} ${MOON.y + 70}Q${MOON.x - 120} ${MOON.y + 44} ${MOON.x + 40} ${MOON.y + 64}T${MOON.x + 300} ${MOON.y + 72}`}
      fill="none"
      stroke={color}
      strokeWidth={14}
      strokeLinecap="round"
      opacity={0.22}
      filter={`url(#${k}gsoft)`}
    />
  ),
)

/** The water under the strands that flow: bright in the middle, dark along its banks. */
const Brook = still(
  (_: { k: string; color: string; light: string }) => ({ x: 740, y: 860, width: 400, height: 260 }),
  ({ k, color, light }) => {
    const water = along(30, u => bez(STREAM, u))
    return (
      <g filter={`url(#${k}rough)`}>
        <path d={taper(water, 30, 150)} fill={color} opacity={0.34} />
        <path d={taper(water, 16, 112)} fill={light} opacity={0.8} />
      </g>
    )
  },
)

const Rocks = still(
  (_: { k: string; c: Pal }) => ({ x: 350, y: 780, width: W - 330, height: H - 760 }),
  ({ k, c }) => {
    const noise = noise2d("rocks")
    const random = seeded("rocks")
    return (
      <g filter={`url(#${k}rough)`} fill="none" stroke={c.ink} strokeLinecap="round">
        {ROCKS.map(({ x, y, r }, i) => {
          const points = Array.from({ length: 28 }, (_, j): Point => {
            // Angles from pi to twice pi are the upper half of a circle, as y grows downwards. The
            // outline is thus an arch that opens at the bottom, where its wash fades out.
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
                // Picks among the points 5 to 22 of 28, which keeps the strokes away from the two
                // ends of the arch. The next line moves the start inwards, so that strokes lie on
                // the rock and not on its contour.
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
    )
  },
)

/**
 * The wood stands still and each cluster turns by up to 1.1 degrees around its own point on the
 * branch. The phase of 0.9 per cluster keeps them from swaying in step, and since only the
 * transform changes, no needles are painted anew.
 */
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

const Needles = still(
  ({ index }: { k: string; c: Pal; index: number }) => {
    const {
      point: [x, y],
      R,
    } = CLUSTERS[index]
    return { x: x - 1.7 * R, y: y - 1.4 * R, width: 3.4 * R, height: 2 * R }
  },
  ({ k, c, index }) => {
    const {
      point: [x, y],
      R,
    } = CLUSTERS[index]
    // One generator draws all clusters in turn, three values for each of 17 needles.
    const random = seeded("needles")
    // The third cluster, for instance, throws away 102 values. This number has to follow the draws
    // below: were a needle to use a fourth one, neighbouring clusters would begin to share
    // needles.
    for (let skipped = 0; skipped < index * 17 * 3; skipped++) random()
    return (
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
            // Spreads the needles over the top in a fan from 0.32 above the left horizontal to
            // 0.32 above the right one, each off by up to 0.04 radians.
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
    )
  },
)

const PineWood = still(
  (_: { k: string; c: Pal }) => ({ x: 240, y: 240, width: 740, height: H - 220 }),
  ({ k, c }) => (
    <>
      <g filter={`url(#${k}rough)`}>
        <path d={taper(along(40, trunkAt), 60, 18)} fill={c.ink} opacity={0.92} />
        <g fill="none" stroke={c.paper}>
          <path d={pathOf(along(40, trunkAt).map(([x, y]): Point => [x + 6, y]))} strokeWidth={4} opacity={0.16} />
          {Array.from({ length: 18 }, (_, i) => {
            // Knots from 0.05 to 0.9 along the trunk, alternately left and right of its middle, so
            // none sits at the bare ends.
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
    </>
  ),
)
// end of kit

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Collects strings at any depth. Null and undefined become an empty object, and numbers and
 * booleans have no values to list, so they add nothing.
 */
const textsIn = (value: unknown): string[] =>
  typeof value === "string" ? [value] : Object.values(value ?? {}).flatMap(textsIn)

/** Frequent in other languages that are written with Latin letters, and hardly ever English. */
const ELSEWHERE = new Set(
  `le la les des du et une est dans pour sur der die das und ist ein eine den von mit für auf nicht el los las del que es
una con por para il che di della sono per o os da uma não em het een van zijn dit och att som av är`.split(/\s/),
)
const ENGLISH = new Set(
  "the and of to is are a in it for with was on that we you our your at by from how what".split(" "),
)

/**
 * What a template says of its own is Chinese, English, or left out, as `language` says or as most of what the scene
 * shows and speaks. A Japanese or Korean text holds Han characters too.
 */
function languageOf({ params, sentences }: SceneInput): "zh" | "en" | "other" {
  if (params.language === "zh" || params.language === "en") return params.language
  // Option values such as "river" or "rice" are filtered out, because they would count as Latin
  // words in a scene that is otherwise Chinese.
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  // Latin is counted by words but Han by characters, and kana or Hangul weigh five each. Ten Han
  // characters with six kana make 30 against 10, so a Japanese text is not taken for Chinese. With
  // no text at all, 0 >= 0 makes the answer Chinese.
  const latin = count(/\p{sc=Latn}+/gu)
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  if (han >= latin + others + syllables) return "zh"
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // Accented letters count as a sign of another language besides the listed words. A tie with the
  // English words, such as none on either side, is decided for English.
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

/**
 * The language is settled once here, and the returned function just picks from it. With two
 * arguments, any other language gets the empty text.
 */
function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}

/** Letters, digits and blanks: three take the place of one Han character, for which the limits are made. */
const NARROW = /[ -\u052f\u1e00-\u1fff\u2019]/

/** The trimmed text within its limit, ending after a whole word; the fallback when there is none. */
function clipped(value: unknown, length: number, fallback: string): string {
  // A year is often given as a number.
  const text = typeof value === "string" || Number.isFinite(value) ? String(value).trim() : ""
  let kept = ""
  let thirds = 0
  for (const character of text) {
    thirds += NARROW.test(character) ? 1 : 3
    // The count keeps growing after the limit is passed, so nothing further along can slip in. A
    // limit of 4 allows 12 thirds: four Han characters, or twelve letters and blanks.
    if (thirds <= 3 * length) kept += character
  }
  if (kept === text || !NARROW.test(kept.slice(-1))) return kept || fallback
  // Tells whether the cut fell inside a word. With a limit of 4, "Fishing alone" is first cut to
  // "Fishing alon"; the next character is a letter, so the broken word goes and "Fishing…" is
  // left. A single long word has nothing in front of it and is kept as cut.
  const isInWord = /^[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]/u.test(text.slice(kept.length))
  const words = (isInWord && kept.replace(/[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}\d'’]+$/u, "")) || kept
  return `${words.replace(/[\s,.:;-]+$/, "")}…`
}
// end of kit

// kit kit/ink.tsx
/** How far a stretch that starts at `a` and lasts `d` seconds has come at t. */
const seg = (t: number, a: number, d: number) => clamp((t - a) / d)

const FONT =
  '"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", "LXGW WenKai", serif, "Noto Serif CJK SC"'
const SEAL_FONT = '"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", "LXGW WenKai", serif, "Noto Serif CJK SC"'

/** Font size and places of the characters on a seal of 100 by 100, by their number. */
const SEAL_TEXT: { size: number; places: [x: number, y: number][] }[] = [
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

/** Texts with letters side by side are set as words, not character by character. */
const hasWords = (text: string) => /[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}]{2}/u.test(text)

/**
 * Widths are asked for many times in each frame, for the same few texts. They are kept by text
 * alone, which suffices because measuring uses one font at one size and gives ems.
 */
const WIDTHS = new Map<string, number>()

/** In the brush's font; a guess where nothing can be measured. */
function emsOf(text: string): number {
  if (!WIDTHS.has(text)) {
    const context = typeof OffscreenCanvas === "undefined" ? null : newLayer(1, 1)
    if (context) context.font = `700 100px ${FONT}`
    WIDTHS.set(text, context ? context.measureText(text).width / 100 : 0.62 * text.length)
  }
  return WIDTHS.get(text) as number
}

/** What stands on a seal of 100 by 100, and where. */
function sealText(label: string) {
  if (!hasWords(label) && [...label].length <= 4) {
    // One character takes the first layout, two the second, and three or four share the third,
    // whose right column fills first. The label must not be empty, which holds here because a
    // signature is drawn only when there is one.
    const { size, places } = SEAL_TEXT[Math.min([...label].length, 3) - 1]
    return { size, pieces: [...label].map((text, i) => ({ text, x: places[i][0], y: places[i][1] })) }
  }
  const words = label.split(/\s+/)
  // Words are stacked and must fit both in height and in width. Two words are at most 34 in size,
  // with baselines at about -7 and 30; the added 0.34 shifts a baseline down so that the letters
  // look centred on their line.
  const size = Math.min(44, 68 / words.length, 74 / Math.max(...words.map(emsOf)))
  return {
    size,
    pieces: words.map((text, i) => ({ text, x: 0, y: size * (1.1 * (i - (words.length - 1) / 2) + 0.34) })),
  }
}

// Painting. The picture is written as SVG, which browsers without a graphics card draw too slowly for smooth play: it
// is painted on one canvas instead, and what no frame changes is painted once and kept.

type Props = Record<string, any>
type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D
type Box = {
  x: number
  y: number
  width: number
  height: number
  /** Moved by whole pixels, which nobody sees in mist and which is much faster. */
  isSoft?: boolean
  /** Other in most frames, so that only the last one is kept, and painted at a third of its size. */
  isFluid?: boolean
}
/** A component that draws the same for the same texts and numbers, all of it within its box. */
type Still = ((props: any) => ReactNode) & { box: (props: any) => Box }
/**
 * `x` and `y` are in the picture's units, `scale` is pixels per unit. The bitmap can therefore be
 * placed under whatever transform is in force later.
 */
type Bitmap = { image: OffscreenCanvas; x: number; y: number; scale: number; isSoft?: boolean }

type Brush = {
  context: Context
  /** Where the picture's units lie on the canvas. */
  view: { left: number; top: number; scale: number }
  /** What shapes take over from the groups around them. */
  style: Props
  /** Gradients, filters and masks by their ids. */
  named: Map<string, Props>
  memory: Memory
}

type Memory = {
  /**
   * Holds the colours and the pixel size of the canvas. Bitmaps are made for both, so a change of
   * either starts a new memory.
   */
  look: string
  /** How many still pieces were painted. */
  count: number
  stills: Map<unknown, Map<string, Bitmap>>
  layers: Map<string, OffscreenCanvas>
  shifts: Map<string, Shifts>
}
/**
 * Keyed by the canvas element itself, so the bitmaps outlive single renders but can be collected
 * together with the canvas.
 */
const memories = new WeakMap<HTMLCanvasElement, Memory>()

/**
 * Hangs the box on the drawing function and returns that same function. It thus remains an
 * ordinary component where SVG is used, while the canvas recognises it by its `box`.
 */
function still<P>(box: (props: P) => Box, draw: (props: P) => ReactNode) {
  return Object.assign(draw, { box })
}

type CanvasProps = {
  input: SceneInput
  /** The picture's own size. In frames of another shape it is cropped, or lies whole on the ground. */
  size: [width: number, height: number]
  isWhole?: boolean
  /** Colours: what was painted with others is painted anew. */
  look: string
  ground: ReactNode
  /** How much of the picture is seen on the ground. */
  shown: number
  /** What later frames will show: painted ahead, piece by piece. */
  next?: ReactNode
  children: ReactNode
}

function Canvas({ input, size, isWhole, look, ground, shown, next, children }: CanvasProps) {
  const { width, height } = input
  // These hide the kit's constants of the same names: inside this function W and H are the size
  // that was passed in.
  const [W, H] = size
  const place = { position: "absolute", left: 0, top: 0, width, height } as const
  const fitted = (fit: string, node: ReactNode) => (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio={`xMidYMid ${fit}`} style={place}>
      {node}
    </svg>
  )
  // Without OffscreenCanvas nothing can be kept as a bitmap, so the same tree goes to React as
  // plain SVG. Components must therefore be valid in both ways of drawing; `next` plays no part
  // here.
  if (typeof OffscreenCanvas === "undefined") {
    return (
      <>
        {fitted("slice", ground)}
        {fitted(
          isWhole ? "meet" : "slice",
          <svg width={W} height={H} opacity={shown}>
            {children}
          </svg>,
        )}
      </>
    )
  }

  // This function is new in each render, and React calls a ref whose function has changed again,
  // first the old one with null and then the new one with the canvas. That call is what paints a
  // frame; with a memoised function the picture would stand still.
  const draw = (canvas: HTMLCanvasElement | null) => {
    const context = canvas?.getContext("2d")
    if (!canvas || !context) return
    const full = `${look} ${canvas.width} ${canvas.height}`
    const known = memories.get(canvas)
    const memory =
      known?.look === full ? known : { look: full, count: 0, stills: new Map(), layers: new Map(), shifts: new Map() }
    memories.set(canvas, memory)

    // Besides making a brush, this sets the context's transform, so a brush must be made right
    // before it is used. The scale contains the device's pixel ratio, as the canvas is wider in
    // pixels than in layout units.
    const brush = (ratio: number, opacity = 1): Brush => {
      const scale = ratio * (canvas.width / width)
      const view = { left: (canvas.width - W * scale) / 2, top: (canvas.height - H * scale) / 2, scale }
      context.setTransform(scale, 0, 0, scale, view.left, view.top)
      return { context, view, style: { opacity }, named: new Map(), memory }
    }
    const { count } = memory
    // For a picture of 1920 by 1080 in a frame of 1080 by 1920, covering needs a scale of 1.78 and
    // lying whole 0.5625. The ground always covers; nothing clears the old frame, so it has to
    // fill the canvas.
    const cover = Math.max(width / W, height / H)
    const fit = isWhole ? Math.min(width / W, height / H) : cover
    context.globalCompositeOperation = "source-over"
    paint(brush(cover), ground)
    const picture = brush(fit)
    // Mist, snow and mountains reach beyond the picture. The clip cuts them at its edge, which
    // matters when it lies whole on a larger ground.
    context.save()
    context.beginPath()
    context.rect(0, 0, W, H)
    context.clip()
    paint(picture, children)
    context.restore()
    if (shown < 1) paint(brush(cover, 1 - shown), ground)
    // One new piece is enough work for a frame.
    if (memory.count === count) prepare(brush(fit), next)
  }
  return (
    <canvas
      ref={draw}
      lang="zh-CN"
      width={Math.round(width * devicePixelRatio)}
      height={Math.round(height * devicePixelRatio)}
      style={place}
    />
  )
}

/**
 * Walks the element tree without React. Components are called as plain functions, so those inside
 * a Canvas cannot use hooks. An element with an `id` is taken for a definition and stored, not
 * painted; strings, false and null draw nothing here, and a text's own string is read later by
 * paintOutline.
 */
function paint(brush: Brush, node: ReactNode): void {
  if (Array.isArray(node)) for (const child of node) paint(brush, child)
  if (!isValidElement<Props>(node)) return
  const { type, props } = node
  if (isStill(type)) paintStill(brush, type, props)
  else if (typeof type === "function") paint(brush, (type as (props: Props) => ReactNode)(props))
  else if (props.id) brush.named.set(props.id, { type, ...props })
  else if (typeof type !== "string" || type === "defs") paint(brush, props.children)
  else if (props.mask) paintMasked(brush, props)
  else paintShape(brush, type, props)
}

const isStill = (type: unknown): type is Still => typeof type === "function" && "box" in type

/** Paints the first still piece that is missing, and tells whether there was one. */
function prepare(brush: Brush, node: ReactNode): boolean {
  // `some` stops at the first piece that had to be painted, which limits the work to one piece.
  // Transforms on the way down are ignored, because a bitmap depends on the view's scale and not
  // on where it is placed.
  if (Array.isArray(node)) return node.some(child => prepare(brush, child))
  if (!isValidElement<Props>(node)) return false
  const { type, props } = node
  if (isStill(type)) return !bitmapOf(brush, type, props).isKnown
  if (typeof type === "function") return prepare(brush, (type as (props: Props) => ReactNode)(props))
  if (props.id) brush.named.set(props.id, { type, ...props })
  return !props.id && prepare(brush, props.children)
}

function paintStill(brush: Brush, type: Still, props: Props) {
  const { context, style } = brush
  const { image, x, y, scale, isSoft } = bitmapOf(brush, type, props)
  const place = context
    .getTransform()
    .translate(x, y)
    .scale(1 / scale)
  // A bitmap laid between pixels is blurred a little. Positions within 0.01 of a whole pixel are
  // rounded, which removes mere arithmetic noise; soft pieces are rounded in any case.
  const whole = (value: number) => (isSoft || Math.abs(value - Math.round(value)) < 0.01 ? Math.round(value) : value)
  const isUpright = Math.abs(place.a - 1) < 1e-4 && Math.abs(place.d - 1) < 1e-4 && !place.b
  context.save()
  // Where the bitmap is neither scaled nor turned, its pixels are copied one to one. The view's
  // own scale is already in them, so the transform here is reduced to a shift.
  if (isUpright) context.setTransform(1, 0, 0, 1, whole(place.e), whole(place.f))
  else {
    context.setTransform(place)
    // Only what shrinks needs more than its nearest pixels, which costs much.
    context.imageSmoothingQuality = Math.hypot(place.a, place.b) < 0.9 ? "medium" : "low"
  }
  context.globalAlpha = style.opacity ?? 1
  context.drawImage(image, 0, 0)
  context.restore()
}

function bitmapOf(brush: Brush, type: Still, props: Props): Bitmap & { isKnown: boolean } {
  const { memory, view } = brush
  const pieces = memory.stills.get(type) ?? new Map<string, Bitmap>()
  memory.stills.set(type, pieces)
  // Plain values make up the key; objects and functions are left out. A still whose drawing
  // depends on something inside an object needs a string or number beside it that changes along
  // with it, or the first bitmap is shown for both.
  const key = Object.values(props)
    .filter(value => typeof value !== "object" && typeof value !== "function")
    .join()
  const known = pieces.get(key)
  if (known) return { ...known, isKnown: true }

  const box = type.box(props)
  const share = box.isFluid ? 1 / 3 : 1
  const [left, top, scale] = [view.left * share, view.top * share, view.scale * share]
  // The box is widened to whole pixels, and the layer's origin falls on one, so that the copy can
  // land exactly on the grid. At scale 2 and no offset, a box from 10.3 starts at pixel 20 and is
  // stored with x = 10.
  const x = Math.floor(left + box.x * scale)
  const y = Math.floor(top + box.y * scale)
  const right = Math.ceil(left + (box.x + box.width) * scale)
  const bottom = Math.ceil(top + (box.y + box.height) * scale)
  const context = newLayer(right - x, bottom - y)
  context.setTransform(scale, 0, 0, scale, left - x, top - y)
  // The empty style cuts the piece off from the groups around it: font, fill and stroke must be
  // set within the still itself. Opacity from outside is applied when the bitmap is placed.
  paint({ ...brush, context, style: {} }, type(props))
  const bitmap = { image: context.canvas, x: (x - left) / scale, y: (y - top) / scale, scale, isSoft: box.isSoft }
  if (box.isFluid) pieces.clear()
  else memory.count++
  pieces.set(key, bitmap)
  return { ...bitmap, isKnown: false }
}

function newLayer(width: number, height: number, willReadFrequently = false) {
  // At least one pixel each way, because drawing a canvas without pixels throws an error.
  const canvas = new OffscreenCanvas(Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height)))
  return canvas.getContext("2d", { willReadFrequently }) as OffscreenCanvasRenderingContext2D
}

/** An empty layer that frames have in common: a new one costs as much as its first painting. */
function layerOf({ layers }: Memory, name: string, width: number, height: number) {
  const known = layers.get(name)
  const [w, h] = [Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height))]
  const context = known?.width === w && known.height === h ? known.getContext("2d") : newLayer(w, h)
  const layer = context as OffscreenCanvasRenderingContext2D
  layers.set(name, layer.canvas)
  // The last user may have left an enlarged transform, full cutting mode and smoothing turned off,
  // as the masks do. The transform is reset before clearing, or only part of the layer would be
  // emptied.
  layer.resetTransform()
  layer.globalCompositeOperation = "source-over"
  layer.globalAlpha = 1
  layer.imageSmoothingEnabled = true
  layer.clearRect(0, 0, w, h)
  return layer
}

/** All masks are soft, so they are painted at a quarter of their size, smoothed to a half, and then only enlarged. */
function paintMasked(brush: Brush, props: Props) {
  const { context, memory, named, style } = brush
  const mask = named.get(nameIn(props.mask)) as Props
  // Only scale and shift are read, so a masked group must not lie inside a rotation.
  const { a, d, e, f } = context.getTransform()
  const left = Math.max(0, Math.floor(e + a * mask.x))
  const top = Math.max(0, Math.floor(f + d * mask.y))
  const width = Math.min(context.canvas.width, Math.ceil(e + a * (mask.x + mask.width))) - left
  const height = Math.min(context.canvas.height, Math.ceil(f + d * (mask.y + mask.height))) - top
  if (width <= 0 || height <= 0) return
  const painted = (name: string, share: number, node: ReactNode, style: Props) => {
    const layer = layerOf(memory, name, width * share, height * share)
    layer.setTransform(a * share, 0, 0, d * share, (e - left) * share, (f - top) * share)
    paint({ ...brush, context: layer, style }, node)
    return layer
  }
  // The picture, the mask's shapes and their inverse live in three layers at the same time, hence
  // three names. The shapes are used by their opacity and not by their brightness; they are drawn
  // in white so that an SVG mask gives the same result.
  const picture = painted(mask.id, 1, props.children, style)
  const shape = painted(`${mask.id} shape`, 0.25, mask.children, {})
  // Taking away what lies outside is several times faster than keeping what lies inside.
  const outside = layerOf(memory, `${mask.id} outside`, width / 2, height / 2)
  // Starts fully opaque and has the shapes cut out of it, which leaves the inverse. Where the mask
  // is at 0.7, 0.3 remains here, and cutting that from the picture leaves 0.7 of it.
  outside.fillRect(0, 0, outside.canvas.width, outside.canvas.height)
  outside.globalCompositeOperation = "destination-out"
  outside.scale(2, 2)
  outside.drawImage(shape.canvas, 0, 0)
  picture.setTransform(2, 0, 0, 2, 0, 0)
  picture.globalAlpha = 1
  picture.globalCompositeOperation = "destination-out"
  // The inverse was smoothed when it grew from a quarter to a half of the size. The last doubling
  // copies pixels, which a soft edge hides.
  picture.imageSmoothingEnabled = false
  picture.drawImage(outside.canvas, 0, 0)
  context.save()
  context.resetTransform()
  context.globalAlpha = 1
  context.drawImage(picture.canvas, left, top)
  context.restore()
}

/**
 * Drops the five characters of "url(#" and the closing bracket.
 */
const nameIn = (reference: string) => reference.slice(5, -1)

function paintShape(brush: Brush, type: string, props: Props) {
  const { context, style } = brush
  context.save()
  // Transforms apply from left to right, as in SVG. Only translate, scale and rotate may be used,
  // since the last branch takes whatever remains as a rotation in degrees around an optional
  // centre. A single number in scale holds for both directions.
  for (const [, name, list] of (props.transform ?? "").matchAll(/(\w+)\(([^)]+)\)/g)) {
    const [a, b = name === "scale" ? a : 0, c = 0] = list.split(/[ ,]+/).map(Number)
    if (name === "translate") context.translate(a, b)
    else if (name === "scale") context.scale(a, b)
    else {
      context.translate(b, c)
      context.rotate((a * Math.PI) / 180)
      context.translate(-b, -c)
    }
  }
  // Opacity is multiplied down to the single shapes: 0.4 in a group of 0.5 gives 0.2. Overlapping
  // shapes in such a group therefore show through one another, unless a filter paints the group as
  // one layer first.
  const opacity = (style.opacity ?? 1) * (props.opacity ?? 1)
  if (props.filter) {
    // The shapes inside are painted at full strength, and the finished layer gets the opacity
    // once. Passing it on as well would apply it twice.
    const inner = { ...brush, style: { ...style, opacity: 1 } }
    paintFiltered(inner, opacity, brush.named.get(nameIn(props.filter)) as Props, type, props)
  } else if (type === "g") paint({ ...brush, style: { ...style, ...props, opacity } }, props.children)
  else if (opacity > 0) paintOutline(brush, type, props, { ...style, ...props, opacity })
  context.restore()
}

function paintOutline({ context, named }: Brush, type: string, props: Props, style: Props) {
  const { fill = "#000000", stroke = "none", strokeWidth = 1 } = style
  context.globalAlpha = style.opacity
  context.lineWidth = strokeWidth
  context.lineCap = style.strokeLinecap ?? "butt"
  context.lineJoin = style.strokeLinejoin ?? "miter"
  context.strokeStyle = style.strokeOpacity ? withOpacity(stroke, style.strokeOpacity) : stroke
  if (type === "text") {
    const text = [props.children].flat().join("")
    const { x = 0, y = 0 } = props
    const { fontSize } = style
    context.font = `${style.fontStyle ?? ""} ${style.fontWeight ?? 400} ${fontSize}px ${style.fontFamily}`
    context.textAlign = style.textAnchor === "middle" ? "center" : style.textAnchor === "end" ? "right" : "left"
    context.letterSpacing = `${Number.parseFloat(style.letterSpacing ?? "0") * fontSize}px`
    // The stroke goes under the fill, which gives the inscribed author its pale rim without
    // thinning the characters. It matches the `paintOrder` that the SVG drawing uses.
    if (stroke !== "none") context.strokeText(text, x, y)
    context.fillStyle = fill
    context.fillText(text, x, y)
    return
  }

  const { x, y, width, height } = boundsOf(type, props)
  const path = new Path2D(type === "path" ? props.d : "")
  if (type === "rect") path.roundRect(x, y, width, height, props.rx ?? 0)
  else if (type !== "path") path.ellipse(x + width / 2, y + height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI)
  if (fill.startsWith("url(")) {
    const gradient = named.get(nameIn(fill)) as Props
    const isRound = gradient.type === "radialGradient"
    // Round washes follow the shape's proportions.
    const stretch = isRound ? height / width : 1
    // Canvas has only circular gradients, so for a shape that is not square the gradient is made
    // in a space squeezed by `stretch` and drawn back through a scale.
    const [cx, cy] = [x + width * (gradient.cx ?? 0.5), (y + height * (gradient.cy ?? 0.5)) / stretch]
    const wash = isRound
      ? context.createRadialGradient(cx, cy, 0, cx, cy, width * (gradient.r ?? 0.5))
      : context.createLinearGradient(x, y, gradient.y2 ? x : x + width, gradient.y2 ? y + height : y)
    for (const { props: stop } of [gradient.children].flat()) {
      wash.addColorStop(stop.offset, withOpacity(stop.stopColor, stop.stopOpacity ?? 1))
    }
    context.fillStyle = wash
    // A stretched wash fills the shape's bounding rectangle and not its path. Here that concerns
    // the vignette, a rectangle of 1928 by 1088; the other round washes lie in circles, where
    // `stretch` is 1 and the path is filled.
    if (stretch !== 1) {
      context.scale(1, stretch)
      context.fillRect(x, y / stretch, width, height / stretch)
    } else context.fill(path)
  } else if (fill !== "none") {
    context.fillStyle = fill
    context.fill(path)
  }
  if (stroke === "none") return
  const unit = style.pathLength ? lengthOf(props.d) / style.pathLength : 1
  const dashes: number[] = (style.strokeDasharray?.match(/[\d.]+/g) ?? []).map(Number)
  context.setLineDash(dashes.map(dash => dash * unit))
  context.lineDashOffset = style.strokeDashoffset ?? 0
  context.stroke(path)
}

/**
 * Appends the opacity as two hex digits: 0.4 becomes 102, which is "66". The colour must therefore
 * have the form of six hex digits.
 */
const withOpacity = (color: string, opacity: number) =>
  `${color}${Math.round(opacity * 255)
    .toString(16)
    .padStart(2, "0")}`

function boundsOf(type: string, { x = 0, y = 0, width, height, cx = 0, cy = 0, r, rx = r, ry = r, d }: Props): Box {
  if (type === "rect") return { x, y, width, height }
  if (type !== "path") return { x: cx - rx, y: cy - ry, width: 2 * rx, height: 2 * ry }
  // Reads the numbers of a path as alternating absolute x and y. A path with a gradient or a
  // filter of its own must be written that way, without relative commands or single coordinates.
  // Control points are included, so the box may be larger than the curve but still contains it.
  const numbers: number[] = d.match(/-?[\d.]+/g).map(Number)
  const [xs, ys] = [0, 1].map(axis => numbers.filter((_, i) => i % 2 === axis))
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  return { x: left, y: top, width: Math.max(...xs) - left, height: Math.max(...ys) - top }
}

function lengthOf(d: string): number {
  const path = document.createElementNS("http://www.w3.org/2000/svg", "path")
  path.setAttribute("d", d)
  return path.getTotalLength()
}

// Filters

function paintFiltered(brush: Brush, opacity: number, filter: Props, type: string, props: Props) {
  const { context, style } = brush
  const matrix = context.getTransform()
  const unit = Math.hypot(matrix.a, matrix.b)
  const steps = [filter.children].flat().filter(Boolean) as { type: string; props: Props }[]
  const step = (name: string) => steps.find(({ type }) => type === name)?.props
  const [noise, shift, blur] = [step("feTurbulence"), step("feDisplacementMap"), step("feGaussianBlur")]
  // Filter lengths are given in the picture's units and turned into pixels with `unit`, so the
  // blur keeps its look at each canvas size.
  const deviation = (blur?.stdDeviation ?? 0) * unit
  const strokeWidth = props.strokeWidth ?? style.strokeWidth ?? 0
  // Three deviations hold nearly all of a blur; the stroke's width and 10 units more leave room
  // for the displacement. Too small a margin would cut the edge off straight.
  const { left, top, width, height } = reachOf(context, type, props, 3 * deviation + (strokeWidth + 10) * unit)
  if (width <= 0 || height <= 0) return

  // What is blurred is painted smaller.
  const small = deviation ? 2 ** -Math.max(0, Math.floor(Math.log2(deviation))) : 1
  // A deviation of 24 pixels shrinks the layer to a sixteenth and leaves 1.5 pixels to blur; one
  // of 7 shrinks it to a quarter and leaves 1.75. Displacement works on real pixels, so with noise
  // the first layer keeps its full size and is reduced afterwards.
  const share = noise ? 1 : small
  const layer = newLayer(width * share, height * share, Boolean(shift))
  // Repeats the current transform on the small layer, moved so that the reach starts at its
  // corner. That is why the shape is painted next without its own transform; its filter is taken
  // off as well, or the call would come back here without end.
  layer.setTransform(new DOMMatrix().scale(share).translate(-left, -top).multiply(matrix))
  if (step("feColorMatrix")) paintNoise(layer, steps, unit)
  else paintShape({ ...brush, context: layer }, type, { ...props, filter: undefined, transform: undefined, opacity: 1 })
  if (noise && shift) displace(layer, shiftsOf(brush, noise, unit, shift.scale * unit))

  let { canvas } = layer
  if (deviation) {
    const soft = newLayer(width * small, height * small)
    soft.filter = `blur(${deviation * small}px)`
    soft.scale(small / share, small / share)
    soft.drawImage(canvas, 0, 0)
    canvas = soft.canvas
  }
  context.setTransform(1 / small, 0, 0, 1 / small, left, top)
  context.globalAlpha = opacity
  context.drawImage(canvas, 0, 0)
}

/** The pixels that a shape can touch; of groups nobody knows. */
function reachOf(context: Context, type: string, props: Props, margin: number) {
  const { width, height } = context.canvas
  // A filtered group gets a layer as large as the whole canvas. Inside a still that canvas is just
  // the box, which keeps the cost down.
  if (type === "g") return { left: 0, top: 0, width, height }
  const { a, d, e, f } = context.getTransform()
  const bounds = boundsOf(type, props)
  const left = Math.max(0, Math.floor(e + a * bounds.x - margin))
  const top = Math.max(0, Math.floor(f + d * bounds.y - margin))
  const right = Math.min(width, Math.ceil(e + a * (bounds.x + bounds.width) + margin))
  const bottom = Math.min(height, Math.ceil(f + d * (bounds.y + bounds.height) + margin))
  return { left, top, width: right - left, height: bottom - top }
}

/**
 * Gradient noise around 0, one value for each pixel of a tile that fits on to itself: `cells` (a power of two) along
 * each side, then octaves that are half as strong and twice as fine.
 */
function noiseTile(seed: string, octaves: number, cells: number, width: number, height: number): Float32Array {
  const random = seeded(seed)
  const cos = new Float32Array(256)
  const sin = new Float32Array(256)
  const order = new Uint8Array(256)
  for (let i = 0; i < 256; i++) {
    const angle = 2 * Math.PI * random()
    // Each of the 256 directions is a unit vector, and `order` scrambles the grid points to pick
    // among them. Storing in a byte array cuts 256 * random() down to a whole number from 0 to
    // 255.
    cos[i] = Math.cos(angle)
    sin[i] = Math.sin(angle)
    order[i] = 256 * random()
  }
  const tile = new Float32Array(width * height)
  // With three octaves the strengths are 0.5, 0.25 and 0.125, on grids of `cells`, twice and four
  // times as many.
  for (let octave = 0, n = cells, strength = 0.5; octave < octaves; octave++, n *= 2, strength /= 2) {
    for (let py = 0, i = 0; py < height; py++) {
      const y0 = Math.floor((py * n) / height)
      const fy = (py * n) / height - y0
      const sy = fy * fy * (3 - 2 * fy)
      // The row after the last is the first again, and the columns wrap the same way below. This
      // is what lets the tile repeat without a seam.
      const y1 = (y0 + 1) % n
      for (let px = 0; px < width; px++, i++) {
        const x0 = Math.floor((px * n) / width)
        const fx = (px * n) / width - x0
        const left = order[x0 & 255]
        const right = order[((x0 + 1) % n) & 255]
        const a = order[(left + y0) & 255]
        const b = order[(right + y0) & 255]
        const c = order[(left + y1) & 255]
        const d = order[(right + y1) & 255]
        const top = cos[a] * fx + sin[a] * fy
        const bottom = cos[c] * fx + sin[c] * (fy - 1)
        const sx = fx * fx * (3 - 2 * fx)
        // Each corner adds the product of its direction and the distance from it. The four are
        // blended with the smooth weights `sx` and `sy`, whose slope is 0 at the grid lines, so no
        // creases appear there.
        const upper = top + (cos[b] * (fx - 1) + sin[b] * fy - top) * sx
        const lower = bottom + (cos[d] * (fx - 1) + sin[d] * (fy - 1) - bottom) * sx
        tile[i] += (upper + (lower - upper) * sy) * strength
      }
    }
  }
  return tile
}

/** How far the pixels of a tile are moved. */
type Shifts = { side: number; across: Int16Array; down: Int16Array }

function shiftsOf({ memory }: Brush, noise: Props, unit: number, reach: number): Shifts {
  // The number of octaves is not in the key, so two filters with equal seed, frequency and reach
  // must also agree in octaves. The Rough filters have a seed of their own each.
  const key = [noise.seed, noise.baseFrequency, unit, reach].join()
  const known = memory.shifts.get(key)
  if (known) return known
  // The tile holds 8 noise cells a side. At a frequency of 0.04 and one pixel per unit a cell is
  // 25 pixels and the tile 200; on a canvas twice as dense it is 400, so the roughness looks the
  // same.
  const side = Math.max(8, Math.round((8 * unit) / noise.baseFrequency))
  const [across, down] = ["x", "y"].map(
    axis =>
      new Int16Array(
        noiseTile(`${noise.seed}${axis}`, noise.numOctaves, 8, side, side).map(value => Math.round(value * reach)),
      ),
  )
  const shifts = { side, across, down }
  memory.shifts.set(key, shifts)
  return shifts
}

/** Every pixel comes from a place nearby: what a brush leaves on rough paper. */
function displace(layer: OffscreenCanvasRenderingContext2D, { side, across, down }: Shifts) {
  const { width, height } = layer.canvas
  const image = layer.getImageData(0, 0, width, height)
  // Views the four bytes of a pixel as one number, so that colour and opacity move together in a
  // single copy.
  const from = new Uint32Array(image.data.buffer)
  const to = new Uint32Array(from.length)
  for (let y = 0; y < height; y++) {
    const row = (y % side) * side
    for (let x = 0, at = row; x < width; x++, at++) {
      if (at === row + side) at = row
      const sx = x + across[at]
      const sy = y + down[at]
      // Pixels are read from the untouched original and written to a second array; in place, some
      // would be moved twice. Where the source lies outside the layer, the pixel stays
      // transparent.
      if (sx >= 0 && sx < width && sy >= 0 && sy < height) to[y * width + x] = from[sy * width + sx]
    }
  }
  from.set(to)
  layer.putImageData(image, 0, 0)
}

/** Sheets of one colour whose density is noise; the last one lies lowest. */
function paintNoise(layer: OffscreenCanvasRenderingContext2D, steps: { type: string; props: Props }[], unit: number) {
  // Each colour matrix belongs to the noise directly in front of it, so the order of the steps in
  // the filter must be kept.
  const sheets = steps.flatMap(({ type, props }, i) =>
    type === "feColorMatrix" ? [{ noise: steps[i - 1].props, values: props.values.split(" ").map(Number) }] : [],
  )
  const { width, height } = layer.canvas
  layer.resetTransform()
  for (const { noise, values } of sheets.reverse()) {
    const [fx, fy = fx] = String(noise.baseFrequency).split(" ").map(Number)
    // A frequency above 0.1 gets 256 cells, as fine grain on a small tile would show its
    // repetition. For blotches at 0.003 and 0.004 the step is 16, and at one pixel per unit the
    // tile is 167 by 125, then enlarged sixteenfold.
    const cells = fx > 0.1 ? 256 : 8
    // Large blotches are made small and enlarged.
    const step = Math.max(1, Math.floor(0.05 / fx))
    const [w, h] = [fx, fy].map(frequency => Math.round((cells * unit) / frequency / step))
    const channels = [0, 1, 2].filter(channel => values[15 + channel])
    const heights = noiseTile(`${noise.seed}`, noise.numOctaves, cells, w, h)
    // Filters mix light, not the numbers of colours.
    const [r, g, b] = [4, 9, 14].map(at => 255 * (1.055 * values[at] ** (1 / 2.4) - 0.055))
    const tile = newLayer(w, h)
    const image = tile.createImageData(w, h)
    for (let i = 0; i < w * h; i++) {
      let density = values[19]
      // The channels are one noise, read from places far apart.
      for (const channel of channels) {
        // Noise around 0 is shifted to around 0.5, the range that the matrix values are written
        // for. Reading each channel a third of the tile further down stands in for three separate
        // noises.
        density += values[15 + channel] * (0.5 + heights[(i + channel * w * Math.floor(h / 3)) % (w * h)])
      }
      image.data[4 * i] = r
      image.data[4 * i + 1] = g
      image.data[4 * i + 2] = b
      // Density may be negative or above 1; image data clamps it to 0 and 255, so low noise leaves
      // the paper bare.
      image.data[4 * i + 3] = 255 * density
    }
    tile.putImageData(image, 0, 0)
    const pattern = layer.createPattern(tile.canvas, "repeat") as CanvasPattern
    pattern.setTransform(new DOMMatrix().scale(step))
    layer.fillStyle = pattern
    layer.fillRect(0, 0, width, height)
  }
}
// end of kit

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

// The paintings. Their time is 0 when the poem turns into them.

function Painting({ kind, ...art }: Art & { kind: Kind }) {
  if (kind === "snow") return <Snow {...art} />
  if (kind === "willow") return <Willow {...art} />
  if (kind === "moon") return <Moon {...art} />
  if (kind === "hills") return <Hills {...art} />
  return <River {...art} />
}

function leftBank(x: number): number {
  const along = clamp(x / 1120)
  // Falls from 1100 at the left edge to 620 at x = 1120, steeply first and then flat, as a bank
  // does in perspective. The wobble fades towards the far end, so the bank meets the horizon at a
  // fixed point.
  return 1100 + (VP.y + 8 - 1100) * along ** 0.62 + 16 * noise2d("banks")(0.006 * x, 1) * (1 - along)
}

function rightBank(x: number): number {
  const along = clamp((x - 1240) / 680)
  // The counterpart on the right: 620 up to x = 1240, then down to 920 at the right edge.
  // Mountains and Water both call these functions, so the ranges stand exactly on the drawn
  // shores.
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
  // The boat is already under way at 0 and would arrive at 2.7 seconds, but it fades from 1.75 to
  // 2.35 and is gone before that. Its scale heads from 1 to 0.07 on the way to the vanishing
  // point.
  const sail = ease(seg(t, -0.2, 2.9))
  const p = sail ** 0.8
  const boat = `translate(${lerp(1010, VP.x + 4, p)} ${lerp(905, VP.y + 6, p)}) scale(${1 - 0.93 * sail ** 0.7})`
  const mist = { k, t, color: c.paper }
  return (
    <>
      <Sky wash={`${k}skywash`} height={VP.y} />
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
      <Water k={k} color={g("#3A372F")} />
      <g fill="none" stroke={g("#3A3832")} strokeLinecap="round">
        {Array.from({ length: 46 }, (_, i) => {
          const depth = i / 46 + 0.035 * t
          // The whole part is dropped, so a ripple that leaves at the bottom starts again at the
          // horizon. The power of 1.9 crowds ripples far away and spreads them near by, and the
          // last ones lie at up to 1090, below the edge, which hides the jump.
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

const Water = still(
  (_: { k: string; color: string }) => ({ x: 0, y: VP.y - 60, width: W, height: H - VP.y + 60 }),
  ({ k, color }) => {
    const lines = [
      along(40, u => [1110 * u, leftBank(1110 * u) + 2]),
      along(40, u => [1240 + 680 * u, rightBank(1240 + 680 * u) + 2]),
    ].map(pathOf)
    return (
      <>
        <rect y={VP.y} width={W} height={H - VP.y} fill={`url(#${k}river)`} />
        <g fill="none" stroke={color}>
          {lines.map(line => (
            <g key={line}>
              <path d={line} strokeWidth={18} opacity={0.16} filter={`url(#${k}gsoft)`} />
              <path
                d={line}
                strokeWidth={2.4}
                opacity={0.4}
                strokeDasharray="140 50 70 90"
                filter={`url(#${k}rough)`}
              />
            </g>
          ))}
        </g>
      </>
    )
  },
)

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

/**
 * The hull's shadow is the boat itself, turned over and flattened to 0.45. The box leaves room for
 * the mist filter's wide blur on each side.
 */
const Reflection = still(
  (_: { k: string; c: Pal }) => ({ x: -190, y: -110, width: 380, height: 300 }),
  ({ k, c }) => (
    <g opacity={0.14} filter={`url(#${k}mist)`}>
      <g transform="scale(1 -0.45)">
        <Boat c={c} />
      </g>
    </g>
  ),
)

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
  // The remainder of a negative number is negative in JavaScript, so the size is added and the
  // remainder taken again: -50 within 2120 gives 2070. Snow that drifts off to the left comes back
  // on the right.
  const between = (value: number, size: number) => ((value % size) + size) % size
  return (
    <>
      <Sky wash={`${k}overcast`} height={H} />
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
          // Four rings, a quarter of a cycle apart, each grow for about 2.9 seconds and fade out
          // before starting again, so there is no visible jump.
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
          // The strokes on the water draw from the same generator first, so changing their number
          // changes the whole snowfall. The flakes wrap beyond the edges, 100 units at the sides
          // and 40 above, where their return is not seen.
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
      <Sky wash={`${k}qingsky`} height={H} />
      <Mountains
        {...{ k, id: "mw0", seed: "mw0", peaks: WILLOW.far, base: WILLOW.farBase, color: c.g("#5D6660") }}
        alpha={0.28}
        blur
      />
      <Mist k={k} t={t} y={880} x0={1100} w={900} h={48} speed={12} alpha={0.75} color={c.paper} />
      {Array.from({ length: 6 }, (_, i) => {
        // The egrets fly one behind another on a single rising path, 0.13 apart. At 0 the sixth
        // has q = 0.65 and is at about x 1285 and y 425, while the first is just starting at 700
        // and 880.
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
            // Length and phase are drawn anew in each frame from the same seed, so each strand
            // keeps its own. The lower branches get shorter strands, by 40 units each.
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
        // The negative half of the wave is cut off, so the bird hops for one half of the cycle and
        // stands for the other. Its feet are 16 * 1.6, about 26 units below its middle, which is
        // the lift used to set it on the branch.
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

const WillowTree = still(
  (_: { k: string; ink: string }) => ({ x: 0, y: 100, width: 1000, height: H - 80 }),
  ({ k, ink }) => (
    <>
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
    </>
  ),
)

type StrandProps = { x: number; y: number; length: number; sway: number; color: string }

function Strand({ x, y, length, sway, color }: StrandProps) {
  const hanging: Point[] = [
    [x, y],
    [x + 0.3 * sway, y + 0.55 * length],
    [x + sway + 14, y + length],
  ]
  // Leaves are gathered into a few long paths instead of one element each, which saves many
  // strokes in a frame. The first third is painted dark and the other two lighter.
  const leaves = ["", "", ""]
  for (let j = 0; j < Math.floor(length / 22); j++) {
    // A strand of 300 units has 13 leaves, the last at 13 / 14.6, about 0.89, so the tip stays
    // bare.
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

const HILLS = {
  far: [peak(420, 330, 230), peak(760, 420, 240), peak(1120, 300, 220), peak(1460, 380, 240), peak(1800, 280, 220)],
  middle: [peak(260, 380, 230), peak(620, 260, 200), peak(1300, 300, 220), peak(1640, 420, 240)],
  near: [peak(60, 560, 250), peak(330, 330, 190), peak(1780, 470, 230), peak(1980, 620, 240)],
  farBase: level(640),
  middleBase: level(820),
  nearBase: level(1110),
}

/**
 * The box holds the radius of 64 and three deviations of the soft blur, 64 + 21 = 85, within its
 * half width of 100.
 */
const Sun = still(
  (_: { k: string; color: string }) => ({ x: 1400, y: 150, width: 200, height: 200 }),
  ({ k, color }) => <circle cx={1500} cy={250} r={64} fill={color} opacity={0.75} filter={`url(#${k}gsoft)`} />,
)

function Hills({ k, t, c }: Art) {
  const { g } = c
  const mist = { k, t, color: c.paper }
  return (
    <>
      <Sky wash={`${k}skywash`} height={H} />
      <Sun k={k} color={c.red} />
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
          // The flock moves left by 46 units a second, one bird 70 behind the other. The shifted
          // phases in the next lines keep wings and heights out of step, and nothing wraps: in the
          // last 3.35 seconds the leader gets from 1180 to about 1026.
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
