// The functions of this folder run on pages. They travel as their own text, so none of them uses anything outside its
// body: what they need of the page comes in through their arguments.
import type * as ReactLibrary from "react"

export type React = typeof ReactLibrary
/** The page's engine, as scene code imports it. The service knows it only by its names. */
export type Host = Record<string, any>
export type Props = Record<string, any>

/** The props of a `Composition` element, with the place where it was found. */
export type Descriptor = Props & { id: string; folders: string[]; source?: string }
