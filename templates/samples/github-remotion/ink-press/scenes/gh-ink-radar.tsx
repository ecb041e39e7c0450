// The paper radar: picked papers fly up into a stack, and a counter steps with each that lands.

export const meta = {
  title: "论文雷达",
  description: "今天挑出的论文一张张飞上来叠好，右上角的数字跟着加一，最后一道暖光扫过页面。",
  params: {
    papers: {
      label: "挑出的论文",
      type: "list",
      default: [
        {
          title: "用家乡话朗读时，人会慢多少",
          tags: "方言 · 语速 · 朗读",
          score: "42",
          org: "河湾语言小组",
          summary: "同一段课文，家乡话平均慢一成半，停顿却更少。",
          project: "方言朗读语料整理",
          note: "录音时要给老人多留两秒，别急着切下一句。",
        },
        {
          title: "茶馆里也能录清楚的麦克风摆法",
          tags: "录音 · 噪声",
          score: "37",
          org: "安静实验室",
          summary: "离嘴一拳、偏三十度，噪声少掉一半。",
          project: "方言朗读语料整理",
          note: "下周去河湾茶馆录音，可以直接照着摆。",
        },
        {
          title: "只听声音，能不能分清跌倒和掉书",
          tags: "声音 · 老人 · 隐私",
          score: "31",
          org: "安居计算组",
          summary: "落地后的两秒安静，比那一声响更可靠。",
          project: "跌倒声音识别",
          note: "我们一直在听响声，该改听后面的安静。",
        },
        {
          title: "旧电池先测内阻还是先测容量",
          tags: "电池 · 分级",
          score: "28",
          org: "回声材料所",
          summary: "先测内阻，八成电池不用再测第二遍。",
          project: "退役电池重新分级",
          note: "每块电池能省二十分钟，这周就试。",
        },
        {
          title: "隔两周再考一次，错题还剩多少",
          tags: "复习 · 间隔",
          score: "24",
          org: "小满教育组",
          summary: "讲过的题仍有三成再错，错在同一步。",
          project: "错题为什么会再错",
          note: "和我们的结果对得上，可以合在一起看。",
        },
      ],
      max: 5,
      maxLength: 60,
      item: [
        { key: "title", label: "标题" },
        { key: "tags", label: "标签" },
        { key: "score", label: "热度" },
        { key: "org", label: "机构" },
        { key: "summary", label: "要点" },
        { key: "project", label: "相关项目" },
        { key: "note", label: "为什么相关" },
      ],
      locales: { en: { label: "Picked papers" } },
    },
    title: {
      label: "页面标题",
      type: "text",
      default: "论文雷达",
      maxLength: 24,
      locales: { en: { label: "Page title" } },
    },
    subtitle: {
      label: "页面说明",
      type: "text",
      default: "每天早上读完新论文，只留下和我们有关的",
      maxLength: 60,
      locales: { en: { label: "Line under the title" } },
    },
    date: { label: "日期", type: "text", default: "7 月 21 日", maxLength: 20, locales: { en: { label: "Date" } } },
    fetched: {
      label: "今天读了多少篇",
      type: "number",
      default: 1284,
      min: 1,
      max: 99999,
      locales: { en: { label: "Papers fetched today" } },
    },
    caption: {
      label: "底部字幕",
      type: "text",
      default: "一千多篇里，挑出和你有关的",
      maxLength: 40,
      locales: { en: { label: "Caption strip" } },
    },
    f0: "这一幕在影片里的起始帧（每秒 30 帧）；由分镜设置",
    "ui.hits": { label: "命中一行", type: "text", default: "{date} · 挑出 {n} 篇", maxLength: 40, group: "界面文字" },
    "ui.fetchedLine": {
      label: "抓取一行",
      type: "text",
      default: "今天读了 {n} 篇新论文",
      maxLength: 40,
      group: "界面文字",
    },
    "ui.allLoaded": { label: "到底提示", type: "text", default: "今天的都在这里了", maxLength: 40, group: "界面文字" },
    "ui.fetchedPre": { label: "抓取数前", type: "text", default: "读了", maxLength: 12, group: "界面文字" },
    "ui.fetchedPost": { label: "抓取数后", type: "text", default: "篇", maxLength: 12, group: "界面文字" },
    "ui.pickedPre": { label: "挑出数前", type: "text", default: "挑出", maxLength: 12, group: "界面文字" },
    "ui.pickedPost": { label: "挑出数后", type: "text", default: "篇", maxLength: 12, group: "界面文字" },
    "ui.preprint": { label: "“预印本”", type: "text", default: "预印本", maxLength: 12, group: "界面文字" },
    "ui.source": { label: "“查看原文”", type: "text", default: "查看原文", maxLength: 16, group: "界面文字" },
    "ui.keyPoint": { label: "“要点”", type: "text", default: "要点", maxLength: 12, group: "界面文字" },
    "ui.related": { label: "“相关项目”", type: "text", default: "相关项目", maxLength: 16, group: "界面文字" },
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
/**
 * The fraction t is not limited here, so an easing that runs past 1 carries the result past b. The
 * counter's small bounce depends on this.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// Time

type Ease = (t: number) => number

/** The timing function cubic-bezier(x1, y1, x2, y2). */
function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  // One coordinate of the curve at parameter u. The end points are fixed at 0 and 1, so the term
  // for the first drops out and the term for the last is plain u cubed; a and b are the two
  // control values.
  const at = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3
  return t => {
    // Outside the open range the answer is exactly 0 or 1. A finished movement therefore rests on
    // its exact end value and not on an approximation from the search below.
    if (t <= 0 || t >= 1) return clamp01(t)
    // Time is the x coordinate of the curve, so the parameter u that yields x = t has to be found
    // before y can be read. Halving the range works because x rises with u, which holds as long as
    // x1 and x2 lie between 0 and 1. Twenty halvings narrow u to about a millionth.
    let [low, high] = [0, 1]
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      if (at(x1, x2, middle) < t) low = middle
      else high = middle
    }
    // The y value is not clamped. With y1 above 1 the curve may pass 1 before it comes back:
    // bez(0.3, 1.5, 0.5, 1) climbs to about 1.08.
    return at(y1, y2, (low + high) / 2)
  }
}

