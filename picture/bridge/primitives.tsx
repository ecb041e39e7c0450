// The components that scene code gets from the page. A picture follows from its properties alone, the frame among them:
// under transitions a scene's frame is not the film's.
import { type ComponentType, createElement } from "react"
import { Icon } from "./primitives/icon.tsx"
import { Media } from "./primitives/media.tsx"
import { OrbitHalo, ParticleGlyph } from "./primitives/particle-glyph.tsx"
import { ParticleText } from "./primitives/particle-text.tsx"

export { PARTICLE_GLYPHS } from "./primitives/glyph-names.ts"

/**
 * Scene code calls these as functions. They answer an element instead of drawing it, so that hooks belong to the
 * primitive and not to the scene's own component.
 */
const factory =
  <Props extends object>(component: ComponentType<Props>) =>
  (props: Props) =>
    createElement(component, props)

export const PRIMITIVES = Object.freeze({
  ParticleGlyph: factory(ParticleGlyph),
  OrbitHalo: factory(OrbitHalo),
  ParticleText: factory(ParticleText),
  Media: factory(Media),
  Icon: factory(Icon),
})
