import * as z from "zod"

export type JsonSchema = Record<string, any>

/** Describes what may be written, so a field with a default is not required. */
export function toJsonSchema(schema: z.ZodType): JsonSchema {
  return z.toJSONSchema(schema, { target: "draft-07", io: "input", unrepresentable: "any" })
}

/**
 * Services that enforce a schema on a model's output know only closed objects whose fields are all required (an optional
 * one is written as null), `anyOf` for a choice, and patterns without lookahead.
 */
export function strictOutput(schema: JsonSchema): JsonSchema {
  const { oneOf, anyOf = oneOf, items, pattern, properties, additionalProperties, required = [], ...rest } = schema
  if (anyOf) rest.anyOf = anyOf.map(strictOutput)
  if (items) rest.items = strictOutput(items)
  if (pattern) rest.pattern = pattern.replace(/^\^\(\?!.*?\$\)/, "^")
  if (!properties) return rest
  const isRecord = Object.keys(properties).length === 0 && additionalProperties !== false
  if (isRecord) return { ...rest, properties, additionalProperties }
  const fields = Object.entries<JsonSchema>(properties)
    .filter(([, field]) => !takesAnything(field))
    .map(([name, field]) => {
      const strict = strictOutput(field)
      return [name, required.includes(name) ? strict : { anyOf: [strict, { type: "null" }] }]
    })
  return {
    ...rest,
    properties: Object.fromEntries(fields),
    required: fields.map(([name]) => name),
    additionalProperties: false,
  }
}

function takesAnything(schema: JsonSchema): boolean {
  if (schema.type === "array") return takesAnything(schema.items)
  return !schema.type && !schema.anyOf && !schema.oneOf && !schema.enum
}

/** A copy without null fields: in a strict output, null is how a model leaves an optional field out. */
export function stripNulls<Value>(value: Value): Value {
  if (Array.isArray(value)) return value.map(stripNulls) as Value
  if (typeof value !== "object" || value === null) return value
  const kept = Object.entries(value).filter(([, field]) => field !== null)
  return Object.fromEntries(kept.map(([name, field]) => [name, stripNulls(field)])) as Value
}
