// Puts the application's own copy of a library where a snapshot serves it.
import { readdir, readFile, realpath } from "node:fs/promises"
import { join, posix } from "node:path"
import type { HtmlLibraryMapping } from "../../../../contracts/work/html-report.ts"
import { isPathInside } from "../../../base/disk/mcp-paths.ts"
import { jsReferences } from "../html-references.ts"
import { LIBRARIES_FOLDER } from "../reading/libraries.ts"
import { copyTo } from "./copies.ts"

const ADDONS = "examples/jsm/"

/** `files` are those of the serving root; what is written joins them. */
export async function copyLibrary(mapping: HtmlLibraryMapping, root: string, files: Set<string>): Promise<void> {
  const { library, packageRoot, distribution, localPath, browserGlobal } = mapping
  if (browserGlobal) {
    if (!files.has(localPath)) await buildGlobalThree(join(packageRoot, distribution), join(root, localPath))
    files.add(localPath)
    return
  }
  const realRoot = await realpath(packageRoot)
  // The loop below adds to this set while walking it. A Set also visits names added meanwhile,
  // each once, so imports of imports are followed and circular ones end. A distribution ending in
  // a slash is a folder and isn't copied itself.
  const names = new Set([...(distribution.endsWith("/") ? [] : [distribution]), ...(await companionsOf(mapping))])
  for (const name of names) {
    const target = `${LIBRARIES_FOLDER}/${library}/${name}`
    if (files.has(target)) continue
    const real = await realpath(join(packageRoot, name))
    // Both paths are resolved first, so a link inside the package that leads out of it is caught
    // before anything is copied.
    if (!isPathInside(realRoot, real)) throw new Error("Bundled HTML library path escapes package root")
    await copyTo(real, join(root, target))
    if (name.startsWith(ADDONS)) for (const file of await neighboursOf(name, real)) names.add(file)
    files.add(target)
  }
}

async function neighboursOf(name: string, file: string): Promise<string[]> {
  const addresses = name.endsWith(".js") ? jsReferences(await readFile(file, "utf8")).map(({ url }) => url) : []
  // Bare names such as "three" are dropped. From examples/jsm/controls/A.js, "../math/B.js"
  // becomes examples/jsm/math/B.js, a name relative to the package root like the others in the
  // set.
  return addresses.filter(url => url.startsWith(".")).map(url => posix.join(posix.dirname(name), url))
}

/** The files that the asked one loads by relative addresses. */
async function companionsOf({ library, packageRoot, distribution }: HtmlLibraryMapping): Promise<string[]> {
  const listed = async (folder: string, form: RegExp) =>
    (await readdir(join(packageRoot, folder))).filter(name => form.test(name)).map(name => `${folder}/${name}`)
  // Takes three.module.js and three.core.min.js but not three.js, since something must stand
  // between the two dots.
  if (library === "three") return listed("build", /^three\.[\w.]+\.js$/)
  return library === "katex" && distribution.endsWith(".css") ? listed("dist/fonts", /^[\w.-]+\.(woff2?|ttf)$/) : []
}

async function buildGlobalThree(module: string, outfile: string): Promise<void> {
  const { build } = await import("esbuild")
  // A classic script has no imports, so everything is bundled into one file whose exports land on
  // the global THREE.
  const form = { bundle: true, minify: true, format: "iife", globalName: "THREE", platform: "browser" } as const
  await build({ entryPoints: [module], outfile, ...form, logLevel: "silent" })
}
