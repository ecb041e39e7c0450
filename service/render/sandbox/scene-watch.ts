// Follows what render pages say of their scenes, and tells when one loops, hangs or crawls.

import type { Fields } from "../../../contracts/values.ts"
import { SOUND_LEFT_OUT } from "../../../engine/render/index.ts"
import { isSceneCode } from "../../scenes/code/scene-code.ts"

export type SceneLimits = {
  /** The longest silence of a page with unfinished scene work. */
  stallMs: number
  /** The longest single frame, import or step of work, even while the page reports progress. */
  frameMs: number
  /** The longest time without a new frame of a film. */
  hostStallMs: number
  /** The least that a whole run may take, and what each frame adds. */
  timeoutMs: number
  perFrameMs: number
}

type ScenePhase = "frame" | "import" | "work"
export type SceneTrigger = "scene-stall" | "scene-frame-budget" | "render-stall" | "timeout"

export type SceneError = {
  sceneId: string | null
  module: string | null
  code: string
  message: string
  stack?: string
  directive?: string
}

/** What is learned from the pages' lines during a session. */
export type SceneReports = {
  progress: { pulses: number; steps: number; slowestFrameMs: number; slowestSceneId: string | null }
  errors: SceneError[]
  shims: { api: string; sceneId: string | null }[]
  ignoredEvents: number
}

export type StopCause = {
  trigger: SceneTrigger
  sceneId: string | null
  frame: number | null
  phase: ScenePhase | "render" | null
  /** When the stuck item was opened or last went on. */
  since: number | null
}

/** By the clock on the wall, and by the page's own. */
type Moment = { wall: number; own: number }
type OpenItem = { sceneId: string; frame: number | null; phase: ScenePhase; since: Moment }
type PageState = { name: string; open: Map<string, OpenItem>; lastFrames: Map<string, number | null>; last: Moment }

type DescribedScene = {
  id: string
  component?: { id?: unknown; params?: Fields } | null
  code?: { module?: unknown } | null
}

/** The modules of the scenes that are code, by scene. No other scene id that a page names is believed. */
export function sceneModules(scenes: readonly DescribedScene[] = []): Map<string, string | null> {
  const described = scenes.filter(scene => isSceneCode(scene) || scene.code)
  return new Map(described.map(({ id, code, component }) => [id, moduleName(code) ?? moduleName(component?.params)]))
}

const moduleName = (record?: { module?: unknown } | null) => (typeof record?.module === "string" ? record.module : null)

export const EVENT_LINE = "QUENLOMIR_SCENE_EVENT "
/** Begins what a page logs of a scene that failed; a record follows. */
export const ERROR_LINE = "QUENLOMIR_SCENE_CODE_ERROR "
const SHIM = "QUENLOMIR_SCENE_CODE_SHIM "

const MAX_ERRORS = 100
const MAX_WORK_LABEL = 40

export type SceneWatch = ReturnType<typeof watchScenes>

/**
 * `now` reads a clock that only goes forward, in milliseconds; `ownTime` that of a page, which falls behind while the
 * page gets no processor.
 */
