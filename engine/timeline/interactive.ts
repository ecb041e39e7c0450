import type { ComponentType } from "react"

export const HTML_IN_CANVAS_UNSUPPORTED_MESSAGE =
  "This browser cannot draw HTML into a canvas (HTML-in-canvas): the feature is missing or switched off."

export type InteractiveOptions<P> = { Component: ComponentType<P>; schema?: Record<string, unknown> }

export const Interactive = {
  /** Describes a component's properties for editors; it draws as it did before. */
  withSchema: <P>({ Component }: InteractiveOptions<P>): ComponentType<P> => Component,
}
