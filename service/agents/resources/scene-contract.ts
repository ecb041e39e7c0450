// What scene code is written against, cut from the installed files themselves so that it cannot go out of date.
import { readFile } from "node:fs/promises"
import { join, posix } from "node:path"
import { codeOf, refusal } from "../../../contracts/failure.ts"
import { appDir } from "../../base/disk/paths.ts"
import { SCENE_CODE_ALLOWED_IMPORTS, SCENE_CODE_FORBIDDEN_APIS } from "../../scenes/code/scene-rules.ts"
import { baseCatalogue, sceneTemplateIndex } from "./catalogue.ts"

const README = "templates/scenes/README.md"
const EFFECTS = "templates/scenes/EFFECTS.md"
const ANIMATION = "packages/scene/ANIMATION.md"
const DECLARATIONS = "packages/scene/index.d.ts"

/**
 * These have to stand on a single line in the declarations, since `sceneApi` takes just the line
 * on which they begin.
 */
const ONE_LINE_TYPES = ["Box", "Aspect", "Theme", "Word", "Sentence", "Layout", "Fonts", "SceneAsset", "RevealOptions"]
/**
 * These run over several lines, up to the first later line that begins with `}>;`.
 */
const BLOCK_TYPES = ["SceneInput", "SceneHelpers"]
/**
 * Counted in code points, so that a character outside the basic plane is not cut in half.
 */
const MAX_BEST_FOR = 12

/**
 * The keys are the names that can be asked for, and `ContractName` is derived from them.
 */
const RESOURCES = {
  "templates-index": templatesIndex,
  "effects-index": effectsIndex,
  whitelist: async () => ({
    source: "scripts/capabilities/scene-code",
    allowedImports: SCENE_CODE_ALLOWED_IMPORTS,
    forbiddenApis: SCENE_CODE_FORBIDDEN_APIS,
  }),
  "scene-api": sceneApi,
  "timing-rules": timingRules,
}

export type ContractName = keyof typeof RESOURCES

export async function sceneContractResource(name: string): Promise<object> {
  // An own key is required because a plain lookup would also find inherited names such as
  // "toString".
  if (!Object.hasOwn(RESOURCES, name)) throw refusal("RESOURCE_CONTRACT_UNKNOWN", { status: 404, params: { name } })
  return RESOURCES[name as ContractName]()
}

export async function sceneRuntime() {
  const [readme, api, { codeTemplates }] = await Promise.all([installed(README), sceneApi(), baseCatalogue()])
  // The space after the name is part of the pattern, so a longer name with the same beginning does
  // not match.
  const core = api.declarations.filter(line => /^export type (?:Theme|SceneInput|SceneHelpers) /.test(line))
  // Spaces around punctuation are dropped to shorten the text: `{ a: string; b: number }` becomes
  // `{a:string;b:number}`.
  const signatures = [...core, ...api.functions].join("\n").replace(/\s*([{}:;,<>|=])\s*/g, "$1")
  return {
    readme,
    contract: `${api.source}（引用类型详见 sorvane://contract/scene-api）\n${signatures}`,
    allowedImports: SCENE_CODE_ALLOWED_IMPORTS,
    templates: codeTemplates.map(({ module }) => module),
  }
}

const missingSource = (name: string) => refusal("RESOURCE_SOURCE_MISSING", { status: 404, params: { name } })

/**
 * A file that does not exist becomes a 404 refusal naming its relative path. Other read errors
 * keep their own form.
 */
function installed(file: string): Promise<string> {
  return readFile(join(appDir(), file), "utf8").catch(error => {
    throw codeOf(error) === "ENOENT" ? missingSource(file) : error
  })
}

const linesOf = async (file: string) => (await installed(file)).split(/\r?\n/)

async function templatesIndex() {
  const { version, templates } = await sceneTemplateIndex()
  return {
    version,
    templates: templates.map(({ id, language, aesthetic, bestFor, slots }) => ({
      id,
      language,
      aesthetic,
      bestFor: bestFor.slice(0, 2).map(use => [...use].slice(0, MAX_BEST_FOR).join("")),
      slots,
    })),
  }
}

async function effectsIndex() {
  // Lines of the form `- family：[title](target)`, with the full-width colon, become entries, and
  // the rest are dropped. Targets are relative to the folder of the list: `fx/a.md` turns into
  // `templates/scenes/fx/a.md`, with forward slashes on every platform.
  const effects = (await linesOf(EFFECTS)).flatMap(line => {
    const [, family, title, target] = /^- ([^：]+)：\[([^\]]+)\]\(([^)]+)\)/.exec(line) ?? []
    return family ? [{ family, title, file: posix.join(posix.dirname(EFFECTS), target) }] : []
  })
  // A list without one matching line counts as a missing source, so a changed format shows up as
  // an error and not as an empty index.
  if (!effects.length) throw missingSource(EFFECTS)
  return { source: EFFECTS, effects }
}

async function sceneApi() {
  const lines = await linesOf(DECLARATIONS)
  const declaration = (name: string) => {
    // The search is for the exact beginning `export type Name = `. If it is not found, `first` is
    // -1 and the check below refuses before anything is sliced.
    const first = lines.findIndex(line => line.startsWith(`export type ${name} = `))
    const isBlock = BLOCK_TYPES.includes(name)
    const last = isBlock ? lines.findIndex((line, i) => i > first && line.startsWith("}>;")) : first
    if (first < 0 || last < 0) throw missingSource(name)
    return compacted(lines.slice(first, last + 1).join("\n"))
  }
  const declarations = [...ONE_LINE_TYPES, ...BLOCK_TYPES].map(declaration)
  const functions = lines
    .filter(line => /^export declare function (?:seeded|useScene|assets)\b/.test(line))
    .map(compacted)
  // `useScene` is the one function that scenes cannot be described without here; the absence of
  // `seeded` or `assets` is let through.
  if (!functions.some(line => line.includes("useScene("))) throw missingSource("useScene")
  return { source: DECLARATIONS, scope: "SceneInput/useScene core", declarations, functions }
}

/**
 * Comments have to go before the white space is folded: a `//` comment ends at its line break, and
 * on a single line it would swallow all the code after it.
 */
const compacted = (code: string) =>
  code
    .replace(/\/\*\*[\s\S]*?\*\/|\/\/.*/g, "")
    .replace(/\s+/g, " ")
    .trim()

async function timingRules() {
  return {
    sources: [README, ANIMATION],
    rules: await linesWith(README, ["`frame` 幕内帧", "主体放 `layout.content`", "扫描拒绝网络", "有 `soundtrack` 时"]),
    animation: await linesWith(ANIMATION, ["`timeline(frame", "Canvas 模式：", "歌曲模式调用"]),
  }
}

/**
 * Gives the first line containing each fragment, in the order of the fragments. One that is not
 * found refuses the whole resource, so rewording the documents means changing the fragments in
 * `timingRules` too.
 */
async function linesWith(file: string, fragments: string[]): Promise<string[]> {
  const lines = await linesOf(file)
  return fragments.map(fragment => {
    const line = lines.find(line => line.includes(fragment))
    if (line === undefined) throw missingSource(fragment)
    return line.trim()
  })
}
