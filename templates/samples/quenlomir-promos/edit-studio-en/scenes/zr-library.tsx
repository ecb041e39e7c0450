// The edit-studio film, second scene: samples that play where the cursor rests.

export const meta = {
  title: "2 · The sample library",
  description: "The cursor hops from sample to sample on the beat, and each one plays under it.",
  params: {
    answer: { label: "Answer", type: "text", default: "Sorvane: no waiting" },
    title: { label: "Headline", type: "text", default: "Rest on a sample, and it plays" },
    count: { label: "Line at the right", type: "text", default: "Samples to watch, copy and change" },
    showAll: { label: "Last tile", type: "text", default: "Show all" },
    cards: {
      label: "Samples",
      type: "list",
      item: [
        { key: "no", label: "No." },
        { key: "title", label: "Title" },
        { key: "tag", label: "Tag" },
      ],
    },
  },
}

import type { SceneInput } from "@quenlomir/scene"

// kit ../studio-kit/kit.tsx
import type { CSSProperties, ReactNode } from "react"

/**
 * Length of one beat in seconds at 124 beats per minute, about 0.484. beatOf divides by it to turn
 * seconds into beats, and the tiles multiply by it to turn beats back into seconds.
 */
const BEAT = 60 / 124
const BAR = 4 * BEAT
const MONO = '"SF Mono", Menlo, Monaco, Consolas, monospace'

/**
 * With the defaults this pins a value to 0..1, which keeps hit from running past either end of a
 * move.
 */
const clamp = (v: number, a = 0, b = 1) => Math.min(b, Math.max(a, v))
/**
 * t is not clamped here, so a t outside 0..1 goes beyond a or b. Callers pass eased progress that
 * already stays in range.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t
/** The progress of a move that starts at beat `at` and lasts `len` beats. */
const hit = (b: number, at: number, len = 1) => clamp((b - at) / len)

/**
 * Fast start, soft landing: half way through a move it has already covered 1 - 2^-5, about 0.97.
 * The first test returns an exact 1, because the formula alone would stop at about 0.999.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))
/**
 * The mirror of outExpo: at 0.5 it gives only 2^-5, about 0.03, and nearly all of the change comes
 * at the end. The test for 0 matters because the formula would leave about 0.001 there, so a layer
 * meant to be invisible would not be quite transparent.
 */
const inExpo = (x: number) => (x <= 0 ? 0 : 2 ** (10 * clamp(x) - 10))
function inOut(x: number): number {
  const t = clamp(x)
  // Two cubic halves that meet at 0.5: an input of 0.25 gives 0.0625 and 0.75 gives 0.9375.
  return t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2
}

/** Beats since the scene's first bar line, in the exact time of the music. */
function beatOf({ params, frame, fps }: SceneInput): number {
  // f0 is added to the frame and so counts in frames, while bar0 counts in bars; either one counts
  // as 0 if missing or not a number. With fps 30, f0 232 and bar0 4, frame 0 is 7.733 s minus
  // 7.742 s, about -0.018 beats. The result can thus be slightly negative, and code that takes b %
  // 1 has to allow for it.
  return (((Number(params.f0) || 0) + frame) / fps - (Number(params.bar0) || 0) * BAR) / BEAT
}

/**
 * Accepts just the six-digit form, because channelsOf cuts at fixed positions and alpha appends
 * two more digits. A short form such as #fff would break both.
 */
const HEX = /^#[0-9a-f]{6}$/i
const channelsOf = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
/**
 * Expects 0 to 255. The padding keeps small values at two digits, so 10 becomes "0a" and the
 * joined colour keeps its length.
 */
const hexOf = (value: number) => Math.round(value).toString(16).padStart(2, "0")

function mix(a: string, b: string, t: number): string {
  const to = channelsOf(b)
  // Each channel is blended on its own. With the fallback colours and t = 0.16, red goes from 10
  // towards 242 and lands on 47.12, and the whole colour becomes #2f3232.
  return `#${channelsOf(a)
    .map((channel, i) => hexOf(lerp(channel, to[i], t)))
    .join("")}`
}

/**
 * Appends the opacity as a fourth pair of digits: 0.25 is 63.75, rounds to 64 and adds "40". The
 * input must be a six-digit colour, which is what kit hands out.
 */
const alpha = (hex: string, a: number) => hex + hexOf(clamp(a) * 255)

