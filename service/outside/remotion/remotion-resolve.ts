// Which file an import of an outside project names, and how far such a project may read.
import { existsSync, readFileSync } from "node:fs"
import { createRequire } from "node:module"
import { homedir, userInfo } from "node:os"
import { dirname, isAbsolute, join, resolve } from "node:path"
import { refusal } from "../../../contracts/failure.ts"
import { type Fields, isRecord } from "../../../contracts/values.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { packageName } from "../../scenes/code/scene-rules.ts"
import { parseTsx, type TsxNode } from "../../scenes/code/tsx-tree.ts"
import { type ImportRules, importRules } from "./inspect/tsconfig.ts"
import {
  foldersUp,
  forbidden,
  isInstalledFile,
  isReadable,
  isRegularFile,
  projectedPath,
  type Reach,
  realPath,
} from "./project-files.ts"

/**
 * The repository or workspace around a project: its shared sources and hoisted packages are readable, nothing else. Some
 * keep their home folder in a repository, which says nothing of a project that lies in it.
 */
export function externalReadableRoot(folder: string): string {
  const root = realPath(folder)
  const homes = homeFolders()
  const isTop = (above: string) =>
    !homes.some(home => isPathInside(above, home)) &&
    (existsSync(join(above, ".git")) || Boolean(readManifest(join(above, "package.json"))?.workspaces))
  return foldersUp(root).find(isTop) ?? root
}

/** A sandboxed application is told of another home than the user's own. */
function homeFolders(): string[] {
  const homes = [homedir()]
  try {
    homes.push(userInfo().homedir)
  } catch {
    // Not every user of a container has an account.
  }
  return homes.filter(home => isAbsolute(home)).map(projectedPath)
}

/** Package managers take one that begins with a byte order mark, as some editors write it. */
export const parseManifest = (file: string) => JSON.parse(readFileSync(file, "utf8").replace(/^\uFEFF/, ""))

/** Null for one that is missing or no JSON object. */
export function readManifest(file: string): Fields | null {
  try {
    const manifest = parseManifest(file)
    return isRecord(manifest) ? manifest : null
  } catch {
    return null
  }
}

const ENDINGS = ["", ".tsx", ".ts", ".jsx", ".js", ".mts", ".mjs", ".cts", ".cjs", ".json"]
const INDEX_FILES = ["index.tsx", "index.ts", "index.jsx", "index.js"]

/** The real path of the file that a relative import names. */
export function relativeFile(reach: Reach, importer: string, specifier: string): string {
  const { readRoot: boundary } = reach
  if (isAbsolute(specifier)) throw forbidden(`绝对导入不允许；允许读取范围 ${boundary}：${specifier}`)
  const path = resolve(dirname(importer), specifier)
  if (!isReadable(reach, path)) throw forbidden(`相对导入越出允许读取范围 ${boundary}：${specifier}`)
  const file = fileAt(path)
  if (!file) throw refusal("PROJECT_IMPORT_MISSING", { params: { specifier }, isMissing: true })
  if (!isReadable(reach, file)) throw forbidden(`相对导入符号链接越出允许读取范围 ${boundary}：${specifier}`)
  return file
}

/** Whether `relativeFile` refused only because nothing is there. */
export const isMissingFile = (error: unknown) => isRecord(error) && error.isMissing === true

function fileAt(path: string): string | undefined {
  const found = [...ENDINGS.map(ending => path + ending), ...INDEX_FILES.map(name => join(path, name))].find(
    isRegularFile,
  )
  return found && realPath(found)
}

export const isBareSpecifier = (specifier: string) => !specifier.startsWith(".") && !isAbsolute(specifier)

export type ProjectResolver = {
  /** The file that `paths` or `baseUrl` give a bare name. Throws when it lies outside the readable root. */
  alias(specifier: string, importer: string): string | null
  installed(specifier: string, importer: string): string | null
  configFiles: Set<string>
}

