// A notice in four pictures: when the water stops, for whom, what to do before, and when it comes back.
import { ease, type SceneInput, useScene } from "@quenlomir/scene"
import type { ReactNode } from "react"

/**
 * phase is a bare string without a default, so the scene supplies one itself. There must be four
 * building labels because Buildings draws four houses at fixed places, and which of them are
 * affected is set there, not by these texts.
 */
export const meta = {
  title: "社区停水通知",
  aspects: ["landscape", "portrait"],
  params: {
    phase: "画面：time、scope、prepare 或 resume；要换画面，改场景的代码记录",
    eyebrow: { label: "眉题", type: "text", default: "社区通知 / 虚构示例", help: "左上角" },
    headline: { label: "标题", type: "text", default: "" },
    detail: { label: "说明", type: "longtext", default: "", help: "橙线下面" },
    resumeNote: {
      label: "来水提示",
      type: "longtext",
      default: "预计时间，以正式通知为准",
      help: "只在来水画面出现",
    },
    timeLabel: { label: "停水时长", type: "text", default: "计划停水 · 3 小时", help: "时钟下面" },
    buildingLabels: {
      label: "楼栋",
      type: "list",
      default: ["1", "2", "3", "西"],
      min: 4,
      max: 4,
      help: "前三栋停水，第四栋不停",
    },
    scopeLabel: { label: "停水范围", type: "text", default: "东区停水范围", help: "楼栋上面" },
    confirmationMark: { label: "待确认符号", type: "text", default: "？", help: "来水画面左下" },
    confirmationLabel: { label: "待确认说明", type: "text", default: "等待正式确认", help: "符号下面" },
    footer: {
      label: "页脚",
      type: "longtext",
      default: "以上信息仅为示意，请勿据此安排用水",
      help: "右下角",
    },
  },
}

const INK = "#173341"
/**
 * Must stay a six-digit hex colour: the background grid appends two more digits to it as an alpha
 * value.
 */
const BLUE = "#176c85"
const ORANGE = "#f3a847"
const PALE_TEXT = "#65828c"

type PictureProps = {
  /** How far the three steps of a picture have come in. */
  a: number
  /**
   * The second step. The scene also uses it for the orange rule and the detail text, so these come
   * in together with the picture's second part.
   */
  b: number
  /**
   * The last step. Only the prepare and resume pictures read it.
   */
  final: number
  /** From 0 to 1, again and again: water that drips. */
  drip: number
  /** How full the bucket is. */
  level: number
  text: (key: string) => string
  /**
   * One name for each house, from left to right.
   */
  buildings: string[]
}

/**
 * The keys are the values that phase may take. The components are declared further down, which
 * works because function declarations are hoisted. The type promises a component for any key, but
 * an unknown phase gives undefined, and the scene checks for that before drawing.
 */
const PICTURES: Record<string, (props: PictureProps) => ReactNode> = {
  time: Clock,
  scope: Buildings,
  prepare: FilledVessel,
  resume: RunningTap,
}

/**
 * Lengths on the page are multiples of u, while the pictures use the units of their own 800 by 600
 * viewBox and scale with the card. Portrait puts the words under the card, landscape puts them to
 * its left.
 */
