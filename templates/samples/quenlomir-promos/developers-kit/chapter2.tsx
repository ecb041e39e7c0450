// Chapter 2: a note on the frame, the user's own agent that edits the source, and the second that has changed.
import {
  BEAT,
  css,
  FULL,
  inOut,
  isFirstHalf,
  kick,
  lerp,
  mix,
  n2,
  outExpo,
  type Pal,
  place,
  span,
  typed,
  win,
} from "./clock.tsx"
import { CodeLine, emWidth, mono } from "./code.tsx"
import { type Copy, type Cut, listOr, type PartArgs, textOr } from "./cut.tsx"
import { Cursor, fitted, Headline, Pane } from "./furniture.tsx"

declare const CUT: Cut
declare const COPY: Copy

const T2 = { panes: 28.35, note: 28.8, agent: 30, change: 33, end: 36 }

const FILM = { x: 100, y: 300, w: 960, h: 628 }
const AGENT = { x: 1100, y: 300, w: 720, h: 628 }
/** The picture inside the film's window, between its title and its time line. */
const VIEW = { y: 48, h: 510 }
const SEA = 350

/** Where the sun stands, before and after the edit. */
const SUN = { x: 610, low: 322, high: 128, r: 56 }
const NOTE_AT = "0:07"

/** From the evening to the morning. */
const SKY = [
  { top: [38, 36, 72], low: [196, 92, 74], sea: [34, 40, 74], glow: [255, 150, 96], boat: [20, 20, 40] },
  { top: [92, 172, 208], low: [250, 226, 170], sea: [38, 116, 140], glow: [255, 240, 186], boat: [22, 48, 62] },
]

function SeaFilm({ day, t }: { day: number; t: number }) {
  const tone = (key: keyof (typeof SKY)[0]) => css(mix(SKY[0][key], SKY[1][key], day))
  const sunY = lerp(SUN.low, SUN.high, day)
  const boat = `translate(${n2(250 + 9 * t)} ${n2(SEA + 46 + 3 * Math.sin(1.7 * t))}) rotate(${n2(2 * Math.sin(1.3 * t))})`
  return (
    <svg width={FILM.w} height={VIEW.h} viewBox={`0 0 ${FILM.w} ${VIEW.h}`} style={place(0, VIEW.y)}>
      <linearGradient id="dev-sky" x2="0" y2="1">
        <stop stopColor={tone("top")} />
        <stop offset="0.72" stopColor={tone("low")} />
      </linearGradient>
      <radialGradient id="dev-sun">
        <stop stopColor={tone("glow")} stopOpacity={0.65} />
        <stop offset="1" stopColor={tone("glow")} stopOpacity={0} />
      </radialGradient>
      <rect width={FILM.w} height={VIEW.h} fill="url(#dev-sky)" />
      <circle cx={SUN.x} cy={sunY} r={250} fill="url(#dev-sun)" />
      <circle cx={SUN.x} cy={sunY} r={SUN.r} fill={tone("glow")} />
      <path d={`M0 ${SEA}L0 300Q90 250 190 292T400 ${SEA}Z`} fill={css(mix(SKY[0].boat, SKY[1].sea, 0.6 * day))} />
      <rect y={SEA} width={FILM.w} height={VIEW.h - SEA} fill={tone("sea")} />
      {Array.from({ length: 13 }, (_, i) => {
        const width = (150 - 8 * i) * (0.75 + 0.25 * Math.sin(1.9 * t + 1.7 * i))
        const x = SUN.x - width / 2 + 14 * Math.sin(t + 2.3 * i)
        return (
          <rect key={i} x={x} y={SEA + 8 + 11 * i} width={width} height={4} rx={2} fill={tone("glow")} opacity={0.6} />
        )
      })}
      <g transform={boat} fill={tone("boat")}>
        <path d="M-74 0H78L52 30H-50Z" />
        <path d="M-3 -158H3V0H-3Z" />
        <path d="M10 -150Q78 -84 66 -14H10Z" fill={css(mix([214, 170, 160], [255, 252, 240], day))} />
        <path d="M-10 -126Q-56 -70 -54 -14H-10Z" fill={css(mix([176, 128, 134], [226, 226, 216], day))} />
      </g>
    </svg>
  )
}

