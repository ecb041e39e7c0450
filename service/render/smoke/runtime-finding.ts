// Turns what a running scene reported into a finding that names the line of its source.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { sceneErrorInWords } from "../../../contracts/code/scene-errors.ts"
import { isPathInside } from "../../base/disk/mcp-paths.ts"
import { GENERATED } from "../../scenes/compile/scene-plugin.ts"
import type { BrowserLog } from "../renderer/electron-renderer.ts"
import { type SourceMap, type SourcePosition, sceneCodeOriginalPosition } from "./source-position.ts"

/**
 * Lines and columns count from 1, as stack texts write them; placesIn raises the counts of logged
 * stack traces to match.
 */
type Position = { line: number; column: number }

/**
 * The three source fields are filled together or are null together. The compiled position is kept
 * beside them, so that a stored finding can be mapped again later.
 */
export type RuntimeFinding = {
  code: "CODE_RUNTIME_ERROR"
  runtimeCode: string
  sceneId: string
  module: string | null
  message: string
  /** The place in the scene's source. */
  file: string | null
  line: number | null
  column: number | null
  compiledPosition?: Position
}

export type CheckedCode = { sceneId: string; module: string | null; src?: unknown; publicDir: string }

/**
 * Takes whatever was thrown, and also an earlier finding read back from the cache. In that case
 * its runtimeCode wins over the general code, and its compiledPosition is looked up in the present
 * map.
 */
export async function runtimeFinding(
  error: unknown,
  { sceneId, module, src, publicDir }: CheckedCode,
  logs: readonly BrowserLog[] = [],
): Promise<RuntimeFinding> {
  const details = (typeof error === "object" && error !== null ? error : {}) as Record<string, any>
  let compiled: Position | undefined = details.compiledPosition
  let source: SourcePosition | null = null
  // A src that climbs out of publicDir gets no map and so no source place; the finding itself is
  // still made.
  const file = typeof src === "string" ? join(publicDir, ...src.split("/")) : null
  if (file && isPathInside(publicDir, file)) {
    const map = await readFile(`${file}.map`, "utf8")
      .then(JSON.parse)
      .catch(() => null)
    source = compiled ? authorsPlace(map, compiled) : null
    // The first place that maps to the author's own lines wins, with places from texts before
    // those from logged traces. If the top frame lies in generated code and the second in the
    // scene, the second is named. If none maps, compiled stays at the last matching place.
    for (const { address, ...position } of placesIn(details.stack, logs)) {
      if (source) break
      // The slash keeps whole path segments apart: for a src of scenes/a.js, an address ending in
      // myscenes/a.js does not count.
      if (!pathOf(address).endsWith(`/${src}`)) continue
      compiled = position
      source = authorsPlace(map, position)
    }
  }
  return {
    code: "CODE_RUNTIME_ERROR",
    runtimeCode: String(details.runtimeCode ?? details.code ?? "CODE_SCENE_RENDER_ERROR"),
    sceneId,
    module,
    message: sceneErrorInWords(String(details.message ?? error)),
    ...(source ?? { file: null, line: null, column: null }),
    ...(compiled && { compiledPosition: compiled }),
  }
}

/** What the compiler put into the bundle is nobody's line to mend. */
function authorsPlace(map: SourceMap, { line, column }: Position): SourcePosition | null {
  const place = sceneCodeOriginalPosition(map, line, column)
  return place && !GENERATED.test(place.file) ? place : null
}

type Place = Position & { address: string }

function placesIn(stack: unknown, logs: readonly BrowserLog[]): Place[] {
  const errors = logs.filter(({ type }) => type === "error")
  const texts = [typeof stack === "string" ? stack : "", ...errors.map(({ text }) => text ?? "")]
  const written = texts.flatMap(text =>
    [...text.matchAll(/((?:https?|file):\/\/[^\s()]+?):(\d+):(\d+)(?!\d)/g)].map(([, address, line, column]) => ({
      address,
      line: Number(line),
      column: Number(column),
    })),
  )
  // The browser's protocol counts from 0, so 11 and 6 become 12 and 7. Entries without whole
  // numbers are dropped.
  const traced = errors
    .flatMap(({ stackTrace }) => stackTrace ?? [])
    .filter(({ lineNumber, columnNumber }) => Number.isInteger(lineNumber) && Number.isInteger(columnNumber))
    .map(({ url, lineNumber, columnNumber }) => ({ address: url, line: lineNumber + 1, column: columnNumber + 1 }))
  return [...written, ...traced]
}

/**
 * An address that cannot be parsed or decoded gives an empty path, which matches no src, so one
 * odd stack frame cannot spoil the finding.
 */
function pathOf(address: string): string {
  try {
    return decodeURIComponent(new URL(address).pathname)
  } catch {
    return ""
  }
}