export default function WaterNotice(input: SceneInput) {
  const { width, aspect, theme, fonts, params, sentences } = input
  const { t, box, reveal, fadeOut } = useScene(input)
  const text = (key: string) => String(paramOf(params, key) ?? "")
  // Read past paramOf so that a value that is not a list also falls back to the default, since
  // labels.map is called on it later.
  const labels = Array.isArray(params.buildingLabels) ? params.buildingLabels : meta.params.buildingLabels.default
  // Here || is needed rather than ??, because text turns a missing value into an empty string.
  const phase = text("phase") || "time"
  const isPortrait = aspect === "portrait"
  // One pixel of a design 1080 wide in portrait or 1920 wide in landscape. In a landscape scene
  // 1280 wide u is 0.667, so a size of 28 becomes about 18.7 pixels.
  const u = width / (isPortrait ? 1080 : 1920)

  // Without narration, the picture unfolds once a second.
  const cue = (i: number, offset = 0, seconds = 0.68) =>
    sentences.length ? reveal(i, { offset, seconds }) : ease((t - i - offset) / seconds)
  // Without narration b starts at 1 s, level at 1.3 s and final at 2.05 s. level takes 4 s, much
  // longer than the others, so that the bucket fills slowly. drip ignores the cues and starts over
  // every 1.1 s: at t = 2.75 it is 0.5.
  const shown = { a: cue(0), b: cue(1), final: cue(2, 0.05), level: cue(1, 0.3, 4), drip: (t / 1.1) % 1 }
  const { a, b } = shown
  // Eyebrow, card, pipe and footer stay from scene to scene.
  const changing = a * fadeOut(10)

  // Matters in portrait only. A low box moves the card up and caps its height.
  const isCompact = box.height < 1200 * u
  // Height kept free for the words under the card. The resume picture needs 100 more for its extra
  // note.
  const textRoom = (phase === "resume" ? 342 : 242) * u
  const cardTop = box.top + (isCompact ? 190 : 285) * u
  // The smallest of the limits wins. Take u = 1 and a compact box from 60 to 1210 in the resume
  // phase: the card starts at 250, and the limits are 586.5, 760 and 1210 - 250 - 34 - 342 = 584.
  // At 584 the words start at 868 and have exactly 342 left. When the box is not compact, infinity
  // takes the third limit out of play.
  const card = isPortrait
    ? {
        left: box.left + 12 * u,
        top: cardTop,
        width: box.width - 24 * u,
        height: Math.min(
          0.51 * box.height,
          760 * u,
          isCompact ? box.bottom - cardTop - 34 * u - textRoom : Number.POSITIVE_INFINITY,
        ),
      }
    : {
        left: box.left + 0.45 * box.width,
        top: box.top + 55 * u,
        width: 0.53 * box.width,
        height: box.height - 110 * u,
      }
  // The gap of 34 must equal the one subtracted in the card's height, or the reserved room no
  // longer fits. In landscape the words take 40 percent of the box and the card starts at 45
  // percent.
  const words = isPortrait
    ? { left: card.left, top: card.top + card.height + 34 * u, width: card.width }
    : { left: box.left + 20 * u, top: box.top + 175 * u, width: 0.4 * box.width }
  // One faint line, 1 pixel thick. The background uses it twice, once turned by 90 degrees, and
  // repeats it every 48 units to make a grid.
  const line = `${BLUE}0f 1px, transparent 1px`
  // The capital letter is needed: JSX would take a lower-case name for an HTML tag.
  const Picture = PICTURES[phase]

  // The rule, the detail and the note have opacity or width b inside a block that already fades
  // with changing, so they arrive after the headline and leave with it. The pipe stands outside
  // the fading group. The footer is placed from the right and bottom edges, so the box's margins
  // are converted to distances from there.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: `linear-gradient(${line}), linear-gradient(90deg, ${line}), ${theme.background}`,
        backgroundSize: `${48 * u}px ${48 * u}px`,
        color: INK,
        fontFamily: fonts.text,
      }}
    >
      <div
        style={{
          position: "absolute",
          left: box.left + 12 * u,
          top: box.top + 8 * u,
          fontSize: 28 * u,
          fontWeight: 800,
          letterSpacing: "0.18em",
          color: theme.accent,
        }}
      >
        {text("eyebrow")}
      </div>
      <div style={{ position: "absolute", ...words, opacity: changing }}>
        <div
          style={{
            fontSize: (isPortrait ? 75 : 82) * u,
            fontWeight: 840,
            lineHeight: 1.14,
            letterSpacing: "-0.04em",
            overflowWrap: "anywhere",
            textWrap: "balance",
          }}
        >
          {text("headline")}
        </div>
        <div
          style={{
            width: 100 * u,
            height: 6 * u,
            marginTop: 32 * u,
            borderRadius: 3 * u,
            background: theme.accent,
            transform: `scaleX(${b})`,
            transformOrigin: "left",
          }}
        />
        <div
          style={{
            marginTop: 26 * u,
            fontSize: (isPortrait ? 35 : 34) * u,
            lineHeight: 1.35,
            textWrap: "balance",
            color: theme.muted,
            opacity: b,
          }}
        >
          {text("detail")}
        </div>
        {phase === "resume" && (
          <div
            style={{
              marginTop: 30 * u,
              padding: `${15 * u}px ${18 * u}px`,
              borderLeft: `${5 * u}px solid ${theme.accent}`,
              background: "#d6e8ea",
              fontSize: 28 * u,
              lineHeight: 1.3,
              opacity: b,
            }}
          >
            {text("resumeNote")}
          </div>
        )}
      </div>
      <div
        style={{
          position: "absolute",
          ...card,
          boxSizing: "border-box",
          overflow: "hidden",
          borderRadius: 28 * u,
          border: `${2 * u}px solid #b5d0d4`,
          background: "linear-gradient(#f7fbf9, #e3f0f0)",
          boxShadow: "0 22px 70px #27647329",
        }}
      >
        <svg
          viewBox="0 0 800 600"
          width="100%"
          height="100%"
          fill="none"
          strokeLinecap="round"
          strokeLinejoin="round"
          style={{ overflow: "visible" }}
          role="img"
          aria-label={meta.title}
        >
          <circle cx={654} cy={105} r={160} fill="#bde3e9" opacity={0.48} />
          <circle cx={125} cy={520} r={138} fill="#cfe7e8" opacity={0.52} />
          <MainPipe isFlowing={phase !== "time" && phase !== "scope"} opacity={phase === "resume" ? b : 0.5} />
          {Picture && (
            <g opacity={changing}>
              <Picture {...shown} text={text} buildings={labels.map(String)} />
            </g>
          )}
        </svg>
      </div>
      <div
        style={{
          position: "absolute",
          right: width - box.right,
          bottom: input.height - box.bottom,
          fontSize: 28 * u,
          lineHeight: 1.2,
          letterSpacing: "0.04em",
          color: theme.muted,
        }}
      >
        {text("footer")}
      </div>
    </div>
  )
}

