// Chapter 4: a wall of templates. One of them is forked, and the wall flies together into the brand mark.
import { clamp } from "@quenlomir/scene"
import { BEAT, css, FULL, inOut, kick, lerp, mix, outExpo, place, span, typed, win } from "./clock.tsx"
import { CodeLine, mono } from "./code.tsx"
import { type Copy, type Cut, listOr, type PartArgs, textOr } from "./cut.tsx"
import { Cursor, fitted, Headline } from "./furniture.tsx"
import { Motif } from "./motif.tsx"
import { segRect } from "./outro.tsx"

declare const CUT: Cut
declare const COPY: Copy

const T4 = { tiles: 50, fork: 52.2, samples: 54.6, collapse: 56.4, end: 57.6 }

const TILE = { w: 214, h: 150, gap: 22, picture: 116 }
const STEP = { x: TILE.w + TILE.gap, y: TILE.h + TILE.gap }
const COLUMNS = 7
const TOP = 300
const CARD = { x: 1440, y: 400, w: 360, h: 252 }

const gridLeft = (W: number) => (W - (COLUMNS * STEP.x - TILE.gap)) / 2
const gridScale = (g: number) => lerp(1, 0.74, inOut(win(g, T4.fork, 0.6)))

type TileProps = Omit<PartArgs, "props" | "font"> & { i: number; id: string; isForked: boolean }

function Tile({ i, id, isForked, g, W, H, pal }: TileProps) {
  const [column, row] = [i % COLUMNS, Math.floor(i / COLUMNS)]
  const scale = gridScale(g)
  const arrived = outExpo((g - T4.tiles - (i * BEAT) / 8) / 0.35)
  if (!arrived) return null
  const m = inOut((g - T4.collapse - 0.04 * column - 0.07 * row) / 0.8)
  const target = segRect(i, W, H, 4)
  const x = lerp(gridLeft(W) + column * STEP.x * scale, target.x, m)
  const y = lerp(TOP + row * STEP.y * scale, target.y, m)
  const [sx, sy] = [lerp(scale, target.w / TILE.w, m), lerp(scale, target.h / TILE.h, m)]
  // In the tile's own units, so that the corners stay round while it is squeezed.
  const corner = (squeezed: number) => lerp(12, (4 * scale) / squeezed, m) / scale
  const isMarked = isForked && g >= T4.fork
  const ring = css(isMarked ? pal.accent : pal.line, 1 - m)
  const tilt = `translateX(${TILE.w / 2}px) perspective(800px) rotateX(${70 * (1 - arrived)}deg) translateX(${-TILE.w / 2}px)`
  return (
    <div
      style={{
        ...place(0, 0),
        width: TILE.w,
        height: TILE.h,
        overflow: "hidden",
        transformOrigin: "0 0",
        transform: `translate(${x}px, ${y}px) scale(${sx}, ${sy})${arrived < 1 ? ` ${tilt}` : ""}`,
        opacity: arrived * lerp(g >= T4.fork && !isForked ? 0.45 : 1, 1, m),
        borderRadius: `${corner(sx)}px / ${corner(sy)}px`,
        background: css(mix(pal.panel, pal.text, m)),
        boxShadow: m < 1 ? `0 0 0 ${1.5 / scale}px ${ring}` : undefined,
      }}
    >
      {m < 0.4 && (
        <div style={{ ...FULL, opacity: 1 - clamp(2.5 * m) }}>
          <Motif k={i} w={TILE.w} h={TILE.picture} g={g} pal={pal} />
          <div
            style={{
              position: "absolute",
              left: 12,
              right: 8,
              bottom: 9,
              ...mono(14.5),
              overflow: "hidden",
              textOverflow: "ellipsis",
              color: css(pal.muted),
            }}
          >
            <b style={{ color: css(pal.accent) }}>{`T${String(i + 1).padStart(2, "0")}`}</b>
            {` ${id}`}
          </div>
        </div>
      )}
    </div>
  )
}

type ForkProps = Omit<PartArgs, "props"> & { forked: number; name: string; file: string }

