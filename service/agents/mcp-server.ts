/*
 * Starts serving an agent over stdio as soon as it is loaded.
 */
import { serveStdio } from "./mcp/mcp-stdio.ts"

await serveStdio()
