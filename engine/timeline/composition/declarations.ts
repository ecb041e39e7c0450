/*
 * Keeps declarations in one map by id. `Composition` adds itself through `registry` in a layout
 * effect; `all` and `find` see only what is registered at that moment.
 */
import type { ComponentType } from "react"
import type { Declaration, Registry } from "./composition.tsx"

export type Declarations = {
  registry: Registry
  all(): Declaration[]
  find(id: string): Declaration
}

/** Collects the compositions that the root holds. */
export function createDeclarations(Picture: ComponentType<{ id: string }>): Declarations {
  const known = new Map<string, Declaration>()
  return {
    registry: {
      Picture,
      add(declaration) {
        const { id } = declaration
        if (known.has(id)) throw Error(`Two compositions have the id "${id}"`)
        known.set(id, declaration)
        // `Composition` adds itself again after each of its renders; unless this cleanup freed the
        // id first, that would throw as a duplicate.
        return () => void known.delete(id)
      },
    },
    all: () => [...known.values()],
    find(id) {
      const declaration = known.get(id)
      if (declaration) return declaration
      throw Error(`There is no composition with the id "${id}". Known are: ${[...known.keys()].join(", ") || "none"}`)
    },
  }
}
