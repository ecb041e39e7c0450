// The compiled modules of one work, in its public folder. A module is compiled again only when something that went into
// its bundle has changed, in whichever process the work was compiled before.
import { readFileSync } from "node:fs"
import { mkdir, readFile, stat } from "node:fs/promises"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { readJson, writeJson } from "../../base/common.ts"
import { sha256 } from "../../base/disk/digest.ts"
import { appDir } from "../../base/disk/paths.ts"
import { replaceFile } from "../../base/disk/replace-file.ts"
import type { SceneCodeDiagnostic } from "../code/scene-code.ts"
import { prepareToParse } from "../code/tsx-tree.ts"
import { type FileDigest, packageDigests } from "./package-inputs.ts"
import { compileSceneCode } from "./scene-compiler.ts"
import { physicalShim, wasmGuard } from "./scene-plugin.ts"

export type BundledModule = {
  /** Relative to the public folder. */
  src: string
  sha256: string
  sourceSha256: string
  imports: string[]
  libraries: string[]
  packages: string[]
  bytes: number
}

type Stored = { key: string; inputs: string[]; files: FileDigest[]; bundle: BundledModule }

export type ModuleSource = {
  /** The bundle's file name begins with it. */
  name: string
  fileName: string
  source: string
  packageDir?: string | null
}

export type BundleResult = { bundle: BundledModule } | { diagnostics: SceneCodeDiagnostic[] }

export async function openBundleStore(publicDir: string, jobId: string) {
  const folder = `jobs/${jobId}/code-dist`
  const index = join(publicDir, folder, "index.json")
  // Without a readable index, everything is compiled.
  const stored = new Map<string, Stored>(Object.entries((await readJson(index).catch(() => null)) ?? {}))
  const compiler = compilerIdentity()
  const failed = new Map<string, BundleResult>()
  const keyOf = ({ name, fileName, source }: ModuleSource) => sha256(JSON.stringify([compiler, name, fileName, source]))
  let changed = false

  return {
    /** Makes it quicker to compile several modules; none depends on it. */
    async expect(modules: ModuleSource[]): Promise<void> {
      const fresh = modules.filter(module => stored.get(module.fileName)?.key !== keyOf(module))
      await prepareToParse(fresh.map(({ source }) => source))
    },
    async compile(module: ModuleSource): Promise<BundleResult> {
      const { name, fileName, source, packageDir = null } = module
      const key = keyOf(module)
      const known = stored.get(fileName)
      if (known?.key === key && (await isCurrent(known, packageDir))) return { bundle: known.bundle }

      // Many scenes may name one module; one that runs out of time must not do so for each of them.
      const failure = failed.get(key)
      if (failure) return failure
      const result = await compileSceneCode(source, { fileName, packageDir, sourceMap: true })
      if (!result.ok) {
        failed.set(key, result)
        return result
      }
      const { code, sourceMap, sha256: digest, sourceSha256, imports, libraries, packages, inputs, bytes } = result
      const src = `${folder}/${name}-${digest.slice(0, 12)}.js`
      await mkdir(join(publicDir, folder), { recursive: true })
      await replaceFile(join(publicDir, src), code)
      if (sourceMap !== undefined) await replaceFile(join(publicDir, `${src}.map`), sourceMap)
      const bundle = { src, sha256: digest, sourceSha256, imports, libraries, packages, bytes }
      const files = packageDir ? await packageDigests(packageDir, inputs) : []
      stored.set(fileName, { key, inputs: packageDir ? inputs : [], files, bundle })
      changed = true
      return { bundle }
    },
    async save(): Promise<void> {
      if (changed) await writeJson(index, Object.fromEntries(stored))
    },
  }

  async function isCurrent({ bundle, inputs, files }: Stored, packageDir: string | null): Promise<boolean> {
    try {
      const [code, digests] = await Promise.all([
        readFile(join(publicDir, bundle.src)),
        packageDir ? packageDigests(packageDir, inputs) : [],
        stat(join(publicDir, `${bundle.src}.map`)),
      ])
      return sha256(code) === bundle.sha256 && JSON.stringify(digests) === JSON.stringify(files)
    } catch {
      return false
    }
  }
}

/** Changes with the rules of compiling (this program's own text names all that it loads) and with what they put in. */
function compilerIdentity(): string {
  const runtime = join(appDir(), "packages", "scene", "index.ts")
  const parts = [fileURLToPath(import.meta.url), runtime, physicalShim(), wasmGuard()]
  return sha256(parts.map(file => sha256(readFileSync(file))).join())
}
