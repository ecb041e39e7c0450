// Turns the source of one scene module into one browser module. What goes wrong with a module comes back as findings.
import { availableParallelism } from "node:os"
import { relative, resolve, sep } from "node:path"
import { transform } from "esbuild"
import { sha256 } from "../../base/disk/digest.ts"
import { isInside } from "../../base/disk/is-inside.ts"
import { appDir } from "../../base/disk/paths.ts"
import {
  declaredPackages,
  packageName,
  SCENE_CODE_COMPILE_BUDGET_MS,
  SCENE_CODE_CORE_LIBRARIES,
  SCENE_CODE_MAX_BYTES,
  SCENE_CODE_WASM_PATTERN,
  type SceneCodeDiagnostic,
  scanSceneCode,
} from "../code/scene-code.ts"
import { buildWithin, withBundler } from "./build-within.ts"
import { bundleTooLarge, diagnosticsOf, tooHeavy } from "./compile-findings.ts"
import { GENERATED, installedFolder, physicalShim, realFolder, sceneCodePlugin, wasmGuard } from "./scene-plugin.ts"
import { mapCommentsPlugin, withoutMapComments } from "./source-map-comments.ts"

export { bundleTooLarge, physicalShim, sceneCodePlugin, wasmGuard }

export type CompileOptions = {
  /** The source's name in findings and in the source map. */
  fileName?: string
  /** The scene's code folder, with its package.json and node_modules. */
  packageDir?: string | null
  /**
   * Milliseconds. Only bundling is held to it; the check without a code folder runs without a
   * limit of this kind.
   */
  budgetMs?: number
  sourceMap?: boolean
  /** Without a code folder: check only, without bundling. */
  validateOnly?: boolean
}

/**
 * Both ways of compiling give this shape. After a mere check the four lists are empty and `wasm`
 * is false, which then says nothing about what the scene imports.
 */
export type CompiledScene = {
  ok: true
  code: string
  sourceMap?: string
  sha256: string
  /**
   * Digest of the source as the caller gave it, taken before source map comments are stripped for
   * the bundler.
   */
  sourceSha256: string
  /** Host libraries that the bundle imports anywhere. */
  imports: string[]
  /** Those of them that the render page loads on demand. */
  libraries: string[]
  packages: string[]
  /**
   * Absolute paths, resolved against the working folder of the build, without the inputs that the
   * plugin generates.
   */
  inputs: string[]
  bytes: number
  wasm: boolean
  compileMs: number
}

type CompileResult = CompiledScene | { ok: false; diagnostics: SceneCodeDiagnostic[] }

/**
 * Fewer processors get more time, between one and three times the base budget: 16 processors give
 * 8 / 16, raised to 1; 4 give 2; 2 give 4, cut to 3. A positive number in the environment variable
 * replaces all of this, unscaled, while an unset or unreadable one becomes NaN and is passed over.
 */
export function sceneCodeCompileBudgetMs(processors = availableParallelism()): number {
  const fixed = Number(process.env.PXN_SCENE_COMPILE_BUDGET_MS)
  if (Number.isFinite(fixed) && fixed > 0) return fixed
  const factor = Math.min(3, Math.max(1, 8 / Math.max(1, processors)))
  return Math.round(SCENE_CODE_COMPILE_BUDGET_MS * factor)
}

export async function compileSceneCode(source: string, options: CompileOptions = {}): Promise<CompileResult> {
  const { fileName = "scene.tsx", packageDir = null, budgetMs = sceneCodeCompileBudgetMs() } = options
  const packages = declaredPackages(packageDir)
  const findings = scanSceneCode(source, fileName, packages)
  // The scan comes first, so a source with findings never reaches the bundler.
  if (findings.length) return { ok: false, diagnostics: findings }
  try {
    // `validateOnly` counts only without a code folder; with one, the module is bundled all the
    // same. The `await` has to stay here and below: a promise returned bare would reject outside
    // this `try`, and the caller would get an exception instead of findings.
    if (options.validateOnly && !packageDir) return await withBundler(() => transformOnly(source, fileName))
    return await bundle(source, { fileName, packageDir, packages, budgetMs, sourceMap: options.sourceMap ?? false })
  } catch (error) {
    return { ok: false, diagnostics: diagnosticsOf(error, fileName) }
  }
}

/** Tells whether the module compiles; its imports stay as they are. */
async function transformOnly(source: string, fileName: string): Promise<CompiledScene> {
  const startedAt = performance.now()
  const { code } = await transform(source, { ...SYNTAX, loader: "tsx", sourcefile: fileName })
  const unused = { imports: [], libraries: [], packages: [], inputs: [] }
  return describe(source, code, startedAt, unused, { wasm: false })
}

