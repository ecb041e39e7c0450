// A pony looks for a coat that fits; `stage` picks the picture, whose halves come with the first two sentences.
import { ease, type SceneInput, useScene } from "@quenlomir/scene"
import type { ReactNode } from "react"

/**
 * Draws one of five pictures of a story beside a column of words. SizeStory reads the texts, works
 * out two fades and hands the picture for the current stage to LessonPage, which lays out the
 * words, the footer and the panel. Pictures are drawn in a fixed field of 1100 by 650 units that
 * the panel scales, so coordinates in them do not depend on the frame. Pony, Coat and CoatOnRack
 * take their measures from COATS, which keeps the three sizes consistent between rack and body.
 */
export const meta = {
  title: "小马选外套",
  params: {
    stage: "第几幕的画面，1 到 5",
    eyebrow: { label: "眉题", type: "text", default: "小马的外套" },
    headline: { label: "标题", type: "text", default: "该穿哪一件？" },
    descriptions: {
      label: "各幕说明",
      type: "list",
      min: 5,
      max: 5,
      default: [
        "小号、中号和大号，挂成一排。",
        "朋友都喜欢自己的尺码。",
        "挂着好看，穿上呢？",
        "尺子从来不猜。",
        "合身的外套，走多远都舒服。",
      ],
    },
    footerTitle: { label: "页脚", type: "text", default: "小马选外套" },
    footerCount: { label: "总幕数", type: "text", default: " / 05" },
    sizeLabels: { label: "三个尺码", type: "list", min: 3, max: 3, default: ["小", "中", "大"] },
    animalLabels: { label: "两位朋友", type: "list", min: 2, max: 2, default: ["松鼠", "奶牛"] },
    fitLabels: { label: "试穿的结果", type: "list", min: 2, max: 2, default: ["太小了", "太大了"] },
    choiceLabel: { label: "第一幕的问题", type: "text", default: "选哪一件？" },
    adviceLabel: { label: "第二幕的问题", type: "text", default: "他们说得对吗？" },
    measureLabel: { label: "测量", type: "text", default: "自己比一比" },
    fittedLabel: { label: "合身", type: "text", default: "合身" },
    ownSizeLabel: { label: "自己的尺码", type: "text", default: "我的尺码" },
  },
}

/**
 * Must stay a six-digit hex colour, because the panel's shadow appends two digits of alpha to it.
 */
const INK = "#193c36"
const FUR = "#d7a879"
const HOOF = "#64493a"
const COAT = "#d56046"
const PAPER = "#fff9ef"

type CoatSize = "S" | "M" | "L"
/**
 * The order is shared with the sizeLabels parameter and with the places on the rack in the first
 * picture; a size finds its name by its index here.
 */
const SIZES: CoatSize[] = ["S", "M", "L"]

/** In the pony's own units; its middle is x = 150. */
const COATS = {
  S: { left: 105, right: 195, hem: 278, sleeve: 261, flare: 7, rack: 108 },
  M: { left: 91, right: 209, hem: 319, sleeve: 314, flare: 7, rack: 136 },
  L: { left: 71, right: 229, hem: 369, sleeve: 357, flare: 16, rack: 162 },
}

