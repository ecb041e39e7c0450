// Chapter 1: six lines of code draw a sunflower. One number is edited, three lines are added, and it becomes a galaxy.
import { BEAT, css, FULL, inOut, kick, lerp, outExpo, place, span, typed, win } from "./clock.tsx"
import { CodeLine, mono } from "./code.tsx"
import { type Copy, type Cut, listOr, type PartArgs } from "./cut.tsx"
import { fitted, Headline, Pane } from "./furniture.tsx"
import { PREVIEW, T1 } from "./particles.tsx"
import { drawDots } from "./stage.tsx"

declare const CUT: Cut
declare const COPY: Copy

/** "§" stands for the number of dots. */
const CODE1 = [
  "export default ({ frame }: SceneInput) => (",
  '  <svg viewBox="-60 -60 120 120">',
  "    {Array.from({ length: § }, (_, i) => (",
  "      <circle r={1} cx={1.3 * Math.sqrt(i)}",
  '        style={{ rotate: 137.5 * i + frame / 2 + "deg" }} />',
  "    ))}</svg>)",
]
const CODE1_ADD = [
  "+ const ball = new THREE.SphereGeometry(200, 50, 39)",
  "+ export const Ball = ({ frame }: SceneInput) =>",
  "+   <points geometry={ball} rotation-y={0.0183 * frame} />",
]

/** 64 is deleted, then 2000 is typed. */
export function countAt(g: number): string {
  const deleted = typed((g - T1.edit) / 0.2, 2)
  return deleted < 2 ? "64".slice(0, 2 - deleted) : "2000".slice(0, typed((g - T1.edit - 0.25) / 0.2, 4))
}

export function Chapter1(args: PartArgs) {
  const { g, W, H, pal, font, props } = args
  const heads = listOr(props.heads, COPY.ch1.heads)
  const panesIn = outExpo((g - T1.panes) / 0.6)
  const editorOut = inOut(win(g, T1.expand, 0.7))
  const grown = outExpo((g - T1.expand) / 0.9)
  const [x, y, w, h] = [
    [PREVIEW.x, 0],
    [PREVIEW.y, 0],
    [PREVIEW.w, W],
    [PREVIEW.h, H],
  ].map(([from, to]) => lerp(from, to, grown))
  const previewOpacity = panesIn * (1 - grown)
  const slide = `translateX(${80 * (1 - panesIn)}px)`
  const frame = Math.max(0, Math.round((g - T1.run) * 30))
  const label = { ...mono(19), lineHeight: 1.1 }
  return (
    <>
      <div
        style={{
          ...place(x, y),
          width: w,
          height: h,
          borderRadius: 18 * (1 - grown),
          background: css(pal.deep, 0.85),
          boxShadow: `0 0 0 1.5px ${css(pal.line)}`,
          opacity: previewOpacity,
          transform: slide,
        }}
      />
      <canvas ref={canvas => drawDots(canvas, args)} width={W} height={H} style={FULL} />
      <div style={{ ...FULL, opacity: previewOpacity }}>
        <div style={{ ...place(x + 22, y + 18), ...label, color: css(pal.muted) }}>
          {`${CUT.words.preview}  frame ${String(frame).padStart(3, "0")}`}
        </div>
        {g >= T1.run && <div style={{ ...place(x + w - 120, y + 18), ...label, color: css(pal.accent) }}>● live</div>}
      </div>
      <Editor g={g} pal={pal} opacity={panesIn * (1 - editorOut)} shift={-80 * (1 - panesIn) - 140 * editorOut} />
      <div style={{ ...place(100, 880), display: "flex", gap: 16, opacity: 1 - editorOut }}>
        {listOr(props.libs, COPY.ch1.libs).map((lib, i) => {
          const shown = outExpo((g - CUT.libsAt - (i * BEAT) / 4) / 0.3)
          const [color, background, ring] = i
            ? [css(pal.text), css(pal.panel, 0.9), css(pal.line)]
            : [css(pal.ink), css(pal.accent), css(pal.accent)]
          const tag = { ...mono(25), lineHeight: 1.2, padding: "10px 20px", borderRadius: 30, color, background }
          const rise = `translateY(${22 * (1 - shown)}px)`
          return (
            <div key={i} style={{ ...tag, boxShadow: `0 0 0 1.5px ${ring}`, opacity: shown, transform: rise }}>
              {lib}
            </div>
          )
        })}
      </div>
      <Headline g={g} at={T1.code} until={T1.lift} text={heads[0]} x={100} y={140} size={92} pal={pal} font={font} />
      <Headline
        g={g}
        at={T1.lift}
        until={T1.expand + 0.1}
        text={heads[1]}
        x={100}
        y={140}
        size={92}
        pal={pal}
        font={font}
      />
      {g >= T1.expand && <Climax {...args} text={heads[2] ?? ""} shade={grown} />}
    </>
  )
}

