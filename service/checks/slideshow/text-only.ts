import { parseTsx, type TsxNode, walkTsx } from "../../scenes/code/tsx-tree.ts"

const ART = new Set("svg canvas img video picture ParticleGlyph ParticleText OrbitHalo".split(" "))
const PLAIN = new Set(
  "div span p h1 h2 h3 h4 h5 h6 section article main strong b em small ul ol li br Fragment".split(" "),
)
/** With these, plain containers may be shapes. */
const SHAPING = /backgroundImage|clipPath|borderRadius|linear-gradient|radial-gradient/

/** Whether a scene's source draws nothing but text; null where its source does not tell. */
export function textOnlySource(source: string): boolean | null {
  const tags: string[] = []
  let hasText = false
  walkTsx(parseTsx(source).program, node => {
    if (node.type === "JSXOpeningElement") tags.push(source.slice(node.name.start, node.name.end))
    hasText ||= isText(node)
  })
  if (tags.some(tag => ART.has(tag))) return false
  return hasText && tags.every(tag => PLAIN.has(tag)) && !SHAPING.test(source) ? true : null
}

function isText({ type, value, expression }: TsxNode): boolean {
  if (type === "JSXText") return Boolean(value.trim())
  return type === "JSXExpressionContainer" && expression.type !== "JSXEmptyExpression"
}
