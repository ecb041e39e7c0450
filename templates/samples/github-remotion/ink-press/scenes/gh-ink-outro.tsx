// Outro: pieces of every page fly in for a group portrait, and the app's name comes up in their middle.

export const meta = {
  title: "合影 · 研墨",
  description: "导航、项目卡、论文、搜索框和简报飞进画面站好，名字在中间一个字一个字亮起来。",
  params: {
    wordmark: { label: "片尾名字", type: "text", default: "研墨", locales: { en: { label: "Wordmark" } } },
    tagline: {
      label: "名字下的一句话",
      type: "text",
      default: "研究协作台 · 全组都在一页上",
      locales: { en: { label: "Tagline" } },
    },
    f0: "这一幕在影片里的起始帧（每秒 30 帧）；由分镜设置",
    query: {
      label: "搜索框里的词",
      type: "text",
      default: "方言朗读",
      maxLength: 20,
      locales: { en: { label: "Search" } },
    },
    papers: {
      label: "两篇论文",
      type: "list",
      default: [
        { title: "用家乡话朗读时，人会慢多少", tags: "方言 · 语速" },
        { title: "茶馆里也能录清楚的麦克风摆法", tags: "录音 · 噪声" },
      ],
      min: 2,
      max: 2,
      maxLength: 60,
      item: [
        { key: "title", label: "标题" },
        { key: "tags", label: "标签" },
      ],
      locales: { en: { label: "Two papers" } },
    },
    radarLabel: {
      label: "论文上方的小字",
      type: "text",
      default: "今日雷达挑出",
      maxLength: 20,
      locales: { en: { label: "Line above a paper" } },
    },
    linked: {
      label: "论文下方的小字",
      type: "text",
      default: "关联 1 个项目",
      maxLength: 20,
      locales: { en: { label: "Line below a paper" } },
    },
    briefTitle: {
      label: "简报标题",
      type: "text",
      default: "第 30 周 · 研究简报",
      maxLength: 30,
      locales: { en: { label: "Title of the brief" } },
    },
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
 * Holds a value within 0 to 1, so a progress such as (f - 40) / 105 rests at 0 before its window
 * and at 1 after it.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))
/**
 * Doesn't clamp t: a t of 1.01 lands a little past b, so callers that must stay between a and b
 * have to clamp first.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// Time

type Ease = (t: number) => number

/** The timing function cubic-bezier(x1, y1, x2, y2). */
function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  // One coordinate of the curve at parameter u, with its ends fixed at 0 and 1. The same formula
  // serves x, which is time, and y, which is progress.
  const at = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3
  return t => {
    // The ends are returned exactly, without a search, so an animation starts and finishes on its
    // precise values, and times outside the range hold there.
    if (t <= 0 || t >= 1) return clamp01(t)
    let [low, high] = [0, 1]
    // The curve gives x for u, but the caller knows x, so u is found by halving. Twenty halvings
    // narrow it to about a millionth. This needs x to rise with u, which holds while x1 and x2 lie
    // within 0 to 1.
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      if (at(x1, x2, middle) < t) low = middle
      else high = middle
    }
    // The y at that u is the eased value. It may pass 1 when y1 or y2 does, so a result isn't
    // bound to the range 0 to 1.
    return at(y1, y2, (low + high) / 2)
  }
}

/**
 * Curves with a control height above 1, settle and fly, run past the target and come back. Code
 * that turns their result into an opacity or a size that can't be negative has to limit it. The
 * pure marks let a bundler drop curves that nothing uses.
 */
const E = {
  push: /* @__PURE__ */ bez(0.5, 0, 0.25, 1),
  roll: /* @__PURE__ */ bez(0.2, 0.7, 0.2, 1),
  settle: /* @__PURE__ */ bez(0.3, 1.5, 0.5, 1),
  fly: /* @__PURE__ */ bez(0.2, 1.2, 0.4, 1),
  word: /* @__PURE__ */ bez(0.2, 0.8, 0.2, 1),
  soft: /* @__PURE__ */ bez(0.4, 0, 0.6, 1),
  // Two half parabolas that meet at 0.5: 0.25 gives 0.125 and 0.75 gives 0.875. Unlike the bez
  // curves, this one and the next don't clamp t.
  inOutQuad: (t: number) => (t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2),
  outCubic: (t: number) => 1 - (1 - t) ** 3,
}

