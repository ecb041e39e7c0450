/*
 * Hands the command line to launch, without its first two entries.
 */
import { launch } from "./launch.ts"

await launch(process.argv.slice(2))
