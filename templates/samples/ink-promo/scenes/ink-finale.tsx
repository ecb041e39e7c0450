// Out of the dark a red sun rises; the name is written in light ink and sealed, then come the tagline and the mark.
import { ease, lerp, type SceneInput, seeded, useScene } from "@quenlomir/scene"

/**
 * InkFinale reads these defaults back as its own fallbacks, so each text is written down once. The
 * maxLength of 4 goes with tables that have room for just four characters: the size list in
 * InkFinale and the largest entry of SEAL_TEXT. A longer name needs those extended as well as the
 * limits passed to `word`.
 */
export const meta = {
  title: "夜空题名",
  description: "红日从夜山后升起，浅墨疾书题名，钤印；再扫出一句标语，亮出标志与英文名。",
  params: {
    text: { label: "题名", type: "text", default: "澄幕", maxLength: 4 },
    seal: { label: "印文", type: "text", default: "澄幕", maxLength: 4, help: "一至四字；留空不钤印" },
    tagline: {
      label: "标语",
      type: "text",
      default: "以字作画",
      maxLength: 24,
      help: "中文用大号毛笔字；没有汉字时（英文版）用衬线体，字距更紧",
    },
    latin: {
      label: "英文名",
      type: "text",
      default: "SORVANE",
      maxLength: 16,
      help: "留空时标志和英文名都不画",
    },
  },
}

/** On the beats of the score. */
const SEAL_AT = 1.25
const TAG_AT = 2.5
/**
 * The mark takes 0.6 seconds to appear, so it stands complete at 4.35 seconds. A scene cut shorter
 * than that ends while it is still coming in.
 */
const LATIN_AT = 3.75

/**
 * Must stay a six-digit hex colour: BrushFilters uses it as a gradient stop, and withOpacity
 * appends two more digits for the opacity.
 */
const LIGHT = "#F2EBDC"

/**
 * The tree for a frame follows from the input and t. Order matters twice in it: later elements are
 * painted over earlier ones, and filters, gradients and masks must stand before whatever refers to
 * them, because `paint` files them under their ids as it walks along.
 */
export default function InkFinale(input: SceneInput) {
  const { seed, params } = input
  const { t, seconds } = useScene(input)
  // Prefix for every id of the scene. On the SVG route ids belong to the whole page, so two scenes
  // with different seeds don't pick up each other's filters.
  const k = `ifn${seed}`
  const { paper, red } = palette(input)
  // An empty name falls back to the default through `||`, so there are between one and four
  // characters and the size table below always has an entry. The spread splits by code points,
  // which keeps rare characters outside the basic plane in one piece.
  const title = [...(word(params.text, "", 4) || meta.params.text.default)]
  // Unlike the title, an empty string is kept here and in the two lines below: it means that the
  // part is not drawn. The default steps in only when the value is not a text.
  const seal = word(params.seal, meta.params.seal.default, 4)
  const tagline = word(params.tagline, meta.params.tagline.default, 24)
  const latin = word(params.latin, meta.params.latin.default, 16)

  const n = title.length
  // One size for each possible length. The row is then 470, 940, 1200 or 1280 units wide, which
  // leaves room for the seal to its right.
  const size = [470, 470, 400, 320][n - 1]
  // The row is centred on x = 950. Two characters of 470 start at 950 - 470 = 480 and end at 1420.
  const left = 950 - (n * size) / 2
  // The seal hangs off the lower right of the last character, and its offsets shrink with the
  // characters. With two characters it lands at 1440, 522; with four of 320 the row starts at 310
  // and the seal lands at about 1604, 401.
  const stamp = { cx: left + n * size + (20 * size) / 470, cy: 142 + (380 * size) / 470 }

  // Captions are no smaller in a small frame, where they would touch the tagline.
  const captionTop = (input.layout.captionBand.bottom - 72) / Math.max(input.width / W, input.height / H)
  // Lifts the tagline by as much as the captions reach above 890, in the picture's own units. A
  // caption top of 850 lifts it by 40; one at 928 leaves it where it is.
  const raised = Math.max(0, 890 - captionTop)

  // Drives the ring that bursts from the sun: its radius grows from 60 to 760 while its stroke and
  // opacity go to nothing. Once this reaches 1 the circle is left out of the tree.
  const boom = ease(seg(t, 0, 0.42))
  // Falls from 1.1 to 1 in the first 1.45 seconds, then creeps up by 0.025 until the scene ends.
  // The floor of 0.1 keeps the second stretch from having no length, or a negative one, in a scene
  // of 1.45 seconds or less.
  const zoom = 1.1 - 0.1 * outExpo(seg(t, 0.05, 1.4)) + 0.025 * seg(t, 1.45, Math.max(0.1, seconds - 1.45))
  const sun = outExpo(seg(t, 0.12, 0.9))
  // A jolt when the seal lands: a sine that dies away, down to about 0.3 units after a quarter of
  // a second. Before SEAL_AT the exponent would be positive and the shake enormous, hence the
  // test. It starts from zero, so the picture doesn't jump.
  const shake = t < SEAL_AT ? 0 : 6 * Math.exp(-12 * (t - SEAL_AT)) * Math.sin(80 * (t - SEAL_AT))

  // `look` carries the theme's colours because kept bitmaps are not keyed by them throughout; a
  // new look throws all of them away. Everything that moves does so through groups around still
  // pieces, which lets the costly washes and characters be painted once.
  return (
    <Canvas
      input={input}
      size={[W, H]}
      look={`${k} ${paper} ${red}`}
      ground={<rect width={W} height={H} fill="#0C0B09" />}
      shown={1}
    >
      <BrushFilters k={k} ink={LIGHT} />
      <SunWashes k={k} />
      <linearGradient id={`${k}nightsky`} x1={0} y1={0} x2={0} y2={1}>
        {stops([
          [0, "#0C0B09", 1],
          [0.6, "#181613", 1],
          [1, "#23201C", 1],
        ])}
      </linearGradient>
      <g transform={`translate(${shake} ${-0.6 * shake})`}>
        <Sky wash={`${k}nightsky`} height={H} />
        <g transform={enlarged([960, 500], zoom)}>
          <Sun k={k} x={960} y={420} disc={268 * (0.62 + 0.38 * sun)} halo={580 * (0.6 + 0.4 * sun)} shown={sun} />
          <NightHills k={k} t={t} />
          <Embers t={t} pale={paper} />
          {title.map((ch, i) => (
            <Glyph
              key={i}
              id={`${k}g${i}`}
              k={k}
              ch={ch}
              x={left + i * size}
              y={142}
              size={size}
              t={t - (ch === "幕" && title[i - 1] === "澄" ? 0.68 : 0.22 + 0.46 * i)}
              plan={fastPlan(ch)}
              fill={LIGHT}
              bleed={0.45}
            />
          ))}
          <g opacity={0.75}>
            <Splatter
              cx={left + 0.64 * n * size}
              cy={400}
              t={t - 1.22}
              count={26}
              spread={420}
              size={7}
              color={LIGHT}
              salt="fsplat"
            />
          </g>
          <Seal {...stamp} size={(112 * size) / 470} t={t - SEAL_AT} label={seal} color={red} paper={LIGHT} k={k} />
          {seal && <Splatter {...stamp} t={t - SEAL_AT} count={16} spread={150} size={5} color={red} salt="fseal" />}
          <g transform={`translate(0 ${-raised})`}>
            {tagline && <Tagline k={k} text={tagline} shown={ease(seg(t, TAG_AT, 0.55))} />}
          </g>
          {latin && <Mark name={latin} shown={ease(seg(t, LATIN_AT, 0.6))} red={red} />}
        </g>
      </g>
      {boom < 1 && (
        <circle
          cx={1180}
          cy={300}
          r={60 + 700 * boom}
          fill="none"
          stroke="#E0613F"
          strokeWidth={30 * (1 - boom)}
          opacity={0.6 * (1 - boom)}
        />
      )}
    </Canvas>
  )
}

/** A soft edge wipes it in from the left. */
function Tagline({ k, text, shown }: { k: string; text: string; shown: number }) {
  // Nothing is drawn before the wipe starts, and so no mask either.
  if (!shown) return null
  // Left of `clear` the text is fully seen, right of `hidden` not at all, and between them it
  // fades. The edge stays 160 units wide: halfway it runs from 880 to 1040, at the end from 1360
  // to 1520. When `shown` reaches 1 the mask is dropped, so text that runs beyond its box comes
  // into view then at the latest.
  const [clear, hidden] = [560 + 800 * lerp(-0.2, 1, shown), 560 + 800 * lerp(0, 1.2, shown)]
  return (
    <>
      <linearGradient id={`${k}edge`}>
        {stops([
          [0, "#FFFFFF", 1],
          [1, "#FFFFFF", 0],
        ])}
      </linearGradient>
      {shown < 1 && (
        <mask id={`${k}wipe`} maskUnits="userSpaceOnUse" x={200} y={740} width={1520} height={160}>
          <rect x={0} y={740} width={clear} height={160} fill="#FFFFFF" />
          <rect x={clear} y={740} width={hidden - clear} height={160} fill={`url(#${k}edge)`} />
        </mask>
      )}
      <g mask={shown < 1 ? `url(#${k}wipe)` : undefined}>
        {/[\u3400-\u9fff]/.test(text) ? (
          <Lettering text={text} x={978} y={866} size={96} spacing={0.38} color={LIGHT} />
        ) : (
          <text
            x={960}
            y={858}
            textAnchor="middle"
            fontFamily={'Baskerville, Georgia, "Times New Roman", serif'}
            fontStyle="italic"
            fontSize={Math.min(76, 1500 / Math.max(1, text.length))}
            letterSpacing="0.06em"
            fill={LIGHT}
          >
            {text}
          </text>
        )}
      </g>
    </>
  )
}

/**
 * Left edge, top and width of each bar in the mark's own units, which Mark scales by 0.42. The
 * tops also serve as React keys, so no two bars may share one.
 */
const MARK_BARS = [
  [16, 20, 68],
  [16, 43.5, 68],
  [16, 67, 41.4],
]

/**
 * Fades in while rising 12 units, and the rule above it spreads from the middle. Halfway it is 6
 * units low and the rule runs from 810 to 1110. The caller leaves it out when the name is empty.
 */
function Mark({ name, shown, red }: { name: string; shown: number; red: string }) {
  if (!shown) return null
  return (
    <g opacity={shown} transform={`translate(0 ${12 * (1 - shown)})`}>
      <path d={`M${960 - 300 * shown} 912L${960 + 300 * shown} 912`} stroke="#8F8270" strokeWidth={1.6} opacity={0.7} />
      <g transform="translate(786 934) scale(0.42)">
        {MARK_BARS.map(([x, y, width]) => (
          <rect key={y} x={x} y={y} width={width} height={13} rx={6.5} fill={LIGHT} />
        ))}
        <path d="M64.5 62.1L84.98 73.5L64.5 84.9Z" fill={red} stroke={red} strokeWidth={2.7} strokeLinejoin="round" />
      </g>
      <text
        x={857}
        y={967}
        fontFamily={'"Avenir Next", "Helvetica Neue", sans-serif'}
        fontWeight={500}
        fontSize={30}
        letterSpacing="0.62em"
        fill="#B4A68F"
      >
        {name}
      </text>
    </g>
  )
}

// kit ../../kit/ink.tsx
import { clamp } from "@quenlomir/scene"
import { isValidElement, type ReactNode } from "react"

/** How far a stretch that starts at `a` and lasts `d` seconds has come at t. */
const seg = (t: number, a: number, d: number) => clamp((t - a) / d)

/**
 * Shared by the drawn characters, the measuring in emsOf and the raster from which strokes are
 * found. They have to agree: strokes found in one typeface would not uncover the ink of another.
 */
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
 * Widths in ems by text, kept as long as the module lives. The first answer for a text stands,
 * including a guessed one.
 */
const WIDTHS = new Map<string, number>()

/** In the brush's font; a guess where nothing can be measured. */
function emsOf(text: string): number {
  // Measured at 100 pixels and divided by 100, so a width of 250 pixels becomes 2.5 ems, which
  // holds at any size. The guess counts 0.62 em for each letter: seven letters make 4.34.
  if (!WIDTHS.has(text)) {
    const context = typeof OffscreenCanvas === "undefined" ? null : newLayer(1, 1)
    if (context) context.font = `700 100px ${FONT}`
    WIDTHS.set(text, context ? context.measureText(text).width / 100 : 0.62 * text.length)
  }
  return WIDTHS.get(text) as number
}

/** What stands on a seal of 100 by 100, and where. */
function sealText(label: string) {
  // Up to four characters take fixed places, unless letters stand side by side. The label must not
  // be empty, since the lookup below would then ask for entry -1; Seal turns empty labels away
  // first.
  if (!hasWords(label) && [...label].length <= 4) {
    // Three and four characters share the last entry, so three fill the right column and the top
    // of the left one. Places are listed right column first, which is the order in which a seal is
    // read.
    const { size, places } = SEAL_TEXT[Math.min([...label].length, 3) - 1]
    return { size, pieces: [...label].map((text, i) => ({ text, x: places[i][0], y: places[i][1] })) }
  }
  const words = label.split(/\s+/)
  // The smallest of three limits wins: 44 at most, all lines within 68 units of height, the widest
  // word within 74 units of width. Two words, the wider 2.5 ems, get min(44, 34, 29.6) = 29.6. The
  // lines are then spread evenly around the middle, with 0.34 of the size added to turn a line's
  // centre into its baseline.
  const size = Math.min(44, 68 / words.length, 74 / Math.max(...words.map(emsOf)))
  return {
    size,
    pieces: words.map((text, i) => ({ text, x: 0, y: size * (1.1 * (i - (words.length - 1) / 2) + 0.34) })),
  }
}

