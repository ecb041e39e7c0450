// The first run's two ways without a signed-in account: the user's own agent, and a chat service.
import type { BridgeEndpoint } from "../../../contracts/workbench/agent-setup.ts"
import { agentSetupPasteHint, copyText, createBridgeSetup } from "../../agents/agent-setup.ts"
import type { ConnectReport } from "../../agents/connect-ai.ts"
import { type AgentSetup, bridgeChecks, hasLegacyKey, showFragment } from "../../agents/setup-parts.ts"
import { element } from "../../common/elements.ts"
import type { AgentConfig } from "../../common/workbench-state.ts"
import { catalogText } from "../../text/catalog-text.ts"
import { t } from "../../text/i18n.ts"
import { type LlmPreset, presetName } from "../llm-preset.ts"
import type { SetupState } from "./setup-choices.ts"

/**
 * Builds two panels as lists of elements that the caller puts on the page: the chat-service form
 * and the setup text for the user's own agent. The form writes what is typed into the shared
 * `fields` object, and presetChoice later turns that into the part of the request that names the
 * service. Saved values from the report stand in where nothing was typed. The agent panel takes
 * its text from the local bridge when the report has one, otherwise from the report's agentSetup,
 * and passes failures and token resets to its host.
 */
export interface SetupReport extends ConnectReport {
  mcpHost?: BridgeEndpoint | null
  agentSetup?: AgentSetup
  agentConfig?: AgentConfig
  preferences?: { language?: string } | null
}

interface AgentPanelHost {
  /** A failure of the action shows in the error line. */
  attempt(action: () => unknown): void
  showError(message: string): void
  resetToken(): Promise<void>
}

/**
 * The left side names a saved llm setting, the right side the key under which typed text is kept
 * in `fields`.
 */
const OVERRIDES = { baseUrl: "llmBaseUrl", model: "llmModel", structuredOutput: "llmStructuredOutput" } as const

const named = <Made extends HTMLElement>(id: string, made: Made) => Object.assign(made, { id })
/**
 * The tabIndex lets the keyboard reach the box, so that long text in it can be scrolled.
 */
const codeBox = (id: string, text = "") => Object.assign(element("pre", "code-box", text), { id, tabIndex: 0 })
const intro = (name: string, help: string) => [element("h2", "", t(name)), element("p", "soft", t(help))]

function within(wrapper: HTMLElement, ...children: HTMLElement[]): HTMLElement {
  wrapper.append(...children)
  return wrapper
}

const labelled = (key: string, control: HTMLElement) => within(element("label", "field", t(key)), control)

/** What was typed, even nothing, goes before what is saved. */
function overrideOf(key: keyof typeof OVERRIDES, fields: SetupState["fields"], report: SetupReport): string {
  // An empty string counts as typed. With a saved model "m1", a field of "" gives "", while an
  // undefined field gives "m1".
  return fields[OVERRIDES[key]] ?? report.settings?.llm?.[key] ?? ""
}

/**
 * Values are trimmed and blank ones left out. With preset "a", an address of one space and a saved
 * model "m1", the result is preset "a" and model "m1".
 */
export function presetChoice(fields: SetupState["fields"], report: SetupReport): Record<string, string | undefined> {
  const keys = Object.keys(OVERRIDES) as (keyof typeof OVERRIDES)[]
  const given = keys.map(key => [key, overrideOf(key, fields, report).trim()])
  return { preset: fields.preset, ...Object.fromEntries(given.filter(([, value]) => value)) }
}

