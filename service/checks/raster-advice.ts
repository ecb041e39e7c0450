// Ways of writing a scene that are known to rasterise unevenly. They are clues for whoever hunts a difference between
// two renders, never findings.
import { lineColumn, parseTsx, type TsxNode, walkTsx } from "../scenes/code/tsx-tree.ts"

type StyleLocation = { property: string; line: number }

export type RasterAdvice = {
  code: "CODE_RASTER_COMPOSITING_ADVICE"
  severity: "warning"
  jpegAssets: string[]
  styleLocations: StyleLocation[]
  hint: string
}

/**
 * The extension must end the text or be followed by a query or a fragment: "a.jpg?v=1" counts,
 * "a.jpg.png" does not.
 */
const JPEG = /\.jpe?g(?:[?#]|$)/i
const PROPERTIES = ["transform", "filter", "backdropFilter", "mixBlendMode"]
const NEUTRAL: unknown[] = ["", "none", "normal"]

export function rasterRenderAdvice(source: string, assetPaths: readonly string[] = []): RasterAdvice[] {
  const tree = parseTsx(source)
  // Paths from the project join the literals of the source, so a JPEG that the code reaches only
  // through its assets is found too.
  const texts = [...assetPaths]
  const styles: StyleLocation[] = []
  walkTsx(tree.program, node => {
    const text = literalText(node)
    if (text !== undefined) texts.push(text)
    const property = stylePropertyOf(node)
    if (property) styles.push({ property, line: lineColumn(tree, node.key.start).line })
  })
  const jpegAssets = [...new Set(texts.filter(text => JPEG.test(text)))]
  const transforms = styles.filter(({ property }) => property === "transform").length
  // True only for a transform together with another of the properties. Two transforms alone give 2
  // < 2 and no advice, a transform and a filter give 1 < 2.
  const isCombined = transforms > 0 && transforms < styles.length
  if (!jpegAssets.length && !isCombined) return []

  const hint = [
    "渲染排查建议（仅提示，不阻断）：",
    jpegAssets.length ? "检测到 JPEG 引用；若重复渲染不一致，可将底图另存为 PNG/WebP 后对照。" : "",
    isCombined
      ? "源码同时出现 transform 与混合模式/滤镜；请核对实际层级，尝试把混合层移出运镜容器，或将滤镜离线预合成后对照。"
      : "",
    "这些线索不证明图片、GPU 或合成器是根因；画面一致时无需修改。保留原文件，比较同一帧后再决定。",
  ].join("")
  // Styles of one kind alone are no clue, so advice given for a JPEG does not list them.
  const styleLocations = isCombined ? styles : []
  return [{ code: "CODE_RASTER_COMPOSITING_ADVICE", severity: "warning", jpegAssets, styleLocations, hint }]
}

function literalText({ type, value, expressions, quasis }: TsxNode): string | undefined {
  if (type === "Literal" && typeof value === "string") return value
  // A template with expressions has no fixed text and counts as unknown.
  return type === "TemplateLiteral" && !expressions.length ? (quasis[0].value.cooked ?? undefined) : undefined
}

/** Of a `name: value` in an object that switches such a style on. */
function stylePropertyOf({ type, parent, key, value, computed, shorthand, method, kind }: TsxNode): string | undefined {
  // The parent tells an object that sets values from a destructuring pattern, which only reads
  // them.
  if (type !== "Property" || parent?.type !== "ObjectExpression") return undefined
  if (computed || shorthand || method || kind !== "init") return undefined
  const name = key.name ?? key.value
  // A value that is not a literal, as in "transform: t", cannot be shown to be neutral and
  // therefore counts as switched on.
  return PROPERTIES.includes(name) && !NEUTRAL.includes(literalText(value)?.trim().toLowerCase()) ? name : undefined
}
