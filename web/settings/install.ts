import { setupMcpCopyPanel } from "../agents/mcp-panel.ts"
import { installCapabilities } from "./capabilities-panel.ts"
import { installDesktopSetup } from "./desktop-setup.ts"
import { installDraftingSettings, loadLlmSettings } from "./drafting-settings.ts"
import { offers } from "./offers.ts"
import { installSettingsDialog } from "./settings-dialog.ts"
import { installSubmissionBoundary } from "./submission-boundary.ts"
import { groupTtsVoices, loadTtsReadiness } from "./voice-controls.ts"

export function installSettings(): void {
  installSettingsDialog()
  installDraftingSettings()
  installCapabilities()
  installDesktopSetup()
}

/** Before the first form is drawn. */
export function groupVoices(): void {
  offers.ttsEngines = groupTtsVoices(offers.voices)
  offers.voices = offers.ttsEngines.flatMap(({ voices }) => voices)
}

/** These reads ask the agent tools and look for models, which can take seconds: no picture waits for them. */
export async function startSettings(): Promise<void> {
  installSubmissionBoundary()
  await Promise.all([loadTtsReadiness(), loadLlmSettings(), setupMcpCopyPanel()])
}
