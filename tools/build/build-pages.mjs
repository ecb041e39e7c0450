// The workbench's pages, written flat into dist/web/. Scripts and blocks of markup are found by their base name
// anywhere below web/; a style sheet is the files of web/styles/<sheet>/ in the order of their names.
import { readdirSync, readFileSync } from "node:fs"
import { basename, extname, join, resolve } from "node:path"
import { ROOT } from "../esbuild.mjs"
import { buildTarget } from "./build-target.mjs"

const SERVED = JSON.parse(readFileSync(join(ROOT, "desktop/pages/workbench-files.json"), "utf8"))
/** They hold what the whole page shares: a second copy in another script would silently go its own way. */
const ONLY_IN_APP = [
  "web/page.ts",
  "web/session/session.ts",
  "web/settings/offers.ts",
  "web/common/toast.ts",
  "web/common/page-api.ts",
]
/** A page of the desktop window alone, and so not among the files that both doors serve. */
const FIRST_RUN = "first-run"

const nameOf = file => basename(file, extname(file))
const served = extension => SERVED.filter(name => name.endsWith(extension)).map(nameOf)

export function buildPages(root = ROOT) {
  const files = readdirSync(join(root, "web"), { recursive: true })
    .map(file => `web/${file.replaceAll("\\", "/")}`)
    .sort()
  const scripts = found([...served(".js"), FIRST_RUN], name => only(files, `${name}.ts`))
  const sheets = found(served(".css"), name => {
    const parts = files.filter(file => file.startsWith(`web/styles/${name}/`) && file.endsWith(".css"))
    return parts.length ? parts : undefined
  })
  const blocks = files.filter(file => file.endsWith(".html"))
  const firstRun = only(blocks, `${FIRST_RUN}.html`)
  const options = {
    absWorkingDir: root,
    entryPoints: [
      ...[...scripts].map(([name, file]) => ({ in: file, out: name })),
      ...[...sheets.keys()].map(name => ({ in: `sheet:${name}`, out: name })),
    ],
    outdir: "dist/web",
    bundle: true,
    format: "esm",
    target: "es2022",
    charset: "utf8",
    loader: { ".svg": "dataurl" },
    external: ["/fonts/*", "node:*"],
    plugins: [servedScripts(root, scripts), joinedSheets(root, sheets)],
    logLevel: "warning",
  }
  return buildTarget("pages", options, {
    inputs: [...blocks, ...[...sheets.values()].flat(), "tools/build/build-pages.mjs"],
    files: () => ({
      "index.html": pageMarkup(root, blocks, [...sheets.keys()]),
      ...(firstRun && { [basename(firstRun)]: readFileSync(join(root, firstRun), "utf8") }),
    }),
  })
}

const found = (names, find) => new Map(names.map(name => [name, find(name)]).filter(([, source]) => source))

function only(files, name) {
  const matches = files.filter(file => basename(file) === name)
  if (matches.length > 1) throw new Error(`Two files below web/ are named ${name}: ${matches.join(", ")}`)
  return matches[0]
}

/** An import of another served script stays an import, so that the page has each of them once. */
function servedScripts(root, scripts) {
  const names = new Map([...scripts].map(([name, file]) => [resolve(root, file), name]))
  const setup = build => {
    build.onResolve({ filter: /^\..*\.ts$/ }, ({ path, resolveDir, kind }) => {
      const name = kind !== "entry-point" && names.get(resolve(resolveDir, path))
      return name ? { path: `./${name}.js`, external: true } : undefined
    })
    build.onEnd(({ metafile }) => ({ errors: strayState(metafile?.outputs ?? {}) }))
  }
  return { name: "served-scripts", setup }
}

const strayState = outputs =>
  Object.entries(outputs)
    .filter(([file]) => basename(file) !== "app.js")
    .flatMap(([file, { inputs }]) =>
      ONLY_IN_APP.filter(state => state in inputs).map(state => ({
        text: `${basename(file)} is served by itself and may not import ${state}: hand it what it needs`,
      })),
    )

function joinedSheets(root, sheets) {
  const setup = build => {
    build.onResolve({ filter: /^sheet:/ }, ({ path }) => ({ path: path.slice("sheet:".length), namespace: "sheet" }))
    build.onLoad({ filter: /./, namespace: "sheet" }, ({ path }) => ({
      contents: sheets
        .get(path)
        .map(file => `@import "./${file}";`)
        .join("\n"),
      loader: "css",
      resolveDir: root,
    }))
  }
  return { name: "joined-sheets", setup }
}

function pageMarkup(root, blocks, sheets) {
  const block = name => {
    const file = only(blocks, `${name}.html`)
    if (!file) throw new Error(`No block ${name}.html below web/`)
    return readFileSync(join(root, file), "utf8").replace(/<!-- include ([\w-]+) -->/g, (_, inner) => block(inner))
  }
  const links = sheets.map(name => `<link rel="stylesheet" href="/${name}.css">`)
  return block("workbench").replace("<!-- sheets -->", links.join("\n"))
}
