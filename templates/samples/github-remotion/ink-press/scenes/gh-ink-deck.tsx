// Twenty-six cards are dealt from a pile onto the board; a word typed into the search bar leaves one of them.

export const meta = {
  title: "发牌 · 搜索",
  description: "一叠项目卡从金属桌面飞进项目墙，越发越快；镜头掠过长页飞回搜索框，打出关键词，只留下要找的那张。",
  params: {
    query: { label: "搜索的词", type: "text", default: "方言朗读", locales: { en: { label: "Search" } } },
    caption1: {
      label: "发牌时的字幕",
      type: "text",
      default: "新的工作，每天都在进来",
      locales: { en: { label: "Caption while dealing" } },
    },
    caption2: {
      label: "搜索时的字幕",
      type: "text",
      default: "搜索 · 筛选 · 打开",
      locales: { en: { label: "Caption while searching" } },
    },
    f0: "这一幕在影片里的起始帧（每秒 30 帧）；由分镜设置",
    "ui.logo": { label: "标志字", type: "text", default: "研", maxLength: 2, group: "界面文字" },
    "ui.brand": { label: "应用名", type: "text", default: "研墨", maxLength: 12, group: "界面文字" },
    "ui.nav": {
      label: "导航",
      type: "list",
      default: ["研究项目", "论文雷达", "每周简报"],
      min: 3,
      max: 3,
      maxLength: 12,
      group: "界面文字",
    },
    "ui.demo": { label: "演示标记", type: "text", default: "演示数据", maxLength: 12, group: "界面文字" },
    "ui.live": { label: "同步状态", type: "text", default: "实时同步", maxLength: 12, group: "界面文字" },
    "ui.members": {
      label: "四位研究员",
      type: "list",
      default: ["林", "周", "许", "白"],
      min: 4,
      max: 4,
      maxLength: 12,
      group: "界面文字",
    },
    "ui.search": {
      label: "搜索框提示",
      type: "text",
      default: "搜索项目、问题或论文",
      maxLength: 40,
      group: "界面文字",
    },
    "ui.filter": { label: "筛选按钮", type: "text", default: "筛选", maxLength: 8, group: "界面文字" },
    "ui.all": { label: "列表标题", type: "text", default: "全部项目", maxLength: 16, group: "界面文字" },
    "ui.stats": {
      label: "列表摘要",
      type: "text",
      default: "10 个项目进行中 · 4 位研究员",
      maxLength: 40,
      group: "界面文字",
    },
    "ui.count": { label: "每栏数量", type: "text", default: "{n} 个项目", maxLength: 16, group: "界面文字" },
    "ui.sections": {
      label: "四栏标题",
      type: "list",
      default: ["城市与交通", "材料与能源", "健康与生活", "语言与学习"],
      min: 4,
      max: 4,
      maxLength: 24,
      group: "界面文字",
    },
    "ui.owner": { label: "“负责人”", type: "text", default: "负责人", maxLength: 8, group: "界面文字" },
    "ui.client": { label: "“合作方”", type: "text", default: "合作方", maxLength: 8, group: "界面文字" },
    "ui.questions": { label: "“问题”", type: "text", default: "问题", maxLength: 10, group: "界面文字" },
    "ui.experiments": { label: "“实验”", type: "text", default: "实验", maxLength: 12, group: "界面文字" },
    "ui.papers": { label: "“论文”", type: "text", default: "论文", maxLength: 10, group: "界面文字" },
    projects: {
      label: "十个项目",
      type: "list",
      default: [
        {
          title: "雨天公交准点预测",
          desc: "用雨量和站点数据，提前半小时报出会晚的班次。",
          owner: "林",
          client: "临江公交",
          field: "城市与交通",
          tags: "雨量 · 时刻表",
          age: "2 小时前",
        },
        {
          title: "路口等灯时间地图",
          desc: "行人在哪里等得最久，哪里的绿灯走不完。",
          owner: "周",
          client: "南桥街道",
          field: "城市与交通",
          tags: "行人 · 信号灯",
          age: "昨天",
        },
        {
          title: "屋顶光伏积灰检测",
          desc: "只看发电曲线，判断这周该不该擦板子。",
          owner: "许",
          client: "青禾电站",
          field: "材料与能源",
          tags: "光伏 · 曲线",
          age: "3 小时前",
        },
        {
          title: "退役电池重新分级",
          desc: "给旧电池排个队，好的先去点亮路灯。",
          owner: "白",
          client: "回声电池",
          field: "材料与能源",
          tags: "电池 · 分级",
          age: "刚刚",
        },
        {
          title: "纸杯可降解涂层",
          desc: "热饮一小时不漏，三个月能分解。",
          owner: "林",
          client: "白桦纸业",
          field: "材料与能源",
          tags: "涂层 · 耐热",
          age: "今天",
        },
        {
          title: "夜班睡眠节律记录",
          desc: "记录三十位护士的作息，找出最好补觉的时段。",
          owner: "周",
          client: "柳岸医院",
          field: "健康与生活",
          tags: "睡眠 · 节律",
          age: "昨天",
        },
        {
          title: "食堂少盐配方比较",
          desc: "每周少放一点盐，看谁先尝出来。",
          owner: "许",
          client: "十里食堂",
          field: "健康与生活",
          tags: "口味 · 盲测",
          age: "4 小时前",
        },
        {
          title: "跌倒声音识别",
          desc: "不装摄像头，只听声音，分清掉书和摔倒。",
          owner: "白",
          client: "安居社区",
          field: "健康与生活",
          tags: "声音 · 隐私",
          age: "今天",
        },
        {
          title: "方言朗读语料整理",
          desc: "请一百位老人用家乡话读课文，留下声音。",
          owner: "周",
          client: "河湾图书馆",
          field: "语言与学习",
          tags: "方言 · 录音",
          age: "5 分钟前",
        },
        {
          title: "错题为什么会再错",
          desc: "把同一道题隔两周再考，看错在哪一步。",
          owner: "林",
          client: "小满中学",
          field: "语言与学习",
          tags: "复习 · 间隔",
          age: "昨天",
        },
      ],
      min: 10,
      max: 10,
      maxLength: 80,
      help: "依次为 title 名称、desc 一句话、owner 负责人、client 合作方、field 所属栏、tags 标签（用 · 隔开）、age 更新时间",
      item: [
        { key: "title", label: "名称" },
        { key: "desc", label: "一句话" },
        { key: "owner", label: "负责人" },
        { key: "client", label: "合作方" },
        { key: "field", label: "所属栏" },
        { key: "tags", label: "标签" },
        { key: "age", label: "更新时间" },
      ],
      group: "界面文字",
    },
  },
}