function kit({ theme }: SceneInput) {
  // A theme colour in any other notation, or none at all, is replaced by the fallback, so mix and
  // alpha never receive text they can't parse.
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  const [bg, ink] = [themed(theme?.background, "#0A0D0E"), themed(theme?.text, "#F2F3EF")]
  // The panel and line shades are mixed from the background towards the text colour, so they
  // follow a light theme as well as a dark one.
  return {
    bg,
    ink,
    mute: themed(theme?.muted, "#8A9691"),
    lime: themed(theme?.accent, "#C9F65A"),
    panel: mix(bg, ink, 0.045),
    panel2: mix(bg, ink, 0.085),
    line: mix(bg, ink, 0.16),
  }
}

type Kit = ReturnType<typeof kit>

/** A missing text is the default; an empty one stays empty. */
const txt = ({ params }: SceneInput, key: string) => {
  const declared: Record<string, { default?: unknown }> = meta.params as Record<string, object>
  // The test is ?? and not ||, so an empty text given on purpose survives. A key with neither a
  // value nor a declared default gives an empty string, not "undefined".
  return String(params[key] ?? declared[key]?.default ?? "")
}

/**
 * All positions and sizes in the scene are written for this 1920 by 1080 area; Stage scales it to
 * the real width.
 */
const STAGE: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }
/**
 * The extra styles are spread last, so they can override even position, left and top.
 */
const at = (left: number, top: number, more?: CSSProperties): CSSProperties => ({
  position: "absolute",
  left,
  top,
  ...more,
})
const ONE_LINE: CSSProperties = { whiteSpace: "nowrap" }

function Stage({ props, C, children }: { props: SceneInput; C: Kit; children: ReactNode }) {
  // The scale comes from the width alone and starts at the top left corner. At a width of 960
  // everything is drawn at half size. The outer box fills the frame with the background and cuts
  // off what sticks out.
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: C.bg, fontFamily: props.fonts.text }}>
      <div style={{ ...STAGE, transform: `scale(${props.width / 1920})`, transformOrigin: "0 0", color: C.ink }}>
        {children}
      </div>
    </div>
  )
}

function Mark({ h, ink, lime }: { h: number; ink: string; lime: string }) {
  // The width follows from the height by the proportions of the viewBox, 69 to 66, so a height of
  // 110 gives a width of 115 and the drawing is never distorted.
  return (
    <svg
      viewBox="16 20 69 66"
      height={h}
      width={(h * 69) / 66}
      style={{ display: "block", flex: "none", overflow: "visible" }}
    >
      <rect x={16} y={20} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={43.5} width={68} height={13} rx={6.5} fill={ink} />
      <rect x={16} y={67} width={41.4} height={13} rx={6.5} fill={ink} />
      <path
        d="M64.5 62.13L84.98 73.5L64.5 84.88Z"
        fill={lime}
        stroke={lime}
        strokeWidth={2.73}
        strokeLinejoin="round"
      />
    </svg>
  )
}

/** Shows a line from left to right. */
const wiped = (p: number): CSSProperties => ({ clipPath: `inset(-20% ${100 - 100 * p}% -20% 0)` })
// end of kit

// kit ../studio-kit/library.tsx
type Card = { no: string; title: string; tag: string }
type LibraryCut = {
  cards: Card[]
  /** On the covers themselves. */
  titles: string[]
  /**
   * Text of the badge on a lit tile, after the ▶ sign.
   */
  live: string
  /** The sentence that is changed later in the film, with its day before and after. */
  task: string
  /**
   * The last cover shows the first entry up to 0.5 s of its own time and the second one after
   * that.
   */
  days: [string, string]
}

/**
 * One row for each cover: upper sky, lower sky, accent. The row number is also the index into
 * COVER_ART and cut.titles, so all three must keep the same order and hold seven entries, matching
 * the % 7 in Cover.
 */
const COVER_LOOK = [
  ["#050912", "#162544", "#FFD58A"],
  ["#0B1410", "#1F3A2C", "#C9F65A"],
  ["#07090C", "#1A2230", "#7CF0FF"],
  ["#0C0716", "#2E1A50", "#B79CFF"],
  ["#0A0604", "#2A160A", "#FFB547"],
  ["#04101A", "#0E3550", "#58C8FF"],
  ["#071008", "#12301A", "#C9F65A"],
]
const PALE = "#F4F1EA"

