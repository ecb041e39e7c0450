// A schema as services take it that hold their model to it: they refuse one with a word that they don't know.
import { isRecord } from "../../../contracts/values.ts"

const KNOWN = new Set(
  `type properties required additionalProperties items enum const anyOf $ref $defs definitions title description pattern
  format minimum maximum exclusiveMinimum exclusiveMaximum multipleOf minItems maxItems`.split(/\s+/),
)
/** Their members are names of the author's choice. */
const TABLES = new Set(["properties", "$defs", "definitions"])

export function strictSchema(schema: unknown): unknown {
  if (Array.isArray(schema)) return schema.map(strictSchema)
  if (!isRecord(schema)) return schema
  const known = Object.entries(schema).filter(([word]) => KNOWN.has(word))
  const strict = known.map(([word, value]) => [word, TABLES.has(word) ? strictEach(value) : strictSchema(value)])
  const description = [schema.description, lengthOf(schema)].filter(Boolean).join("；")
  return { ...Object.fromEntries(strict), ...(description && { description }) }
}

const strictEach = (table: unknown) =>
  isRecord(table)
    ? Object.fromEntries(Object.entries(table).map(([name, value]) => [name, strictSchema(value)]))
    : table

/** The model is told what the service can't enforce; the answer is checked afterwards. */
function lengthOf({ minLength, maxLength }: Record<string, unknown>): string {
  const limits = [minLength && `至少 ${minLength} 个字符`, maxLength && `最多 ${maxLength} 个字符`]
  return limits.filter(Boolean).join("，")
}
