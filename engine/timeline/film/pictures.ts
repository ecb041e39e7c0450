const known = new Set<string>()

/** Waits for pictures that were put there without `Img`: plain elements and backgrounds. Tells whether there were any. */
export async function picturesLoaded(picture: HTMLElement): Promise<boolean> {
  const coming: Promise<unknown>[] = []
  for (const image of picture.getElementsByTagName("img")) {
    if (!image.complete) coming.push(settled(image))
  }
  for (const { style } of picture.querySelectorAll<HTMLElement>('[style*="url("]')) {
    for (const [, address] of style.cssText.matchAll(/url\("((?:[^"\\]|\\.)*)"\)/g)) {
      if (known.has(address) || address.startsWith("#")) continue
      known.add(address)
      const image = new Image()
      image.src = address.replace(/\\(.)/g, "$1")
      coming.push(settled(image))
    }
  }
  await Promise.all(coming)
  return coming.length > 0
}

function settled(image: HTMLImageElement): Promise<void> {
  return new Promise(resolve => {
    image.addEventListener("load", () => resolve(), { once: true })
    image.addEventListener("error", () => resolve(), { once: true })
  })
}
