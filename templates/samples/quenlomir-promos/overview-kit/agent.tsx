// Chapter 4: the user's agent rewrites the scene beside the playing city; then what there is to start from.
import { clamp, ease } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import { type CityState, liveState, trafficPhase } from "./city-model.tsx"
import { FULL, H, INK, inCubic, kick, LIME, lerp, outExpo, PAPER, place, rgba, W } from "./clock.tsx"
import { Accented, glow, Key, Slate, Tag } from "./furniture.tsx"
import { Dot, Layer, MONO, type RiseProps, ROW, veil } from "./live.tsx"
import { CityWindow, DEEP_SHADOW, Desk } from "./props.tsx"
import { TemplateWall } from "./wall.tsx"

export type StatProps = { b: number; at: number; num: string; unit: string; note: string; font: string; bars?: number }

declare function Rise(props: RiseProps): ReactNode
declare function Stat(props: StatProps): ReactNode
declare const AGENT_COPY: Record<
  "headline" | "working" | "done" | "playing" | "updated" | "tools" | "where" | "trademarks",
  string
> & { figures: { num: string; unit: string; note: string }[] }
/**
 * `terminalHeight` is a given number, not a measured one: the terminal does not grow with its
 * text, and the notes below count their place from it. A longer prompt or another line of code has
 * to fit inside.
 */
declare const AGENT_LAYOUT: Record<"headlineTop" | "headlineStep" | "terminalHeight" | "figuresTop", number> & {
  headlineSpacing: string
  /** Characters in a bar. */
  typingRate: (length: number) => number
}

/** What the preview really does. */
export const CODE = [
  { t: "// scenes/night-city.tsx", c: "muted" },
  { t: "const moon = ease((b - 37) / 1.5)", c: "code" },
  { t: "const pulse = kick(b, beat)", c: "code" },
  { t: "city.windows *= 1 + 0.6 * pulse", c: "code" },
  { t: "city.moonY = lerp(-120, 560, moon)", c: "code" },
]
/**
 * The bar at which each line of `CODE` starts, paired by index, so both lists need the same
 * length. At 128 characters a bar, the 33 of the second line last until about 36.71, while the
 * third has been typing since 36.6.
 */
const CODE_BARS = [36.2, 36.45, 36.6, 36.75, 36.9]

/** The finished city from low down, with what the agent adds. `nearing` moves the camera in. */
export function moonlitState(b: number, beatSec: number, nearing: number): CityState {
  // The spread comes first, so that the fields after it win. Its bar is fixed at 25.99, when the
  // city is fully built and lit, so only the fields below move. `phase` and `beat` have to be set
  // again from the real bar, or cars and blinking windows would stand still. The pulse stays 0
  // until 37.5, when the typed code has been compiled.
  return {
    ...liveState(25.99),
    cam: { pos: [lerp(-70, -40, nearing), 78, lerp(260, 220, nearing)], look: [150, 150, -600], fov: 46 },
    moon: ease((b - 37) / 1.5),
    pulse: b >= 37.5 ? kick(b, beatSec) : 0,
    phase: trafficPhase(b),
    beat: 4 * b,
    exposure: 1,
    flicker: 0.3,
  }
}

/**
 * `b` counts the bars of the whole film, not of this chapter, which starts at 34.
 */
type AgentProps = { b: number; beatSec: number; font: string; prompt: string }

/**
 * The slate fills bar 34, and the desk with terminal and preview runs from 35. That layer fades
 * between 38.9 and 39, just before the wall and the figures take its place. From 43.1 to 43.85
 * `collapse` goes from 0 to 1: it fades figures and tag, is handed to the wall, and grows the key
 * that is left at the end.
 */
