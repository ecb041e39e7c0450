// One word of a finished work is changed at the very second where it is seen.
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"
import {
  alpha,
  at,
  beatOf,
  Corner,
  hit,
  type Kit,
  kit,
  lerp,
  MONO,
  ONE_LINE,
  outExpo,
  STAGE,
  Stage,
  txt,
} from "./kit.tsx"
import { dayOf, dayX, PlanFilm, type Week } from "./plan.tsx"

export type EditCut = {
  /**
   * The same week goes to the player, to the search for the changed day and to the pointer's
   * target, so all of them agree on one tile.
   */
  week: Week
  scene: string
  /**
   * `scene`, `line` and `file` head the three cells under the player and are their React keys, so
   * they must differ from one another.
   */
  line: string
  file: string
  edit: string
  field: string
  unsaved: string
  save: string
  saving: string
}

/**
 * The height is the width times 9/16. The right edge at 1270 leaves a gap of 40 before the panel.
 */
const PLAYER = { x: 110, y: 150, w: 1160, h: 652.5 }
/**
 * The panel ends at y 970, level with the cells under the player (836 + 134), and at x 1810, which
 * mirrors the left margin of 110.
 */
const PANEL = { x: 1310, y: 150, w: 500, h: 820 }
/**
 * The beat of the click, shared by the save button and the pointer. The slow zoom in `EditScene`
 * starts on a 12 of its own and has to be moved along with it.
 */
const PRESS = 12
/** Until the editor comes, the work has the stage to itself: so far to the right, and then it makes room. */
const ALONE = 270

/** What the field holds: the old day is selected, then the new one is typed over it. */
function fieldAt(b: number, before: string, after: string, week: Week) {
  // `dayOf` gives -1 for a text with no weekday. That index finds nothing in the list, so the word
  // becomes an empty string instead of failing.
  const [from, to] = [before, after].map(text => week.days[dayOf(text, week)]?.full ?? "")
  // The marker is part of the search so that the same character elsewhere isn't taken for the day.
  // With marker 周 and day 三, "三天后周三" gives 3 + 1 = 4, not 0. Without a day, the new word goes at
  // the end of the sentence.
  const start = from ? before.indexOf(week.marker + from) + week.marker.length : before.length
  // Typing is spread over 1.5 beats whatever the word's length, and the first letter appears at
  // once on beat 8.5. "Wednesday" has nine letters, so one comes every 1/6 beat and the last at
  // about 9.83. Spreading the string keeps characters outside the basic plane whole. The inner
  // maximum prevents a division by zero for an empty word, the outer one a negative count, which
  // would cut from the end.
  const typed = [...to].slice(0, Math.max(0, Math.floor((b - 8.5) / (1.5 / Math.max(1, [...to].length))) + 1)).join("")
  const [head, tail] = [before.slice(0, start), before.slice(start + from.length)]
  if (b < 8.5) return { head, word: from, tail, isSelected: b >= 7.5 }
  // When the word is complete, the whole new sentence takes over. Any other difference between the
  // two sentences therefore appears at this moment, and the caret moves to the end.
  return typed === to
    ? { head: after, word: "", tail: "", isSelected: false }
    : { head, word: typed, tail, isSelected: false }
}

type MomentProps = { C: Kit; b: number; x: number; cells: [label: string, value: string, isCode: boolean][] }

/**
 * Three cells that say which moment of the work is on screen. They rise on beats 3, 4 and 5, and
 * each keeps a lime border for one beat. Their shares of the width are listed by position, so the
 * list of shares must grow with the cells.
 */
function Moment({ C, b, x, cells }: MomentProps) {
  return (
    <div style={at(x, 836, { ...ONE_LINE, display: "flex", gap: 16 })}>
      {cells.map(([label, value, isCode], i) => {
        const e = outExpo(hit(b, 3 + i, 0.6))
        const isNew = b >= 3 + i && b < 4 + i
        return (
          <div
            key={label}
            style={{
              boxSizing: "border-box",
              flex: [0.9, 1.5, 1.2][i],
              width: 376,
              height: 134,
              padding: "20px 24px",
              border: `2px solid ${isNew ? alpha(C.lime, 0.7) : C.line}`,
              borderRadius: 16,
              overflow: "hidden",
              background: C.panel,
              opacity: e,
              transform: `translateY(${30 * (1 - e)}px)`,
            }}
          >
            <div style={{ color: C.mute, fontSize: 28 }}>{label}</div>
            <div
              style={{
                marginTop: 10,
                color: isCode ? C.lime : C.ink,
                fontFamily: isCode ? MONO : undefined,
                fontSize: isCode ? 28 : 32,
                fontWeight: 700,
              }}
            >
              {value}
            </div>
          </div>
        )
      })}
    </div>
  )
}

type EditorProps = { props: SceneInput; C: Kit; b: number; cut: EditCut; children?: ReactNode }

