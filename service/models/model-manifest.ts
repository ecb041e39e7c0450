import { readFileSync } from "node:fs"
import { join } from "node:path"
import { appDir } from "../base/disk/paths.ts"

export interface ModelRecord {
  id: string
  url: string
  archiveName: string
  sizeBytes: number
  sha256: string
  /** The one folder in which every entry of the archive lies. */
  archiveRoot: string
  /** Without it the digest alone decides, and the unpacked size is an estimate. */
  extractedFileCount?: number
  unpackedSizeBytes: number
  installDirectory: string
  /** By their roles. That of `dataDir` is a folder. */
  requiredFiles: Record<string, string>
  requiredFileSizes?: Record<string, number>
}

export const MANIFEST_FILE = join(appDir(), "scripts", "models", "manifest.json")

export const manifest: { models: Record<string, ModelRecord> } = JSON.parse(
  readFileSync(MANIFEST_FILE, "utf8"),
  (_, value) => Object.freeze(value),
)
