import { existsSync } from "node:fs"
import { mkdir, mkdtemp, rename, rm } from "node:fs/promises"
import { join } from "node:path"
import { appDir, dataDir, prebuiltBundleDir } from "../../base/disk/paths.ts"
import { buildRenderBundle, prebundleStatus, sourceManifest, warnOfMiss } from "./render-bundle.ts"

/** Builds under way in this process, by folder. */
const builds = new Map<string, Promise<string>>()

/** The folder of a render page. Sessions read each work's media from the public folder, so the page holds none. */
export async function previewBundle(): Promise<string> {
  const root = appDir()
  const prebuilt = prebuiltBundleDir()
  const status = await prebundleStatus({ root, prebuilt })
  if (status.hit) return prebuilt

  const { hash } = await sourceManifest(root)
  const store = join(dataDir(), "preview-bundles")
  const folder = join(store, hash)
  const isThere = () => existsSync(join(folder, "index.html"))
  const known = builds.get(folder)
  if (known || isThere()) return known ?? folder

  warnOfMiss(status.reason)
  const building = buildInto(store, folder, isThere).finally(() => builds.delete(folder))
  builds.set(folder, building)
  return building
}

/** Other processes build and use the same folder: it appears under its name only when it is complete. */
async function buildInto(store: string, folder: string, isThere: () => boolean): Promise<string> {
  const publicRoot = join(store, "empty-public")
  await mkdir(publicRoot, { recursive: true })
  const own = await mkdtemp(`${folder}-`)
  try {
    await buildRenderBundle({ root: appDir(), output: own, publicRoot })
    await rename(own, folder).catch(async error => {
      if (isThere()) return
      if (!["ENOTEMPTY", "EEXIST"].includes(error.code)) throw error
      // What is left of a folder that somebody has half deleted.
      await rm(folder, { recursive: true, force: true })
      await rename(own, folder)
    })
    return folder
  } finally {
    await rm(own, { recursive: true, force: true })
  }
}
