// Where each import of an outside project comes from. Names are judged when they are resolved, and files once more when
// they are loaded: the bundler also finds some by itself.
import { readFileSync } from "node:fs"
import { dirname, extname, join, relative, resolve } from "node:path"
import type { Loader, OnLoadResult, OnResolveArgs, OnResolveResult, Plugin, PluginBuild } from "esbuild"
import { messageOf } from "../../../base/common.ts"
import { sha256 } from "../../../base/disk/digest.ts"
import { isPathInside } from "../../../base/disk/mcp-paths.ts"
import type { SceneCodeDiagnostic } from "../../../scenes/code/scene-code.ts"
import { importVerdict, packageName, SCENE_CODE_ALLOWED_IMPORTS } from "../../../scenes/code/scene-rules.ts"
import { NESTED, packageFolder } from "../../../scenes/compile/scene-plugin.ts"
import { withoutMapComments } from "../../../scenes/compile/source-map-comments.ts"
import { missingPackage } from "../inspect/inspection-findings.ts"
import { isInstalledFile, isReadable, isRegularFile, isSourceFile, realPath, slashed } from "../project-files.ts"
import { isExternalRemotionFileAsset } from "../remotion-assets.ts"
import { facadeNames, frameworkNamesIn, packageFacadeSource } from "../remotion-facade.ts"
import type { InspectedProject } from "../remotion-inspect.ts"
import { isBareSpecifier, relativeFile } from "../remotion-resolve.ts"
import { LEFT_OUT_SHEET, resolveStyleAddress, unreadTailwind } from "./pack-styles.ts"
import { withOwnMarker } from "./runtime-marker.ts"
import { ENVIRONMENT_MODULE, withSourceEnvironment } from "./source-environment.ts"
import { compileTailwind, needsTailwind } from "./tailwind.ts"

/** What one packing knows and learns. */
export type Packing = InspectedProject & {
  entryFile: string
  /** The project's own, whether they are imported or not. */
  sources: string[]
  /** The texts of the modules that are no files, by the names under which they are imported. */
  generated: Record<string, string>
  used: Set<string>
  /** Every file that was read, with its digest. */
  digests: Map<string, string>
  warnings: SceneCodeDiagnostic[]
}

export const ENTRY_WRAPPER = "<stdin>"
const FACADE = "external-facade"

/** The page's own: that of a project belongs to another version of React. */
const REACT_DOM = "module.exports = globalThis.__quenlomir.reactDom"

const forbiddenImport = (text: string) => ({ errors: [{ text: `CODE_IMPORT_FORBIDDEN: ${text}` }] })

export function outsideProjectPlugin(packing: Packing): Plugin {
  return {
    name: "quenlomir-external-remotion",
    setup(build) {
      const resolveImport = importResolver(build, packing)
      build.onResolve({ filter: /.*/ }, args => resolveImport(args).catch(error => forbiddenImport(messageOf(error))))
      build.onLoad({ filter: /.*/, namespace: FACADE }, ({ path, pluginData }) => ({
        contents: pluginData ?? packing.generated[path],
        loader: "js",
      }))
      build.onLoad({ filter: /.*/, namespace: LEFT_OUT_SHEET }, () => ({ contents: "", loader: "css" }))
      build.onLoad({ filter: /.*/, namespace: "file" }, ({ path }) => loadFile(path, packing))
    },
  }
}

/** Nothing leaves an import to the plugin of scene code, and then to the bundler. */
type Resolved = OnResolveResult | undefined

function importResolver(build: PluginBuild, packing: Packing) {
  const { readRoot, resolver, entryFile, generated } = packing
  // Every question to the bundler reads its folders anew, and all files of a package find the same.
  const packages = new Map<string, Promise<Resolved>>()

  return async (args: OnResolveArgs): Promise<Resolved> => {
    const { path, importer, namespace, kind, resolveDir } = args
    if (args.pluginData === NESTED || kind === "entry-point" || namespace.startsWith("quenlomir-")) return
    if (kind === "url-token" || kind === "import-rule") return resolveStyleAddress(args, packing)
    if (path === "remotion") return facadeFor(args, packing)
    if (path === ENVIRONMENT_MODULE) return { path, namespace: FACADE }
    if (path === "react-dom") return { path, namespace: FACADE, pluginData: REACT_DOM }
    if (namespace === FACADE || importer.endsWith(ENTRY_WRAPPER)) {
      if (Object.hasOwn(generated, path)) return { path, namespace: FACADE }
      // Found here, a file is kept whatever its manifest says of side effects.
      if (path === entryFile || path === packing.runtime?.entry) return { path }
    }

    const isFromPackage = isInstalledFile(relative(readRoot, importer))
    const aliased = isFromPackage ? null : resolver.alias(path, importer)
    if (aliased) return { path: aliased }
    if (SCENE_CODE_ALLOWED_IMPORTS.includes(path) || /\.wasm\?/i.test(path)) return
    if (!isBareSpecifier(path)) {
      // Inside a package the bundler knows better: of replacements for browsers, and of files without side effects.
      const isInner = isFromPackage && path.startsWith(".") && isReadable(packing, resolve(resolveDir, path))
      return isInner ? undefined : { path: relativeFile(packing, importer, path) }
    }
    const key = `${kind} ${path} ${packageFolder(resolveDir)}`
    if (!packages.has(key)) packages.set(key, resolvePackage(build, args, packing, isFromPackage))
    return packages.get(key)
  }
}

