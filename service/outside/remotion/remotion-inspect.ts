// Reads an outside project without running any of it: its entries, what they reach, and what stands in their way.
import { existsSync, readdirSync } from "node:fs"
import { readFile } from "node:fs/promises"
import { join, resolve } from "node:path"
import { codeOf, type ErrorKey, sentenceOf } from "../../../contracts/failure.ts"
import type { Fields } from "../../../contracts/values.ts"
import { messageOf } from "../../base/common.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { appDir } from "../../base/disk/paths.ts"
import { isReviewArtifact } from "../../notes/video-review-artifacts.ts"
import { FRAMEWORK_EXPORTS, FRAMEWORK_VERSION } from "../../render/renderer/framework.ts"
import { declaredPackages, type SceneCodeDiagnostic as Finding } from "../../scenes/code/scene-code.ts"
import {
  capabilityWarning,
  finding,
  importFinding,
  invalidEntry,
  missingExport,
  type PackageVersion,
  versionWarning,
} from "./inspect/inspection-findings.ts"
import { type FrameworkName, type ImportRecord, type Registration, readSourceModule } from "./inspect/source-module.ts"
import {
  byName,
  forbidden,
  isReadable,
  isRegularFile,
  isSkippedName,
  isSourceFile,
  realPath,
  slashed,
} from "./project-files.ts"
import {
  externalReadableRoot,
  type ProjectResolver,
  type ProjectRuntime,
  parseManifest,
  projectResolver,
  projectRuntime,
  readManifest,
  relativeFile,
} from "./remotion-resolve.ts"

/**
 * Filled in stages on one shared object: openProject sets the roots, config files and versions,
 * readSources adds files, imports, names and findings, chooseEntry settles the entry, and
 * inspectInto then drops the findings about files that the entry doesn't reach. If a stage throws,
 * the report keeps what the earlier ones put in.
 */
export type InspectionReport = {
  ok: boolean
  root: string
  readRoot: string
  entries: Registration[]
  configFiles: string[]
  /**
   * Null unless exactly one registration fits, and then `diagnostics` says so.
   */
  entry: Registration | null
  /** Relative to `root`, like every file below. */
  files: string[]
  versions: PackageVersion[]
  imports: ImportRecord[]
  namedImports: (FrameworkName & { available: boolean })[]
  /**
   * Uses of restricted APIs. Each also gives a warning instead of a diagnostic, so they don't turn
   * `ok` false.
   */
  capabilities: Finding[]
  diagnostics: Finding[]
  warnings: Finding[]
}

/** What packing goes on from. */
export type InspectedProject = {
  root: string
  readRoot: string
  resolver: ProjectResolver
  packages: Set<string>
  /** The project's own copy of the framework, when it must be packed. */
  runtime: ProjectRuntime | null
}

/**
 * Where a package is listed twice, `dependencies` wins because it is spread last. A null manifest,
 * or one without either list, gives an empty record.
 */
const dependenciesOf = (manifest: Fields | null): Record<string, string> => ({
  ...(manifest?.devDependencies as object),
  ...(manifest?.dependencies as object),
})

/** The engine answers for the framework's packages; they stand in no manifest. */
export const HOST_PACKAGE_VERSIONS: Readonly<Record<string, string>> = {
  remotion: FRAMEWORK_VERSION,
  "@remotion/three": FRAMEWORK_VERSION,
  "@remotion/player": FRAMEWORK_VERSION,
  ...dependenciesOf(readManifest(join(appDir(), "package.json"))),
}

/** What "remotion" offers a project that brings no copy of its own. */
const FACADE_NAMES: ReadonlySet<string> = new Set([...FRAMEWORK_EXPORTS, "getHtmlInCanvasUnsupportedMessage"])

/** Never throws. `entry` chooses among several files that register a root. */
export async function inspectExternalRemotionProject(
  folder: string,
  options: { entry?: string } = {},
): Promise<InspectionReport> {
  return (await inspectProject(folder, options.entry)).report
}

/**
 * The report is made out here so that a throw inside inspectInto still leaves something to return.
 * `project` is null only after such a throw; with ordinary diagnostics it is there although `ok`
 * is false.
 */