export function ChapterAgent({ b, beatSec, font, prompt }: AgentProps) {
  if (b < 35) return <Slate n={4} s={b - 34} font={font} />
  const collapse = inCubic((b - 43.1) / 0.75)
  const { headlineTop, headlineStep, headlineSpacing, figuresTop } = AGENT_LAYOUT
  const headline = { ...place(96, headlineTop), fontSize: 76, fontWeight: 800, letterSpacing: headlineSpacing }
  return (
    <Desk seed="agent" font={font}>
      <Layer opacity={1 - clamp((b - 38.9) / 0.1)}>
        <Rise text={AGENT_COPY.headline} b={b} at={35} step={headlineStep} dur={0.08} style={headline} />
        <Terminal b={b} prompt={prompt} />
        <AgentNotes opacity={outExpo((b - 35.6) / 0.15)} />
        <Preview b={b} beatSec={beatSec} />
      </Layer>
      {b >= 39 && collapse < 1 && <TemplateWall b={b} collapse={collapse} />}
      <Layer opacity={b < 39 ? 0 : 1 - collapse}>
        <div style={{ ...FULL, background: veil("180deg", [0, 52], [0.92, 76]) }} />
        <div style={{ ...place(0, figuresTop), width: W, display: "flex", justifyContent: "center", gap: 110 }}>
          {[39.05, 41, 42].map((at, i) => {
            // The third figure alone gets a level, which follows the beat; the other two get
            // undefined.
            const bars = i === 2 ? kick(b, beatSec) : undefined
            // Times and figures are paired by index, so the copy needs three figures in this
            // order. Until its bar a figure is not mounted and takes no room, so the centred row
            // shifts as each one arrives.
            return b >= at && <Stat key={at} b={b} at={at} font={font} bars={bars} {...AGENT_COPY.figures[i]} />
          })}
        </div>
      </Layer>
      {collapse > 0 && <Collapse collapse={collapse} />}
      <Tag n={4} font={font} a={1 - collapse} />
    </Desk>
  )
}

/**
 * Shared by the terminal's last line and the preview's badge, so that both appear at the same
 * moment.
 */
const doneAt = (b: number) => outExpo((b - 37.55) / 0.1)

function Terminal({ b, prompt }: { b: number; prompt: string }) {
  // Split by code points, so that typing never shows half of a surrogate pair.
  const characters = [...prompt]
  // The 1 puts the first character there at 35.02 itself. With a rate of 40, bar 35.53 gives
  // floor(20.4) + 1 = 21 characters. The clamp keeps the count at 0 before the start and at the
  // full length after the end.
  const typed = clamp(Math.floor((b - 35.02) * AGENT_LAYOUT.typingRate(characters.length)) + 1, 0, characters.length)
  // Steady until 36, then lit for half a beat, until 36.125. The next blink would come at 36.25,
  // after the limit of 36.2, so the cursor stays away.
  const hasCursor = b < 36 || (b < 36.2 && (4 * b) % 1 < 0.5)
  const terminal: CSSProperties = {
    ...place(96, 270),
    boxSizing: "border-box",
    width: 780,
    height: AGENT_LAYOUT.terminalHeight,
    padding: "24px 34px",
    borderRadius: 22,
    border: `1.5px solid ${rgba(PAPER, 0.12)}`,
    background: rgba("#0B1512", 0.92),
    boxShadow: DEEP_SHADOW,
    font: `29px/1.62 ${MONO}`,
    opacity: outExpo((b - 35) / 0.08),
    transform: `translateY(${30 * (1 - outExpo((b - 35) / 0.12))}px)`,
  }
  // Out of the flow and without left or top, it sits right behind the last typed character and
  // cannot push the text onto a new line.
  const cursor = { position: "absolute", width: 15, height: 34, margin: "7px 2px", background: LIME } as const
  // Drawn, because most fonts have ⏺ only as a coloured picture.
  const dot = { display: "inline-block", width: "1ch", height: "1ch", marginRight: "1ch", borderRadius: "50%" }
  // Disc and margin add up to 2ch, the same as the prompt's hanging indent, so the texts line up.
  const bullet = <span style={{ ...dot, background: LIME }} />
  return (
    <div style={terminal}>
      <div style={{ ...ROW, gap: 10, marginBottom: 14 }}>
        {[0, 1, 2].map(i => (
          <span key={i} style={{ width: 14, height: 14, borderRadius: 7, background: "#3A4A44" }} />
        ))}
      </div>
      <div style={{ whiteSpace: "pre-wrap", paddingLeft: "2ch", textIndent: "-2ch" }}>
        <span style={{ color: LIME }}>› </span>
        {characters.slice(0, typed).join("")}
        {hasCursor && <span style={cursor} />}
      </div>
      <div style={{ color: rgba(PAPER, 0.6), opacity: b >= 36.15 ? 1 : 0 }}>
        {bullet}
        {AGENT_COPY.working}
      </div>
      <div style={{ marginLeft: 8, paddingLeft: 26, borderLeft: `2px solid ${rgba(PAPER, 0.16)}` }}>
        {CODE.map(({ t, c }, i) => {
          // Bar 36.3 gives the first line ceil(12.8) = 13 characters. Without the 0, a negative
          // count would cut from the end and show most of a line before its time.
          const text = t.slice(0, Math.max(0, Math.ceil((b - CODE_BARS[i]) * 128)))
          // A line adds its row only once it has text. The last one starts at 36.9, so the rows
          // below have stopped moving when they become visible from 37.05.
          return text && <CodeLine key={i} text={text} isMuted={c === "muted"} />
        })}
      </div>
      <div style={{ opacity: outExpo((b - 37.05) / 0.08) }}>
        {bullet}
        {"make_video({ compileOnly: true })"}
      </div>
      <div style={{ color: LIME, fontWeight: 700, opacity: doneAt(b) }}>{`✓ ${AGENT_COPY.done}`}</div>
    </div>
  )
}

