// With a source map of its own to write, the bundler follows the comments that name those of its inputs. It reads whatever
// they name, wherever that lies, and tells the beginning of what is no map in its errors.
import { lstatSync, readFileSync } from "node:fs"
import { dirname, join } from "node:path"
import type { Plugin } from "esbuild"

/** Of the same length, so that every error keeps its place. */
export const withoutMapComments = (code: string, isKept = (_address: string) => false) =>
  code.replace(/([#@] sourceMappingURL)=(\S*)/g, (comment, name, address) =>
    isKept(address) ? comment : `${name} ${address}`,
  )

/** Behind the other plugins, for the files that they leave to the bundler. */
export const mapCommentsPlugin: Plugin = {
  name: "quenlomir-source-maps",
  setup(build) {
    build.onLoad({ filter: /\.(?:[cm]?[jt]sx?|css)$/, namespace: "file" }, ({ path }) => {
      const text = whenThere(() => readFileSync(path, "utf8"))
      const folder = dirname(path)
      // Packages have maps beside most files. Those files stay the bundler's: it also knows which a page does without.
      const contents = text && withoutMapComments(text, address => isHarmless(folder, address))
      return contents === text ? undefined : { contents, loader: "default", resolveDir: folder }
    })
  },
}

function isHarmless(folder: string, address: string): boolean {
  if (address.startsWith("data:")) return true
  return /^[\w.-]+$/.test(address) && whenThere(() => lstatSync(join(folder, address)))?.isSymbolicLink() !== true
}

/** What can't be read is for the bundler to tell. */
function whenThere<Found>(look: () => Found): Found | undefined {
  try {
    return look()
  } catch {
    return undefined
  }
}
