// Where every asset comes from, and under which licence: three cards, four beats each.
import { Icon, type SceneInput } from "@quenlomir/scene"
import {
  alpha,
  at,
  BEAT,
  beatOf,
  Corner,
  clamp,
  hit,
  inExpo,
  type Kit,
  kit,
  lerp,
  MONO,
  mix,
  ONE_LINE,
  outExpo,
  STAGE,
  Stage,
  txt,
  wiped,
} from "./kit.tsx"

export type Row = { k: string; v: string }
/**
 * `at` is the beat on which the card arrives, and its rows, chip and extra line are timed as
 * offsets from it. `name` doubles as the React key, so two cards in one cut need different names.
 * The same holds for `k` among the rows of one card.
 */
export type Asset = { at: number; name: string; tag: string; rows: Row[]; chip: string; extra?: string }
/**
 * `licence` is text looked for inside each row's `k`. A row that contains it gets its value in
 * lime, so the word has to match the row labels of the same cut.
 */
export type AssetsCut = { assets: Asset[]; licence: string; size: number; spacing: number }

const ICONS = [
  "image-fill",
  "music-note-beamed",
  "film",
  "palette-fill",
  "camera-reels-fill",
  "star-fill",
  "rocket-fill",
  "globe2",
]

/**
 * Draws the 320 by 180 picture at the left of a card. `kind` is the card's index in the list: 0
 * gives the landscape, 1 the waveform, and any other number the icon grid, so reordering the
 * assets also changes which picture they get. `t` is in seconds since the card arrived, not in
 * beats.
 */
function Visual({ kind, t, C }: { kind: number; t: number; C: Kit }) {
  if (kind === 0) {
    return (
      <svg viewBox="0 0 320 180" width={320} height={180} style={{ display: "block" }}>
        <rect width={320} height={180} fill={mix(C.bg, "#2F6B4F", 0.5)} />
        <circle cx={250} cy={52} r={26} fill="#F4E7B0" opacity={0.9} />
        <path d="M0 130L60 92L110 118L170 70L230 112L280 90L320 108V180H0Z" fill="#3E8E62" />
        <path d="M0 150L80 120L150 146L220 118L320 150V180H0Z" fill="#2B6B49" />
        {[40, 96, 150, 210, 262].map((x, i) => (
          <g key={x} transform={`translate(0 ${i % 2 ? -8 : 0})`}>
            <rect x={x - 3} y={128} width={6} height={22} fill="#1E3B2C" />
            <circle cx={x} cy={120} r={14} fill="#5DBB7E" />
          </g>
        ))}
      </svg>
    )
  }
  if (kind === 1) {
    return (
      <svg viewBox="0 0 320 180" width={320} height={180} style={{ display: "block" }}>
        <rect width={320} height={180} fill={C.panel2} />
        {Array.from({ length: 40 }, (_, i) => {
          // The first sine gives each bar its own fixed height and the second moves with time. The
          // sum stays between 12 and 84, and as bars are centred on y 90 they keep within 48 to
          // 132 of the 180 high box.
          const height = 12 + Math.abs(50 * Math.sin(0.9 * i) + 22 * Math.sin(0.37 * i + 6 * t))
          // The play head crosses the bars in 4 seconds and then starts again. At t = 2 it stands
          // at 0.5, so bars 0 to 19 are lime and bar 20 is still muted.
          const isPlayed = i / 40 < (0.25 * t) % 1
          const look = { fill: isPlayed ? C.lime : C.mute, opacity: isPlayed ? 1 : 0.55 }
          return <rect key={i} x={20 + 7 * i} y={90 - height / 2} width={4} height={height} rx={2} {...look} />
        })}
      </svg>
    )
  }
  return (
    <div
      style={{
        boxSizing: "border-box",
        width: 320,
        height: 180,
        padding: "14px 10px",
        display: "grid",
        gridTemplateColumns: "repeat(4, 1fr)",
        placeItems: "center",
        background: C.panel2,
      }}
    >
      {ICONS.map((name, i) => {
        // Each icon starts 0.1 seconds after the one before it and takes 0.25 seconds. Icon 7
        // therefore begins at 0.7 and is complete at 0.95.
        const p = clamp(4 * t - 0.4 * i)
        const style = { opacity: p, transform: `scale(${0.6 + 0.4 * outExpo(p)})` }
        return <Icon key={name} name={name} size={52} color={i % 3 ? C.ink : C.lime} style={style} />
      })}
    </div>
  )
}

/**
 * Everything here is computed from the beat `b` of the current frame and no state is kept, so a
 * frame looks the same in whatever order frames are drawn. The whole picture fades over beats 15.4
 * to 16. Cards are 224 high at a step of 248: the third ends at y 982, above the footnote at 1028,
 * and a fourth would run off the 1080 high stage.
 */
