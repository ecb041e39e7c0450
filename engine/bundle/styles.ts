/*
 * Turns a module's import of a style sheet into a small module that adds a link element and waits
 * until the sheet has loaded. The resolve step moves such an import into a namespace of its own;
 * the load step there builds the sheet in a separate run, writes the result to the output folder
 * and returns the waiting code. The inputs of each sheet are added to the caller's set, so that
 * set is complete only once the outer build has ended.
 */
import { writeFile } from "node:fs/promises"
import { basename, relative, resolve } from "node:path"
import type { Plugin } from "esbuild"
import { FILE_LOADERS } from "./addresses.ts"
import type { Esbuild } from "./esbuild.ts"

type StyleOptions = {
  esbuild: Esbuild
  root: string
  outDir: string
  /** Receives the files that style sheets are made of. */
  sources: Set<string>
}

/** A module that imports a style sheet runs when the sheet holds, also in a piece that is loaded on demand. */
export function stylePlugin({ esbuild, root, outDir, sources }: StyleOptions): Plugin {
  // The inner build keeps its output in memory, so the sheet and the files it refers to are
  // written here under their hashed names.
  const writeSheet = async (file: string): Promise<string> => {
    const { outputFiles, metafile } = await esbuild.build({
      absWorkingDir: root,
      entryPoints: [file],
      outdir: outDir,
      bundle: true,
      minify: true,
      metafile: true,
      write: false,
      entryNames: "[name]-[hash]",
      assetNames: "[name]-[hash]",
      loader: FILE_LOADERS,
      logLevel: "silent",
    })
    await Promise.all(outputFiles.map(({ path, contents }) => writeFile(path, contents)))
    for (const path of Object.keys(metafile.inputs)) sources.add(path)
    return basename(outputFiles.find(({ path }) => path.endsWith(".css"))!.path)
  }

  return {
    name: "styles",
    setup(build) {
      build.onResolve({ filter: /\.css$/ }, async ({ path, kind, pluginData, ...from }) => {
        // The flag marks the call of `build.resolve` below, which would otherwise come back to
        // this handler without end.
        if (pluginData?.sheet || kind === "import-rule") return
        const found = await build.resolve(path, { kind, ...from, pluginData: { sheet: true } })
        if (found.errors.length) return { errors: found.errors }
        // A path relative to the root keeps the application's location out of the module's name.
        // `sideEffects` keeps an import that binds no name from being dropped.
        return { path: relative(root, found.path).replaceAll("\\", "/"), namespace: "style", sideEffects: true }
      })
      build.onLoad({ filter: /.*/, namespace: "style" }, async ({ path }) => {
        // The returned code awaits at its top level, which holds back the importing module. It
        // finds the sheet beside the emitted script through `import.meta.url`.
        const sheet = await writeSheet(resolve(root, path))
        return {
          contents: `await new Promise((loaded, failed) => {
            const link = document.createElement("link")
            link.rel = "stylesheet"
            link.href = new URL(${JSON.stringify(`./${sheet}`)}, import.meta.url).href
            link.onload = loaded
            link.onerror = () => failed(Error("The style sheet ${basename(path)} cannot be loaded"))
            document.head.append(link)
          })`,
        }
      })
    },
  }
}
