import latin from "../public/fonts/noto-sans-latin.woff2"
import chinese from "../public/fonts/noto-sans-sc-common.woff2"

const SHIPPED = { "Quenlomir Noto Sans": latin, "Quenlomir Noto Sans SC": chinese }

export const FONT_STACK =
  '"Quenlomir Noto Sans", "Quenlomir Noto Sans SC", "PingFang SC", "Microsoft YaHei", Arial, sans-serif'

// Fetched at once, not when the first text asks for them: the engine holds every frame while a registered face is on its
// way, so that text on a canvas never shows in a fallback.
if (typeof document !== "undefined") {
  for (const [family, address] of Object.entries(SHIPPED)) {
    const face = new FontFace(family, `url("${address}")`, { weight: "100 900" })
    document.fonts.add(face)
    void face.load()
  }
}
