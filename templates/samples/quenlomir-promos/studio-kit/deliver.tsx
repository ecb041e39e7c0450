// The export tells when it is older than the work; then the film's three features, and the name.
import type { SceneInput } from "@quenlomir/scene"
import {
  alpha,
  at,
  beatOf,
  Corner,
  hit,
  inExpo,
  inOut,
  type Kit,
  kit,
  lerp,
  Mark,
  MONO,
  mix,
  ONE_LINE,
  outExpo,
  STAGE,
  Stage,
  txt,
} from "./kit.tsx"

/**
 * Both texts are optional because the list may come from the scene's params instead of the cut.
 */
export type Pillar = { title?: string; sub?: string }
/**
 * The wording and the measures that differ from cut to cut. Sizes, spacings, widths and steps are
 * pixels on the 1920 by 1080 stage; beats are not part of it, as the timing is fixed in the views
 * below.
 */
export type DeliverCut = {
  label: string
  /** The mock work's sentence, around its weekday. */
  task: [before: string, day: string, after: string]
  taskSize: number
  /**
   * Here and in `button` and `download`, the first text stands until beat 2 and the second from
   * then on.
   */
  status: [exported: string, changed: string]
  button: [first: string, again: string]
  download: [first: string, older: string]
  note: string
  brand: string
  /**
   * Used when the scene's params bring no array of their own.
   */
  pillars: Pillar[]
  caption: { size: number; spacing: number }
  /**
   * `side` is the padding left and right of the button's text, so the button's width follows from
   * its wording.
   */
  main: { size: number; side: number }
  other: { size: number; side: number }
  /**
   * `step` is the distance between the centres of neighbouring columns. A `width` larger than
   * `step` makes the columns overlap.
   */
  column: { step: number; width: number }
  title: { size: number; spacing: number }
  sub: number
  /**
   * The letter spacing of the credit line, not its size, which is fixed at 28.
   */
  credit: number
}

/**
 * Must stay a six-digit hex colour, since `alpha` appends two more digits for the opacity.
 */
const AMBER = "#E8B860"

type ViewProps = { props: SceneInput; C: Kit; b: number; cut: DeliverCut }

/**
 * A still picture of the work: it takes no beat, so nothing in it moves. The middle one of the
 * five tiles shares its lime with the weekday in the sentence above.
 */
function Thumbnail({ props, C, cut }: Omit<ViewProps, "b">) {
  const [before, day, after] = cut.task
  return (
    <div
      style={at(50, 50, {
        ...ONE_LINE,
        width: 560,
        height: 315,
        borderRadius: 14,
        overflow: "hidden",
        background: mix("#0B1012", C.lime, 0.08),
      })}
    >
      <div style={at(50, 56, { color: "#8A9691", fontSize: 22 })}>{txt(props, "workTitle")}</div>
      <div style={at(50, 106, { color: "#F2F3EF", fontSize: cut.taskSize, fontWeight: 800 })}>
        {before}
        <span style={{ color: C.lime }}>{day}</span>
        {after}
      </div>
      {[0, 1, 2, 3, 4].map(i => (
        <div
          key={i}
          style={at(50 + 88 * i, 200, {
            width: 76,
            height: 70,
            borderRadius: 10,
            background: i === 2 ? C.lime : "#1A2426",
          })}
        />
      ))}
    </div>
  )
}

/**
 * The export dialog, on show from beat 0 to 8. At beat 2 the status, the main button and the
 * download label all switch to their second wording, and at 7.4 the panel begins to leave upwards.
 */