export default function SizeStory(input: SceneInput) {
  const { params, progress } = input
  const { t, sentence, reveal } = useScene(input)
  const text = (key: string) => String(paramOf(params, key) ?? "")
  const texts = (key: string) => paramOf(params, key) as (string | undefined)[]
  // The parameter has no default in meta, so the fallback to the first picture is given here.
  const stage = Number(paramOf(params, "stage") ?? 1)
  const a = ease(reveal(0, { seconds: 0.75 }))
  // The pictures are built on a and b alone, apart from the pony's step in the fifth, so sentences
  // after the second bring nothing new in.
  const b = ease(progress(sentence(1)?.id ?? "", 0, 0.8))
  const nameOf = (size: CoatSize) => texts("sizeLabels")[SIZES.indexOf(size)]

  // x is the centre and y the baseline, in units of the drawing field; width is the most the text
  // may take before it shrinks.
  const middle = (x: number, y: number, label: string | undefined, size: number, width: number, color = INK) => (
    <Label x={x} y={y} text={label} size={size} width={width} color={color} weight={850} anchor="middle" />
  )
  // Without a size the pony wears no coat, and no name is looked up.
  const pony = (place: PonyPlace, size?: CoatSize) => <Pony {...place} size={size} sizeText={size && nameOf(size)} />

  // Functions rather than finished elements, so just the chosen picture is built. A stage without
  // an entry leaves the panel with its background shapes.
  const pictures: Record<number, () => ReactNode> = {
    1: () => (
      <>
        <path d="M0 615Q96 590 192 615T385 615" stroke="#8ac8c2" strokeWidth={13} opacity={0.7} />
        <g opacity={a}>
          <path d="M105 170H995" stroke={INK} strokeWidth={11} />
          {SIZES.map((size, i) => (
            <CoatOnRack key={size} x={[380, 610, 855][i]} label={size} labelText={nameOf(size)} />
          ))}
        </g>
        <g opacity={b}>
          {pony({ x: 12, y: 170, scale: 0.9 })}
          {middle(610, 527, text("choiceLabel"), 39, 600)}
        </g>
      </>
    ),
    // The question is outside both groups and so stands there from the start, before either friend
    // appears.
    2: () => (
      <>
        <path d="M548 140V495" stroke={INK} strokeWidth={3} strokeDasharray="10 13" opacity={0.25} />
        {middle(550, 536, text("adviceLabel"), 35, 900)}
        <g opacity={a}>
          <AnimalBadge x={225} animal="squirrel" label={texts("animalLabels")[0]} />
          <CoatOnRack x={435} label="S" labelText={nameOf("S")} highlighted />
        </g>
        <g opacity={b}>
          <AnimalBadge x={725} animal="cow" label={texts("animalLabels")[1]} />
          <CoatOnRack x={938} label="L" labelText={nameOf("L")} highlighted />
        </g>
      </>
    ),
    // Both ponies have the same scale, so the difference lies in the coats alone. At x = 68 the
    // pony's middle is at 68 + 150 * 1.05 = 225.5, right above the caption at 225.
    3: () => (
      <>
        <g opacity={a}>
          {pony({ x: 68, y: 90, scale: 1.05 }, "S")}
          {middle(225, 583, texts("fitLabels")[0], 40, 400)}
        </g>
        <g opacity={b}>
          {pony({ x: 580, y: 90, scale: 1.05 }, "L")}
          {middle(745, 583, texts("fitLabels")[1], 40, 400)}
        </g>
      </>
    ),
    // The dashed band lies across the uncoated pony on the left. Its label starts at 86 and may
    // take 284, which leaves 28 on both sides of the box from 58 to 398.
    4: () => (
      <>
        <g opacity={a}>
          {pony({ x: 105, y: 100, scale: 1.15 })}
          <path
            d="M194 400Q279 426 364 400"
            stroke="#e2b83b"
            strokeWidth={14}
            strokeDasharray="12 6"
            strokeLinecap="butt"
          />
          <rect x={58} y={26} width={340} height={65} rx={32} fill="#dfe8d8" />
          <Label x={86} y={71} text={text("measureLabel")} size={32} width={284} color={INK} weight={850} />
        </g>
        <g opacity={b}>
          {pony({ x: 565, y: 100, scale: 1.15 }, "M")}
          <rect x={884} y={88} width={180} height={78} rx={22} fill={COAT} />
          {middle(974, 143, text("fittedLabel"), 52, 156, PAPER)}
        </g>
      </>
    ),
    // Meadow and path are drawn far beyond the field, the path from -400 to 1500, because the
    // panel can show more than the 1100 by 650 units. The pony moves from x = 370 to 475 as b
    // comes in and goes on bobbing with t afterwards.
    5: () => (
      <>
        <path d="M0 475Q450 433 1100 480V900H0Z" fill="#c3dcb4" />
        {[
          { stroke: "#e6ca9b", strokeWidth: 68 },
          { stroke: INK, strokeWidth: 7, opacity: 0.45 },
        ].map(line => (
          <path key={line.stroke} d="M-400 640Q546 480 1500 640" {...line} />
        ))}
        <g opacity={a}>{pony({ x: 370 + 105 * b, y: 77, scale: 1.2, step: 0.8 * t }, "M")}</g>
        <g opacity={b}>
          <rect x={800} y={93} width={270} height={78} rx={39} fill={COAT} />
          {middle(935, 147, text("ownSizeLabel"), 39, 236, PAPER)}
        </g>
      </>
    ),
  }

  // Stages count from 1 and the list from 0, hence stage - 1 for the description. For stage 3 the
  // default footer ends in "03 / 05".
  return (
    <LessonPage
      input={input}
      color={INK}
      eyebrow={text("eyebrow")}
      headline={text("headline")}
      description={texts("descriptions")[stage - 1] ?? ""}
      footer={`${text("footerTitle")} · ${String(stage).padStart(2, "0")}${text("footerCount")}`}
      panel={{ fill: PAPER, shadow: `${INK}1f` }}
    >
      <circle cx={870} cy={100} r={110} fill="#f6d7b8" opacity={0.55} />
      <path d="M0 580Q450 545 1100 585V900H0Z" fill="#dfe8d8" />
      {pictures[stage]?.()}
    </LessonPage>
  )
}

