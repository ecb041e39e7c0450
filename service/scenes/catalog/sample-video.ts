import { existsSync } from "node:fs"
import { dirname, join, resolve } from "node:path"
import { appDir, dataDir } from "../../base/disk/paths.ts"

/** The finished film of a sample, wherever this machine keeps it. */
export async function resolveSampleVideo(local: string | null | undefined): Promise<string | null> {
  if (!local) return null
  return (
    mediaRoots()
      .map(root => resolve(root, local))
      .find(existsSync) ?? null
  )
}

function mediaRoots(): string[] {
  const roots = [join(dataDir(), "samples-media")]
  if (process.env.PXN_SAMPLES_MEDIA) roots.unshift(process.env.PXN_SAMPLES_MEDIA)
  // Only a source tree has its makers' folders beside it.
  if (!existsSync(join(appDir(), ".git"))) return roots
  const parent = dirname(appDir())
  return [...roots, parent, join(parent, "quenlomir-lanes")]
}