/** A ring around the sun, an arrow upwards, and what is to be done. */
function Note({ g, pal, font, text }: Pick<PartArgs, "g" | "pal" | "font"> & { text: string }) {
  const ring = inOut(win(g, T2.note, 0.45))
  const arrow = inOut(win(g, T2.note + 0.4, 0.25))
  const opacity = 1 - win(g, T2.change, 0.3)
  const letters = [...text]
  const stroke = { fill: "none", stroke: css(pal.accent), strokeWidth: 6, strokeLinecap: "round" } as const
  const bubble = { padding: "14px 24px", borderRadius: 16, background: css(pal.accent), color: css(pal.ink) }
  const fontSize = fitted(36, text, 380)
  const cy = VIEW.y + SUN.low - 4
  return (
    <div style={{ ...FULL, opacity }}>
      <svg width={FILM.w} height={FILM.h} style={place(0, 0)}>
        <ellipse
          cx={SUN.x}
          cy={cy}
          rx={88}
          ry={78}
          pathLength={1}
          strokeDasharray={`${ring} 2`}
          transform={`rotate(-100 ${SUN.x} ${cy})`}
          {...stroke}
        />
        {arrow > 0 && (
          <path d={`M${SUN.x} ${cy - 96}v${-90 * arrow}m-22 24l22 -24l22 24`} strokeLinejoin="round" {...stroke} />
        )}
      </svg>
      {g >= T2.note + 0.3 && (
        <div style={{ ...place(120, 96), ...bubble, fontFamily: font, fontWeight: 800, fontSize, whiteSpace: "pre" }}>
          {letters.slice(0, typed((g - T2.note - 0.4) / 0.5, letters.length)).join("")}
          <span style={{ visibility: "hidden" }}>
            {letters.slice(typed((g - T2.note - 0.4) / 0.5, letters.length)).join("")}
          </span>
        </div>
      )}
    </div>
  )
}

/** The film stands while there is a note on it, and goes on when the new picture is there. */
const filmSecond = (g: number) => 7 + Math.min(0, g - T2.note) + Math.max(0, g - T2.change)

function TimeLine({ g, pal }: { g: number; pal: Pal }) {
  const second = filmSecond(g)
  const [left, width, y] = [88, 730, VIEW.y + VIEW.h + 34]
  const noteX = left + (width * 7) / 20
  const at = left + (width * second) / 20
  const isPlaying = g < T2.note || g >= T2.change
  const flash = span(g, T2.change, T2.change + 1.2, 0.1, 1)
  return (
    <svg width={FILM.w} height={FILM.h} style={place(0, 0)} fill={css(pal.text)}>
      {isPlaying ? (
        <path d={`M36 ${y - 13}h8v26h-8zM52 ${y - 13}h8v26h-8z`} />
      ) : (
        <path d={`M38 ${y - 14}l24 14l-24 14z`} />
      )}
      <rect x={left} y={y - 3} width={width} height={6} rx={3} fill={css(pal.line)} />
      <rect x={left} y={y - 3} width={at - left} height={6} rx={3} />
      {g >= T2.note && <circle cx={noteX} cy={y} r={9 + 16 * flash} fill={css(pal.accent, 1 - 0.6 * flash)} />}
      <circle cx={at} cy={y} r={11} />
      <text x={FILM.w - 34} y={y + 10} textAnchor="end" style={mono(28)}>
        {`0:${String(Math.floor(second + 1e-6)).padStart(2, "0")}`}
      </text>
    </svg>
  )
}

