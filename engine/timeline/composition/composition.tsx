import { type ComponentType, createContext, useContext, useLayoutEffect } from "react"
import { FolderContext } from "./folder.tsx"

export type Metadata = {
  width?: number
  height?: number
  fps?: number
  durationInFrames?: number
  props?: Record<string, any>
}

export type CalculateMetadata = (given: {
  props: any
  defaultProps: any
  compositionId: string
  abortSignal: AbortSignal
  isRendering: boolean
}) => Metadata | Promise<Metadata>

export type CompositionProps = {
  id: string
  /** Either the component or `lazyComponent`, which fetches it when the composition is opened. */
  component?: ComponentType<any>
  lazyComponent?: () => Promise<{ default: ComponentType<any> }>
  width?: number
  height?: number
  fps?: number
  durationInFrames?: number
  defaultProps?: Record<string, any>
  calculateMetadata?: CalculateMetadata | null
  /** A description of the properties for editors; drawing doesn't check them. */
  schema?: unknown
}

export type Declaration = CompositionProps & { folder: string[] }

/** Who wants to know which compositions the root holds. */
export type Registry = {
  add(declaration: Declaration): () => void
  /** Draws the composition when it is the one that is open. */
  Picture: ComponentType<{ id: string }>
}

export const RegistryContext = createContext<Registry | null>(null)

/** Declares a film: its component, size, rate and length. */
export function Composition(props: CompositionProps) {
  const registry = useContext(RegistryContext)
  const folder = useContext(FolderContext)
  if (!props.id || typeof props.id !== "string") throw Error("<Composition> needs an id")
  useLayoutEffect(() => registry?.add({ ...props, folder }))
  return registry ? <registry.Picture id={props.id} /> : null
}

/** A composition of a single picture. */
export function Still(props: Omit<CompositionProps, "fps" | "durationInFrames">) {
  return <Composition fps={30} {...props} durationInFrames={1} />
}
