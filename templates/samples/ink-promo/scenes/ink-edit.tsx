// A moonlit painting with its poem: the cursor picks the moon, one word is changed, and the moon becomes a setting sun
// in picture and poem. In the end the ink gathers and bursts.
import { clamp, ease, easeInOut, lerp, type SceneInput, useScene } from "@quenlomir/scene"

/**
 * InkEdit's text function takes a key of these params and returns its default for a value that is
 * no text. The limits of poem, author, word and editTo are repeated in the calls there, while the
 * other texts are cut at 40 characters.
 */
export const meta = {
  title: "改一个词，画跟着变",
  description: "光标点中月亮，检查卡里换一个词：明月化作落日，题画诗里的那个词同时改写。",
  params: {
    poem: {
      label: "题画诗",
      type: "text",
      default: "明月松间照，清泉石上流",
      maxLength: 24,
      help: "与前一幕的诗句相同；逗号分行",
    },
    author: { label: "作者", type: "text", default: "王维", maxLength: 6 },
    word: { label: "选中的词", type: "text", default: "明月", maxLength: 4 },
    editTo: { label: "改成", type: "text", default: "落日", maxLength: 4 },
    cardTitle: { label: "卡片标题", type: "text", default: "改字", maxLength: 16 },
    selectedLabel: {
      label: "选中时的状态",
      type: "text",
      default: "已选中“{word}”",
      maxLength: 24,
      help: "{word} 换成选中的词",
    },
    appliedLabel: {
      label: "改完后的状态",
      type: "text",
      default: "已改为“{word}”",
      maxLength: 24,
      help: "{word} 换成新词",
    },
    hint: { label: "卡片脚注", type: "text", default: "画面随文字重画", maxLength: 24 },
    applyLabel: { label: "按钮", type: "text", default: "↵ 应用", maxLength: 8 },
    doneLabel: { label: "改完后的按钮", type: "text", default: "✓ 完成", maxLength: 8 },
  },
}

/** How long the painting has been seen when it comes over from the scene before. */
const PAINT_AGE = 2.1
/** What the cursor points at on the moon. */
const POINTED = { x: 1236, y: 352 }

/**
 * Works out the whole frame from t. beatsOf turns the narration into moments, seg turns a moment
 * into a share from 0 to 1, and the shares drive the painting, the poem and the hand. Children are
 * painted in the order they are written, so the definitions come first, then the picture, the card
 * and cursor, the darkness over them, and the burst on top.
 */
export default function InkEdit(input: SceneInput) {
  const { seed, params } = input
  const { t, seconds } = useScene(input)
  const k = `ied${seed}`
  const c = palette(input)
  const text = (key: keyof typeof meta.params, max = 40) => word(params[key], meta.params[key].default, max)
  const lines = linesOf(text("poem", 24))
  // word keeps an empty text empty, so the default has to come in here: includes("") is true for
  // any text and would find a match in the first line.
  const from = text("word", 4) || meta.params.word.default
  const to = text("editTo", 4) || meta.params.editTo.default
  const beats = beatsOf(input, seconds)
  const { apply, boom } = beats

  const seen = t + PAINT_AGE
  const sun = ease(seg(t, apply, 0.6))
  // Rises in the last 0.45 s before the burst. The shake below is multiplied by it, so the
  // trembling starts from nothing and grows to 3 units sideways and 1.5 up and down.
  const swell = inCubic(seg(t, boom - 0.45, 0.45))
  const shake = t >= boom - 0.6 && t < boom ? 3 * swell * Math.sin(95 * t) : 0
  // Grows from about 1.028 at the first frame to 1.05, then adds up to 0.16 between the change and
  // the burst, ending at 1.21. beatsOf keeps boom at least 1.2 s after apply, so the length here
  // is positive and the darkness cannot start before the change.
  const camera = pushIn(seen) + 0.16 * inCubic(seg(t, apply, boom - apply))
  const darkness = inCubic(seg(t, boom - 1.1, 1.1))

  // look names the theme's colours because bitmapOf leaves objects such as c out of its keys, and
  // a bitmap painted with old colours would otherwise be used again. The greys and dark need no
  // mention, as they follow from paper and ink.
  return (
    <Canvas
      input={input}
      size={[W, H]}
      look={`${k} ${c.paper} ${c.ink} ${c.red} ${c.muted}`}
      ground={<Paper k={k} color={c.paper} />}
      shown={1}
    >
      <Definitions k={k} c={c} />
      <SunWashes k={k} />
      <EditWashes k={k} dark={c.dark} />
      <g transform={`translate(${shake} ${-0.5 * shake})`}>
        <g transform={enlarged([MOON.x, MOON.y], camera)}>
          <Moon k={k} t={seen} c={c} sky={<MoonSun k={k} sun={sun} swell={swell} />} />
        </g>
        <Birds t={t} beats={beats} ink={c.ink} />
        {lines.length > 0 && (
          <g fontFamily={FONT} fontWeight={700} textAnchor="middle">
            <Poem k={k} t={t} c={c} lines={lines} from={from} to={to} apply={apply} />
            <InscribedAuthor c={c} lines={lines} author={text("author", 6)} />
          </g>
        )}
        {t >= beats.start - 0.2 && t < apply + 1.2 && (
          <>
            <Selection t={t} c={c} beats={beats} label={t < apply ? from : to} />
            <Card
              k={k}
              t={t}
              red={c.red}
              beats={beats}
              from={from}
              to={to}
              title={text("cardTitle")}
              status={
                t < apply
                  ? text("selectedLabel").replace("{word}", () => from)
                  : text("appliedLabel").replace("{word}", () => to)
              }
              hint={text("hint")}
              button={text(t < apply ? "applyLabel" : "doneLabel")}
            />
            <Cursor t={t} c={c} beats={beats} />
          </>
        )}
        {darkness > 0 && <rect width={W} height={H} fill={`url(#${k}inkvig)`} opacity={0.75 * darkness} />}
      </g>
      {t >= boom && (
        <>
          <Burst k={k} t={t - boom} dark={c.dark} />
          <Splatter
            cx={MOON.x}
            cy={MOON.y}
            t={t - boom}
            count={40}
            spread={1300}
            size={22}
            color={c.dark}
            salt="boom"
          />
        </>
      )}
    </Canvas>
  )
}

// The painting

function EditWashes({ k, dark }: { k: string; dark: string }) {
  return (
    <defs>
      <Rough id={`${k}blobRough`} frequency={0.008} octaves={4} seed={8} scale={170} />
      <filter id={`${k}gbleed`} colorInterpolationFilters="sRGB">
        <feGaussianBlur stdDeviation={14} />
      </filter>
      <linearGradient id={`${k}warmsky`} x1={0} y1={0} x2={0} y2={1}>
        {stops([
          [0, "#E7B184", 0.55],
          [0.55, "#E9C29A", 0.22],
          [1, "#E9C29A", 0],
        ])}
      </linearGradient>
      <radialGradient id={`${k}inkvig`} cx={0.5} cy={0.4} r={0.8}>
        {stops([
          [0.25, dark, 0],
          [1, dark, 1],
        ])}
      </radialGradient>
    </defs>
  )
}

