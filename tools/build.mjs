// Builds what runs into dist/, whose folders mirror the rooms.
import { existsSync } from "node:fs"
import { join } from "node:path"
import { buildTarget } from "./build-target.mjs"
import { nodeOptions, ROOT } from "./esbuild.mjs"

/** Modules that are started by their path; everything else is reached through them. */
const PROGRAMS = [
  "cli/sorvane.ts",
  "tools/run.ts",
  "service/production/task-worker.ts",
  "service/tasks/job-verification-worker.ts",
]

/** Rules that the pages load as plain modules, served at /shared/browser/. */
const PAGE_RULES = ["note-time", "outro-choice", "range-themes", "environment-errors", "agent-setup", "work-status"]

const there = file => existsSync(join(ROOT, file))
await Promise.all([
  buildTarget("programs", nodeOptions(PROGRAMS.filter(there), "dist")),
  buildTarget("page-rules", {
    absWorkingDir: ROOT,
    entryPoints: PAGE_RULES.map(name => `contracts/${name}.ts`).filter(there),
    outdir: "dist/shared/browser",
    bundle: true,
    format: "esm",
    target: "es2022",
    logLevel: "warning",
  }),
])
