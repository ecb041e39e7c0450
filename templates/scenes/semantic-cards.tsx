// 语义卡片：左边是标题和跟着旁白出现的要点，右边由粒子聚成一个图形，图形能接着变成下一幕的；适合讲清一个概念。
// kicker 眉题、title 标题、points 要点（都可用 ==词== 标强调色）、visual 粒子图形、labels 角标、footer 底栏；素材槽 scene 替换粒子。
import {
  assets,
  clamp,
  ease,
  Media,
  OrbitHalo,
  ParticleGlyph,
  type ParticleGlyphName,
  ParticleText,
  particleGlyphs,
  type SceneInput,
  useScene,
} from "@quenlomir/scene"

export const meta = {
  params: {
    kicker: { label: "眉题", type: "text", default: "", help: "可用 ==词== 标出强调色" },
    title: { label: "标题", type: "text", default: "把复杂事情讲清楚", help: "可用 ==词== 标出强调色" },
    points: { label: "要点", type: "list", default: [], max: 3, help: "第 i 条跟第 i 句旁白出现" },
    visual: {
      label: "粒子主体",
      type: "select",
      default: "wallet",
      options: [
        { value: "wallet", label: "钱包" },
        { value: "key", label: "密钥" },
        { value: "network", label: "网络" },
        { value: "coins", label: "代币" },
        { value: "lock", label: "锁" },
        { value: "compare", label: "双向对照" },
        { value: "shield", label: "盾牌" },
        { value: "globe", label: "地球" },
        { value: "book", label: "书本" },
        { value: "rocket", label: "火箭" },
        { value: "film", label: "胶片" },
        { value: "record", label: "唱片" },
        { value: "note", label: "音符" },
        { value: "audio", label: "音符（同 note）" },
        { value: "play", label: "播放" },
        { value: "question", label: "问号" },
        { value: "code", label: "代码" },
      ],
    },
    labels: { label: "角标", type: "list", default: [], help: "双向对照时前两个画成卡标" },
    from: "开场从哪个字形或 scatter（散点）聚拢成主体，默认 scatter；属于入场动画",
    "footer.label": { label: "底栏文字", type: "text", help: "填了才显示底栏进度" },
    "footer.index": { label: "底栏当前序号", type: "number", min: 1, step: 1 },
    "footer.total": { label: "底栏总数", type: "number", min: 1, step: 1 },
  },
}

/**
 * One scene can be drawn in two layers. With the track's layer "particles" only the cloud is
 * returned, with "content" everything but the cloud, and otherwise both together.
 */