/** `sun` tells how far the moon has become a sun, and `swell` how far that has grown before the burst. */
function MoonSun({ k, sun, swell }: { k: string; sun: number; swell: number }) {
  // Starts at 0.8 of the moon's radius, 105 * 0.8 = 84, and settles at 105 * 1.28 = 134.4. The
  // swelling then brings it to about 188 at the burst.
  const disc = MOON.r * (1 + 0.28 * sun) * (1 + 0.4 * swell) * (0.8 + 0.2 * outBack(sun))
  // Moon and sun cross-fade, and each is left out once its share is 0, so the sun's bitmaps are
  // not painted before the change.
  return (
    <>
      {sun > 0 && (
        <g opacity={0.85 * sun}>
          <Sky wash={`${k}warmsky`} height={H} />
        </g>
      )}
      {sun < 1 && (
        <g opacity={1 - sun}>
          <MoonDisc k={k} />
        </g>
      )}
      {sun > 0 && <Sun k={k} x={MOON.x} y={MOON.y} disc={disc} halo={560 * (1 + 0.3 * swell)} shown={sun} />}
    </>
  )
}

/**
 * lower shifts a bird down from the common line of flight, and s is half its wing span. lower is
 * also the React key, so no two birds may share it.
 */
const BIRDS = [
  { lower: 0, s: 26 },
  { lower: 40, s: 20 },
  { lower: -25, s: 22 },
  { lower: 70, s: 17 },
  { lower: 15, s: 19 },
]

/** They fly home across the evening sky. */
function Birds({ t, beats: { apply, boom }, ink }: { t: number; beats: Beats; ink: string }) {
  return (
    <g fill="none" stroke={ink} strokeWidth={4} strokeLinecap="round">
      {BIRDS.map(({ lower, s }, i) => {
        // Bird i sets off 0.12 s after the one before it. They fly for boom - apply - 0.4 seconds,
        // so the first arrives 0.05 s before the burst and the fifth would arrive 0.43 s after it.
        // The check below removes those still flying 0.1 s after the burst.
        const q = seg(t, apply + 0.35 + 0.12 * i, boom - apply - 0.4)
        if (q <= 0 || q >= 1 || t > boom + 0.1) return null
        const x = lerp(1560 + 40 * i, 760 - 30 * i, q)
        const y = 250 + lower + 10 * Math.sin(6 * q + i)
        // The wing tips rise and sink by 0.6 of s, about 2.4 times a second, and 1.7 * i keeps the
        // birds from beating together.
        const wing = y - s * 0.6 * Math.sin(15 * t + 1.7 * i)
        return (
          <path
            key={lower}
            d={`M${x - s} ${wing}Q${x - 0.4 * s} ${y - 0.2 * s} ${x} ${y + 3}Q${x + 0.4 * s} ${y - 0.2 * s} ${x + s} ${wing}`}
          />
        )
      })}
    </g>
  )
}

/** Ragged ink floods the frame from the moon outwards. */
const Burst = still(
  (_: { k: string; t: number; dark: string }) => ({ x: -180, y: -180, width: W + 360, height: H + 360, isFluid: true }),
  ({ k, t, dark }) => (
    <g filter={`url(#${k}blobRough)`} fill={dark}>
      {[
        [0, 0, 1],
        [-260, 160, 0.8],
        [200, 240, 0.7],
        [-520, 420, 0.6],
        [120, -80, 0.9],
      ].map(([x, y, scale], i) => (
        <circle key={x} cx={MOON.x + x} cy={MOON.y + y} r={2600 * scale * ease(seg(t, 0.025 * i, 0.42))} />
      ))}
    </g>
  ),
)

// The poem

type PoemProps = { k: string; t: number; c: Pal; lines: string[][]; from: string; to: string; apply: number }

/**
 * Draws the poem piece by piece. A piece that changes is shown twice while it does: the old one
 * rises, blurs and fades, and the new one shrinks on to the place in red and dries to ink.
 */
function Poem({ k, t, c, lines, from, to, apply }: PoemProps) {
  const places = inscribedPlaces(lines)
  const change = changeOf(lines, from, to)
  const rewritten = lines.map((line, l) =>
    line.map((one, i) => (l === change.line && i === change.at ? change.after[0] : one)),
  )
  // Words move together when a shorter one stands among them; characters keep their places.
  const moved = isAcross(lines) && change.line >= 0 ? inscribedPlaces(rewritten) : places
  const move = easeInOut(seg(t, apply, 0.3))
  // The colour changes in three steps and not gradually, because it is part of the bitmap's key: a
  // blend would paint the character anew on each frame.
  const wet = t < apply + 1.3 ? c.red : t < apply + 1.7 ? c.g("#6A2A21") : c.ink
  return lines.flatMap((line, l) =>
    line.map((character, i) => {
      const { x, y, size } = places[l][i]
      const left = lerp(x, moved[l][i].x, move)
      // When nothing was found change.line is -1 and no l equals it, so at, which may then be
      // undefined, has no effect.
      const nth = i - change.at
      const isChanged = l === change.line && nth >= 0 && nth < change.length
      // Characters follow each other by 0.08 s, so in 落日 the second starts 0.08 s after the first.
      // Where the new word is shorter, next is undefined and the place is left empty.
      const q = isChanged ? seg(t, apply + 0.08 * nth, 0.3) : 0
      const next = isChanged ? change.after[nth] : undefined
      // The blurred version replaces the sharp one as soon as the fading starts. Both are still
      // pieces, so the movement and the fading reuse their bitmaps.
      const Old = q > 0 ? Fading : PoemCharacter
      return (
        <g key={`${l}-${i}`} transform={`translate(${left} ${y})`}>
          {q < 1 && (
            <g transform={`translate(0 ${-14 * q})`} opacity={1 - q}>
              <Old k={k} character={character} size={size} color={c.ink} />
            </g>
          )}
          {q > 0 && next && (
            <g transform={`scale(${1 + 0.4 * (1 - ease(q))})`} opacity={ease(q)}>
              <PoemCharacter k={k} character={next} size={size} color={wet} />
            </g>
          )}
        </g>
      )
    }),
  )
}

/** A character that dissolves in water. */
const Fading = still(
  ({ size }: PoemCharacterProps) => ({ x: -2.4 * size, y: -2 * size, width: 4.8 * size, height: 3.4 * size }),
  ({ k, character, size, color }) => (
    <g filter={`url(#${k}gbleed)`}>
      <text x={0} y={0} textAnchor="middle" fontFamily={FONT} fontWeight={700} fontSize={size} fill={color}>
        {character}
      </text>
    </g>
  ),
)

// The hand that edits

const SANS = '"PingFang SC", "Noto Sans SC", "Noto Sans CJK SC", sans-serif'

type SelectionProps = { t: number; c: Pal; beats: Beats; label: string }

/**
 * The frame round the moon with its label. It is centred on MOON but stands outside the zoomed
 * group, so the camera does not enlarge it.
 */