/**
 * The PURE marks tell a bundler that these calls have no side effects, so it may drop the results
 * nobody reads. Curves are built once here because making one returns a closure that can serve
 * every frame.
 */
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
  // Values at or below the first point end here, so next is at least 1 further down and
  // points[next - 1] exists.
  if (value <= points[0]) return results[0]
  const next = points.findIndex(point => value <= point)
  // No point lies at or above the value, so it is past the end and the last result holds. NaN also
  // lands here, because every comparison with it is false.
  if (next < 0) return results[results.length - 1]
  // The position inside the stretch, from 0 to 1. With points 0, 4, 10 and results 0, 0.85, 0, a
  // value of 2 gives t = 0.5 and a result of 0.425. The ease is applied to each stretch
  // separately, not to the whole list.
  const t = (value - points[next - 1]) / (points[next] - points[next - 1] || 1)
  return lerp(results[next - 1], results[next], ease ? ease(t) : t)
}

/** The frame of the film; `frame` is the scene's. */
const globalFrame = ({ params, frame }: SceneInput) => (Number(params.f0) || 0) + frame

// Params

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * The defaults in meta double as runtime fallbacks, so a text has one place where it is declared.
 * An entry that is a bare string, as f0 is, has no default and yields undefined, as does an
 * unknown key.
 */
function kitDefault(key: string): unknown {
  const declared = (meta.params as Record<string, unknown>)[key]
  return isPlain(declared) ? declared.default : undefined
}

/**
 * Accepts a string and nothing else: a number or null under the key gives way to the fallback,
 * while an empty text counts as given and is kept. Without an explicit fallback the default from
 * meta is used, or an empty text if there is none.
 */
function str({ params }: SceneInput, key: string, fallback = String(kitDefault(key) ?? "")): string {
  return typeof params[key] === "string" ? params[key] : fallback
}

function listOf({ params }: SceneInput, key: string): unknown[] {
  // An array that was passed in wins even when it is empty; the default steps in for a missing
  // value or one of another type.
  const value = Array.isArray(params[key]) ? params[key] : kitDefault(key)
  return Array.isArray(value) ? value : []
}

const PROJECT_KEYS = ["title", "desc", "owner", "client", "field", "tags", "age"] as const
/**
 * The key list is the source of the type, so a new key reaches both the type and the loop in
 * kitText. Tags are taken out of the texts and put back as a list, because kitText splits them.
 */
type Project = Record<Exclude<(typeof PROJECT_KEYS)[number], "tags">, string> & { tags: string[] }

/**
 * Turns an untrusted value into text: strings and numbers survive, so a score may arrive as "42"
 * or 42. A missing key, a boolean, a nested object or a record that is no plain object becomes an
 * empty text, which spares the drawing code any further checks.
 */
