// The words of the player's page, for the server that writes the page and for the page itself.

/** The dictionaries in the order in which they are asked. */
export type PlayerI18n = { locale: string; dictionaries: Record<string, unknown>[] }

export function createPlayerTranslator({ locale, dictionaries }: PlayerI18n) {
  const number = (value: number) => new Intl.NumberFormat(locale).format(value)

  function t(key: string, params: Record<string, unknown> = {}): string {
    const entries = dictionaries.map(dictionary => (Object.hasOwn(dictionary, key) ? dictionary[key] : null))
    let entry = entries.find(value => value != null && value !== "") ?? key
    if (typeof entry === "object") {
      const forms = entry as Record<string, unknown>
      entry = forms[new Intl.PluralRules(locale).select(Number(params.count) || 0)] ?? forms.other ?? key
    }
    return String(entry).replace(/\{(\w+)\}/g, (placeholder, name: string) => {
      if (!Object.hasOwn(params, name)) return placeholder
      const value = params[name]
      return typeof value === "number" ? number(value) : String(value)
    })
  }

  return { locale, t, number }
}
