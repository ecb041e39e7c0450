// What the measures read, and how they say that they had nothing to measure.
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { SCENE_CODE_MODULE_PATTERN } from "../../contracts/board/components.ts"
import type { TimedScene, VideoProject } from "../../contracts/film/project.ts"
import type { Fields } from "../../contracts/values.ts"
import type { Rect } from "../../picture/components/layout.ts"

type DomElement = {
  id: string
  role?: string
  /** In pixels of the film's frame. */
  rect: Rect
  visible?: boolean
  opacity?: number | string
  text?: string
}

/** The elements of the render page at one frame. */
export type DomSample = { sceneId: string; frame: number; elements: DomElement[] }

/** A scene's `segment` names the logical section that its author put it in. */
export type CheckedScene = TimedScene & { segment?: string | number }

/** The frozen film with its work's settings. It was read from a file, so a measure checks what it relies on. */
export type CheckContext = Omit<VideoProject, "scenes"> & {
  scenes: CheckedScene[]
  settings?: Fields
  domSamples?: DomSample[]
}

export type Skip = { reason: string; code?: string; sceneId?: string; sceneIds?: string[] }

export function samplesOfScene({ domSamples }: CheckContext, sceneId: unknown): DomSample[] {
  return Array.isArray(domSamples) ? domSamples.filter(sample => String(sample?.sceneId) === String(sceneId)) : []
}

export const isShown = (element: DomElement | null | undefined): boolean =>
  Boolean(element) && element?.visible !== false && Number(element?.opacity ?? 1) > 0

/** The params of a scene of the user's own code. */
export function codeParams({ component }: TimedScene): { module?: string; props?: Fields } {
  return (component?.params ?? {}) as { module?: string; props?: Fields }
}

/** Null when it cannot be read, and for a name that is no module's: that could lead out of the work. */
export async function moduleSource(jobDir: string, module: unknown): Promise<string | null> {
  if (typeof module !== "string" || !SCENE_CODE_MODULE_PATTERN.test(module)) return null
  return readFile(join(jobDir, "scenes", `${module}.tsx`), "utf8").catch(() => null)
}
