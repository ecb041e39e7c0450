// Makes the render page that is installed with the application: node tools/run.mjs prebundle
import { writeFile } from "node:fs/promises"
import { join } from "node:path"
import { bundle } from "../../engine/bundle/index.ts"
import { appDir, prebuiltBundleDir } from "../../service/base/disk/paths.ts"
import {
  BUNDLE_ENTRY,
  BUNDLE_ROOTS,
  bundleDigest,
  PREBUNDLE_MANIFEST,
  sourceManifest,
} from "../../service/render/renderer/render-bundle.ts"

export async function main(args: string[]): Promise<number> {
  if (args.length) {
    console.log("usage: node tools/run.mjs prebundle\nBuilds the render page into desktop/dist/bundle.")
    return args.includes("--help") ? 0 : 2
  }
  const root = appDir()
  const outDir = prebuiltBundleDir()
  const manifest = await sourceManifest(root)
  const { files } = await bundle({ root, entry: BUNDLE_ENTRY, publicDir: null, outDir })
  const strangers = files.filter(isOutside)
  if (strangers.length) {
    console.error(`The fingerprint of the sources misses what the page is made of:\n${strangers.join("\n")}`)
    return 1
  }
  const { hash: bundleHash } = await bundleDigest(outDir)
  await writeFile(join(outDir, PREBUNDLE_MANIFEST), `${JSON.stringify({ ...manifest, bundleHash })}\n`)
  console.log(`${outDir}: ${manifest.hash}`)
  return 0
}

/** A change of such a file would go unnoticed: the old page would be taken for the new one. */
function isOutside(file: string): boolean {
  return ![...BUNDLE_ROOTS, "node_modules"].some(folder => file.startsWith(`${folder}/`))
}
