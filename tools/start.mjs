// npm start: sets up what is missing, builds, and opens the workbench.
import "./setup.mjs"

process.argv.splice(2, 0, "start")
await import("./run.mjs")