function CodeLine({ text, isMuted }: { text: string; isMuted: boolean }) {
  if (isMuted) return <div style={{ color: rgba(PAPER, 0.45) }}>{text}</div>
  // Splitting on a captured group puts the matches at odd indexes: "const", "ease", "37" and "1.5"
  // in the second line. A half-typed word such as "eas" does not match yet and stays plain until
  // its last letter.
  const colorOf = (token: string) => (token === "const" ? rgba(PAPER, 0.5) : /\d/.test(token) ? "#FFD9A0" : LIME)
  return (
    <div>
      {text.split(/(\b(?:const|lerp|ease|kick)\b|\d[\d.]*)/).map((piece, i) => (
        <span key={i} style={{ color: i % 2 ? colorOf(piece) : PAPER }}>
          {piece}
        </span>
      ))}
    </div>
  )
}

function AgentNotes({ opacity }: { opacity: number }) {
  // 270 is the terminal's top, repeated from its style, and 28 the gap below it.
  const top = 270 + AGENT_LAYOUT.terminalHeight + 28
  return (
    <>
      <div style={{ ...place(100, top), fontSize: 25, lineHeight: 1.6, color: rgba(PAPER, 0.66), opacity }}>
        <Accented text={AGENT_COPY.tools} accents={["MCP", "15"]} color={PAPER} />
        <div>{AGENT_COPY.where}</div>
      </div>
      <div style={{ ...place(924, 806), fontSize: 18, color: rgba(PAPER, 0.42), opacity }}>{AGENT_COPY.trademarks}</div>
    </>
  )
}

/**
 * The camera nears over bars 35 to 39: at 37 it is halfway, with x at -55 and z at 240.
 */
function Preview({ b, beatSec }: { b: number; beatSec: number }) {
  const strip = {
    height: 56,
    padding: "0 22px",
    borderRadius: "22px 22px 0 0",
    background: "linear-gradient(rgba(0,0,0,0.5), transparent)",
  }
  const badge = { padding: "2px 14px", borderRadius: 16, background: LIME, color: INK, fontWeight: 800 }
  return (
    <CityWindow
      frame={{ left: 924, top: 270, width: 908 }}
      st={moonlitState(b, beatSec, clamp((b - 35) / 4))}
      opacity={outExpo((b - 35.02) / 0.1)}
    >
      <div style={{ position: "relative", ...ROW, gap: 10, fontSize: 22, fontWeight: 600, ...strip }}>
        <Dot />
        {AGENT_COPY.playing}
        <span style={{ ...badge, marginLeft: "auto", opacity: doneAt(b) }}>{AGENT_COPY.updated}</span>
      </div>
    </CityWindow>
  )
}

export function Meter({ level, gap }: { level: number; gap: number }) {
  return (
    <div style={{ display: "flex", alignItems: "flex-end", gap: 6, height: 40, marginTop: gap }}>
      {Array.from({ length: 20 }, (_, i) => {
        // The sine gives each bar its own fixed share, and the level scales it between 35 and 100
        // per cent. The first bar goes from about 17.5 at level 0 to 35.3 at level 1. Up to level
        // 1 no bar passes 38, so all fit the row's 40.
        const height = 8 + 30 * Math.abs(Math.sin(1.37 * i + 2)) * (0.35 + 0.65 * level)
        const background = i % 4 ? rgba(PAPER, 0.55) : LIME
        return <span key={i} style={{ width: 10, height, borderRadius: 2, background }} />
      })}
    </div>
  )
}

function Collapse({ collapse }: { collapse: number }) {
  // The light's box is shifted by its radius to stay centred on 960, 500, the point to which the
  // key is translated too; move both together. Halfway the radius is 270 and the key's scale 2,
  // and the key has just become opaque.
  const radius = 60 + 420 * collapse
  const light = { width: 2 * radius, height: 2 * radius, background: glow("closest-side", LIME, 0.55 * collapse, 100) }
  return (
    <>
      <div style={{ ...place(960 - radius, 500 - radius), ...light }} />
      <svg width={W} height={H} style={FULL}>
        <g transform={`translate(960 500) scale(${0.4 + 3.2 * collapse})`} opacity={clamp(2 * collapse)}>
          <Key points="-14,-22 24,0 -14,22" color={LIME} rounding={5} />
        </g>
      </svg>
    </>
  )
}
