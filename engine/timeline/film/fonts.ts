/** Waits for the font faces that are being fetched; the answer tells whether there were any. */
export async function fontsLoaded(): Promise<boolean> {
  // Text asks for its faces when it is laid out.
  void document.body.offsetHeight
  if (document.fonts.status !== "loading") return false
  const faces = [...document.fonts].filter(face => face.status === "loading")
  await Promise.allSettled(faces.map(face => face.loaded))
  return faces.length > 0
}

export function countFonts(): number {
  let count = 0
  for (const { status } of document.fonts) if (status === "loaded") count++
  return count
}