/**
 * x and y place the origin of the pony's own units, about which it is also scaled. step counts
 * whole bobs, so 0.25 is the lowest point and 1 is back at rest.
 */
type PonyPlace = { x: number; y: number; scale?: number; step?: number }
type PonyProps = PonyPlace & { size?: CoatSize; sizeText?: string }

function Pony({ x, y, scale = 1, step = 0, size, sizeText }: PonyProps) {
  // The front legs are held out as far as the sleeves want them.
  const { left, right } = COATS[size ?? "M"]
  // Shared by body, ears and head, whose outline thus has one width; the legs make theirs in
  // another way.
  const outlined = { fill: FUR, stroke: INK, strokeWidth: 8 }
  // The bob is part of the translation before the scale, so it stays at 3 units however large the
  // pony is. The order of drawing matters: the body covers the tops of the legs and the coat comes
  // last, over both.
  return (
    <g transform={`translate(${x} ${y + 3 * Math.sin(2 * Math.PI * step)}) scale(${scale})`}>
      <ellipse cx={154} cy={404} rx={95} ry={13} fill={INK} opacity={0.11} />
      <Leg d="M116 320L112 384" />
      <Leg d="M186 320L190 384" />
      <Leg d={`M${left + 10} 222L${left - 19} 318`} />
      <Leg d={`M${right - 10} 222L${right + 19} 318`} />
      <ellipse cx={151} cy={255} rx={76} ry={91} {...outlined} />
      <path d="M118 72L112 18L152 50ZM176 50L196 10L214 62Z" {...outlined} />
      <path
        d="M108 112C104 62 142 42 178 46C216 50 232 78 232 110C232 150 214 182 168 182C128 182 111 152 108 112Z"
        {...outlined}
      />
      <path
        d="M150 50C166 26 198 34 196 58C190 80 166 88 152 78C146 96 122 104 108 96C104 72 126 50 150 50Z"
        fill={HOOF}
      />
      <ellipse cx={218} cy={134} rx={48} ry={33} fill="#e8bf98" stroke={INK} strokeWidth={8} />
      <circle cx={169} cy={111} r={7} fill={INK} />
      <circle cx={236} cy={130} r={5} fill={INK} />
      <path d="M212 148Q226 158 242 148" stroke={INK} strokeWidth={5} />
      {size && <Coat size={size} sizeText={sizeText} />}
    </g>
  )
}

/** A thick line with an outline; its end is the hoof. */
function Leg({ d }: { d: string }) {
  // Ink 50 wide under fur 34 wide leaves an outline of 8 on both sides. For the hoof, pathLength
  // sets the length to 100 and the dash covers just the last 0.1 of it, so what shows is the round
  // cap, a dot 34 wide. This needs the round strokeLinecap inherited from the svg in LessonPage,
  // and a path that runs from the body down to the hoof.
  return (
    <>
      <path d={d} stroke={INK} strokeWidth={50} />
      <path d={d} stroke={FUR} strokeWidth={34} />
      <path d={d} stroke={HOOF} strokeWidth={34} pathLength={100} strokeDasharray="0.1 99.9" strokeDashoffset={-99.9} />
    </>
  )
}

