// How to tell that an optional capability is installed.
import { access, readdir } from "node:fs/promises"
import { dirname, isAbsolute, join, parse } from "node:path"
import { refusal } from "../../contracts/failure.ts"
import { run } from "../base/common.ts"
import { ttsCacheDir, ttsPython, ttsScript, ttsVenvDir } from "./voice-environment.ts"

export type Check =
  | { kind: "glob"; pattern: string }
  | { kind: "command"; name: string }
  | { kind: "model-archive"; model: string }
  | { kind: "hf-snapshot"; repo: string; caches: string[] }
  | { kind: "all"; checks: Check[] }

export type LocalPaths = ReturnType<typeof localPaths>

export interface Probes {
  root: string
  paths: LocalPaths
  hasCommand: (name: string, platform?: string) => Promise<boolean> | boolean
  archiveInstalled: (model: string) => Promise<boolean> | boolean
}

export const localPaths = () => ({
  venv: ttsVenvDir(),
  python: ttsPython(),
  ttsCache: ttsCacheDir(),
  scripts: dirname(ttsScript("local_tts.py")),
})

/**
 * Only these four names are replaced; other text in braces stays as it is. A function as
 * replacement also keeps a "$" in a path from being read as a pattern.
 */
export const expand = (text: string, paths: LocalPaths) =>
  text.replace(/\{(venv|python|ttsCache|scripts)\}/g, (_, name: keyof LocalPaths) => paths[name])

/** As a Hugging Face hub cache names it. */
export const repositoryFolder = (repo: string) => `models--${repo.replace("/", "--")}`

/**
 * The exit status decides. A command that isn't found, a lookup that takes over five seconds and a
 * lookup that can't start all count as not available.
 */
export function commandAvailable(name: string, platform: string = process.platform): Promise<boolean> {
  return run(platform === "win32" ? "where" : "/usr/bin/which", [name], { timeout: 5000 }).then(
    () => true,
    () => false,
  )
}

/**
 * Relative patterns are sought from the root of the probes, after their placeholders are filled
 * in.
 */
export async function passes(check: Check, probes: Probes): Promise<boolean> {
  const matches = (pattern: string) => globExists(probes.root, expand(pattern, probes.paths))
  switch (check.kind) {
    case "all":
      // Holds when no inner check fails, and stops at the first that does. An empty list therefore
      // passes.
      return !(await some(check.checks, async inner => !(await passes(inner, probes))))
    case "glob":
      return matches(check.pattern)
    case "command":
      return probes.hasCommand(check.name)
    case "model-archive":
      return probes.archiveInstalled(check.model)
    case "hf-snapshot":
      // One cache with a matching file is enough. For "org/voice" the search goes through
      // "models--org--voice/snapshots", in any snapshot. A cache may contain placeholders, as they
      // are expanded after the path is put together.
      return some(check.caches, cache => matches(`${cache}/${repositoryFolder(check.repo)}/snapshots/*/*.safetensors`))
    default:
      throw refusal("CAPABILITY_CHECK_UNKNOWN", { params: { kind: (check as Check).kind } })
  }
}

/** `*` stands for any run of characters inside one segment of the path; nothing else is special. */
export function globExists(root: string, pattern: string): Promise<boolean> {
  // An absolute pattern starts from its own root and ignores the given one: "/opt/x*" is followed
  // from "/" with the segments "opt" and "x*".
  const start = isAbsolute(pattern) ? parse(pattern).root : ""
  return follow(start || root, pattern.slice(start.length).split(/[\\/]/))
}

/**
 * Uses up one segment per call. Plain segments are joined unchecked, and whether the path exists
 * is settled when none are left.
 */
async function follow(path: string, [segment, ...rest]: string[]): Promise<boolean> {
  if (segment === undefined)
    return access(path).then(
      () => true,
      () => false,
    )
  if (!segment.includes("*")) return follow(join(path, segment), rest)
  // All but word characters and "*" are escaped, so "a.b*" becomes "^a\.b.*$" and doesn't match
  // "axb1". The "s" flag lets "*" cover a line break in a name.
  const wanted = new RegExp(`^${segment.replace(/[^\w*]/g, "\\$&").replaceAll("*", ".*")}$`, "s")
  // A folder that is missing or can't be read has no names, so this branch simply fails.
  const names = await readdir(path).catch(() => [])
  return some(names, async name => wanted.test(name) && follow(join(path, name), rest))
}

/** One after the other, up to the first that holds. */
async function some<T>(items: T[], holds: (item: T) => Promise<boolean>): Promise<boolean> {
  for (const item of items) if (await holds(item)) return true
  return false
}
