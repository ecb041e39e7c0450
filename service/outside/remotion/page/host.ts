// The code of this folder is bundled for pages, which have a React and an engine of their own: its functions are handed
// them as arguments.
import type * as ReactLibrary from "react"

export type React = typeof ReactLibrary
/** The page's engine, as scene code imports it. The service knows it only by its names. */
export type Host = Record<string, any>
export type Props = Record<string, any>

/** The props of a `Composition` element, with the place where it was found. */
export type Descriptor = Props & { id: string; folders: string[]; source?: string }
