// The parameters that scene modules declare, for the workbench's controls and for the check of a storyboard's props.
import { readFileSync, statSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { componentContentParams, SCENE_CODE_MODULE_PATTERN } from "../../../contracts/board/storyboard.ts"
import type { StoryboardDiagnostic } from "../../../contracts/board/storyboard-validation.ts"
import type { ParamSpec } from "../../../contracts/code/scene-code.ts"
import { isRecord } from "../../../contracts/values.ts"
import { writeJson } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { templateFolder } from "../catalog/template-folder.ts"
import { paramIssue, specProblems } from "./param-spec.ts"
import { isSceneCode } from "./scene-code.ts"
import { readSceneMeta } from "./scene-meta.ts"
import { prepareToParse } from "./tsx-tree.ts"

export { paramIssue, readSceneMeta, specProblems }

/** By parameter: a top-level prop, or a dotted path into one. A plain text documents a prop without a control. */
export type ParamSpecs = Record<string, ParamSpec | string>
type ParamWarning = StoryboardDiagnostic & { actual: unknown }

/** Props that the host, or the hand-over of particles between scenes, adds to what a storyboard says. */
export const HOST_PROPS: readonly string[] = Object.freeze([
  "lyricsMode",
  "songStart",
  "songDuration",
  "beats",
  "bpm",
  "audioFeatures",
  "particleHandoff",
])

/** Props that disagree with their module's declarations; they are reported, never refused. */
export function sceneParamWarnings(board: unknown, declarations: Record<string, unknown>): ParamWarning[] {
  // Scenes that are no records keep their place as empty ones, so index + 1 is the scene's number
  // in the storyboard.
  return scenesOf(board).flatMap((scene, index) => {
    const { module, props } = paramsOf(scene)
    const specs = typeof module === "string" ? own(declarations, module) : undefined
    if (!isSceneCode(scene) || !isRecord(specs) || !isRecord(props)) return []
    const prefix = `第 ${index + 1} 幕（${scene.id}）模板 ${module}：`
    return propFindings(props, specs as ParamSpecs).map(({ key, code, problem, advice, figures, actual }) => ({
      sceneId: typeof scene.id === "string" ? scene.id : null,
      path: `component.params.props.${key}`,
      code,
      message: `${prefix}${problem}（实测 ${shown(actual)}）`,
      hint: advice,
      ...(figures && { params: figures }),
      actual,
    }))
  })
}

type PropFinding = {
  key: string
  code: string
  problem: string
  advice: string
  figures?: Record<string, string | number>
  actual: unknown
}

/**
 * Undeclared props come first, in the order of the storyboard, then the declared ones in the order
 * of the declarations. With `left.title` and `left.label` declared, the known prop is `left`,
 * named once.
 */
function propFindings(props: Record<string, unknown>, specs: ParamSpecs): PropFinding[] {
  const keys = Object.keys(specs)
  const declared = [...new Set(keys.map(topLevel))]
  const known = declared.length ? `已声明参数：${declared.join("、")}；` : ""
  const findings: PropFinding[] = Object.keys(props)
    .filter(name => !declared.includes(name) && !HOST_PROPS.includes(name))
    .map(name => ({
      key: name,
      code: "PARAM_UNKNOWN",
      problem: `参数 ${name} 未在 meta.params 中声明`,
      advice: `${known}若需要在工作台编辑此参数，请在 meta.params 中声明；实际读取情况请检查这幕代码`,
      actual: props[name],
    }))

  // Several paths can lead into one prop; a text under `left` is reported once and not for each of
  // its fields.
  const misshapen = new Set<string>()
  for (const [key, spec] of Object.entries(specs)) {
    // A plain text has no type to measure against, but its key still counted as declared above.
    if (!isRecord(spec)) continue
    const name = topLevel(key)
    const prop = own(props, name)
    if (key !== name && prop !== undefined && !isRecord(prop)) {
      if (misshapen.has(name)) continue
      misshapen.add(name)
      const fields = keys.filter(other => other.startsWith(`${name}.`)).map(other => other.slice(name.length + 1))
      const advice = `写成 {${fields.join(", ")}}`
      findings.push({ key: name, code: "PARAM_TYPE", problem: `参数 ${name} 应为对象`, advice, actual: prop })
      continue
    }
    // Walks the path step by step: `left.title` reads `left`, then `title`. A missing step ends in
    // undefined, and an absent prop is no finding.
    const actual = key
      .split(".")
      .reduce<unknown>((value, step) => (isRecord(value) ? own(value, step) : undefined), props)
    const issue = actual === undefined ? null : paramIssue(spec, actual)
    if (issue) {
      const [code, problem, advice, figures] = issue
      findings.push({ key, code, problem: `参数「${spec.label}」（${key}）${problem}`, advice, figures, actual })
    }
  }
  return findings
}

const topLevel = (key: string) => key.split(".", 1)[0]

/**
 * Names come from storyboards and sources, so `constructor` or `toString` must not find what
 * records inherit.
 */
const own = (record: Record<string, unknown>, key: string) => (Object.hasOwn(record, key) ? record[key] : undefined)

function shown(value: unknown): string {
  // stringify gives undefined for undefined and for functions; String then supplies the words.
  const text = JSON.stringify(value) ?? String(value)
  // Up to 60 characters stay whole; 61 become 57 and an ellipsis.
  return text.length > 60 ? `${text.slice(0, 57)}…` : text
}

/**
 * The last index read, kept until the file's modification time differs. Callers get the very
 * object in `specs`, so they must not change it.
 */
let installed: { modified: number; specs: Record<string, ParamSpecs> } | undefined

/** The declarations of the built-in templates by their id. */
export function templateParamSpecs(): Record<string, ParamSpecs> {
  const file = join(templateFolder(), "index.json")
  const modified = statSync(file).mtimeMs
  if (installed?.modified !== modified) {
    const { templates }: TemplateIndex = JSON.parse(readFileSync(file, "utf8"))
    const declaring = templates.filter(({ params }) => isRecord(params))
    installed = { modified, specs: Object.fromEntries(declaring.map(({ id, params }) => [id, params as ParamSpecs])) }
  }
  return installed.specs
}

/** The source of a module that comes with a storyboard. */
export type ModuleSource = (module: string) => string | undefined | Promise<string | undefined>

export const jobParamSpecs = (jobFolder: string, board: unknown) =>
  boardParamSpecs(board, modulesIn(join(jobFolder, "scenes")))

/**
 * Any failed read counts as a missing module, and a template of that name can then step in. The
 * name goes into the path as it is; boardParamSpecs first holds it against
 * SCENE_CODE_MODULE_PATTERN.
 */
export const modulesIn =
  (folder: string): ModuleSource =>
  module =>
    readFile(join(folder, `${module}.tsx`), "utf8").catch(() => undefined)

/** The declarations for a storyboard, by component id and by module; its own module wins over a template. */
export async function boardParamSpecs(board: unknown, sourceOf: ModuleSource): Promise<Record<string, ParamSpecs>> {
  const templates = templateParamSpecs()
  const scenes = scenesOf(board)
  const components = new Set(scenes.map(scene => (isRecord(scene.component) ? scene.component.id : undefined)))
  const builtIn = Object.entries(componentContentParams).filter(([id]) => components.has(id))

  // Through the set, a module that several scenes use is read once.
  const named = new Set(scenes.filter(isSceneCode).map(scene => paramsOf(scene).module))
  const modules = [...named].filter(
    (name): name is string => typeof name === "string" && SCENE_CODE_MODULE_PATTERN.test(name),
  )
  const declared = await declaredParams(await Promise.all(modules.map(sourceOf)))
  // Both lists run in the same order, so declared[i] belongs to modules[i]. An empty `params: {}`
  // is a declaration too and hides the template's; undefined alone falls back to it.
  const specs = modules.map((module, i) => [module, declared[i] ?? own(templates, module)])
  // Modules stand after the components, so they win when a name is the same; names without
  // declarations drop out.
  return Object.fromEntries([...builtIn, ...specs.filter(([, found]) => found)])
}

/** By the digest of a source. A page reads its work several times a second, and a film's modules take longer to parse. */
const declarations = new Map<string, ParamSpecs | undefined>()
/**
 * Checked before a batch is added, so the map may grow past it for a while; then all entries go at
 * once.
 */
const MOST_DECLARATIONS = 500

/** A module that is missing, or whose `meta` is more than literals, declares nothing. */
async function declaredParams(found: (string | undefined)[]): Promise<(ParamSpecs | undefined)[]> {
  const sources = found.map(source => source ?? "")
  const keys = sources.map(source => sha256(source))
  if (declarations.size > MOST_DECLARATIONS) declarations.clear()
  // Sources already known, or without the word `meta`, do not reach the parser and need no
  // preparation. This has to finish before paramsOfSource, which parses at once.
  await prepareToParse(sources.filter((source, i) => !declarations.has(keys[i]) && source.includes("meta")))
  return keys.map((key, i) => {
    // Asked by `has`, because undefined is a result worth keeping too. Another call may have
    // filled or cleared the map during the wait above, so the key is looked up again.
    if (!declarations.has(key)) declarations.set(key, paramsOfSource(sources[i]))
    return declarations.get(key)
  })
}

function paramsOfSource(source: string): ParamSpecs | undefined {
  try {
    // A `meta` that is more than literals throws, and the module just has no declarations;
    // syncTemplateIndex reads without this catch, so there the same fault stops the run.
    return paramsIn(readSceneMeta(source))
  } catch {
    return undefined
  }
}

function paramsIn(meta: unknown): ParamSpecs | undefined {
  return isRecord(meta) && isRecord(meta.params) ? (meta.params as ParamSpecs) : undefined
}

type TemplateIndex = { templates: { id: string; params?: unknown; [field: string]: unknown }[] }

/** Copies the declarations of the built-in templates into their index; with `check` only compares. */
export async function syncTemplateIndex({ check = false, folder = templateFolder() } = {}) {
  const file = join(folder, "index.json")
  const text = await readFile(file, "utf8")
  const index: TemplateIndex = JSON.parse(text)
  const problems: string[] = []
  // `language` and `preview` are taken out so that they can be put back after the other fields,
  // with `params` last; the old `params` is dropped.
  for (const [i, { language, preview, params: _, ...entry }] of index.templates.entries()) {
    const params = paramsIn(readSceneMeta(await readFile(join(folder, `${entry.id}.tsx`), "utf8"))) ?? {}
    problems.push(...Object.entries(params).flatMap(([key, spec]) => specProblems(`${entry.id}.${key}`, spec)))
    const last = { ...(language !== undefined && { language }), ...(preview !== undefined && { preview }), params }
    index.templates[i] = { ...entry, ...last }
  }
  // Faults of all templates are gathered first and thrown before the write, so the index stays as
  // it was.
  if (problems.length) throw new Error(["模板参数声明有误：", ...problems].join("\n"))
  // The text is compared and not the data, so a different indent or a missing final line break
  // counts as a change.
  const changed = `${JSON.stringify(index, null, 2)}\n` !== text
  if (changed && !check) await writeJson(file, index)
  return { changed, templates: index.templates.length }
}

type SceneFields = { id?: unknown; component?: { id?: unknown; params?: unknown } | null }

function scenesOf(board: unknown): SceneFields[] {
  if (!isRecord(board) || !Array.isArray(board.scenes)) return []
  return board.scenes.map(scene => (isRecord(scene) ? scene : {}))
}

function paramsOf({ component }: SceneFields): Record<string, unknown> {
  return isRecord(component?.params) ? component.params : {}
}