export async function inspectProject(folder: string, entry?: string) {
  const report = emptyReport(resolve(folder))
  const project = await inspectInto(report, entry).catch(error => {
    const hint = "提供含 package.json、源码与唯一 registerRoot 入口的工程目录。"
    // The system's codes, such as ENOENT, say nothing about a project.
    const code = error.syscall ? undefined : codeOf(error)
    // An error that names no file is put down to the manifest, and the next line builds on that: a
    // SyntaxError counts as a broken package.json only when no other file is named.
    const file = error.file ?? "package.json"
    const isBroken = error instanceof SyntaxError && file === "package.json"
    const sentence = { errorKey: "PROJECT_MANIFEST_BROKEN", params: { reason: messageOf(error) }, englishHint: "" }
    // Later spreads win. The sentence that the error brings replaces the bare file, a broken
    // manifest replaces that, and a missing folder or manifest overrides them all.
    const fields = { file, ...sentenceOf(error), ...(isBroken && sentence), ...whatIsMissing(folder) }
    report.diagnostics.push(finding(code ?? "EXTERNAL_PROJECT_INVALID", messageOf(error), hint, fields))
    return null
  })
  report.ok = report.diagnostics.length === 0
  return { report, project }
}

/** Of a project that can't even be begun with. */
function whatIsMissing(folder: string): object {
  // An empty object changes nothing in the spread of the caller. For a path to a file, such as
  // `src/index.ts`, no manifest can lie below it and the check with the slash fails too, so it is
  // reported as an invalid directory.
  if (existsSync(join(folder, "package.json"))) return {}
  // With the slash a file does not count.
  const errorKey: ErrorKey = existsSync(`${folder}/`) ? "EXTERNAL_MANIFEST_MISSING" : "EXTERNAL_DIRECTORY_INVALID"
  return { errorKey, englishHint: "" }
}

const emptyReport = (root: string): InspectionReport => ({
  ok: false,
  root,
  readRoot: root,
  entries: [],
  configFiles: [],
  entry: null,
  files: [],
  versions: [],
  imports: [],
  namedImports: [],
  capabilities: [],
  diagnostics: [],
  warnings: [],
})

/**
 * The order matters. Sources must be read before an entry can be chosen from their registrations,
 * and the entry must be settled before anyone can tell which files are reached. Only then are
 * findings filtered and imports judged, so a broken file that nothing uses doesn't stop a project.
 */
async function inspectInto(report: InspectionReport, chosen?: string): Promise<InspectedProject> {
  const project = openProject(report)
  await readSources(report, project)
  chooseEntry(report, chosen)

  const reached = reachableFiles(report)
  // A finding without a file, or about package.json, concerns the project as a whole and stays
  // whatever the entry reaches.
  const counts = ({ file }: { file?: string }) => !file || file === "package.json" || reached.has(file)
  report.diagnostics = report.diagnostics.filter(counts)
  report.warnings = report.warnings.filter(counts)
  report.capabilities = report.capabilities.filter(counts)
  report.diagnostics.push(...report.imports.filter(counts).flatMap(record => importFinding(record, project) ?? []))

  // The engine cannot know the inside of a real copy, so it serves every project that can do without one.
  const isNeeded = report.namedImports.some(use => counts(use) && use.available && !FACADE_NAMES.has(use.name))
  // readSources has worked with the copy that openProject found; from here on it is passed along
  // only when a reached file takes a name that the copy has and the facade lacks. A name used in
  // an unreached file doesn't count.
  return { ...project, runtime: isNeeded ? project.runtime : null }
}

/**
 * Resolves links in the root first, because file names in the report are made relative to it and
 * the range checks compare real paths. It throws for a manifest that leads out of the readable
 * range, which inspectProject turns into a diagnostic.
 */
function openProject(report: InspectionReport): InspectedProject {
  const root = realPath(report.root)
  const readRoot = externalReadableRoot(root)
  Object.assign(report, { root, readRoot })
  const resolver = projectResolver(root, readRoot)
  report.configFiles = [...resolver.configFiles]
  const runtime = projectRuntime(root, readRoot)

  for (const manifest of [root, readRoot].map(folder => join(folder, "package.json")).filter(existsSync)) {
    // Judged by where the manifest really lies, since package.json itself may be a link. This
    // comes before the project's manifest is parsed for its dependencies.
    if (!isReadable({ root, readRoot }, realPath(manifest)))
      throw forbidden(`package.json 越出允许读取范围 ${readRoot}`)
  }
  const manifest = parseManifest(join(root, "package.json"))
  for (const [name, requested] of Object.entries(dependenciesOf(manifest))) {
    if (name !== "remotion" && !name.startsWith("@remotion/")) continue
    const host = HOST_PACKAGE_VERSIONS[name] ?? null
    // A comparison of text, not of ranges: "^4.0.0" doesn't match a host at 4.0.0. A framework
    // package that the host doesn't have gets `host: null` and is listed as not matching, but
    // draws no version warning.
    const version = { package: name, requested, host, matches: requested === host }
    report.versions.push(version)
    if (host !== null && !version.matches) report.warnings.push(versionWarning(version))
  }
  // In a repository a package may be declared at the top instead of in the project, so both
  // manifests count.
  const packages = new Set([...declaredPackages(readRoot), ...declaredPackages(root)])
  return { root, readRoot, resolver, packages, runtime }
}

