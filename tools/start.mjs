// npm start: sets up what is missing, builds, and begins.
import "./setup.mjs"

process.argv.splice(2, 0, "example-film")
await import("./run.mjs")