/**
 * A wide pale stroke is the pipe and a thinner one inside it the water. Dashes stand for water
 * that does not flow.
 */
function MainPipe({ isFlowing, opacity }: { isFlowing: boolean; opacity: number }) {
  // The gradient needs userSpaceOnUse. A horizontal line has a bounding box without height, and a
  // gradient measured by such a box would not be painted.
  return (
    <>
      <linearGradient id="main-water" gradientUnits="userSpaceOnUse" x1={80} y1={490} x2={720} y2={490}>
        <stop stopColor="#69bdd0" />
        <stop offset={1} stopColor={BLUE} />
      </linearGradient>
      <path d="M80 490H720" stroke="#b8d7da" strokeWidth={24} />
      <path
        d="M80 490H720"
        stroke="url(#main-water)"
        strokeWidth={12}
        strokeDasharray={isFlowing ? undefined : "40 14"}
        opacity={opacity}
      />
    </>
  )
}

/**
 * The hands stand at nine o'clock, and the orange arc runs clockwise from 9 to 12, a quarter of
 * the dial or three hours. Hands and arc are fixed, so a different duration in timeLabel needs new
 * paths here as well.
 */
function Clock({ b, text }: PictureProps) {
  // pathLength={1} makes the whole arc count as 1, so a dash of length b shows just that fraction:
  // at b = 0.5 it reaches half past ten. The twelve marks are one path turned by 30 degrees an
  // hour about the centre, 400, 260.
  return (
    <>
      <circle cx={400} cy={260} r={164} fill="#fff" stroke={BLUE} strokeWidth={11} />
      <circle cx={400} cy={260} r={128} fill="#eaf3f5" />
      {Array.from({ length: 12 }, (_, hour) => (
        <path key={hour} d="M400 117V132" stroke={BLUE} strokeWidth={5} transform={`rotate(${30 * hour} 400 260)`} />
      ))}
      <path
        d="M254 260A146 146 0 0 1 400 114"
        stroke={ORANGE}
        strokeWidth={24}
        strokeLinecap="butt"
        pathLength={1}
        strokeDasharray={`${b} 1`}
        opacity={b && 0.9}
      />
      <path d="M400 260H295" stroke={INK} strokeWidth={11} />
      <path d="M400 260V148" stroke={INK} strokeWidth={9} />
      <circle cx={400} cy={260} r={13} fill={BLUE} />
      <g opacity={b}>
        <path d="M220 452H580" stroke={BLUE} strokeWidth={8} />
        <circle cx={220} cy={452} r={14} fill={BLUE} />
        <circle cx={580} cy={452} r={14} fill={BLUE} />
        <Label x={400} y={555} text={text("timeLabel")} size={27} width={700} color={BLUE} anchor="middle" />
      </g>
    </>
  )
}

