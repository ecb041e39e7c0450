/*
 * Gives a link the address of the feedback form, and hides it when there is none. With a desktop
 * bridge a click sends a settings request instead of following the link.
 */
import { FEEDBACK_URL, feedbackUrl } from "../contracts/workbench/feedback-url.ts"
import type { PageBridge } from "../contracts/workbench/routes.ts"
import { LOCALES } from "./text/i18n.ts"

export { FEEDBACK_URL, feedbackUrl }

interface FeedbackOptions {
  link: HTMLAnchorElement
  lang: string
  desktop?: Pick<PageBridge, "settings">
  onError(): void
}

/** In the desktop window the main process opens the form, and adds version and platform. */
export function installFeedback({ link, lang, desktop, onError }: FeedbackOptions): void {
  const context = { lang, page: "workspace" }
  link.href = feedbackUrl({ source: "app", ...context, platform: desktop ? undefined : "web" }, LOCALES)
  link.hidden = !FEEDBACK_URL
  if (!desktop) return
  link.addEventListener("click", async event => {
    event.preventDefault()
    const answer = await desktop
      .settings({ route: "POST /api/settings", body: { feedback: context } })
      .catch(() => null)
    // A request that fails outright has become null, so it reaches onError like every answer other
    // than 200.
    if (answer?.status !== 200) onError()
  })
}
