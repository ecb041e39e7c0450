import { createRequire } from "node:module"
import { join } from "node:path"
import { pathToFileURL } from "node:url"

export type Esbuild = typeof import("esbuild")

/** The bundler of the packages below the root; the one of this program when there is none. */
export async function loadEsbuild(root: string): Promise<{ esbuild: Esbuild; release(): void }> {
  const own = await import("esbuild")
  const found = resolvedFrom(join(root, "package.json"))
  if (!found || found === resolvedFrom(import.meta.url)) return { esbuild: own, release() {} }
  const { default: esbuild }: { default: Esbuild } = await import(pathToFileURL(found).href)
  // It runs a program below the root, which may be deleted soon.
  return { esbuild, release: () => void esbuild.stop() }
}

function resolvedFrom(file: string): string | null {
  try {
    return createRequire(file).resolve("esbuild")
  } catch {
    return null
  }
}
