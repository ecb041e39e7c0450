// What a storyboard can use of a document. Its author names a figure by the figure's id and never sees an asset's.
import { basename, join } from "node:path"
import { templateSlots } from "../../contracts/board/components.ts"
import type { Scene, Storyboard } from "../../contracts/board/storyboard.ts"
import { importAsset } from "../assets/assets.ts"
import { messageOf, writeJson } from "../base/common.ts"
import { isFile } from "../base/disk/is-file.ts"
import { appDir } from "../base/disk/paths.ts"
import { type DocumentExtraction, extractDocumentDetailed, type NumberedTable } from "./document-elements.ts"
import { clipText } from "./document-lines.ts"
import type { DocumentFigure } from "./figures.ts"
import { type ComponentSuggestion, numberGroupId, suggestComponentParams } from "./suggestions.ts"

export { suggestComponentParams }

/**
 * The path and the hash are dropped from the type, as what is written to JSON refers to the
 * picture by its asset.
 */
type MaterialFigure = Omit<DocumentFigure, "file" | "sha256"> & { assetId: string; kind: "image" | "svg" }

export interface DocumentMaterials extends Omit<DocumentExtraction, "text" | "figures"> {
  figures: MaterialFigure[]
  suggestions: ComponentSuggestion[]
  counts: { figures: number; tables: number; numberGroups: number; numbers: number; colors: number }
}

type FigureUse = { sceneId: string; figureId: string; assetId: string; slot: string }

/** The templates that draw a picture as their subject, and from which slot. */
export const FIGURE_SUBJECT_SLOTS: Record<string, string | undefined> = {
  "semantic-cards": "scene",
  "story-illustration": "scene",
  "typography-stage": "scene",
}

/**
 * Extracts first, then registers the figures as assets, derives suggestions and writes all of it
 * to document-materials.json in the work folder. The same object is written and returned.
 */
export async function prepareDocumentMaterials(
  document: string,
  workFolder: string,
  { text, sourceName = basename(document) }: { text?: string; sourceName?: string } = {},
): Promise<DocumentMaterials> {
  const found = await extractDocumentDetailed(document, { figureDir: join(workFolder, "document", "figures"), text })
  // This is the extraction's own array of warnings, and failures to register are added to it
  // below.
  const { tables, numbers, palette, warnings } = found
  const figures: MaterialFigure[] = []
  // Figures are registered one after the other. One that fails is left out with a warning, and the
  // others keep their ids, so there can be a fig-1 and a fig-3 without a fig-2.
  for (const figure of found.figures) {
    try {
      figures.push(await register(figure, sourceName))
    } catch (error) {
      warnings.push(`${figure.id} 未能登记为素材：${messageOf(error).slice(0, 80)}`)
    }
  }
  const chartTemplate = await isFile(join(appDir(), "templates", "scenes", "chart-motion.tsx"))
  const suggestions = suggestComponentParams(tables, numbers, { chartTemplate })
  // Counted after registration, so a figure that could not become an asset is not included.
  // Numbers of one sentence share a group and count as one numberGroup.
  const counts = {
    figures: figures.length,
    tables: tables.length,
    numberGroups: new Set(numbers.map(({ group }) => group)).size,
    numbers: numbers.length,
    colors: palette?.colors.length ?? 0,
  }
  const materials = { figures, tables, numbers, palette, suggestions, warnings, counts }
  await writeJson(join(workFolder, "document-materials.json"), materials)
  return materials
}

/**
 * Taking file and sha256 out of the parameter keeps them out of the spread that is returned.
 */
async function register({ file, sha256: _, ...figure }: DocumentFigure, sourceName: string): Promise<MaterialFigure> {
  // An empty caption gives way to the alt text. If both are empty, the title falls back to the
  // source's name and the figure's id, and the description stays empty.
  const words = figure.caption || figure.alt
  const { id: assetId } = await importAsset(file, {
    kind: "local",
    title: clipText(words || `${sourceName} ${figure.id}`, 200),
    credit: clipText(`用户文档：${sourceName}${figure.page ? ` 第 ${figure.page} 页` : ""}`, 200),
    license: "随用户文档，版权归原文档权利人",
    description: clipText(words, 400),
  })
  return { ...figure, assetId, kind: figure.format === "svg" ? "svg" : "image" }
}

