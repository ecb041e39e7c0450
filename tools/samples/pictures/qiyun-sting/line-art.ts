// Turns a painting into plain shapes that a scene draws itself, sharp at every size and without filters.
type Spot = [x: number, y: number]

/** How far, in the painting's pixels, an outline may leave its painted course. */
const LEEWAY = 0.9

function distance([x, y]: Spot, [ax, ay]: Spot, [bx, by]: Spot): number {
  const length = Math.hypot(bx - ax, by - ay)
  return length ? Math.abs((bx - ax) * (ay - y) - (ax - x) * (by - ay)) / length : Math.hypot(x - ax, y - ay)
}

/** The points that a line through `spots` needs, the first one left out. */
function needed(spots: Spot[]): Spot[] {
  const [first, last] = [spots[0], spots[spots.length - 1]]
  const far = spots.map(spot => distance(spot, first, last))
  const at = far.indexOf(Math.max(...far))
  if (far[at] <= LEEWAY) return [last]
  return [...needed(spots.slice(0, at + 1)), ...needed(spots.slice(at))]
}

function leaner(outline: string): string {
  const spots = outline.split("L").map(spot => spot.split(" ").map(Number) as Spot)
  const middle = Math.floor(spots.length / 2)
  const kept = [...needed(spots.slice(0, middle + 1)), ...needed(spots.slice(middle))]
  return `M${[spots[0], ...kept].map(spot => spot.map(Math.round).join(" ")).join("L")}Z`
}

/** `name` keeps the ids of several paintings on one page apart. */
export const lineArt = (name: string, svg: string) =>
  svg
    .replace(/<filter.*?<\/filter>/g, "")
    .replace(/ (?:filter|style)="[^"]*"/g, "")
    .replace(/ opacity="1"/g, "")
    .replace(/(?<=id="|url\(#)/g, `${name}-`)
    .replace(/M([-\d. L]+)Z/g, (whole, outline: string) => (outline.includes("L") ? leaner(outline) : whole))
    .replace(/\d+\.\d{2,}/g, number => String(Math.round(10 * Number(number)) / 10))
