/** Formulas never show in a fallback face, on the first frame neither. */
export async function kaTeXFontsLoaded(): Promise<void> {
  const faces = [...document.fonts].filter(face => face.family.replace(/["']/g, "").startsWith("KaTeX_"))
  if (!faces.length) throw Error("KATEX_CSS_MISSING: 宿主未载入 KaTeX 字体")
  await Promise.all(faces.map(face => face.load()))
  await document.fonts.ready
}
