type IsolatedPage = { html: string; scripts: Map<string, string> }

const ISOLATION = "__zr/isolation.js"
const ISOLATION_SCRIPT = `Object.defineProperty(window, "__quenlomirIsolation", {
  value: Object.freeze({ origin: location.origin }),
})
`

/** Moves inline scripts, which the policy refuses, into files, and lets the page know that it is supervised. */
export function isolateIndexHtml(html: string): IsolatedPage {
  const scripts = new Map<string, string>()
  const moved = html.replace(/<script\b([^>]*)>([\s\S]*?)<\/script>/g, (element, attributes: string, text: string) => {
    if (/\bsrc\s*=/.test(attributes) || !text.trim()) return element
    const name = `__zr/inline-${scripts.size}.js`
    scripts.set(name, withoutLocalLists(text))
    return `<script${attributes} src="./${name}"></script>`
  })
  scripts.set(ISOLATION, ISOLATION_SCRIPT)
  return { html: moved.replace(/<head>/i, head => `${head}<script src="./${ISOLATION}"></script>`), scripts }
}

/** What the bundle tells about the machine that it was made on. */
function withoutLocalLists(text: string): string {
  if (/\bremotion_staticFiles\s*=(?!=)/.test(text)) return "window.remotion_staticFiles = []"
  if (/\bremotion_cwd\s*=(?!=)/.test(text)) return "window.remotion_cwd = null"
  return text
}
