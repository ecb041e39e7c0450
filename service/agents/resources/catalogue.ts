// What an agent may build from: components, starter templates, the workspace's own templates and the samples.

import { readdir, readFile } from "node:fs/promises"
import { join } from "node:path"
import { type ComponentId, componentStyles, templateSlots } from "../../../contracts/board/components.ts"
import { codeOf } from "../../../contracts/failure.ts"
import { readJson } from "../../base/common.ts"
import { workspacePath } from "../../base/disk/mcp-paths.ts"
import { sampleDetail } from "../../samples/sample-detail.ts"
import { COMPONENTS } from "../../scenes/board/components.ts"
import { type BuiltinTemplate, resolveCatalogRef, sampleEntries } from "../../scenes/catalog/catalog.ts"
import {
  catalogLanguageFilter,
  filterCatalogLanguage,
  type LanguageFilter,
  type PromptTexts,
  promptText,
  uiPromptLocale,
} from "../../scenes/catalog/catalog-language.ts"
import {
  sampleHowMade,
  samplePromptFiles,
  templateHowMade,
  templatePromptFile,
} from "../../scenes/catalog/making-notes.ts"
import { templateFolder } from "../../scenes/catalog/template-folder.ts"
import { readRegistry, type WorkspaceTemplate } from "../../scenes/catalog/template-registry.ts"
import { getSettings } from "../../workspace/settings/settings-store.ts"
import { listTemplates as topicTemplates } from "../../workspace/settings/topic-templates.ts"

/**
 * The listing passes on only the ids; the note is for readers of baseCatalogue.
 */
export const transitions = ["cut", "crossfade", "handoff", "wipe"].map(id => ({
  id,
  note: "写在前一幕的 scene.transition；实际时间轴以渲染结果为准",
}))

const MAX_SUMMARY = 200

export const sceneTemplateIndex = (): Promise<{ version: number; templates: BuiltinTemplate[] }> =>
  readJson(join(templateFolder(), "index.json"))

/** All that is installed, without the workspace and without a language. */
export async function baseCatalogue() {
  // Both are read side by side, and a failure of either fails the whole catalogue.
  const [code, topics] = await Promise.all([codeTemplates(), topicTemplates()])
  return {
    components: Object.entries(COMPONENTS).map(([id, { summary }]) => ({
      id,
      style: componentStyles[id as ComponentId] ?? "any",
      summary,
    })),
    codeTemplates: code,
    projectTemplates: topics.map(({ id, name, audience }) => ({ id, name, audience })),
    transitions,
    howTo:
      'scene.code 幕：component {id:"scene.code", params:{module, props}}，module 对应 --with-code 目录里的 <module>.tsx；起点代码见 codeTemplates。',
  }
}

/** A template says in its first two lines what it draws and what it takes. */
async function codeTemplates() {
  // A folder that does not exist counts as no templates. Any other error is passed on, so that an
  // unreadable folder is not taken for an empty one.
  const names = await readdir(templateFolder()).catch(error => {
    if (codeOf(error) === "ENOENT") return []
    throw error
  })
  const described = async (name: string) => {
    // The limit of 2 drops everything after the second line, and the pattern also accepts Windows
    // line ends.
    const head = (await readFile(join(templateFolder(), name), "utf8")).split(/\r?\n/, 2)
    // Removes the comment marks and joins the lines: "// A title" and "// Takes: text" become "A
    // title Takes: text", later cut to 200 characters.
    const summary = head.map(line => line.replace(/^\/\/\s?/, "")).join(" ")
    return { module: name.slice(0, -".tsx".length), summary: summary.slice(0, MAX_SUMMARY) }
  }
  // The folder also holds index.json, hence the filter. Sorting makes the order independent of
  // readdir, and Promise.all keeps it although the files finish reading in any order.
  return Promise.all(
    names
      .filter(name => name.endsWith(".tsx"))
      .sort()
      .map(described),
  )
}

/** The short listing, or everything about one entry. */
export async function listTemplates(id?: string | null, given: LanguageFilter = {}) {
  // Worked out even when an id is given, so a filter that is refused is refused for a detail too.
  // The detail itself is not filtered, and an empty id gives the listing just as null does.
  const filter = catalogLanguageFilter(given)
  return id ? catalogDetail(id) : catalogueListing(filter)
}

