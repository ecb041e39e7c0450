const baseOf = (tag: string) => tag.toLowerCase().split("-")[0]

/** The supported language for a reader: their own choice, else the first of their languages that there is. */
export function chooseLocale(
  codes: readonly string[],
  fallback: string,
  preferred: readonly unknown[] = [],
  stored?: unknown,
): string {
  if (typeof stored === "string" && codes.includes(stored)) return stored
  for (const given of preferred) {
    const tag = typeof given === "string" ? given.trim().toLowerCase() : ""
    if (baseOf(tag) === "zh") return /-(hant|tw|hk|mo)(-|$)/.test(tag) ? "zh-Hant" : "zh-CN"
    const code = codes.find(code => code.toLowerCase() === tag) ?? codes.find(code => baseOf(code) === baseOf(tag))
    if (code) return code
  }
  return fallback
}
