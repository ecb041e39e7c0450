import type { Host, Props, React } from "./host.ts"

/** The component below which a project's own copy of the framework answers with the host's frame and settings. */
export function contextBridge(React: React, host: Host, own: Host) {
  const isContext = (value: Props | undefined) => typeof value === "object" && Boolean(value?.Provider)
  // Once: every draw calls the same hooks in the same order.
  const shared = Object.keys(host.Internals).filter(
    name => /Context(React)?$/.test(name) && isContext(host.Internals[name]) && isContext(own.Internals[name]),
  )

  return function ProjectRuntime({ children }: Props) {
    const contexts = host.Internals.useRemotionContexts()
    const position = host.Internals.useTimelinePosition()
    const { id } = host.useVideoConfig()
    const timeline = contexts.timelineContext
    const timelineContext = { ...timeline, frame: { ...timeline?.frame, [id]: position } }
    const provided = { contexts: { ...contexts, timelineContext } }
    let tree: unknown = React.createElement(own.Internals.RemotionContextProvider, provided, children)
    for (const name of shared) {
      // biome-ignore lint/correctness/useHookAtTopLevel: the list never changes
      const value = React.useContext(host.Internals[name])
      tree = React.createElement(own.Internals[name].Provider, { value }, tree as null)
    }
    return tree
  }
}