function Selection({ t, c, beats: { click, apply }, label }: SelectionProps) {
  const left = seg(t, apply + 0.25, 0.35)
  if (t < click || left === 1) return null
  // Half the side of the frame. It snaps from 190 to 142, dipping to about 136 on the way since
  // outBack rises to 1.12, and spreads by half as it fades away.
  const h = lerp(190, 142, outBack(seg(t, click, 0.26))) * (1 + 0.5 * left)
  const width = Math.max(96, 28 * [...label].length + 40)
  const ripple = seg(t, click, 0.5)
  // Each pair of signs gives one corner with two arms of 38 units. For [-1, -1] the path runs from
  // (-h, 38 - h) over (-h, -h) to (38 - h, -h).
  const corners = [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ].map(([x, y]) => `M${x * h} ${y * (h - 38)}L${x * h} ${y * h}L${x * (h - 38)} ${y * h}`)
  return (
    <g transform={`translate(${MOON.x} ${MOON.y})`} opacity={(1 - left) * seg(t, click, 0.05)}>
      <g fill="none" stroke={c.red}>
        <rect x={-h} y={-h} width={2 * h} height={2 * h} strokeWidth={2} strokeDasharray="10 9" opacity={0.6} />
        <path d={corners.join("")} strokeWidth={6} strokeLinecap="round" />
        {ripple < 1 && (
          <circle
            cx={POINTED.x - MOON.x}
            cy={POINTED.y - MOON.y}
            r={20 + 80 * ease(ripple)}
            strokeWidth={3}
            opacity={1 - ripple}
          />
        )}
      </g>
      <rect x={-h} y={-h - 50} width={width} height={40} rx={6} fill={c.red} />
      <text
        x={-h + width / 2}
        y={-h - 21}
        textAnchor="middle"
        fontFamily={FONT}
        fontWeight={700}
        fontSize={28}
        fill={c.paper}
      >
        {label}
      </text>
    </g>
  )
}

type CardProps = {
  k: string
  t: number
  red: string
  beats: Beats
  from: string
  to: string
  title: string
  status: string
  hint: string
  button: string
}

/**
 * Shows the old word until typing, then the new one, and turns to its finished state at apply. It
 * rises 26 units while it appears and is gone 1 s after apply.
 */
function Card({ k, t, red, beats: { card, typing, typed, apply }, from, to, title, status, hint, button }: CardProps) {
  const come = ease(seg(t, card, 0.32))
  const shown = come * (1 - seg(t, apply + 0.6, 0.4))
  if (!shown) return null
  // The new word appears in two steps: its first character at typing, the rest 0.15625 s later.
  // Spreading the text keeps a character of two code units whole.
  const field = t < typing ? from : t < typed ? [...to][0] : to
  // On for 0.28 s and off for 0.28 s, counted from typing so that the caret starts visible.
  const hasCaret = t >= typing && t < apply && Math.floor((t - typing) / 0.28) % 2 === 0
  const statusSize = fitted(status, 20, 230)
  // The status is fitted first and the title gets what it leaves: 406 units between the margins,
  // less a gap of 16, less the width of the status.
  const titleRoom = 390 - statusSize * emsOf(status)
  return (
    <g transform={`translate(1330 ${560 + 26 * (1 - come)})`} opacity={shown}>
      <CardShadow k={k} />
      <rect width={470} height={236} rx={14} fill="#F9F5EC" />
      <rect width={470} height={236} rx={14} fill="none" stroke="#2A2723" strokeWidth={2} opacity={0.22} />
      <text x={32} y={52} fontFamily={FONT} fontWeight={700} fontSize={fitted(title, 30, titleRoom)} fill={red}>
        {title}
      </text>
      <text x={438} y={52} textAnchor="end" fontFamily={SANS} fontSize={statusSize} fill="#8A8273">
        {status}
      </text>
      <rect x={32} y={78} width={406} height={84} rx={10} fill="#FFFFFF" />
      <rect
        x={32}
        y={78}
        width={406}
        height={84}
        rx={10}
        fill="none"
        stroke={t >= typing ? red : "#2A2723"}
        strokeWidth={2}
        opacity={t >= typing ? 0.8 : 0.25}
      />
      {t >= card + 0.2 && t < typing && (
        <rect x={50} y={94} width={widthOf(from, 56)} height={52} rx={6} fill={red} opacity={0.16} />
      )}
      <text x={56} y={138} fontFamily={FONT} fontWeight={700} fontSize={50} fill="#15130F">
        {field}
      </text>
      {hasCaret && <rect x={56 + widthOf(field, 52) + 4} y={98} width={3.5} height={48} fill={red} />}
      <text x={32} y={200} fontFamily={SANS} fontSize={fitted(hint, 20, 318)} fill="#8A8273">
        {hint}
      </text>
      <rect
        x={362}
        y={178}
        width={76}
        height={32}
        rx={8}
        fill={t >= apply ? red : "none"}
        stroke={red}
        strokeWidth={2}
      />
      <text
        x={400}
        y={201}
        textAnchor="middle"
        fontFamily={SANS}
        fontWeight={600}
        fontSize={fitted(button, 19, 66)}
        fill={t >= apply ? "#F9F5EC" : red}
      >
        {button}
      </text>
    </g>
  )
}

/** The size at which a text fits its room. */
const fitted = (text: string, size: number, room: number) => Math.min(size, room / Math.max(1, emsOf(text)))

/** Of the field's text: Han characters stand in steps, letters as they come. */
const widthOf = (text: string, step: number) => (hasWords(text) ? 50 * emsOf(text) + 12 : step * [...text].length)

const CardShadow = still(
  (_: { k: string }) => ({ x: -60, y: -46, width: 590, height: 356, isSoft: true }),
  ({ k }) => (
    <rect x={0} y={14} width={470} height={236} rx={14} fill="#2A2318" opacity={0.22} filter={`url(#${k}mist)`} />
  ),
)

/**
 * Sets off at start + 0.2, travels for 0.8 s and so rests for 0.25 s on the moon before the click.
 * The path begins at the arrow's tip, at 0 0, so the translation puts the tip itself on POINTED.
 */
function Cursor({ t, c, beats: { start, click, card } }: { t: number; c: Pal; beats: Beats }) {
  const shown = seg(t, start, 0.15) * (1 - seg(t, card + 0.1, 0.3))
  const way = ease(seg(t, start + 0.2, 0.8))
  const scale = t >= click && t < click + 0.12 ? 1.6 * 0.82 : 1.6
  return (
    <path
      transform={`translate(${lerp(1620, POINTED.x, way)} ${lerp(800, POINTED.y, way)}) scale(${scale})`}
      d="M0 0L0 26L7 20L12 31L17 29L12 18L21 18Z"
      fill={c.ink}
      stroke={c.paper}
      strokeWidth={1.8}
      strokeLinejoin="round"
      opacity={shown}
    />
  )
}

// kit ../../kit/ink.tsx
import { seeded } from "@quenlomir/scene"
import { isValidElement, type ReactNode } from "react"

/** How far a stretch that starts at `a` and lasts `d` seconds has come at t. */
const seg = (t: number, a: number, d: number) => clamp((t - a) / d)

/**
 * emsOf measures with the same list that the poem is drawn with, so computed places and visible
 * widths agree.
 */
const FONT =
  '"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", "LXGW WenKai", serif, "Noto Serif CJK SC"'

/** Texts with letters side by side are set as words, not character by character. */
const hasWords = (text: string) => /[\p{sc=Latn}\p{sc=Grek}\p{sc=Cyrl}]{2}/u.test(text)