export function AssetsScene({ props, cut }: { props: SceneInput; cut: AssetsCut }) {
  const b = beatOf(props)
  const C = kit(props)
  return (
    <Stage props={props} C={C}>
      <div style={{ ...STAGE, opacity: 1 - inExpo(hit(b, 15.4, 0.6)) }}>
        <div
          style={{
            ...STAGE,
            background: `radial-gradient(circle at 70% 60%, ${alpha(C.lime, 0.05)}, transparent 60%)`,
          }}
        />
        <Corner C={C} y={84} opacity={outExpo(hit(b, 0, 0.5))}>
          {txt(props, "label")}
        </Corner>
        <div
          style={at(110, 128, {
            ...ONE_LINE,
            ...wiped(outExpo(hit(b, 0.2, 1.2))),
            fontSize: cut.size,
            fontWeight: 800,
            letterSpacing: cut.spacing,
          })}
        >
          {txt(props, "title")}
        </div>
        <div style={{ ...STAGE, transform: `scale(${1 + (0.02 * b) / 16})`, transformOrigin: "960px 640px" }}>
          {cut.assets.map((asset, i) => {
            const e = outExpo(hit(b, asset.at, 0.8))
            // The chip follows 1.2 beats after the card and shrinks from 1.25 to its normal size
            // as it appears. The extra line uses the same value for its opacity, on top of its own
            // slower wipe.
            const c = outExpo(hit(b, asset.at + 1.2, 0.5))
            // The window is half open, so cards that arrive four beats apart pass the lime border
            // on with no overlap: with `at` 4 it is lit from beat 4 up to, but not including, beat
            // 8.
            const isCurrent = b >= asset.at && b < asset.at + 4
            // Up to its own beat a card has e = 0 and is left out of the tree. Its index still
            // counts, so the cards after it keep their places.
            if (e <= 0) return null
            return (
              <div
                key={asset.name}
                style={at(110, 262 + 248 * i, {
                  ...ONE_LINE,
                  boxSizing: "border-box",
                  width: 1700,
                  height: 224,
                  border: `2px solid ${isCurrent ? alpha(C.lime, 0.55) : C.line}`,
                  borderRadius: 20,
                  overflow: "hidden",
                  background: C.panel,
                  opacity: e,
                  transform: `translateX(${140 * (1 - e)}px)`,
                })}
              >
                <div style={at(20, 20, { borderRadius: 12, overflow: "hidden" })}>
                  <Visual kind={i} t={Math.max(0, (b - asset.at) * BEAT)} C={C} />
                </div>
                <div
                  style={at(378, 28, {
                    display: "flex",
                    alignItems: "baseline",
                    gap: 20,
                    fontSize: 44,
                    fontWeight: 800,
                  })}
                >
                  {asset.name}
                  <span style={{ color: C.mute, fontSize: 26, fontWeight: 400 }}>{asset.tag}</span>
                </div>
                <div style={at(378, 96, { display: "flex", gap: 48 })}>
                  {asset.rows.map(({ k, v }, j) => (
                    <div key={k} style={{ opacity: outExpo(hit(b, asset.at + 0.4 + 0.25 * j, 0.4)) }}>
                      <div style={{ color: C.mute, fontSize: 21 }}>{k}</div>
                      <div
                        style={{
                          marginTop: 6,
                          color: k.includes(cut.licence) ? C.lime : C.ink,
                          fontSize: 30,
                          fontWeight: 700,
                        }}
                      >
                        {v}
                      </div>
                    </div>
                  ))}
                </div>
                <div
                  style={{
                    position: "absolute",
                    right: 28,
                    top: 78,
                    padding: "14px 24px",
                    borderRadius: 14,
                    background: C.lime,
                    color: C.bg,
                    fontSize: 30,
                    fontWeight: 800,
                    opacity: c,
                    scale: String(lerp(1.25, 1, c)),
                  }}
                >
                  ✓ {asset.chip}
                </div>
                {asset.extra && (
                  <div
                    style={at(378, 184, {
                      ...wiped(outExpo(hit(b, asset.at + 1.4, 1.2))),
                      color: C.mute,
                      fontFamily: MONO,
                      fontSize: 18,
                      opacity: c,
                    })}
                  >
                    {asset.extra}
                  </div>
                )}
              </div>
            )
          })}
        </div>
        <div
          style={at(0, 1028, {
            width: 1920,
            color: C.mute,
            fontSize: 26,
            letterSpacing: 4,
            textAlign: "center",
            opacity: outExpo(hit(b, 12, 0.8)),
          })}
        >
          {txt(props, "footnote")}
        </div>
      </div>
    </Stage>
  )
}