export function watchScenes(
  modules: ReadonlyMap<string, string | null>,
  now = () => performance.now(),
  ownTime: (page: string) => number | undefined = () => undefined,
) {
  const reports: SceneReports = {
    progress: { pulses: 0, steps: 0, slowestFrameMs: 0, slowestSceneId: null },
    errors: [],
    shims: [],
    ignoredEvents: 0,
  }
  const { progress, errors, shims } = reports
  const pages = new Map<string, PageState>()
  let lastScene: string | null = null

  const momentOf = (page: string): Moment => ({ wall: now(), own: ownTime(page) ?? now() })

  const trusted = (sceneId: unknown) => (typeof sceneId === "string" && modules.has(sceneId) ? sceneId : null)

  const open = (page: PageState, key: string, item: Omit<OpenItem, "since">) => {
    // Opened anew, an item stands behind the others.
    page.open.delete(key)
    page.open.set(key, { ...item, since: page.last })
  }

  const close = (page: PageState, key: string) => {
    const item = page.open.get(key)
    page.open.delete(key)
    if (!item || item.phase === "import") return item
    const age = now() - item.since.wall
    if (age > progress.slowestFrameMs) {
      progress.slowestFrameMs = Math.round(age)
      progress.slowestSceneId = item.sceneId
    }
    return item
  }

  const readEvent = (event: Record<string, unknown>) => {
    const sceneId = trusted(event.sceneId)
    if (sceneId === null || typeof event.page !== "string") {
      reports.ignoredEvents++
      return
    }
    const name = event.page
    const page = { name, open: new Map(), lastFrames: new Map(), ...pages.get(name), last: momentOf(name) }
    pages.set(name, page)
    const frame = Number.isInteger(event.frame) ? (event.frame as number) : null

    switch (event.type) {
      case "pulse":
        progress.pulses++
        return
      case "frame-start":
      case "import-start": {
        const phase = event.type === "frame-start" ? "frame" : "import"
        open(page, phase, { sceneId, frame, phase })
        lastScene = sceneId
        page.lastFrames.set(sceneId, frame)
        return
      }
      case "frame-end":
      case "import-end":
        close(page, event.type === "frame-end" ? "frame" : "import")
        return
    }
    if (typeof event.work === "string") readWork(page, event.type, event.work, sceneId)
  }

  const readWork = (page: PageState, type: unknown, label: string, sceneId: string) => {
    const key = `work:${label.slice(0, MAX_WORK_LABEL)}`
    if (type === "work-start") open(page, key, { sceneId, frame: null, phase: "work" })
    if (type === "work-end") close(page, key)
    if (type !== "work-step") return
    progress.steps++
    const item = close(page, key)
    if (item) open(page, key, item)
  }

  const readError = ({ sceneId, code, message, stack, directive }: Record<string, unknown>) => {
    if (errors.length >= MAX_ERRORS) return
    const scene = trusted(sceneId)
    errors.push({
      sceneId: scene,
      module: scene === null ? null : (modules.get(scene) ?? null),
      code: String(code ?? "CODE_SCENE_RENDER_ERROR"),
      message: String(message ?? "").slice(0, 300),
      ...(stack != null && { stack: String(stack).slice(0, 8000) }),
      ...(directive != null && { directive: String(directive) }),
    })
  }

  const readSound = ({ owner, message }: Record<string, unknown>) => readError({ sceneId: owner, message })

  const readShim = (shim: Record<string, unknown>) => {
    const api = String(shim.api)
    const sceneId = trusted(shim.sceneId)
    if (!shims.some(known => known.api === api && known.sceneId === sceneId)) shims.push({ api, sceneId })
  }

  const readers = [
    [EVENT_LINE, readEvent],
    [SOUND_LEFT_OUT, readSound],
    [ERROR_LINE, readError],
    [SHIM, readShim],
  ] as const

  return {
    reports,
    lastScene: () => lastScene,
    reset: () => pages.clear(),

    /** What a page cannot say of itself. */
    report: (sceneId: string | null, code: string, message: string) => readError({ sceneId, code, message }),

    /** A scene with unfinished work, if there is one. */
    openScene: () => [...pages.values()].flatMap(({ open }) => [...open.values()])[0]?.sceneId ?? null,

    read(text: string) {
      const reader = readers.find(([prefix]) => text.startsWith(prefix))
      if (!reader) return
      const [prefix, read] = reader
      const record = recordOf(text.slice(prefix.length))
      if (record) read(record)
      else reports.ignoredEvents++
    },

    /** A page whose work is all done may be silent for as long as it likes. */
    stuck({ stallMs, frameMs }: SceneLimits): (StopCause & { page: string }) | null {
      for (const { name, open, last } of pages.values()) {
        const time = momentOf(name)
        const ageOf = ({ wall, own }: Moment) => Math.min(time.wall - wall, time.own - own)
        for (const item of open.values()) {
          const place = { ...item, since: item.since.wall, page: name }
          if (ageOf(last) > stallMs) return { trigger: "scene-stall", ...place }
          if (ageOf(item.since) > frameMs) return { trigger: "scene-frame-budget", ...place }
        }
      }
      return null
    },

    /** For a scene whose code was found running outside its own frames. */
    stalledScene(sceneId: string | null, page: string): StopCause | null {
      if (sceneId === null || !modules.has(sceneId)) return null
      const frame = pages.get(page)?.lastFrames.get(sceneId) ?? null
      return { trigger: "scene-stall", sceneId, frame, phase: frame === null ? "work" : "frame", since: null }
    },
  }
}

function recordOf(json: string): Record<string, unknown> | null {
  try {
    const value = JSON.parse(json)
    return typeof value === "object" && value !== null ? value : null
  } catch {
    return null
  }
}
