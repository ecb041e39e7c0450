// Workflow: three steps complete on the bar lines beside the minutes that they make, and a button sends them.

export const meta = {
  title: "四 · 三步理清",
  description: "纪要窗口里一条条写出结论和待办，左边三步依次打勾，右边的按钮在小节线上按下。",
  params: {
    headlineA: { label: "标题前", type: "text", default: "听澜", maxLength: 8, locales: { en: { label: "Headline" } } },
    headlineAccent: {
      label: "标题重点",
      type: "text",
      default: "三步理清",
      maxLength: 6,
      locales: { en: { label: "Accent words" } },
    },
    headlineB: {
      label: "标题后",
      type: "text",
      default: "件件跟到底",
      maxLength: 8,
      locales: { en: { label: "After the accent" } },
    },
    sectionLabels: {
      label: "两栏标题",
      type: "list",
      default: ["结论", "待办"],
      min: 2,
      max: 2,
      maxLength: 6,
      locales: { en: { label: "Two sections" } },
    },
    syncState: {
      label: "同步前后",
      type: "list",
      default: ["同步中…", "已同步"],
      min: 2,
      max: 2,
      maxLength: 6,
      locales: { en: { label: "Before and after syncing" } },
    },
    steps: {
      label: "三步",
      type: "list",
      default: ["整理纪要", "分派待办", "同步日历"],
      min: 3,
      max: 3,
      maxLength: 8,
      locales: { en: { label: "Three steps" } },
    },
    windowTitle: {
      label: "窗口标题",
      type: "text",
      default: "产品周会纪要 · 3 月 12 日",
      maxLength: 18,
      locales: { en: { label: "Window title" } },
    },
    decisions: {
      label: "结论",
      type: "list",
      default: ["四月一日开始内测", "包装改用纸盒"],
      maxLength: 18,
      locales: { en: { label: "Decisions" } },
    },
    todos: {
      label: "待办",
      type: "list",
      default: ["小陈：联系工厂打样", "阿月：写内测邀请", "老周：更新价格表"],
      maxLength: 16,
      help: "写成“负责人：事情”",
      locales: { en: { label: "To-dos", help: "Written as “owner: task”" } },
    },
    nextMeeting: {
      label: "下次会议",
      type: "text",
      default: "下次周会：3 月 19 日周四 10:00",
      maxLength: 26,
      locales: { en: { label: "Next meeting" } },
    },
    button: { label: "按钮", type: "text", default: "确认发送", maxLength: 8, locales: { en: { label: "Button" } } },
    done: {
      label: "按下之后",
      type: "text",
      default: "已发送",
      maxLength: 8,
      locales: { en: { label: "After the press" } },
    },
  },
}

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * The kit is repeated in the problem scene, so a tempo changed only here would put the two scenes
 * on different beats.
 */
const BPM = 124
const BEAT = 60 / BPM
const BAR = 4 * BEAT
const W = 1920
const H = 1080

/** The scene's second and length, and how many beats of the whole film have passed. */
function clock({ params, frame, fps, durationInFrames }: SceneInput) {
  // f0 shifts the count by whole frames: f0 = 240 and frame 60 at 30 fps make 10 s, or about 20.67
  // beats. Text that is not a number falls back to 0 instead of spreading NaN.
  const beat = ((Number(params.f0) || 0) + frame) / fps / BEAT
  return { t: frame / fps, dur: durationInFrames / fps, beat }
}

// Easings

type Ease = (p: number) => number
/**
 * Most of the way is covered early: p = 0.5 already gives 1 - 0.125 = 0.875. The ticks and the
 * progress of the sent button use it.
 */
const p2o: Ease = p => 1 - (1 - p) ** 3
const p3o: Ease = p => 1 - (1 - p) ** 4
/** Overshoots before it settles. */
const backO =
  (s = 1.7): Ease =>
  p =>
    1 + (s + 1) * (p - 1) ** 3 + s * (p - 1) ** 2

