// Four pages of a notebook: what is read fades, until one asks, compares and tries.
import { ease, type SceneInput, useScene } from "@quenlomir/scene"
import type { ReactNode } from "react"

/**
 * The defaults here also serve the component: `paramOf` falls back to them when the storyboard
 * leaves a key unset, so a key renamed here has to change in the `text(...)` and `paramOf(...)`
 * calls too. `phase` is a bare string without a default, so a storyboard that omits it yields ""
 * and no page is drawn.
 */
export const meta = {
  title: "三页读书笔记",
  aspects: ["landscape", "portrait"],
  params: {
    phase:
      "intro 给自己的问题留地方，question 用自己的话提问，compare 把相同和冲突并排放，action 从明天的一件小事开始；要换，改场景的代码记录",
    eyebrow: { label: "章节名", type: "text", default: "读书笔记", help: "标题上方，章节编号前面" },
    number: { label: "章节编号", type: "text", default: "00", help: "标题上方" },
    heading: { label: "主标题", type: "text", default: "", help: "这一幕的笔记标题" },
    support: { label: "补充说明", type: "longtext", default: "", help: "标题下面" },
    notes: {
      label: "各阶段的笔记卡",
      type: "list",
      min: 4,
      max: 4,
      default: [
        { number: "00", title: "留白", detail: "给自己的问题留地方" },
        { number: "01", title: "提问", detail: "用自己的话来问" },
        { number: "02", title: "对照", detail: "相同和冲突并排放" },
        { number: "03", title: "尝试", detail: "明天从一件小事开始" },
      ],
      item: [
        { key: "number", label: "编号", type: "text" },
        { key: "title", label: "标题", type: "text" },
        { key: "detail", label: "说明", type: "text" },
      ],
      help: "竖屏画面下方，每个阶段一张",
    },
    questionMark: { label: "问题符号", type: "text", default: "?", help: "提问那一页的大字" },
    questionLabel: { label: "追问", type: "text", default: "我还想知道什么？", help: "提问那一页的下方" },
    clueLabels: {
      label: "线索名",
      type: "list",
      default: ["线索 A", "线索 B"],
      min: 2,
      max: 2,
      help: "对照那一页的两栏上方",
    },
    paperLabel: { label: "页码", type: "text", default: "阅读笔记 · 01–03页", help: "纸张下方" },
    footer: { label: "页脚", type: "longtext", default: "笔记为本片而写，无真实书名引文", help: "画面右下角" },
  },
}

/**
 * Order matters: the portrait cards find their phase by position, so the third note lights up
 * during "compare" whatever its `number` says. The same strings are the keys of `PAGES`.
 */
const PHASES = ["intro", "question", "compare", "action"]
/**
 * The viewBox of the notebook. The pages draw in these units whatever the screen size; the browser
 * scales them evenly into the `paper` box and centres them. The sheet itself spans 34 to 834
 * across and 20 to 670 down.
 */
const PAPER = { width: 880, height: 700 }
const INK = "#3d362e"
const PRINT = "#b9ad9b"
const GREEN = "#4c8a6a"

type Note = { number?: string; title?: string; detail?: string }
/**
 * Every page gets the same props and picks what it needs, so the chosen page can be rendered
 * without special cases.
 */
type PageProps = {
  accent: string
  /** From 0 to 1 with a sentence, or so many seconds after its start. */
  shown: (sentence: number, offset?: number) => number
  text: (key: string) => string
  /**
   * Index 0 heads the left column and index 1 the right one; only `Comparison` reads them.
   */
  clues: string[]
}

/**
 * These are function declarations and therefore hoisted, which lets the table name them before
 * they appear. Turned into `const` arrows further down, they would fail when the module loads.
 */
const PAGES: Record<string, (props: PageProps) => ReactNode> = {
  intro: Margin,
  question: Question,
  compare: Comparison,
  action: FirstStep,
}

