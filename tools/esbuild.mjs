// How every service-side module is bundled: rooms keep their place below the output folder, packages stay outside.
import { readdirSync } from "node:fs"
import { dirname, join, relative } from "node:path"
import { fileURLToPath } from "node:url"
import { pageCode } from "./build/page-code.mjs"

export const ROOT = dirname(dirname(fileURLToPath(import.meta.url)))

/** Modules that are started by their path; everything else is reached through them. */
export const PROGRAMS = [
  "cli/sorvane.ts",
  "cli/background-workbench.ts",
  "tools/run.ts",
  "service/agents/mcp-server.ts",
  "service/production/task-worker.ts",
  "service/tasks/job-verification-worker.ts",
  "desktop/main.ts",
  "desktop/processes/utility-entry.ts",
  "desktop/processes/worker-runtime.ts",
  "desktop/shell/system/parent-port.ts",
]

/** Every source file below the rooms whose path passes the test, relative to the root. */
export function sources(test) {
  const found = []
  const walk = folder => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) {
        if (!entry.name.startsWith(".") && entry.name !== "node_modules" && entry.name !== "dist") walk(path)
      } else if (test(relative(ROOT, path))) found.push(relative(ROOT, path))
    }
  }
  walk(ROOT)
  return found.sort()
}

export async function buildNode(entryPoints, outdir, options = {}) {
  return (await import("esbuild")).build({ ...nodeOptions(entryPoints, outdir), ...options })
}

export function nodeOptions(entryPoints, outdir) {
  return {
    absWorkingDir: ROOT,
    entryPoints,
    outdir,
    outbase: ".",
    chunkNames: "chunks/[name]-[hash]",
    bundle: true,
    splitting: true,
    format: "esm",
    platform: "node",
    target: "node20",
    packages: "external",
    alias: {
      // But for this one: every task process starts with it, and from its hundred files that takes a tenth of a second.
      zod: "./node_modules/zod/index.js",
      "zod/v4": "./node_modules/zod/v4",
      // No installed package: a film's kit imports it, and tests and scores import kits.
      "@quenlomir/scene": "./packages/scene/index.ts",
    },
    loader: { ".woff2": "empty" },
    plugins: [pageCode(ROOT)],
    jsx: "automatic",
    sourcemap: "linked",
    logLevel: "warning",
  }
}
