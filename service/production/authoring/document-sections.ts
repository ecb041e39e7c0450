// The parts of a description's prompt that tell of its attached document.
import type { DocumentMaterials } from "../../documents/document-materials.ts"
import type { DescriptionInput } from "./description-input.ts"

/**
 * Whatever exceeds these limits is cut from the end without a note in the prompt: rows per table,
 * then groups of numbers, then suggestions.
 */
const MAX_ROWS = 8
const MAX_NUMBER_GROUPS = 20
const MAX_SUGGESTIONS = 8

const HEADER = "文档素材（在本机从附件抽取，图已登记为本地素材）：只能引用下列编号，不要写文件路径或素材 id。"
const FIGURE_RULE =
  "上面每张图都恰好是一幕的主体，在那一幕的 sourceFigure 写它的编号；只有与本片无关的图可以不用。" +
  "模板 semantic-cards、story-illustration、typography-stage 会把图画在主体位；想用其他模板时，这一幕改写成自己的模块，" +
  "用 remotion 的 Img 把素材槽 figure（assets(input).figure.src）作为主体画出，objectFit 用 contain，不裁切。" +
  "图占内容区一半以上，图注或一句结论放在旁边；不在图上压字，不裁掉图里的文字，不复述图里的数字。"
const NUMBER_RULE =
  "每张表至少做成一幕 metrics-cards（可直接用建议的参数）或本片自己的数据动画；成组的数字作为主体上屏，不要只写进旁白。" +
  "metrics-cards 的 metrics[].value 必须是 JSON 数字，写成文字的那张卡片会被模板丢掉；没有数字的要点用 three-points 或 compare-two。" +
  "数字、单位与口径和原文一致；没有出处的数字不上屏。"

/**
 * Lists what was extracted under the ids the model may cite, and adds a rule only where it
 * applies. Without materials it returns "", which the prompt builder drops. Missing lists count as
 * empty.
 */
export function documentMaterialsInstruction(materials?: Partial<DocumentMaterials> | null): string {
  if (!materials) return ""
  const { figures = [], tables = [], numbers = [], suggestions = [], palette } = materials
  // The logo is kept out of the pictures because FIGURE_RULE makes each listed picture the subject
  // of a scene, while a logo belongs in a corner.
  const pictures = figures.filter(({ role }) => role !== "logo").map(figureLine)
  const logo = figures.find(({ role }) => role === "logo")
  return [
    HEADER,
    ...section("图：", pictures),
    pictures.length > 0 && FIGURE_RULE,
    logo &&
      `${logo.id} 是品牌标志：只用在开场或收尾的 title-statement 幕，sourceFigure 写 ${logo.id}，它就落在右上角的 logo 位。`,
    ...section("表（header/rows 逐字来自原文）：", tables.map(tableLine)),
    ...section("带单位数字（按原句成组）：", numberLines(numbers)),
    ...section(
      "组件参数建议（可直接用或改写；数字须与原文一致，标签不超过 20 字）：",
      suggestions.slice(0, MAX_SUGGESTIONS).map(suggestionLine),
    ),
    palette &&
      `品牌色：${palette.primary}（取自${palette.source === "logo" ? "标志" : "首图"}）；全片主题已按它调过，幕代码跟随 theme 即跟随品牌色。`,
    NUMBER_RULE,
  ]
    .filter(Boolean)
    .join("\n")
}

/**
 * An empty list yields no lines at all, so no heading stands over nothing.
 */
const section = (heading: string, lines: string[]) => (lines.length ? [heading, ...lines] : [])

function figureLine({ id, caption, alt, page, width, height }: DocumentMaterials["figures"][number]): string {
  // An empty caption falls through to the alt text, then to a fixed phrase. The page is left out
  // when it is unknown.
  return `- ${id}：${caption || alt || "无图注"}${page ? `（第 ${page} 页）` : ""}，${width}×${height}`
}

function tableLine({ id, caption, header, rows }: DocumentMaterials["tables"][number]): string {
  return `- ${id}${caption ? `「${caption}」` : ""}：${JSON.stringify({ header, rows: rows.slice(0, MAX_ROWS) })}`
}

/**
 * Puts numbers of one group on one line, in order of first appearance: groups a, b, a give two
 * lines, the first with both values of a.
 */
function numberLines(numbers: DocumentMaterials["numbers"]): string[] {
  const groups = [...new Set(numbers.map(({ group }) => group))].slice(0, MAX_NUMBER_GROUPS)
  return groups.map(group => {
    const members = numbers.filter(number => number.group === group)
    // The first member always exists, since the group was read from these numbers. Its context
    // stands for the whole group.
    return `- ${members.map(({ raw }) => raw).join("、")}｜${members[0].context}`
  })
}

function suggestionLine({ source, module, props }: DocumentMaterials["suggestions"][number]): string {
  return `- ${source} → ${module}：${JSON.stringify(props)}`
}

/**
 * Tells the model which chapter it writes and how long it may be. The sentences are joined without
 * breaks into one paragraph.
 */
export function chapterInstruction(chapter: DescriptionInput["chapter"]): string {
  if (!chapter) return ""
  const { index, total, title, targetSeconds } = chapter
  return [
    `长文档分章编稿：这是全片第 ${index}/${total} 章「${title}」，source_document 只含本章原文。`,
    chapterRole(index, total),
    "章节标题的过场由管线插入，不要写章节标题幕。",
    `本章正文预算约 ${targetSeconds} 秒。`,
  ].join("")
}

/**
 * Chapters count from 1. Of three, the first opens the film, the second writes only the middle and
 * the third closes, so the joined chapters have one opening and one ending.
 */
function chapterRole(index: number, total: number): string {
  if (index === 1) return "本章负责全片开场：按体裁骨架的开头写，并抛出全片的钩子。"
  if (index === total) return "本章负责全片收尾：收束、回扣开头，并给出行动号召。"
  return "本章只写中段，不写开场，也不写结尾。"
}
