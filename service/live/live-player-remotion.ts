// Outside projects play in a frame whose origin is the text "null", on which no address can be built. Our own engine
// never tries; the two entries of the framework's package do, where a bundle holds them.
import { readFile } from "node:fs/promises"
import type { Plugin } from "esbuild"

const FRAMEWORK_ENTRY = /[\\/]remotion[\\/]dist[\\/]esm[\\/](index|no-react)\.mjs$/
const ON_ORIGIN = /(\bnew\s+URL\(\s*[A-Za-z_$][\w$]*\s*,\s*)window\.(?:location\.)?origin(\s*\))/g

export function remotionPreviewSource(path: string, source: string): string {
  return FRAMEWORK_ENTRY.test(path) ? source.replace(ON_ORIGIN, "$1window.location.href$2") : source
}

export function remotionPreviewUrlBasePlugin(): Plugin {
  return {
    name: "remotion-preview-url-base",
    setup(build) {
      build.onLoad({ filter: FRAMEWORK_ENTRY }, async ({ path }) => ({
        contents: remotionPreviewSource(path, await readFile(path, "utf8")),
        loader: "js",
      }))
    },
  }
}