/**
 * Card width, cover height, height of the text strip, gap, and the left and top edge of the grid.
 * Four cards of 420, three gaps of 18 and two margins of 93 make exactly 1920, so changing one of
 * them calls for adjusting the others.
 */
const [CW, CH, BODY, GAP, GX, GY] = [420, 236, 76, 18, 93, 290]
/**
 * Index of the card that grows at beat 15. The last entry of HOPS has to name the same card, or
 * the cursor would press one tile while another opens.
 */
const PICK = 0
/**
 * Fills rows of four from the left. Card 5 is in column 1 of row 1, so x = 93 + 438 = 531 and y =
 * 290 + 330 = 620.
 */
const cardPos = (i: number) => ({ x: GX + (i % 4) * (CW + GAP), y: GY + Math.floor(i / 4) * (CH + BODY + GAP) })

/** Where the cursor lands: on quarters, on eighths, on sixteenths, and on the card that it takes. */
const HOPS: [beat: number, card: number][] = [
  [5, 1],
  [6, 5],
  [7, 2],
  [8, 6],
  [9, 3],
  [9.5, 4],
  [10, 0],
  [10.5, 5],
  [11, 2],
  [11.5, 6],
  [12, 1],
  [12.25, 4],
  [12.5, 3],
  [12.75, 5],
  [13, 2],
  [13.25, 6],
  [13.5, 1],
  [13.75, 4],
  [14, 3],
  [14.25, 5],
  [14.5, 2],
  [14.75, 6],
  [15, 0],
]

/**
 * The resting point lies right of and below the middle of the cover; for card 0 that is about
 * (353, 427).
 */
const hover = (i: number) => ({ x: cardPos(i).x + 0.62 * CW, y: cardPos(i).y + 0.58 * CH })

function cursorAt(b: number) {
  // Takes the latest hop that has begun, which works only while HOPS is sorted by beat.
  const last = HOPS.findLastIndex(([beat]) => beat <= b)
  if (last < 0) {
    const p = outExpo(hit(b, 4.6, 0.4))
    // Before the first hop the cursor flies in from the lower right between beats 4.6 and 5. Card
    // -1 matches no tile, so nothing lights up on the way.
    return { x: lerp(1500, hover(0).x, p), y: lerp(1000, hover(0).y, p), card: -1, since: 0 }
  }
  const [since, card] = HOPS[last]
  const [before, previous] = HOPS[last - 1] ?? [since - 1, card]
  // A move takes 0.22 beats, or 90 percent of the gap since the previous hop if that is shorter.
  // The smallest gap in the list, 0.25, gives 0.225, so 0.22 applies throughout; hops closer
  // together would shorten the move so that it still ends in time.
  const p = outExpo(hit(b, since, Math.min(0.22, 0.9 * (since - before))))
  return { x: lerp(hover(previous).x, hover(card).x, p), y: lerp(hover(previous).y, hover(card).y, p), card, since }
}

type CoverProps = { v: number; t: number; C: Kit; font: string; cut: LibraryCut }

/** The little film of a cell: seven looks, drawn from the second t. */
function Cover({ v, t, font, cut }: CoverProps) {
  // Wraps the cell number, so cells beyond the seventh would reuse the looks from the start.
  const k = v % 7
  const [top, bottom, a] = COVER_LOOK[k]
  // Gradient ids are shared by the whole page, so each cell needs its own prefix; otherwise one
  // cover could pick up the colours of another.
  const id = `cover-${v}`
  const glow = (cx: number, cy: number, r: number, opacity = 1) => (
    <circle cx={cx} cy={cy} r={r} fill={`url(#${id}-glow)`} opacity={opacity} />
  )
  // Paint order matters here: sky, soft glow, the drawing, the title, and last the dark edge,
  // which lies over everything including the title. All motion derives from t, so the same t gives
  // the same picture and frames can be drawn in any order.
  return (
    <svg
      viewBox="0 0 160 90"
      width="100%"
      height="100%"
      preserveAspectRatio="xMidYMid slice"
      style={{ display: "block" }}
    >
      <linearGradient id={`${id}-sky`} x2="0" y2="1">
        <stop offset="0" stopColor={top} />
        <stop offset="1" stopColor={bottom} />
      </linearGradient>
      <radialGradient id={`${id}-glow`}>
        <stop offset="0" stopColor={a} stopOpacity={0.55} />
        <stop offset="1" stopColor={a} stopOpacity={0} />
      </radialGradient>
      <radialGradient id={`${id}-edge`} r="0.75">
        <stop offset="0.6" stopOpacity={0} />
        <stop offset="1" stopOpacity={0.55} />
      </radialGradient>
      <rect width={160} height={90} fill={`url(#${id}-sky)`} />
      {glow(80 + 30 * Math.sin(k), 40, 70, 0.45)}
      {COVER_ART[k]({ t, a, glow, cut })}
      <text x={10} y={16} fontSize={10} fontWeight={800} fontFamily={font} fill={PALE} opacity={0.92}>
        {cut.titles[k]}
      </text>
      <rect width={160} height={90} fill={`url(#${id}-edge)`} />
    </svg>
  )
}