export default function SemanticCards(input: SceneInput) {
  const { frame, fps, width, height, aspect, theme, sentences, params, particleTrack: track } = input
  const { t, box, reveal, fadeOut } = useScene(input)
  const { scene: slot } = assets(input)
  const asset = slot?.kind === "audio" ? undefined : slot
  const visual = glyphOf(params.visual, "wallet")
  const colors = colorsOf(visual, theme)
  // Only a missing title is replaced; an empty one stays empty. In languages other than Chinese
  // and English the replacement is "", as no third text is given.
  const title = textOf(params.title ?? ownWords(input)(meta.params.title.default, "Hard things, made clear"))
  const points = listOf(params.points).slice(0, 3)
  const labels = listOf(params.labels)
  // In a comparison the first two labels are drawn in particles on the two cards and the rest
  // become chips. With a picture in the slot there are no such cards, so all labels are chips.
  const cards = visual === "compare" && !asset ? labels.slice(0, 2) : []
  const chips = labels.slice(cards.length)

  const tall = aspect !== "landscape"
  // Sizes are given for a frame 1080 wide, or 1920 in landscape, and scaled: at 1280 by 720 the
  // unit is 0.667.
  const unit = width / (tall ? 1080 : 1920)
  const subject = subjectOf(input)
  const enter = ease(t / 0.6)
  const fade = fadeOut()
  // A held cloud doesn't fade with the texts, so that it is still there when the scene ends.
  const particleFade = track?.hold ? 1 : fade

  const particles = !asset && track?.layer !== "content" && (
    <Particles input={input} visual={visual} colors={colors} cards={cards} subject={subject} opacity={particleFade} />
  )
  // Must come before the texts and the background, which belong to the other layer.
  if (track?.layer === "particles") return <div style={FULL}>{particles}</div>

  const last = Math.max(0, sentences.length - 1)
  // Point i follows sentence i, and the last sentence brings all points that are left. With 3
  // points and one sentence of length 7 the step is (7 - 1) / 3 = 2, so they come at 0, 2 and 4
  // into it.
  const values = points.map((_, i) => {
    // Has to be tested first: without narration there is no sentences[k] to read.
    if (!sentences.length) return ease((t - 0.75 - 0.6 * i) / 0.6)
    const k = Math.min(i, last)
    const { start, end } = sentences[k]
    const step = Math.max(0, end - start - 1) / Math.max(1, points.length - k)
    return reveal(k, { offset: (i - k) * step, seconds: 0.6 })
  })
  // The latest point to have begun is the bright one, and those before it turn grey. Before the
  // first it is -1, which matches none.
  const active = values.findLastIndex(value => value > 0)

  // Titles shrink in proportion once they weigh more than 13 wide characters, or 22 in landscape,
  // but not below 62%. A landscape title of weight 30 gets 86 × 22 / 30, about 63.
  const largest = (tall ? 82 : 86) * clamp((tall ? 13 : 22) / weight(title), 0.62, 1)
  const titleSize = Math.max(tall ? 50 : 46, Math.round(largest)) * unit
  // A picture reaches further to the left than the particles do.
  const columnGap = asset && !tall ? 40 * unit : 0
  const columnWidth = tall ? box.width : 0.43 * width
  // In the square the subject reaches into the points' column.
  const pointsGap = aspect === "square" ? 0.09 * width : 0
  // In the square the subject stands beside the points, so their column is much narrower than in
  // portrait.
  const pointsWidth = { landscape: 0.39 * width, portrait: 0.95 * box.width, square: 0.42 * width }[aspect]

  // Long points become smaller rather than run into the title.
  const titleEms = (columnWidth - columnGap) / titleSize
  // Each range of splitTitle is a block of its own and may wrap again, so the lines are counted
  // range by range and added.
  const titleLines = splitTitle(plain(title)).reduce(
    (sum, [start, end]) => sum + linesOf(measured(plain(title).slice(start, end)), titleEms),
    0,
  )
  // What the title block leaves for the points. In landscape the kicker, the margins and the bar
  // take about 83 of the 130 units, and the rest keeps the two blocks apart.
  const room = box.height - (tall ? 150 : 130) * unit - titleLines * titleSize
  // The 50 units are the number's column of 34 and the gap of 16 before the text.
  const pointSize = pointSizeFor(points, 23 * (tall ? 1.35 : 1) * unit, pointsWidth - pointsGap - 50 * unit, room, unit)

  return (
    <div style={{ ...FULL, background: colors.background, color: colors.text, fontFamily: input.fonts.text }}>
      <div style={{ ...FULL, background: colors.glow }} />
      {particles}
      {asset && (
        <>
          <OrbitHalo
            {...subject}
            frame={track?.frame ?? frame}
            seed={track?.seed ?? input.seed}
            accent={colors.particle}
            secondary={colors.secondary}
            opacity={0.8 * particleFade}
          />
          <div
            style={{
              position: "absolute",
              left: subject.x - 0.62 * subject.size,
              top: subject.y - 0.42 * subject.size,
              width: 1.24 * subject.size,
              height: 0.84 * subject.size,
              overflow: "hidden",
              borderRadius: 18 * unit,
              opacity: enter * fade,
            }}
          >
            <Media asset={asset} frame={frame} />
          </div>
        </>
      )}

      <div
        style={{
          position: "absolute",
          left: box.left,
          top: box.top,
          width: columnWidth,
          boxSizing: "border-box",
          paddingRight: columnGap,
          opacity: fade,
        }}
      >
        <div
          style={{
            fontSize: (tall ? 18 : 19) * unit,
            fontWeight: 760,
            lineHeight: 1.3,
            letterSpacing: "0.22em",
            color: colors.accent,
            opacity: enter,
            transform: `translateX(${(enter - 1) * 26 * unit}px)`,
          }}
        >
          {highlighted(partsOf(textOf(params.kicker)), theme.accent)}
        </div>
        <div
          style={{
            ...WRAP,
            marginTop: 24 * unit,
            fontSize: titleSize,
            fontWeight: 760,
            lineHeight: 0.98,
            letterSpacing: "-0.05em",
          }}
        >
          {splitTitle(plain(title)).map(([start, end], i) => {
            // The first line starts at frame 5 and each further one 5 frames later, every one
            // taking 0.55 seconds.
            const value = ease((frame - 5 - 5 * i) / fps / 0.55)
            // The line slides in from 42 units to the left and 30 below and ends at its own place.
            const [x, y] = [(value - 1) * 42 * unit, (1 - value) * 30 * unit]
            return (
              <div key={start} style={{ opacity: value, transform: `translate(${x}px, ${y}px)` }}>
                {highlighted(titleLine(title, start, end), theme.accent, titleEms)}
              </div>
            )
          })}
        </div>
        <div
          style={{
            width: (tall ? 74 : 94) * unit * enter,
            height: 4 * unit,
            marginTop: 30 * unit,
            background: colors.accent,
            boxShadow: `0 0 ${18 * unit}px ${colors.accent}66`,
          }}
        />
      </div>

      <div
        style={{
          position: "absolute",
          left: box.left,
          bottom: height - box.bottom,
          width: box.width,
          display: "flex",
          flexDirection: tall ? "column" : "row",
          alignItems: tall ? "stretch" : "flex-end",
          justifyContent: "space-between",
          opacity: fade,
        }}
      >
        <div
          style={{
            width: pointsWidth,
            boxSizing: "border-box",
            paddingRight: pointsGap,
            marginBottom: tall ? 0 : 18 * unit,
          }}
        >
          {points.map((point, i) => (
            <div
              key={i}
              style={{
                display: "flex",
                alignItems: "baseline",
                gap: 16 * unit,
                padding: `${14 * unit}px 0`,
                borderTop: `${2 * unit}px solid ${i === active ? colors.accent : `${colors.muted}55`}`,
                fontSize: pointSize,
                fontWeight: i === active ? 660 : 520,
                lineHeight: 1.35,
                color: i === active ? colors.text : colors.muted,
                opacity: (i === active ? 1 : 0.62) * values[i],
                transform: `translateX(${(values[i] - 1) * 26 * unit}px)`,
              }}
            >
              <span
                style={{
                  flex: "none",
                  width: 34 * unit,
                  fontSize: 14 * (tall ? 1.3 : 1) * unit,
                  fontVariantNumeric: "tabular-nums",
                  color: i === active ? colors.accent : colors.muted,
                }}
              >
                {twoDigits(i + 1)}
              </span>
              <span style={{ ...WRAP, minWidth: 0 }}>{highlighted(partsOf(point), theme.accent, 0)}</span>
            </div>
          ))}
        </div>
        <div
          style={{
            display: "flex",
            flexWrap: "wrap",
            alignItems: "flex-end",
            alignContent: "flex-end",
            justifyContent: "flex-end",
            gap: 10 * unit,
            alignSelf: "flex-end",
            minHeight: tall ? 40 * unit : 0,
            maxWidth: (tall ? 0.84 : 0.47) * width,
          }}
        >
          {chips.map((chip, i) => {
            // Chips have times of their own and don't follow the narration: the first at 0.8, the
            // next ones 0.5 apart.
            const value = ease((t - 0.8 - 0.5 * i) / 0.5)
            // The last chip is the one in the accent colour.
            const chosen = i === chips.length - 1
            return (
              <span
                key={i}
                style={{
                  padding: `${(tall ? 3 : 5) * unit}px ${16 * unit}px`,
                  borderRadius: 24 * unit,
                  border: `${1.5 * unit}px solid ${chosen ? colors.accent : `${colors.muted}88`}`,
                  background: colors.chip,
                  fontSize: 17 * (tall ? 1.3 : 1) * unit,
                  fontWeight: 600,
                  lineHeight: 1.25,
                  overflowWrap: "anywhere",
                  color: chosen ? colors.accent : colors.muted,
                  opacity: value,
                  transform: `translateY(${(1 - value) * 15 * unit}px)`,
                }}
              >
                {chip}
              </span>
            )
          })}
        </div>
      </div>

      <Footer input={input} unit={unit} colors={colors} />
      {/* Clicks in the player reach the texts below. */}
      <div
        style={{
          ...FULL,
          boxShadow: `inset 0 0 ${colors.vignette[0] * unit}px ${colors.vignette[1]}`,
          pointerEvents: "none",
        }}
      />
    </div>
  )
}

