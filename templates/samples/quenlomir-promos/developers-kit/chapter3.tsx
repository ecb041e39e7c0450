// Chapter 3: the same frame is drawn twice and the difference is black; then the film's source beside its video.
import { clamp } from "@quenlomir/scene"
import { BEAT, centred, css, FULL, inOut, kick, lerp, outExpo, place, span, win } from "./clock.tsx"
import { mono } from "./code.tsx"
import { type Copy, type Cut, listOr, type PartArgs, textOr } from "./cut.tsx"
import { fitted, Headline, Sunflower } from "./furniture.tsx"
import { N2 } from "./particles.tsx"

declare const CUT: Cut
declare const COPY: Copy

/** The last line, which is whole 2.25 seconds after `end2`, has to stand long enough to be read. */
const T3 = { pair: 38.1, merge: 38.7, equal: 39.9, size: 41.7, slam: 42, lens: 42.6, end2: 44.4, end: 48 }

const FRAME = 1234
const PANEL = { w: 620, h: 400, y: 545 }
/** Measured on this film itself; its README tells how. */
const SOURCE_KB = 27
const VIDEO_MB = 17
const BAR = { x: 640, w: 1160, h: 68 }

const panelBox = (x: number) => ({ ...place(x - PANEL.w / 2, PANEL.y - PANEL.h / 2), width: PANEL.w, height: PANEL.h })

function Twice({ g, pal, font, note }: Omit<PartArgs, "props"> & { note: string }) {
  const { words, verdictSize } = CUT
  const pairIn = outExpo((g - T3.pair) / 0.5)
  const stays = 1 - inOut(win(g, T3.size - 0.3, 0.5))
  const merge = inOut(win(g, T3.merge, 1.2))
  const equal = win(g, T3.equal, 0.3)
  const panels = [560, 1360].map(from => lerp(from, 960, merge))
  const ring = `0 0 0 2px ${css(pal.accent, equal)}, 0 0 ${40 + 30 * kick(g)}px ${css(pal.accent, 0.2 * equal)}`
  const labels = { top: PANEL.y - PANEL.h / 2 - 44, opacity: (1 - win(g, T3.merge, 0.3)) * pairIn }
  const overlay = span(g, T3.merge + 0.2, T3.equal + 0.1, 0.3, 0.2)
  const verdict = { fontFamily: font, fontWeight: 900, fontSize: fitted(verdictSize, words.verdict, PANEL.w - 30) }
  return (
    <>
      <div
        style={{
          ...FULL,
          isolation: "isolate",
          opacity: pairIn * stays,
          transform: `translateY(${30 * (1 - pairIn)}px)`,
        }}
      >
        {panels.map((x, i) => (
          <div
            key={i}
            style={{
              ...panelBox(x),
              borderRadius: 14,
              overflow: "hidden",
              background: css(pal.deep),
              mixBlendMode: i ? "difference" : undefined,
            }}
          >
            <Sunflower n={N2} rotDeg={FRAME / 2} size={340} pal={pal} x={PANEL.w / 2} y={PANEL.h / 2} accentEvery={5} />
          </div>
        ))}
      </div>
      {[560, 1360].map((x, i) => (
        <div
          key={x}
          style={{
            ...place(x - PANEL.w / 2, labels.top),
            width: PANEL.w,
            ...mono(22),
            color: css(pal.muted),
            opacity: labels.opacity,
          }}
        >
          <span style={{ color: css(pal.text) }}>{`render(${FRAME})`}</span>
          {`  ${[words.firstRun, words.secondRun][i]}`}
        </div>
      ))}
      <div style={{ ...centred(775), ...mono(24), color: css(pal.muted), opacity: overlay }}>{words.overlay}</div>
      <div style={{ ...panelBox(960), borderRadius: 14, boxShadow: ring, opacity: stays }} />
      <div
        style={{
          ...centred(493),
          ...verdict,
          lineHeight: 1.2,
          color: css(pal.accent),
          opacity: equal * stays,
          transform: `scale(${1.08 - 0.08 * outExpo((g - T3.equal) / 0.4)})`,
        }}
      >
        {words.verdict}
      </div>
      <div style={{ ...centred(615), ...mono(30), color: css(pal.text), opacity: equal * stays }}>max |A − B| = 0</div>
      <div
        style={{
          ...centred(785),
          fontFamily: font,
          fontSize: 27,
          color: css(pal.muted),
          opacity: win(g, T3.equal + 0.3, 0.3) * stays,
        }}
      >
        {note}
      </div>
    </>
  )
}