// Painting. The picture is written as SVG, which browsers without a graphics card draw too slowly for smooth play: it
// is painted on one canvas instead, and what no frame changes is painted once and kept.

type Props = Record<string, any>
/**
 * The visible canvas and the layers in memory go through the same painting functions.
 */
type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D
/**
 * In the units of the piece itself. The bitmap is exactly this large, rounded out to pixels, so
 * ink beyond the box is cut off; leave room for blur and rough edges.
 */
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
 * A painted piece. `x` and `y` are its top left corner in the piece's units, already moved to a
 * pixel boundary, and `scale` is the number of the image's pixels to one unit.
 */
type Bitmap = { image: OffscreenCanvas; x: number; y: number; scale: number; isSoft?: boolean }

/**
 * What a painting step needs to know. It is copied with changes on the way down, for another layer
 * or another style, but `named` and `memory` stay the same objects in every copy. A filter met
 * deep in one group is therefore known to everything painted after it.
 */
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

/**
 * Belongs to one canvas and one look, and is replaced as a whole when the look or the canvas's
 * size changes. Nothing in it needs to be invalidated piece by piece.
 */
type Memory = {
  look: string
  /** How many still pieces were painted. */
  count: number
  /**
   * First by component, then by the texts and numbers among its props; see bitmapOf for what that
   * key leaves out.
   */
  stills: Map<unknown, Map<string, Bitmap>>
  /**
   * Scratch surfaces by name, handed out again by layerOf. What is on them does not outlive the
   * next request for the same name.
   */
  layers: Map<string, OffscreenCanvas>
  shifts: Map<string, Shifts>
}
/**
 * Held weakly, so that the bitmaps go when React drops the canvas and nobody has to release them.
 */
const memories = new WeakMap<HTMLCanvasElement, Memory>()

/**
 * Hangs the box on the drawing function itself and returns that same function. It stays an
 * ordinary component that React can render on the SVG route, while the canvas painter recognises
 * it by its `box`.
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

/**
 * There are two routes for one tree. Where OffscreenCanvas is missing, as in a server's rendering,
 * React renders the elements as SVG; elsewhere React sees just a canvas, and `paint` walks the
 * elements itself. A change to a component has to work on both.
 */
function Canvas({ input, size, isWhole, look, ground, shown, next, children }: CanvasProps) {
  const { width, height } = input
  const [W, H] = size
  const place = { position: "absolute", left: 0, top: 0, width, height } as const
  // "slice" covers the frame and crops what is left over; "meet" shows the whole picture. The
  // canvas route does the same with `cover` and `fit`.
  const fitted = (fit: string, node: ReactNode) => (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio={`xMidYMid ${fit}`} style={place}>
      {node}
    </svg>
  )
  // The inner svg has the picture's own size, and nested svg elements clip at their edges by
  // default. That matches the clip rectangle on the canvas route.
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

  // This function is new on every render, so React calls the ref again each time, and that call is
  // what paints the frame. A stable callback would paint the first frame and no other. React also
  // hands null to the old function, which the guard lets pass.
  const draw = (canvas: HTMLCanvasElement | null) => {
    const context = canvas?.getContext("2d")
    if (!canvas || !context) return
    // Bitmaps are kept in device pixels, so a new canvas size makes them as useless as new colours
    // do.
    const full = `${look} ${canvas.width} ${canvas.height}`
    const known = memories.get(canvas)
    const memory =
      known?.look === full ? known : { look: full, count: 0, stills: new Map(), layers: new Map(), shifts: new Map() }
    memories.set(canvas, memory)

    // Maps the picture's units to device pixels and centres the picture. A square frame of 1080
    // that is covered by 1920 by 1080 gets a scale of 1 and a left edge of -420 at one device
    // pixel per CSS pixel. It also sets the transform of the shared context, so each brush has to
    // be made just before it is used.
    const brush = (ratio: number, opacity = 1): Brush => {
      const scale = ratio * (canvas.width / width)
      const view = { left: (canvas.width - W * scale) / 2, top: (canvas.height - H * scale) / 2, scale }
      context.setTransform(scale, 0, 0, scale, view.left, view.top)
      return { context, view, style: { opacity }, named: new Map(), memory }
    }
    // Compared after painting to learn whether this frame had to paint a new piece. If it did,
    // nothing is prepared for later frames.
    const { count } = memory
    const cover = Math.max(width / W, height / H)
    const fit = isWhole ? Math.min(width / W, height / H) : cover
    context.globalCompositeOperation = "source-over"
    // The canvas is not erased between frames; the ground does that by covering it. It has to be
    // opaque and fill the picture's size, or the last frame would show through.
    paint(brush(cover), ground)
    const picture = brush(fit)
    // The clip is lifted again afterwards because the ground, painted once more below, may reach
    // beyond the picture when the picture lies whole on it.
    context.save()
    context.beginPath()
    context.rect(0, 0, W, H)
    context.clip()
    paint(picture, children)
    context.restore()
    // The picture fades by having the ground laid over it: shown at 0.3, it gets the ground at
    // 0.7. Overlapping shapes in it thus don't begin to shine through one another.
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
 * Walks the elements in the order in which they are written. Components are simply called, outside
 * React, so none of them may use hooks or context. Anything with an id is filed and not painted,
 * which makes the id a mark of a definition here. Texts, null and false fall out at the validity
 * test; a text is drawn only as the child of a text element.
 */
function paint(brush: Brush, node: ReactNode): void {
  if (Array.isArray(node)) for (const child of node) paint(brush, child)
  if (!isValidElement<Props>(node)) return
  const { type, props } = node
  // Still pieces are functions too, so this has to be asked before the general test for functions,
  // or they would be painted anew in every frame.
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
  // `some` stops at the first true, so at most one missing piece is painted in a call, and the
  // rest wait for later frames.
  if (Array.isArray(node)) return node.some(child => prepare(brush, child))
  if (!isValidElement<Props>(node)) return false
  const { type, props } = node
  // Asking for the bitmap is what paints it. Transforms and opacities of the groups around it can
  // be passed over here, since a bitmap depends on the view and its own props alone.
  if (isStill(type)) return !bitmapOf(brush, type, props).isKnown
  if (typeof type === "function") return prepare(brush, (type as (props: Props) => ReactNode)(props))
  // Definitions are filed on this walk as well, because a still piece further on may need its
  // gradient or filter from them.
  if (props.id) brush.named.set(props.id, { type, ...props })
  return !props.id && prepare(brush, props.children)
}

/**
 * Puts a kept bitmap where the present transform wants it, with the opacity of the groups around
 * it. Position, growth and fading thus cost one drawImage and no painting.
 */
function paintStill(brush: Brush, type: Still, props: Props) {
  const { context, style } = brush
  const { image, x, y, scale, isSoft } = bitmapOf(brush, type, props)
  // From the image's pixels to the canvas's. The bitmap was painted at the view's scale, so
  // without further groups the two scales cancel: a view of 2 pixels per unit and an image of 2
  // give exactly 1. A fluid piece, painted at a third, comes out at 3.
  const place = context
    .getTransform()
    .translate(x, y)
    .scale(1 / scale)
  // A position of 120.004 is rounding error and becomes 120, which keeps the edges crisp. One of
  // 120.4 is real movement and stays, or slow motion would go in jerks; in soft pieces it becomes
  // 120 too.
  const whole = (value: number) => (isSoft || Math.abs(value - Math.round(value)) < 0.01 ? Math.round(value) : value)
  // Neither scaled nor turned, up to rounding error. Such an image can be laid down pixel by
  // pixel, without the resampling that would blur it.
  const isUpright = Math.abs(place.a - 1) < 1e-4 && Math.abs(place.d - 1) < 1e-4 && !place.b
  context.save()
  if (isUpright) context.setTransform(1, 0, 0, 1, whole(place.e), whole(place.f))
  else {
    context.setTransform(place)
    // Only what shrinks needs more than its nearest pixels, which costs much.
    context.imageSmoothingQuality = Math.hypot(place.a, place.b) < 0.9 ? "medium" : "low"
  }
  // The bitmap itself was painted at full strength, so opacity is applied here and doesn't have to
  // be part of its key.
  context.globalAlpha = style.opacity ?? 1
  context.drawImage(image, 0, 0)
  context.restore()
}

/**
 * Finds the bitmap of a piece or paints it now. The present transform plays no part; only the view
 * does, which is why a piece can be prepared before it is first shown.
 */
function bitmapOf(brush: Brush, type: Still, props: Props): Bitmap & { isKnown: boolean } {
  const { memory, view } = brush
  // Keyed by the component function itself, so still components must be made once at module level.
  // One made during a render would miss its bitmaps in every frame.
  const pieces = memory.stills.get(type) ?? new Map<string, Bitmap>()
  memory.stills.set(type, pieces)
  // Objects and functions are left out of the key. Two Mountains that differ just in `peaks` or
  // `base` would share one bitmap; they have to differ in a text or number too, such as `id` or
  // `seed`. A prop that changes with time makes a new bitmap for each frame and should move a
  // group outside instead.
  const key = Object.values(props)
    .filter(value => typeof value !== "object" && typeof value !== "function")
    .join()
  const known = pieces.get(key)
  if (known) return { ...known, isKnown: true }

  const box = type.box(props)
  // Fluid pieces are painted at a third of the scale in both directions, so with a ninth of the
  // pixels.
  const share = box.isFluid ? 1 / 3 : 1
  const [left, top, scale] = [view.left * share, view.top * share, view.scale * share]
  // The box is widened to whole pixels of the canvas, offset of the view included. With the view
  // at 0.5, a scale of 1.5 and a box from 10, the edge at 15.5 becomes 15, and the bitmap's `x`
  // (15 - 0.5) / 1.5 = 9.67. Drawn back without further moves it falls exactly on pixel 15.
  const x = Math.floor(left + box.x * scale)
  const y = Math.floor(top + box.y * scale)
  const right = Math.ceil(left + (box.x + box.width) * scale)
  const bottom = Math.ceil(top + (box.y + box.height) * scale)
  const context = newLayer(right - x, bottom - y)
  // Shifts the drawing so that pixel x, y of the canvas is pixel 0, 0 of the layer.
  context.setTransform(scale, 0, 0, scale, left - x, top - y)
  // The empty style keeps colours and opacity of the groups around it out of the bitmap, which
  // later frames may use under other groups. Filters and gradients are still found through the
  // shared `named`.
  paint({ ...brush, context, style: {} }, type(props))
  const bitmap = { image: context.canvas, x: (x - left) / scale, y: (y - top) / scale, scale, isSoft: box.isSoft }
  // A fluid piece drops its forerunners, or a bitmap would pile up for each frame. It isn't
  // counted either: it would otherwise hold back preparation in every frame in which it changes.
  if (box.isFluid) pieces.clear()
  else memory.count++
  pieces.set(key, bitmap)
  return { ...bitmap, isKnown: false }
}

/**
 * At least one pixel each way, because drawImage refuses a canvas without any area.
 * `willReadFrequently` asks the browser to keep the pixels where getImageData reaches them
 * quickly, which displacement needs.
 */
function newLayer(width: number, height: number, willReadFrequently = false) {
  const canvas = new OffscreenCanvas(Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height)))
  return canvas.getContext("2d", { willReadFrequently }) as OffscreenCanvasRenderingContext2D
}

/** An empty layer that frames have in common: a new one costs as much as its first painting. */
function layerOf({ layers }: Memory, name: string, width: number, height: number) {
  // Asking for the same name and size returns the same canvas, erased. Whoever holds a layer loses
  // its contents with the next request for its name, so things needed at the same time need names
  // of their own, as the three layers of a mask have.
  const known = layers.get(name)
  const [w, h] = [Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height))]
  const context = known?.width === w && known.height === h ? known.getContext("2d") : newLayer(w, h)
  const layer = context as OffscreenCanvasRenderingContext2D
  layers.set(name, layer.canvas)
  // A reused context keeps its state from the last frame: paintMasked leaves one behind with a
  // scale, with "destination-out" and without smoothing. The transform has to go before clearRect,
  // which would otherwise clear a scaled area. Code that changes another setting outside save and
  // restore must add its reset here.
  layer.resetTransform()
  layer.globalCompositeOperation = "source-over"
  layer.globalAlpha = 1
  layer.imageSmoothingEnabled = true
  layer.clearRect(0, 0, w, h)
  return layer
}

/** All masks are soft, so they are painted at a quarter of their size, smoothed to a half, and then only enlarged. */
function paintMasked(brush: Brush, props: Props) {
  // The children are painted on a layer, what the mask hides is taken away from it, and the rest
  // goes on the canvas. Only the mask and the children of the masked element are read, so its own
  // transform, colour or opacity has no effect; those belong on a group around it or within it.
  const { context, memory, named, style } = brush
  // The mask has to stand before the element that uses it, as it does in Tagline and Glyph, or
  // nothing is filed under its id yet.
  const mask = named.get(nameIn(props.mask)) as Props
  // Just scale and offset are taken over, so a masked group must not be turned.
  const { a, d, e, f } = context.getTransform()
  // Works on the part of the mask's box that lies on the canvas. A character of 470 has a mask of
  // 1600 by 0.47 = 752 units, far less than the full picture, and one wholly outside ends at the
  // test below.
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
  // Painted with the style around it, opacity included. That is why the finished layer is laid
  // down with an alpha of 1 further on; otherwise the opacity would count twice.
  const picture = painted(mask.id, 1, props.children, style)
  // Only the opacity of the mask's shapes counts here, while SVG goes by brightness as well. Masks
  // painted in white come out the same on both routes.
  const shape = painted(`${mask.id} shape`, 0.25, mask.children, {})
  // Taking away what lies outside is several times faster than keeping what lies inside.
  const outside = layerOf(memory, `${mask.id} outside`, width / 2, height / 2)
  // Filled solid, then the shape is cut out of it at double size, from a quarter to a half. Where
  // the shape is 0.75 opaque, 0.25 remains outside, and the picture below loses that quarter.
  outside.fillRect(0, 0, outside.canvas.width, outside.canvas.height)
  outside.globalCompositeOperation = "destination-out"
  outside.scale(2, 2)
  outside.drawImage(shape.canvas, 0, 0)
  // From half size to full size. With smoothing off each pixel simply becomes a block of two by
  // two, which the softness of the masks hides.
  picture.setTransform(2, 0, 0, 2, 0, 0)
  picture.globalAlpha = 1
  picture.globalCompositeOperation = "destination-out"
  picture.imageSmoothingEnabled = false
  picture.drawImage(outside.canvas, 0, 0)
  context.save()
  // The layer is already in device pixels, so it is placed without the transform of the groups.
  context.resetTransform()
  context.globalAlpha = 1
  context.drawImage(picture.canvas, left, top)
  context.restore()
}

