import type { ComponentType } from "react"
import type { Descriptor, Host, Props, React } from "./host.ts"
import type { ProjectPage } from "./project-page.ts"

type Facade = { collect(): Descriptor[]; ProjectRuntime: ComponentType<Props> }

/** The scene that draws one composition of the project as if it were the whole film. */
export function projectScene(React: React, host: Host, facade: Facade, page: ProjectPage) {
  const { createElement: h, useContext, useMemo } = React
  const { CompositionContext, TimelineContext } = host.Internals
  let descriptors: Descriptor[] | undefined

  function descriptorOf(id: string): Descriptor {
    descriptors ??= facade.collect()
    const found = descriptors.find(descriptor => descriptor.id === id)
    if (!found) throw new Error(`EXTERNAL_COMPOSITION_INVALID: 找不到 Composition ${id}`)
    if (!found.component && !found.lazyComponent) {
      throw new Error(`EXTERNAL_COMPOSITION_INVALID: Composition ${id} 缺少 component`)
    }
    return found
  }

  /** Props have been through JSON. Where they still say what the defaults say, a date is a date again. */
  function propsOf({ defaultProps = {} }: Descriptor, resolved: Props): Props {
    const props = page.located(resolved)
    for (const [name, value] of Object.entries(defaultProps)) {
      if (JSON.stringify(value) === JSON.stringify(props[name])) props[name] = value
    }
    return props
  }

  const lazy = new Map<Descriptor, ComponentType<Props>>()
  function componentOf(descriptor: Descriptor): ComponentType<Props> {
    if (descriptor.component) return descriptor.component
    if (!lazy.has(descriptor)) lazy.set(descriptor, React.lazy(descriptor.lazyComponent))
    return lazy.get(descriptor)!
  }

  function Waiting() {
    React.useLayoutEffect(() => {
      const hold = host.delayRender("a part of the composition that is still loading")
      return () => host.continueRender(hold)
    }, [])
    return null
  }

  function OwnComposition({ config, children }: Props) {
    const film = useContext<Props>(CompositionContext)
    const timeline = useContext<Props>(TimelineContext)
    const position = host.Internals.useTimelinePosition()
    const composition = useMemo(() => ({ ...film, ...config }), [film, config])
    const own = useMemo(() => ({ ...timeline, frame: { [config.id]: position } }), [timeline, config, position])
    return h(CompositionContext.Provider, { value: composition }, h(TimelineContext.Provider, { value: own }, children))
  }

  const passing = (className: string, child: ReturnType<typeof h>) =>
    h("div", { className, style: { display: "contents" } }, child)

  return function ExternalScene({ frame, params }: Props) {
    const { compositionId: id, resolvedProps, durationInFrames } = params
    const descriptor = descriptorOf(id)
    // By content: an effect that depends on a prop must not run again because the film was loaded anew.
    const json = JSON.stringify(resolvedProps ?? {})
    const config = useMemo(
      () => ({ id, defaultProps: descriptor.defaultProps ?? {}, props: propsOf(descriptor, JSON.parse(json)) }),
      [id, descriptor, json],
    )
    React.useInsertionEffect(page.holdStyles, [])

    // Under a transition the scene is also shown before its first frame and after its last.
    const shown = Math.max(0, Math.min(durationInFrames - 1, frame))
    const picture = h(React.Suspense, { fallback: h(Waiting) }, h(componentOf(descriptor), config.props))
    const own = h(OwnComposition, { config }, h(facade.ProjectRuntime, null, picture))
    const held = h(host.Freeze, { frame: shown, active: shown !== frame }, own)
    const timed = h(host.Sequence, { from: host.useCurrentFrame() - shown, durationInFrames, layout: "none" }, held)
    const ground = h(host.AbsoluteFill, { style: { background: "inherit", overflow: "hidden" } }, timed)
    // A video has no transparency: what a composition leaves open is black, whatever the work's theme is.
    const style = { backgroundColor: "#000000" }
    return h(host.AbsoluteFill, { style }, passing("external-html", passing("external-body", ground)))
  }
}
