// Of a project's TypeScript configuration, the rules by which imports are found. Nothing in it is run.
import { readFileSync } from "node:fs"
import { dirname, isAbsolute, join, resolve } from "node:path"
import { isRecord } from "../../../../contracts/values.ts"
import { foldersUp, forbidden, isReadable, isRegularFile, type Reach, realPath } from "../project-files.ts"

export type ImportRules = {
  /** Absolute. */
  baseUrl?: string
  paths?: Record<string, unknown>
  /** The folder of the file that declares `paths`. */
  pathsBase?: string
}

/** `configFiles` receives the real path of every file that is read. */
export function importRules(reach: Reach, configFiles: Set<string>): ImportRules {
  const { root, readRoot } = reach
  const nearest = foldersUp(root, readRoot)
    .map(folder => join(folder, "tsconfig.json"))
    .find(isRegularFile)
  if (!nearest) return {}
  const outside = (file: string) => `tsconfig 越出允许读取范围 ${readRoot}：${file}`
  if (!isReadable(reach, realPath(nearest))) throw forbidden(outside(nearest))

  const read = (file: string, extending: string[]): ImportRules => {
    const real = realPath(file)
    if (!isReadable(reach, real)) throw new Error(outside(file))
    if (extending.includes(real)) return {}
    configFiles.add(real)
    const config = parseConfig(readFileSync(real, "utf8"))
    const folder = dirname(file)
    const inherited = [config.extends ?? []].flat().map(name => {
      const extended = typeof name === "string" && extendedFile(name, folder)
      return extended ? read(extended, [...extending, real]) : {}
    })
    const { baseUrl, paths } = isRecord(config.compilerOptions) ? config.compilerOptions : ({} as typeof config)
    const own = {
      ...(typeof baseUrl === "string" && { baseUrl: resolve(folder, baseUrl) }),
      ...(isRecord(paths) && { paths, pathsBase: folder }),
    }
    return Object.assign({}, ...inherited, own)
  }
  return read(nearest, [])
}

function extendedFile(name: string, folder: string): string | undefined {
  const isPath = name.startsWith(".") || isAbsolute(name)
  const places = isPath ? [resolve(folder, name)] : foldersUp(folder).map(above => join(above, "node_modules", name))
  return places.flatMap(place => [place, `${place}.json`, join(place, "tsconfig.json")]).find(isRegularFile)
}

/** JSON with comments and trailing commas. A file that is broken sets no rules. */
function parseConfig(text: string): Record<string, unknown> {
  const json = text
    .replace(/^\uFEFF/, "")
    .replace(/("(?:[^"\\]|\\.)*")|\/\/.*|\/\*[\s\S]*?\*\//g, "$1")
    .replace(/("(?:[^"\\]|\\.)*")|,(?=\s*[}\]])/g, "$1")
  try {
    const config = JSON.parse(json)
    return isRecord(config) ? config : {}
  } catch {
    return {}
  }
}
