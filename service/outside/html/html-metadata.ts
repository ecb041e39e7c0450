// The length and the size of an animation, where its author left clues. Nothing is guessed.
import { type CheerioAPI, load } from "cheerio"
import { isRecord } from "../../../contracts/values.ts"
import { inspectHyperframes } from "./hyperframes.ts"
import { readText } from "./reading/charset.ts"
import type { HtmlProject } from "./reading/inventory.ts"
import { isStyleSheet } from "./reading/markup.ts"
import { animationSeconds, pixelsOf, styleRules } from "./reading/style-rules.ts"
import { HTML_BOUNDS } from "./works/bounds.ts"

type Field = "durationSeconds" | "width" | "height"
type Clues = { [field in Field]?: unknown }
type Size = { width: number; height: number }
type PageNode = ReturnType<CheerioAPI["root"]>[number]["children"][number]

type HtmlMetadata = { [field in Field]?: number } & { durationSource: "metadata" | "css" | "fallback" }

/**
 * The order is the precedence: `data-duration-seconds="8"` goes before a meta `duration` of 12,
 * because its name comes earlier in the list.
 */
const NAMES: Record<Field, string[]> = {
  durationSeconds: ["duration-seconds", "video-duration", "duration", "quenlomir-duration"],
  width: ["video-width", "width", "quenlomir-width"],
  height: ["video-height", "height", "quenlomir-height"],
}
/**
 * Elements that don't count as content, so a script beside a stage does not keep the stage from
 * covering the page.
 */
const UNSEEN = ["script", "style", "link", "meta", "title", "template", "noscript"]

/**
 * Collects clues from the most to the least explicit: what the page declares, JSON blocks, style
 * rules and inline styles, a canvas, and finally the animations.
 */
export async function inferHtmlMetadata(project: HtmlProject): Promise<HtmlMetadata> {
  const { entry, files } = project
  const $ = load(await readText(files.find(({ relative }) => relative === entry)?.path ?? entry))
  const found: { [field in Field]?: number } = {}
  // The first valid value of a field stays and later calls fill gaps, so the order of the calls
  // below is the order of precedence. Width and height may come from different clues.
  const fill = (clues: Clues = {}) => {
    for (const field of Object.keys(NAMES) as Field[]) {
      const value = found[field] ?? valid(field, clues[field])
      if (value !== undefined) found[field] = value
    }
  }

  const hyperframes = await inspectHyperframes(project)
  fill({
    durationSeconds: hyperframes ? hyperframes.durationSeconds : explicit($, "durationSeconds"),
    width: explicit($, "width"),
    height: explicit($, "height"),
  })
  for (const block of $('script[type="application/json"]')) fill(cluesInJson($(block).text()))
  // Taken before the animations are read; afterwards a declared length could not be told from one
  // found in CSS.
  const isDeclared = found.durationSeconds !== undefined

  const sheets = [...$("style")].map(style => $(style).text())
  for (const { relative, path } of files) if (isStyleSheet(relative)) sheets.push(await readText(path))
  const rules = sheets.flatMap(styleRules)
  const covering = [...$("[style]")].filter(coversPage).map(element => sidesOf(element.attribs.style))
  for (const { selector, declarations } of rules) {
    const sides = sidesOf(declarations)
    const matched = sides.width || sides.height ? matching($, selector) : []
    // A rule for html or body fills in at once and so goes before any covering element, whatever
    // their sizes.
    if (matched.some(isPageItself)) fill(sides)
    if (matched.some(coversPage)) covering.push(sides)
  }
  fill(largest(covering))
  const { width, height } = [...$("canvas[width][height]")].find(coversPage)?.attribs ?? {}
  fill({ width, height })

  // The latest end over all rules, whether or not their selectors match. Without animations this
  // is 0, which `valid` turns down, so the source becomes "fallback".
  fill({ durationSeconds: rules.reduce((last, rule) => Math.max(last, animationSeconds(rule.declarations)), 0) })
  if (isDeclared) return { ...found, durationSource: "metadata" }
  return { ...found, durationSource: found.durationSeconds === undefined ? "fallback" : "css" }
}

function valid(field: Field, value: unknown): number | undefined {
  // Text such as "12s" becomes NaN and fails both comparisons. A value above the maximum is
  // dropped, not cut down to it.
  const number = typeof value === "number" || typeof value === "string" ? Number(value) : 0
  return number > 0 && number <= HTML_BOUNDS[field].maximum ? number : undefined
}

/** The first valid value that the author gave in a meta element or a data attribute. */
export function explicit($: CheerioAPI, field: Field, names = NAMES[field]): number | undefined {
  return names
    .map(name => $(`meta[name="${name}"]`).attr("content") ?? $(`[data-${name}]`).attr(`data-${name}`))
    .map(value => valid(field, value))
    .find(value => value !== undefined)
}

/** Whether it alone holds all that the page shows. */
export function coversPage(element: PageNode): boolean {
  // Climbs towards the body and asks at each level whether the node is its parent's one piece of
  // content. A hidden element is no content, so it covers nothing.
  for (let node: PageNode | null = element; node; node = node.parent as PageNode | null) {
    if (isPageItself(node)) return true
    const content = node.parent?.children.filter(isContent)
    if (content?.length !== 1 || content[0] !== node) return false
  }
  return false
}

const isPageItself = (node: PageNode) => "attribs" in node && (node.name === "html" || node.name === "body")

function isContent(node: PageNode): boolean {
  if ("attribs" in node) return !UNSEEN.includes(node.name) && !("hidden" in node.attribs)
  // Type 3 is a text node. Comments and blank text between tags don't count.
  return node.nodeType === 3 && node.data.trim() !== ""
}

function cluesInJson(text: string): Clues {
  try {
    const value = JSON.parse(text)
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

function matching($: CheerioAPI, selector: string): PageNode[] {
  try {
    return [...$.root().find(selector)]
  } catch {
    // Steps of keyframes and pseudo-elements select nothing.
    return []
  }
}

const sidesOf = (declarations: string): Partial<Size> => ({
  width: valid("width", pixelsOf(declarations, "width")),
  height: valid("height", pixelsOf(declarations, "height")),
})

function largest(sizes: Partial<Size>[]): Partial<Size> {
  // A missing side makes the area 0, which never beats the empty start, so a lone width is not
  // picked. On equal areas the earlier size stays.
  const area = ({ width = 0, height = 0 }: Partial<Size>) => width * height
  return sizes.reduce((best, size) => (area(size) > area(best) ? size : best), {})
}
