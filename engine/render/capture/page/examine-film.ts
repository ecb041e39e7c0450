// Runs inside the film page, as a part of film-world.ts.

type FilmFindings = {
  /** What HTML-in-canvas would draw wrongly; empty when there is nothing. */
  unfit: string
  /** Elements that are turned away and hide their backs, which must not be seen in this picture. */
  backs: HTMLElement[]
  hasFilter: boolean
}

/** Looks through the picture that stands in the canvas `film` below `root`. `mends` is the style sheet that shows backs. */
export function examineFilm(film: HTMLElement, root: HTMLElement, mends: CSSStyleSheet): FilmFindings {
  /** A canvas must not learn what other origins show, so it leaves out what they did not release. */
  const isWithheld = (element: any, background: string) => {
    const address: string = element.currentSrc ?? (element.localName === "iframe" ? element.src : "")
    const addresses = element.crossOrigin ? [] : [address]
    if (background !== "none") for (const [, url] of background.matchAll(/url\("([^"]+)/g)) addresses.push(url!)
    return addresses.some(url => /^https?:/.test(url) && new URL(url).origin !== location.origin)
  }

  /** Those that hide their backs, which the mends show. */
  const hidingBacks = (elements: HTMLElement[]) => {
    if (!elements.length) return []
    mends.disabled = true
    const found = elements.filter(element => getComputedStyle(element).backfaceVisibility === "hidden")
    mends.disabled = false
    return found
  }

  const turnsByItself = (element: HTMLElement) => {
    const space = getComputedStyle(element.parentElement!)
    return (
      space.transformStyle === "flat" && space.perspective === "none" && getComputedStyle(element).rotate === "none"
    )
  }

  const refuse = (unfit: string): FilmFindings => ({ unfit, backs: [], hasFilter: false })

  if (document.querySelector(":modal,:popover-open")) return refuse("a dialog or popover")
  for (const element of document.body.children) {
    if (element === film || !element.getClientRects().length) continue
    const box = element.getBoundingClientRect()
    if (box.width * box.height || element.childElementCount) return refuse("content outside the film's root")
  }
  let hasFilter = false
  const turned: HTMLElement[] = []
  for (const element of root.querySelectorAll<HTMLElement>("*")) {
    const style = getComputedStyle(element)
    if (style.transform.startsWith("matrix3d") || style.rotate.includes(" ")) turned.push(element)
    if (style.filter !== "none" || style.backdropFilter !== "none") hasFilter = true
    if (isWithheld(element, style.backgroundImage)) return refuse("a picture or page from another origin")
    if (style.transformStyle === "preserve-3d") {
      const children = [...element.children] as HTMLElement[]
      const shown = children.filter(child => child.checkVisibility({ visibilityProperty: true }))
      if (shown.length > 1) return refuse("several elements in one three-dimensional space (preserve-3d)")
      turned.push(...shown)
    }
    if (style.backdropFilter !== "none" && style.borderRadius !== "0px" && style.clipPath === "none") {
      element.style.clipPath = `inset(0 round ${style.borderRadius})`
    }
  }
  const hiding = hidingBacks(turned)
  if (!hiding.every(turnsByItself)) return refuse("an element that hides its back, turned in the space of others")
  const backs = hiding.filter(element => new DOMMatrix(getComputedStyle(element).transform).inverse().m33 < 0)
  return { unfit: "", backs, hasFilter }
}