function Coat({ size, sizeText }: { size: CoatSize; sizeText?: string }) {
  // left and right are the shoulders, hem and sleeve are heights measured downwards, and flare is
  // what the hem adds on both sides: the M runs from 91 to 209 above and from 84 to 216 below. A
  // new size needs left + right = 300 to stay centred on the pony.
  const { left, right, hem, sleeve, flare } = COATS[size]
  const cloth = { fill: COAT, stroke: INK, strokeWidth: 8 }
  // How a coat fits shows in the sleeves: the front hooves centre on y = 318, so the S, ending at
  // 261, leaves the legs bare, the M at 314 reaches them and the L at 357 hides them. Buttons too
  // close to the hem are left out, which gives the S two and the others three.
  return (
    <>
      <path
        d={`M${left} 192Q150 208 ${right} 192L${right + flare} ${hem}Q150 ${hem + 17} ${left - flare} ${hem}Z`}
        {...cloth}
      />
      <path d={`M${left + 8} 205L${left - 36} 225L${left - 42} ${sleeve}L${left + 4} ${sleeve - 8}Z`} {...cloth} />
      <path d={`M${right - 8} 205L${right + 36} 225L${right + 42} ${sleeve}L${right - 4} ${sleeve - 8}Z`} {...cloth} />
      <path d={`M150 202V${hem - 8}`} stroke={PAPER} strokeWidth={5} />
      {[228, 258, 288].map(y => y < hem - 4 && <circle key={y} cx={159} cy={y} r={5} fill={PAPER} />)}
      <rect x={112} y={218} width={31} height={27} rx={5} fill={PAPER} opacity={0.94} />
      <Label x={127} y={238} text={sizeText} size={20} width={27} color={INK} weight={900} anchor="middle" />
    </>
  )
}

/**
 * label picks the measures, while labelText is what is printed on the coat.
 */
type CoatOnRackProps = { x: number; label: CoatSize; labelText?: string; highlighted?: boolean }

function CoatOnRack({ x, label, labelText, highlighted = false }: CoatOnRackProps) {
  // rack is the full width, so half is 54 for S, 68 for M and 81 for L.
  const half = COATS[label].rack / 2
  // Right half of the outline as distances from the middle, from the collar down to the hem:
  // shoulder, sleeve, armpit and side. The offsets are the same for the three sizes, so just the
  // width changes on the rack, not the height.
  const side = [
    [half - 18, 61],
    [half + 27, 77],
    [half + 13, 133],
    [half - 6, 139],
    [half - 6, 111],
    [half + 2, 246],
  ]
  // The mirrored points are reversed so that the outline climbs the left side from the hem to the
  // collar. In their old order the lines would cross the coat.
  const left = side.map(([dx, y]) => `${-dx} ${y}`).reverse()
  return (
    <g transform={`translate(${x} 145)`}>
      <path d="M-12 18C-14 -4 14 -4 12 12C11 21 0 20 0 28L-47 42H47L0 28" stroke={INK} strokeWidth={6} />
      <path
        d={`M${side.map(point => point.join(" ")).join("L")}Q0 262 ${left.join("L")}Z`}
        fill={highlighted ? COAT : "#e1b2a0"}
        stroke={INK}
        strokeWidth={7}
      />
      <Label
        x={0}
        y={210}
        text={labelText}
        size={68}
        width={2 * half - 24}
        color={PAPER}
        weight={900}
        anchor="middle"
      />
    </g>
  )
}

type AnimalBadgeProps = { x: number; animal: "squirrel" | "cow"; label?: string }

/**
 * Anything but a cow is drawn as a squirrel, so a third animal needs a branch of its own. The two
 * share eyes, mouth and label, which are drawn last to lie on top of the face.
 */
function AnimalBadge({ x, animal, label }: AnimalBadgeProps) {
  const isCow = animal === "cow"
  // The origin is the centre of the badge, at a fixed height of 235. The label's baseline is thus
  // at 385 in the picture, clear of the circle, which ends near 327.
  return (
    <g transform={`translate(${x} 235)`}>
      <circle r={88} fill={isCow ? "#dfe9d8" : "#f1d4a2"} stroke={INK} strokeWidth={7} />
      {isCow ? (
        <>
          {["M-44 -34C-70 -40 -72 -62 -60 -74", "M44 -34C70 -40 72 -62 60 -74"].map(d => (
            <g key={d}>
              <path d={d} stroke={INK} strokeWidth={22} />
              <path d={d} stroke="#e8cbae" strokeWidth={8} />
            </g>
          ))}
          <ellipse cy={4} rx={58} ry={61} fill={PAPER} />
          <ellipse cy={27} rx={39} ry={25} fill="#d9a5a7" />
        </>
      ) : (
        <>
          <path d="M-50 -24L-46 -76L-12 -46ZM50 -24L46 -76L12 -46Z" fill="#ba7654" stroke={INK} strokeWidth={6} />
          <ellipse cy={4} rx={55} ry={60} fill="#ba7654" />
        </>
      )}
      <circle cx={-20} cy={-5} r={5} fill={INK} />
      <circle cx={20} cy={-5} r={5} fill={INK} />
      <path d="M-14 22Q0 36 14 22" stroke={INK} strokeWidth={4} />
      <Label x={0} y={150} text={label} size={34} width={230} color={INK} anchor="middle" />
    </g>
  )
}

