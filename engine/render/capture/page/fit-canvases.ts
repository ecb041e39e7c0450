// Runs inside the film page, as a part of film-world.ts.

const boxes = new WeakMap<HTMLCanvasElement, HTMLElement>()

/** The canvas's room on the page, without its edges. */
const roomOf = (style: CSSStyleDeclaration) => {
  const number = (name: string) => Number.parseFloat(style.getPropertyValue(name)) || 0
  const edges = (sides: string[]) =>
    style.boxSizing === "border-box"
      ? sides.reduce((sum, side) => sum + number(`padding-${side}`) + number(`border-${side}-width`), 0)
      : 0
  return {
    width: number("width") - edges(["left", "right"]),
    height: number("height") - edges(["top", "bottom"]),
  }
}

/** What `object-fit` and `object-position` do. */
const transformOf = (canvas: HTMLCanvasElement, style: CSSStyleDeclaration, room: Record<string, number>) => {
  const across = room.width! / canvas.width
  const down = room.height! / canvas.height
  const smaller = Math.min(across, down)
  const even: Record<string, number> = {
    contain: smaller,
    cover: Math.max(across, down),
    none: 1,
    "scale-down": Math.min(1, smaller),
  }
  const scaleX = even[style.objectFit] ?? across
  const scaleY = even[style.objectFit] ?? down
  const shift = (position: string, free: number) => {
    let sum = 0
    for (const [, sign, amount, unit] of position.matchAll(/([+-]?) ?([\d.]+)(%|px)/g)) {
      sum += Number(`${sign}${amount}`) * (unit === "%" ? free / 100 : 1)
    }
    return `${sum}px`
  }
  const [left = "50%", top = "50%"] = style.objectPosition.match(/calc\([^)]*\)|\S+/g) ?? []
  const x = shift(left, room.width! - canvas.width * scaleX)
  const y = shift(top, room.height! - canvas.height * scaleY)
  return `translate(${x}, ${y}) scale(${scaleX}, ${scaleY})`
}

const fill = (box: HTMLElement, canvas: HTMLCanvasElement, style: CSSStyleDeclaration, transform: string) => {
  const copy = (box.firstChild ?? box.appendChild(document.createElement("canvas"))) as HTMLCanvasElement
  copy.width = canvas.width
  copy.height = canvas.height
  copy.getContext("2d")!.drawImage(canvas, 0, 0)
  copy.style.cssText = `display: block; transform-origin: 0 0; transform: ${transform}`
  for (const name of style) box.style.setProperty(name, style.getPropertyValue(name))
  // Their present values are among those above.
  box.style.animation = "none"
  box.style.transition = "none"
  box.style.overflow = "clip"
  if (style.display === "inline") box.style.display = "inline-block"
}

/**
 * Inside a canvas, another one is drawn pixel by pixel, whatever its size on the page; only transforms have their effect.
 * So boxes stand in for such canvases while the picture is taken, each with a transformed copy. Answers how to undo it.
 */
export function fitCanvases(root: HTMLElement): () => void {
  const replaced: [HTMLCanvasElement, HTMLElement, string][] = []
  for (const canvas of root.querySelectorAll("canvas")) {
    const style = getComputedStyle(canvas)
    const room = roomOf(style)
    if (!canvas.width || !canvas.height || !(room.width > 0 && room.height > 0)) continue
    if (Math.abs(room.width - canvas.width) < 1 && Math.abs(room.height - canvas.height) < 1) continue
    const box = boxes.get(canvas) ?? document.createElement("div")
    boxes.set(canvas, box)
    fill(box, canvas, style, transformOf(canvas, style, room))
    replaced.push([canvas, box, canvas.style.display])
  }
  // The canvas itself stays where it is: some lose their picture when they move.
  for (const [canvas, box] of replaced) {
    canvas.before(box)
    canvas.style.display = "none"
  }
  return () => {
    for (const [canvas, box, display] of replaced) {
      box.remove()
      canvas.style.display = display
    }
  }
}
