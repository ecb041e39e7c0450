// The topics of the sample grid: how they are formed, filtered and ordered.
import { matchesRecipeScenario } from "../../samples/recipe-ui.ts"
import { CATEGORY_ID, matchesSampleQuery } from "../../samples/sample-search.ts"
import type { Sample, SampleGroup } from "../../samples/sample-types.ts"
import type { Filters } from "../library-context.ts"
import { valueLabel } from "../sample-labels.ts"

/** The catalogue's own tag values, from the most recommended on. */
const KIND_RANK = ["上线样片", "随包模板", "模板样片", "自动配乐", "宣传短片", "澄幕介绍片", "旧内置组件"]
/**
 * Above the highest index in KIND_RANK, which is 6, so a kind not listed there sorts behind all
 * that are.
 */
const UNRANKED = 9
/**
 * Puts topics outside the reel behind those in it, which holds as long as the reel lists no more
 * than 99 numbers.
 */
const NOT_IN_REEL = 99

/**
 * A sample without a group forms a topic of its own under its number. Title, category, kind and
 * length come from the topic's first sample, so the order of the input matters, while heavy,
 * narration and music need just one sample that has them. The reel place is the best one: items at
 * 7 and 3 give 3.
 */
export function groupSamples(samples: readonly Sample[], reelOrder: readonly string[]): SampleGroup[] {
  const topicOf = ({ group, no }: Sample) => group ?? no
  return [...new Set(samples.map(topicOf))].map(id => {
    const items = samples.filter(sample => topicOf(sample) === id)
    const [first] = items
    // May hold a template several times. The Map below keeps one for each number, in the place of
    // the first and with the object of the last.
    const templates = items.flatMap(item => item.templates ?? [])
    return {
      id,
      items,
      active: 0,
      title: first.title,
      category: CATEGORY_ID[first.category ?? ""] ?? "other",
      kind: first.kind || first.tags?.[0] || "",
      secs: Number(first.approxSeconds) || 0,
      heavy: items.some(item => item.heavy),
      narration: items.some(item => item.narration),
      music: items.some(item => item.music),
      templates: [...new Map(templates.map(template => [template.no, template])).values()],
      reel: Math.min(...items.map(({ no }) => (reelOrder.includes(no) ? reelOrder.indexOf(no) : NOT_IN_REEL))),
    }
  })
}

export const inScenario = ({ items }: SampleGroup, scenario: string) =>
  items.some(item => matchesRecipeScenario(item, scenario))

/** Early samples show only under their own category. */
export const inCategory = ({ category }: SampleGroup, cat: string) =>
  cat === "all" ? category !== "early" : category === cat

export const itemsOfRatio = ({ items }: SampleGroup, ratio: string) =>
  items.filter(item => ratio === "all" || item.ratio === ratio)

/**
 * "voice" asks for narration and "music" for its absence. The group's own music flag is not
 * consulted.
 */
export const hasSound = ({ narration }: SampleGroup, voice: string) =>
  voice === "all" || narration === (voice === "voice")

/**
 * One matching sample is enough for the whole topic. The category's displayed name is passed along
 * for the match.
 */
export function matchesQuery({ items, category }: SampleGroup, query: string): boolean {
  const categoryName = valueLabel("category", category)
  return items.some(item => matchesSampleQuery({ categoryName, ...item }, query))
}

type Order = (a: SampleGroup, b: SampleGroup) => number

const kindRank = ({ kind }: SampleGroup) => (KIND_RANK.includes(kind) ? KIND_RANK.indexOf(kind) : UNRANKED)
/**
 * The reel decides first: 2 against 99 gives -97 and the kind is not looked at. With equal places
 * the ranks count, so 1 against an unlisted 9 gives -8.
 */
const recommended: Order = (a, b) => a.reel - b.reel || kindRank(a) - kindRank(b)
const ORDERS = new Map<string, Order>([
  ["short", (a, b) => a.secs - b.secs],
  ["long", (a, b) => b.secs - a.secs],
  ["no", () => 0],
])

/**
 * An unknown sort falls back to the recommended order. Ties are settled by id, which is also what
 * makes "no" an order at all, since it compares everything as equal. filter returns a new array,
 * so sorting leaves the caller's groups in place.
 */
export function shownGroups(groups: readonly SampleGroup[], filters: Filters): SampleGroup[] {
  const { scenario, cat, ratio, voice, tpl, q, sort } = filters
  const order = ORDERS.get(sort) ?? recommended
  return groups
    .filter(group => inScenario(group, scenario) && inCategory(group, cat) && hasSound(group, voice))
    .filter(group => itemsOfRatio(group, ratio).length > 0 && matchesQuery(group, q))
    .filter(({ templates }) => !tpl || templates.some(({ no }) => no === tpl))
    .sort((a, b) => order(a, b) || a.id.localeCompare(b.id))
}
