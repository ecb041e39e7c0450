// Code for pages is bundled by itself and travels in the programs as text. `import clock from "./page-clock.ts?page"`
// gives a function: it takes what the module finds as `given`, and answers an expression to run in the page. Its value is
// what the module exports.
import { relative, resolve } from "node:path"

const NAMESPACE = "page-code"

/** What is given ends no script element, wherever the text is put. */
const moduleText = code => `const code = ${JSON.stringify(code)}
export default (given = {}) =>
  "(given => {" + code + "return exported })(" + JSON.stringify(given).replaceAll("<", "\\\\u003c") + ")"`

export function pageCode(root) {
  const setup = build => {
    const inputs = {}
    build.onResolve({ filter: /\?page$/ }, ({ path, resolveDir }) => ({
      path: relative(root, resolve(resolveDir, path.slice(0, -"?page".length))),
      namespace: NAMESPACE,
    }))
    build.onLoad({ filter: /./, namespace: NAMESPACE }, async ({ path }) => {
      const { metafile, outputFiles } = await build.esbuild.build({
        absWorkingDir: root,
        entryPoints: [path],
        bundle: true,
        write: false,
        metafile: true,
        format: "iife",
        globalName: "exported",
        target: "es2022",
        charset: "utf8",
        logLevel: "silent",
      })
      Object.assign(inputs, metafile.inputs)
      return { contents: moduleText(outputFiles[0].text) }
    })
    // Whoever asks what the result was made of is told of these as well.
    build.onEnd(({ metafile }) => void (metafile && Object.assign(metafile.inputs, { ...inputs, ...metafile.inputs })))
  }
  return { name: "page-code", setup }
}