/**
 * What each drawing receives: its time in seconds, the accent colour, the glow helper and the
 * texts of the cut.
 */
type Art = { t: number; a: string; glow: (cx: number, cy: number, r: number) => ReactNode; cut: LibraryCut }

const COVER_ART: ((art: Art) => ReactNode)[] = [
  ({ t, a, glow }) => (
    <>
      <circle cx={128} cy={22} r={7} fill={PALE} opacity={0.9} />
      {Array.from({ length: 11 }, (_, i) => {
        // A fixed formula stands in for chance, so the skyline is the same in every frame. For
        // these eleven houses the remainder is 3 * i, and the heights rise from 18 to 48.
        const [x, height] = [6 + 14 * i, 18 + ((37 * i) % 34)]
        return (
          <g key={i}>
            <rect x={x} y={90 - height} width={12} height={height} fill="#0B1222" />
            {Array.from({ length: Math.floor(height / 6) }, (_, j) => {
              // The windows come on in groups during the first half second. At t = 0 none is lit,
              // at 0.25 those with remainder 0 or 1, and from 0.5 on all but those with remainder
              // 4.
              const isLit = (7 * i + 3 * j) % 5 < 4 * clamp(2 * t)
              return (
                <rect
                  key={j}
                  x={x + 3}
                  y={92 - height + 6 * j}
                  width={2}
                  height={2}
                  fill={a}
                  opacity={isLit ? 0.95 : 0.15}
                />
              )
            })}
          </g>
        )
      })}
      {glow(80, 70, 60)}
    </>
  ),
  ({ t, a, glow }) => (
    <>
      <rect x={22} y={26} width={58} height={44} rx={3} fill="#E9E4D6" opacity={0.92} />
      {[0, 1, 2, 3].map(i => (
        <rect key={i} x={28} y={34 + 8 * i} width={i % 2 ? 32 : 44} height={2.5} fill="#5A6157" />
      ))}
      <path d="M86 48H104M99 43L104 48L99 53" fill="none" stroke={a} strokeWidth={2.5} />
      <rect x={108} y={28} width={40} height={40} rx={4} fill="#13261C" stroke={a} strokeWidth={1.5} />
      <path d={`M123 ${40 + 2 * Math.sin(3 * t)}L135 48L123 ${56 - 2 * Math.sin(3 * t)}Z`} fill={a} />
      {glow(128, 48, 30)}
    </>
  ),
  ({ t, a, glow }) => (
    <>
      <rect x={16} y={24} width={80} height={56} rx={4} fill="#0A0E14" stroke="#2A3442" strokeWidth={1.5} />
      {[0, 1, 2, 3, 4].map(i => {
        // Each line grows to its own length in half a second and starts 0.1 s after the one above,
        // so the fifth begins at 0.4 s and is complete at 0.9 s.
        const width = (30 + ((13 * i) % 34)) * clamp(2 * t - 0.2 * i)
        return (
          <rect
            key={i}
            x={22 + 8 * (i % 2)}
            y={34 + 8 * i}
            width={width}
            height={3}
            rx={1.5}
            fill={i === 2 ? a : "#6C7A8C"}
          />
        )
      })}
      <rect
        x={104}
        y={30}
        width={44}
        height={44}
        rx={3}
        fill="none"
        stroke={a}
        strokeWidth={1.5}
        strokeDasharray="4 3"
      />
      <circle cx={126} cy={52} r={10 + 2 * Math.sin(4 * t)} fill={a} opacity={0.85} />
      {glow(126, 52, 28)}
    </>
  ),
  ({ t, a, glow }) => (
    <>
      <rect x={62} y={8} width={36} height={74} rx={6} fill="#120A22" stroke="#4A3A70" strokeWidth={1.5} />
      <rect x={68} y={40} width={24 * clamp(1.5 * t)} height={3} fill={a} />
      {[0, 1, 2].map(i => (
        <rect key={i} x={68} y={52 + 7 * i} width={18 - 4 * i} height={2.5} fill={PALE} opacity={0.5} />
      ))}
      {glow(80, 44, 26)}
    </>
  ),
  ({ t, a, glow }) => (
    <>
      {Array.from({ length: 14 }, (_, i) => (
        <circle key={i} cx={(23 * i) % 160} cy={8 + ((13 * i) % 40)} r={0.8} fill={PALE} opacity={0.6} />
      ))}
      <path d="M0 64Q40 50 80 60T160 56V90H0Z" fill="#140B05" />
      <rect x={91} y={62} width={2} height={14} fill="#3A2A1A" />
      <circle cx={92} cy={58} r={4} fill={a} />
      {glow(92, 58, 24 + 3 * Math.sin(2 * t))}
    </>
  ),
  ({ t, a, glow }) => {
    const nodes = [
      [30, 30],
      [30, 60],
      [80, 20],
      [80, 45],
      [80, 70],
      [130, 45],
    ]
    // Nodes 0 and 1 are the left column, 2 to 4 the middle and 5 the goal. Each middle node is
    // joined to both left ones and to the goal, which makes nine links.
    const links = [2, 3, 4].flatMap(middle => [0, 1].map(first => [first, middle]).concat([[middle, 5]]))
    // A coordinate pair put into the path text turns into "30,30", which SVG reads as a point. Of
    // the six nodes, two have the accent colour at a time, and the choice moves on every quarter
    // of a second.
    return (
      <>
        {links.map(([from, to]) => (
          <path key={`${from}-${to}`} d={`M${nodes[from]}L${nodes[to]}`} stroke="#2E6A90" />
        ))}
        {nodes.map(([cx, cy], i) => (
          <circle key={i} cx={cx} cy={cy} r={5} fill={(Math.floor(4 * t) + i) % 3 ? "#1C4A66" : a} />
        ))}
        {glow(130, 45, 24)}
      </>
    )
  },
  ({ t, a, glow, cut }) => (
    <>
      <text x={14} y={52} fontSize={14} fontWeight={800} fill={PALE}>
        {cut.task}
      </text>
      <text x={98} y={52} fontSize={14} fontWeight={800} fill={a}>
        {cut.days[t > 0.5 ? 1 : 0]}
      </text>
      <rect x={98} y={56} width={30} height={2.5} fill={a} opacity={0.8} />
      <path d="M130 62L142 70L130 78Z" fill={a} />
      {glow(112, 52, 28)}
    </>
  ),
]