function ExportView({ props, C, b, cut }: ViewProps) {
  // The move starts very slowly: halfway, at beat 7.7, it has reached about 0.03, so nearly all of
  // the fade and the 80 pixel lift falls just before beat 8.
  const panelOut = inExpo(hit(b, 7.4, 0.6))
  const capIn = outExpo(hit(b, 0.4, 0.5))
  const isStale = b >= 2
  const flip = outExpo(hit(b, 2, 0.4))
  // Peaks at 1 on beats 2, 4 and 6 and has dropped to about 0.05 one beat later. The test for
  // `isStale` is needed because the remainder is negative before beat 2: at beat 1 the formula
  // would give about 20 and blow up the button.
  const pulse = isStale ? Math.exp(-3 * ((b - 2) % 2)) : 0
  // Once the state turns, the first label becomes absolute and leaves the layout, so the second
  // one sets the button's width while the two cross-fade in the same place.
  const [first, again] = cut.button
  return (
    <div
      style={{
        ...STAGE,
        opacity: outExpo(hit(b, 0, 0.6)) * (1 - panelOut),
        transform: `translateY(${-80 * panelOut}px)`,
      }}
    >
      <Corner C={C} y={76}>
        {cut.label}
      </Corner>
      <div
        style={at(620, 76 + 18 * (1 - capIn), {
          ...ONE_LINE,
          width: 1190,
          fontSize: cut.caption.size,
          fontWeight: 800,
          letterSpacing: cut.caption.spacing,
          textAlign: "right",
          opacity: capIn,
          translate: "0 -50%",
        })}
      >
        {txt(props, "caption")}
      </div>
      <div
        style={at(260, 210, {
          boxSizing: "border-box",
          width: 1400,
          height: 700,
          border: `2px solid ${C.line}`,
          borderRadius: 24,
          background: C.panel,
          boxShadow: "0 40px 140px rgba(0,0,0,.8)",
        })}
      >
        <Thumbnail props={props} C={C} cut={cut} />
        <div style={at(660, 54, ONE_LINE)}>
          <div style={{ fontSize: 46, fontWeight: 800 }}>{txt(props, "workTitle")}</div>
          <div style={{ marginTop: 12, color: C.mute, fontFamily: MONO, fontSize: 26 }}>0:48 · 1920×1080 · MP4</div>
          <div
            style={{
              width: "fit-content",
              marginTop: 30,
              padding: "10px 18px",
              borderRadius: 10,
              background: alpha(AMBER, 0.14 * flip),
              color: isStale ? AMBER : C.mute,
              fontSize: 26,
            }}
          >
            {isStale ? `● ${cut.status[1]}` : `✓ ${cut.status[0]}`}
          </div>
        </div>
        <div style={at(50, 420, { ...ONE_LINE, right: 50, display: "flex", alignItems: "center", gap: 24 })}>
          <div
            style={{
              position: "relative",
              padding: `24px ${cut.main.side}px`,
              borderRadius: 16,
              background: C.lime,
              color: C.bg,
              fontSize: cut.main.size,
              fontWeight: 900,
              boxShadow: `0 0 ${20 + 50 * pulse}px ${alpha(C.lime, 0.3 + 0.4 * pulse)}`,
              scale: String(1 + 0.06 * pulse),
            }}
          >
            <span style={{ position: isStale ? "absolute" : "static", opacity: 1 - flip }}>{first}</span>
            {isStale && (
              <span style={{ display: "inline-block", opacity: flip, transform: `translateY(${16 * (1 - flip)}px)` }}>
                {again}
              </span>
            )}
          </div>
          <div
            style={{
              padding: `24px ${cut.other.side}px`,
              border: `2px solid ${C.line}`,
              borderRadius: 16,
              color: isStale ? C.mute : C.ink,
              fontSize: cut.other.size,
            }}
          >
            {cut.download[isStale ? 1 : 0]}
          </div>
        </div>
        <div
          style={at(50, 560, {
            right: 50,
            color: C.mute,
            fontSize: 28,
            lineHeight: 1.6,
            opacity: outExpo(hit(b, 2.6, 0.5)),
          })}
        >
          {cut.note}
        </div>
      </div>
    </div>
  )
}

/**
 * Shows the pillars one after another, then the brand, then the credit. `fade` comes from the
 * scene, which uses the same value for the dark cover laid on top.
 */