export function presetPanel(presets: LlmPreset[], fields: SetupState["fields"], report: SetupReport): HTMLElement[] {
  const heading = intro("first-run.apiName", "first-run.apiHelp")
  // Without options the chooser's index would be -1, and show could not read a preset.
  if (!presets.length) return [...heading, element("p", "", t("first-run.connectionError"))]
  const chooser = named("preset", element("select"))
  // The choice made in this run goes before the saved one, so a panel that is built again keeps
  // it. If neither is in the list, the browser selects the first option.
  const wanted = fields.preset ?? report.settings?.llm?.preset
  chooser.ariaLabel = t("first-run.preset")
  chooser.append(...presets.map(preset => new Option(presetName(preset), preset.id, false, preset.id === wanted)))
  const notes = element("p", "hint")
  const format = element("select")
  format.append(
    new Option(t("app.htmlUsePreset"), ""),
    new Option(t("app.workStrictSchema"), "json_schema"),
    new Option(t("app.workCompatibleObject"), "json_object"),
  )
  const controls = [
    ["baseUrl", "app.htmlOverrideServiceURLOptional", element("input")],
    ["model", "app.htmlOverrideModelOptional", element("input")],
    ["structuredOutput", "app.htmlOutputFormatOptional", format],
  ] as const

  function show(): void {
    // The index fits because the options were added in the order of `presets`.
    const preset = presets[chooser.selectedIndex]
    // Also set by the first call below, so a preset the user merely left in place is still part of
    // the request.
    fields.preset = preset.id
    notes.textContent = catalogText("preset", preset.id, "notes", preset.notes)
    // Setting a value by script fires no input event. Saved values shown here therefore stay
    // undefined in `fields` and do not count as typed.
    for (const [key, , control] of controls) control.value = overrideOf(key, fields, report)
  }

  chooser.addEventListener("change", () => {
    // Empty strings, not undefined: otherwise overrideOf would bring back the address saved for
    // another preset. Going back to the saved preset does not restore its overrides either.
    for (const name of Object.values(OVERRIDES)) fields[name] = ""
    show()
  })
  for (const [key, , control] of controls) {
    Object.assign(control, { name: OVERRIDES[key], autocomplete: "off", spellcheck: false })
    control.addEventListener("input", () => {
      fields[OVERRIDES[key]] = control.value
    })
  }
  show()
  return [...heading, chooser, notes, ...controls.map(([, label, control]) => labelled(label, control))]
}

export function agentSetupPanel(
  report: SetupReport,
  { attempt, showError, resetToken }: AgentPanelHost,
): HTMLElement[] {
  const heading = intro("first-run.mcpName", "first-run.mcpHelp")
  // Falsy unless the edition uses the local bridge and the report has its endpoint; otherwise it
  // is that endpoint, which the last parts of the panel need.
  const bridge = report.capabilities?.mcp === "local-bridge" && report.mcpHost
  const setup: AgentSetup | undefined = bridge ? createBridgeSetup(bridge) : report.agentSetup
  // A fixed order, reduced to the hosts that the setup has an entry for. This is why host() below
  // finds an entry for each option.
  const ids = ["codex", "claude", "gemini"].filter(id => setup?.hosts?.[id])
  if (!setup || !ids.length) return [...heading, element("p", "", t("first-run.AGENT_UNAVAILABLE"))]

  // Runs every action through `attempt`, so a failed copy or token reset shows in the error line.
  const button = (id: string, key: string, action: () => unknown) =>
    Object.assign(element("button", "secondary", t(key)), { id, onclick: () => attempt(action) })
  const chooser = named("mcpConfigHost", element("select"))
  for (const id of ids) {
    const { label = id, file } = setup.hosts[id]
    chooser.append(new Option(t("first-run.hostLabel", { label, file }), id))
  }
  // A function, because the chosen host can change after the buttons have been built.
  const host = () => setup.hosts[chooser.value]
  const box = codeBox("mcpConfigText")
  // The button's pressed state decides what comes next: "true" asks to hide, anything else, unset
  // included, asks to show.
  const reveal = button("showMcpToken", "status.showToken", () => show(reveal.ariaPressed !== "true"))
  const pasteHint = element("p", "hint")
  const legacy = named("mcpLegacyNotice", element("p", "hint", t("status.agentLegacyConfigCompatible")))

  function show(isRevealed: boolean): void {
    showFragment(box, reveal, host(), isRevealed)
    // A host entry without `display` gets no button for revealing.
    reveal.hidden = !host().display
    pasteHint.textContent = agentSetupPasteHint(chooser.value, host().format)
    legacy.hidden = !hasLegacyKey(report.agentConfig, chooser.value)
  }

  // Changing the host goes back to the hidden form, so a token revealed for one host is not
  // carried over to the next.
  chooser.addEventListener("change", () => show(false))
  show(false)
  const row = (...buttons: HTMLElement[]) => within(element("div", "row"), ...buttons)
  const instruction = setup.instruction.content
  // Takes the host's `content`, whether or not the box is revealed at that moment.
  const copyConfig = button("copyConfig", "first-run.copyConfig", () => copyText(host().content))
  const parts = [
    ...heading,
    labelled("first-run.setupHost", chooser),
    box,
    pasteHint,
    legacy,
    row(copyConfig, reveal),
    element("h3", "", t("first-run.instructionLabel")),
    codeBox("agentInstructionText", instruction),
    row(button("copyInstruction", "first-run.copyInstruction", () => copyText(instruction))),
  ]
  // The notice, the checks and the token reset that follow concern the local bridge and are added
  // just for it.
  if (!bridge) return parts
  return [
    ...parts,
    element("p", "hint", t("status.bridgeSetupNotice")),
    within(element("div"), ...bridgeChecks(bridge.connectedAt, showError)),
    row(button("resetToken", "first-run.resetToken", resetToken)),
  ]
}