function Sizes({ g, W, H, pal, font }: Omit<PartArgs, "props">) {
  const { words } = CUT
  const out = inOut(win(g, T3.end2 - 0.2, 0.5))
  const slam = outExpo((g - T3.slam) / 0.45)
  const lens = outExpo((g - T3.lens) / 0.5)
  const pulse = kick(g)
  const sliver = Math.max(2, (BAR.w * SOURCE_KB) / (VIDEO_MB * 1024))
  const figure = { ...mono(104), fontWeight: 700, lineHeight: 1 }
  const label = { fontFamily: font, fontSize: 28, fontWeight: 700, color: css(pal.text), whiteSpace: "pre" } as const
  const small = { ...label, fontSize: 22, fontWeight: 400, color: css(pal.muted) }
  const stripes = `${css(pal.text, 0.55)} 0 2px, ${css(pal.text, 0.22)} 2px 8px`
  return (
    <div style={{ ...FULL, opacity: win(g, T3.size, 0.4) * (1 - out), transform: `translateY(${-40 * out}px)` }}>
      <div style={{ ...place(130, 416), ...figure, color: css(pal.accent) }}>{`${SOURCE_KB} KB`}</div>
      <div style={{ ...place(134, 530), ...label }}>{words.source}</div>
      <div style={{ ...place(134, 570), ...small }}>{words.sourceParts}</div>
      <div
        style={{
          ...place(BAR.x, 446),
          width: sliver,
          height: BAR.h,
          background: css(pal.accent),
          boxShadow: `0 0 ${18 + 16 * pulse}px ${css(pal.accent, 0.9)}`,
        }}
      />
      <div style={{ ...place(130, 666), ...figure, color: css(pal.text) }}>{`${VIDEO_MB} MB`}</div>
      <div style={{ ...place(134, 780), ...label }}>{words.video}</div>
      <div
        style={{
          ...place(BAR.x, 696),
          width: BAR.w * slam,
          height: BAR.h,
          borderRadius: 3,
          background: `repeating-linear-gradient(90deg, ${stripes})`,
        }}
      />
      {slam > 0 && slam < 1 && (
        <div
          style={{
            ...place(BAR.x + BAR.w * slam - 3, 690),
            width: 6,
            height: 80,
            background: css(pal.text),
            boxShadow: `0 0 24px ${css(pal.text, 0.8)}`,
          }}
        />
      )}
      {lens > 0 && (
        <>
          <div
            style={{
              ...place(595, 434),
              width: 92,
              height: 92,
              borderRadius: 46,
              boxShadow: `inset 0 0 0 2px ${css(pal.accent)}`,
              opacity: lens * (0.6 + 0.4 * pulse),
              transform: `scale(${1.6 - 0.6 * lens})`,
            }}
          />
          <svg width={W} height={H} style={{ ...FULL, opacity: lens }}>
            <path
              d={`M686 460L780 370H${780 + 70 * clamp(lens)}`}
              fill="none"
              stroke={css(pal.accent, 0.8)}
              strokeWidth={2}
            />
          </svg>
          <div style={{ ...place(870, 348), ...label, fontSize: 30, color: css(pal.accent), opacity: lens }}>
            {words.sliver}
          </div>
        </>
      )}
      <div style={{ ...place(640, 780), ...small }}>{words.scale}</div>
    </div>
  )
}

export function Chapter3({ props, ...args }: PartArgs) {
  const { g, W, H, pal, font } = args
  const heads = listOr(props.heads, COPY.ch3.heads)
  const head = { g, x: 100, y: 130, size: 92, pal, font }
  const closing = T3.end2 + 1.2
  return (
    <>
      {g >= T3.pair && g < T3.size + 0.2 && <Twice {...args} note={textOr(props.detNote, COPY.ch3.detNote)} />}
      {g >= T3.size && g < T3.end2 + 0.3 && <Sizes {...args} />}
      <Headline {...head} at={T3.pair} until={T3.equal} text={heads[0]} />
      <Headline {...head} at={T3.size} until={T3.end2} text={heads[1]} />
      {g >= T3.end2 && (
        <Sunflower
          n={N2}
          rotDeg={12 * (g - T3.end2)}
          size={1500}
          pal={pal}
          x={W / 2}
          y={H / 2}
          opacity={0.07 * win(g, T3.end2, 0.8)}
        />
      )}
      <Headline
        {...head}
        at={T3.end2 + 0.1}
        until={T3.end - 0.1}
        text={heads[2]}
        align="center"
        y={340}
        size={CUT.conclusionSize}
        sub={textOr(props.conclusionSub, COPY.ch3.conclusionSub)}
      />
      {g >= closing && (
        <div
          style={{
            ...centred(700),
            ...mono(32),
            color: css(pal.muted),
            opacity: span(g, closing, T3.end - 0.1, 0.3, 0.25),
            transform: `translateY(${20 * (1 - outExpo((g - closing) / 0.5))}px)`,
          }}
        >
          {`${CUT.words.yourVideo} = `}
          {listOr(props.files, COPY.ch3.files).map((file, i) => (
            <span key={i}>
              {i > 0 && " + "}
              <span
                style={{
                  padding: "4px 12px",
                  borderRadius: 8,
                  color: css(pal.accent),
                  background: css(pal.panel),
                  boxShadow: `0 0 0 1.5px ${css(pal.line)}`,
                  opacity: win(g, T3.end2 + 1.4 + i * BEAT, 0.25),
                }}
              >
                {file}
              </span>
            </span>
          ))}
        </div>
      )}
    </>
  )
}