function Recap({ props, C, b, cut, fade }: ViewProps & { fade: number }) {
  const given = props.params.pillars
  // An array in the params replaces the cut's list, even when it is empty. Three is the limit
  // because the columns are placed around x 960 as left, middle and right. The cast checks
  // nothing, so each entry has to be an object.
  const pillars = (Array.isArray(given) ? given : cut.pillars).slice(0, 3) as Pillar[]
  const [brand, credit] = [outExpo(hit(b, 10.8, 0.6)), outExpo(hit(b, 11.8, 0.6))]
  // An empty credit leaves the line out altogether.
  const line = txt(props, "credit")
  return (
    <div style={{ ...STAGE, ...ONE_LINE, opacity: 1 - fade }}>
      {pillars.map(({ title, sub }, i) => {
        // The pillars land on beats 8, 9 and 10, which leaves 10.8 for the brand.
        const start = 8 + i
        const e = outExpo(hit(b, start, 0.45))
        // A flash that is 1 on landing and tints the title for about 0.3 beats, until it falls to
        // 0.3. Before the landing the exponent would be positive and the value far above 1, hence
        // the zero.
        const glow = b >= start ? Math.exp(-4 * (b - start)) : 0
        // The index serves as key because titles may be missing or repeated.
        return (
          <div
            key={i}
            style={at(960 + (i - 1) * cut.column.step - cut.column.width / 2, 420, {
              width: cut.column.width,
              display: "flex",
              flexDirection: "column",
              alignItems: "center",
              opacity: e,
              transform: `translateY(-50%) scale(${lerp(1.5, 1, e)})`,
            })}
          >
            <div
              style={{
                width: 14,
                height: 14,
                borderRadius: 7,
                background: C.lime,
                boxShadow: `0 0 ${20 + 40 * glow}px ${C.lime}`,
              }}
            />
            <div
              style={{
                marginTop: 30,
                color: glow > 0.3 ? mix(C.ink, C.lime, glow) : C.ink,
                fontSize: cut.title.size,
                fontWeight: 900,
                letterSpacing: cut.title.spacing,
              }}
            >
              {title}
            </div>
            <div
              style={{ marginTop: 20, color: C.mute, fontSize: cut.sub, opacity: outExpo(hit(b, start + 0.4, 0.5)) }}
            >
              {sub}
            </div>
          </div>
        )
      })}
      <div
        style={at(0, 700 + 20 * (1 - brand), {
          width: 1920,
          display: "flex",
          alignItems: "center",
          justifyContent: "center",
          gap: 22,
          fontSize: 60,
          fontWeight: 800,
          letterSpacing: 2,
          opacity: brand,
        })}
      >
        <Mark h={64} ink={C.ink} lime={C.lime} />
        {cut.brand}
      </div>
      {line && (
        <div
          style={at(0, 890 + 12 * (1 - credit), {
            width: 1920,
            color: C.mute,
            fontSize: 28,
            letterSpacing: cut.credit,
            textAlign: "center",
            opacity: credit,
          })}
        >
          {line}
        </div>
      )}
    </div>
  )
}

/**
 * Hands over from the dialog to the recap. Both are mounted between beats 7.8 and 8.2, yet they
 * don't show through each other: the dialog's opacity reaches 0 at beat 8, where the first pillar
 * starts from 0.
 */
export function DeliverScene({ props, cut }: { props: SceneInput; cut: DeliverCut }) {
  const b = beatOf(props)
  const C = kit(props)
  // A glow behind the picture that jumps up on each beat and dies away, until beat 15. The double
  // remainder covers a scene that starts slightly before its bar line: b = -0.01 becomes 0.99, the
  // faint end of a beat, where a plain remainder would give a full flash.
  const kick = b < 15 ? Math.exp(-7 * (((b % 1) + 1) % 1)) : 0
  // Over beats 15 to 16 this both lowers the recap's opacity and raises that of the dark gradient
  // above it.
  const fade = inOut(hit(b, 15, 1))
  return (
    <Stage props={props} C={C}>
      <div
        style={{
          ...STAGE,
          background: `radial-gradient(circle at 50% 52%, ${alpha(C.lime, 0.05 + 0.08 * kick)}, transparent 62%)`,
        }}
      />
      {b < 8.2 && <ExportView props={props} C={C} b={b} cut={cut} />}
      {b >= 7.8 && <Recap props={props} C={C} b={b} cut={cut} fade={fade} />}
      <div
        style={{ ...STAGE, background: "radial-gradient(ellipse at 50% 45%, #121A1B, #0A0D0E 70%)", opacity: fade }}
      />
    </Stage>
  )
}
