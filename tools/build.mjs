// Builds what runs into dist/, whose folders mirror the rooms.
import { existsSync, readFileSync } from "node:fs"
import { join, relative } from "node:path"
import { buildPages } from "./build/build-pages.mjs"
import { buildTarget } from "./build/build-target.mjs"
import { nodeOptions, PROGRAMS, ROOT } from "./esbuild.mjs"

/** Rules that the pages load as plain modules, served at /shared/browser/. */
const PAGE_RULES = [
  "notes/note-time",
  "film/outro-choice",
  "board/range-themes",
  "work/environment-errors",
  "workbench/agent-setup",
  "work/work-status",
]

/** The live player's page, made ahead so that the first picture of a work doesn't wait for a bundler. */
function buildLivePlayer() {
  const outdir = "desktop/dist/live-player"
  const options = JSON.parse(readFileSync(join(ROOT, "service/live/player-build.json"), "utf8"))
  const files = built => {
    const styles = built.filter(file => file.endsWith(".css")).map(file => relative(outdir, file).replaceAll("\\", "/"))
    return { "live-player.json": `${JSON.stringify({ version: 1, styles })}\n` }
  }
  return buildTarget("live-player", { ...options, absWorkingDir: ROOT, outdir, logLevel: "error" }, { files })
}

const there = file => existsSync(join(ROOT, file))
await Promise.all([
  buildTarget("programs", nodeOptions(PROGRAMS.filter(there), "dist"), { inputs: ["tools/build/page-code.mjs"] }),
  buildLivePlayer(),
  buildPages(),
  buildTarget("page-rules", {
    absWorkingDir: ROOT,
    entryPoints: PAGE_RULES.map(name => `contracts/${name}.ts`).filter(there),
    entryNames: "[name]",
    outdir: "dist/shared/browser",
    bundle: true,
    format: "esm",
    target: "es2022",
    logLevel: "warning",
  }),
])
