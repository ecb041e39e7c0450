// Kinds of film. A genre only words the request for a storyboard: it limits neither components nor schemas.
import { failure } from "../../../contracts/failure.ts"
import { readJson } from "../../base/common.ts"
import { configFile } from "../../base/disk/paths.ts"

/**
 * One entry of genres.json. `skeleton` and `rules` become the numbered steps and the bullet points
 * of the instruction.
 */
export interface Genre {
  id: string
  name: string
  visualStyle: string
  description: string
  skeleton: string[]
  rules: string[]
  prompt: string
  voice?: string
}

/** The first that matches wins: a story for pupils is a story. English words count only as whole words. */
const SIGNALS: [id: string, chinese: RegExp, english: RegExp][] = [
  ["notice.announcement", /通知|公告|停水|停电|放假安排|温馨提示|须知/, words("notice|announcement")],
  [
    "data.brief",
    /数据|报表|月报|周报|季报|年报|同比|环比|统计|指标|漏斗|增长率/,
    words("metrics|dashboard|quarterly report"),
  ],
  ["explainer.techProject", /开源|代码仓库|架构|框架|技术方案/, words("SDK|API|open source|open-source|repository")],
  ["product.intro", /产品介绍|新品|发布会|上线|宣传片/, words("product launch|launch video|our app")],
  ["fable.readAlong", /故事|寓言|童话|绘本/, words("story|fable|fairy tale|bedtime")],
  [
    "explainer.science",
    /科普|原理|规律|为什么|怎么回事|学生|小学|初中|高中|讲解|知识点|上课|月相|物理|化学|生物|天文|地理|数学|定律|公式/,
    words("science|lesson|students?|why does|how does|explain why"),
  ],
]

/** In Chinese text a word ends where the letters end. */
function words(alternatives: string): RegExp {
  // The lookarounds refuse a letter, digit or underscore on either side: "API" is found in
  // "用API开发" but not inside "rapid". The group makes them hold for every alternative, and case is
  // ignored.
  return new RegExp(`(?<![A-Za-z0-9_])(?:${alternatives})(?![A-Za-z0-9_])`, "i")
}

export async function loadGenres(): Promise<Genre[]> {
  // Read anew on each call, so an edited file takes effect without a restart and the sort in place
  // touches no shared list.
  const { genres } = await readJson<{ genres: Genre[] }>(configFile("genres.json"))
  return genres.sort((a, b) => a.id.localeCompare(b.id))
}

export async function getGenre(id: string): Promise<Genre> {
  const genre = (await loadGenres()).find(known => known.id === id)
  if (genre) return genre
  // An unknown id is answered as a mistake in the request, not replaced by a default.
  throw failure("GENRE_UNKNOWN", { params: { id }, status: 400 })
}

export async function inferGenre(text: string | null | undefined, fallback: string): Promise<string> {
  // Signals of genres that are not installed are passed over, so a later one can win: "API story"
  // gives "fable.readAlong" when "explainer.techProject" is absent.
  const installed = new Set((await loadGenres()).map(({ id }) => id))
  const spoken = text ?? ""
  const found = SIGNALS.find(([id, zh, en]) => installed.has(id) && (zh.test(spoken) || en.test(spoken)))
  // The fallback is returned as given, without checking that it is installed.
  return found?.[0] ?? fallback
}

export async function buildGenreInstruction(id: string): Promise<string> {
  // An unknown id fails here, before any text is built.
  const { name, skeleton, rules, prompt } = await getGenre(id)
  return [
    `体裁：${name}（${id}）`,
    "按以下骨架编排：",
    ...skeleton.map((step, index) => `${index + 1}. ${step}`),
    "体裁规则：",
    ...rules.map(rule => `- ${rule}`),
    `体裁编稿提示：${prompt}`,
    "骨架与结构类规则是这类片子的默认讲法：用户描述里明确要别的结构、节奏或风格时按用户的来；事实、数字与来源类规则始终遵守。",
  ].join("\n")
}
