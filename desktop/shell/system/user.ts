// What the system knows of its user.
import { readFileSync } from "node:fs"
import { homedir } from "node:os"
import { join } from "node:path"

export function preferredLanguages(env = process.env): string[] {
  const named = [...(env.LANGUAGE ?? "").split(":"), env.LC_ALL || env.LC_MESSAGES || env.LANG || ""]
  const tags = named.map(name => name.replace(/[.@].*/, "").replace("_", "-")).filter(tag => /^[a-z]{2}/.test(tag))
  return [...new Set([...tags, Intl.DateTimeFormat().resolvedOptions().locale])]
}

/** On Linux its name is in the user's language. */
export function documentsFolder(): string {
  try {
    const folders = readFileSync(
      join(process.env.XDG_CONFIG_HOME || join(homedir(), ".config"), "user-dirs.dirs"),
      "utf8",
    )
    const named = /^XDG_DOCUMENTS_DIR="(.+)"$/m.exec(folders)?.[1]
    if (named) return named.replace("$HOME", homedir())
  } catch {
    // Most systems have no such list.
  }
  return join(homedir(), "Documents")
}
