// Draws the application icon in every size that the desktop systems ask for and packs their icon files.
import { mkdir, readFile, writeFile } from "node:fs/promises"
import { join, relative } from "node:path"
import { bundle } from "../../engine/bundle/index.ts"
import { type AppIconOptions, appIconSVG } from "../../picture/brand/mark.ts"
import { appDir, dataDir, publicDir } from "../../service/base/disk/paths.ts"
import { renderStill, selectComposition } from "../../service/render/renderer/electron-renderer.ts"
import { BUNDLE_ENTRY } from "../../service/render/renderer/render-bundle.ts"
import { resolveRenderPaths } from "../../service/render/renderer/render-paths.ts"

type Platform = AppIconOptions["platform"]

/** Up to this size gradients, highlights and glow only smear. */
const FLAT_MAX = 32

/**
 * The number is the edge in pixels, so a Retina type holds the doubled size: ic11 is 16 points at
 * 2x, hence 32. Sizes that occur twice are rendered once, because the renderer remembers them by
 * platform and size.
 */
const ICNS_ENTRIES = [
  ["icp4", 16],
  ["icp5", 32],
  ["ic11", 32],
  ["ic12", 64],
  ["ic07", 128],
  ["ic08", 256],
  ["ic13", 256],
  ["ic09", 512],
  ["ic14", 512],
  ["ic10", 1024],
] as const
const ICO_SIZES = [16, 24, 32, 48, 64, 128, 256]

export async function main(): Promise<number> {
  const folder = join(dataDir(), "brand-icons")
  const build = join(appDir(), "desktop", "build")
  const brand = join(appDir(), "public", "brand")
  await Promise.all([build, brand, publicDir()].map(target => mkdir(target, { recursive: true })))
  const icon = await iconRenderer(folder)

  const icns: IcnsEntry[] = []
  // One after another on purpose to be kept: a picture is remembered only when its render has
  // finished, so parallel calls for icp5 and ic11 would both render mac-32 into the same file.
  for (const [type, size] of ICNS_ENTRIES) icns.push({ type, png: await icon("mac", size) })
  const ico: IcoImage[] = []
  for (const size of ICO_SIZES) ico.push({ size, png: await icon("win", size) })

  await writeFile(join(build, "icon.svg"), `${appIconSVG({ platform: "mac" })}\n`)
  // This size was already rendered for ic10 and comes from memory. The 640 pixel picture below is
  // the only one still to be rendered once writing has begun.
  await writeFile(join(build, "icon.png"), await icon("mac", 1024))
  await writeFile(join(build, "icon.icns"), icnsFile(icns))
  await writeFile(join(build, "icon.ico"), icoFile(ico))
  // Brand pictures take a raster icon: SVG pictures drawn in tiles don't come out the same every time.
  await writeFile(join(brand, "app-icon.png"), await icon("mac", 640))
  const shown = relative(appDir(), build)
  console.log(`已写入 ${shown}/icon.{svg,png,icns,ico} 与 public/brand/app-icon.png；逐尺寸 PNG 在 ${folder}`)
  return 0
}

/** Renders each platform and size once. */
async function iconRenderer(folder: string): Promise<(platform: Platform, size: number) => Promise<Buffer>> {
  // Bundled once, before the first picture; every later render loads its composition from this one
  // result.
  const { outDir: serveUrl } = await bundle({
    root: appDir(),
    entry: BUNDLE_ENTRY,
    publicDir: publicDir(),
    outDir: join(folder, "bundle"),
  })
  const options = { ...resolveRenderPaths(appDir()), serveUrl, logLevel: "error" } as const
  const rendered = new Map<string, Buffer>()

  return async (platform, size) => {
    const name = `${platform}-${size}`
    const known = rendered.get(name)
    if (known) return known
    // At 32 pixels the flat drawing is still used, at 48 the full one.
    const inputProps = { platform, flat: size <= FLAT_MAX, size }
    const composition = await selectComposition({ ...options, id: "AppIcon", inputProps })
    const output = join(folder, `${name}.png`)
    await renderStill({ ...options, composition, inputProps, frame: 0, imageFormat: "png", output })
    const png = await readFile(output)
    // In a PNG the width sits at byte 16, after the signature (8 bytes), the chunk length (4) and
    // the chunk name IHDR (4), with the high byte first. A picture of the wrong size is thus
    // stopped before it is remembered or packed.
    const width = png.readUInt32BE(16)
    if (width !== size) throw new Error(`${name}: 渲染尺寸 ${width} 与预期不符`)
    rendered.set(name, png)
    return png
  }
}

type IcnsEntry = { type: string; png: Buffer }
type IcoImage = { size: number; png: Buffer }

export function icnsFile(entries: readonly IcnsEntry[]): Buffer {
  const parts = entries.flatMap(({ type, png }) => [icnsHeader(type, png.length), png])
  // The header function adds its own eight bytes, so the length passed here is that of the parts
  // alone. One picture of 5 bytes makes a part of 13 and a file of 21.
  return Buffer.concat([icnsHeader("icns", Buffer.concat(parts).length), ...parts])
}

/** Four letters and the length, which counts these eight bytes too. */
function icnsHeader(type: string, length: number): Buffer {
  const header = Buffer.alloc(8)
  header.write(type, "ascii")
  header.writeUInt32BE(length + 8, 4)
  return header
}

export function icoFile(images: readonly IcoImage[]): Buffer {
  // Six bytes of header and sixteen for each image. The buffer starts zeroed, so the reserved
  // fields and the colour count need no write.
  const directory = Buffer.alloc(6 + 16 * images.length)
  directory.writeUInt16LE(1, 2)
  directory.writeUInt16LE(images.length, 4)
  // Pictures follow the directory without gaps and in the order of their entries, so each offset
  // is the previous one plus that picture's length. The final concat must keep the same order.
  let offset = directory.length
  for (const [index, { size, png }] of images.entries()) {
    const at = 6 + 16 * index
    // One byte holds up to 255; 0 stands for all above.
    const side = size > 255 ? 0 : size
    directory.writeUInt8(side, at)
    directory.writeUInt8(side, at + 1)
    // One colour plane, and below it 32 bits for each pixel.
    directory.writeUInt16LE(1, at + 4)
    directory.writeUInt16LE(32, at + 6)
    directory.writeUInt32LE(png.length, at + 8)
    directory.writeUInt32LE(offset, at + 12)
    offset += png.length
  }
  return Buffer.concat([directory, ...images.map(({ png }) => png)])
}