const FULL = { position: "absolute", inset: 0, overflow: "hidden" } as const

/**
 * "scatter" stands for loose points rather than a figure, so it isn't among the library's glyph
 * names.
 */
type Glyph = ParticleGlyphName | "scatter"
type Colors = ReturnType<typeof colorsOf>

const LIGHT_VIGNETTE = [140, "#1A2A381F"] as const

/** Black corners would soil a light theme. */
const isLight = (color: string) => Number.parseInt(color.slice(3, 5), 16) > 140

/**
 * Gives all colours of the scene in one object, so that the particles, texts and footer agree.
 */
function colorsOf(visual: Glyph, theme: SceneInput["theme"]) {
  // These two figures bring a light palette of their own and ignore the theme entirely.
  if (visual === "compare" || visual === "book")
    return {
      background: "#ECEDE6",
      text: "#111A20",
      muted: "#53616A",
      accent: "#709B18",
      particle: "#78A31B",
      secondary: "#157B89",
      tone: "light" as const,
      card: "#102A35",
      chip: "#FFFFFFCC",
      glow: "radial-gradient(circle at 72% 45%, #157B892E, #157B8900 46%)",
      vignette: LIGHT_VIGNETTE,
    }
  // The theme's colours come first and the rest is added to them. isLight reads only the green
  // pair of #RRGGBB: for "#ECEDE6" that is ED, 237, and light. The digits appended for opacity
  // need the same notation.
  return {
    ...theme,
    particle: theme.accent,
    secondary: "#57D9E8",
    tone: "dark" as const,
    card: "#F5F4EC",
    chip: `${theme.background}E0`,
    glow:
      `radial-gradient(circle at 70% 44%, ${theme.accent}24, ${theme.accent}00 42%), ` +
      "radial-gradient(circle at 92% 70%, #57D9E81F, #57D9E800 38%)",
    vignette: isLight(theme.background) ? LIGHT_VIGNETTE : ([180, "#00000070"] as const),
  }
}