async function catalogueListing(filter: LanguageFilter) {
  // Only the registry may fail without consequence: the listing then simply has no workspace
  // templates. A failure of any of the other three rejects the listing.
  const [base, index, registry, samples] = await Promise.all([
    baseCatalogue(),
    sceneTemplateIndex(),
    // The detail of a workspace template tells what is wrong with the registry.
    readRegistry().catch(() => null),
    sampleEntries(),
  ])
  // A workspace template may lack a language. It is then kept despite the filter, and the field is
  // left out of its entry.
  const own = filterCatalogLanguage(registry?.templates ?? [], filter, { keepUnspecified: true }).map(
    ({ no, id, module, dir, language }) => ({
      no,
      id,
      module,
      dir,
      ...(language && { language }),
      source: "workspace",
    }),
  )
  // Counted after filtering, so the number in howTo fits the language asked for.
  const sampleCount = filterCatalogLanguage(samples, filter).length
  // Shorter than the detail: summaries, audiences and notes are dropped. The code templates come
  // from index.json and not from base.codeTemplates, because only the index entries carry the
  // language to filter by. Note that props lists the slots of the index entry, whereas slots comes
  // from templateSlots. workspaceTemplates is absent, not empty, when there are none.
  return {
    components: base.components.map(({ id, style }) => ({ id, style })),
    codeTemplates: filterCatalogLanguage(index.templates, filter).map(({ no, id, language, bestFor, slots }) => ({
      no,
      module: id,
      language,
      bestFor,
      props: slots.join(","),
      slots: compactSlots(templateSlots[id] ?? []),
    })),
    ...(own.length > 0 && { workspaceTemplates: own }),
    projectTemplates: base.projectTemplates.map(({ id, name }) => ({ id, name })),
    transitions: base.transitions.map(({ id }) => ({ id })),
    howTo: `T 随包、U 本机、S 样片（${sampleCount} 支见 sorvane://samples）；language 精确筛选，locale 含neutral；T语言按默认示例，可自由改文案。list_templates({id:"T07"}) 看详情；填 params.props；改源码先 fork_template 再传 codeDir；不适合就 get_scene_runtime 写 TSX。`,
  }
}

/** "scene,logo,photo-1..3" */
export function compactSlots(slots: readonly string[]): string {
  const plain: string[] = []
  const numbered = new Map<string, number[]>()
  for (const slot of slots) {
    // The prefix is matched greedily, so "a-1-2" gives "a-1" and 2. A name without a number at its
    // end gives no match, which leaves prefix undefined and sends the name to plain.
    const [, prefix, number] = /^(.+)-(\d+)$/.exec(slot) ?? []
    if (prefix) numbered.set(prefix, [...(numbered.get(prefix) ?? []), Number(number)])
    else plain.push(slot)
  }
  // Only the lowest and highest number are kept: photo-1, photo-3 and photo-2 become "photo-1..3"
  // in whatever order they come. A single photo-1 becomes "photo-1..1", and a gap in the numbers
  // does not show.
  const ranges = [...numbered].map(([prefix, numbers]) => `${prefix}-${Math.min(...numbers)}..${Math.max(...numbers)}`)
  // Plain names keep their order and come first, so a numbered slot moves behind them.
  return [...plain, ...ranges].join(",")
}

export async function catalogDetail(id: unknown) {
  // The kind found here decides the shape of the answer; each kind has its own detail and its own
  // source of making notes.
  const item = await resolveCatalogRef(id)
  switch (item.kind) {
    case "template":
      return { ...item.entry, source: "builtin", ...(await preparationOf(item.no)) }
    case "sample":
      return sampleDetail(item.entry, { locale: await promptLanguage() })
    case "user-template":
      return workspaceTemplateDetail(item.entry)
  }
}

async function workspaceTemplateDetail(entry: WorkspaceTemplate) {
  const { no, module, dir } = entry
  // A folder that cannot be resolved gives null, which marks the entry as missing instead of
  // failing the detail. The agent can then still see what was registered.
  const codeDir = await workspacePath(dir).catch(() => null)
  // Null both when the folder is missing and when template.json is absent or cannot be parsed;
  // only the first case also sets missing.
  const template =
    codeDir &&
    (await workspacePath(join(codeDir, "template.json"))
      .then(readJson)
      .catch(() => null))
  return {
    kind: "user-template",
    ...entry,
    source: "workspace",
    codeDir,
    ...(!codeDir && { missing: true }),
    template,
    howTo: `preview_scene({module:"${module}", codeDir}) 看帧；分镜 params.module 写 ${module}，与随包同名时 make_video 要传 codeDir；fork_template({id:"${no}"}) 再复制一份。`,
  }
}

/**
 * May come out empty, so withSamplePrompt falls back to the language of the copy.
 */
const promptLanguage = async () => uiPromptLocale({ uiLanguage: (await getSettings()).uiLanguage })

const preparationOf = async (no: string) => templateHowMade(await templatePromptFile(no), no, await promptLanguage())

type Fork = { no: string; from?: string; kind?: string; language?: string }

/** A copy, with what is known of how its original was made. */
export async function withSamplePrompt<Copy extends Fork>(fork: Copy) {
  // A copy of a bundled template, for example one with from "T02", gets the notes of that original
  // rather than of its own number.
  if (fork.from && /^T\d+$/.test(fork.from)) return { ...fork, ...(await preparationOf(fork.from)) }
  if (fork.kind !== "sample") return fork
  const language = (await promptLanguage()) ?? fork.language
  const notes = (await samplePromptFiles()).get(fork.no)
  // An empty prompt is left out of the answer, while howMade is there for every sample.
  const prompt = promptText(notes?.prompt as PromptTexts | undefined, language)
  return { ...fork, ...(prompt && { prompt }), howMade: sampleHowMade(notes, fork.no, language) }
}
