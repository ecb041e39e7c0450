// The module that answers every import of "remotion" in an outside project and its packages.
import { FRAMEWORK_EXPORTS } from "../../render/renderer/framework.ts"
import missingName from "./page/missing-name.ts?page"
import type { RootSettings } from "./page/project-root.ts"
import projectRoot from "./page/project-root.ts?page"
import type { ProjectRuntime } from "./remotion-resolve.ts"
import { COMPATIBILITY_NAMES, projectRuntimeSource, sequenceCompatibilitySource } from "./remotion-runtime.ts"

type FacadeOptions = Partial<RootSettings> & { publicPrefix: string; runtime?: ProjectRuntime | null }

const OWN_NAMES = `staticFile getStaticFiles getInputProps registerRoot Composition Still Folder
  getHtmlInCanvasUnsupportedMessage collect`.split(/\s+/)

export const PAGE_LIBRARIES = "const { react: React, remotion: host } = globalThis.__quenlomir.libs"

const isIdentifier = (name: string) => /^[A-Za-z_$][\w$]*$/.test(name) && name !== "default"

export function facadeSource({ publicPrefix, staticFiles = [], sourceFile, runtime }: FacadeOptions): string {
  const defined = [...OWN_NAMES, "ProjectRuntime", ...(runtime ? [] : COMPATIBILITY_NAMES)]
  const passedOn = (runtime?.names ?? FRAMEWORK_EXPORTS).filter(name => isIdentifier(name) && !defined.includes(name))
  const from = runtime ? "projectRemotion" : "host"
  const settings = JSON.stringify({ publicPrefix, staticFiles, sourceFile })
  return [
    PAGE_LIBRARIES,
    runtime ? projectRuntimeSource(runtime.entry) : sequenceCompatibilitySource,
    `export const { ${OWN_NAMES.join(", ")} } = ${projectRoot()}.projectRoot(React, host, ${settings})`,
    // Under names of their own: a copy may export one that this text uses.
    ...passedOn.map(name => `const $${name} = ${from}.${name}; export { $${name} as ${name} }`),
  ].join("\n")
}

export function facadeNames(runtime: ProjectRuntime | null): Set<string> {
  return new Set([...OWN_NAMES, ...(runtime?.names ?? FRAMEWORK_EXPORTS)])
}

/** The facade as a file of a package sees it that uses names which it lacks. */
export function packageFacadeSource(packageName: string, missing: readonly string[]): string {
  const standIn = (name: string) => `export const ${name} = $missing(${JSON.stringify(packageName)}, "${name}")`
  return [`export * from "remotion"`, `const $missing = ${missingName()}.missingName`, ...missing.map(standIn)].join(
    "\n",
  )
}

/** The names that a file takes from "remotion". By its text: packages have too many files to parse them all. */
export function frameworkNamesIn(text: string): string[] {
  const clauses = text.matchAll(/\b(?:import|export)\s*(?:[\w$]+\s*,\s*)?\{([^{}]*)\}\s*from\s*["']remotion["']/g)
  const imported = [...clauses].flatMap(([, list]) => list.split(",").map(item => item.trim().split(/\s+/)[0]))
  const required = [...text.matchAll(/([\w$]+)\s*=\s*require\(["']remotion["']\)/g)].flatMap(([, local]) => {
    const members = new RegExp(`(?<![\\w$.])${local.replaceAll("$", "\\$")}\\.([\\w$]+)`, "g")
    return [...text.matchAll(members)].map(([, name]) => name)
  })
  return [...new Set([...imported, ...required])].filter(isIdentifier)
}