const WIDTHS = new Map<string, number>()

/** In the brush's font; a guess where nothing can be measured. */
function emsOf(text: string): number {
  // Measures at 100 px and divides by 100, and callers multiply by their font size. Without
  // OffscreenCanvas a text counts 0.62 for each code unit, so "moon" becomes 2.48.
  if (!WIDTHS.has(text)) {
    const context = typeof OffscreenCanvas === "undefined" ? null : newLayer(1, 1)
    if (context) context.font = `700 100px ${FONT}`
    WIDTHS.set(text, context ? context.measureText(text).width / 100 : 0.62 * text.length)
  }
  return WIDTHS.get(text) as number
}

// Painting. The picture is written as SVG, which browsers without a graphics card draw too slowly for smooth play: it
// is painted on one canvas instead, and what no frame changes is painted once and kept.

type Props = Record<string, any>
type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D
/**
 * In the units of the piece's own drawing. The bitmap is no larger than this, apart from rounding
 * to whole pixels, so whatever reaches beyond it, a blur included, is cut off.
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
type Bitmap = { image: OffscreenCanvas; x: number; y: number; scale: number; isSoft?: boolean }

/**
 * Handed down the tree by copying. A copy may have its own context and style, but named and memory
 * remain the same objects, so a gradient recorded deep inside a group is found by later shapes.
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
 * What one canvas keeps between frames. stills leads from a component to its bitmaps by their
 * keys, layers holds reusable canvases by name, and shifts holds displacement tables by noise and
 * scale. look includes the canvas size, and when it differs all of this is dropped.
 */
type Memory = {
  look: string
  /** How many still pieces were painted. */
  count: number
  stills: Map<unknown, Map<string, Bitmap>>
  layers: Map<string, OffscreenCanvas>
  shifts: Map<string, Shifts>
}
/**
 * Weak, so that the bitmaps can go when their canvas element does.
 */
const memories = new WeakMap<HTMLCanvasElement, Memory>()

/**
 * Marks the drawing function itself with its box and returns that same function, so a still piece
 * remains an ordinary component that React can render as SVG.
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
 * Returns SVG where there is no OffscreenCanvas, and elsewhere one canvas whose ref callback
 * paints the nodes. W and H in here are the picture's size and hide the constants of the same
 * name.
 */
function Canvas({ input, size, isWhole, look, ground, shown, next, children }: CanvasProps) {
  const { width, height } = input
  const [W, H] = size
  const place = { position: "absolute", left: 0, top: 0, width, height } as const
  const fitted = (fit: string, node: ReactNode) => (
    <svg viewBox={`0 0 ${W} ${H}`} preserveAspectRatio={`xMidYMid ${fit}`} style={place}>
      {node}
    </svg>
  )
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

  // A new function on each render, so React calls it again after each one, first the old with null
  // and then the new with the canvas. That is what repaints the frame.
  const draw = (canvas: HTMLCanvasElement | null) => {
    const context = canvas?.getContext("2d")
    if (!canvas || !context) return
    const full = `${look} ${canvas.width} ${canvas.height}`
    const known = memories.get(canvas)
    const memory =
      known?.look === full ? known : { look: full, count: 0, stills: new Map(), layers: new Map(), shifts: new Map() }
    memories.set(canvas, memory)

    // Sets the context's transform as well as returning a brush, so it has to be called right
    // before its painting. The names start empty: what the ground defines is unknown to the
    // picture. A frame of 1080 × 1920 with cover and one device pixel per CSS pixel gives scale
    // 1.778 and left (1080 - 3413) / 2 = -1167, which crops the sides.
    const brush = (ratio: number, opacity = 1): Brush => {
      const scale = ratio * (canvas.width / width)
      const view = { left: (canvas.width - W * scale) / 2, top: (canvas.height - H * scale) / 2, scale }
      context.setTransform(scale, 0, 0, scale, view.left, view.top)
      return { context, view, style: { opacity }, named: new Map(), memory }
    }
    const { count } = memory
    const cover = Math.max(width / W, height / H)
    const fit = isWhole ? Math.min(width / W, height / H) : cover
    context.globalCompositeOperation = "source-over"
    paint(brush(cover), ground)
    const picture = brush(fit)
    // Without the clip, parts of the picture beyond its edges would show on the ground when
    // isWhole leaves margins. The rectangle is in the picture's units, as the brush has just set
    // the transform.
    context.save()
    context.beginPath()
    context.rect(0, 0, W, H)
    context.clip()
    paint(picture, children)
    context.restore()
    // A picture shown to 0.3 is the full picture with the ground laid over it at 0.7, which needs
    // no layer of its own.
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
 * Walks the nodes itself, without React. Function components are called as plain functions, so
 * they cannot use hooks. An element with an id is recorded in named and not drawn, which is why a
 * filter or gradient must come before the shapes that refer to it.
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
  // some stops at the first child that had to be painted, which limits the work to one piece per
  // frame.
  if (Array.isArray(node)) return node.some(child => prepare(brush, child))
  if (!isValidElement<Props>(node)) return false
  const { type, props } = node
  if (isStill(type)) return !bitmapOf(brush, type, props).isKnown
  if (typeof type === "function") return prepare(brush, (type as (props: Props) => ReactNode)(props))
  // Names are recorded here as well, because a piece painted ahead needs its filters and
  // gradients.
  if (props.id) brush.named.set(props.id, { type, ...props })
  return !props.id && prepare(brush, props.children)
}

function paintStill(brush: Brush, type: Still, props: Props) {
  const { context, style } = brush
  const { image, x, y, scale, isSoft } = bitmapOf(brush, type, props)
  // Maps the bitmap's pixels to the canvas: moved to its corner and shrunk by the scale it was
  // painted with. For a piece that no group scales or turns, and that is not fluid, this comes out
  // as a pure shift.
  const place = context
    .getTransform()
    .translate(x, y)
    .scale(1 / scale)
  // Nearly whole shifts are rounded so that the pixels are copied without being blurred. Soft
  // pieces are rounded in any case.
  const whole = (value: number) => (isSoft || Math.abs(value - Math.round(value)) < 0.01 ? Math.round(value) : value)
  const isUpright = Math.abs(place.a - 1) < 1e-4 && Math.abs(place.d - 1) < 1e-4 && !place.b
  context.save()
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
  // Only texts, numbers and other plain values make the key: Needles with k "ied7" and index 3
  // gives "ied7,3", and its palette c is left out. A component may therefore use objects only for
  // what look covers.
  const key = Object.values(props)
    .filter(value => typeof value !== "object" && typeof value !== "function")
    .join()
  const known = pieces.get(key)
  if (known) return { ...known, isKnown: true }

  const box = type.box(props)
  const share = box.isFluid ? 1 / 3 : 1
  const [left, top, scale] = [view.left * share, view.top * share, view.scale * share]
  // The box is widened to whole pixels of the canvas grid, so that an unmoved piece can be copied
  // pixel for pixel. With scale 0.5 and left 0, Paper's box from -4 to 1924 becomes -2 to 962,
  // which is 964 pixels wide.
  const x = Math.floor(left + box.x * scale)
  const y = Math.floor(top + box.y * scale)
  const right = Math.ceil(left + (box.x + box.width) * scale)
  const bottom = Math.ceil(top + (box.y + box.height) * scale)
  const context = newLayer(right - x, bottom - y)
  context.setTransform(scale, 0, 0, scale, left - x, top - y)
  // Starts with an empty style. The bitmap may be used again inside other groups, so a piece must
  // set its own fill and stroke, and inherited opacity waits for paintStill.
  paint({ ...brush, context, style: {} }, type(props))
  const bitmap = { image: context.canvas, x: (x - left) / scale, y: (y - top) / scale, scale, isSoft: box.isSoft }
  // A fluid piece replaces its predecessor and is not counted, so it does not stop Canvas from
  // painting ahead.
  if (box.isFluid) pieces.clear()
  else memory.count++
  pieces.set(key, bitmap)
  return { ...bitmap, isKnown: false }
}

/**
 * At least one pixel each way, as drawImage throws for a canvas without width or height.
 */
function newLayer(width: number, height: number, willReadFrequently = false) {
  const canvas = new OffscreenCanvas(Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height)))
  return canvas.getContext("2d", { willReadFrequently }) as OffscreenCanvasRenderingContext2D
}