export default function ReadingNotes(input: SceneInput) {
  const { width, height, theme, fonts, params } = input
  const { t, box, portrait, reveal, fadeOut } = useScene(input)
  // One design pixel: sizes are written for a canvas 1920 wide, or 1080 in portrait. At a width of
  // 1280 in landscape `u` is 0.667, so the 76-pixel heading comes out at about 51.
  const u = width / (portrait ? 1080 : 1920)
  const text = (key: string) => String(paramOf(params, key) ?? "")
  // Fixes the fade at 0.8 seconds, so pages only choose a sentence and a delay. The result drives
  // opacity, line lengths and positions alike.
  const shown = (sentence: number, offset = 0) => reveal(sentence, { offset, seconds: 0.8 })
  const phase = text("phase")
  // The notebook stays from scene to scene.
  const changing = ease(t / 0.5) * fadeOut()
  // Undefined for an unknown phase; the sheet and its label are still drawn, since only the inner
  // group depends on `Page`. The capital letter is needed for JSX to treat it as a component.
  const Page = PAGES[phase]

  // Portrait layout is reckoned from the bottom up: 54 units for the footer, two rows of 128 and
  // one gap of 16, so the cards start 326 units above `box.bottom`.
  const cards = { gap: 16 * u, height: 128 * u }
  const cardsTop = box.bottom - 54 * u - 2 * cards.height - cards.gap
  // In portrait the paper starts 330 units below the top of the box and its height subtracts 360,
  // which leaves 30 units free above the cards. Change the two numbers together. In landscape it
  // gives up the same 54 units to the footer.
  const paper = portrait
    ? { left: box.left, top: box.top + 330 * u, width: box.width, height: cardsTop - box.top - 360 * u }
    : {
        left: box.left + 0.44 * box.width,
        top: box.top,
        width: 0.56 * box.width,
        height: box.height - 54 * u,
      }
  // In landscape the words take 40% of the width and the paper starts at 44%, so the remaining 4%
  // keeps them apart.
  const words = portrait
    ? { left: box.left, top: box.top, width: box.width }
    : { left: box.left, top: box.top + 0.16 * box.height, width: 0.4 * box.width }

  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color: theme.text,
        fontFamily: fonts.text,
      }}
    >
      <div style={{ position: "absolute", ...words, textWrap: "balance", opacity: changing }}>
        <div style={{ fontSize: 30 * u, fontWeight: 700, letterSpacing: "0.1em", color: theme.accent }}>
          {text("eyebrow")} {text("number")}
        </div>
        <div style={{ marginTop: 20 * u, fontSize: 76 * u, fontWeight: 800, lineHeight: 1.15 }}>{text("heading")}</div>
        <div
          style={{
            marginTop: (portrait ? 20 : 36) * u,
            fontSize: 36 * u,
            lineHeight: 1.45,
            color: theme.muted,
            opacity: shown(1),
          }}
        >
          {text("support")}
        </div>
      </div>
      <svg
        viewBox={`0 0 ${PAPER.width} ${PAPER.height}`}
        fill="none"
        strokeLinecap="round"
        strokeLinejoin="round"
        style={{ position: "absolute", ...paper, overflow: "visible" }}
      >
        <rect x={46} y={34} width={800} height={650} rx={16} fill={INK} opacity={0.1} />
        <rect x={34} y={20} width={800} height={650} rx={16} fill="#fffdf6" stroke="#dccfb8" strokeWidth={2} />
        <path d="M104 20V670" stroke="#e6b8a4" strokeWidth={2} />
        {[110, 230, 350, 470, 590].map(y => (
          <circle key={y} cx={68} cy={y} r={11} fill={theme.background} stroke="#dccfb8" strokeWidth={2} />
        ))}
        <Label
          x={470}
          y={640}
          text={text("paperLabel")}
          size={28}
          width={600}
          weight={500}
          color="#8a7c69"
          anchor="middle"
        />
        {Page && (
          <g opacity={changing}>
            <Page
              accent={theme.accent}
              shown={shown}
              text={text}
              clues={(paramOf(params, "clueLabels") as []).map(String)}
            />
          </g>
        )}
      </svg>
      {portrait &&
        (paramOf(params, "notes") as Note[]).slice(0, 4).map(({ number = "", title = "", detail = "" }, i) => {
          // Compares by index, which is why the list is cut to four and must keep the order of
          // `PHASES`.
          const isCurrent = PHASES[i] === phase
          // Two columns share the box with one gap between them. The detail text is fitted into
          // this width less 52 units: 24 of padding and 2 of border on either side, both inside
          // the width because of `border-box`.
          const cardWidth = (box.width - cards.gap) / 2
          return (
            <div
              key={i}
              style={{
                position: "absolute",
                left: box.left + (i % 2) * (cardWidth + cards.gap),
                top: cardsTop + Math.floor(i / 2) * (cards.height + cards.gap),
                width: cardWidth,
                height: cards.height,
                boxSizing: "border-box",
                padding: `${20 * u}px ${24 * u}px`,
                borderRadius: 14 * u,
                border: `${2 * u}px solid ${isCurrent ? theme.accent : "#dccfb8"}`,
                background: isCurrent ? "#fffdf6" : "transparent",
                whiteSpace: "nowrap",
              }}
            >
              <div style={{ fontSize: 34 * u, fontWeight: 800 }}>
                <span style={{ color: theme.accent }}>{number}</span> {title}
              </div>
              <div
                style={{
                  marginTop: 6 * u,
                  fontSize: sizeWithin(detail, 28 * u, cardWidth - 52 * u),
                  color: theme.muted,
                }}
              >
                {detail}
              </div>
            </div>
          )
        })}
      <div
        style={{
          position: "absolute",
          right: width - box.right,
          bottom: height - box.bottom,
          fontSize: 28 * u,
          lineHeight: 1.2,
          color: theme.muted,
        }}
      >
        {text("footer")}
      </div>
    </div>
  )
}

