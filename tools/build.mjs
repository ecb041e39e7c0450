// Builds what runs into dist/, whose folders mirror the rooms.
import { existsSync } from "node:fs"
import { join } from "node:path"
import { buildNode, ROOT } from "./esbuild.mjs"

/** Modules that are started by their path; everything else is reached through them. */
const PROGRAMS = [
  "cli/sorvane.ts",
  "tools/run.ts",
  "service/tasks/task-worker.ts",
  "service/tasks/job-verification-worker.ts",
]

await buildNode(PROGRAMS.filter(file => existsSync(join(ROOT, file))), "dist")