/** From the forked tile a line runs to a new folder. */
function Fork({ g, W, H, pal, font, forked, name, file }: ForkProps) {
  const scale = gridScale(g)
  const x = gridLeft(W) + ((forked % COLUMNS) * STEP.x + TILE.w / 2) * scale
  const y = TOP + (Math.floor(forked / COLUMNS) * STEP.y + TILE.h) * scale
  const turn = TOP + (3 * STEP.y - TILE.gap) * scale + 34
  const drawn = inOut(win(g, T4.fork + 0.9, 0.9))
  const letters = [...name]
  const count = typed((g - T4.fork - 1.9) / 0.6, letters.length)
  const glow = `0 0 ${40 + 30 * kick(g)}px ${css(pal.accent, 0.25)}`
  return (
    <>
      {Number.isFinite(x) && (
        <svg width={W} height={H} style={FULL}>
          <path
            d={`M${x} ${y}V${turn}H1290C1380 ${turn} 1380 526 ${CARD.x} 526`}
            pathLength={1}
            strokeDasharray={`${drawn} 2`}
            fill="none"
            stroke={css(pal.accent)}
            strokeWidth={3}
            strokeLinejoin="round"
          />
          <circle cx={x} cy={y} r={7} fill={css(pal.accent)} />
        </svg>
      )}
      <div
        style={{
          ...place(CARD.x, CARD.y),
          width: CARD.w,
          height: CARD.h,
          borderRadius: 16,
          overflow: "hidden",
          background: css(pal.panel),
          boxShadow: `0 0 0 2px ${css(pal.accent)}, ${glow}`,
          opacity: win(g, T4.fork + 1.5, 0.3),
          transform: `scale(${0.85 + 0.15 * outExpo((g - T4.fork - 1.5) / 0.4)})`,
        }}
      >
        <div style={{ ...place(22, 18), ...mono(19), color: css(pal.muted) }}>{`templates/${name}/`}</div>
        <div
          style={{
            ...place(22, 70),
            fontFamily: font,
            fontWeight: 900,
            fontSize: fitted(64, name, CARD.w - 70),
            whiteSpace: "pre",
            color: css(pal.text),
          }}
        >
          {letters.slice(0, count).join("")}
          <Cursor pal={pal} />
        </div>
        <div style={{ position: "absolute", left: 22, bottom: 20, ...mono(18), color: css(pal.accent) }}>
          {`${file}.tsx  · ${CUT.words.editable}`}
        </div>
      </div>
    </>
  )
}

export function Chapter4({ props, ...args }: PartArgs) {
  const { g, W, pal, font } = args
  const own = COPY.ch4
  const templates = listOr(props.templates, own.templates)
  const heads = listOr(props.heads, own.heads)
  const [id, name] = [textOr(props.forkId, own.forkId), textOr(props.forkName, own.forkName)]
  const forked = Math.max(0, Number.parseInt(id.slice(1), 10) - 1)
  const call = `› fork_template({ id: "${id}", name: "${name}" })`
  const left = gridLeft(W) + 6
  const head = { g, x: 100, y: 130, size: 92, pal, font }
  return (
    <>
      {templates.map((template, i) => (
        <Tile key={i} {...args} i={i} id={template} isForked={i === forked} />
      ))}
      <div style={{ ...FULL, opacity: 1 - win(g, T4.collapse, 0.4) }}>
        {g >= T4.fork + 0.8 && (
          <Fork {...args} forked={forked} name={name} file={templates[forked] ?? "kinetic-type"} />
        )}
        <CodeLine
          text={call}
          x={left}
          y={800}
          size={30}
          pal={pal}
          reveal={outExpo((g - T4.fork - 0.3) / 0.6)}
          mark={`"${id}"`}
          markAmount={span(g, T4.fork + 0.9, T4.end, 0.2, 0.3)}
        />
        <div
          style={{
            ...place(left, 870),
            fontFamily: font,
            fontWeight: 600,
            fontSize: 30,
            color: css(pal.muted),
            opacity: span(g, T4.samples, T4.end, 0.3, 0.3),
          }}
        >
          {textOr(props.samples, own.samples)}
        </div>
        <Headline {...head} at={T4.tiles} until={T4.fork} text={heads[0]} />
        <Headline {...head} at={T4.fork} until={T4.end} text={heads[1]} />
      </div>
    </>
  )
}
