// The parser is slow to load, and few documents are pages: it is loaded when the first one comes.
import { createRequire } from "node:module"
import type { CheerioAPI } from "cheerio"
import { refusal } from "../../contracts/failure.ts"

const MAX_DEPTH = 1000

const require = createRequire(import.meta.url)

export function parseHtml(html: string): CheerioAPI {
  refuseDeepNesting(html)
  const { load }: typeof import("cheerio") = require("cheerio")
  return load(html)
}

/** Parsing takes the square of the depth: a small page of unclosed elements would stop the workbench for minutes. */
function refuseDeepNesting(html: string): void {
  // The page parser's own copy: it is loaded already, and can be had without waiting.
  const { parse, defaultTreeAdapter }: typeof import("parse5") = createRequire(require.resolve("cheerio"))("parse5")
  let depth = 0
  const onItemPush = () => {
    if (++depth > MAX_DEPTH) throw refusal("DOCUMENT_NESTED_TOO_DEEP", { canRepair: false })
  }
  parse(html, { treeAdapter: { ...defaultTreeAdapter, onItemPush, onItemPop: () => void depth-- } })
}