/** An empty layer that frames have in common: a new one costs as much as its first painting. */
function layerOf({ layers }: Memory, name: string, width: number, height: number) {
  // Used again when the size is the same, replaced when it is not. Asking for a name wipes what it
  // held, so two layers needed at once need two names.
  const known = layers.get(name)
  const [w, h] = [Math.max(1, Math.ceil(width)), Math.max(1, Math.ceil(height))]
  const context = known?.width === w && known.height === h ? known.getContext("2d") : newLayer(w, h)
  const layer = context as OffscreenCanvasRenderingContext2D
  layers.set(name, layer.canvas)
  // The last user may have left a transform or destination-out behind. The transform goes first,
  // so that clearRect counts in pixels.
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
  // Only scale and shift are read, so a masked group may be scaled and moved but not turned.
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
  const picture = painted(mask.id, 1, props.children, style)
  const shape = painted(`${mask.id} shape`, 0.25, mask.children, {})
  // Taking away what lies outside is several times faster than keeping what lies inside.
  const outside = layerOf(memory, `${mask.id} outside`, width / 2, height / 2)
  // Filled solid, then opened where the mask is opaque: with a mask alpha of 0.25 the layer keeps
  // 0.75, which destination-out below takes from the picture, leaving 0.25. The mask's alpha
  // counts, not its brightness.
  outside.fillRect(0, 0, outside.canvas.width, outside.canvas.height)
  outside.globalCompositeOperation = "destination-out"
  outside.scale(2, 2)
  outside.drawImage(shape.canvas, 0, 0)
  picture.setTransform(2, 0, 0, 2, 0, 0)
  picture.globalAlpha = 1
  picture.globalCompositeOperation = "destination-out"
  picture.imageSmoothingEnabled = false
  picture.drawImage(outside.canvas, 0, 0)
  context.save()
  // left and top are canvas pixels, and the opacity is already in the picture, so both transform
  // and alpha are reset.
  context.resetTransform()
  context.globalAlpha = 1
  context.drawImage(picture.canvas, left, top)
  context.restore()
}

const nameIn = (reference: string) => reference.slice(5, -1)

function paintShape(brush: Brush, type: string, props: Props) {
  const { context, style } = brush
  context.save()
  // Applied in the order written, as SVG does. scale(2) takes 2 for both axes, a missing b is 0
  // otherwise, and rotate has an optional centre in b and c.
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
  // Opacities multiply down the tree on to each shape: 0.5 within 0.5 gives 0.25. Overlapping
  // shapes of a faded group therefore show through each other, unless a filter makes them one
  // image.
  const opacity = (style.opacity ?? 1) * (props.opacity ?? 1)
  if (props.filter) {
    // The filtered image is painted at full opacity and faded once as a whole, else the opacity
    // would count twice.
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
    // The stroke comes first and the fill above it, which is what paintOrder="stroke" in
    // InscribedAuthor asks of the browser.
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
    // The gradient is built as a circle and later pressed by stretch. For 1920 × 1080 and cy 0.4
    // the centre is put at 432 / 0.5625 = 768 and comes back to 432, and an r of 0.8 reaches 1536
    // across and 864 down.
    const [cx, cy] = [x + width * (gradient.cx ?? 0.5), (y + height * (gradient.cy ?? 0.5)) / stretch]
    const wash = isRound
      ? context.createRadialGradient(cx, cy, 0, cx, cy, width * (gradient.r ?? 0.5))
      : context.createLinearGradient(x, y, gradient.y2 ? x : x + width, gradient.y2 ? y + height : y)
    for (const { props: stop } of [gradient.children].flat()) {
      wash.addColorStop(stop.offset, withOpacity(stop.stopColor, stop.stopOpacity ?? 1))
    }
    context.fillStyle = wash
    // The pressed gradient fills the whole bounding rectangle, not the path. A shape that is no
    // rectangle needs a wash whose last stop is transparent, or the corners would show.
    if (stretch !== 1) {
      context.scale(1, stretch)
      context.fillRect(x, y / stretch, width, height / stretch)
    } else context.fill(path)
  } else if (fill !== "none") {
    context.fillStyle = fill
    context.fill(path)
  }
  if (stroke === "none") return
  // With pathLength the dashes count in shares of that length, so they are turned into real units
  // first.
  const unit = style.pathLength ? lengthOf(props.d) / style.pathLength : 1
  const dashes: number[] = (style.strokeDasharray?.match(/[\d.]+/g) ?? []).map(Number)
  context.setLineDash(dashes.map(dash => dash * unit))
  context.lineDashOffset = style.strokeDashoffset ?? 0
  context.stroke(path)
}

/**
 * Rounds to a byte: 0.55 gives 140 and so the digits 8c. The colour has to be written as #rrggbb,
 * not as a name.
 */
const withOpacity = (color: string, opacity: number) =>
  `${color}${Math.round(opacity * 255)
    .toString(16)
    .padStart(2, "0")}`

