// What scene modules may import and use.
import { readFileSync } from "node:fs"
import { builtinModules } from "node:module"
import { join } from "node:path"
import { HOST_LIBRARIES, PENDING_HOST_LIBRARIES } from "../../../contracts/code/host-libraries.ts"
import { isRecord } from "../../../contracts/values.ts"

type ImportVerdict = { message: string; hint: string } | null

/** Compiled into every bundle, so that a scene keeps the runtime it was made with. */
export const SCENE_CODE_RUNTIME_PACKAGE = "@quenlomir/scene"
/** Supplied by the render page. */
export const SCENE_CODE_HOST_LIBRARIES: readonly string[] = HOST_LIBRARIES
export const SCENE_CODE_ALLOWED_IMPORTS: readonly string[] = [...HOST_LIBRARIES, SCENE_CODE_RUNTIME_PACKAGE]
export const SCENE_CODE_PENDING_LIBRARIES: readonly string[] = PENDING_HOST_LIBRARIES
/** Always there; the other host libraries are loaded for the scenes that name them. */
export const SCENE_CODE_CORE_LIBRARIES: readonly string[] = ["react", "react/jsx-runtime", "remotion"]
export const SCENE_CODE_MAX_BYTES = 8 * 1048576
export const SCENE_CODE_COMPILE_BUDGET_MS = 15_000
/** A bundle that may instantiate WebAssembly. */
export const SCENE_CODE_WASM_PATTERN = /WebAssembly/

export const FORBIDDEN_IDENTIFIERS: Readonly<Record<string, string>> = Object.freeze({
  Date: "系统时间",
  performance: "系统计时",
  fetch: "网络请求",
  XMLHttpRequest: "网络请求",
  WebSocket: "网络连接",
  EventSource: "网络连接",
  localStorage: "浏览器存储",
  sessionStorage: "浏览器存储",
  indexedDB: "浏览器存储",
  window: "页面全局对象",
  globalThis: "页面全局对象",
  self: "页面全局对象",
  Worker: "后台线程",
  SharedWorker: "后台线程",
  eval: "动态执行代码",
})

export const SCENE_CODE_FORBIDDEN_APIS: readonly string[] = [
  ...Object.keys(FORBIDDEN_IDENTIFIERS),
  "Math.random",
  "import()",
  "import.meta",
  "WebAssembly.instantiateStreaming",
  "WebAssembly.compileStreaming",
]

export const NODE_BUILTINS: ReadonlySet<string> = new Set(builtinModules.map(packageName))

export function isSceneCode(scene: { component?: { id?: unknown } | null } | null | undefined): boolean {
  return scene?.component?.id === "scene.code"
}

/** The package that a bare specifier names, without a path inside it. */
export function packageName(specifier: string): string {
  return specifier
    .split("/")
    .slice(0, specifier.startsWith("@") ? 2 : 1)
    .join("/")
}

/** The packages that a scene's code folder declares; none without a readable manifest. */
export function declaredPackages(folder?: string | null): Set<string> {
  if (!folder) return new Set()
  try {
    const text = readFileSync(join(folder, "package.json"), "utf8")
    const { dependencies, devDependencies } = JSON.parse(text.replace(/^\uFEFF/, ""))
    return new Set([dependencies, devDependencies].flatMap(list => (isRecord(list) ? Object.keys(list) : [])))
  } catch {
    return new Set()
  }
}

/** Null when scene code may import the specifier. */
export function importVerdict(specifier: string, packages: ReadonlySet<string> = new Set()): ImportVerdict {
  const name = packageName(specifier)
  if (SCENE_CODE_ALLOWED_IMPORTS.includes(specifier)) return null
  if (specifier.startsWith("node:") || NODE_BUILTINS.has(name)) {
    return {
      message: `导入了 Node.js 内置模块 ${specifier}`,
      hint: "幕代码在浏览器里渲染，不能使用文件、进程或网络等 Node.js 内置模块。",
    }
  }
  if (/^[a-z][a-z0-9+.-]*:/i.test(specifier)) {
    return {
      message: `导入了远程或内联地址 ${specifier}`,
      hint: "幕代码不能从网络或 data:/blob: 地址加载模块；把依赖装进幕代码目录。",
    }
  }
  if (/^[./]/.test(specifier)) {
    return { message: `导入了相对路径 ${specifier}`, hint: "辅助函数写在同一文件里。" }
  }
  if (packages.has(name)) return null
  return { message: `导入了 ${specifier}`, hint: packageHint(name) }
}

function packageHint(name: string): string {
  if (SCENE_CODE_PENDING_LIBRARIES.includes(name)) {
    return `${name} 已列入计划，宿主尚未提供；目前可在幕代码目录的 package.json 里声明并在该目录本机安装，随本幕打包。`
  }
  const size = `${SCENE_CODE_MAX_BYTES / 1048576} MB`
  return `只能导入 ${SCENE_CODE_ALLOWED_IMPORTS.join("、")}；其他库写进幕代码目录的 package.json 并在该目录本机安装，随本幕打包（产物不超过 ${size}）；WebAssembly 须随库自带并能离线加载。`
}
