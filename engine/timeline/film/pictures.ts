const known = new Set<string>()
/** Which address each element inside SVG drawings has loaded: unlike plain ones, they do not tell. */
const loaded = new WeakMap<Element, string>()

/**
 * Waits for pictures that were put there without `Img`: plain elements, those inside SVG drawings, and backgrounds. Tells
 * whether there were any.
 */
export async function picturesLoaded(picture: HTMLElement): Promise<boolean> {
  const coming: Promise<unknown>[] = []
  for (const image of picture.getElementsByTagName("img")) {
    if (!image.complete) coming.push(settled(image))
  }
  for (const name of ["image", "feImage"] as const) {
    for (const element of picture.getElementsByTagName(name) as HTMLCollectionOf<SVGImageElement | SVGFEImageElement>) {
      const address = element.href?.baseVal
      if (!address || address.startsWith("#") || loaded.get(element) === address) continue
      loaded.set(element, address)
      coming.push(load(address))
    }
  }
  const inline = [...picture.querySelectorAll<HTMLElement>('[style*="url("]')].flatMap(({ style }) =>
    addressesIn(style),
  )
  for (const address of [...inline, ...addressesOfSheets(picture)]) {
    if (known.has(address)) continue
    known.add(address)
    coming.push(load(address))
  }
  await Promise.all(coming)
  return coming.length > 0
}

const addressesIn = ({ cssText }: CSSStyleDeclaration) =>
  [...cssText.matchAll(/url\("((?:[^"\\]|\\.)*)"\)/g)]
    .map(([, address]) => address.replace(/\\(.)/g, "$1"))
    .filter(address => !address.startsWith("#"))

/** Those of the rules that apply to something in the picture. */
function addressesOfSheets(picture: HTMLElement): string[] {
  return [...document.styleSheets].flatMap(sheet =>
    pictureRules(sheet)
      .filter(({ selectorText }) => picture.querySelector(`:is(${selectorText.replace(/::(before|after)/g, "")})`))
      .flatMap(({ style }) => addressesIn(style))
      .filter(address => URL.canParse(address, sheet.href ?? document.baseURI))
      .map(address => new URL(address, sheet.href ?? document.baseURI).href),
  )
}

const readSheets = new WeakMap<CSSStyleSheet, { count: number; rules: CSSStyleRule[] }>()

/** A sheet is read anew only when it has got more rules. */
function pictureRules(sheet: CSSStyleSheet): CSSStyleRule[] {
  let count: number
  try {
    count = sheet.cssRules.length
  } catch {
    // A sheet from another origin may not be read.
    return []
  }
  if (readSheets.get(sheet)?.count !== count) readSheets.set(sheet, { count, rules: rulesWithPictures(sheet.cssRules) })
  return readSheets.get(sheet)!.rules
}

function rulesWithPictures(rules: CSSRuleList): CSSStyleRule[] {
  return [...rules].flatMap(rule => {
    if (rule instanceof CSSStyleRule) return rule.style.cssText.includes("url(") ? [rule] : []
    if (rule instanceof CSSMediaRule && !matchMedia(rule.conditionText).matches) return []
    return rule instanceof CSSGroupingRule ? rulesWithPictures(rule.cssRules) : []
  })
}

/** The page loads an address once, whoever asks for it. */
function load(address: string): Promise<void> {
  const image = new Image()
  image.src = address
  return settled(image)
}

function settled(image: HTMLImageElement): Promise<void> {
  return new Promise(resolve => {
    image.addEventListener("load", () => resolve(), { once: true })
    image.addEventListener("error", () => resolve(), { once: true })
  })
}
