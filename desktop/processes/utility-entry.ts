// The start of a utility process: [first module or "-", target, ...the target's arguments].
import { pathToFileURL } from "node:url"

const [first, target, ...args] = process.argv.slice(2)
if (!target) throw new Error("utility-entry requires a worker file")
process.argv = [process.argv[0], target, ...args]
if (first !== "-") await import(pathToFileURL(first).href)
await import(pathToFileURL(target).href)
