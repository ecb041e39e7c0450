// Every kind of picture that films use, each in a cell of its own. capture.test.ts draws the sheet both ways.
import { ThreeCanvas } from "@remotion/three"
import type { CSSProperties, ReactNode } from "react"
import { useLayoutEffect, useRef } from "react"
import { Composition, Html5Video, IFrame, Img, registerRoot, staticFile } from "remotion"
import { CELL, COLUMNS, KINDS, type Kind, SHEET } from "./sheet.ts"

/**
 * Escaped, the address also fits into the CSS `url()` further down. `encodeURIComponent` leaves
 * single quotes as they are, so that `url()` needs double ones.
 */
const SUN = `data:image/svg+xml,${encodeURIComponent(
  "<svg xmlns='http://www.w3.org/2000/svg' width='80' height='60'><circle cx='40' cy='30' r='26' fill='orange'/></svg>",
)}`
/**
 * Centred in a cell of 120 x 90: 20 + 80 + 20 and 15 + 60 + 15. The given style comes last and
 * therefore wins, as when `left: 40` moves the second box of a pair to the right.
 */
const box = (style: CSSProperties, children?: ReactNode) => (
  <div style={{ position: "absolute", left: 20, top: 15, width: 80, height: 60, background: "#36c", ...style }}>
    {children}
  </div>
)
/**
 * Latin and Chinese letters together, so that a cell usually needs more than one font.
 */
const words = (style: CSSProperties) => (
  <div style={{ fontSize: 22, fontWeight: 700, padding: 8, ...style }}>Tide 潮汐</div>
)
/**
 * Hard edges between two colours show whether a blur or a blend really took in what lies behind
 * it.
 */
const stripes = "repeating-linear-gradient(45deg, #c33 0 8px, #fff 8px 16px)"

function Drawn({ style }: { style?: CSSProperties }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // Drawn once, before the first paint. Later renders leave the canvas alone, since React does not
  // change its size.
  useLayoutEffect(() => {
    const context = canvas.current!.getContext("2d")!
    context.fillStyle = "#275"
    // An arc of 5 radians is not a full circle; filling closes it with a straight edge, which
    // makes a turned canvas look different from an unturned one.
    context.arc(40, 30, 25, 0, 5)
    context.fill()
  }, [])
  // The drawing has 80 x 60 pixels whatever the style says, so a style with another width and
  // height stretches it.
  return <canvas ref={canvas} width={80} height={60} style={{ position: "absolute", left: 20, top: 15, ...style }} />
}

/**
 * The type demands exactly one entry for each kind, while the order on the sheet comes from
 * `KINDS`. Some cells show their point only by contrast: "hidden backface" faces the viewer and
 * stays visible, "hidden back" is turned by 150 degrees, past 90, and leaves its cell empty, and
 * "turned backface" shows its word mirrored. In "opacity", the inner box overlaps the outer one,
 * and the two must fade as one picture, with no blue showing through the red. The animation's
 * negative delay starts it halfway, at 30 of 60 pixels.
 */
