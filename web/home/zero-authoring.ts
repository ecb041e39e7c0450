// The road without a model: the user's sentence in a copy of the large-text template.
import { OWN_TEXT_RATIOS } from "../../contracts/workbench/samples.ts"
import { t } from "../text/i18n.ts"

export { OWN_TEXT_RATIOS }
export const OWN_TEXT_TEMPLATE = "T01"

export type OwnText = { text: string; aspectRatio?: string }

export function ownTextCopy({ text, aspectRatio }: OwnText) {
  const body = { text, aspectRatio: OWN_TEXT_RATIOS.find(ratio => ratio === aspectRatio) ?? "16:9" }
  return { url: `/api/samples/${OWN_TEXT_TEMPLATE}/copy`, body }
}

/** Empty in an edition that can connect no account. */
export function connectAiNote({ agentCli, apiKey }: { agentCli?: boolean; apiKey?: boolean } = {}): string {
  if (agentCli) return t("status.connectAiAgentNote")
  return apiKey ? t("status.connectAiApiNote") : ""
}
