import { CLIP_COMPONENTS } from "../board/components.ts"

/** A clip scene plays a video; every other scene runs a compiled scene module, built-in components included. */
export function sceneKind(_project: unknown, scene: { component?: { id: string } | null }): "clip" | "code" {
  const id = scene.component?.id
  return (CLIP_COMPONENTS as readonly (string | undefined)[]).includes(id) ? "clip" : "code"
}
