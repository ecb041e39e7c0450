// Opening: a press mark, the app's name in ink, then the camera goes down to one card on the board and lifts it out.

export const meta = {
  title: "开场 · 研墨",
  description: "琥珀色十字落在纸上，名字一个字一个字盖下来；镜头斜着推近项目墙，一张卡片浮出页面。",
  params: {
    wordmark: { label: "片头名字", type: "text", default: "研墨", locales: { en: { label: "Wordmark" } } },
    kicker: {
      label: "名字下的小字",
      type: "text",
      default: "研究协作台 · RESEARCH DESK",
      locales: { en: { label: "Line under the wordmark" } },
    },
    noteLine1: {
      label: "旁注第一行",
      type: "text",
      default: "每个项目一张卡，",
      locales: { en: { label: "Note, first line" } },
    },
    noteLine2: {
      label: "旁注第二行",
      type: "text",
      default: "谁在做，一眼看到",
      locales: { en: { label: "Note, second line" } },
    },
    caption: {
      label: "底部字幕",
      type: "text",
      default: "10 个项目进行中 · 4 位研究员",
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

/**
 * Keeps shares of time and opacities between 0 and 1; values inside that range are unchanged.
 */
const clamp01 = (v: number) => Math.min(1, Math.max(0, v))
/**
 * A t outside 0 to 1 extends the line beyond a or b. The lift of the card relies on this, since
 * its curve overshoots.
 */
const lerp = (a: number, b: number, t: number) => a + (b - a) * t

// Time

type Ease = (t: number) => number

/** The timing function cubic-bezier(x1, y1, x2, y2). */
function bez(x1: number, y1: number, x2: number, y2: number): Ease {
  // A cubic Bézier in one dimension, with its ends fixed at 0 and 1. The same formula serves x and
  // y; only the control values differ.
  const at = (a: number, b: number, u: number) => 3 * a * u * (1 - u) ** 2 + 3 * b * u ** 2 * (1 - u) + u ** 3
  return t => {
    // Exact ends matter here because parts of the scene are dropped by comparing with them, such
    // as the beam when its laps reach 2.
    if (t <= 0 || t >= 1) return clamp01(t)
    // The parameter that belongs to time t is enclosed between low and high, and the loop halves
    // that span. It needs an x that rises all the way, so x1 and x2 must stay within 0 and 1.
    let [low, high] = [0, 1]
    for (let step = 0; step < 20; step++) {
      const middle = (low + high) / 2
      // The curve is still earlier than t here, so everything below the middle can be ruled out.
      if (at(x1, x2, middle) < t) low = middle
      else high = middle
    }
    // The height at the parameter found, so time goes in and progress comes out.
    return at(y1, y2, (low + high) / 2)
  }
}

/**
 * Built once when the module loads and shared by all frames. The curve fly climbs slightly over 1
 * near its end, which lets the lifted card rise a little too high and settle back; push, word and
 * soft stay between 0 and 1.
 */
const E = {
  push: /* @__PURE__ */ bez(0.5, 0, 0.25, 1),
  roll: /* @__PURE__ */ bez(0.2, 0.7, 0.2, 1),
  settle: /* @__PURE__ */ bez(0.3, 1.5, 0.5, 1),
  fly: /* @__PURE__ */ bez(0.2, 1.2, 0.4, 1),
  word: /* @__PURE__ */ bez(0.2, 0.8, 0.2, 1),
  soft: /* @__PURE__ */ bez(0.4, 0, 0.6, 1),
  // Symmetrical, so half of the time is half of the way. The card's descent from 196 to 206 is
  // therefore half done at 201.
  inOutQuad: (t: number) => (t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2),
  outCubic: (t: number) => 1 - (1 - t) ** 3,
}

/** Through the points of a rising list, and no further than its ends. */
function interp(value: number, points: readonly number[], results: readonly number[], ease?: Ease): number {
  // Before the first point the first result holds, so an effect can be computed long before its
  // cue. It also makes sure there is a point to the left for the steps below.
  if (value <= points[0]) return results[0]
  // The right end of the stretch that contains the value. With points out of order the wrong
  // stretch would be found.
  const next = points.findIndex(point => value <= point)
  // After the last point the last result stays, which is how finished moves keep their end state.
  if (next < 0) return results[results.length - 1]
  // With value 208 and points [204, 207, 212] the stretch is 207 to 212 and t is 0.2.
  const t = (value - points[next - 1]) / (points[next] - points[next - 1] || 1)
  // Continuing that example with results [1, 0.985, 1] gives 0.985 + 0.015 * 0.2 = 0.988. With an
  // ease, t is bent first, afresh in each stretch.
  return lerp(results[next - 1], results[next], ease ? ease(t) : t)
}

/** The frame of the film; `frame` is the scene's. */
const globalFrame = ({ params, frame }: SceneInput) => (Number(params.f0) || 0) + frame

// Params

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value)

/**
 * Looks a key up in this scene's own meta and returns its default, or undefined for an unknown key
 * or one declared as a bare string.
 */
function kitDefault(key: string): unknown {
  const declared = (meta.params as Record<string, unknown>)[key]
  return isPlain(declared) ? declared.default : undefined
}

/**
 * The fallback is worked out only when the caller gives none. An empty string counts as given and
 * hides the text instead of bringing the default back.
 */
function str({ params }: SceneInput, key: string, fallback = String(kitDefault(key) ?? "")): string {
  return typeof params[key] === "string" ? params[key] : fallback
}

/**
 * Type and length of the entries are not checked, so each reader converts or guards what it takes
 * out.
 */
function listOf({ params }: SceneInput, key: string): unknown[] {
  const value = Array.isArray(params[key]) ? params[key] : kitDefault(key)
  return Array.isArray(value) ? value : []
}

/**
 * The order does not matter to the loop in kitText, but each name must match the key used in the
 * project records.
 */
const PROJECT_KEYS = ["title", "desc", "owner", "client", "field", "tags", "age"] as const
/**
 * All fields are plain text except the tags, which kitText has already split for the card to map
 * over.
 */
type Project = Record<Exclude<(typeof PROJECT_KEYS)[number], "tags">, string> & { tags: string[] }

/**
 * Never throws and never returns undefined: an entry that is null, a list or a bare string reads
 * as empty text for each key.
 */
function fieldOf(record: unknown, key: string): string {
  const value = isPlain(record) ? record[key] : undefined
  return typeof value === "string" || typeof value === "number" ? String(value) : ""
}

/** The texts of the app that the film shows. */
function kitText(props: SceneInput) {
  // Anything but a plain object, a list included, counts as no texts given, and then all of them
  // come from meta.
  const given = isPlain(props.params.ui) ? props.params.ui : {}
  // The name is looked up twice in different forms: as `logo` in the given object and as "ui.logo"
  // among the defaults.
  const ui = (name: string) => (typeof given[name] === "string" ? given[name] : String(kitDefault(`ui.${name}`) ?? ""))
  // The same rule for lists. Their length is not enforced, so users of a list must allow for an
  // index that finds nothing.
  const list = (name: string): string[] => {
    const value = Array.isArray(given[name]) ? given[name] : kitDefault(`ui.${name}`)
    return Array.isArray(value) ? value.map(String) : []
  }
  // A project's position in this list is its identity: CardData.i points into it, so entries must
  // not be filtered or sorted here.
  const projects = listOf(props, "projects").map(entry => {
    const texts = Object.fromEntries(PROJECT_KEYS.map(key => [key, fieldOf(entry, key)])) as Record<string, string>
    // Splits at the middle dot and trims, so "雨量·时刻表" and "雨量 · 时刻表" give the same two tags.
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
    // Called by SectionHeader with the number of cards in its section. A replacement function is
    // inserted literally, whereas a replacement string would have its dollar signs interpreted.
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
 * Three numbers from 0 to 255, in the order red, green, blue. The fixed cuts at 1, 3 and 5 are the
 * reason why palette refuses other colour forms.
 */
const channels = (color: string) => [1, 3, 5].map(at => Number.parseInt(color.slice(at, at + 2), 16))

/**
 * Works in plain RGB and returns the six-digit form again, so a mixed shade can itself be mixed or
 * passed to rgba. The paper's red, 242, mixed 0.12 towards the ink's 19 gives 215.24, so 215.
 */
function mixHex(a: string, b: string, t: number): string {
  const to = channels(b)
  const mixed = channels(a).map((value, i) => Math.round(lerp(value, to[i], t)))
  // Each channel must give two digits, since the result is cut by position when it is used again.
  return `#${mixed.map(value => value.toString(16).padStart(2, "0")).join("")}`
}

/**
 * Used where a shade has to fade or let the page show through, as in the glow, the marker and the
 * ring on a card.
 */
const rgba = (color: string, alpha: number) => `rgba(${channels(color).join()},${alpha})`

/**
 * Lighter surfaces are the paper mixed with white, and lines are the paper mixed with ink, so
 * contrast follows the theme. It runs for each frame and depends on nothing but the props.
 */
function palette(props: SceneInput) {
  const { theme } = props
  // An absent colour and one in another notation are treated alike. Each colour falls back alone,
  // so a theme may set just one.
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
 * Follows the object built above, the texts in tx included.
 */
type Pal = ReturnType<typeof palette>

/**
 * Tested on whole texts to choose a face and on single characters to estimate widths in Note.
 * Full-width punctuation such as "，" matches, as it takes a full square.
 */
const CJK = /[\u2e80-\u9fff\uf900-\ufaff\uff00-\uffef]/
const SANS = '"Inter", "PingFang SC", "Noto Sans CJK SC", "Microsoft YaHei", system-ui, sans-serif'
/**
 * Names are tried in order for each character. The CJK face before the generic one gives mixed
 * lines, such as the default kicker, their Chinese letters.
 */
const MONO = '"JetBrains Mono", Menlo, Consolas, "DejaVu Sans Mono", "Noto Sans CJK SC", monospace'
const SERIF = '"Source Han Serif SC", "Songti SC", "Noto Serif CJK SC", "SimSun", Georgia, serif'
const LATIN_SERIF = 'Georgia, "Noto Serif", "Times New Roman", serif'
/**
 * Title calls this for each letter, so a mixed wordmark switches faces inside the word; elsewhere
 * the whole text is judged at once.
 */
const accentFont = (text: string) => (CJK.test(text) ? SERIF : LATIN_SERIF)

// The frame

const FULL: CSSProperties = { position: "absolute", left: 0, top: 0, width: 1920, height: 1080 }

/**
 * Everything inside may assume 1920 by 1080. Both boxes clip, so cards and light that reach beyond
 * the sheet do not spill into the margins.
 */
function Stage({ props, bg, children }: { props: SceneInput; bg: string; children: ReactNode }) {
  // A square output of 1080 gives min(0.5625, 1) = 0.5625, so the full width fits and space is
  // left above and below.
  const fit = Math.min(props.width / 1920, props.height / 1080)
  // In that square the sheet is 607.5 high and begins at 236.25. The transform's origin must stay
  // in the corner, or the scaling would move the sheet a second time.
  const place = `translate(${(props.width - 1920 * fit) / 2}px, ${(props.height - 1080 * fit) / 2}px) scale(${fit})`
  return (
    <div style={{ position: "absolute", inset: 0, overflow: "hidden", background: bg }}>
      <div style={{ ...FULL, overflow: "hidden", transform: place, transformOrigin: "0 0" }}>{children}</div>
    </div>
  )
}

/** Warm light that swells before a cut and sinks after it. Both scenes draw their half. */
function Flash({ g, cuts }: { g: number; cuts: readonly number[] }) {
  // Rises for 4 frames and sinks for 6, beginning 5 frames before the cut. For the cut at 275 that
  // is 270 to 280, with the peak at 274. The largest value wins when cuts lie close together, so
  // the light never adds up beyond 0.85.
  const opacity = Math.max(0, ...cuts.map(cut => interp(g - (cut - 5), [0, 4, 10], [0, 0.85, 0])))
  // Most of the film has no light, so the layer is left out rather than drawn invisibly.
  if (opacity <= 0.002) return null
  const light = "rgba(255,248,232,.98), rgba(255,240,212,.5) 55%, rgba(255,236,200,0) 80%"
  return <div style={{ ...FULL, opacity, background: `radial-gradient(ellipse at 50% 45%, ${light})` }} />
}

/**
 * The value of from is a film frame, to be compared with g and not with the scene's own frame.
 */
type CaptionProps = { P: Pal; text: string; from: number; duration: number; g: number }

function Caption({ P, text, from, duration, g }: CaptionProps) {
  // Negative before the strip begins, which the next line uses to leave it out.
  const k = g - from
  if (k < 0 || k > duration) return null
  // Drives both the opacity and the rise of 8 pixels, so the strip arrives at its place exactly
  // when it is fully visible. On the way out it fades without moving.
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
   * Counted in the scene's frames, since Open passes f and not the film's frame.
   */
  frame: number
  /**
   * In page pixels, whatever the zoom: the same cx and cy point to the same card in each key.
   */
  cx: number
  cy: number
  /**
   * At 1 a page pixel is a sheet pixel. The text is laid out at its normal size and enlarged by
   * the transform.
   */
  zoom: number
  rotX?: number
  rotY?: number
  rotZ?: number
  /**
   * Smaller numbers make the slant stronger. PageCam multiplies it by the zoom before use.
   */
  persp?: number
}
/**
 * No channel is optional any more, so PageCam can put the numbers straight into its transform.
 */
type Cam = Required<Omit<CamKey, "frame">>

/** Each stretch between two keys is eased on its own. */
function camAt(keys: readonly CamKey[], f: number, ease: Ease = E.push): Cam {
  // Keys are neither sorted nor checked: the list must be filled and in rising order.
  const last = keys[keys.length - 1]
  // Frame 92 belongs to the stretch from 70 to 92 at its very end, not to the one that starts
  // there. Both give the same view, so the choice cannot be seen.
  const i = keys.findIndex((key, at) => at + 1 < keys.length && key.frame <= f && keys[at + 1].frame >= f)
  // Reached when no pair encloses f: the camera holds its first view before the first key and its
  // last view after the last one.
  const resting = f < keys[0].frame ? keys[0] : last
  const [a, b] = i < 0 ? [resting, resting] : [keys[i], keys[i + 1]]
  // Identical keys would divide by zero, so they count as arrived.
  const t = a.frame === b.frame ? 1 : ease(clamp01((f - a.frame) / (b.frame - a.frame)))
  // The first key of OPEN_CAM names no rotX, so on the way to frame 92 the tilt grows from 0 to 3.
  // An absent channel is not inherited from the key before.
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
 * The children are placed in page pixels; filter and dof are optional effects, for the whole page
 * and for a strip at the top of the frame.
 */
type PageCamProps = { cam: Cam; pageH: number; bg: string; filter?: string; dof?: number; children: ReactNode }

/** Shows a page, laid out in its own pixels, with the point (cx, cy) in the middle of the frame. */
function PageCam({ cam, pageH, bg, filter, dof = 0, children }: PageCamProps) {
  // In the chain below, the page is first moved so that (cx, cy) is the origin, and is turned
  // about that point afterwards. Rotating before the shift would swing the page around its corner.
  const turn = `rotateY(${cam.rotY}deg) rotateX(${cam.rotX}deg) rotateZ(${cam.rotZ}deg)`
  const mask = "linear-gradient(#000 45%, transparent)"
  // With the zoom at 2.3 the distance is 1400 * 2.3 = 3220 pixels. Without the factor, going
  // closer would also distort the slanted board more.
  const depth = { perspective: `${cam.persp * cam.zoom}px`, perspectiveOrigin: "960px 540px" }
  // The setting preserve-3d is what lets the lifted card stand off the page with translateZ. It
  // reaches direct children, so a wrapper placed between them would need it too. A filter on the
  // page would flatten it.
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
 * One place on the board: i is the index of the project shown there, x and y are page pixels, and
 * the last three numbers are the counts printed on the card.
 */
type CardData = { i: number; x: number; y: number; h: number; q: number; exp: number; paper: number }

/** Three cards in a row under each header, section after section. */
function board(sections: readonly (readonly number[])[], top: number, gap: number) {
  // A running position that moves down the page; each section starts where the one before it
  // ended.
  let y = top
  const headers: { y: number; n: number }[] = []
  const cards: CardData[] = []
  // Order matters: the header is recorded at the current y, then 32 pixels are left for it, and
  // then the cards are placed.
  for (const projects of sections) {
    headers.push({ y, n: projects.length })
    y += 32
    for (const [at, i] of projects.entries()) {
      // Places run left to right, three to a row. The second card of a section gets x = 408 + 374
      // = 782, and a fourth would return to 408 one row lower.
      const place = { x: COLUMN + (at % 3) * (CARD_W + CARD_GAP), y: y + Math.floor(at / 3) * (CARD_H + CARD_GAP) }
      // Counts over the whole board and not within the section, so that neighbours in different
      // sections get different numbers.
      const k = cards.length
      // The counts are made up from k, so they look varied yet are the same in each frame; random
      // numbers would flicker. Card 3 gets 4, 3 and 4. The remainders keep them between 3 and 9, 2
      // and 9, and 1 and 9.
      cards.push({ i, ...place, h: CARD_H, q: 3 + ((k * 5) % 7), exp: 2 + ((k * 3) % 8), paper: 1 + ((k * 7) % 9) })
    }
    // Rounding up gives a half-filled row its full height: two cards take one row of 330, as three
    // do. An empty section would take no row, just its header and the gap.
    y += Math.ceil(projects.length / 3) * (CARD_H + CARD_GAP) + gap
  }
  return { headers, cards, height: y }
}

/**
 * The inner lists hold project indexes. Each section here has one row and takes 32 + 330 + 36 =
 * 398 pixels, so the headers stand at 210, 608, 1006 and 1404.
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
/**
 * The indexes above run from 0 to 9 in order, so position and project index coincide. The hero and
 * the Dashboard's filter rely on that; reordering the sections would change which project is
 * lifted.
 */
const CARDS = /* @__PURE__ */ BOARD.cards
/**
 * The end of the last section with its gap: 1404 + 398 = 1802.
 */
const PAGE_H = /* @__PURE__ */ BOARD.height

/**
 * Lies on the page, not on the frame, so the camera carries it out of sight with the rest of the
 * board.
 */
function InkNav({ P, active }: { P: Pal; active: number }) {
  const badge: CSSProperties = { padding: "4px 10px", borderRadius: 12, fontSize: 12, whiteSpace: "pre" }
  // The transparent underline of the other items reserves the 3 pixels of the amber one, so
  // marking an item moves nothing. Portrait colours repeat after four. Spreading a member's name
  // gives whole characters, and an empty name leaves an empty disc.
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
 * With no options it shows the resting bar with its hint, which is how Dashboard uses it.
 */
function SearchBar({ P, query = "", caret = false, ripple = 0 }: SearchBarProps) {
  // Shared by the input and the filter button, so the two keep the same height and border.
  const field: CSSProperties = {
    boxSizing: "border-box",
    height: 52,
    border: `1px solid ${P.line}`,
    background: P.field,
  }
  // A query is larger and darker than the hint. With a caret but no query the field is empty, as
  // if it had just been entered. The caret's margin of -8 reduces the gap of 12 to 4 pixels. Any
  // ripple other than 0 draws the same ring; its size has no effect.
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
 * Here at selects the title and n the count. A title missing from the list leaves the left side
 * empty, and the count stays at the right.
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
 * The root sets no position of its own. The caller gives one through style, or wraps the card in a
 * positioned box, and the ring for hot is laid out against that box.
 */
function ProjectCard({ c, P, style, hot = 0 }: { c: CardData; P: Pal; style?: CSSProperties; hot?: number }) {
  // When there is no project at this index, the empty tag list keeps the map below from failing,
  // and the other fields are undefined and draw nothing. The card keeps its size.
  const { title, desc, owner, client, field, tags, age } = P.tx.projects[c.i] ?? { tags: [] as string[] }
  // The fixed label width lines up the values of the two rows.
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
  // The caller's style is spread last, so it can override anything set here. The height is fixed
  // by the board and the overflow is hidden, so long texts are cut instead of pushing other cards;
  // the description has room for two lines of 20 pixels.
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
 * For cards, a boolean shows all or none, and a list names the positions in CARDS to show.
 */
type DashboardProps = { P: Pal; cards?: boolean | readonly number[]; sections?: boolean; search?: ReactNode }

/**
 * Draws the whole page, and the camera decides what is seen of it. A card can be left out so that
 * the scene may draw it apart, above the page.
 */
function Dashboard({ P, cards = true, sections = true, search }: DashboardProps) {
  const heading = { position: "absolute", top: 88, fontFamily: SANS, fontSize: 13 } as const
  // A search of null or undefined brings the default bar; false leaves the bar out, because ??
  // lets it through. The summary on the right is measured from the right edge: 1920 - 408 - 1104 =
  // 408.
  return (
    <div style={{ position: "absolute", left: 0, top: 0, width: 1920, height: PAGE_H, background: P.page }}>
      <NavBar P={P} />
      <div style={{ ...heading, left: COLUMN, color: P.ink, fontWeight: 600 }}>{P.tx.all}</div>
      <div style={{ ...heading, right: 1920 - COLUMN - COLUMN_W, color: P.muted }}>{P.tx.stats}</div>
      {search ?? <SearchBar P={P} />}
      {sections && SECTIONS.map((section, i) => <SectionHeader key={i} P={P} at={i} {...section} />)}
      {CARDS.map((card, i) => {
        // An empty list hides every card, unlike leaving cards out, which shows them all.
        const isShown = typeof cards === "boolean" ? cards : cards.includes(i)
        return (
          isShown && <ProjectCard key={i} c={card} P={P} style={{ position: "absolute", left: card.x, top: card.y }} />
        )
      })}
    </div>
  )
}
// end of kit

const HERO = CARDS[3]
/**
 * The middle of the lifted card. It stands second in the second section, at (782, 640), so this is
 * (960, 796).
 */
const [HERO_X, HERO_Y] = [HERO.x + CARD_W / 2, HERO.y + HERO.h / 2]
/**
 * First a flat view of the board, then a dive to the card by frame 126, then a slow drift so that
 * the picture never stands still. Aiming 150 and then 130 pixels left of the card's middle puts it
 * right of centre, which frees the left side for the note.
 */
const OPEN_CAM: CamKey[] = [
  { frame: 70, cx: 960, cy: 640, zoom: 0.82 },
  { frame: 92, cx: 960, cy: 660, zoom: 0.9, rotX: 3 },
  { frame: 126, cx: HERO_X - 150, cy: HERO_Y + 6, zoom: 2.3, rotX: 8, rotY: 34 },
  { frame: 220, cx: HERO_X - 130, cy: HERO_Y + 2, zoom: 2.42, rotX: 8, rotY: 34 },
]
/**
 * Each row is a frame with the x and y of the light in page pixels. The frames must rise, because
 * they become the points of interp. The last row is the card's middle, where the light stays.
 */
const SPOT = [
  [78, 560, 330],
  [92, 1340, 420],
  [104, 700, 900],
  [118, HERO_X, HERO_Y],
]

/** The pen's mark: two strokes, as printers register their sheets. */
function PressMark({ f, P }: { f: number; P: Pal }) {
  // The path's length is declared as 1, so one dash covers it whole. An offset of 1 pushes the
  // dash out of view and 0 draws the full stroke; halfway through the 8 frames half of it is
  // drawn, whatever its real length.
  const stroke = (from: number) => ({
    pathLength: 1,
    strokeDasharray: "1 2",
    strokeDashoffset: 1 - interp(f, [from, from + 8], [0, 1], E.soft),
  })
  // The first stroke runs from 2 to 10 and the second from 9 to 17, so they overlap by a frame and
  // read as one movement.
  return (
    <svg
      viewBox="-60 -60 120 120"
      width={120}
      height={120}
      fill="none"
      stroke={P.amber}
      strokeWidth="9"
      strokeLinecap="round"
    >
      {f >= 2 && <path d="M-44 2q44-5 88-2" {...stroke(2)} />}
      {f >= 9 && <path d="M1-46q4 46-1 92" {...stroke(9)} />}
    </svg>
  )
}

/**
 * Shows mark, wordmark and kicker as one centred column, then moves the column away as a whole.
 * The letters keep their space from the first frame, so nothing shifts while they appear.
 */
function Title({ props, P, f }: { props: SceneInput; P: Pal; f: number }) {
  // Used three times below: the column fades, rises 260 pixels and shrinks to 0.55 between frames
  // 64 and 80.
  const leave = interp(f, [64, 80], [0, 1], E.push)
  // Spreading splits by code point, so rare characters stored as two units stay whole and the
  // count used for the timing is right.
  const letters = [...str(props, "wordmark")]
  const kicker = [...str(props, "kicker")]
  // From frame 34 on, 1.1 letters a frame: ten frames later 11 are shown. The bounds keep it at 0
  // before the start and at the full length afterwards. The default line of 21 characters is
  // complete at frame 54.
  const typed = Math.max(0, Math.min(kicker.length, Math.floor((f - 34) * 1.1)))
  // One frame before the last letter has fully arrived. Two letters give 28, and the second ends
  // at 29. A longer wordmark moves this by 5 frames a letter, while the exit at 64 stays fixed.
  const landed = 18 + 5 * letters.length
  // The glow under the word swells in 4 frames and dies away in 12, peaking as the last letter
  // comes down.
  const flash = interp(f, [landed - 4, landed, landed + 12], [0, 1, 0])
  // The caret stays lit while letters are being typed, then changes every 8 frames. The blinking
  // depends on the frame number alone, so it is the same in each render.
  const isCaretOn = typed < kicker.length || Math.floor((f - 34) / 8) % 2 === 0
  return (
    <div
      style={{
        ...FULL,
        display: "flex",
        flexDirection: "column",
        alignItems: "center",
        justifyContent: "center",
        opacity: 1 - leave,
        transform: `translateY(${-260 * leave}px) scale(${1 - 0.45 * leave})`,
      }}
    >
      <PressMark f={f} P={P} />
      <div style={{ position: "relative", display: "flex", marginTop: 26 }}>
        <div
          style={{
            position: "absolute",
            inset: "60% -30% -10%",
            opacity: flash,
            background: `radial-gradient(ellipse closest-side, ${rgba(P.amberLite, 0.75)}, ${rgba(P.amberLite, 0)})`,
          }}
        />
        {letters.map((letter, k) => {
          // Each letter starts 5 frames after the one before and takes 10, so two are in motion at
          // once.
          const t = interp(f, [14 + 5 * k, 24 + 5 * k], [0, 1], E.word)
          const type = { fontFamily: accentFont(letter), fontSize: 250, fontWeight: 700, lineHeight: 1.1, color: P.ink }
          // The blur shrinks from 10 pixels as the letter lands. It is removed altogether at the
          // end, so that a resting letter is drawn without a filter.
          const filter = t < 0.99 ? `blur(${10 * (1 - t)}px)` : undefined
          // The letter comes down from 1.6 times its size to 1. A transform leaves the layout
          // alone, so its neighbours do not move.
          return (
            <span
              key={k}
              style={{ ...type, whiteSpace: "pre", opacity: t, filter, transform: `scale(${1.6 - 0.6 * t})` }}
            >
              {letter}
            </span>
          )
        })}
      </div>
      <div
        style={{
          display: "flex",
          height: 60,
          marginTop: 30,
          color: P.muted,
          fontFamily: MONO,
          fontSize: 38,
          letterSpacing: "0.12em",
          whiteSpace: "pre",
        }}
      >
        {kicker.slice(0, typed).join("")}
        {f >= 32 && <span style={{ width: 4, height: 46, background: P.amber, opacity: isCaretOn ? 1 : 0 }} />}
      </div>
    </div>
  )
}

/** A light that runs along the card's edge, twice. */
function Beam({ f, P }: { f: number; P: Pal }) {
  // The whole part counts finished laps and the fraction is the place on the edge. One ease covers
  // both laps, so the light does not pause between them.
  const laps = interp(f, [138, 186], [0, 2], E.soft)
  // At 0 and at 2 the dash would lie still at the start of the path, so it is drawn only while it
  // moves.
  if (laps <= 0 || laps >= 2) return null
  // Dash and gap add up to 1, the declared length of the edge, so exactly one piece of light is
  // visible, 0.16 of the way round. The negative offset moves it forwards along the path, and a
  // whole number brings it back to the start.
  return (
    <svg
      viewBox={`0 0 ${CARD_W} ${HERO.h}`}
      width={CARD_W}
      height={HERO.h}
      style={{ position: "absolute", left: 0, top: 0, overflow: "visible" }}
    >
      <rect
        x="1"
        y="1"
        width={CARD_W - 2}
        height={HERO.h - 2}
        rx="16"
        fill="none"
        stroke={P.amberLite}
        strokeWidth="4"
        strokeLinecap="round"
        pathLength={1}
        strokeDasharray="0.16 0.84"
        strokeDashoffset={-laps}
      />
    </svg>
  )
}

/**
 * Stands outside the page camera, at a fixed place on the sheet, and imitates the slant of the
 * page with a perspective of its own.
 */
function Note({ props, P, f }: { props: SceneInput; P: Pal; f: number }) {
  const [first, second] = [str(props, "noteLine1"), str(props, "noteLine2")]
  // A rise from 140 to 152 times a fall from 194 to 202. The product also sets the sideways shift,
  // so the panel leaves to the left, the way it came.
  const shown = interp(f, [140, 152], [0, 1], E.word) * interp(f, [194, 202], [1, 0])
  // The marker stroke begins at 156, four frames after the panel has settled, and grows from the
  // left behind the second line.
  const sweep = interp(f, [156, 170], [0, 1], E.push)
  // Estimates the width of the longer line in letter heights, with 1 for a Chinese character and
  // 0.52 for any other, and shrinks the type to keep it within about 700 pixels. Eight Chinese
  // characters would allow 87.5 and are held at 78; ten give 70. The 1 avoids a division by zero
  // when both lines are empty.
  const size = Math.min(
    78,
    700 / Math.max(1, ...[first, second].map(line => [...line].reduce((sum, c) => sum + (CJK.test(c) ? 1 : 0.52), 0))),
  )
  // Both lines share the face chosen from the second, so a Latin first line above a Chinese second
  // one is set in SERIF too.
  const type = { color: P.ink, fontFamily: accentFont(second), fontSize: size, fontWeight: 700, lineHeight: 1.5 }
  // The marker comes before the text, and the text is positioned too, so the letters stay on top
  // of the colour. Its origin at the left edge makes the scaling look like a stroke being drawn.
  return (
    <div
      style={{
        position: "absolute",
        left: 110,
        top: 360,
        padding: "36px 56px 44px",
        borderRadius: 10,
        background: P.card,
        boxShadow: "0 30px 70px rgba(60,42,20,.28)",
        whiteSpace: "pre",
        opacity: shown,
        transform: `perspective(1400px) translateX(${-60 * (1 - shown)}px) rotateY(16deg)`,
        transformOrigin: "0 50%",
        ...type,
      }}
    >
      <div>{first}</div>
      <div style={{ position: "relative", display: "inline-block" }}>
        <div
          style={{
            position: "absolute",
            left: -10,
            right: -10,
            top: "48%",
            bottom: "12%",
            borderRadius: 4,
            background: rgba(P.amberLite, 0.42),
            transform: `scaleX(${sweep})`,
            transformOrigin: "0 50%",
          }}
        />
        <span style={{ position: "relative" }}>{second}</span>
      </div>
    </div>
  )
}

/**
 * Each effect has its own window on the scene's frame, and the windows overlap on purpose: the
 * board appears at 68 while the title is still leaving. When one is moved, its neighbours have to
 * be moved with it. Caption and flash run on the film's frame instead.
 */
export default function Open(props: SceneInput) {
  const f = props.frame
  const P = palette(props)
  const shown = interp(f, [68, 82], [0, 1])
  // The way up times the way down: 0 on the page, about 1 from 134 to 196, and 0 again at 206.
  // Height, shadow and the empty slot all follow it, so they cannot drift apart.
  const lift = interp(f, [120, 134], [0, 1], E.fly) * interp(f, [196, 206], [1, 0], E.inOutQuad)
  // A sway of up to 6 pixels with a period of about 69 frames. It is 0 at frame 134, where the
  // rise ends, and the factor lift stills it when the card is down.
  const hover = lift * 6 * Math.sin((f - 134) / 11)
  // A short press: down to 0.985 at 207 and back at 212. It starts while the card covers its last
  // bit of height and is deepest just after it has landed.
  const pressed = interp(f, [204, 207, 212], [1, 0.985, 1])
  // Turns the rows of SPOT into columns, since interp wants all frames in one list and the values
  // in another.
  const [times, xs, ys] = [0, 1, 2].map(at => SPOT.map(row => row[at]))
  // Both axes use the same times and the same ease, so the light goes straight from point to point
  // and slows down at each. At frame 98, halfway from the second to the third, it is at (1020,
  // 660).
  const light = { x: interp(f, times, xs, E.soft), y: interp(f, times, ys, E.soft) }
  // The shade comes in over 10 frames, holds, and starts to lift at 190, so the board is bright
  // again when the card is back at 206.
  const dark = interp(f, [78, 88, 190, 206], [0, 1, 1, 0])
  // An unfinished colour on purpose: each use adds its own alpha and the closing bracket.
  const warm = "rgba(60,42,20,"
  // Clear up to 210 pixels from the light and darkest from 560 on. The distances are page pixels,
  // so the circle grows with the zoom.
  const spot = `radial-gradient(circle at ${light.x}px ${light.y}px, ${warm}0) 210px, ${warm}.42) 560px)`
  // About 90 pixels above the page at full lift, swaying between roughly 84 and 96.
  const height = 90 * lift + hover
  // The page is built up in order: the board without card 3, the shade, the dashed slot, and the
  // card on top, which therefore stays bright. The slot is solid once the card is a third of the
  // way up. The card's box is a direct child of PageCam, as translateZ needs. The title is removed
  // at 82, after its exit has ended at 80.
  return (
    <Stage props={props} bg={P.paper}>
      {shown > 0 && (
        <div style={{ ...FULL, opacity: shown }}>
          <PageCam cam={camAt(OPEN_CAM, f)} pageH={PAGE_H} bg={P.page}>
            <Dashboard P={P} cards={CARDS.map((_, i) => i).filter(i => i !== 3)} />
            <div
              style={{
                position: "absolute",
                left: 0,
                top: 0,
                width: 1920,
                height: PAGE_H,
                background: spot,
                opacity: dark,
              }}
            />
            <div
              style={{
                position: "absolute",
                left: HERO.x,
                top: HERO.y,
                width: CARD_W,
                height: HERO.h,
                borderRadius: 16,
                boxSizing: "border-box",
                border: `2px dashed ${P.amberLite}`,
                background: P.page,
                opacity: clamp01(lift * 3),
              }}
            />
            <div
              style={{
                position: "absolute",
                left: HERO.x,
                top: HERO.y,
                borderRadius: 16,
                transform: `translateZ(${height}px) scale(${pressed})`,
                boxShadow: `0 ${4 + 34 * lift}px ${8 + 60 * lift}px ${warm}${0.1 + 0.2 * lift})`,
              }}
            >
              <ProjectCard c={HERO} P={P} />
              <Beam f={f} P={P} />
            </div>
          </PageCam>
        </div>
      )}
      {f < 82 && <Title props={props} P={P} f={f} />}
      {f >= 138 && <Note props={props} P={P} f={f} />}
      <Caption P={P} text={str(props, "caption")} from={112} duration={76} g={globalFrame(props)} />
      <Flash g={globalFrame(props)} cuts={[275]} />
    </Stage>
  )
}
