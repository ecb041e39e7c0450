// The page of the project that was clicked: its research questions drop into a table, one after another.

export const meta = {
  title: "项目页 · 问题入表",
  description: "镜头沿项目页缓缓下移，五个研究问题从上方飞来，一行一行落进表格。",
  params: {
    project: { label: "项目名", type: "text", default: "方言朗读语料整理", locales: { en: { label: "Project" } } },
    questions: {
      label: "研究问题",
      type: "longtext",
      default:
        "同一篇课文，隔一条河读得多不一样？\n哪些字只有七十岁以上的人还在念？\n安静的客厅和热闹的茶馆，录音差多少？\n孩子听得懂外婆的哪几个词？\n一百位老人，够不够画出一张地图？",
      help: "一行一个，最多五个",
      locales: { en: { label: "Research questions", help: "One a line, five at most" } },
    },
    caption: {
      label: "底部字幕",
      type: "text",
      default: "每个问题，都连着它的实验",
      locales: { en: { label: "Caption strip" } },
    },
    field: {
      label: "所属栏",
      type: "text",
      default: "语言与学习",
      maxLength: 24,
      locales: { en: { label: "Section" } },
    },
    summary: {
      label: "一段简介",
      type: "longtext",
      default: "请一百位老人用家乡话朗读同一篇课文，把声音、年代和地点一起留下来，给后来的人听，也给研究用。",
      maxLength: 120,
      locales: { en: { label: "Summary" } },
    },
    facts: {
      label: "四项资料",
      type: "list",
      default: [
        { k: "负责人", v: "周" },
        { k: "合作方", v: "河湾图书馆" },
        { k: "阶段", v: "录音中" },
        { k: "更新", v: "今天 10:24" },
      ],
      min: 4,
      max: 4,
      maxLength: 20,
      item: [
        { key: "k", label: "名称" },
        { key: "v", label: "内容" },
      ],
      locales: { en: { label: "Four facts" } },
    },
    tabs: {
      label: "四个标签页",
      type: "list",
      default: ["问题 5", "实验 12", "论文 8", "简报 3"],
      min: 4,
      max: 4,
      maxLength: 16,
      locales: { en: { label: "Four tabs" } },
    },
    columns: {
      label: "表头",
      type: "list",
      default: ["编号", "研究问题", "状态", "实验", "负责人"],
      min: 5,
      max: 5,
      maxLength: 12,
      locales: { en: { label: "Columns" } },
    },
    status: {
      label: "三种状态",
      type: "list",
      default: ["进行中", "已完成", "未开始"],
      min: 3,
      max: 3,
      maxLength: 12,
      locales: { en: { label: "In progress, done, not started" } },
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

/**
 * A NaN goes through both bounds unchanged, so callers must hand in real numbers.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))
/**
 * Nothing clamps t, so an ease that overshoots carries the result past b. At t = 0 it gives a, and
 * at t = 1 it gives b.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// Time

type Ease = (t: number) => number

/** The timing function cubic-bezier(x1, y1, x2, y2). */
function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  // One coordinate of the curve at parameter u. The end points are fixed at 0 and 1, so the two
  // control values are enough: at(0.5, 0.25, 0.5) is 0.1875 + 0.09375 + 0.125 = 0.40625.
  const at = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3
  return t => {
    // The ends are answered exactly, without the small error of the search below, so an eased move
    // starts and stops precisely on its values. Times outside 0 to 1 hold at the nearer end.
    if (t <= 0 || t >= 1) return clamp01(t)
    // The curve gives x and y from u, but the caller knows x (the time), so u has to be searched
    // for. Halving works because x rises with u as long as x1 and x2 lie between 0 and 1.
    let [low, high] = [0, 1]
    // Twenty halvings leave an interval of about one millionth, far below anything visible in a
    // frame.
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      // The curve has not yet reached time t at the middle, so the wanted u lies in the upper
      // half.
      if (at(x1, x2, middle) < t) low = middle
      else high = middle
    }
    // The y of the u that was found. It may exceed 1 when a control height does, which is how a
    // curve overshoots.
    return at(y1, y2, (low + high) / 2)
  }
}

/**
 * Named curves for interp and camAt. Those with a second number above 1, settle and fly, rise past
 * 1 before they come to rest, so a value driven by them briefly passes its target. The PURE marks
 * tell a bundler that the calls have no side effects.
 */
const E = {
  push: /* @__PURE__ */ bez(0.5, 0, 0.25, 1),
  roll: /* @__PURE__ */ bez(0.2, 0.7, 0.2, 1),
  settle: /* @__PURE__ */ bez(0.3, 1.5, 0.5, 1),
  fly: /* @__PURE__ */ bez(0.2, 1.2, 0.4, 1),
  word: /* @__PURE__ */ bez(0.2, 0.8, 0.2, 1),
  soft: /* @__PURE__ */ bez(0.4, 0, 0.6, 1),
  // Two parabolas that meet at t = 0.5, where both give 0.5, so there is no jump in the middle.
  inOutQuad: (t: number) => (t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2),
  // Fast at first and slow at the end: half of the time already covers 0.875 of the way.
  outCubic: (t: number) => 1 - (1 - t) ** 3,
}

/** Through the points of a rising list, and no further than its ends. */
function interp(value: number, points: readonly number[], results: readonly number[], ease?: Ease): number {
  // This also guarantees that the index found below is at least 1, so next - 1 is a valid index.
  if (value <= points[0]) return results[0]
  // The first point at or above the value closes the stretch that holds it. The points must rise,
  // and each needs a result at the same index.
  const next = points.findIndex(point => value <= point)
  // No point is high enough, so the last result holds. A NaN also ends here, since each comparison
  // with it fails.
  if (next < 0) return results[results.length - 1]
  // The share of the stretch already covered. For value 6 in [0, 4, 10] the stretch runs from 4 to
  // 10 and t is 2 / 6.
  const t = (value - points[next - 1]) / (points[next] - points[next - 1] || 1)
  // The ease shapes each stretch by itself, so with several points the motion slows and starts
  // again at the inner ones.
  return lerp(results[next - 1], results[next], ease ? ease(t) : t)
}

/** The frame of the film; `frame` is the scene's. */
const globalFrame = ({ params, frame }: SceneInput) => (Number(params.f0) || 0) + frame

// Params

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * Defaults are read from the meta above, so the form and the drawing share one source. An entry
 * that is a bare string, such as f0, has no default and gives undefined.
 */
function kitDefault(key: string): unknown {
  const declared = (meta.params as Record<string, unknown>)[key]
  return isPlain(declared) ? declared.default : undefined
}

/**
 * A given string wins even when it is empty, so a text can be cleared on purpose. Any other type,
 * a number included, gives way to the declared default.
 */
function str({ params }: SceneInput, key: string, fallback = String(kitDefault(key) ?? "")): string {
  return typeof params[key] === "string" ? params[key] : fallback
}

/**
 * A given array wins even when it is empty or has the wrong length, because the min and max of
 * meta are not checked here. Callers have to cope with missing and surplus entries. The array is
 * handed on without a copy, so it must not be changed in place.
 */
function listOf({ params }: SceneInput, key: string): unknown[] {
  const value = Array.isArray(params[key]) ? params[key] : kitDefault(key)
  return Array.isArray(value) ? value : []
}

/**
 * This list feeds both the Project type and the loop in kitText, so a new text field is added here
 * once. The `as const` keeps the literal names that the type is built from.
 */
const PROJECT_KEYS = ["title", "desc", "owner", "client", "field", "tags", "age"] as const
/**
 * The tags key is taken out of the string record first. Otherwise its type would be a string and
 * an array at once, which no value can satisfy.
 */
type Project = Record<Exclude<(typeof PROJECT_KEYS)[number], "tags">, string> & { tags: string[] }

/**
 * Turns one field of an unchecked record into text. Numbers are converted; a missing field, null,
 * an object, or an entry that is no record gives an empty string, so rendering never meets
 * undefined here.
 */
function fieldOf(record: unknown, key: string): string {
  const value = isPlain(record) ? record[key] : undefined
  return typeof value === "string" || typeof value === "number" ? String(value) : ""
}

/** The texts of the app that the film shows. */
function kitText(props: SceneInput) {
  // Given texts arrive nested in one ui object, while their defaults are declared under flat keys
  // such as "ui.logo". The two helpers below join the two forms.
  const given = isPlain(props.params.ui) ? props.params.ui : {}
  // Each name falls back on its own, so a partly filled ui object keeps the defaults for the rest.
  const ui = (name: string) => (typeof given[name] === "string" ? given[name] : String(kitDefault(`ui.${name}`) ?? ""))
  // A given list replaces the whole default list; entries are not merged one by one. Each entry
  // becomes a string so that it can be split and measured as text.
  const list = (name: string): string[] => {
    const value = Array.isArray(given[name]) ? given[name] : kitDefault(`ui.${name}`)
    return Array.isArray(value) ? value.map(String) : []
  }
  // Entries keep their order and none is dropped, even a broken one, because cards find their
  // project by index.
  const projects = listOf(props, "projects").map(entry => {
    // Going through the fixed keys drops unknown fields and fills absent ones with an empty
    // string, which is what makes the cast to Project hold.
    const texts = Object.fromEntries(PROJECT_KEYS.map(key => [key, fieldOf(entry, key)])) as Record<string, string>
    // "方言 · 录音" becomes two tags without the spaces around the dot. An empty text splits into one
    // empty tag, which the filter on the next line removes.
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
    // The first {n} in the pattern is replaced: "{n} 个项目" with 2 gives "2 个项目". A pattern without
    // the mark is shown as it stands.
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
 * Reads the digit pairs after the #: "#f2eee6" gives 242, 238 and 230. Shorter forms or colour
 * names would give NaN, so the input must have all six digits.
 */
const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Blends each channel on its own, where t = 0 gives a and t = 1 gives b. Mixing "#f2eee6" with
 * white at 0.42 takes red from 242 to 247.46, rounded to 247, or f7.
 */
function mixHex(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((value, i) => Math.round(lerp(value, to[i], t)))
  // The padding keeps two digits for channels below 16. Without it a 9 would shorten the colour
  // and shift the channels after it.
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/**
 * The theme colours have no alpha, so this adds one: "#955905" at 0.5 becomes rgba(149,89,5,0.5).
 */
const rgba = (color: string, alpha: number) => `rgba(${channels(color).join()},${alpha})`

/**
 * Derives each shade from the theme's background, text, accent and muted colours, so a new theme
 * recolours the page consistently. The app's texts travel along as tx, which lets components take
 * one P for both.
 */
function palette(props: SceneInput) {
  const { theme } = props
  // Only the six-digit form is let through, because mixHex and rgba cut the string at fixed
  // places. A theme colour such as "#fff" or "rgb(0,0,0)" therefore gives way to the fallback.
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

/**
 * Taken from what palette returns, so a shade added there is known to all components without a
 * second declaration.
 */
type Pal = ReturnType<typeof palette>

/**
 * Covers radicals, kana, the common ideographs, compatibility ideographs and full-width forms.
 * Rare ideographs beyond the 16-bit range do not match. The pattern has no g flag, so repeated
 * tests keep no position between them.
 */
const CJK = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/
const SANS = '"Inter", "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", system-ui, sans-serif'
/**
 * The browser picks a face for each character from left to right, so Chinese letters that the
 * coding faces lack can still be found further down the list.
 */
const MONO = '"JetBrains Mono", Menlo, Consolas, "DejaVu Sans Mono", "Noto Sans CJK SC", monospace'
const SERIF = '"Source Han Serif SC", "Songti SC", "Noto Serif CJK SC", "SimSun", Georgia, serif'
const LATIN_SERIF = 'Georgia, "Noto Serif", "Times New Roman", serif'
/**
 * A single Chinese character sets the whole text in SERIF. Purely Latin text gets its own list, so
 * that its letters are not drawn from a Chinese face.
 */
const accentFont = (text: string) => (CJK.test(text) ? SERIF : LATIN_SERIF)

// The frame

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }

/**
 * Scenes are drawn on a fixed 1920 by 1080 sheet, which is then scaled to the real output. Inner
 * coordinates can therefore stay constant at any size, and bg fills whatever the sheet leaves
 * free.
 */
function Stage({ props, bg, children }: { props: SceneInput; bg: string; children: ReactNode }) {
  // The smaller ratio makes the whole sheet fit. An output of 1080 by 1920 gives min(0.5625, 1.78)
  // = 0.5625.
  const fit = Math.min(props.width / 1920, props.height / 1080)
  // Half of the leftover space goes on either side: in that output the sheet is 607.5 high and
  // starts at 656.25. The shift is in output pixels because the scaling is applied first, and that
  // sum holds only with the origin in the top left corner.
  const place = `translate(${(props.width - 1920 * fit) / 2}px, ${(props.height - 1080 * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: bg }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/** Warm light that swells before a cut and sinks after it. Both scenes draw their half. */
function Flash({ g, cuts }: { g: number; cuts: readonly number[] }) {
  // For a cut at 465 the light starts at 460, peaks at 464 with 0.85 and is gone at 470. The
  // frames are those of the film, so scenes on both sides of a cut agree. The leading 0 keeps an
  // empty list of cuts from giving minus infinity.
  const opacity = Math.max(0, ...cuts.map(cut => interp(g - (cut - 5), [0, 4, 10], [0, 0.85, 0])))
  if (opacity <= 0.002) return null
  const light = "rgba(255,248,232,.98), rgba(255,240,212,.5) 55%, rgba(255,236,200,0) 80%"
  return <div style={{ ...FULL, opacity, background: `radial-gradient(ellipse at 50% 45%, ${light})` }} />
}

/**
 * The values of from and duration are counted in frames on the same clock as g, the film's.
 */
type CaptionProps = { P: Pal; text: string; from: number; duration: number; g: number }

function Caption({ P, text, from, duration, g }: CaptionProps) {
  // Frames since the strip began. The fades and the slide depend on this alone.
  const k = g - from
  // Both bounds are inclusive, but the opacity is 0 at each of them, so the strip appears and
  // vanishes without a jump.
  if (k < 0 || k > duration) return null
  // Eight frames to come in; the opacity below multiplies this with the same eight frames for
  // going out. A duration under 16 would therefore never reach full strength.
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
  /**
   * Keys must stand in rising order of frame, since camAt looks for neighbours that enclose the
   * current one.
   */
  frame: number
  /**
   * Together with cy, the point of the page, in page pixels, that lands in the middle of the
   * frame.
   */
  cx: number
  cy: number
  zoom: number
  /**
   * The turns are in degrees, and a key that leaves one out means 0, not the value of the key
   * before it.
   */
  rotX?: number
  rotY?: number
  rotZ?: number
  /**
   * Viewing distance in pixels before the zoom is applied; 1400 when absent.
   */
  persp?: number
}
/**
 * What camAt hands to PageCam: one moment, with each optional channel filled in.
 */
type Cam = Required<Omit<CamKey, "frame">>

/** Each stretch between two keys is eased on its own. */
function camAt(keys: readonly CamKey[], f: number, ease: Ease = E.push): Cam {
  // The list needs at least one key; a single key gives a camera that stands still.
  const last = keys[keys.length - 1]
  // The first pair that encloses f. On the frame of an inner key the earlier stretch wins at its
  // end, which is the same position as the start of the next.
  const i = keys.findIndex((key, at) => at + 1 < keys.length && key.frame <= f && keys[at + 1].frame >= f)
  // Outside the keys the camera waits at the nearer end: after frame 75 of DETAIL_CAM it stays at
  // cy 760.
  const resting = f < keys[0].frame ? keys[0] : last
  const [a, b] = i < 0 ? [resting, resting] : [keys[i], keys[i + 1]]
  // A resting camera has the same key on both sides, so the division would be 0 / 0. The check
  // avoids that and takes the key as it is.
  const t = a.frame === b.frame ? 1 : ease(clamp01((f - a.frame) / (b.frame - a.frame)))
  // A channel given on just one of two keys moves from or to its default, so a turn can be
  // introduced by naming it on the later key.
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
 * The height pageH is in page pixels and may exceed the frame. The value dof is a blur radius in
 * pixels, and bg shows wherever the camera looks beyond the page.
 */
type PageCamProps = { cam: Cam; pageH: number; bg: string; filter?: string; dof?: number; children: ReactNode }

/** Shows a page, laid out in its own pixels, with the point (cx, cy) in the middle of the frame. */
function PageCam({ cam, pageH, bg, filter, dof = 0, children }: PageCamProps) {
  // The page's transform is applied from right to left: the point (cx, cy) moves to the origin, is
  // scaled, turned, and then put at (960, 540). The turns therefore pivot on the point looked at,
  // and changing the order would swing it out of the middle.
  const turn = `rotateY(${cam.rotY}deg) rotateX(${cam.rotX}deg) rotateZ(${cam.rotZ}deg)`
  // The blur strip keeps its full strength down to 45% of its height and then fades, so it has no
  // visible lower edge.
  const mask = "linear-gradient(#000 45%, transparent)"
  // A turned page gains depth in proportion to the zoom, so the viewing distance grows with it and
  // the slant looks the same at each zoom.
  const depth = { perspective: `${cam.persp * cam.zoom}px`, perspectiveOrigin: "960px 540px" }
  // The blur strip is a sibling of the moving page, so it stays at the top of the frame. A filter
  // on the page makes the browser flatten it, and children raised with translateZ would then lose
  // their height.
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
 * Here active is an index into the nav texts; an index outside them marks no item.
 */
function InkNav({ P, active }: { P: Pal; active: number }) {
  const badge: CSSProperties = { padding: "4px 10px", borderRadius: 12, fontSize: 12, whiteSpace: "pre" }
  // Inactive items carry a transparent underline, so the marked one has the same height as the
  // rest. The first badge's automatic left margin pushes everything after it to the right.
  // Portraits use a margin of -18 against the gap of 14, so they overlap by 4 pixels, and
  // spreading the name takes its first character whole.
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
// end of kit

const DETAIL_CAM: CamKey[] = [
  { frame: 0, cx: 960, cy: 300, zoom: 1.1 },
  { frame: 75, cx: 960, cy: 760, zoom: 1 },
]
/**
 * Row heights, row positions and the dashed frame all depend on this number, so they change
 * together.
 */
const ROW_H = 98
/**
 * The rows start at 660, 758, 856, 954 and 1052. The last one ends at 1150, inside the page height
 * of 1172 set in Detail.
 */
const ROW_Y = [0, 1, 2, 3, 4].map(i => 660 + ROW_H * i)
/**
 * Indexes into the chip list in Row: 0 is done, 1 in progress, 2 not started. This is not the
 * order of the status parameter, which begins with the one in progress.
 */
const STATUS = [1, 0, 1, 1, 2]
const EXPERIMENTS = [3, 2, 4, 1, 2]
/**
 * Indexes into the list of members; the fifth row comes back to the first of them.
 */
const OWNERS = [0, 1, 2, 3, 0]
/**
 * The table head and the rows share this grid, so their columns line up. After the padding and the
 * fixed columns, the question is left with 1104 - 48 - 384 = 672 pixels.
 */
const GRID: CSSProperties = {
  boxSizing: "border-box",
  display: "grid",
  gridTemplateColumns: "64px 1fr 110px 120px 90px",
  alignItems: "center",
  width: COLUMN_W,
  padding: "0 24px",
}
/**
 * Leaves slowly and brakes late, without overshoot, so a row never sinks below its place in the
 * table.
 */
const DROP = bez(0.3, 0, 0.25, 1)

/**
 * One finished table row with no motion of its own; FlyingRow wraps it and moves the whole. It
 * must keep the height ROW_H, because the places in ROW_Y are computed from it.
 */
function Row({ props, P, i, question }: { props: SceneInput; P: Pal; i: number; question: string }) {
  const kind = STATUS[i % STATUS.length]
  // A list that is too short gives undefined words. The chip then stays empty, and its minimum
  // width and height keep its shape.
  const words = listOf(props, "status").map(String)
  // Here the parameter's order is turned into that of STATUS. Row 0 has kind 1, so it takes
  // words[0] on soft amber.
  const chip = [
    { word: words[1], background: P.faint, color: P.muted },
    { word: words[0], background: P.amberSoft, color: P.amber },
    { word: words[2], background: P.page, color: P.muted },
  ][kind]
  const mono: CSSProperties = { color: P.muted, fontFamily: MONO, fontSize: 14, whiteSpace: "pre" }
  return (
    <div
      style={{
        ...GRID,
        height: ROW_H,
        borderBottom: `1px solid ${P.line}`,
        background: P.card,
        color: P.ink,
        fontFamily: SANS,
        fontSize: 17,
      }}
    >
      <span style={mono}>Q{i + 1}</span>
      <span style={{ fontWeight: 600 }}>{question}</span>
      <span>
        <span
          style={{
            display: "inline-block",
            minWidth: 20,
            minHeight: 18,
            padding: "3px 12px",
            border: `1px solid ${P.line}`,
            borderRadius: 14,
            background: chip.background,
            color: chip.color,
            fontSize: 12.5,
            whiteSpace: "pre",
          }}
        >
          {chip.word}
        </span>
      </span>
      <span style={mono}>
        {P.tx.experiments} <b style={{ color: P.ink }}>{EXPERIMENTS[i % 5]}</b>
      </span>
      <span style={{ color: P.muted, fontSize: 13 }}>{P.tx.members[OWNERS[i % 5]]}</span>
    </div>
  )
}

/**
 * Nothing is remembered between frames: position, shadow and underline are all computed from f, so
 * frames can be drawn in any order.
 */
function FlyingRow({
  props,
  P,
  i,
  f,
  question,
}: {
  props: SceneInput
  P: Pal
  i: number
  f: number
  question: string
}) {
  // The rows leave 9 frames apart, at 12, 21, 30, 39 and 48.
  const cue = 12 + 9 * i
  // The flight takes 12 frames, longer than the gap between cues, so each row is already in the
  // air 3 frames before the one above lands. The last lands at 60, before the camera stops at 75.
  const land = cue + 12
  if (f < cue) return null
  const p = interp(f, [cue, land], [0, 1], DROP)
  // How far the row still is from the table, from 1 down to 0. Height, tilt and shadow are
  // multiples of it, so they all vanish together at the landing.
  const air = f < land ? 1 - p : 0
  // The row shrinks from 1.06 to 0.995 on the way down and then eases back to 1 in 4 frames, a
  // small give on impact. Both halves have 0.995 at the landing, so they join without a jump.
  const scale = f < land ? 1.06 - 0.065 * p : interp(f, [land, land + 4], [0.995, 1], E.outCubic)
  // Offset, blur and strength shrink together as the row comes down, so a landed row casts no
  // shadow on the ones beside it.
  const shadow = (y: number, blur: number, alpha: number) =>
    `0 ${y * air}px ${blur * air}px rgba(70,48,22,${alpha * air})`
  // The amber line grows to the full 1104 pixels within 5 frames of the landing.
  const spread = COLUMN_W * interp(f, [land, land + 5], [0, 1], E.outCubic)
  // The line widens from the middle: at a spread of 552 it starts 276 pixels inside the column. It
  // lies on the row's last two pixels, over the border, and is removed after 8 frames, when its
  // opacity has reached 0. It is kept outside the row's box, which would clip its glow.
  return (
    <>
      <div
        style={{
          position: "absolute",
          left: COLUMN,
          top: ROW_Y[i],
          width: COLUMN_W,
          height: ROW_H,
          borderRadius: 8,
          overflow: "hidden",
          opacity: clamp01((f - cue) / 3),
          transform: `perspective(900px) translateY(${-120 * air}px) rotateX(${16 * air}deg) scale(${scale})`,
          boxShadow: `${shadow(30, 60, 0.22)}, ${shadow(8, 16, 0.12)}`,
        }}
      >
        <Row props={props} P={P} i={i} question={question} />
      </div>
      {f >= land && f < land + 8 && (
        <div
          style={{
            position: "absolute",
            left: COLUMN + (COLUMN_W - spread) / 2,
            top: ROW_Y[i] + ROW_H - 2,
            width: spread,
            height: 2,
            background: P.amber,
            boxShadow: `0 0 12px ${rgba(P.amberLite, 0.8)}`,
            opacity: interp(f, [land + 2, land + 8], [1, 0]),
          }}
        />
      )}
    </>
  )
}

/**
 * The block is placed absolutely, and the table in Detail begins at a fixed 626. Nothing moves
 * down when this block grows, so changes to its sizes or margins have to be checked against that
 * number.
 */
function Heading({ props, P }: { props: SceneInput; P: Pal }) {
  const project = str(props, "project")
  // The facts are cut to four because the grid has four columns and a fifth would open a second
  // line. Minimum heights keep a box the same size when its text is empty. The first tab is always
  // drawn as the open one.
  return (
    <div style={{ position: "absolute", left: COLUMN, top: 96, width: COLUMN_W, color: P.ink, fontFamily: SANS }}>
      <div style={{ color: P.muted, fontSize: 13 }}>{`${P.tx.nav[0] ?? ""} / ${project}`}</div>
      <div style={{ display: "flex", alignItems: "baseline", gap: 18, marginTop: 18 }}>
        <span style={{ fontFamily: accentFont(project), fontSize: 44, fontWeight: 700, lineHeight: 1.25 }}>
          {project}
        </span>
        <span
          style={{
            padding: "3px 12px",
            border: `1px solid ${P.amberLite}`,
            borderRadius: 14,
            color: P.amber,
            fontSize: 13,
          }}
        >
          {str(props, "field")}
        </span>
      </div>
      <div style={{ width: 820, marginTop: 14, color: P.muted, fontSize: 16, lineHeight: 1.6 }}>
        {str(props, "summary")}
      </div>
      <div style={{ display: "grid", gridTemplateColumns: "repeat(4, 1fr)", gap: 16, marginTop: 30 }}>
        {listOf(props, "facts")
          .slice(0, 4)
          .map((fact, i) => (
            <div
              key={i}
              style={{ padding: "26px 20px", border: `1px solid ${P.line}`, borderRadius: 12, background: P.card }}
            >
              <div style={{ minHeight: 18, color: P.muted, fontSize: 12 }}>{fieldOf(fact, "k")}</div>
              <div style={{ minHeight: 27, fontSize: 18, fontWeight: 600 }}>{fieldOf(fact, "v")}</div>
            </div>
          ))}
      </div>
      <div style={{ display: "flex", gap: 28, marginTop: 40, borderBottom: `1px solid ${P.line}` }}>
        {listOf(props, "tabs").map((tab, i) => (
          <span
            key={i}
            style={{
              padding: "0 2px 10px",
              borderBottom: `2px solid ${i ? "transparent" : P.amber}`,
              color: i ? P.muted : P.amber,
              fontSize: 16,
              fontWeight: i ? 400 : 600,
            }}
          >
            {String(tab)}
          </span>
        ))}
      </div>
    </div>
  )
}

/**
 * The camera and the rows run on the scene's own frame, while the caption and the flash run on the
 * film's frame. Moving the scene in the film therefore means setting f0 to suit the fixed numbers
 * of those two.
 */
export default function Detail(props: SceneInput) {
  const f = props.frame
  const g = globalFrame(props)
  const P = palette(props)
  // Accepts both kinds of line ending, so pasted text leaves no stray carriage return.
  const lines = str(props, "questions").split(/\r?\n/)
  // Blank lines are dropped before the rows are numbered, so they leave no gap in the table.
  const questions = lines.map(line => line.trim()).filter(Boolean)
  // The rows come from ROW_Y, so there are always five: missing questions give rows with empty
  // text, and a sixth question is ignored. The dashed frame stands before the rows and is covered
  // as they land. At the start and at the end the camera sees past the page's edge, so bg has the
  // page's colour. Caption and flash stand outside PageCam and do not move with it.
  return (
    <Stage props={props} bg={P.page}>
      <PageCam cam={camAt(DETAIL_CAM, f)} pageH={1172} bg={P.page}>
        <NavBar P={P} />
        <Heading props={props} P={P} />
        <div
          style={{
            ...GRID,
            position: "absolute",
            left: COLUMN,
            top: 626,
            color: P.muted,
            fontFamily: SANS,
            fontSize: 12,
            letterSpacing: 2,
          }}
        >
          {listOf(props, "columns")
            .slice(0, 5)
            .map((column, i) => (
              <span key={i}>{String(column)}</span>
            ))}
        </div>
        <div
          style={{
            position: "absolute",
            left: COLUMN,
            top: ROW_Y[0],
            width: COLUMN_W,
            height: 5 * ROW_H,
            boxSizing: "border-box",
            border: `1px dashed ${P.line}`,
            borderRadius: 12,
          }}
        />
        {ROW_Y.map((_, i) => (
          <FlyingRow key={i} props={props} P={P} i={i} f={f} question={questions[i] ?? ""} />
        ))}
      </PageCam>
      <Caption P={P} text={str(props, "caption")} from={477} duration={68} g={g} />
      <Flash g={g} cuts={[465, 620]} />
    </Stage>
  )
}