function fieldOf(record: unknown, key: string): string {
  const value = isPlain(record) ? record[key] : undefined
  return typeof value === "string" || typeof value === "number" ? String(value) : ""
}

/** The texts of the app that the film shows. */
function kitText(props: SceneInput) {
  // Overrides are looked up in a nested object, as params.ui.hits, whereas the matching default is
  // declared in meta under the flat key "ui.hits". Both spellings have to stay in step when a text
  // is renamed.
  const given = isPlain(props.params.ui) ? props.params.ui : {}
  const ui = (name: string) => (typeof given[name] === "string" ? given[name] : String(kitDefault(`ui.${name}`) ?? ""))
  // Follows the same order as ui, but for lists. Entries are turned into strings, so a list of
  // numbers can be drawn as it is.
  const list = (name: string): string[] => {
    const value = Array.isArray(given[name]) ? given[name] : kitDefault(`ui.${name}`)
    return Array.isArray(value) ? value.map(String) : []
  }
  const projects = listOf(props, "projects").map(entry => {
    // Starting from PROJECT_KEYS and not from the entry guarantees that all seven keys exist, and
    // drops any extra ones the entry carries.
    const texts = Object.fromEntries(PROJECT_KEYS.map(key => [key, fieldOf(entry, key)])) as Record<string, string>
    const tags = texts.tags.split("·").map(tag => tag.trim())
    // Splitting an empty text still yields one empty piece, and a stray dot yields more; the
    // filter removes them. "雨量 · 时刻表" becomes two tags without spaces.
    return { ...texts, tags: tags.filter(Boolean) } as Project
  })
  // The frequent words are resolved here once per call. The two lookups ui and list are handed out
  // as well, so that a scene can read words that have no field of their own, as Radar does with
  // "hits" and "preprint".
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
    // Fills the first {n} in the pattern: with the default text, 3 becomes "3 个项目".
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
 * Reads two hex digits at offsets 1, 3 and 5, so the colour must be written as # and six digits.
 * "#f2eee6" gives 242, 238, 230; a short form such as "#fff" would give NaN.
 */
const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Blends channel by channel; t = 0 is a and t = 1 is b. Mixing "#f2eee6" with white at 0.72 gives
 * 251, 250, 248, which is "#fbfaf8". Keep t between 0 and 1, since a channel outside 0 to 255
 * would no longer fit two digits.
 */
function mixHex(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((value, i) => Math.round(lerp(value, to[i], t)))
  // Channels below 16 have a single hex digit. Without the padding the string would be too short
  // and channels would misread it on the next mix.
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

const rgba = (color: string, alpha: number) => `rgba(${channels(color).join()},${alpha})`

/**
 * Builds everything a component needs to draw: the colours and, as tx, the texts. The softer tones
 * are mixed from paper, ink and amber, so a theme that changes those three shifts the whole page
 * with them.
 */
function palette(props: SceneInput) {
  const { theme } = props
  // A theme colour passes only as six hex digits, because mixHex and rgba cut it up by position.
  // Names, rgb() values and short forms are replaced by the fallback.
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
 * Taken from the function's result, so a tone added to palette is known to all components at once.
 */
type Pal = ReturnType<typeof palette>

const CJK = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/
/**
 * A browser picks a font per character, going down the list. Latin letters can thus come from the
 * first face while Chinese ones fall through to a later face that has them.
 */
const SANS = '"Inter", "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", system-ui, sans-serif'
const MONO = '"JetBrains Mono", Menlo, Consolas, "DejaVu Sans Mono", "Noto Sans CJK SC", monospace'
const SERIF = '"Source Han Serif SC", "Songti SC", "Noto Serif CJK SC", "SimSun", Georgia, serif'
const LATIN_SERIF = 'Georgia, "Noto Serif", "Times New Roman", serif'
/**
 * One matching character is enough to set the entire text in the Chinese serif list, so a mixed
 * title does not change its style halfway.
 */
const accentFont = (text: string) => (CJK.test(text) ? SERIF : LATIN_SERIF)

// The frame

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }

function Stage({ props, bg, children }: { props: SceneInput; bg: string; children: ReactNode }) {
  // The smaller ratio keeps the whole 1920 by 1080 picture visible. For an output of 1080 by 1920
  // it is min(0.5625, 1.78) = 0.5625, which makes the picture 607.5 pixels high.
  const fit = Math.min(props.width / 1920, props.height / 1080)
  // Centres the scaled picture. The translation stands before the scale, so its offsets are output
  // pixels: 0 and 656.25 in the portrait case above. This needs the transform origin in the top
  // left corner. The margins left over show bg from the outer box.
  const place = `translate(${(props.width - 1920 * fit) / 2}px, ${(props.height - 1080 * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: bg }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/** Warm light that swells before a cut and sinks after it. Both scenes draw their half. */
function Flash({ g, cuts }: { g: number; cuts: readonly number[] }) {
  // The light starts five frames before a cut, peaks at 0.85 one frame before it and is gone five
  // frames after. On the cut itself it is still about 0.71, which is what a scene starting there
  // opens with. The leading 0 keeps the maximum defined when there are no cuts, and overlapping
  // cuts take the stronger light instead of adding up.
  const opacity = Math.max(0, ...cuts.map(cut => interp(g - (cut - 5), [0, 4, 10], [0, 0.85, 0])))
  if (opacity <= 0.002) return null
  const light = "rgba(255,248,232,.98), rgba(255,240,212,.5) 55%, rgba(255,236,200,0) 80%"
  return <div style={{ ...FULL, opacity, background: `radial-gradient(ellipse at 50% 45%, ${light})` }} />
}

/**
 * The fields from and g are frames of the film, not of the scene; a caller adds f0 to its own cue,
 * as Radar does.
 */
type CaptionProps = { P: Pal; text: string; from: number; duration: number; g: number }

function Caption({ P, text, from, duration, g }: CaptionProps) {
  // Frames since the caption began. Outside 0 to duration nothing is rendered at all.
  const k = g - from
  if (k < 0 || k > duration) return null
  // Eight frames of fading in also drive the slide: at k = 4 the text is half visible and 4 pixels
  // below its place. The fade at the end is a separate factor, so a duration under 16 frames would
  // keep the caption from reaching full strength.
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
   * Keys must be listed with rising frames, since camAt looks for neighbouring pairs. Frames are
   * counted from the start of the scene.
   */
  frame: number
  /**
   * The point of the page, in page pixels, that sits in the middle of the frame.
   */
  cx: number
  cy: number
  zoom: number
  /**
   * Turns are in degrees and count as 0 when left out.
   */
  rotX?: number
  rotY?: number
  rotZ?: number
  /**
   * Viewing distance at zoom 1; camAt fills in 1400 when it is absent.
   */
  persp?: number
}
type Cam = Required<Omit<CamKey, "frame">>

/** Each stretch between two keys is eased on its own. */
function camAt(keys: readonly CamKey[], f: number, ease: Ease = E.push): Cam {
  const last = keys[keys.length - 1]
  // Finds the first pair that encloses f, both ends included. On a key's own frame the earlier
  // pair wins with t = 1, which is the same position as the next pair at t = 0, so the camera does
  // not jump. The list must hold at least one key.
  const i = keys.findIndex((key, at) => at + 1 < keys.length && key.frame <= f && keys[at + 1].frame >= f)
  // Used when no pair encloses f: before the first key the camera waits there, after the last it
  // stays.
  const resting = f < keys[0].frame ? keys[0] : last
  const [a, b] = i < 0 ? [resting, resting] : [keys[i], keys[i + 1]]
  // When the camera rests, a and b are the same key, and the test avoids dividing zero by zero. In
  // R_CAM, frame 90 falls between 82 and 155, so the ease receives 8 / 73, about 0.11.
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
  // The turn takes place between scaling and the final shift to the middle of the frame, so the
  // page rotates about the point the camera looks at. CSS applies the list from right to left:
  // move (cx, cy) to the origin, scale, turn, then shift by 960 and 540. At zoom 1.34 and cx 1094,
  // the page's x = 408 appears near 41.
  const turn = `rotateY(${cam.rotY}deg) rotateX(${cam.rotX}deg) rotateZ(${cam.rotZ}deg)`
  // Used by the optional blur strip at the top: full for the first 45 percent of its 260 pixels,
  // then fading, so no hard edge shows.
  const mask = "linear-gradient(#000 45%, transparent)"
  // The distance grows with the zoom because the depth of a turned page grows with it too. The
  // foreshortening then looks the same at every zoom.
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
 * Draws the top bar in page coordinates, so it moves with the camera. The entry at index active
 * gets the amber underline; the others keep a transparent one of equal thickness, so the words
 * stay level. Member badges overlap by 4 pixels, as their margin of -18 outweighs the gap of 14,
 * and show the first character of the name.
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

type DigitRollProps = { value: string; f: number; delay?: number; size?: number; color: string }

/** Each digit runs once through all ten before it stops. */
function DigitRoll({ value, f, delay = 0, size = 30, color }: DigitRollProps) {
  // Window and strip cells share this height, so a shift by whole lines puts a digit exactly in
  // the window. Changing it in one place alone would leave digits cut off.
  const line = 1.15 * size
  const type = { fontFamily: MONO, fontSize: size, lineHeight: `${line}px`, fontVariantNumeric: "tabular-nums" }
  return (
    <span style={{ display: "inline-flex", height: line, overflow: "hidden", color, whiteSpace: "pre", ...type }}>
      {[...value].map((character, k) => {
        // Separators and other signs stand still, but they still use up an index and so delay the
        // digits after them.
        if (!/[0-9]/.test(character)) return <span key={k}>{character}</span>
        // Digits start four frames apart and run for 22. For "1284" with a delay of 4 they start
        // at 4, 8, 12 and 16, and the last one stops at 38.
        const t = interp(f, [delay + 4 * k, delay + 4 * k + 22], [0, 1], E.roll)
        // The strip holds 0 to 9 twice. A shift of 10 plus the digit ends in the second run: a 4
        // travels 14 lines.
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
// end of kit

const PAPER_KEYS = ["title", "tags", "score", "org", "summary", "project", "note"] as const
/**
 * All fields are texts, the score included, since listRows passes them through fieldOf.
 */
type Paper = Record<(typeof PAPER_KEYS)[number], string>

/**
 * The frame at which each paper takes off. There are five entries, matching R_TILTS and the limit
 * in listRows; raising the number of papers means extending all three, together with the page
 * height and the camera path.
 */
const R_CUES = [5, 17, 29, 41, 53]
/**
 * Flight time in frames. Cues are 12 apart, so the next paper takes off two frames before the
 * previous one arrives.
 */
const R_DUR = 14
/**
 * Both y controls stay within 1, so the flight does not overshoot and t can safely drive shadow,
 * tilt and scale.
 */
const R_FLY = bez(0.2, 0.9, 0.3, 1)
/**
 * Starting angles in degrees. The signs alternate, so neighbouring papers swing in from opposite
 * sides.
 */
const R_TILTS = [-7, 6, -5, 7, -6]
/**
 * Height of the page in its own pixels. The fifth card ends at 208 + 232 * 4 + 218 = 1354, and the
 * closing line sits at 1428.
 */
const RADAR_H = 1500
/**
 * Resting place of paper i: rows are 232 apart and 218 high, which leaves a gap of 14.
 */
const SLOT = (i: number) => ({ x: COLUMN, y: 208 + 232 * i, w: COLUMN_W, h: 218 })
/** The column stands to the left of the counter until all papers are in. */
const R_CAM: CamKey[] = [
  { frame: 0, cx: 1094, cy: 425, zoom: 1.34 },
  { frame: 12, cx: 1094, cy: 425, zoom: 1.34 },
  { frame: 67, cx: 1094, cy: 1120, zoom: 1.34 },
  // The caption strip falls between the last card and the line below it.
  { frame: 82, cx: 1010, cy: 778, zoom: 0.74 },
  { frame: 155, cx: 1010, cy: 778, zoom: 0.77 },
]
const MARK = bez(0.3, 0, 0.2, 1)
/**
 * The three belong together: the ellipsis appears only when the text cannot wrap and its overflow
 * is hidden.
 */
const oneLine: CSSProperties = { overflow: "hidden", whiteSpace: "pre", textOverflow: "ellipsis" }

/** The rows of a list as records of texts, or nothing if it is no list of records. */
function listRows(value: unknown): Paper[] | undefined {
  // Returning undefined instead of an empty list lets the caller's ?? move on to the defaults. An
  // empty array has no record in it and is treated the same way.
  if (!Array.isArray(value) || !value.some(isPlain)) return undefined
  // In a mixed list the entries that are no records are dropped before the cut to five, so they
  // take no slot.
  return value
    .filter(isPlain)
    .slice(0, 5)
    .map(row => Object.fromEntries(PAPER_KEYS.map(key => [key, fieldOf(row, key)])) as Paper)
}

/**
 * Here grow is the width of the highlight behind the project name, from 0 to 1, and fade its
 * remaining strength, from 1 to 0. The card keeps no time of its own; Radar works both out from
 * the frame.
 */
type PaperCardProps = { P: Pal; d: Paper; rank: number; grow: number; fade: number }

/**
 * Fills the box its parent positions, with rows at fixed heights that add up to the 218 pixels of
 * a slot. The highlight is placed before the project name in the markup, so it is painted beneath
 * the letters. An empty score is shown as 0.
 */
function PaperCard({ P, d, rank, grow, fade }: PaperCardProps) {
  // The extra styles are spread last, so a row can override the shared position.
  const row = (top: number, more?: CSSProperties): CSSProperties => ({
    position: "absolute",
    left: 20,
    right: 20,
    top,
    ...more,
  })
  const mono: CSSProperties = { flex: "none", fontFamily: MONO }
  // Accepts several separators, as the texts may be typed with a middle dot, a Chinese or Latin
  // comma, or spaces. A tag with a space inside therefore becomes two. The card draws the first
  // three.
  const tags = d.tags.split(/[·,，、\s]+/).filter(Boolean)
  // Worked out from the rank alone, not from the paper's data: rank 1 gives "01037" and rank 5
  // gives "01185". Reordering the papers changes the numbers they show.
  const number = String(1000 + 37 * rank).padStart(5, "0")
  return (
    <div
      style={{
        position: "absolute",
        inset: 0,
        border: `1px solid ${P.line}`,
        borderRadius: 12,
        overflow: "hidden",
        background: P.card,
        color: P.ink,
        fontFamily: SANS,
      }}
    >
      <div style={row(18, { display: "flex", alignItems: "center", gap: 12, height: 28 })}>
        <span style={{ ...mono, color: P.muted, fontSize: 13 }}>#{rank}</span>
        <span style={{ ...mono, color: P.amber, fontSize: 13 }}>↑ {d.score || 0}</span>
        <span style={{ ...oneLine, flex: 1, fontFamily: accentFont(d.title), fontSize: 20, fontWeight: 700 }}>
          {d.title}
        </span>
        {tags.slice(0, 3).map((tag, i) => (
          <span
            key={i}
            style={{
              flex: "none",
              padding: "3px 10px",
              border: `1px solid ${P.line}`,
              borderRadius: 12,
              background: P.faint,
              color: P.muted,
              fontSize: 11.5,
              whiteSpace: "pre",
            }}
          >
            {tag}
          </span>
        ))}
      </div>
      <div style={row(52, { ...oneLine, color: P.muted, fontSize: 12.5 })}>
        {d.org} · <span style={mono}>{`${P.tx.ui("preprint")} 2607.${number}`}</span> · {P.tx.ui("source")}
      </div>
      <div style={row(80, { display: "flex", alignItems: "baseline", gap: 12 })}>
        <span style={{ ...mono, color: P.muted, fontSize: 12, letterSpacing: 1 }}>{P.tx.ui("keyPoint")}</span>
        <span style={{ ...oneLine, fontSize: 14.5 }}>{d.summary}</span>
      </div>
      <div style={row(113, { height: 1, background: P.line })} />
      <div style={row(124, { color: P.muted, fontSize: 12, letterSpacing: 1 })}>{P.tx.ui("related")}</div>
      {grow > 0 && fade > 0 && (
        <div
          style={{
            position: "absolute",
            left: 16,
            top: 147,
            width: `${40 * grow}%`,
            height: 30,
            boxSizing: "border-box",
            borderRight: `2px solid ${P.amber}`,
            background: P.amberSoft,
            opacity: 0.85 * fade,
          }}
        />
      )}
      <div
        style={row(148, {
          ...oneLine,
          color: P.amber,
          fontFamily: accentFont(d.project),
          fontSize: 19,
          fontWeight: 700,
          lineHeight: "28px",
        })}
      >
        {d.project}
      </div>
      <div style={row(182, { ...oneLine, color: mixHex(P.muted, P.ink, 0.45), fontSize: 13.5 })}>{d.note}</div>
    </div>
  )
}

/** A strip of ten digits, moved by `pos` lines. */
function CountRoll({ pos, size, color }: { pos: number; size: number; color: string }) {
  // The same height is used for the window and the ten cells, so a whole pos shows one digit and a
  // fraction shows parts of two: 2.5 stands halfway between 2 and 3. The strip ends at 9, which
  // the five-paper limit keeps well out of reach.
  const line = 1.15 * size
  return (
    <span
      style={{
        height: line,
        overflow: "hidden",
        color,
        fontFamily: MONO,
        fontSize: size,
        lineHeight: `${line}px`,
        fontVariantNumeric: "tabular-nums",
      }}
    >
      <span style={{ display: "block", transform: `translateY(${-pos * line}px)` }}>
        {Array.from({ length: 10 }, (_, digit) => (
          <span key={digit} style={{ display: "block", height: line }}>
            {digit}
          </span>
        ))}
      </span>
    </span>
  )
}

/**
 * Everything is computed from the frame number, with no state or timers, so any frame can be
 * rendered alone and in any order.
 */
export default function Radar(props: SceneInput) {
  const f = props.frame
  // Two clocks run side by side: f counts from the start of this scene and drives cards and
  // camera, g counts from the start of the film and is what Caption and Flash expect.
  const g = globalFrame(props)
  const f0 = Number(props.params.f0) || 0
  const P = palette(props)
  // Rows that were passed in come first, then the defaults from meta. From here on there are at
  // most five papers, which makes indexing R_CUES and R_TILTS by position valid.
  const papers = listRows(props.params.papers) ?? listRows(kitDefault("papers")) ?? []
  const n = papers.length
  // A missing value becomes NaN, and null or 0.4 becomes 0; all of these fail the test below and
  // fall back to the default. A numeric string such as "300" is accepted.
  const given = Math.round(Number(props.params.fetched))
  const fetched = String(Number.isFinite(given) && given > 0 ? given : kitDefault("fetched"))
  // Each paper adds one step from 0 to 1, beginning three frames before it lands and lasting ten.
  // The first, with cue 5, moves the counter during frames 16 to 26, the second during 28 to 38,
  // so steps do not overlap. The settle curve carries the digit slightly too far and back, and the
  // sum ends exactly on n.
  const count = R_CUES.slice(0, n).reduce((sum, cue) => {
    return sum + interp(f, [cue + R_DUR - 3, cue + R_DUR + 7], [0, 1], E.settle)
  }, 0)
  // The landing frame of the last paper: 53 + 14 = 67 with five, which is also when the camera
  // reaches the bottom of its pan. The fallback covers an empty list, where R_CUES[-1] is
  // undefined.
  const allIn = (R_CUES[n - 1] ?? 0) + R_DUR
  // Replacements are passed as functions so that a dollar sign in the date is inserted literally;
  // in a plain replacement string, sequences such as $& have a special meaning.
  const hits = P.tx
    .ui("hits")
    .replace("{date}", () => str(props, "date"))
    .replace("{n}", () => String(n))
  // Left edge of the light band in page pixels. It starts at frame 82, when the camera has
  // finished pulling back, and its opacity reaches 0 at 95, one frame before the movement ends.
  const sweep = interp(f, [82, 96], [-700, 2600], bez(0.45, 0, 0.35, 1))
  // Transparent at both sides and brightest in the middle tenth, so the band has no visible edge.
  const glaze =
    "linear-gradient(90deg, rgba(255,240,208,0), rgba(255,240,208,.9) 45%, rgba(255,240,208,.9) 55%, rgba(255,240,208,0))"
  // Places a text at page coordinates. The extra styles come last and may override the shared
  // ones.
  const at = (left: number, top: number, more: CSSProperties): CSSProperties => ({
    position: "absolute",
    left,
    top,
    whiteSpace: "pre",
    ...more,
  })
  const title = str(props, "title")
  const label = (text: string): CSSProperties => ({
    fontFamily: accentFont(text),
    fontSize: 40,
    fontWeight: 700,
    lineHeight: "64px",
  })
  // What lies inside PageCam moves with the camera: bar, cards, closing line and light band.
  // Counter and caption are its siblings and stay fixed to the frame. Flash comes last because it
  // has to cover all of them.
  return (
    <Stage props={props} bg={P.page}>
      <PageCam cam={camAt(R_CAM, f)} pageH={RADAR_H} bg={P.page}>
        <InkNav P={P} active={1} />
        <div
          style={at(COLUMN, 88, {
            color: P.ink,
            fontFamily: accentFont(title),
            fontSize: 28,
            fontWeight: 700,
            letterSpacing: 1,
            lineHeight: 1.3,
          })}
        >
          {title}
        </div>
        <div
          style={at(1436, 92, {
            boxSizing: "border-box",
            width: 76,
            height: 36,
            border: `1px solid ${P.line}`,
            borderRadius: 8,
            background: P.field,
            color: P.muted,
            fontFamily: SANS,
            fontSize: 13,
            lineHeight: "34px",
            textAlign: "center",
          })}
        >
          {P.tx.filter}
        </div>
        <div style={at(COLUMN, 134, { color: P.muted, fontFamily: SANS, fontSize: 14 })}>{str(props, "subtitle")}</div>
        <div
          style={at(COLUMN, 174, {
            display: "flex",
            justifyContent: "space-between",
            width: COLUMN_W,
            color: P.muted,
            fontFamily: MONO,
            fontSize: 12.5,
          })}
        >
          <span>{hits}</span>
          <span>{P.tx.ui("fetchedLine").replace("{n}", () => fetched)}</span>
        </div>
        {papers.map((paper, i) => {
          const cue = R_CUES[i]
          // Progress of the flight. It drives the whole entrance: the card starts 600 pixels below
          // its slot, tilted and at 1.06 times its size, and all three offsets shrink to nothing
          // as t reaches 1.
          const t = interp(f, [cue, cue + R_DUR], [0, 1], R_FLY)
          if (t <= 0) return null
          // The threshold sits just below 1 because the curve flattens out at its end; what is
          // left of the movement there is under a pixel.
          const isSettled = t >= 0.999
          // Cards that have landed dip by up to 6 pixels as each later paper takes off, peaking
          // four frames after its cue. With five papers the first card dips at frames 21, 33, 45
          // and 57. The slice ends at n so that cues without a paper cause no dip, and the leading
          // 0 serves the last card, which has none after it.
          const press = Math.max(
            0,
            ...R_CUES.slice(i + 1, n).map(next => interp(f, [next, next + 4, next + 8], [0, 6, 0])),
          )
          // The landing frame, from which the highlight grows for 7 frames and then fades for 5.
          // For the first card that is 19, full at 26 and gone at 31.
          const hs = cue + R_DUR
          // Vertical offset, blur and opacity. In the air the shadow is wide and thins from 0.26
          // towards 0.06; once settled it becomes small and tight, which makes the card look laid
          // down.
          const shadow = isSettled ? [2, 8, 0.08] : [32, 64, 0.2 * (1 - t) + 0.06]
          const { x, y, w, h } = SLOT(i)
          return (
            <div
              key={i}
              style={{
                position: "absolute",
                left: x,
                top: y,
                width: w,
                height: h,
                borderRadius: 12,
                boxShadow: `0 ${shadow[0]}px ${shadow[1]}px ${rgba(P.ink, shadow[2])}`,
                transform: `translateY(${600 * (1 - t) + (isSettled ? press : 0)}px) rotate(${R_TILTS[i] * (1 - t)}deg) scale(${1.06 - 0.06 * t})`,
              }}
            >
              <PaperCard
                P={P}
                d={paper}
                rank={i + 1}
                grow={interp(f, [hs, hs + 7], [0, 1], MARK)}
                fade={interp(f, [hs + 7, hs + 12], [1, 0])}
              />
            </div>
          )
        })}
        <div
          style={at(0, 1428, {
            width: 1920,
            color: P.muted,
            fontFamily: SANS,
            fontSize: 12.5,
            textAlign: "center",
            opacity: clamp01((f - allIn) / 6),
          })}
        >
          {P.tx.ui("allLoaded")}
        </div>
        <div
          style={{
            position: "absolute",
            left: sweep,
            top: 40,
            width: 420,
            height: RADAR_H - 80,
            rotate: "14deg",
            background: glaze,
            mixBlendMode: "overlay",
            opacity: 0.5 * interp(f, [81, 86, 92, 95], [0, 1, 1, 0]),
          }}
        />
      </PageCam>
      <div
        style={{
          position: "absolute",
          right: 96,
          top: 70,
          display: "flex",
          flexDirection: "column",
          alignItems: "flex-end",
          whiteSpace: "pre",
          opacity: interp(f, [2, 10], [0, 1], E.soft),
        }}
      >
        <div
          style={{
            display: "flex",
            alignItems: "flex-end",
            gap: 10,
            color: P.muted,
            fontFamily: MONO,
            fontSize: 22,
            letterSpacing: "0.16em",
            lineHeight: 1.15,
          }}
        >
          {P.tx.ui("fetchedPre")}
          <DigitRoll value={fetched} f={f} delay={4} size={22} color={P.muted} />
          {P.tx.ui("fetchedPost")}
        </div>
        <div style={{ display: "flex", alignItems: "flex-end", gap: 10, marginTop: 6, color: P.amber }}>
          <span style={label(P.tx.ui("pickedPre"))}>{P.tx.ui("pickedPre")}</span>
          <CountRoll pos={count} size={96} color={P.amber} />
          <span style={label(P.tx.ui("pickedPost"))}>{P.tx.ui("pickedPost")}</span>
        </div>
      </div>
      <Caption P={P} text={str(props, "caption")} from={f0 + 13} duration={72} g={g} />
      <Flash g={g} cuts={[f0]} />
    </Stage>
  )
}