function Editor({ g, pal, opacity, shift }: Pick<PartArgs, "g" | "pal"> & { opacity: number; shift: number }) {
  const count = countAt(g)
  const added = outExpo((g - T1.lift) / 0.3)
  return (
    <div style={{ ...FULL, opacity, transform: `translateX(${shift}px)` }}>
      <Pane x={100} y={320} w={1080} h={g < T1.lift ? 400 : 520} title="scenes/intro.tsx" right="TSX" pal={pal} />
      {CODE1.map((line, i) => (
        <CodeLine
          key={i}
          text={line.replace("§", count)}
          x={188}
          y={402 + 42 * i}
          size={25}
          pal={pal}
          gutter={i + 1}
          reveal={outExpo((g - T1.code - i * BEAT) / 0.32)}
          mark={i === 2 ? `length: ${count}` : undefined}
          markAmount={span(g, T1.edit - 0.3, T1.lift - 0.3, 0.12, 0.4)}
        />
      ))}
      {g >= T1.lift - 0.1 && (
        <>
          <div
            style={{
              ...place(102, 642),
              width: 1076,
              height: 140,
              background: css(pal.accent, 0.06 * added),
              borderTop: `1px solid ${css(pal.accent, 0.25)}`,
            }}
          />
          {CODE1_ADD.map((line, i) => (
            <CodeLine
              key={line}
              text={line.slice(2)}
              x={188}
              y={660 + 42 * i}
              size={25}
              pal={pal}
              gutter="+"
              gutterColor={css(pal.accent)}
              reveal={outExpo((g - T1.lift - 0.3 * i) / 0.3)}
            />
          ))}
        </>
      )}
    </div>
  )
}

function Climax({ g, H, pal, font, text, shade }: PartArgs & { text: string; shade: number }) {
  const { size, pitch, pad } = CUT.climax
  const fill = `${css(pal.bg, 0.86)}, ${css(pal.bg, 0.6)} 50%, ${css(pal.bg, 0)}`
  const caption = `render(frame) → 1920×1080 · 30 fps · ${CUT.words.points}`
  const fontSize = fitted(size, text, 1680)
  // Dots pass behind the letters.
  const shadow = `0 0 6px ${css(pal.bg)}, 0 0 22px ${css(pal.bg)}`
  return (
    <>
      <div
        style={{
          ...place(0, 300),
          width: pad,
          height: H - 300,
          background: `radial-gradient(70% 70% at 22% 70%, ${fill})`,
          opacity: shade * (1 - win(g, T1.end - 0.3, 0.3)),
        }}
      />
      {text.split("\n").map((line, i) => {
        const at = T1.expand + 0.6 + 2 * i * BEAT
        const isAnswer = i === 1
        return (
          <div
            key={i}
            style={{
              ...place(120, 560 + pitch * i),
              fontFamily: font,
              fontWeight: 900,
              fontSize,
              lineHeight: 1,
              whiteSpace: "pre",
              color: css(isAnswer ? pal.accent : pal.text),
              textShadow: isAnswer ? `${shadow}, 0 0 ${40 + 30 * kick(g)}px ${css(pal.accent, 0.25)}` : shadow,
              opacity: span(g, at, T1.end - 0.1, 0.3, 0.3),
              transform: `translateY(${60 * (1 - outExpo((g - at) / 0.5))}px)`,
            }}
          >
            {line}
          </div>
        )
      })}
      <div
        style={{
          ...place(124, 880),
          ...mono(26),
          color: css(pal.muted),
          textShadow: shadow,
          opacity: span(g, T1.galaxy, T1.end - 0.1, 0.4, 0.3),
        }}
      >
        {caption}
      </div>
    </>
  )
}