import { seeded } from "@quenlomir/scene"

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

/**
 * Caps v at both ends. Callers lean on it for progress values such as (f - start) / length, which
 * run below 0 before a move and above 1 after it.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))
/**
 * Does not clamp t, so an ease that goes past 1 carries the result past b; the landing of a card
 * depends on this.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// Time

type Ease = (t: number) => number

/** The timing function cubic-bezier(x1, y1, x2, y2). */
function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  // One coordinate of the curve at curve parameter u. The end points are fixed at 0 and 1, so only
  // the two control values a and b are passed.
  const at = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3
  return t => {
    // The ends are returned exactly instead of being searched for, so a finished move rests at
    // precisely 1.
    if (t <= 0 || t >= 1) return clamp01(t)
    let [low, high] = [0, 1]
    // Halving the range finds the u whose x equals t; twenty halvings leave an error of about one
    // millionth. The search needs x to rise steadily with u, so x1 and x2 must stay between 0 and
    // 1, while y1 and y2 may leave that range.
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      if (at(x1, x2, middle) < t) low = middle
      else high = middle
    }
    // The u found from x is now used to read y, which is the eased value.
    return at(y1, y2, (low + high) / 2)
  }
}

/**
 * Curves shared by name. settle and fly have a first y above 1, so they overshoot before coming
 * back; settle peaks at about 1.08 roughly halfway through its time.
 */
const E = {
  push: /* @__PURE__ */ bez(0.5, 0, 0.25, 1),
  roll: /* @__PURE__ */ bez(0.2, 0.7, 0.2, 1),
  settle: /* @__PURE__ */ bez(0.3, 1.5, 0.5, 1),
  fly: /* @__PURE__ */ bez(0.2, 1.2, 0.4, 1),
  word: /* @__PURE__ */ bez(0.2, 0.8, 0.2, 1),
  soft: /* @__PURE__ */ bez(0.4, 0, 0.6, 1),
  // Two parabolas that meet at one half: 0.25 gives 0.125 and 0.75 gives 0.875. Unlike the bez
  // curves it does not clamp t, so it expects 0 to 1, which interp supplies.
  inOutQuad: (t: number) => (t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2),
  // Fast at first, then slowing: halfway through the time, 0.875 of the way is done. It does not
  // clamp t either.
  outCubic: (t: number) => 1 - (1 - t) ** 3,
}

/** Through the points of a rising list, and no further than its ends. */
function interp(value: number, points: readonly number[], results: readonly number[], ease?: Ease): number {
  // Values at or before the first point end here, so the stretch found below has a point before it
  // and next - 1 is never negative.
  if (value <= points[0]) return results[0]
  // Picks the first point at or above the value as the end of the stretch. With points 0, 4, 10
  // and results 0, 0.85, 0, the value 7 lies in the second stretch at t = 0.5 and gives 0.425.
  const next = points.findIndex(point => value <= point)
  // No point is as large as the value, so it lies beyond the list and the last result is held.
  if (next < 0) return results[results.length - 1]
  // An ease applies to one stretch at a time, not to the whole list, so motion with several points
  // eases anew in each of them.
  const t = (value - points[next - 1]) / (points[next] - points[next - 1] || 1)
  return lerp(results[next - 1], results[next], ease ? ease(t) : t)
}