/**
 * The edit panel's course by beat: it slides in at 6, the field gets focus at 7, the old day is
 * selected at 7.5, typing starts at 8.5, the unsaved note shows at 10 and the button is pressed at
 * `PRESS`. `Pointer` follows its own table of beats, so a shift here needs one there.
 */
function Editor({ props, C, b, cut }: EditorProps) {
  const e = outExpo(hit(b, 6, 0.8))
  const { head, word, tail, isSelected } = fieldAt(b, txt(props, "before"), txt(props, "after"), cut.week)
  // Typing is finished before beat 10 for a word of any length, so the note and the lit button
  // never precede the full text.
  const isChanged = b >= 10
  // Dips to 0.94 at the click and springs back within about a beat. Before the click the
  // exponential would grow instead of decay, so the scale is held at 1.
  const press = b >= PRESS ? 1 - 0.06 * Math.exp(-5 * (b - PRESS)) : 1
  // Ends at beat 14.8, just before the scene freezes at 15, so the bar is seen full. At 13.4 it is
  // 0.5 and half of the lime layer is uncovered.
  const progress = hit(b, PRESS, 2.8)
  // Blinks twice a beat, lit for a little over half of each period, and is hidden while a word is
  // selected. The off state is transparent rather than removed, so the text around it doesn't
  // jump.
  const isCaretOn = b >= 7 && b < 11 && !isSelected && (b * 2) % 1 < 0.55
  const caret = (
    <span
      style={{
        display: "inline-block",
        width: 3,
        height: 46,
        marginBottom: -8,
        background: isCaretOn ? C.lime : "transparent",
      }}
    />
  )
  const label: CSSProperties = { color: C.mute, fontSize: 28 }
  // Shared by the label's two copies while saving: a light one below and a dark one on lime above,
  // clipped to the progress. They must coincide exactly for the letters to change colour at the
  // edge. The line height equals the button's height of 92 and centres the text.
  const button: CSSProperties = {
    position: "absolute",
    inset: 0,
    fontSize: 38,
    fontWeight: 900,
    lineHeight: "92px",
    textAlign: "center",
  }
  return (
    <div
      style={at(PANEL.x, PANEL.y, {
        boxSizing: "border-box",
        width: PANEL.w,
        height: PANEL.h,
        padding: "30px 32px",
        border: `2px solid ${C.line}`,
        borderRadius: 20,
        background: C.panel,
        opacity: e,
        transform: `translateX(${120 * (1 - e)}px)`,
      })}
    >
      <div style={{ fontSize: 36, fontWeight: 800 }}>{cut.edit}</div>
      <div style={{ ...label, marginTop: 26 }}>
        {cut.scene} · {txt(props, "sceneTitle")}
      </div>
      <div style={{ height: 2, margin: "26px 0", background: C.line }} />
      <div style={label}>{cut.field}</div>
      <div
        style={{
          minHeight: 190,
          marginTop: 14,
          padding: "20px 22px",
          border: `2px solid ${b >= 7 && b < 11 ? C.ink : C.line}`,
          borderRadius: 12,
          background: C.bg,
          fontSize: 46,
          fontWeight: 700,
          lineHeight: 1.5,
        }}
      >
        {head}
        {word && (
          <span style={isSelected ? { background: C.lime, color: C.bg } : { color: b >= 8.5 ? C.lime : undefined }}>
            {word}
          </span>
        )}
        {caret}
        {tail}
      </div>
      <div style={{ position: "absolute", left: 32, right: 32, bottom: 34 }}>
        <div
          style={{
            display: "flex",
            alignItems: "center",
            gap: 14,
            color: "#E8B860",
            fontSize: 28,
            opacity: isChanged ? outExpo(hit(b, 10, 0.4)) : 0,
          }}
        >
          <span style={{ width: 12, height: 12, borderRadius: 6, background: "#E8B860" }} />
          {cut.unsaved}
        </div>
        <div
          style={{
            position: "relative",
            height: 92,
            marginTop: 20,
            borderRadius: 16,
            overflow: "hidden",
            background: b >= PRESS ? alpha(C.lime, 0.35) : isChanged ? C.lime : C.panel2,
            boxShadow: b >= PRESS ? `0 0 ${30 + 50 * progress}px ${alpha(C.lime, 0.45)}` : undefined,
            scale: String(press),
          }}
        >
          {b < PRESS ? (
            <div style={{ ...button, color: isChanged ? C.bg : C.mute }}>{cut.save}</div>
          ) : (
            <>
              <div style={{ ...button, color: C.ink }}>{cut.saving}</div>
              <div
                style={{
                  ...button,
                  background: C.lime,
                  color: C.bg,
                  clipPath: `inset(0 ${100 - 100 * progress}% 0 0)`,
                }}
              >
                {cut.saving}
              </div>
            </>
          )}
        </div>
      </div>
    </div>
  )
}

