// The only addresses that a page can have opened as the documentation of a chat service.
import { llmPresets } from "../../service/workspace/settings/llm-settings.ts"

function plainHttps(value: unknown): string | undefined {
  if (typeof value !== "string" || !URL.canParse(value)) return undefined
  const { protocol, username, password, port, href } = new URL(value)
  return protocol === "https:" && !username && !password && !port ? href : undefined
}

export function allowedPresetDocumentationUrl(value: unknown): string | undefined {
  const address = plainHttps(value)
  return address && llmPresets.some(({ docsUrl }) => plainHttps(docsUrl) === address) ? address : undefined
}

export const presetDocumentationUrl = (presetId: unknown) =>
  allowedPresetDocumentationUrl(llmPresets.find(({ id }) => id === presetId)?.docsUrl)
