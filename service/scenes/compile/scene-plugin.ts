// What a scene bundle is made of: where each of its imports comes from.

import { readFileSync, realpathSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { basename, join, resolve } from "node:path"
import type { OnResolveArgs, Plugin, PluginBuild } from "esbuild"
import { codeOf } from "../../../contracts/failure.ts"
import { isInside } from "../../base/disk/is-inside.ts"
import { appDir, unpackedPath } from "../../base/disk/paths.ts"
import {
  importVerdict,
  packageName,
  SCENE_CODE_HOST_LIBRARIES,
  SCENE_CODE_RUNTIME_PACKAGE,
} from "../code/scene-rules.ts"
import { withoutMapComments } from "./source-map-comments.ts"

export const physicalShim = () => unpackedPath(join(appDir(), "service/scenes/compile/scene-shim.ts"))
export const wasmGuard = () => unpackedPath(join(appDir(), "service/scenes/compile/quenlomir-wasm-guard-1.ts"))

export function realFolder(folder: string): string {
  try {
    return realpathSync.native(folder)
  } catch {
    return resolve(folder)
  }
}

/** Where a code folder's packages lie; the folder may be a link. */
export const installedFolder = (packageDir: string) => realFolder(join(packageDir, "node_modules"))

const HOST = "quenlomir-host"
const RUNTIME = "quenlomir-runtime"
const INJECTED = "quenlomir-injected"
const AS_MODULE = "#module"
/** Inputs of the bundler that are no files it read. */
export const GENERATED = /^(quenlomir-(host|runtime|injected)|external-facade|\(disabled\)):|^</
/** Marks the plugin's own questions to the resolver. */
export const NESTED = Symbol("nested")

type PluginOptions = {
  packageDir?: string | null
  packages: ReadonlySet<string>
  /** Receives the host libraries that are imported. */
  used: Set<string>
  guardFile: string
  /** False behind a plugin that decides by itself which files may be read. */
  judgesFiles?: boolean
}

export function sceneCodePlugin({ packageDir, packages, used, guardFile, judgesFiles = true }: PluginOptions): Plugin {
  const installed = packageDir ? installedFolder(packageDir) : null
  const injected = [physicalShim(), guardFile]
  return {
    name: "quenlomir-scene-code",
    setup(build) {
      const { absWorkingDir = ".", stdin } = build.initialOptions
      const entry = stdin && resolve(absWorkingDir, stdin.sourcefile ?? "")
      const verdicts = new Map<string, ReturnType<typeof judgeFound>>()
      let strangers = 0
      build.onStart(() => {
        verdicts.clear()
        strangers = 0
      })
      build.onResolve({ filter: /.*/ }, async args => {
        const { path, importer, namespace, resolveDir, kind } = args
        if (args.pluginData === NESTED || namespace === INJECTED || injected.includes(importer)) return undefined
        if (kind === "entry-point") {
          // Under a name of their own, or every bundle would tell where the application and the scene lie.
          return injected.includes(path) ? { path: basename(path), namespace: INJECTED, pluginData: path } : undefined
        }
        if (SCENE_CODE_HOST_LIBRARIES.includes(path)) {
          used.add(path)
          const isModule = namespace === "file" && importer !== entry && kind !== "require-call"
          return { path, namespace: HOST, ...(isModule && { suffix: AS_MODULE }) }
        }
        if (path === SCENE_CODE_RUNTIME_PACKAGE) return { path: "index.ts", namespace: RUNTIME }
        if (/\.wasm\?/i.test(path)) {
          return forbidden("CODE_WASM_FORBIDDEN", `${path}（WASM 只能作为随库打包的文件导入，不能带查询串或网络地址）`)
        }

        const isBare = !/^[./]/.test(path)
        if (namespace === RUNTIME) return forbidden("CODE_IMPORT_FORBIDDEN", `${path}；运行时包不应再导入其他模块`)
        if (!judgesFiles) return undefined
        const fromPackage = installed !== null && isInside(installed, importer)
        if (isBare || !fromPackage) {
          // A package may import any other one. Whether it is installed shows below.
          const known = fromPackage ? new Set([packageName(path)]) : packages
          const verdict = importVerdict(path, known)
          if (verdict) return forbidden("CODE_IMPORT_FORBIDDEN", `${verdict.message}；${verdict.hint}`)
        }
        if (!installed)
          return forbidden("CODE_IMPORT_FORBIDDEN", `${path} 需要幕代码目录 package.json 与本机 node_modules`)

        // Every question to the resolver reads its folders anew, and packages have thousands of inner imports. So it is
        // asked only to word a refusal: what it finds by itself is judged when it is loaded.
        if (!isBare && isInside(installed, resolve(resolveDir, path))) return undefined
        const key = `${kind} ${path} ${isBare ? packageFolder(resolveDir) : resolveDir}`
        const verdict = verdicts.get(key) ?? judgeFound(build, args, installed)
        verdicts.set(key, verdict)
        return verdict
      })

      build.onLoad({ filter: /.*/, namespace: INJECTED }, async ({ pluginData }) => ({
        contents: await readFile(pluginData, "utf8"),
        loader: "ts",
      }))
      build.onLoad({ filter: /.*/, namespace: RUNTIME }, async () => ({
        contents: await readFile(join(appDir(), "packages/scene/index.ts"), "utf8"),
        loader: "ts",
      }))
      build.onLoad({ filter: /.*/, namespace: HOST }, ({ path, suffix }) => ({
        contents: suffix === AS_MODULE ? hostExports(path) : hostModule(path),
        loader: "js",
      }))
      // Files come here also without a name that was resolved: the bundler expands `require("./" + name)` by itself.
      build.onLoad({ filter: /.*/, namespace: "file" }, ({ path }) => {
        // What a package does without in browsers passes here too, and need not exist.
        const file = unlessMissing(() => realpathSync.native(path))
        if (file === null) return undefined
        if (!installed || !isInside(installed, file)) {
          if (!judgesFiles) return undefined
          // One is enough to fail, and a pattern may have found thousands.
          if (strangers++) return { contents: "", loader: "empty" }
          return forbidden("CODE_IMPORT_FORBIDDEN", `${basename(path)} 必须安装在幕代码目录的 node_modules 里`)
        }
        if (!/\.[cm]?js$/.test(path) || isInside(join(installed, "p5"), path)) return undefined
        const text = unlessMissing(() => readFileSync(file, "utf8")) ?? ""
        return isP5Addon(text)
          ? { contents: `import p5 from "p5";\n${withoutMapComments(text)}`, loader: "js" }
          : undefined
      })
    },
  }
}

const forbidden = (code: string, text: string) => ({ errors: [{ text: `${code}: ${text}` }] })

/** For thousands of small files, reading at once takes a fraction of the time. */
function unlessMissing(read: () => string): string | null {
  try {
    return read()
  } catch (error) {
    if (["ENOENT", "ENOTDIR", "EISDIR"].includes(codeOf(error) ?? "")) return null
    throw error
  }
}

/** Nothing when the import is left to the resolver, which also knows what a package does without in browsers. */
async function judgeFound(build: PluginBuild, args: OnResolveArgs, installed: string) {
  const { path, importer, namespace, resolveDir, kind } = args
  const found = await build.resolve(path, { importer, namespace, resolveDir, kind, pluginData: NESTED })
  if (found.errors.length) {
    if (/^[./]/.test(path)) return { errors: [{ text: found.errors[0].text }] }
    return forbidden("CODE_IMPORT_FORBIDDEN", `${path} 没有安装在幕代码目录里；先在该目录本机安装，再导入`)
  }
  if (isInside(installed, found.path)) return undefined
  return forbidden("CODE_IMPORT_FORBIDDEN", `${path} 必须安装在幕代码目录的 node_modules 里`)
}

/** The installed package in which a folder lies; all its files find the same packages. */
export const packageFolder = (folder: string) =>
  /^.*[/\\]node_modules[/\\](?:@[^/\\]+[/\\])?[^/\\]+/.exec(folder)?.[0] ?? folder

/** Takes the page's own instance when the bundle is evaluated. */
function hostModule(specifier: string): string {
  const name = JSON.stringify(specifier)
  return `const library = globalThis.__quenlomir?.libs?.[${name}]
if (!library) throw new Error(${JSON.stringify(`CODE_LIBRARY_UNAVAILABLE: 宿主未加载 ${specifier}`)})
module.exports = library
`
}

/**
 * Files that count as ES modules by their name or their package would get a whole library as its default export, as
 * they do from CommonJS; they import it through this.
 */
function hostExports(specifier: string): string {
  const name = JSON.stringify(specifier)
  return `import * as library from ${name}
export * from ${name}
export default library.default
`
}

/** An ES module that extends p5 and expects to find it as a global of the page. */
function isP5Addon(text: string): boolean {
  const extendsP5 = /\bp5\s*\.\s*(prototype|register\w+|instance)\b/.test(text)
  const bindsP5 =
    /\bimport\s+(\*\s*as\s+)?p5\b|\bimport\b[^;'"]*[{,]\s*(\w+\s+as\s+)?p5\s*[,}]|\b(const|let|var|class|function)\s+p5\b/
  return extendsP5 && !bindsP5.test(text) && /^\s*(import|export)\b/m.test(text)
}