/** The pointer goes where something is about to happen. */
function Pointer({ C, b, word }: { C: Kit; b: number; word: number }) {
  // Stops as beat, x and y on the stage, in rising order of beats. Two neighbours with the same
  // place make a rest, as from 2 to 5.8 on the weekday. The last place lies on the save button,
  // and its beat of 20 is beyond the scene's limit of 15, so a next stop is always found.
  const way = [
    [1, 1700, 1000],
    [2, word, 450],
    [5.8, word, 450],
    [7, 1700, 600],
    [10.4, 1700, 600],
    [11.6, 1580, 905],
    [20, 1580, 905],
  ]
  // The first stop still ahead. At b = 6 that is index 3, so the pointer is on its way from the
  // weekday to the field. Before beat 1 the index would be 0 with no stop before it, hence the
  // minimum of 1.
  const next = Math.max(
    1,
    way.findIndex(([beat]) => b < beat),
  )
  const [[a, x0, y0], [z, x1, y1]] = [way[next - 1], way[next]]
  // Before the first stop this is negative, which `outExpo` clamps to 0, so the pointer waits at
  // its starting place.
  const p = outExpo((b - a) / (z - a))
  const press = b >= PRESS ? 1 - 0.14 * Math.exp(-6 * (b - PRESS)) : 1
  return (
    <svg
      width={40}
      height={50}
      style={at(lerp(x0, x1, p), lerp(y0, y1, p), {
        overflow: "visible",
        opacity: hit(b, 1, 0.4),
        scale: String(press),
        transformOrigin: "0 0",
      })}
    >
      <path
        d="M0 0V38L10 29L17 45L24 42L17 26H30Z"
        fill={C.ink}
        stroke={C.bg}
        strokeWidth={2.5}
        strokeLinejoin="round"
      />
    </svg>
  )
}

export function EditScene({ props, cut }: { props: SceneInput; cut: EditCut }) {
  // The picture holds still on the last beat, where the music does.
  const b = Math.min(15, beatOf(props))
  const C = kit(props)
  const before = txt(props, "before")
  const found = outExpo(hit(b, 2, 0.7))
  // Extra margin around the tile: the frame starts 40 pixels wider on each side and closes in to a
  // fixed 14.
  const ring = 40 * (1 - found)
  // The tile of the day that will change.
  const day = Math.max(0, dayOf(before, cut.week))
  // Turns the film's own 1600 wide coordinates into stage pixels, here 0.725. The ring and the
  // pointer's target both depend on it.
  const scale = PLAYER.w / 1600
  // Shifts the player and the cells together, from 270 down to 0 between beats 5.8 and 6.6. The
  // pointer's target uses the full `ALONE` instead, because it rests on the word only until 5.8,
  // while the player is still in that place.
  const aside = ALONE * (1 - outExpo(hit(b, 5.8, 0.8)))
  const zoom = 1 + 0.015 * hit(b, 12, 3)
  return (
    <Stage props={props} C={C}>
      <div style={{ ...STAGE, transform: `scale(${zoom})`, transformOrigin: "1560px 880px" }}>
        <Corner C={C} y={80} opacity={outExpo(hit(b, 0, 0.5))}>
          {txt(props, "label")}
        </Corner>
        <div
          style={at(PLAYER.x + aside, PLAYER.y, {
            boxSizing: "border-box",
            width: PLAYER.w,
            height: PLAYER.h,
            border: `2px solid ${C.line}`,
            borderRadius: 18,
            overflow: "hidden",
            opacity: outExpo(hit(b, 0, 0.6)),
          })}
        >
          <PlanFilm
            text={before}
            t={6.4}
            accent="#8FB7C9"
            font={props.fonts.text}
            title={txt(props, "sceneTitle")}
            week={cut.week}
          />
          <div
            style={{
              position: "absolute",
              right: 24,
              top: 22,
              padding: "8px 18px",
              borderRadius: 10,
              background: "rgba(0,0,0,.6)",
              fontFamily: MONO,
              fontSize: 30,
            }}
          >
            ❚❚ 0:23.4
          </div>
          <div
            style={at((150 + 262 * day) * scale - 14 - ring, 520 * scale - 14 - ring, {
              width: 232 * scale + 28 + 2 * ring,
              height: 250 * scale + 28 + 2 * ring,
              boxSizing: "border-box",
              border: `5px solid ${C.lime}`,
              borderRadius: 24,
              opacity: found,
            })}
          />
        </div>
        <Moment
          C={C}
          b={b}
          x={PLAYER.x + aside}
          cells={[
            [cut.scene, txt(props, "sceneTitle"), false],
            [cut.line, before, false],
            [cut.file, txt(props, "file"), true],
          ]}
        />
        <Editor props={props} C={C} b={b} cut={cut} />
        <Pointer C={C} b={b} word={PLAYER.x + ALONE + dayX(before, cut.week) * scale} />
      </div>
    </Stage>
  )
}
