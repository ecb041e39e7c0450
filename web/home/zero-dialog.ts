// The dialog that offers the road without a model, or connecting one.
import { providerList } from "../agents/connect/accounts.ts"
import { byId, showText, whileDisabled, writeText } from "../common/elements.ts"
import { jsonPost } from "../common/page-api.ts"
import { toast } from "../common/toast.ts"
import { showLibrary } from "../library/library-host.ts"
import { connectForNewVideo } from "../settings/draft-account.ts"
import { offers } from "../settings/offers.ts"
import { t } from "../text/i18n.ts"
import { channelAllows } from "../views.ts"
import { focusDescription } from "./create-view.ts"
import { openNewWork } from "./new-work.ts"
import { connectAiNote, type OwnText, ownTextCopy } from "./zero-authoring.ts"

/**
 * Offers a choice around the user's sentence: put it into a copied template, connect an account,
 * browse the library or go back. openZeroAuthoring keeps the request in zeroRequest and writes the
 * dialog's texts and buttons anew, so no wording of an earlier opening remains. The sample button
 * later posts that kept request. On success the text is remembered in copiedText, the dialog
 * closes and the new work opens.
 */
const TOOLS = new Map<unknown, string>([
  ["codex-cli", "Codex CLI"],
  ["claude-cli", "Claude Code CLI"],
  ["gemini-cli", "Gemini CLI"],
])

const dialog = () => byId<HTMLDialogElement>("zeroAuthoringDialog")
const sampleButton = () => byId<HTMLButtonElement>("zeroUseSample")
const say = (text: string) => writeText(byId("zeroAuthoringStatus"), text)

let zeroRequest: OwnText = { text: "" }
/**
 * Undefined until a copy succeeds, so an empty text does not count as on screen. It holds trimmed
 * text, as isOnScreen compares it with a trimmed one.
 */
let copiedText: string | undefined

/** Whether a work was made of this very text. */
export const isOnScreen = (text: string) => text.trim() === copiedText

export function installZeroAuthoring(): void {
  const leaveFor = (id: string, next: () => unknown) =>
    byId(id).addEventListener("click", () => {
      // Closing a modal dialog gives the focus back to what had it before, so the next step has to
      // come afterwards to place its own focus.
      dialog().close()
      next()
    })
  leaveFor("zeroCancel", focusDescription)
  leaveFor("zeroBrowseLibrary", showLibrary)
  leaveFor("zeroConnectAi", () => connectForNewVideo({ force: true }).catch(error => toast(error.message)))
  sampleButton().addEventListener("click", async () => {
    if (zeroRequest.text) await whileDisabled(sampleButton(), () => putOnScreen(zeroRequest))
    // Read again after the wait: openZeroAuthoring may have stored an empty request meanwhile, and
    // without text the button has to end up disabled.
    if (!zeroRequest.text) sampleButton().disabled = true
  })
}

export function openZeroAuthoring(request: Partial<OwnText> = {}): void {
  const text = request.text?.trim() ?? ""
  zeroRequest = { ...request, text }
  const note = connectAiNote({ agentCli: channelAllows("agentCli"), apiKey: channelAllows("apiKeyLlmUi") })
  // A provider without an entry in TOOLS yields an empty array, which flatMap drops. The id is
  // looked up just where the name is missing.
  const others = providerList(offers.llmProviderReport)
    .filter(({ available }) => available)
    .flatMap(({ name, id }) => TOOLS.get(name ?? id) ?? [])
  const providers = others.join(t("app.settingsListSeparator"))
  const lead = providers ? t("app.settingsOtherAiAvailable", { providers }) : t("app.settingsZeroAuthoringLead")

  writeText(
    byId("zeroAuthoringTitle"),
    t(providers ? "app.settingsSignedInAiNotSelected" : "app.settingsAiNotConnected"),
  )
  writeText(byId("zeroAuthoringLead"), lead)
  showText(byId("zeroAuthoringQuote"), text && t("editor.pickedText", { text }))
  sampleButton().disabled = !text
  byId("zeroConnectChoice").hidden = !note
  writeText(byId("zeroConnectNote"), note)
  say(text ? "" : t("app.settingsZeroAuthoringEmpty"))
  // A dialog that is already open has its texts refreshed above but keeps the focus where it is.
  if (dialog().open) return
  dialog().showModal()
  // Without text the sample button is disabled and cannot take the focus, so the cancel button
  // gets it.
  byId(text ? "zeroUseSample" : "zeroCancel").focus()
}

async function putOnScreen(request: OwnText): Promise<void> {
  say(t("app.settingsZeroAuthoringCopying"))
  try {
    const { url, body } = ownTextCopy(request)
    const { jobId } = await jsonPost(url, { requestId: crypto.randomUUID(), ...body })
    // Set before the work is opened, so the text counts as used even when openNewWork fails after
    // the copy was made.
    copiedText = request.text
    dialog().close()
    toast(t("app.settingsZeroAuthoringCopied"))
    await openNewWork(jobId)
  } catch (error) {
    const { message } = error as Error
    // A failed copy is told inside the dialog. Once the dialog is closed, by the user or because
    // the copy succeeded and opening the work failed, the message needs a toast.
    if (dialog().open) say(t("app.settingsSampleCopyFailed", { error: message }))
    else toast(message)
  }
}
