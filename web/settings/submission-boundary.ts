// Says, before a video is started, where its content will go. Computed from the form alone, without a request.
import { type BoundarySettings, boundaryStages, type StageRule } from "../../contracts/work/submission-boundary.ts"
import { byId, element, showText, whileDisabled } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page } from "../page.ts"
import { openedWork } from "../session/session.ts"
import { joinSentences, t } from "../text/i18n.ts"
import { channelAllows } from "../views.ts"
import { offers } from "./offers.ts"
import { readSettings } from "./production-form.ts"

export type BoundaryStage = Omit<StageRule, "stage" | "kind" | "tool"> & { id: StageRule["stage"]; label: string }

const LABELS: Record<string, string> = {
  "authoring import": "app.workDraftImported",
  "authoring agent": "app.workDraftAgent",
  "authoring compatible": "app.workDraftCompatible",
  "speech off": "app.workVoiceOff",
  "speech local": "app.workVoice",
  "speech service": "app.workVoiceLines",
  "speech custom": "app.workVoiceCustom",
  "rendering local": "app.workRendering",
  "assets local": "app.workAssets",
}
/**
 * Keyed by the `code` of the error that `boundaryStages` throws.
 */
const FAILURES: Record<string, string> = {
  authoring: "app.workDraftUnknown",
  speech: "app.workVoiceUnknown",
  address: "app.workServiceUrlRequired",
}
const SENT = {
  extractedText: "app.workExtractedInstructions",
  storyboard: "app.workNarrationOnly",
  none: "app.workNothingSent",
}

/**
 * Takes settings in which the service address is already filled in, since a preset is not looked
 * up here; `createBoundary` does that first.
 */
export function boundaryFromResolvedSettings(settings: BoundarySettings): { stages: BoundaryStage[]; summary: string } {
  const rules = rulesOf(settings)
  const stages = rules.map(({ stage, kind, tool, ...facts }) => ({
    id: stage,
    label: t(LABELS[`${stage} ${kind}`], { tool }),
    ...facts,
  }))
  return { stages, summary: summaryOf(rules) }
}

function rulesOf(settings: BoundarySettings): StageRule[] {
  try {
    return boundaryStages(settings)
  } catch (error) {
    // An error with an unknown code goes on unchanged, so that its own message is the one shown.
    const key = FAILURES[(error as { code: string }).code]
    throw key ? new Error(t(key)) : error
  }
}

function summaryOf(rules: StageRule[]): string {
  // Takes the second rule for speech, so the order in which `boundaryStages` returns its rules
  // matters here.
  const [, speech] = rules
  const custom = speech.kind === "custom" && t("app.workCustomVoicePrivacy")
  // A stage without a recipient sends nothing and gets no part in the sentence.
  const sent = rules
    .filter(({ recipient }) => recipient)
    .map(({ stage, recipient, needsLogin, tool }) =>
      t("app.workBoundarySend", {
        content: t(stage === "authoring" ? "app.workExtractedText" : "app.workNarrationLines"),
        recipient,
        login: needsLogin ? t("app.workBoundaryLogin", { tool }) : "",
      }),
    )
  // With no recipient at all the summary says that the work stays local; a custom voice command
  // gets its own wording and its privacy note, because what that program does isn't known here.
  if (!sent.length) return joinSentences(t(custom ? "app.workImportedLocalSummary" : "app.workLocalSummary"), custom)
  const sentence = t("app.workBoundarySentence", { parts: sent.join(t("app.settingsReasonSeparator")) })
  // With speech in the cloud only rendering and assets are called local; otherwise the voice is
  // named with them.
  const rest = t(speech.runsOn === "cloud" ? "app.workRenderAssetsLocal" : "app.workVoiceRenderLocal")
  return joinSentences(sentence, rest, custom)
}

