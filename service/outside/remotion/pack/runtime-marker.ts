import { parseTsx, type TsxNode, walkTsx } from "../../../scenes/code/tsx-tree.ts"

const OWN_MARKER = "__quenlomirProjectMarker"

/**
 * A copy of the framework leaves its version on the page to notice a second one. That place is the engine's, so the
 * project's copy gets one of its own.
 */
export function withOwnMarker(source: string): string {
  const pieces = [`const ${OWN_MARKER} = {};`]
  let done = 0
  walkTsx(parseTsx(source, "js").program, node => {
    if (!isMarker(node)) return
    pieces.push(source.slice(done, node.start), `${OWN_MARKER}.version`)
    done = node.end
  })
  return pieces.join("") + source.slice(done)
}

function isMarker({ type, object, property, computed }: TsxNode): boolean {
  if (type !== "MemberExpression" || !["globalThis", "window"].includes(object.name)) return false
  return (computed ? property.value : property.name) === "remotion_imported"
}