// kit ../texts.tsx
import type { SceneMeta } from "@quenlomir/scene"

/** As the storyboard sets it, or else as `meta` does. */
function paramOf(params: Readonly<Record<string, unknown>>, key: string): unknown {
  const spec = (meta.params as SceneMeta["params"])?.[key]
  // The scene's own setting wins even when it is empty text. For stage, whose entry in meta is a
  // plain text, an unset value comes back as undefined.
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
   * With "middle" the text spreads to both sides of x, with "start" it runs to the right of it.
   */
  anchor?: "start" | "middle"
}

/**
 * Size follows from an estimate and not from measuring: on the coat's tag, 27 wide, one Chinese
 * character keeps size 20, while "XL" counts as 1.44 ems and drops to 18.75.
 */
function Label({ x, y, text = "", size, color, width, weight = 800, anchor = "start" }: LabelProps) {
  return (
    <text x={x} y={y} textAnchor={anchor} fontSize={sizeWithin(text, size, width)} fontWeight={weight} fill={color}>
      {text}
    </text>
  )
}
// end of kit

// kit ../panel.tsx
type PageProps = {
  input: SceneInput
  /** Of the words. */
  color: string
  eyebrow: string
  headline: string
  description: string
  footer: string
  /**
   * CSS colours; the shadow should carry its own alpha, as nothing is added to it here.
   */
  panel: { fill: string; shadow: string }
  /**
   * Has to be svg content in units of 1100 by 650, since it is placed inside the svg.
   */
  children: ReactNode
}

function LessonPage({ input, color, eyebrow, headline, description, footer, panel, children }: PageProps) {
  const { theme, fonts } = input
  const { box, fadeOut } = useScene(input)
  // The words take 560 from box.left. With a box from 60 and 1800 wide the panel starts at 708,
  // which is 88 after them; with one 1000 wide the share would give 420, and the floor of 630
  // still keeps it clear of their end at 620.
  const left = Math.max(630, box.left + 0.36 * box.width)
  // The panel ends 12 above the bottom of the box. The column of words is 70 shorter than the
  // panel, which leaves the place for the footer, 44 above the panel's lower edge.
  const [top, height] = [box.top + 8, box.height - 20]
  // The svg fits the whole viewBox into the panel, so a panel of other proportions leaves strips
  // at two sides. With overflow visible the wide backgrounds fill these, and the panel's own
  // overflow cuts them at its round corners. Shapes inherit no fill and round line ends, which Leg
  // and the open lines rely on.
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        overflow: "hidden",
        background: theme.background,
        color,
        fontFamily: fonts.text,
        opacity: fadeOut(9),
      }}
    >
      <div
        style={{
          position: "absolute",
          left: box.left,
          top,
          width: 560,
          height: height - 70,
          display: "flex",
          flexDirection: "column",
          justifyContent: "center",
        }}
      >
        <div style={{ fontSize: 30, fontWeight: 800, letterSpacing: "0.12em", color: theme.accent }}>{eyebrow}</div>
        <div
          style={{
            marginTop: 34,
            fontSize: 72,
            fontWeight: 850,
            lineHeight: 1.13,
            letterSpacing: "-0.04em",
            textWrap: "balance",
          }}
        >
          {headline}
        </div>
        <div style={{ width: 86, height: 7, marginTop: 40, borderRadius: 4, background: theme.accent }} />
        <div style={{ marginTop: 34, fontSize: 38, lineHeight: 1.45, color: theme.muted, textWrap: "balance" }}>
          {description}
        </div>
      </div>
      <div
        style={{
          position: "absolute",
          left: box.left,
          top: top + height - 44,
          fontSize: 28,
          letterSpacing: "0.08em",
          color: theme.muted,
        }}
      >
        {footer}
      </div>
      <div
        style={{
          position: "absolute",
          left,
          top,
          width: box.right - left,
          height,
          overflow: "hidden",
          borderRadius: 35,
          background: panel.fill,
          boxShadow: `0 28px 85px ${panel.shadow}`,
        }}
      >
        <svg
          viewBox="0 0 1100 650"
          width="100%"
          height="100%"
          fill="none"
          strokeLinecap="round"
          strokeLinejoin="round"
          style={{ overflow: "visible", fontFamily: fonts.text }}
        >
          {children}
        </svg>
      </div>
    </div>
  )
}
// end of kit