/** The frame of the film; `frame` is the scene's. */
const globalFrame = ({ params, frame }: SceneInput) => (Number(params.f0) || 0) + frame

// Params

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * Looks up the default declared in meta.params, where interface texts have flat keys such as
 * "ui.logo". A parameter declared as a bare description string, like f0, has no default and yields
 * undefined.
 */
function kitDefault(key: string): unknown {
  const declared = (meta.params as Record<string, unknown>)[key]
  return isPlain(declared) ? declared.default : undefined
}

/**
 * Any string that is given counts, even an empty one, so a caption can be blanked on purpose.
 * Values of other types give way to the declared default.
 */
function str({ params }: SceneInput, key: string, fallback = String(kitDefault(key) ?? "")): string {
  return typeof params[key] === "string" ? params[key] : fallback
}

function listOf({ params }: SceneInput, key: string): unknown[] {
  // An empty array that is given is kept; only a value that is no array falls back to the default.
  const value = Array.isArray(params[key]) ? params[key] : kitDefault(key)
  return Array.isArray(value) ? value : []
}

/**
 * These keys drive both the Project type and the reading in kitText, so a key added here is read
 * from each entry without further code.
 */
const PROJECT_KEYS = ["title", "desc", "owner", "client", "field", "tags", "age"] as const
/**
 * The entries hold tags as one string; after kitText they are a list, which is why that key is
 * taken out of the string fields and added back.
 */
type Project = Record<Exclude<(typeof PROJECT_KEYS)[number], "tags">, string> & { tags: string[] }

/**
 * Numbers are accepted and turned into text, and whatever else is found becomes an empty string.
 * kitText can therefore split the tags without testing for undefined.
 */
function fieldOf(record: unknown, key: string): string {
  const value = isPlain(record) ? record[key] : undefined
  return typeof value === "string" || typeof value === "number" ? String(value) : ""
}