/** The project's source files. What lies behind links to folders is found through the imports that lead there. */
export function filesIn(folder: string): string[] {
  const root = realPath(folder)
  const below = (current: string): string[] =>
    readdirSync(current, { withFileTypes: true })
      .sort(byName)
      .flatMap(entry => {
        const path = join(current, entry.name)
        // The name `public` is skipped at every depth, not only at the top of the project.
        if (isSkippedName(entry.name) || entry.name === "public" || isReviewArtifact(entry.name)) return []
        // A directory entry that is a link answers false here, so the walk can't run in circles
        // through linked folders.
        if (entry.isDirectory()) return below(path)
        return isSourceFile(path) && isRegularFile(path) && isPathInside(root, realPath(path)) ? [path] : []
      })
  return below(root)
}

/**
 * Reads the project's own files and then whatever their imports lead to. The Set serves as the
 * queue: iterating over a Set also visits what is added on the way, and a path already in it isn't
 * added again, so files that import each other end the loop instead of prolonging it.
 */
async function readSources(report: InspectionReport, project: InspectedProject) {
  const { root, resolver, packages, runtime } = project
  const waiting = new Set(filesIn(root))
  for (const path of waiting) {
    const file = slashed(root, path)
    report.files.push(file)
    const { imports, names, registrations, findings } = readSourceModule(await readFile(path, "utf8"), file, packages)
    for (const found of findings) {
      if (found.code !== "CODE_FORBIDDEN_API") report.diagnostics.push(found)
      else {
        report.capabilities.push(found)
        report.warnings.push(capabilityWarning(found))
      }
    }
    for (const use of names) {
      const available = FACADE_NAMES.has(use.name) || Boolean(runtime?.names.includes(use.name))
      report.namedImports.push({ ...use, available })
      if (!available) report.diagnostics.push(missingExport(use))
    }
    report.entries.push(...registrations)
    for (const record of imports) {
      const { specifier } = record
      report.imports.push(record)
      try {
        // Relative specifiers are resolved against the importing file, all others are tried as
        // aliases. Without a target the record keeps no `resolved`, and reachableFiles then has no
        // edge to follow.
        const target = specifier.startsWith(".")
          ? relativeFile(project, path, specifier)
          : resolver.alias(specifier, path)
        if (target) record.resolved = slashed(root, target)
        // A target that is no source file, such as a picture, is noted as resolved but not read as
        // a module.
        if (target && isSourceFile(target)) waiting.add(target)
      } catch (error) {
        // Kept on the record instead of reported at once, because it isn't known yet whether the
        // importing file is reached.
        record.resolutionError = messageOf(error)
      }
    }
  }
}

/**
 * `chosen` must be spelled as files are in the report: relative to the root, with forward slashes.
 * Two registrations in one file are as ambiguous as two files, and naming that file doesn't settle
 * it.
 */
function chooseEntry(report: InspectionReport, chosen?: string): void {
  const candidates = report.entries.filter(({ file }) => !chosen || file === chosen)
  if (candidates.length !== 1) {
    report.diagnostics.push(invalidEntry(report.entries, chosen))
    return
  }
  const [entry] = candidates
  const source = report.imports.find(({ file, specifier }) => file === entry.file && specifier === entry.rootSource)
  // Replaces the specifier by the file it resolved to, for instance "./Root" by "src/Root.tsx".
  // The object is the one in `entries`, so the change shows there as well.
  entry.rootSource = source?.resolved ?? entry.rootSource
  report.entry = entry
}

/**
 * Follows resolved imports from the chosen entry, or from every registering file while none is
 * chosen. Without any registration the set is empty, and only findings about the project as a
 * whole survive the filter.
 */
function reachableFiles({ entry, entries, imports }: InspectionReport): Set<string> {
  const targets = new Map<string, string[]>()
  for (const { file, resolved } of imports) if (resolved) targets.set(file, [...(targets.get(file) ?? []), resolved])
  const reached = new Set((entry ? [entry] : entries).map(({ file }) => file))
  // The Set grows while it is being walked, which makes this one line a full traversal. Files that
  // import each other are visited once.
  for (const file of reached) for (const target of targets.get(file) ?? []) reached.add(target)
  return reached
}
