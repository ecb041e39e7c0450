// What the seven scenes share: the film's clock, its paper and ink, the texts of the fictional app, what happens at a cut,
// and the app's page under a moving camera. `npm run kit` copies into each module what it uses of this file.
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Emits no code, so a real `meta` has to exist in the module where these functions run; kitDefault
 * reads its `params`.
 */
declare const meta: { params: Record<string, unknown> }

export const clamp01 = (v: number) => Math.min(1, Math.max(0, v))
export const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// Time

export type Ease = (t: number) => number

/** The timing function cubic-bezier(x1, y1, x2, y2). */
export function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  // One coordinate of the curve at parameter u, with the end points fixed at 0 and 1. u is not
  // time: the caller first has to find the u whose x equals t.
  const at = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3
  return t => {
    // The ends are returned exactly, without a search, and input outside 0 to 1 is held there. In
    // between, the result may leave that range when y1 or y2 does.
    if (t <= 0 || t >= 1) return clamp01(t)
    let [low, high] = [0, 1]
    // Bisection relies on x rising with u, which holds while x1 and x2 lie in 0 to 1. Twenty
    // halvings leave an interval of about one millionth.
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      if (at(x1, x2, middle) < t) low = middle
      else high = middle
    }
    return at(y1, y2, (low + high) / 2)
  }
}

/**
 * `settle` and `fly` have a y1 above 1 and overshoot before they come to rest: settle stands at
 * 1.0625 for u = 0.5. The PURE marks let a bundler drop the calls when E is not used.
 */
export const E = {
  push: /* @__PURE__ */ bez(0.5, 0, 0.25, 1),
  roll: /* @__PURE__ */ bez(0.2, 0.7, 0.2, 1),
  settle: /* @__PURE__ */ bez(0.3, 1.5, 0.5, 1),
  fly: /* @__PURE__ */ bez(0.2, 1.2, 0.4, 1),
  word: /* @__PURE__ */ bez(0.2, 0.8, 0.2, 1),
  soft: /* @__PURE__ */ bez(0.4, 0, 0.6, 1),
  // The two halves meet at 0.5. Nothing is clamped here, unlike in bez: t = 1.5 falls back to 0.5,
  // so callers have to keep t within 0 to 1.
  inOutQuad: (t: number) => (t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2),
  outCubic: (t: number) => 1 - (1 - t) ** 3,
}

/** Through the points of a rising list, and no further than its ends. */
export function interp(value: number, points: readonly number[], results: readonly number[], ease?: Ease): number {
  // Besides holding the low end, this ensures that the index found next is at least 1, so `next -
  // 1` is a valid point.
  if (value <= points[0]) return results[0]
  const next = points.findIndex(point => value <= point)
  if (next < 0) return results[results.length - 1]
  const t = (value - points[next - 1]) / (points[next] - points[next - 1] || 1)
  return lerp(results[next - 1], results[next], ease ? ease(t) : t)
}

/** The frame of the film; `frame` is the scene's. */
export const globalFrame = ({ params, frame }: SceneInput) => (Number(params.f0) || 0) + frame

// Params

export const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * A param may be declared as a bare string, a note without a default. That yields undefined, as an
 * unknown key does, and callers supply their own empty value.
 */
export function kitDefault(key: string): unknown {
  const declared = (meta.params as Record<string, unknown>)[key]
  return isPlain(declared) ? declared.default : undefined
}

/**
 * A given string wins even when it is empty; other types fall back. The default for `fallback` is
 * worked out per call from the same key.
 */
export function str({ params }: SceneInput, key: string, fallback = String(kitDefault(key) ?? "")): string {
  return typeof params[key] === "string" ? params[key] : fallback
}

export function listOf({ params }: SceneInput, key: string): unknown[] {
  const value = Array.isArray(params[key]) ? params[key] : kitDefault(key)
  return Array.isArray(value) ? value : []
}