/**
 * The houses are 108 wide and stand 145 apart, which leaves gaps of 37. The bar above runs from
 * 180 to 510, from within the first house to within the third, so it leaves out the fourth.
 */
function Buildings({ b, text, buildings }: PictureProps) {
  return (
    <>
      {[130, 275, 420, 565].map((x, i) => {
        // The first three houses are affected whatever their labels say. A change here also needs
        // a new bar and a new label position above.
        const isAffected = i < 3
        // Only the house itself is dimmed. Its label stays outside the inner group at full
        // opacity, so that it remains readable, and gets a paler colour instead.
        return (
          <g key={x}>
            <g opacity={isAffected ? 1 : 0.44}>
              <rect
                x={x}
                y={183}
                width={108}
                height={250}
                rx={8}
                fill={isAffected ? "#d3eaed" : "#e7edeb"}
                stroke={isAffected ? BLUE : "#8da5a8"}
                strokeWidth={5}
              />
              {[215, 277, 339].flatMap(y =>
                [18, 62].map(dx => (
                  <rect key={`${dx} ${y}`} x={x + dx} y={y} width={26} height={31} rx={3} fill="#f9fcfa" />
                )),
              )}
            </g>
            <Label
              x={x + 54}
              y={473}
              text={buildings[i]}
              size={29}
              width={130}
              color={isAffected ? BLUE : PALE_TEXT}
              anchor="middle"
            />
          </g>
        )
      })}
      <g opacity={b}>
        <path d="M180 145H510" stroke={BLUE} strokeWidth={7} />
        <Label x={345} y={126} text={text("scopeLabel")} size={28} width={430} color={BLUE} anchor="middle" />
      </g>
    </>
  )
}

/** The bucket fills under the tap; then the tap is closed. */
function FilledVessel({ b, final, drip, level }: PictureProps) {
  // The water rises from y = 452 to 380. Its half width grows with it from 57 to 66.4, which
  // follows the slanting walls. At level 0 that gives x = 302 and 416, the same corners as the
  // foot of the water path.
  const surface = 452 - 72 * level
  // The bucket is narrower at its foot.
  const half = 57 + (452 - surface) * 0.13
  // The drop falls from the tap to the surface, 452 - 386 = 66 units at first and less as the
  // water rises. At full level the difference is -6, and Math.max keeps the drop from moving
  // upward. It fades out as final brings in the ring round the handle and the tick.
  return (
    <>
      <path d="M154 246H332Q359 246 359 272V314" stroke={BLUE} strokeWidth={28} />
      <path d="M247 203V246" stroke={BLUE} strokeWidth={15} />
      <path d="M202 203H293" stroke={BLUE} strokeWidth={24} />
      <circle cx={359} cy={299} r={20} fill={ORANGE} stroke={BLUE} strokeWidth={7} />
      <g opacity={b}>
        <path
          d={`M${359 - half} ${surface}Q359 ${surface + 12} ${359 + half} ${surface}L416 452Q414 466 398 466H320Q304 466 302 452Z`}
          fill="#8fcbd8"
        />
        <g transform={`translate(0 ${Math.max(0, surface - 386) * drip})`} opacity={1 - final}>
          <path d="M359 326Q372 355 372 372A13 13 0 0 1 346 372Q346 355 359 326Z" fill="#6db9ca" />
        </g>
      </g>
      <path
        d="M284 330L301 452Q304 470 323 470H395Q414 470 417 452L434 330"
        fill="#d9ebeb"
        fillOpacity={0.3}
        stroke={BLUE}
        strokeWidth={8}
      />
      <g opacity={final}>
        <circle cx={247} cy={202} r={38} stroke={ORANGE} strokeWidth={6} />
        <path d="M530 328L574 374L668 272" stroke={BLUE} strokeWidth={20} />
      </g>
    </>
  )
}

