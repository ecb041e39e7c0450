/** A drawing as a picture, three pixels for each of its units. Its sides and its foot fade into the page. */
export function pictureSource(width: number, height: number, drawing: string): string {
  // A drawing of 1100 by 650 units becomes a picture of 3300 by 1950 pixels.
  const size = `width="${3 * width}" height="${3 * height}" viewBox="0 0 ${width} ${height}"`
  const style = `fill="none" stroke-linecap="round" stroke-linejoin="round" preserveAspectRatio="none"`
  const stops = (...at: [number, string][]) =>
    at.map(([offset, color]) => `<stop offset="${offset}" stop-color="${color}"/>`).join("")
  // In a mask white shows and black hides. The sides fade over the first 8 and last 6 percent, the
  // foot over the last 22; x2 and y2 turn that gradient downwards.
  const fades = `
    <linearGradient id="sides">${stops([0, "#000"], [0.08, "#fff"], [0.94, "#fff"], [1, "#000"])}</linearGradient>
    <linearGradient id="foot" x2="0" y2="1">${stops([0.78, "#fff"], [1, "#000"])}</linearGradient>
    <mask id="by-sides" maskUnits="userSpaceOnUse"><rect width="${width}" height="${height}" fill="url(#sides)"/></mask>
    <mask id="by-foot" maskUnits="userSpaceOnUse"><rect width="${width}" height="${height}" fill="url(#foot)"/></mask>`
  // Nesting the groups applies both masks. The drawing goes in as raw markup, so it must be
  // well-formed SVG and leave these four ids alone.
  const faded = `<g mask="url(#by-sides)"><g mask="url(#by-foot)">${drawing}</g></g>`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size} ${style}>${fades}${faded}</svg>`
  // Encoding matters for the # in colours and url(#...), which would otherwise start a fragment
  // and cut the picture off.
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
}