/**
 * The differences passed in are negative before an animation starts, and this holds them at 0 so
 * that nothing shows early. NaN is not caught and would reach the style.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))

// Params

function defaultOf(key: string): unknown {
  // Reads the defaults from meta, so a default text is written once and serves both the
  // declaration and the drawing.
  const declared: Record<string, { default?: unknown }> = meta.params
  return declared[key]?.default
}

function txt({ params }: SceneInput, key: string): string {
  const value = params[key]
  // The final fallback matters for a key that meta does not declare: the result is an empty text,
  // not the word "undefined".
  return typeof value === "string" ? value : String(defaultOf(key) ?? "")
}

function list({ params }: SceneInput, key: string): string[] {
  const value = params[key]
  // A missing, empty or non-array value gives the default list. A shorter list is accepted as it
  // is, so the steps and labels may be fewer than declared.
  const items = Array.isArray(value) && value.length ? value : defaultOf(key)
  return Array.isArray(items) ? items.map(String) : []
}

/** In font sizes; the first class that matches holds. */
const WIDTHS: [RegExp, number][] = [
  [/[\u3000-\u9fff\uff00-\uffef]/, 1],
  [/ /, 0.28],
  [/[mwMW]/, 0.84],
  [/[A-Z0-9]/, 0.64],
  [/[il.,'’:;!|·]/, 0.28],
]

/** Estimated, never measured: the layout is the same on every machine. */
function textWidth(text: string, size: number, spacing = 0): number {
  // The patterns have no g flag, so test keeps no position between calls and one regex can serve
  // each character in turn.
  const factor = (character: string) => WIDTHS.find(([members]) => members.test(character))?.[1] ?? 0.54
  // Spacing is added after the last character too. "Wi 1" at size 50 gives 42 + 14 + 14 + 32 =
  // 102. An empty text gives 0, which fitted raises to 1 before it divides.
  return [...text].reduce((width, character) => width + spacing + size * factor(character), 0)
}

/** The size at which a line has room. */
const fitted = (text: string, size: number, width: number, spacing = 0) =>
  Math.min(size, (size * width) / Math.max(1, textWidth(text, size, spacing)))

// Colours and pieces

function palette({ theme }: SceneInput) {
  const themed = (color: string | undefined, fallback: string) =>
    color && /^#[0-9a-f]{6}$/i.test(color) ? color : fallback
  // Only the first four colours follow the theme. The states of the steps and the button use fixed
  // ones, so done stays green under any theme, while idle steps take the themed muted colour.
  return {
    bg: themed(theme?.background, "#070A14"),
    ink: themed(theme?.text, "#F8FAFC"),
    mute: themed(theme?.muted, "#94A3B8"),
    accent: themed(theme?.accent, "#18D9E8"),
    green: "#22C55E",
    lime: "#7BEA5A",
    purple: "#A78BFA",
    violet: "#7C3AED",
    gold: "#EDCB50",
    red: "#EF4444",
  }
}

/**
 * Derived from the function, so a colour added there is known to the components that take C
 * without a second edit.
 */
type Palette = ReturnType<typeof palette>

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: W, height: H }

/** A box of 1920 × 1080, scaled into the middle of the frame. */
function Stage({ props, background, children }: { props: SceneInput; background?: string; children: ReactNode }) {
  const { width, height, fonts } = props
  const { bg, ink } = palette(props)
  // A tall frame of 1080 × 1920 gives k = 0.5625 from the width, and the box starts (1920 - 607.5)
  // / 2 = 656.25 from the top. The origin at 0 0 makes left and top the corner of the scaled box.
  const k = Math.min(width / W, height / H)
  return (
    <div
      style={{
        position: "absolute",
        left: 0,
        top: 0,
        width,
        height,
        overflow: "hidden",
        background: background ?? bg,
        color: ink,
        fontFamily: fonts.text,
        WebkitFontSmoothing: "antialiased",
      }}
    >
      <div
        style={{
          ...FULL,
          left: (width - W * k) / 2,
          top: (height - H * k) / 2,
          transform: `scale(${k})`,
          transformOrigin: "0 0",
        }}
      >
        {children}
      </div>
    </div>
  )
}

type BackdropProps = { C: Palette; glowA?: string; glowB?: string; x?: number; y?: number }

function Backdrop({ C, glowA = C.violet, glowB = C.accent, x = 0, y = 0 }: BackdropProps) {
  const glows = [
    `radial-gradient(ellipse at 28% 30%, ${glowA}40, transparent 58%)`,
    `radial-gradient(ellipse at 74% 72%, ${glowB}2e, transparent 60%)`,
  ]
  // Opaque, unlike the glows above it, so it must remain the last layer in the list or it would
  // hide them.
  const ground = `linear-gradient(135deg, #0a1330, ${C.bg} 55%, #1a0b22)`
  return (
    <div
      style={{ position: "absolute", inset: -40, translate: `${x}px ${y}px`, background: `${glows.join()}, ${ground}` }}
    />
  )
}

function Vignette() {
  // Must be drawn after the pieces that it darkens, as it has no z-index and relies on the order
  // of siblings.
  return <div style={{ ...FULL, background: "radial-gradient(ellipse at center, transparent 48%, rgba(0,0,0,.55))" }} />
}

/**
 * With border-box, padding and border count inside a given size, so the minutes window stays
 * exactly 940 × 620.
 */
const glass = (radius = 28): CSSProperties => ({
  boxSizing: "border-box",
  borderRadius: radius,
  background: "linear-gradient(160deg, rgba(255,255,255,.1), rgba(255,255,255,.035))",
  border: "1px solid rgba(255,255,255,.12)",
  boxShadow: "0 30px 80px rgba(0,0,0,.45), inset 0 1px 0 rgba(255,255,255,.08)",
})

/** Line art on a grid of 24 by 24. */
const ICON: Record<string, string> = {
  clock: "M3 12a9 9 0 1 0 18 0a9 9 0 1 0-18 0M12 7v5l3.5 2",
  mic: "M9 6a3 3 0 0 1 6 0v5a3 3 0 0 1-6 0ZM5.5 11a6.5 6.5 0 0 0 13 0M12 17.5V21M8.5 21h7",
  doc: "M6 3h8l4 4v14H6ZM14 3v4h4M9 12h6M9 16h6",
  check: "M4 6.5h2M4 12h2M4 17.5h2M10 6.5h10M10 12h10M10 17.5h10",
  chat: "M4 5h16v11H11l-4.5 4v-4H4Z",
  calendar: "M4 6h16v14H4ZM4 10.5h16M8.5 3.5v4M15.5 3.5v4",
  bell: "M6 16.5V11a6 6 0 0 1 12 0v5.5l1.5 1.5h-15ZM10 20.5a2 2 0 0 0 4 0",
  mail: "M3.5 5.5h17v13h-17ZM3.5 7l8.5 6 8.5-6",
  link: "M10 14a4 4 0 0 0 5.7 0l3-3A4 4 0 0 0 13 5.3l-1.2 1.2M14 10a4 4 0 0 0-5.7 0l-3 3A4 4 0 0 0 11 18.7l1.2-1.2",
  users:
    "M9 4.5a3.5 3.5 0 1 0 0 7a3.5 3.5 0 0 0 0-7M2.5 20c.4-4 3-6 6.5-6s6.1 2 6.5 6M15.5 4.8a3.5 3.5 0 0 1 0 6.4M18 14.6c2 .9 3.2 2.7 3.5 5.4",
  folder: "M3.5 5.5h6l2 2.5h9v11h-17Z",
  spark: "M12 3v5M12 16v5M3 12h5M16 12h5M5.6 5.6l3.6 3.6M14.8 14.8l3.6 3.6M5.6 18.4l3.6-3.6M14.8 9.2l3.6-3.6",
}

type IconProps = { name: string; size: number; color: string; stroke?: number; style?: CSSProperties }

function Icon({ name, size, color, stroke = 1.8, style }: IconProps) {
  const path = Object.hasOwn(ICON, name) ? ICON[name] : ICON.spark
  // The stroke is measured on the 24-unit grid and scales with the icon: 1.8 at size 30 is drawn
  // 2.25 units thick.
  return (
    <svg viewBox="0 0 24 24" width={size} height={size} style={{ display: "block", flex: "none", ...style }}>
      <path d={path} fill="none" stroke={color} strokeWidth={stroke} strokeLinecap="round" strokeLinejoin="round" />
    </svg>
  )
}
// end of kit

const SENT_AT = 3 * BAR + 0.2
/**
 * Must stay in ascending order, as stepState reads the entry before a step as its start. The times
 * are about 1.94, 3.87 and 6.01 s; the last shares SENT_AT with the sync label and the button, so
 * that the three change together.
 */
const DONE_AT = [BAR, 2 * BAR, SENT_AT]

/**
 * One step is active at a time until the last is done: at 2.5 s the states are done, active and
 * idle. The index must have an entry in DONE_AT, which Steps ensures by cutting the list to three.
 */
function stepState(i: number, t: number): "done" | "active" | "idle" {
  if (t >= DONE_AT[i]) return "done"
  // The test for the first step is needed because DONE_AT[-1] is undefined and no comparison with
  // it holds, which would leave that step idle until it was done.
  return i === 0 || t >= DONE_AT[i - 1] ? "active" : "idle"
}

/** "owner：task" or "owner: task"; anything else is all task. */
function parted(todo: string): { owner?: string; task: string } {
  // The lazy group stops at the first separator, so later colons stay in the task. A plain colon
  // counts only with white space after it, which keeps "10:30 call" whole. "小陈：联系工厂打样" gives the
  // owner "小陈" and the task "联系工厂打样".
  const parts = todo.match(/^(.+?)(?:：|:\s)(.*)$/s)
  return parts ? { owner: parts[1], task: parts[2] } : { task: todo }
}

function Steps({ props, C, t }: { props: SceneInput; C: Palette; t: number }) {
  // Extra labels are dropped because there are three completion times; a shorter list simply shows
  // fewer steps.
  return list(props, "steps")
    .slice(0, 3)
    .map((label, i) => {
      const state = stepState(i, t)
      // Steps enter half a beat apart, at about 0.48, 0.73 and 0.97 s. The overshoot carries each
      // about 4 units past its place before it settles, while the opacity is clamped.
      const e = backO(1.4)(clamp01((t - BEAT * (1 + 0.5 * i)) / 0.5))
      // The lookup has an entry for each result of stepState, so a new state needs a colour here
      // as well.
      const ring = { done: C.green, active: C.purple, idle: C.mute }[state]
      // The blur pulses between 10 and 30 units, roughly once a second, and only on the step in
      // progress.
      const glow = state === "active" ? `0 0 ${20 + 10 * Math.sin(6 * t)}px ${C.purple}` : undefined
      return (
        <div
          key={i}
          style={{
            display: "flex",
            alignItems: "center",
            gap: 18,
            marginBottom: 34,
            opacity: clamp01(e),
            transform: `translateX(${-60 * (1 - e)}px)`,
          }}
        >
          <span
            style={{
              flex: "none",
              width: 50,
              height: 50,
              boxSizing: "border-box",
              border: `3px solid ${ring}`,
              borderRadius: 25,
              background: state === "done" ? C.green : undefined,
              boxShadow: glow,
              display: "flex",
              alignItems: "center",
              justifyContent: "center",
              color: state === "done" ? "#052E16" : ring,
              fontSize: 26,
              fontWeight: 800,
            }}
          >
            {state === "done" ? "✓" : i + 1}
          </span>
          <span
            style={{
              fontSize: fitted(label, 34, 250),
              fontWeight: 700,
              whiteSpace: "pre",
              color: state === "idle" ? C.mute : C.ink,
            }}
          >
            {label}
          </span>
        </div>
      )
    })
}

/**
 * The two progress values are separate: shown fades the row in, and k, which starts later, ticks
 * it off and slides the owner's tag in from the right.
 */
function Todo({ todo, C, shown, k }: { todo: string; C: Palette; shown: number; k: number }) {
  // Without a separator owner is undefined and no tag is drawn, so the text then fills the row
  // alone.
  const { owner, task } = parted(todo)
  // The path counts as 1 long, so a dash offset of 1 - k uncovers the fraction k of the tick. Its
  // opacity is 0 until k starts, since the round cap could otherwise leave a dot in an empty box.
  return (
    <div style={{ display: "flex", alignItems: "center", gap: 16, height: 56, fontSize: 34, opacity: shown }}>
      <span
        style={{
          flex: "none",
          width: 30,
          height: 30,
          boxSizing: "border-box",
          borderRadius: 8,
          border: `2px solid ${k > 0 ? C.green : "rgba(255,255,255,.3)"}`,
          background: k > 0 ? `${C.green}33` : undefined,
        }}
      >
        <svg viewBox="0 0 26 26" width={26} height={26} style={{ display: "block" }}>
          <path
            d="M6 13.5l5 5 9-11"
            fill="none"
            stroke={C.green}
            strokeWidth="3.4"
            strokeLinecap="round"
            strokeLinejoin="round"
            pathLength={1}
            strokeDasharray="1 2"
            strokeDashoffset={1 - k}
            opacity={k > 0 ? 1 : 0}
          />
        </svg>
      </span>
      <span style={{ whiteSpace: "pre" }}>{task}</span>
      {owner && (
        <span
          style={{
            marginLeft: "auto",
            padding: "4px 16px",
            borderRadius: 20,
            background: `${C.purple}2e`,
            color: C.purple,
            fontSize: 28,
            fontWeight: 700,
            opacity: k,
            transform: `translateX(${30 * (1 - k)}px)`,
          }}
        >
          @{owner}
        </span>
      )}
    </div>
  )
}

export default function Workflow(props: SceneInput) {
  // Times count from the start of the scene and do not adapt to its length. The last change, the
  // green button, settles 0.35 s after SENT_AT, so the scene needs about 6.4 s to show it.
  const { t } = clock(props)
  const C = palette(props)
  // Runs from 0.1 to 0.65 s, lowering the headline from 10 to its place at 70 while it fades in.
  const headline = p3o(clamp01((t - 0.1) / 0.55))
  // The keys must stand in the order of the names on the left, since they are matched by position.
  const [before, accent, after] = ["headlineA", "headlineAccent", "headlineB"].map(key => txt(props, key))
  // Starts on the first beat and scales the window from 0.8, passing full size by about 1 percent
  // before it settles. The decisions fade in on their own clock from 0.7 s, while the window is
  // still growing.
  const windowIn = backO(1.2)(clamp01((t - BEAT) / 0.6))
  // The line about the next meeting follows 0.1 s after the second bar ends, together with the
  // first ticks and the start of the third step.
  const meeting = p2o(clamp01((t - 2 * BAR - 0.1) / 0.4))
  // Uses the same moment as the third step, so the calendar icon and the sync label turn green
  // when its tick appears.
  const isSynced = t >= SENT_AT
  // Position decides the meaning: the first text shows before SENT_AT and the second from then on.
  // With a single item the second is undefined, and React draws nothing for it.
  const [syncing, synced] = list(props, "syncState")
  const [decided, open] = list(props, "sectionLabels")
  // Starts at 2.5 bars, about 4.84 s, and takes 0.5 s, so the button has come to rest before the
  // press begins at about 5.73 s.
  const btnIn = backO(1.8)(clamp01((t - 2.5 * BAR) / 0.5))
  // The lead of 0.08 s is half of the way down, which puts the middle of that movement on the bar
  // line at about 5.81 s.
  const pressAt = 3 * BAR - 0.08
  // Two ramps make one pulse: the first rises over 0.16 s, and the second takes it back over the
  // next 0.14 s. Halfway through the release, 0.23 s after pressAt, the value is 1 - 0.5 = 0.5. At
  // its peak the button shrinks to 0.92 and its shadow drops from 18 to 6.
  const press = clamp01((t - pressAt) / 0.16) - clamp01((t - pressAt - 0.16) / 0.14)
  // Starts when the press is almost released, 0.02 s before its end. Besides driving the check
  // mark, any value above 0 switches the label, the background and the glow.
  const success = p2o(clamp01((t - SENT_AT) / 0.35))
  // The size is fitted to whichever text is showing, so a long text after the press shrinks by
  // itself and does not depend on the first one.
  const label = txt(props, success > 0 ? "done" : "button")
  const glow = success > 0 ? C.green : C.violet
  const section: CSSProperties = { color: C.accent, fontSize: 34, fontWeight: 800, lineHeight: 1.5 }
  // The three parts are measured as one line so that they share a size. The default has 11
  // full-width characters, 770 at size 70, and is not reduced. The accent's margins add 28 that
  // the estimate leaves out, which the gap between 1500 and the stage width absorbs.
  const size = fitted(`${before}${accent}${after}`, 70, 1500)
  // Later siblings lie on top, so the steps and the button are drawn over the window and the
  // vignette over them. The bar at the window's foot fills evenly with t, reaching about 50
  // percent at 3 s and 100 at SENT_AT, where the clamp holds it.
  return (
    <Stage props={props}>
      <Backdrop C={C} glowA={C.violet} glowB={C.green} />
      <div
        style={{
          position: "absolute",
          left: 0,
          top: 70 - 60 * (1 - headline),
          width: W,
          textAlign: "center",
          whiteSpace: "pre",
          fontSize: size,
          fontWeight: 800,
          opacity: headline,
        }}
      >
        {before}
        <span style={{ margin: "0 14px", color: C.purple, textShadow: `0 0 30px ${C.purple}` }}>{accent}</span>
        {after}
      </div>
      <div
        style={{
          ...glass(26),
          position: "absolute",
          left: (W - 940) / 2,
          top: 230,
          width: 940,
          height: 620,
          overflow: "hidden",
          opacity: clamp01(windowIn),
          transform: `scale(${0.8 + 0.2 * windowIn})`,
        }}
      >
        <div
          style={{
            display: "flex",
            alignItems: "center",
            gap: 12,
            height: 56,
            padding: "0 24px",
            background: "rgba(255,255,255,.06)",
          }}
        >
          {[C.red, "#F59E0B", C.green].map(color => (
            <span key={color} style={{ width: 16, height: 16, borderRadius: 8, background: color }} />
          ))}
          <span style={{ marginLeft: 12, color: C.mute, fontSize: 28, whiteSpace: "pre" }}>
            {txt(props, "windowTitle")}
          </span>
        </div>
        <div style={{ padding: "14px 40px" }}>
          <div style={section}>{decided}</div>
          {list(props, "decisions").map((decision, i) => (
            <div
              key={i}
              style={{ fontSize: 34, lineHeight: 1.5, opacity: clamp01((t - 0.7 - i * BEAT) / 0.3), whiteSpace: "pre" }}
            >
              {`·  ${decision}`}
            </div>
          ))}
          <div style={{ ...section, marginTop: 8 }}>{open}</div>
          {list(props, "todos").map((todo, i) => (
            <Todo
              key={i}
              todo={todo}
              C={C}
              shown={clamp01((t - 1.2 - (i * BEAT) / 2) / 0.3)}
              k={p2o(clamp01((t - 2 * BAR - i * BEAT) / 0.25))}
            />
          ))}
          <div
            style={{
              display: "flex",
              alignItems: "center",
              gap: 16,
              marginTop: 12,
              color: C.mute,
              fontSize: 30,
              opacity: meeting,
              transform: `translateY(${16 * (1 - meeting)}px)`,
            }}
          >
            <Icon name="calendar" size={30} color={isSynced ? C.green : C.accent} />
            <span style={{ whiteSpace: "pre" }}>{txt(props, "nextMeeting")}</span>
            <span style={{ marginLeft: "auto", color: isSynced ? C.green : C.mute, fontWeight: 700 }}>
              {isSynced ? synced : syncing}
            </span>
          </div>
        </div>
        <div
          style={{
            position: "absolute",
            left: 40,
            right: 40,
            bottom: 34,
            height: 10,
            borderRadius: 5,
            background: "rgba(255,255,255,.1)",
          }}
        >
          <div
            style={{
              width: `${100 * clamp01(t / SENT_AT)}%`,
              height: 10,
              borderRadius: 5,
              background: `linear-gradient(90deg, ${C.purple}, ${C.green})`,
            }}
          />
        </div>
      </div>
      <div
        style={{
          position: "absolute",
          left: 110,
          top: 360,
          width: 330,
          transform: "perspective(1200px) rotateY(22deg)",
          transformOrigin: "0 50%",
        }}
      >
        <Steps props={props} C={C} t={t} />
      </div>
      <div
        style={{
          position: "absolute",
          left: 1500,
          top: 470,
          transform: "perspective(1200px) rotateY(-20deg)",
          transformOrigin: "100% 50%",
        }}
      >
        <div
          style={{
            display: "flex",
            alignItems: "center",
            gap: 14,
            padding: "26px 44px",
            borderRadius: 50,
            whiteSpace: "pre",
            fontSize: fitted(label, 38, 210),
            fontWeight: 800,
            color: "#fff",
            background: success > 0 ? C.green : `linear-gradient(135deg, ${C.purple}, ${C.violet})`,
            boxShadow: `0 ${18 - 12 * press}px 50px ${glow}${press > 0 ? "55" : "88"}`,
            opacity: clamp01(btnIn),
            transform: `scale(${Math.max(0, btnIn) * (1 - 0.08 * press)})`,
          }}
        >
          {success > 0 && (
            <svg viewBox="0 0 24 24" width={38} height={38} style={{ scale: String(backO(2)(success)) }}>
              <path
                d="M5 12.5l5 5 9-11"
                fill="none"
                stroke="#fff"
                strokeWidth="3.4"
                strokeLinecap="round"
                strokeLinejoin="round"
              />
            </svg>
          )}
          {label}
        </div>
      </div>
      <Vignette />
    </Stage>
  )
}
