// Turns an outside project into one browser module, which pages load like a compiled scene. None of it runs here.

import { mkdir, realpath } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import type { BuildOptions } from "esbuild"
import { codeOf } from "../../../contracts/failure.ts"
import type { Fields } from "../../../contracts/values.ts"
import { messageOf } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import {
  SCENE_CODE_CORE_LIBRARIES,
  SCENE_CODE_MAX_BYTES,
  type SceneCodeDiagnostic,
} from "../../scenes/code/scene-code.ts"
import { type Built, buildWithin } from "../../scenes/compile/build-within.ts"
import { bundleTooLarge, tooHeavy } from "../../scenes/compile/compile-findings.ts"
import { sceneCodeCompileBudgetMs } from "../../scenes/compile/scene-compiler.ts"
import { physicalShim, sceneCodePlugin, wasmGuard } from "../../scenes/compile/scene-plugin.ts"
import { mapCommentsPlugin } from "../../scenes/compile/source-map-comments.ts"
import { finding } from "./inspect/inspection-findings.ts"
import { buildFindings } from "./pack/pack-findings.ts"
import { entryWrapperSource, finishedModule, PAGE_MODULE, pageModuleSource } from "./pack/pack-module.ts"
import { ENTRY_WRAPPER, outsideProjectPlugin, type Packing } from "./pack/pack-plugin.ts"
import { ENVIRONMENT_MODULE, environmentSource } from "./pack/source-environment.ts"
import { forbidden, projectedPath, realPath, slashed } from "./project-files.ts"
import { leadsOutside, type PublicFile, publicFiles } from "./public-folder.ts"
import { ASSET_MARKER, EXTERNAL_REMOTION_FILE_LOADERS, PUBLIC_PREFIX, servedFolder } from "./remotion-assets.ts"
import { facadeSource } from "./remotion-facade.ts"
import { type InspectedProject, type InspectionReport, inspectProject } from "./remotion-inspect.ts"

/**
 * Inspects an outside folder, bundles it within a time budget and returns the module's code with
 * its hashes, assets and list of read files. The findings of the inspection go into one packing
 * record, which the build plugins share and from which the result is read once the build is over.
 * Known failures come back as a result with `ok: false` and the inspection report. Imported media
 * stay in memory until `writeExternalRemotionAssets` is called with the packed result, since the
 * module expects them under the same public prefix.
 */
export { publicFiles }

export type PackOptions = {
  /** The file that registers the root, when there are several. */
  entry?: string
  /** Where the copy of the project's `public` folder is served. */
  publicPrefix?: string
  /**
   * Written as JSON at the head of the module, so values that JSON can't hold, such as functions,
   * don't reach the page.
   */
  inputProps?: Fields
  /**
   * Milliseconds for the build alone; the inspection before it is not counted.
   */
  budgetMs?: number
  sourceMap?: boolean
  /**
   * When given, this list is used as it is and the `public` folder is not walked.
   */
  staticFiles?: PublicFile[]
}

type EmittedAsset = { name: string; contents: Uint8Array }

export type PackedProject = {
  ok: true
  diagnostics: SceneCodeDiagnostic[]
  report: InspectionReport
  code: string
  sourceMap?: string
  sha256: string
  sourceSha256: string
  publicPrefix: string
  staticFiles: PublicFile[]
  emittedAssets: EmittedAsset[]
  /** Every file that was read. */
  inputs: string[]
  libraries: string[]
}

export type PackResult = PackedProject | { ok: false; diagnostics: SceneCodeDiagnostic[]; report: InspectionReport }

const INSPECTION_PREFIX = "jobs/inspection/external/source/public"
/**
 * Base name of the bundler's own outputs. `outputOf` and `moduleOnly` find the module by it, and
 * files whose names don't start with it count as assets.
 */
const OUTPUT = "external-remotion"

