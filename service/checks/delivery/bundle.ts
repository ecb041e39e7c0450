import { join } from "node:path"
import { appDir, prebuiltBundleDir, publicDir } from "../../base/disk/paths.ts"
import { resolveRenderBundle } from "../../render/renderer/render-bundle.ts"

/** Answers the folder of a render page. */
export type BundleGetter = () => Promise<string> | string

export const bundleFolder = (checkDir: string) => join(checkDir, "bundle")

/** The render page for a check's stills, with a copy of the workspace's media. */
export function deliveryBundle(checkDir: string): Promise<string> {
  const places = { root: appDir(), prebuilt: prebuiltBundleDir(), publicRoot: publicDir() }
  return resolveRenderBundle({ ...places, output: bundleFolder(checkDir), warn: () => {} })
}

/** Prepares it at the first use; one that failed is tried again. */
export function lazyBundle(checkDir: string): BundleGetter {
  let folder: string | undefined
  return async () => {
    folder ??= await deliveryBundle(checkDir)
    return folder
  }
}