const SYNTAX = {
  jsx: "automatic",
  format: "esm",
  target: "es2022",
  logLevel: "silent",
  charset: "utf8",
  // Scenes compile alike everywhere: settings of folders above them don't count.
  tsconfigRaw: "{}",
} as const

type BundleOptions = {
  fileName: string
  packageDir: string | null
  packages: Set<string>
  budgetMs: number
  sourceMap: boolean
}

async function bundle(source: string, options: BundleOptions): Promise<CompileResult> {
  const { fileName, packageDir, packages, budgetMs, sourceMap } = options
  const startedAt = performance.now()
  const folder = packageDir ? realFolder(packageDir) : appDir()
  // Filled by the plugin while it resolves imports, so it is complete only once the build has
  // ended.
  const used = new Set<string>()
  // The same path goes to `inject` and to the plugin, which recognises injected files by comparing
  // paths exactly.
  const guardFile = wasmGuard()
  const built = await buildWithin(budgetMs, () => ({
    ...SYNTAX,
    absWorkingDir: folder,
    stdin: { contents: withoutMapComments(source), loader: "tsx", sourcefile: fileName, resolveDir: folder },
    bundle: true,
    outfile: "scene-code.js",
    platform: "browser",
    loader: { ".wasm": "binary" },
    inject: [physicalShim(), guardFile],
    plugins: [sceneCodePlugin({ packageDir, packages, used, guardFile }), mapCommentsPlugin],
    legalComments: "none",
    sourcemap: sourceMap ? "external" : false,
    sourcesContent: false,
  }))
  // No result means that the budget ran out; other failures are thrown and become findings in
  // `compileSceneCode`.
  if (!built) return { ok: false, diagnostics: [tooHeavy(budgetMs)] }
  const { outputFiles, metafile } = built
  const code = outputFiles.find(file => file.path.endsWith(".js"))?.text
  if (code === undefined) throw new Error("the bundler has written no module")
  // Counted in UTF-8 bytes, not characters: a common Han character takes three. A bundle of
  // exactly the maximum still passes.
  const bytes = Buffer.byteLength(code)
  if (bytes > SCENE_CODE_MAX_BYTES) return { ok: false, diagnostics: [bundleTooLarge(metafile, bytes)] }
  const map = outputFiles.find(file => file.path.endsWith(".map"))?.text
  const inputs = Object.keys(metafile.inputs)
    .filter(name => !GENERATED.test(name))
    .map(name => resolve(folder, name))
  // Sorted, so the list doesn't depend on the order in which the bundler came upon the imports.
  const imports = [...used].sort()
  const libraries = imports.filter(name => !SCENE_CODE_CORE_LIBRARIES.includes(name))
  const found = { imports, libraries, packages: packageDir ? packagesOf(inputs, packageDir) : [], inputs }
  return describe(source, code, startedAt, found, { map })
}

/**
 * Without a given `wasm`, the finished code is searched for the pattern. `sourceMap` is left out
 * entirely when there is no map.
 */
function describe(
  source: string,
  code: string,
  startedAt: number,
  found: Pick<CompiledScene, "imports" | "libraries" | "packages" | "inputs">,
  { map, wasm = SCENE_CODE_WASM_PATTERN.test(code) }: { map?: string; wasm?: boolean },
): CompiledScene {
  return {
    ok: true,
    code,
    ...(map !== undefined && { sourceMap: map }),
    sha256: sha256(code),
    sourceSha256: sha256(source),
    ...found,
    bytes: Buffer.byteLength(code),
    wasm,
    compileMs: Math.round(performance.now() - startedAt),
  }
}

function packagesOf(inputs: string[], packageDir: string): string[] {
  // Links are followed here because the paths it is compared with are real ones too.
  const installed = installedFolder(packageDir)
  // The path ".store/a@1/node_modules/a/lib/b.js" is cut to "a/lib/b.js" before its package is
  // taken. Only paths that begin with a dot are cut, so "a/node_modules/b/c.js" counts as "a".
  const names = inputs
    .filter(path => isInside(installed, path))
    .map(path => relative(installed, path).replaceAll(sep, "/"))
    // Some package managers keep the packages in a store of their own there and link to them.
    .map(path => packageName(path.replace(/^\..*\/node_modules\//, "")))
  return [...new Set(names)].sort()
}
