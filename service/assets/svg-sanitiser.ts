// An SVG picture can carry scripts and outside addresses. It is not filtered but written anew from what we know.
import { refusal } from "../../contracts/failure.ts"
import { type Size, validateDimensions } from "./asset-rules.ts"
import { type Attribute, characterOf, type OpeningTag, svgSize, svgTokens } from "./svg-tokens.ts"

export const SVG_NAMESPACE = "http://www.w3.org/2000/svg"
const XLINK_NAMESPACE = "http://www.w3.org/1999/xlink"

const ELEMENTS = new Set(
  `svg g a switch defs symbol use path rect circle ellipse line polyline polygon text tspan textpath title desc style
lineargradient radialgradient stop clippath mask pattern marker image filter fegaussianblur feoffset feblend
fecolormatrix feflood fecomposite femerge femergenode fedropshadow femorphology`.split(/\s/),
)
const SHAPES = /^(?:path|rect|circle|ellipse|line|polyline|polygon)$/
const REFERRING = /^(?:use|image)$/
/** What stands in these shows only where something refers to it. */
const HIDDEN = /^(?:defs|symbol|clippath|mask|pattern|marker|filter|title|desc)$/

/** `image-set(` names addresses without `url(`. */
const DANGEROUS = /javascript:|vbscript:|expression\s*\(|-moz-binding|behavior\s*:|@import|image-set\(/gi
const OUTSIDE_URL = /url\((?!\s*(?:["']\s*)?#)[^)]*\)?/gi
const INLINE_PICTURE = /^data:image\/(?:png|jpeg|webp);base64,[a-z\d+/=\s]*$/i
/** Only a style that was nested to keep us busy needs more. */
const MAX_CLEANINGS = 50

const ESCAPES: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" }
const escaped = (text: string) => text.replace(/[&<>"]/g, character => ESCAPES[character])

type Kept = { name: string; written: string; isHidden: boolean }

/** `isBlank` when nothing is left that shows. */
export function sanitizeSvg(text: string): { svg: string; isBlank: boolean } & Size {
  if (/<!(?!--|\[CDATA\[)/i.test(text)) throw refusal("SVG_DOCTYPE_UNSUPPORTED")
  const open: Kept[] = []
  let root: OpeningTag | undefined
  let droppedDepth = 0
  let isBlank = true
  let svg = ""
  // A sheet is cleaned as one text: a comment or an element could cut an address in two.
  let sheet = ""
  for (const token of svgTokens(text)) {
    const parent = open.at(-1)
    if (token.type === "text") {
      if (droppedDepth || !parent) continue
      if (parent.name === "style") sheet += token.text
      else svg += escaped(token.text)
      if (isText(parent) && !parent.isHidden && token.text.trim()) isBlank = false
      continue
    }
    const name = token.name.toLowerCase()
    if (token.type === "close") {
      if (droppedDepth) droppedDepth--
      else if (open.pop()?.name !== name) throw refusal("SVG_TAG_UNCLOSED")
      else {
        svg += `${escaped(cleanCss(sheet))}</${parent?.written}>`
        sheet = ""
      }
      continue
    }
    const isWanted = parent ? parent.name !== "style" && ELEMENTS.has(name) : !root && name === "svg"
    if (droppedDepth || !isWanted) {
      if (!token.isEmpty) droppedDepth++
      continue
    }
    root ??= token
    const kept = name === "a" ? unlinked(token, parent) : token
    const tag = openingTag(kept, token === root)
    const isHidden = parent?.isHidden || HIDDEN.test(name)
    if (!isHidden && (SHAPES.test(name) || (REFERRING.test(name) && / (?:xlink:)?href=/i.test(tag)))) isBlank = false
    svg += tag
    if (!token.isEmpty) open.push({ name, written: kept.name, isHidden })
  }
  if (!root || open.length) throw refusal("SVG_ROOT_MISSING")
  const { width, height } = svgSize(root)
  return { svg, isBlank, ...validateDimensions(width, height) }
}

const isText = ({ written }: Kept) => /^(?:text|tspan|textpath)$/i.test(written)

/** A link stays as the group that it is. Letters show only in a text's own elements. */
function unlinked(link: OpeningTag, parent?: Kept): OpeningTag {
  const attributes = link.attributes.filter(({ name }) => !/^(?:xlink:)?href$/i.test(name))
  return { ...link, name: parent && isText(parent) ? "tspan" : "g", attributes }
}

function openingTag({ name, attributes, isEmpty }: OpeningTag, isRoot: boolean): string {
  const kept = attributes.flatMap(attribute => {
    const value = keptValue(attribute, name.toLowerCase())
    return value === null ? [] : [` ${attribute.name}="${escaped(value)}"`]
  })
  const namespace = ` xmlns="${SVG_NAMESPACE}"`
  if (isRoot && !kept.includes(namespace)) kept.unshift(namespace)
  return `<${name}${kept.join("")}${isEmpty ? "/" : ""}>`
}

/** Null for an attribute that is dropped. */
function keptValue({ name: written, value }: Attribute, element: string): string | null {
  const name = written.toLowerCase()
  if (!/^(?!on)[a-z_][\w:.-]*$/i.test(written)) return null
  if (name === "xmlns") return value === SVG_NAMESPACE ? value : null
  if (name === "xmlns:xlink") return value === XLINK_NAMESPACE ? value : null
  if (name.includes(":") && !/^(?:xlink|xml):/.test(name)) return null
  if (name === "href" || name === "xlink:href") {
    const target = value.trim()
    return /^#[\w.-]+$/.test(target) || (element === "image" && INLINE_PICTURE.test(target)) ? target : null
  }
  if (name === "style") return cleanCss(value)
  // Browsers read `fill`, `mask` and their like as CSS, escapes included.
  return isHarmful(value) || isHarmful(withoutEscapes(value)) ? null : value
}

const isHarmful = (value: string) =>
  value.search(DANGEROUS) >= 0 || value.search(OUTSIDE_URL) >= 0 || /^\s*data:/i.test(value)

/** Taking one thing out may put another together, so it goes on until nothing changes. */
function cleanCss(css: string): string {
  let text = css
  for (let round = 0; round < MAX_CLEANINGS; round++) {
    const cleaned = withoutEscapes(text)
      .replace(/@import[^;]*;?/gi, "")
      .replace(OUTSIDE_URL, "none")
      .replace(DANGEROUS, "")
    if (cleaned === text) return text
    text = cleaned
  }
  return ""
}

function withoutEscapes(css: string): string {
  return css.replace(/\\(?:([\da-f]{1,6})(?:\r\n|[ \t\r\n\f])?|\r\n|[\r\n\f]|(.)|$)/gis, (_, digits, character = "") =>
    digits ? characterOf(Number.parseInt(digits, 16)) : character,
  )
}
