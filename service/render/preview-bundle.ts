import { existsSync } from "node:fs"
import { mkdir, mkdtemp, rename, rm } from "node:fs/promises"
import { join } from "node:path"
import { bundle } from "../../engine/bundle/index.ts"
import { appDir, dataDir, prebuiltBundleDir } from "../workspace/paths.ts"
import { BUNDLE_ENTRY, prebundleStatus, sourceManifest } from "./render-bundle.ts"

/** Builds under way in this process, by folder. */
const builds = new Map<string, Promise<string>>()

/** The folder of a render page without any work's media, for every picture outside the export. */
export async function previewBundle(): Promise<string> {
  const root = appDir()
  const prebuilt = prebuiltBundleDir()
  if ((await prebundleStatus({ root, prebuilt })).hit) return prebuilt

  const { hash } = await sourceManifest(root)
  const store = join(dataDir(), "preview-bundles")
  const folder = join(store, hash)
  const isThere = () => existsSync(join(folder, "index.html"))
  const known = builds.get(folder)
  if (known || isThere()) return known ?? folder

  const building = buildInto(store, folder, isThere).finally(() => builds.delete(folder))
  builds.set(folder, building)
  return building
}

/** Other processes build and use the same folder: it appears under its name only when it is complete. */
async function buildInto(store: string, folder: string, isThere: () => boolean): Promise<string> {
  const publicDir = join(store, "empty-public")
  await mkdir(publicDir, { recursive: true })
  const own = await mkdtemp(`${folder}-`)
  try {
    await bundle({ root: appDir(), entry: BUNDLE_ENTRY, publicDir, outDir: own })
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