/** Where the particles or the picture stand, on the whole frame. */
function subjectOf({ width, height, aspect }: SceneInput) {
  if (aspect === "portrait") return { x: 0.54 * width, y: 0.42 * height, size: 0.5 * width }
  if (aspect === "square") return { x: 0.66 * width, y: 0.53 * height, size: 0.36 * width }
  // x and y are the centre. A frame of 1920 by 1080 gives (1344, 540) and a size of 691, clear of
  // the title column, which takes 43% of the width.
  return { x: 0.7 * width, y: 0.5 * height, size: 0.64 * Math.min(width, height) }
}

/**
 * The subject is passed in rather than computed again, so that the cloud and a picture with its
 * halo stand in the same place.
 */
type ParticlesProps = {
  input: SceneInput
  visual: Glyph
  colors: Colors
  cards: string[]
  subject: { x: number; y: number; size: number }
  opacity: number
}

function Particles({ input, visual, colors, cards, subject, opacity }: ParticlesProps) {
  const { frame, fps, params, particleTrack: track } = input
  const t = frame / fps
  // The sway and the drift of the particles run on the track's frame when there is one and needn't
  // start afresh with the scene. Assembly and card texts go by the scene's own time t.
  const clock = track?.frame ?? frame
  const seed = track?.seed ?? input.seed
  const from = glyphOf(params.from, "scatter")
  // Loose points take 1.25 seconds to gather, a change from another glyph 1.15. This counts only
  // without a track's word: its progress goes first, and a settled track means 1.
  const assembly = from === "scatter" ? ease(t / 1.25) : morph(t / 1.15)
  // The two card texts stand 0.4 of the size to the left and right of this centre, which is also
  // the point the sway turns about.
  const { x, y, size } = subject
  // Tiny movements, 1.2% of size and 0.18 degrees. Their periods differ, about 565 and 911 frames,
  // so the motion doesn't visibly repeat.
  const sway = `scale(${1 + 0.012 * Math.sin(clock / 90)}) rotate(${0.18 * Math.sin(clock / 145)}deg)`
  // Without a graphics card, clipping a turned layer takes longer than drawing it. The canvases end at its edges anyway.
  return (
    <div style={{ ...FULL, overflow: "visible", opacity, transform: sway, transformOrigin: `${x}px ${y}px` }}>
      <ParticleGlyph
        {...subject}
        name={track?.to ?? visual}
        from={track?.from ?? from}
        progress={track?.progress ?? (track?.settled ? 1 : assembly)}
        frame={clock}
        seed={seed}
        tone={colors.tone}
        accent={colors.particle}
        secondary={colors.secondary}
        halo={track ? { dots: 4 } : true}
        stableYaw={Boolean(track)}
      />
      {cards.map((card, i) => (
        <ParticleText
          key={i}
          text={card.slice(0, 200)}
          x={x + (i ? 0.4 : -0.4) * size}
          y={y}
          fontSize={Math.min(0.154 * size, (0.62 * 0.7 * size) / (0.72 * Math.max(1, [...card].length)))}
          weight={900}
          density={40}
          spread={0.6 * size}
          frame={clock}
          seed={seed + i}
          color={colors.card}
          highlight={colors.secondary}
          progress={ease((t - 0.48 - 0.38 * i) / 0.9)}
        />
      ))}
    </div>
  )
}

