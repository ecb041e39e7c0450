// One manual serves several editions: marked blocks are kept or dropped.
const EDITIONS = ["direct", "mas", "site"]
const MARKER = /<!--\s*(?:edition:(direct|mas|site)|\/edition)\s*-->/g
const SITE_PAGES = {
  privacy: "隐私政策.md",
  support: "支持.md",
  "en/privacy": "privacy.md",
  "en/support": "support.md",
}

export function editionContent(source: string, edition: string): string {
  if (!EDITIONS.includes(edition)) throw new Error(`Unknown help edition: ${edition}`)
  const isVisible = (block: string) => block === edition || (edition === "site" && block === "direct")
  const open: string[] = []
  let [kept, from] = ["", 0]
  for (const { 0: marker, 1: block, index } of source.matchAll(MARKER)) {
    if (open.every(isVisible)) kept += source.slice(from, index)
    from = index + marker.length
    if (block) open.push(block)
    else if (!open.pop()) throw new Error("Unexpected closing edition block")
  }
  if (open.length) throw new Error("Unclosed edition block")
  return kept + source.slice(from)
}

/** `website` is the product's host; its own build turns the names of the pages into addresses. */
export function websiteCopy(source: string, website: string): string {
  // An empty line where a marker stood would cut a list or a table in two.
  const tight = source.replace(new RegExp(`^(${MARKER.source})\\n`, "gm"), "$1")
  return Object.entries(SITE_PAGES).reduce(
    (text, [path, name]) => text.replaceAll(`](https://${website}/${path}/)`, `](${name})`),
    editionContent(tight, "site"),
  )
}
