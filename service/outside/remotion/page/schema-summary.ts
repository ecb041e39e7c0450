/*
 * Reduces a schema object to a small tree of types, descriptions, fields and values. The inner
 * function reads one level from whichever definition object it finds, then calls itself through
 * below, which adds the current schema to the list of ancestors that ends the recursion.
 */
import type { Props } from "./host.ts"

export type SchemaSummary = {
  type: string
  description?: string
  inner?: SchemaSummary | null
  fields?: ({ name: string } & Partial<SchemaSummary>)[]
  element?: SchemaSummary | null
  values?: unknown[]
}

/** What a composition's schema says of its props, from either layout in which the schema library keeps it. */
export function schemaSummary(root: unknown): SchemaSummary | null {
  function summary(schema: Props | null | undefined, above: unknown[]): SchemaSummary | null {
    // The list holds ancestors only, so a schema used by two fields is described twice, while one
    // that contains itself ends in null. Seven levels are described and the eighth is null.
    if (typeof schema !== "object" || !schema || above.length > 6 || above.includes(schema)) return null
    const below = (inner: Props) => summary(inner, [...above, schema])
    const definition: Props = schema._zod?.def ?? schema._def ?? schema.def ?? {}
    // The first string wins: "ZodArray" becomes "array" below, even where definition.type is the
    // element's schema instead of a name.
    const name = [definition.typeName, definition.type].find(value => typeof value === "string") ?? "unknown"
    const type = name.replace(/^Zod/, "").toLowerCase()
    const description = schema.description ?? definition.description
    const inner = definition.innerType ?? definition.schema ?? definition.in
    const shape = typeof definition.shape === "function" ? definition.shape() : definition.shape
    const element = definition.element ?? (type === "array" && typeof definition.type === "object" && definition.type)
    const allowed = definition.values ?? definition.entries ?? (type === "literal" && [definition.value])
    const fields = shape && Object.entries<Props>(shape).slice(0, 100)
    // A field whose own summary is null still appears, with just its name. Bigints become text
    // because JSON cannot hold them.
    return {
      type,
      ...(typeof description === "string" && { description: description.slice(0, 500) }),
      ...(inner && { inner: below(inner) }),
      ...(fields && { fields: fields.map(([name, field]: [string, Props]) => ({ name, ...below(field) })) }),
      ...(element && { element: below(element) }),
      ...(allowed && { values: Object.values(allowed).map(value => (typeof value === "bigint" ? `${value}` : value)) }),
    }
  }
  return summary(root as Props, [])
}
