// Who writes the storyboards: a signed-in agent tool, or a chat service from a preset. No key is ever entered here.
import { mountConnectAi } from "../agents/connect-ai.ts"
import { desktopBridge } from "../common/desktop-bridge.ts"
import { byId, element, whileDisabled } from "../common/elements.ts"
import { api, apiFetch, jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { page, tell } from "../page.ts"
import { catalogText } from "../text/catalog-text.ts"
import { joinSentences, t } from "../text/i18n.ts"
import { openOtherWay, readProviders, saveDraftProvider } from "./draft-account.ts"
import { type LlmPreset, presetName } from "./llm-preset.ts"
import { offers } from "./offers.ts"
import { applyTemplate } from "./production-template.ts"

export { providerName } from "../agents/connect-ai.ts"

/**
 * Keeps the account list and the chat-service form of the settings in step with what is saved.
 * loadLlmSettings fetches the presets and the provider report side by side, stores them in
 * `offers`, and the render functions draw from there and from page.state. Typing in the panel sets
 * isEdited, which stops later renders from overwriting the form. savePreset posts the preset with
 * its overrides, replaces the page's settings and loads everything again. Choosing an account
 * takes a separate path through the picker and saveDraftProvider.
 */
export const agentProviderNames: ReadonlySet<string> = new Set(["codex-cli", "claude-cli", "gemini-cli"])
export const providerLabels: Record<string, string> = {
  "codex-cli": "Codex CLI",
  "claude-cli": "Claude Code CLI",
  "gemini-cli": "Gemini CLI",
  "openai-compatible": t("app.workOpenAiCompatible"),
}
/**
 * The values are text keys, translated at use. A format that is not in the map shows as an empty
 * choice in the form and as unspecified in the description.
 */
const OUTPUT_NAMES = new Map<unknown, string>([
  ["json_schema", "app.workStrictSchema"],
  ["json_object", "app.workCompatibleObject"],
])
/**
 * The left side is the name in the llm settings, the right side the id of the input that overrides
 * it.
 */
const OVERRIDES = { baseUrl: "llmBaseUrl", model: "llmModel", structuredOutput: "llmStructuredOutput" }

/** The form holds a choice that is not saved yet, which a slow answer must leave alone. */
let isEdited = false

const field = (id: string) => byId<HTMLInputElement>(id)
/**
 * Undefined until the presets have loaded, or when the chooser's value matches none of them;
 * callers have to allow for that.
 */
export const selectedLlmPreset = () => offers.llmPresets.find(({ id }) => id === field("llmPreset").value)

export function installDraftingSettings(): void {
  const button = byId<HTMLButtonElement>("saveLlmSettings")
  button.addEventListener("click", () => whileDisabled(button, savePreset).catch(error => toast(error.message)))
  // Input events bubble, so one listener on the panel covers the controls inside it. Values set by
  // script fire no such event, so rendering does not count as an edit.
  byId("llmSettingsPanel").addEventListener("input", () => {
    isEdited = true
  })
  byId("llmPreset").addEventListener("change", () => {
    // The overrides were typed for the preset before. Left in place, its address or model would be
    // sent along with the new one.
    for (const id of Object.values(OVERRIDES)) field(id).value = ""
    updateLlmPresetDescription()
  })
  byId("llmPresetDocs").addEventListener("click", event => {
    // In a plain browser the link works as usual. On the desktop its navigation is stopped and the
    // preset's id is posted instead.
    if (!desktopBridge()) return
    event.preventDefault()
    jsonPost("/api/llm-presets/docs", { presetId: selectedLlmPreset()?.id }).catch(error => toast(error.message))
  })
}

export async function loadLlmSettings(): Promise<void> {
  // allSettled lets either half fail on its own: accounts still show when the presets cannot be
  // read, and the other way round.
  const [presets, providers] = await Promise.allSettled([
    // Not held back by the tools, which may take seconds to answer: the boundary needs the presets' addresses.
    api<LlmPreset[]>("/api/llm-presets").then(list => {
      offers.llmPresets = list
      renderLlmSettings()
    }),
    readProviders(),
  ])
  // A failed read leaves the earlier report in place. The renders below take the report from
  // `offers`, so it is stored first.
  if (providers.status === "fulfilled") offers.llmProviderReport = providers.value
  renderAgentProviders()
  renderLlmSettings()
  tell("accounts")
  // The error is written after the renders because renderLlmSettings fills the same description
  // element and would replace the message.
  if (presets.status === "rejected") {
    field("saveLlmSettings").disabled = true
    byId("llmPresetDescription").textContent = t("app.workPresetsUnavailable", { error: presets.reason.message })
  }
  if (providers.status === "rejected") {
    const text = t("app.workProvidersUnavailable", { error: providers.reason.message })
    byId("agentProviderList").prepend(element("p", "notice", text))
  }
}

export function renderAgentProviders(): void {
  const report = offers.llmProviderReport
  // The picker is mounted once and kept in `offers`. Later calls hand it the new report, and `??=`
  // skips the mounting.
  if (offers.accountPicker && report) offers.accountPicker.setReport(report)
  offers.accountPicker ??= mountConnectAi(byId("agentProviderList"), {
    context: "settings",
    apiFetch,
    capabilities: page.state?.capabilities,
    report,
    // A getter, so that each read gives the provider saved at that moment and not the one at
    // mounting.
    get selected() {
      return page.state?.settings?.llm?.provider
    },
    loadReport: readProviders,
    onSelect: provider => saveDraftProvider(provider).then(() => tell("accounts")),
    onChange({ report }) {
      if (report) offers.llmProviderReport = report
      tell("accounts")
    },
    onOtherWay: openOtherWay,
  })
}

export function renderLlmSettings(): void {
  const {
    provider = "",
    preset,
    baseUrl,
    model,
    structuredOutput,
  } = page.state?.settings?.llm ?? { provider: "codex-cli" }
  const saved = offers.llmPresets.find(({ id }) => id === preset)
  const chooser = byId<HTMLSelectElement>("llmPreset")
  // An edited form keeps its chooser, unless that has no options yet: then there is no choice to
  // lose and the list has to be built. When no preset matches the saved id, no option is marked
  // and the browser shows the first.
  if (!isEdited || !chooser.length) {
    chooser.replaceChildren(
      ...offers.llmPresets.map(each => new Option(presetName(each), each.id, false, each === saved)),
    )
  }
  if (!isEdited) {
    field("llmBaseUrl").value = baseUrl ?? ""
    field("llmModel").value = model ?? ""
    field("llmStructuredOutput").value = OUTPUT_NAMES.has(structuredOutput) ? String(structuredOutput) : ""
  }
  // Names the tool for the privacy line. With a saved provider outside the three CLI tools, the
  // report's current one is taken, and "codex-cli" when that is missing or empty.
  const tool = agentProviderNames.has(provider) ? provider : offers.llmProviderReport?.current || "codex-cli"
  // A saved preset is enough to get the cloud wording, whatever the provider. For example,
  // "claude-cli" without a preset gives the agent wording with "Claude Code CLI".
  const recipient =
    provider === "openai-compatible" || preset
      ? t("app.workCloudPrivacy", { recipient: saved ? ` ${presetName(saved)}` : t("app.workSelectedCloud") })
      : t("app.workAgentPrivacy", { provider: providerLabels[tool] ?? tool })
  byId("createLlmPrivacy").textContent = joinSentences(recipient, t("app.workLocalProduction"))
  updateLlmPresetDescription()
}

export function updateLlmPresetDescription(): void {
  const preset = selectedLlmPreset()
  const link = byId<HTMLAnchorElement>("llmPresetDocs")
  // canParse guards the constructor, which throws on a malformed or relative address.
  const docs = preset?.docsUrl && URL.canParse(preset.docsUrl) ? new URL(preset.docsUrl) : undefined
  // The link shows for https addresses. Without a parsed address the protocol is undefined, which
  // hides it too.
  link.hidden = docs?.protocol !== "https:"
  if (docs) link.href = docs.href
  else link.removeAttribute("href")
  byId("llmPresetDescription").textContent = preset ? describe(preset) : t("app.workNoPreset")
  byId("llmKeyNote").textContent = t("app.settingsPresetKeyNote", { name: preset?.keyEnv ?? "PXN_LLM_API_KEY" })
  if (!preset) return
  // An empty override thus shows the preset's own value as a hint, without becoming input that
  // would be saved.
  field("llmBaseUrl").placeholder = preset.baseUrl || t("app.workUrlPlaceholder")
  field("llmModel").placeholder = preset.model || t("app.workModelPlaceholder")
}

/**
 * Warnings that do not apply are passed as empty strings. The live warning needs an explicit
 * false, so a preset that says nothing about it gets none. A place other than "cloud" is shown as
 * it was given.
 */
function describe({ id, runsOn, model, structuredOutput, unverified, liveVerified, notes }: LlmPreset): string {
  const translated = catalogText("preset", id, "notes", notes).replaceAll("response_format", t("app.workOutputFormat"))
  return t("app.workPresetDescription", {
    location: runsOn === "cloud" ? t("app.workCloudRuns") : runsOn || t("app.workRunLocationUnknown"),
    model: model || t("app.workEnterYourself"),
    output: t(OUTPUT_NAMES.get(structuredOutput) ?? "app.workUnspecified"),
    formatWarning: id === "minimax" && unverified ? t("app.workMinimaxWarning") : "",
    liveWarning: liveVerified === false ? t("app.workApiUnverified") : "",
    notes: notes ? t("app.workPresetNotes", { notes: translated }) : "",
  })
}

/**
 * Blank overrides are left out of the record. An address of two spaces and a model " m1 " give
 * just the provider, the preset and model "m1".
 */
function presetRecord() {
  const given = Object.entries(OVERRIDES).map(([key, id]) => [key, field(id).value.trim()])
  const overrides = Object.fromEntries(given.filter(([, value]) => value))
  return { provider: "openai-compatible", preset: selectedLlmPreset()?.id, ...overrides }
}

async function savePreset(): Promise<void> {
  const llm = presetRecord()
  if (!llm.preset) throw new Error(t("app.workSelectCloudPreset"))
  const settings = await jsonPost("/api/settings", { llm })
  if (page.state) page.state.settings = settings
  // Compares the form as it is now with what was sent. Typing during the request keeps isEdited
  // true, so the reload below leaves that text alone. Comparing strings works because both records
  // are built in the same key order.
  isEdited = JSON.stringify(presetRecord()) !== JSON.stringify(llm)
  applyTemplate()
  await loadLlmSettings()
  toast(t("app.workCloudPresetSaved"))
}
