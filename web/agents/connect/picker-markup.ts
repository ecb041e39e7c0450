/*
 * Turns the picker's state into one HTML string and leaves the page itself alone. The account
 * helpers say what the report allows; from that come the tiles, then a fold with the other ways to
 * connect. Controls carry `data-action` names instead of listeners, so whoever handles the events
 * must know the same names. The view compares each string with the one before, so what it can set
 * afterwards, such as running output or the checked radio, is left out here.
 */
import { escapeHtml } from "../../common/markup.ts"
import { currentLocale, SOURCE_LOCALE, type TextParams, t } from "../../text/i18n.ts"
import {
  type Account,
  accountForProvider,
  aiAccounts,
  allowedWays,
  type ConnectionState,
  connectionState,
  providerList,
  providerName,
  readyProviders,
  statusOf,
  type ToolStatus,
  toolName,
} from "./accounts.ts"
import type { PickerState } from "./picker-state.ts"

/**
 * The Record type makes the compiler demand an entry for each connection state. `signedOut` and
 * `unknown` look the same to the user, since signing in is the next step for both. A state without
 * `action` gets no button, only its status text. Labels are keys below `first-run.`.
 */
const STATES: Record<ConnectionState, { label: string; tone?: string; action?: [name: string, label: string] }> = {
  installing: { label: "connectInstalling", tone: "warning" },
  pending: { label: "connectPending", tone: "warning" },
  missing: { label: "connectMissing", action: ["ask-install", "connectInstall"] },
  quota: { label: "connectQuota", tone: "warning" },
  expired: { label: "connectExpired", tone: "warning", action: ["login", "connectRelogin"] },
  ready: { label: "connectReady", tone: "ready" },
  signedOut: { label: "connectSignedOut", action: ["login", "connectLogin"] },
  unknown: { label: "connectSignedOut", action: ["login", "connectLogin"] },
}
/**
 * Stays empty in the markup: the view's showOutput writes the text. Were the text in here, each
 * new piece of output would change the string and rebuild the whole picker. The tabindex lets the
 * keyboard reach and scroll the box.
 */
const OUTPUT = '<pre class="code-box" data-connect-output tabindex="0"></pre>'

/**
 * Escapes after the parameters have been filled in, so a name passed as a parameter is escaped
 * together with the text around it.
 */
const words = (key: string, params?: TextParams) => escapeHtml(t(`first-run.${key}`, params))
const hint = (key: string, params?: TextParams) => `<p class="hint">${words(key, params)}</p>`
/**
 * Drops false, undefined, empty strings and 0, which is why callers can write `condition &&
 * markup`. With no browsers, `browsers.length` yields 0, and that 0 vanishes here instead of being
 * printed.
 */
const joined = (...parts: unknown[]) => parts.filter(Boolean).join("")
const row = (...parts: unknown[]) => `<div class="row">${joined(...parts)}</div>`
/**
 * `more` is placed in the tag as it is, so callers must hand over finished attributes.
 */
const button = (action: string, key: string, look = "secondary", more = "") =>
  `<button type="button" class="${look}" data-action="${action}" ${more}>${words(key)}</button>`
/**
 * `name` has two uses: the view remembers under it whether the fold was open, and the summary's
 * action lets the focus return there after a rebuild. Two folds with one name in a picker would
 * share their open state. `content` must already be markup.
 */
const fold = (name: string, key: string, content: string) =>
  `<details class="disclosure" data-connect-detail="${name}"><summary data-action="fold-${name}">${words(key)}</summary>
    <div class="stack">${content}</div></details>`
/**
 * Takes plain text and escapes it; markup passed in would show as literal tags.
 */
const failed = (message: string) => `<p class="notice" data-state="failed" role="alert">${escapeHtml(message)}</p>`

export function pickerMarkup(state: PickerState): string {
  const { report, inSettings, failure } = state
  const { agentCli } = allowedWays(report?.capabilities)
  // When no known account is selected, a general phrase fills the settings note.
  const account = accountForProvider(state.selected)?.name ?? t("first-run.connectSelectedAccount")
  const level = inSettings ? "h2" : "h1"
  // Before the report arrives only the heading, the loading hint and a general failure can appear.
  // A failure that names a provider is left to that provider's tile, so it isn't told twice.
  return joined(
    `<header class="connect-heading"><${level}>${words(inSettings ? "connectSettingsTitle" : "connectTitle")}</${level}>
      <p class="soft">${words(inSettings ? "connectSettingsIntro" : "connectIntro")}</p></header>`,
    !report && hint("loading"),
    report && agentCli && tiles(state),
    report && agentCli && inSettings && hint("connectSettingsNote", { account }),
    report && otherWays(state),
    failure && !failure.provider && failed(failure.message),
  )
}

