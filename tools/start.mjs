// npm start: sets up what is missing, builds, and opens the workbench.
import "./setup.mjs"

console.error("Starting Sorvane …")
process.argv.splice(2, 0, "start")
await import("./run.mjs")