/** A printed page; `opacityOf` tells how much is left of each line. */
function Print({ right, opacityOf }: { right: number; opacityOf: (line: number) => number }) {
  // Each number is a line's share of the space between x = 150 and `right`, giving a ragged edge.
  // With `right` at 540 the fourth line ends at 150 + 390 * 0.6 = 384. Lines lie 60 apart from y =
  // 112, and other drawings rely on that spacing.
  return [1, 0.92, 0.97, 0.6, 0.95, 1, 0.88, 0.45].map((share, i) => (
    <path
      key={i}
      d={`M150 ${112 + 60 * i}H${150 + (right - 150) * share}`}
      stroke={PRINT}
      strokeWidth={16}
      opacity={opacityOf(i)}
    />
  ))
}

/** What was read fades line by line; then a margin is left free for one's own words. */
function Margin({ accent, shown }: PageProps) {
  // Controls the dashed margin and also lifts the pencil from y = 330 to 300. The print fades
  // earlier, in scattered order: `(line * 5) % 8` gives each of the eight lines its own slot
  // because 5 and 8 share no factor. Lines go in the order 0, 5, 2, 7, 4, 1, 6, 3, starting 1 to
  // 2.96 seconds into the first sentence, and keep 0.18 of their opacity.
  const free = shown(1)
  return (
    <>
      <Print right={540} opacityOf={line => 1 - 0.82 * shown(0, 1 + 0.28 * ((line * 5) % 8))} />
      <g opacity={free}>
        <rect
          x={580}
          y={84}
          width={220}
          height={480}
          rx={12}
          fill={accent}
          fillOpacity={0.07}
          stroke={accent}
          strokeWidth={4}
          strokeDasharray="16 14"
        />
        <Pencil x={620} y={330 - 30 * free} accent={accent} />
      </g>
    </>
  )
}

/**
 * The tip is the origin of the drawing, so `x` and `y` say where the point touches the paper and
 * the rotation swings the body up to the right around it. The dark tip comes last so that it
 * covers the wood.
 */