function facadeFor({ importer, namespace }: OnResolveArgs, { used, runtime }: Packing): OnResolveResult {
  used.add("remotion")
  const facade = { path: "remotion", namespace: FACADE }
  if (namespace !== "file" || !isInstalledFile(importer)) return facade
  const offered = facadeNames(runtime)
  const missing = frameworkNamesIn(readFileSync(importer, "utf8")).filter(name => !offered.has(name))
  if (!missing.length) return facade
  const owner = packageName(importer.replaceAll("\\", "/").split("/node_modules/").at(-1)!)
  return { path: `${owner} ${missing.join(" ")}`, namespace: FACADE, pluginData: packageFacadeSource(owner, missing) }
}

async function resolvePackage(build: PluginBuild, args: OnResolveArgs, packing: Packing, isFromPackage: boolean) {
  const { path, importer, namespace, resolveDir, kind } = args
  const { root, readRoot } = packing
  const name = packageName(path)
  const verdict = importVerdict(path, new Set([name]))
  if (verdict && !(isFromPackage && !path.includes(":"))) return forbiddenImport(verdict.message)
  const found = await build.resolve(path, { importer, namespace, resolveDir, kind, pluginData: NESTED })
  // A package may say that it does without a module in browsers, a built-in one included.
  if (!found.errors.length && !found.external && !isRegularFile(found.path)) return undefined
  if (verdict) return forbiddenImport(verdict.message)
  if (found.errors.length) {
    return { errors: [{ text: `${path} is not installed`, detail: missingPackage(name, root) }] }
  }
  const file = realPath(found.path)
  if (!isReadable(packing, file)) return forbiddenImport(`依赖越出允许读取范围 ${readRoot}：${path}`)
  return { path: file, sideEffects: found.sideEffects }
}

/** At once, not in the background: for thousands of small files that takes a fraction of the time. */
function loadFile(path: string, packing: Packing): OnLoadResult | Promise<OnLoadResult> | undefined {
  const { root, readRoot, runtime, digests } = packing
  // What a package does without in browsers passes here too, and need not exist.
  if (!isRegularFile(path)) return undefined
  const file = realPath(path)
  if (!isReadable(packing, file)) return forbiddenImport(`源文件越出允许读取范围 ${readRoot}：${path}`)
  const contents = readFileSync(file)
  digests.set(file, sha256(contents))
  const resolveDir = dirname(file)
  if (isExternalRemotionFileAsset(file)) return { contents, loader: "file" }
  if (file === runtime?.entry)
    return { contents: withoutMapComments(withOwnMarker(contents.toString())), loader: "js", resolveDir }
  if (file.endsWith(".css") && needsTailwind(contents.toString())) return loadTailwind(file, contents, packing)
  const isCode = isSourceFile(file) || extname(file) === ".json"
  if (!isCode || isPathInside(join(root, "node_modules"), file)) return undefined
  const text = withoutMapComments(contents.toString())
  const isOwn = isSourceFile(file) && !isInstalledFile(relative(readRoot, file))
  return { contents: isOwn ? withSourceEnvironment(text) : text, loader: loaderOf(file), resolveDir }
}

async function loadTailwind(file: string, contents: Buffer, packing: Packing): Promise<OnLoadResult> {
  const { root, digests, warnings } = packing
  const note = (read: string) => digests.set(read, sha256(readFileSync(read)))
  const text = withoutMapComments(contents.toString())
  const css = await compileTailwind(file, text, packing, note).catch(error => {
    // The rest of the sheet needs no Tailwind.
    warnings.push(unreadTailwind(messageOf(error), slashed(root, file)))
    return text
  })
  return { contents: css, loader: file.endsWith(".module.css") ? "local-css" : "css", resolveDir: dirname(file) }
}

function loaderOf(file: string): Loader {
  if (file.endsWith(".json")) return "json"
  if (file.endsWith("x")) return file.endsWith(".jsx") ? "jsx" : "tsx"
  return /\.[cm]?ts$/.test(file) ? "ts" : "js"
}
