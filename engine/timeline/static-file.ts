declare global {
  interface Window {
    /** The address path below which the page finds its public files. */
    remotion_staticBase?: string
    remotion_staticFiles?: StaticFile[]
    remotion_cwd?: string | null
    /** The version of this engine, for a second copy of the framework on the same page to see. */
    remotion_imported?: string
  }
}

export type StaticFile = { name: string; src: string; sizeInBytes: number; lastModified: number }

/** The absolute address of a file of the public folder. */
export function staticFile(path: string): string {
  if (typeof path !== "string") throw TypeError(`staticFile() takes the path of a public file, but got ${String(path)}`)
  if (/^(https?:)?\/\//i.test(path))
    throw Error(`staticFile() takes a path of the public folder, not an address: ${path}`)
  if (/^\.\.?\//.test(path)) throw Error(`staticFile() takes a path that starts in the public folder, not ${path}`)
  const name = path.replace(/^\/+/, "").split("/").map(encodeURIComponent).join("/")
  if (typeof window === "undefined") return `/${name}`
  const base = (window.remotion_staticBase ?? "").replace(/\/+$/, "")
  return new URL(`${base}/${name}`, document.baseURI).href
}

/** The files of the public folder, as far as the page was told of them. */
export function getStaticFiles(): StaticFile[] {
  return typeof window === "undefined" ? [] : (window.remotion_staticFiles ?? [])
}
