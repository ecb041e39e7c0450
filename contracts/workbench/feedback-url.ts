// The public feedback form. Only public, bounded context travels with its address: never a title, a path or a log.

/** Empty while the project has no form; nothing offers it then. */
export const FEEDBACK_URL: string = ""

type FeedbackContext = Partial<Record<"source" | "version" | "platform" | "lang" | "page", unknown>>

const WEBSITE_PAGE = /^\/(404\.html|(en\/)?((samples|templates|terms|privacy|acceptable-use|support|agents)\/)?)$/

/** `codes`: the languages of the pages. */
export function feedbackUrl(context?: FeedbackContext | null, codes: readonly string[] = []): string {
  const source = context?.source
  const allowed: Record<keyof FeedbackContext, (value: string) => boolean> = {
    source: value => value === "website" || value === "app",
    version: value => /^\d+\.\d+\.\d+$/.test(value),
    platform: value => ["macos", "windows", "linux", "web"].includes(value),
    lang: value => codes.includes(value),
    page: value => (source === "app" ? value === "workspace" : source === "website" && WEBSITE_PAGE.test(value)),
  }
  const query = new URLSearchParams()
  for (const [name, allows] of Object.entries(allowed)) {
    const value = context?.[name as keyof FeedbackContext]
    if (typeof value === "string" && allows(value)) query.set(name, value)
  }
  return query.size ? `${FEEDBACK_URL}?${query}` : FEEDBACK_URL
}