export const PROJECT_KEYS = ["title", "desc", "owner", "client", "field", "tags", "age"] as const
export type Project = Record<Exclude<(typeof PROJECT_KEYS)[number], "tags">, string> & { tags: string[] }

export function fieldOf(record: unknown, key: string): string {
  const value = isPlain(record) ? record[key] : undefined
  return typeof value === "string" || typeof value === "number" ? String(value) : ""
}

/** The texts of the app that the film shows. */
export function kitText(props: SceneInput) {
  // Overrides arrive as one nested object, `params.ui.logo`, while the defaults are declared under
  // flat keys such as "ui.logo". The two lookups below bridge these forms.
  const given = isPlain(props.params.ui) ? props.params.ui : {}
  const ui = (name: string) => (typeof given[name] === "string" ? given[name] : String(kitDefault(`ui.${name}`) ?? ""))
  const list = (name: string): string[] => {
    const value = Array.isArray(given[name]) ? given[name] : kitDefault(`ui.${name}`)
    return Array.isArray(value) ? value.map(String) : []
  }
  const projects = listOf(props, "projects").map(entry => {
    const texts = Object.fromEntries(PROJECT_KEYS.map(key => [key, fieldOf(entry, key)])) as Record<string, string>
    const tags = texts.tags.split("·").map(tag => tag.trim())
    return { ...texts, tags: tags.filter(Boolean) } as Project
  })
  return {
    ui,
    list,
    projects,
    logo: ui("logo"),
    brand: ui("brand"),
    nav: list("nav"),
    demo: ui("demo"),
    live: ui("live"),
    members: list("members"),
    search: ui("search"),
    filter: ui("filter"),
    all: ui("all"),
    stats: ui("stats"),
    count: (n: number) => ui("count").replace("{n}", () => String(n)),
    sections: list("sections"),
    owner: ui("owner"),
    client: ui("client"),
    questions: ui("questions"),
    experiments: ui("experiments"),
    papers: ui("papers"),
  }
}

// Colours and faces

export const HEX = /^#[0-9a-f]{6}$/i
export const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Mixes channel by channel, with t the share of b. "#f2eee6" and "#ffffff" at 0.72 give 251.36,
 * 250.24 and 248, so "#fbfaf8". padStart keeps a channel below 16 at two digits; t has to stay in
 * 0 to 1 for the same reason.
 */
export function mixHex(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((value, i) => Math.round(lerp(value, to[i], t)))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

export const rgba = (color: string, alpha: number) => `rgba(${channels(color).join()},${alpha})`

export function palette(props: SceneInput) {
  const { theme } = props
  // Only six-digit hex gets through, because mixHex and rgba cut the string at fixed places.
  // Names, short forms and missing values take the fallback.
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  const paper = themed(theme?.background, "#f2eee6")
  const ink = themed(theme?.text, "#13110f")
  const amber = themed(theme?.accent, "#955905")
  return {
    tx: kitText(props),
    paper,
    ink,
    amber,
    muted: themed(theme?.muted, "#65635f"),
    page: mixHex(paper, "#ffffff", 0.42),
    card: mixHex(paper, "#ffffff", 0.72),
    field: mixHex(paper, "#ffffff", 0.85),
    line: mixHex(paper, ink, 0.12),
    faint: mixHex(paper, ink, 0.06),
    amberSoft: mixHex(paper, amber, 0.18),
    amberLite: mixHex(amber, "#ffffff", 0.25),
  }
}

export type Pal = ReturnType<typeof palette>

export const CJK = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/
export const SANS = '"Inter", "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", system-ui, sans-serif'
export const MONO = '"JetBrains Mono", Menlo, Consolas, "DejaVu Sans Mono", "Noto Sans CJK SC", monospace'
export const SERIF = '"Source Han Serif SC", "Songti SC", "Noto Serif CJK SC", "SimSun", Georgia, serif'
export const LATIN_SERIF = 'Georgia, "Noto Serif", "Times New Roman", serif'
export const accentFont = (text: string) => (CJK.test(text) ? SERIF : LATIN_SERIF)

// The frame

export const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }

export function Stage({ props, bg, children }: { props: SceneInput; bg: string; children: ReactNode }) {
  // The smaller ratio fits the whole 1920 by 1080 frame inside the output. At 1080 by 1920 it is
  // 0.5625, the frame is 607.5 high, and `place` moves it down by 656.25; `bg` fills the rest.
  const fit = Math.min(props.width / 1920, props.height / 1080)
  const place = `translate(${(props.width - 1920 * fit) / 2}px, ${(props.height - 1080 * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: bg }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/** Warm light that swells before a cut and sinks after it. Both scenes draw their half. */
export function Flash({ g, cuts }: { g: number; cuts: readonly number[] }) {
  // For a cut at 775 the light starts at 770, peaks at 774 with 0.85 and is gone at 780. The
  // leading 0 covers an empty list, and overlapping cuts take the stronger light rather than the
  // sum.
  const opacity = Math.max(0, ...cuts.map(cut => interp(g - (cut - 5), [0, 4, 10], [0, 0.85, 0])))
  if (opacity <= 0.002) return null
  const light = "rgba(255,248,232,.98), rgba(255,240,212,.5) 55%, rgba(255,236,200,0) 80%"
  return <div style={{ ...FULL, opacity, background: `radial-gradient(ellipse at 50% 45%, ${light})` }} />
}

type CaptionProps = { P: Pal; text: string; from: number; duration: number; g: number }

export function Caption({ P, text, from, duration, g }: CaptionProps) {
  const k = g - from
  if (k < 0 || k > duration) return null
  // Eight frames in and, in the opacity below, eight frames out. The two factors are multiplied,
  // so a duration under 16 does not reach full strength: with 8, the middle frame shows 0.25.
  const fadeIn = clamp01(k / 8)
  return (
    <div
      style={{
        position: "absolute",
        left: 0,
        bottom: 72,
        width: 1920,
        display: "flex",
        alignItems: "center",
        justifyContent: "center",
        gap: 14,
        fontFamily: MONO,
        fontSize: 24,
        letterSpacing: "0.18em",
        whiteSpace: "pre",
        color: mixHex(P.muted, P.ink, 0.25),
        // The strip may lie on a page: the paper shines through around its letters.
        textShadow: Array(4).fill(`0 0 10px ${P.page}`).join(),
        opacity: fadeIn * clamp01((duration - k) / 8),
        transform: `translateY(${8 * (1 - fadeIn)}px)`,
      }}
    >
      <span style={{ width: 7, height: 7, background: P.amber }} />
      {text}
    </div>
  )
}

// The page under the camera

export type CamKey = {
  /**
   * Keys have to be listed by rising frame, on the same clock as the `f` given to camAt.
   */
  frame: number
  cx: number
  cy: number
  zoom: number
  rotX?: number
  rotY?: number
  rotZ?: number
  persp?: number
}
export type Cam = Required<Omit<CamKey, "frame">>

/** Each stretch between two keys is eased on its own. */
export function camAt(keys: readonly CamKey[], f: number, ease: Ease = E.push): Cam {
  const last = keys[keys.length - 1]
  // At a key's own frame the earlier stretch is found first and ends at t = 1. Two keys on one
  // frame therefore make a hard jump: the first holds on that frame, the second takes over after
  // it.
  const i = keys.findIndex((key, at) => at + 1 < keys.length && key.frame <= f && keys[at + 1].frame >= f)
  const resting = f < keys[0].frame ? keys[0] : last
  const [a, b] = i < 0 ? [resting, resting] : [keys[i], keys[i + 1]]
  // Equal frames would divide by zero, so a resting camera skips the ease and takes t = 1.
  const t = a.frame === b.frame ? 1 : ease(clamp01((f - a.frame) / (b.frame - a.frame)))
  // The absent value is put in on either side, so a turn set in only one of two keys is eased from
  // or to 0.
  const channel = (key: Exclude<keyof CamKey, "frame">, absent = 0) => lerp(a[key] ?? absent, b[key] ?? absent, t)
  return {
    cx: channel("cx"),
    cy: channel("cy"),
    zoom: channel("zoom"),
    rotX: channel("rotX"),
    rotY: channel("rotY"),
    rotZ: channel("rotZ"),
    persp: channel("persp", 1400),
  }
}

type PageCamProps = { cam: Cam; pageH: number; bg: string; filter?: string; dof?: number; children: ReactNode }

/** Shows a page, laid out in its own pixels, with the point (cx, cy) in the middle of the frame. */
export function PageCam({ cam, pageH, bg, filter, dof = 0, children }: PageCamProps) {
  // With the transform below read from right to left, the page point (cx, cy) goes to the origin,
  // is scaled, turned and then moved to 960, 540. At zoom 2.5 without turns, a point 40 pixels
  // right of cx lands 100 pixels right of the middle.
  const turn = `rotateY(${cam.rotY}deg) rotateX(${cam.rotX}deg) rotateZ(${cam.rotZ}deg)`
  const mask = "linear-gradient(#000 45%, transparent)"
  // Scaling enlarges the depth of a turned page too, so the distance grows with the zoom; the
  // foreshortening then stays the same while the camera zooms.
  const depth = { perspective: `${cam.persp * cam.zoom}px`, perspectiveOrigin: "960px 540px" }
  return (
    <div style={{ ...FULL, overflow: "hidden", background: bg, ...depth }}>
      <div
        style={{
          position: "absolute",
          left: 0,
          top: 0,
          width: 1920,
          height: pageH,
          transform: `translate(960px, 540px) ${turn} scale(${cam.zoom}) translate(${-cam.cx}px, ${-cam.cy}px)`,
          transformOrigin: "0 0",
          transformStyle: "preserve-3d",
          filter,
        }}
      >
        {children}
      </div>
      {dof > 0.1 && (
        <div
          style={{ ...FULL, height: 260, backdropFilter: `blur(${dof}px)`, maskImage: mask, WebkitMaskImage: mask }}
        />
      )}
    </div>
  )
}

// The app's page: a column of 1104 pixels, in which three cards stand side by side

export const [COLUMN, COLUMN_W, CARD_W, CARD_H, CARD_GAP] = [408, 1104, 356, 312, 18]

/**
 * `i` points into the project list; `q`, `exp` and `paper` are the three figures on the card. x
 * and y are page pixels.
 */
export type CardData = { i: number; x: number; y: number; h: number; q: number; exp: number; paper: number }

/** Three cards in a row under each header, section after section. */
export function board(sections: readonly (readonly number[])[], top: number, gap: number) {
  let y = top
  const headers: { y: number; n: number }[] = []
  const cards: CardData[] = []
  for (const projects of sections) {
    headers.push({ y, n: projects.length })
    y += 32
    for (const [at, i] of projects.entries()) {
      // The third card starts at 408 + 2 * 374 = 1156 and ends at 1512, exactly the column's right
      // edge. The fourth goes back to 408, one row of 330 lower.
      const place = { x: COLUMN + (at % 3) * (CARD_W + CARD_GAP), y: y + Math.floor(at / 3) * (CARD_H + CARD_GAP) }
      const k = cards.length
      // The remainders vary the figures yet give the same ones on each render: q is 3 to 9, exp 2
      // to 9, paper 1 to 9. Card 1 gets 8, 5 and 8.
      cards.push({ i, ...place, h: CARD_H, q: 3 + ((k * 5) % 7), exp: 2 + ((k * 3) % 8), paper: 1 + ((k * 7) % 9) })
    }
    // A started row takes its full height, and an empty section only its header and the gap. The
    // gap also follows the last section, so it is part of the height.
    y += Math.ceil(projects.length / 3) * (CARD_H + CARD_GAP) + gap
  }
  return { headers, cards, height: y }
}

/**
 * With these values a section takes 32 + 330 + 36 = 398, so the headers stand at 210, 608, 1006
 * and 1404 and the height is 1802. The numbers run in order, so a card's index in CARDS equals its
 * project's index.
 */
export const BOARD = /* @__PURE__ */ board(
  [
    [0, 1],
    [2, 3, 4],
    [5, 6, 7],
    [8, 9],
  ],
  210,
  36,
)
export const SECTIONS = /* @__PURE__ */ BOARD.headers
export const CARDS = /* @__PURE__ */ BOARD.cards
export const PAGE_H = /* @__PURE__ */ BOARD.height

/**
 * Items other than `active` keep a transparent border of the same 3 pixels, so the row doesn't
 * shift. The -18 margin of the later member badges outweighs the gap of 14, so they overlap by 4.
 * Spreading the name takes its first code point, not half a surrogate pair.
 */
export function InkNav({ P, active }: { P: Pal; active: number }) {
  const badge: CSSProperties = { padding: "4px 10px", borderRadius: 12, fontSize: 12, whiteSpace: "pre" }
  return (
    <div
      style={{
        position: "absolute",
        left: 0,
        top: 0,
        width: "100%",
        height: 64,
        boxSizing: "border-box",
        display: "flex",
        alignItems: "center",
        gap: 14,
        padding: "0 40px",
        background: P.card,
        borderBottom: `1px solid ${P.line}`,
        color: P.ink,
        fontFamily: SANS,
      }}
    >
      <span
        style={{
          width: 34,
          height: 34,
          borderRadius: 9,
          background: P.ink,
          color: P.paper,
          fontFamily: SERIF,
          fontSize: 19,
          fontWeight: 700,
          lineHeight: "34px",
          textAlign: "center",
        }}
      >
        {P.tx.logo}
      </span>
      <span style={{ marginRight: 26, fontFamily: accentFont(P.tx.brand), fontSize: 21, fontWeight: 700 }}>
        {P.tx.brand}
      </span>
      {P.tx.nav.map((item, i) => (
        <span
          key={i}
          style={{
            padding: "19px 4px 17px",
            marginRight: 12,
            borderBottom: `3px solid ${i === active ? P.amber : "transparent"}`,
            color: i === active ? P.ink : P.muted,
            fontSize: 16,
            fontWeight: i === active ? 700 : 500,
            whiteSpace: "pre",
          }}
        >
          {item}
        </span>
      ))}
      <span style={{ ...badge, marginLeft: "auto", background: P.amberSoft, color: P.amber }}>{P.tx.demo}</span>
      <span style={{ ...badge, display: "flex", alignItems: "center", gap: 7, color: P.muted }}>
        <span style={{ width: 8, height: 8, borderRadius: 4, background: "#4d8b5a" }} />
        {P.tx.live}
      </span>
      {P.tx.members.map((member, i) => (
        <span
          key={i}
          style={{
            width: 32,
            height: 32,
            marginLeft: i ? -18 : 0,
            borderRadius: 16,
            border: `2px solid ${P.card}`,
            background: ["#7a8b74", "#9b7a5b", "#6b7f93", "#a3685a"][i % 4],
            color: "#fff",
            fontSize: 15,
            fontWeight: 600,
            lineHeight: "32px",
            textAlign: "center",
          }}
        >
          {[...member][0]}
        </span>
      ))}
    </div>
  )
}

export const NavBar = ({ P }: { P: Pal }) => <InkNav P={P} active={0} />

type SearchBarProps = { P: Pal; query?: string; caret?: boolean; ripple?: number }

/**
 * A non-empty query replaces the placeholder and turns bold; a caret alone hides the placeholder,
 * as in a focused empty field. `ripple` works as a switch: a nonzero value draws the same ring
 * whatever its size.
 */
export function SearchBar({ P, query = "", caret = false, ripple = 0 }: SearchBarProps) {
  const field: CSSProperties = {
    boxSizing: "border-box",
    height: 52,
    border: `1px solid ${P.line}`,
    background: P.field,
  }
  return (
    <div
      style={{
        position: "absolute",
        left: COLUMN,
        top: 126,
        width: COLUMN_W,
        display: "flex",
        gap: 12,
        color: P.ink,
        fontFamily: SANS,
      }}
    >
      <div
        style={{
          ...field,
          flex: 1,
          display: "flex",
          alignItems: "center",
          gap: 12,
          padding: "0 18px",
          borderRadius: 12,
        }}
      >
        <svg
          viewBox="0 0 24 24"
          width={22}
          height={22}
          fill="none"
          stroke={P.muted}
          strokeWidth="2"
          strokeLinecap="round"
        >
          <path d="M4 10.5a6.5 6.5 0 1 0 13 0a6.5 6.5 0 1 0-13 0M15.5 15.5L20 20" />
        </svg>
        <span
          style={{
            color: query ? P.ink : P.muted,
            fontSize: query ? 22 : 17,
            fontWeight: query ? 700 : 400,
            whiteSpace: "pre",
          }}
        >
          {query || (caret ? "" : P.tx.search)}
        </span>
        {caret && <span style={{ width: 2.5, height: 26, marginLeft: -8, background: P.amber }} />}
      </div>
      <div
        style={{
          ...field,
          width: 96,
          borderRadius: 12,
          color: P.muted,
          fontSize: 16,
          lineHeight: "50px",
          textAlign: "center",
          boxShadow: ripple ? `0 0 0 7px ${rgba(P.amberLite, 0.35)}` : undefined,
        }}
      >
        {P.tx.filter}
      </div>
    </div>
  )
}

export function SectionHeader({ P, at, y, n }: { P: Pal; at: number; y: number; n: number }) {
  const place = { position: "absolute", left: COLUMN, top: y, width: COLUMN_W } as const
  const type = { color: P.muted, fontFamily: SANS, fontSize: 12, letterSpacing: 2 }
  return (
    <div style={{ ...place, ...type, display: "flex", justifyContent: "space-between" }}>
      <span>{P.tx.sections[at]}</span>
      <span>{P.tx.count(n)}</span>
    </div>
  )
}

/**
 * `style` is spread last and can override the look. `hot` is the opacity of a ring that is
 * positioned absolutely, so a caller that uses it must give the card a position through `style`,
 * or the ring attaches to an outer box.
 */
export function ProjectCard({ c, P, style, hot = 0 }: { c: CardData; P: Pal; style?: CSSProperties; hot?: number }) {
  // An index beyond the list gives a card with blank texts; the empty tags array is there because
  // tags.map would throw on undefined.
  const { title, desc, owner, client, field, tags, age } = P.tx.projects[c.i] ?? { tags: [] as string[] }
  const pair = (label: string, value: string | undefined) => (
    <div style={{ display: "flex", fontSize: 12, lineHeight: "20px", whiteSpace: "pre" }}>
      <span style={{ width: 54, color: P.muted }}>{label}</span>
      {value}
    </div>
  )
  const count = (label: string, n: number) => (
    <span key={label} style={{ color: P.muted }}>
      {label} <b style={{ color: P.ink }}>{n}</b>
    </span>
  )
  return (
    <div
      style={{
        boxSizing: "border-box",
        width: CARD_W,
        height: c.h,
        padding: "20px 22px",
        border: `1px solid ${P.line}`,
        borderRadius: 16,
        overflow: "hidden",
        background: P.card,
        color: P.ink,
        fontFamily: SANS,
        display: "flex",
        flexDirection: "column",
        gap: 12,
        ...style,
      }}
    >
      <div style={{ display: "flex", justifyContent: "space-between", fontSize: 11.5 }}>
        <span style={{ color: P.muted, letterSpacing: 1 }}>{field}</span>
        <span style={{ color: P.amber }}>{age}</span>
      </div>
      <div style={{ fontSize: 17, fontWeight: 700, lineHeight: 1.3 }}>{title}</div>
      <div style={{ height: 40, overflow: "hidden", color: P.muted, fontSize: 12.5, lineHeight: "20px" }}>{desc}</div>
      <div>
        {pair(P.tx.owner, owner)}
        {pair(P.tx.client, client)}
      </div>
      <div
        style={{
          display: "flex",
          gap: 18,
          padding: "10px 0",
          borderTop: `1px solid ${P.line}`,
          fontFamily: MONO,
          fontSize: 12,
          whiteSpace: "pre",
        }}
      >
        {count(P.tx.questions, c.q)}
        {count(P.tx.experiments, c.exp)}
        {count(P.tx.papers, c.paper)}
      </div>
      <div style={{ display: "flex", gap: 8 }}>
        {tags.map((tag, i) => (
          <span
            key={i}
            style={{
              padding: "3px 10px",
              border: `1px solid ${P.line}`,
              borderRadius: 12,
              background: P.faint,
              fontSize: 11,
              whiteSpace: "pre",
            }}
          >
            {tag}
          </span>
        ))}
      </div>
      {hot > 0 && (
        <div
          style={{
            position: "absolute",
            inset: 0,
            borderRadius: 16,
            boxShadow: `inset 0 0 0 2px ${rgba(P.amber, hot)}`,
          }}
        />
      )}
    </div>
  )
}

type DashboardProps = { P: Pal; cards?: boolean | readonly number[]; sections?: boolean; search?: ReactNode }

/**
 * `search` replaces the default bar. Since `??` tests only null and undefined, passing false
 * leaves the place empty.
 */
export function Dashboard({ P, cards = true, sections = true, search }: DashboardProps) {
  const heading = { position: "absolute", top: 88, fontFamily: SANS, fontSize: 13 } as const
  return (
    <div style={{ position: "absolute", left: 0, top: 0, width: 1920, height: PAGE_H, background: P.page }}>
      <NavBar P={P} />
      <div style={{ ...heading, left: COLUMN, color: P.ink, fontWeight: 600 }}>{P.tx.all}</div>
      <div style={{ ...heading, right: 1920 - COLUMN - COLUMN_W, color: P.muted }}>{P.tx.stats}</div>
      {search ?? <SearchBar P={P} />}
      {sections && SECTIONS.map((section, i) => <SectionHeader key={i} P={P} at={i} {...section} />)}
      {CARDS.map((card, i) => {
        const isShown = typeof cards === "boolean" ? cards : cards.includes(i)
        return (
          isShown && <ProjectCard key={i} c={card} P={P} style={{ position: "absolute", left: card.x, top: card.y }} />
        )
      })}
    </div>
  )
}

type DigitRollProps = { value: string; f: number; delay?: number; size?: number; color: string }

/** Each digit runs once through all ten before it stops. */
export function DigitRoll({ value, f, delay = 0, size = 30, color }: DigitRollProps) {
  const line = 1.15 * size
  const type = { fontFamily: MONO, fontSize: size, lineHeight: `${line}px`, fontVariantNumeric: "tabular-nums" }
  return (
    <span style={{ display: "inline-flex", height: line, overflow: "hidden", color, whiteSpace: "pre", ...type }}>
      {[...value].map((character, k) => {
        // Separators stand still but count in k, so the digit after one starts correspondingly
        // later.
        if (!/[0-9]/.test(character)) return <span key={k}>{character}</span>
        // Each place starts 4 frames after the one before and runs for 22: with delay 0, the third
        // goes from frame 8 to 30. Before its start a digit shows 0.
        const t = interp(f, [delay + 4 * k, delay + 4 * k + 22], [0, 1], E.roll)
        // A 7 ends on row 17 of the strip, whose label is 17 % 10 = 7. Twenty rows are enough, as
        // E.roll doesn't overshoot and a 9 stops on row 19.
        return (
          <span key={k} style={{ transform: `translateY(${-(10 + Number(character)) * t * line}px)` }}>
            {Array.from({ length: 20 }, (_, digit) => (
              <span key={digit} style={{ display: "block", height: line }}>
                {digit % 10}
              </span>
            ))}
          </span>
        )
      })}
    </span>
  )
}