/**
 * Turns "url(#name)" into "name" by dropping five characters in front and one behind. References
 * with quotes inside the brackets don't fit this.
 */
const nameIn = (reference: string) => reference.slice(5, -1)

/**
 * Applies an element's transform and opacity, then hands it on: to paintFiltered, to its children
 * if it is a group, or to paintOutline. Everything it sets on the context is undone at the end, so
 * brothers don't affect each other.
 */
function paintShape(brush: Brush, type: string, props: Props) {
  const { context, style } = brush
  context.save()
  // Transforms apply from left to right, as in SVG. Any name other than translate and scale is
  // taken for a rotation in degrees, so skew and matrix can't be used.
  for (const [, name, list] of (props.transform ?? "").matchAll(/(\w+)\(([^)]+)\)/g)) {
    // A single number for scale counts for both directions, a missing second one for translate is
    // 0, and a rotation without a centre turns around the origin.
    const [a, b = name === "scale" ? a : 0, c = 0] = list.split(/[ ,]+/).map(Number)
    if (name === "translate") context.translate(a, b)
    else if (name === "scale") context.scale(a, b)
    else {
      context.translate(b, c)
      context.rotate((a * Math.PI) / 180)
      context.translate(-b, -c)
    }
  }
  // Opacity is multiplied on the way down and given to each shape, not to the group as one sheet.
  // Where shapes of a half-seen group overlap, the overlap is therefore denser than either.
  const opacity = (style.opacity ?? 1) * (props.opacity ?? 1)
  // The opacity is withheld from the inner painting and applied when the filtered image is laid
  // down, so that it counts once.
  if (props.filter) {
    const inner = { ...brush, style: { ...style, opacity: 1 } }
    paintFiltered(inner, opacity, brush.named.get(nameIn(props.filter)) as Props, type, props)
  } else if (type === "g") paint({ ...brush, style: { ...style, ...props, opacity } }, props.children)
  else if (opacity > 0) paintOutline(brush, type, props, { ...style, ...props, opacity })
  context.restore()
}

/**
 * Draws one shape or text. `props` holds the element's own geometry, `style` the same props on top
 * of what the groups pass down, so colours, fonts and strokes are inherited. The defaults are
 * those of SVG: black fill, no stroke.
 */
function paintOutline({ context, named }: Brush, type: string, props: Props, style: Props) {
  const { fill = "#000000", stroke = "none", strokeWidth = 1 } = style
  context.globalAlpha = style.opacity
  context.lineWidth = strokeWidth
  context.lineCap = style.strokeLinecap ?? "butt"
  context.lineJoin = style.strokeLinejoin ?? "miter"
  context.strokeStyle = style.strokeOpacity ? withOpacity(stroke, style.strokeOpacity) : stroke
  if (type === "text") {
    // JSX passes one string or a list of strings and values; both become one line.
    const text = [props.children].flat().join("")
    const { x = 0, y = 0 } = props
    const { fontSize } = style
    context.font = `${style.fontStyle ?? ""} ${style.fontWeight ?? 400} ${fontSize}px ${style.fontFamily}`
    context.textAlign = style.textAnchor === "middle" ? "center" : style.textAnchor === "end" ? "right" : "left"
    // Letter spacing is read as ems whatever its unit says: "0.62em" at a size of 30 gives 18.6
    // pixels. It has to be set for each text, with 0 where none is given.
    context.letterSpacing = `${Number.parseFloat(style.letterSpacing ?? "0") * fontSize}px`
    // Stroked first, so that the fill covers the inner half of the line and the strokes of the
    // letter keep their shape.
    if (stroke !== "none") context.strokeText(text, x, y)
    context.fillStyle = fill
    context.fillText(text, x, y)
    return
  }

  // The box to which the fractions of a gradient refer.
  const { x, y, width, height } = boundsOf(type, props)
  const path = new Path2D(type === "path" ? props.d : "")
  if (type === "rect") path.roundRect(x, y, width, height, props.rx ?? 0)
  else if (type !== "path") path.ellipse(x + width / 2, y + height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI)
  // Gradients are set up from the shape's box, as SVG does by default. A linear one runs straight
  // down if it has a `y2` and otherwise from left to right; slanted ones are not supported.
  if (fill.startsWith("url(")) {
    const gradient = named.get(nameIn(fill)) as Props
    const isRound = gradient.type === "radialGradient"
    // Round washes follow the shape's proportions.
    const stretch = isRound ? height / width : 1
    // The circle is laid out in a space squeezed vertically and stretched back when filled. An
    // ellipse 200 wide and 100 high has a stretch of 0.5: the wash is a circle of radius 100 that
    // comes out 50 high.
    const [cx, cy] = [x + width * (gradient.cx ?? 0.5), (y + height * (gradient.cy ?? 0.5)) / stretch]
    const wash = isRound
      ? context.createRadialGradient(cx, cy, 0, cx, cy, width * (gradient.r ?? 0.5))
      : context.createLinearGradient(x, y, gradient.y2 ? x : x + width, gradient.y2 ? y + height : y)
    // The stops must be direct children of the gradient. A component in their place would not be
    // called here, which is why `stops` is used as a function that returns them.
    for (const { props: stop } of [gradient.children].flat()) {
      wash.addColorStop(stop.offset, withOpacity(stop.stopColor, stop.stopOpacity ?? 1))
    }
    context.fillStyle = wash
    // The path itself would be distorted by the scale, so its whole box is filled instead. A round
    // wash on such a shape must have faded to nothing before the corners of the box.
    if (stretch !== 1) {
      context.scale(1, stretch)
      context.fillRect(x, y / stretch, width, height / stretch)
    } else context.fill(path)
  } else if (fill !== "none") {
    context.fillStyle = fill
    context.fill(path)
  }
  if (stroke === "none") return
  // With `pathLength` dashes are given in shares of the path. Glyph sets it to 1: on a path of 720
  // units, dashes of "0.5 2" become 360 of ink and 1440 of gap, so just the first half is seen.
  // The length is taken from `d`, so this works for paths alone.
  const unit = style.pathLength ? lengthOf(props.d) / style.pathLength : 1
  const dashes: number[] = (style.strokeDasharray?.match(/[\d.]+/g) ?? []).map(Number)
  context.setLineDash(dashes.map(dash => dash * unit))
  context.lineDashOffset = style.strokeDashoffset ?? 0
  context.stroke(path)
}

/**
 * Appends the opacity as two hex digits, so the colour must have the form #rrggbb: 0.55 becomes
 * 140 and then "8c".
 */
const withOpacity = (color: string, opacity: number) =>
  `${color}${Math.round(opacity * 255)
    .toString(16)
    .padStart(2, "0")}`

/**
 * For a path, all numbers are taken in turn as absolute x and y. That holds for M, L and Q, though
 * control points can make the box larger than the curve; H, V, arcs and relative commands break
 * it. The small strokes of Mountains use a relative q, which does no harm because neither a
 * gradient nor a filter of their own needs their box.
 */
function boundsOf(type: string, { x = 0, y = 0, width, height, cx = 0, cy = 0, r, rx = r, ry = r, d }: Props): Box {
  if (type === "rect") return { x, y, width, height }
  if (type !== "path") return { x: cx - rx, y: cy - ry, width: 2 * rx, height: 2 * ry }
  const numbers: number[] = d.match(/-?[\d.]+/g).map(Number)
  const [xs, ys] = [0, 1].map(axis => numbers.filter((_, i) => i % 2 === axis))
  const [left, top] = [Math.min(...xs), Math.min(...ys)]
  return { x: left, y: top, width: Math.max(...xs) - left, height: Math.max(...ys) - top }
}

function lengthOf(d: string): number {
  // The element is never put on the page; it serves only to have the browser measure the curve.
  const path = document.createElementNS("http://www.w3.org/2000/svg", "path")
  path.setAttribute("d", d)
  return path.getTotalLength()
}

// Filters

function paintFiltered(brush: Brush, opacity: number, filter: Props, type: string, props: Props) {
  // Paints the shape on a layer, moves its pixels by noise, blurs it and lays the result back. The
  // filter's elements are not run as a graph: each kind is looked up by its name, and `in` and
  // `result` are ignored, so other kinds or orders of steps have no effect here.
  const { context, style } = brush
  const matrix = context.getTransform()
  // Pixels per unit, taken as a length so that it also holds for turned shapes such as the seal.
  // Blur, displacement and noise are multiplied by it, which keeps them in proportion at every
  // frame size.
  const unit = Math.hypot(matrix.a, matrix.b)
  // Rough leaves out its blur when none is asked for, so empty children are dropped first.
  const steps = [filter.children].flat().filter(Boolean) as { type: string; props: Props }[]
  const step = (name: string) => steps.find(({ type }) => type === name)?.props
  const [noise, shift, blur] = [step("feTurbulence"), step("feDisplacementMap"), step("feGaussianBlur")]
  const deviation = (blur?.stdDeviation ?? 0) * unit
  const strokeWidth = props.strokeWidth ?? style.strokeWidth ?? 0
  // The margin is three deviations, beyond which a blur is hardly seen, plus the stroke's width
  // and ten units into which roughened edges may spread.
  const { left, top, width, height } = reachOf(context, type, props, 3 * deviation + (strokeWidth + 10) * unit)
  if (width <= 0 || height <= 0) return

  // What is blurred is painted smaller.
  const small = deviation ? 2 ** -Math.max(0, Math.floor(Math.log2(deviation))) : 1
  // A displacement is made for full-sized pixels, so with noise the layer keeps its size and
  // shrinks only before the blur. Without it, a deviation of 10 pixels makes the layer an eighth
  // as large and the blur 1.25 pixels.
  const share = noise ? 1 : small
  const layer = newLayer(width * share, height * share, Boolean(shift))
  // Read from right to left: the shape's own transform, then the move to the layer's corner, then
  // the reduction.
  layer.setTransform(new DOMMatrix().scale(share).translate(-left, -top).multiply(matrix))
  // A colour matrix means that the noise itself is the picture, and the shape is not drawn.
  // Otherwise the shape is painted without its transform, which the layer's matrix already holds,
  // and without its filter, which would lead back here without end.
  if (step("feColorMatrix")) paintNoise(layer, steps, unit)
  else paintShape({ ...brush, context: layer }, type, { ...props, filter: undefined, transform: undefined, opacity: 1 })
  // Before the blur, so that the roughened edge is what gets softened.
  if (noise && shift) displace(layer, shiftsOf(brush, noise, unit, shift.scale * unit))

  let { canvas } = layer
  if (deviation) {
    // The reduction happens in this step if noise kept the layer large; if not, the two sizes
    // agree and the image is only blurred.
    const soft = newLayer(width * small, height * small)
    soft.filter = `blur(${deviation * small}px)`
    soft.scale(small / share, small / share)
    soft.drawImage(canvas, 0, 0)
    canvas = soft.canvas
  }
  // Back in device pixels and enlarged to full size. paintShape restores the transform afterwards.
  context.setTransform(1 / small, 0, 0, 1 / small, left, top)
  context.globalAlpha = opacity
  context.drawImage(canvas, 0, 0)
}

