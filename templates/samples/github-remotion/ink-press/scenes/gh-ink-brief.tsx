// The weekly brief is typed block by block. Unwritten letters are in place from the start, so nothing moves.

export const meta = {
  title: "每周简报",
  description: "一周的进展逐行打在纸上，写到谁，名字就涂上一道记号笔。",
  params: {
    brief: {
      label: "简报正文",
      type: "longtext",
      default:
        "# 第 30 周 · 研究简报\n> 7 月 20 日 – 7 月 24 日 · 四个人，一页纸\n## 有了结果\n- *周* 录完第六十位老人，_方言地图有了第一条边界_。\n- *白* 把旧电池的测试顺序倒过来，_一天多测四十块_。\n## 还在路上\n- *许* 的少盐菜谱进入第三周，还没人尝出来。\n- *林* 发现，错题大多错在_抄题那一步_。",
      help: "# 标题，> 说明，## 小标题，- 条目；*人名*，_重点_",
      locales: { en: { label: "Brief", help: "# title, > line under it, ## heading, - item; *name*, _key phrase_" } },
    },
    caption: {
      label: "底部字幕",
      type: "text",
      default: "周五，一页写清这一周",
      maxLength: 40,
      locales: { en: { label: "Caption strip" } },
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

// kit
import type { SceneInput } from "@quenlomir/scene"
import type { CSSProperties, ReactNode } from "react"

const clamp01 = (v: number) => Math.min(1, Math.max(0, v))
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// Time

type Ease = (t: number) => number

/** The timing function cubic-bezier(x1, y1, x2, y2). */
function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  const at = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3
  return t => {
    if (t <= 0 || t >= 1) return clamp01(t)
    let [low, high] = [0, 1]
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      if (at(x1, x2, middle) < t) low = middle
      else high = middle
    }
    return at(y1, y2, (low + high) / 2)
  }
}

const E = {
  push: /* @__PURE__ */ bez(0.5, 0, 0.25, 1),
  roll: /* @__PURE__ */ bez(0.2, 0.7, 0.2, 1),
  settle: /* @__PURE__ */ bez(0.3, 1.5, 0.5, 1),
  fly: /* @__PURE__ */ bez(0.2, 1.2, 0.4, 1),
  word: /* @__PURE__ */ bez(0.2, 0.8, 0.2, 1),
  soft: /* @__PURE__ */ bez(0.4, 0, 0.6, 1),
  inOutQuad: (t: number) => (t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2),
  outCubic: (t: number) => 1 - (1 - t) ** 3,
}

/** Through the points of a rising list, and no further than its ends. */
function interp(value: number, points: readonly number[], results: readonly number[], ease?: Ease): number {
  // Returning here for the first point means that the index found below is 1 or more, so there is
  // a point before it to measure from.
  if (value <= points[0]) return results[0]
  const next = points.findIndex(point => value <= point)
  // Past the last point no index is found. A NaN value ends up here too, because every comparison
  // with it is false.
  if (next < 0) return results[results.length - 1]
  const t = (value - points[next - 1]) / (points[next] - points[next - 1] || 1)
  // With points 19 and 33 and value 26, t is 0.5; TYPE_EASE turns that into 0.5375, which is the
  // result between 0 and 1.
  return lerp(results[next - 1], results[next], ease ? ease(t) : t)
}

/** The frame of the film; `frame` is the scene's. */
const globalFrame = ({ params, frame }: SceneInput) => (Number(params.f0) || 0) + frame

// Params

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

function kitDefault(key: string): unknown {
  // `f0` is declared above as a bare note, not an object, so it has no default and gives
  // undefined.
  const declared = (meta.params as Record<string, unknown>)[key]
  return isPlain(declared) ? declared.default : undefined
}

function str({ params }: SceneInput, key: string, fallback = String(kitDefault(key) ?? "")): string {
  // An empty string counts as given; for the brief that means a sheet without blocks.
  return typeof params[key] === "string" ? params[key] : fallback
}

function listOf({ params }: SceneInput, key: string): unknown[] {
  const value = Array.isArray(params[key]) ? params[key] : kitDefault(key)
  return Array.isArray(value) ? value : []
}

const PROJECT_KEYS = ["title", "desc", "owner", "client", "field", "tags", "age"] as const
type Project = Record<Exclude<(typeof PROJECT_KEYS)[number], "tags">, string> & { tags: string[] }

function fieldOf(record: unknown, key: string): string {
  const value = isPlain(record) ? record[key] : undefined
  return typeof value === "string" || typeof value === "number" ? String(value) : ""
}

/** The texts of the app that the film shows. */
function kitText(props: SceneInput) {
  const given = isPlain(props.params.ui) ? props.params.ui : {}
  const ui = (name: string) => (typeof given[name] === "string" ? given[name] : String(kitDefault(`ui.${name}`) ?? ""))
  const list = (name: string): string[] => {
    const value = Array.isArray(given[name]) ? given[name] : kitDefault(`ui.${name}`)
    return Array.isArray(value) ? value.map(String) : []
  }
  const projects = listOf(props, "projects").map(entry => {
    const texts = Object.fromEntries(PROJECT_KEYS.map(key => [key, fieldOf(entry, key)])) as Record<string, string>
    const tags = texts.tags.split("·").map(tag => tag.trim())
    // Splitting "" gives one empty tag, which the filter removes, so a project without tags gets
    // []. The later `tags` replaces the string that came with the spread.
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
    // Fills the first "{n}" of the template: with the default text, count(3) gives "3 个项目". The
    // callback form keeps replace from reading "$" patterns in the inserted text.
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
 * Reads the pairs after the "#": "#955905" gives 149, 89, 5. A short form such as "#fff" would
 * yield a NaN, so callers must pass six digits.
 */
const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

function mixHex(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((value, i) => Math.round(lerp(value, to[i], t)))
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

const rgba = (color: string, alpha: number) => `rgba(${channels(color).join()},${alpha})`

function palette(props: SceneInput) {
  const { theme } = props
  const themed = (color: string | undefined, fallback: string) => (color && HEX.test(color) ? color : fallback)
  const paper = themed(theme?.background, "#f2eee6")
  const ink = themed(theme?.text, "#13110f")
  const amber = themed(theme?.accent, "#955905")
  // The lighter and softer tones are derived from paper, ink and amber, so a theme that sets those
  // three recolours the sheet, its border and the marker with them.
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
 * A single CJK character sends the whole string to SERIF, mixed text included; only text with none
 * uses LATIN_SERIF.
 */
const accentFont = (text: string) => (CJK.test(text) ? SERIF : LATIN_SERIF)

// The frame

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }

function Stage({ props, bg, children }: { props: SceneInput; bg: string; children: ReactNode }) {
  const fit = Math.min(props.width / 1920, props.height / 1080)
  const place = `translate(${(props.width - 1920 * fit) / 2}px, ${(props.height - 1080 * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: bg }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/** Warm light that swells before a cut and sinks after it. Both scenes draw their half. */
function Flash({ g, cuts }: { g: number; cuts: readonly number[] }) {
  const opacity = Math.max(0, ...cuts.map(cut => interp(g - (cut - 5), [0, 4, 10], [0, 0.85, 0])))
  if (opacity <= 0.002) return null
  const light = "rgba(255,248,232,.98), rgba(255,240,212,.5) 55%, rgba(255,236,200,0) 80%"
  return <div style={{ ...FULL, opacity, background: `radial-gradient(ellipse at 50% 45%, ${light})` }} />
}

type CaptionProps = { P: Pal; text: string; from: number; duration: number; g: number }

function Caption({ P, text, from, duration, g }: CaptionProps) {
  const k = g - from
  // Both limits are included, but the opacity is already 0 on each of them, so the strip appears
  // and leaves without a jump.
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
  cx: number
  cy: number
  zoom: number
  rotX?: number
  rotY?: number
  rotZ?: number
  /**
   * Viewing distance before zoom; camAt reads a missing one as 1400 and PageCam multiplies it by
   * the zoom.
   */
  persp?: number
}
type Cam = Required<Omit<CamKey, "frame">>

/** Each stretch between two keys is eased on its own. */
function camAt(keys: readonly CamKey[], f: number, ease: Ease = E.push): Cam {
  // At least one key is required, since keys[0] is read below without a check.
  const last = keys[keys.length - 1]
  const i = keys.findIndex((key, at) => at + 1 < keys.length && key.frame <= f && keys[at + 1].frame >= f)
  const resting = f < keys[0].frame ? keys[0] : last
  const [a, b] = i < 0 ? [resting, resting] : [keys[i], keys[i + 1]]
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

type PageCamProps = { cam: Cam; pageH: number; bg: string; filter?: string; dof?: number; children: ReactNode }

/** Shows a page, laid out in its own pixels, with the point (cx, cy) in the middle of the frame. */
function PageCam({ cam, pageH, bg, filter, dof = 0, children }: PageCamProps) {
  const turn = `rotateY(${cam.rotY}deg) rotateX(${cam.rotX}deg) rotateZ(${cam.rotZ}deg)`
  const mask = "linear-gradient(#000 45%, transparent)"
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
// end of kit

type Seg = { t: string; k?: "who" | "anchor" }
/**
 * `tag` decides the look of the block; `segs` hold its text in reading order, with the closed
 * marks removed.
 */
type Block = { tag: "h1" | "meta" | "h2" | "item"; segs: Seg[] }

/**
 * Tried from the top: "##" has to stand before "#", which would also match it and leave a "#" in
 * the text. The space after a mark is optional, and a mark counts only in the first column.
 */
const TAGS: [RegExp, Block["tag"]][] = [
  [/^##\s*/, "h2"],
  [/^#\s*/, "h1"],
  [/^>\s*/, "meta"],
  [/^-\s*/, "item"],
]

function blocksOf(text: string): Block[] {
  // Blank lines are dropped before numbering, so they take no turn in the typing, whose start
  // times depend on the block index.
  const lines = text.split(/\r?\n/).filter(line => line.trim())
  return lines.map(line => {
    // A line without a mark becomes an item; /^/ matches the empty start of the line and removes
    // nothing.
    const [mark, tag] = TAGS.find(([mark]) => mark.test(line)) ?? [/^/, "item" as const]
    // Closed marks are tried first, then plain text, then a lone "*" or "_", so an unclosed mark
    // stays in the text as it was typed. "*a* b" splits into "*a*" and " b". A line with a mark
    // but no text matches nothing, hence the empty list.
    const runs = line.replace(mark, "").match(/\*[^*]+\*|_[^_]+_|[^*_]+|[*_]/g) ?? []
    const segs = runs.map((run): Seg => {
      // The length test tells a closed run from a lone mark, which is one character long and stays
      // as plain text. Marks don't nest: "_a*b_" becomes one anchor with "a*b" in it.
      if (run.length > 2 && run.startsWith("*")) return { t: run.slice(1, -1), k: "who" }
      return run.length > 2 && run.startsWith("_") ? { t: run.slice(1, -1), k: "anchor" } : { t: run }
    })
    return { tag, segs }
  })
}

/**
 * Frames that writing one block takes, whatever its length, so long lines are typed faster than
 * short ones.
 */
const WIPE = 14
const TYPE_EASE = bez(0.3, 0.2, 0.7, 0.9)
const WASH = bez(0.3, 0, 0.2, 1)
/**
 * Starts are 15 apart, one more than WIPE, so a block is finished before the next begins: block 0
 * runs from frame 4 to 18, block 1 from 19 to 33. Closer starts would let two be written at once,
 * while caretIdx names one.
 */
const cueFor = (i: number) => 4 + 15 * i
/** The block that is being written, or the next to be. */
function caretIdx(f: number, count: number): number {
  // Picks the first unfinished block. At frame 18 block 0 is done and block 1 starts at 19, so the
  // caret already waits there.
  const next = Array.from({ length: count }, (_, i) => i).find(i => f < cueFor(i) + WIPE)
  // Once the blocks are done the caret stays with the last one to fade out. With no blocks this is
  // -1, which matches no index.
  return next ?? count - 1
}

/**
 * `shown` counts characters over the whole block, not per segment; `caret` is an opacity and
 * `wash` the painted share, both from 0 to 1.
 */
type TypedProps = { P: Pal; segs: Seg[]; shown: number; caret: number; wash: number }

function Typed({ P, segs, shown, caret, wash }: TypedProps) {
  // This counter and the flag after it are changed inside the map below, so the segments must be
  // handled in reading order.
  let used = 0
  let isPlaced = false
  // The outer span holds only an absolutely placed child and takes no width, so the bar can stand
  // between letters without pushing them.
  const bar = (
    <span style={{ position: "relative" }}>
      <span
        style={{
          position: "absolute",
          left: 1,
          top: -1,
          width: 2,
          height: "1.2em",
          background: P.amber,
          opacity: caret,
        }}
      />
    </span>
  )
  const runs = segs.map(({ t, k }, i) => {
    // Spreading counts code points, so a surrogate pair isn't cut in half. Brief counts its total
    // the same way; the two must agree, or a block would stop short or finish early.
    const characters = [...t]
    // With segments of 1 and 10 characters and shown = 4, the first is written in full and the
    // second gets 3.
    const written = Math.max(0, Math.min(characters.length, shown - used))
    used += characters.length
    const [visible, hidden] = [characters.slice(0, written).join(""), characters.slice(written).join("")]
    // The bar goes before the first hidden letter of the block. When a segment has just been
    // completed, it moves to the start of the next one; later segments see isPlaced and draw none.
    const hasCaret = caret > 0 && !isPlaced && hidden !== ""
    isPlaced ||= hasCaret
    // The weight is set on the span around both halves, because bold letters can be wider: set on
    // the visible half alone, it could shift the line as the name is written.
    const fontWeight = k === "who" ? 700 : undefined
    // The negative margin cancels the padding, so the painted edge sticks out 2 pixels without
    // moving the text. The background's width goes from 0 to 100%, which paints from left to
    // right.
    const marker: CSSProperties = {
      margin: "0 -2px",
      padding: "0 2px",
      borderRadius: 3,
      background: `linear-gradient(${P.amberSoft}, ${P.amberSoft}) 0 0 / ${100 * wash}% 100% no-repeat`,
    }
    // Needs no wash: it styles the visible half only, so tint and underline grow with the letters.
    const anchor: CSSProperties = { background: rgba(P.amber, 0.1), borderBottom: `1.5px solid ${rgba(P.amber, 0.75)}` }
    const style = k === "who" ? marker : k === "anchor" ? anchor : undefined
    return (
      <span key={i} style={{ fontWeight }}>
        {visible && <span style={style}>{visible}</span>}
        {hasCaret && bar}
        {hidden && <span style={{ color: "transparent" }}>{hidden}</span>}
      </span>
    )
  })
  // After the last letter no segment has hidden text, so the bar is put at the end while it fades;
  // a block without segments gets it here too.
  return (
    <>
      {runs}
      {caret > 0 && !isPlaced && bar}
    </>
  )
}

function styleOf(blocks: Block[], i: number, P: Pal): CSSProperties {
  // The face is chosen from the whole block, unwritten letters included, so it can't change during
  // the typing.
  const text = blocks[i].segs.map(({ t }) => t).join("")
  const serif = { fontFamily: accentFont(text), fontWeight: 700 }
  switch (blocks[i].tag) {
    case "h1":
      return { ...serif, fontSize: 31, lineHeight: "40px", letterSpacing: 0.5 }
    case "meta":
      return { margin: "8px 0 20px", color: P.muted, fontSize: 13.5, lineHeight: "22px", letterSpacing: 1 }
    case "h2":
      // After a meta line, that line's bottom margin of 20 is the only space; elsewhere the
      // heading brings 30 of its own. A first block has no predecessor, so it gets 30.
      return {
        ...serif,
        margin: `${blocks[i - 1]?.tag === "meta" ? 0 : 30}px 0 10px`,
        fontSize: 21,
        lineHeight: "28px",
      }
    // `relative` anchors the bullet that Brief places at left 7, and the padding of 24 keeps the
    // text clear of it, on wrapped lines too.
    default:
      return { position: "relative", marginBottom: 9, paddingLeft: 24, fontSize: 16, lineHeight: "32px" }
  }
}

/**
 * The sheet runs from 600 to 1320, so its middle is 960, the cx of the camera keys. Moving it
 * sideways means changing both.
 */
const SHEET = { x: 600, y: 110, width: 720 }
/**
 * Scene frames, not film frames. At zoom 2.5 the view covers 768 by 432 page pixels, so the
 * sheet's 720 just fit; the camera then draws back to 1.85 as the writing moves down, and creeps
 * in slightly after frame 100.
 */
const BRIEF_CAM: CamKey[] = [
  { frame: 0, cx: 960, cy: 270, zoom: 2.5 },
  { frame: 100, cx: 960, cy: 357, zoom: 1.85 },
  { frame: 165, cx: 960, cy: 357, zoom: 1.88 },
]

export default function Brief(props: SceneInput) {
  // `f` drives the typing and the camera within the scene; `g` drives the caption and the flash,
  // whose times are film frames.
  const f = props.frame
  const g = globalFrame(props)
  // Added to the caption's start, so that it begins at scene frame 100 wherever the scene stands
  // in the film; it is in full view from 108 to 148 and gone at 156.
  const f0 = Number(props.params.f0) || 0
  const P = palette(props)
  const blocks = blocksOf(str(props, "brief"))
  const active = caretIdx(f, blocks.length)
  // Caption and Flash stand outside PageCam, so the camera doesn't move them, and after it, so
  // they lie on top. InkNav gets 2, which marks the third entry.
  return (
    <Stage props={props} bg={P.page}>
      <PageCam cam={camAt(BRIEF_CAM, f, E.soft)} pageH={1300} bg={P.page}>
        <InkNav P={P} active={2} />
        <div
          style={{
            position: "absolute",
            left: SHEET.x,
            top: SHEET.y,
            width: SHEET.width,
            boxSizing: "border-box",
            padding: "44px 54px 60px",
            border: `1px solid ${P.line}`,
            borderRadius: 10,
            background: P.card,
            boxShadow: `0 24px 60px ${rgba(P.ink, 0.1)}`,
            color: P.ink,
            fontFamily: SANS,
          }}
        >
          {blocks.map((block, i) => {
            // The timing of a block hangs on its cue: the bullet shows at once, the letters take
            // the next 14 frames, and the marker is painted from 18 to 26 frames after it. For
            // block 3 that is 49, 63, and 67 to 75.
            const cue = cueFor(i)
            // A block of 20 characters halfway through its 14 frames has p = 0.5375 and shows
            // round(10.75) = 11 of them.
            const p = interp(f, [cue, cue + WIPE], [0, 1], TYPE_EASE)
            const total = block.segs.reduce((sum, { t }) => sum + [...t].length, 0)
            // Full while the block is written or waits for its cue, then faded over 2 frames. By
            // then caretIdx has moved on from an earlier block, so only the last one shows the
            // fade: 1, 0.5, 0.
            const caret = i !== active ? 0 : p < 1 ? 1 : clamp01(1 - (f - cue - WIPE) / 2)
            return (
              <div key={i} style={styleOf(blocks, i, P)}>
                {block.tag === "item" && f >= cue && (
                  <span
                    style={{
                      position: "absolute",
                      left: 7,
                      top: 14,
                      width: 5,
                      height: 5,
                      borderRadius: 3,
                      background: mixHex(P.muted, P.ink, 0.5),
                    }}
                  />
                )}
                <Typed
                  P={P}
                  segs={block.segs}
                  shown={Math.round(total * p)}
                  caret={caret}
                  wash={interp(f, [cue + WIPE + 4, cue + WIPE + 12], [0, 1], WASH)}
                />
              </div>
            )
          })}
        </div>
      </PageCam>
      <Caption P={P} text={str(props, "caption")} from={f0 + 100} duration={56} g={g} />
      <Flash g={g} cuts={[775]} />
    </Stage>
  )
}