function Pencil({ x, y, accent }: { x: number; y: number; accent: string }) {
  return (
    <g transform={`translate(${x} ${y}) rotate(-52)`} stroke={INK} strokeWidth={4}>
      <path d="M0 0L38 -17V17Z" fill="#f2d9b0" />
      <path d="M38 -17H190V17H38Z" fill={accent} />
      <path d="M190 -17H212Q222 -17 222 0T212 17H190Z" fill="#e8a9a0" />
      <path d="M0 0L13 -6V6Z" fill={INK} />
    </g>
  )
}

/** One line of the print leads to a question of one's own. */
function Question({ accent, shown, text }: PageProps) {
  // The highlight at y = 232 lies on the third printed line (112 + 2 * 60), so the two must move
  // together. The eighth line, at y = 532, is hidden because the follow-up question needs that
  // space. Its underline grows both ways from x = 470: at half way it runs from 355 to 585.
  const [asked, follows] = [shown(0, 0.5), shown(1)]
  return (
    <>
      <Print right={450} opacityOf={line => (line > 6 ? 0 : 0.45)} />
      <g opacity={asked}>
        <path d="M150 232H430" stroke="#f4c84f" strokeWidth={34} opacity={0.55} />
        <path d="M462 232Q510 232 532 262" stroke={accent} strokeWidth={6} strokeDasharray="2 14" />
        <circle cx={656} cy={290} r={118} fill={accent} fillOpacity={0.1} stroke={accent} strokeWidth={6} />
        <g transform={`translate(656 290) scale(${0.7 + 0.3 * asked})`}>
          <Label x={0} y={62} text={text("questionMark")} size={176} width={200} color={accent} anchor="middle" />
        </g>
      </g>
      <g opacity={follows}>
        <Label x={470} y={556} text={text("questionLabel")} size={46} width={640} color={INK} anchor="middle" />
        <path d={`M${470 - 230 * follows} 582H${470 + 230 * follows}`} stroke={accent} strokeWidth={5} />
      </g>
    </>
  )
}

/** Notes with the same mark are joined; those that disagree are circled. */
function Comparison({ accent, shown, clues }: PageProps) {
  // The ellipse waits 1.6 seconds after the joining lines begin. Its `pathLength` of 1 makes the
  // dash a fraction of the outline, so 0.25 draws a quarter. `circled && 1` hides it at 0, where
  // the round line caps would still leave a dot.
  const [joined, circled] = [shown(1), shown(1, 1.6)]
  // One row per pair, left mark then right. Only the middle row differs, and that is fixed in
  // three more places: the `row === 1` fill, the joins at y = 204 and 494, and the ellipse at y =
  // 349. Those heights are the card centres, 150 + 145 * row + 54.
  const marks = [
    ["M-18 0A18 18 0 0 1 18 0A18 18 0 0 1 -18 0Z", "M-18 0A18 18 0 0 1 18 0A18 18 0 0 1 -18 0Z"],
    ["M0 -20L20 16H-20Z", "M-17 -17H17V17H-17Z"],
    ["M0 -22L22 0L0 22L-22 0Z", "M0 -22L22 0L0 22L-22 0Z"],
  ]
  // The right column follows the left by 0.9 seconds. The columns end at 430 and resume at 510,
  // and the joins grow across that gap from 434 to 506.
  return (
    <>
      {[140, 510].map((x, side) => (
        <g key={x} opacity={shown(0, 0.9 * side)}>
          <Label x={x + 145} y={112} text={clues[side]} size={40} width={290} color={INK} anchor="middle" />
          {marks.map((pair, row) => (
            <g key={row} transform={`translate(${x} ${150 + 145 * row})`}>
              <rect width={290} height={108} rx={12} fill="#f6eedd" stroke="#dccfb8" strokeWidth={2} />
              <path d={pair[side]} transform="translate(48 54)" fill={row === 1 ? accent : GREEN} />
              <path d={`M96 40H${side ? 250 : 232}M96 70H${side ? 196 : 214}`} stroke={PRINT} strokeWidth={12} />
            </g>
          ))}
        </g>
      ))}
      {[204, 494].map(y => (
        <path key={y} d={`M434 ${y}H${434 + 72 * joined}`} stroke={GREEN} strokeWidth={10} opacity={joined} />
      ))}
      <ellipse
        cx={470}
        cy={349}
        rx={358}
        ry={70}
        stroke={accent}
        strokeWidth={7}
        pathLength={1}
        strokeDasharray={`${circled} 1`}
        opacity={circled && 1}
      />
    </>
  )
}