/** Through the points of a rising list, and no further than its ends. */
function interp(value: number, points: readonly number[], results: readonly number[], ease?: Ease): number {
  // Returning here also ensures that the search below can't find index 0, so next - 1 is a valid
  // index.
  if (value <= points[0]) return results[0]
  const next = points.findIndex(point => value <= point)
  // No point reaches the value, so it lies beyond the last one and the last result holds.
  if (next < 0) return results[results.length - 1]
  // Progress within the one segment that holds the value. The ease is applied to this local
  // progress, so with three or more points it starts afresh in each segment. With points 2, 5, 11,
  // 14 and results 0, 0.12, 0.12, 0, the value 3.5 is halfway through the first segment and gives
  // 0.06.
  const t = (value - points[next - 1]) / (points[next] - points[next - 1] || 1)
  return lerp(results[next - 1], results[next], ease ? ease(t) : t)
}

// Params

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * Reads the default out of the meta declaration, so the default texts are kept in one place. A
 * parameter declared as a bare string, as f0 is, has no default and gives undefined.
 */
function kitDefault(key: string): unknown {
  const declared = (meta.params as Record<string, unknown>)[key]
  // An array or a string is not a declaration with fields, so only plain objects are asked for a
  // default.
  return isPlain(declared) ? declared.default : undefined
}

/**
 * The fallback is worked out only when the caller leaves it out. An empty string counts as given
 * and stays empty; a missing value or one of another type takes the default.
 */
function str({ params }: SceneInput, key: string, fallback = String(kitDefault(key) ?? "")): string {
  return typeof params[key] === "string" ? params[key] : fallback
}

function listOf({ params }: SceneInput, key: string): unknown[] {
  // A given array replaces the default list as a whole, whatever its length. Callers must
  // therefore cope with fewer entries than meta asks for.
  const value = Array.isArray(params[key]) ? params[key] : kitDefault(key)
  return Array.isArray(value) ? value : []
}

/**
 * This list drives both the Project type and the reading of entries in kitText, so a field added
 * here reaches both. The as const is what lets the type see the single names.
 */
const PROJECT_KEYS = ["title", "desc", "owner", "client", "field", "tags", "age"] as const
/**
 * Every field is a text except tags, which is typed as a list because kitText splits it.
 */
type Project = Record<Exclude<(typeof PROJECT_KEYS)[number], "tags">, string> & { tags: string[] }

/**
 * Gives a text for any input: a number is written out, while a missing record, a missing key or
 * another type becomes an empty string. That lets callers pass a list entry that may not exist.
 */
function fieldOf(record: unknown, key: string): string {
  const value = isPlain(record) ? record[key] : undefined
  return typeof value === "string" || typeof value === "number" ? String(value) : ""
}

