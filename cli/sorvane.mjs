#!/usr/bin/env node
// The installed command. In a source checkout the programs are built at the first call.
import { existsSync } from "node:fs"

const program = new URL("../dist/cli/sorvane.js", import.meta.url)
if (!existsSync(program)) await import("../tools/build.mjs")
process.exitCode = await (await import(program)).main(process.argv.slice(2))