export async function compileExternalRemotionProject(folder: string, options: PackOptions = {}): Promise<PackResult> {
  const { publicPrefix = INSPECTION_PREFIX, budgetMs = sceneCodeCompileBudgetMs() } = options
  // This stands outside the `try`, so an error thrown by the inspection reaches the caller and
  // does not become a diagnostic.
  const { report, project } = await inspectProject(folder, options.entry)
  const refused = (diagnostics: SceneCodeDiagnostic[]): PackResult => ({ ok: false, diagnostics, report })
  if (!project || !report.entry) return refused(report.diagnostics)
  const { file, rootSource: sourceFile } = report.entry
  try {
    const staticFiles = options.staticFiles ?? (await publicManifest(project))
    // `used` and `digests` start empty for each call and are read by `outputOf`, so a record must
    // not be used for two builds.
    const packing: Packing = {
      ...project,
      entryFile: realPath(join(project.root, file)),
      sources: report.files.map(name => join(project.root, name)),
      generated: {
        remotion: facadeSource({ publicPrefix, staticFiles, sourceFile, runtime: project.runtime }),
        [PAGE_MODULE]: pageModuleSource(publicPrefix),
        [ENVIRONMENT_MODULE]: environmentSource,
      },
      used: new Set(),
      digests: new Map(),
      warnings: report.warnings,
    }
    // No result means that the budget ran out, which is reported as a project that is too heavy.
    // Errors of the build itself go to the `catch` below.
    const built = await buildWithin(budgetMs, () => bundlerOptions(packing, options))
    if (!built) return refused([tooHeavy(budgetMs)])
    const packed = {
      ok: true as const,
      diagnostics: [],
      report,
      staticFiles,
      ...outputOf(built, packing, publicPrefix),
    }
    // Counted in bytes, not characters: a Chinese character in the code takes three, because the
    // bundler is told to keep it unescaped. Code of exactly the limit still passes.
    const bytes = Buffer.byteLength(packed.code)
    return bytes > SCENE_CODE_MAX_BYTES ? refused([bundleTooLarge(moduleOnly(built), bytes)]) : packed
  } catch (error) {
    // Other errors are turned into findings about the entry file. One with this code is blamed on
    // the `public` folder, whose check in `publicManifest` runs inside this `try`.
    if (codeOf(error) !== "CODE_IMPORT_FORBIDDEN") return refused(buildFindings(error, file))
    return refused([
      finding("CODE_IMPORT_FORBIDDEN", messageOf(error), "把素材放进工程的 public 目录。", { file: "public" }),
    ])
  }
}

async function publicManifest({ root }: InspectedProject): Promise<PublicFile[]> {
  // The folder itself may be a link, so it is checked against the project root before its files
  // are listed.
  const folder = join(root, "public")
  if (await leadsOutside(folder, root)) throw forbidden(`public 文件越出工程根 ${folder}`)
  return publicFiles(folder)
}

/**
 * Plugins are asked in the order listed, so the outside project's rules resolve an import before
 * the general scene rules do. The banner puts the input props on the global object ahead of the
 * bundled code, which may read them while it loads.
 */
function bundlerOptions(packing: Packing, { inputProps, sourceMap }: PackOptions): BuildOptions {
  const { root, entryFile, packages, used } = packing
  // The same guard file has to go to `inject` and to the scene plugin, so it is fetched once.
  const guardFile = wasmGuard()
  return {
    absWorkingDir: root,
    stdin: { contents: entryWrapperSource(entryFile), loader: "js", sourcefile: ENTRY_WRAPPER, resolveDir: root },
    bundle: true,
    nodePaths: [join(root, "node_modules")],
    format: "esm",
    platform: "browser",
    target: "es2022",
    jsx: "automatic",
    charset: "utf8",
    // Or the bundler reads configuration files by itself, also outside the readable root.
    tsconfigRaw: "{}",
    define: {
      "process.env.NODE_ENV": '"production"',
      "process.env": '{"NODE_ENV":"production"}',
      global: "globalThis",
    },
    inject: [physicalShim(), guardFile],
    plugins: [
      outsideProjectPlugin(packing),
      sceneCodePlugin({ packageDir: root, packages, used, guardFile, judgesFiles: false }),
      mapCommentsPlugin,
    ],
    loader: { ".wasm": "binary", ...EXTERNAL_REMOTION_FILE_LOADERS },
    assetNames: "[hash]",
    publicPath: ASSET_MARKER,
    outfile: `${OUTPUT}.js`,
    ...(inputProps && { banner: { js: `globalThis.__quenlomirExternalInputProps = ${JSON.stringify(inputProps)};` } }),
    sourcemap: sourceMap ? "external" : false,
    sourcesContent: false,
    logLevel: "silent",
    legalComments: "none",
  }
}