/** The pixels that a shape can touch; of groups nobody knows. */
function reachOf(context: Context, type: string, props: Props, margin: number) {
  // Cut to the canvas, which for a still piece is its own small bitmap. That is why taking all of
  // it for a group costs little there. A shape wholly outside gives a width or height of 0 or
  // less, and paintFiltered stops.
  const { width, height } = context.canvas
  if (type === "g") return { left: 0, top: 0, width, height }
  // The box follows scale and offset but not rotation. The turned seal is filtered as a group and
  // so does not depend on this.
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
  // Equal seeds give equal tiles, so paper and washes look the same in every frame and on every
  // run. The two loops below fill random directions and a table that scatters grid corners over
  // them.
  const random = seeded(seed)
  const cos = new Float32Array(256)
  const sin = new Float32Array(256)
  const order = new Uint8Array(256)
  for (let i = 0; i < 256; i++) {
    const angle = 2 * Math.PI * random()
    cos[i] = Math.cos(angle)
    sin[i] = Math.sin(angle)
    order[i] = 256 * random()
  }
  const tile = new Float32Array(width * height)
  // Each octave doubles the cells and halves the strength, 0.5, 0.25 and so on, and is added to
  // the tile.
  for (let octave = 0, n = cells, strength = 0.5; octave < octaves; octave++, n *= 2, strength /= 2) {
    for (let py = 0, i = 0; py < height; py++) {
      // The row of cells that the pixel lies in, and how far down it lies within that cell, from 0
      // to just under 1.
      const y0 = Math.floor((py * n) / height)
      const fy = (py * n) / height - y0
      // A curve that is flat at both ends. With a straight blend the borders of the cells would
      // show as creases.
      const sy = fy * fy * (3 - 2 * fy)
      // The far edge of the last cell is the first row again, here and for the columns. With 8
      // cells on 80 pixels, pixel 75 lies at 7.5, between columns 7 and 0, so copies of the tile
      // join without a seam.
      const y1 = (y0 + 1) % n
      for (let px = 0; px < width; px++, i++) {
        const x0 = Math.floor((px * n) / width)
        const fx = (px * n) / width - x0
        const left = order[x0 & 255]
        const right = order[((x0 + 1) % n) & 255]
        // Each corner gets a direction through two lookups, one for its column and one with its
        // row added. The mask of 255 keeps every index inside the tables.
        const a = order[(left + y0) & 255]
        const b = order[(right + y0) & 255]
        const c = order[(left + y1) & 255]
        const d = order[(right + y1) & 255]
        // Each corner contributes the distance to the pixel along its direction. The four values
        // are blended across first, then down.
        const top = cos[a] * fx + sin[a] * fy
        const bottom = cos[c] * fx + sin[c] * (fy - 1)
        const sx = fx * fx * (3 - 2 * fx)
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
  // `unit` and `reach` are part of the key because the shifts are whole pixels at one size. The
  // number of octaves is not, so filters that agree in seed, frequency and scale must agree in
  // that too.
  const key = [noise.seed, noise.baseFrequency, unit, reach].join()
  const known = memory.shifts.get(key)
  if (known) return known
  // Eight cells of noise along the side, each as wide as one period. A frequency of 0.04 at one
  // pixel per unit gives 8 / 0.04 = 200 pixels; larger shapes repeat the tile.
  const side = Math.max(8, Math.round((8 * unit) / noise.baseFrequency))
  // Two seeds, so that the moves across and down are independent; with the same tile for both, all
  // pixels would move along one diagonal. A noise value of 0.3 with a reach of 7 moves a pixel by
  // 2.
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
  // Works on the layer's pixels directly; getImageData and putImageData pay no heed to its
  // transform.
  const { width, height } = layer.canvas
  const image = layer.getImageData(0, 0, width, height)
  // A view of the same memory with one number for a whole pixel, so that its four channels move in
  // a single step.
  const from = new Uint32Array(image.data.buffer)
  // A second buffer is needed because pixels are read from near places: writing in place would
  // pick up some that have already been moved.
  const to = new Uint32Array(from.length)
  for (let y = 0; y < height; y++) {
    const row = (y % side) * side
    for (let x = 0, at = row; x < width; x++, at++) {
      // At the end of a tile's row the index jumps back to the start of that row, which repeats
      // the tile without a division for each pixel.
      if (at === row + side) at = row
      const sx = x + across[at]
      const sy = y + down[at]
      // Places outside the layer leave the pixel at 0, which is transparent.
      if (sx >= 0 && sx < width && sy >= 0 && sy < height) to[y * width + x] = from[sy * width + sx]
    }
  }
  // `from` shares its memory with the image, so this fills the image with the result.
  from.set(to)
  layer.putImageData(image, 0, 0)
}

/** Sheets of one colour whose density is noise; the last one lies lowest. */
function paintNoise(layer: OffscreenCanvasRenderingContext2D, steps: { type: string; props: Props }[], unit: number) {
  // Each colour matrix is paired with the step directly before it, which has to be its noise. The
  // values are twenty numbers with single spaces between them, in rows of five.
  const sheets = steps.flatMap(({ type, props }, i) =>
    type === "feColorMatrix" ? [{ noise: steps[i - 1].props, values: props.values.split(" ").map(Number) }] : [],
  )
  const { width, height } = layer.canvas
  // The layer still has the transform of the shape, while the noise is laid out in pixels.
  layer.resetTransform()
  for (const { noise, values } of sheets.reverse()) {
    const [fx, fy = fx] = String(noise.baseFrequency).split(" ").map(Number)
    // Fine noise gets many cells in its tile, or the repetition would soon be seen; coarse noise
    // makes do with eight.
    const cells = fx > 0.1 ? 256 : 8
    // Large blotches are made small and enlarged.
    const step = Math.max(1, Math.floor(0.05 / fx))
    // With a frequency of 0.01 at one pixel per unit, eight cells need 800 pixels. The step is
    // then 5, so the tile is 160 pixels wide and enlarged fivefold.
    const [w, h] = [fx, fy].map(frequency => Math.round((cells * unit) / frequency / step))
    // Only the channels that the opacity row of the matrix makes use of, found by factors other
    // than 0.
    const channels = [0, 1, 2].filter(channel => values[15 + channel])
    const heights = noiseTile(`${noise.seed}`, noise.numOctaves, cells, w, h)
    // Filters mix light, not the numbers of colours.
    const [r, g, b] = [4, 9, 14].map(at => 255 * (1.055 * values[at] ** (1 / 2.4) - 0.055))
    const tile = newLayer(w, h)
    const image = tile.createImageData(w, h)
    for (let i = 0; i < w * h; i++) {
      // The constant of the opacity row; noise, moved from around 0 to around 0.5, is added to it
      // channel by channel. Densities below 0 or above 1 are cut when they are stored.
      let density = values[19]
      // The channels are one noise, read from places far apart.
      for (const channel of channels) {
        // Channels start a third of the tile's height apart and wrap at its end. One tile serves
        // for three, at a third of the work.
        density += values[15 + channel] * (0.5 + heights[(i + channel * w * Math.floor(h / 3)) % (w * h)])
      }
      image.data[4 * i] = r
      image.data[4 * i + 1] = g
      image.data[4 * i + 2] = b
      image.data[4 * i + 3] = 255 * density
    }
    tile.putImageData(image, 0, 0)
    const pattern = layer.createPattern(tile.canvas, "repeat") as CanvasPattern
    // Enlarges the pattern by the step by which the tile was made too small.
    pattern.setTransform(new DOMMatrix().scale(step))
    layer.fillStyle = pattern
    layer.fillRect(0, 0, width, height)
  }
}
// end of kit

// kit ../../kit/ink-brush.tsx
import { easeInOut, noise2d } from "@quenlomir/scene"

type SplatterProps = {
  cx: number
  cy: number
  t: number
  count: number
  spread: number
  size: number
  color: string
  salt: string
}

/**
 * The generator starts from the same salt in every frame, so each drop keeps its direction,
 * distance and size, and only `q` moves it. Every drop must draw the same count of random numbers,
 * or all drops after it would change from frame to frame.
 */
function Splatter({ cx, cy, t, count, spread, size, color, salt }: SplatterProps) {
  if (t < 0) return null
  const random = seeded(salt)
  // Quick at first and then slowing: two thirds of the way are done after 0.1 seconds. The drops
  // stay where they land.
  const q = 1 - Math.exp(-11 * t)
  return (
    <g fill={color}>
      {Array.from({ length: count }, (_, i) => {
        // Distances run from 0.35 to 1.25 of the spread, so the middle stays free.
        const a = 2 * Math.PI * random()
        const d = spread * (0.35 + 0.9 * random())
        // The power makes most drops small and a few large; a size of 7 gives radii from 1.75 to
        // about 10. In flight a drop is up to 2.6 times as long as wide, turned along its path,
        // and becomes round as it lands.
        const s = size * (0.25 + 1.2 * random() ** 2.2)
        return (
          <ellipse
            key={i}
            rx={s * (1 + 1.6 * (1 - q))}
            ry={s}
            transform={`translate(${cx + Math.cos(a) * d * q} ${cy + Math.sin(a) * d * q}) rotate(${(a * 180) / Math.PI})`}
          />
        )
      })}
    </g>
  )
}

type SealProps = {
  cx: number
  cy: number
  size: number
  t: number
  label: string
  color: string
  paper: string
  k: string
}

/**
 * The stamp comes down from 1.45 times its size within 0.1 seconds. Scale and opacity sit on the
 * group, so the face inside is painted once.
 */
function Seal({ cx, cy, size, t, label, color, paper, k }: SealProps) {
  if (t < 0 || !label.length) return null
  const scale = 1 + 0.45 * (1 - ease(seg(t, 0, 0.1)))
  return (
    <g transform={`translate(${cx} ${cy}) scale(${scale})`} opacity={seg(t, 0, 0.04)}>
      <SealFace k={k} size={size} label={label} color={color} paper={paper} />
    </g>
  )
}

type SealFaceProps = { k: string; size: number; label: string; color: string; paper: string }

/**
 * The box reaches 0.6 of the size from the centre, where the square reaches 0.5. The rest is room
 * for the slight turn, which brings the corners to about 0.52, and for the rough edge.
 */
const SealFace = still(
  ({ size }: SealFaceProps) => ({ x: -0.6 * size, y: -0.6 * size, width: 1.2 * size, height: 1.2 * size }),
  ({ k, size, label, color, paper }) => {
    const text = sealText(label)
    // Seeded by the label, so a given seal has the same wear wherever it is painted. Both calls of
    // `specks` draw from this one sequence; swapping them moves every speck.
    const random = seeded(`seal-${label}`)
    const specks = (count: number, side: number, least: number, more: number) =>
      Array.from({ length: count }, (_, i) => (
        <circle key={i} cx={side * random() - side / 2} cy={side * random() - side / 2} r={least + more * random()} />
      ))
    return (
      <g transform={`rotate(-2) scale(${size / 100})`}>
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
  },
)

// Writing with the brush. A character's space is 1000 by 1000.

/**
 * Characters that a scene brings in a brush's hand, in thousandths of their size above and below the baseline. All
 * others are set in the fonts of the machine.
 */
const OUTLINES: Record<string, string> = {}

/**
 * `d` is in the character's space of 1000 units, `w` is the width that uncovers the ink, and `len`
 * sets how long the stroke takes.
 */
type Stroke = { d: string; w: number; len: number }
/**
 * The three lists run in parallel, one entry for each stroke; Glyph reads them by the same index.
 */
type Plan = {
  paths: string[]
  widths: number[]
  /** Start and duration in seconds from the character's first touch. */
  times: [start: number, duration: number][]
  total: number
}

/** Strokes drawn by hand over the character, wide enough to uncover its ink. */
const HAND: Record<string, { paths: string[]; w: number; times: [number, number][] }> = {
  澄: {
    paths: [
      "M180 125Q425 420 130 345Q250 325 185 920",
      "M355 195L530 220Q465 315 325 430Q605 -195 835 460",
      "M415 540Q880 270 715 745Q-155 885 870 855",
    ],
    w: 112,
    times: [
      [0, 0.36],
      [0.42, 0.36],
      [0.84, 0.41],
    ],
  },
  幕: {
    paths: [
      "M70 165Q500 140 930 160",
      "M345 70L350 250",
      "M650 70L645 250",
      "M270 290L740 290L740 470L270 470Z",
      "M60 560Q500 535 940 555",
      "M470 480Q330 700 60 760",
      "M590 560Q720 690 950 740",
      "M270 690L740 690L740 850L270 850Z",
      "M505 610L505 920",
    ],
    w: 82,
    times: Array.from({ length: 9 }, (_, i) => [0.135 * i, 0.12]),
  },
}

/**
 * Characters with strokes drawn by hand bring their own times. For all others the strokes are
 * found from the typeface and timed by their length.
 */
function strokePlan(ch: string): Plan {
  if (Object.hasOwn(HAND, ch)) {
    const { paths, w, times } = HAND[ch]
    // The last stroke in the list also has to end last, since the end of the writing is taken from
    // it.
    const [start, duration] = times[times.length - 1]
    return { paths, widths: paths.map(() => w), times, total: start + duration }
  }
  const strokes = autoStrokes(ch)
  // A stroke of 500 units takes 0.07 + 0.21 = 0.28 seconds; the limits keep dots visible and long
  // strokes lively.
  const durations = strokes.map(({ len }) => clamp(0.07 + (0.42 * len) / 1000, 0.08, 0.4))
  const sum = durations.reduce((total, duration) => total + duration + 0.025, 0)
  // Brings the whole character to between 0.7 and 1.5 seconds while its strokes keep their
  // proportions: a sum of 3 seconds is halved. The lower bound on the divisor covers a list
  // without strokes.
  const scale = clamp(sum, 0.7, 1.5) / Math.max(0.000001, sum)
  const times: Plan["times"] = []
  let total = 0
  for (const duration of durations) {
    // The pause after each stroke is scaled along with it, and the total includes the one after
    // the last.
    times.push([total, duration * scale])
    total += (duration + 0.025) * scale
  }
  return { paths: strokes.map(({ d }) => d), widths: strokes.map(({ w }) => w), times, total }
}

/** Strokes follow from the fonts of the page alone, so that they are found once for each character. */
const CACHE = new Map<string, Stroke[]>()

function autoStrokes(ch: string): Stroke[] {
  const known = CACHE.get(ch)
  if (known) return known
  // The sweeps are the answer unless the raster gives a better one. A failure or a blank raster
  // therefore still uncovers the character, and that answer is kept like any other.
  let strokes = sweep()
  try {
    if (typeof OffscreenCanvas !== "undefined") strokes = rasterStrokes(ch) ?? strokes
  } catch {
    // Four sweeps uncover any character.
  }
  CACHE.set(ch, strokes)
  return strokes
}

/**
 * Four level strokes, 190 units apart and 250 wide, so that they overlap and leave no gap between
 * about 125 and 945.
 */
const sweep = (): Stroke[] =>
  [0, 1, 2, 3].map(i => ({ d: `M140 ${250 + 190 * i}L860 ${250 + 190 * i}`, w: 250, len: 720 }))

/** Pixels along the side of the raster; one of them is 10 units of the character's space. */
const N = 100

type Pixel = [x: number, y: number]
/**
 * The four limits are inclusive: an area one pixel wide has x0 equal to x1.
 */
type Area = { pixels: Pixel[]; x0: number; x1: number; y0: number; y1: number }

/**
 * Draws the character small, splits its ink into areas and turns these into strokes. Null means
 * that no strokes could be found, and the caller keeps its sweeps.
 */
function rasterStrokes(ch: string): Stroke[] | null {
  const context = new OffscreenCanvas(N, N).getContext("2d")
  if (!context) return null
  context.fillStyle = "#000000"
  // Size and place are a tenth of those in Written, 900 units around 500 on a baseline of 850. If
  // either changes, the other must follow, or the strokes miss the ink.
  context.font = `700 ${0.9 * N}px ${FONT}`
  context.textAlign = "center"
  context.textBaseline = "alphabetic"
  // The same placing for characters with outlines: 0.09 and 5, 85 here stand for 0.9 and 50, 850
  // there.
  if (Object.hasOwn(OUTLINES, ch)) {
    context.setTransform(0.09, 0, 0, 0.09, 5, 85)
    context.fill(new Path2D(OUTLINES[ch]))
  } else context.fillText(ch, 50, 85)
  const { data } = context.getImageData(0, 0, N, N)

  const ink: Pixel[] = []
  // Faint pixels at the edges don't count, which keeps neighbouring strokes from growing together.
  for (let i = 0; i < N * N; i++) if (data[4 * i + 3] > 90) ink.push([i % N, Math.floor(i / N)])
  const areas = connected(ink)
  return areas.length ? inWritingOrder(areas).flatMap(piecesOf).map(strokeOf) : null
}

/** The connected areas of at least 5 pixels, in the order in which the pixels meet them. */
function connected(pixels: Pixel[]): Area[] {
  // Pixels by a single number, y * N + x. `delete` both asks whether a pixel is still waiting and
  // takes it away, so each pixel joins one area.
  const waiting = new Set(pixels.map(([x, y]) => y * N + x))
  const areas: Area[] = []
  for (const [x, y] of pixels) {
    if (!waiting.delete(y * N + x)) continue
    const grown: Pixel[] = [[x, y]]
    // The list grows while it is being walked, which makes this a flood fill without a queue.
    // Diagonal neighbours count as connected.
    for (const [px, py] of grown) {
      for (let ny = Math.max(0, py - 1); ny <= Math.min(N - 1, py + 1); ny++) {
        for (let nx = Math.max(0, px - 1); nx <= Math.min(N - 1, px + 1); nx++) {
          if (waiting.delete(ny * N + nx)) grown.push([nx, ny])
        }
      }
    }
    // Specks get no stroke. Their ink is not lost, since Glyph uncovers everything at the end of
    // the writing.
    if (grown.length < 5) continue
    const xs = grown.map(pixel => pixel[0])
    const ys = grown.map(pixel => pixel[1])
    areas.push({
      pixels: grown,
      x0: Math.min(...xs),
      x1: Math.max(...xs),
      y0: Math.min(...ys),
      y1: Math.max(...ys),
    })
  }
  return areas
}

/** Left parts before right parts where a character has two or three of them, otherwise from top to bottom. */
function inWritingOrder(areas: Area[]): Area[] {
  const columns: Area[][] = []
  // From left to right, an area joins the first column with which it overlaps horizontally, one
  // pixel of distance still counting as overlap. Otherwise it opens a new one.
  for (const area of [...areas].sort((a, b) => a.x0 - b.x0)) {
    const column = columns.find(others => others.some(({ x0, x1 }) => x1 >= area.x0 - 1 && area.x1 >= x0 - 1))
    if (column) column.push(area)
    else columns.push([area])
  }
  // Tops less than 4 pixels apart count as one row, read from left to right; without that,
  // slightly slanted neighbours would swap places.
  const byRow = (a: Area, b: Area) => (Math.abs(a.y0 - b.y0) < 4 ? a.x0 - b.x0 : a.y0 - b.y0)
  const hasParts = columns.length === 2 || columns.length === 3
  return hasParts ? columns.flatMap(column => column.sort(byRow)) : [...areas].sort(byRow)
}

/** A large area is written as bands from top to bottom. */
function piecesOf(area: Area): Area[] {
  const { pixels, x0, x1, y0, y1 } = area
  const height = y1 - y0
  // Areas that are narrow or low are left whole, since one stroke covers them well. Only what
  // exceeds 32 pixels both ways is cut up.
  if (x1 - x0 <= 0.32 * N || height <= 0.32 * N) return [area]
  // About one band for 20 pixels of height, between two and four: 60 pixels make three.
  const bands = clamp(Math.round(height / 20), 2, 4)
  return Array.from({ length: bands }, (_, j) => {
    const top = y0 + (j * height) / bands
    // The test below excludes the lower limit, so the last band goes one pixel further to take in
    // the bottom row.
    const bottom = j === bands - 1 ? y1 + 1 : y0 + ((j + 1) * height) / bands
    // A band cuts across several parts of the character, so each connected part in it becomes a
    // stroke, from left to right.
    return connected(pixels.filter(([, y]) => y >= top && y < bottom)).sort((a, b) => a.x0 - b.x0)
  }).flat()
}

/** One stroke along the piece's main direction, as wide as the piece is thick. */
function strokeOf({ pixels }: Area): Stroke {
  // Finds the direction in which the pixels spread most, cuts the piece into slices along it and
  // runs a line through the centres of the slices.
  const count = pixels.length
  const mx = pixels.reduce((sum, [x]) => sum + x, 0) / count
  const my = pixels.reduce((sum, [, y]) => sum + y, 0) / count
  // Sums of squared distances from the centre, and of their products: the spread of the pixels in
  // each direction and how far the two go together.
  let [xx, yy, xy] = [0, 0, 0]
  for (const [x, y] of pixels) {
    xx += (x - mx) ** 2
    yy += (y - my) ** 2
    xy += (x - mx) * (y - my)
  }
  // The main axis of that spread. A level bar has xx above yy and xy at 0, which gives an angle of
  // 0; an upright one gives a quarter turn, pointing down.
  const angle = Math.atan2(2 * xy, xx - yy) / 2
  let [ux, uy] = [Math.cos(angle), Math.sin(angle)]
  // An axis has no beginning, so one is chosen: from left to right, unless the piece is steeper
  // than about 60 degrees, then from top to bottom.
  const isBackward = Math.abs(ux) >= 0.58 * Math.abs(uy) ? ux < 0 : uy < 0
  if (isBackward) [ux, uy] = [-ux, -uy]

  // How far each pixel lies along the axis, measured from the centre.
  const reached = pixels.map(([x, y]) => (x - mx) * ux + (y - my) * uy)
  const lo = Math.min(...reached)
  const hi = Math.max(...reached)
  // One slice for every 3 pixels of length, at most twelve. Even a dot has one.
  const bins = clamp(Math.round((hi - lo) / 3), 1, 12)
  const slices = Array.from({ length: bins }, () => ({
    count: 0,
    x: 0,
    y: 0,
    least: Number.POSITIVE_INFINITY,
    most: Number.NEGATIVE_INFINITY,
  }))
  pixels.forEach(([x, y], i) => {
    // The farthest pixel would compute to slice number `bins`, one too many, and is put in the
    // last. The divisor's floor covers a piece without length.
    const slice = slices[Math.min(bins - 1, Math.floor(((reached[i] - lo) / Math.max(0.000001, hi - lo)) * bins))]
    const across = -(x - mx) * uy + (y - my) * ux
    slice.count++
    slice.x += x
    slice.y += y
    slice.least = Math.min(slice.least, across)
    slice.most = Math.max(slice.most, across)
  })
  // Slices without pixels would give 0 / 0 as their centre.
  const filled = slices.filter(slice => slice.count)
  // Half the thickness at the thickest slice. A bar 7 pixels thick reaches from -3 to 3 and gives
  // 3.5, so its width becomes 20 * 3.5 + 30 = 100 units: 70 of ink and 30 to spare.
  const spread = Math.max(1, ...filled.map(({ least, most }) => (most - least) / 2 + 0.5))

  // Half a pixel is added because a pixel's number names its corner and the stroke should pass
  // through its centre.
  let points = filled.map(({ count, x, y }): Pixel => [x / count + 0.5, y / count + 0.5])
  // A single slice has a centre and no line, so it is drawn out to both sides along the axis, by
  // at least 1.5 pixels.
  if (points.length === 1) {
    const [[x, y]] = points
    const reach = Math.max(1.5, (hi - lo) / 2)
    points = [
      [x - ux * reach, y - uy * reach],
      [x + ux * reach, y + uy * reach],
    ]
  }
  const last = points.length - 1
  // The ends go 1.5 pixels further to cover the tips of the ink. Points between are averaged with
  // their neighbours at weights 1, 2, 1, which takes out the jitter of the slices.
  const smooth = points.map(([x, y], i): Pixel => {
    if (i === 0) return [x - 1.5 * ux, y - 1.5 * uy]
    if (i === last) return [x + 1.5 * ux, y + 1.5 * uy]
    const [before, after] = [points[i - 1], points[i + 1]]
    return [(before[0] + 2 * x + after[0]) / 4, (before[1] + 2 * y + after[1]) / 4]
  })
  // The list without its first point is off by one, so `smooth[i]` is the point before x, y.
  const len = smooth.slice(1).reduce((sum, [x, y], i) => sum + Math.hypot(x - smooth[i][0], y - smooth[i][1]), 0)
  return {
    d: `M${smooth.map(([x, y]) => `${tenth(10 * x)} ${tenth(10 * y)}`).join("L")}`,
    w: tenth(20 * spread + 30),
    len: 10 * len,
  }
}

const tenth = (value: number) => Math.round(value * 10) / 10

type GlyphProps = {
  /**
   * Names the mask and, through it, the layers on which it is painted, so two characters in one
   * picture need different ids.
   */
  id: string
  k: string
  ch: string
  x: number
  y: number
  size: number
  /** Seconds since the character's first touch. */
  t: number
  plan: Plan
  fill: string
  bleed?: number
}

/**
 * The finished character is there from the first touch, and the mask uncovers it: each stroke
 * shows the part of its path that the brush has covered so far. Strokes not yet begun are left
 * out, because round caps would turn a dash of length 0 into a dot.
 */
function Glyph({ id, k, ch, x, y, size, t, plan, fill, bleed = 0.32 }: GlyphProps) {
  if (t < 0) return null
  // Starts 0.04 seconds before the last stroke ends and uncovers the whole square within 0.18,
  // including ink that no stroke reached.
  const settle = seg(t, plan.total - 0.04, 0.18)
  // The soft copy behind the character fades within 0.9 seconds after the writing, like ink that
  // dries. Once it is gone it is no longer drawn.
  const wet = 1 - seg(t, plan.total, 0.9)
  // Once all is uncovered the mask is left out, which saves three layers for each character in
  // every later frame.
  const mask = settle < 1 ? `url(#${id})` : undefined
  // The mask lives in the character's space of 1000 units, while Character is painted at its real
  // size. The inner scale of 1000 / size undoes the outer one, so its bitmap can be drawn without
  // resampling.
  return (
    <g transform={`translate(${x} ${y}) scale(${size / 1000})`}>
      {mask && (
        <mask id={id} maskUnits="userSpaceOnUse" x={-300} y={-300} width={1600} height={1600}>
          <g filter={`url(#${k}mblur)`} fill="none" stroke="#FFFFFF" strokeLinecap="round" strokeLinejoin="round">
            {plan.paths.map((d, i) => {
              const p = easeInOut(seg(t, ...plan.times[i]))
              return (
                p > 0 && <path key={i} d={d} strokeWidth={plan.widths[i]} pathLength={1} strokeDasharray={`${p} 2`} />
              )
            })}
          </g>
          {settle > 0 && <rect x={-300} y={-300} width={1600} height={1600} fill="#FFFFFF" opacity={settle} />}
        </mask>
      )}
      <g mask={mask}>
        <g transform={`scale(${1000 / size})`}>
          {wet > 0 && (
            <g opacity={bleed * wet}>
              <Bleed k={k} ch={ch} size={size} fill={fill} />
            </g>
          )}
          <Character k={k} ch={ch} size={size} fill={fill} />
        </g>
      </g>
    </g>
  )
}

type CharacterProps = { k: string; ch: string; size: number; fill: string }

/**
 * A tenth of the size to spare at the left, right and top and two tenths below, for strokes that
 * leave the square and for the soft edge. At 470 the box runs from -47 to 517 across and to 564
 * down.
 */
const characterBox = ({ size }: CharacterProps) => ({
  x: -0.1 * size,
  y: -0.1 * size,
  width: 1.2 * size,
  height: 1.3 * size,
})

const Character = still(characterBox, props => <Written {...props} filter="dry" />)
/**
 * Takes the same props as Character, and so has the same key. Being a component of its own is what
 * keeps the two bitmaps apart.
 */
const Bleed = still(characterBox, props => <Written {...props} filter="gbleed" />)

/**
 * Sets the character on a baseline of 850 in a space of 1000 units. rasterStrokes repeats this
 * placing at a tenth, so the two have to change together.
 */
const Written = ({ k, ch, size, fill, filter }: CharacterProps & { filter: string }) => (
  <g transform={`scale(${size / 1000})`}>
    <g filter={`url(#${k}${filter})`}>
      {Object.hasOwn(OUTLINES, ch) ? (
        <path transform="translate(50 850) scale(0.9)" d={OUTLINES[ch]} fill={fill} />
      ) : (
        <text x={500} y={850} textAnchor="middle" fontFamily={FONT} fontSize={900} fontWeight={700} fill={fill}>
          {ch}
        </text>
      )}
    </g>
  </g>
)
// end of kit

// kit ../../kit/ink-painting.tsx
type Point = readonly [x: number, y: number]

/**
 * The units in which the scene is laid out; the Canvas scales them to the frame.
 */
const W = 1920
const H = 1080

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
  // Compared without regard to case. With just these two colours the greys are used as written;
  // any other pair has them mixed anew.
  const isRice = background.toUpperCase() === RICE.paper && text.toUpperCase() === RICE.ink
  const g = (color: string) => (isRice ? color : greyBetween(color, background, text))
  return { paper: background, ink: text, red: accent, muted, g }
}

/**
 * Expects #rrggbb; greyBetween tests for that form before it calls this.
 */
const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
const luminance = ([r, g, b]: number[]) => 0.3 * r + 0.59 * g + 0.11 * b

function greyBetween(color: string, paper: string, ink: string): string {
  // Names, short hex forms and colours with opacity can't be mixed here and are returned as they
  // are.
  if (![color, paper, ink].every(one => /^#[0-9a-f]{6}$/i.test(one))) return color
  const lightest = luminance(channels(RICE.paper))
  // The place of the grey between rice paper at 0 and its ink at 1, by brightness. The same share
  // is then mixed from the theme's paper and ink, so a dark theme turns light greys into dark
  // ones.
  const share = (lightest - luminance(channels(color))) / (lightest - luminance(channels(RICE.ink)))
  // As light as the paper or lighter: this is not a grey of the ink and stays as it is.
  if (share < 0.03) return color
  const to = channels(ink)
  // A colour darker than the rice ink has a share above 1 and ends as the theme's ink. That
  // happens to the `dark` of `palette`.
  const mixed = channels(paper).map((from, i) => clamp(Math.round(lerp(from, to[i], clamp(share))), 0, 255))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`.toUpperCase()
}

type Stop = [offset: number, color: string, opacity: number]

/**
 * Returns the elements themselves, since paintOutline reads a gradient's children directly.
 * Offsets serve as keys and must differ within a list.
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
 * Scales around a point that stays in place. Around 960, 500 by 1.1, a point at 1060 moves to
 * 1070.
 */
const enlarged = ([x, y]: Point, by: number) => `translate(${x} ${y}) scale(${by.toFixed(4)}) translate(${-x} ${-y})`

/**
 * `x` is the summit, `h` its height above the foot line, and `w` half the width of the base.
 */
type Peak = { x: number; h: number; w: number }
/**
 * `peaks` and `base` don't enter the bitmap's key, so two ranges in one picture need different ids
 * or seeds. The id also names the gradient of the wash.
 */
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

/**
 * Three tenths are added to the highest peak because the noise on the ridge can lift it above `h`.
 * The box ends 20 units outside the picture, so hills beyond the edge cost nothing.
 */
function mountainsBox({ peaks, base }: MountainsProps): Box {
  // The foot line is looked at under the summit and both ends of each peak. One that swings
  // further in between would need more points.
  const feet = peaks.flatMap(({ x, w }) => [base(x - w), base(x), base(x + w)])
  const x = Math.max(-20, Math.min(...peaks.map(({ x, w }) => x - w)) - 20)
  const y = Math.max(-20, Math.min(...feet) - 1.3 * Math.max(...peaks.map(({ h }) => h)) - 20)
  const right = Math.min(W + 20, Math.max(...peaks.map(({ x, w }) => x + w)) + 20)
  return { x, y, width: right - x, height: Math.min(H + 20, Math.max(...feet) + 60) - y }
}

/** Every peak is dark at its crest and lost in mist at its foot; with snow it is the other way round. */
const Mountains = still(mountainsBox, props => {
  const { id, k, peaks, base, color, alpha, outline = 0, texture = 0, blur = false, seed, snowy = false } = props
  // Both follow from the seed. The noise shapes the ridges; the generator runs through all peaks
  // in turn, strokes before moss, so one more stroke on the first peak changes every later one.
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
        // A point every 8 units from one foot to the other.
        for (let x = px - w; x <= px + w; x += 8) {
          // 1 at the summit and 0 at both feet, along a cosine that the power makes a little
          // steeper.
          const shape = Math.cos((clamp(Math.abs(x - px) / w) * Math.PI) / 2) ** 1.15
          // Coarse, middle and fine bumps. `j` shifts the place in the noise, so no two peaks have
          // the same outline.
          const detail = 0.2 * noise(0.0075 * x, 3.1 * j) + 0.07 * noise(0.028 * x, 7.7 * j) + 0.02 * noise(0.09 * x, j)
          // The root lets the bumps die out towards the feet, and the floor of 0 keeps the ridge
          // from dipping below the foot line.
          const point: Point = [x, base(x) - h * Math.max(0, shape + detail * Math.sqrt(shape))]
          outlinePoints.push(point)
          // Just the upper part carries the outline, the strokes and the moss; the feet are to
          // vanish in mist.
          if (shape > 0.2) ridge.push(point)
        }
        const onRidge = () => ridge[Math.floor(random() * ridge.length)] ?? outlinePoints[0]
        // Short strokes that run down from the ridge and away from the summit, to the left on its
        // left side.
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
        // Half as many dots as strokes, rounded up: a texture of 14 gives 7.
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
/**
 * Absolute points joined by L, the form that boundsOf can read. Mountains cuts off the leading M
 * to go on from a point of its own.
 */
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

/**
 * Time and speed stay on the group and are kept out of MistBand's props. If they got in, the key
 * would change and the blur would be painted again in every frame.
 */
const Mist = ({ t, speed, ...band }: MistProps) => (
  <g transform={`translate(${speed * t} 0)`}>
    <MistBand {...band} />
  </g>
)

/**
 * The margin of 75 units is two and a half deviations of the blur named "mist", which is 30. A
 * stronger blur needs a wider margin, or the band ends in a visible edge.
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

/**
 * `wash` is the id of a gradient, which has to stand before the sky in the tree.
 */
const Sky = still(
  ({ height }: { wash: string; height: number }) => ({ x: 0, y: 0, width: W, height }),
  ({ wash, height }) => <rect width={W} height={height} fill={`url(#${wash})`} />,
)
// end of kit

// kit
/** The trimmed text within its limit; an empty one stays empty, anything else than a text becomes the fallback. */
const word = (value: unknown, fallback: string, max: number) =>
  typeof value === "string" ? [...value.trim()].slice(0, max).join("") : fallback
/**
 * Fast at first and nearly there halfway, at 0.97. The curve alone would end at 0.999, so 1 is
 * returned outright at the end.
 */
const outExpo = (x: number) => (x >= 1 ? 1 : 1 - 2 ** (-10 * clamp(x)))

/** `dark` is deeper than the ink, where the paper allows it. */
function palette({ theme }: SceneInput) {
  const colors = inkPalette(theme)
  return { ...colors, dark: colors.g("#12110E") }
}

/** Of the brush that writes large characters and stamps seals. */
function BrushFilters({ k, ink }: { k: string; ink: string }) {
  // The names after the prefix are a contract with the still pieces, which build their references
  // from `k` and the same names. It has to stand before all of them, since a missing filter would
  // be looked up in vain.
  return (
    <defs>
      <Rough id={`${k}dry`} frequency={0.045} octaves={2} seed={9} scale={7} />
      <Rough id={`${k}rough`} frequency={0.04} octaves={3} seed={2} scale={9} />
      <Rough id={`${k}farblur`} frequency={0.03} octaves={2} seed={4} scale={10} blur={2.2} />
      <Rough id={`${k}sealRough`} frequency={0.09} octaves={2} seed={6} scale={4} />
      <Rough id={`${k}bloomRough`} frequency={0.012} octaves={4} seed={12} scale={60} />
      {[
        ["mblur", 10],
        ["gbleed", 14],
        ["gsoft", 9],
        ["mist", 30],
      ].map(([name, deviation]) => (
        <filter key={name} id={`${k}${name}`} colorInterpolationFilters="sRGB">
          <feGaussianBlur stdDeviation={deviation} />
        </filter>
      ))}
      <radialGradient id={`${k}bloom`}>
        {stops([
          [0, ink, 0.55],
          [0.6, ink, 0.2],
          [0.9, ink, 0.42],
          [1, ink, 0],
        ])}
      </radialGradient>
    </defs>
  )
}

/** The sun over the paper and over the night. */
function SunWashes({ k }: { k: string }) {
  // Centres and radii are shares of the circle's box. The disc's light sits a little up and to the
  // left of its middle; the halo keeps its first colour out to 0.15.
  return (
    <defs>
      <radialGradient id={`${k}sunhalo`}>
        {stops([
          [0.15, "#D2482D", 0.55],
          [0.5, "#C8452E", 0.18],
          [1, "#C8452E", 0],
        ])}
      </radialGradient>
      <radialGradient id={`${k}sundisk`} cx={0.42} cy={0.4} r={0.7}>
        {stops([
          [0, "#E25A36", 1],
          [0.7, "#C23A26", 1],
          [1, "#A42B1C", 1],
        ])}
      </radialGradient>
    </defs>
  )
}

type SunProps = { k: string; x: number; y: number; disc: number; halo: number; shown: number }

/** `disc` and `halo` are radii. It grows without being painted anew. */
const Sun = ({ k, x, y, disc, halo, shown }: SunProps) => (
  <g opacity={shown}>
    <g transform={`translate(${x} ${y}) scale(${(halo / 600).toFixed(4)})`}>
      <SunHalo k={k} />
    </g>
    <g transform={`translate(${x} ${y}) scale(${(disc / 270).toFixed(4)})`}>
      <SunDisc k={k} />
    </g>
  </g>
)

/**
 * Painted once at a radius of 600; Sun scales it by halo / 600, which ends at 580 / 600, about
 * 0.97. Keep the number the same in both places.
 */
const SunHalo = still(
  (_: { k: string }) => ({ x: -600, y: -600, width: 1200, height: 1200 }),
  ({ k }) => <circle cx={0} cy={0} r={600} fill={`url(#${k}sunhalo)`} />,
)

/**
 * The box goes 20 units beyond the radius of 270 to leave room for the roughened rim. Sun divides
 * by that same 270.
 */
const SunDisc = still(
  (_: { k: string }) => ({ x: -290, y: -290, width: 580, height: 580 }),
  ({ k }) => <circle cx={0} cy={0} r={270} fill={`url(#${k}sundisk)`} filter={`url(#${k}sealRough)`} />,
)

type LetteringProps = { text: string; x: number; y: number; size: number; spacing: number; color: string }

/** A line of Han characters around x, in the brush's hand where the scene brings all of them. */
function Lettering({ text, x, y, size, spacing, color }: LetteringProps) {
  // Each character takes its size and the gap after it: 96 with 0.38 makes a step of 132.48.
  const characters = [...text]
  const step = size * (1 + spacing)
  // The last gap is counted in the line, so the ink lies half a gap, here 18.24, to the left of x.
  // Tagline passes 978 so that it comes out around 960.
  const left = x - (characters.length * step) / 2
  // One character without an outline sends the whole line to the typeface, so that two hands never
  // stand side by side. OUTLINES is filled at the very end of the module, before anything is
  // rendered.
  if (!characters.every(ch => Object.hasOwn(OUTLINES, ch))) {
    return (
      <text
        x={x}
        y={y}
        textAnchor="middle"
        fontFamily={FONT}
        fontWeight={700}
        fontSize={size}
        letterSpacing={`${spacing}em`}
        fill={color}
      >
        {text}
      </text>
    )
  }
  return (
    <g fill={color}>
      {characters.map((ch, i) => (
        <path key={i} transform={`translate(${left + i * step} ${y}) scale(${size / 1000})`} d={OUTLINES[ch]} />
      ))}
    </g>
  )
}

/** Fast hands for the name; any other character is hurried as a whole. */
const FAST: Record<string, [start: number, duration: number][]> = {
  澄: [
    [0, 0.12],
    [0.14, 0.12],
    [0.28, 0.16],
  ],
  幕: Array.from({ length: 9 }, (_, i) => [0.06 * i, 0.07]),
}

/**
 * The strokes stay those of strokePlan; only their times change. A list in FAST must have as many
 * entries as the character has strokes in HAND.
 */
function fastPlan(ch: string): Plan {
  const plan = strokePlan(ch)
  if (Object.hasOwn(FAST, ch)) {
    const times = FAST[ch]
    const [start, duration] = times[times.length - 1]
    return { ...plan, times, total: start + duration }
  }
  // Squeezes the writing into 0.44 seconds and never stretches it. The scene starts a new
  // character every 0.46 seconds, so one is done before the next begins; a plan of 1.1 seconds is
  // played at 0.4 of its times.
  const share = Math.min(1, 0.44 / Math.max(0.000001, plan.total))
  const times = plan.times.map(([start, duration]): [number, number] => [start * share, duration * share])
  return { ...plan, times, total: plan.total * share }
}
// end of kit

const FAR = [peak(240, 280, 260), peak(620, 330, 240), peak(1000, 250, 220), peak(1330, 360, 260), peak(1720, 300, 260)]
/**
 * No near peak reaches into the stretch between 650 and 1290, so the far range stays open behind
 * the middle of the picture.
 */
const NEAR = [peak(80, 360, 260), peak(430, 220, 220), peak(1530, 240, 240), peak(1880, 400, 280)]
const FAR_FOOT = level(1000)
/**
 * Below the picture's lower edge of 1080, so the feet of the near hills lie out of sight.
 */
const NEAR_FOOT = level(1100)

/**
 * From back to front, with a band of mist over each range. The bands drift in opposite directions,
 * by 22 and 16 units a second, which sets the two depths apart.
 */
const NightHills = ({ k, t }: { k: string; t: number }) => (
  <>
    <Mountains id="mfa" seed="mfa" k={k} peaks={FAR} base={FAR_FOOT} color="#3A352F" alpha={1} />
    <Mist k={k} t={t} y={840} x0={700} w={900} h={50} speed={22} alpha={0.55} color="#57514A" />
    <Mountains
      id="mfb"
      seed="mfb"
      k={k}
      peaks={NEAR}
      base={NEAR_FOOT}
      color="#24211D"
      alpha={1}
      outline={3}
      texture={14}
    />
    <Mist k={k} t={t} y={1000} x0={1100} w={1000} h={60} speed={-16} alpha={0.45} color="#4A453F" />
  </>
)

/** They rise without end. */
function Embers({ t, pale }: { t: number; pale: string }) {
  // Started afresh in every frame, so each ember gets the same six numbers again and only t moves
  // it. The draws have to keep their order.
  const random = seeded("embers")
  const shown = seg(t, 0.4, 0.8)
  return Array.from({ length: 70 }, (_, i) => {
    const x = W * random()
    const speed = 20 + 50 * random()
    const phase = 10 * random()
    const color = random() < 0.3 ? "#E0613F" : pale
    const r = 0.8 + 2.8 * random()
    const opacity = (0.25 + 0.5 * random()) * shown
    // Climbs from 1100 to -100 and starts over; both ends lie outside the picture, so the jump
    // back is not seen. With a speed of 30 and a phase of 5, an ember has come 60 + 550 = 610
    // units after 2 seconds and stands at 490.
    const y = 1100 - ((speed * t + 110 * phase) % 1200)
    return <circle key={i} cx={x + 24 * Math.sin(0.9 * (t + phase))} cy={y} r={r} fill={color} opacity={opacity} />
  })
}

// pictures
// biome-ignore format: written by npm run paint
const GLYPHS: Record<string, string> = {"以":"M650 -166Q644 -184 733 -157Q744 -154 757 -149Q791 -139 796 -140Q800 -141 806 -134Q816 -126 833 -115Q850 -105 856 -105Q863 -105 874 -91Q885 -78 892 -78Q895 -78 897 -76Q899 -75 898 -72Q897 -67 892 -40Q886 -13 875 4Q863 21 863 25Q863 30 850 40Q836 49 827 49Q816 49 800 34Q784 19 774 -1Q763 -22 746 -40Q728 -59 724 -65Q719 -71 703 -83Q686 -96 669 -112Q652 -129 647 -138Q641 -149 647 -155Q653 -161 650 -166ZM145 -491Q156 -494 162 -492Q168 -491 180 -482Q206 -466 217 -452Q228 -438 248 -403Q253 -393 253 -381Q253 -369 258 -364Q262 -360 265 -344Q284 -247 290 -241Q294 -236 307 -246Q319 -256 360 -297Q423 -361 426 -358Q428 -356 414 -335Q400 -315 400 -311Q400 -308 380 -267Q359 -226 352 -214Q344 -202 342 -196Q340 -190 333 -178L320 -154Q305 -123 270 -91Q250 -71 241 -56Q231 -41 228 -41Q225 -41 225 -30Q225 -19 213 -2Q202 12 186 22Q169 32 158 33Q146 34 143 24Q141 17 130 -2Q118 -22 118 -29Q118 -36 113 -46Q107 -56 113 -70Q118 -85 116 -91Q113 -97 122 -102Q130 -107 130 -116Q130 -123 134 -124Q138 -126 152 -125Q162 -125 176 -135Q189 -145 189 -152Q189 -159 195 -167Q202 -178 202 -237Q202 -296 193 -335Q184 -377 177 -397Q170 -418 156 -441Q137 -468 137 -472Q136 -489 145 -491ZM363 -595Q366 -602 371 -603Q376 -605 398 -605Q428 -604 435 -599Q441 -594 470 -581Q499 -567 507 -558Q515 -550 515 -531Q515 -510 510 -501Q505 -493 489 -483Q473 -474 465 -474Q457 -474 444 -480Q431 -486 431 -489Q431 -492 406 -509Q381 -526 372 -537Q364 -550 361 -567Q357 -584 363 -595ZM666 -619Q679 -620 685 -619Q690 -619 697 -611Q706 -601 711 -601Q717 -601 749 -573L760 -563L752 -527Q744 -492 741 -474Q738 -456 726 -424Q713 -393 709 -379Q697 -344 665 -292Q649 -267 649 -264Q649 -261 643 -256Q637 -252 637 -244Q637 -237 626 -226Q614 -215 614 -209Q614 -202 556 -148Q497 -94 489 -94Q488 -94 469 -80Q440 -60 393 -35Q345 -10 337 -10Q331 -10 305 -2Q278 6 277 5Q277 4 282 1Q287 -3 295 -8Q302 -14 311 -20Q382 -66 424 -103Q465 -141 499 -187Q529 -227 560 -291Q591 -355 605 -404Q645 -548 646 -574Q646 -583 651 -590Q656 -598 656 -607Q656 -617 666 -619Z","作":"M303 -485Q316 -512 340 -490Q348 -483 349 -470Q350 -457 345 -368Q341 -278 340 -200Q338 -123 332 -116Q326 -109 326 -104Q326 -100 321 -100Q315 -100 310 -91L303 -80L292 -92Q280 -105 269 -137Q258 -169 262 -179Q267 -193 275 -234Q282 -276 282 -296Q282 -322 286 -356Q289 -391 293 -431Q297 -471 303 -485ZM589 -534Q599 -545 619 -538Q639 -531 648 -514Q653 -502 654 -479Q655 -456 651 -436Q649 -423 654 -420Q658 -417 671 -423Q688 -431 726 -440Q763 -449 782 -444Q800 -439 811 -432Q819 -425 820 -417Q820 -410 814 -394Q811 -386 809 -379Q806 -375 797 -372Q787 -369 753 -366Q731 -364 720 -353L708 -343L682 -356Q657 -369 655 -366Q652 -364 650 -311L649 -259L658 -261Q708 -276 749 -278Q775 -280 797 -283Q817 -285 827 -279Q836 -273 846 -252Q855 -232 851 -226Q845 -217 832 -209Q818 -201 810 -201Q798 -201 796 -196Q793 -192 773 -195Q758 -196 730 -192Q701 -189 684 -183Q674 -179 664 -185Q654 -192 651 -192Q648 -192 648 -161Q648 -130 644 -105Q634 2 637 11Q638 15 634 21Q630 26 626 54Q617 104 604 104Q583 104 579 8Q576 -51 581 -126Q585 -202 587 -339Q589 -477 592 -479Q594 -481 588 -495Q582 -510 586 -512Q590 -515 588 -521Q585 -528 589 -534ZM758 -659Q788 -661 794 -664Q800 -668 807 -666L831 -660Q847 -654 860 -647Q872 -640 873 -632Q874 -624 867 -608L859 -594L772 -592Q695 -589 668 -585Q640 -582 633 -572Q625 -564 614 -565Q603 -567 597 -578Q591 -589 582 -599Q573 -610 573 -612Q573 -622 638 -637Q702 -653 758 -659ZM345 -727Q345 -742 392 -708Q405 -699 413 -692Q420 -686 423 -681Q426 -676 426 -672Q425 -668 420 -665Q415 -662 397 -640Q378 -618 378 -615Q378 -611 317 -550Q291 -523 276 -503Q260 -483 253 -477Q246 -471 246 -467Q246 -463 197 -416Q148 -370 139 -366Q129 -361 128 -361Q126 -361 126 -367Q126 -373 149 -399Q186 -444 211 -480Q236 -517 271 -585Q310 -660 319 -674Q329 -687 337 -704Q345 -721 345 -727ZM577 -796Q581 -808 585 -810Q589 -813 598 -808Q606 -804 621 -789Q645 -767 645 -756Q645 -745 640 -742Q635 -739 626 -721Q617 -704 612 -702Q607 -700 599 -686Q590 -669 559 -633Q545 -619 545 -615Q545 -612 506 -573Q467 -534 452 -521Q436 -508 431 -508Q425 -508 425 -503Q425 -500 408 -489Q390 -478 387 -481Q386 -483 400 -498Q421 -520 490 -616Q505 -637 538 -704Q570 -771 577 -796Z","字":"M475 -583Q482 -584 496 -583Q509 -582 540 -581Q567 -580 598 -569Q628 -559 635 -548Q639 -541 639 -537Q639 -534 635 -526Q627 -510 596 -495Q583 -489 557 -457Q530 -425 530 -417Q530 -412 548 -385Q565 -358 572 -354Q577 -349 580 -350Q582 -351 642 -354Q701 -357 717 -357Q805 -356 818 -343Q825 -336 827 -336Q829 -336 834 -328Q839 -320 841 -311Q843 -302 835 -287Q827 -273 819 -268Q809 -263 772 -268Q676 -280 643 -280Q612 -280 602 -278L593 -276L591 -202Q588 -128 584 -99Q579 -71 579 -54Q580 -31 569 -8Q557 15 525 48Q501 74 485 87Q468 99 443 106Q423 113 416 114Q408 114 404 109Q400 103 389 103Q377 103 368 93Q354 76 336 59Q318 41 315 41Q307 41 284 19Q260 -4 250 -20Q245 -33 247 -36Q249 -40 263 -35Q297 -24 335 -18Q373 -12 388 -14Q403 -16 412 -18Q419 -18 442 -41Q464 -64 472 -78Q483 -100 486 -205Q489 -272 485 -272Q480 -272 453 -264Q425 -257 368 -248Q321 -243 305 -237Q288 -231 276 -217Q253 -193 231 -200Q196 -212 190 -232Q186 -244 178 -252Q164 -270 187 -279L234 -295Q267 -306 287 -310Q307 -314 354 -322Q443 -340 460 -340Q472 -340 474 -342Q480 -350 422 -405Q393 -434 397 -438Q401 -442 399 -444Q396 -446 401 -455Q404 -461 408 -462Q412 -463 426 -461Q448 -458 459 -453Q474 -445 480 -450Q486 -456 501 -485Q520 -524 520 -527Q520 -530 505 -531Q490 -532 472 -530Q454 -529 443 -526Q401 -513 382 -492Q366 -474 338 -497Q324 -511 327 -526Q330 -541 351 -546Q361 -548 379 -554Q414 -567 475 -583ZM386 -817Q395 -822 413 -819Q431 -817 442 -810Q460 -798 476 -778Q492 -759 492 -746Q492 -739 496 -736Q502 -730 524 -726Q546 -722 565 -722Q590 -722 632 -714Q695 -703 707 -702Q719 -701 723 -707Q730 -714 735 -714Q740 -714 749 -705Q775 -681 812 -670Q836 -665 836 -660Q836 -655 842 -649Q848 -644 846 -619Q845 -601 843 -595Q841 -589 832 -581Q822 -568 805 -566Q788 -564 774 -573Q760 -582 758 -587Q755 -593 740 -591Q725 -589 711 -581Q697 -573 691 -573Q684 -573 680 -569Q676 -565 666 -569L656 -573L666 -588Q674 -602 686 -621Q695 -634 696 -637Q696 -641 691 -644Q685 -650 679 -650Q673 -650 643 -659Q612 -669 566 -673Q562 -674 557 -674Q510 -678 502 -677Q493 -676 490 -666Q490 -665 490 -664Q485 -646 481 -639Q477 -633 467 -628L454 -619L442 -626Q433 -634 423 -647Q413 -660 411 -669Q405 -688 381 -679Q367 -675 352 -672Q310 -665 289 -653Q268 -641 262 -623Q257 -606 246 -595L235 -584L237 -528Q239 -489 238 -479Q237 -469 231 -460Q218 -441 196 -445Q173 -449 162 -473Q155 -489 155 -519Q154 -549 161 -564Q167 -580 172 -596Q176 -615 189 -641Q202 -668 208 -672Q212 -677 219 -674Q225 -672 257 -688Q297 -707 390 -728Q398 -730 400 -733Q401 -736 399 -746Q394 -780 382 -796Q372 -811 386 -817Z","幕":"M519 -789Q519 -795 528 -810Q536 -826 538 -826Q546 -826 567 -816Q588 -807 593 -802Q607 -786 590 -749L582 -733L596 -736Q610 -739 630 -739Q666 -740 666 -705Q666 -689 655 -680Q643 -671 613 -671Q583 -671 576 -670Q568 -670 561 -672Q553 -675 535 -661Q522 -648 522 -643Q521 -638 534 -636Q544 -634 583 -623Q617 -614 630 -604Q643 -595 643 -580Q643 -569 637 -556Q631 -544 623 -542Q619 -541 607 -517Q595 -494 594 -486Q594 -482 580 -456Q565 -431 557 -420Q553 -414 549 -415Q545 -417 530 -429Q508 -445 508 -450Q508 -460 454 -460Q410 -460 410 -452Q410 -449 415 -441Q424 -430 424 -422Q424 -410 428 -407Q431 -404 444 -405Q456 -406 459 -408Q462 -410 462 -417Q462 -430 466 -433Q470 -436 480 -431Q490 -424 496 -416Q501 -411 521 -410Q540 -409 625 -408L748 -408L758 -393Q773 -364 759 -349Q749 -338 736 -338Q723 -338 701 -348Q674 -359 647 -361Q567 -363 566 -359Q566 -353 590 -328Q614 -303 623 -300Q632 -298 632 -294Q632 -291 636 -291Q640 -291 660 -275Q680 -260 711 -245Q741 -231 756 -219Q779 -201 816 -189Q838 -180 862 -161Q885 -142 885 -133Q885 -129 875 -117Q867 -109 861 -106Q854 -104 831 -103Q773 -101 763 -93Q755 -87 742 -94Q728 -102 692 -134Q686 -140 675 -145Q664 -151 647 -169Q629 -187 624 -187Q621 -187 611 -154Q600 -122 600 -112Q600 -101 595 -88Q590 -75 570 -55Q550 -36 542 -36Q536 -36 521 -53Q506 -71 501 -71Q496 -71 494 -78Q492 -85 486 -88Q480 -91 477 -88Q474 -85 473 -7Q472 70 464 91Q457 114 452 118Q446 122 432 118Q422 115 418 111Q414 107 409 92Q404 74 403 50Q402 25 403 -110Q404 -229 400 -232Q398 -234 394 -233Q384 -232 364 -224L345 -216L347 -179Q349 -144 353 -139Q356 -136 360 -114Q363 -92 363 -73Q364 -40 337 -61Q324 -71 318 -93Q311 -115 309 -165Q307 -217 303 -219Q299 -222 280 -202Q261 -182 258 -182Q254 -182 254 -177Q254 -173 244 -160Q233 -147 223 -139L204 -121Q172 -91 136 -89Q120 -89 117 -90Q114 -91 115 -96Q116 -103 162 -148Q207 -193 207 -197Q207 -202 232 -233Q256 -265 266 -279Q275 -293 287 -306Q304 -324 298 -324Q294 -325 269 -317Q243 -308 243 -302Q243 -287 224 -283Q204 -280 188 -292Q177 -299 173 -312Q169 -325 173 -333Q183 -352 268 -372Q321 -384 330 -387Q338 -391 347 -408Q362 -435 356 -435Q354 -435 352 -433Q339 -427 328 -439Q316 -452 310 -477Q308 -488 300 -515Q292 -542 290 -566Q288 -583 290 -588Q291 -593 299 -602Q309 -612 318 -616Q323 -620 323 -622Q323 -624 317 -635Q309 -649 306 -650Q303 -651 293 -645Q282 -638 271 -641Q260 -644 251 -656Q242 -668 241 -679Q241 -685 245 -689Q249 -694 265 -702Q288 -717 290 -718Q292 -720 289 -754Q285 -789 286 -791Q288 -794 309 -791Q329 -788 333 -783Q338 -777 344 -747Q350 -717 354 -711Q357 -705 361 -681Q365 -658 365 -647Q365 -647 365 -646Q365 -639 372 -639Q379 -639 421 -642Q428 -643 433 -644L463 -646L475 -670Q486 -693 491 -705L500 -725Q505 -738 512 -761Q519 -785 519 -789ZM524 -593Q484 -607 422 -595Q359 -583 344 -560Q337 -552 340 -550Q342 -549 371 -559Q399 -570 432 -576Q457 -579 463 -578Q468 -578 476 -571Q485 -563 485 -549Q485 -536 480 -533Q474 -531 440 -528Q425 -526 390 -515Q354 -504 349 -499Q345 -494 349 -490Q352 -487 383 -497Q427 -509 520 -510Q527 -510 530 -513Q532 -517 536 -530Q543 -551 542 -569Q541 -583 539 -586Q536 -589 524 -593ZM495 -341Q486 -355 482 -357Q478 -359 464 -359Q444 -359 441 -357Q437 -356 415 -352Q392 -348 392 -343Q392 -338 378 -321Q347 -284 351 -280Q352 -279 368 -282Q383 -286 394 -289Q401 -290 403 -293Q404 -296 404 -309Q404 -328 415 -341Q426 -351 429 -351Q431 -352 441 -347Q462 -335 482 -306Q489 -297 508 -292Q526 -287 528 -288Q529 -290 519 -303Q508 -317 508 -319Q508 -322 495 -341ZM514 -232Q509 -237 498 -239Q489 -241 487 -239Q484 -238 482 -228Q478 -216 476 -164Q474 -122 477 -117Q479 -112 496 -117Q508 -122 512 -129Q517 -139 518 -183Q519 -228 514 -232Z","澄":"M379 -139Q381 -148 384 -149Q386 -150 395 -149Q446 -139 458 -115Q473 -83 452 -63Q440 -51 434 -51Q427 -51 416 -57Q404 -64 404 -68Q404 -75 400 -75Q392 -75 384 -100Q376 -125 379 -139ZM639 -207Q644 -218 647 -219Q650 -221 659 -220Q670 -217 683 -209Q696 -202 698 -185Q699 -174 695 -160Q691 -146 685 -146Q682 -146 665 -129Q648 -112 638 -107Q627 -102 627 -98Q627 -94 616 -81L606 -67L691 -68Q774 -68 789 -62L804 -56L804 -26Q804 16 791 27Q777 38 742 23Q682 -2 521 14Q484 18 433 37Q381 56 381 65Q381 74 359 62Q354 59 348 56Q318 31 328 13Q332 5 328 3Q323 2 337 -5Q384 -30 445 -43Q449 -43 452 -44Q489 -49 509 -68Q513 -73 539 -93Q578 -124 578 -129Q578 -131 598 -152Q632 -189 639 -207ZM545 -365Q573 -369 606 -370Q638 -371 644 -368Q648 -366 663 -361Q677 -356 688 -347Q695 -339 696 -334Q697 -329 695 -316Q691 -277 673 -277Q664 -277 646 -260Q633 -248 631 -242Q628 -236 627 -217L624 -191L592 -189Q555 -186 498 -169Q488 -166 486 -163Q483 -160 485 -152Q488 -141 485 -139Q481 -137 471 -142Q464 -146 452 -163Q439 -181 439 -186Q439 -192 434 -204Q429 -216 416 -246Q403 -277 398 -277Q392 -277 392 -287Q392 -298 390 -307Q388 -313 391 -316Q394 -320 406 -325Q428 -336 471 -348Q514 -360 545 -365ZM595 -319Q591 -322 572 -320Q552 -319 527 -314Q502 -309 497 -305Q493 -302 479 -299Q471 -298 462 -295Q452 -292 446 -287Q439 -283 440 -281Q464 -234 470 -226Q475 -218 479 -220Q485 -222 515 -232Q548 -243 557 -250Q566 -257 578 -283Q595 -317 595 -319ZM41 -469Q46 -472 73 -469Q100 -466 117 -461Q147 -450 152 -434L158 -411Q168 -373 140 -363Q113 -351 94 -364Q85 -369 69 -388Q53 -408 48 -418L38 -439Q28 -460 41 -469ZM574 -493Q611 -504 626 -490Q631 -484 633 -462Q634 -441 629 -436Q621 -431 597 -424Q573 -417 565 -418Q552 -420 516 -409Q479 -399 455 -386Q431 -373 416 -388Q404 -400 414 -414Q419 -421 416 -428Q413 -435 429 -444Q470 -464 535 -481Q557 -488 574 -493ZM172 -711Q198 -724 241 -707Q283 -690 294 -662Q297 -654 296 -633Q294 -613 290 -608Q285 -601 275 -596Q265 -591 256 -591Q230 -591 201 -631Q183 -656 173 -665Q162 -675 162 -690Q161 -706 172 -711ZM382 -703Q394 -709 422 -714Q450 -720 468 -720Q481 -721 486 -719Q490 -717 496 -708Q512 -686 495 -654Q488 -638 483 -620Q477 -587 458 -549Q448 -530 448 -525Q448 -520 438 -502Q428 -485 425 -479Q409 -445 388 -421Q376 -410 376 -407Q376 -405 360 -393Q343 -382 337 -378Q290 -340 281 -340Q275 -340 262 -330Q248 -321 244 -321Q237 -321 232 -312Q226 -303 224 -289Q222 -271 214 -237Q206 -203 203 -181Q199 -159 188 -136Q179 -115 179 -109Q179 -104 188 -95Q209 -76 195 -39Q183 -3 150 -1Q117 0 102 -35Q94 -54 89 -56Q83 -59 83 -67Q83 -75 77 -77Q71 -79 71 -91Q71 -103 68 -103Q61 -103 69 -115Q72 -121 76 -123Q83 -127 83 -132Q83 -138 89 -141Q94 -144 106 -160Q118 -177 118 -181Q118 -185 129 -197Q139 -206 160 -237Q180 -268 190 -287Q224 -353 308 -435Q345 -474 345 -480Q345 -486 333 -499Q321 -512 319 -523Q316 -535 313 -537Q309 -539 310 -551Q310 -563 313 -563Q317 -563 317 -574Q317 -582 319 -583Q321 -585 328 -583Q339 -581 343 -578Q346 -574 370 -566Q393 -558 397 -558Q400 -558 400 -562Q400 -566 412 -591Q431 -632 433 -639Q435 -647 429 -656Q422 -664 417 -664Q412 -665 393 -659Q378 -654 368 -655Q357 -657 357 -663Q357 -673 365 -686Q373 -699 382 -703ZM521 -701Q520 -707 515 -729Q510 -752 515 -757Q520 -763 517 -769Q514 -776 519 -776Q525 -777 540 -763Q555 -749 562 -731Q572 -708 577 -716Q578 -718 581 -721Q584 -730 619 -741Q654 -752 679 -753Q700 -754 713 -746Q725 -739 725 -726Q725 -714 722 -711Q718 -708 718 -701Q718 -691 700 -661Q682 -631 666 -615Q646 -594 646 -591Q646 -587 668 -567Q690 -548 716 -527Q760 -494 860 -449Q874 -443 906 -425Q937 -408 945 -408Q963 -408 967 -397Q970 -387 959 -372Q955 -366 947 -364Q938 -362 909 -359Q866 -356 851 -350Q836 -344 828 -344Q820 -344 790 -362Q759 -381 730 -403Q709 -418 672 -456Q634 -495 634 -501Q634 -504 621 -517Q607 -530 599 -541Q591 -552 586 -548Q580 -541 576 -542Q572 -544 573 -552Q575 -561 580 -565Q582 -568 579 -574Q575 -581 557 -612Q550 -624 537 -656Q524 -688 521 -701ZM622 -633Q622 -638 640 -667Q658 -696 658 -702Q658 -709 651 -708Q641 -708 614 -697Q586 -686 586 -681Q586 -677 596 -664Q605 -652 608 -641Q611 -630 618 -629Q621 -631 622 -633Z","画":"M135 -417Q144 -428 150 -429Q156 -430 170 -422Q185 -414 193 -391Q201 -368 209 -304Q214 -267 220 -247Q225 -228 226 -208Q226 -188 231 -160Q235 -136 242 -134Q249 -132 291 -141Q365 -157 398 -161Q430 -165 508 -168Q616 -173 647 -174Q678 -175 680 -171Q682 -168 698 -168Q710 -168 713 -170Q715 -172 715 -179Q715 -190 721 -203Q727 -217 734 -267Q750 -376 762 -393Q770 -404 774 -404Q778 -404 780 -413Q783 -422 798 -421Q813 -421 822 -411Q832 -401 837 -401Q842 -401 842 -397Q842 -394 854 -380Q870 -362 875 -353Q879 -344 879 -328Q879 -303 862 -269Q859 -262 859 -252Q859 -243 851 -226Q842 -210 839 -188Q836 -167 831 -156Q825 -145 825 -137Q825 -126 818 -98Q810 -71 805 -67Q800 -60 800 -46Q800 -28 775 10L758 38Q747 55 741 55Q734 55 726 62Q718 68 698 77L680 86L670 73Q661 62 661 57Q661 52 658 52Q654 52 647 30L640 8L654 -15Q678 -57 680 -66Q682 -75 670 -82Q656 -88 600 -93Q543 -98 501 -95Q394 -88 305 -66Q259 -53 240 -41Q221 -29 200 -1Q193 11 183 13Q173 15 167 7Q161 0 156 0Q150 0 135 -18Q119 -37 122 -49Q125 -61 127 -72Q129 -84 137 -86Q144 -88 148 -102Q151 -119 150 -177Q148 -236 143 -264Q136 -302 136 -323Q136 -344 131 -369Q125 -394 126 -399Q126 -405 135 -417ZM423 -603Q483 -608 527 -603L582 -597Q599 -595 608 -591Q616 -587 635 -581Q654 -575 664 -560Q672 -549 672 -539Q672 -530 664 -478Q661 -453 656 -419Q651 -379 641 -334Q631 -290 622 -273Q616 -262 598 -243Q580 -225 569 -221Q557 -215 550 -210Q542 -205 531 -209Q519 -213 518 -221Q516 -229 506 -242Q496 -255 494 -263Q492 -269 485 -269Q477 -270 444 -269Q396 -266 379 -257Q351 -243 341 -251Q339 -255 325 -255Q316 -255 312 -258Q308 -262 302 -275Q292 -297 291 -356Q289 -416 282 -475Q275 -528 280 -541Q284 -554 316 -571Q363 -597 423 -603ZM545 -557Q535 -563 499 -565Q465 -566 463 -563Q463 -562 466 -558Q470 -549 474 -546Q478 -543 478 -516Q478 -499 480 -494Q482 -490 486 -490Q494 -490 502 -483Q510 -477 519 -477Q533 -476 537 -463Q541 -451 530 -441Q522 -434 501 -430L480 -428L478 -403Q476 -377 473 -360L469 -342L484 -342Q498 -342 512 -339Q524 -337 527 -339Q530 -342 533 -356L543 -394Q547 -411 549 -432Q550 -453 552 -502Q556 -539 555 -546Q553 -554 545 -557ZM410 -551Q416 -560 410 -560Q405 -560 376 -554Q356 -550 348 -546Q340 -542 330 -530L313 -513L316 -470Q319 -421 327 -367Q335 -313 339 -310Q341 -308 363 -315Q385 -322 387 -324Q389 -327 392 -367L394 -408L373 -405Q359 -404 354 -406Q348 -408 339 -418Q327 -432 327 -441Q327 -449 341 -457Q355 -466 377 -473Q393 -477 398 -486Q403 -495 403 -521Q403 -542 410 -551ZM507 -787Q532 -792 566 -793L600 -793L624 -774Q640 -761 644 -755Q648 -749 648 -738Q648 -719 643 -708Q637 -698 622 -692Q608 -687 599 -686Q589 -686 555 -690Q449 -704 377 -681Q344 -670 341 -666Q335 -655 303 -673Q268 -693 267 -710Q267 -727 335 -743Q376 -752 403 -760Q478 -780 507 -787Z"}
// end of pictures
Object.assign(OUTLINES, GLYPHS)