type FooterProps = { input: SceneInput; unit: number; colors: Colors }

/** The scene's place in the film; the line goes on filling from scene to scene. */
function Footer({ input, unit, colors }: FooterProps) {
  const { frame, durationInFrames, layout, params } = input
  // Without a footer object there is no footer. Arrays are objects to typeof and have to be
  // excluded by name.
  if (!params.footer || typeof params.footer !== "object" || Array.isArray(params.footer)) return null
  const footer = params.footer as Record<string, unknown>
  const [index, total] = [numberOf(footer.index), numberOf(footer.total)]
  // Finished scenes plus the share of this one. Halfway through scene 3 of 5 it is (2 + 0.5) / 5 =
  // 0.5, and the scene's end meets the start of the next. A total below 1 counts as 1.
  const passed = clamp((index - 1 + frame / durationInFrames) / Math.max(1, total))
  return (
    <div
      style={{
        position: "absolute",
        left: layout.content.left,
        bottom: 27 * unit,
        width: layout.content.right - layout.content.left,
        display: "flex",
        alignItems: "center",
        gap: 22 * unit,
        fontSize: 14 * unit,
        lineHeight: 1.3,
        letterSpacing: "0.14em",
        whiteSpace: "nowrap",
        color: colors.muted,
      }}
    >
      <span style={{ maxWidth: "34%", overflow: "hidden", textOverflow: "ellipsis" }}>{textOf(footer.label)}</span>
      <span style={{ flex: 1, height: 2 * unit, background: `${colors.muted}44` }}>
        <span style={{ display: "block", width: `${passed * 100}%`, height: "100%", background: colors.accent }} />
      </span>
      <span style={{ fontVariantNumeric: "tabular-nums" }}>
        {`${twoDigits(Math.max(1, Math.round(index)))} / ${twoDigits(Math.max(1, Math.round(total)))}`}
      </span>
    </div>
  )
}

const textOf = (value: unknown) => String(value ?? "")
const listOf = (value: unknown) => (Array.isArray(value) ? value.map(textOf) : [])
/**
 * 7 becomes "07"; longer numbers stay as they are.
 */
const twoDigits = (value: number) => String(value).padStart(2, "0")

function numberOf(value: unknown): number {
  // Goes by way of text, so 3 and "3" are alike. An empty or unreadable value becomes 1, the first
  // of one.
  const number = Number.parseFloat(textOf(value))
  return Number.isFinite(number) ? number : 1
}

/**
 * Names come from the scene's params and may be anything; an unknown one gives the fallback
 * instead of reaching ParticleGlyph.
 */
const glyphOf = (value: unknown, fallback: Glyph): Glyph =>
  value === "scatter" || particleGlyphs.includes(value as ParticleGlyphName) ? (value as Glyph) : fallback

/** A smooth step that leads a little. */
function morph(x: number): number {
  const v = clamp(x)
  // The added sine is 0 at both ends, so the step still starts at 0 and ends at 1. In the middle
  // it gives 0.5 + 0.08 × 0.5 = 0.54.
  return clamp(v * v * (3 - 2 * v) + 0.08 * Math.sin(Math.PI * v) * (1 - v))
}