/** The first water is brown; then it is clear. */
function RunningTap({ b, final, drip, text }: PictureProps) {
  // The share of blue follows final: 0 is all brown, 0.5 an even mix, 1 all blue. The drop and the
  // splash share this colour.
  const water = `color-mix(in srgb, #64b9ce ${Math.round(100 * final)}%, #b98d4f)`
  // The splash widens from 55 to 100 percent while the drop grows, then both start again.
  const splash = 0.55 + 0.45 * drip
  // The brown stroke repeats the path and width of the water in MainPipe and lies on top of it. It
  // fades as final rises, so the blue beneath appears. The drop is scaled about its own tip, moved
  // to 561, 377, so it grows down from the tap instead of sliding.
  return (
    <>
      <path d="M229 218H523Q562 218 562 259V350" stroke={BLUE} strokeWidth={31} />
      <path d="M381 171V218M324 171H438" stroke={BLUE} strokeWidth={24} />
      <path d="M80 490H720" stroke="#b98d4f" strokeWidth={12} opacity={b * (1 - final)} />
      <g opacity={b} transform={`translate(561 377) scale(${0.6 + 0.4 * drip} ${0.35 + 0.65 * drip})`}>
        <path d="M0 0Q20 48 20 83A20 20 0 0 1 -20 83Q-20 48 0 0Z" fill={water} />
      </g>
      <g opacity={b} transform={`translate(562 466) scale(${splash} 1)`}>
        <path d="M-86 0Q0 20 86 0" stroke={water} strokeWidth={8} />
      </g>
      <circle cx={562} cy={313} r={75} stroke={ORANGE} strokeWidth={7} />
      <Label x={252} y={380} text={text("confirmationMark")} size={69} width={220} color={BLUE} />
      <Label x={246} y={424} text={text("confirmationLabel")} size={28} width={230} color={PALE_TEXT} />
    </>
  )
}

// kit ../texts.tsx
import type { SceneMeta } from "@quenlomir/scene"

/** As the storyboard sets it, or else as `meta` does. */
function paramOf(params: Readonly<Record<string, unknown>>, key: string): unknown {
  const spec = (meta.params as SceneMeta["params"])?.[key]
  // An empty string from the storyboard counts as set and hides the default; only null and
  // undefined fall through. For phase there is no default, so the result can be undefined.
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
  /**
   * Decides whether x is the left edge of the text or its middle.
   */
  anchor?: "start" | "middle"
}

/**
 * The size shrinks by an estimate of the text's width, not a measurement. A house label has 130
 * units: five Chinese characters count as 5 ems, so 29 becomes 26, while a single digit keeps its
 * 29. A missing text is drawn as an empty one.
 */
function Label({ x, y, text = "", size, color, width, weight = 800, anchor = "start" }: LabelProps) {
  return (
    <text x={x} y={y} textAnchor={anchor} fontSize={sizeWithin(text, size, width)} fontWeight={weight} fill={color}>
      {text}
    </text>
  )
}
// end of kit
