/*
 * Tells esbuild how to treat pictures, fonts, media and binary data, recognised by their endings.
 * FILE_LOADERS has such files copied to the output, and addressPlugin makes importing one from a
 * module yield its full URL. For that, the plugin resolves the import into a namespace of its own
 * and loads a small generated module there, which imports the real file and resolves its name
 * against import.meta.url.
 */
import { relative, resolve } from "node:path"
import type { Loader, Plugin } from "esbuild"

const PICTURES = ["png", "jpg", "jpeg", "gif", "webp", "avif", "svg", "ico"]
const FONTS = ["woff", "woff2", "ttf", "otf"]
const MEDIA = ["mp3", "wav", "m4a", "aac", "ogg", "opus", "flac", "mp4", "m4v", "mov", "webm"]
const DATA = ["glb", "gltf", "hdr", "exr", "bin", "wasm"]
const FILES = [...PICTURES, ...FONTS, ...MEDIA, ...DATA]

/** What style sheets name, and what modules import as an address. */
export const FILE_LOADERS: Record<string, Loader> = Object.fromEntries(FILES.map(name => [`.${name}`, "file"]))

const IS_FILE = new RegExp(`\\.(${FILES.join("|")})$`, "i")

/** An imported picture, font or other medium is its absolute address, wherever the page that imports it lies. */
export function addressPlugin(root: string): Plugin {
  return {
    name: "addresses",
    setup(build) {
      build.onResolve({ filter: IS_FILE }, async ({ path, kind, pluginData, ...from }) => {
        // The mark shows that the request comes from this plugin. Without it, build.resolve()
        // would land in this hook again without end, and the generated module would import itself.
        // Addresses in style sheets and entry points are left to esbuild.
        if (pluginData?.file || kind === "url-token" || kind === "entry-point") return
        const found = await build.resolve(path, { kind, ...from, pluginData: { file: true } })
        if (found.errors.length) return { errors: found.errors }
        // The path is kept relative to the root and with forward slashes, so the module's name
        // does not depend on where the sources lie.
        return { path: relative(root, found.path).replaceAll("\\", "/"), namespace: "address", sideEffects: false }
      })
      build.onLoad({ filter: /.*/, namespace: "address" }, ({ path }) => ({
        contents: `import file from ${JSON.stringify(resolve(root, path))}\nexport default new URL(file, import.meta.url).href`,
        resolveDir: root,
        pluginData: { file: true },
      }))
    },
  }
}
