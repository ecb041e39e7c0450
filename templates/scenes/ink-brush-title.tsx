// 毛笔落字片名：墨滴落纸、晕开远山，毛笔逐笔写出一至四字的片名，再钤朱印；适合片名、落款与章节标题。
// text 片名、seal 印文（留空不钤印）、subtitle 片名下的小字、palette 配色。
import { clamp, ease, easeInOut, noise2d, type SceneInput, seeded, useScene } from "@quenlomir/scene"
import { memo, type ReactNode } from "react"

export const meta = {
  title: "毛笔落字片名",
  description:
    "墨滴落纸、晕开远山，毛笔逐笔写出片名（一至四字），落笔后钤朱印、溅朱砂，下方可加一行小字。有旁白时从第一句开口处落笔。",
  category: "标题",
  aesthetic: "水墨",
  techniques: ["墨滴晕染", "逐笔遮罩", "朱印砸落", "溅墨粒子"],
  bestFor: ["片名与开场", "品牌落款", "章节标题"],
  notFor: ["长标题", "大段说明"],
  slots: ["text", "seal", "subtitle", "palette"],
  params: {
    text: {
      label: "片名",
      type: "text",
      default: "山水",
      maxLength: 4,
      help: "一至四字；“澄”“幕”有手写笔顺，其他字按字形逐笔近似",
    },
    seal: { label: "印文", type: "text", default: "清音", maxLength: 4, help: "一至四字；留空不钤印" },
    subtitle: {
      label: "小字",
      type: "text",
      default: "",
      maxLength: 24,
      help: "片名下方一行小字（如英文名或日期）；留空不画",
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

/** How far a stretch that starts at `a` and lasts `d` seconds has come at t. */
const seg = (t: number, a: number, d: number) => clamp((t - a) / d)

export default function InkBrushTitle(input: SceneInput) {
  const { seed, aspect, sentences, params } = input
  const { t, seconds, fadeOut } = useScene(input)
  const k = `ibt${seed}`
  const {
    background: paper,
    text: ink,
    accent: red,
    muted,
  } = meta.themes.find(({ id }) => id === params.palette) ?? input.theme
  const title = [...(word(params.text, "山水", 4) || "山水")]
  const seal = [...word(params.seal, "清音", 4)]
  const subtitle = word(params.subtitle, "", 24)
  const subtitleEms = [...subtitle].reduce((ems, character) => ems + 0.62 + (character > "\u2e7f" ? 1 : 0.7), 0)
  const n = title.length

  const portrait = aspect === "portrait"
  const [VW, VH] = portrait ? [1080, 1920] : [1920, 1080]
  const size = portrait ? Math.min(560, 1300 / n) : [560, 560, 470, 380][n - 1]
  const boxes = title.map((_, i) =>
    portrait
      ? { x: VW / 2 - size / 2, y: 0.46 * VH - (n * size) / 2 + i * size }
      : { x: VW / 2 - (n * size) / 2 + i * size, y: 225 + 0.45 * (560 - size) },
  )
  const lastBox = boxes[n - 1]
  const sealAtPoint = { cx: lastBox.x + 0.96 * size, cy: lastBox.y + 0.74 * size }
  const cx = VW / 2
  const cy = portrait ? 0.44 * VH : 480

  const writing = sentences.length ? Math.max(sentences[0].start, 1) : 1.25
  const drop = writing - 1.25
  const { plans, starts, done } = schedule(title, writing, seconds)
  const sealAt = done + 0.25
  const bloom = t - drop - 0.625
  const sinceSeal = t - sealAt
  const shake = sinceSeal >= 0 && sinceSeal < 1 ? 7 * Math.exp(-13 * sinceSeal) * Math.sin(85 * sinceSeal) : 0

  const fall = seg(t, drop + 0.2, 0.425)
  const spread = ease(seg(bloom, 0, 0.55))

  return (
    <svg
      viewBox={`0 0 ${VW} ${VH}`}
      preserveAspectRatio="xMidYMid slice"
      lang="zh-CN"
      style={{ position: "absolute", inset: 0, width: "100%", height: "100%" }}
    >
      <Definitions k={k} VW={VW} VH={VH} ink={ink} muted={muted} />
      <Paper k={k} VW={VW} VH={VH} color={paper} />
      <g opacity={fadeOut(9)} transform={`translate(${shake} ${-0.5 * shake})`}>
        {t >= drop + 0.2 && t < drop + 0.66 && (
          <ellipse cx={cx} cy={-80 + (cy + 70) * fall ** 2} rx={10} ry={16 + 10 * fall} fill={ink} />
        )}
        {bloom > 0 && (
          <>
            {/* Noise is slow to make: only where the stain can be. */}
            <clipPath id={`${k}stain`}>
              <rect x={cx - 470} y={cy - 470} width={940} height={940} />
            </clipPath>
            <g clipPath={`url(#${k}stain)`}>
              <Still margin={0} scale={0.5}>
                <g filter={`url(#${k}bloomRough)`}>
                  <rect x={cx - 470} y={cy - 470} width={940} height={940} fill="none" />
                  {STAINS.map(({ x, y, scale, speed }) => (
                    <circle
                      key={speed}
                      cx={cx + x}
                      cy={cy + y}
                      r={scale * (24 + 400 * (1 - Math.exp(-speed * bloom)))}
                      fill={`url(#${k}bloom)`}
                      opacity={0.32 + 0.55 * Math.exp(-1.1 * bloom)}
                    />
                  ))}
                  <circle
                    cx={cx}
                    cy={cy}
                    r={14 + 150 * (1 - Math.exp(-2.6 * bloom))}
                    fill={ink}
                    opacity={0.1 + 0.65 * Math.exp(-1.8 * bloom)}
                  />
                </g>
              </Still>
            </g>
            <g opacity={0.75 * seg(bloom, 0.3, 2.2)}>
              <Ridge k={k} VW={VW} base={portrait ? 0.62 * VH : 820} t={bloom} />
            </g>
          </>
        )}
        <Splatter cx={cx} cy={cy - 2} t={bloom} count={24} spread={300} size={9} color={ink} salt="drop" />
        {bloom > 0 && bloom < 0.55 && (
          <g filter={`url(#${k}rough)`} fill="none" stroke={ink} opacity={0.45 * (1 - spread)}>
            <circle cx={cx} cy={cy} r={220 + 1000 * spread} strokeWidth={34 * (1 - spread)} />
            <circle cx={cx} cy={cy} r={40 + 700 * ease(seg(bloom, 0.05, 0.5))} strokeWidth={10 * (1 - spread)} />
          </g>
        )}
        {title.map((ch, i) => (
          <Glyph
            key={i}
            id={`${k}g${i}`}
            k={k}
            ch={ch}
            {...boxes[i]}
            size={size}
            t={t - starts[i]}
            plan={plans[i]}
            fill={ink}
          />
        ))}
        <Seal {...sealAtPoint} size={(132 * size) / 560} t={sinceSeal} label={seal} color={red} paper={paper} k={k} />
        {seal.length > 0 && (
          <Splatter
            {...sealAtPoint}
            t={sinceSeal}
            count={18}
            spread={(190 * size) / 560}
            size={6}
            color={red}
            salt="seal"
          />
        )}
        {subtitle && (
          <text
            x={VW / 2}
            y={portrait ? 0.46 * VH + (n * size) / 2 + 120 : 905}
            textAnchor="middle"
            fontFamily='"Avenir Next", "Helvetica Neue", "PingFang SC", sans-serif'
            fontWeight={500}
            fontSize={Math.min(30, (VW - 60) / subtitleEms)}
            letterSpacing="0.62em"
            fill={muted}
            opacity={seg(t, sealAt + 0.3, 0.5)}
          >
            {subtitle}
          </text>
        )}
      </g>
    </svg>
  )
}

const STAINS = [
  { x: 0, y: 0, scale: 1, speed: 1.5 },
  { x: -70, y: 40, scale: 0.62, speed: 1.9 },
  { x: 80, y: -25, scale: 0.5, speed: 2.2 },
]

/** When each character is written: faster where the scene is short, never slower where it is long. */
function schedule(title: string[], writing: number, seconds: number) {
  const raw = title.map(strokePlan)
  const n = title.length
  const need = raw.reduce((sum, { total }) => sum + total, 0) + 0.12 * (n - 1)
  const room = Math.max(0.6 * n, seconds - writing - 1.4)
  const q = need > room ? room / need : 1
  const plans = raw.map(({ paths, widths, times, total }) => ({
    paths,
    widths,
    times: times.map(([start, duration]): [number, number] => [start * q, duration * q]),
    total: total * q,
  }))
  const starts = [writing]
  for (const { total } of plans) starts.push(starts[starts.length - 1] + total + 0.12 * q)
  return { plans, starts, done: starts[n - 1] + plans[n - 1].total }
}

// Paper and filters

type DefinitionsProps = { k: string; VW: number; VH: number; ink: string; muted: string }

type RoughProps = {
  id: string
  frequency: number
  octaves: number
  seed: number
  scale: number
  blur?: number
  region?: object
}

/** A displacement by noise: what a brush leaves on rough paper. */
const Rough = ({ id, frequency, octaves, seed, scale, blur, region }: RoughProps) => (
  <filter id={id} colorInterpolationFilters="sRGB" {...region}>
    <feTurbulence type="fractalNoise" baseFrequency={frequency} numOctaves={octaves} seed={seed} result="noise" />
    <feDisplacementMap in="SourceGraphic" in2="noise" scale={scale} xChannelSelector="R" yChannelSelector="G" />
    {blur && <feGaussianBlur stdDeviation={blur} />}
  </filter>
)

const Definitions = memo(({ k, VW, VH, ink, muted }: DefinitionsProps) => (
  <defs>
    <Rough id={`${k}dry`} frequency={0.045} octaves={2} seed={9} scale={7} />
    <filter id={`${k}mblur`} colorInterpolationFilters="sRGB">
      <feGaussianBlur stdDeviation={10} />
    </filter>
    <filter id={`${k}gbleed`} colorInterpolationFilters="sRGB">
      <feGaussianBlur stdDeviation={14} />
    </filter>
    <Rough id={`${k}farblur`} frequency={0.03} octaves={2} seed={4} scale={10} blur={2.2} />
    <Rough id={`${k}rough`} frequency={0.04} octaves={3} seed={2} scale={9} />
    <Rough id={`${k}sealRough`} frequency={0.09} octaves={2} seed={6} scale={4} />
    <Rough
      id={`${k}bloomRough`}
      frequency={0.012}
      octaves={4}
      seed={12}
      scale={60}
      region={{ filterUnits: "userSpaceOnUse", x: -200, y: -200, width: VW + 400, height: VH + 400 }}
    />
    <Rough id={`${k}bloomRoughHalf`} frequency={0.024} octaves={4} seed={12} scale={30} />
    <radialGradient id={`${k}bloom`}>
      <stop offset={0} stopColor={ink} stopOpacity={0.55} />
      <stop offset={0.6} stopColor={ink} stopOpacity={0.2} />
      <stop offset={0.9} stopColor={ink} stopOpacity={0.42} />
      <stop offset={1} stopColor={ink} stopOpacity={0} />
    </radialGradient>
    <linearGradient id={`${k}ridge`} x2={0} y2={1}>
      <stop offset={0} stopColor={muted} stopOpacity={0.34} />
      <stop offset={0.42} stopColor={muted} stopOpacity={0.24} />
      <stop offset={1} stopColor={muted} stopOpacity={0} />
    </linearGradient>
  </defs>
))

type PaperProps = { k: string; VW: number; VH: number; color: string }

const Paper = memo(({ k, VW, VH, color }: PaperProps) => {
  const strength = isDark(color) ? 0.35 : 1
  const factor = (value: number) => Number((value * strength).toFixed(1))
  const offset = (value: number) => Number((value * strength).toFixed(2))
  const grain = `${factor(0.3)} ${factor(0.3)} ${factor(0.3)} 0 ${offset(-0.34)}`
  const blotches = `${factor(0.5)} ${factor(0.5)} 0 0 ${offset(-0.38)}`
  return (
    <g>
      <filter id={`${k}paper`} filterUnits="userSpaceOnUse" x={0} y={0} width={VW} height={VH}>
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
        <stop offset={0.55} stopColor="#7A6A50" stopOpacity={0} />
        <stop offset={1} stopColor="#5E4F38" stopOpacity={0.32} />
      </radialGradient>
      <rect width={VW} height={VH} fill={color} />
      <Still margin={0}>
        <rect width={VW} height={VH} filter={`url(#${k}paper)`} />
      </Still>
      <rect width={VW} height={VH} fill={`url(#${k}vignette)`} />
    </g>
  )
})

function isDark(color: string): boolean {
  const digits = /^#([0-9a-f]{6})$/i.exec(color)
  if (!digits) return false
  const value = Number.parseInt(digits[1], 16)
  return 0.3 * (value >> 16) + 0.59 * ((value >> 8) & 255) + 0.11 * (value & 255) <= 128
}

// Still layers

type StillProps = { margin?: number; scale?: number; children: ReactNode }

/**
 * Shapes that no frame changes, under filters that are slow: they are painted once, and the frames show the bitmap.
 * `margin` is how far filters reach beyond the shapes. Shapes that do change are painted in every frame, and soft ones
 * among them at half their size (`scale` 0.5), with the filter whose name ends in "Half".
 */
const Still = ({ margin = 80, scale = 1, children }: StillProps) => (
  <>
    <g ref={shapes => paint(shapes, margin, scale)}>{children}</g>
    <foreignObject width={0} height={0}>
      <canvas style={{ display: "block" }} />
    </foreignObject>
  </>
)

function paint(shapes: SVGGElement | null, margin: number, scale: number) {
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
  canvas.width = Math.ceil((box.width + 2 * margin) * scale)
  canvas.height = Math.ceil((box.height + 2 * margin) * scale)
  const context = canvas.getContext("2d")
  if (!context || !("filter" in context)) return
  context.scale(scale, scale)
  context.translate(-x, -y)
  paintChildren(context, shapes)
  const place = {
    width: canvas.width,
    height: canvas.height,
    transform: `translate(${x} ${y}) scale(${1 / scale})`,
  }
  for (const [name, value] of Object.entries(place)) frame.setAttribute(name, String(value))
  shapes.style.display = "none"
}

type Painter = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

function paintChildren(context: Painter, group: SVGGraphicsElement) {
  for (const child of group.children) {
    if (/^(g|path|rect|circle|text)$/.test(child.tagName)) paintShape(context, child as SVGGraphicsElement)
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
  context.globalAlpha = opacity
  context.filter = filter ? canvasFilter(filter, context.getTransform().a) : "none"
  context.resetTransform()
  context.drawImage(layer.canvas, 0, 0)
  context.restore()
}

function layerOver(context: Painter): OffscreenCanvasRenderingContext2D | null {
  const layer = new OffscreenCanvas(context.canvas.width, context.canvas.height).getContext("2d")
  layer?.setTransform(context.getTransform())
  return layer
}

/** Off the page, a canvas finds no filter by its name: blurs are given by their size. */
function canvasFilter(reference: string, scale: number): string {
  if (scale < 1) return reference.replace(")", "Half)")
  const steps = document.getElementById(reference.slice(5, -1))?.children
  const deviation = steps?.length === 1 && steps[0].getAttribute("stdDeviation")
  return deviation ? `blur(${deviation}px)` : reference
}

function paintOutline(context: Painter, shape: SVGGraphicsElement, opacity: number) {
  const { fill, fontFamily, fontSize, fontWeight } = getComputedStyle(shape)
  if (fill === "none") return
  context.globalAlpha = opacity
  context.fillStyle = paintOf(context, shape, fill)
  if (shape.tagName === "text") {
    context.font = `${fontWeight} ${fontSize} ${fontFamily}`
    context.textAlign = "center"
    context.fillText(shape.textContent, Number(shape.getAttribute("x")), Number(shape.getAttribute("y")))
  } else if (shape.tagName === "rect") {
    const { x, y, width, height } = shape.getBBox()
    context.fillRect(x, y, width, height)
  } else if (shape.tagName === "circle") {
    const { x, y, width } = shape.getBBox()
    context.beginPath()
    context.arc(x + width / 2, y + width / 2, width / 2, 0, 2 * Math.PI)
    context.fill()
  } else context.fill(new Path2D(shape.getAttribute("d") ?? ""))
}

/** A colour, or a gradient from the top of the shape to its bottom or from its middle outwards. */
function paintOf(context: Painter, shape: SVGGraphicsElement, paint: string): string | CanvasGradient {
  const id = /^url\("?#([^")]+)/.exec(paint)?.[1]
  if (!id) return paint
  const { x, y, width, height } = shape.getBBox()
  const source = document.getElementById(id)
  const [cx, cy] = [x + width / 2, y + height / 2]
  const gradient =
    source?.tagName === "radialGradient"
      ? context.createRadialGradient(cx, cy, 0, cx, cy, width / 2)
      : context.createLinearGradient(0, y, 0, y + height)
  for (const stop of source?.children ?? []) {
    const { stopColor, stopOpacity } = getComputedStyle(stop)
    const color = stopColor.replace(/^rgb\((.+)\)$/, `rgba($1, ${stopOpacity})`)
    gradient.addColorStop(Number(stop.getAttribute("offset")), color)
  }
  return gradient
}

// Ridges, splashes and the seal

const PEAKS = [
  { at: 0.27, height: 210 },
  { at: 0.4, height: 300 },
  { at: 0.55, height: 240 },
  { at: 0.7, height: 330 },
  { at: 0.83, height: 200 },
]

function Ridge({ k, VW, base, t }: { k: string; VW: number; base: number; t: number }) {
  return (
    <g transform={`translate(${6 * t} 0)`}>
      <Peaks k={k} VW={VW} base={base} />
    </g>
  )
}

const Peaks = memo(({ k, VW, base }: { k: string; VW: number; base: number }) => {
  const noise = noise2d("t22-ridge")
  const w = 0.12 * VW
  return (
    <Still>
      <g filter={`url(#${k}farblur)`} fill={`url(#${k}ridge)`}>
        {PEAKS.map(({ at, height }, j) => {
          const center = at * VW
          const points: string[] = []
          for (let x = center - w; x <= center + w; x += 8) {
            const s = Math.cos((clamp(Math.abs(x - center) / w) * Math.PI) / 2) ** 1.15
            const y = base - height * Math.max(0, s + 0.2 * noise(0.0075 * x, 3.1 * j) * Math.sqrt(s))
            points.push(`${x.toFixed(1)} ${y.toFixed(1)}`)
          }
          return <path key={at} d={`M${center - w} ${base + 4}L${points.join("L")}L${center + w} ${base + 4}Z`} />
        })}
      </g>
    </Still>
  )
})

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
  const q = 1 - Math.exp(-11 * t)
  return (
    <g fill={color}>
      {Array.from({ length: count }, (_, i) => {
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

const SEAL_FONT = '"Weibei SC", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", serif, "Noto Serif CJK SC"'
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

type SealProps = {
  cx: number
  cy: number
  size: number
  t: number
  label: string[]
  color: string
  paper: string
  k: string
}

function Seal({ cx, cy, size, t, label, color, paper, k }: SealProps) {
  if (t < 0 || !label.length) return null
  const scale = (size / 100) * (1 + 0.45 * (1 - ease(seg(t, 0, 0.1))))
  const text = SEAL_TEXT[Math.min(label.length, 3) - 1]
  const random = seeded(`seal-${label.join("")}`)
  const specks = (count: number, side: number, least: number, more: number) =>
    Array.from({ length: count }, (_, i) => (
      <circle key={i} cx={side * random() - side / 2} cy={side * random() - side / 2} r={least + more * random()} />
    ))
  return (
    <g transform={`translate(${cx} ${cy}) rotate(-2) scale(${scale})`} opacity={seg(t, 0, 0.04)}>
      <g filter={`url(#${k}sealRough)`}>
        <rect x={-50} y={-50} width={100} height={100} rx={6} fill={color} />
        <rect x={-43} y={-43} width={86} height={86} rx={3} fill="none" stroke={paper} strokeWidth={2.4} />
        <g fill={paper} fontFamily={SEAL_FONT} fontWeight={700} fontSize={text.size} textAnchor="middle">
          {label.map((ch, i) => (
            <text key={i} x={text.places[i][0]} y={text.places[i][1]}>
              {ch}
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

// Writing with the brush. A character's space is 1000 by 1000.

const FONT = '"Xingkai SC", "STXingkai", "Kaiti SC", "STKaiti", "KaiTi", "Songti SC", serif, "Noto Serif CJK SC"'

type Stroke = { d: string; w: number; len: number }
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
      "M90 120Q300 220 130 380Q380 420 130 880",
      "M350 190L560 190Q520 330 330 470Q640 -60 940 430",
      "M400 470Q960 440 640 660Q280 860 960 860",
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

function strokePlan(ch: string): Plan {
  if (Object.hasOwn(HAND, ch)) {
    const { paths, w, times } = HAND[ch]
    const [start, duration] = times[times.length - 1]
    return { paths, widths: paths.map(() => w), times, total: start + duration }
  }
  const strokes = autoStrokes(ch)
  const durations = strokes.map(({ len }) => clamp(0.07 + (0.42 * len) / 1000, 0.08, 0.4))
  const sum = durations.reduce((total, duration) => total + duration + 0.025, 0)
  const scale = clamp(sum, 0.7, 1.5) / Math.max(0.000001, sum)
  const times: Plan["times"] = []
  let total = 0
  for (const duration of durations) {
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
  let strokes = sweep()
  try {
    if (typeof OffscreenCanvas !== "undefined") strokes = rasterStrokes(ch) ?? strokes
  } catch {
    // Four sweeps uncover any character.
  }
  CACHE.set(ch, strokes)
  return strokes
}

const sweep = (): Stroke[] =>
  [0, 1, 2, 3].map(i => ({ d: `M140 ${250 + 190 * i}L860 ${250 + 190 * i}`, w: 250, len: 720 }))

/** Pixels along the side of the raster; one of them is 10 units of the character's space. */
const N = 100

type Pixel = [x: number, y: number]
type Area = { pixels: Pixel[]; x0: number; x1: number; y0: number; y1: number }

function rasterStrokes(ch: string): Stroke[] | null {
  const context = new OffscreenCanvas(N, N).getContext("2d")
  if (!context) return null
  context.fillStyle = "#000000"
  context.font = `700 ${0.9 * N}px ${FONT}`
  context.textAlign = "center"
  context.textBaseline = "alphabetic"
  context.fillText(ch, 50, 85)
  const { data } = context.getImageData(0, 0, N, N)

  const ink: Pixel[] = []
  for (let i = 0; i < N * N; i++) if (data[4 * i + 3] > 90) ink.push([i % N, Math.floor(i / N)])
  const areas = connected(ink)
  return areas.length ? inWritingOrder(areas).flatMap(piecesOf).map(strokeOf) : null
}

/** The connected areas of at least 5 pixels, in the order in which the pixels meet them. */
function connected(pixels: Pixel[]): Area[] {
  const waiting = new Set(pixels.map(([x, y]) => y * N + x))
  const areas: Area[] = []
  for (const [x, y] of pixels) {
    if (!waiting.delete(y * N + x)) continue
    const grown: Pixel[] = [[x, y]]
    for (const [px, py] of grown) {
      for (let ny = Math.max(0, py - 1); ny <= Math.min(N - 1, py + 1); ny++) {
        for (let nx = Math.max(0, px - 1); nx <= Math.min(N - 1, px + 1); nx++) {
          if (waiting.delete(ny * N + nx)) grown.push([nx, ny])
        }
      }
    }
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
  for (const area of [...areas].sort((a, b) => a.x0 - b.x0)) {
    const column = columns.find(others => others.some(({ x0, x1 }) => x1 >= area.x0 - 1 && area.x1 >= x0 - 1))
    if (column) column.push(area)
    else columns.push([area])
  }
  const byRow = (a: Area, b: Area) => (Math.abs(a.y0 - b.y0) < 4 ? a.x0 - b.x0 : a.y0 - b.y0)
  const hasParts = columns.length === 2 || columns.length === 3
  return hasParts ? columns.flatMap(column => column.sort(byRow)) : [...areas].sort(byRow)
}

/** A large area is written as bands from top to bottom. */
function piecesOf(area: Area): Area[] {
  const { pixels, x0, x1, y0, y1 } = area
  const height = y1 - y0
  if (x1 - x0 <= 0.32 * N || height <= 0.32 * N) return [area]
  const bands = clamp(Math.round(height / 20), 2, 4)
  return Array.from({ length: bands }, (_, j) => {
    const top = y0 + (j * height) / bands
    const bottom = j === bands - 1 ? y1 + 1 : y0 + ((j + 1) * height) / bands
    return connected(pixels.filter(([, y]) => y >= top && y < bottom)).sort((a, b) => a.x0 - b.x0)
  }).flat()
}

/** One stroke along the piece's main direction, as wide as the piece is thick. */
function strokeOf({ pixels }: Area): Stroke {
  const count = pixels.length
  const mx = pixels.reduce((sum, [x]) => sum + x, 0) / count
  const my = pixels.reduce((sum, [, y]) => sum + y, 0) / count
  let [xx, yy, xy] = [0, 0, 0]
  for (const [x, y] of pixels) {
    xx += (x - mx) ** 2
    yy += (y - my) ** 2
    xy += (x - mx) * (y - my)
  }
  const angle = Math.atan2(2 * xy, xx - yy) / 2
  let [ux, uy] = [Math.cos(angle), Math.sin(angle)]
  const isBackward = Math.abs(ux) >= 0.58 * Math.abs(uy) ? ux < 0 : uy < 0
  if (isBackward) [ux, uy] = [-ux, -uy]

  const along = pixels.map(([x, y]) => (x - mx) * ux + (y - my) * uy)
  const lo = Math.min(...along)
  const hi = Math.max(...along)
  const bins = clamp(Math.round((hi - lo) / 3), 1, 12)
  const slices = Array.from({ length: bins }, () => ({
    count: 0,
    x: 0,
    y: 0,
    least: Number.POSITIVE_INFINITY,
    most: Number.NEGATIVE_INFINITY,
  }))
  pixels.forEach(([x, y], i) => {
    const slice = slices[Math.min(bins - 1, Math.floor(((along[i] - lo) / Math.max(0.000001, hi - lo)) * bins))]
    const across = -(x - mx) * uy + (y - my) * ux
    slice.count++
    slice.x += x
    slice.y += y
    slice.least = Math.min(slice.least, across)
    slice.most = Math.max(slice.most, across)
  })
  const filled = slices.filter(slice => slice.count)
  const spread = Math.max(1, ...filled.map(({ least, most }) => (most - least) / 2 + 0.5))

  let points = filled.map(({ count, x, y }): Pixel => [x / count + 0.5, y / count + 0.5])
  if (points.length === 1) {
    const [[x, y]] = points
    const reach = Math.max(1.5, (hi - lo) / 2)
    points = [
      [x - ux * reach, y - uy * reach],
      [x + ux * reach, y + uy * reach],
    ]
  }
  const last = points.length - 1
  const smooth = points.map(([x, y], i): Pixel => {
    if (i === 0) return [x - 1.5 * ux, y - 1.5 * uy]
    if (i === last) return [x + 1.5 * ux, y + 1.5 * uy]
    const [before, after] = [points[i - 1], points[i + 1]]
    return [(before[0] + 2 * x + after[0]) / 4, (before[1] + 2 * y + after[1]) / 4]
  })
  const len = smooth.slice(1).reduce((sum, [x, y], i) => sum + Math.hypot(x - smooth[i][0], y - smooth[i][1]), 0)
  return {
    d: `M${smooth.map(([x, y]) => `${tenth(10 * x)} ${tenth(10 * y)}`).join("L")}`,
    w: tenth(20 * spread + 30),
    len: 10 * len,
  }
}

const tenth = (value: number) => Math.round(value * 10) / 10

type GlyphProps = {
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

function Glyph({ id, k, ch, x, y, size, t, plan, fill, bleed = 0.32 }: GlyphProps) {
  if (t < 0) return null
  const settle = seg(t, plan.total - 0.04, 0.18)
  const wet = 1 - seg(t, plan.total, 0.9)
  const mask = settle < 1 ? `url(#${id})` : undefined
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
        {wet > 0 && (
          <g opacity={bleed * wet}>
            <Character ch={ch} fill={fill} filter={`url(#${k}gbleed)`} />
          </g>
        )}
        <Character ch={ch} fill={fill} filter={`url(#${k}dry)`} />
      </g>
    </g>
  )
}

const Character = memo(({ ch, fill, filter }: { ch: string; fill: string; filter: string }) => (
  <Still>
    <g filter={filter} fill={fill}>
      <text x={500} y={850} textAnchor="middle" fontFamily={FONT} fontSize={900} fontWeight={700}>
        {ch}
      </text>
    </g>
  </Still>
))

/** The trimmed text, cut to so many characters; it may be empty. */
function word(value: unknown, fallback: string, max: number): string {
  return typeof value === "string" ? [...value.trim()].slice(0, max).join("") : fallback
}