function AgentPane({ g, pal, note }: { g: number; pal: Pal; note: string }) {
  const { words } = CUT
  const quoted = `“${note}”`
  const room = AGENT.w - 72
  const beat = (n: number) => T2.agent + n * BEAT
  const lines = [
    { at: beat(0), y: 88, text: "› get_job({ jobId })" },
    { at: beat(1), y: 136, text: `  ${words.oneNote} ${NOTE_AT}` },
    { at: beat(1) + 0.2, y: 184, text: `  ${quoted}` },
    { at: beat(2), y: 262, text: "› scenes/sea.tsx" },
    { at: beat(2) + 0.3, y: 318, text: "- const SUN_Y = 0.92", back: pal.muted },
    { at: beat(3), y: 374, text: "+ const SUN_Y = 0.37", back: pal.accent },
    { at: beat(4), y: 452, text: "› make_video({ jobId, notes })" },
    { at: beat(5), y: 508, text: `✓ ${words.backAt} ${NOTE_AT}`, isDone: true },
  ]
  const isWaiting = g < T2.agent
  return (
    <Pane {...AGENT} title="agent · MCP" pal={pal} glow={span(g, T2.agent, T2.change, 0.3, 0.3)}>
      {isWaiting && (
        <div style={{ ...place(36, 88), ...mono(30), lineHeight: 1, color: css(pal.muted) }}>
          {"› "}
          <Cursor pal={pal} isShown={isFirstHalf(g)} />
        </div>
      )}
      {lines.map(({ at, y, text, back, isDone }) => {
        const reveal = outExpo((g - at) / 0.35)
        if (!reveal) return null
        const band = { width: AGENT.w, height: 54, background: back && css(back, 0.13 * reveal) }
        const size = Math.min(30, room / emWidth(text))
        return (
          <div key={text}>
            {back && <div style={{ ...place(0, y - 12), ...band }} />}
            {isDone ? (
              <div style={{ ...place(36, y), ...mono(size), lineHeight: 1, color: css(pal.accent), opacity: reveal }}>
                {text}
              </div>
            ) : (
              <CodeLine text={text} x={36} y={y} size={size} pal={pal} reveal={reveal} />
            )}
          </div>
        )
      })}
    </Pane>
  )
}

export function Chapter2({ g, W, pal, font, props }: PartArgs) {
  const heads = listOr(props.heads, COPY.ch2.heads)
  const note = textOr(props.note, COPY.ch2.note)
  const agents = textOr(props.agents, COPY.ch2.agents)
  const filmIn = outExpo((g - T2.panes) / 0.6)
  const agentIn = outExpo((g - T2.panes - 0.2) / 0.6)
  const day = inOut(win(g, T2.change, 0.7))
  const head = { g, x: 100, y: 130, size: 92, pal, font }
  const glow = span(g, T2.change, T2.end, 0.2, 0.5) * (0.7 + 0.3 * kick(g))
  return (
    <>
      <div style={{ ...FULL, opacity: filmIn, transform: `translateX(${-80 * (1 - filmIn)}px)` }}>
        <Pane {...FILM} title="sea · live" pal={pal} glow={glow}>
          <SeaFilm day={day} t={filmSecond(g)} />
          <TimeLine g={g} pal={pal} />
          {g >= T2.note && <Note g={g} pal={pal} font={font} text={note} />}
        </Pane>
      </div>
      <div style={{ ...FULL, opacity: agentIn, transform: `translateX(${80 * (1 - agentIn)}px)` }}>
        <AgentPane g={g} pal={pal} note={note} />
        <div
          style={{
            ...place(100, 962),
            fontFamily: font,
            fontSize: fitted(32, agents, W - 200),
            fontWeight: 600,
            whiteSpace: "pre",
            color: css(pal.muted),
          }}
        >
          {agents}
        </div>
      </div>
      <Headline {...head} at={T2.panes} until={T2.change} text={heads[0]} />
      <Headline {...head} at={T2.change} until={T2.end} text={heads[1]} />
    </>
  )
}
