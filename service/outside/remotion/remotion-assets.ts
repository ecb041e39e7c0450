// The media and font files that a project imports. They lie beside its module, which finds them on whatever page it is.
import { extname } from "node:path"

const TYPES = `.png .jpg .jpeg .gif .webp .avif .svg .ico .bmp .mp4 .webm .mov .m4v .mp3 .wav .ogg .m4a .aac .flac
  .woff .woff2 .ttf .otf .eot`.split(/\s+/)

export const EXTERNAL_REMOTION_FILE_LOADERS: Readonly<Record<string, "file">> = Object.fromEntries(
  TYPES.map(type => [type, "file"]),
)

export const isExternalRemotionFileAsset = (file: string): boolean => TYPES.includes(extname(file).toLowerCase())

/** How the bundler begins the address of such a file. It never reaches a page. */
export const ASSET_MARKER = "/__quenlomir_external_import__/"

/**
 * Stands for the served folder, with `public` and `imports` in it, in texts that go from one page to another: props and
 * style sheets. Every page has another address for that folder, and every save gives it another name.
 */
export const SERVED_MARKER = "/__quenlomir_external_files__/"

export const PUBLIC_PREFIX = /^jobs\/[\w-]+\/external\/[\w-]+\/public$/

export const servedFolder = (publicPrefix: string) => publicPrefix.replace(/\/public\/?$/, "")