const PICTURES: Record<Kind, ReactNode> = {
  text: words({}),
  "text shadow": words({ textShadow: "4px 4px 6px #c33" }),
  "text filled with a gradient": words({
    backgroundImage: "linear-gradient(90deg, red, blue)",
    backgroundClip: "text",
    color: "transparent",
  }),
  "text outline": words({ WebkitTextStroke: "2px #36c", color: "white" }),
  "vertical text": words({ writingMode: "vertical-rl" }),
  gradients: box({ background: "conic-gradient(red, gold, green, red)" }),
  shadows: box({ boxShadow: "0 8px 16px #0008, inset 0 0 12px gold", borderRadius: 12 }),
  "2D transform": box({ transform: "rotate(20deg) scale(0.8)" }),
  "3D transform": box({ transform: "perspective(200px) rotateY(45deg)" }),
  "hidden backface": box({ backfaceVisibility: "hidden" }),
  "hidden back": box({ backfaceVisibility: "hidden", transform: "perspective(200px) rotateY(150deg)" }),
  "turned backface": box({ transform: "rotateY(180deg)" }, "turned"),
  "CSS filter": box({ filter: "blur(4px) hue-rotate(90deg)" }),
  "backdrop filter": (
    <>
      {box({ background: stripes })}
      {box({ background: "#fff4", backdropFilter: "blur(6px)", borderRadius: 20, left: 40 })}
    </>
  ),
  "blend mode": (
    <>
      {box({ background: stripes })}
      {box({ mixBlendMode: "difference", left: 40, background: "#fc0" })}
    </>
  ),
  "clip path": box({ clipPath: "circle(25px at 40px 30px)" }),
  mask: box({ maskImage: "linear-gradient(90deg, black, transparent)" }),
  opacity: box({ opacity: 0.5 }, box({ background: "#c33" })),
  "SVG filter": (
    <svg width={120} height={90}>
      <filter id="rough">
        <feTurbulence baseFrequency="0.05" seed="3" />
        <feDisplacementMap in="SourceGraphic" scale="12" />
      </filter>
      <rect x={30} y={20} width={60} height={50} fill="#275" filter="url(#rough)" />
    </svg>
  ),
  "HTML in SVG": (
    <svg width={120} height={90}>
      <foreignObject width={120} height={90}>
        {words({ background: "#fc8" })}
      </foreignObject>
    </svg>
  ),
  "2D canvas": <Drawn />,
  "turned 2D canvas": <div style={{ transform: "translate(5px, 5px) rotate(10deg)" }}>{<Drawn />}</div>,
  WebGL: (
    <ThreeCanvas width={80} height={60} style={{ position: "absolute", left: 20, top: 15 }}>
      <mesh rotation={[0.5, 0.5, 0]}>
        <boxGeometry args={[3, 3, 3]} />
        <meshNormalMaterial />
      </mesh>
    </ThreeCanvas>
  ),
  video: <Html5Video src={staticFile("clip.mp4")} style={{ position: "absolute", left: 20, top: 15 }} />,
  picture: <Img src={SUN} style={{ position: "absolute", left: 20, top: 15, objectFit: "cover", width: 60 }} />,
  background: box({ background: `url("${SUN}") center / 40px` }),
  "stretched canvas": <Drawn style={{ width: 90, height: 40, border: "4px solid gold", rotate: "10deg" }} />,
  "cut video": (
    <Html5Video
      src={staticFile("clip.mp4")}
      style={{ width: 60, height: 80, padding: 5, objectFit: "cover", objectPosition: "right 10px top" }}
    />
  ),
  "embedded page": <IFrame srcDoc="<body style='background:gold'>page" style={{ width: 90, height: 60, border: 0 }} />,
  "CSS animation": (
    <>
      <style>{"@keyframes slide { from { left: 0 } to { left: 60px } }"}</style>
      {box({ animation: "slide 1s -0.5s linear", width: 30 })}
    </>
  ),
  "scrolled content": (
    <div
      ref={element => void element?.scrollTo(0, 40)}
      style={{ position: "absolute", left: 20, top: 15, width: 80, height: 60, overflow: "hidden" }}
    >
      <div style={{ height: 200, background: "linear-gradient(red, blue)" }} />
    </div>
  ),
}

function Sheet() {
  return KINDS.map((kind, index) => {
    // Cells fill row by row: index 9 gives column 9 % 7 = 2 and row 1, so left 240 and top 90.
    const left = (index % COLUMNS) * CELL.width
    const top = Math.floor(index / COLUMNS) * CELL.height
    // `CELL` supplies width and height. Cutting off the overflow keeps shadows, blurs and turned
    // corners out of the neighbouring cells, so a difference stays in the cell of its kind.
    return (
      <div key={kind} style={{ position: "absolute", overflow: "hidden", background: "#eee", left, top, ...CELL }}>
        {PICTURES[kind]}
      </div>
    )
  })
}

// One frame is enough, since the whole sheet is a single picture.
registerRoot(() => <Composition id="sheet" component={Sheet} {...SHEET} fps={30} durationInFrames={1} />)
