// What the viewer says about a work.
import type { HtmlSessionAnswer } from "../../../contracts/work/html-report.ts"
import { t } from "../../text/i18n.ts"

type StatusParts = {
  warnings?: string
  diagnostics?: readonly string[]
  error?: string
  preparing?: boolean
  refreshedUntil?: number
  now?: number
}

/**
 * Falsy parts drop out and the rest are joined with one space in the order of the list, so with
 * nothing to say the answer is "". The refreshed notice stands only while `now` is below
 * `refreshedUntil`; the default of 0 keeps it out.
 */
export function htmlStatusText(parts: StatusParts = {}): string {
  const { warnings, diagnostics = [], error, preparing, refreshedUntil = 0, now = Date.now() } = parts
  return [
    now < refreshedUntil && t("live.htmlRefreshed"),
    warnings,
    ...diagnostics,
    error && t("live.playbackError", { message: error }),
    preparing && t("live.preparing"),
  ]
    .filter(Boolean)
    .join(" ")
}

export function resourceWarnings(report: HtmlSessionAnswer["report"]): string {
  // Only a strict `true` counts; a resource without the flag is not named.
  const needed = report?.externalResources?.filter(({ networkRequired }) => networkRequired === true) ?? []
  // Several resources of one host are named once.
  const hosts = new Set(needed.map(({ url }) => hostOf(url)))
  // Named hosts win over the general notice, so the two never appear together.
  if (hosts.size) return t("live.htmlNetworkRequired", { resources: [...hosts].join(", ") })
  return report?.warnings?.length ? t("live.htmlResourceNotice") : ""
}

function hostOf(url: string): string {
  // `URL.canParse` refuses an address that starts with "//" when it has no base, so a scheme is
  // put in front. What still does not parse is shown as it stands.
  const address = url.startsWith("//") ? `https:${url}` : url
  return URL.canParse(address) ? new URL(address).hostname : url
}

/** A page is exported with its own tools, so the button only says so. */
export function installHtmlExportNotice(button: HTMLElement, notice: HTMLElement, toast: (text: string) => void): void {
  button.addEventListener("click", () => {
    const text = t("live.htmlExportComingSoon")
    notice.textContent = text
    notice.hidden = false
    toast(text)
  })
}
