// The render page's registry `__quenlomir`: what compiled scene modules may use of the page, and how a supervisor
// outside the page follows them.
import * as react from "react"
import * as jsxRuntime from "react/jsx-runtime"
import * as reactDom from "react-dom"
import * as remotion from "../../engine/timeline/index.ts"
import { writeEventLine } from "./console-lines.ts"
import { type Libraries, libraryRecord, loadLibraries } from "./libraries.ts"
import { PRIMITIVES } from "./primitives.tsx"
import { reportViolations } from "./violations.ts"

export { HOST_LIBRARIES } from "../../contracts/code/host-libraries.ts"
export { isEmptyFunctionProbe } from "./violations.ts"

export type SceneEvent = {
  type: "import-start" | "import-end" | "frame-start" | "frame-end" | "pulse" | "work-start" | "work-step" | "work-end"
  sceneId: string
  frame?: number
  work?: string
}

/** A stretch of work that a scene goes on with after its frame was drawn. */
export type SceneWork = { step(): void; end(): void }

type SceneClock = { key: string; frame: number; fps: number }

export type Registry = {
  version: 2
  libs: Libraries
  primitives: typeof PRIMITIVES
  clock: SceneClock | null
  /** The scene whose frame started last. */
  active: string | null
  /** Absolute address of an imported module to its scene. */
  modules: Record<string, string>
  pulse(): void
  beginWork(label: string): SceneWork
  /** The last clock of every scene, by its id up to the first colon; not among the listed fields. */
  readonly clocks?: Map<string, SceneClock>
}

type Page = typeof globalThis & { __quenlomir?: Registry; __quenlomirIsolation?: { readonly origin: string } }
const page = globalThis as Page

const pageId = Math.random().toString(36).slice(2, 10)
const PULSE_MS = 200

let installed: Registry | undefined

export function installQuenlomirBridge(): Registry {
  installed ??= page.__quenlomir ? adopt(page.__quenlomir) : install()
  return installed
}

/** Another copy of this module was here first; scenes already hold on to its registry. */
function adopt(registry: Registry): Registry {
  if (registry.version === 2) return registry
  throw Error(`This page already holds a scene registry of version ${registry.version}, which is not version 2`)
}

function install(): Registry {
  const registry: Registry = {
    version: 2,
    libs: {
      react: libraryRecord(react),
      "react/jsx-runtime": libraryRecord(jsxRuntime),
      remotion: libraryRecord(remotion),
    },
    primitives: PRIMITIVES,
    clock: null,
    active: null,
    modules: {},
    pulse,
    beginWork,
  }
  Object.defineProperty(registry, "clocks", { value: new Map() })
  // For outside projects, whose own belongs to another version of React.
  Object.defineProperty(registry, "reactDom", { value: libraryRecord(reactDom) })
  Object.defineProperty(page, "__quenlomir", { value: registry, enumerable: true })
  if (page.__quenlomirIsolation) reportViolations(registry)
  return registry
}

// What scenes report

let lastSign = 0

/** When a scene was last heard of, on the clock of `performance.now`. */
export const lastSceneSign = () => lastSign

export function emitSceneEvent(event: SceneEvent): void {
  lastSign = performance.now()
  if (event.type === "frame-start" && installed) installed.active = event.sceneId
  if (page.__quenlomirIsolation) writeEventLine({ ...event, page: pageId })
}

/** Whether somebody outside the page reads what its scenes report. */
export const isSupervised = () => page.__quenlomirIsolation !== undefined

let lastPulse = Number.NEGATIVE_INFINITY

function pulse(): void {
  const sceneId = installed?.active
  const now = performance.now()
  if (now - lastPulse < PULSE_MS || sceneId == null) return
  lastPulse = now
  emitSceneEvent({ type: "pulse", sceneId })
}

let works = 0

function beginWork(label: string): SceneWork {
  const sceneId = installed?.active ?? ""
  const work = `${label}-${++works}`
  let isOpen = true
  emitSceneEvent({ type: "work-start", sceneId, work })
  return {
    step() {
      if (isOpen) emitSceneEvent({ type: "work-step", sceneId, work })
    },
    end() {
      if (isOpen) emitSceneEvent({ type: "work-end", sceneId, work })
      isOpen = false
    },
  }
}

export async function loadHostLibraries(names: readonly string[]): Promise<void> {
  await loadLibraries(names, installQuenlomirBridge().libs)
}

// Scene modules

type SceneModule = Record<string, unknown>

const imports = new Map<string, Promise<SceneModule>>()
const imported = new Map<string, SceneModule>()

/** Every scene gets an instance of its own, so that what a module keeps never passes from one scene to another. */
export function importSceneModule(url: string, sceneId?: string): Promise<SceneModule> {
  const { modules } = installQuenlomirBridge()
  const address = scopedAddress(url, sceneId)
  // An import by itself would start from this script's folder, not from the page's.
  const absolute = page.location ? new URL(address, page.location.href).href : address
  if (sceneId !== undefined) modules[absolute] = sceneId
  const known = imports.get(address)
  if (known) return known
  const pending: Promise<SceneModule> = import(absolute)
  pending.then(
    module => imported.set(address, module),
    () => {},
  )
  imports.set(address, pending)
  return pending
}

/** The module if its import has finished: what was loaded ahead is drawn at once. */
export function importedSceneModule(url: string, sceneId: string): SceneModule | undefined {
  return imported.get(scopedAddress(url, sceneId))
}

function scopedAddress(url: string, sceneId: string | undefined): string {
  if (sceneId === undefined) return url
  return `${url}${url.includes("?") ? "&" : "?"}scene=${encodeURIComponent(sceneId)}`
}

let passes = 0

/** Call it right before a scene's component renders: its random numbers and times follow from this clock. */
export function setSceneClock(sceneId: string, frame: number, fps: number): void {
  const clock = { key: `${sceneId}:${frame}`, frame, fps }
  // A frame drawn again starts its random values again.
  Object.defineProperty(clock, "pass", { value: ++passes })
  const registry = installQuenlomirBridge()
  registry.clock = clock
  registry.clocks?.set(sceneId.split(":", 1)[0], clock)
}
