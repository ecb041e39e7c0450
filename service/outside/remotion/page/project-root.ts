/*
 * Finds out which compositions a project declares by walking its element tree. registerRoot only
 * stores a component; collect later makes an element of it and hands it to declaredIn, which
 * recognises Composition, Still and Folder by identity, so the project must import the very
 * functions returned here. Until registerRoot has run, collect throws.
 */
import type { ComponentType } from "react"
import type { Descriptor, Host, Props, React } from "./host.ts"

export type RootSettings = { publicPrefix: string; staticFiles: { name: string }[]; sourceFile?: string }

/** The names of the framework that mean something else inside a work: a project registers nothing with the page. */
export function projectRoot(React: React, host: Host, { publicPrefix, staticFiles, sourceFile }: RootSettings) {
  let Root: ComponentType | undefined
  const Composition = () => null
  const Still = () => null
  const Folder = () => null

  function staticFile(name: string) {
    const path = String(name).replace(/^\/+/, "")
    // Only a whole part ".." is refused, so "a..b.png" passes while "a/../b.png" and "https:x"
    // throw.
    if (path.split("/").includes("..") || path.includes("\\") || /^[a-z][a-z0-9+.-]*:/i.test(path)) {
      throw new Error(`EXTERNAL_STATIC_FILE_INVALID: ${name}`)
    }
    return host.staticFile(`${publicPrefix.replace(/\/+$/, "")}/${path}`)
  }

  function declaredIn(node: unknown, folders: string[]): Descriptor[] {
    if (Array.isArray(node)) return node.flatMap(item => declaredIn(item, folders))
    if (!React.isValidElement<Props>(node)) return []
    const { props } = node
    const type: any = node.type
    const descriptor = { ...props, folders, source: sourceFile } as Descriptor
    if (type === Composition) return [descriptor]
    // A still is a composition of one frame, whatever duration its props give; fps falls back to
    // 30 only when absent or null.
    if (type === Still) return [{ ...descriptor, durationInFrames: 1, fps: props.fps ?? 30 }]
    if (type === Folder) return declaredIn(props.children, [...folders, props.name])
    const isFunctionComponent = typeof type === "function" && !type.prototype?.isReactComponent
    // A function component is called to see what it returns. Class components, plain tags and
    // fragments are not run: only their children are searched.
    return declaredIn(isFunctionComponent ? type(props) : props.children, folders)
  }

  /** Lists the compositions without mounting anything. */
  function collect(): Descriptor[] {
    if (!Root) throw new Error("EXTERNAL_ENTRY_INVALID: registerRoot 未登记 Root")
    const descriptors = declaredIn(React.createElement(Root), [])
    const ids = new Set<string>()
    for (const { id } of descriptors) {
      // Ids must be unique across the whole project, because the folder is not part of the id.
      if (!id || ids.has(id)) throw new Error(`EXTERNAL_COMPOSITION_INVALID: Composition id 缺失或重复 ${id}`)
      ids.add(id)
    }
    return descriptors
  }

  return {
    Composition,
    Still,
    Folder,
    collect,
    staticFile,
    getStaticFiles: () => staticFiles.map(file => ({ ...file, src: staticFile(file.name) })),
    getInputProps: () => (globalThis as Props).__quenlomirExternalInputProps ?? {},
    getHtmlInCanvasUnsupportedMessage: () => host.HTML_IN_CANVAS_UNSUPPORTED_MESSAGE,
    registerRoot(component: ComponentType) {
      Root = component
    },
  }
}