function boundsOf(type: string, { x = 0, y = 0, width, height, cx = 0, cy = 0, r, rx = r, ry = r, d }: Props): Box {
  if (type === "rect") return { x, y, width, height }
  if (type !== "path") return { x: cx - rx, y: cy - ry, width: 2 * rx, height: 2 * ry }
  // Reads the numbers of a path as pairs of absolute x and y, control points included, so the box
  // may be larger than the curve. Relative commands such as q or l give no true bounds, which
  // matters only where a gradient or a filter uses them.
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
  // Paints a shape or group on a layer of its own, displaces and blurs it, and lays the result
  // back on the canvas. Attributes of the filter such as x and width are not read, as reachOf
  // works out the area from the shape.
  const { context, style } = brush
  const matrix = context.getTransform()
  // Pixels per unit, with the scale of the groups around. Frequencies, shifts and deviations are
  // given in units and need it.
  const unit = Math.hypot(matrix.a, matrix.b)
  const steps = [filter.children].flat().filter(Boolean) as { type: string; props: Props }[]
  const step = (name: string) => steps.find(({ type }) => type === name)?.props
  const [noise, shift, blur] = [step("feTurbulence"), step("feDisplacementMap"), step("feGaussianBlur")]
  const deviation = (blur?.stdDeviation ?? 0) * unit
  const strokeWidth = props.strokeWidth ?? style.strokeWidth ?? 0
  // A blur is nearly nothing beyond three deviations. Without this margin a blurred, stroked or
  // displaced edge would be cut off.
  const { left, top, width, height } = reachOf(context, type, props, 3 * deviation + (strokeWidth + 10) * unit)
  if (width <= 0 || height <= 0) return

  // What is blurred is painted smaller.
  const small = deviation ? 2 ** -Math.max(0, Math.floor(Math.log2(deviation))) : 1
  // small is a power of two that brings a larger blur down to between 1 and 2 pixels: a deviation
  // of 24 gives 1/16 and a blur of 1.5. Displacement works on the full size, so with noise only
  // the blur is done small.
  const share = noise ? 1 : small
  const layer = newLayer(width * share, height * share, Boolean(shift))
  layer.setTransform(new DOMMatrix().scale(share).translate(-left, -top).multiply(matrix))
  // A filter with a colour matrix is noise like that of the paper, which fills the layer and
  // ignores the shape's look.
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
  // Replaces the shape's transform, as the result lies in canvas pixels. paintShape restores the
  // old one.
  context.setTransform(1 / small, 0, 0, 1 / small, left, top)
  context.globalAlpha = opacity
  context.drawImage(canvas, 0, 0)
}

