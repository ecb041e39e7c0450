/*
 * Hands the command line's arguments to the check and waits for its end.
 */
import { verificationMain } from "./job-verification.ts"

await verificationMain(process.argv.slice(2))
