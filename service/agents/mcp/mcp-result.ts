export type ToolResult = { content: [{ type: "text"; text: string }]; isError?: true }

/** Without indentation: an agent pays for every blank. */
export function result(body: unknown, isError = false): ToolResult {
  return { content: [{ type: "text", text: JSON.stringify(body ?? null) }], ...(isError && { isError }) }
}
