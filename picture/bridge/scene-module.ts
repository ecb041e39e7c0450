import type { SceneComponent } from "@quenlomir/scene"
import { writeErrorLine } from "./console-lines.ts"
import { emitSceneEvent, importedSceneModule, importSceneModule, loadHostLibraries } from "./quenlomir.ts"

export type SceneSource = { sceneId: string; src: string; libraries?: readonly string[] }

type LoadState = { component: SceneComponent } | { failure: string } | "missing"

/** Loads that this page has begun, and what became of those that failed. */
const loads = new Map<string, { settled: Promise<void>; failure?: string }>()
const keyOf = ({ sceneId, src }: SceneSource) => JSON.stringify([sceneId, src])

/** What there is to draw now; a module that the page loaded ahead of time is there at once. */
export function sceneModule(source: SceneSource): LoadState {
  const failure = loads.get(keyOf(source))?.failure
  if (failure !== undefined) return { failure }
  const module = importedSceneModule(source.src, source.sceneId)
  return module ? { component: module.default as SceneComponent } : "missing"
}

/** Resolves when the module is there or has failed for good. Layers of one scene share the load. */
export function loadSceneModule(source: SceneSource): Promise<void> {
  const key = keyOf(source)
  const known = loads.get(key)
  if (known) return known.settled
  const load: { settled: Promise<void>; failure?: string } = { settled: Promise.resolve() }
  loads.set(key, load)
  load.settled = importModule(source).catch(error => {
    load.failure = error instanceof Error ? error.message : String(error)
    const { sceneId } = source
    writeErrorLine({ sceneId, code: "CODE_SCENE_LOAD_ERROR", message: load.failure, stack: error?.stack })
  })
  return load.settled
}

async function importModule({ sceneId, src, libraries = [] }: SceneSource): Promise<void> {
  emitSceneEvent({ type: "import-start", sceneId })
  try {
    await loadHostLibraries(libraries)
    const module = await importSceneModule(src, sceneId)
    if (!module.default) throw Error("幕模块没有默认导出的组件")
  } finally {
    // A failed import must not look like one that hangs.
    emitSceneEvent({ type: "import-end", sceneId })
  }
}