function tiles(state: PickerState): string {
  const ready = readyProviders(state.report)
  return joined(
    `<fieldset class="tiles stack"><legend>${words(ready.length ? "connectPick" : "connectFirst")}</legend>`,
    ...aiAccounts.map(account => tile(state, account, ready)),
    "</fieldset>",
    !ready.length && !state.inSettings && hint("connectAdvice"),
  )
}

function tile(state: PickerState, account: Account, ready: string[]): string {
  const { provider, name } = account
  const { activity } = state
  const tool = statusOf(state.report, provider)
  // The activity is passed on only to the tile it belongs to. Otherwise one running sign-in would
  // make each tile look busy.
  const connection = connectionState(tool, activity?.provider === provider ? activity : undefined)
  const { label, tone = "", action } = STATES[connection]
  // An activity on one tile locks the radios of all tiles, and so does a choice still being made.
  // The action buttons further down are disabled by the activity alone.
  const canPick = ready.includes(provider) && !activity && !state.isChoosing
  const failure = state.failure?.provider === provider ? state.failure : undefined
  // With quota used up and `ready` holding ["b"], the tile shows the quota help and then proposes
  // the account of "b". With an empty `ready` the proposal is left out. The install command
  // appears only when the failure is marked as one of installing.
  const below = joined(
    state.confirming === provider && installQuestion(account, tool),
    connection === "pending" && loginProgress(state, account),
    connection === "installing" && installProgress(account),
    connection === "expired" && hint("connectExpiredHelp"),
    connection === "quota" && hint("connectQuotaHelp", { account: name }),
    connection === "quota" && ready[0] && hint("connectAlternative", { account: accountForProvider(ready[0])?.name }),
    failure && failed(failure.message),
    failure?.install && installFallback(tool),
  )
  // The group is part of the id, so the label's `for` finds the radio of its own picker when two
  // stand on one page.
  const id = `${state.group}-${provider}`
  // Each tile has the same button.
  const named = (key: string) => `aria-label="${words(key)} · ${name}"`
  // `data-provider` is what the view's providerAt looks for when it puts the focus back into the
  // same tile. The `selected` class is part of the string, so a new selection does cause a
  // rebuild.
  return `<div class="tile${state.selected === provider ? " selected" : ""}" data-provider="${provider}">
    <input type="radio" id="${id}" name="${state.group}" value="${provider}" data-action="choose"
      aria-label="${words("connectUse", { account: name })}" ${canPick ? "" : "disabled"}>
    <span class="tile-mark" data-logo="${account.logo}" aria-hidden="true">${account.mark}</span>
    <label class="tile-text" for="${id}"><b>${name}</b><span class="hint">${words(account.plan)}</span>
      ${provider === "gemini-cli" ? `<span class="hint">${words("connectSoon")}</span>` : ""}</label>
    <span class="status" data-state="${tone}" data-connection="${connection}">${words(label)}</span>
    ${action ? button(...action, "secondary", `${named(action[1])} ${activity ? "disabled" : ""}`) : ""}
    ${below && `<div class="tile-more stack">${below}</div>`}
  </div>`
}

function installQuestion({ product }: Account, tool?: ToolStatus): string {
  const cancel = button("keep", "connectCancel", "text-button")
  // Both comparisons are strict, so a tool that leaves out either fact gets the ordinary question.
  // With `installRequiresNode` true and `installReady` undefined, the user is still offered the
  // installation; only an explicit false leads to the Node.js button.
  if (tool?.installRequiresNode === true && tool.installReady === false) {
    return `<p>${words("connectNodeRequired")}</p>${row(button("open-node", "openNode"), cancel)}${installFallback(tool)}`
  }
  return `<p>${words("connectInstallPrompt", { product })}</p>${row(button("install", "connectConfirmInstall"), cancel)}`
}