/** The texts of the app that the film shows. */
function kitText(props: SceneInput) {
  // The texts are declared under flat names such as ui.logo but arrive nested in one ui object.
  // Each name is looked up there first and falls back to its own default, so a partly filled
  // object still works.
  const given = isPlain(props.params.ui) ? props.params.ui : {}
  const ui = (name: string) => (typeof given[name] === "string" ? given[name] : String(kitDefault(`ui.${name}`) ?? ""))
  const list = (name: string): string[] => {
    const value = Array.isArray(given[name]) ? given[name] : kitDefault(`ui.${name}`)
    return Array.isArray(value) ? value.map(String) : []
  }
  // An entry that isn't an object turns into a project of empty texts instead of raising an error.
  // Missing fields stay empty; they are not filled from the default projects.
  const projects = listOf(props, "projects").map(entry => {
    const texts = Object.fromEntries(PROJECT_KEYS.map(key => [key, fieldOf(entry, key)])) as Record<string, string>
    // One text holds all the tags: "方言 · 录音" becomes two. Splitting an empty text yields one empty
    // piece, which the filter below removes so that no blank pill is drawn.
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
    // Fills only the first {n}: the default pattern with 3 reads "3 个项目". A pattern without {n} is
    // shown as it is.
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
 * Cuts the pairs of digits after the hash, so #f2eee6 gives 242, 238, 230. It relies on the
 * six-digit form that palette enforces with HEX.
 */
const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Blends each channel on its own, and t must stay within 0 to 1 for the result to remain a valid
 * colour. With the default paper and ink, 0.12 turns 242, 238, 230 towards 19, 17, 15 and gives
 * #d7d3cc.
 */
function mixHex(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((value, i) => Math.round(lerp(value, to[i], t)))
  // Channels below 16 have a single hex digit; without the padding the colour would come out too
  // short.
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

const rgba = (color: string, alpha: number) => `rgba(${channels(color).join()},${alpha})`

/**
 * Gathers the texts and all the colours into one object that the components receive as P. Only
 * background, text, accent and muted come from the theme; the other shades are blended from them,
 * so a new theme recolours cards, lines and fields together.
 */
function palette(props: SceneInput) {
  const { theme } = props
  // Short hex, names and rgb() notations fail the test and take the fallback, because channels can
  // read only six digits. Each colour falls back on its own.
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
 * Taken from what palette returns, so a shade added there is known to every component at once.
 */
type Pal = ReturnType<typeof palette>

const CJK = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/
const SANS = '"Inter", "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", system-ui, sans-serif'
const MONO = '"JetBrains Mono", Menlo, Consolas, "DejaVu Sans Mono", "Noto Sans CJK SC", monospace'
const SERIF = '"Source Han Serif SC", "Songti SC", "Noto Serif CJK SC", "SimSun", Georgia, serif'
const LATIN_SERIF = 'Georgia, "Noto Serif", "Times New Roman", serif'
/**
 * One character in the CJK ranges is enough to set the whole text in the CJK serif. The wordmark
 * calls this letter by letter, so there a mixed name gets a face for each letter.
 */
const accentFont = (text: string) => (CJK.test(text) ? SERIF : LATIN_SERIF)

// The frame

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }

function Stage({ props, bg, children }: { props: SceneInput; bg: string; children: ReactNode }) {
  // The smaller ratio makes the whole 1920 by 1080 frame fit. In a 1080 by 1080 output it is
  // 0.5625, so the picture is 607.5 high and the next line moves it down by 236.25; the bands
  // above and below show bg.
  const fit = Math.min(props.width / 1920, props.height / 1080)
  // The translation stands before the scale and is therefore in output pixels. This works together
  // with the origin at the top left corner; a centred origin would shift the picture.
  const place = `translate(${(props.width - 1920 * fit) / 2}px, ${(props.height - 1080 * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: bg }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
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
  persp?: number
}
/**
 * Every angle and the perspective must be present here, since PageCam puts them into its transform
 * without defaults.
 */
type Cam = Required<Omit<CamKey, "frame">>

type PageCamProps = { cam: Cam; pageH: number; bg: string; filter?: string; dof?: number; children: ReactNode }

/** Shows a page, laid out in its own pixels, with the point (cx, cy) in the middle of the frame. */
function PageCam({ cam, pageH, bg, filter, dof = 0, children }: PageCamProps) {
  // The page's transform works from right to left: the point (cx, cy) moves to the origin, is
  // scaled, then turned, and only then put at the frame's middle. The turn therefore pivots on
  // that point, which stays in the middle at any zoom or angle.
  const turn = `rotateY(${cam.rotY}deg) rotateX(${cam.rotX}deg) rotateZ(${cam.rotZ}deg)`
  // Blurs fully over the top 45 percent of the strip and then fades out, so the blurred band ends
  // without a visible edge.
  const mask = "linear-gradient(#000 45%, transparent)"
  // The perspective grows with the zoom so that the page keeps the same foreshortening when it is
  // enlarged. A persp of 1400 at zoom 0.75 becomes 1050px.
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
 * i is the index into the projects, x and y the corner on the page, h the height; q, exp and paper
 * are the numbers of questions, experiments and papers that the card prints.
 */
type CardData = { i: number; x: number; y: number; h: number; q: number; exp: number; paper: number }

/** Three cards in a row under each header, section after section. */
function board(sections: readonly (readonly number[])[], top: number, gap: number) {
  // A running position down the page: each section takes 32 pixels for its header, then its rows,
  // then the gap. Its final value is the page height.
  let y = top
  const headers: { y: number; n: number }[] = []
  const cards: CardData[] = []
  for (const projects of sections) {
    headers.push({ y, n: projects.length })
    y += 32
    for (const [at, i] of projects.entries()) {
      // The position within the section decides the place: the remainder by 3 picks the column and
      // the quotient the row. The second card of a section starts at 408 + 374 = 782.
      const place = { x: COLUMN + (at % 3) * (CARD_W + CARD_GAP), y: y + Math.floor(at / 3) * (CARD_H + CARD_GAP) }
      // The number of cards so far is also the index this card will get. The figures are derived
      // from it, so they vary from card to card yet stay the same in every frame: k = 3 gives 4
      // questions, 3 experiments and 4 papers.
      const k = cards.length
      cards.push({ i, ...place, h: CARD_H, q: 3 + ((k * 5) % 7), exp: 2 + ((k * 3) % 8), paper: 1 + ((k * 7) % 9) })
    }
    // An incomplete row counts as a full one. With one row each, a section takes 32 + 330 + 36 =
    // 398 pixels, so the four sections starting at 210 end at 1802.
    y += Math.ceil(projects.length / 3) * (CARD_H + CARD_GAP) + gap
  }
  return { headers, cards, height: y }
}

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
/**
 * The sections list the projects 0 to 9 in order, so an index here is also the project's index.
 * ElBody picks its cards by these numbers, and reordering the sections would change which projects
 * fly in.
 */
const CARDS = /* @__PURE__ */ BOARD.cards
const PAGE_H = /* @__PURE__ */ BOARD.height

/**
 * Takes the full width of its parent, so the same bar serves the 1920 page and the 1240 wide
 * flying piece. Inactive tabs keep a transparent underline so that all tabs have equal height.
 * Member discs show the first character of a name, and their margin of -18 against the gap of 14
 * makes them overlap by 4 pixels.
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
 * A query is shown large and bold. Without one the muted hint appears, unless the caret is on, in
 * which case the field stays empty as if someone were about to type. Any ripple other than 0 draws
 * the same ring round the filter button.
 */
function SearchBar({ P, query = "", caret = false, ripple = 0 }: SearchBarProps) {
  // Shared by the input and the button so that they match in height. The borders count within the
  // 52 pixels and leave 50, which is the line height that centres the button's text.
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

function SectionHeader({ P, at, y, n }: { P: Pal; at: number; y: number; n: number }) {
  // Spans the same column as the cards, so the title lines up with the first card and the count
  // with the right edge of the third.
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
 * Draws the card but doesn't place it: c.x and c.y are left to the caller, whose style is applied
 * last and can override anything. A hot value above 0 is the alpha of an amber ring, which is laid
 * out absolutely and so needs a position in that style.
 */
function ProjectCard({ c, P, style, hot = 0 }: { c: CardData; P: Pal; style?: CSSProperties; hot?: number }) {
  // When the list has no project at this index, the empty tags keep the map below from failing,
  // and the other fields are undefined, which React renders as nothing.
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

/**
 * cards is either a switch for all of them or a list of the card indexes to show. A search node
 * takes the place of the standard bar.
 */
type DashboardProps = { P: Pal; cards?: boolean | readonly number[]; sections?: boolean; search?: ReactNode }

function Dashboard({ P, cards = true, sections = true, search }: DashboardProps) {
  // Both headings share this line; the right one is set 1920 - 408 - 1104 = 408 pixels from the
  // edge, where the column ends.
  const heading = { position: "absolute", top: 88, fontFamily: SANS, fontSize: 13 } as const
  return (
    <div style={{ position: "absolute", left: 0, top: 0, width: 1920, height: PAGE_H, background: P.page }}>
      <NavBar P={P} />
      <div style={{ ...heading, left: COLUMN, color: P.ink, fontWeight: 600 }}>{P.tx.all}</div>
      <div style={{ ...heading, right: 1920 - COLUMN - COLUMN_W, color: P.muted }}>{P.tx.stats}</div>
      {search ?? <SearchBar P={P} />}
      {sections && SECTIONS.map((section, i) => <SectionHeader key={i} P={P} at={i} {...section} />)}
      {CARDS.map((card, i) => {
        // Hidden cards leave their place empty, because the positions come from the board and not
        // from the flow of the page.
        const isShown = typeof cards === "boolean" ? cards : cards.includes(i)
        return (
          isShown && <ProjectCard key={i} c={card} P={P} style={{ position: "absolute", left: card.x, top: card.y }} />
        )
      })}
    </div>
  )
}
// end of kit

type El = {
  /**
   * Also chooses the body in ElBody and serves as the React key, so it must be unique and known
   * there.
   */
  key: string
  /**
   * The frame at which the piece appears; its flight lasts 12 frames from there.
   */
  cue: number
  /**
   * The resting centre in frame pixels. Rotation and scale turn about this point, so they don't
   * move it.
   */
  cx: number
  cy: number
  /**
   * Width and height before scaling. A piece of 356 at scale 1.28 covers about 456 pixels.
   */
  w: number
  h: number
  /**
   * The starting distance from the resting centre, in frame pixels; it shrinks to 0 during the
   * flight.
   */
  dx: number
  dy: number
  /**
   * The lean that remains at rest. The flight starts at twice this angle.
   */
  rot: number
  /**
   * The size at rest; the flight starts 12 percent larger.
   */
  scale: number
  radius: number
}

/**
 * The order is that of the cues and also that of painting, so a later piece lies over an earlier
 * one where they overlap. The last cue, 27, lands at frame 39, just before the first letter of the
 * name starts at 42. Pieces showing a project card use the card's own 356 by 312, since the box
 * clips whatever exceeds it.
 */
const ELS: El[] = [
  { key: "nav", cue: 2, cx: 960, cy: 92, w: 1240, h: 64, dx: 0, dy: -420, rot: -1, scale: 1.12, radius: 14 },
  { key: "card1", cue: 5, cx: 1640, cy: 330, w: 356, h: 312, dx: 900, dy: -200, rot: 5, scale: 1.18, radius: 16 },
  { key: "paper1", cue: 8, cx: 330, cy: 850, w: 600, h: 230, dx: -1000, dy: 300, rot: 4, scale: 0.94, radius: 12 },
  { key: "hero", cue: 11, cx: 290, cy: 380, w: 356, h: 312, dx: -900, dy: -100, rot: -5, scale: 1.28, radius: 16 },
  { key: "card7", cue: 14, cx: 1650, cy: 790, w: 356, h: 312, dx: 900, dy: 200, rot: -4, scale: 1.2, radius: 16 },
  { key: "search", cue: 17, cx: 750, cy: 218, w: 460, h: 60, dx: -200, dy: -600, rot: 2, scale: 1.15, radius: 10 },
  { key: "stats", cue: 20, cx: 1222, cy: 226, w: 380, h: 56, dx: 300, dy: -600, rot: -2, scale: 1.1, radius: 10 },
  { key: "paper3", cue: 23, cx: 1140, cy: 940, w: 600, h: 230, dx: 200, dy: 700, rot: -3, scale: 0.82, radius: 12 },
  { key: "brief", cue: 27, cx: 966, cy: 775, w: 620, h: 64, dx: -200, dy: 800, rot: -2, scale: 1.05, radius: 8 },
]

/**
 * Built once when the module loads, so a mote keeps its path from frame to frame, and its position
 * depends on the frame number alone.
 */
const DUST = /* @__PURE__ */ Array.from({ length: 34 }, (_, i) => {
  // Each mote has its own seed, and each property takes the next number drawn. Adding or moving a
  // draw changes the properties after it, but not the other motes.
  const random = seeded(700 + i)
  return {
    x: 1920 * random(),
    y0: 1080 * random(),
    rise: 0.5 + 1.3 * random(),
    freq: 0.02 + 0.04 * random(),
    phase: 6.28 * random(),
    amp: 6 + 18 * random(),
    size: 3 + 5 * random(),
    opacity: 0.15 + 0.3 * random(),
  }
})

/**
 * Starts gently and never overshoots, so the scales and letter spacing driven by it stay between
 * their two ends.
 */
const MARK = bez(0.3, 0, 0.2, 1)

function ElBody({ props, P, name }: { props: SceneInput; P: Pal; name: string }) {
  // Fills the box that Element sizes from w and h, so these bodies need no measures of their own.
  const panel: CSSProperties = {
    boxSizing: "border-box",
    width: "100%",
    height: "100%",
    border: `1px solid ${P.line}`,
    background: P.card,
    color: P.ink,
    fontFamily: SANS,
    whiteSpace: "pre",
  }
  // Indexes into CARDS for the three pieces that are project cards. Since 0 is a valid index, the
  // test below compares with undefined; a plain truth test would lose card1.
  const card = { hero: 3, card1: 0, card7: 6 }[name]
  if (card !== undefined) return <ProjectCard c={CARDS[card]} P={P} />
  if (name === "nav") return <NavBar P={P} />
  if (name === "paper1" || name === "paper3") {
    // A given list may hold fewer than two papers. The entry is then undefined, and fieldOf turns
    // it into empty texts.
    const paper = listOf(props, "papers")[name === "paper1" ? 0 : 1]
    const title = fieldOf(paper, "title")
    return (
      <div style={{ ...panel, padding: "28px 34px", borderRadius: 12 }}>
        <div style={{ color: P.amber, fontFamily: MONO, fontSize: 18, letterSpacing: 2 }}>
          {str(props, "radarLabel")}
        </div>
        <div
          style={{
            marginTop: 14,
            fontFamily: accentFont(title),
            fontSize: 36,
            fontWeight: 700,
            lineHeight: 1.25,
            whiteSpace: "normal",
          }}
        >
          {title}
        </div>
        <div
          style={{ marginTop: 16, color: P.muted, fontSize: 20 }}
        >{`${fieldOf(paper, "tags")} · ${str(props, "linked")}`}</div>
      </div>
    )
  }
  if (name === "search") {
    return (
      <div
        style={{
          ...panel,
          display: "flex",
          alignItems: "center",
          gap: 12,
          padding: "0 20px",
          borderRadius: 10,
          background: P.field,
          fontSize: 18,
        }}
      >
        <svg
          viewBox="0 0 18 18"
          width={18}
          height={18}
          fill="none"
          stroke={P.muted}
          strokeWidth="2"
          strokeLinecap="round"
        >
          <path d="M2 7.5a5.5 5.5 0 1 0 11 0a5.5 5.5 0 1 0-11 0M11.5 11.5L16 16" />
        </svg>
        {str(props, "query")}
      </div>
    )
  }
  if (name === "stats") {
    // These figures belong to the scene and aren't summed from the board; only the labels can be
    // changed through the parameters.
    const counts = [
      [P.tx.questions, 9],
      [P.tx.experiments, 5],
      [P.tx.papers, 1],
    ]
    return (
      <div
        style={{
          ...panel,
          display: "flex",
          alignItems: "center",
          justifyContent: "space-evenly",
          borderRadius: 10,
          color: P.muted,
          fontFamily: MONO,
          fontSize: 15,
        }}
      >
        {counts.map(([label, n]) => (
          <span key={label}>
            {label} <b style={{ color: P.ink }}>{n}</b>
          </span>
        ))}
      </div>
    )
  }
  // Reached by the brief, and also by any key that no branch above knows.
  const title = str(props, "briefTitle")
  return (
    <div
      style={{
        ...panel,
        display: "flex",
        alignItems: "center",
        justifyContent: "space-between",
        padding: "0 26px",
        borderRadius: 8,
      }}
    >
      <span style={{ fontFamily: accentFont(title), fontSize: 20, fontWeight: 700 }}>{title}</span>
      <span style={{ color: P.muted, fontSize: 14 }}>{P.tx.members.join(" · ")}</span>
    </div>
  )
}

function Element({ props, P, el, f }: { props: SceneInput; P: Pal; el: El; f: number }) {
  // Before its cue a piece isn't rendered at all, so the progress below never starts from a
  // negative time.
  if (f < el.cue) return null
  // Linear progress over 12 frames. It governs the ghost, while the eased t governs the movement.
  const lin = clamp01((f - el.cue) / 12)
  // The curve overshoots: about 7 frames in, t peaks near 1.0125, so the piece slips slightly past
  // its place and settles back.
  const t = lin === 0 ? 0 : lin === 1 ? 1 : E.fly(lin)
  // How far the piece still is above the page, for the shadow. During the overshoot 1 - t is
  // negative, and the floor of 0 keeps the shadow from shrinking below its resting size.
  const air = Math.max(0, 1 - t)
  // Positions a copy at the current progress, with extra pushing it back along its path. For the
  // hero, t = 0 gives a shift of -900 and -100, a turn of -10 degrees and a scale of about 1.43; t
  // = 1 gives no shift, -5 degrees and 1.28. The translation is written first so that it isn't
  // turned or scaled.
  const place = (extra: number): CSSProperties => ({
    position: "absolute",
    left: el.cx - el.w / 2,
    top: el.cy - el.h / 2,
    width: el.w,
    height: el.h,
    borderRadius: el.radius,
    overflow: "hidden",
    transform: `translate(${el.dx * (1 - t + extra)}px, ${el.dy * (1 - t + extra)}px) rotate(${el.rot * (2 - t)}deg) scale(${el.scale * (1.12 - 0.12 * t)})`,
  })
  // An opened rgba text that the shadow below completes with an alpha and a bracket; the alpha
  // falls from 0.26 in flight to 0.16 at rest.
  const warm = "rgba(70,48,22,"
  // Used twice, for the ghost and for the piece itself, so both show the same content.
  const body = <ElBody props={props} P={P} name={el.key} />
  // Six frames starting with the landing, during which the halo fades from 0.35 towards 0.
  const glow = f >= el.cue + 12 && f < el.cue + 18
  // Half the scaled width, so the halo reaches the sides of the piece: about 228 pixels for the
  // hero.
  const radius = 0.5 * el.w * el.scale
  // The ghost comes first and so lies behind the piece, 8 percent of the way back: 72 pixels for
  // the hero. The piece fades in over 3 frames, and from frame 42 to 50 it dims to 0.88, while the
  // name starts to appear.
  return (
    <>
      {lin > 0.05 && lin < 0.95 && (
        <div style={{ ...place(0.08), opacity: 0.2 * (1 - lin), filter: "blur(8px)" }}>{body}</div>
      )}
      <div
        style={{
          ...place(0),
          opacity: clamp01((f - el.cue) / 3) * (1 - 0.12 * clamp01((f - 42) / 8)),
          boxShadow: `0 ${10 + 26 * air}px ${24 + 46 * air}px ${warm}${0.16 + 0.1 * air}), 0 2px 6px ${warm}.08)`,
        }}
      >
        {body}
      </div>
      {glow && (
        <div
          style={{
            position: "absolute",
            left: el.cx - radius,
            top: el.cy - radius,
            width: 2 * radius,
            height: 2 * radius,
            background: `radial-gradient(circle closest-side, ${rgba(P.amberLite, 0.5)}, ${rgba(P.amberLite, 0)} 70%)`,
            opacity: 0.35 * (1 - (f - el.cue - 12) / 6),
          }}
        />
      )}
    </>
  )
}

function Light({ f, P }: { f: number; P: Pal }) {
  // The middle of a 600 pixel band of light that crosses from left to right. At frame 14 part of
  // the band is still inside the frame, but its opacity has reached 0 by then, so it doesn't
  // vanish with a jump.
  const sweep = interp(f, [2, 14], [-700, 2020], bez(0.4, 0, 0.6, 1))
  const warm = "rgba(255,246,226,"
  return (
    <>
      {DUST.map(({ x, y0, rise, freq, phase, amp, size, opacity }, i) => {
        // Motes rise and come back at the bottom. The remainder of a negative number is negative
        // in JavaScript, hence the added 1080 and the second remainder: -50 becomes 1030.
        const top = (((y0 - f * rise) % 1080) + 1080) % 1080
        // Sways round the starting x by at most amp pixels; the phase keeps the motes from
        // swinging in step.
        const left = x + Math.sin(f * freq + phase) * amp
        const color = mixHex(P.amber, "#ffffff", 0.45)
        return (
          <div
            key={i}
            style={{
              position: "absolute",
              left,
              top,
              width: size,
              height: size,
              borderRadius: "50%",
              background: color,
              opacity,
            }}
          />
        )
      })}
      <div
        style={{
          ...FULL,
          left: sweep - 300,
          width: 600,
          background: `linear-gradient(90deg, ${warm}0), ${warm}.9), ${warm}0))`,
          opacity: 2.2 * interp(f, [2, 5, 11, 14], [0, 0.12, 0.12, 0]),
        }}
      />
      <div
        style={{
          ...FULL,
          background: `radial-gradient(ellipse 350px 180px at 960px 470px, ${warm}.95), ${warm}.35) 55%, ${warm}0) 75%)`,
          opacity: interp(f, [42, 50, 58], [0, 0.5, 0.25]),
        }}
      />
      <div
        style={{
          ...FULL,
          background: "radial-gradient(ellipse 700px 450px at 50% 50%, transparent 55%, rgba(60,38,14,.7) 100%)",
          opacity: interp(f, [42, 54], [0, 0.1]),
        }}
      />
    </>
  )
}

function Wordmark({ props, P, f }: { props: SceneInput; P: Pal; f: number }) {
  // The letters move apart from 0.04em to 0.08em. For a name of two letters this begins after the
  // last one has settled at frame 54.
  const spacing = interp(f, [62, 66], [0.04, 0.08], MARK)
  // The thick rule grows from its centre until frame 70, and the thin thread, 660 pixels wide,
  // gets there by 66 and then fades out by 72.
  const rule = interp(f, [58, 70], [0, 1], MARK)
  const thread = interp(f, [58, 66], [0, 1], MARK)
  // Starts at frame 68, while the rule is still growing, and is complete at 80; it drives both the
  // opacity and a rise of 10 pixels.
  const tagline = clamp01((f - 68) / 12)
  return (
    <div
      style={{
        ...FULL,
        display: "flex",
        flexDirection: "column",
        alignItems: "center",
        justifyContent: "center",
        whiteSpace: "pre",
      }}
    >
      <div
        style={{
          display: "flex",
          fontSize: 190,
          fontWeight: 700,
          lineHeight: 1.05,
          letterSpacing: `${spacing}em`,
          color: P.ink,
        }}
      >
        {[...str(props, "wordmark")].map((letter, k) => {
          // Each letter starts 4 frames after the one before and takes 8, so neighbours overlap:
          // the first runs from 42 to 50, the second from 46 to 54. A longer name finishes later,
          // and the fifth letter would still be appearing when the rule starts at 58.
          const t = interp(f, [42 + 4 * k, 50 + 4 * k], [0, 1], E.word)
          // The filter is removed altogether near the end, so the resting letter is drawn without
          // one.
          const filter = t < 0.99 ? `blur(${8 * (1 - t)}px)` : undefined
          // The letter comes from 28 pixels lower and 35 percent larger; halfway, at t = 0.5, it
          // is 14 pixels low at a scale of 1.175.
          const transform = `translateY(${28 * (1 - t)}px) scale(${1.35 - 0.35 * t})`
          // Letters may repeat in a name, so the position is the key.
          return (
            <span key={k} style={{ fontFamily: accentFont(letter), opacity: t, filter, transform }}>
              {letter}
            </span>
          )
        })}
      </div>
      <div style={{ position: "relative", width: 260, height: 6, marginTop: 34 }}>
        <div
          style={{ position: "absolute", inset: 0, borderRadius: 3, background: P.amber, transform: `scaleX(${rule})` }}
        />
        <div
          style={{
            position: "absolute",
            left: -200,
            right: -200,
            top: 2,
            height: 2,
            background: P.amberLite,
            transform: `scaleX(${thread})`,
            opacity: interp(f, [66, 72], [1, 0]),
          }}
        />
      </div>
      <div
        style={{
          marginTop: 30,
          color: P.muted,
          fontFamily: SANS,
          fontSize: 30,
          letterSpacing: "0.3em",
          opacity: tagline,
          transform: `translateY(${10 * (1 - tagline)}px)`,
        }}
      >
        {str(props, "tagline")}
      </div>
    </div>
  )
}

export default function Outro(props: SceneInput) {
  // All the timings in the scene count from this frame number, and nothing is stored between
  // frames, so any frame can be rendered on its own.
  const f = props.frame
  const P = palette(props)
  // Over the first 40 frames the group straightens from a tilt of 4 degrees and shrinks from 1.06
  // to 1, so it is level once the last piece has landed.
  const crane = interp(f, [0, 40], [0, 1], MARK)
  // Takes over at frame 40, where crane ends, and enlarges the group steadily to 1.035 at frame
  // 145, so the picture doesn't stand still while the name is read.
  const push = clamp01((f - 40) / 105)
  // The page behind goes out of focus while the pieces arrive, reaching 14 pixels at frame 24; the
  // pieces lie outside the filtered page and stay sharp.
  const blur = interp(f, [0, 24], [0, 14], bez(0.4, 0, 0.4, 1))
  const veil = mixHex(P.page, "#ffffff", 0.15)
  // A pale veil over the page, densest in the middle, where the name will stand, and thinner
  // towards the edges.
  const light = `radial-gradient(ellipse 600px 400px at 50% 48%, ${rgba(veil, 0.82)}, ${rgba(veil, 0.55)} 60%, ${rgba(veil, 0.35)})`
  // The camera stays fixed on the page; the movement comes from the group around it, so the page
  // and the flying pieces tilt and scale as one.
  const cam = { cx: 960, cy: 700, zoom: 0.75, rotX: 0, rotY: 0, rotZ: 0, persp: 1400 }
  // The order sets the layers: page, veil, pieces, light, name. The light and the name lie outside
  // the tilted group and don't move with it. Everything inside fades from frame 133 to 145, with
  // half its opacity left at 139, and leaves the page colour of the stage.
  return (
    <Stage props={props} bg={P.page}>
      <div style={{ ...FULL, opacity: clamp01((145 - f) / 12) }}>
        <div style={{ ...FULL, perspective: "1400px", perspectiveOrigin: "50% 45%" }}>
          <div
            style={{
              ...FULL,
              transform: `rotateX(${4 * (1 - crane)}deg) scale(${1.06 - 0.06 * crane + 0.035 * push})`,
            }}
          >
            <PageCam
              cam={cam}
              pageH={PAGE_H}
              bg={P.page}
              filter={`saturate(0.9)${blur > 0.05 ? ` blur(${blur}px)` : ""}`}
            >
              <Dashboard P={P} />
            </PageCam>
            <div style={{ ...FULL, background: light }} />
            {ELS.map(el => (
              <Element key={el.key} props={props} P={P} el={el} f={f} />
            ))}
          </div>
        </div>
        <Light f={f} P={P} />
        <Wordmark props={props} P={P} f={f} />
      </div>
    </Stage>
  )
}