/**
 * Everything is computed afresh from the beat b, with no state kept between frames. The answer
 * stands large in the middle, moves to the corner from beat 3 while the tiles rise, the cursor
 * hops from beat 5, and at 15 the picked tile grows until the scene fades out at 16.
 */
function LibraryScene({ props, cut }: { props: SceneInput; cut: LibraryCut }) {
  const b = beatOf(props)
  const C = kit(props)
  // Drives the answer from the centre to the top left corner. The same value shrinks the text from
  // 120 to 36 and moves its anchor from its middle to its left edge.
  const lift = outExpo(hit(b, 3, 0.9))
  const cursor = cursorAt(b)
  const isPicked = b >= 15
  const grow = inOut(hit(b, 15, 1))
  // A pulse that is 1 on each beat and about 0.03 half a beat later. The double remainder keeps
  // the fraction positive for a negative b; a plain b % 1 would make the exponent positive and the
  // pulse larger than 1. It stops once the card is picked.
  const kick = b < 15 ? Math.exp(-7 * (((b % 1) + 1) % 1)) : 0
  const dim = isPicked ? 1 - 0.75 * grow : 1
  const count = txt(props, "count")
  // Splits off the leading digits, so "120 samples" gives "120" for the large figure while the
  // rest is set beside it. The pattern also matches when there are no digits, so the result is
  // never null.
  const number = /^\d*/.exec(count)![0]
  const given = props.params.cards
  // Cards from the parameters replace the built-in ones as a whole. Seven is the limit because the
  // eighth place belongs to the last tile and HOPS names cards 0 to 6. Covers go by position, not
  // by card, so reordering the list moves the texts but not the pictures.
  const cards = (Array.isArray(given) ? given : cut.cards).slice(0, 7) as Partial<Card>[]
  // The cursor shrinks to 0.88 at the click and springs back, reaching about 0.98 a quarter of a
  // beat later.
  const press = isPicked ? 1 - 0.12 * Math.exp(-8 * (b - 15)) : 1
  // Tiles start 0.12 beats apart along a row, and the second row 0.2 later. Tile 7 starts at 3.56
  // and is in place at 4.26, before the cursor shows up at 4.6.
  const dropped = (i: number) => outExpo(hit(b, 3 + 0.12 * (i % 4) + 0.2 * Math.floor(i / 4), 0.7))
  // The 2 px border counts as part of the size. Children are positioned from inside that border,
  // which is why the cover sits at -2, -2 to line up with the outer edge.
  const box = { width: CW, height: CH + BODY, boxSizing: "border-box", borderRadius: 14, overflow: "hidden" } as const
  // The stacking order is lit tile 1, cursor 2, closing fade 3. Without it a grown tile would
  // slide under its later neighbours.
  return (
    <Stage props={props} C={C}>
      <div
        style={{
          ...STAGE,
          background: `radial-gradient(circle at 50% 60%, ${alpha(C.lime, 0.04 + 0.05 * kick)}, transparent 62%)`,
        }}
      />
      <div
        style={at(lerp(960, GX, lift), lerp(470, 80, lift), {
          ...ONE_LINE,
          display: "flex",
          alignItems: "center",
          gap: lerp(28, 16, lift),
          fontSize: lerp(120, 36, lift),
          fontWeight: 800,
          letterSpacing: lerp(4, 1, lift),
          opacity: outExpo(hit(b, 0, 0.6)),
          translate: `${-50 * (1 - lift)}% -50%`,
        })}
      >
        <Mark h={lerp(110, 40, lift)} ink={C.ink} lime={C.lime} />
        {txt(props, "answer")}
      </div>
      <div
        style={at(GX, 126, {
          ...ONE_LINE,
          ...wiped(outExpo(hit(b, 3.6, 1))),
          fontSize: 64,
          fontWeight: 800,
          letterSpacing: 2,
        })}
      >
        {txt(props, "title")}
      </div>
      <div
        style={{
          ...ONE_LINE,
          position: "absolute",
          right: GX,
          top: 146,
          display: "flex",
          alignItems: "baseline",
          gap: 14,
          color: C.mute,
          fontSize: 30,
          opacity: outExpo(hit(b, 4.2, 0.6)),
        }}
      >
        <span style={{ color: C.lime, fontFamily: MONO, fontSize: 40, fontWeight: 700 }}>{number}</span>
        {count.replace(/^\d+\s*/, "")}
      </div>
      {cards.map(({ no, title, tag }, i) => {
        const isOn = i === cursor.card && b >= 5
        // From beat 15 this card is both on and chosen, since the last hop stays in force. Where
        // the two differ, the chosen case is therefore tested first.
        const isChosen = isPicked && i === PICK
        const isLit = isOn || isChosen
        // Seconds since the cursor arrived, so a cover restarts from 0 at each visit. Idle tiles
        // stand still at 1.2 s, when the windows are lit and the typed lines complete. The bar
        // below fills in 2 s, so one beat takes it to about 24 percent.
        const played = isOn ? (b - cursor.since) * BEAT : 1.2
        const { x, y } = cardPos(i)
        const enter = dropped(i)
        const glow = `0 18px 60px rgba(0,0,0,.6), 0 0 ${24 + 30 * kick}px ${alpha(C.lime, 0.25)}`
        // The picked tile grows from 1 to 1.22 by beat 16, while a tile that is merely visited
        // jumps to 1.045 without easing.
        const scale = isChosen ? 1 + 0.22 * grow : isOn ? 1.045 : 1
        // The picked cover runs on from 1.2 s, the pose it held while idle, so its picture does
        // not jump at the click. It is also exempt from the dimming that takes the other tiles
        // down to a quarter of their opacity.
        return (
          <div
            key={i}
            style={at(x, y, {
              ...box,
              zIndex: isLit ? 1 : 0,
              background: C.panel,
              border: `2px solid ${isLit ? C.lime : C.line}`,
              boxShadow: isLit ? glow : undefined,
              opacity: enter * (isChosen ? 1 : dim),
              transform: `translateY(${60 * (1 - enter)}px) scale(${scale})`,
            })}
          >
            <div
              style={at(-2, -2, { width: CW, height: CH, filter: isLit ? undefined : "saturate(.8) brightness(.78)" })}
            >
              <Cover v={i} t={isChosen ? 1.2 + (b - 15) * BEAT : played} C={C} font={props.fonts.text} cut={cut} />
            </div>
            {isLit && (
              <div
                style={{
                  position: "absolute",
                  right: 12,
                  top: 12,
                  padding: "5px 12px",
                  borderRadius: 8,
                  background: alpha(C.bg, 0.82),
                  color: C.lime,
                  fontFamily: MONO,
                  fontSize: 19,
                  fontWeight: 700,
                  letterSpacing: 1,
                }}
              >
                ▶ {cut.live}
              </div>
            )}
            {isOn && <div style={at(-2, CH - 6, { width: CW * clamp(played / 2), height: 4, background: C.lime })} />}
            <div
              style={at(16, CH + 8, {
                ...ONE_LINE,
                display: "flex",
                justifyContent: "space-between",
                alignItems: "baseline",
                gap: 12,
                width: CW - 36,
              })}
            >
              <span style={{ overflow: "hidden", textOverflow: "ellipsis", fontSize: 25, fontWeight: 700 }}>
                {title}
              </span>
              <span style={{ flex: "none", color: C.mute, fontFamily: MONO, fontSize: 18 }}>{no}</span>
            </div>
            <div style={at(16, CH + 40, { ...ONE_LINE, color: C.mute, fontSize: 17 })}>{tag}</div>
          </div>
        )
      })}
      <div
        style={at(cardPos(7).x, cardPos(7).y, {
          ...box,
          display: "flex",
          flexDirection: "column",
          alignItems: "center",
          justifyContent: "center",
          gap: 10,
          border: `2px dashed ${C.line}`,
          opacity: dropped(7) * dim,
          transform: `translateY(${60 * (1 - dropped(7))}px)`,
        })}
      >
        <span style={{ color: C.lime, fontFamily: MONO, fontSize: 64, fontWeight: 700 }}>{number}</span>
        <span style={{ fontSize: 28, fontWeight: 700 }}>{txt(props, "showAll")} →</span>
      </div>
      {b >= 4.6 && (
        <svg
          width={40}
          height={50}
          style={at(cursor.x, cursor.y, {
            zIndex: 2,
            overflow: "visible",
            opacity: 1 - grow,
            scale: String(press),
            transformOrigin: "0 0",
          })}
        >
          <path
            d="M0 0V38L10 29L17 45L24 42L17 26H30Z"
            fill={C.ink}
            stroke={C.bg}
            strokeWidth={2.5}
            strokeLinejoin="round"
          />
        </svg>
      )}
      <div style={{ ...STAGE, zIndex: 3, background: C.ink, opacity: inExpo(hit(b, 15.55, 0.45)) }} />
    </Stage>
  )
}
// end of kit

const CUT: LibraryCut = {
  cards: [
    { no: "S100", title: "Write It. Watch It, Live.", tag: "Introduction · landscape" },
    { no: "S101", title: "From Handout to Lesson", tag: "Introduction · landscape" },
    { no: "S102", title: "Your agent writes video", tag: "Introduction · landscape" },
    { no: "S103", title: "Say It in a Line", tag: "Introduction · portrait" },
    { no: "S104", title: "The Second Moon", tag: "Introduction · landscape" },
    { no: "S127", title: "How Maps Find the Way", tag: "Explainer · landscape" },
    { no: "S106", title: "Change One Word", tag: "Introduction · landscape" },
  ],
  titles: ["Night city", "A lesson", "Agent", "One line", "A light", "Shortest way", "One word"],
  live: "PLAYS LIVE",
  task: "Launch",
  days: ["Mon", "Wed"],
}

export default function Scene(props: SceneInput) {
  // The cut supplies the texts on the covers, and its cards serve when the parameters hold no
  // list.
  return <LibraryScene props={props} cut={CUT} />
}