/** How much room a title takes, in wide characters. */
const weight = (title: string) =>
  [...plain(title)].reduce((sum, character) => sum + (character.codePointAt(0)! > 0xff ? 1 : 0.56), 0)

/** The title's lines as ranges of its plain text: cut after a pause in it, or else in the middle when it is long. */
function splitTitle(title: string): [start: number, end: number][] {
  // indexOf gives -1 for a mark that isn't there, so the maximum is -1 when none is.
  const pause = Math.max(...["，", "：", "？"].map(mark => title.indexOf(mark)))
  // A pause counts only with at least three characters before it and two after, or a line would be
  // left almost empty. In "私钥丢了，资产还在吗" it is at 4, and the lines are [0, 5] and [5, 10]. Without
  // one, titles of up to 12 characters stay whole.
  const cut = pause > 2 && pause < title.length - 2 ? pause + 1 : title.length > 12 ? middleOf(title) : 0
  return cut
    ? [
        [0, cut],
        [cut, title.length],
      ]
    : [[0, title.length]]
}

/** Half of the length, moved to the nearest place that is not inside a Latin word; 0 when there is none. */
function middleOf(title: string): number {
  // Looks at the characters on both sides of the place. Two from "!" up to the start of the
  // Chinese range belong together, as do the halves of a surrogate pair. A space is outside that
  // range, so a cut beside it is allowed.
  const isCut = (at: number) =>
    at > 0 && at < title.length && !/^([!-\u2e7f]{2}|[\ud800-\udbff][\udc00-\udfff])$/.test(title.slice(at - 1, at + 1))
  // "Hard things, made clear" has 23 characters, so the search starts at 12, between the comma and
  // the space, and ends there.
  const middle = Math.ceil(title.length / 2)
  for (let away = 0; away < middle; away++) {
    // At equal distance the earlier place wins. isCut refuses 0, so the test of cut below can't
    // miss a place that was found.
    const cut = [middle - away, middle + away].find(isCut)
    if (cut) return cut
  }
  // Reached by a long title that is a single Latin word, which then stays on one line.
  return 0
}

type Part = { text: string; marked: boolean }

/**
 * The group makes split return the marked words too, at the odd places. plain and partsOf both
 * depend on that.
 */
const MARKED = /==([^=]+)==/
const plain = (text: string) => text.split(MARKED).join("")
const partsOf = (text: string): Part[] => text.split(MARKED).map((part, i) => ({ text: part, marked: i % 2 === 1 }))

/** The marks of the whole title on one of its lines, also where the cut runs through a marked word. */
function titleLine(title: string, start: number, end: number): Part[] {
  // Where the current part begins in the plain text. The ranges of splitTitle count without the ==
  // marks, so this must too.
  let from = 0
  return partsOf(title).map(({ text, marked }) => {
    // The overlap of part and line. In "把==复杂事情==讲清楚" cut at 3, the marked part begins at 1: the
    // first line gets slice(0, 2), "复杂", and the second slice(2, 7), "事情", both still marked.
    // Parts outside the line become empty.
    const piece = text.slice(Math.max(0, start - from), Math.max(0, end - from))
    from += text.length
    return { text: piece, marked }
  })
}

/** Marked parts in the accent colour; places to break between words unless a line of so many ems holds them all. */
function highlighted(parts: Part[], color: string, ems = Number.POSITIVE_INFINITY) {
  // Measured over all parts, since they share a line. Points pass 0 and therefore get break places
  // whatever their length.
  const whole = emsOf(parts.map(({ text }) => text).join("")) <= ems
  return parts.map(({ text, marked }, i) => (
    <span key={i} style={marked ? { color } : undefined}>
      {whole ? text : wordsOf(text).flatMap((word, k) => (k ? [<wbr key={k} />, word] : [word]))}
    </span>
  ))
}

/**
 * With keep-all Han text breaks only at the wbr marks or spaces. overflowWrap is the last resort
 * for a word wider than its column.
 */
const WRAP = { wordBreak: "keep-all", overflowWrap: "anywhere", textWrap: "balance" } as const
const PARTICLE = /^[的了着过地得们吗呢吧啊]$/