/** The texts of the app that the film shows. */
function kitText(props: SceneInput) {
  // Given values sit nested, as params.ui.logo, while their defaults are declared under the flat
  // key "ui.logo". Both ui and list bridge the two shapes, name by name, so a partly filled ui
  // object still gets defaults for the rest.
  const given = isPlain(props.params.ui) ? props.params.ui : {}
  const ui = (name: string) => (typeof given[name] === "string" ? given[name] : String(kitDefault(`ui.${name}`) ?? ""))
  const list = (name: string): string[] => {
    const value = Array.isArray(given[name]) ? given[name] : kitDefault(`ui.${name}`)
    return Array.isArray(value) ? value.map(String) : []
  }
  // One bad entry does not break the list: its fields become empty strings and its tags an empty
  // array. The position in this list is the number that board and CardData.i refer to.
  const projects = listOf(props, "projects").map(entry => {
    const texts = Object.fromEntries(PROJECT_KEYS.map(key => [key, fieldOf(entry, key)])) as Record<string, string>
    // Splits at the middle dot and trims each part; the filter below drops empty parts, so "a · b
    // · " gives two tags and an empty string gives none.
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
    // Fills in only the first {n}; a text without that mark comes out unchanged.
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

const HEX = /^#[0-9a-f]{6}$/i
/**
 * Reads the pairs of digits after the hash, so "#f2eee6" gives 242, 238, 230. It needs the
 * six-digit form, which themed makes sure of for theme colours.
 */
const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Mixes channel by channel: t = 0 gives a, t = 1 gives b. With the default colours, line is 12% of
 * the way from #f2eee6 to #13110f, which makes 215, 211, 204 or #d7d3cc. Keep t within 0 to 1,
 * since a channel outside 0 to 255 no longer makes two hex digits.
 */
function mixHex(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((value, i) => Math.round(lerp(value, to[i], t)))
  // The padding keeps channels below 16 at two digits; without it 5 would become "5" and shift the
  // digits after it.
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/**
 * Takes the same six-digit colours as channels and adds transparency, for shadows and outlines.
 */
const rgba = (color: string, alpha: number) => `rgba(${channels(color).join()},${alpha})`

/**
 * Gathers the texts and colours that the components receive as P. Five colours come from the theme
 * or a fallback, and the others are mixed from them, so a theme change carries through to cards,
 * lines and fields.
 */
function palette(props: SceneInput) {
  const { theme } = props
  // Short hex, rgb() and colour names are turned down in favour of the fallback, because the
  // mixing below can only read six digits.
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

type Pal = ReturnType<typeof palette>

const CJK = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/
const SANS = '"Inter", "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", system-ui, sans-serif'
const MONO = '"JetBrains Mono", Menlo, Consolas, "DejaVu Sans Mono", "Noto Sans CJK SC", monospace'
const SERIF = '"Source Han Serif SC", "Songti SC", "Noto Serif CJK SC", "SimSun", Georgia, serif'
const LATIN_SERIF = 'Georgia, "Noto Serif", "Times New Roman", serif'
/**
 * A single CJK character is enough to choose the Chinese serif stack for the whole text; the Latin
 * stack is for texts without one.
 */
const accentFont = (text: string) => (CJK.test(text) ? SERIF : LATIN_SERIF)

// The frame

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }

function Stage({ props, bg, children }: { props: SceneInput; bg: string; children: ReactNode }) {
  // The smaller ratio wins, so the whole 1920 by 1080 picture stays visible. At 1080 by 1920 the
  // scale is 0.5625, the picture is 607.5 high and starts 656.25 from the top; bg fills the bands.
  const fit = Math.min(props.width / 1920, props.height / 1080)
  // The offset is in output pixels because the translation stands before the scale, and it relies
  // on the transform origin at the top left corner.
  const place = `translate(${(props.width - 1920 * fit) / 2}px, ${(props.height - 1080 * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: bg }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/** Warm light that swells before a cut and sinks after it. Both scenes draw their half. */
function Flash({ g, cuts }: { g: number; cuts: readonly number[] }) {
  // For each cut the light starts five frames before, peaks one frame before and is gone five
  // frames after. For a cut at 275 that means 270, 274 and 280, with about 0.71 left on 275
  // itself. The leading 0 keeps the result finite for an empty list.
  const opacity = Math.max(0, ...cuts.map(cut => interp(g - (cut - 5), [0, 4, 10], [0, 0.85, 0])))
  if (opacity <= 0.002) return null
  const light = "rgba(255,248,232,.98), rgba(255,240,212,.5) 55%, rgba(255,236,200,0) 80%"
  return <div style={{ ...FULL, opacity, background: `radial-gradient(ellipse at 50% 45%, ${light})` }} />
}

/**
 * from and g are counted in frames of the film, not of the scene, so a caption keeps its place in
 * the film when f0 is set.
 */
type CaptionProps = { P: Pal; text: string; from: number; duration: number; g: number }

function Caption({ P, text, from, duration, g }: CaptionProps) {
  // Frames since the caption began. It takes eight frames to fade in while rising 8 pixels, and
  // eight to fade out; the opacity is 0 on both the first and the last frame, so removing it
  // outside that span causes no jump.
  const k = g - from
  if (k < 0 || k > duration) return null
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

type CamKey = {
  frame: number
  /**
   * Together with cy, the point of the page, in page pixels, that is held at the middle of the
   * frame.
   */
  cx: number
  cy: number
  zoom: number
  /**
   * Angles are in degrees. An angle left out means 0, not the angle of the key before, so a key
   * without rotX levels the page on the way to it.
   */
  rotX?: number
  rotY?: number
  rotZ?: number
  /**
   * Left out, it counts as 1400. PageCam multiplies it by the zoom before use.
   */
  persp?: number
}
type Cam = Required<Omit<CamKey, "frame">>

/** Each stretch between two keys is eased on its own. */
function camAt(keys: readonly CamKey[], f: number, ease: Ease = E.push): Cam {
  const last = keys[keys.length - 1]
  // Finds the first stretch that contains f. A frame exactly on a key belongs to the stretch that
  // ends there, with t = 1, which gives the same pose as the start of the next. Keys must be in
  // rising order and the list must not be empty.
  const i = keys.findIndex((key, at) => at + 1 < keys.length && key.frame <= f && keys[at + 1].frame >= f)
  // Used when no stretch matches: before the first key the camera waits in that pose, and after
  // the last it stays in the last one.
  const resting = f < keys[0].frame ? keys[0] : last
  const [a, b] = i < 0 ? [resting, resting] : [keys[i], keys[i + 1]]
  // Two keys on one frame would divide by zero; t = 1 takes the later key instead.
  const t = a.frame === b.frame ? 1 : ease(clamp01((f - a.frame) / (b.frame - a.frame)))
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

/**
 * A filter on the page makes the browser flatten its 3D children, so cards raised with translate3d
 * would lose their height while one is set. dof is a blur radius in pixels and affects only a band
 * at the top of the frame.
 */
type PageCamProps = { cam: Cam; pageH: number; bg: string; filter?: string; dof?: number; children: ReactNode }

/** Shows a page, laid out in its own pixels, with the point (cx, cy) in the middle of the frame. */
function PageCam({ cam, pageH, bg, filter, dof = 0, children }: PageCamProps) {
  // CSS applies the rightmost turn first: the page spins in its own plane, then tilts, then
  // swings. In the full transform the focus point is moved to the origin before this, so the turns
  // pivot around it and it stays in the middle of the frame.
  const turn = `rotateY(${cam.rotY}deg) rotateX(${cam.rotX}deg) rotateZ(${cam.rotZ}deg)`
  // Full blur over the upper 45% of the band, then a fade to nothing, so the band has no visible
  // lower edge.
  const mask = "linear-gradient(#000 45%, transparent)"
  // The perspective distance grows with the zoom just as the page does, so a tilted page keeps the
  // same foreshortening when the camera moves closer.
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

const [COLUMN, COLUMN_W, CARD_W, CARD_H, CARD_GAP] = [408, 1104, 356, 312, 18]

/**
 * i is the index of a project, not of the card, and several cards may share it. x and y are page
 * pixels of the top left corner; q, exp and paper are the three counts printed on the card.
 */
type CardData = { i: number; x: number; y: number; h: number; q: number; exp: number; paper: number }

/** Three cards in a row under each header, section after section. */
function board(sections: readonly (readonly number[])[], top: number, gap: number) {
  // Running top edge of the next thing to place. A header takes 32 pixels, then come the card
  // rows, then the gap.
  let y = top
  const headers: { y: number; n: number }[] = []
  const cards: CardData[] = []
  for (const projects of sections) {
    headers.push({ y, n: projects.length })
    y += 32
    for (const [at, i] of projects.entries()) {
      // The remainder picks the column and the quotient the row: the fifth card (at = 4) goes to
      // the second column, x = 782, one row of 330 pixels down.
      const place = { x: COLUMN + (at % 3) * (CARD_W + CARD_GAP), y: y + Math.floor(at / 3) * (CARD_H + CARD_GAP) }
      const k = cards.length
      // The counts come from the card's place on the whole board, so they are the same in each
      // frame. They stay within 3 to 9, 2 to 9 and 1 to 9; the second card, k = 1, gets 8, 5 and
      // 8. Two cards of one project can show different counts.
      cards.push({ i, ...place, h: CARD_H, q: 3 + ((k * 5) % 7), exp: 2 + ((k * 3) % 8), paper: 1 + ((k * 7) % 9) })
    }
    // A partly filled row takes its full height. The gap is also added after the last section, so
    // the returned height includes it.
    y += Math.ceil(projects.length / 3) * (CARD_H + CARD_GAP) + gap
  }
  return { headers, cards, height: y }
}

/**
 * One row per section: each takes 32 + 330 + 36 = 398 pixels, so the height is 210 + 4 * 398 =
 * 1802. The numbers are indexes into the project list.
 */
const BOARD = /* @__PURE__ */ board(
  [
    [0, 1],
    [2, 3, 4],
    [5, 6, 7],
    [8, 9],
  ],
  210,
  36,
)
const SECTIONS = /* @__PURE__ */ BOARD.headers
const CARDS = /* @__PURE__ */ BOARD.cards
const PAGE_H = /* @__PURE__ */ BOARD.height

/**
 * The demo badge takes the free space on its left, which pushes everything after it to the right
 * edge. Member circles show only the first character of a name and overlap by 4 pixels, since the
 * margin of -18 outweighs the gap of 14.
 */
function InkNav({ P, active }: { P: Pal; active: number }) {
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

const NavBar = ({ P }: { P: Pal }) => <InkNav P={P} active={0} />

type SearchBarProps = { P: Pal; query?: string; caret?: boolean; ripple?: number }

/**
 * The hint is shown only while there is neither text nor caret, so it disappears as soon as the
 * caret does appear. ripple is tested for being non-zero, not used as an amount.
 */
function SearchBar({ P, query = "", caret = false, ripple = 0 }: SearchBarProps) {
  // Shared by the input and the filter button, so both keep the same height and border. The
  // button's line height of 50 is this height less its two 1-pixel borders.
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

/**
 * The title is chosen by the section's position and not by the field of its projects, so the order
 * of the sections in a board must match the order of the titles. n is the number of cards laid out
 * there.
 */
function SectionHeader({ P, at, y, n }: { P: Pal; at: number; y: number; n: number }) {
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
 * The root has no position unless style gives one, and the hot outline is stretched over the
 * nearest positioned ancestor. Dashboard therefore passes a position in style, and Deck wraps the
 * card in a positioned box of equal size.
 */
function ProjectCard({ c, P, style, hot = 0 }: { c: CardData; P: Pal; style?: CSSProperties; hot?: number }) {
  // If the project list is shorter than the board expects, the card is still drawn with blank
  // texts; the empty tags array is what keeps the map below from failing.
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
 * With cards and sections switched off, what remains is the page ground, the navigation, the
 * headings and the search bar. Deck uses it that way because it lays out its own longer board and
 * moves the cards itself.
 */
function Dashboard({ P, cards = true, sections = true, search }: DashboardProps) {
  const heading = { position: "absolute", top: 88, fontFamily: SANS, fontSize: 13 } as const
  return (
    <div style={{ position: "absolute", left: 0, top: 0, width: 1920, height: PAGE_H, background: P.page }}>
      <NavBar P={P} />
      <div style={{ ...heading, left: COLUMN, color: P.ink, fontWeight: 600 }}>{P.tx.all}</div>
      <div style={{ ...heading, right: 1920 - COLUMN - COLUMN_W, color: P.muted }}>{P.tx.stats}</div>
      {search ?? <SearchBar P={P} />}
      {sections && SECTIONS.map((section, i) => <SectionHeader key={i} P={P} at={i} {...section} />)}
      {CARDS.map((card, i) => {
        // A list names places on the board, not projects.
        const isShown = typeof cards === "boolean" ? cards : cards.includes(i)
        return (
          isShown && <ProjectCard key={i} c={card} P={P} style={{ position: "absolute", left: card.x, top: card.y }} />
        )
      })}
    </div>
  )
}
// end of kit

const LAID = /* @__PURE__ */ board(
  [
    [0, 1, 0, 1, 0, 1],
    [2, 3, 4, 3, 4, 2, 4],
    [5, 6, 7, 6, 7, 5, 6],
    [9, 8, 9, 9, 9, 9],
  ],
  210,
  36,
)
/**
 * Centre of the pile in page pixels; the lamp light on the metal is centred on the same point.
 */
const [PILE_CX, PILE_CY] = [960, 760]
/** A card arrives this high above its slot. */
const HOVER_H = 46

/** The gaps between the cards shrink, so that the deal gets faster. */
const cueOf = (k: number) => 36 + 4 * k - 0.0792 * k * (k - 1)

/**
 * Adds to each slot the card's pose in the pile and the frame it leaves. This is worked out once,
 * so every frame reads the same values.
 */
const DECK = /* @__PURE__ */ LAID.cards.map((card, k) => {
  // Each card has its own generator, seeded by its index. The draws are used in the order px, py,
  // protZ, so a draw inserted between them changes the pile.
  const random = seeded(90 + k)
  // Positions are top left corners, hence the half card taken off: without scatter the corner lies
  // at 782, 604.
  const [px, py] = [PILE_CX - CARD_W / 2 + 150 * (random() - 0.5), PILE_CY - card.h / 2 + 120 * (random() - 0.5)]
  // The first card lies highest, at 104, and the last at 4, so cards leave from the top of the
  // pile and do not pass through those above them.
  return { ...card, px, py, pz: 4 * (LAID.cards.length - k), protZ: 44 * (random() - 0.5), cue: cueOf(k) }
})
/**
 * The card that stays is chosen by project index 8, not by comparing the typed word, so another
 * query text or project order needs a matching change here. In this layout it is card 21, in the
 * second slot of the last section.
 */
const HIT = /* @__PURE__ */ DECK.findIndex(card => card.i === 8)
/**
 * The first slot of the board: the column's left edge and the board's top, 210, plus 32 for the
 * header.
 */
const HIT_TO = { x: COLUMN, y: 242 }
/**
 * The middle of the card once it has moved, at 586, 398; the rings and the last camera key both
 * aim here.
 */
const CLICK = { x: HIT_TO.x + 178, y: HIT_TO.y + 156 }
/**
 * Equal to the height board computes for LAID, with sections of 2, 3, 3 and 2 rows. It is written
 * out by hand, as is the bright edge 8 pixels above the page end, so both must follow a change of
 * layout.
 */
const DECK_H = 3782
/**
 * Two frames after the camera has come to rest on the search bar at 146.
 */
const TYPE_START = 148
/**
 * Starts the fading headers, the sinking cards and the slide of the remaining card, and times the
 * glow of the filter button. The click at 176, the outline at 178 and the camera keys are separate
 * numbers and do not move with it.
 */
const FILTER_START = 164
const DIVE = /* @__PURE__ */ bez(0.45, 0, 0.5, 1)
const SLIDE = /* @__PURE__ */ bez(0.4, 0, 0.2, 1)
/**
 * Deliberately an open string: shadow in slotState appends the alpha and the closing bracket.
 */
const WARM = "rgba(70,48,22,"

/** The caption strip falls between the first two rows of cards. */
const SEARCH_CY = HIT_TO.y + CARD_H + CARD_GAP / 2 - (994 - 540) / 1.6
/**
 * Two neighbouring keys with the same pose make the camera hold still, as from 116 to 131 and from
 * 146 to 164. The motion is eased between each pair, so the camera slows at each key. The last
 * card lands just after frame 100, while the camera is still on its way to the bottom section.
 */
const DECK_CAM: CamKey[] = [
  { frame: 0, cx: 960, cy: 800, zoom: 2.5, rotX: 58, rotZ: -34 },
  { frame: 34, cx: 960, cy: 790, zoom: 1.75, rotX: 46, rotZ: 14 },
  { frame: 58, cx: 960, cy: 800, zoom: 0.78, rotX: 20, rotZ: 3 },
  { frame: 100, cx: 960, cy: 2250, zoom: 0.62, rotX: 10 },
  { frame: 116, cx: 960, cy: 3330, zoom: 1.12 },
  { frame: 131, cx: 960, cy: 3330, zoom: 1.12 },
  { frame: 146, cx: 960, cy: SEARCH_CY, zoom: 1.6 },
  { frame: 164, cx: 960, cy: SEARCH_CY, zoom: 1.6 },
  { frame: 176, cx: 780, cy: SEARCH_CY, zoom: 1.7 },
  { frame: 190, cx: CLICK.x, cy: CLICK.y, zoom: 2.6 },
]

/**
 * Gives the style of card k at frame f. The cases are tested from the latest phase back to the
 * earliest: sliding to the front, sinking, at rest, waiting in the pile, and finally in flight.
 * Only the sinking case sets an opacity, which Deck checks to drop cards that are gone.
 */
function slotState(card: (typeof DECK)[number], k: number, f: number) {
  // Closes the hole that the remaining card leaves in the count, so the others sink at an even
  // beat of 0.4 frames.
  const rank = k > HIT ? k - 1 : k
  const sinkAt = FILTER_START + 0.4 * rank
  // Each card takes five frames to sink; the last starts at 173.6 and is gone at 178.6. The
  // remaining card is held at 0 so that it never enters the sinking case.
  const sinkT = k === HIT ? 0 : interp(f, [sinkAt, sinkAt + 5], [0, 1], E.inOutQuad)
  const shadow = (y: number, blur: number, alpha: number) => `0 ${y}px ${blur}px ${WARM}${alpha})`
  if (k === HIT && f >= FILTER_START) {
    const slideT = interp(f, [FILTER_START, FILTER_START + 10], [0, 1], SLIDE)
    // Zero at both ends and 1 in the middle, so the card leaves and arrives flat, with the same
    // shadow as a card at rest.
    const lift = Math.sin(Math.PI * slideT)
    // Travels 374 pixels left and 2844 up within ten frames. The camera is already at the top by
    // then, so the card comes into view from below.
    const move = `translate3d(${(HIT_TO.x - card.x) * slideT}px, ${(HIT_TO.y - card.y) * slideT}px, ${18 * lift}px)`
    return {
      transform: `${move} scale(${1 + 0.02 * lift})`,
      boxShadow: shadow(2 + 14 * lift, 6 + 26 * lift, 0.08 + 0.1 * lift),
    }
  }
  if (sinkT > 0) return { transform: `translateY(${8 * sinkT}px)`, boxShadow: shadow(2, 6, 0.08), opacity: 1 - sinkT }
  // A landed card needs no transform, because its wrapper already stands at its slot.
  if (f >= card.cue + 12) return { boxShadow: shadow(2, 6, 0.08) }
  // Offset from the slot back to the pile. Waiting cards use all of it, and flying ones use the
  // share that is left.
  const [dx, dy] = [card.px - card.x, card.py - card.y]
  if (f < card.cue) {
    return {
      transform: `translate3d(${dx}px, ${dy}px, ${card.pz}px) rotateZ(${card.protZ}deg)`,
      boxShadow: shadow(1, 3, 0.14),
    }
  }
  // The flight lasts twelve frames: eight to travel across and four to drop onto the page. A card
  // with cue 40 reaches its slot at 48 and rests at 52.
  const diveT = interp(f, [card.cue, card.cue + 8], [0, 1], DIVE)
  const settleT = interp(f, [card.cue + 8, card.cue + 12], [0, 1], E.settle)
  const arc = Math.sin(Math.PI * diveT)
  // Starts at the card's height in the pile, so leaving makes no jump, adds up to 90 in mid-flight
  // and ends the dive at HOVER_H. Because settle overshoots, the last factor dips below zero and
  // the card presses slightly under the page before it rests.
  const height = (lerp(card.pz, HOVER_H, diveT) + 90 * arc) * (1 - settleT)
  // A shrink of 0.4% for one moment in the last two frames, back at full size when the resting
  // case takes over.
  const squash = interp(f, [card.cue + 10, card.cue + 11, card.cue + 12], [1, 0.996, 1])
  const move = `translate3d(${dx * (1 - diveT)}px, ${dy * (1 - diveT)}px, ${height}px)`
  return {
    transform: `${move} rotateZ(${card.protZ * (1 - diveT)}deg) scale(${(1 + 0.06 * arc) * squash})`,
    boxShadow: shadow(36 - 30 * settleT, 70 - 60 * settleT, 0.3 - 0.22 * settleT),
  }
}

/**
 * Two rings spread from the click point, the second wider and three frames later. They run over
 * frames 176 to 186 and 179 to 189, starting at a radius of 14 and fading out as they grow.
 */
function Click({ f, P }: { f: number; P: Pal }) {
  return [54, 78].map((reach, r) => {
    const from = 176 + 3 * r
    if (f < from || f > from + 10) return null
    const t = interp(f, [from, from + 10], [0, 1], E.outCubic)
    const radius = lerp(14, reach, t)
    return (
      <div
        key={r}
        style={{
          position: "absolute",
          left: CLICK.x - radius,
          top: CLICK.y - radius,
          width: 2 * radius,
          height: 2 * radius,
          boxSizing: "border-box",
          border: `2px solid ${P.amberLite}`,
          borderRadius: "50%",
          opacity: 1 - t,
        }}
      />
    )
  })
}

/**
 * The picture depends only on props and constants, with no state kept between frames, so frames
 * can be drawn in any order. Page, cards, rings and outline share the page's pixels inside
 * PageCam, while captions and flash lie outside it and ignore the camera.
 */
export default function Deck(props: SceneInput) {
  const f = props.frame
  // Captions and flash run on the film's clock, the rest on the scene's. The two cuts, 275 and
  // 465, are 190 frames apart, the length of DECK_CAM, so f0 has to place the scene between them.
  const g = globalFrame(props)
  const P = palette(props)
  // 1 while the pile lies on metal, 0 from frame 56. The page ground fades in against it, and the
  // interface starts faintly at 15%.
  const metal = interp(f, [34, 56], [1, 0])
  // Spreading splits by code point, so typing never cuts a character made of two UTF-16 units in
  // half.
  const query = [...str(props, "query")]
  // The first character appears on frame 148 and another every three frames, so four are complete
  // at 157. Six fit before the filter starts at 164; a longer word goes on typing while the cards
  // sink.
  const typed = f < TYPE_START ? 0 : Math.min(query.length, Math.floor((f - TYPE_START) / 3) + 1)
  // The caret stays lit through typing and up to frame 171, then alternates every eight frames: on
  // until 179, off from 180. The line below removes it after 185.
  const isBlinkOn = f < TYPE_START + 24 || Math.floor((f - TYPE_START - 24) / 8) % 2 === 0
  const caret = f >= TYPE_START - 2 && f <= 185 && isBlinkOn
  const ripple = f >= FILTER_START - 4 && f < FILTER_START + 8 ? 1 : 0
  const headers = 1 - clamp01((f - FILTER_START) / 8)
  const steel = "linear-gradient(115deg, #2b2d31, #3a3d42 28%, #26282c 55%, #44474d 78%, #2d2f33)"
  // The metal sheet begins at -3000 on both axes, so the pile's centre is shifted by 3000 to find
  // the same point inside it.
  const lamp = `radial-gradient(ellipse 650px 450px at ${3000 + PILE_CX}px ${3000 + PILE_CY}px, rgba(255,214,150,.2), rgba(255,214,150,.06) 40%, transparent 68%)`
  // Drawn behind the dashboard because that one's own ground ends at PAGE_H, 1802, well short of
  // this deck's length.
  const page: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: DECK_H }
  return (
    <Stage props={props} bg={P.page}>
      <PageCam
        cam={camAt(DECK_CAM, f, E.push)}
        pageH={DECK_H}
        bg={P.page}
        dof={f < 82 ? 0 : interp(f, [82, 98], [5, 0])}
      >
        {metal > 0 && (
          <div
            style={{
              position: "absolute",
              left: -3000,
              top: -3000,
              width: 9000,
              height: 9000,
              background: `${lamp}, ${steel}`,
              opacity: metal,
            }}
          />
        )}
        <div style={{ ...page, background: P.page, opacity: 1 - metal }} />
        <div style={{ ...page, opacity: 1 - 0.85 * metal }}>
          <Dashboard
            P={P}
            cards={false}
            sections={false}
            search={<SearchBar P={P} query={query.slice(0, typed).join("")} caret={caret} ripple={ripple} />}
          />
          <div style={{ opacity: headers }}>
            {LAID.headers.map((section, i) => (
              <SectionHeader key={i} P={P} at={i} {...section} />
            ))}
          </div>
        </div>
        <div
          style={{
            position: "absolute",
            left: 0,
            top: 3774,
            width: 1920,
            height: 8,
            background: "#fff",
            filter: "blur(6px)",
            opacity: 0.5,
          }}
        />
        {DECK.map((card, k) => {
          const state = slotState(card, k, f)
          // The test for undefined matters, as most phases set no opacity and count as fully
          // visible. Cards that have sunk completely are left out of the tree.
          if (state.opacity !== undefined && state.opacity <= 0) return null
          return (
            <div
              key={k}
              style={{
                position: "absolute",
                left: card.x,
                top: card.y,
                width: CARD_W,
                height: card.h,
                borderRadius: 16,
                ...state,
              }}
            >
              <ProjectCard c={card} P={P} hot={k === HIT && f >= 178 ? 0.9 : 0} />
            </div>
          )
        })}
        <Click f={f} P={P} />
        {f >= 178 && (
          <div
            style={{
              position: "absolute",
              left: HIT_TO.x - 6,
              top: HIT_TO.y - 6,
              width: CARD_W + 12,
              height: 324,
              boxSizing: "border-box",
              border: `3px solid ${P.amberLite}`,
              borderRadius: 18,
              boxShadow: `0 0 40px ${rgba(P.amber, 0.45)}`,
              opacity: interp(f, [178, 181], [0.5, 1]),
            }}
          />
        )}
      </PageCam>
      <Caption P={P} text={str(props, "caption1")} from={318} duration={44} g={g} />
      <Caption P={P} text={str(props, "caption2")} from={395} duration={55} g={g} />
      <Flash g={g} cuts={[275, 465]} />
    </Stage>
  )
}
