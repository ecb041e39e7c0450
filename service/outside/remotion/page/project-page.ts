import type { Host, Props } from "./host.ts"

type PageSettings = {
  /** The project's style sheets in one. */
  css: string
  /** The served folder below the public folder, and what stands for it in texts. */
  folder: string
  marker: string
}

export type ProjectPage = ReturnType<typeof projectPage>

/** Makes the page ready for a project, before any code of the project runs. */
export function projectPage(host: Host, { css, folder, marker }: PageSettings) {
  /** A JSON value with this page's addresses of the project's files. */
  const located = <Value>(value: Value): Value =>
    JSON.parse(JSON.stringify(value).replaceAll(marker, () => `${host.staticFile(folder)}/`))

  const page = globalThis as Props
  if (page.__quenlomirExternalInputProps)
    page.__quenlomirExternalInputProps = located(page.__quenlomirExternalInputProps)

  // The document is the host's. Two elements above the composition stand in for its `html` and `body`, which start as
  // on an empty page. In a layer, so that every rule of the project wins.
  const base = `@layer external-page {
    .external-html { font: initial; color: initial; color-scheme: initial; text-align: initial; letter-spacing: initial;
      white-space: initial; -webkit-font-smoothing: initial; text-rendering: initial }
    .external-html * { box-sizing: border-box }
    .external-body { background: inherit }
  }`
  const sheets = new Map<string, HTMLStyleElement>()

  function redirect(rules: CSSRuleList) {
    for (const rule of rules) {
      if (rule instanceof CSSStyleRule) {
        const given = rule.selectorText
        const own = given
          .replace(/(^|[\s,(>])(?:html|:root)(?![\w-])/g, "$1:where(.external-html)")
          .replace(/(^|[\s,(>])body(?![\w-])/g, "$1:where(.external-body)")
        // `rem` is measured on the real root.
        if (own !== given) rule.selectorText = /html|:root/.test(given) ? `${given}, ${own}` : own
      } else if (rule instanceof CSSGroupingRule) redirect(rule.cssRules)
    }
  }

  function addSheet(text: string) {
    const style = document.createElement("style")
    style.textContent = text
    if (text.includes("@import")) {
      const hold = host.delayRender("the style sheets that the project imports")
      for (const type of ["load", "error"]) style.addEventListener(type, () => host.continueRender(hold))
    }
    document.head.append(style)
    if (style.sheet) redirect(style.sheet.cssRules)
    sheets.set(text, style)
  }

  const texts = [base, located(css)].filter(Boolean)
  function applyStyles() {
    if (typeof document === "undefined" || sheets.size) return
    for (const text of texts) addSheet(text)
  }
  applyStyles()

  let shown = 0
  /** For as long as a composition is mounted: the rules must not reach a newer version or another scene. */
  function holdStyles() {
    shown++
    applyStyles()
    return () => {
      if (--shown) return
      for (const style of sheets.values()) style.remove()
      sheets.clear()
    }
  }

  return { located, holdStyles }
}