/** A small thing to try: it is ticked, steps lead on, and the faded lines come back. */
function FirstStep({ accent, shown }: PageProps) {
  // `planned` draws the box and its two lines; `done` draws the tick, using the same dash method
  // as the ellipse in `Comparison`, and brightens the half disc from 0.35 to 1. The printed lines
  // return from 0.15 to full, one after another, 0.6 to 1.6 seconds into the second sentence.
  const [planned, done] = [shown(0, 0.4), shown(1)]
  // Steps appear 0.35 seconds apart, from 1.4 to 3.15 seconds into the first sentence. Odd ones
  // sit 32 higher and each rises 10 more: step 0 is at (170, 452), step 1 at (238, 410). They are
  // drawn around 0,0 so that the rotation tilts each in place.
  const steps = [0, 1, 2, 3, 4, 5]
  return (
    <>
      <g opacity={planned}>
        <rect x={150} y={92} width={74} height={74} rx={12} fill="#fff" stroke={INK} strokeWidth={6} />
        <path d={`M256 116H${256 + 420 * planned}M256 148H${256 + 270 * planned}`} stroke={INK} strokeWidth={14} />
      </g>
      <path
        d="M164 128L184 150L226 88"
        stroke={accent}
        strokeWidth={14}
        pathLength={1}
        strokeDasharray={`${done} 1`}
        opacity={done && 1}
      />
      <path
        d="M640 452A92 92 0 0 1 824 452Z"
        fill="#f4c84f"
        opacity={0.35 + 0.65 * done}
        transform="translate(-40 0)"
      />
      <path d="M560 452H820" stroke={INK} strokeWidth={5} />
      {steps.map(i => (
        <ellipse
          key={i}
          cx={0}
          cy={0}
          rx={24}
          ry={11}
          fill={accent}
          opacity={shown(0, 1.4 + 0.35 * i)}
          transform={`translate(${170 + 68 * i} ${(i % 2 ? 420 : 452) - 10 * i}) rotate(-8)`}
        />
      ))}
      {[224, 270].map((y, i) => (
        <path
          key={y}
          d={`M150 ${y}H${i ? 560 : 780}`}
          stroke={PRINT}
          strokeWidth={16}
          opacity={0.15 + 0.85 * shown(1, 0.6 + 0.4 * i)}
        />
      ))}
      {[520, 566].map((y, i) => (
        <path
          key={y}
          d={`M150 ${y}H${i ? 610 : 790}`}
          stroke={PRINT}
          strokeWidth={16}
          opacity={0.15 + 0.85 * shown(1, 1.2 + 0.4 * i)}
        />
      ))}
    </>
  )
}

// kit ../texts.tsx
import type { SceneMeta } from "@quenlomir/scene"

/** As the storyboard sets it, or else as `meta` does. */
function paramOf(params: Readonly<Record<string, unknown>>, key: string): unknown {
  // `??` replaces only null and undefined, so an empty string set in the storyboard stays empty. A
  // key that is unknown, or described by a bare string, has no default and gives undefined.
  const spec = (meta.params as SceneMeta["params"])?.[key]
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
  weight?: number
  anchor?: "start" | "middle"
}

/**
 * `y` is the baseline of the text, not its top. Eight Chinese characters count as 8 ems, so at a
 * width of 640 they keep size 46; twenty would shrink to 32. Ems count as at least 1, which keeps
 * an empty text from dividing by zero.
 */
function Label({ x, y, text = "", size, color, width, weight = 800, anchor = "start" }: LabelProps) {
  return (
    <text x={x} y={y} textAnchor={anchor} fontSize={sizeWithin(text, size, width)} fontWeight={weight} fill={color}>
      {text}
    </text>
  )
}
// end of kit