export function projectResolver(folder: string, readRoot: string): ProjectResolver {
  const root = realPath(folder)
  const reach = { root, readRoot }
  const configFiles = new Set<string>()
  const rules = importRules(reach, configFiles)
  const manifest = join(root, "package.json")
  return {
    configFiles,
    alias: specifier => (isBareSpecifier(specifier) ? aliasedFile(specifier, rules, reach) : null),
    installed(specifier, importer) {
      const file =
        required(specifier, importer) ??
        required(specifier, manifest) ??
        installedManifest(packageName(specifier), dirname(importer))
      return file && isReadable(reach, file) && isInstalledFile(file) ? file : null
    },
  }
}

function aliasedFile(specifier: string, { paths = {}, baseUrl, pathsBase = "" }: ImportRules, reach: Reach) {
  const outside = () => forbidden(`别名越出允许读取范围 ${reach.readRoot}：${specifier}`)
  const mapped = Object.keys(paths)
    .sort((a, b) => b.length - a.length)
    .flatMap(key => targetsOf(specifier, key, paths[key]))
    .map(target => resolve(baseUrl ?? pathsBase, target))
  for (const path of baseUrl ? [...mapped, resolve(baseUrl, specifier)] : mapped) {
    const file = fileAt(path)
    const isMapped = mapped.includes(path)
    if (file ? !isReadable(reach, file) : isMapped && !isReadable(reach, path)) throw outside()
    if (file && (isMapped || !isInstalledFile(file))) return file
  }
  return null
}

function targetsOf(specifier: string, key: string, listed: unknown): string[] {
  const targets: string[] = Array.isArray(listed) ? listed.filter(target => typeof target === "string") : []
  const [before, after] = key.split("*")
  if (after === undefined) return key === specifier ? targets : []
  const rest = specifier.slice(before.length)
  if (!specifier.startsWith(before) || !rest.endsWith(after)) return []
  return targets.map(target => target.replace("*", () => rest.slice(0, rest.length - after.length)))
}

function required(specifier: string, from: string): string | null {
  try {
    // The platform remembers its answers, also for packages that were removed since.
    return realPath(createRequire(from).resolve(specifier))
  } catch {
    return null
  }
}

/** Finds also packages that offer nothing to `require`. */
function installedManifest(name: string, folder: string): string | null {
  const found = foldersUp(folder)
    .map(above => join(above, "node_modules", name, "package.json"))
    .find(isRegularFile)
  return found ? realPath(found) : null
}

/** The project's own copy of the framework. */
export type ProjectRuntime = { entry: string; names: string[]; version: string }

const FIRST_OWN_RUNTIME = 528

/** Null for a project without a copy that is new enough to be fed the host's contexts. */
export function projectRuntime(folder: string, readRoot: string): ProjectRuntime | null {
  const reach = { root: realPath(folder), readRoot }
  const manifest = installedManifest("remotion", reach.root)
  if (!manifest || !isReadable(reach, manifest)) return null
  const { version, module = "dist/esm/index.mjs" } = readManifest(manifest) ?? {}
  if (!(Number(/^4\.0\.(\d+)$/.exec(String(version))?.[1]) >= FIRST_OWN_RUNTIME)) return null
  const entry = realPath(resolve(dirname(manifest), String(module)))
  if (!isReadable(reach, entry)) throw forbidden("remotion 运行时越出允许读取范围")
  return { entry, names: bracedExports(readFileSync(entry, "utf8")), version: String(version) }
}

/** Such a copy is large and is met again at every save. */
let lastRead: { text: string; names: string[] } | undefined

function bracedExports(text: string): string[] {
  if (lastRead?.text !== text) {
    const names = (parseTsx(text, "js").program.body as TsxNode[])
      .filter(({ type }) => type === "ExportNamedDeclaration")
      .flatMap(({ specifiers }) => specifiers as TsxNode[])
      .map(({ exported }) => exported.name ?? exported.value)
    lastRead = { text, names }
  }
  return [...lastRead.names]
}
