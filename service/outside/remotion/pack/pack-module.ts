// The module that a project is packed into: what stands around its entry, and how it finds its files and styles.
import projectPage from "../page/project-page.ts?page"
import projectScene from "../page/project-scene.ts?page"
import { ASSET_MARKER, SERVED_MARKER, servedFolder } from "../remotion-assets.ts"
import { PAGE_LIBRARIES } from "../remotion-facade.ts"

export const PAGE_MODULE = "external-page"

/** The bundler writes the style sheets after the module; they take this place in it. */
const STYLES = "__quenlomir_external_styles__"

export const entryWrapperSource = (entryFile: string) => `
import { page } from "${PAGE_MODULE}"
import { collect, ProjectRuntime } from "remotion"
import ${JSON.stringify(entryFile)}
${PAGE_LIBRARIES}
export const compositions = () => collect()
export default ${projectScene()}.projectScene(React, host, { collect, ProjectRuntime }, page)
`

export function pageModuleSource(publicPrefix: string): string {
  const settings = { css: STYLES, folder: servedFolder(publicPrefix), marker: SERVED_MARKER }
  return `${PAGE_LIBRARIES}\nexport const page = ${projectPage()}.projectPage(host, ${JSON.stringify(settings)})`
}

const IMPORTED_FILE = new RegExp(`"${ASSET_MARKER}([^"]+)"`, "g")

/** No line moves, so the source map stays right. */
export function finishedModule(code: string, css: string, publicPrefix: string): string {
  const address = `globalThis.__quenlomir.libs.remotion.staticFile("${servedFolder(publicPrefix)}/imports/$1")`
  const styles = css.replace(/\/\*# sourceMappingURL=.*/, "").replaceAll(ASSET_MARKER, `${SERVED_MARKER}imports/`)
  return code.replace(IMPORTED_FILE, address).replace(`"${STYLES}"`, () => JSON.stringify(styles))
}