/** Lines break between words, also in Chinese; punctuation and particles stay with the word before them. */
function wordsOf(text: string): string[] {
  const words: string[] = []
  for (const { segment, isWordLike } of new Intl.Segmenter("zh", { granularity: "word" }).segment(text)) {
    const opens = /^[\p{Ps}\p{Pi}]/u.test(segment)
    // Anything after an opening bracket joins it, so a bracket isn't left alone at the end of a
    // line.
    const joins = (!isWordLike && !opens) || PARTICLE.test(segment) || /[\p{Ps}\p{Pi}]$/u.test(words.at(-1) ?? "")
    if (words.length && joins) words[words.length - 1] += segment
    else words.push(segment)
  }
  return words
}

function pointSizeFor(points: string[], largest: number, width: number, height: number, unit: number): number {
  // Widths in ems don't depend on the size, so one measuring serves every turn of the loop.
  const measures = points.map(point => measured(plain(point)))
  // Each point costs 30 units besides its lines: twice 14 of padding and 2 of border. These and
  // the line height 1.35 repeat the styles of the list.
  const heightAt = (size: number) =>
    measures.reduce((sum, point) => sum + 30 * unit + linesOf(point, width / size) * 1.35 * size, 0)
  let size = largest
  // Goes down by 3% a turn to about half the largest size at the least, even if the points are
  // still too high there.
  while (size > largest * 0.5 && heightAt(size) > height) size *= 0.97
  return size
}

function linesOf(words: number[], ems: number): number {
  let lines = 1
  let used = 0
  for (const word of words) {
    // A word wider than the line gets a line to itself and counts as one, so it doesn't make the
    // points shrink. Testing used avoids an empty line before it.
    if (used && used + word > ems) {
      lines++
      used = 0
    }
    used += word
  }
  return lines
}

/**
 * Word widths in ems, as linesOf takes them; multiplied by a font size they are pixels.
 */
const measured = (text: string) => wordsOf(text).map(emsOf)

/** A little more than the boldest type takes, in ems. */
const emsOf = (text: string) => [...text].reduce((sum, character) => sum + widthOf(character), 0)

function widthOf(character: string): number {
  if (character > "\u2e7f") return 1
  if (/[ijl\s.,:;'!|-]/.test(character)) return 0.33
  if (/[frtIJ()]/.test(character)) return 0.46
  if (/[mwMW@%]/.test(character)) return 1
  // Letters of other alphabets below the limit, such as Cyrillic, also end here with 0.64. "Key"
  // gives 0.78 + 0.64 + 0.64 = 2.06.
  return /[A-Z&]/.test(character) ? 0.78 : 0.64
}

// kit kit/text.tsx
/** Names of colours, icons and layouts, which no viewer reads. */
const NAME = /^#?[a-z\d-]+$/

/**
 * Nested params are searched too, so the footer's label takes part in the count.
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
  // The filter also drops a text that is one lower-case word, as it can't be told from a name like
  // "wallet".
  const said = [...textsIn(params).filter(text => !NAME.test(text)), ...sentences.map(({ text }) => text)].join(" ")
  const count = (pattern: RegExp) => said.match(pattern)?.length ?? 0
  const latin = count(/\p{sc=Latn}+/gu)
  const [han, syllables] = [count(/\p{sc=Han}/gu), 5 * count(/[\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]/gu)]
  const others = count(/[^\P{L}\p{sc=Latn}\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Hang}]+/gu)
  // Latin names inside a Chinese sentence don't tip it: "在 React 中使用" has 4 Han against 1 word.
  if (han >= latin + others + syllables) return "zh"
  // Mostly kana, hangul or other scripts. What gets past this line is chiefly Latin, and only its
  // language is still open.
  if (syllables + others > latin) return "other"
  const words = said.toLowerCase().match(/\p{L}+/gu) ?? []
  // Either a listed word or an accented letter marks a word as foreign. "Wie man das Konto öffnet"
  // has two such words and no English one, so it is "other".
  const foreign = words.filter(word => ELSEWHERE.has(word) || /[à-žß]/.test(word)).length
  return foreign > words.filter(word => ENGLISH.has(word)).length ? "other" : "en"
}

type OwnWords = { (zh: string, en: string): string; <Words>(zh: Words, en: Words, others: Words): Words }

function ownWords(input: SceneInput): OwnWords {
  const language = languageOf(input)
  // Both texts exist before one is picked, so they should be plain values without side effects.
  return (zh: unknown, en: unknown, others: unknown = "") => ({ zh, en, other: others })[language] as any
}
// end of kit
