// Builds, then starts a maker's program: node tools/run.mjs <name> [arguments]
import "./build.mjs"

await import("../dist/tools/run.js")