/** The pixels that a shape can touch; of groups nobody knows. */
function reachOf(context: Context, type: string, props: Props, margin: number) {
  const { width, height } = context.canvas
  // A filtered group gets a layer as large as the whole canvas it is painted on, so it is cheapest
  // inside a still piece with a small box.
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
    cos[i] = Math.cos(angle)
    sin[i] = Math.sin(angle)
    order[i] = 256 * random()
  }
  const tile = new Float32Array(width * height)
  for (let octave = 0, n = cells, strength = 0.5; octave < octaves; octave++, n *= 2, strength /= 2) {
    for (let py = 0, i = 0; py < height; py++) {
      const y0 = Math.floor((py * n) / height)
      const fy = (py * n) / height - y0
      const sy = fy * fy * (3 - 2 * fy)
      // The row after the last is the first again, and likewise for the columns below. That is
      // what makes the tile join on to itself.
      const y1 = (y0 + 1) % n
      for (let px = 0; px < width; px++, i++) {
        const x0 = Math.floor((px * n) / width)
        const fx = (px * n) / width - x0
        // Hashes the four corners of the cell, a and b above, c and d below, to directions. & 255
        // keeps the index within the table of 256, and as n is a power of two the join survives
        // it.
        const left = order[x0 & 255]
        const right = order[((x0 + 1) % n) & 255]
        const a = order[(left + y0) & 255]
        const b = order[(right + y0) & 255]
        const c = order[(left + y1) & 255]
        const d = order[(right + y1) & 255]
        // The slope at a corner times the distance from it, so each octave is 0 at the corners of
        // its cells. The smoothed sx and sy blend the four without visible borders.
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

/**
 * Two tiles, one for each direction, with the noise turned into whole pixels. They are kept in
 * memory and shared by pieces with the same noise and scale.
 */
function shiftsOf({ memory }: Brush, noise: Props, unit: number, reach: number): Shifts {
  const key = [noise.seed, noise.baseFrequency, unit, reach].join()
  const known = memory.shifts.get(key)
  if (known) return known
  // Eight cells of 1 / baseFrequency units: at one pixel per unit, 0.09 gives 8 / 0.09 = 89
  // pixels.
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
  // One 32-bit number holds the four channels of a pixel, so a pixel moves in one step. This is a
  // view of the image's own buffer, so from.set below writes into image.
  const from = new Uint32Array(image.data.buffer)
  // A second array, since writing in place would let later pixels read ones already moved.
  const to = new Uint32Array(from.length)
  for (let y = 0; y < height; y++) {
    const row = (y % side) * side
    for (let x = 0, at = row; x < width; x++, at++) {
      if (at === row + side) at = row
      const sx = x + across[at]
      const sy = y + down[at]
      // Pixels that would come from outside the layer stay 0, that is transparent.
      if (sx >= 0 && sx < width && sy >= 0 && sy < height) to[y * width + x] = from[sy * width + sx]
    }
  }
  from.set(to)
  layer.putImageData(image, 0, 0)
}

/** Sheets of one colour whose density is noise; the last one lies lowest. */
function paintNoise(layer: OffscreenCanvasRenderingContext2D, steps: { type: string; props: Props }[], unit: number) {
  // A colour matrix belongs to the step right before it, which must be its turbulence.
  const sheets = steps.flatMap(({ type, props }, i) =>
    type === "feColorMatrix" ? [{ noise: steps[i - 1].props, values: props.values.split(" ").map(Number) }] : [],
  )
  const { width, height } = layer.canvas
  layer.resetTransform()
  // Paper lists the grain first, so in reverse the blotches are painted first and the grain on top
  // of them, as in its feMerge.
  for (const { noise, values } of sheets.reverse()) {
    const [fx, fy = fx] = String(noise.baseFrequency).split(" ").map(Number)
    const cells = fx > 0.1 ? 256 : 8
    // Large blotches are made small and enlarged.
    const step = Math.max(1, Math.floor(0.05 / fx))
    // At one pixel per unit the blotches with 0.003 and 0.004 have step 16, and their tile is 8 /
    // 0.003 / 16 = 167 by 125 pixels, enlarged again by the pattern.
    const [w, h] = [fx, fy].map(frequency => Math.round((cells * unit) / frequency / step))
    // Numbers 15 to 19 of the matrix make the alpha: weights for red, green, blue and alpha, then
    // a constant. Weights of 0 are left out, so the blotches use two channels and the grain three.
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
        // The 0.5 moves the noise from around 0 to the middle of a channel's range. Each further
        // channel is read a third of the tile lower, wrapping round at the end, which saves making
        // another tile.
        density += values[15 + channel] * (0.5 + heights[(i + channel * w * Math.floor(h / 3)) % (w * h)])
      }
      image.data[4 * i] = r
      image.data[4 * i + 1] = g
      image.data[4 * i + 2] = b
      // Image data clamps to 0..255, so a negative density leaves the spot bare.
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

// kit ../../kit/ink-brush.tsx
import { noise2d } from "@quenlomir/scene"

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

function Splatter({ cx, cy, t, count, spread, size, color, salt }: SplatterProps) {
  if (t < 0) return null
  const random = seeded(salt)
  // Fast at first and then slower: two thirds of the way after 0.1 s, nine tenths after 0.21 s.
  const q = 1 - Math.exp(-11 * t)
  return (
    <g fill={color}>
      {Array.from({ length: count }, (_, i) => {
        // Three values per drop, drawn in this order; another call in between would scatter the
        // drops anew. The power of 2.2 makes small drops more frequent than large ones.
        const a = 2 * Math.PI * random()
        const d = spread * (0.35 + 0.9 * random())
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
// end of kit

// kit ../../kit/ink-painting.tsx
type Point = readonly [x: number, y: number]

const W = 1920
const H = 1080
/**
 * The moon, the sun, the selection frame and the burst stand here. POINTED is written out on its
 * own and lies 76 units from this centre, within the disc of 105.
 */
const MOON = { x: 1180, y: 300, r: 105 }

/** A line ends with its phrase; long phrases are halved, and short ones share a line when there are more than four. */
function wordLines(text: string): string[][] {
  const lengthOf = (line: string[]) => line.join(" ").length
  // Halves a line again and again until it has at most 40 characters or a single word. With an odd
  // number of words the first half gets the extra one.
  const halved = (line: string[]): string[][] => {
    const middle = Math.ceil(line.length / 2)
    return lengthOf(line) <= 40 || line.length < 2
      ? [line]
      : [line.slice(0, middle), line.slice(middle)].flatMap(halved)
  }
  // Splits after punctuation followed by a space, keeping the mark with its phrase, and at line
  // breaks and slashes, which are dropped. "A moon, a pine." gives "A moon," and "a pine.".
  const phrases = text.split(/(?<=[,.;!?])\s+|\s*[\n/]\s*/).filter(Boolean)
  const lines = phrases.flatMap(phrase => halved(phrase.split(/\s+/)))
  // Joins the two neighbours that are shortest together, the first such pair if several are equal.
  // Each pass removes one line, so the loop ends at four.
  while (lines.length > 4) {
    const pairs = lines.slice(1).map((line, i) => lengthOf(lines[i]) + lengthOf(line))
    const at = pairs.indexOf(Math.min(...pairs))
    lines.splice(at, 2, [...lines[at], ...lines[at + 1]])
  }
  return lines
}

/** Whether the poem reads across. */
const isAcross = (lines: string[][]) => lines.some(line => line.some(piece => [...piece].length > 1))

type Place = { x: number; y: number; size: number }

/**
 * Measures the line up to and including a word and goes back half of that word. If "A moon" were
 * 3.2 ems and "moon" 2.2, the middle of the word would lie 2.1 ems from the left. The spaces are
 * counted without being measured on their own.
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
    // Columns run from right to left, 62 apart, and characters downwards by 54: the third
    // character of the second column stands at 1738, 226.
    if (!isAcross(lines)) return line.map((_, i) => ({ x: 1800 - 62 * l, y: 118 + 54 * i, size: 46 }))
    // One size for all lines, so that the longest stays within 500 units. Each line ends at x
    // 1840, which is why the middle handed on lies half a width to the left of it.
    const size = Math.min(34, 500 / Math.max(...lines.map(line => emsOf(line.join(" ")))))
    return linePlaces(line, 1840 - (size * emsOf(line.join(" "))) / 2, 104 + 1.4 * size * l, size)
  })
}

type PoemCharacterProps = { k: string; character: string; size: number; color: string }

/** Its baseline is at 0. */
const PoemCharacter = still(
  ({ character, size }: PoemCharacterProps) => {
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
  const isRice = background.toUpperCase() === RICE.paper && text.toUpperCase() === RICE.ink
  const g = (color: string) => (isRice ? color : greyBetween(color, background, text))
  return { paper: background, ink: text, red: accent, muted, g }
}

const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))
const luminance = ([r, g, b]: number[]) => 0.3 * r + 0.59 * g + 0.11 * b

function greyBetween(color: string, paper: string, ink: string): string {
  // Named colours such as ivory cannot be taken apart here, so the grey is handed back as it is.
  if (![color, paper, ink].every(one => /^#[0-9a-f]{6}$/i.test(one))) return color
  const lightest = luminance(channels(RICE.paper))
  // Where the grey lies between the rice paper at 0 and its ink at 1. #4A4740 has a luminance of
  // 71.1 against 230.3 and 19.2, which gives 0.754. Between #1A1916 and #EFE7D6 its red becomes 26
  // + 213 * 0.754 = 187, or BB.
  const share = (lightest - luminance(channels(color))) / (lightest - luminance(channels(RICE.ink)))
  if (share < 0.03) return color
  const to = channels(ink)
  // Clamping the share means that nothing goes beyond the ink: #12110E, a little darker than the
  // rice paper's ink, becomes the theme's ink itself.
  const mixed = channels(paper).map((from, i) => clamp(Math.round(lerp(from, to[i], clamp(share))), 0, 255))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`.toUpperCase()
}

/** The long threads that are seen in handmade paper. */
function fibres() {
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
    // On dark paper the grain, the blotches, the fibres and the vignette are weakened to 0.35. A
    // colour that is not #rrggbb counts as light.
    const strength = /^#[0-9a-f]{6}$/i.test(color) && luminance(channels(color)) <= 128 ? 0.35 : 1
    // The last row of a colour matrix: three weights, one for alpha, and a negative constant that
    // lets only the denser noise show. paintNoise splits the values at single spaces, so the
    // spacing matters.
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
 * Has to be painted before the pieces that use these names. The greys go through c.g so that they
 * follow the theme. The regions given for mist and gsoft count for the browser's SVG, since
 * paintFiltered works out its own.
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
  // The place of the poem's last piece. lines must hold at least one, which InkEdit checks before
  // it draws the author.
  const end = inscribedPlaces(lines).flat().at(-1) as Place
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

const enlarged = ([x, y]: Point, by: number) => `translate(${x} ${y}) scale(${by.toFixed(4)}) translate(${-x} ${-y})`

/**
 * A cubic curve: u 0 gives a, u 1 gives d, and b and c pull the line towards them. quad does the
 * same with one control point.
 */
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
 * Both ends are included, so count must be at least 2. With 30 points u grows by 1/29.
 */
const along = (count: number, pointAt: (u: number) => Point) =>
  Array.from({ length: count }, (_, i) => pointAt(i / (count - 1)))

/** The outline of a brush stroke whose width changes evenly from one end to the other. */
function taper(points: Point[], w0: number, w1: number): string {
  const last = points.length - 1
  const left: string[] = []
  const right: string[] = []
  points.forEach(([x, y], i) => {
    // The direction at a point is taken from its two neighbours, at the ends from the one there
    // is. The line at right angles to it, half the width long each way, gives the two sides.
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

function mountainsBox({ peaks, base }: MountainsProps): Box {
  const feet = peaks.flatMap(({ x, w }) => [base(x - w), base(x), base(x + w)])
  const x = Math.max(-20, Math.min(...peaks.map(({ x, w }) => x - w)) - 20)
  // shape plus detail reaches at most 1.29 if the noise stays within -1 and 1, so 1.3 times the
  // greatest height holds the crest.
  const y = Math.max(-20, Math.min(...feet) - 1.3 * Math.max(...peaks.map(({ h }) => h)) - 20)
  const right = Math.min(W + 20, Math.max(...peaks.map(({ x, w }) => x + w)) + 20)
  return { x, y, width: right - x, height: Math.min(H + 20, Math.max(...feet) + 60) - y }
}

/** Every peak is dark at its crest and lost in mist at its foot; with snow it is the other way round. */
const Mountains = still(mountainsBox, props => {
  const { id, k, peaks, base, color, alpha, outline = 0, texture = 0, blur = false, seed, snowy = false } = props
  // Both generators start from the seed, so a range looks the same each time. random is used up in
  // order, strokes before moss and peak after peak, so another texture count changes what follows.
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
          // 1 at the summit and 0 at the feet. Halfway out it is 0.67, so a peak of 250 stands 168
          // high there before the detail.
          const shape = Math.cos((clamp(Math.abs(x - px) / w) * Math.PI) / 2) ** 1.15
          const detail = 0.2 * noise(0.0075 * x, 3.1 * j) + 0.07 * noise(0.028 * x, 7.7 * j) + 0.02 * noise(0.09 * x, j)
          // The root lets the detail vanish at the feet, and Math.max keeps the line from dipping
          // below them.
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
  speed: number
  alpha: number
  color: string
}

/**
 * Takes t and speed away before the band is drawn. They would change its key, and each frame would
 * paint the blur anew; like this, one bitmap glides.
 */
const Mist = ({ t, speed, ...band }: MistProps) => (
  <g transform={`translate(${speed * t} 0)`}>
    <MistBand {...band} />
  </g>
)

/**
 * The 75 units round the ellipse hold three deviations of the mist filter, 3 * 24 = 72.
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
const BRANCHES = [
  { u: 0.62, control: [700, 470], end: [930, 425], width: 17 },
  { u: 0.99, control: [700, 330], end: [835, 292], width: 13 },
  { u: 0.8, control: [430, 445], end: [285, 470], width: 13 },
  { u: 0.45, control: [620, 650], end: [800, 612], width: 14 },
].map(({ u, control, end, width }) => ({ line: [trunkAt(u), control, end] as Point[], width }))
/**
 * Each triple is a branch, a position along it and a size, and the tenth cluster crowns the trunk.
 * The order counts, as Needles and Pine use the index for the random values and the sway.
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
  // The middle line of the stream. Seven strands spread out from it, the outer ones from 8 units
  // at the top to 35 at the bottom. Their dash offsets fall with t, so the dashes run downstream,
  // each strand at a pace of its own.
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
 * The halo reaches above the picture, as 300 - 460 is below 0, so the box begins at 0 and no
 * pixels are spent on what is out of sight.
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
    // The light stroke over the darker, wider one leaves banks that grow from 7 to 19 units.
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
            const a = Math.PI + (Math.PI * j) / 27
            const reach = r * (1 + 0.26 * noise(1.1 * Math.cos(a), 4 * i + 0.6 * Math.sin(a)))
            return [x + 1.15 * reach * Math.cos(a), y + 0.82 * reach * Math.sin(a)]
          })
          // Left open, so the inked outline has no line along the ground; only the wash closes it.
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
    )
  },
)

/**
 * Wood and needles are still pieces. A cluster merely turns by up to 1.1 degrees round its own
 * point, 0.9 radians out of step with the next, so the sway paints nothing anew.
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
    // Cluster 3 throws away 153 values, the same that the three before it use, and so gets needles
    // of its own though it is painted alone.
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
            // A fan that opens upwards, from 0.32 radians above the left to 0.32 above the right;
            // negative angles point up. With its foot shifted by up to 0.55 R a needle ends within
            // about 1.57 R of the middle, inside the box's 1.7 R.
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

// kit
/** The trimmed text within its limit; an empty one stays empty, anything else than a text becomes the fallback. */
const word = (value: unknown, fallback: string, max: number) =>
  typeof value === "string" ? [...value.trim()].slice(0, max).join("") : fallback

const inCubic = (x: number) => clamp(x) ** 3

/** Goes a little too far, and comes back. */
function outBack(x: number): number {
  // Starts at 0, rises to about 1.12 a little after the middle and settles at 1.
  const y = clamp(x) - 1
  return 1 + 2.9 * y ** 3 + 1.9 * y ** 2
}

/** `dark` is deeper than the ink, where the paper allows it. */
function palette({ theme }: SceneInput) {
  const colors = inkPalette(theme)
  return { ...colors, dark: colors.g("#12110E") }
}

/** The sun over the paper and over the night. */
function SunWashes({ k }: { k: string }) {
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
 * Painted once with radius 600. Sun scales the bitmap, before the swelling by 560 / 600 = 0.9333.
 */
const SunHalo = still(
  (_: { k: string }) => ({ x: -600, y: -600, width: 1200, height: 1200 }),
  ({ k }) => <circle cx={0} cy={0} r={600} fill={`url(#${k}sunhalo)`} />,
)

const SunDisc = still(
  (_: { k: string }) => ({ x: -290, y: -290, width: 580, height: 580 }),
  ({ k }) => <circle cx={0} cy={0} r={270} fill={`url(#${k}sundisk)`} filter={`url(#${k}sealRough)`} />,
)

// When things happen

type Beats = ReturnType<typeof beatsOf>

/** The hand follows the first sentence, and the change comes with the last one. */
function beatsOf({ sentences }: SceneInput, seconds: number) {
  const start = sentences[0]?.start ?? 0.4
  // With one sentence or none the change comes 5 s after start. Sentences at 0.6, 3 and 6 give
  // start 0.6 and apply 5.95, so typing is 4.3875 and, with 10 seconds in all, boom is 9.6.
  const apply = sentences.length > 1 ? sentences[sentences.length - 1].start - 0.05 : start + 5
  const typing = apply - 1.5625
  // card lies before typing only if apply is more than 4.0625 s after start. boom leaves the
  // changed picture at least 1.2 s, even where that goes beyond seconds.
  return {
    start,
    click: start + 1.25,
    card: start + 2.5,
    typing,
    typed: typing + 0.15625,
    apply,
    boom: Math.max(apply + 1.2, seconds - 0.4),
  }
}

// The poem and its changed word

/** Columns of characters, or lines of words where it is written with letters. */
function linesOf(poem: string): string[][] {
  if (!/[\u2e80-\ud7ff]/.test(poem) && hasWords(poem)) return wordLines(poem)
  // Spreading splits by characters and not by code units, so 𠮷 stays one piece. A text of nothing
  // but marks gives an empty list, and InkEdit then draws no poem.
  return poem
    .split(/[，,。.、；;\s]+/u)
    .filter(Boolean)
    .slice(0, 4)
    .map(line => [...line])
}

/** Which pieces of which line the picked word covers, and what stands there afterwards. */
function changeOf(lines: string[][], from: string, to: string) {
  if (isAcross(lines)) {
    const line = lines.findIndex(words => words.some(one => one.includes(from)))
    const at = lines[line]?.findIndex(one => one.includes(from))
    // The replacement is a function, since a plain string would have its $ signs interpreted.
    // Punctuation on the piece stays, so "moon," becomes "sun,".
    return { line, at, length: 1, after: line < 0 ? [] : [lines[line][at].replace(from, () => to)] }
  }
  const line = lines.findIndex(characters => characters.join("").includes(from))
  const [before = ""] = line < 0 ? [] : lines[line].join("").split(from)
  // Counts the characters in front of the first match: in 𠮷人看明月 three stand before 明月, so at is 3,
  // though 𠮷 takes two code units. A word that is not found gives line -1.
  return { line, at: [...before].length, length: [...from].length, after: [...to] }
}
// end of kit