function outputOf({ outputFiles }: Built, { root, digests, used, resolver }: Packing, publicPrefix: string) {
  // Compares the whole file name, so ".js" does not also find the ".js.map" file. The result is
  // undefined for an output that was not made, such as the styles of a project without any.
  const text = (ending: string) => outputFiles.find(({ path }) => basename(path) === OUTPUT + ending)?.text
  const code = finishedModule(text(".js") ?? "", text(".css") ?? "", publicPrefix)
  const sourceMap = text(".js.map")
  const assets = outputFiles.filter(({ path }) => !basename(path).startsWith(OUTPUT))
  // Sorted, because the bundler reads files in no fixed order and `sourceSha256` must not change
  // with it.
  const files = [...digests.keys()].sort()
  // `sourceSha256` covers the paths and digests of the files, while `sha256` covers the finished
  // code. `inputs` adds the configuration files that the resolver read, and the set drops a file
  // that is in both lists.
  return {
    code,
    ...(sourceMap !== undefined && { sourceMap }),
    sha256: sha256(code),
    sourceSha256: sha256(JSON.stringify(files.map(file => [slashed(root, file), digests.get(file)]))),
    publicPrefix,
    emittedAssets: assets.map(({ path, contents }) => ({ name: basename(path), contents })),
    inputs: [...new Set([...files, ...resolver.configFiles])],
    libraries: [...used].filter(name => !SCENE_CODE_CORE_LIBRARIES.includes(name)).sort(),
  }
}

/**
 * Leaves the source map and the assets out of the size finding, as the limit is measured on the
 * module.
 */
const moduleOnly = ({ metafile }: Built) => ({ outputs: { module: metafile.outputs[`${OUTPUT}.js`] } })

type Emitting = Partial<Pick<PackedProject, "publicPrefix" | "emittedAssets">>

/** Puts the media and font files that the project imports where its module looks for them. */
export async function writeExternalRemotionAssets(packed: Emitting, publicRoot: string): Promise<void> {
  const { publicPrefix = "", emittedAssets = [] } = packed
  // Without assets neither the prefix is checked nor a folder made.
  if (!emittedAssets.length) return
  if (!PUBLIC_PREFIX.test(publicPrefix)) throw forbidden("外部资源前缀不合法")
  // `realpath` fails on a missing folder, so it is created first.
  await mkdir(publicRoot, { recursive: true })
  const root = await realpath(publicRoot)
  // Each file is checked just before it is written, so a refusal leaves the earlier ones in place.
  for (const { name, contents } of emittedAssets) {
    // Letters and digits around a single dot: "AB12.png" passes, while "a/b.png" and "a.b.png" are
    // refused.
    const isSound = /^[A-Za-z0-9]+\.[A-Za-z0-9]+$/.test(name) && contents instanceof Uint8Array
    if (!isSound) throw forbidden("外部编译资源不合法")
    const target = join(root, servedFolder(publicPrefix), "imports", name)
    // The name holds no separators by now, so this concerns the folders in between, and it must
    // come before `mkdir` creates them.
    if (!isPathInside(root, projectedPath(target))) throw forbidden("外部编译资源越出静态目录")
    await mkdir(dirname(target), { recursive: true })
    await replaceFile(target, contents)
  }
}
