// Which framework a project's code talks to. Both texts stand in the facade, where `React` and `host` are the page's.
import contextBridge from "./page/context-bridge.ts?page"
import sequenceRates from "./page/sequence-rates.ts?page"

/** The names of the framework that the compatibility text defines itself. */
export const COMPATIBILITY_NAMES: readonly string[] = `useCurrentFrame useVideoConfig Sequence Freeze Loop Series Audio
  Html5Audio Video Html5Video OffthreadVideo Internals Interactive`.split(/\s+/)

/** For a project that runs on the page's engine. */
export const sequenceCompatibilitySource = `
export const { ProjectRuntime, ${COMPATIBILITY_NAMES.join(", ")} } = ${sequenceRates()}.sequenceRates(React, host)
`

/** For a project that needs its own copy, which the text imports as `projectRemotion`. */
export const projectRuntimeSource = (entry: string) => `
import * as projectRemotion from ${JSON.stringify(entry)}
export const ProjectRuntime = ${contextBridge()}.contextBridge(React, host, projectRemotion)
`