function installFallback(tool?: ToolStatus): string {
  // The empty string lets `joined` drop the row when the report names no command.
  if (!tool?.installCommand) return ""
  return row(`<code>${escapeHtml(tool.installCommand)}</code>`, button("copy-command", "connectCopyCommand"))
}

function loginProgress({ activity, browsers }: PickerState, { name, provider }: Account): string {
  // The link divides the sign-in in two: until it is there, only the opening text and the cancel
  // button show, and afterwards the help, the browser list and the copy button join them.
  const link = activity?.link
  // No option is marked as selected, because the view sets the value from `state.browser` after
  // drawing. Inside this callback `name` is the browser's, not the account's.
  const options = browsers.map(({ id, name }) => `<option value="${escapeHtml(id)}">${escapeHtml(name)}</option>`)
  const chooser = `<select data-action="browser" aria-label="${words("connectBrowser")}">${joined(...options)}</select>`
  const keys = row(button("enter", "connectEnter"), button("up", "connectUp"), button("down", "connectDown"))
  return joined(
    `<p>${words(link ? "connectBrowserOpened" : "connectOpening", { account: name })}</p>`,
    link && hint("connectBrowserHelp"),
    row(
      link && browsers.length && chooser + button("open-browser", "connectOpenBrowser"),
      link && button("copy-link", "connectCopyLink"),
      button("cancel", "connectCancelLogin", "text-button"),
    ),
    provider === "gemini-cli" && fold("gemini-trouble", "connectTrouble", keys + OUTPUT),
  )
}

/**
 * The bar has no `aria-valuenow`, which tells assistive technology that the progress can't be
 * measured.
 */
const installProgress = ({ product }: Account) =>
  joined(
    `<p>${words("connectInstallProgress", { product })}</p>`,
    `<div class="progress" role="progressbar" aria-label="${words("connectInstalling")}"></div>`,
    row(button("cancel", "connectCancel", "text-button")),
    fold("install-details", "connectInstallDetails", OUTPUT),
  )

function otherWays({ report }: PickerState): string {
  const { agentCli, mcp, api } = allowedWays(report?.capabilities)
  const way = (mode: string, key: string) => button(`way-${mode}`, key, "text-button", `data-other-way="${mode}"`)
  // A service with an address of its own is set up, not found.
  const tools = providerList(report).filter(tool => providerName(tool) !== "openai-compatible")
  const lines = tools.map(tool => {
    // Empty facts go before the join, so no separator is left dangling: a tool "A" without a
    // version but with the evidence "signed in" reads "A · signed in".
    const facts = [toolName(providerName(tool)), tool.version, ...evidenceOf(tool)].filter(Boolean)
    return `<p class="hint">${escapeHtml(facts.join(" · "))}</p>`
  })
  const content = joined(
    row(mcp && way("mcp", "connectMcp"), api && way("openai-compatible", "connectApi")),
    agentCli && hint("connectPlanned"),
    fold("diagnostics", "connectDetection", joined(...lines)),
  )
  return fold("other", "connectOther", content)
}

/** The service words its evidence in Chinese. Other readers get the command or file that it names, and the outcome. */
function evidenceOf({ loginEvidence = "", status, installed, loggedIn }: ToolStatus): string[] {
  // Evidence without Chinese characters suits any reader and passes unchanged. Missing evidence
  // takes this way too, as an empty string that otherWays filters out.
  if (currentLocale() === SOURCE_LOCALE || !/\p{sc=Han}/u.test(loginEvidence)) return [loginEvidence]
  // Being unavailable is tested before being installed, so an unavailable tool gives that reason
  // even when it is also not installed.
  if (status === "unavailable") return [t("catalog.channel_agentCli_reason")]
  if (!installed) return [t("first-run.connectMissing")]
  // Keeps what stands before the first character outside printable ASCII: "tool status 已登录"
  // becomes "tool status". The `s` flag carries the cut across line breaks. Evidence that begins
  // in Chinese leaves an empty string.
  const asked = loginEvidence.replace(/[^ -~].*/s, "").trim()
  // Of a tool that doesn't say whether it is signed in, nothing more is known.
  return typeof loggedIn === "boolean"
    ? [asked, t(`first-run.${loggedIn ? "connectReady" : "connectSignedOut"}`)]
    : [asked]
}