function createBoundary() {
  // Until `applyTemplate` has set the base there is nothing to lay the form over; the error ends
  // up as the text of the summary.
  if (!offers.createBase) throw new Error(t("app.workBoundaryNotReady"))
  const settings = readSettings(byId("createSettings"), offers.createBase)
  // The provider's default depends on `preset`, which must therefore be taken out first. Settings
  // with only a preset give "openai-compatible" and that preset's address; settings without `llm`
  // give "codex-cli" and no address.
  const { preset, provider = preset ? "openai-compatible" : "codex-cli", baseUrl } = settings.llm ?? {}
  const llm = { provider, baseUrl: baseUrl ?? offers.llmPresets.find(({ id }) => id === preset)?.baseUrl }
  const { stages, summary } = boundaryFromResolvedSettings({ ...settings, llm })
  if (!channelAllows("agentCli") || (settings.review ?? "off") === "off") return { stages, summary }
  // A review by the agent makes the claim that all is local untrue, so that sentence is swapped
  // for a narrower one. A summary without it passes through `replace` unchanged and only gains the
  // review note.
  const reviewed = summary.replace(t("app.workLocalSummary"), t("app.workImportedVoiceLocal"))
  return { stages, summary: joinSentences(reviewed, t("app.workAgentReviewPrivacy")) }
}

export function renderSubmissionBoundary(): void {
  try {
    const { stages, summary } = createBoundary()
    showText(byId("privacySummary"), summary)
    byId("privacyStages").replaceChildren(...stages.map(stageItem))
  } catch (error) {
    showText(byId("privacySummary"), t("app.workBoundaryUnknown", { error: (error as Error).message }))
    // The list is emptied as well, or the stages of the previous settings would stand under a
    // message that the boundary is unknown.
    byId("privacyStages").replaceChildren()
  }
}

function stageItem({ label, runsOn, recipient, dataSent }: BoundaryStage): HTMLElement {
  const location = t(runsOn === "local" ? "app.workLocalLocation" : "app.workCloudLocation")
  // Stages without a recipient simply have one part fewer.
  const item = element("li", "", [label, location, recipient, t(SENT[dataSent])].filter(Boolean).join(" · "))
  item.dataset.runsOn = runsOn
  return item
}

/** Once the page has its state. */
export function installSubmissionBoundary(): void {
  const form = byId("createSettings")
  for (const type of ["input", "change"]) form.addEventListener(type, renderSubmissionBoundary)
  // Values and options replaced by script fire no `input` or `change` event, so changes to the
  // elements themselves are watched too.
  const observer = new MutationObserver(renderSubmissionBoundary)
  for (const watched of [form, byId("createLlmPrivacy")]) observer.observe(watched, { childList: true, subtree: true })
  window.addEventListener("pagehide", () => observer.disconnect(), { once: true })
  renderSubmissionBoundary()

  const { settings, lifecycle } = page.state ?? {}
  bindSwitch("telemetryEnabled", settings?.telemetry?.enabled, saveTelemetry)
  // Without lifecycle facts in the state there is nothing to switch, and the control is hidden.
  byId("crashReportControl").hidden = !lifecycle
  bindSwitch("privacyCrashEnabled", lifecycle?.crashReportEnabled, crashReportEnabled =>
    jsonPost("/api/settings", { crashReportEnabled }),
  )
}

function bindSwitch(id: string, isOn: boolean | undefined, save: (enabled: boolean) => Promise<unknown>): void {
  const box = byId<HTMLInputElement>(id)
  box.checked = isOn === true
  box.addEventListener("change", () =>
    whileDisabled(box, () => save(box.checked)).catch(error => {
      // The browser has already flipped the box when `change` fires, so flipping it again restores
      // the earlier choice. Setting it by script fires no event and starts no second save.
      box.checked = !box.checked
      toast(error.message)
    }),
  )
}

async function saveTelemetry(enabled: boolean): Promise<void> {
  const settings = await jsonPost("/api/settings", { telemetry: { enabled } })
  if (page.state) page.state.settings = settings
  // The base of the create form and the open work's settings are records of their own and would
  // otherwise keep the old choice. Either may be missing.
  for (const record of [offers.createBase, openedWork()?.activeSettings]) if (record) record.telemetry = { enabled }
  byId("telemetryStatus").textContent = t(enabled ? "app.workTelemetryEnabled" : "app.workTelemetryDisabled")
}