/** Only what the text of one chapter mentions. */
export function materialsForText(
  materials: DocumentMaterials | null | undefined,
  text: string,
): DocumentMaterials | null {
  if (!materials) return null
  // A PDF file breaks its lines anywhere.
  const solid = (value: string) => value.replace(/\s+/g, "")
  // Blanks are removed from both sides of the comparison, so "营收 12\n亿元" in the chapter still
  // matches "营收 12 亿元".
  const whole = solid(text)
  const has = (value: string) => whole.includes(solid(value))
  // The first 16 characters are enough, which tolerates a chapter that breaks off or words the
  // rest differently. Empty text is ruled out by hand, because every string includes the empty
  // one.
  const mentions = (value = "") => value !== "" && has(value.slice(0, 16))
  // A table counts by its caption, by its header, or by the first two cells of its first row. The
  // label of a row alone, such as "一季度", would be too common, so the value beside it has to appear
  // as well.
  const isMentioned = ({ caption, header, rows: [row = []] }: NumberedTable) =>
    mentions(caption) || mentions(header.join(" ")) || (row.length > 1 && mentions(row[0]) && has(row[1]))
  const tables = materials.tables.filter(isMentioned)
  const numbers = materials.numbers.filter(({ context }) => has(context.slice(0, 24)))
  // Suggestions name their source by a table's id or a group's id, so both kinds go into one set
  // and a suggestion stays when its source does.
  const sources = new Set([...tables.map(({ id }) => id), ...numbers.map(({ group }) => numberGroupId(group))])
  // The palette, the warnings and the counts are carried over as they are and still describe the
  // whole document.
  return {
    ...materials,
    figures: materials.figures.filter(({ role, caption }) => role === "figure" && mentions(caption)),
    tables,
    numbers,
    suggestions: materials.suggestions.filter(({ source }) => sources.has(source)),
  }
}

/** Turns each scene's `sourceFigure` into an asset of the scene, and gives the board the document's colours. */
export function applyDocumentMaterials<Board extends Pick<Storyboard, "scenes" | "palette">>(
  board: Board,
  materials: Pick<DocumentMaterials, "figures" | "palette"> | null | undefined,
): { board: Board; used: FigureUse[]; warnings: string[] } {
  const used: FigureUse[] = []
  const warnings: string[] = []
  if (!materials) return { board, used, warnings }

  // Scenes are copied and not changed in place. One without a figure, or whose figure finds no
  // place, is passed on as the same object.
  const scenes = board.scenes.map(scene => {
    const { id: sceneId, sourceFigure: figureId, assets = [] } = scene
    if (!figureId) return scene
    const figure = materials.figures.find(({ id }) => id === figureId)
    const module = moduleOf(scene)
    // Stays undefined for an unknown figure, so the two warnings below exclude each other.
    const slot = figure && slotFor(figure, module)
    if (!figure) warnings.push(`幕 ${sceneId} 引用了不存在的文档图 ${figureId}`)
    else if (!slot) warnings.push(`幕 ${sceneId} 的模板 ${module} 没有主体图位，文档图 ${figureId} 未放入`)
    // A slot that already holds an asset keeps it, with no warning and no entry in the list of
    // uses. This is also what makes a second run harmless.
    if (!figure || !slot || assets.some(asset => asset.slot === slot)) return scene
    const { assetId, kind } = figure
    used.push({ sceneId, figureId, assetId, slot })
    return { ...scene, assets: [...assets, { slot, assetId, fit: "contain" as const, kind }] }
  })
  const found = materials.palette
  // Colours that the board already has win over those of the document. The figure's id is not
  // taken along.
  const palette = board.palette ?? (found && { primary: found.primary, colors: found.colors, source: found.source })
  // The palette key is added only when there is one, so a board without colours does not get an
  // empty entry.
  return { board: { ...board, scenes, ...(palette && { palette }) }, used, warnings }
}

function moduleOf({ component }: Scene): string | undefined {
  // The params have no fixed shape here, so the module is read as unknown and accepted only if it
  // is a string.
  const module = component?.id === "scene.code" ? (component.params as { module?: unknown })?.module : undefined
  return typeof module === "string" ? module : undefined
}

function slotFor({ role }: MaterialFigure, module: string | undefined): string | undefined {
  // A scene without a module of its own code shows the picture in the general slot.
  if (!module) return "scene"
  if (role === "logo" && module === "title-statement") return "logo"
  // A known template takes the slot of its subject, or undefined if it has none, which the caller
  // reports. Any other module is taken to draw a slot named "figure". Object.hasOwn keeps a module
  // called "constructor" from passing as a template.
  return Object.hasOwn(templateSlots, module) ? FIGURE_SUBJECT_SLOTS[module] : "figure"
}
